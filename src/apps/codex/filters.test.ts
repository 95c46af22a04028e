import { expect, test } from "vitest";
import { grouped, groupKey } from "./browse";
import type { ListRow } from "./corpus";
import { describe as wordsFor } from "./filters";

test("filters are told in a word or two each", () => {
  const cases: [words: string[], ...filters: Parameters<typeof wordsFor>][] = [
    [["Cantrips", "Level 2", "Wizard", "Bonus action"], "spell", { cls: ["Wizard"], level: [2, 0], cast: ["bonus"] }],
    [["No concentration", "Ritual", "No material"], "spell", { comp: ["noM"], conc: "no", ritual: "yes" }],
    [["Fire damage", "Dexterity save"], "spell", { dmg: ["fire"], save: ["DEX"] }],
    [["CR 0 to 1/4", "Fey", "Not legendary"], "monster", { crMax: 0.25, type: ["Fey"], legendary: "no" }],
    [["CR 5 to 30"], "monster", { crMin: 5 }],
    [["Potions", "Very rare", "Attunement"], "item", { cat: ["potion"], rarity: ["very rare"], attune: "yes" }],
    [["10 to any gp", "0 to 2 lb", "Every variant"], "item", { costMin: 10, weightMax: 2, variants: true }],
    [[], "item", { cat: [], variants: false }],
    [[], "spell", null],
  ];
  for (const [words, ...filters] of cases) expect(wordsFor(...filters)).toEqual(words);
});

const row = (name: string, facts: Partial<ListRow> = {}): ListRow => ({
  id: 0,
  kind: "spell",
  name,
  meta: "",
  src: [],
  tier: null,
  ...facts,
});

test("rows stand under every heading that they belong to", () => {
  const spells = [row("Bless", { classes: ["Paladin", "Cleric"] }), row("Rite"), row("Cure", { classes: ["Cleric"] })];
  const told = grouped(spells, (one) => groupKey("spell", "class", one)).map((item) =>
    "heading" in item ? `${item.heading} ${item.count}` : item.name,
  );
  expect(told).toEqual(["Cleric 2", "Bless", "Cure", "No class list 1", "Rite", "Paladin 1", "Bless"]);
  expect(grouped(spells, (one) => groupKey("spell", "name", one))).toEqual(spells);
});

test("each order has its headings", () => {
  const cases: [ReturnType<typeof groupKey>, ...Parameters<typeof groupKey>][] = [
    [[[0, "Cantrips"]], "spell", "level", row("Light", { level: 0 })],
    [[["Evocation", "Evocation"]], "spell", "school", row("Fireball", { meta: "Level 3 Evocation · Wizard" })],
    [[["Evocation", "Evocation"]], "spell", "school", row("Light", { meta: "Evocation cantrip · Bard" })],
    [[[0.5, "Challenge 1/2"]], "monster", "cr", row("Orc", { cr: 0.5 })],
    [[[99, "Challenge varies"]], "monster", "cr", row("Spirit", { cr: null })],
    [[["", "Other"]], "monster", "type", row("Thing", { type: "" })],
    [[[4, "Very rare"]], "item", "rarity", row("Axe", { rarity: "very rare" })],
    [[[-1, "Other"]], "item", "rarity", row("Axe")],
    [[[2, "Potions"]], "item", "type", row("Potion", { cat: "potion" })],
    [null, "item", "cost", row("Axe", { cost: 5 })],
  ];
  for (const [groups, ...asked] of cases) expect(groupKey(...asked)).toEqual(groups);
});
