// A spell's area on the board: steering the armed one, placing it, and removing those that stand there.
import { type AreaPose, clampToRange, selfOrigin } from "../../../combat/range";
import { FX_MAX } from "../../../core/board/limits";
import { sanitizeFx } from "../../../core/board/state";
import type { Fx, PixelPoint } from "../../../core/board/types";
import { PLAYER_FX_MAX, zoneId, zoneSlug } from "../../../core/board/zones";
import { button, el, h, iconButton } from "../../../core/elements";
import { fxSnapG, gridToPx, pxToGrid } from "../../../core/geo";
import { board, bus, char } from "../app/app";
import { ownToken } from "../app/header/seat";
import { disarmTemplate, getArmedTemplate } from "../app/hooks";
import { toast } from "../app/sheets";
import { centreOn } from "./aiming";
import { tplInsideText } from "./covers";
import { ownZones, selfTokenId } from "./own";
import { followPlaced } from "./refusals";
import { type TemplateInHand, tab } from "./state";
import { whoPlaces } from "./tokens";
import { geo, spotInView } from "./view";

// ---------------------------------------------------------------- the area in hand

/** The armed area; null without one. Disarms a shape that no board can draw. Ask before every use. */
export function syncTemplate(): TemplateInHand | null {
  const spec = getArmedTemplate();
  if (spec && tab.tpl?.spec === spec) return tab.tpl;
  tab.tpl = null;
  tab.tplPress = null;
  if (!spec) return null;
  const { shape, sizeFt, style } = spec;
  const zone = sanitizeFx({ shape, sizeFt, style, mode: "zone", gx: 0, gy: 0, rot: 0 });
  if (!zone) {
    toast("that spell has no area to place");
    disarmTemplate();
    return null;
  }
  tab.ownZone = null;
  tab.dirty = true;
  tab.tpl = {
    spec,
    zone: { shape: zone.shape, sizeFt: zone.sizeFt, style: zone.style },
    ...{ gx: null, gy: null, rot: 0, originSet: false, painted: false, held: false },
  };
  const own = spec.self && ownToken();
  if (own && !(tab.cssW && spotInView(own))) centreOn(own.gx, own.gy); // what starts at the caster is aimed there
  return tab.tpl;
}

/** Whether the armed area starts at the player's own token. */
export function tplAnchored(): boolean {
  return syncTemplate()?.spec.self === true && ownToken() !== undefined;
}

const isAimed = ({ zone }: TemplateInHand) => zone.shape === "cone" || zone.shape === "line";

/** Whether a press moves where the armed area starts, rather than turning it. */
export function tplMovesOrigin(): boolean {
  const tpl = syncTemplate();
  return !!tpl && !tplAnchored() && !(isAimed(tpl) && tpl.originSet);
}

/** Where the armed area lies now; null without one and before the canvas has a size. */
export function tplOrigin(): AreaPose | null {
  const tpl = syncTemplate();
  if (!tpl) return null;
  const own = ownToken();
  if (tpl.spec.self && own) return selfOrigin(own, tpl.zone.shape, tpl.zone.sizeFt, tpl.rot);
  if (tpl.gx === null || tpl.gy === null) {
    if (!tab.cssW) return null;
    const middle = tab.wantCentre ?? pxToGrid(geo(), tab.cssW / 2, tab.cssH / 2); // the view may be about to move
    Object.assign(tpl, fxSnapG(middle.gx, middle.gy));
  }
  return { gx: tpl.gx!, gy: tpl.gy!, rot: tpl.rot };
}

/** A pointer this close to where an area starts, in pixels, gives no direction. */
const AIM_MIN_PX = 8;

const twoDecimals = (value: number) => Math.round(100 * value) / 100;

/** Moves or turns the armed area to a point of the canvas. */
export function steerTemplate(p: PixelPoint, moveOrigin: boolean): void {
  const tpl = syncTemplate();
  if (!tpl) return;
  tab.dirty = true;
  const own = ownToken();
  if (moveOrigin) {
    const point = pxToGrid(geo(), p.x, p.y);
    const { gx, gy } = fxSnapG(point.gx, point.gy);
    const near = own && tpl.spec.rangeFt ? clampToRange(own, gx, gy, tpl.spec.rangeFt) : null;
    tpl.gx = near?.clamped ? twoDecimals(near.gx) : gx;
    tpl.gy = near?.clamped ? twoDecimals(near.gy) : gy;
    return;
  }
  const from = tplAnchored() ? own : tplOrigin();
  if (!from) return;
  const { x, y } = gridToPx(geo(), from.gx, from.gy);
  if (Math.hypot(p.x - x, p.y - y) < AIM_MIN_PX) return;
  const degrees = (Math.atan2(p.y - y, p.x - x) * 180) / Math.PI;
  tpl.rot = turned(5 * Math.round(degrees / 5), 0);
}

/** Ends a press that steered the armed area. It fixes where a cone or line starts: later presses turn it. */
export function endSteering(p: PixelPoint, movedOrigin: boolean): void {
  steerTemplate(p, movedOrigin);
  const tpl = syncTemplate();
  if (!tpl || !movedOrigin || tpl.originSet || !isAimed(tpl)) return;
  tpl.originSet = true;
  tab.paint.placeBar();
}

const turned = (rot: number, by: number) => (((rot + by) % 360) + 360) % 360;

// ---------------------------------------------------------------- its bar

let countSpan: HTMLElement | null = null;
let countText = "";

/** What a drag does to the armed area now. */
function hintFor(tpl: TemplateInHand): string {
  const isAnchored = tplAnchored();
  if (isAnchored && tpl.zone.shape === "cube") return "Drag to aim."; // it lies against the token, on the side of the finger
  if (!isAimed(tpl)) return isAnchored ? "Centred on your token." : "Drag to move.";
  return isAnchored || tpl.originSet ? "Drag to aim." : "Drag to set where it starts, then drag to aim.";
}

/** Fills the place bar for the armed area. */
export function paintTemplateBar(bar: HTMLElement): void {
  const tpl = syncTemplate();
  if (!tpl) return;
  tpl.painted = tplAnchored();
  countText = "";
  countSpan = h("span", { class: "tv-tpl-count", "aria-live": "polite" });
  const how = tpl.spec.how.replace(/\w$/, "$&."); // the Cast sheet has it in the middle of a sentence
  const words = h("div", { class: "tv-tpl-words" }, [
    el("b", null, tpl.spec.spell.trim() || "Area"),
    el("span", "hint", `${how} ${hintFor(tpl)}`.trim()),
    countSpan,
  ]);
  const turns = isAimed(tpl) ? [turnButton("turnleft", -15), turnButton("turnright", 15)] : [];
  bar.append(
    words,
    ...turns,
    button("Place", placeTemplate, "small primary"),
    button("Cancel", disarmTemplate, "small"),
  );
  const origin = tplOrigin();
  if (origin) paintTplCount(origin);
}

function turnButton(name: "turnleft" | "turnright", by: number): HTMLButtonElement {
  return iconButton(name, `turn it 15 degrees ${by < 0 ? "anticlockwise" : "clockwise"}`, () => {
    const tpl = syncTemplate();
    if (tpl) tpl.rot = turned(tpl.rot, by);
    tab.dirty = true;
  });
}

/** Brings the bar's words on whom it covers up to date. */
export function paintTplCount(origin: AreaPose): void {
  const tpl = syncTemplate();
  if (!tpl || !countSpan) return;
  const text = ` ${tplInsideText({ ...tpl.zone, ...origin }, board.minis, selfTokenId())}`;
  if (text !== countText) countSpan.textContent = text;
  countText = text;
}

// ---------------------------------------------------------------- placing it

/** What areas placed from this page are called, by id. */
const placedNames = new Map<string, string>();

function placeTemplate(): void {
  const tpl = syncTemplate();
  if (!tpl) return;
  const own = whoPlaces();
  const origin = own && tplOrigin();
  if (!origin) return;
  const { gx, gy, rot } = origin;
  const { spec, zone } = tpl;
  if (spec.onPlace) {
    spec.onPlace({ shape: zone.shape, sizeFt: zone.sizeFt, gx, gy, rot });
    // Out of range, the Fight tab has armed a fresh one meanwhile.
    if (getArmedTemplate() === spec) disarmTemplate();
    return;
  }
  if (ownZones().length >= PLAYER_FX_MAX) {
    toast(`you have ${PLAYER_FX_MAX} templates on the board — tap one to remove it first`);
    return;
  }
  if (board.fx.length >= FX_MAX) {
    toast(`the table already has ${FX_MAX} effects — ask the DM to clear some`);
    return;
  }
  const name = spec.spell.trim() || "your template";
  const id = zoneId(own.id, spec.spell, spec.conc);
  placedNames.set(id, name);
  followPlaced({ kind: "fx", id, done: `Placed ${name} — tap it to remove`, lost: name, undo: () => forgetZone(id) });
  bus.send({ t: "fx:add", owner: own.id, fx: { id, owner: own.id, mode: "zone", ...zone, gx, gy, rot } });
  disarmTemplate();
}

// ---------------------------------------------------------------- those that stand on the board

function forgetZone(id: string): void {
  placedNames.delete(id);
  if (tab.ownZone === id) openOwnZone(null);
}

/** Opens the bar of one of the player's areas, or closes it. */
export function openOwnZone(zone: Fx | null): void {
  const id = zone?.id ?? null;
  if (tab.ownZone === id) return;
  tab.ownZone = id;
  tab.dirty = true;
  tab.paint.placeBar();
}

/** An area's name; one placed before the page was loaded is named from its id. */
function zoneName(id: string): string {
  const words = zoneSlug(id)
    .split("-")
    .filter(Boolean)
    .map((word) => word[0]!.toUpperCase() + word.slice(1));
  return placedNames.get(id) ?? (words.join(" ") || "Your template");
}

/** Fills the place bar for the area that is open. */
export function paintZoneBar(bar: HTMLElement): void {
  const id = tab.ownZone;
  if (!id) return;
  const remove = () => {
    if (char && ownZones().some((zone) => zone.id === id)) bus.send({ t: "fx:del", id, owner: char.id });
    forgetZone(id);
  };
  bar.append(
    el("span", null, `${zoneName(id)} —`),
    button("Remove", remove, "small"),
    button("Close", () => openOwnZone(null), "small"),
  );
}

// ---------------------------------------------------------------- for the console and tests

/** The armed area as the console and tests see it. */
export interface TemplateProbe extends Pick<Fx, "shape" | "sizeFt" | "style" | "rot"> {
  spell: string; // the spell's name
  gx: number | null; // where it starts, in squares; null until that is needed
  gy: number | null; // likewise, down
  anchored: boolean; // it starts at the player's own token
  originSet: boolean; // its start is fixed
}

/** The armed area's state, or null. */
export function templateState(): TemplateProbe | null {
  const tpl = syncTemplate();
  if (!tpl) return null;
  const { spec, zone, gx, gy, rot, originSet } = tpl;
  return { spell: spec.spell, ...zone, gx, gy, rot, anchored: tplAnchored(), originSet };
}
