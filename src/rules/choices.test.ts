import { expect, test, vi } from "vitest";
import type { ClassRow } from "../catalogue/rows";
import { applyChoices, duplicatePicks, heldElsewhere, pendingChoices } from "./choices";
import { contextOf, type Someone } from "./grants.fixture";
import { nameMap } from "./tables";
import type { ChoiceRecord, Sheet } from "./types";

/** The sheet once the picks of its choices are folded in. */
function folded(who: Someone, fromLabel: Record<string, string> = {}) {
  const { ch, s } = contextOf(who);
  const sheet = { ...s, skillExpert: nameMap(), profFromLabel: nameMap(Object.entries(fromLabel)) } as unknown as Sheet;
  sheet.pendingChoices = pendingChoices(ch, sheet);
  applyChoices(ch, sheet, sheet.pendingChoices);
  return sheet;
}

const sage = { name: "Sage", languages: ["any 2 standard"] };

test.each([
  [["Elvish", "Elvish"], ["Elvish"]],
  [
    ["Orc", "Elvish", "Giant"],
    ["Orc", "Elvish"],
  ],
  [["elvish", "Draconic", null], []],
  ["Elvish", []],
])("of the stored %j count %j", (stored, chosen) => {
  const choices = { "background:language:0": stored } as never;
  const [choice] = folded({ bg: sage, ch: { choices } }).pendingChoices;
  expect(choice).toMatchObject({ chosen, missing: 2 - chosen.length, label: "Sage: 2 languages of your choice" });
});

test("a reader that fails costs only its own choices, and says so once", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const odd = { name: "Tideweaver", optional_progression: 7 } as unknown as ClassRow;
  const who: Someone = { bg: sage, classes: [[odd, 1]] };
  expect([folded(who), folded(who)].map((sheet) => sheet.pendingChoices.length)).toEqual([1, 1]);
  expect(warn).toHaveBeenCalledTimes(1);
  warn.mockRestore();
});

test("a value that is held already is named with its source, and reported once", () => {
  const bg = { name: "Sage", languages: ["any 1 standard"] };
  const race = { name: "Elf", languages: ["any 1 standard"], skills: [] };
  const choices = { "background:language:0": ["Elvish"], "race:language:0": ["Elvish"] };
  const sheet = folded({ bg, race, ch: { choices }, languages: ["Orc"] }, { "language:orc": "Soldier" });
  const [first, second] = sheet.pendingChoices as [ChoiceRecord, ChoiceRecord];
  expect([first, second].map((choice) => heldElsewhere(sheet, choice, "Elvish"))).toEqual([
    "already chosen for Elf",
    "already chosen for Sage",
  ]);
  expect(heldElsewhere(sheet, first, "Orc")).toBe("already known from Soldier");
  expect(heldElsewhere(sheet, first, "constructor")).toBe("");
  expect(duplicatePicks(sheet)).toEqual([{ choice: second, value: "Elvish", why: "also chosen for Sage" }]);
});

test("each kind of pick lands where the sheet looks for it", () => {
  const { ch, s } = contextOf({ skills: ["stealth"] });
  const sheet = { ...s, skillExpert: nameMap(), armorProf: ["light"], weaponProf: ["Martial"] } as unknown as Sheet;
  const pick = (kind: ChoiceRecord["kind"], value: string, more: Partial<ChoiceRecord> = {}) =>
    ({ id: kind + value, kind, chosen: [value], sourceName: "Source", ...more }) as ChoiceRecord;
  applyChoices(ch, sheet, [
    pick("skill", "arcana"),
    pick("instrument", "Lute"),
    pick("cantrip", "Light"),
    pick("fightingStyle", "Archery"),
    pick("fightingStyle", "Defense"),
    pick("featureOption", "Protector", { className: "Cleric", optionOf: "Divine Order" }),
    pick("dragonAncestor", "Gold (Fire)", { className: "Sorcerer", optionOf: "Dragon Ancestor" }),
    pick("feat", "Alert"),
  ]);
  expect(sheet).toMatchObject({
    skillProf: { stealth: true, arcana: true },
    toolProf: { Lute: true },
    langProf: { Draconic: true },
    bonusSpells: [{ name: "Light", from: "Source", level: 0 }],
    featureChoice: { fightingStyle: "Archery" },
    featureOptions: { featureOptionProtector: { cls: "Cleric", feature: "Divine Order", option: "Protector" } },
    dragonAncestor: { dragon: "Gold", damage: "Fire", cls: "Sorcerer" },
    classPicks: [{ kind: "dragonAncestor", name: "Gold (Fire)", cls: "Sorcerer", group: "Dragon Ancestor" }],
    armorProf: ["light", "heavy"],
    weaponProf: ["Martial"],
    profBefore: { skill: { stealth: "" } },
  });
  expect(sheet.profBefore.skill.arcana).toBeUndefined();
});

test("a sheet of which only a part is worked out will do", () => {
  const { ch } = contextOf({});
  const fighter = { name: "Fighter", features: [{ name: "Fighting Style", text: "Archery. You aim well." }] };
  const owed = (part: Parameters<typeof pendingChoices>[1]) => pendingChoices(ch, part).map((choice) => choice.id);
  expect([owed(null), owed({ bg: sage }), owed({ cls: fighter })]).toEqual([
    [],
    ["background:language:0"],
    ["class:fightingStyle:0"],
  ]);
  const sheet = {} as Sheet;
  applyChoices(ch, sheet, [{ id: "x", kind: "skill", chosen: ["arcana"], sourceName: "" } as unknown as ChoiceRecord]);
  expect(sheet.skillProf).toEqual({ arcana: true });
});
