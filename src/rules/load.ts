// What a character carries, and what that costs it in speed. Worked out here and nowhere else.

import type { CharacterRecord, InventoryEntry } from "../character/types";
import { nameKey } from "./grants";
import { carryCapMul, entryKey, isContainer, isWeightless } from "./tables";
import type { LoadState, Sheet } from "./types";

const COINS_PER_POUND = 50;

type Holder = (e: InventoryEntry) => InventoryEntry | null;

/** Tells of each entry of a Pack the container that it sits in; null when it is loose or its container is gone. */
function holderIn(inv: readonly InventoryEntry[]): Holder {
  let boxes: Map<string, InventoryEntry[]> | undefined; // of each name the first two, since no container holds itself
  return (e) => {
    const wanted = nameKey(e.inside);
    if (!wanted) return null;
    if (!boxes) {
      boxes = new Map();
      for (const box of inv.filter(isContainer)) {
        const same = boxes.get(entryKey(box));
        if (!same) boxes.set(entryKey(box), [box]);
        else if (same.length < 2) same.push(box);
      }
    }
    return boxes.get(wanted)?.find((box) => box !== e) ?? null;
  };
}

/** The container that a Pack entry sits in; null when it is loose or its container is gone. */
export function containerOf(inv: readonly InventoryEntry[], e: InventoryEntry): InventoryEntry | null {
  return holderIn(inv)(e);
}

/** Whether an entry sits, at any depth, inside something whose contents weigh nothing. Containers may sit in each other. */
function isWeightlessInside(holderOf: Holder, e: InventoryEntry): boolean {
  let at = holderOf(e);
  for (let depth = 0; at && depth < 6; depth++) {
    if (isWeightless(at)) return true;
    at = holderOf(at);
  }
  return false;
}

/** Pounds carried, coins included; what an extradimensional container holds weighs nothing. Not rounded. */
export function carriedWeightOf(ch: Pick<CharacterRecord, "inventory" | "coins">): number {
  const inv = ch.inventory ?? [];
  const holderOf = holderIn(inv);
  const counted = inv.filter((entry) => !isWeightlessInside(holderOf, entry));
  const weightOf = ({ item, qty }: InventoryEntry) => (typeof item?.weight === "number" ? item.weight * (qty || 1) : 0);
  const { pp, gp, ep, sp, cp } = ch.coins ?? {};
  const coins = [pp, gp, ep, sp, cp].reduce<number>((sum, count) => sum + (Number(count) || 0), 0);
  return counted.reduce((sum, entry) => sum + weightOf(entry), coins / COINS_PER_POUND);
}

/** The load against what the character can carry. */
export function encumbranceOf(ch: CharacterRecord, s: Pick<Sheet, "scores" | "size" | "features">): LoadState {
  const strength = (s.scores?.str ?? 10) * carryCapMul(s);
  const carried = carriedWeightOf(ch);
  const cap = strength * 15;
  const enc = strength * 5;
  const heavy = strength * 10;
  const variant = ch.variantEncumbrance === true && ch.edition !== "one";
  // A load of many small weights may miss its limit by a rounding error.
  const isAbove = (limit: number) => carried - limit > 1e-6;
  const state = isAbove(cap) ? "over" : !variant ? "ok" : isAbove(heavy) ? "heavy" : isAbove(enc) ? "encumbered" : "ok";
  const penalty = state === "heavy" ? 20 : state === "encumbered" ? 10 : 0;
  return { carried, cap, enc, heavy, variant, state, penalty };
}

/** Why the load lowers the speed, in words; empty when it does not. */
export function speedNote(s: Pick<Sheet, "load">): string {
  if (!s?.load) return "";
  const { state, carried, cap, enc, heavy } = s.load;
  const pounds = (weight: number) => String(Math.round(weight * 10) / 10);
  switch (state) {
    case "over":
      return `over carrying capacity (${pounds(carried)} / ${pounds(cap)} lb)`;
    case "heavy":
      return `heavily encumbered - variant rule (${pounds(carried)} lb, over ${pounds(heavy)} lb)`;
    case "encumbered":
      return `encumbered - variant rule (${pounds(carried)} lb, over ${pounds(enc)} lb)`;
    default:
      return "";
  }
}
