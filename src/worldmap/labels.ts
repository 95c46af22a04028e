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
  for (const [i, { x, y }] of items.entries()) taken.add({ x: x - dot, y, w: 2 * dot, h: 2 * dot }, i);

  return items.map((item: PinLabel, i) => {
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
      const covered = taken.count(spot, i, fewest);
      if (covered < fewest) [best, fewest] = [spot, covered];
      if (!covered) break;
    }
    best ??= under;
    taken.add(best, -1);
    return { x: best.x, y: best.y, text };
  });
}

/**
 * Boxes by the row of their middle: with rows as high as the highest of them, only neighbours can touch. They lie as plain
 * numbers one after another, since a frame with hundreds of names compares them a hundred thousand times.
 */
function rowsOf(height: number) {
  const rows = new Map<number, number[]>();
  const rowOf = ({ y }: Box) => Math.floor(y / height);
  return {
    /** Takes a box; `of` is the place of the name whose pin it is, or -1 for a name. */
    add(box: Box, of: number) {
      const { x, y, w, h } = box;
      const row = rows.get(rowOf(box));
      if (row) row.push(x, x + w, y - h / 2, y + h / 2, of);
      else rows.set(rowOf(box), [x, x + w, y - h / 2, y + h / 2, of]);
    },
    /** How many boxes this one covers, but for that name's own pin; it stops counting at `enough`. */
    count(box: Box, except: number, enough: number): number {
      const [left, right, top, bottom] = [box.x, box.x + box.w, box.y - box.h / 2, box.y + box.h / 2];
      let covered = 0;
      const middle = rowOf(box);
      for (let at = middle - 1; at <= middle + 1; at++) {
        const row = rows.get(at) ?? [];
        for (let i = 0; i < row.length; i += 5) {
          if (row[i]! >= right || row[i + 1]! <= left || row[i + 2]! >= bottom || row[i + 3]! <= top) continue;
          if (row[i + 4] !== except && ++covered >= enough) return covered;
        }
      }
      return covered;
    },
  };
}
