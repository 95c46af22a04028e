// Places on a crowded board: no name covers another, nor the middle of another token.
import type { LabelBox, LabelItem, LabelSlot } from "../labelslots";
import { around, boxMap, isWithin, LABEL_STACK_GAP, slotBox } from "./boxes";

/** Steps each way in a crowd. */
export const LABEL_CROWD_STACK_MAX = 2;
/** The middle of a ring that no other name may cover, as a share of its radius. */
export const RING_CORE = 0.7;

const BESIDE: readonly LabelSlot[] = [
  { below: false, shift: 0 },
  { below: true, shift: 0 },
  { below: false, shift: 0, side: "right" },
  { below: false, shift: 0, side: "left" },
];
const INSIDE: LabelSlot = { below: false, shift: 0, inside: true };

/** The places a few steps away from the ring, for a name of that height. */
function stacked(h: number): LabelSlot[] {
  const slots: LabelSlot[] = [];
  for (let step = 1; step <= LABEL_CROWD_STACK_MAX; step++) {
    const by = step * (h + LABEL_STACK_GAP);
    slots.push({ below: false, shift: -by }, { below: true, shift: by });
  }
  return slots;
}

const shortened = (slots: readonly LabelSlot[]) => slots.map((slot): LabelSlot => ({ ...slot, short: true }));
const BESIDE_ALL = [...BESIDE, ...shortened(BESIDE)];

/** A place for each name; within `bounds`, where they are given, for a token that lies within them. */
export function placeCrowd(
  items: readonly LabelItem[],
  obstacles: readonly LabelBox[],
  bounds: LabelBox | undefined,
): LabelSlot[] {
  const region = Math.max(64, 3 * Math.min(...items.map(({ r }) => r)));
  const taken = boxMap(region); // the names placed so far, and the middle of every ring
  const avoided = boxMap(region);
  items.forEach(({ x, y, r }, i) => {
    taken.add(around(x, y, RING_CORE * r), i);
  });
  for (const box of obstacles) avoided.add(box);

  return items.map((item, i) => {
    const edge = bounds && isWithin(around(item.x, item.y, item.r), bounds) ? bounds : null;
    /** The first free slot that covers no obstacle, and the first free one of any kind. */
    const search = (slots: readonly LabelSlot[]) => {
      let free: LabelSlot | undefined;
      for (const slot of slots) {
        const box = slotBox(item, slot);
        if ((edge && !isWithin(box, edge)) || taken.hits(box, i)) continue;
        if (!avoided.hits(box)) return { clear: slot, free };
        free ??= slot;
      }
      return { clear: undefined, free };
    };

    const beside = search(item.sw ? BESIDE_ALL : BESIDE);
    let slot = beside.clear;
    if (!slot) {
      const short = item.sw ? shortened(stacked(item.sh ?? item.h)) : [];
      const further = search([...stacked(item.h), ...short]);
      slot = further.clear ?? beside.free ?? further.free ?? INSIDE;
    }
    taken.add(slotBox(item, slot));
    return slot;
  });
}
