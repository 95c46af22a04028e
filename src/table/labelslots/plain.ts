// Places over and under the rings, further out where names would overlap.
import type { LabelBox, LabelItem, LabelSlot } from "../labelslots";
import { LABEL_STACK_GAP, overlap, slotBox } from "./boxes";

/** Steps away from the ring, each way. */
export const LABEL_STACK_MAX = 3;
/** Steps that a name may take to keep off an obstacle. */
export const LABEL_PIP_STACK_MAX = 1;

/** The place `step` steps out, over the ring or under it. */
function placeAt(step: number, below: boolean, item: LabelItem, short: boolean): LabelSlot {
  const by = step * (((short && item.sh) || item.h) + LABEL_STACK_GAP);
  const slot: LabelSlot = { below, shift: below ? by : 0 - by };
  return short ? { ...slot, short } : slot;
}

interface Run {
  slots: LabelSlot[];
  lost: number; // names that cover another
  hits: number; // obstacles that names cover
}

/** A place for each name. */
export function placePlain(items: readonly LabelItem[], obstacles: readonly LabelBox[]): LabelSlot[] {
  const near = run(items, obstacles, 0);
  if (!obstacles.length) return near.slots;
  const far = run(items, obstacles, LABEL_PIP_STACK_MAX);
  const isBetter = far.lost < near.lost || (far.lost === near.lost && far.hits <= near.hits);
  return (isBetter ? far : near).slots;
}

/** All names in turn, each at most `reach` steps out for an obstacle's sake. */
function run(items: readonly LabelItem[], obstacles: readonly LabelBox[], reach: number): Run {
  const placed: LabelBox[] = [];
  const answer: Run = { slots: [], lost: 0, hits: 0 };

  const search = (item: LabelItem, short: boolean): LabelSlot | undefined => {
    let clear: LabelSlot | undefined;
    for (let step = 0; step <= LABEL_STACK_MAX; step++) {
      if (clear && step > reach) break;
      for (const below of [false, true]) {
        const slot = placeAt(step, below, item, short);
        const box = slotBox(item, slot);
        if (placed.some((other) => overlap(other, box))) continue;
        clear ??= slot;
        if (step <= reach && !obstacles.some((other) => overlap(other, box))) return slot;
        if (step > reach) return clear;
      }
    }
    return clear;
  };

  for (const item of items) {
    let found = search(item, false);
    let slot = found ?? placeAt(0, false, item, false);
    if (item.sw && (!found || found.shift)) {
      const short = search(item, true);
      if (short && (!found || !short.shift)) found = short;
      slot = found ?? placeAt(0, false, item, true);
    }
    if (!found) answer.lost++;
    const box = slotBox(item, slot);
    answer.hits += obstacles.filter((other) => overlap(other, box)).length;
    placed.push(box);
    answer.slots.push(slot);
  }
  return answer;
}
