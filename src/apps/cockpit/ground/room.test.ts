import { expect, test } from "vitest";
import { defaultState } from "../../../core/board/empty";
import type { Mini } from "../../../core/board/types";
import { after } from "../ledger/changes";
import { clearFallen, deploy, gather } from "../tokens";
import type { Scene } from "../types";
import { broughtIn, roomOf } from "./room";

const mini = (id: string, gx: number, gy: number, more: Partial<Mini> = {}): Mini => ({
  ...{ id, name: id, cells: 1, color: "#888888", gx, gy },
  ...more,
});
const scene = (...minis: Mini[]): Scene => ({
  board: { ...defaultState(), minis },
  heroes: new Map(),
  beasts: new Map(),
  spell: () => null,
});
const view = { w: 1920, h: 1080 };

test("a room is what the table shows whole, and no more than the map", () => {
  expect(roomOf({ cell: 50, ox: 30, oy: 0 }, view)).toEqual({ x: 0, y: 0, w: 37, h: 21 });
  const map = { gx: 0, gy: 0, cellsAcross: 20 };
  expect(roomOf({ cell: 54, ox: 420, oy: 0 }, view, map, 1)).toEqual({ x: 0, y: 0, w: 20, h: 20 });
  expect(roomOf({ cell: 100, ox: 0, oy: 0 }, view, { ...map, cellsAcross: 60 }, 2)).toMatchObject({ w: 19, h: 10 });
});

test("whoever stands outside of a new map comes in, each to a place of its own", () => {
  const all = [
    mini("in", 9.5, 9.5),
    mini("far", 40.5, 30.5),
    mini("next", 41.5, 30.5),
    mini("ogre", -4, 3, { cells: 2 }),
  ];
  const { board } = scene(...all);
  const moved = after(board, broughtIn(all, { x: 0, y: 0, w: 10, h: 10 })).minis;
  expect(moved.map(({ gx, gy }) => [gx, gy])).toEqual([
    [9.5, 9.5],
    [9.5, 8.5],
    [8.5, 9.5],
    [1, 3],
  ]);
});

test("the party stands where the DM taps, with whoever is new, beside creatures and off solid ground", () => {
  const on = scene(mini("pc:Ana", 20.5, 2.5), mini("ogre", 5.5, 5.5));
  on.board.map = {
    v: 2,
    name: "",
    base: null,
    props: [],
    terrain: {
      d: [],
      s: [
        [4, 5],
        [6, 5],
        [5, 4],
      ],
    },
  };
  const ben = { t: "mini:add" as const, mini: mini("pc:Ben", 0, 0) };
  const deed = gather([ben], { gx: 5.5, gy: 5.5 }, { x: 0, y: 0, w: 10, h: 10 }, on, () => 1);
  const there = after(on.board, deed.board ?? []).minis;
  expect(there.map(({ id, gx, gy }) => [id, gx, gy])).toEqual([
    ["pc:Ana", 5.5, 6.5],
    ["ogre", 5.5, 5.5],
    ["pc:Ben", 4.5, 4.5],
  ]);
});

test("an encounter is set down whole, and has its places in a fight that runs", () => {
  const on = scene(mini("pc:Ana", 5.5, 5.5));
  const seat = { id: "r", miniId: "pc:Ana", charId: "Ana", name: "Ana", color: "#888888", init: 30 };
  on.board.combat = { v: 1, order: [seat], turnIdx: 0, round: 1, turnSeq: 1, moved: {} } as never;
  const creatures = ["wolf", "wolf2"].map((id) => ({
    t: "mini:add" as const,
    mini: mini(id, 0, 0, { monster: "Wolf" }),
  }));
  const deed = deploy(creatures, "Pack", { gx: 5.5, gy: 5.5 }, { x: 0, y: 0, w: 10, h: 10 }, on, () => 12);
  const board = after(on.board, deed.board ?? []);
  expect(board.minis.map(({ gx, gy }) => [gx, gy])).toEqual([
    [5.5, 5.5],
    [5.5, 4.5],
    [4.5, 5.5],
  ]);
  expect(board.combat?.order.map((row) => row.miniId)).toEqual(["pc:Ana", "wolf", "wolf2"]);
});

test("the fallen are cleared away, without heroes and whoever is only knocked out", () => {
  const down = { defeated: true as const, hp: 0 };
  const on = scene(
    mini("pc:Ana", 1, 1, down),
    mini("orc", 2, 2, down),
    mini("wolf", 3, 3),
    mini("elf", 4, 4, { ...down, ko: true }),
  );
  expect(clearFallen(on).board).toEqual([{ t: "mini:del", id: "orc" }]);
});
