// What a fight needs to know of a creature, read from a row of the bestiary or from an adventure's own block. The bestiary
// tells much of it only in prose.
import { ABIL_NAMES, ABILS } from "../../catalogue/data";
import type { AbilityKey, AbilityMap, MonsterAttackRow, MonsterRow } from "../../catalogue/rows";
import { defencesOf, initBonus, rechargeOf, saveBonus, usesPerDay } from "../../combat/creature";
import { splitDamage } from "../../combat/effects";
import { modOf } from "../../combat/options";
import { average } from "./dice";
import type { DamagePart, InlineAttack, InlineMonster } from "./format";

/** What a fight needs to know of a creature. Stored with the fight, which then never asks the bestiary again. */
export interface MonsterProfile {
  name: string;
  ac: number; // armour class
  hp: number; // hit points
  dex: number; // Dexterity modifier, which settles ties
  init: number; // initiative modifier
  saves: AbilityMap<number>; // saving throw modifiers
  resist: string[]; // damage types in lower case, here and below
  immune: string[];
  vuln: string[];
  nonmagic: "resist" | "immune" | "vuln" | null; // which list also holds blows and blades without magic
  attacks: MonsterAttack[]; // attacks and powers
  plan: number[]; // the attacks of an ordinary turn, as indexes, in order
  cr: number; // challenge rating; 0 for none
  xp: number; // what it is worth
}

export interface MonsterAttack {
  name: string; // without its limits
  kind: "attack" | "save"; // against armour class, or a power to save against
  hit: number | null; // attack bonus
  dc: number | null; // of the saving throw
  save: AbilityKey | null; // its ability
  dmg: DamagePart[];
  half: boolean; // a successful save takes half
  ranged: boolean;
  recharge: number | null; // lowest face of a d6 that brings it back
  perDay: number | null; // uses a day
}

/** Experience by challenge rating. There is none for 25 to 29. */
const XP_BY_CR: ReadonlyMap<number, number> = new Map([
  ...([0.125, 0.25, 0.5].map((cr, i) => [cr, [25, 50, 100][i]!]) as [number, number][]),
  ...[
    10, 200, 450, 700, 1100, 1800, 2300, 2900, 3900, 5000, 5900, 7200, 8400, 10000, 11500, 13000, 15000, 18000, 20000,
    22000, 25000, 33000, 41000, 50000, 62000,
  ].map((xp, cr): [number, number] => [cr, xp]),
  [30, 155000],
]);

type Monster = MonsterRow | InlineMonster;

/** Reads a creature of the bestiary or of the adventure. */
export function profile(monster: Monster): MonsterProfile {
  const attacks = attacksOf(monster);
  const cr = typeof monster.cr === "number" ? monster.cr : 0;
  return {
    name: monster.name,
    ac: monster.ac || 10,
    hp: monster.hp || 1,
    dex: modOf(monster.dex),
    init: initBonus(monster),
    saves: Object.fromEntries(ABILS.map((key) => [key, saveBonus(monster, key)])) as AbilityMap<number>,
    ...defencesIn(monster),
    attacks,
    plan: planOf(monster, attacks),
    cr,
    xp: XP_BY_CR.get(cr) ?? 0,
  };
}

/** An adventure lists plain types; the bestiary also says which blows and blades count. */
function defencesIn(monster: Monster): Pick<MonsterProfile, "resist" | "immune" | "vuln" | "nonmagic"> {
  if ("original" in monster) {
    const { resist, immune, vulnerable: vuln } = monster;
    return { resist: [...resist], immune: [...immune], vuln: [...vuln], nonmagic: null };
  }
  const printed = defencesOf(monster.wri);
  const always = (list: Record<string, string>) => Object.keys(list).filter((type) => !list[type]);
  const lists = ["resist", "immune", "vuln"] as const;
  return {
    resist: always(printed.resist),
    immune: always(printed.immune),
    vuln: always(printed.vuln),
    nonmagic: lists.find((list) => Object.values(printed[list]).some((words) => /nonmagical/i.test(words))) ?? null,
  };
}

// ---------------------------------------------------------------- attacks

/** The bestiary's rows and the adventures' own attacks under one roof. */
type Row = Omit<MonsterAttackRow, "dc" | "kind"> & {
  kind?: string | null;
  dc?: MonsterAttackRow["dc"];
  save?: AbilityKey;
  range?: string;
};

const NOT_ITS_TURN = /^(?:legendary|reaction|bonus)/i;
/** What stands behind a name: how often, and for a werewolf in which of its forms, of which a fight for one has none. */
const LIMITS = /\s*\((?:recharge[^()]*|\d+\/day[^()]*|[^()]* form only)\)\s*$/i;

function attacksOf(monster: Monster): MonsterAttack[] {
  const rows: readonly (MonsterAttackRow | InlineAttack)[] = monster.attacks ?? [];
  return rows.flatMap((row) => readAttack(row as Row) ?? []);
}

/** One attack or power; null for what a creature does not use on its turn or what hurts nobody. */
function readAttack(row: Row): MonsterAttack | null {
  const name = row.name ?? "";
  const text = row.text ?? "";
  const dmg = damageOf(row);
  if (!dmg.length || NOT_ITS_TURN.test(name)) return null;
  const common = {
    name: name.replace(LIMITS, ""),
    dmg,
    ranged: isRanged(row),
    recharge: rechargeOf(name)?.min ?? null,
    perDay: usesPerDay(name) || null,
  };
  if (row.kind === "attack") {
    if (typeof row.hit !== "number") return null;
    return { ...common, kind: "attack", hit: row.hit, dc: null, save: null, half: false };
  }
  const dc = typeof row.dc === "object" ? row.dc?.val : row.dc;
  const save = row.save ?? savedWith(text);
  if (row.kind !== "save" || typeof dc !== "number" || !save) return null;
  return { ...common, kind: "save", hit: null, dc, save, half: row.halfOnSave === true };
}

/** What a hit always deals. A row also lists what it deals with two hands instead, or only sometimes. */
function damageOf(row: Row): DamagePart[] {
  const listed = splitDamage(row.text, row.dmg ?? []).dmg.flatMap((part) =>
    part?.dice ? [{ dice: part.dice.replace(/\s/g, ""), type: (part.type ?? "").toLowerCase() }] : [],
  );
  if (listed.length || row.kind !== "attack" || typeof row.hit !== "number") return listed;
  // Damage without dice stands only in the text: "Hit: 1 piercing damage".
  const [, dice, type] = /\bHit:\s*(\d+)\s+([a-z]+)\s+damage/i.exec(row.text ?? "") ?? [];
  return dice && type ? [{ dice, type: type.toLowerCase() }] : [];
}

const SAVED_WITH = new RegExp(`\\b(${ABILS.map((key) => ABIL_NAMES[key]).join("|")}) saving throw`, "i");

const savedWith = (text: string): AbilityKey | null =>
  (SAVED_WITH.exec(text)?.[1]?.slice(0, 3).toLowerCase() as AbilityKey | undefined) ?? null;

function isRanged({ text, range }: Row): boolean {
  return text ? /ranged/i.test(text) && !/melee/i.test(text) : Boolean(range);
}

// ---------------------------------------------------------------- the turn

const COUNTS = ["one", "two", "three", "four"];
/** "two attacks with its spear", "one with its claws". */
const WITH_ITS = /\b(one|two|three|four)(?: attacks?)? with its ([a-z' -]+?)(?= and\b| or\b|,|$)/;
/** "two Scimitar attacks"; not "up to four", which the dice decide. */
const BY_NAME = /(?<!up to )\b(one|two|three|four) ([a-z' -]+?)(?: attacks?\b|\s*$)/;
const PHRASES = new RegExp(`${WITH_ITS.source}|${BY_NAME.source}`, "g");

/** Which attacks the creature makes on a turn without a power. */
function planOf(monster: Monster, attacks: readonly MonsterAttack[]): number[] {
  const all = [...attacks.keys()].filter((index) => attacks[index]!.kind === "attack");
  const melee = all.filter((index) => !attacks[index]!.ranged);
  const damage = (index: number) => attacks[index]!.dmg.reduce((sum, part) => sum + average(part.dice), 0);
  const candidates = melee.length ? melee : all;
  if (!candidates.length) return [];
  const best = candidates.reduce((first, index) => (damage(index) > damage(first) ? index : first));
  const times = (count: number, index: number): number[] => Array(count).fill(index);

  const sentence = multiattackOf(monster);
  if (!sentence) return times("original" in monster ? monster.multiattack : 1, best);
  const named = (name: string) => all.find((index) => isCalled(attacks[index]!.name.toLowerCase(), name.trim()));
  const firstClause = sentence.split(/\bor\b/, 1)[0]!;
  const plan = [...firstClause.matchAll(PHRASES)].flatMap((phrase) => {
    const index = named(phrase[2] ?? phrase[4]!);
    return index === undefined ? [] : times(COUNTS.indexOf(phrase[1] ?? phrase[3]!) + 1, index);
  });
  if (plan.length) return plan;

  const word = /\bmakes (\w+)/.exec(sentence)?.[1] ?? "";
  const count = /\b1d4\b/.test(sentence) ? 2 : COUNTS.indexOf(word) + 1 || 1;
  const isMentioned = (index: number) => sentence.includes(attacks[index]!.name.toLowerCase());
  return times(count, melee.find(isMentioned) ?? all.find(isMentioned) ?? best);
}

/** The sentence that tells of several attacks, in lower case; empty without one. */
function multiattackOf(monster: Monster): string {
  const actions = "actions" in monster ? (monster.actions ?? "") : "";
  const text = actions.split("Multiattack.")[1] ?? "";
  return (/^.*?(?=\.(?:\s+[A-Z]|\s*$))/s.exec(text)?.[0] ?? text).trim().toLowerCase();
}

/** Whether a sentence's word means an attack, whichever of them has the plural. */
function isCalled(attack: string, name: string): boolean {
  const single = name.replace(/s$/, "");
  return attack === name || attack === single || attack.replace(/s$/, "") === single;
}
