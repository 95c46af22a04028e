import { describe, expect, it } from "vitest";
import type { BusMessage } from "../bus/types";
import {
  freeTag,
  publicActiveId,
  publicAim,
  publicMinis,
  publicName,
  publicTurnStrip,
  tagMessage,
} from "./publicnames";
import type { BoardCombat, CombatRow, Mini } from "./types";

const mini = (id: string, more: Partial<Mini> = {}): Mini => ({
  id,
  name: ` ${id} `,
  cells: 1,
  color: "#fff",
  gx: 0,
  gy: 0,
  ...more,
});

it.each<[Mini | null, string]>([
  [mini("pc:Tobin", { name: " Tobin " }), "Tobin"],
  [mini("Wolf", { owner: "mira" }), "Wolf"],
  [mini("Ogre", { nameShown: true }), "Ogre"],
  [mini("Ogre", { nameShown: true, name: " " }), "Creature"],
  [mini("Ogre", { tag: 3 }), "Creature 3"],
  [mini("Ogre", { tag: 100 }), "Creature"],
  [null, "Creature"],
])("%j is %s to the players", (token, name) => {
  expect(publicName(token)).toBe(name);
});

it("passes tokens on without their secrets", () => {
  const mira = mini("pc:mira", { name: "Mira" });
  const [first, second] = publicMinis([mira, mini("Ogre", { tag: 1 })]);
  expect([first === mira, second?.name]).toEqual([true, "Creature 1"]);
});

describe("numbers", () => {
  const board = [mini("a", { tag: 1 }), mini("b", { tag: 2 }), mini("c", { tag: 4 }), mini("new")];
  const full = Array.from({ length: 99 }, (_, i) => mini(`t${i}`, { tag: i + 1 }));
  const sent = (fields: object, minis = board) => {
    const msg = { t: "mini:add", ...fields } as BusMessage;
    const out = tagMessage(msg, minis, (token) => token.id.startsWith("pc:"));
    return out === msg ? "as it was" : out;
  };

  it("are the lowest free ones", () => {
    expect([freeTag(board), freeTag(board, "a"), freeTag(full)]).toEqual([3, 1, 0]);
  });

  it.each<[string, object, unknown]>([
    ["a visible creature", { mini: mini("d") }, { mini: { tag: 3 } }],
    ["one whose number is taken", { mini: mini("d", { tag: 1 }) }, { mini: { tag: 3 } }],
    ["one with its own number", { mini: mini("d", { tag: 7 }) }, "as it was"],
    ["a character", { mini: mini("pc:mira", { tag: 1 }) }, "as it was"],
    ["a hidden creature", { mini: mini("d", { hidden: true }) }, "as it was"],
    ["a placement without a token", { name: "Ogre" }, "as it was"],
    [
      "a creature shown again",
      { t: "mini:update", id: "new", hidden: false, reveal: mini("new") },
      { tag: 3, reveal: { tag: 3 } },
    ],
    ["a known creature shown again", { t: "mini:update", id: "a", hidden: false, reveal: mini("a") }, "as it was"],
    ["a rename", { t: "mini:update", id: "c", name: "Troll" }, { tag: 4 }],
    ["anything else", { t: "mini:update", id: "c", hp: 3 }, "as it was"],
  ])("for %s", (_, fields, out) => {
    if (typeof out === "string") expect(sent(fields)).toBe(out);
    else expect(sent(fields)).toMatchObject(out as object);
  });

  it("go from a creature placed in hiding, and never run over", () => {
    expect(sent({ mini: mini("d", { hidden: true, tag: 5 }) })).toEqual({
      t: "mini:add",
      mini: mini("d", { hidden: true }),
    });
    expect(sent({ mini: mini("d") }, full)).toBe("as it was");
  });
});

it("draws no aim that gives a hidden creature away", () => {
  const marks = ["a", "b", "c"].map((_, i) => ({ gx: i, gy: 0, cells: 1, kind: "ok" as const }));
  const msg: BusMessage = { t: "aim:set", at: { gx: 0, gy: 0, cells: 1 }, rings: [], marks };
  const ghost = mini("ghost", { hidden: true });
  expect(publicAim(msg, ghost)).toBe(null);
  expect(publicAim(msg, mini("a"), [mini("b"), ghost])?.marks?.map((mark) => mark.gx)).toEqual([0, 2]);
  expect(msg.marks).toHaveLength(3);
});

describe("the turn strip", () => {
  const tokens = [
    mini("pc:a"),
    mini("b", { tag: 2 }),
    mini("h", { hidden: true }),
    mini("h2", { hidden: true }),
    mini("dead", { defeated: true }),
  ];
  const row = (miniId: string | null, more: Partial<CombatRow> = {}): CombatRow => ({
    miniId,
    name: miniId?.slice(3) ?? "Trap",
    init: 0,
    ...more,
  });
  const fight = (order: CombatRow[], turnIdx: number, round = 2): BoardCombat => ({
    active: true,
    round,
    turnIdx,
    order,
  });

  it.each<[string, BoardCombat, string, string | null]>([
    [
      "stays with whoever acted before a hidden one",
      fight([row("pc:a"), row("h"), row("b")], 1),
      "Round 2 · a · next Creature 2",
      "pc:a",
    ],
    ["goes back a round", fight([row("h"), row("pc:a"), row("b")], 0), "Round 1 · Creature 2 · next a", "b"],
    ["shows nothing before the first round", fight([row("h"), row("b")], 0, 1), "", null],
    ["shows nothing when all are hidden", fight([row("h"), row("h2")], 0), "", null],
    [
      "names nobody next who is out",
      fight([row("b"), row("dead"), row("pc:a", { skip: true })], 0),
      "Round 2 · Creature 2",
      "b",
    ],
    [
      "shows a skipped row on its turn",
      fight([row("b", { skip: true }), row(null)], 0),
      "Round 2 · Creature 2 · next Trap",
      "b",
    ],
    ["has no halo on a typed row", fight([row(null), row("gone")], 0), "Round 2 · Trap · next Creature", null],
    ["is empty without a fight", { ...fight([row("b")], 0), active: false }, "", null],
  ])("%s", (_, combat, text, halo) => {
    expect([publicTurnStrip(combat, tokens), publicActiveId(combat, tokens)]).toEqual([text, halo]);
  });
});
