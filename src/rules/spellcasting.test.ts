import { expect, test } from "vitest";
import type { BackgroundRow, ClassRow, FeatureRow, SubclassRow } from "../catalogue/rows";
import * as c from "./spellcasting";

const caster = (name: string, progression: string, more: Partial<ClassRow> = {}): ClassRow => ({
  name,
  spellcasting: { ability: "int", progression: progression as "full" },
  ...more,
});

test("what each class adds to the caster level", () => {
  const adds = (row: ClassRow | null, ...levels: unknown[]) =>
    levels.map((level) => c.casterLevelContribution(row, level as number));
  expect(adds(caster("Wizard", "FULL"), 3, 0, -1, "x", "7th")).toEqual([3, 0, 0, 0, 7]);
  expect(adds(caster("Paladin", "half"), 1, 3, 5)).toEqual([0, 1, 2]);
  expect(adds(caster("Paladin", "half", { edition: "one" }), 1, 3, 5)).toEqual([1, 2, 3]);
  expect(adds(caster("Artificer (Revisited)", "half"), 1, 3, 5)).toEqual([1, 2, 3]);
  expect(adds(caster("Fighter", "third"), 2, 3, 9)).toEqual([0, 1, 3]);
  expect(adds(caster("Warlock", "pact"), 5)).toEqual([0]);
  expect(adds(null, 5)).toEqual([0]);
});

test("casters share slots, pact magic stays apart", () => {
  const mix = [
    { def: caster("Warlock", "pact"), level: 5 },
    { def: caster("Sorcerer", "full"), level: 2 },
    { def: null, level: 4, cls: "Witch" },
  ];
  expect(c.combinedCasterLevel(mix)).toBe(2);
  expect(c.splitCasters(mix)).toEqual({ table: [mix[1]], pact: [mix[0]] });
  expect(c.casterLevelParts([...mix, { def: { name: "Fighter" }, level: 1 }])).toEqual([
    { name: "Warlock", level: 5, progression: "pact", pact: true, adds: 0 },
    { name: "Sorcerer", level: 2, progression: "full", pact: false, adds: 2 },
    { name: "Fighter", level: 1, progression: "none", pact: false, adds: 0 },
  ]);
  expect(c.multiclassSlots(5)).toEqual([4, 3, 2, 0, 0, 0, 0, 0, 0]);
  expect(c.multiclassSlots(25)).toEqual([4, 3, 3, 3, 3, 2, 2, 1, 1]);
  expect(c.multiclassSlots(0)).toEqual(Array(9).fill(0));
  expect(c.multiclassSlots(3)).not.toBe(c.multiclassSlots(3));
});

test("spells prepared by a formula", () => {
  const cases: [formula: string | null, level: number, halfUp: boolean, want: number | null][] = [
    ["level / 2 + int mod", 5, true, 6],
    ["level / 2 + int mod", 5, false, 5],
    ["level + wis mod", 1, false, 1],
    ["int mod", 9, false, 3],
    [null, 9, false, null],
  ];
  for (const [formula, level, halfUp, want] of cases)
    expect(c.preparedFromFormula(formula, level, { int: 3, wis: -1 }, halfUp), `${formula}`).toBe(want);
});

test("a subclass that casts lends its class a spellcasting of its own", () => {
  const fighter: ClassRow = { name: "Fighter" };
  const knight: SubclassRow = { name: "Eldritch Knight", edition: "one" };
  const own = c.thirdCasterDef(fighter, knight);
  expect(own.spellcasting).toMatchObject({ model: "prepared", schools: null, list: "Wizard" });
  expect(own.spellcasting?.prepared_progression?.[2]).toBe(3);
  expect(own.table?.spell_slots?.[2]).toEqual([2, 0, 0, 0, 0, 0, 0, 0, 0]);
  expect(fighter).toEqual({ name: "Fighter" });
  expect(c.thirdCasterDef(fighter, knight)).toBe(own);

  const trickster = c.thirdCasterDef({ name: "Rogue" }, { name: "Arcane Trickster" }).spellcasting;
  expect([trickster?.spells_known?.[9], trickster?.cantrips_known?.[9]]).toEqual([7, 4]);
  expect(trickster?.schools).toEqual(["Enchantment", "Illusion"]);

  const homebrew: SubclassRow = { name: "Hexblade", features: [{ name: "Spellcasting" }] };
  const wizard = caster("Wizard", "full");
  expect(c.isThirdCaster(fighter, homebrew)).toBe(true);
  expect(c.thirdCasterDef(wizard, homebrew)).toBe(wizard);
  expect(c.isThirdCaster(fighter, { name: "Champion" })).toBe(false);
});

// ---------------------------------------------------------------- granted spells

const table = (heading: string, ...rows: string[]) => [`${heading} Level | Spells`, ...rows].join("\n");
const sub = (...features: FeatureRow[]): SubclassRow => ({ name: "Sub", features });

test("a subclass's table grants its spells up to the class level, each once", () => {
  const domain = sub(
    {
      name: "Domain Spells",
      level: 1,
      text: `They don't count against your number.\n${table("Cleric", "1st | bless, cure wounds", "3rd | aid")}`,
    },
    { name: "More", level: 2, text: table("Cleric", "1st | bless, shield") },
  );
  const held = c.grantedSpells(domain, 2, {});
  expect(held.map(({ name, from, counts }) => [name, from, counts])).toEqual([
    ["Bless", "Domain Spells", false],
    ["Cure Wounds", "Domain Spells", false],
    ["Shield", "More", true],
  ]);
  expect(c.grantedSpells(domain, 3, {})).toHaveLength(4);
  const patron = sub({ name: "Expanded", level: 1, text: `an expanded spell list\n${table("Spell", "1st | bane")}` });
  expect(c.grantedSpells(patron, 1, {})).toMatchObject([{ kind: "expanded", counts: false, option: null }]);
});

test("of several tables only the chosen one counts", () => {
  const text = `Arctic:\n${table("Druid", "3rd | fog cloud")}\nDesert:\n${table("Druid", "3rd | blur", "5th | fireball")}`;
  const land = sub({ name: "Circle Spells", level: 2, text });
  for (const choices of [{}, { "Circle Spells": "Moon" }] as Record<string, string>[]) {
    expect(c.grantedSpells(land, 9, choices)).toEqual([]);
    expect(c.grantOptions(land, 9, choices)[0]?.chosen).toBe(null);
  }
  const desert = { "Circle Spells": "Desert" };
  expect(c.grantedSpells(land, 3, desert)).toMatchObject([{ name: "Blur", option: "Desert", atLevel: 3 }]);
  expect(c.grantOptions(land, 9, desert)).toMatchObject([
    { labels: ["Arctic", "Desert"], chosen: "Desert", preview: { Desert: ["3: Blur", "5: Fireball"] } },
  ]);
});

test("a background may widen the list of the casting class", () => {
  const list = c.grantedSpells(sub({ name: "X", text: `expanded spell list\n${table("Spell", "1st | bane")}` }), 1, {});
  const bg = (text: string): BackgroundRow => ({ name: "Guild", text });
  expect(c.withBackgroundList(list, bg("Nothing."))).toBe(list);
  const more = bg(
    `These are added to the spell list of your spellcasting class.\n${table("Spell", "1st | bane, sleep")}`,
  );
  expect(c.withBackgroundList(list, more).map(({ name, bg: own }) => [name, own])).toEqual([
    ["Bane", undefined],
    ["Sleep", true],
  ]);
});

test("class features keep a spell prepared only when their text names it", () => {
  const smite = (text: string): ClassRow => ({
    name: "Paladin",
    features: [{ name: "Paladin's Smite", level: 2, text }],
  });
  const named = smite("You always have the Divine Smite spell prepared.");
  expect([c.classGrantsAt(named, 1), c.classGrantsAt(smite("You smite."), 2)]).toEqual([[], []]);
  expect(c.classGrantsAt(named, 2)).toMatchObject([{ name: "Divine Smite", atLevel: 2, classGrant: true }]);

  const ranger: ClassRow = {
    name: "Ranger",
    table: { columns: [{ label: "Favored Enemy", values: ["2", "2", "2", "2", "3"] }] },
  };
  const features = [{ name: "Favored Enemy", level: 1, text: "the Hunter’s Mark spell", src: "Ranger", kind: "class" }];
  const at = (level: number) => c.classFeatureSpells({ features, classEntries: [{ def: ranger, level }] } as never);
  expect([at(1), at(5)]).toMatchObject([[{ spell: "Hunter's Mark", free: 2 }], [{ free: 3 }]]);
});

test("Draconic Resilience comes with its Sorcerer level, from any class entry", () => {
  const draconic: SubclassRow = { name: "Draconic", features: [{ name: "Draconic Resilience", level: 3 }] };
  const sorcerer: ClassRow = { name: "Sorcerer", subclasses: [draconic] };
  const mix = (level: number) =>
    ({
      oneSources: {},
      classEntries: [
        { def: { name: "Fighter" }, level: 5, subclass: "" },
        { def: sorcerer, level, subclass: "Draconic", subSource: null },
      ],
    }) as never;
  expect(c.draconicResilience(mix(2), null)).toBe(null);
  expect(c.draconicResilience(mix(3), null)).toBe(draconic);
});

test("a Savant's book keeps its free places for the school", () => {
  const savant = { more: 2, school: "Evocation" };
  const keeps = (held: string[], wanted: string) => c.isKeptFree(savant, 4, held, wanted);
  expect([
    keeps(["Illusion"], "Illusion"),
    keeps(["Illusion", "Illusion"], "Illusion"),
    keeps(["Illusion", "Illusion"], "Evocation"),
    keeps(["Evocation", "Evocation"], "Illusion"),
    c.isKeptFree({ more: 0, school: "" }, 2, ["Illusion"], "Illusion"),
  ]).toEqual([false, true, false, false, false]);
});

test("words", () => {
  const species = (edition: "one" | "classic", ...names: string[]) =>
    c.subraceWord({ name: "X", edition, subraces: names.map((name) => ({ name })) });
  expect(species("one", "Infernal Legacy")).toEqual({ one: "legacy", many: "legacies", title: "Legacy" });
  expect(species("one", "High Elf").one).toBe("lineage");
  expect(species("classic", "Elven Lineage").title).toBe("Subrace");
  expect(c.prepChangeWords("Warlock", "one")).toBe(
    "When you gain a level you may replace one of these spells with another Warlock spell.",
  );
  expect(c.prepChangeWords("Ranger", "one")).toMatch(/^After a long rest you may replace/);
  for (const ed of ["classic", "one"] as const)
    expect(c.prepChangeWords("Cleric", ed)).toBe("Re-prepare freely after a long rest.");
});
