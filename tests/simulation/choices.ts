// For tests: somebody who makes every choice that a character owes, at random, over the rules data as it ships.
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { findEntry, provenance, spellOnClassList } from "../../src/catalogue/data";
import type {
  BackgroundRow,
  ClassRow,
  DataFileName,
  Edition,
  RaceRow,
  SpellRow,
  SubraceRow,
} from "../../src/catalogue/rows";
import { setClassEntries } from "../../src/character/charmodel";
import { blankCharacter } from "../../src/character/record";
import { bucketOf, materialize, syncFlatFromBuckets } from "../../src/character/spellstore";
import type { AbilityPick, CharacterRecord, GrantPicks } from "../../src/character/types";
import { heldElsewhere } from "../../src/rules/choices";
import { RACE_FEAT_ID, spellMatchesGrant } from "../../src/rules/sheet";
import { subclassLevel } from "../../src/rules/tables";
import type { ChoiceRecord, RulesRefs, Sheet, SpellGrant } from "../../src/rules/types";

const DATA = join(import.meta.dirname, "../../data");
export const isBuilt = existsSync(join(DATA, "classes.json")) && existsSync(join(DATA, "races.json"));

const rows = <Row>(file: DataFileName, list: string): Row[] =>
  isBuilt ? JSON.parse(readFileSync(join(DATA, file), "utf8"))[list] : [];

export const refs: RulesRefs = {
  classes: rows("classes.json", "classes"),
  races: rows("races.json", "races"),
  feats: rows("feats.json", "feats"),
  backgrounds: rows("backgrounds.json", "backgrounds"),
  optfeatures: rows("optionalfeatures.json", "features"),
};
export const spells = rows<SpellRow>("spells.json", "spells");

const lists = new Map<string, string[]>();

/** Names of the spells of these levels on a class's list. */
export function spellsOf(list: string, lowest: number, highest = lowest): string[] {
  const key = [list, lowest, highest].join();
  const isOnList = (spell: SpellRow) => spellOnClassList(spell, list) && isWithin(spell.level ?? 0);
  const isWithin = (level: number) => level >= lowest && level <= highest;
  const names = lists.get(key) ?? [...new Set(spells.filter(isOnList).map((spell) => spell.name))];
  lists.set(key, names);
  return names;
}

// ---------------------------------------------------------------- chance

export type Random = () => number;

/** Numbers from 0 up to 1 that a seed repeats. */
export function seeded(seed: number): Random {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}

export function some<Value>(random: Random, values: readonly Value[], n: number): Value[] {
  const left = [...values];
  return Array.from({ length: Math.min(n, left.length) }, () => left.splice(Math.floor(random() * left.length), 1)[0]!);
}

export const one = <Value>(random: Random, values: readonly Value[]): Value => some(random, values, 1)[0]!;

// ---------------------------------------------------------------- a character and its player

export interface Build {
  edition: Edition;
  classes: { def: ClassRow; level: number; subclass?: string }[];
  race: RaceRow;
  subrace?: SubraceRow;
  background: BackgroundRow;
}

export function begin({ edition, classes, race, subrace, background }: Build): CharacterRecord {
  const ch = blankCharacter("Ilse");
  Object.assign(ch, { edition, scoreMode: "manual", gearChosen: true, race: race.name, background: background.name });
  ch.subrace = subrace?.name ?? "";
  ch.base = { str: 14, dex: 14, con: 14, int: 14, wis: 14, cha: 14 };
  ch.pickEd = { race: provenance(race), background: provenance(background), cls: provenance(classes[0]!.def) };
  setClassEntries(
    ch,
    classes.map(({ def, level, subclass = def.subclasses?.[0]?.name ?? "" }) => ({
      cls: def.name,
      level,
      subclass: level >= subclassLevel(def) ? subclass : "",
      source: provenance(def),
    })),
  );
  return ch;
}

/** Answers everything that the sheet asks for now. Some answers ask again: a feat for its spells. */
export function answer(ch: CharacterRecord, s: Sheet, random: Random): void {
  // The class's own list is the shortest, so that other choices leave it what it needs.
  const { n, from } = s.skillChoice;
  if (ch.skills.length < n) {
    const open = from.filter((skill) => !s.skillProf[skill]);
    ch.skills.push(...some(random, open, n - ch.skills.length));
    return;
  }
  const before = JSON.stringify([ch.choices, ch.expertise]);
  for (const choice of s.pendingChoices) if (choice.missing) choose(ch, s, choice, random);
  if (JSON.stringify([ch.choices, ch.expertise]) !== before) return;

  for (const { source, specs, missing } of s.abilityChoices) {
    if (!missing) continue;
    ch.abilityPicks ??= {};
    ch.abilityPicks[source] = specs.map((spec): AbilityPick => {
      if (spec.kind === "pick")
        return Object.fromEntries(some(random, spec.from, spec.count).map((abil) => [abil, spec.amount]));
      const [first, second] = some(random, spec.from, 2);
      return { [first!]: 2, [second!]: 1 };
    });
  }
  if (s.raceFeatDue && !ch.feats.length) {
    const feat = one(
      random,
      refs.feats.filter((row) => row.category === "O" && !s.featNames.includes(row.name)),
    );
    ch.feats = [feat.name];
    ch.choices[RACE_FEAT_ID] = [feat.name];
    ch.pickEd.feats = { [feat.name]: provenance(feat) };
  }
  answerFeats(ch, s, random);
  if (s.raceGrant) ch.raceSpells = grantPicks(s.raceGrant, ch.raceSpells, random);
  if (s.tomeGrant) ch.tomeSpells = grantPicks(s.tomeGrant, ch.tomeSpells, random);
  for (const grant of s.masteredGrants) {
    const { title } = grant;
    ch.featSpells = { ...ch.featSpells, [title]: grantPicks(grant, ch.featSpells?.[title], random) };
  }
  for (const { key, labels } of s.casting?.grantOptions ?? []) ch.spellOptions[key] ??= one(random, labels);
  learnSpells(ch, s, random);
}

function choose(ch: CharacterRecord, s: Sheet, choice: ChoiceRecord, random: Random): void {
  const { id, kind, missing, chosen } = choice;
  const pool = choice.pool ?? cantripsFor(choice);
  const open = pool.filter((value) => !chosen.includes(value) && !heldElsewhere(s, choice, value));
  const picks = some(random, open, missing);
  if (kind === "expertise") ch.expertise.push(...picks);
  else ch.choices[id] = [...chosen, ...picks];
  // Others must not take what has just been taken.
  for (const pick of kind === "skill" || kind === "language" || kind === "tool" ? picks : [])
    s.profPickedBy[kind as "skill"][pick.toLowerCase()] ??= [{ id, name: choice.sourceName }];
}

/** What the step's own picker offers for a cantrip "from the wizard spell list". */
const cantripsFor = ({ label }: ChoiceRecord) => spellsOf(/from the (\w+) spell list/.exec(label)?.[1] ?? "", 0);

function answerFeats(ch: CharacterRecord, s: Sheet, random: Random): void {
  for (const asked of s.featChoices) {
    if (asked.kind === "skills") {
      const open = Object.keys(s.skillMod).filter((skill) => !s.skillProf[skill]);
      ch.featSkills ??= {};
      ch.featSkills[asked.feat] = [...asked.have, ...some(random, open, asked.need - asked.have.length)];
    } else if (asked.kind === "spells") {
      const list = asked.list || one(random, asked.lists);
      ch.featSpells ??= {};
      ch.featSpells[asked.feat] ??= {
        list,
        ability: "wis",
        cantrips: some(random, spellsOf(list, 0), 2),
        spells: some(random, spellsOf(list, 1), 1),
      };
    } else {
      ch.featSpells ??= {};
      ch.featSpells[asked.feat] = grantPicks(asked.grant, ch.featSpells[asked.feat] as GrantPicks, random);
    }
  }
}

function grantPicks(grant: SpellGrant, before: GrantPicks | undefined, random: Random): GrantPicks {
  if (grant.needBlock) return { block: one(random, grant.blockNames ?? []) };
  const ability = grant.ability ?? (grant.abilityOptions && one(random, grant.abilityOptions));
  const picks = grant.picks.map((entry) => {
    const meant = spells.filter((spell) => spellMatchesGrant(spell, entry.choose)).map((spell) => spell.name);
    const open = entry.choose ? meant.filter((name) => entry.from?.includes(name) ?? true) : (entry.from ?? []);
    return [entry.idx, some(random, [...new Set(open)], entry.count ?? 1)];
  });
  return { ...before, ...(ability && { ability }), picks: Object.fromEntries(picks) };
}

function learnSpells(ch: CharacterRecord, s: Sheet, random: Random): void {
  materialize(ch.spells, s.spellClassKeys, s.spellPrimaryKey);
  for (const caster of s.castingClasses) {
    const bucket = bucketOf(ch.spells, caster.key)!;
    const learn = (list: "cantrips" | "known" | "prepared" | "book", max: number, from: readonly string[]) => {
      const taken = new Set([...ch.spells[list], ...bucket[list]]);
      const open = from.filter((name) => !taken.has(name));
      bucket[list].push(...some(random, open, max - bucket[list].length));
      syncFlatFromBuckets(ch.spells, list, s.spellClassKeys);
    };
    const levelled = spellsOf(caster.listName, 1, caster.maxLevel);
    learn("cantrips", caster.cantripsMax, spellsOf(caster.listName, 0));
    if (caster.book) learn("book", caster.bookMax, levelled);
    learn(caster.listKey, caster.max, caster.book ? bucket.book : levelled);
  }
}

export const ofPrinting = <Row extends { edition?: Edition | null }>(list: readonly Row[], edition: Edition) =>
  list.filter((row) => row.edition === edition);

/** Someone of an ordinary origin. */
export function ordinary(edition: Edition, classes: Build["classes"]): Build {
  const race = findEntry(refs.races, "Dwarf", edition)!;
  const background = findEntry(refs.backgrounds, "Acolyte", edition)!;
  return { edition, classes, race, subrace: race.subraces?.[0], background };
}
