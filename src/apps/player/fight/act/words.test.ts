import { expect, test, vi } from "vitest";
import type { Option } from "../../../../combat/options";
import type { ActRecord } from "../act";
import { outcomeText } from "./words";

const own = vi.hoisted(() => ({ id: "pc:Ana", sneakAt: "", marks: [] as string[] }));
vi.mock("../../app/app", () => ({
  char: { id: "Ana" },
  board: { minis: [], combat: { active: true, round: 2, turnIdx: 0, order: [] } },
}));
vi.mock("../../app/header/seat", () => ({ ownToken: () => own }));
vi.mock("../actroll/pool", () => ({}));
vi.mock("../../../../core/dice/rolls", () => ({}));
vi.mock("../../rolls/modes", () => ({}));

test.each([
  ["", 6],
  ["1:0", 6],
  ["2:0", 18],
])("a Sneak Attack counted in turn %j: the player reads %i", (sneakAt, n) => {
  own.sneakAt = sneakAt;
  const opt = { name: "Rapier", dmg: [{ dice: "1d8+4", type: "piercing" }] } as Option;
  const dmg = [{ total: 6, faces: [2], rider: { total: 12, faces: [6, 5, 1] } }];
  const msg = { t: "act:req", roll: { atk: [], dmg, src: "digital" } };
  const results = [{ target: "ogre", hit: true, crit: false }];
  const answer = { t: "act:res", id: "a", charId: "Ana", state: "applied", kind: "attack", results } as const;
  expect(outcomeText({ name: "Rapier", opt, msg } as unknown as ActRecord, answer)).toBe(
    `Rapier - a creature: Hit! — ${n} piercing - the DM applied it`,
  );
});

test("a rage that begins after a hit leaves the hit's number alone", () => {
  own.marks = [];
  const riders = [{ when: "self:mark:Rage", dice: "2" }];
  const opt = { name: "Greataxe", dmg: [{ dice: "1d12+3", type: "slashing" }], riders } as unknown as Option;
  const hit = () =>
    ({ name: "Greataxe", opt, msg: { t: "act:req", roll: { atk: [], dmg: [{ total: 5, faces: [2] }] } } }) as never;
  const results = [{ target: "ogre", hit: true, crit: false }];
  const answer = { t: "act:res", id: "a", charId: "Ana", kind: "attack", results } as const;
  const early = hit();
  expect(outcomeText(early, { ...answer, state: "resolved" })).toContain("Hit! — 5 slashing");
  own.marks = ["Rage"];
  expect(outcomeText(early, { ...answer, state: "applied" })).toContain("Hit! — 5 slashing - the DM applied it");
  expect(outcomeText(hit(), { ...answer, state: "applied" })).toContain("Hit! — 7 slashing");
});
