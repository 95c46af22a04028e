import { expect, test } from "vitest";
import type { ClassRow, TableCell } from "../catalogue/rows";
import type { WeaponRow } from "../character/types";
import type { StyleBonus } from "../rules/effects";
import type { Sheet } from "../rules/types";
import { attackMaths, critDice, facesOf, isProficient, unarmedWeapon } from "./attack";

const NO_STYLE: StyleBonus = { atk: 0, dmg: 0, thrownOnly: 0, meleeOnly: 0, parts: [] };

/** The rules as these tests need them: a table's cell, no owner but the first class, and a style's bonus. */
const maths = (style: Partial<StyleBonus> = {}) =>
  attackMaths({
    tableCol: (cls, label, level) => cls?.table?.columns?.find((c) => c.label === label)?.values[level - 1] ?? null,
    featureOwner: (s, f) => s.classEntries.find((entry) => entry.name === f.src) ?? null,
    wearingArmor: () => false,
    styleAttackBonus: () => ({ ...NO_STYLE, ...style }),
  });

const cls = (label: string, values: TableCell[], edition: ClassRow["edition"] = "one") =>
  ({ name: "Class", edition, table: { columns: [{ label, values }] } }) as ClassRow;

const sheet = (given: object = {}) =>
  ({
    mods: { str: 3, dex: 3 },
    prof: 2,
    level: 5,
    weaponProf: ["simple", "martial"],
    cls: { name: "Fighter" },
    classEntries: [],
    features: [],
    shieldFx: { on: false },
    ...given,
  }) as unknown as Sheet;

const weapon = (name: string, given: Partial<WeaponRow> = {}): WeaponRow => ({
  ...unarmedWeapon(),
  unarmed: false,
  name,
  cat: "martial",
  ...given,
});
const dagger = weapon("Dagger", { cat: "simple", dmg1: "1d4", props: ["Finesse", "Light", "Thrown"], range: "20/60" });
const scimitar = weapon("Scimitar", { dmg1: "1d6", props: ["Finesse", "Light"] });
const staff = weapon("Quarterstaff", { cat: "simple", dmg1: "1d6", dmg2: "1d8", props: ["Versatile"], grip2: true });

test.each([
  [["longswords"], weapon("+1 Longsword (Silvered)"), true],
  [["Simple weapons"], dagger, true],
  [["Martial weapons that have the Finesse or Light property"], scimitar, true],
  [["Martial weapons that have the Finesse or Light property"], weapon("Longsword", { props: ["Versatile"] }), false],
  [["weapons"], weapon("Weapon"), false],
  [[], unarmedWeapon(), true],
])("proficiency by %j", (weaponProf, row, proficient) => {
  expect(isProficient(sheet({ weaponProf }), row)).toBe(proficient);
});

test("without a combined list the class's own counts", () => {
  const s = sheet({ weaponProf: [], cls: { name: "Druid", proficiencies: { weapons: ["daggers"] } } });
  expect([isProficient(s, dagger), isProficient(s, scimitar)]).toEqual([true, false]);
});

test("ability, bonuses and overrides", () => {
  const { computeAttack } = maths({ atk: 2 });
  const dart = weapon("Dart", { ranged: true, props: ["Finesse", "Thrown"], dmg1: "1d4", atkBonus: 1, dmgBonus: 1 });
  expect(computeAttack(sheet({ mods: { str: 3, dex: 0 } }), dart)).toMatchObject({
    abil: "str",
    atk: 8,
    dmgExpr: "1d4+4",
  });
  expect(computeAttack(sheet(), { ...dart, abil: "dex", prof: "no" })).toMatchObject({
    abil: "dex",
    abilAuto: false,
    prof: false,
    profAuto: true,
    atk: 6,
  });
  expect(computeAttack(sheet({ mods: { str: -1 } }), weapon("Club", { dmg1: "1d4" }))).toMatchObject({
    dmgExpr: "1d4-1",
    critExpr: "2d4-1",
  });
});

test("a versatile weapon needs the shield off for two hands", () => {
  const { computeAttack } = maths();
  expect(computeAttack(sheet(), staff)).toMatchObject({ grip2: true, dice: "1d8", altDice: "1d6" });
  expect(computeAttack(sheet({ shieldFx: { on: true } }), staff)).toMatchObject({
    grip2: false,
    dice: "1d6",
    altDice: "1d8",
  });
});

test("a throw has its own damage where a style tells it from a melee hit", () => {
  expect(maths({ dmg: 2, thrownOnly: 2 }).computeAttack(sheet(), dagger)).toMatchObject({
    dmgExpr: "1d4+3",
    thrownExpr: "1d4+5",
    thrownCritExpr: "2d4+5",
  });
  expect(maths({ dmg: 2, meleeOnly: 2 }).computeAttack(sheet(), dagger)).toMatchObject({
    dmgExpr: "1d4+5",
    thrownExpr: "1d4+3",
  });
  expect(maths({ dmg: 2 }).computeAttack(sheet(), dagger)).toMatchObject({ dmgExpr: "1d4+5", thrownExpr: null });
});

test("martial arts", () => {
  const arts = (die: TableCell, edition?: ClassRow["edition"]) => {
    const monk = cls("Martial Arts", [die], edition);
    return sheet({
      cls: monk,
      classEntries: [
        { name: "Fighter", level: 4, def: { name: "Fighter" } },
        { name: "Monk", level: 1, def: monk },
      ],
      mods: { str: 0, dex: 3 },
    });
  };
  const { computeAttack, monkDie } = maths();
  expect(monkDie(arts('{"type":"dice","toRoll":[{"number":1,"faces":8}]}'))).toBe("1d8");
  expect(monkDie(arts({ type: "dice", toRoll: [{ number: 1, faces: 8 }] }))).toBe("1d8");
  expect(
    monkDie(sheet({ cls: cls("Martial Arts", ["1d8"]), classEntries: [{ def: { name: "Rogue" }, level: 5 }] })),
  ).toBeNull();
  expect(computeAttack(arts("1d8"), unarmedWeapon())).toMatchObject({ abil: "dex", dmgExpr: "1d8+3", monkDie: "1d8" });
  expect(computeAttack(arts("1d6"), scimitar)).toMatchObject({ dice: "1d6", monkDie: null });
  expect(computeAttack(arts("1d8", "classic"), { ...scimitar, props: [] })).toMatchObject({ abil: "str", dice: "1d6" });
  expect(computeAttack(sheet(), unarmedWeapon())).toMatchObject({ dmgExpr: "1+3", critExpr: "1+3" });
});

test("dice of class tables", () => {
  const { colDice, featureDice } = maths();
  const rogue = cls("Sneak Attack", ["1d6", " 2 d 6 ", "{broken"]);
  expect([1, 2, 3, 4].map((level) => colDice(rogue, ["Bardic Die", "Sneak Attack"], level))).toEqual([
    "1d6",
    "2d6",
    null,
    null,
  ]);
  const s = sheet({
    cls: { name: "Fighter" },
    classEntries: [{ name: "Rogue", level: 2, def: rogue }],
    features: [{ name: "Sneak Attack", src: "Rogue" }],
  });
  expect([featureDice(s, " sneak attack "), featureDice(s, "Rage")]).toEqual(["2d6", null]);
});

test("doubling and reading dice", () => {
  expect(["1d8+1d6+3", "d6", "1", ""].map(critDice)).toEqual(["2d8+2d6+3", "2d6", "1", ""]);
  expect(["2d10+3", "1"].map(facesOf)).toEqual([10, 0]);
});
