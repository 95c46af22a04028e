// Spell areas on a board: zones, which stay, and bursts, which flash once in the windows that are open.
import { type FxArea, inArea } from "../core/board/areas";
import { FX_STYLE_IDS } from "../core/board/limits";
import type { BoardState, Fx, FxShape, FxStyle, Geo } from "../core/board/types";
import { gridToPx, pxToGrid } from "../core/geo";
import { alpha, BOARD_VOID, FX_PIGMENTS, type FxPigments, SCORCH_PIGMENT } from "../core/palette";
import { BODIES } from "./effects/bodies";
import { fillGlow, keptGradient } from "./effects/glow";
import { bodyOf, traceFx } from "./effects/outline";
import { burstEnvelope, type FxRuntime, makeRuntime, remaining, type Stage, tick } from "./effects/runtime";
import { drawAnchor, HIGHLIGHT, isInView, lineScale, strokePath, viewOf } from "./ink";

export { clearFxGradientCache } from "./effects/glow";

/** One style as a picker offers it. */
export interface FxStyleMeta {
  id: FxStyle; // as the board names it
  label: string; // as people see it
  rim: string; // hex, the outline
  ui: string; // hex, the swatch
  pig: FxPigments[FxStyle]; // all of its colours
}

/** The sizes offered for each shape, in feet. */
export const FX_SIZES: Readonly<Record<FxShape, readonly number[]>> = {
  circle: [5, 10, 15, 20, 30],
  cone: [15, 30, 60],
  line: [30, 60, 100],
  cube: [10, 15, 20],
};
/** What a shape's size is called. */
export const FX_SIZELAB: Readonly<Record<FxShape, string>> = {
  circle: "Radius",
  cone: "Length",
  line: "Length",
  cube: "Side",
};

const LABELS: Readonly<Record<FxStyle, string>> = {
  fire: "Fire",
  ice: "Ice",
  lightning: "Lightning",
  poison: "Ink",
  silence: "Silence",
  fey: "Fey",
  radiant: "Radiant",
  shadow: "Shadow",
  fog: "Fog",
  darkness: "Darkness",
};

/** The styles, in the order of a picker. */
export const FX_STYLES: readonly FxStyleMeta[] = FX_STYLE_IDS.map((id) => {
  const pig = FX_PIGMENTS[id];
  return { id, label: LABELS[id], rim: pig.rim, ui: pig.ui, pig };
});
/** Styles whose inside moves; the others are painted once and hold. */
export const ANIMATED_BODY_STYLES: ReadonlySet<FxStyle> = new Set<FxStyle>([
  "fire",
  "ice",
  "lightning",
  "poison",
  "fey",
  "radiant",
  "fog",
]);

/** The style of that id, or else the first. */
export function fxStyleMeta(id: string | null | undefined): FxStyleMeta {
  return FX_STYLES.find((style) => style.id === id) ?? FX_STYLES[0]!;
}

/** Whether the surface's point (x, y) lies in the area. */
export function fxHit(fx: FxArea, geo: Geo, x: number, y: number): boolean {
  return inArea(fx, pxToGrid(geo, x, y), geo.cell);
}

/** Draws an area that is about to be placed. `t` is in seconds. */
export function drawFxGhost(ctx: CanvasRenderingContext2D, geo: Geo, sel: FxArea & Pick<Fx, "style">, t: number): void {
  const { rim } = fxStyleMeta(sel.style);
  const { x, y } = gridToPx(geo, sel.gx, sel.gy);
  ctx.save();
  traceFx(ctx, sel, geo, 1);
  ctx.fillStyle = alpha(rim, 0.12 + 0.04 * Math.sin(3 * t));
  ctx.fill();
  ctx.strokeStyle = alpha(rim, 0.85);
  ctx.lineWidth = 2;
  ctx.setLineDash([8, 6]);
  ctx.stroke();
  ctx.setLineDash([]);
  drawAnchor(ctx, x, y);
  ctx.restore();
}

/** How to draw the areas. */
export interface FxPaint {
  pass?: "all" | "bodies" | "rims"; // both, or one of them; "all"
  skipTick?: boolean; // this frame's other pass has already moved the effects on
  dim?: number; // factor on every opacity but a burst's flash; 1
  hoverId?: string | null; // gets a dashed outline
}

/** One window's effects. It never clears the surface. A frame in two passes draws the bodies first. */
export interface FxLayer {
  render: (ctx: CanvasRenderingContext2D, state: Pick<BoardState, "fx">, geo: Geo, now: number, opts?: FxPaint) => void; // `now` is the frame's time stamp in ms
  spawnBurst: (fx: Fx) => void; // plays a clean burst; never one that is replayed
  hasContent: (state: Pick<BoardState, "fx">) => boolean; // there is something to draw, what fades out included
  rimsAnimated: (state: Pick<BoardState, "fx">) => boolean; // the outlines move
  bodiesAnimated: (state: Pick<BoardState, "fx">) => boolean; // the insides move
}

/** The effects of a window, none yet. */
export function createFxLayer(): FxLayer {
  const stage: Stage = { zones: new Map(), passing: [] };
  return {
    render: (ctx, state, geo, now, { pass = "all", skipTick, dim = 1, hoverId } = {}) => {
      if (!skipTick) tick(stage, state.fx, now);
      const view = viewOf(ctx);
      const drawn = [...stage.zones.values(), ...stage.passing].filter(({ fx }) =>
        isInView(view, ...bodyOf(fx, geo, 1).box),
      );
      if (pass !== "rims") for (const rt of drawn) drawBody(ctx, rt, geo, now, dim);
      if (pass !== "bodies") for (const rt of drawn) drawRim(ctx, rt, geo, now, dim, rt.fx.id === hoverId);
    },
    spawnBurst: (fx) => {
      stage.passing.push(makeRuntime(fx));
    },
    hasContent: ({ fx }) => fx.length + stage.passing.length > 0,
    rimsAnimated: ({ fx }) => stage.passing.length > 0 || fx.some(({ style }) => style === "silence"),
    bodiesAnimated: ({ fx }) => stage.passing.length > 0 || fx.some(({ style }) => ANIMATED_BODY_STYLES.has(style)),
  };
}

/** How an effect looks at a moment: a zone stands still at its full size. */
function moment(rt: FxRuntime, now: number, dim: number) {
  const { scale, alpha, bloom } =
    rt.fx.mode === "burst" && !rt.scorch ? burstEnvelope(now - rt.born) : { scale: 1, alpha: 1, bloom: 0 };
  return { scale, A: dim * alpha * remaining(rt, now), bloom };
}

function drawBody(ctx: CanvasRenderingContext2D, rt: FxRuntime, geo: Geo, now: number, dim: number): void {
  const { scale, A, bloom } = moment(rt, now, dim);
  if (A <= 0.01) return;
  const body = bodyOf(rt.fx, geo, scale);
  ctx.save();
  try {
    traceFx(ctx, rt.fx, geo, scale);
    ctx.clip();
    if (rt.scorch) {
      const { soot } = SCORCH_PIGMENT;
      const burnt = keptGradient(
        ctx,
        "soot",
        [0, 1],
        [
          [0, soot, 0.3],
          [1, soot, 0.1],
        ],
      );
      fillGlow(ctx, burnt, body, A);
    } else BODIES[rt.fx.style]?.({ ...body, ctx, rt, A, t: now / 1000 });
    if (bloom > 0.01) {
      const flash = keptGradient(
        ctx,
        "bloom",
        [0, 1],
        [
          [0, HIGHLIGHT, 0.55],
          [0.6, HIGHLIGHT, 0.22],
          [1, HIGHLIGHT, 0],
        ],
      );
      fillGlow(ctx, flash, body, bloom);
    }
  } finally {
    ctx.restore();
  }
  if (!rt.scorch) return;
  traceFx(ctx, rt.fx, geo, 1);
  strokePath(ctx, SCORCH_PIGMENT.ring, 2, 0.4 * A);
}

/** Opacity of an outline; a silence breathes. */
function rimOpacity({ fx, seed }: FxRuntime, now: number): number {
  if (fx.style === "silence") return 0.55 + 0.38 * Math.sin((2.3 * now) / 1000 + seed);
  if (fx.style === "darkness") return 0.5;
  return fx.style === "fog" ? 0.6 : 0.92;
}

function drawRim(
  ctx: CanvasRenderingContext2D,
  rt: FxRuntime,
  geo: Geo,
  now: number,
  dim: number,
  hovered: boolean,
): void {
  const { scale, A } = moment(rt, now, dim);
  if (A <= 0.01 || rt.scorch) return;
  const k = lineScale(geo);
  ctx.lineJoin = "round";
  traceFx(ctx, rt.fx, geo, scale);
  strokePath(ctx, BOARD_VOID, 5.5 * k, 0.55 * A);
  strokePath(ctx, fxStyleMeta(rt.fx.style).rim, 2.5 * k, rimOpacity(rt, now) * A);
  if (!hovered) return;
  ctx.setLineDash([4, 4]);
  strokePath(ctx, HIGHLIGHT, 1, 0.85 * A);
  ctx.setLineDash([]);
}
