import { expect, test } from "vitest";
import type { BoardCombat } from "../core/board/types";
import { mini } from "./combat.fixture";
import {
  enemyNear,
  type HeldCharacter,
  phoneDeathStale,
  type SneakQuestion,
  sneakOk,
  staleDeathAsks,
  turnKey,
} from "./sneak";

const fight = { active: true, round: 3, turnIdx: 4, order: [] } as BoardCombat;
const rogue = mini({ id: "pc:a", gx: 8.5 });
const target = mini({ id: "ogre" });
const ally = (given: object = {}) => mini({ id: "pc:b", gx: 1.5, ...given });

test.each<[string, Partial<SneakQuestion>, boolean, string]>([
  ["with advantage", { mode: "adv" }, true, "advantage"],
  ["never with disadvantage", { mode: "dis", minis: [ally()] }, false, "the attack has disadvantage"],
  ["beside an ally", { minis: [ally()] }, true, "an ally is within 5 ft of the target"],
  [
    "a summon counts",
    { minis: [mini({ id: "wolf", owner: "a", gx: 1.5 })] },
    true,
    "an ally is within 5 ft of the target",
  ],
  ["a far ally", { minis: [ally({ gx: 2.5 })] }, false, "no advantage and no ally within 5 ft of the target"],
  [
    "a stunned ally",
    { minis: [ally({ conds: ["stunned"] })] },
    false,
    "no advantage and no ally within 5 ft of the target",
  ],
  [
    "another monster",
    { minis: [mini({ id: "orc" }), target, rogue] },
    false,
    "no advantage and no ally within 5 ft of the target",
  ],
  ["once a turn", { mode: "adv", attacker: { ...rogue, sneakAt: "3:4" } }, false, "already used this turn"],
  ["again on the next turn", { mode: "adv", attacker: { ...rogue, sneakAt: "3:3" } }, true, "advantage"],
  ["once an act", { mode: "adv", used: true }, false, "already used this turn"],
])("sneak attack: %s", (_, given, ok, why) => {
  const question: SneakQuestion = {
    mode: "",
    attacker: rogue,
    target,
    minis: [],
    combat: fight,
    used: false,
    ...given,
  };
  expect(sneakOk(question)).toEqual({ ok, why });
});

test("an enemy beside an archer, as long as it can act", () => {
  const archer = mini({ id: "pc:a" });
  const beside = (given: object) => enemyNear(archer, [archer, mini({ id: "orc", gx: 1.5, ...given })]);
  expect([{}, { gx: 2.5 }, { conds: ["stunned"] }, { id: "pc:b" }].map(beside)).toEqual([true, false, false, false]);
});

test("the key of a turn", () => {
  expect([turnKey(fight), turnKey({ ...fight, active: false }), turnKey(null)]).toEqual(["3:4", "", ""]);
});

test("death saves that nobody needs any more", () => {
  const ask = (charId: string, kind: "death" | "save" = "death") => ({ id: `ask:${charId}`, charId, spec: { kind } });
  const held = (hp: number | null, s = 0, dead = false) => ({ hp, dead, ds: { s, f: 0 } });
  const sheets = new Map<string, HeldCharacter>([
    ["up", held(1)],
    ["stable", held(0, 3)],
    ["dead", held(0, 0, true)],
    ["dying", held(0)],
    ["broken", { failed: true }],
  ]);
  const list = ["up", "stable", "dead", "dying", "unknown"].map((id) => ask(id));
  expect(staleDeathAsks(null as never, sheets)).toEqual([]);
  expect(
    staleDeathAsks([...list, ask("broken"), ask("up", "save")], sheets).map(({ charId, why }) => [charId, why]),
  ).toEqual([
    ["up", "back above 0 HP"],
    ["stable", "stable"],
    ["dead", "dead"],
  ]);
});

test.each([
  [{ hp: { cur: null }, exhaustion: 6 }, "dead"],
  [{ hp: { cur: null } }, ""],
  [{ hp: { cur: 0, deathSaves: { s: 0, f: 3 } } }, "dead"],
  [{ hp: { cur: 0, deathSaves: { s: 3, f: 1 } } }, "stable"],
  [{ hp: { cur: 2 } }, "back above 0 HP"],
  [{ hp: { cur: 0 } }, ""],
  [{ hp: { cur: 2 }, id: "another" }, ""],
])("on the phone: %j", (ch, why) => {
  expect(phoneDeathStale({ charId: "a", kind: "death" }, { id: "a", ...ch } as never)).toBe(why);
});
