import { expect, test } from "vitest";
import { defaultState } from "../../../core/board/empty";
import { fogCovers } from "../../../core/board/fog";
import type { BoardState } from "../../../core/board/types";
import type { BoardMessage } from "../../../core/bus/types";
import { after } from "../ledger/changes";
import { sampleAsset } from "./assets";
import { mapWith } from "./grid";
import { beginWith } from "./scene";

const map = (name: string) =>
  mapWith(sampleAsset({ name, file: `${name}.webp`, thumb: "", w: 700, h: 700, cellPx: 70 } as never));
const picture: BoardMessage[] = [{ t: "map:set", map: map("tavern") }];

/** A forest, half uncovered, with a hero, its owl and a goblin in the light of a torch. */
const forest = (): BoardState => {
  const token = (id: string, owner?: string) => ({
    t: "mini:add" as const,
    mini: { id, name: id, cells: 1 as const, color: "#888888", gx: 1.5, gy: 1.5, ...(owner && { owner }) },
  });
  return after(defaultState(), [
    { t: "map:set", map: map("forest") },
    { t: "fog:set", fog: { on: true, ops: [{ m: "r", x: 0, y: 0, w: 5, h: 5 }] } },
    token("pc:Ana"),
    token("owl", "Ana"),
    token("goblin"),
    { t: "light:add", light: { id: "l", kind: "torch", gx: 2, gy: 2 } as never },
  ]);
};

test("a new map begins without what stood on the last one, and covered before it is seen", () => {
  const messages = beginWith(forest(), { isCovered: true, isEmpty: true }, picture);
  expect(messages[0]?.t).toBe("fog:set");
  const board = after(forest(), messages);
  expect([board.minis.map(({ id }) => id), board.lights]).toEqual([["pc:Ana", "owl"], []]);
  expect(fogCovers(board.fog, 1.5, 1.5)).toBe(true);
  const open = after(forest(), beginWith(forest(), { isCovered: false, isEmpty: false }, picture));
  expect([open.minis.length, fogCovers(open.fog, 9, 9)]).toEqual([3, false]);
});

test("in a fight, and where there was no map, everybody stays", () => {
  const order = [{ miniId: "goblin", name: "goblin", init: 3 }];
  const fighting = after(forest(), [
    { t: "combat:set", combat: { active: true, round: 1, turnIdx: 0, order, rev: 1 } },
  ]);
  for (const board of [fighting, { ...forest(), map: null }]) {
    expect(after(board, beginWith(board, { isCovered: false, isEmpty: true }, picture)).minis).toHaveLength(3);
  }
});
