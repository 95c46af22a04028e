// The table display's canvases: as large as the projector, and painted only where something changed or moves.
import { drawFog, unfogged } from "../../core/board/fog";
import { publicActiveId, publicMinis } from "../../core/board/publicnames";
import type { Geo, Mini } from "../../core/board/types";
import { makeGeo } from "../../core/geo";
import { isAnimating } from "../../table/ambiance";
import { drawGridLayer } from "../../table/grid";
import { drawLights, lightsAnimated } from "../../table/lights";
import { drawActiveHalo, drawMinis } from "../../table/minis";
import type { Display } from "./display";
import { checkCalibDpr, syncTurnStrip, syncWorldView } from "./output";

const FRAME_MS = 30;

/** Layers that move are painted small and stretched, so that a large projector costs no more. */
const AMBIANCE_MAX = 960;
const GLOW_MAX = 1280;

/** What a blackout leaves of tokens and spell areas. */
const DIMMED = 0.25;

let lastTime = 0; // of the last painted frame

// Layers that had something to show, or moved, in the last frame need one more to clear or to settle.
let hadLights = false;
let hadBodies = false;
let hadMovingRims = false;

const scaled = (length: number, by: number) => Math.max(1, Math.round(length * by));

/** How much smaller than the page a moving layer is. */
const shrink = (d: Display, max: number) => Math.min(1, max / Math.max(1, d.cssW));

function sizeCanvas({ canvas }: CanvasRenderingContext2D, w: number, h: number): void {
  canvas.width = w;
  canvas.height = h;
}

/** Sizes the canvases to the page, marks everything and tells the other windows. Nothing when the size is the same. */
export function resize(d: Display): void {
  const { innerWidth: w, innerHeight: h } = window;
  const dpr = window.devicePixelRatio || 1;
  if (d.cssW !== 0 && d.cssW === w && d.cssH === h && d.dpr === dpr) return;
  Object.assign(d, { cssW: w, cssH: h, dpr });
  checkCalibDpr();
  const { map, amb, lights, fog, grid, fxa, fx } = d.ctx;
  for (const ctx of [map, fog, grid, fx]) {
    sizeCanvas(ctx, scaled(w, dpr), scaled(h, dpr));
    ctx.scale(dpr, dpr);
  }
  sizeCanvas(amb, scaled(w, shrink(d, AMBIANCE_MAX)), scaled(h, shrink(d, AMBIANCE_MAX)));
  for (const ctx of [lights, fxa]) sizeCanvas(ctx, scaled(w, shrink(d, GLOW_MAX)), scaled(h, shrink(d, GLOW_MAX)));
  paintedFog = null;
  Object.assign(d, { mapDirty: true, gridDirty: true, ambDirty: true, lightsDirty: true, fxDirty: true });
  d.announceView();
}

/**
 * A screen that slept, or whose graphics failed, gives canvases back empty, the fog's too. The map is out of sight until all
 * of them are painted again.
 */
export function followLosses(d: Display): void {
  const layers = Object.values(d.ctx);
  const follow = () => {
    const isLost = layers.some((ctx) => ctx.isContextLost());
    document.body.classList.toggle("lost", isLost);
    if (isLost) return;
    d.cssW = 0;
    resize(d);
  };
  for (const { canvas } of layers)
    for (const type of ["contextlost", "contextrestored"]) canvas.addEventListener(type, follow);
}

// ---- what is worked out once for each change of the board

/** What the players may see of the tokens. */
interface Seen {
  changes: number; // the change of the board that this belongs to
  minis: Mini[]; // outside the fog, under their public names
  activeId: string | null; // whose turn the strips tell
}

let seen: Seen = { changes: -1, minis: [], activeId: null };

function seenOn({ state, changes }: Display): Seen {
  if (seen.changes !== changes)
    seen = {
      changes,
      minis: publicMinis(unfogged(state.minis, state.fog)),
      activeId: publicActiveId(state.combat, state.minis),
    };
  return seen;
}

let checkedFog = -1;
let paintedFog: string | null = null; // what the fog's canvas shows; null for nothing

/** Lays the fog anew where it or the grid beneath it changed. */
function syncFog(d: Display): void {
  if (checkedFog === d.changes && paintedFog !== null) return;
  checkedFog = d.changes;
  const { fog, grid } = d.state;
  const signature = JSON.stringify([fog, grid.cell, grid.ox, grid.oy]);
  if (signature === paintedFog) return;
  paintedFog = signature;
  d.ctx.fog.clearRect(0, 0, d.cssW, d.cssH);
  drawFog(d.ctx.fog, fog, makeGeo(grid), d.cssW, d.cssH, { dpr: d.dpr });
  keepInPage(d.ctx.fog, fog.on);
  d.fxDirty = true; // tokens show only outside it
}

// ---- the loop

/** One animation frame. Asks for the next and paints at most every 30 ms. */
export function frame(d: Display, time: number): void {
  requestAnimationFrame((next) => frame(d, next));
  if (window.devicePixelRatio !== d.dpr) resize(d); // another screen, or a zoom that left the page as wide as it was
  syncWorldView(d);
  syncTurnStrip(d, () => seenOn(d).minis);
  syncFog(d);
  if (time - lastTime >= FRAME_MS) renderFrame(d, time);
}

/** Paints now whatever needs it. `time` is a frame's time stamp in ms. */
export function renderFrame(d: Display, time: number): void {
  const now = Math.max(time, lastTime);
  d.perf.frameStart(now);
  const seconds = lastTime === 0 ? 0.033 : Math.min(0.1, (now - lastTime) / 1000);
  lastTime = now;
  const { state } = d;
  const hasBodies = d.fx.hasContent(state) || seenOn(d).activeId !== null;
  const hasMovingRims = d.fx.rimsAnimated(state);
  // All of it before a canvas is touched: one of them may mark another.
  const needs = {
    amb: d.ambDirty || isAnimating(state),
    lights: d.lightsDirty || (state.lights.length > 0 ? lightsAnimated(state) : hadLights),
    bodies: d.fxDirty || (hasBodies ? seenOn(d).activeId !== null || d.fx.bodiesAnimated(state) : hadBodies),
    fx: d.fxDirty || hasMovingRims || hadMovingRims,
  };
  if (d.mapDirty) paintMap(d);
  if (needs.amb) paintAmbiance(d, seconds, now);
  if (needs.lights) paintLights(d, now);
  if (d.gridDirty) paintGrid(d);
  if (needs.bodies) paintBodies(d, now, hasBodies);
  if (needs.fx) paintTokens(d, now);
  d.fxDirty = false;
  hadBodies = hasBodies;
  hadMovingRims = hasMovingRims;
  d.perf.frameEnd();
}

// ---- the layers

const pageGeo = (d: Display): Geo => makeGeo(d.state.grid);
const glowGeo = (d: Display): Geo => makeGeo(d.state.grid, shrink(d, GLOW_MAX));
const dimOf = ({ state }: Display) => (state.scene === "blackout" ? DIMMED : 1);

/** Clears a canvas that is drawn at its own scale. */
const wipe = (ctx: CanvasRenderingContext2D) => ctx.clearRect(0, 0, ctx.canvas.width, ctx.canvas.height);

/** An empty canvas as large as the page still costs something in every frame. */
function keepInPage({ canvas }: CanvasRenderingContext2D, isKept: boolean): void {
  if (canvas.hidden === isKept) canvas.hidden = !isKept;
}

function paintMap(d: Display): void {
  const ctx = d.ctx.map;
  ctx.clearRect(0, 0, d.cssW, d.cssH);
  d.map.layout(pageGeo(d));
  d.map.draw(ctx, pageGeo(d));
  d.mapDirty = false;
  d.ambDirty = true; // its ground depends on whether there is a map
  d.perf.layer("map");
}

function paintAmbiance(d: Display, seconds: number, now: number): void {
  const ctx = d.ctx.amb;
  const { width, height } = ctx.canvas;
  const geo = makeGeo(d.state.grid, width / Math.max(1, d.cssW));
  const opts = { overlay: d.map.hasMap(), canSkip: !d.ambDirty, geo };
  if (!d.ambiance.render(ctx, width, height, d.state, seconds, now, opts)) return;
  d.ambDirty = false;
  d.perf.layer("amb");
}

function paintLights(d: Display, now: number): void {
  const ctx = d.ctx.lights;
  const { lights, motion } = d.state;
  hadLights = lights.length > 0;
  wipe(ctx);
  drawLights(ctx, lights, glowGeo(d), now, { motion });
  keepInPage(ctx, hadLights);
  d.lightsDirty = false;
  d.perf.layer("lights");
}

function paintGrid(d: Display): void {
  drawGridLayer(d.ctx.grid, d.cssW, d.cssH, d.state.grid, pageGeo(d), d.calib);
  d.gridDirty = false;
  d.perf.layer("grid");
}

/** The insides of spell areas, and the halo of whoever acts: what moves all the time during a fight. */
function paintBodies(d: Display, now: number, hasBodies: boolean): void {
  const ctx = d.ctx.fxa;
  const dim = dimOf(d);
  const { minis, activeId } = seenOn(d);
  wipe(ctx);
  d.fx.render(ctx, d.state, glowGeo(d), now, { dim, pass: "bodies" });
  if (activeId !== null) drawActiveHalo(ctx, glowGeo(d), minis, activeId, dim, now);
  // This pass may have begun to fade out an area that is gone from the board.
  keepInPage(ctx, hasBodies || d.fx.hasContent(d.state));
  d.perf.layer("fxa");
}

function paintTokens(d: Display, now: number): void {
  const ctx = d.ctx.fx;
  const geo = pageGeo(d);
  const dim = dimOf(d);
  ctx.clearRect(0, 0, d.cssW, d.cssH);
  // The pass of the insides has moved the effects on.
  d.fx.render(ctx, d.state, geo, now, { dim, pass: "rims", skipTick: true });
  drawMinis(ctx, seenOn(d).minis, geo, { dim, time: now, aim: d.aim });
  d.perf.layer("minis");
}
