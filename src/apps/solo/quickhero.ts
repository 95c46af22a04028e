// A finished first-level character from two picks, by the 2014 rules.
import { ABILS } from "../../catalogue/data";
import type { AbilityKey, SkillId } from "../../catalogue/rows";
import { idStem } from "../../character/ids";
import { blankCharacter } from "../../character/record";
import type { CharacterRecord, InventoryEntry, SpellBucket, WeaponRow } from "../../character/types";
import { own } from "../../rules/tables/namemap";

/** What a picker says about a class or an ancestry. */
export interface QuickPick {
  hint: string; // one sentence
}

interface QuickClass extends QuickPick {
  order: string; // the abilities, best first
  skills: SkillId[];
  expertise?: SkillId[];
  armor: keyof typeof ARMOR;
  shield?: true;
  weapons: (keyof typeof WEAPONS)[];
  spells?: Partial<SpellBucket>;
}

interface QuickRace extends QuickPick {
  subrace: string; // empty for none
}

const SCORES = [15, 14, 13, 12, 10, 8];

/** Armour by the key that the character keeps, and what lies in the pack for it. */
const ARMOR = { none: "", leather: "Leather Armor", scale: "Scale Mail", chainmail: "Chain Mail" };

/** The twelve classes by name, in the order offered. */
export const QUICK_CLASSES: Readonly<Record<string, QuickClass>> = {
  Barbarian: {
    order: "str con dex wis cha int",
    skills: ["athletics", "perception"],
    armor: "none",
    weapons: ["Greataxe", "Handaxe", "Javelin"],
    hint: "Big hit points, a heavy axe, and Rage.",
  },
  Bard: {
    order: "cha dex con wis int str",
    skills: ["performance", "persuasion", "deception"],
    armor: "leather",
    weapons: ["Rapier", "Dagger"],
    spells: {
      cantrips: ["Vicious Mockery", "Light"],
      known: ["Healing Word", "Thunderwave", "Cure Wounds", "Sleep"],
    },
    hint: "Words that wound and words that heal.",
  },
  Cleric: {
    order: "wis con str dex cha int",
    skills: ["medicine", "persuasion"],
    armor: "scale",
    shield: true,
    weapons: ["Mace", "Light Crossbow"],
    spells: {
      cantrips: ["Sacred Flame", "Guidance", "Light"],
      prepared: ["Cure Wounds", "Guiding Bolt", "Healing Word", "Bless"],
    },
    hint: "Armour, healing and radiant fire.",
  },
  Druid: {
    order: "wis con dex int cha str",
    skills: ["nature", "survival"],
    armor: "leather",
    shield: true,
    weapons: ["Quarterstaff", "Scimitar"],
    spells: {
      cantrips: ["Produce Flame", "Guidance"],
      prepared: ["Cure Wounds", "Thunderwave", "Healing Word", "Entangle"],
    },
    hint: "Wild magic of flame, thunder and mending.",
  },
  Fighter: {
    order: "str con dex wis cha int",
    skills: ["athletics", "perception"],
    armor: "chainmail",
    shield: true,
    weapons: ["Longsword", "Javelin"],
    hint: "The best armour and Second Wind. Hard to kill.",
  },
  Monk: {
    order: "dex wis con str int cha",
    skills: ["acrobatics", "stealth"],
    armor: "none",
    weapons: ["Shortsword", "Dagger"],
    hint: "Quick hands, quick feet, no armour needed.",
  },
  Paladin: {
    order: "str cha con wis dex int",
    skills: ["athletics", "persuasion"],
    armor: "chainmail",
    shield: true,
    weapons: ["Longsword", "Javelin"],
    hint: "Heavy armour and a healing touch.",
  },
  Ranger: {
    order: "dex wis con str int cha",
    skills: ["survival", "perception", "stealth"],
    armor: "leather",
    weapons: ["Longbow", "Shortsword"],
    hint: "A long bow and a sharp eye for tracks.",
  },
  Rogue: {
    order: "dex con wis cha int str",
    skills: ["stealth", "sleight of hand", "perception", "acrobatics"],
    expertise: ["stealth", "sleight of hand"],
    armor: "leather",
    weapons: ["Rapier", "Shortbow", "Dagger"],
    hint: "Skills for every lock and Sneak Attack.",
  },
  Sorcerer: {
    order: "cha con dex wis int str",
    skills: ["arcana", "persuasion"],
    armor: "none",
    weapons: ["Dagger", "Light Crossbow"],
    spells: {
      cantrips: ["Fire Bolt", "Ray of Frost", "Shocking Grasp", "Light"],
      known: ["Magic Missile", "Burning Hands"],
    },
    hint: "Raw magic: fire, frost and lightning.",
  },
  Warlock: {
    order: "cha con dex wis int str",
    skills: ["arcana", "deception"],
    armor: "leather",
    weapons: ["Dagger", "Light Crossbow"],
    spells: { cantrips: ["Eldritch Blast", "Chill Touch"], known: ["Charm Person", "Hellish Rebuke"] },
    hint: "Eldritch Blast, and a bargain behind it.",
  },
  Wizard: {
    order: "int con dex wis cha str",
    skills: ["arcana", "investigation"],
    armor: "none",
    weapons: ["Quarterstaff", "Dagger"],
    spells: {
      cantrips: ["Fire Bolt", "Ray of Frost", "Light"],
      prepared: ["Magic Missile", "Burning Hands", "Sleep", "Shield"],
      book: ["Magic Missile", "Burning Hands", "Sleep", "Shield", "Mage Armor", "Thunderwave"],
    },
    hint: "Fragile, clever, and full of spells.",
  },
};

/** The nine ancestries by name, in the order offered. */
export const QUICK_RACES: Readonly<Record<string, QuickRace>> = {
  Human: { subrace: "Standard", hint: "+1 to every ability." },
  Dwarf: { subrace: "Hill", hint: "Tough: +2 CON, more hit points." },
  Elf: { subrace: "High", hint: "Quick and keen: +2 DEX." },
  Halfling: { subrace: "Lightfoot", hint: "Small and lucky: +2 DEX." },
  Gnome: { subrace: "Rock", hint: "Clever: +2 INT." },
  "Half-Orc": { subrace: "", hint: "Strong: +2 STR, +1 CON." },
  "Half-Elf": { subrace: "", hint: "Charming: +2 CHA." },
  Dragonborn: { subrace: "Red", hint: "Strong, with a fiery breath: +2 STR, +1 CHA." },
  Tiefling: { subrace: "", hint: "Clever and fire-resistant: +2 CHA, +1 INT." },
};

type Weapon = Pick<WeaponRow, "cat" | "dmg1" | "dmgType" | "props"> &
  Partial<Pick<WeaponRow, "dmg2" | "range" | "ranged">> & { qty?: number };

const WEAPONS = {
  Longsword: { cat: "martial", dmg1: "1d8", dmg2: "1d10", dmgType: "slashing", props: ["Versatile"] },
  Greataxe: { cat: "martial", dmg1: "1d12", dmgType: "slashing", props: ["Heavy", "Two-Handed"] },
  Handaxe: { cat: "simple", dmg1: "1d6", dmgType: "slashing", props: ["Light", "Thrown"], range: "20/60" },
  Shortsword: { cat: "martial", dmg1: "1d6", dmgType: "piercing", props: ["Finesse", "Light"] },
  Rapier: { cat: "martial", dmg1: "1d8", dmgType: "piercing", props: ["Finesse"] },
  Shortbow: bow("simple", "1d6", ["Ammunition", "Two-Handed"], "80/320"),
  Longbow: bow("martial", "1d8", ["Ammunition", "Heavy", "Two-Handed"], "150/600"),
  Mace: { cat: "simple", dmg1: "1d6", dmgType: "bludgeoning", props: [] },
  Quarterstaff: { cat: "simple", dmg1: "1d6", dmg2: "1d8", dmgType: "bludgeoning", props: ["Versatile"] },
  Dagger: {
    cat: "simple",
    dmg1: "1d4",
    dmgType: "piercing",
    props: ["Finesse", "Light", "Thrown"],
    range: "20/60",
    qty: 2,
  },
  "Light Crossbow": bow("simple", "1d8", ["Ammunition", "Loading", "Two-Handed"], "80/320"),
  Scimitar: { cat: "martial", dmg1: "1d6", dmgType: "slashing", props: ["Finesse", "Light"] },
  Javelin: { cat: "simple", dmg1: "1d6", dmgType: "piercing", props: ["Thrown"], range: "30/120", qty: 4 },
} as const satisfies Record<string, Weapon>;

function bow(cat: Weapon["cat"], dmg1: string, props: string[], range: string): Weapon {
  return { cat, dmg1, dmgType: "piercing", props, range, ranged: true };
}

/** A finished first-level character from two picks. Throws, with a sentence, when either is missing. */
export function quickHero(picks: { cls: string; race: string; name?: string }): CharacterRecord {
  const cls = own(QUICK_CLASSES, picks.cls);
  const race = own(QUICK_RACES, picks.race);
  if (!cls || !race) throw new Error("Pick a class and an ancestry.");
  const name = (picks.name ?? "").trim().slice(0, 60) || `${picks.race} ${picks.cls}`;
  const stamp = { ed: "classic", source: "SRD51" } as const;
  const blank = blankCharacter(name);
  const order = cls.order.split(" ") as AbilityKey[];
  for (const key of ABILS) blank.base[key] = SCORES[order.indexOf(key)]!;
  return {
    ...blank,
    id: idStem(name) || "hero",
    edition: "classic",
    race: picks.race,
    subrace: race.subrace,
    cls: picks.cls,
    background: "Acolyte",
    classes: [{ cls: picks.cls, subclass: "", level: 1, source: null }],
    skills: [...cls.skills],
    expertise: [...(cls.expertise ?? [])],
    armor: cls.armor,
    shield: cls.shield === true,
    weapons: cls.weapons.map(weaponRow),
    spells: { ...blank.spells, ...structuredClone(cls.spells) },
    pickEd: { cls: stamp, background: stamp, race: stamp },
    inventory: packOf(cls),
    coins: { cp: 0, sp: 0, ep: 0, gp: 10, pp: 0 },
    notes: "Made in Kestrelon Solo as a quick hero.",
  };
}

function weaponRow(name: keyof typeof WEAPONS): WeaponRow {
  const { cat, dmg1, dmg2 = null, dmgType, props, range = "", ranged = false }: Weapon = WEAPONS[name];
  return {
    ...{ name, cat, dmg1, dmg2, dmgType, props: [...props], range, ranged, src: "SRD51", magic: false },
    ...{ abil: "auto", prof: "auto", atkBonus: 0, dmgBonus: 0, grip2: false },
  };
}

function packOf(cls: QuickClass): InventoryEntry[] {
  const entry = (name: string, equipped: boolean, qty = 1): InventoryEntry => ({
    ...{ name, qty, equipped, attuned: false, note: "quick hero", item: {} },
  });
  const armor = ARMOR[cls.armor];
  return [
    ...cls.weapons.map((name) => entry(name, true, (WEAPONS[name] as Weapon).qty)),
    ...(armor ? [entry(armor, true)] : []),
    ...(cls.shield ? [entry("Shield", true)] : []),
    entry("Explorer's Pack", false),
    entry("Potion of Healing", false),
  ];
}
