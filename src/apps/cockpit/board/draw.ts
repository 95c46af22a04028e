// Draws the board: only when something changed or moves.
import { activeMiniId } from "../../../core/board/combat";
import type { BoardState, GridPoint, Mini } from "../../../core/board/types";
import { fxSnapG, gridToPx, miniSnapG } from "../../../core/geo";
import { BOARD_THEME } from "../../../core/palette";
import { drawFxGhost } from "../../../table/effects";
import { drawMiniGhost } from "../../../table/minis";
import { brushArea, withStroke } from "../ground";
import { aimOf, areaAt } from "./aim";
import type { Stage } from "./stage";

/** What moves by itself is drawn about 15 times a second. */
const MOVING_MS = 66;

/** The board as this window shows it: with what is being carried, and what a brush has painted so far. */
function boardNow({ w, carried }: Stage): BoardState {
  const board = withStroke(w.desk.board);
  if (!carried) return board;
  const { id, at } = carried;
  const moved = <Thing extends GridPoint & { id: string }>(list: Thing[]) =>
    list.map((one) => (one.id === id ? { ...one, ...at } : one));
  return { ...board, minis: moved(board.minis), fx: moved(board.fx), lights: moved(board.lights) };
}

/** Whoever the players do not see says so. */
const labelled = (mini: Mini): Mini => (mini.hidden ? { ...mini, name: `${mini.name} · hidden` } : mini);

/** Starts drawing; answers what asks for a frame. */
export function startDrawing(stage: Stage, ctx: CanvasRenderingContext2D): () => void {
  let isDue = false;
  let later: ReturnType<typeof setTimeout> | undefined;

  const ask = () => {
    clearTimeout(later);
    if (!isDue) requestAnimationFrame(draw);
    isDue = true;
  };

  function draw(time: number): void {
    isDue = false;
    const { w, painter, camera, cssW, cssH, dpr } = stage;
    if (!cssW || !cssH) return;
    const board = boardNow(stage);
    const geo = camera.geo();
    const activeId = activeMiniId(board);
    painter.paint(board, {
      w: cssW,
      h: cssH,
      dpr,
      geo,
      time,
      minis: board.minis.map(labelled),
      activeId,
      hoverId: w.selected,
      hoverFx: w.selected,
      aim: aimOf(w),
      seesAll: true,
    });
    drawHand(stage, ctx, time / 1000);
    if (painter.moves(board) || painter.bodiesMove(board) || activeId !== null) later = setTimeout(ask, MOVING_MS);
  }
  return ask;
}

/** What the next tap would do, where the pointer is. `t` is in seconds. */
function drawHand(stage: Stage, ctx: CanvasRenderingContext2D, t: number): void {
  const { w, camera, pointer, cursor } = stage;
  const geo = camera.geo();
  drawEdge(stage, ctx);
  const at = pointer ?? (cursor && { gx: cursor[0] + 0.5, gy: cursor[1] + 0.5 });
  const frame = (x: number, y: number, side: number) => {
    const from = gridToPx(geo, x, y);
    ctx.lineWidth = 4;
    ctx.strokeStyle = BOARD_THEME.recess;
    ctx.strokeRect(from.x, from.y, side * geo.cell, side * geo.cell);
    ctx.lineWidth = 2;
    ctx.strokeStyle = BOARD_THEME.ink;
    ctx.strokeRect(from.x, from.y, side * geo.cell, side * geo.cell);
  };
  if (cursor) frame(cursor[0], cursor[1], 1);
  const { hand } = w;
  const area = hand?.does === "aim" ? areaAt(hand, w.desk.board) : null;
  if (area) drawFxGhost(ctx, geo, area, t);
  if (!at) return;
  if (hand?.does === "place") {
    const { mini } = hand.msg;
    const { gx, gy } = miniSnapG(at.gx, at.gy, mini.cells);
    drawMiniGhost(ctx, geo, mini, gx, gy, mini.name, t);
  } else if (hand) return;
  else if (w.tool === "fog" || w.tool === "ground") {
    const { x, y, side } = brushArea(w.tool === "fog" ? stage.fog : stage.ground, at);
    frame(x, y, side);
  } else if (w.tool === "areas" && !w.selected)
    drawFxGhost(ctx, geo, { ...stage.area, ...fxSnapG(at.gx, at.gy), rot: 0 }, t);
}

/** The edge of what the table display shows: nobody there sees what lies beyond. */
function drawEdge({ w, camera }: Stage, ctx: CanvasRenderingContext2D): void {
  const { grid } = w.desk.board;
  const geo = camera.geo();
  const { x, y } = gridToPx(geo, -grid.ox / grid.cell, -grid.oy / grid.cell);
  ctx.save();
  ctx.lineWidth = 1;
  ctx.strokeStyle = BOARD_THEME.inkMuted;
  ctx.setLineDash([6, 6]);
  ctx.strokeRect(x, y, w.view.w * geo.scale, w.view.h * geo.scale);
  ctx.restore();
}
