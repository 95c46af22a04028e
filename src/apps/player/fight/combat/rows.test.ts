import { beforeEach, expect, test, vi } from "vitest";
import { mini } from "../../../../combat/combat.fixture";
import { type Option, sheetName } from "../../../../combat/options";
import { newTurn } from "../../../../combat/turn";
import type { Mini } from "../../../../core/board/types";
import { type FightNow, moveRefusal, readiedRow, readyChoices, shownRows } from "./rows";

const acts = vi.hoisted(() => ({ requests: [] as { msg: object }[] }));
vi.mock("../act", () => ({ act: () => null, isUnanswered: () => true, requests: acts.requests }));
vi.mock("./options", () => ({ optionsNow: () => ({ sheet: null, options: [] }) }));
vi.mock("../../app/app", () => ({ char: null, board: { minis: [], combat: null } }));

const option = (id: string, name: string, more: Partial<Option> = {}): Option => {
  return { id, name, slot: "action", kind: "attack", range: { reach: 5 }, dmg: [], text: "", hit: 5, ...more };
};
const options = [
  option("w:0", "Dagger of Venom"),
  option("w:1", "Dagger"),
  option("std:dodge", "Dodge", { kind: "standard", std: "dodge" }),
  option("std:stand", "Stand up", { kind: "move", slot: "free", std: "stand" }),
];
const now = (own: Partial<Mini> = {}, more: Partial<FightNow> = {}): FightNow => {
  const token = mini({ id: "pc:Ana", ...own });
  return { mine: true, mini: token, creature: token, turn: newTurn(token), sheet: null, options, ...more };
};
beforeEach(() => {
  acts.requests.length = 0;
});

test.each([
  ["Ready: Dagger", "w:1"],
  ["ready: Dagger of Ve", "w:0"],
  ["Ready: Dodg", "std:dodge"],
  ["Ready: Longbow", undefined],
  ["Ready: ", undefined],
])("the mark %j releases %s", (mark, id) => {
  const row = readiedRow(now({ marks: ["Bless", mark] }));
  expect(row?.opt.id).toBe(id);
  if (!row) return;
  expect(row).toMatchObject({ ok: true, cost: { reaction: 1 }, opt: { slot: "reaction", readied: true } });
  expect(options.some(({ name }) => name === sheetName(row.opt))).toBe(true); // concentration goes by it
});

test("what has no use is left out, and what waits for the DM is refused", () => {
  acts.requests.push({ msg: { t: "act:req", slot: "action" } });
  expect(shownRows(now(), "action").map(({ reason }) => reason)).toEqual(Array(3).fill("waiting for the DM"));
  expect(shownRows(now(), "move")).toEqual([]);
  expect(shownRows(now({ conds: [{ id: "prone", rounds: null, save: null }] }), "move")).toHaveLength(1);
  expect(readyChoices(options).map(({ id }) => id)).toEqual(["w:0", "w:1"]);
});

test("why the character cannot move", () => {
  const spent = newTurn(null);
  spent.move.used = 30;
  expect(moveRefusal(now())).toBe("");
  expect(moveRefusal(now({}, { mine: false }))).toBe("not your turn");
  expect(moveRefusal(now({}, { mini: null }))).toBe("your token is not on the board");
  expect(moveRefusal(now({}, { turn: spent }))).toBe("no movement left this turn");
});
