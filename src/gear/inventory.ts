// What a character carries: the only place that adds and removes entries. Pure: everything works on the record it is given,
// the open one or a copy, and the caller reports the edit. Entries have the same name when `entryKey` says so.

import type { ItemRow } from "../catalogue/rows";
import { QUANTITY_MAX, repairGear } from "../character/gear";
import type { CharacterRecord, InventoryEntry, ItemSnapshot, StartGear } from "../character/types";
import { asText } from "../core/read";
import { containerOf } from "../rules/load";
import { entryKey, isContainer } from "../rules/tables/carrying";
import { snapshot } from "../rules/tables/items";
import { applyArmorEquip, applyWeaponEquip, isPackWeapon } from "./equip";
import { stacked, stackKey } from "./stack";

/** Most entries that a Pack holds; more of what it has always fits. */
export const PACK_MAX = 300;

/** Repairs entries and coins in place, drops what is no entry, and gives the record back. Run it before any change. */
export function ensure(c: CharacterRecord): CharacterRecord {
  return repairGear(c);
}

// ---------------------------------------------------------------- in and out

/** Something about to join the Pack. */
export interface EntrySeed {
  name: string;
  item: ItemSnapshot; // empty for a thing typed by hand
  custom?: true; // typed by hand: stays an entry of its own
  note?: string;
}

type Named = Pick<EntrySeed, "name" | "custom">;

const findStack = (c: CharacterRecord, seed: Named): InventoryEntry | undefined =>
  c.inventory.find((e) => stackKey(e) === stackKey(seed));

/** Adds `qty` of it: onto the entry of that name, else as a new one at the end. Null, and nothing changed, when the Pack is full. */
export function addEntry(c: CharacterRecord, seed: EntrySeed, qty: number, note?: string): InventoryEntry | null {
  return hasRoom(c, [seed]) ? putEntry(c, seed, qty, note) : null;
}

/** As `addEntry`, and never refused: for a copy of a sheet that has it already. */
export function putEntry(c: CharacterRecord, seed: EntrySeed, qty: number, note = ""): InventoryEntry {
  const stack = seed.custom ? undefined : findStack(c, seed);
  if (stack) {
    const wasWeapon = isPackWeapon(stack.item);
    Object.assign(stack, stacked(stack, { qty, note, item: seed.item }));
    // What was in hand by its name alone is known for a weapon now.
    if (stack.equipped && !wasWeapon) applyWeaponEquip(c, stack);
    return stack;
  }
  const entry: InventoryEntry = {
    name: seed.name,
    qty: Math.min(QUANTITY_MAX, qty),
    equipped: false,
    attuned: false,
    note: note || seed.note || "",
    item: seed.item ?? {},
    ...(seed.custom && { custom: true }),
  };
  c.inventory.push(entry);
  return entry;
}

/** Whether the Pack takes all of these. Ask before anything is paid or half of it is added. */
export function hasRoom(c: CharacterRecord, seeds: readonly Named[]): boolean {
  const held = new Set(ensure(c).inventory.map(stackKey));
  const fresh = seeds.filter((seed) => {
    const isNew = seed.custom === true || !held.has(stackKey(seed));
    held.add(stackKey(seed));
    return isNew;
  });
  return !fresh.length || c.inventory.length + fresh.length <= PACK_MAX;
}

/** Takes an entry off the body and out of the Pack; what was in it is loose then. False when it is not there. */
export function removeEntry(c: CharacterRecord, e: InventoryEntry): boolean {
  const at = c.inventory.indexOf(e);
  if (at < 0) return false;
  if (e.equipped) {
    e.equipped = false;
    applyArmorEquip(c, e);
    applyWeaponEquip(c, e);
  }
  c.inventory.splice(at, 1);
  const key = entryKey(e);
  if (isContainer(e) && !c.inventory.some((other) => entryKey(other) === key && isContainer(other)))
    for (const other of c.inventory) if (other.inside?.trim().toLowerCase() === key) delete other.inside;
  return true;
}

/** The entry that a drawn row stands for now: itself, or its successor after the character was reloaded; null when it is gone. */
export function liveEntry(c: CharacterRecord, e: InventoryEntry): InventoryEntry | null {
  return c.inventory.includes(e) ? e : (findStack(c, e) ?? null);
}

// ---------------------------------------------------------------- starting equipment

const GIVEN = "starting equipment";

/** Longer than this, a line is a sentence, such as a trinket's. */
const LINE_MAX = 40;
const SENTENCE_HEAD = /^.{12,48}?(?=\s+(?:posing|that|which|who|with|from whom|bearing|showing|containing|you)\b)/i;

/** What a sentence is about: up to where it goes on to describe it, else its first whole words. */
function headOf(sentence: string): string {
  const head = SENTENCE_HEAD.exec(sentence)?.[0] ?? sentence.slice(0, 48).replace(/\s+\S*$/, "");
  return head.replace(/[,;:]$/, "");
}

/** Adds one thing of a starting package: a row, or a line that no row describes, whose long text goes into the note. */
export function addStartingEntry(
  c: CharacterRecord,
  rec: ItemRow | { name: string; custom: true },
  qty: number,
): InventoryEntry | null {
  const count = Math.max(1, qty);
  if (!rec?.name) return null;
  if (!("custom" in rec)) return addEntry(c, { name: rec.name, item: snapshot(rec) }, count, GIVEN);
  const line = rec.name.trim();
  const byHand = (name: string, note: string) => addEntry(c, { name, item: {}, custom: true }, count, note);
  return line.length > LINE_MAX
    ? byHand(headOf(line), `${GIVEN}: ${line.slice(0, 280)}`)
    : byHand(line.slice(0, 80), GIVEN);
}

/** Takes a package back out, no more than it gave. Answers how many entries changed. */
export function dropStartingEntries(c: CharacterRecord, items: StartGear["items"]): number {
  if (!Array.isArray(items)) return 0;
  ensure(c);
  let changed = 0;
  for (const given of items) {
    const entry = given?.name ? findStack(c, { name: given.name, ...(given.custom && { custom: true }) }) : undefined;
    if (!entry) continue;
    const count = Math.max(1, given.qty || 1);
    if (entry.qty > count) entry.qty -= count;
    else removeEntry(c, entry);
    changed += 1;
  }
  return changed;
}

// ---------------------------------------------------------------- reading

const DEPTH_MAX = 8;

/** Everything in a container, also within containers in it, outermost first. */
export function contentsDeep(inv: readonly InventoryEntry[], box: InventoryEntry): InventoryEntry[] {
  const boxes = inv.filter(isContainer);
  const loose = new Set(inv);
  loose.delete(box);
  const found: InventoryEntry[] = [];
  let level = [box];
  for (let depth = 0; depth < DEPTH_MAX && level.length; depth++) {
    const around = new Set(level);
    level = [...loose].filter((e) => {
      const holder = containerOf(boxes, e);
      return holder !== null && around.has(holder);
    });
    for (const e of level) loose.delete(e);
    found.push(...level);
  }
  return found;
}

/** How many entries are attuned; `attunementCap` tells how many may be, and rules/tables which items ask for it. */
export function attunedCount(c: CharacterRecord): number {
  return c.inventory.filter((e) => e.attuned).length;
}

/** How many charges an entry's item has, 0 for none. */
export function chargesMax(e: Pick<InventoryEntry, "item">): number {
  const charges = e.item?.charges;
  return typeof charges === "number" && charges >= 1 && charges <= 99 ? Math.floor(charges) : 0;
}

const MUNDANE = ["none", "unknown", "mundane", "—"];

/** An item's rarity in lower case; "" for mundane things. */
export function normRarity(it: ItemSnapshot | ItemRow | null | undefined): string {
  const rarity = asText(it?.rarity).trim().toLowerCase();
  return MUNDANE.includes(rarity) ? "" : rarity;
}

/** Whether an item is magic, by its mark or else its rarity. */
export function isMagic(it: ItemSnapshot | ItemRow | null | undefined): boolean {
  return typeof it?.magic === "boolean" ? it.magic : normRarity(it) !== "";
}

/** The headings of the Pack tab, in order. */
export type PackGroup = "magic" | "gear" | "consumable";

const CONSUMABLE = ["potion", "scroll", "ammunition", "food and drink", "explosive"];
const CONSUMABLE_NAME = /^(?:(?:potion|scroll|spell scroll|oil|dust|elixir) of\b|potions? )/i;

/** Whether an entry is a potion, by its kind or by its name. */
export const isPotion = ({ name, item }: Pick<InventoryEntry, "name" | "item">): boolean =>
  /^potion$/i.test(asText(item?.type).trim()) || /^potions? /i.test(name);

/** Under which heading an entry stands when it is in no container. Consumables can be used up. */
export function groupOf(e: Pick<InventoryEntry, "name" | "item">): PackGroup {
  const item: ItemSnapshot = e.item ?? {};
  const tags = Array.isArray(item.tags) ? item.tags : [];
  const kinds = [item.type, ...tags].map((kind) => asText(kind).toLowerCase());
  if (kinds.some((kind) => CONSUMABLE.includes(kind)) || tags.includes("consumable") || CONSUMABLE_NAME.test(e.name))
    return "consumable";
  return isMagic(item) ? "magic" : "gear";
}
