// Things that are bought many at once and used up one by one: "Arrows (20)".
import type { InventoryEntry, ItemSnapshot } from "../character/types";
import type { EntrySeed } from "./inventory";

const BUNDLE = /^(.+?)s? \((\d+)\)$/;

/** What a bundle is opened into. */
export interface Pieces extends EntrySeed {
  count: number; // of them in one bundle
}

/** What is in one bundle, each with its share of weight and price; null for a single thing. */
export function piecesOf(bundle: Pick<InventoryEntry, "name" | "item" | "custom">): Pieces | null {
  const { name, item, custom } = bundle;
  const [, piece, size] = custom ? [] : (BUNDLE.exec(name) ?? []);
  const count = Number(size);
  if (!piece || count < 2) return null;
  const share: ItemSnapshot = { ...item, name: piece };
  for (const field of ["weight", "value_gp"] as const) {
    const whole = item[field];
    if (typeof whole === "number") share[field] = whole / count;
  }
  return { name: piece, item: share, count };
}
