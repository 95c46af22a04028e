// One throw as it is seen and heard, from the hand to the fade. Each die has a small surface of its own, which the browser
// moves about: a phone is far quicker with those than with one as large as the window.
import { clamp } from "../../core/geo";
import { invalidatePalette } from "../../core/palette";
import { feel, haptic, sound } from "../feel";
import { pref } from "../prefs";
import { type DieColours, type DrawnDie, drawDie, type Quat, type SolidSides, solid, type TrayDie } from "../solids";
import { FLIGHT, type Flight, fly, poseAt, spread, type Table } from "./flight";
import { drawCrit, mixPaints, type Paints } from "./paint";
import { markedNatural, type ThrownRoll } from "./read";

/** Dice drawn at most; the rest are counted under the total. */
const MAX_DICE = 14;
/** More pixels than this nobody sees in motion. */
const MAX_RATIO = 2.5;

// The time of a throw, ms.
const THROW = FLIGHT * 1000;
const HOLD = 380;
const HOLD_NATURAL = 800; // with a natural 20 or 1
const HOLD_TAPPED = 120;
const FADE = 220;
const SHAKE = 320;
const RAYS = 700;
/** A frame moves the dice by no more than this, or a phone that falters at first would not see them fly. */
const MAX_STEP = 33;
/** How much later they may land for it. */
const PATIENCE = 600;

/** More dice than this in flight are drawn a little less sharp. */
const CROWD = 4;
/** Dice that leave the hand in one frame. A new surface costs a slow phone several milliseconds. */
const AT_ONCE = 3;

/** A die on its surface, in whose middle it is drawn. */
interface SeenDie extends DrawnDie {
  ctx: CanvasRenderingContext2D | null; // still in the hand
  reach: number; // of the surface from its middle, pixels of the page
  q: Quat; // how it is turned now
  isCrit: boolean; // will show a natural 20 that counts
}

/** A throw in the tray. Times are on the page's clock, in ms. */
export interface Scene {
  box: HTMLElement;
  dice: SeenDie[];
  radius: number; // of a die on the table, pixels
  ratio: number; // pixels of a surface to a pixel of the page
  flight: Flight;
  table: Table;
  paints: Paints;
  natural: 20 | 1 | null;
  start: number;
  last: number; // the frame before
  patience: number; // ms
  settledAt: number; // 0 before
  heard: number; // impacts that are over
  lastBounce: number; // when one was heard
}

/** A number from 0 up to 1 that leaves the ordinary source to the rolls. */
function rnd(): number {
  return (globalThis.crypto?.getRandomValues(new Uint32Array(1))[0] ?? Math.random() * 2 ** 32) / 2 ** 32;
}

function line(cls: string, text: string): HTMLElement {
  const made = document.createElement("div");
  made.className = cls;
  made.textContent = text;
  return made;
}

/** What stands above the dice once they lie; nothing without a total. */
function captionOf(total: number | null | undefined, more: number, natural: 20 | 1 | null): HTMLElement | null {
  if (total === null || total === undefined) return null;
  const caption = line("tray-said", "");
  caption.append(line("tray-total", String(total)));
  if (more) caption.append(line("tray-more", `+${more} more dice`));
  if (natural) caption.append(line(natural === 20 ? "tray-20" : "tray-1", `NATURAL ${natural}`));
  return caption;
}

/** Surfaces of earlier throws: a new one costs a slow phone several frames. */
const spare: CanvasRenderingContext2D[] = [];

/** A surface that reaches so far from its middle, in pixels of the page. */
function surface(reach: number, ratio: number): CanvasRenderingContext2D {
  const width = 2 * Math.ceil(reach * ratio);
  const at = spare.findIndex(({ canvas }) => canvas.width === width);
  const ctx = at < 0 ? document.createElement("canvas").getContext("2d") : spare.splice(at, 1)[0];
  if (!ctx) throw new Error("no drawing surface");
  if (at < 0) {
    ctx.canvas.width = width;
    ctx.canvas.height = width;
  }
  ctx.canvas.style.width = `${width / ratio}px`;
  ctx.setTransform(ratio, 0, 0, ratio, width / 2, width / 2);
  return ctx;
}

/** Keeps the surfaces of a throw that is over. */
export function strike({ dice }: Scene): void {
  spare.push(...dice.flatMap(({ ctx }) => ctx ?? []));
  spare.splice(0, spare.length - MAX_DICE);
}

/** Sets a throw up in the tray, for the window as it is now. It begins at once. */
export function stage(box: HTMLElement, res: ThrownRoll, kind: string, rolled: readonly TrayDie[]): Scene {
  const w = innerWidth;
  const h = innerHeight;
  const drawn = rolled.slice(0, MAX_DICE);
  const n = drawn.length;
  const share = n <= 2 ? 0.13 : n <= 4 ? 0.11 : n <= 8 ? 0.085 : 0.068;
  const r = clamp(Math.min(w, h) * share, 22, 58);
  const ratio = Math.min(MAX_RATIO, devicePixelRatio || 1);

  const natural = markedNatural(res, kind);
  const caption = captionOf(res.total, rolled.length - n, natural);
  box.replaceChildren(...(caption ? [caption] : []));
  box.classList.remove("landed");
  box.style.opacity = "";
  const table = { w, h, top: caption?.getBoundingClientRect().bottom ?? 0 };

  invalidatePalette(); // the theme may have changed since the last throw
  const paints = mixPaints(pref("diceColor"));
  const dice = drawn.map((d): SeenDie => {
    const shape = solid(d.sides)!;
    const face = shape.faces.find(({ num }) => num === d.value) ?? shape.faces[Math.floor(rnd() * d.sides)]!;
    const isCrit = natural === 20 && !d.dropped && d.real === 20 && d.label === "20";
    const reach = r * (isCrit ? 2.7 : 1.3);
    const crowd = n > CROWD;
    return { d, solid: shape, face, x: 0, y: 0, r, settled: false, crowd, ctx: null, reach, q: [1, 0, 0, 0], isCrit };
  });
  const flight = fly(dice, table, rnd);
  const now = performance.now();
  return {
    box,
    dice,
    radius: r,
    ratio,
    flight,
    table,
    paints,
    natural,
    start: now,
    last: now,
    patience: PATIENCE,
    settledAt: 0,
    heard: 0,
    lastBounce: 0,
  };
}

/** Throws a die unseen and unheard, for a few frames: its numbers are then written, and the code has run. */
function rehearse(sides: SolidSides): void {
  const die: TrayDie = { sides, value: 1, label: "1" };
  const scene = stage(document.createElement("div"), { expr: "", rolls: [1], total: 1 }, "", [die]);
  scene.heard = scene.flight.impacts.length;
  for (const one of scene.dice) one.crowd = true; // for the pictures of its numbers
  for (let frame = 0; frame < 4; frame += 1) show(scene, scene.start + frame * MAX_STEP, false);
  strike(scene);
}

/** What prepares a size of die for its first throw, in this order. */
export const REHEARSALS: readonly ((sides: SolidSides) => unknown)[] = [solid, rehearse];

/** Shows the throw as it is at a frame, tapped or not. False once it is over. */
export function show(scene: Scene, frame: number, isTapped: boolean): boolean {
  const now = Math.max(frame, scene.start); // the first frame began before the throw did
  if (!scene.settledAt) {
    wait(scene, now);
    if (isTapped && now - scene.start < THROW) land(scene, now);
    move(scene, now);
    if (now - scene.start < THROW) return true;
    settle(scene, now);
  }
  const after = now - scene.settledAt;
  rest(scene, after);
  const hold = isTapped ? HOLD_TAPPED : scene.natural ? HOLD_NATURAL : HOLD;
  const fade = clamp(1 - (after - hold) / FADE, 0, 1);
  if (fade < 1) scene.box.style.opacity = String(fade);
  return fade > 0;
}

/** Leaves out of the flight what a slow frame took too long. */
function wait(scene: Scene, now: number): void {
  const lost = clamp(now - scene.last - MAX_STEP, 0, scene.patience);
  scene.start += lost;
  scene.patience -= lost;
  scene.last = now;
}

/** Ends the flight early: the dice land where they are. */
function land(scene: Scene, now: number): void {
  const { flight, radius, table } = scene;
  const here = flight.paths.map((path) => ({ ...poseAt(path, (now - scene.start) / 1000), r: radius }));
  spread(here, table);
  for (const [i, { x, y }] of here.entries()) Object.assign(flight.paths[i]!.at(-1)!, { x, y });
  scene.heard = flight.impacts.length;
  scene.start = now - THROW;
}

/** Puts the middle of a die's surface at a point of the window, on whole pixels, or its number would blur. */
function place({ ctx }: SeenDie, x: number, y: number, ratio: number): void {
  if (!ctx) return;
  const half = ctx.canvas.width / 2;
  const at = (v: number) => (Math.round(v * ratio) - half) / ratio;
  ctx.canvas.style.transform = `translate(${at(x)}px, ${at(y)}px)`;
}

function paint(die: SeenDie, colours: DieColours): void {
  const { ctx } = die;
  if (!ctx) return;
  const reach = ctx.canvas.width;
  ctx.globalAlpha = 1;
  ctx.clearRect(-reach, -reach, 2 * reach, 2 * reach);
  drawDie(ctx, die, die.q, colours);
}

/** Shows the dice where they are in the air, and sounds what they struck on the way. */
function move(scene: Scene, now: number): void {
  const { box, dice, radius, ratio, flight, paints } = scene;
  const at = (now - scene.start) / 1000;
  const inHand = dice.filter(({ ctx }) => !ctx);
  for (const die of at < FLIGHT ? inHand.slice(0, AT_ONCE) : inHand) {
    die.ctx = surface(die.reach, ratio);
    box.append(die.ctx.canvas);
  }
  for (const [i, die] of dice.entries()) {
    const { x, y, high, q } = poseAt(flight.paths[i]!, at);
    die.q = q;
    die.r = radius * (1 + 0.2 * high); // nearer to the eye
    paint(die, paints.body);
    place(die, x, y, ratio);
  }
  for (; scene.heard < flight.impacts.length; scene.heard += 1) {
    const impact = flight.impacts[scene.heard]!;
    if (impact.at > at) break;
    if (now - scene.lastBounce < 35) continue;
    scene.lastBounce = now;
    const gain = clamp(0.9 * impact.force, 0.15, 1);
    sound("bounce", { gain, pitch: 0.85 + 0.3 * rnd() });
    if (gain > 0.3) haptic("bounce");
  }
}

function settle(scene: Scene, now: number): void {
  const { dice, paints, natural } = scene;
  scene.settledAt = now;
  scene.box.classList.add("landed");
  for (const die of dice) {
    die.settled = true;
    paint(die, die.isCrit ? paints.crit : die.d.dropped ? paints.dropped : paints.body);
  }
  sound("settle");
  if (natural) feel(natural === 20 ? "crit" : "fumble");
  else haptic("settle");
}

/** What still moves once the dice lie: the rays of a natural 20, and the dice that shiver at a natural 1. */
function rest({ dice, radius, ratio, flight, paints, natural }: Scene, after: number): void {
  for (const [i, die] of dice.entries()) {
    if (die.isCrit) {
      paint(die, paints.crit);
      if (die.ctx && after < RAYS) drawCrit(die.ctx, die, paints.rays, after / RAYS);
    }
    if (natural === 1 && !die.d.dropped) {
      const { x, y } = flight.paths[i]!.at(-1)!;
      const aside = Math.sin(after / 18) * Math.max(0, 1 - after / SHAKE) * 0.18 * radius;
      place(die, x + aside, y, ratio);
    }
  }
}
