import { afterEach, expect, test, vi } from "vitest";
import {
  armorMeta,
  bareSpellName,
  bookName,
  catalogue,
  computeAC,
  correctKit,
  crText,
  featEligible,
  findByName,
  findDice,
  findEntry,
  foldSearch,
  nameInBothEditions,
  parseAbilityString,
  parseSkillChoice,
  parseSpellTableGroups,
  preferNewest,
  printingRank,
  provenance,
  resolvePreferred,
  SKILLS,
  searchText,
  spellLookup,
  spellOnClassList,
  spellRangeText,
  spellSearchText,
  spellsByName,
  titleCaseSpell,
  unarmoredDefenseUsed,
} from "./data";
import { markRow } from "./packs/marks";
import type { CatalogueRow, ClassRow, FeatRow, SpellRow } from "./rows";

const row = <Row extends CatalogueRow>(name: string, rest: Partial<Row> = {}): Row => ({ name, ...rest }) as Row;
const ofPack = <Row extends CatalogueRow>(name: string, rest: Partial<Row> = {}): Row => {
  const made = row<Row>(name, rest);
  markRow(made, { id: "p", name: "P" });
  return made;
};

afterEach(() => vi.unstubAllGlobals());

// ---------------------------------------------------------------- printings

test("a stored pick finds its row: by stamp, then the character's printing, then the newest shipped one", () => {
  const old = row("Fighter", { source: "SRD51", edition: "classic" });
  const recent = row("Fighter", { source: "SRD52", edition: "one" });
  const playtest = row("Fighter", { source: "UA1", edition: "one", ua: true });
  const homebrew = ofPack("Fighter", { source: "SRD52", edition: "one" });
  const list = [homebrew, playtest, old, recent];
  expect(findEntry(list, "Fighter", { ed: "one", source: "SRD52" }, "classic")).toBe(recent);
  expect(findEntry(list, "Fighter", { ed: "classic", source: "gone" }, "one")).toBe(old);
  expect(findEntry(list, "Fighter", "classic")).toBe(old);
  expect(findEntry(list, "Fighter", null, "classic")).toBe(old);
  expect(findEntry(list, "Fighter")).toBe(recent);
  expect(findEntry(list, "fighter")).toBeNull();
  expect(findEntry([homebrew], "Fighter", provenance(old))).toBe(homebrew);
  expect(preferNewest([old, playtest])).toBe(playtest);
  expect(resolvePreferred(list, "FIGHTER")?.entry).toBe(playtest);
  expect(findByName(list, "Fighter", "classic")).toBe(old);
  expect(nameInBothEditions(list, "Fighter")).toBe(true);
  expect([row("x", { edition: "one", source: "XPHB" }), ofPack("x", { ua: true }), null].map(printingRank)).toEqual([
    30, 0, -1,
  ]);
});

test("pickers leave playtest rows out unless the device shows them", () => {
  const list = [row("A"), row("B", { edition: "one" }), row("C", { edition: "one", ua: true })];
  const names = (opts?: Parameters<typeof catalogue>[1]) => catalogue(list, opts).map((each) => each.name);
  expect(names({ edition: "one" })).toEqual(["B"]);
  vi.stubGlobal("localStorage", { getItem: () => "1" });
  expect(names()).toEqual(["A", "B", "C"]);
  expect(names({ ua: false })).toEqual(["A", "B"]);
});

// ---------------------------------------------------------------- search

test("search and text are folded alike, once a row, and no copy takes the text along", () => {
  expect(foldSearch("Fey–Touched")).toBe(foldSearch("fey touched"));
  expect(foldSearch(" Tasha’s  `x`")).toBe(" tasha's 'x'");
  const odd = row("Odd", {
    proficiencies: { tools: "hammer", skills: ["any 3"] },
    traits: ["Keen", { name: "Sly", text: "a" }],
  } as never);
  expect(searchText(odd)).toBe("odd keen sly a any 3");
  expect(JSON.stringify(odd)).not.toContain("keen sly");
  expect(Reflect.ownKeys(odd)).toEqual(["name", "proficiencies", "traits"]);
  const spell = row<SpellRow>("Wish", { school: "Conjuration", classes: ["Wizard", "Sorcerer"], range: null });
  expect(spellSearchText(spell)).toBe("wish conjuration wizard sorcerer");
  expect(searchText(null) + spellSearchText(undefined)).toBe("");
});

// ---------------------------------------------------------------- spells

test("one row a spell name, found also by the name a table gives it", () => {
  const [old, recent] = [
    row<SpellRow>("Fire Shield", { preferred: true }),
    row<SpellRow>("Fire Shield", { edition: "one" }),
  ];
  const homebrew = ofPack<SpellRow>("Fire Shield", { preferred: true });
  expect(spellsByName([recent, old]).get("fire shield")).toBe(old);
  expect(spellsByName([recent, old], "one").get("fire shield")).toBe(recent);
  const map = spellsByName([homebrew, old]);
  expect(spellLookup(map, "Fire Shield (warm shield only)")).toBe(old);
  expect(spellLookup(map, "Fire Shield*")).toBe(old);
  expect(spellLookup(map, "Fire")).toBeNull();
  expect(bareSpellName("Melf’s Acid Arrow** ")).toBe("melf's acid arrow");
});

test("class lists, ranges and titles of spells", () => {
  const spell = row<SpellRow>("X", { classes: ["Artificer (Revisited)", "Wizard"], range: null });
  expect(
    [["artificer"], "Cleric", ["Cleric", "Wizard"], [], [""], null].map((names) => spellOnClassList(spell, names)),
  ).toEqual([true, false, true, true, true, true]);
  expect([spell, row<SpellRow>("Y"), row<SpellRow>("Z", { range: "60 feet" })].map(spellRangeText)).toEqual([
    "Self",
    "",
    "60 feet",
  ]);
  expect(
    ["melf's acid arrow.", " protection  from evil and good", "the wall", "meld into stone"].map(titleCaseSpell),
  ).toEqual(["Melf's Acid Arrow", "Protection from Evil and Good", "The Wall", "Meld into Stone"]);
});

test("spell tables in a feature's text", () => {
  const text = `You gain spells.
Arctic:
Druid Level | Circle Spells
3rd | hold person, spike growth
21st | wish

Gifts:
d6 | Gift
1 | a shell
Desert:
Druid Level | Spells
3rd | 12, 14
Cleric Level | Prepared Spells
1 | bless, cure wounds

1 | not in a table`;
  expect(parseSpellTableGroups(text)).toEqual([
    { label: "Arctic", rows: [{ level: 3, names: ["Hold Person", "Spike Growth"] }] },
    { label: "Desert", rows: [{ level: 1, names: ["Bless", "Cure Wounds"] }] },
  ]);
});

// ---------------------------------------------------------------- grants

const sheet = { ok: true, level: 3, scores: { str: 8, dex: 18 } };

test.each([
  ["level 4+; STR 13+", { ...sheet, scores: { str: 12 } }, "needs STR 13, level 4"],
  ["STR 13+; level 3+; DEX 13+", sheet, "needs STR 13"],
  ["level 3+; STR 13+; level 3+; DEX 13+", sheet, ""],
  ["level 4+; STR 13+; level 4+; CON 13+", sheet, "needs STR 13 or CON 13, level 4"],
  ["Strength 13 or higher", sheet, "needs STRENGTH 13"],
  ["spellcasting feature", sheet, ""],
  ["STR 20+", { ...sheet, ok: false }, ""],
])("a feat that asks for %j", (prerequisite, of, why) => {
  expect(featEligible(row<FeatRow>("F", { prerequisite }), of)).toEqual({ ok: !why, why });
});

test.each([
  [["choose 2 from history, insight, Medicine.", "perception"], 2, "history insight medicine", ["perception"]],
  [["any 3"], 3, "all", []],
  [["choose any three"], 3, "all", []],
  [["choose 1 from any skill"], 1, "all", []],
  [["any skill", "nonsense", "constructor"], 1, "all", []],
  [["choose 999999999 from history"], 18, "history", []],
])("skills from %j", (grants, n, from, fixed) => {
  const all = SKILLS.map((skill) => skill.id).join(" ");
  const choice = parseSkillChoice(grants);
  expect([choice.n, choice.from.join(" "), choice.fixed]).toEqual([n, from === "all" ? all : from, fixed]);
});

test("fixed increases and dice in a text", () => {
  expect(parseAbilityString("+2 STR; +1 cha; +1 STR")).toEqual({ str: 3, cha: 1 });
  expect(parseAbilityString("+2/+1 from STR, DEX, CON; +30 MAX; +1 HID; +1 to 2 of STR")).toEqual({});
  expect(findDice("2d6 + 3 slashing plus 1d8 and 2d6+3, 4D6")).toEqual(["2d6+3", "1d8"]);
  expect(findDice(Array.from({ length: 13 }, (_, i) => `1d${i + 2}`).join(" "))).toHaveLength(12);
});

// ---------------------------------------------------------------- armour and the rest

test.each([
  ["chainmail", true, { dex: 3 }, "Fighter", 18, null],
  ["breastplate", false, { dex: 4 }, "Fighter", 16, null],
  ["none", false, { dex: 3, wis: 4 }, "Monk", 17, "wis"],
  ["none", true, { dex: 3, wis: 4 }, ["Monk"], 15, null],
  ["none", false, { dex: 2, con: 2, wis: 2 }, ["Monk", "barbarian"], 14, "con"],
  ["ud-barb", false, { dex: 1, con: 3 }, "Wizard", 11, null],
  ["ud-barb", false, { dex: 1, con: 3 }, "", 11, null],
  ["ud-monk", false, { dex: 1, wis: 3 }, null, 14, null],
  ["unheard of", false, {}, null, 10, null],
] as const)("armour %s, shield %s, %j, as %j: %i", (armor, shield, mods, classes, ac, used) => {
  expect([computeAC(armor, shield, mods, classes), unarmoredDefenseUsed(armor, shield, mods, classes)]).toEqual([
    ac,
    used,
  ]);
});

test("ratings, books and a slip in a kit's gold", () => {
  expect([0, 0.125, 0.5, 10, null].map(crText)).toEqual(["0", "1/8", "1/2", "10", "—"]);
  expect(["XUA2023PlayersHandbook", "PHB", "SRD51", "constructor", null].map(bookName)).toEqual([
    "Unearthed Arcana (XUA2023PlayersHandbook)",
    "Player's Handbook (2014)",
    "SRD51",
    "constructor",
    "",
  ]);
  expect(armorMeta("constructor").id).toBe("none");
  const cleric = row<ClassRow>("Cleric", { source: "xphb" });
  const kit = { groups: [{ options: { A: [{ item: "Mace" }, { gp: 70 }], B: [{ gp: 70 }] } }] };
  expect(correctKit(cleric, kit).groups[0]?.options).toEqual({ A: [{ item: "Mace" }, { gp: 7 }], B: [{ gp: 70 }] });
  expect(kit.groups[0]?.options.A[1]).toEqual({ gp: 70 });
  expect(correctKit(row<ClassRow>("Cleric", { source: "SRD52" }), kit)).toBe(kit);
});
