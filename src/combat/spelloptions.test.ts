// Spells as options, their cantrip dice, and what a higher slot makes of them.
import { expect, test } from "vitest";
import type { SpellRow } from "../catalogue/rows";
import { beamsAt, cantripTiers, casterLevel, statblockCantrip } from "./cantrip";
import type { Option } from "./options";
import { damageModFrom, dartShares, healFrom, scaleDice, spellHeal, spellOption } from "./spelloptions";
import { upcastOption, upcastRefusal } from "./upcast";

const spell = (given: Partial<SpellRow>): SpellRow => ({
  name: "Test",
  level: 1,
  casting_time: "1 action",
  range: "60 feet",
  ...given,
});
const bolt = spell({
  level: 0,
  cast: { attack: true, dmg: [{ dice: "1d10", type: "fire" }] },
  description: "The damage grows at 5th level (2d10), 11th level (3d10), and 17th level (4d10).",
});
const blast = spell({
  ...bolt,
  description: "It creates two beams at level 5, three beams at level 11, and four at level 17.",
});
const cure = spell({
  range: "Touch",
  description:
    "A creature regains a number of hit points equal to 1d8 + your spellcasting ability modifier.\nAt Higher Levels. The healing increases by 1d8 for each slot level above 1st.",
});
const missile = spell({
  name: "Magic Missile",
  cast: { dmg: [{ dice: "1d4+1", type: "force" }] },
  description: "You create three darts. The spell creates one more dart for each slot level above 1.",
});
const levelled = (row: SpellRow, name = row.name, extra: Partial<Option> = {}) => {
  const cost = { slot: true as const, level: row.level ?? 1, slots: [4, 3, 3], pools: [] };
  return spellOption(name, row, "action", 5, 13, { cost, ...extra });
};

test("a cantrip's dice at its caster's level", () => {
  const dice = [4, 5, 11, 25].map((level) => statblockCantrip(null, bolt, level).dmg[0]?.dice);
  expect(dice).toEqual(["1d10", "2d10", "3d10", "4d10"]);
  expect(cantripTiers("when you reach levels 5 (2d6), 11 (3d6), and 17 (4d6)")).toEqual({
    5: ["2d6"],
    11: ["3d6"],
    17: ["4d6"],
  });
  expect(statblockCantrip(null, blast, 11)).toMatchObject({ beams: 3, dmg: [{ dice: "1d10" }] });
  expect([beamsAt(blast.description, 4), statblockCantrip(null, blast, 4).beams]).toEqual([1, 0]);
  const toll = spell({
    level: 0,
    cast: { dmg: [{ dice: "1d8" }] },
    description: "At 5th level (2d8 or 2d12) it rings louder.",
  });
  expect(statblockCantrip(null, toll, 5)).toMatchObject({ dmg: [{ dice: "2d8" }], also: ["2d12"] });
});

test("a 2014 stat block tells its caster level", () => {
  const mage = {
    name: "Mage",
    traits_list: [{ name: "Spellcasting", text: "The mage is an 11th-level spellcaster." }],
  };
  expect([casterLevel(mage), casterLevel({ ...mage, edition: "one" })]).toEqual([11, 0]);
  expect(spellOption("Fire Bolt", bolt, "action", 7, null, null, mage).dmg).toEqual([{ dice: "3d10", type: "fire" }]);
});

test("a spell that the catalogue does not have is still an option", () => {
  expect(spellOption("Lost (ritual)", null, "action", 5, 13)).toEqual({
    id: "s:lost",
    name: "Lost (ritual)",
    slot: "action",
    kind: "effect",
    range: null,
    dmg: [],
    text: "spell record not loaded",
  });
});

test("spells by how they are cast", () => {
  expect(levelled(missile)).toMatchObject({ kind: "attack", autoHit: true, targets: 3, darts: 3 });
  expect(spellOption("Blast", blast, "action", 7, 15, null, null, 11)).toMatchObject({
    kind: "attack",
    hit: 7,
    targets: 3,
  });
  const breath = spell({
    range: null,
    concentration: true,
    description: "Each creature that you can see must save.",
    area: { shape: "cone", ft: 15, style: "fire" },
    cast: { save: "DEX", dmg: [{ dice: "3d6", type: "fire" }], halfOnSave: true },
  });
  expect(levelled(breath)).toMatchObject({
    kind: "save",
    dc: 13,
    ability: "dex",
    halfOnSave: true,
    range: { self: true, area: { shape: "cone", ft: 15 } },
    areaStyle: "fire",
    concentration: true,
    sight: true,
  });
  const step = spellOption("Misty Step", spell({ range: "Self" }), "bonus", 0, 0);
  expect(step).toMatchObject({ scripted: "misty-step", ft: 30, slot: "bonus" });
  const bane = spell({ cast: { save: "CHA" }, description: "Up to three creatures of your choice must save." });
  expect(levelled(bane, "Bane")).toMatchObject({ targets: 3, onFail: { mark: "Bane", conds: [] } });
});

test("what a spell of range Self is thrown at", () => {
  const range = (description: string) =>
    levelled(spell({ range: null, cast: { attack: true }, description: `A flame burns in your hand. ${description}` }))
      .range;
  expect(range("Throw it at a creature up to 30 feet away.")).toEqual({ normal: 30, long: 30 });
  expect(range("It lights 20 feet. Make a melee spell attack.")).toEqual({ reach: 5 });
  expect(range("It strikes whoever your weapon hits.")).toBeNull();
});

test("damage that a save averts, and damage that it does not", () => {
  const knife = spell({
    cast: {
      attack: true,
      dmg: [
        { dice: "1d10", type: "piercing" },
        { dice: "2d6", type: "cold" },
      ],
    },
    description:
      "A hit deals 1d10 piercing damage. Then all make a Dexterity saving throw or take 2d6 cold damage.\nAt Higher Levels. The cold damage increases by 1d6 for each slot level above 1st.",
  });
  const cold = { type: "cold", label: "on a failed Dexterity save", when: "ask" };
  const opt = levelled(knife);
  expect(opt).toMatchObject({ dmg: [{ dice: "1d10" }], riders: [{ dice: "2d6", ...cold }] });
  expect(upcastOption(opt, 3, knife)).toMatchObject({ dmg: [{ dice: "1d10" }], riders: [{ dice: "4d6", ...cold }] });

  const heat = spell({ cast: { save: "CON", dmg: [{ dice: "2d8", type: "fire" }] } });
  expect(levelled(heat, "Heat Metal")).toMatchObject({ kind: "attack", autoHit: true, targets: 1, dc: 13 });
});

test("Spare the Dying reaches further in the 2024 printing", () => {
  const range = (row: Partial<SpellRow>) =>
    spellOption("Spare the Dying", spell({ level: 0, ...row }), "action", 0, 0, null, null, 11).range;
  expect(range({ range: "15 feet", edition: "one" })).toEqual({ normal: 60, long: 60 });
  expect(range({ range: "Touch" })).toEqual({ reach: 5 });
});

test("healing, at its own level and above", () => {
  expect(spellHeal(cure, 3, 3, true)).toEqual({ expr: "3d8+8", dice: "1d8", withMod: true, flat: 8 });
  expect(spellHeal(spell({ description: "The target regains 4d8 hit points." }), 3, 1)).toMatchObject({
    expr: "4d8",
    withMod: false,
  });
  const opt = levelled(cure, "Cure Wounds");
  expect(healFrom(opt, cure, 3, true)).toBe(true);
  expect(opt).toMatchObject({ kind: "heal", targets: 1, dmg: [{ dice: "1d8+6", type: "healing" }] });
  expect(upcastOption(opt, 3, cure).dmg).toEqual([{ dice: "3d8+8", type: "healing" }]);

  const area = { shape: "circle" as const, ft: 30 };
  const mass = spell({ area, description: "Up to six creatures regain 3d8 hit points. Each regains 3d8 hit points." });
  const wide = levelled(mass);
  expect([healFrom(wide, mass, 3), wide.targets]).toEqual([true, 6]);
});

test("a higher slot keeps the caster's modifier and leaves the option as it was", () => {
  const touch = spell({
    cast: { attack: true, dmg: [{ dice: "2d6", type: "cold" }] },
    description:
      "It takes cold damage equal to 2d6 plus your spellcasting ability modifier.\nAt Higher Levels. The damage increases by 1d6 for each slot level above 1.",
  });
  const opt = levelled(touch);
  damageModFrom(opt, touch, 4);
  const kept = structuredClone(opt);
  expect(upcastOption(opt, 3, touch)).toMatchObject({ dmg: [{ dice: "4d6+4", type: "cold" }], cost: { level: 3 } });
  expect(opt).toEqual(kept);
});

test("more missiles with a higher slot, and more targets up to 8", () => {
  expect(upcastOption(levelled(missile), 3, missile).targets).toBe(5);
  expect(upcastOption(levelled(missile), 9, missile)).toMatchObject({ targets: 11, darts: 11 });
  const bless = levelled(
    spell({
      description: "Bless up to three creatures. You can target one additional creature for each slot level above 1.",
    }),
    "Bless",
  );
  expect([
    upcastOption(bless, 4).targets,
    upcastOption(bless, 9).targets,
    upcastOption({ ...bless, targets: 12 }, 4).targets,
  ]).toEqual([6, 8, 12]);
});

test("levels that a spell cannot be cast at", () => {
  const opt = levelled(spell({ level: 2 }), "Web");
  expect([3, 1, 10, 2.5].map((level) => upcastRefusal(opt, level))).toEqual([
    "",
    "Web cannot be cast at level 1",
    "Web cannot be cast at level 10",
    "Web cannot be cast at level 2.5",
  ]);
  expect(upcastRefusal({ ...opt, cost: { la: 1 } }, 3)).toBe("only a spell with a slot can be cast at a higher level");
});

test("darts over several targets", () => {
  expect([dartShares(3, 2), dartShares(3, 5), dartShares(3, 0)]).toEqual([[2, 1], [1, 1, 1, 0, 0], []]);
  expect(
    scaleDice(
      [
        { dice: "1d4+1", type: "force" },
        { dice: "d6-1", type: null },
      ],
      3,
    ),
  ).toEqual([
    { dice: "3d4+3", type: "force" },
    { dice: "3d6-3", type: null },
  ]);
});
