import { expect, test } from "vitest";
import { option } from "./combat.fixture";
import { defencesOf, immuneTo, saveBonus, strikeReach } from "./creature";

const NONMAGICAL = "from nonmagical weapons that aren't silvered";

test.each<[wri: string | null, defences: object, immune: string[]]>([
  [null, {}, []],
  ["Immunities: poison; Condition Immunities: exhaustion, poisoned", { immune: { poison: "" } }, ["poisoned"]],
  [
    `Vulnerabilities: radiant; Resistances: acid, cold, bludgeoning, piercing, and slashing ${NONMAGICAL}`,
    {
      vuln: { radiant: "" },
      resist: { acid: "", cold: "", bludgeoning: NONMAGICAL, piercing: NONMAGICAL, slashing: NONMAGICAL },
    },
    [],
  ],
  [
    "Resistances: cold; piercing from arrows; Condition Immunities: charmed (except by its master)",
    { resist: { cold: "", piercing: "from arrows" } },
    ["charmed"],
  ],
  [
    "Resistances: damage from spells, slashing from swords",
    { resist: { all: "damage from spells", slashing: "from swords" } },
    [],
  ],
])("defences: %s", (wri, defences, immune) => {
  expect(defencesOf(wri)).toEqual({ resist: {}, immune: {}, vuln: {}, ...defences });
  expect(immuneTo(wri)).toEqual(immune);
});

test("saves go by what is printed, else by the score; strikes by the longest weapon", () => {
  const mage = { name: "Mage", saves: "INT +6, WIS −1", int: 10, dex: 7 };
  expect([saveBonus(mage, "int"), saveBonus(mage, "wis"), saveBonus(mage, "dex"), saveBonus(null, "str")]).toEqual([
    6, -1, -2, 0,
  ]);
  const arms = [10, 5].map((reach) => option({ kind: "attack", range: { reach } }));
  expect([strikeReach(arms), strikeReach([option({ kind: "attack", range: { normal: 60 } })])]).toEqual([10, 0]);
});
