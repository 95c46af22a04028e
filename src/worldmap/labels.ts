// Where the pins' names go, so that they cover neither each other nor the pins. Measures and draws nothing. All in CSS pixels.

/** Height of a name. */
export const LABEL_H = 18;
/** From a pin's centre to a name beside it. */
export const GAP = 11;
/** Half the side of the square that a pin covers. */
export const DOT_R = 10;
/** From a pin's centre to the middle of a name above or below it. */
export const DROP = 20;

/** Between a name and the stage's sides. */
const MARGIN = 2;

/** A name to place. */
export interface PinLabel {
  x: number; // its pin on the stage
  y: number; // likewise, down
  w: number; // the name's measured width
  text: string; // the name
  shorten?: (maxW: number) => { text: string; w: number }; // cuts it to a width, when it is wider than the stage
}

/** A placed name. */
export interface PlacedLabel {
  x: number; // left edge
  y: number; // middle line
  text: string; // as it fits
}

/** A place for every name, in their order. None is left out. */
export function placeLabels(
  items: readonly PinLabel[],
  stageW: number,
  stageH: number,
  opts: { h?: number; gap?: number; dot?: number; drop?: number } = {},
): PlacedLabel[] {
  if (!Array.isArray(items)) return [];
  const h = opts.h || LABEL_H;
  const gap = opts.gap || GAP;
  const dot = opts.dot || DOT_R;
  const drop = opts.drop || DROP;
  const dots = boxesOf(dot + h / 2, stageW);
  const names = boxesOf(h, stageW);
  for (const { x, y } of items) dots.add(x - dot, x + dot, y);

  return items.map((item: PinLabel) => {
    const room = stageW - 2 * MARGIN;
    const { text, w } = item.w > room && item.shorten ? item.shorten(room) : item;
    const { x, y } = item;
    const centred = Math.max(MARGIN, Math.min(x - w / 2, stageW - MARGIN - w));
    let [left, middle] = [centred, y + drop]; // where no spot is on the stage
    let fewest = Number.POSITIVE_INFINITY;
    // At its right, at its left, under it, over it.
    for (let spot = 0; spot < 4 && fewest; spot++) {
      const atX = spot === 0 ? x + gap : spot === 1 ? x - gap - w : centred;
      const atY = spot === 2 ? y + drop : spot === 3 ? y - drop : y;
      if (atX < MARGIN || atX + w > stageW - MARGIN || atY < h / 2 || (stageH && atY + h / 2 > stageH)) continue;
      const isOnOwn = atX < x + dot && atX + w > x - dot && Math.abs(atY - y) < dot + h / 2;
      const own = isOnOwn ? 1 : 0; // its own pin does not count
      let covered = dots.count(atX, atX + w, atY, fewest + own) - own;
      if (covered < fewest) covered += names.count(atX, atX + w, atY, fewest - covered);
      if (covered < fewest) [left, middle, fewest] = [atX, atY, covered];
    }
    names.add(left, left + w, middle);
    return { x: left, y: middle, text };
  });
}

const COLUMN = 40; // px
const LAST_ROW = 500; // holds all that lies further down

/**
 * Boxes of one height, which meet one that is looked for when their middles are less than `reach` apart. They lie in rows and
 * columns by their left ends, as plain numbers that are compared without a branch: a frame with hundreds of names compares
 * them a hundred thousand times.
 */
function boxesOf(reach: number, stageW: number) {
  const columns = Math.max(1, Math.ceil(stageW / COLUMN) || 0);
  const cells: number[][] = [];
  let widest = 0;
  const columnOf = (x: number) => Math.max(0, Math.min(Math.floor(x / COLUMN), columns - 1));
  const rowOf = (y: number) => Math.max(0, Math.min(Math.floor(y / reach) + 1, LAST_ROW)); // the first is above the stage
  return {
    add(left: number, right: number, y: number) {
      const at = rowOf(y) * columns + columnOf(left);
      while (cells.length <= at) cells.push([]);
      cells[at]!.push(left, right, y);
      widest = Math.max(widest, right - left);
    },
    /** How many of them a box covers; from `enough` on it may stop counting. */
    count(left: number, right: number, y: number, enough: number): number {
      let covered = 0;
      const [from, to, middle] = [columnOf(left - widest), columnOf(right), rowOf(y)];
      for (let row = Math.max(0, middle - 1); row <= middle + 1 && covered < enough; row++) {
        const last = Math.min(row * columns + to, cells.length - 1);
        for (let at = row * columns + from; at <= last; at++) {
          const cell = cells[at]!;
          for (let i = 0; i < cell.length; i += 3) {
            const isBeside = Number(cell[i]! < right) & Number(cell[i + 1]! > left);
            covered += isBeside & Number(Math.abs(cell[i + 2]! - y) < reach);
          }
        }
      }
      return covered;
    },
  };
}
