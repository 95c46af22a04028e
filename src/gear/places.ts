// Which thing is drawn inside which.
import type { InventoryEntry } from "../character/types";
import { containerOf } from "../rules/load";
import { entryKey, isContainer } from "../rules/tables";

const DEPTH_MAX = 8;

/** Where everything in a Pack lies. */
export interface Places {
  loose: InventoryEntry[]; // in no container
  inside: (box: InventoryEntry) => readonly InventoryEntry[]; // directly
  holder: (e: InventoryEntry) => InventoryEntry | null;
  boxesFor: (e: InventoryEntry) => InventoryEntry[]; // containers that it can go into, one of each name
}

/** Sorts a Pack's entries into its containers. Those that hold each other in a circle are loose, so that nothing is hidden. */
export function placesOf(inv: readonly InventoryEntry[]): Places {
  const boxes = inv.filter(isContainer);
  const named = new Map(inv.flatMap((e) => (e.inside ? [[e, containerOf(boxes, e)] as const] : [])));
  /** Whether going outwards from a container ends before it comes to `e`. */
  const isClear = (from: InventoryEntry, e: InventoryEntry): boolean => {
    let at: InventoryEntry | null | undefined = from;
    for (let depth = 0; at && depth < DEPTH_MAX; depth++) {
      if (at === e) return false;
      at = named.get(at);
    }
    return !at;
  };
  const holders = new Map([...named].filter(([e, box]) => box && isClear(box, e)));
  const held = new Map<InventoryEntry, InventoryEntry[]>();
  for (const [e, box] of holders) if (box) held.set(box, [...(held.get(box) ?? []), e]);
  return {
    loose: inv.filter((e) => !holders.has(e)),
    inside: (box) => held.get(box) ?? [],
    holder: (e) => holders.get(e) ?? null,
    boxesFor: (e) => {
      const fit = boxes.filter((box) => box !== e && isClear(box, e));
      return fit.filter((box, i) => fit.findIndex((one) => entryKey(one) === entryKey(box)) === i);
    },
  };
}
