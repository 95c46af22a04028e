// Things that another app put into a Pack by name alone, as Solo does: they get the record that the catalogue has of them.
import { findEntry } from "../catalogue/data";
import type { ItemRow } from "../catalogue/rows";
import type { CharacterRecord, InventoryEntry } from "../character/types";
import { snapshot } from "../rules/tables/items";
import { isPackWeapon } from "./equip";
import { FOUND } from "./found";

/** Whether an entry has no record, though no player typed it: what an adventure gave says where it is from. */
const isBare = ({ item, custom, note }: InventoryEntry) =>
  !Object.keys(item ?? {}).length && (!custom || note.startsWith(FOUND));

/** Whether a character carries such things. */
export const hasBareThings = ({ inventory }: Pick<CharacterRecord, "inventory">): boolean => inventory.some(isBare);

/** Gives them their records, in place. What the catalogue does not know stays as it is. */
export function addRecords(c: CharacterRecord, items: readonly ItemRow[]): void {
  const ed = c.edition ?? "classic";
  for (const entry of c.inventory.filter(isBare)) {
    const row = findEntry(items, entry.name, ed, ed);
    if (!row) continue;
    entry.item = snapshot(row);
    if (!entry.equipped || !isPackWeapon(entry.item)) continue;
    // Its attack row leaves the sheet with it.
    for (const weapon of c.weapons) if (weapon.name === entry.name) weapon.fromPack = true;
  }
}
