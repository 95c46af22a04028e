// What the ready-made heroes carry: their own copies of catalogue items, as an equipped and packed character holds them.
import type { InventoryEntry, ItemSnapshot, WeaponRow } from "../types";

type Item = ItemSnapshot & { name: string };

/** Weight in pounds and price in gold pieces; 0 for neither stated. */
function item(
  name: string,
  [type, type_code]: readonly [string, string],
  weight: number,
  value_gp: number,
  more: ItemSnapshot = {},
): Item {
  return {
    name,
    source: "XPHB",
    edition: "one",
    type,
    type_code,
    rarity: "none",
    magic: false,
    attunement: false,
    ...(value_gp && { value_gp }),
    ...(weight && { weight }),
    stealth_disadvantage: false,
    ...more,
  };
}

const GEAR = ["Adventuring Gear", "G"] as const;
const FOCUS = ["Spellcasting Focus", "SCF"] as const;
const MELEE = ["Melee Weapon", "M"] as const;

const of2014 = (thing: Item): Item => ({ ...thing, source: "PHB", edition: "classic" });

const weapon = (weapon_category: "simple" | "martial", dmg1: string, dmg_type: string, properties: string[]) => ({
  weapon_category,
  dmg1,
  dmg_type,
  ...(properties.length && { properties }),
  tags: ["weapon"],
});
const STAFF = { ...weapon("simple", "1d6", "bludgeoning", ["Versatile"]), dmg2: "1d8" };

export const GREATAXE = item("Greataxe", MELEE, 7, 30, weapon("martial", "1d12", "slashing", ["Heavy", "Two-Handed"]));
export const HANDAXE = item("Handaxe", MELEE, 2, 5, {
  ...weapon("simple", "1d6", "slashing", ["Light", "Thrown"]),
  range: "20/60",
});
export const JAVELIN = item("Javelin", MELEE, 2, 0.5, {
  ...weapon("simple", "1d6", "piercing", ["Thrown"]),
  range: "30/120",
});
export const STAFF_FOCUS = item("Staff", FOCUS, 4, 5, STAFF);
export const MACE = item("Mace", MELEE, 4, 5, weapon("simple", "1d6", "bludgeoning", []));
export const QUARTERSTAFF = item("Quarterstaff", MELEE, 4, 0.2, STAFF);
export const CHAIN_SHIRT = item("Chain Shirt", ["Medium Armor", "MA"], 20, 50, { ac: 13, tags: ["armor"] });
export const SHIELD = item("Shield", ["Shield", "S"], 6, 10, { ac: 2, tags: ["shield"] });

export const EXPLORERS_PACK = item("Explorer's Pack", GEAR, 55, 10, {
  pack_contents: ["backpack", "bedroll", "oil x2", "rations x10", "rope", "tinderbox", "torch x10", "waterskin"],
});
export const PRIESTS_PACK = item("Priest's Pack", GEAR, 29, 33, {
  pack_contents: ["backpack", "blanket", "holy water", "lamp", "rations x7", "robe", "tinderbox"],
});
export const SCHOLARS_PACK = item("Scholar's Pack", GEAR, 22, 40, {
  pack_contents: ["backpack", "book", "ink", "ink pen", "lamp", "oil x10", "parchment x10", "tinderbox"],
});

export const HUNTING_TRAP = item("Hunting Trap", GEAR, 25, 5, {
  text: "Steel jaws on a chain that you fix to a tree or a stake. A creature that steps on the plate makes a DC 13 Dexterity saving throw; if it fails, it takes 1d4 piercing damage and cannot move on until it is free.\n\nGetting free takes an action and a DC 13 Strength check. Each failure deals 1 piercing damage.",
});
export const TRAVELERS_CLOTHES = item("Traveler's Clothes", GEAR, 4, 2, {
  text: "Sturdy boots, a warm cloak and layers that dry quickly.",
});
export const POUCH = item("Pouch", GEAR, 1, 0.5, { text: "A small bag for the belt. It holds up to 6 pounds." });
export const HOLY_SYMBOL = item("Holy Symbol", FOCUS, 0, 0, {
  tags: ["group"],
  text: "The sign of a god or a pantheon: an amulet, an emblem on a shield or cloth, or a reliquary. Clerics and Paladins cast through it.",
});
export const BOOK = item("Book", GEAR, 5, 25, {
  text: "Prayers for every hour, and room in the margins for your own.",
});
export const CALLIGRAPHERS_SUPPLIES = item("Calligrapher's Supplies", ["Artisan's Tools", "AT"], 5, 10, {
  tags: ["tool"],
  text: "Ink, parchment and a dozen quills. With them you write in a hand that is hard to forge.",
});
export const PARCHMENT = item("Parchment", GEAR, 0, 0.1, { text: "One sheet takes about 250 words written by hand." });
export const ROBE = item("Robe", GEAR, 4, 1, { text: "Plain cloth, cut for ceremony or for long hours of study." });
export const WAND = item("Wand", FOCUS, 1, 10);
export const SPELLBOOK = of2014(
  item("Spellbook", GEAR, 3, 50, {
    text: "A hundred pages for the spells that you find. You prepare yours from it each day.",
  }),
);
export const INK = of2014(item("Ink (1-ounce bottle)", GEAR, 0, 10));
export const COMMON_CLOTHES = of2014(item("Common Clothes", GEAR, 3, 0.5));

// ---------------------------------------------------------------- in the pack and in hand

const entry = (name: string, qty: number, equipped: boolean, item: ItemSnapshot): InventoryEntry => ({
  name,
  qty,
  equipped,
  attuned: false,
  note: "starting equipment",
  item,
});

/** Put away. */
export const packed = (item: Item, qty = 1): InventoryEntry => entry(item.name, qty, false, item);

/** Worn or wielded. */
export const inUse = (item: Item, qty = 1): InventoryEntry => entry(item.name, qty, true, item);

/** Something that no catalogue row describes. */
export const keepsake = (name: string): InventoryEntry => ({ ...entry(name, 1, false, {}), custom: true });

/** The attack rows of the weapons in use. */
export function attacksOf(inventory: readonly InventoryEntry[]): WeaponRow[] {
  const wielded = inventory.filter(({ equipped, item }) => equipped && item.weapon_category);
  return wielded.map(({ name, item }) => ({
    name,
    cat: item.weapon_category ?? "",
    dmg1: item.dmg1 ?? "",
    dmg2: item.dmg2 ?? null,
    dmgType: item.dmg_type ?? "",
    props: (item.properties ?? []) as string[],
    range: item.range ?? "",
    ranged: false,
    src: item.source ?? "",
    magic: false,
    abil: "auto",
    prof: "auto",
    atkBonus: 0,
    dmgBonus: 0,
    grip2: false,
    fromPack: true,
  }));
}
