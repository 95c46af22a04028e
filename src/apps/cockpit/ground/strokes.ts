// Fog that was painted stroke by stroke, in as few rectangles as it takes: a board keeps only the newest of them.
import { FOG_OPS_MAX } from "../../../core/board/fog";
import type { BoardFog, FogOp } from "../../../core/board/types";

/** Everything that a board can hold. */
export const ALL: Omit<FogOp, "m"> = { x: -500, y: -500, w: 2000, h: 2000 };

const edges = (ops: readonly FogOp[], from: "x" | "y", size: "w" | "h") =>
  [...new Set(ops.flatMap((op) => [op[from], op[from] + op[size]]))].sort((a, b) => a - b);

/** The same fog, laid anew once it has many rectangles. */
export function tidied(fog: BoardFog): BoardFog {
  if (fog.ops.length <= FOG_OPS_MAX / 4) return fog;
  const [xs, ys] = [edges(fog.ops, "x", "w"), edges(fog.ops, "y", "h")];
  const [columnOf, rowOf] = [xs, ys].map((list) => new Map(list.map((at, i) => [at, i])));
  const open = ys.map(() => new Uint8Array(xs.length)); // between the edges, whether it is uncovered
  for (const { m, x, y, w, h } of fog.ops) {
    for (let row = rowOf!.get(y)!; row < rowOf!.get(y + h)!; row++)
      open[row]!.fill(m === "r" ? 1 : 0, columnOf!.get(x), columnOf!.get(x + w));
  }
  return { ...fog, ops: rectangles(open, xs, ys) };
}

/** What is open, as rectangles: runs of a row, joined with the same run of the row before. */
function rectangles(open: readonly Uint8Array[], xs: readonly number[], ys: readonly number[]): FogOp[] {
  const ops: FogOp[] = [];
  let above = new Map<string, FogOp>();
  open.slice(0, -1).forEach((row, at) => {
    const here = new Map<string, FogOp>();
    const [top, bottom] = [ys[at]!, ys[at + 1]!];
    for (let from = 0; from < row.length; from++) {
      if (!row[from]) continue;
      let to = from;
      while (row[to]) to++;
      const key = `${from}:${to}`;
      const before = above.get(key);
      const op = before ?? { m: "r", x: xs[from]!, y: top, w: xs[to]! - xs[from]!, h: 0 };
      op.h = bottom - op.y;
      if (!before) ops.push(op);
      here.set(key, op);
      from = to;
    }
    above = here;
  });
  return ops;
}
