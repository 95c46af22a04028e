import { describe, expect, it } from "vitest";
import { activeMiniId, sanitizeCombat, sanitizePcUse, sanitizeTurn } from "./combat";
import { defaultState } from "./empty";
import { markTag, sanitizeMini } from "./minis";
import { GRID_COLORS, sanitizeFx, sanitizeLight, sanitizeMap, sanitizeState } from "./state";

const mini = (more: object) => sanitizeMini({ id: "a", name: "Ogre", cells: 2, gx: 1, gy: 1, ...more });

it("makes a whole board of anything", () => {
  for (const nothing of [null, 7, "board", [], { grid: [], fx: {}, minis: "x", map: {}, combat: { order: [] } }]) {
    expect(sanitizeState(nothing)).toEqual(defaultState());
  }
  const board = sanitizeState({
    doom: 7.5,
    turnStrip: 1,
    ambiance: { motes: true, breath: "x" },
    grid: { color: "#fff", cell: 500, on: false },
    fx: [{ shape: "cube", gx: 0, gy: 0, mode: "burst" }],
    combatRev: 0.5,
  });
  expect(board).toEqual({
    ...defaultState(),
    doom: 8,
    ambiance: { dapple: false, motes: true, breath: false },
    grid: { ...defaultState().grid, cell: 160, on: false, color: GRID_COLORS[0] },
  });
});

describe("a token", () => {
  it.each([
    ["without a name", { name: " " }],
    ["with a written size", { cells: "2" }],
    ["without a place", { gy: null }],
  ])("is refused %s", (_, more) => {
    expect(mini(more)).toBe(null);
  });

  it.each<[object, object]>([
    [
      { gx: 5000, color: "#12345" },
      { gx: 1000, color: "#12345" },
    ],
    [{ color: "url(x)" }, { color: "#DEE1E2" }],
    [
      { hp: 30, maxHp: 10, temp: 0, exh: 9, tag: 7.4 },
      { hp: 10, maxHp: 10, exh: 6, tag: 7 },
    ],
    [{ tag: 100, hidden: 1, conds: [], img: "https://evil.example/a.png", note: "\u0001\u0002" }, {}],
    [
      { marks: ["Bless", "bless", " <Hex> "], markBy: { BLESS: "a", Fly: "b" } },
      { marks: ["Bless", "Hex"], markBy: { Bless: "a" } },
    ],
    [{ markBy: { Bless: "a" }, spent: ["Web|5", "Web|5", "Web|7"] }, { spent: ["Web|5"] }],
    [
      { ds: { s: 5 }, uses: { la: 12, day: { Fly: 0.5 } } },
      { ds: { s: 3, f: 0 }, uses: { la: 9 } },
    ],
  ])("%j keeps %j", (given, kept) => {
    expect(mini(given)).toEqual({ id: "a", name: "Ogre", cells: 2, color: "#DEE1E2", gx: 1, gy: 1, ...kept });
  });

  it("has each condition once, in either form", () => {
    const by = "x".repeat(81);
    const then = { id: "prone" };
    expect(
      mini({ conds: ["poisoned", { id: "poisoned", rounds: 3 }, "toString", { id: "prone", then, by, cby: by }] })
        ?.conds,
    ).toEqual([
      { id: "poisoned", rounds: null, save: null },
      { id: "prone", rounds: null, save: null, by: by.slice(1) },
    ]);
  });

  it("counts spells whatever they are called", () => {
    const day = mini({ uses: { day: JSON.parse('{"__proto__":2,"constructor":1}') } })?.uses?.day;
    expect(Object.entries(day ?? {})).toEqual([
      ["__proto__", 2],
      ["constructor", 1],
    ]);
    expect(day?.toString).toBe(undefined);
    expect(JSON.stringify(sanitizePcUse(JSON.parse('{"__proto__":{"slot:1":2,"x y":1},"mira":{"rage":0}}')))).toBe(
      '{"__proto__":{"slot:1":2}}',
    );
  });

  it.each([
    ["Bless", "BL"],
    [" hunter's MARK", "HM"],
    ["Mage Armor", "MA"],
    ["Shield", "SH"],
    ["ready: shoot", "RDY"],
    ["readying", "RE"],
    ["constructor", "CO"],
    ["", "??"],
  ])("marked %j shows %s", (mark, tag) => {
    expect(markTag(mark)).toBe(tag);
  });
});

it("cleans areas, lights and maps", () => {
  expect(sanitizeFx({ id: "a", shape: "cone", gx: 1, gy: 2, rot: -90, sizeFt: 500, scorch: 1 })).toEqual({
    id: "a",
    shape: "cone",
    sizeFt: 120,
    style: "fire",
    mode: "zone",
    scorch: true,
    gx: 1,
    gy: 2,
    rot: 270,
  });
  expect(sanitizeFx({ shape: "toString", gx: 1, gy: 2 })).toBe(null);
  expect(sanitizeLight({ id: "a", kind: "fey", gx: 0, gy: 0, color: "red" })).toEqual({
    id: "a",
    kind: "fey",
    gx: 0,
    gy: 0,
  });
  expect(sanitizeMap({ name: "", terrain: { s: [[1, 1]] }, base: { path: "//evil.example/a.png" } })).toEqual({
    v: 2,
    name: "",
    base: null,
    props: [],
    terrain: { d: [], s: [[1, 1]] },
  });
  expect(sanitizeMap({ props: [{ id: "p", path: "a.png", rot: 450 }, { path: "C:\\a.png" }] })?.props).toEqual([
    { id: "p", path: "a.png", gx: 0, gy: 0, wCells: 4, rot: 360 },
  ]);
});

describe("a tracker", () => {
  const row = { name: "Ogre", init: 2.5, miniId: "a" };

  it("has a named row or is none", () => {
    expect([sanitizeCombat({ order: [{ name: " " }] }), sanitizeCombat([row])]).toEqual([null, null]);
    const ticked = Array.from({ length: 500 }, (_, i) => `1:t${i}`);
    const fight = sanitizeCombat({ order: [row, row, row], turnIdx: 7, rev: 5e9, round: 0, ticked: ["x", ...ticked] });
    expect(fight).toMatchObject({ active: true, round: 1, turnIdx: 2, rev: 1e9, order: [{ init: 3 }, {}, {}] });
    expect([fight?.ticked?.length, fight?.ticked?.[0]]).toEqual([440, "1:t60"]);
    expect([2.7, -5].map((rev) => sanitizeCombat({ order: [row], rev })?.rev)).toEqual([2, 0]);
  });

  it("knows whose turn it is", () => {
    const board = sanitizeState({ combat: { order: [row, { name: "Trap" }] } });
    expect(activeMiniId(board)).toBe("a");
    expect(activeMiniId(sanitizeState({ combat: { order: [row, { name: "Trap" }], turnIdx: 1 } }))).toBe(null);
    expect(activeMiniId(sanitizeState({ combat: { order: [row], active: false } }))).toBe(null);
    expect(sanitizeTurn([])).toBe(null);
    expect(
      sanitizeTurn({
        action: 1,
        move: { speed: 30 },
        flags: {
          dodge: true,
          shield: 0,
          teleport: 30,
          x: 1,
          light: "w:0",
          second: 1,
          added: ["f:frenzy", 3],
          crit: "orc",
        },
      }),
    ).toEqual({
      miniId: null,
      action: 1,
      bonus: 0,
      extra: 0,
      attacks: 0,
      perAction: 1,
      move: { speed: 30, used: 0, dash: 0 },
      interact: 0,
      slotSpell: false,
      laMax: 0,
      flags: { dodge: true, teleport: 30, light: "w:0", added: ["f:frenzy"], crit: "orc" },
    });
  });
});
