import { expect, test } from "vitest";
import type { ConditionEntry } from "../core/board/types";
import { mini } from "./combat.fixture";
import {
  type AttackSituation,
  attackMode,
  autoCrit,
  checkMode,
  modeWhy,
  parseAdvIf,
  saveMode,
  unseenActor,
} from "./modes";

const heldBy = (by?: string): ConditionEntry => ({ id: "grappled", rounds: null, save: null, ...(by && { by }) });
const beset = { enemyNear: true } as const;
const wolfClause = { advIf: { cond: "grappled", byActor: true } } as const;

test.each<[string, AttackSituation, string, string[], string[]]>([
  ["an unseen attacker", { attacker: mini({ conds: ["invisible"] }) }, "adv", ["unseen attacker"], []],
  ["one that is seen after all", { attacker: mini({ conds: ["invisible"] }), targetSees: true }, "", [], []],
  ["Faerie Fire shows it", { attacker: mini({ conds: ["invisible"], marks: ["faerie fire"] }) }, "", [], []],
  [
    "a reckless blow",
    { attacker: mini({ marks: ["Reckless"] }), opt: { ability: "str" } },
    "adv",
    ["reckless attack"],
    [],
  ],
  ["but no shot", { attacker: mini({ marks: ["Reckless"] }), opt: { ability: "dex" } }, "", [], []],
  ["who was reckless is hit", { target: mini({ marks: ["reckless"] }) }, "adv", ["target reckless"], []],
  [
    "a held target that dodges",
    { target: mini({ conds: ["restrained"], marks: ["Dodge"] }) },
    "",
    ["target restrained"],
    ["target Dodging"],
  ],
  [
    "a stunned one cannot dodge",
    { target: mini({ conds: ["stunned"], marks: ["Dodge"] }) },
    "adv",
    ["target stunned"],
    [],
  ],
  ["prone beside it", { target: mini({ conds: ["prone"] }), ft: 5 }, "adv", ["target prone within 5 ft"], []],
  ["prone far off", { target: mini({ conds: ["prone"] }), ft: 10 }, "dis", [], ["target prone beyond 5 ft"]],
  ["prone somewhere", { target: mini({ conds: ["prone"] }) }, "", [], []],
  ["long range", { band: "long", target: mini({ hidden: true }) }, "dis", [], ["long range", "target unseen"]],
  ["held by the target", { attacker: mini({ conds: [heldBy("ogre")] }), target: mini({ id: "ogre" }) }, "", [], []],
  [
    "held by another",
    { attacker: mini({ conds: [heldBy("ogre")] }), target: mini() },
    "dis",
    [],
    ["attacker grappled"],
  ],
  ["held by nobody knows whom", { attacker: mini({ conds: [heldBy()] }), target: mini() }, "", [], []],
  [
    "its own clause",
    { attacker: mini({ id: "a" }), target: mini({ conds: [heldBy("a")] }), opt: wolfClause },
    "adv",
    ["target grappled"],
    [],
  ],
  [
    "another's grapple",
    { attacker: mini({ id: "a" }), target: mini({ conds: [heldBy("b")] }), opt: wolfClause },
    "",
    [],
    [],
  ],
  ["2014: held by another", { attacker: mini({ conds: [heldBy("ogre")] }), edition: "classic" }, "", [], []],
  ["2014: tired", { attacker: mini({ exh: 3 }), edition: "classic" }, "dis", [], ["attacker exhausted"]],
  ["2024: tired", { attacker: mini({ exh: 3 }), edition: "one" }, "", [], []],
  ["a bow beside an enemy", { ...beset, opt: { range: { normal: 80, long: 320 } } }, "dis", [], ["enemy within 5 ft"]],
  ["a dagger in hand", { ...beset, opt: { range: { reach: 5, normal: 20, long: 60 } }, ft: 5 }, "", [], []],
  [
    "and thrown",
    { ...beset, opt: { range: { reach: 5, normal: 20, long: 60 } }, ft: 10 },
    "dis",
    [],
    ["enemy within 5 ft"],
  ],
])("attack: %s", (_, situation, mode, adv, dis) => {
  expect(attackMode(situation)).toEqual({ mode, adv, dis });
});

test("reasons in words, with a last line when they cancel", () => {
  const held = attackMode({ target: mini({ conds: ["restrained"] }), band: "long" });
  expect(modeWhy(held)).toEqual(["advantage: target restrained", "disadvantage: long range", "they cancel"]);
});

test("saves and checks", () => {
  expect(saveMode({ saver: mini({ conds: ["paralyzed"] }), ability: "Strength" })).toMatchObject({
    mode: "",
    autoFail: "paralyzed",
  });
  expect(saveMode({ saver: mini({ conds: ["paralyzed"] }), ability: "WIS" }).autoFail).toBe("");
  expect(saveMode({ saver: mini({ conds: ["restrained"] }), ability: "dex" }).mode).toBe("dis");
  expect(saveMode({ saver: mini({ marks: ["Dodge"] }), ability: "dex" }).adv).toEqual(["Dodging"]);
  expect(saveMode({ saver: mini({ marks: ["Rage"] }), ability: "Strength" }).adv).toEqual(["raging"]);
  expect(checkMode({ actor: mini({ conds: ["frightened", "poisoned"] }) })).toEqual({
    mode: "dis",
    adv: [],
    dis: ["poisoned", "frightened"],
  });
  const tired = mini({ exh: 2 });
  expect([
    checkMode({ actor: tired, edition: "classic" }).dis,
    saveMode({ saver: tired, ability: "wis", edition: "classic" }).dis,
    checkMode({ actor: tired }).dis,
  ]).toEqual([["exhausted"], [], []]);
});

test("what a single token tells", () => {
  const sleeper = mini({ conds: ["paralyzed", "unconscious"] });
  expect([autoCrit(sleeper, 5), autoCrit(sleeper, 10), autoCrit(sleeper, null)]).toEqual(["unconscious", "", ""]);
  const hiding = (note: string) => mini({ conds: [{ id: "invisible", rounds: null, save: null, note }] });
  expect([unseenActor(hiding("Hidden (17)")), unseenActor(hiding("potion"))]).toEqual([true, false]);
  expect(parseAdvIf("+7 (with Advantage if the target is Grappled by the mimic), reach 5 ft.")).toEqual({
    cond: "grappled",
    byActor: true,
  });
  expect(parseAdvIf("+7 (with Advantage if the target is wet)")).toBeNull();
});
