import { expect, test } from "vitest";
import type { BoardTerrain, Square } from "../core/board/types";
import { mini } from "./combat.fixture";
import { canReact, destination, hostile, moveBlockedReason, oaThreats, occupant, reachable } from "./move";
import { newTurn } from "./turn";

const at = (x: number, y: number, cells = 1) => ({ gx: x + cells / 2, gy: y + cells / 2, cells });

/** Terrain drawn as rows of text: "#" is solid, "~" and "X" are difficult. Everything around the drawing is open. */
const map = (rows: readonly string[]): BoardTerrain => {
  const squares = (marks: string): Square[] =>
    rows.flatMap((row, y) => [...row].flatMap((mark, x): Square[] => (marks.includes(mark) ? [[x, y]] : [])));
  return { s: squares("#"), d: squares("~X") };
};

test.each([
  [1, 30, false, 13],
  [1, 30, true, 7],
  [1, 999, false, 51],
  [2, 999, false, 50],
  [4, 999, false, 50],
  [1, 0, false, 1],
])("open ground: side %d with %d feet (difficult: %s) covers %d squares across", (side, feet, difficult, across) => {
  const { cells } = reachable(at(20, 20, side), feet, difficult, null);
  expect(cells).toHaveLength(across * across);
  expect(cells[0]).toEqual([20 - (across - side) / 2, 20 - (across - side) / 2]);
});

test("a tap on open ground moves the base just far enough", () => {
  expect(destination(at(5, 5, 2), { x: 9.9, y: 6 }, 30, false, null)).toEqual({ anchor: { x: 8, y: 5 }, squares: 3 });
  expect(destination(at(5, 5), { x: 5.2, y: 5.9 }, 30, false, null)).toEqual({ anchor: { x: 5, y: 5 }, squares: 0 });
  expect(destination(at(5, 5), { x: 12, y: 5 }, 30, false, null)).toBeNull();
});

test.each([
  ["round a wall", ["#######", "#@.#.x#", "#..#..#", "#.....#", "#######"], {}, 20],
  ["through rough ground", ["#####", "#@~x#", "#####"], {}, 15],
  ["all of it rough, as the player says", ["#####", "#@~x#", "#####"], { difficult: true }, 20],
  ["diagonally into rough ground", ["@.", ".X"], {}, 10],
  ["into a wall", ["@#"], { to: "#" }, null],
  ["into a closed room", ["@.###", "..#x#", "..###"], { budget: 999 }, null],
  ["between two solid corners", ["@#", "#x"], { budget: 5 }, null],
  ["past one solid corner", ["@#", ".x"], { budget: 5 }, 5],
  ["through a gap", ["..#.", "@..x", "..#."], { budget: 15 }, 15],
  ["through a gap that is too narrow", ["..#.", "@..x", "..#."], { budget: 15, cells: 2 }, null],
  ["partly over rough ground", ["@.#", "..x", "..~"], { cells: 2 }, 10],
] as [string, string[], { budget?: number; cells?: number; difficult?: boolean; to?: string }, number | null][])(
  "over terrain: %s",
  (_, rows, { budget = 60, cells = 1, difficult = false, to }, feet) => {
    const find = (marks: RegExp) => {
      const y = rows.findIndex((row) => marks.test(row));
      return { x: rows[y]!.search(marks), y };
    };
    const start = find(/@/);
    const target = find(to ? new RegExp(to) : /x/i);
    expect(destination(at(start.x, start.y, cells), target, budget, difficult, map(rows))?.ft ?? null).toBe(feet);
  },
);

test("the area over terrain lists each square once", () => {
  const { k, cells } = reachable(at(0, 0, 2), 10, false, map(["....#"]));
  expect(k).toBe(2);
  expect(new Set(cells.map(String)).size).toBe(cells.length);
  expect(cells).not.toContainEqual([4, 0]);
  expect(cells).toContainEqual([3, 3]);
});

test("where a move may end", () => {
  const body = (given: object) => mini({ id: "other", ...given });
  const blocks = (given: object, ignore?: string[]) => occupant([body(given)], mini(), { x: 0, y: 0 }, ignore) !== null;
  expect([
    blocks({}),
    blocks({ defeated: true }),
    blocks({ hp: 0 }),
    blocks({ hp: 0, ko: true }),
    blocks({ id: "pc:a", hp: 0 }),
  ]).toEqual([true, false, false, true, true]);
  expect([blocks({ gx: 2, gy: 2, cells: 2 }), blocks({ gx: 1, gy: 1, cells: 2 }), blocks({}, ["other"])]).toEqual([
    false,
    true,
    false,
  ]);
});

test("who strikes at one that leaves", () => {
  const hero = mini({ id: "pc:a" });
  const threats = (given: object, to = at(5, 0), disengaged = false) =>
    oaThreats(hero, at(0, 0), to, [mini({ gx: 1.5, ...given })], () => 5, disengaged).map((threat) => threat.id);
  expect(threats({})).toEqual(["goblin"]);
  for (const idle of [{ react: true }, { conds: ["stunned"] as const }, { owner: "b" }, { hp: 0 }])
    expect(threats(idle)).toEqual([]);
  expect([threats({}, at(1, 1)), threats({}, at(5, 0), true)]).toEqual([[], []]);
  expect([hostile(hero, mini({ id: "wolf", owner: "a" })), hostile(hero, hero), canReact(null)]).toEqual([
    false,
    false,
    false,
  ]);
});

test.each([
  [["grappled", "unconscious"], "speed 0 (unconscious)"],
  [["restrained", "paralyzed"], "speed 0 (paralyzed)"],
  [["petrified"], "speed 0 (petrified)"],
  [["grappled", "restrained"], "speed 0 (grappled, restrained)"],
  [["prone"], ""],
] as const)("%j: %s", (conds, reason) => {
  expect(moveBlockedReason(newTurn(null), mini({ conds: [...conds] }))).toBe(reason);
});

test("no movement without a turn or speed", () => {
  expect(moveBlockedReason(null, mini())).toBe("no turn record - start the fight first");
  expect(moveBlockedReason(newTurn(null, { speed: 0, features: [] }), mini())).toBe("speed 0");
});
