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

interface Box {
  x: number; // left edge
  y: number; // middle line
  w: number;
  h: number;
  of?: PinLabel; // the name whose pin it is; none for a name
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
  const taken = rowsOf(Math.max(h, 2 * dot));
  for (const item of items) taken.add({ x: item.x - dot, y: item.y, w: 2 * dot, h: 2 * dot, of: item });

  return items.map((item: PinLabel) => {
    const room = stageW - 2 * MARGIN;
    const { text, w } = item.w > room && item.shorten ? item.shorten(room) : item;
    const { x, y } = item;
    const centred = Math.max(MARGIN, Math.min(x - w / 2, stageW - MARGIN - w));
    const under: Box = { x: centred, y: y + drop, w, h };
    const spots = [{ x: x + gap, y, w, h }, { x: x - gap - w, y, w, h }, under, { x: centred, y: y - drop, w, h }];
    let best: Box | null = null;
    let fewest = Number.POSITIVE_INFINITY;
    for (const spot of spots) {
      const isInside = spot.x >= MARGIN && spot.x + w <= stageW - MARGIN && spot.y >= h / 2;
      if (!isInside || (stageH && spot.y + h / 2 > stageH)) continue;
      const covered = taken.count(spot, item, fewest);
      if (covered < fewest) [best, fewest] = [spot, covered];
      if (!covered) break;
    }
    best ??= under;
    taken.add(best);
    return { x: best.x, y: best.y, text };
  });
}

/** Boxes by the row of their middle: with rows as high as the highest of them, only neighbours can touch. */
function rowsOf(height: number) {
  const rows = new Map<number, Box[]>();
  const rowOf = ({ y }: Box) => Math.floor(y / height);
  return {
    add(box: Box) {
      const row = rows.get(rowOf(box));
      if (row) row.push(box);
      else rows.set(rowOf(box), [box]);
    },
    /** How many boxes this one covers, but for that name's own pin; it stops counting at `enough`. */
    count(box: Box, except: PinLabel, enough: number): number {
      let covered = 0;
      const middle = rowOf(box);
      for (let row = middle - 1; row <= middle + 1; row++) {
        for (const other of rows.get(row) ?? []) {
          const isApart =
            other.of === except ||
            other.x >= box.x + box.w ||
            other.x + other.w <= box.x ||
            Math.abs(other.y - box.y) >= (other.h + box.h) / 2;
          if (!isApart && ++covered >= enough) return covered;
        }
      }
      return covered;
    },
  };
}
