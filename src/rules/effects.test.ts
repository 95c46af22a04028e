import { expect, test } from "vitest";
import type { ClassRow, FeatRow } from "../catalogue/rows";
import type { WeaponRow } from "../character/types";
import * as fx from "./effects";
import type { FeatListEntry, StyleEntry } from "./types";

test("the pools of a class at its own level", () => {
  const column = (label: string, ...values: string[]) => ({ label, values });
  const barbarian = (edition: "classic" | "one"): ClassRow => ({
    name: "Barbarian",
    edition,
    table: { columns: [column("Rages", ...Array(19).fill("6"), "Unlimited")] },
  });
  const cleric: ClassRow = {
    name: "Cleric",
    edition: "one",
    table: { columns: [column("Channel Divinity", "0", ...Array(19).fill("2"))] },
  };
  const pools = (row: Partial<ClassRow>, level: number, cha = 0, sub = "") =>
    fx
      .resources({ name: "X", ...row }, level, { cha, wis: 3 }, (name) => name === sub)
      .map(({ name, max, rest }) => `${name} ${max} ${rest}`);
  const one = (name: string) => ({ name, edition: "one" }) as const;
  const cases: [got: string[], want: string[]][] = [
    [pools(barbarian("classic"), 19), ["Rage 6 long"]],
    [pools(barbarian("classic"), 20), []],
    [pools(barbarian("one"), 19), ["Rage 6 short1", "Persistent Rage 1 long"]],
    [pools({ name: "Cleric" }, 6), ["Channel Divinity 2 short"]],
    [pools(cleric, 1), []],
    [pools(cleric, 2), ["Channel Divinity 2 short1"]],
    [pools({ name: "Paladin" }, 2, 3), ["Divine Sense 4 long", "Lay on Hands 10 long"]],
    [pools({ name: "Paladin" }, 2, -1), ["Lay on Hands 10 long"]],
    [pools({ name: "Paladin", edition: "one" }, 2, 3), ["Lay on Hands 10 long"]],
    [pools({ name: "Bard" }, 4, -1), ["Bardic Inspiration 1 long"]],
    [pools({ name: "Bard" }, 5, 3), ["Bardic Inspiration 3 short"]],
    [pools({ name: "Fighter" }, 1), ["Second Wind 1 short"]],
    [pools({ name: "Fighter" }, 17), ["Second Wind 1 short", "Action Surge 2 short", "Indomitable 3 long"]],
    [pools({ name: "Druid" }, 19), ["Wild Shape 2 short"]],
    [pools({ name: "Druid" }, 20), []],
    [pools(one("Sorcerer"), 5), ["Innate Sorcery 2 long", "Sorcerous Restoration 1 long"]],
    [pools({ name: "Sorcerer" }, 5), []],
    [pools(one("Warlock"), 2), ["Magical Cunning 1 long"]],
    [pools({ name: "Warlock" }, 20), ["Eldritch Master 1 long"]],
    [pools({ name: "Rogue" }, 20), ["Stroke of Luck 1 short"]],
    [pools({ name: "Druid" }, 2), ["Wild Shape 2 short"]],
    [pools({ name: "Druid" }, 2, 0, "Natural Recovery"), ["Wild Shape 2 short", "Natural Recovery 1 long"]],
    [pools({ name: "Monk" }, 6, 0, "Wholeness of Body"), ["Wholeness of Body 1 long"]],
    [pools(one("Monk"), 6, 0, "Wholeness of Body"), ["Uncanny Metabolism 1 long", "Wholeness of Body 3 long"]],
  ];
  for (const [got, want] of cases) expect(got).toEqual(want);
});

test("the limit that a species trait states for itself", () => {
  const limit = (text: string, level = 4) => fx.speciesResource({ text }, 3, level);
  const byProf =
    "You can do so a number of times equal to your Proficiency Bonus, and you regain all expended uses when you finish a";
  const cases: [text: string, want: unknown][] = [
    [`${byProf} Long Rest.`, { max: 3, rest: "long", minLevel: 1, open: true }],
    [`${byProf} short or long rest.`, { max: 3, rest: "short", minLevel: 1, open: true }],
    [
      "When you reach character level 5, you sprout wings. Once you use this feature, you can't use it again until you finish a Long Rest.",
      { max: 1, rest: "long", minLevel: 5, open: false },
    ],
    ["Once you cast it with this trait, you can’t do so again until you finish a long rest.", null],
    [`You can cast the spell with this trait ${byProf} Long Rest.`, null],
    ["You have advantage on saves.", null],
  ];
  for (const [text, want] of cases) expect(limit(text), text).toEqual(want);
});

test("resistances that always hold", () => {
  const types = (text: string) => fx.resistanceTypes(text, "fire");
  expect(types("You have resistance to poison damage. You have resistance against psychic and poison damage.")).toEqual(
    ["poison", "psychic"],
  );
  expect(types("While raging, you have resistance to slashing damage.")).toEqual([]);
  expect(types("You have resistance to the damage type of your Draconic Ancestry.")).toEqual(["fire"]);
  const dragons = "Dragon | Damage Type\nGold | Fire\nWhite | Cold";
  expect(["Gold Dragon", "white", "Pink", ""].map((dragon) => fx.ancestryDamageType(dragons, dragon))).toEqual([
    "fire",
    "cold",
    "",
    "",
  ]);
});

test("a background's tables suggest a story", () => {
  const text =
    "Skills: two.\nd8 | Personality Trait\n1 | I sing.\n\n2 | I hum.\nd6 | Ideal\n1 | Hope.\nEnd.\n2 | No row.\nd6 | Bond";
  expect(fx.backgroundTables({ name: "Bard", text })).toEqual({
    personality: { die: 8, rows: ["I sing.", "I hum."] },
    ideals: { die: 6, rows: ["Hope."] },
  });
});

// ---------------------------------------------------------------- fighting styles

test("each style is held once, with the rules of the printing that granted it", () => {
  const fighter: ClassRow = {
    name: "Fighter",
    features: [
      {
        name: "Fighting Style",
        level: 1,
        text: "You adopt a style.\n\nArchery. You aim well.\n\nDefense. You are hard to hit.\n\nIn any armor.",
      },
    ],
  };
  const feats: FeatRow[] = [
    { name: "Defense", category: "FS", text: "Feat text", edition: "one" },
    { name: "Dueling", category: "FS", text: "Playtest", edition: "one", ua: true },
    { name: "Dueling", category: "FS", text: "Released", edition: "classic" },
  ];
  const pick = (sourceName: string, chosen: string, origin?: object) => ({
    kind: "fightingStyle",
    sourceName,
    chosen: [chosen],
    origin,
  });
  const s = {
    classEntries: [{ def: fighter }],
    featCatalogue: feats,
    pendingChoices: [
      pick("Fighter", "Defense"),
      pick("Fighter", "Dueling"),
      pick("Swords", "Archery", { texts: ["", "Archery. From afar."], ed: "classic", label: "Swords feat" }),
    ],
  } as never;
  const held: FeatListEntry[] = [{ name: "Defense", ed: "one", list: "", from: "chosen" }];
  expect(fx.fightingStylesOf(s, { feats }, held, "one")).toEqual([
    {
      name: "Defense",
      key: "defense",
      from: "Fighter",
      alsoFrom: ["feat"],
      text: "You are hard to hit.\n\nIn any armor.",
      effect: "ac",
    },
    { name: "Dueling", key: "dueling", from: "Fighter", alsoFrom: [], text: "Released", effect: "dueling" },
    {
      name: "Archery",
      key: "archery",
      from: "Swords",
      alsoFrom: [],
      text: "From afar.",
      effect: "ranged-atk",
      label: "Swords feat",
    },
  ]);
});

test("what a style adds to an attack", () => {
  const weapon = (name: string, props: string, more: Partial<WeaponRow> = {}) =>
    ({ name, props: props ? props.split(" ") : [], ranged: false, dmg2: null, grip2: false, ...more }) as WeaponRow;
  const sword = weapon("Longsword", "Versatile", { dmg2: "1d10" });
  const axe = weapon("Handaxe", "Light Thrown");
  const bow = weapon("Longbow", "Two-Handed", { ranged: true });
  const bonus = (effect: StyleEntry["effect"], w: WeaponRow, weapons = [w], shield = false) => {
    const s = { fightingStyles: [{ name: "Style", effect }], char: { weapons, shield } } as never;
    const { parts, ...numbers } = fx.styleAttackBonus(s, w);
    return [Object.values(numbers).join(" "), parts[0]?.text.replace("style ", "")];
  };
  const cases: [got: unknown, want: unknown][] = [
    [bonus("ranged-atk", bow), ["2 0 0 0", "+2 to hit"]],
    [bonus("ranged-atk", axe), ["0 0 0 0", undefined]],
    [bonus("dueling", { ...sword, grip2: true }), ["0 0 0 0", "not added: held in two hands"]],
    [bonus("dueling", sword, [sword, axe]), ["0 0 0 0", "not added: Handaxe is also listed and no shield is worn"]],
    [bonus("dueling", sword, [sword, axe], true), ["0 2 0 0", "+2 damage"]],
    [bonus("dueling", sword, [sword, bow]), ["0 2 0 0", "+2 damage"]],
    [bonus("dueling", axe), ["0 2 0 2", "+2 damage in melee, not when thrown"]],
    [bonus("thrown-dmg", axe), ["0 2 2 0", "+2 damage when thrown"]],
    [bonus("thrown-dmg", weapon("Dart", "Thrown", { ranged: true })), ["0 2 0 0", "+2 damage"]],
    [bonus("dueling", weapon("Unarmed Strike", "", { unarmed: true })), ["0 0 0 0", undefined]],
  ];
  for (const [got, want] of cases) expect(got).toEqual(want);
});

test("a Fighting Style feature counts for the class that owns it", () => {
  const bard: ClassRow = { name: "Bard", subclasses: [{ name: "College of Swords" }] };
  const feature = (kind: string, src: string) => ({ name: "Fighting Style", kind, src });
  const of = (...features: object[]) => fx.styleFeatureOf({ features, classEntries: [{ def: bard }] } as never);
  expect(of(feature("subclass", "College of Swords"))).toEqual({ any: true, classes: { bard: 1 } });
  expect(of(feature("class", "Fighter"))).toEqual({ any: true, classes: { fighter: 1 } });
  expect(of(feature("feat", "Feat"))).toEqual({ any: false, classes: {} });
});

// ---------------------------------------------------------------- options

test("the options of a class feature", () => {
  const order = ["Divine Order", "Protector", "Thaumaturge"].map((name) => ({ name, level: 1, text: name }));
  const cleric: ClassRow = { name: "Cleric", source: "SRD52", edition: "one", features: order };
  const state = (option?: string) => {
    const id = "class:option:cleric:divine order";
    const featureOptions = option ? { [id]: { cls: "Cleric", feature: "Divine Order", option } } : undefined;
    return { featureOptions, mods: { wis: -1 } } as never;
  };
  const states = (option?: string) => order.map((feature) => fx.optionState(state(option), cleric, feature));
  expect(states("Thaumaturge")).toEqual([{ note: "Your choice: Thaumaturge." }, "unchosen", null]);
  expect(states()).toEqual([
    {
      note: "Not chosen yet - choose Protector or Thaumaturge on the Class step of the guided build (name menu → Modify character), or when you next level up.",
    },
    "unchosen",
    "unchosen",
  ]);
  const s = state("Thaumaturge");
  expect([fx.optionCantrips(s, "Cleric"), fx.optionCantrips(s, "Druid")]).toEqual([1, 0]);
  expect([fx.optionCheckBonus(s, "arcana"), fx.optionCheckBonus(s, "stealth")]).toEqual([1, 0]);
});

test("always-prepared spells that the player picked as well", () => {
  const granted = [
    { name: "Bless", atLevel: 1 },
    { name: "Bless", atLevel: 1 },
    { name: "Cure Wounds", atLevel: 1 },
  ];
  expect(fx.grantedOverlap(granted, ["bless ", "Shield"], 0)).toEqual(["Bless"]);
  expect(fx.grantedOverlap(granted, ["bless"], 1)).toEqual([]);
});
