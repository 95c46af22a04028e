// The rectangles that names take, and which of them overlap.
import type { LabelBox, LabelItem, LabelSlot } from "../labelslots";

/** Gap between two steps away from the ring. */
export const LABEL_STACK_GAP = 8;

const MARGIN = 3; // around a name, so that two outlines never touch
const RING_GAP = 6; // between a ring and its name

/** What a name covers in a place, with its margin. */
export function slotBox(item: LabelItem, slot: LabelSlot): LabelBox {
  const { x, y, r } = item;
  if (slot.inside) return around(x, y, r);
  const w = (slot.short && item.sw) || item.w;
  const h = (slot.short && item.sh) || item.h;
  if (slot.side) return withMargin(slot.side === "right" ? x + r + RING_GAP : x - r - RING_GAP - w, y - h / 2, w, h);
  return withMargin(x - w / 2, (slot.below ? y + r + RING_GAP : y - r - RING_GAP - h) + slot.shift, w, h);
}

/** The square with half side `reach` around a point. */
export function around(x: number, y: number, reach: number): LabelBox {
  return { x0: x - reach, x1: x + reach, y0: y - reach, y1: y + reach };
}

function withMargin(left: number, top: number, w: number, h: number): LabelBox {
  return { x0: left - MARGIN, x1: left + w + MARGIN, y0: top - MARGIN, y1: top + h + MARGIN };
}

/** Whether two boxes share more than an edge. */
export function overlap(a: LabelBox, b: LabelBox): boolean {
  return a.x0 < b.x1 && b.x0 < a.x1 && a.y0 < b.y1 && b.y0 < a.y1;
}

/** Whether `inner` reaches over no edge of `outer`. */
export function isWithin(inner: LabelBox, outer: LabelBox): boolean {
  return inner.x0 >= outer.x0 && inner.x1 <= outer.x1 && inner.y0 >= outer.y0 && inner.y1 <= outer.y1;
}

/** Boxes sorted by where they are, so that a question meets only the few in its neighbourhood. */
export interface BoxMap {
  add: (box: LabelBox, owner?: number) => void;
  hits: (box: LabelBox, except?: number) => boolean; // one that overlaps it, whose owner is not `except`
}

/** An empty map whose regions are `side` pixels wide and high. */
export function boxMap(side: number): BoxMap {
  const regions = new Map<number, { box: LabelBox; owner: number }[]>();
  const at = (n: number) => Math.floor(n / side);
  // Two regions that share a number only cost a few more comparisons.
  const keyOf = (column: number, row: number) => column * 1_000_003 + row;
  return {
    add: (box, owner = -1) => {
      for (let column = at(box.x0); column <= at(box.x1); column++) {
        for (let row = at(box.y0); row <= at(box.y1); row++) {
          const region = regions.get(keyOf(column, row));
          if (region) region.push({ box, owner });
          else regions.set(keyOf(column, row), [{ box, owner }]);
        }
      }
    },
    hits: (box, except) => {
      for (let column = at(box.x0); column <= at(box.x1); column++) {
        for (let row = at(box.y0); row <= at(box.y1); row++) {
          const region = regions.get(keyOf(column, row));
          if (region?.some((one) => one.owner !== except && overlap(one.box, box))) return true;
        }
      }
      return false;
    },
  };
}
