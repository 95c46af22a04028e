import { expect, test } from "vitest";
import type { RaceRow } from "../catalogue/rows";
import { abilityChoiceSpecs, applyAbilityPicks, floatingAbilitySpec, untouched } from "./abilities";
import type { AbilityChoiceSpec } from "./types";

test("an untouched standard array is all tens and gaps", () => {
  const base = (...scores: (number | null)[]) =>
    untouched(
      Object.fromEntries(["str", "dex", "con", "int", "wis", "cha"].map((a, i) => [a, scores[i] ?? null])) as never,
    );
  expect([base(), base(10, 10, 10, 10, 10, 10), base(10, 10), base(10), base(15, 10)]).toEqual([
    true,
    true,
    true,
    false,
    false,
  ]);
});

const modern = { name: "Sage", edition: "one" as const };

test.each<[string, Parameters<typeof abilityChoiceSpecs>, AbilityChoiceSpec[]]>([
  [
    "a 2024 background",
    [{ ...modern, ability: "+2/+1 from STR, DEX, CON; +1/+1/+1 from STR, DEX, CON" }, "background"],
    [{ kind: "bg2024", from: ["str", "dex", "con"] }],
  ],
  [
    "one that tells only in its text",
    [{ ...modern, text: "Ability Scores: Intelligence, Wisdom, and Charisma\nFeat: Alert" }, "background"],
    [{ kind: "bg2024", from: ["int", "wis", "cha"] }],
  ],
  ["one with a single ability", [{ ...modern, ability: "+1 from INT" }, "background"], []],
  [
    "a 2014 species",
    [{ name: "Half-Elf", ability: "+2 CHA; +1 to 2 of STR, DEX" }, "race"],
    [{ kind: "pick", amount: 1, count: 2, from: ["str", "dex"] }],
  ],
])("%s leaves its increases open", (_, args, specs) => {
  expect(abilityChoiceSpecs(...args)).toEqual(specs);
});

test("a 2014 species without an increase has a free one, once its subrace is known", () => {
  const race: RaceRow = { name: "Owlin", source: "SCC" };
  expect(floatingAbilitySpec(race, null)).toMatchObject({ kind: "float", known: true, src: "SCC" });
  const subrace = { name: "High", source: "SCC" };
  const branched = { ...race, subraces: [subrace] };
  expect(floatingAbilitySpec(branched, null)).toBeNull();
  expect(floatingAbilitySpec(branched, subrace)).not.toBeNull();
  expect(floatingAbilitySpec(branched, { ...subrace, ability: "+1 INT" })).toBeNull();
  expect(floatingAbilitySpec({ ...race, edition: "one" }, null)).toBeNull();
});

const background: AbilityChoiceSpec = { kind: "bg2024", from: ["str", "dex", "con"] };
const pick: AbilityChoiceSpec = { kind: "pick", amount: 1, count: 2, from: ["str", "dex", "con"] };

test.each([
  [background, { str: 2, dex: 1 }, { str: 2, dex: 1 }, 0],
  [background, { str: 1, dex: 1, con: 1 }, { str: 1, dex: 1, con: 1 }, 0],
  [background, { str: 2 }, {}, 1],
  [background, { str: 2, dex: 1, cha: 1 }, {}, 1],
  [background, null, {}, 1],
  [pick, { dex: 1, con: 2 }, { dex: 1 }, 1],
  [pick, { dex: 1, con: 1, str: 1 }, { dex: 1, con: 1 }, 0],
])("of %j, %j counts as %j with %i missing", (spec, placed, bonus, missing) => {
  expect(applyAbilityPicks([spec], [placed])).toEqual({ bonus, missing });
});
