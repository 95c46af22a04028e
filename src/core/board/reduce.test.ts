import { describe, expect, it } from "vitest";
import { boardTraffic } from "../../../tests/boardtraffic";
import type { BusMessage } from "../bus/types";
import { defaultState } from "./empty";
import { FX_MAX, MINI_MAX } from "./limits";
import { applyMessage } from "./reduce";
import { sanitizeState } from "./state";
import type { BoardState } from "./types";

const copy = <T>(value: T): T => JSON.parse(JSON.stringify(value));
const say = (board: BoardState, t: string, fields: object = {}) => applyMessage(board, { t, ...fields } as BusMessage);

const mini = (id: string, more: object = {}) => ({ id, name: id, cells: 1, color: "#fff", gx: 1, gy: 1, ...more });
const row = (miniId: string | null, more: object = {}) => ({ miniId, name: miniId ?? "Trap", init: 10, ...more });
const ids = (list: { id: string }[]) => list.map((thing) => thing.id);
const turns = (board: BoardState) => board.combat?.order.map((entry) => entry.miniId);

function board(...minis: object[]): BoardState {
  return sanitizeState({ minis });
}

describe("windows that hear the same", () => {
  const seed = Number(process.env.SEED ?? Date.now() % 2 ** 31);

  it(`hold the same board, SEED=${seed}`, () => {
    const next = boardTraffic(seed);
    const [first, twice] = [defaultState(), defaultState()];
    let late = defaultState();
    for (const window of [first, twice, late]) say(window, "state:full");
    const answers = new Map<unknown, number>();
    for (let n = 0; n < 4000; n++) {
      const message = next();
      const before = JSON.stringify(first);
      const tag = applyMessage(first, copy(message));
      answers.set(tag, (answers.get(tag) ?? 0) + 1);
      if (tag === null) expect(JSON.stringify(first)).toBe(before);
      applyMessage(twice, copy(message));
      applyMessage(twice, copy(message)); // a replay after a lost connection
      applyMessage(late, copy(message));
      if (n % 100) continue;
      expect(twice).toEqual(first);
      expect(late).toEqual(first);
      // A window that opens now starts from the whole board.
      late = defaultState();
      say(late, "state:full", { s: copy(first) });
      expect(late).toEqual(first);
    }
    expect([...answers.keys()].sort()).toEqual(["anim", "full", "grid", "map", null].sort());
    expect(answers.get("anim")).toBeGreaterThan(1000);
  }, 30_000);
});

it("leaves the board alone for any other type", () => {
  const held = defaultState();
  for (const t of ["hello", "ping", "constructor", "__proto__", "toString"]) expect(say(held, t)).toBe(null);
  expect(held).toEqual(defaultState());
});

it("answers nothing for what stays as it was", () => {
  const held = sanitizeState({ doom: 8 });
  expect([
    say(held, "doom", { v: 12 }),
    say(held, "output", { k: "motion", v: "2" }),
    say(held, "output", { k: "constructor", v: 2 }),
    say(held, "tableshow", { v: "board" }),
    say(held, "amb:set", { k: "motes", v: false }),
    say(held, "scene", { v: "toString" }),
    say(held, "fx:clear"),
    say(held, "grid", {}),
  ]).toEqual(Array(8).fill(null));
  expect([say(held, "scene", { v: "plain" }), say(held, "grid", { g: {} }), say(held, "fog:set")]).toEqual([
    "anim",
    "grid",
    "anim",
  ]);
});

it("refuses an add rather than lose something", () => {
  const full = board(...Array.from({ length: MINI_MAX + 50 }, (_, i) => mini(`t${i}`)));
  expect(full.minis).toHaveLength(MINI_MAX);
  expect(say(full, "mini:add", { mini: mini("new") })).toBe(null);
  expect(say(full, "mini:update", { id: "new", hidden: false, reveal: mini("new") })).toBe(null);
  const fx = { shape: "cube", gx: 0, gy: 0 };
  for (let i = 0; i < FX_MAX; i++) expect(say(full, "fx:add", { fx: { ...fx, id: i + 1 } })).toBe("anim");
  expect(say(full, "fx:add", { fx })).toBe(null);
  expect(say(full, "fx:del", { id: "1" })).toBe("anim");
  expect(say(full, "fx:add", { fx: { ...fx, id: "2" } })).toBe(null);
  expect(say(full, "fx:add", { fx: { ...fx, mode: "burst" } })).toBe(null);
  expect(say(full, "fx:move", { id: 2, gx: 5 })).toBe(null);
});

it.each<[string, object, object | null, object]>([
  ["a position only with a size", { gx: 5, gy: 5 }, null, {}],
  ["a new centre", { cells: 1, gx: 5, gy: 5000 }, { gx: 5, gy: 1000 }, {}],
  ["hit points under the maximum", { maxHp: 4 }, { hp: 4, maxHp: 4 }, { hp: 9, maxHp: 9 }],
  ["0 hit points", { hp: 0 }, { hp: 0 }, { hp: 9 }],
  ["what a zero takes off", { temp: 0, exh: 0 }, { temp: undefined, exh: undefined }, { temp: 3, exh: 1 }],
  [
    "what an empty list takes off",
    { conds: [], spent: [] },
    { conds: undefined, spent: undefined },
    { conds: ["prone"], spent: ["Web|5"] },
  ],
  ["no list", { conds: null, marks: "x" }, null, { conds: ["prone"] }],
  [
    "what null takes off",
    { uses: null, ds: null },
    { uses: undefined, ds: undefined },
    { uses: { la: 1 }, ds: { s: 1 } },
  ],
  [
    "the casters of marks that go",
    { marks: ["Hex"] },
    { marks: ["Hex"], markBy: { Hex: "b" } },
    { marks: ["Bless", "Hex"], markBy: { bless: "a", hex: "b" } },
  ],
  ["an end of concentration", { conc: false }, { conc: undefined, concOn: undefined }, { conc: true, concOn: "Hex" }],
  [
    "another concentration",
    { conc: false, concOn: "Fly" },
    { conc: undefined, concOn: "Fly" },
    { conc: true, concOn: "Hex" },
  ],
  ["what never changes", { owner: "b", monster: "Ogre" }, null, { owner: "a" }],
])("updates a token: %s", (_, change, after, before) => {
  const held = board(mini("a", before));
  const old = copy(held.minis[0]);
  expect(say(held, "mini:update", { id: "a", ...change })).toBe(after && "anim");
  expect(held.minis[0]).toEqual({ ...old, ...after });
});

it("gets a hidden creature whole when the DM shows it, and once", () => {
  const held = board();
  const shown = { id: 5, hidden: false, hp: 3, reveal: mini("5", { hidden: true, hp: 9 }) };
  expect(say(held, "mini:update", shown)).toBe("anim");
  expect(held.minis).toEqual([mini("5", { hp: 9 })]);
  expect(say(held, "mini:update", shown)).toBe(null);
  expect(say(held, "mini:update", { hidden: false, reveal: mini("") })).toBe(null);
});

describe("a fight", () => {
  const fight = (order: object[], more: object = {}) => ({ combat: { order, ...more } });

  it("keeps the turn where it belongs when creatures go", () => {
    const held = board(mini("a"), mini("b"), mini("c"));
    say(held, "combat:set", fight([row("a"), row("b"), row("c"), row("gone"), row(null)], { turnIdx: 2 }));
    expect([turns(held), held.combat?.turnIdx]).toEqual([["a", "b", "c", null], 2]);
    say(held, "mini:del", { id: "a" });
    expect([turns(held), held.combat?.turnIdx, held.combat?.round]).toEqual([["b", "c", null], 1, 1]);
    say(held, "mini:clear");
    expect([turns(held), held.combat?.turnIdx]).toEqual([[null], 0]);

    const last = board(mini("a"), mini("b"));
    say(last, "combat:set", fight([row("a"), row("b")], { turnIdx: 1 }));
    say(last, "mini:del", { id: "b" });
    expect([last.combat?.turnIdx, last.combat?.round]).toEqual([0, 2]);
    say(last, "mini:del", { id: "a" });
    expect(last.combat).toBe(null);
  });

  it("seats a character whose token comes later", () => {
    const held = board();
    say(held, "combat:set", fight([row(null, { charId: "mira" })]));
    say(held, "mini:add", { mini: mini("pc:mira", { monster: "Wolf" }) });
    expect(turns(held)).toEqual([null]);
    say(held, "mini:del", { id: "pc:mira" });
    say(held, "mini:add", { mini: mini("pc:mira") });
    expect(turns(held)).toEqual(["pc:mira"]);
  });

  it("never goes back to an older tracker", () => {
    const held = board(mini("a"));
    const at = (rev?: number) => fight([row("a")], { rev });
    expect([10, 9, 10, undefined].map((rev) => say(held, "combat:set", at(rev)))).toEqual([
      "anim",
      null,
      "anim",
      "anim",
    ]);
    expect(held.combatRev).toBe(10);
    expect(say(held, "combat:set", { combat: null, rev: 12 })).toBe("anim");
    expect([say(held, "combat:set", at(11)), held.combat]).toEqual([null, null]);
    // The end of the fight outlives a reload.
    const reloaded = sanitizeState(copy(held));
    expect(say(reloaded, "combat:set", at(11))).toBe(null);
    say(held, "state:full", { s: board(mini("a")) });
    expect(say(held, "combat:set", at(3))).toBe("anim");
  });

  it("can start again after an end with a revision beyond all limits", () => {
    const held = board(mini("a"));
    say(held, "combat:set", { combat: null, rev: 5e12 });
    expect(say(held, "combat:set", fight([row("a")], { rev: 5e12 }))).toBe("anim");
    const stored = sanitizeState({ combatRev: 5e12, minis: [mini("a")] });
    expect(say(stored, "combat:set", fight([row("a")], { rev: 5e12 }))).toBe("anim");
  });
});

it("replaces the board but not the record that everyone holds", () => {
  const held = board(mini("a"));
  const { minis } = held;
  expect(say(held, "state:full", { s: { minis: [mini("b")] } })).toBe("full");
  expect([ids(held.minis), ids(minis)]).toEqual([["b"], ["a"]]);
  say(held, "state:full");
  expect(held).toEqual({ ...defaultState(), combatRev: 0 });
});
