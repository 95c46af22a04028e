// What a class and a background start a character with, as printed and as chosen. Pure.
import type { Edition, EquipmentKit, ItemRow, KitEntry, KitGroup } from "../../catalogue/rows";
import type { Sheet } from "../../rules/types";

/** Who offers equipment. */
export type GearSourceKey = "cls" | "bg";

export interface GearSource {
  key: GearSourceKey;
  label: string; // "Fighter", "Acolyte background"
  kit: EquipmentKit; // with known slips put right
}

/** What the player chose, by place in the printed equipment, counted from 0. Lasts while the page and the character are open. */
export interface StartPicks {
  "cls:gold"?: boolean; // the class's gold in place of its equipment
  [option: `${GearSourceKey}:${number}`]: string; // by group: the option's letter
  [item: `${GearSourceKey}:${number}:${string}`]: string; // by group, letter, entry and, from the second on, unit: an item's name
}

/** The class, then the background, as far as they offer anything. */
export declare function gearSources(s: Pick<Sheet, "cls" | "bg">): GearSource[];

/** The letter that holds for a group: the one chosen, else the first. */
export declare function optionOf(source: GearSource, group: KitGroup, groupIndex: number, picks: StartPicks): string;

/** A line of a kit in words, with its money. */
export declare function entryWords(entry: KitEntry): string;

/** The items that answer "any martial weapon" and the like, or any of several such codes: plain things, each once, by name. */
export declare function chooseOptions(
  items: readonly ItemRow[],
  codes: string | readonly string[],
  ed: Edition,
): ItemRow[];

/** The first item that is a tool the character knows and that no other choice has; null for none. */
export declare function proficientOption(
  options: readonly ItemRow[],
  s: Pick<Sheet, "toolProf">,
  used: ReadonlySet<string>,
): ItemRow | null;

/** Codes of each printing's core books, the SRD's among them. */
export declare const CORE_BOOK: Readonly<Record<Edition, readonly string[]>>;
