// Over the rules data as it ships: whoever fills in what a character owes, in whatever way, ends with nothing owed.
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { findEntry, provenance, spellOnClassList } from "../catalogue/data";
import type { BackgroundRow, ClassRow, DataFileName, Edition, RaceRow, SpellRow, SubraceRow } from "../catalogue/rows";
import { setClassEntries } from "../character/charmodel";
import { blankCharacter } from "../character/record";
import { bucketOf, materialize, syncFlatFromBuckets } from "../character/spellstore";
import type { AbilityPick, CharacterRecord, GrantPicks } from "../character/types";
import { duplicatePicks, heldElsewhere } from "./choices";
import { buildSheet, RACE_FEAT_ID, spellMatchesGrant } from "./sheet";
import { subclassLevel } from "./tables";
import type { ChoiceRecord, RulesRefs, Sheet, SpellGrant } from "./types";

const DATA = join(import.meta.dirname, "../../data");
const isBuilt = existsSync(join(DATA, "classes.json")) && existsSync(join(DATA, "races.json"));

const rows = <Row>(file: DataFileName, list: string): Row[] =>
  isBuilt ? JSON.parse(readFileSync(join(DATA, file), "utf8"))[list] : [];

const refs: RulesRefs = {
  classes: rows("classes.json", "classes"),
  races: rows("races.json", "races"),
  feats: rows("feats.json", "feats"),
  backgrounds: rows("backgrounds.json", "backgrounds"),
  optfeatures: rows("optionalfeatures.json", "features"),
};
const spells = rows<SpellRow>("spells.json", "spells");

const lists = new Map<string, string[]>();

/** Names of the spells of these levels on a class's list. */
function spellsOf(list: string, lowest: number, highest = lowest): string[] {
  const key = [list, lowest, highest].join();
  const isOnList = (spell: SpellRow) => spellOnClassList(spell, list) && isWithin(spell.level ?? 0);
  const isWithin = (level: number) => level >= lowest && level <= highest;
  const names = lists.get(key) ?? [...new Set(spells.filter(isOnList).map((spell) => spell.name))];
  lists.set(key, names);
  return names;
}

// ---------------------------------------------------------------- chance

type Random = () => number;

/** Numbers from 0 up to 1 that a seed repeats. */
function seeded(seed: number): Random {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}

function some<Value>(random: Random, values: readonly Value[], n: number): Value[] {
  const left = [...values];
  return Array.from({ length: Math.min(n, left.length) }, () => left.splice(Math.floor(random() * left.length), 1)[0]!);
}

const one = <Value>(random: Random, values: readonly Value[]): Value => some(random, values, 1)[0]!;

// ---------------------------------------------------------------- a character and its player

interface Build {
  edition: Edition;
  classes: { def: ClassRow; level: number; subclass?: string }[];
  race: RaceRow;
  subrace?: SubraceRow;
  background: BackgroundRow;
}

function begin({ edition, classes, race, subrace, background }: Build): CharacterRecord {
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
function answer(ch: CharacterRecord, s: Sheet, random: Random): void {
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
    const open =
      entry.from ?? spells.filter((spell) => spellMatchesGrant(spell, entry.choose)).map((spell) => spell.name);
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

/** Plays the whole guided build at random and tells what is still asked at its end. */
function leftOf(build: Build, seed: number): string[] {
  const random = seeded(seed);
  const ch = begin(build);
  let s = buildSheet(ch, refs);
  for (let round = 0; s.issues.length && round < 12; round++) {
    answer(ch, s, random);
    s = buildSheet(ch, refs);
  }
  const wasted = duplicatePicks(s).map(({ value, why }) => `${value}: ${why}`);
  return [...s.issues.map((issue) => issue.msg), ...wasted];
}

// ---------------------------------------------------------------- everyone

const ofPrinting = <Row extends { edition?: Edition | null }>(list: readonly Row[], edition: Edition) =>
  list.filter((row) => row.edition === edition);

/** Someone of an ordinary origin. */
function ordinary(edition: Edition, classes: Build["classes"]): Build {
  const race = findEntry(refs.races, "Dwarf", edition)!;
  const background = findEntry(refs.backgrounds, "Acolyte", edition)!;
  return { edition, classes, race, subrace: race.subraces?.[0], background };
}

describe.skipIf(!isBuilt)(
  "once all choices are made nothing is owed (skipped where data/ is not built)",
  () => {
    test.each(refs.classes.map((def) => [def.name, def.edition ?? "classic", def] as const))(
      "by a %s of any level (%s)",
      (_, edition, def) => {
        for (const { name: subclass } of def.subclasses ?? [])
          for (let level = 1; level <= 20; level++)
            expect(leftOf(ordinary(edition, [{ def, level, subclass }]), level), `${subclass}, level ${level}`).toEqual(
              [],
            );
      },
    );

    test.each(["classic", "one"] as const)("by any species with any background (%s)", (edition) => {
      const classes = ofPrinting(refs.classes, edition);
      let seed = 0;
      for (const race of ofPrinting(refs.races, edition))
        for (const subrace of race.subraces?.length ? race.subraces : [undefined])
          for (const background of refs.backgrounds) {
            const def = classes[seed++ % classes.length]!;
            const build = { edition, classes: [{ def, level: 1 }], race, subrace, background };
            const who = `${subrace?.name ?? ""} ${race.name} ${def.name}, ${background.name}, seed ${seed}`;
            expect(leftOf(build, seed), who).toEqual([]);
          }
    });

    test("by three hundred mixes of classes, of either printing", () => {
      for (let seed = 0; seed < 300; seed++) {
        const random = seeded(seed);
        const mix = some(random, refs.classes, 2 + Math.floor(random() * 3));
        const classes = mix
          .filter((def, i) => mix.findIndex((other) => other.name === def.name) === i)
          .map((def) => ({ def, level: 1 + Math.floor(random() * (20 / mix.length)) }));
        const who = classes.map(({ def, level }) => `${def.name} ${level} (${def.edition})`).join(" / ");
        expect(leftOf(ordinary(one(random, ["classic", "one"]), classes), seed), `${who}, seed ${seed}`).toEqual([]);
      }
    });
  },
  60_000,
);

// ---------------------------------------------------------------- choices that only a text tells of

interface Told {
  name: string;
  texts: string[]; // each has to be written before the choice can be found
  who: Partial<Build>; // someone who owes it
}

function traitOf(edition: Edition, name: string, trait: string, sub?: string): Told {
  const race = findEntry(refs.races, name, edition);
  const subrace = race?.subraces?.find((row) => row.name === sub);
  const traits = ((subrace ?? race)?.traits ?? []).filter((row) => typeof row !== "string");
  const texts = traits.filter((row) => row.name === trait).map((row) => row.text ?? "");
  return { name, texts, who: { ...(race && { race }), subrace } };
}

/** A class's feature, with the options that it prints. */
function featureOf(edition: Edition, name: string, feature: string, level: number): Told {
  const def = findEntry(refs.classes, name, edition);
  const features = [...(def?.features ?? []), ...(def?.subclasses ?? []).flatMap((row) => row.features ?? [])];
  const types = def?.optional_progression?.find((group) => group.name === feature)?.types ?? [];
  const options = refs.optfeatures.filter((row) => row.types?.some((type) => types.includes(type)));
  const texts = [...features.filter((row) => row.name === feature), ...options].map((row) => row.text ?? "");
  return { name, texts, who: { ...(def && { classes: [{ def, level }] }) } };
}

const lore = "subclass:skill:college of lore:bonus proficiencies";

for (const [edition, { name, texts, who }, id, count, pool] of [
  ["classic", traitOf("classic", "Half-Elf", "Skill Versatility"), "race:skill:0", 2, 18],
  ["classic", traitOf("classic", "Elf", "Cantrip", "High"), "subrace:cantrip:0", 1, undefined],
  ["one", traitOf("one", "Elf", "Keen Senses"), "race:skill:or0", 1, 3],
  ["one", traitOf("one", "Human", "Skillful"), "race:skill:0", 1, 18],
  ["classic", featureOf("classic", "Fighter", "Fighting Style", 1), "class:fightingStyle:0", 1, 6],
  ["classic", featureOf("classic", "Paladin", "Fighting Style", 2), "class:fightingStyle:0", 1, 4],
  ["classic", featureOf("classic", "Ranger", "Fighting Style", 2), "class:fightingStyle:0", 1, 4],
  ["classic", featureOf("classic", "Bard", "Bonus Proficiencies", 3), lore, 3, 18],
  ["one", featureOf("one", "Bard", "Bonus Proficiencies", 3), lore, 3, 18],
  ["one", featureOf("one", "Cleric", "Protector", 1), "class:option:cleric:divine order", 1, 2],
  ["one", featureOf("one", "Cleric", "Divine Strike", 7), "class:option:cleric:blessed strikes", 1, 2],
  ["one", featureOf("one", "Druid", "Warden", 1), "class:option:druid:primal order", 1, 2],
  ["one", featureOf("one", "Druid", "Primal Strike", 7), "class:option:druid:elemental fury", 1, 2],
] as const) {
  const isWritten = texts.length > 0 && texts.every(Boolean);
  test.skipIf(!isWritten)(
    `the text of ${name} (${edition}) tells of ${id}${isWritten ? "" : ": not written yet"}`,
    () => {
      const anyone = ordinary(edition, [{ def: ofPrinting(refs.classes, edition)[0]!, level: 1 }]);
      const { pendingChoices } = buildSheet(begin({ ...anyone, subrace: undefined, ...who }), refs);
      const choice = pendingChoices.find((owed) => owed.id === id);
      expect([choice?.count, choice?.pool?.length]).toEqual([count, pool]);
    },
  );
}
