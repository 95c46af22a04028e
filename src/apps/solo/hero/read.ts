// A hero's numbers as a stored run holds them.
import { ABILS, SKILLS } from "../../../catalogue/data";
import type { AbilityKey, AbilityMap } from "../../../catalogue/rows";
import { flag, isRecord, oneOf, present, record, text, whole } from "../../../core/read";
import { nameMap } from "../../../rules/tables/namemap";
import type { HeroAttack, HeroFeatures, HeroStats, SpellShape } from "../hero";
import { entries, LARGE, type Loose, listOf, numbersOf, textsOf } from "../run/values";

const MAX_ROWS = 500;
const NAME = 200;

const count = (value: unknown): number | undefined => whole(value, -LARGE, LARGE, undefined);
const amount = (value: unknown): number => whole(value, -LARGE, LARGE, 0);
const maybe = (value: unknown): number | null => whole(value, -LARGE, LARGE, null);

/** Rebuilds them; null when they are none. */
export function readStats(value: unknown): HeroStats | null {
  if (!isRecord(value)) return null;
  const from = value;
  const maxHp = whole(from.maxHp, 1, LARGE, null);
  if (maxHp === null) return null;
  const ids = SKILLS.map((skill) => skill.id);
  const ofSkills = <T>(key: string, read: (value: unknown) => T | undefined) => readKeys(ids, from[key], read);
  const passive = record(from.passive);
  const slots = numbersOf(from.slots, 10);
  return {
    name: text(from.name, NAME),
    level: whole(from.level, 1, 20, 1),
    classes: textsOf(from.classes, NAME),
    summary: text(from.summary, NAME),
    maxHp,
    hpCur: whole(from.hpCur, 0, maxHp, null),
    ac: amount(from.ac),
    prof: amount(from.prof),
    init: amount(from.init),
    speed: amount(from.speed),
    scores: readAbilities(from.scores),
    mods: readAbilities(from.mods),
    saves: readAbilities(from.saves),
    saveProf: readKeys(ABILS, from.saveProf, truth),
    skills: ofSkills("skills", count),
    skillProf: ofSkills("skillProf", truth),
    expert: ofSkills("expert", flag),
    joat: from.joat === true,
    passive: readKeys(["perception", "investigation", "insight"] as const, passive, count),
    hitDie: /^d\d{1,2}$/.test(text(from.hitDie, 4)) ? text(from.hitDie, 4) : "d8",
    attacks: listOf(from.attacks, MAX_ROWS).map((row) => readAttack(record(row))),
    spells: listOf(from.spells, MAX_ROWS).map((row) => readSpell(record(row))),
    spellsOther: listOf(from.spellsOther, MAX_ROWS).map((name) => text(name, NAME)),
    spellDc: maybe(from.spellDc),
    spellAtk: maybe(from.spellAtk),
    spellMod: amount(from.spellMod),
    slots: Array.from({ length: 10 }, (_, level) => slots[level] ?? 0),
    pact: from.pact === true,
    features: readFeatures(record(from.features)),
    resistances: textsOf(from.resistances, 40),
    critMin: whole(from.critMin, 18, 20, 20),
    potions: nameMap(
      entries(from.potions).map(([name, potion]) => {
        const { qty, heal } = record(potion);
        return [name, { qty: amount(qty), heal: text(heal, NAME) }];
      }),
    ),
    gold: amount(from.gold),
    inventory: listOf(from.inventory, MAX_ROWS).map((row) => {
      const { name, qty, equipped, note } = record(row);
      return present({
        ...{ name: text(name, NAME), qty: amount(qty), equipped: equipped === true },
        note: text(note, 300) || undefined,
      });
    }),
  };
}

const truth = (value: unknown): boolean | undefined => (typeof value === "boolean" ? value : undefined);

function readKeys<Key extends string, T>(
  keys: readonly Key[],
  value: unknown,
  read: (value: unknown) => T | undefined,
): Partial<Record<Key, T>> {
  const from = record(value);
  return present(Object.fromEntries(keys.map((key) => [key, read(from[key])]))) as Partial<Record<Key, T>>;
}

const readAbilities = (value: unknown) => readKeys(ABILS, value, amount) as AbilityMap<number>;
const abilityOf = (value: unknown): AbilityKey => oneOf(ABILS, value) ?? "str";

function readAttack(from: Loose): HeroAttack {
  return present<HeroAttack>({
    name: text(from.name, NAME),
    atk: amount(from.atk),
    dmg: text(from.dmg, NAME),
    crit: text(from.crit, NAME) || undefined,
    type: text(from.type, 40),
    ranged: from.ranged === true,
    finesse: from.finesse === true,
    abil: abilityOf(from.abil),
    magic: from.magic === true,
    range: typeof from.range === "string" ? text(from.range, 40) : undefined,
  });
}

function readSpell(from: Loose): SpellShape {
  const { max, per } = record(from.free);
  const common = {
    name: text(from.name, NAME),
    level: whole(from.level, 0, 9, 0),
    time: oneOf(["action", "bonus"] as const, from.time) ?? null,
    upcast: text(from.upcast, 40) || null,
    cantripScale: from.cantripScale === true,
    ...(isRecord(from.free) && { free: { max: amount(max), per: oneOf(["short", "long"] as const, per) ?? "long" } }),
  };
  const dice = text(from.dice, NAME);
  if (from.kind === "heal") {
    return present({ ...common, kind: "heal", dice, addMod: from.addMod === true, mod: count(from.mod) });
  }
  const damage = present({
    ...{ dice, type: text(from.type, 40), rays: whole(from.rays, 1, 4, 1), area: from.area === true },
    more: count(from.more),
  });
  if (from.kind === "attack") {
    return present({ ...common, kind: "attack", ...damage, marks: from.marks === true, atk: count(from.atk) });
  }
  if (from.kind === "auto") return { ...common, kind: "auto", ...damage };
  if (from.kind !== "save") return { ...common, kind: "other" };
  const { save, half, dc } = from;
  return present({ ...common, kind: "save", ...damage, save: abilityOf(save), half: half === true, dc: count(dc) });
}

function readFeatures({ rage, secondWind, layOnHands, sneak, cunningAction, wildShape }: Loose): HeroFeatures {
  const of = (value: unknown, key: string) => amount(record(value)[key]);
  return present<HeroFeatures>({
    rage: rage ? { max: of(rage, "max"), dmg: of(rage, "dmg"), per: "long" } : undefined,
    secondWind: secondWind ? { max: of(secondWind, "max"), per: "short" } : undefined,
    layOnHands: layOnHands ? { pool: of(layOnHands, "pool"), per: "long" } : undefined,
    sneak: sneak ? { dice: text(record(sneak).dice, 40) } : undefined,
    cunningAction: flag(cunningAction),
    wildShape: flag(wildShape),
  });
}
