import { expect, test, vi } from "vitest";
import { setTableContent } from "../catalogue/packs";
import { blankCharacter } from "../character/record";
import type { InventoryEntry } from "../character/types";
import { buildSheet, loadSheet } from "./sheet";
import { feat, race, refs, type Someone, scores, sheetOf, someone } from "./sheet.fixture";

const item = (name: string, text: string, more: object = {}): InventoryEntry =>
  ({ name, qty: 1, equipped: true, attuned: false, note: "", item: { text }, ...more }) as InventoryEntry;

// ---------------------------------------------------------------- picks and the mix

test("nobody has a bare sheet, and a sheet leaves its character alone", () => {
  expect(buildSheet(null, refs)).toEqual({ char: null, ok: false, warnings: [], warningsAt: [] });
  const ch = someone({
    classes: [
      ["Cleric", 3],
      ["Wizard", 2],
    ],
  });
  const before = JSON.stringify(ch);
  expect(buildSheet(ch, refs)).toEqual(buildSheet(ch, refs));
  expect(JSON.stringify(ch)).toBe(before);
});

test("a Cleric 3 / Wizard 2", () => {
  const s = sheetOf({
    classes: [
      ["Cleric", 3],
      ["Wizard", 2],
    ],
  });
  expect([s.level, s.prof, s.casterLevel]).toEqual([5, 3, 5]);
  expect(s.spellSlots).toEqual([4, 3, 2, 0, 0, 0, 0, 0, 0]);
  expect(s.castingClasses.map((one) => one.maxLevel)).toEqual([2, 1]);
  expect([s.casting?.pickMaxLevel, s.casting?.slotMaxLevel]).toEqual([2, 3]);
  expect(Object.entries(s.saveProf).filter(([, prof]) => prof)).toEqual([
    ["wis", true],
    ["cha", true],
  ]);
  expect(s.hitDicePool).toEqual([
    { die: 8, count: 3 },
    { die: 6, count: 2 },
  ]);
});

test("the level is the whole number that its text begins with", () => {
  const levels = (...stored: unknown[]) => stored.map((level) => sheetOf({ classes: [["Fighter", level as number]] }));
  expect(levels("abc", "7th", 25, 3).map((s) => [s.level, s.prof, s.classEntries[0]?.level])).toEqual([
    [1, 2, 1],
    [7, 3, 7],
    [20, 6, 20],
    [3, 2, 3],
  ]);
  const over = sheetOf({
    classes: [
      ["Fighter", 12],
      ["Wizard", 12],
    ],
  });
  expect([over.level, ...over.classEntries.map((entry) => entry.level)]).toEqual([20, 12, 12]);
});

test("a pick that no list holds is named, one not made is not", () => {
  const s = sheetOf({ classes: [["constructor", 2]], race: "", background: "Sage" });
  const missing = "is not in this device's data - if it came from a content pack, that pack is not installed";
  expect([s.ok, s.cls, s.bg, s.hitDie, s.speed]).toEqual([false, null, null, 8, 30]);
  expect(s.warningsAt).toEqual([
    { at: "class", text: `class "constructor" ${missing}`, unset: false },
    { at: "race", text: "no race chosen", unset: true },
    { at: "background", text: `background "Sage" ${missing}`, unset: false },
  ]);
});

test("odd values in a pack's rows cost what they stand for, never the sheet", async () => {
  const classes = [
    {
      name: "Tidecaller",
      saves: ["WIS", 5],
      proficiencies: { armor: ["light", { proficiency: "medium" }], tools: [["harp"]] },
      features: [{ name: "Surge", level: 1, text: ["It rises."] }],
      subclasses: [{}, { name: "The Deep", features: 5 }],
    },
  ];
  const races = [{ name: "Merrow", tools: {}, spell_grants: "none", traits: [{ name: "Gills", text: {} }] }];
  const answers = new Map([
    ["/api/packs", { packs: [{ id: "sea" }] }],
    ["/api/packs?id=sea", { id: "sea", entries: { classes, races } }],
  ]);
  vi.stubGlobal("fetch", async (path: string) => Response.json(answers.get(path) ?? {}));
  setTableContent(true);
  const s = await loadSheet(someone({ race: "Merrow", classes: [["Tidecaller", 1, "The Deep"]] }));
  setTableContent(false);
  vi.unstubAllGlobals();
  expect([s.ok, s.armorProf, s.saveProf.wis]).toEqual([true, ["light", "medium"], true]);
  expect(s.features.map(({ name, text }) => [name, text])).toEqual([
    ["Gills", ""],
    ["Surge", ""],
  ]);
});

test("of subraces of one name the stamped book's is meant, else the newest", () => {
  const elf = race("Elf", {
    subraces: [
      { name: "Wood", source: "OLD", edition: "classic" },
      { name: "Wood", source: "NEW", edition: "one" },
    ],
  });
  const source = (subrace?: { ed: "one" | "classic"; source: string }) =>
    sheetOf({ race: "Elf", subrace: "Wood", pickEd: subrace ? { subrace } : {} }, { races: [elf] }).subrace?.source;
  expect([source({ ed: "one", source: "OLD" }), source({ ed: "classic", source: "GONE" }), source()]).toEqual([
    "OLD",
    "OLD",
    "NEW",
  ]);
});

// ---------------------------------------------------------------- scores and saves

test("increases and feats raise a score to 20 at most, an epic boon to its own maximum", () => {
  const feats = [feat("Athlete", { ability: "+1 STR" }), feat("Boon", { ability: "+1 to 1 of STR, DEX; +30 MAX" })];
  const str = (base: unknown, asi: number, ...held: string[]) => {
    const who: Someone = { base: { ...scores(0, 10, 10, 10, 10, 10), str: base as number }, feats: held };
    who.asi = { ...scores(asi, 0, 0, 0, 0, 0) };
    who.abilityPicks = { "feat:Boon": [{ str: 1 }] };
    const s = sheetOf(who, { feats });
    return [s.scores.str, s.raceBonus.str];
  };
  expect(str(19, 0, "Athlete")).toEqual([20, 1]);
  expect(str(15, 2, "Athlete")).toEqual([19, 2]);
  expect(str(19, 0, "Boon")).toEqual([21, 2]);
  expect(
    [str("8", 0), str("abc", 0), str(null, 0), str({ toString: 1 }, 0), str(40, 0)].map(([score]) => score),
  ).toEqual([9, 11, 11, 11, 30]);
  expect([str(16, 4), str(22, 2)].map(([score]) => score)).toEqual([20, 23]);
});

test("an item sets a score only upwards, and hit points follow", () => {
  const amulet = item("Amulet of Health", "Your Constitution score is 19 while you wear this amulet.");
  const s = sheetOf({ inventory: [amulet], base: scores(10, 10, 14, 10, 10, 10) });
  expect([s.scores.con, s.ownScores.con, s.hpMax]).toEqual([19, 14, 14]);
  expect(s.scoreFrom).toEqual({ con: { base: 14, score: 19, from: "Amulet of Health" } });
  expect(sheetOf({ inventory: [amulet], base: scores(10, 10, 20, 10, 10, 10) }).scoreFrom).toEqual({});
});

test("a Paladin's aura holds from level 6 while the Paladin stands", () => {
  const aura = (level: number, more: Someone = {}) => {
    const s = sheetOf({ classes: [["Paladin", level]], base: scores(10, 10, 10, 10, 10, 8), ...more });
    return [s.saveAuraMax, s.saveAura, s.saves.str];
  };
  const down = (cur: number) => ({ hp: { cur, temp: 0, rolls: [], bonusPerLevel: 0 } });
  expect([aura(5), aura(6), aura(6, down(0)), aura(6, down(-3)), aura(6, { auraOff: true })]).toEqual([
    [0, 0, 0],
    [1, 1, 1],
    [1, 0, 0],
    [1, 0, 0],
    [1, 0, 0],
  ]);
});

// ---------------------------------------------------------------- skills and proficiencies

test("skills come from every source, and a class pick that another source gives is wasted", () => {
  const sage = { name: "Sage", skills: ["history"], tools: ["thieves' tools"], languages: ["elvish"] };
  const who: Someone = {
    classes: [["Cleric", 1]],
    background: "Sage",
    skills: ["history", "insight"],
    expertise: ["insight", "stealth"],
  };
  const s = sheetOf(who, { backgrounds: [sage] });
  expect([s.skillMod.history, s.skillMod.insight, s.skillMod.stealth]).toEqual([2, 4, 0]);
  expect(s.skillGrantFrom).toEqual({ history: { label: "Sage", kind: "background" } });
  expect(s.classSkillsCovered).toEqual(["history"]);
  expect([s.toolProf, s.langProf.Elvish]).toEqual([{ "Thieves' Tools": true }, true]);
  expect(s.profFromLabel).toMatchObject({
    "skill:history": "Sage",
    "skill:insight": "Cleric",
    "tool:thieves' tools": "Sage",
  });
});

test("2014: what two sources both give is named once, with both", () => {
  const rogue = { name: "Rogue", proficiencies: { tools: ["thieves' tools"] } };
  const criminal = { name: "Criminal", tools: ["thieves' tools"] };
  const doubled = (edition: "classic" | "one") =>
    sheetOf({ edition, classes: [["Rogue", 1]], background: "Criminal" }, { classes: [rogue], backgrounds: [criminal] })
      .fixedDup;
  expect(doubled("classic")).toEqual([
    { kind: "tool", name: "Thieves' Tools", key: "thieves' tools", from: ["Rogue", "Criminal"] },
  ]);
  expect(doubled("one")).toEqual([]);
});

test("a species trains its people in arms beside what the class teaches", () => {
  const traits = [{ name: "Training", text: "You have proficiency with the longsword, shortbow and light armor." }];
  const { armorProf, weaponProf } = sheetOf({ race: "Elf" }, { races: [race("Elf", { traits })] });
  expect([armorProf, weaponProf]).toEqual([["light"], ["shortbows", "longswords"]]);
});

test("half proficiency of a Bard and of a Champion", () => {
  const numbers = (...classes: NonNullable<Someone["classes"]>) => {
    const s = sheetOf({ classes });
    return [s.jackOfAllTrades, s.skillMod.athletics, s.skillMod.arcana, s.init];
  };
  expect(numbers(["Bard", 2], ["Fighter", 4])).toEqual([true, 1, 1, 1]);
  expect(numbers(["Bard", 1], ["Fighter", 5])).toEqual([false, 0, 0, 0]);
  expect(numbers(["Fighter", 7, "Champion"])).toEqual([false, 2, 0, 2]);
  expect(numbers(["Fighter", 7, "Champion"], ["Bard", 2])).toEqual([true, 2, 2, 2]);
});

// ---------------------------------------------------------------- hit points, armour, movement

test("hit points by level, roll and feat", () => {
  const hp = (classes: NonNullable<Someone["classes"]>, con: number, rolls: unknown[] = [], more: object = {}) =>
    sheetOf({
      classes,
      base: scores(10, 10, con, 10, 10, 10),
      hp: { cur: null, temp: 0, rolls: rolls as number[], bonusPerLevel: 0, ...more },
    });
  expect(hp([["Fighter", 1]], 14).hpMax).toBe(12);
  expect(hp([["Cleric", 3]], 12).hpMax).toBe(21);
  expect(hp([["Cleric", 5]], 10, [12, 0, 4.5, "7"]).hpMax).toBe(8 + 8 + 1 + 5 + 5);
  expect(hp([["Wizard", 1]], 1).hpMax).toBe(1);
  const now = (cur: unknown, temp: unknown) => {
    const s = hp([["Fighter", 1]], 10, [], { cur, temp });
    return [s.hpCur, s.hpTemp];
  };
  expect([now(38, "abc"), now(-5, -3), now(null, "7")]).toEqual([
    [10, 0],
    [0, 0],
    [10, 7],
  ]);
  const tough = sheetOf({ feats: ["Tough"], hp: { cur: null, temp: 0, rolls: [], bonusPerLevel: 2 } });
  expect([tough.hpMax, tough.warningsAt[0]?.at]).toEqual([14, "hpPerLevel"]);
});

test("spent hit dice stand by size, and what is not split comes from the largest", () => {
  const spent = (hp: object) => {
    const s = sheetOf({
      classes: [
        ["Cleric", 3],
        ["Wizard", 2],
      ],
      hp: { cur: null, temp: 0, rolls: [], bonusPerLevel: 0, ...hp },
    });
    return [s.hdSpentBy, s.hdSpent, s.hdLeft];
  };
  expect(spent({ hdSpent: 3 })).toEqual([{ 8: 3, 6: 0 }, 3, 2]);
  expect(spent({ hdSpentBy: { 6: 5 } })).toEqual([{ 8: 0, 6: 2 }, 2, 3]);
  expect(spent({ hdSpent: 9 })).toEqual([{ 8: 3, 6: 2 }, 5, 0]);
  expect(spent({ hdSpentBy: { 10: 2 } })).toEqual([{ 8: 0, 6: 0 }, 0, 5]);
});

test("armour class", () => {
  const ac = (cls: string, base: ReturnType<typeof scores>, more: Someone = {}, subclass = "") => {
    const s = sheetOf({ classes: [[cls, 1, subclass]], base, ...more });
    return [s.ac, s.acUnarmored, s.shieldFx.base, s.shieldFx.lost];
  };
  const shield = { shield: true };
  const one = { edition: "one", shield: true } as const;
  const plus1 = (use: object) => ({ ...one, inventory: [item("+1 Shield", "+1 bonus to AC", use)] });
  const cases: [got: unknown, want: unknown][] = [
    [ac("Barbarian", scores(10, 14, 16, 10, 10, 10)), [15, "con", 2, 0]],
    [ac("Monk", scores(10, 16, 10, 10, 16, 10)), [16, "wis", -1, 0]],
    [ac("Monk", scores(10, 16, 10, 10, 16, 10), shield), [15, null, -1, 0]],
    [ac("Wizard", scores(10, 14, 18, 10, 10, 10)), [12, null, 2, 0]],
    [ac("Wizard", scores(10, 10, 10, 10, 10, 10), shield), [12, null, 2, 0]],
    [ac("Wizard", scores(10, 10, 10, 10, 10, 10), one), [10, null, 2, 2]],
    [ac("Wizard", scores(10, 10, 10, 10, 10, 10), plus1({})), [10, null, 2, 3]],
    // A shield that asks for attunement never added its bonus, so there is none to lose.
    [
      ac("Wizard", scores(10, 10, 10, 10, 10, 10), plus1({ item: { text: "+1 bonus to AC", attunement: true } })),
      [10, null, 2, 2],
    ],
    [ac("Sorcerer", scores(10, 14, 10, 10, 10, 10), {}, "Draconic Bloodline"), [15, null, 2, 0]],
    [ac("Sorcerer", scores(10, 14, 10, 10, 10, 10), { armor: "leather" }, "Draconic Bloodline"), [13, null, 2, 0]],
  ];
  for (const [got, want] of cases) expect(got).toEqual(want);
  const lost = sheetOf({ ...one, feats: ["Lightly Armored"] }).shieldFx;
  expect([lost.lost, lost.from]).toEqual([0, ["Lightly Armored"]]);
});

test("the Defense style counts once, and only in armour", () => {
  const feats = [feat("Defense", { category: "FS" })];
  const style = (armor: string) => sheetOf({ armor, feats: ["Defense"], acBonus: 1 }, { feats });
  expect(style("leather")).toMatchObject({ ac: 13, acStyle: { applied: true, label: "Fighting Style feat" } });
  expect(style("none")).toMatchObject({ ac: 11, acStyle: { applied: false, armor: "" }, warnings: [] });
  expect(style("leather").warnings).toEqual([
    'Defense now adds its own +1 AC - check "other AC" (1) is not that same bonus typed in by hand',
  ]);
});

test("speed, size and sight", () => {
  const speed = (cls: string, level: number, more: Someone = {}) => sheetOf({ classes: [[cls, level]], ...more }).speed;
  expect([speed("Monk", 2), speed("Monk", 2, { shield: true })]).toEqual([40, 30]);
  expect([speed("Barbarian", 5, { armor: "halfplate" }), speed("Barbarian", 5, { armor: "plate" })]).toEqual([40, 30]);
  const load = (weight: number) => ({ inventory: [item("Rock", "", { item: { weight } })], variantEncumbrance: true });
  const slowed = [60, 115, 170].map((weight) => speed("Fighter", 1, load(weight)));
  expect(slowed).toEqual([20, 10, 5]);
  expect(["", "Small", "Large"].map((size) => sheetOf({ size }).size)).toEqual(["Medium", "Small", "Medium"]);
  const lineage = race("Custom Lineage", { darkvision: 60, subraces: [{ name: "Skill" }] });
  const elf = race("Elf", { darkvision: 60, subraces: [{ name: "Wood", darkvision: 0 }] });
  const sight = (of: string, subrace = "") => sheetOf({ race: of, subrace }, { races: [lineage, elf] }).darkvision;
  expect([sight("Custom Lineage"), sight("Custom Lineage", "Skill"), sight("Elf", "Wood")]).toEqual([60, 0, 60]);
});

test("initiative", () => {
  const init = (edition: "classic" | "one") => sheetOf({ edition, feats: ["Alert"] }).init;
  expect([init("classic"), init("one")]).toEqual([5, 2]);
});

// ---------------------------------------------------------------- spellcasting

test("slots of casters alone, together and by pact", () => {
  const mix = (...classes: NonNullable<Someone["classes"]>) => {
    const s = sheetOf({ classes });
    const { slotLevel, store } = s.pactMagic ?? {};
    return [
      s.spellSlots.filter(Boolean),
      s.casterLevel,
      s.casting?.className,
      s.casting?.slots.filter(Boolean),
      slotLevel,
      store,
    ];
  };
  const none = undefined;
  expect(mix(["Paladin", 5])).toEqual([[4, 2], 2, "Paladin", [4, 2], none, none]);
  expect(mix(["Fighter", 7, "Eldritch Knight"], ["Wizard", 1])).toEqual([[4, 2], 3, "Fighter", [4, 2], none, none]);
  expect(mix(["Fighter", 7, "Eldritch Knight"], ["Paladin", 1])).toEqual([[4, 2], 2, "Fighter", [4, 2], none, none]);
  expect(mix(["Fighter", 1], ["Wizard", 4])).toEqual([[4, 3], 4, "Wizard", [4, 3], none, none]);
  expect(mix(["Warlock", 5])).toEqual([[], 0, "Warlock", [2], 3, "slots"]);
  expect(mix(["Warlock", 3], ["Sorcerer", 2])).toEqual([[3], 2, "Warlock", [2], 2, "pactSlots"]);
  expect(mix(["Warlock", 2], ["Paladin", 1])).toEqual([[], 0, "Warlock", [2], 1, "slots"]);
});

test("a subclass may add a cantrip to its class's own", () => {
  const text = "When you choose this circle at 2nd level, you learn one additional druid cantrip of your choice.";
  const land = { name: "Land", features: [{ name: "Bonus Cantrip", level: 2, text }] };
  const druid = { ...refs.classes.find((row) => row.name === "Cleric")!, name: "Druid", subclasses: [land] };
  const cantrips = (level: number) =>
    sheetOf({ classes: [["Druid", level, "Land"]] }, { classes: [druid] }).casting?.cantripsMax;
  expect([cantrips(1), cantrips(2)]).toEqual([3, 4]);
});

test("a class that casts only later says when", () => {
  const s = sheetOf({ classes: [["Paladin", 1]] });
  expect([s.casting, s.castingLater]).toEqual([null, { className: "Paladin", level: 2 }]);
  expect(sheetOf({ classes: [["Fighter", 2, "Eldritch Knight"]] }).castingLater).toEqual({
    className: "Fighter",
    level: 3,
  });
  expect(sheetOf({}).castingLater).toBe(null);
});

test("each class counts its own spells, and one whose row is not loaded keeps its own", () => {
  const spells = {
    ...blankCharacter().spells,
    prepared: ["Bless", "Shield", "Hex"],
    byClass: {
      wizard: { cantrips: [], known: [], prepared: ["Shield"], book: [] },
      witch: { cantrips: [], known: [], prepared: ["Hex"], book: [] },
    },
  };
  const s = sheetOf({
    classes: [
      ["Cleric", 3],
      ["Witch", 1],
      ["Wizard", 2],
    ],
    spells,
  });
  expect(s.spellClassKeys).toEqual(["cleric", "witch", "wizard"]);
  expect(s.castingClasses.map((one) => [one.name, one.picked.prepared, one.max])).toEqual([
    ["Cleric", 1, 3],
    ["Wizard", 1, 2],
  ]);
  expect([s.casting?.preparedMax, s.casting?.knownMax]).toEqual([5, null]);
});

test("a 2014 Warlock casts rituals with the book, not with a note about it", () => {
  const rituals = (more: Someone) => sheetOf({ classes: [["Warlock", 3]], ...more }).casting?.ritualCaster;
  expect(rituals({ notes: "Pact of the Tome?", portrait: "data:Pact of the Tome" })).toBe(false);
  expect(rituals({ choices: { "class:optfeat:warlock:pb": ["Pact of the Tome"] } })).toBe(true);
});

// ---------------------------------------------------------------- features

test("features come at the level of their own class", () => {
  const names = (...classes: NonNullable<Someone["classes"]>) => sheetOf({ classes }).features.map((f) => f.name);
  expect(names(["Fighter", 1], ["Wizard", 4])).not.toContain("Extra Attack");
  expect(names(["Wizard", 1], ["Fighter", 5])).toContain("Extra Attack");
  expect(names(["Cleric", 1, "Life Domain"], ["Wizard", 1])).toEqual(["Spellbook", "Disciple of Life"]);
  expect([1, 3].map((level) => sheetOf({ classes: [["Fighter", level, "Champion"]] }).critMin)).toEqual([20, 19]);
});

test("species traits: restated ones once, later ones when their level comes", () => {
  const gnome = race("Gnome", {
    traits: [
      { name: "Size", text: "Small" },
      { name: "Gnomish Lineage", text: "Pick one." },
      { name: "Luck", text: "You reroll." },
      {
        name: "Flight",
        text: "When you reach character level 5, you fly. You can't use it again until you finish a Long Rest.",
      },
    ],
    subraces: [
      {
        name: "Forest Gnome",
        traits: ["Keen", { name: "Gnomish Lineage (Forest Gnome)", text: "You have resistance to fire damage." }],
      },
    ],
  });
  const at = (level: number) =>
    sheetOf({ race: "Gnome", subrace: "Forest Gnome", classes: [["Barbarian", level]] }, { races: [gnome] });
  expect(at(4).features.map((f) => [f.name, f.src])).toEqual([
    ["Luck", "Gnome"],
    ["Keen", "Forest Gnome"],
    ["Gnomish Lineage (Forest Gnome)", "Forest Gnome"],
  ]);
  expect(at(5).resources).toMatchObject([{ key: "sp_flight", max: 1, rest: "long", species: true }]);
  expect([at(4).rollTraits.lucky, at(4).resistances]).toEqual([
    true,
    [{ type: "fire", from: "Gnomish Lineage (Forest Gnome)" }],
  ]);
});

test("two classes with the same pool have the larger one", () => {
  const s = sheetOf({
    classes: [
      ["Paladin", 3],
      ["Cleric", 6],
    ],
  });
  expect(s.resources.find((pool) => pool.name === "Channel Divinity")).toMatchObject({
    max: 2,
    cls: "Cleric",
    clsLevel: 6,
  });
});
