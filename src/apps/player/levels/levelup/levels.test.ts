// Every class of both printings from level 1 to 20 through the level-up window's plan, alone and in mixes, and back down.
import { describe, expect, test } from "vitest";
import {
  answer,
  begin,
  spellsOf as cantripsOf,
  isBuilt,
  ofPrinting,
  one,
  ordinary,
  refs,
  seeded,
  some,
  spells,
} from "../../../../../tests/simulation/choices";
import { ABILS, bareSpellName, editionOf, featEligible, findEntry, provenance } from "../../../../catalogue/data";
import type { ClassRow, Edition } from "../../../../catalogue/rows";
import { classLevelsLabel } from "../../../../character/charmodel";
import { materialize, SPELL_LISTS } from "../../../../character/spellstore";
import type { CharacterRecord } from "../../../../character/types";
import { heldElsewhere } from "../../../../rules/choices";
import { optionChoiceId } from "../../../../rules/classoptions/fixed";
import { buildSheet } from "../../../../rules/sheet";
import { multiclassSlots } from "../../../../rules/spellcasting";
import type { Sheet } from "../../../../rules/types";
import { ownScore, pickOf } from "../../guide/increases";
import { heldSpellLabels } from "../../guide/spellchooser/held";
import { poolOf } from "../../guide/spellchooser/pool";
import { owedOptions, pickedSpecs, previewOwed } from "../levelchoices/owed";
import { takeLevelBack, writeLevel } from "../levelcommit/write";
import { featuresAt } from "../levelread";
import { countSpells, type LevelPick, type LevelSpells, levelPool, ownSpells } from "../levelspells/due";
import { blockersOf, type LevelNeed } from "./blockers";
import { type AdvancingClass, advancingClass, type LevelTaken, planFor, setMode, takeFeat } from "./plan";

type Random = () => number;

// ---------------------------------------------------------------- a player at the window

/** The feats that the picker lets the character take. */
const featsFor = ({ s, total }: LevelTaken) =>
  refs.feats.filter(
    (row) => row.category !== "FS" && !s.featNames.includes(row.name) && !featEligible(row, { ...s, level: total }).why,
  );

/** Adds spells that may be picked. */
function learn(w: LevelTaken, c: AdvancingClass, due: LevelSpells, pick: LevelPick, list: string[], random: Random) {
  const pool = poolOf(spells, { ed: w.ed, ua: false, ...levelPool(w, c, due, pick) });
  const open = some(random, pool, pool.length).filter(({ name }) => !list.includes(name));
  list.push(...open.slice(0, countOf(due, pick) - list.length).map(({ name }) => name));
}

const countOf = (due: LevelSpells, pick: LevelPick) =>
  ({ cantrip: due.cantrips, spell: due.spells, book: due.book, swap: 1 })[pick];

/** Settles something that Confirm names. */
function settle(w: LevelTaken, c: AdvancingClass, due: LevelSpells | null, need: LevelNeed, random: Random): void {
  const { s, plan } = w;
  const owed = previewOwed(w, c)!;
  const [kind = "", id = ""] = need.split(/:(.*)/s);
  const ways: Record<string, () => void> = {
    subclass() {
      const row = one(random, c.def?.subclasses ?? []);
      Object.assign(plan, { newSub: row.name, newSubSource: provenance(row) });
    },
    option() {
      plan.options[id] = one(random, owedOptions(s.char, c).find((set) => set.id === id)!.options);
    },
    increase() {
      const open = ABILS.filter((ability) => ownScore(s, ability) < 20);
      if (featsFor(w).length && (random() < 0.4 || open.length < 2)) setMode(plan, "feat");
      else [plan.a = null, plan.b = null] = some(random, open, 2);
    },
    feat() {
      const feat = one(random, featsFor(w));
      takeFeat(plan, feat, provenance(feat));
    },
    cantrip: () => learn(w, c, due!, "cantrip", plan.newCantrips, random),
    book: () => learn(w, c, due!, "book", plan.newBook, random),
    spell() {
      ways.book?.();
      learn(w, c, due!, "spell", plan.newSpells, random);
    },
    choice() {
      const choice = owed.choices.find((one) => one.id === id)!;
      const { chosen, pool, missing } = choice;
      const open = pool!.filter((pick) => !chosen.includes(pick) && !heldElsewhere(owed.sheet, choice, pick));
      plan.choices[id] = [...chosen, ...some(random, open, missing)];
    },
    expertise() {
      plan.expertise = some(random, owed.exp!.pool, owed.exp!.need).map((skill) => skill.id);
    },
    featAbility() {
      for (const { at, spec } of pickedSpecs(owed.featAbility!))
        plan.featAbility[at] = pickOf(spec, some(random, spec.from, spec.count));
    },
  };
  ways[kind]!();
}

/** Gives up a spell for another one, as known casters may. */
function swapOne(w: LevelTaken, c: AdvancingClass, due: LevelSpells, random: Random): void {
  const known = ownSpells(w, c, "known");
  if (!due.after.swap || !known.length || random() < 0.5) return;
  const swapIn: string[] = [];
  learn(w, c, due, "swap", swapIn, random);
  if (swapIn[0]) Object.assign(w.plan, { forget: one(random, known), swapIn: swapIn[0] });
}

/** Takes a level as the window does, down to a tap on Confirm. Answers the new features that it tells of. */
function levelUp(ch: CharacterRecord, def: ClassRow, random: Random): string[] {
  const s = buildSheet(ch, refs);
  const ed = ch.edition;
  const plan = planFor({ refs, s, ed }, def.name, provenance(def));
  const w: LevelTaken = { refs, s, ed, plan, total: s.level + 1, spellList: () => spells };
  for (let round = 0; ; round++) {
    const c = advancingClass(w);
    const due = countSpells(w, c);
    const [first] = blockersOf(w, c, due);
    if (!first) {
      if (due) swapOne(w, c, due, random);
      writeLevel(ch, w.total, plan, due?.after ?? null);
      return featuresAt(c.def, c.sub, c.next).map(({ name }) => name);
    }
    if (round > 40) throw new Error(`${def.name} ${c.next}: "${first[1]}" cannot be settled`);
    settle(w, c, due, first[0], random);
  }
}

// ---------------------------------------------------------------- what the class tables say

const cell = (def: ClassRow, label: string, level: number) =>
  Number.parseInt(String(def.table?.columns?.find((column) => column.label === label)?.values[level - 1]), 10);

/** Of a level that a caster of each kind adds to the shared slots; 2024 half casters round up. */
const SHARE: Record<string, (level: number, edition: Edition) => number> = {
  full: (level) => level,
  half: (level, edition) => (edition === "one" ? Math.ceil(level / 2) : Math.floor(level / 2)),
};

/** The slots by the tables of the classes, pact slots aside. */
function slotsOf(s: Sheet): number[] {
  const casters = s.classEntries.flatMap(({ def, level }) => {
    const share = SHARE[def?.spellcasting?.progression ?? ""];
    return def && share ? [{ def, level, adds: share(level, editionOf(def)) }] : [];
  });
  const [only] = casters;
  if (casters.length === 1) return (only?.def.table?.spell_slots?.[only.level - 1] ?? []) as number[];
  return multiclassSlots(casters.reduce((sum, { adds }) => sum + adds, 0));
}

/** What the tables give a casting class: cantrips, and spells known or prepared. */
function spellsOf(s: Sheet, def: ClassRow, level: number): (number | string | null | undefined)[] {
  const { cantrips_known, spells_known, prepared_progression, prepared_formula, ability } = def.spellcasting ?? {};
  const at = (list: typeof spells_known) => Number(list?.[level - 1] ?? 0);
  const ofOrder = Object.values(s.featureOptions ?? {}).filter(
    ({ cls, option }) => cls === def.name && /^(Thaumaturge|Magician)$/.test(option),
  );
  const ofLand = def.name === "Druid" && editionOf(def) === "classic" && level >= 2 ? 1 : 0;
  const ofLore = def.name === "Bard" && level >= 6 ? 2 : 0; // from other classes
  const half = prepared_formula?.startsWith("level / 2");
  const formula = Math.max(1, (half ? Math.floor(level / 2) : level) + s.mods[ability!]);
  const casts = level > 1 || def.spellcasting?.progression !== "half" || editionOf(def) === "one";
  const max = Number(at(spells_known) || at(prepared_progression) || (prepared_formula && casts ? formula : 0));
  return [at(cantrips_known) + ofOrder.length + ofLand, max + ofLore];
}

function agreesWithTables(s: Sheet, who: string): void {
  const log = s.char.levelLog ?? {};
  const dieOf = (name: string) => Number(s.classEntries.find((entry) => entry.name === name)?.def?.hit_die?.slice(1));
  const first = dieOf(s.classEntries[0]!.name);
  const dice = Object.values(log).reduce((sum, { cls }) => sum + dieOf(cls) / 2 + 1, first);
  const dragon = s.classEntries.find(({ subclass }) => /^Draconic/.test(subclass))?.level ?? 0;
  const tough = s.featNames.includes("Tough") ? 2 : 0;
  expect(s.hpMax, `hit points of ${who}`).toBe(dice + s.level * (s.mods.con + 1 + tough) + dragon); // 1 more a level: a dwarf
  expect(s.spellSlots.filter(Boolean), `slots of ${who}`).toEqual(slotsOf(s).filter(Boolean));
  for (const { name, level, cantripsMax, max, picked, listKey, pact, def } of s.castingClasses) {
    expect([cantripsMax, max], `spells of the ${name} of ${who}`).toEqual(spellsOf(s, def, level));
    expect([picked.cantrips, picked[listKey]], `picks of the ${name} of ${who}`).toEqual([cantripsMax, max]);
    if (pact) expect(s.pactMagic?.count, who).toBe(cell(def, "Spell Slots", level));
  }
}

// ---------------------------------------------------------------- up and down

const sorted = (names: readonly string[]) => [...names].sort();

/** What a level down gives back. */
const standing = (ch: CharacterRecord) =>
  structuredClone({
    classes: ch.classes,
    asi: ch.asi,
    feats: ch.feats,
    expertise: sorted(ch.expertise),
    spells: SPELL_LISTS.map((list) => sorted(ch.spells[list])),
    levels: Object.keys(ch.levelLog ?? {}),
  });

/** What the sheet then says. */
const onSheet = (s: Sheet) => [s.hpMax, !!s.tomeGrant, ...s.features.map(({ name }) => name)];

/** What the window cannot ask: the guided build opens on it once the level is confirmed. */
const FOR_THE_BUILD = [
  /^(Skilled: |Magic Initiate: no |Circle.* Spells offers |Pact of the Tome: |Lessons of the First Ones: |Mystic Arcanum: |Spell Mastery: |Signature Spells?: )/,
  /^(\w+: )?\d prepared spell\(s\) still/, // of another class, whose ability has been raised
  /^\w+: 1 fighting style still/, // of another class, when the one that advances took the same
];

/** Takes the levels of a path one by one, then all of them back. */
function climb(path: readonly ClassRow[], seed: number): void {
  const random = seeded(seed);
  const [start] = path;
  const edition = editionOf(start);
  const ch = begin(ordinary(edition, [{ def: start!, level: 1 }]));
  ch.multiclassWaived = path.map((def) => def.name);
  /** Makes the choices of the guided build. */
  const build = (): Sheet => {
    let s = buildSheet(ch, refs);
    for (let round = 0; s.issues.length && round < 12; round++) {
      answer(ch, s, random);
      s = buildSheet(ch, refs);
    }
    materialize(ch.spells, s.spellClassKeys, s.spellPrimaryKey);
    return s;
  };
  build();

  const steps: { before: ReturnType<typeof standing>; sheet: unknown[]; built: string[][]; who: string }[] = [];
  for (const def of path.slice(1)) {
    const before = standing(ch);
    const sheet = onSheet(buildSheet(ch, refs));
    const gains = levelUp(ch, def, random);
    const who = `${classLevelsLabel(ch.classes)} (${edition}, seed ${seed})`;
    const asked = buildSheet(ch, refs).issues.map(({ msg }) => msg);
    expect(
      asked.filter((msg) => !FOR_THE_BUILD.some((one) => one.test(msg))),
      who,
    ).toEqual([]);
    const confirmed = standing(ch);
    const s = build();
    expect(s.issues, who).toEqual([]);
    agreesWithTables(s, who);
    const held = new Set([...s.features, ...s.optionalFeatures].map(({ name }) => name));
    const options = s.pendingChoices.flatMap(({ kind, pool }) => (kind === "featureOption" ? (pool ?? []) : []));
    expect(
      gains.filter((name) => !held.has(name) && !options.includes(name)),
      `features of ${who}`,
    ).toEqual([]);
    const built = SPELL_LISTS.map((list, i) => ch.spells[list].filter((name) => !confirmed.spells[i]?.includes(name)));
    steps.push({ before, sheet, built, who });
  }

  for (const { before, sheet, built, who } of steps.reverse()) {
    // What the guided build has added since is no level's.
    for (const [i, list] of SPELL_LISTS.entries())
      ch.spells[list] = ch.spells[list].filter((name) => !built[i]?.includes(name));
    takeLevelBack(ch, buildSheet(ch, refs));
    const s = buildSheet(ch, refs);
    materialize(ch.spells, s.spellClassKeys, s.spellPrimaryKey);
    expect(standing(ch), `back from ${who}`).toEqual(before);
    expect(onSheet(s), `sheet back from ${who}`).toEqual(sheet);
  }
}

describe.skipIf(!isBuilt)(
  "from level 1 to 20 and back, with nothing owed on the way (skipped where data/ is not built)",
  () => {
    test.each(refs.classes.map((def) => [def.name, editionOf(def), def] as const))("%s (%s)", (_, _edition, def) => {
      climb(Array(20).fill(def), 1);
    });

    test("Confirm waits for no cantrip that the character has from elsewhere", () => {
      const random = seeded(1);
      const cleric = findEntry(refs.classes, "Cleric", "one")!;
      const ch = begin(ordinary("one", [{ def: cleric, level: 9 }])); // an Acolyte, whose feat gives two of them
      ch.choices[optionChoiceId("Cleric", "Divine Order")] = ["Thaumaturge"];
      for (let round = 0; round < 5; round++) answer(ch, buildSheet(ch, refs), random);
      const held = heldSpellLabels(buildSheet(ch, refs), false);
      ch.spells.cantrips = cantripsOf("Cleric", 0).filter((name) => !held.has(bareSpellName(name)));

      const s = buildSheet(ch, refs);
      const plan = planFor({ refs, s, ed: "one" }, "Cleric", null);
      const w: LevelTaken = { refs, s, ed: "one", plan, total: 10, spellList: () => spells };
      const c = advancingClass(w);
      const due = countSpells(w, c);
      expect([held.size, s.castingClasses[0]?.picked.cantrips, due?.cantrips]).toEqual([3, 5, 1]);
      expect(blockersOf(w, c, due).map(([need]) => need)).toEqual(["spell"]);
    });

    test("spells that a later pick gives or takes away are owed again", () => {
      const at = (name: string, level: number): LevelTaken => {
        const s = buildSheet(begin(ordinary("one", [{ def: findEntry(refs.classes, name, "one")!, level }])), refs);
        const plan = planFor({ refs, s, ed: "one" }, name, null);
        return { refs, s, ed: "one", plan, total: level + 1, spellList: () => spells };
      };
      const left = (w: LevelTaken) => {
        countSpells(w, advancingClass(w));
        return w.plan.newSpells;
      };
      const cleric = at("Cleric", 2);
      cleric.plan.newSpells.push("Aid");
      expect(left(cleric)).toEqual(["Aid"]);
      cleric.plan.newSub = "Life Domain";
      expect(left(cleric)).toEqual([]);

      const wizard = at("Wizard", 2);
      wizard.plan.newBook.push("Web", "Knock");
      wizard.plan.newSpells.push("Web");
      expect(left(wizard)).toEqual(["Web"]);
      wizard.plan.newBook.shift();
      expect(left(wizard)).toEqual([]);
    });

    test("the increase, taken as a feat at a boon's level, is an increase", () => {
      const s = buildSheet(
        begin(ordinary("one", [{ def: findEntry(refs.classes, "Fighter", "one")!, level: 18 }])),
        refs,
      );
      const plan = planFor({ refs, s, ed: "one" }, "Fighter", null);
      const w: LevelTaken = { refs, s, ed: "one", plan, total: 19, spellList: () => spells };
      const first = () => blockersOf(w, advancingClass(w), null)[0]?.[1];
      expect(first()).toBe("Choose a feat, or switch back to the ability increase");
      const row = findEntry(refs.feats, "Ability Score Improvement", "one")!;
      takeFeat(plan, row, provenance(row));
      expect(first()).toBe("Pick the ability scores to raise");
    });

    test("in mixes of two and three classes", () => {
      for (let seed = 0; seed < 24; seed++) {
        const random = seeded(seed);
        // Clerics and Druids together may learn more cantrips than their lists have in the SRD.
        const without = one(random, ["Cleric", "Druid"]);
        const classes = ofPrinting(refs.classes, one(random, ["classic", "one"])).filter(
          ({ name }) => name !== without,
        );
        const mix = some(random, classes, 2 + (seed % 2));
        climb(
          Array.from({ length: 20 }, () => one(random, mix)),
          seed,
        );
      }
    });
  },
);
