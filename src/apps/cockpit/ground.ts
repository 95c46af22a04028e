// What lies under the creatures: the map's picture, its grid, fog and terrain. A stroke is sent once, when it ends.
import { terrainPaint } from "../../core/board/terrain";
import type { BoardMap, BoardState, GridPoint } from "../../core/board/types";
import type { BoardMessage } from "../../core/bus/types";
import { painted } from "../../core/repaint";
import { drawGround } from "./ground/panel";
import { ALL, tidied } from "./ground/strokes";
import type { Cockpit } from "./types";

/** A brush: what it paints, and how many squares a side. */
export interface Brush {
  paints: "uncover" | "cover" | "difficult" | "solid" | "clear";
  squares: 1 | 3 | 5;
}

const KINDS = { difficult: "d", solid: "s", clear: "" } as const;

const NO_MAP: BoardMap = { v: 2, name: "", base: null, props: [] };

/** What a brush has painted so far: the fog or the map as it will be; null between strokes. */
let painting: Pick<BoardState, "fog"> | Pick<BoardState, "map"> | null = null;

/** The board with the stroke that is being painted. */
export const withStroke = (board: BoardState): BoardState => (painting ? { ...board, ...painting } : board);

/** The squares under a brush: their first corner, and how many a side. */
export function brushArea({ squares }: Brush, { gx, gy }: GridPoint): { x: number; y: number; side: number } {
  const back = (squares - 1) / 2;
  return { x: Math.floor(gx) - back, y: Math.floor(gy) - back, side: squares };
}

/** Shows a stroke on this window alone, along a line in squares. */
export function stroke(w: Cockpit, brush: Brush, from: GridPoint, to: GridPoint): void {
  const steps = Math.max(1, Math.ceil(Math.max(Math.abs(to.gx - from.gx), Math.abs(to.gy - from.gy))));
  for (let step = 0; step <= steps; step++) {
    const part = step / steps;
    const at = { gx: from.gx + (to.gx - from.gx) * part, gy: from.gy + (to.gy - from.gy) * part };
    painting = dabbed(withStroke(w.desk.board), brush, at) ?? painting;
  }
}

/** One dab of a brush; null where it changes nothing. */
function dabbed({ fog, map }: BoardState, brush: Brush, at: GridPoint): typeof painting {
  const { x, y, side } = brushArea(brush, at);
  const { paints } = brush;
  if (paints === "uncover" || paints === "cover") {
    // Nothing is covered while the fog is off: covering begins with a board that is open.
    if (!fog.on && paints === "uncover") return null;
    const op = { m: paints === "uncover" ? ("r" as const) : ("c" as const), x, y, w: side, h: side };
    const last = fog.ops.at(-1);
    if (last && JSON.stringify(last) === JSON.stringify(op)) return null;
    return { fog: { on: true, ops: [...(fog.on ? fog.ops : [{ m: "r" as const, ...ALL }]), op] } };
  }
  const { terrain: _, ...rest } = map ?? NO_MAP;
  const terrain = terrainPaint(map?.terrain, x, y, x + side - 1, y + side - 1, KINDS[paints]);
  return { map: { ...rest, ...(terrain && { terrain }) } };
}

/** Sends the stroke as one step. */
export function endStroke(w: Cockpit): void {
  const done = painting;
  painting = null;
  if (!done) {
    if (w.tool === "fog" && !w.desk.board.fog.on) w.say("Nothing is covered yet: press Cover all first");
    return;
  }
  if ("fog" in done) send(w, "The fog is painted.", { t: "fog:set", fog: tidied(done.fog) });
  else send(w, "The ground is painted.", { t: "map:set", map: done.map });
}

const send = (w: Cockpit, text: string, msg: BoardMessage) => w.say(w.desk.commit({ text, board: [msg] }));

/** Covers the whole board, or lifts the fog from all of it. */
export function coverAll(w: Cockpit, on: boolean): void {
  send(w, on ? "The whole board is covered." : "The fog is lifted.", { t: "fog:set", fog: { on, ops: [] } });
}

/** Takes all marks off the ground. */
export function clearGround(w: Cockpit): void {
  const { map } = w.desk.board;
  if (!map) return;
  const { terrain: _, ...rest } = map;
  send(w, "The ground is cleared.", { t: "map:set", map: rest });
}

/** Mounts the panel for picture, upload and grid. Answers what draws it anew. */
export function mountGround(host: HTMLElement, w: Cockpit): () => void {
  const panel = drawGround(w, () => repaint());
  const repaint = painted(host, panel);
  return repaint;
}
