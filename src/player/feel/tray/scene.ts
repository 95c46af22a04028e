// One throw as it is seen and heard, from the hand to the fade.
import { clamp } from "../../../core/geo";
import { invalidatePalette } from "../../../core/palette";
import { feel, haptic, sound } from "../feel";
import { pref } from "../prefs";
import { type DrawnDie, drawDie, type Quat, solid, type TrayDie } from "../solids";
import { FLIGHT, type Flight, fly, poseAt, spread, type Table } from "./flight";
import { type Caption, captionEnd, drawCaption, drawCrit, mixPaints, type Paints } from "./paint";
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
/** A frame moves the dice by no more than this, or a phone that falters at first would not see them fly. */
const MAX_STEP = 33;
/** How much later they may land for it. */
const PATIENCE = 600;

/** A throw in the tray. Times are on the page's clock, in ms. */
export interface Scene {
  ctx: CanvasRenderingContext2D;
  dice: DrawnDie[];
  turns: Quat[]; // how each die is turned now
  radius: number; // of a die on the table, pixels
  flight: Flight;
  table: Table;
  paints: Paints;
  caption: Caption;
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

/** Gives the surface its size in pixels. Setting even the same one again would cost the first frames of every throw. */
function resize({ canvas }: CanvasRenderingContext2D, width: number, height: number): void {
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
}

/** Sets a throw up for the window as it is now. It begins at once. */
export function stage(ctx: CanvasRenderingContext2D, res: ThrownRoll, kind: string, rolled: readonly TrayDie[]): Scene {
  const w = innerWidth;
  const h = innerHeight;
  const ratio = Math.min(MAX_RATIO, devicePixelRatio || 1);
  resize(ctx, Math.round(w * ratio), Math.round(h * ratio));
  ctx.setTransform(ratio, 0, 0, ratio, 0, 0);

  const drawn = rolled.slice(0, MAX_DICE);
  const n = drawn.length;
  const share = n <= 2 ? 0.13 : n <= 4 ? 0.11 : n <= 8 ? 0.085 : 0.068;
  const r = clamp(Math.min(w, h) * share, 22, 58);
  const thrown = drawn.map((d) => {
    const shape = solid(d.sides)!;
    const face = shape.faces.find(({ num }) => num === d.value) ?? shape.faces[Math.floor(rnd() * d.sides)]!;
    return { d, solid: shape, face, r };
  });
  const caption = { total: res.total ?? null, more: rolled.length - n, natural: markedNatural(res, kind) };
  const table = { w, h, top: captionEnd(caption, h) };
  invalidatePalette(); // the theme may have changed since the last throw
  const flight = fly(thrown, table, rnd);
  const paints = mixPaints(pref("diceColor"));
  const now = performance.now();
  return {
    ctx,
    dice: thrown.map((die) => ({ ...die, x: 0, y: 0, shake: 0, settled: false })),
    turns: [],
    radius: r,
    flight,
    table,
    paints,
    caption,
    start: now,
    last: now,
    patience: PATIENCE,
    settledAt: 0,
    heard: 0,
    lastBounce: 0,
  };
}

/** Shows the throw as it is at a frame, tapped or not. False once it is over. */
export function show(scene: Scene, frame: number, isTapped: boolean): boolean {
  const now = Math.max(frame, scene.start); // the first frame began before the throw did
  if (!scene.settledAt) wait(scene, now);
  if (isTapped && now - scene.start < THROW) land(scene, now);
  const t = now - scene.start;
  move(scene, t / 1000, now);
  if (t >= THROW && !scene.settledAt) settle(scene, now);
  const after = scene.settledAt && now - scene.settledAt;
  const hold = isTapped ? HOLD_TAPPED : scene.caption.natural ? HOLD_NATURAL : HOLD;
  const fade = clamp(1 - (after - hold) / FADE, 0, 1);
  if (fade === 0) return false;
  draw(scene, t, after, fade);
  return true;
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

/** Puts the dice where they are, seconds from the start, and sounds what they struck on the way. */
function move(scene: Scene, at: number, now: number): void {
  const { dice, turns, radius, flight } = scene;
  for (const [i, die] of dice.entries()) {
    const { x, y, high, q } = poseAt(flight.paths[i]!, at);
    turns[i] = q;
    Object.assign(die, { x, y, r: radius * (1 + 0.2 * high) }); // nearer to the eye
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
  scene.settledAt = now;
  for (const die of scene.dice) die.settled = true;
  sound("settle");
  const { natural } = scene.caption;
  if (natural) feel(natural === 20 ? "crit" : "fumble");
  else haptic("settle");
}

function draw({ ctx, dice, turns, paints, caption, table }: Scene, t: number, after: number, fade: number): void {
  ctx.globalAlpha = 1;
  ctx.clearRect(0, 0, table.w, table.h);
  ctx.globalAlpha = 0.86 * Math.min(1, t / 140, fade);
  ctx.fillStyle = paints.theme.recess;
  ctx.fillRect(0, 0, table.w, table.h);
  for (const [i, die] of dice.entries()) {
    const { dropped, real, label } = die.d;
    const counts = die.settled && !dropped;
    const isCrit = counts && caption.natural === 20 && real === 20 && label === "20";
    const shakes = counts && caption.natural === 1 && after < 320;
    die.shake = shakes ? Math.sin(after / 18) * (1 - after / 320) * 0.18 * die.r : 0;
    const colours = isCrit ? paints.crit : die.settled && dropped ? paints.dropped : paints.body;
    drawDie(ctx, die, turns[i]!, colours, fade);
    if (isCrit && after < 700) drawCrit(ctx, die, paints.theme.ok, after / 700);
  }
  if (!after) return;
  ctx.globalAlpha = fade * Math.min(1, after / 120);
  drawCaption(ctx, paints, caption, table.w, table.h);
}
