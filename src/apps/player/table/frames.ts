// Draws the board, only while it is on screen and only when something changed or moves.
import { publicActiveId, publicMinis } from "../../../core/board/publicnames";
import type { DirtyTag, Geo } from "../../../core/board/types";
import type { MessageHandler } from "../../../core/bus/types";
import { PC_TOKEN_COLOR } from "../../../core/character-token";
import { $ } from "../../../core/elements";
import { miniSnapG, pxToGrid } from "../../../core/geo";
import { findById, isNumber } from "../../../core/read";
import { drawFxGhost } from "../../../table/effects";
import { filterOf } from "../../../table/filter";
import { drawMiniGhost } from "../../../table/minis";
import { type BoardPainter, createBoardPainter } from "../../../table/painter";
import { createPerfMon, type PerfStats } from "../../../table/perf";
import { board, bus, char, onBoard, onBus } from "../app/app";
import { getArmedSummon, onArmChange, onTemplateChange } from "../app/hooks";
import { toast } from "../app/sheets";
import { paintTplCount, syncTemplate, tplAnchored, tplOrigin } from "./areas";
import { dropFingers } from "./input";
import { addPing, dropPings, followPings } from "./pings";
import { tab } from "./state";
import { applyCentre, frameBoard, geo, mapKey, resize, shownMinis } from "./view";

/** What the player is placing, and the insides of spell areas, move 30 times a second. Changes are painted at once. */
const MOVING_MS = 33;

/** What moves by itself, 15 times a second, once the player has not touched the board for a while. */
const AMBIENT_MS = 66;
const RECENT_INPUT_MS = 1500;

const perf = createPerfMon("player");
let ctx: CanvasRenderingContext2D | null = null;
let painter: BoardPainter | null = null;
let isRunning = false;
let lastPaint = 0; // time stamp of that frame, ms; 0 before the first

/** What the frames have cost. */
export const perfStats: () => PerfStats = perf.stats;

const markDirty = () => {
  tab.dirty = true;
};

/** Makes the layers that draw onto the tab's canvas, and follows the board and the bus. Once, when the board is mounted. */
export function prepareFrames(): void {
  ctx = tab.canvas?.getContext("2d", { alpha: false }) ?? null;
  if (!ctx) throw new Error("this device cannot draw the board");
  painter = createBoardPainter(ctx, markDirty, perf);
  onBoard(followBoard);
  onBus(hear);
  onArmChange(tab.paint.placeBar);
  onTemplateChange(tab.paint.placeBar);
  bus.onBridgeError((_type, why, msg) => {
    if (msg.t !== "fx:del") return;
    toast(`your template was not removed — ${why}`);
    bus.send({ t: "state:req" });
  });
  addEventListener("jw:mini-image", markDirty);
  ctx.canvas.addEventListener("contextrestored", markDirty); // it comes back empty from a phone's sleep
}

// ---------------------------------------------------------------- the loop

/** Starts the frames; they stop by themselves when the tab is hidden. */
export function start(): void {
  if (isRunning) return;
  isRunning = true;
  requestAnimationFrame(frame);
}

function frame(time: number): void {
  if (!tab.host?.classList.contains("active")) {
    isRunning = false;
    dropFingers();
    dropPings();
    tab.paint.aimLayout(); // the header gets its plates back
    return;
  }
  requestAnimationFrame(frame);
  if (Math.min(2, devicePixelRatio || 1) !== tab.dpr) resize(); // another screen, or one that is zoomed
  perf.frameStart(time);
  if (isDue(time)) paint(time);
  perf.frameEnd();
}

/** Paints now: a canvas that was given another size is empty until then. */
export function paintNow(): void {
  if (tab.dirty) paint(performance.now());
}

/** Whether this frame has something new to show. */
function isDue(time: number): boolean {
  if (tab.dirty || !tab.framed || tab.wantCentre) return true;
  const since = time - lastPaint;
  if (since < MOVING_MS - 4) return false; // screens do not keep exact time
  if (isSteered()) return true;
  const isQuiet = time - tab.lastInputTs >= RECENT_INPUT_MS;
  return (!isQuiet || since >= AMBIENT_MS - 4) && isAmbient();
}

/** Whether something moves that the player is placing, or the inside of a spell area. */
function isSteered(): boolean {
  const isPlacing = (tab.ghost && getArmedSummon()) || tab.selfSpot || syncTemplate();
  return !!isPlacing || painter?.bodiesMove(board) === true;
}

/** Whether the board moves by itself. */
function isAmbient(): boolean {
  return painter?.moves(board) === true || publicActiveId(board.combat, board.minis) !== null;
}

// ---------------------------------------------------------------- a frame

function paint(time: number): void {
  if (!painter) return;
  if (!tab.cssW) resize();
  frameBoard();
  applyCentre();
  const { cssW: w, cssH: h, dpr } = tab;
  if (!w || !h) return;
  const view = geo();
  lastPaint = time;
  painter.paint(board, {
    w,
    h,
    dpr,
    geo: view,
    time,
    minis: publicMinis(shownMinis()),
    activeId: publicActiveId(board.combat, board.minis),
    hoverId: tab.drag?.mini.id,
    hoverFx: tab.ownZone,
    aim: tab.aimCtrl?.aim(),
  });
  drawGhosts(view, time / 1000);
  followPings();
  showAround();
  tab.dirty = false;
}

/** What the player is about to place. `t` is in seconds. */
function drawGhosts(view: Geo, t: number): void {
  if (!ctx) return;
  const summon = getArmedSummon();
  if (summon && tab.ghost) {
    const at = pxToGrid(view, tab.ghost.x, tab.ghost.y);
    const { gx, gy } = miniSnapG(at.gx, at.gy, summon.cells);
    drawMiniGhost(ctx, view, summon, gx, gy, summon.name, t);
  }
  if (tab.selfSpot && char) {
    const { gx, gy } = tab.selfSpot;
    drawMiniGhost(ctx, view, { cells: 1, color: PC_TOKEN_COLOR }, gx, gy, char.name, t);
  }
  const tpl = syncTemplate();
  const origin = tpl && tplOrigin();
  if (!origin) return;
  drawFxGhost(ctx, view, { ...tpl.zone, ...origin }, t);
  paintTplCount(origin);
}

let lastFilter = "";
let lastHud = "";

/** The canvas's brightness, and the line over it, where they changed. */
function showAround(): void {
  const filter = filterOf(board);
  if (filter !== lastFilter && tab.canvas) tab.canvas.style.filter = filter;
  lastFilter = filter;
  const words = board.doom > 0 ? `Doom ${board.doom}` : "";
  const hud = $("tvHud");
  if (!hud || words === lastHud) return;
  lastHud = words;
  hud.textContent = words;
  hud.hidden = !words;
}

// ---------------------------------------------------------------- what the table does

let isFirstBoard = true;

function followBoard(dirty: DirtyTag): void {
  if (dirty === "full" || dirty === "map") {
    const key = mapKey(board.map);
    // The tab may have opened on an empty board, before the table's had come.
    const isNew = key !== tab.framedMap || (isFirstBoard && !tab.lastInputTs && !tab.tpl);
    isFirstBoard &&= dirty !== "full";
    if (isNew && !tab.pointers.size && !tab.aimCtrl) {
      tab.framed = false;
      tab.framedMap = key;
    }
  }
  const isZoneGone = tab.ownZone !== null && !findById(board.fx, tab.ownZone);
  if (isZoneGone || (tab.tpl && tab.tpl.painted !== tplAnchored())) tab.paint.placeBar();
  tab.paint.selfControl();
  tab.dirty = true;
}

/** Hears every message before the board takes it. What is replayed after a lost link shows no passing effects. */
const hear: MessageHandler = (msg, meta) => {
  const view = msg.t === "view" ? msg : msg.t === "state:full" ? msg.view : undefined;
  if (isNumber(view?.w) && isNumber(view.h) && view.w > 100) {
    tab.tableView = { w: view.w, h: Math.max(100, view.h) };
    tab.dirty = true;
  }
  if (meta.catchup) return;
  if (msg.t === "ping") addPing(msg);
  else painter?.flash(msg, board);
  if (msg.t === "fx:add") tab.dirty = true;
};
