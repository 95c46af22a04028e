// Over the rules data as it ships: whoever fills in what a character owes, in whatever way, ends with nothing owed.
import { describe, expect, test } from "vitest";
import {
  answer,
  type Build,
  begin,
  isBuilt,
  ofPrinting,
  one,
  ordinary,
  refs,
  seeded,
  some,
} from "../../tests/simulation/choices";
import { findEntry } from "../catalogue/data";
import type { Edition } from "../catalogue/rows";
import { duplicatePicks } from "./choices";
import { buildSheet } from "./sheet";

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
