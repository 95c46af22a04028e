import { expect, test } from "vitest";
import { defaultState } from "../../core/board/empty";
import { applyMessage } from "../../core/board/reduce";
import type { BoardState, Mini } from "../../core/board/types";
import type { BoardMessage, MessageOf } from "../../core/bus/types";
import { cutOff, inverse, lastMove, mergeLedgers, note, readLedger, takeBack, undoable } from "./ledger";
import type { Act, Deed, Ledger, Prompt } from "./types";

const token = (id: string, more: Partial<Mini> = {}): Mini => ({
  id,
  name: id,
  cells: 1,
  color: "#888888",
  gx: 0.5,
  gy: 0.5,
  ...more,
});

function board(): BoardState {
  const state = defaultState();
  const minis = [
    token("g 1", { hp: 10, maxHp: 10, marks: ["Hex"], markBy: { Hex: "pc:Mira" } }),
    token("pc:Mira", { conc: true, concOn: "Hex" }),
  ];
  for (const mini of minis) applyMessage(state, { t: "mini:add", mini });
  const order = minis.map(({ id, name }) => ({ miniId: id, name, init: 5 }));
  applyMessage(state, { t: "combat:set", combat: { active: true, round: 1, turnIdx: 1, order, rev: 4 } });
  applyMessage(state, { t: "light:add", light: { id: "l", kind: "torch", gx: 1, gy: 1 } });
  return state;
}

const copy = (state: BoardState) => structuredClone(state);
const apply = (state: BoardState, list: readonly BoardMessage[]) => {
  for (const msg of list) applyMessage(state, structuredClone(msg));
  return state;
};

test.each<[string, BoardMessage[]]>([
  ["damage that kills", [{ t: "mini:update", id: "g 1", hp: 0, defeated: true, marks: [] }]],
  [
    "conditions and concentration",
    [{ t: "mini:update", id: "pc:Mira", conds: [{ id: "prone", rounds: null, save: null }], conc: false }],
  ],
  [
    "a move and another size",
    [
      { t: "mini:move", id: "g 1", gx: 4.5, gy: 2.5 },
      { t: "mini:update", id: "pc:Mira", cells: 2, gx: 3, gy: 3 },
    ],
  ],
  ["a token that goes, with its place in the order", [{ t: "mini:del", id: "g 1" }]],
  ["a token that comes", [{ t: "mini:add", mini: token("g2", { hidden: true }) }]],
  [
    "lights and areas",
    [
      { t: "light:clear" },
      { t: "fx:add", fx: { id: "f", shape: "circle", sizeFt: 20, style: "fire", mode: "zone", gx: 1, gy: 1, rot: 0 } },
    ],
  ],
  [
    "mood, fog and picture",
    [
      { t: "scene", v: "fight" },
      { t: "output", k: "brightness", v: 2 },
      { t: "fog:set", fog: { on: true, ops: [] } },
      { t: "amb:set", k: "motes", v: true },
    ],
  ],
])("takes back %s", (_, did) => {
  const before = board();
  const back = inverse(before, did);
  const { combat, combatRev: _rev, minis, ...rest } = apply(apply(copy(before), did), back);
  const byId = (list: readonly Mini[]) => [...list].sort((a, b) => (a.id < b.id ? -1 : 1));
  expect({ ...rest, minis: byId(minis), order: combat?.order }).toEqual({
    ...rest,
    ...Object.fromEntries(Object.entries(before).filter(([key]) => key in rest)),
    minis: byId(before.minis),
    order: before.combat?.order,
  });
});

/** Decides something: writes it down, and the board follows. */
function decide(l: Ledger, state: BoardState, deed: Deed, now: number): Ledger {
  const next = note(l, deed, state, now);
  apply(state, deed.board ?? []);
  return next;
}

const hp = (n: number): BoardMessage => ({ t: "mini:update", id: "g 1", hp: n });
const turn = (state: BoardState, rev: number, round = state.combat!.round): BoardMessage => ({
  t: "combat:set",
  combat: { ...state.combat!, round, rev },
});

test("Undo goes back step by step, and never over what changed later", () => {
  const state = board();
  let l = decide(readLedger(null), state, { text: "Mira hits.", board: [hp(6), turn(state, 5)] }, 1);
  l = decide(
    l,
    state,
    {
      text: "Mira moves.",
      board: [{ t: "mini:move", id: "pc:Mira", gx: 2.5, gy: 0.5 }, turn(state, 6)],
      mover: "pc:Mira",
    },
    2,
  );
  expect(undoable(l, l.steps[0]!.id)).toBeNull(); // both changed the turn
  const move = lastMove(l, "Mira", state.combat)!;
  expect([move.text, lastMove(l, "Tam", state.combat)]).toEqual(["Mira moves.", null]);
  l = decide(l, state, { board: takeBack(move, state, 7), undoes: move.id }, 3);
  expect([state.minis[1]!.gx, state.combat!.rev, lastMove(l, "Mira", state.combat)]).toEqual([0.5, 7, null]);
  l = decide(l, state, { board: [{ t: "mini:update", id: "g 1", temp: 5 }] }, 4); // follows from somewhere else
  expect(undoable(l)).toBeNull();
});

test("a hero can leave again after its token took its hit points from the sheet", () => {
  const state = board();
  let l = decide(readLedger(null), state, { text: "Tam comes.", board: [{ t: "mini:add", mini: token("pc:Tam") }] }, 1);
  l = decide(l, state, { board: [{ t: "mini:update", id: "pc:Tam", hp: 8 }] }, 2);
  expect(undoable(l)?.text).toBe("Tam comes.");
  l = decide(l, state, { text: "Tam is prone.", board: [{ t: "mini:update", id: "pc:Tam", exh: 1 }] }, 3);
  expect(undoable(l, l.steps[0]!.id)).toBeNull();
});

test("tells what an act came to where it began", () => {
  const state = board();
  const acts = [{ id: "a", state: "accepted", opt: { name: "Bow" } } as Act];
  let l = decide(readLedger(null), state, { text: "g: Bow.", acts, board: [turn(state, 5)] }, 1);
  for (const text of ["g: Bow.", "g, Bow: misses Mira.", "g, Bow: hits Tam."]) l = decide(l, state, { text, acts }, 2);
  expect(l.steps.map(({ text }) => text)).toEqual(["g, Bow: misses Mira. g, Bow: hits Tam."]);
});

test("finds what the table's board lacks, and leaves what is newer", () => {
  const state = board();
  const old = copy(state);
  let l = decide(readLedger(null), state, { text: "1", board: [hp(6), turn(state, 5)] }, 1000);
  const half = copy(state);
  l = decide(l, state, { text: "2", board: [hp(2), { t: "mini:add", mini: token("g2") }, turn(state, 6, 2)] }, 2000);
  for (const seen of [old, half]) {
    const lacks = cutOff(l, seen, 0);
    expect(lacks.map(({ t }) => t).sort()).toEqual(["combat:set", "mini:add", "mini:update"]);
    apply(seen, lacks);
    expect([seen.minis[0]!.hp, seen.minis.length, seen.combat!.round]).toEqual([2, 3, 2]);
  }
  expect(cutOff(l, state, 0)).toEqual([]);
  apply(state, [hp(9), turn(state, 9)]); // by somebody else
  expect(cutOff(l, state, 0)).toEqual([]);
});

test("two copies unite to the same, whoever does it, and nothing final comes back", () => {
  const act = (id: string, state: Act["state"]): Act => ({ id, at: 1, state, targets: [] }) as never;
  const prompt = (id: string, more: Partial<Prompt> = {}): Prompt => ({
    id,
    at: 1,
    msg: {} as never,
    waits: ["Mira"],
    ...more,
  });
  const state = board();
  const lead = { win: "laptop", term: 1 };
  const first = note(
    { ...readLedger(null), lead },
    { acts: [act("a", "begun"), act("b", "begun")], prompts: [prompt("p"), prompt("q")] },
    state,
    1,
  );
  const answer: MessageOf<"act:res"> = {
    t: "act:res",
    id: "a",
    charId: "Mira",
    state: "applied",
    kind: "attack",
    results: [],
  };
  const ended = prompt("p", { waits: [], over: { at: 5, by: null } });
  const second = note(
    first,
    { acts: [act("a", "final"), act("b", "accepted")], prompts: [ended], answers: [answer] },
    state,
    5,
  );
  // Another window went on from the first copy, and took the lead over.
  const other = note({ ...first, lead: { win: "tablet", term: 2 } }, { acts: [act("c", "begun")] }, state, 6);
  const both = mergeLedgers(second, other);
  expect(mergeLedgers(other, second)).toEqual(both);
  expect(both).toMatchObject({
    lead: { win: "tablet" },
    acts: [{ id: "b", state: "accepted" }, { id: "c" }],
    prompts: [{ id: "p", over: { at: 5 } }, { id: "q" }],
    answers: [{ id: "a" }],
  });
  expect(mergeLedgers(both, first)).toEqual(both);
  expect(readLedger({ v: 1, acts: [null, { id: 5 }, { id: "ok" }], said: "x" })).toMatchObject({
    acts: [{ id: "ok" }],
    said: [],
  });
});
