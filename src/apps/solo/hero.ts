// A character of the Player app as a hero to play with, and what an adventure gives back to that character.
import { fmtMod, loadSpells, spellsByName } from "../../catalogue/data";
import type { AbilityKey, AbilityMap, SkillId } from "../../catalogue/rows";
import { characterSummary } from "../../character/file";
import { migrate } from "../../character/record";
import type { CharacterRecord, InventoryEntry } from "../../character/types";
import { toCp } from "../../core/coins";
import { FOUND } from "../../gear/found";
import { computeAttack, monkDie } from "../../rules/attack";
import { buildSheet, loadRefs } from "../../rules/sheet";
import { nameMap } from "../../rules/tables/namemap";
import type { Sheet } from "../../rules/types";
import type { IdMap } from "./format";
import { heldSpells } from "./hero/held";
import type { SpellShape } from "./hero/spells";

export { readCharacter } from "./hero/character";
export { returnToPlayer } from "./hero/return";
export { type SpellCommon, type SpellDamage, type SpellShape, spellShape } from "./hero/spells";

/** Everything that play needs to know of a hero. Plain data that a run keeps for good. */
export interface HeroStats {
  name: string;
  level: number; // total, 1 to 20
  classes: string[]; // names, oldest first
  summary: string; // one line to tell the hero by
  maxHp: number;
  hpCur: number | null; // wounds that the hero brings; null when unhurt
  ac: number; // armour class
  prof: number; // proficiency bonus
  init: number; // initiative modifier
  speed: number; // feet
  scores: AbilityMap<number>;
  mods: AbilityMap<number>;
  saves: AbilityMap<number>; // saving throw modifiers
  saveProf: Partial<AbilityMap<boolean>>;
  skills: Partial<Record<SkillId, number>>; // total modifiers
  skillProf: Partial<Record<SkillId, boolean>>;
  expert: Partial<Record<SkillId, true>>; // proficient and doubled
  joat: boolean; // Jack of All Trades
  passive: Partial<Record<"perception" | "investigation" | "insight", number>>;
  hitDie: string; // "d10", the first class's
  attacks: HeroAttack[]; // weapons, then the unarmed strike
  spells: SpellShape[]; // those of use in a fight
  spellsOther: string[]; // names of the rest
  spellDc: number | null; // this and the next: null for a hero who casts nothing
  spellAtk: number | null;
  spellMod: number; // 0 for the same
  slots: number[]; // by spell level, ten counts; the first is 0
  pact: boolean; // all of them are pact slots, which a short rest restores
  features: HeroFeatures;
  resistances: string[]; // damage types in lower case
  critMin: number; // lowest face that is a critical hit with a weapon, 18 to 20
  potions: IdMap<{ qty: number; heal: string }>; // healing potions by name
  gold: number; // the purse in whole gold pieces
  inventory: { name: string; qty: number; equipped: boolean; note?: string }[]; // `note` tells of an earlier adventure's find
}

export interface HeroAttack {
  name: string;
  atk: number; // attack bonus
  dmg: string; // "1d8+3"
  crit?: string; // the same with twice the dice; the unarmed strike has none, nor a range
  type: string; // of damage
  ranged: boolean;
  finesse: boolean;
  abil: AbilityKey; // ability behind it
  magic: boolean;
  range?: string; // "80/320", or empty
}

/** Class features that count in a fight; `per` is the rest that restores them. */
export interface HeroFeatures {
  rage?: { max: number; dmg: number; per: "long" };
  secondWind?: { max: number; per: "short" };
  layOnHands?: { pool: number; per: "long" };
  sneak?: { dice: string };
  cunningAction?: true;
  wildShape?: true; // told only: no fight here offers it
}

/** Potions that heal, by name in lower case, with what they heal. */
const HEAL_POTIONS: ReadonlyMap<string, string> = new Map([
  ["potion of healing", "2d4+2"],
  ["potion of greater healing", "4d4+4"],
  ["potion of superior healing", "8d4+8"],
  ["potion of supreme healing", "10d4+20"],
]);

/** Works out a hero's numbers. Rejects with a sentence when the character's class is in no rules on this device. */
export async function derive(character: CharacterRecord): Promise<HeroStats> {
  const [refs, spellRows] = await Promise.all([loadRefs(), loadSpells()]);
  const ch = migrate(structuredClone(character));
  const s = buildSheet(ch, refs);
  if (!s.cls) {
    throw new Error(`This hero's class is not in the rules this app carries (${character.cls || "none"}).`);
  }
  const caster = s.casting ?? s.pactMagic;
  const rows = spellsByName(spellRows, ch.edition || "classic");
  const shapes = heldSpells(s, ch, rows);
  return {
    name: ch.name,
    level: s.level,
    classes: s.classEntries.map((entry) => entry.name),
    summary: characterSummary(ch),
    maxHp: s.hpMax,
    hpCur: typeof ch.hp?.cur === "number" ? s.hpCur : null,
    ac: s.ac,
    prof: s.prof,
    init: s.init,
    speed: s.speed || 30,
    scores: { ...s.scores },
    mods: { ...s.mods },
    saves: { ...s.saves },
    saveProf: { ...s.saveProf },
    skills: { ...s.skillMod },
    skillProf: { ...s.skillProf },
    expert: Object.fromEntries(
      Object.keys(s.skillExpert).flatMap((id) => (s.skillExpert[id] && s.skillProf[id] ? [[id, true as const]] : [])),
    ),
    joat: s.jackOfAllTrades === true,
    passive: { ...s.passive },
    hitDie: `d${s.hitDie || 8}`,
    attacks: attacksOf(s, ch),
    spells: shapes.filter((shape) => shape.kind !== "other"),
    spellsOther: shapes.filter((shape) => shape.kind === "other").map((shape) => shape.name),
    spellDc: caster?.dc ?? null,
    spellAtk: caster?.atk ?? null,
    spellMod: caster?.abilMod ?? 0,
    ...slotsOf(s),
    features: featuresOf(s),
    resistances: s.resistances.map(({ type }) => type.toLowerCase()),
    critMin: s.critMin || 20,
    potions: potionsOf(ch.inventory ?? []),
    gold: goldOf(ch),
    inventory: (ch.inventory ?? [])
      .filter((entry) => entry.name)
      .map(({ name, qty, equipped, note }) => ({
        ...{ name, qty: qty || 1, equipped: equipped === true },
        ...(note?.startsWith(FOUND) && { note }),
      })),
  };
}

/** Weapons, then the fists of whoever has no weapon or fights with them by training. */
function attacksOf(s: Sheet, ch: CharacterRecord): HeroAttack[] {
  const attacks = (ch.weapons ?? [])
    .filter((row) => row.name && row.dmg1)
    .map((row): HeroAttack => {
      const { atk, dmgExpr, critExpr, dmgType, finesse, abil, range } = computeAttack(s, row);
      return {
        name: row.name,
        atk,
        dmg: dmgExpr || "1",
        crit: critExpr || "1",
        type: dmgType || "bludgeoning",
        ranged: row.ranged === true,
        finesse,
        abil,
        magic: row.magic === true,
        range,
      };
    });
  const die = monkDie(s);
  if (attacks.length && !die) return attacks;
  const { str, dex } = s.mods;
  const isDeft = die !== null && dex > str;
  const mod = isDeft ? dex : str;
  const fists: HeroAttack = {
    name: "Unarmed strike",
    atk: mod + s.prof,
    dmg: `${die ?? "1"}${mod ? fmtMod(mod) : ""}`,
    type: "bludgeoning",
    ranged: false,
    finesse: die !== null,
    abil: isDeft ? "dex" : "str",
    magic: false,
  };
  return [...attacks, fists];
}

function slotsOf({ spellSlots, pactMagic }: Sheet): Pick<HeroStats, "slots" | "pact"> {
  const slots = Array.from({ length: 10 }, (_, level) => (level && spellSlots[level - 1]) || 0);
  if (!pactMagic?.slotLevel) return { slots, pact: false };
  const pact = slots.every((count) => !count);
  slots[pactMagic.slotLevel]! += pactMagic.count ?? 0;
  return { slots, pact };
}

/** More rages than any adventure asks for. */
const ENDLESS = 99;

function featuresOf(s: Sheet): HeroFeatures {
  const uses = (name: string) => s.resources.find((resource) => resource.name === name)?.max;
  const levelIn = (name: string) => s.classEntries.find((entry) => entry.name.toLowerCase() === name)?.level ?? 0;
  const features: HeroFeatures = {};
  const rage = uses("Rage") ?? (levelIn("barbarian") === 20 ? ENDLESS : 0); // which no sheet counts
  const secondWind = uses("Second Wind");
  const pool = uses("Lay on Hands");
  const rogue = levelIn("rogue");
  if (rage) features.rage = { max: rage, dmg: s.level >= 16 ? 4 : s.level >= 9 ? 3 : 2, per: "long" };
  if (secondWind) features.secondWind = { max: secondWind, per: "short" };
  if (pool) features.layOnHands = { pool, per: "long" };
  if (rogue) features.sneak = { dice: `${Math.ceil(rogue / 2)}d6` };
  if (rogue >= 2) features.cunningAction = true;
  if (levelIn("druid") >= 2) features.wildShape = true;
  return features;
}

function potionsOf(inventory: readonly InventoryEntry[]): HeroStats["potions"] {
  const potions: HeroStats["potions"] = nameMap();
  for (const { name, qty } of inventory) {
    const heal = HEAL_POTIONS.get(name?.toLowerCase());
    if (heal && qty > 0) potions[name] = { qty: (potions[name]?.qty ?? 0) + qty, heal };
  }
  return potions;
}

/** A purse in whole gold pieces. */
export function goldOf(character: Pick<CharacterRecord, "coins">): number {
  return Math.floor(toCp(character.coins) / 100);
}
