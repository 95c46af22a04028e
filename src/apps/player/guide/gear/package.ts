// A starting package as it comes into the Pack and the purse, and as it goes back. Pure: everything works on the record it is
// given, and the caller reports the edit.
import { editionOf } from "../../../../catalogue/data";
import type { ItemRow, KitEntry } from "../../../../catalogue/rows";
import type { CharacterRecord, InventoryEntry, StartGear } from "../../../../character/types";
import { applyArmorEquip, applyWeaponEquip, armorIdOf } from "../../../../gear/equip";
import { addStartingEntry, dropStartingEntries } from "../../../../gear/inventory";
import { addCoins, dropCoins } from "../../../../gear/purse";
import { nameKey } from "../../../../rules/grants";
import { startGearKey } from "../../../../rules/sheet";
import { chosenEntries, type GearSource, gpWords, type StartPicks, takesGold } from "../startkit";

/** What was taken, in gold and things. */
export interface Taken {
  gp: number;
  things: number; // entries of the Pack that came or grew
}

/**
 * Grants what was chosen, wears what can be worn and writes the receipt. `rolled` is the class's gold, where that was taken
 * in place of its equipment; null when its dice cannot be read. Without anything to grant nothing is written.
 */
export function grantPackage(
  c: CharacterRecord,
  items: readonly ItemRow[],
  sources: readonly GearSource[],
  picks: StartPicks,
  rolled: number | null,
): Taken {
  const catalogue = byName(items);
  const given: { entry: InventoryEntry; qty: number }[] = [];
  const give = (row: ItemRow | null, words: string, qty: number) => {
    const entry = words || row ? addStartingEntry(c, row ?? { name: words, custom: true }, qty) : null;
    if (entry) given.push({ entry, qty });
  };
  const summary: string[] = [];
  let gp = 0;
  let instead = 0; // gold in place of a package

  for (const source of sources) {
    const [before, goldBefore] = [given.length, gp];
    if (takesGold(source, picks)) {
      gp += rolled ?? 0;
    } else {
      for (const { entry, units } of chosenEntries(source, picks)) {
        gp += entry.gp || 0;
        grantEntry(entry, entry.choose ? units.map((unit) => `${picks[unit] ?? ""}`) : [], catalogue, c, give);
      }
      if (lacksQuiver(source, given.slice(before))) give(catalogue("Quiver", null, c), "Quiver", 1);
    }
    const gold = gp - goldBefore;
    if (given.length > before) summary.push(`the ${source.label} equipment`);
    else if (gold) {
      summary.push(`${gpWords(gold)} instead of the ${source.label} equipment`);
      instead += gold;
    }
  }
  if (!given.length && !gp) return { gp: 0, things: 0 };

  putOn(
    c,
    given.map(({ entry }) => entry),
  );
  addCoins(c, gp);
  c.startGear = {
    summary: `${summary.join("; ")}${gp > instead ? `, with ${gpWords(gp)}` : ""}`,
    key: startGearKey(c),
    cls: c.cls ?? "",
    background: c.background ?? "",
    items: given.map(({ entry, qty }) => ({ name: entry.name, qty, custom: entry.custom === true })),
    gp,
    boughtWithGold: instead > 0,
  };
  return { gp, things: given.length };
}

type Catalogue = (name: string, source: string | null | undefined, c: CharacterRecord) => ItemRow | null;

/** Finds a plain item by name: from the book that the kit names, else of the character's printing. */
function byName(items: readonly ItemRow[]): Catalogue {
  const rows = new Map<string, ItemRow[]>();
  for (const row of items) {
    const key = nameKey(row.name);
    const named = rows.get(key);
    if (named) named.push(row);
    else rows.set(key, [row]);
  }
  return (name, source, { edition }) => {
    const named = rows.get(nameKey(name)) ?? [];
    const plain = named.filter(({ magic }) => !magic);
    const open = plain.length ? plain : named;
    const isFrom = (row: ItemRow) => !!source && nameKey(row.source) === nameKey(source);
    return open.find(isFrom) ?? open.find((row) => editionOf(row) === (edition || "classic")) ?? open[0] ?? null;
  };
}

function grantEntry(
  entry: KitEntry,
  chosen: readonly string[],
  catalogue: Catalogue,
  c: CharacterRecord,
  give: (row: ItemRow | null, words: string, qty: number) => void,
): void {
  const qty = Math.max(1, entry.qty || 1);
  if (entry.item) give(catalogue(entry.item, entry.source, c), entry.label || entry.item, qty);
  else if (entry.choose) {
    for (const name of chosen) give(name ? catalogue(name, null, c) : null, "", 1);
  } else if (entry.special) give(null, entry.special.charAt(0).toUpperCase() + entry.special.slice(1), qty);
}

/** Some kits print a quiver in their text alone. */
function lacksQuiver({ kit }: GearSource, given: readonly { entry: InventoryEntry }[]): boolean {
  const has = (name: RegExp) => given.some(({ entry }) => name.test(entry.name));
  return /quiver/i.test(kit.text ?? "") && has(/^arrows\b/i) && !has(/quiver/i);
}

/** Wears the first suit of armour and any shield, and wields the weapons. */
function putOn(c: CharacterRecord, entries: readonly InventoryEntry[]): void {
  let isArmored = false;
  for (const entry of entries) {
    if (entry.equipped || entry.custom || !entry.item?.name) continue;
    const armor = armorIdOf(entry);
    const isSuit = armor !== null && armor !== "shield";
    if (isSuit ? isArmored : !armor && !entry.item.weapon_category) continue;
    isArmored ||= isSuit;
    entry.equipped = true;
    if (armor) applyArmorEquip(c, entry);
    else applyWeaponEquip(c, entry);
  }
}

/** Takes back what the receipt lists, as far as it is still there, and removes the receipt. False without one. */
export function dropStartGear(c: CharacterRecord): boolean {
  const taken: StartGear | undefined = c.startGear;
  if (!taken) return false;
  dropStartingEntries(c, taken.items);
  dropCoins(c, taken.gp);
  delete c.startGear;
  return true;
}

/** Whether the receipt is for another class or background than the character has now. One without a key never is. */
export function startGearStale(c: CharacterRecord): boolean {
  const key = c.startGear?.key;
  return typeof key === "string" && key !== "" && key !== startGearKey(c);
}
