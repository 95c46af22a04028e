import { describe, expect, test } from "vitest";
import type { ItemRow } from "../../../../catalogue/rows";
import { PREGENS } from "../../../../character/pregens";
import type { WeaponRow } from "../../../../character/types";
import { unarmedWeapon } from "../../../../combat/attack";
import { weaponFromItem } from "../../../../gear/weaponrow";
import { computeAttack } from "../../../../rules/attack";
import { feat, type Someone, scores, sheetOf } from "../../../../rules/sheet.fixture";
import { damageOf, damageText, gripsOf, styleSources, styleStatus, weaponFacts } from "./words";

const arm = (name: string, dmg1: string, props = "", more: Partial<WeaponRow> = {}): WeaponRow => ({
  ...weaponFromItem({ name, dmg1, dmg_type: "slashing", properties: props.split(" ").filter(Boolean) }),
  ...more,
});
const longsword = arm("Longsword", "1d8", "Versatile", { dmg2: "1d10", cat: "martial" });
const dagger = arm("Dagger", "1d4", "Finesse Light Thrown", { range: "20/60", cat: "simple" });
const styles = ["Archery", "Defense", "Dueling", "Thrown Weapon Fighting", "Blessed Warrior"].map((name) =>
  feat(name, { category: "FS", text: `${name} does something.` }),
);
const fighter = (...feats: string[]): Someone => ({ base: scores(16, 14, 12, 8, 10, 10), feats });
const sheet = (who: Someone) => sheetOf(who, { feats: styles });

test("a row comes from its item, as the ready-made heroes carry it", () => {
  for (const { sheet: hero } of PREGENS) {
    const worn = hero.inventory.filter(({ equipped, item }) => equipped && item.weapon_category);
    expect(worn.map(({ item }) => ({ ...weaponFromItem(item), fromPack: true }))).toEqual(hero.weapons);
  }
  const bonusOf = (name: string) => weaponFromItem({ name }).atkBonus;
  expect(["+1 Longsword", "Vicious +2 Mace", "Mace +3", "+12 Club", "A+1 Club"].map(bonusOf)).toEqual([1, 2, 3, 0, 0]);
  const odd = { name: "Net", type_code: "R", properties: ["Thrown", { uid: "x" }, null] } as ItemRow;
  expect(weaponFromItem(odd)).toMatchObject({
    ranged: true,
    props: ["Thrown"],
    dmg1: "",
    dmg2: null,
  });
});

test("the facts of a row say what its numbers come from", () => {
  const s = sheet({ ...fighter("Dueling"), classes: [["Fighter", 5]], shield: true });
  const facts = (w: WeaponRow) => weaponFacts(s, w, computeAttack(s, w)).join(" · ");
  expect(facts(dagger)).toBe(
    "STR +3 · slashing · range 20/60 ft · thrown · finesse · simple · dueling +2 damage in melee, not when thrown · 2 attacks per Attack action",
  );
  expect(facts(arm("Club", "1d4", "", { abil: "dex" }))).toMatch(/^DEX \+2 \(set\) · slashing · dueling \+2 damage/);
  const orc = {
    ...s,
    features: [{ name: "Savage Attacks", src: "Half-Orc", text: "", level: 1, kind: "race" as const }],
  };
  const axe = arm("Greataxe", "1d12", "Heavy Two-Handed");
  expect(weaponFacts(orc, axe, { ...computeAttack(orc, axe), rage: 2 })).toEqual(
    expect.arrayContaining(["+2 damage while raging", "+1d12 on a critical hit"]),
  );
  const weak = sheet({ base: scores(6, 6, 10, 10, 10, 10) });
  expect(weaponFacts(weak, longsword, computeAttack(weak, longsword)).join(" · ")).toBe("STR −2 · slashing · martial");
});

test("damage reads as dice, or as its sum where there are none", () => {
  const s = sheet(fighter("Thrown Weapon Fighting"));
  const of = (w: WeaponRow, isThrown = false, isCrit = false) => damageOf(computeAttack(s, w), isThrown, isCrit);
  expect([of(dagger), of(dagger, true), of(dagger, true, true)]).toEqual(["1d4+3", "1d4+5", "2d4+5"]);
  expect([of(unarmedWeapon()), of(unarmedWeapon(), false, true)].map(damageText)).toEqual(["4", "4"]);
  expect(damageText(of(arm("Net", "")))).toBe("—");
});

test("a versatile weapon shows both grips, also while a shield takes one hand", () => {
  for (const shield of [false, true]) {
    expect(gripsOf(sheet({ ...fighter(), shield }), { ...longsword, grip2: true })).toEqual({
      one: "1d8+3",
      two: "1d10+3",
    });
  }
});

describe("fighting styles", () => {
  const told = (who: Someone) => {
    const s = sheet(who);
    return styleStatus(s, s.fightingStyles[0]!, who.weapons ?? []);
  };
  const bow = arm("Longbow", "1d8", "Two-Handed", { ranged: true });
  test.each<[string, Someone, string]>([
    ["armor worn", { ...fighter("Defense"), armor: "chainmail" }, "In your AC: +1 while you wear chain mail."],
    ["no armor", fighter("Defense"), "Not in your AC now - it counts only while you wear armor."],
    ["a bow", { ...fighter("Archery"), weapons: [longsword, bow] }, "Added: +2 to hit with Longbow."],
    ["no bow", { ...fighter("Archery"), weapons: [longsword] }, "No ranged weapon on this sheet yet."],
    [
      "one of two hands free",
      { ...fighter("Dueling"), weapons: [{ ...longsword, grip2: true }, arm("Mace", "1d6")], shield: true },
      "Added: +2 damage with Longsword, Mace.",
    ],
    [
      "both hands full",
      { ...fighter("Dueling"), weapons: [{ ...longsword, grip2: true }] },
      "Not added to Longsword - held in two hands.",
    ],
    [
      "a thrown dagger",
      { ...fighter("Thrown Weapon Fighting"), weapons: [dagger] },
      "Added: +2 damage with Dagger (when thrown).",
    ],
    [
      "a style without numbers",
      fighter("Blessed Warrior"),
      "The app does not record the two cantrips this grants yet - note them yourself.",
    ],
  ])("%s", (_, who, words) => {
    expect(told(who)).toBe(words);
  });

  test("name everyone who grants them", () => {
    const style = {
      name: "Archery",
      key: "archery",
      from: "Fighter",
      alsoFrom: ["Ranger", "feat"],
      text: "",
      effect: null,
    };
    expect(styleSources(style)).toBe("Fighter fighting style, also Ranger, a Fighting Style feat - counted once");
  });
});
