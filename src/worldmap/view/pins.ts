// The pins and their names, the same size at every zoom.
import { TAU } from "../../core/geo";
import type { MapPin } from "../document";
import { DOT_R, type PinLabel, placeLabels } from "../labels";
import type { MapMount } from "../mount";
import { WM_PIN_RING, WM_PIN_UNSEEN } from "./colours";
import { drawNames, type NameSheets, namesFor, widthOf } from "./names";
import { hasPicture, type StageSize, toScr } from "./place";

const RADIUS = 6;
const UNSEEN_RADIUS = 9.5;
const UNSEEN_OPACITY = 0.55;

/** Whether the mount shows what only the DM may see. */
export function isDMView(m: MapMount): boolean {
  return m.isDM && !m.previewOn;
}

/** The pins that this mount shows; a pin that players may not see only in the DM's own view. */
export function visiblePins(m: MapMount): MapPin[] {
  if (!hasPicture(m)) return [];
  const { pins } = m.state;
  return isDMView(m) ? pins : pins.filter(({ revealed }) => revealed);
}

function labelOf(names: NameSheets, text: string, x: number, y: number): PinLabel {
  const shorten = (maxW: number) => {
    let cut = text;
    while (widthOf(names, cut) > maxW && cut.length > 2) cut = `${cut.slice(0, -2)}…`;
    return { text: cut, w: widthOf(names, cut) };
  };
  return { x, y, w: widthOf(names, text), text, shorten };
}

/** A pin and its place on the stage. */
type PlacedPin = { pin: MapPin; x: number; y: number };

/**
 * Draws the pins, and then their names over them. With a `margin` also those so far beyond the stage, whose names leave the
 * others where they are.
 */
export function drawPins(
  m: MapMount,
  ctx: CanvasRenderingContext2D,
  stage: StageSize,
  ratio: number,
  margin = 0,
): void {
  // A name whose pin lies beyond the stage would cling to its edge.
  const isWithin = (reach: number) => (at: PlacedPin) =>
    at.x > -reach && at.y > -reach && at.x < stage.w + reach && at.y < stage.h + reach;
  const isOnStage = isWithin(DOT_R);
  const shown = visiblePins(m)
    .map((pin): PlacedPin => ({ pin, ...toScr(m, pin.x, pin.y) }))
    .filter(margin ? isWithin(DOT_R + margin) : isOnStage);
  drawDots(ctx, shown);

  const named = shown.filter(({ pin }) => pin.name);
  const names = named.length ? namesFor(m, ratio) : null;
  if (!names) return;
  const write = (pins: readonly PlacedPin[], edge: number) => {
    const labels = pins.map(({ pin, x, y }) => labelOf(names, pin.name, x + edge, y + edge));
    const placed = placeLabels(labels, stage.w + 2 * edge, stage.h + 2 * edge);
    const opacities = pins.map(({ pin }) => (pin.revealed ? 1 : UNSEEN_OPACITY));
    drawNames(ctx, names, edge ? placed.map((at) => ({ ...at, x: at.x - edge, y: at.y - edge })) : placed, opacities);
  };
  write(named.filter(isOnStage), 0);
  const beyond = named.filter((at) => !isOnStage(at));
  if (beyond.length) write(beyond, margin);
}

function drawDots(ctx: CanvasRenderingContext2D, pins: readonly PlacedPin[]): void {
  for (const { pin, x, y } of pins) {
    const ring = (r: number) => {
      ctx.beginPath();
      ctx.arc(x, y, r, 0, TAU);
    };
    ctx.globalAlpha = pin.revealed ? 1 : UNSEEN_OPACITY;
    ring(RADIUS);
    ctx.fillStyle = pin.color;
    ctx.fill();
    ctx.lineWidth = 2;
    ctx.strokeStyle = WM_PIN_RING;
    ctx.stroke();
    if (pin.revealed) continue;
    ring(UNSEEN_RADIUS);
    ctx.lineWidth = 1.25;
    ctx.strokeStyle = WM_PIN_UNSEEN;
    ctx.setLineDash([3, 3]);
    ctx.stroke();
    ctx.setLineDash([]);
  }
  ctx.globalAlpha = 1;
}
