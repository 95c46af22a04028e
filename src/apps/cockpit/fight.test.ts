// A whole fight by its script: three heroes against five goblins, every number worked out by hand.
import { join } from "node:path";
import { expect, test } from "vitest";
import { assemble } from "../../../tools/data/files";
import type { ActRoll, MessageOf } from "../../core/bus/types";
import { scores } from "../../rules/sheet.fixture";
import { type Begun, beginCreature, beginReaction, beginRequest, byHand, walk } from "./judge";
import { libraryOf, type Table, weapon } from "./table.fixture";
import { callInitiative, creatureSeats, endFight, nextTurn, rested, startFight } from "./turns";

const { hero, table } = libraryOf(assemble(join(import.meta.dirname, "../../../content")));

const bow = weapon("Shortbow", "1d6", "piercing", { cat: "simple", ranged: true, range: "80/320" });
const mace = weapon("Mace", "1d6", "bludgeoning", { cat: "simple" });
const spells = (cantrips: string[], prepared: string[]) => ({ cantrips, prepared, known: [] }) as never;

const party = () => [
  hero("Mira", "Rogue", 5, { base: scores(10, 18, 14, 10, 10, 10), weapons: [bow] }),
  hero("Tam", "Wizard", 5, { base: scores(8, 14, 14, 18, 10, 10), spells: spells([], ["Shield", "Fireball"]) }),
  hero("Bran", "Cleric", 5, {
    base: scores(14, 10, 14, 10, 18, 10),
    weapons: [mace],
    spells: spells([], ["Bless", "Healing Word"]),
  }),
];

const goblins = {
  g1: ["Goblin Warrior", 10, 0],
  g2: ["Goblin Warrior", 10, 4],
  g3: ["Goblin Warrior", 11, 4],
  g4: ["Goblin Warrior", 12, 4],
  g5: ["Goblin Warrior", 1, 8],
} as const;

let requests = 0;

/** A phone sends a request; answers what the table's window makes of it. */
function request(t: Table, charId: string, optId: string, more: Partial<MessageOf<"act:req">> = {}): Begun {
  const own = t.option(charId, optId);
  const msg = { t: "act:req" as const, id: `act:${++requests}`, charId, optId, slot: own.slot, ...more };
  return beginRequest(msg, t.scene, 0);
}

/** The same, where it is accepted. */
function act(t: Table, charId: string, optId: string, more: Partial<MessageOf<"act:req">> = {}) {
  const begun = request(t, charId, optId, more);
  if (!begun.ok) throw new Error(begun.reason);
  return t.play(begun.act);
}

function creature(t: Table, by: string, optId: string, targets: string[]) {
  const begun = beginCreature(
    { id: `dm:${++requests}`, by, opt: t.option(by, optId), targets, area: null },
    t.scene,
    0,
  );
  if (!begun.ok) throw new Error(begun.reason);
  return t.play(begun.act);
}

/** The dice of an attack as a phone sends them. */
const shot = (face: number, hit: number, faces: number[], mod: number, sneak?: number[]): ActRoll => {
  const sum = (list: number[]) => list.reduce((a, b) => a + b, 0);
  const rider = sneak && { rider: { total: sum(sneak), faces: sneak } };
  return {
    atk: [{ total: face + hit, faces: [face] }],
    dmg: [{ total: sum(faces) + mod, faces, ...rider }],
    src: "digital",
  };
};

const hp = (t: Table, ...ids: string[]) => ids.map((id) => t.mini(id).hp);
const last = <Item>(list: readonly Item[]) => list.at(-1)!;
const next = (t: Table, ...dice: number[]) => {
  t.dice(...dice);
  t.commit(nextTurn(t.scene, t.die, 0));
  const { combat } = t.scene.board;
  return `${combat!.round}: ${combat!.order[combat!.turnIdx]!.name}`;
};

test("three heroes against five goblins", () => {
  const t = table(party(), goblins as never, { Mira: [0, 3], Tam: [0, 4], Bran: [0, 8] });
  expect(t.scene.heroes.get("Mira")!.sheet.hpMax).toBe(38); // 8 + 4 × 5, and 2 a level

  // Initiative: the players roll, the goblins share one roll.
  t.commit(callInitiative(t.scene, 0));
  expect(t.prompts.splice(0).map(({ msg }) => [msg.t, "kind" in msg && msg.kind])).toEqual(
    Array(3).fill(["roll:ask", "initiative"]),
  );
  t.dice(10);
  const seats = [
    ["Mira", 20],
    ["Tam", 15],
    ["Bran", 5],
  ] as const;
  t.commit(
    startFight(
      [
        ...creatureSeats(Object.keys(goblins), t.scene, t.die),
        ...seats.map(([id, init]) => ({ miniId: `pc:${id}`, init })),
      ],
      t.scene,
      0,
    ),
  );
  expect(t.scene.board.combat!.order.map(({ name, init }) => `${name} ${init}`)).toEqual([
    "Mira 20",
    "Tam 15",
    "g1 12",
    "g2 12",
    "g3 12",
    "g4 12",
    "g5 12",
    "Bran 5",
  ]);

  // Nobody stands by g1: the arrow hits, the Sneak Attack that came with it does not count.
  expect(request(t, "Tam", "s:fireball")).toEqual({ ok: false, reason: "not your turn" });
  act(t, "Mira", "w:0", { targets: ["g1"], roll: shot(9, 7, [1], 4, [6, 6, 6]) });
  expect(hp(t, "g1")).toEqual([5]);
  expect(last(t.answers)).toMatchObject({
    state: "applied",
    kind: "attack",
    results: [{ target: "g1", hit: true, crit: false }],
  });
  expect(request(t, "Mira", "w:0", { targets: ["g1"] })).toEqual({ ok: false, reason: "no action left" });

  // A fireball: 8 for whoever fails, half for g3, whose 13 and 2 make the 15 that Tam's spells ask for.
  expect(next(t)).toBe("1: Tam");
  t.dice(5, 13, 6);
  const eight = { total: 8, faces: Array(8).fill(1) };
  act(t, "Tam", "s:fireball", {
    area: { gx: 11.5, gy: 5, rot: 0 },
    upcast: 3,
    roll: { atk: [], dmg: [eight], src: "digital" },
  });
  expect(hp(t, "g1", "g2", "g3", "g4")).toEqual([5, 2, 6, 2]);
  expect(last(t.answers).results.map(({ target, hit }) => `${target} ${hit}`)).toEqual([
    "g2 true",
    "g3 false",
    "g4 true",
  ]);

  // g1 shoots back. 15 hits Tam's 12, but not behind a Shield; the arrow is spent all the same.
  expect(next(t)).toBe("1: g1");
  t.dice(11);
  const arrow = creature(t, "g1", "m:shortbow", ["pc:Tam"]);
  const ask = last(t.prompts).msg as MessageOf<"react:ask">;
  expect(ask).toMatchObject({ t: "react:ask", trigger: "hit", from: "g1", options: ["s:shield"] });
  const raised = beginReaction(ask, { t: "react:ans", id: ask.id, charId: "Tam", optId: "s:shield" }, t.scene, 0);
  t.play(raised.ok ? raised.act : expect.fail(raised.reason));
  expect(last(t.answers)).toMatchObject({ id: ask.id, state: "applied" });
  t.tell(arrow.id, 0, { reacted: "s:shield" });
  expect(last(t.prompts).msg).toMatchObject({ t: "hit:note", charId: "Tam", kind: "miss", n: 0 });
  expect([t.mini("pc:Tam").marks, t.mini("pc:Tam").react, t.scene.board.combat!.turn!.action]).toEqual([
    ["Shield"],
    true,
    0,
  ]);

  // g5 runs from Bran, who strikes as it goes: 4 and 2 from 10.
  expect([next(t), next(t), next(t), next(t)]).toEqual(["1: g2", "1: g3", "1: g4", "1: g5"]);
  t.commit(walk({ id: "w1", charId: null, by: "g5", x: 5.5, y: 8.5, difficult: false }, t.scene, 0));
  const leave = last(t.prompts).msg as MessageOf<"react:ask">;
  expect(leave).toMatchObject({ charId: "Bran", trigger: "leave", from: "g5", options: ["w:0", "w:unarmed"] });
  const answer = { t: "react:ans" as const, id: leave.id, charId: "Bran", optId: "w:0", roll: shot(10, 5, [4], 2) };
  const strike = beginReaction(leave, answer, t.scene, 0);
  t.play(strike.ok ? strike.act : expect.fail(strike.reason));
  expect([hp(t, "g5"), t.mini("g5").gx, t.scene.board.combat!.turn!.move.used]).toEqual([[4], 5.5, 20]);

  // Bran blesses the party, and concentrates on it.
  expect(next(t)).toBe("1: Bran");
  act(t, "Bran", "s:bless", { targets: ["pc:Mira", "pc:Tam", "pc:Bran"], upcast: 1 });
  t.sheet("Bran", (ch) => Object.assign(ch, { concentration: "Bless" }));
  expect(t.mini("pc:Mira").marks).toEqual(["Bless"]);
  expect([t.mini("pc:Bran").conc, t.mini("pc:Bran").concOn]).toEqual([true, "Bless"]);

  // Round 2. The Shield is down when Tam's turn comes; Mira's arrow counts the d4 of Bless: 5 + 7 + 3 are 15.
  expect(next(t)).toBe("2: Mira");
  act(t, "Mira", "w:0", { targets: ["g1"], roll: { ...shot(5, 10, [1], 4) } });
  expect([hp(t, "g1"), t.mini("g1").defeated]).toEqual([[0], true]);
  expect([next(t), t.mini("pc:Tam").marks, t.mini("pc:Tam").react]).toEqual(["2: Tam", ["Bless"], undefined]);

  // The defeated g1 is passed over. g2 hits Bran critically: 2d6 + 2.
  expect(next(t)).toBe("2: g2");
  t.dice(20, 3, 4);
  creature(t, "g2", "m:shortbow", ["pc:Bran"]);
  expect(last(t.prompts).msg).toMatchObject({
    t: "hit:note",
    charId: "Bran",
    kind: "hit",
    n: 9,
    type: "piercing",
    crit: true,
    from: "Creature",
  });
  // He takes it and loses his concentration: the blessings end.
  t.sheet("Bran", (ch) => Object.assign(ch, { concentration: "", hp: { ...ch.hp, cur: 29 } }));
  expect([hp(t, "pc:Bran"), t.mini("pc:Mira").marks, t.mini("pc:Bran").concOn]).toEqual([[29], undefined, undefined]);

  // Tam falls, and is asked for a death save when his turn begins.
  t.commit(byHand({ ids: ["pc:Tam"], kind: "hit", n: 32, type: "fire" }, t.scene, 0));
  expect(last(t.prompts).msg).toMatchObject({ charId: "Tam", kind: "hit", n: 32 });
  t.sheet("Tam", (ch) => Object.assign(ch.hp, { cur: 0 }));
  expect(t.mini("pc:Tam").conds?.map(({ id }) => id)).toEqual(["unconscious", "prone"]);
  expect([next(t), next(t), next(t), next(t)]).toEqual(["2: g3", "2: g4", "2: g5", "2: Bran"]);
  // Bran heals him from afar: 2d4 + 4.
  const word = { atk: [], dmg: [{ total: 9, faces: [2, 3] }], src: "digital" as const };
  expect([next(t), next(t), last(t.prompts).msg]).toMatchObject([
    "3: Mira",
    "3: Tam",
    { charId: "Tam", kind: "death" },
  ]);
  expect(request(t, "Tam", "s:fireball")).toEqual({ ok: false, reason: "incapacitated" });
  expect([next(t), next(t), next(t), next(t), next(t)].at(-1)).toBe("3: Bran");
  act(t, "Bran", "s:healing-word", { targets: ["pc:Tam"], upcast: 1, roll: word });
  expect(last(t.prompts).msg).toMatchObject({ t: "hit:note", charId: "Tam", kind: "heal", n: 9, from: "Bran" });
  t.sheet("Tam", (ch) => Object.assign(ch.hp, { cur: 9 }));
  expect(t.mini("pc:Tam").conds?.map(({ id }) => id)).toEqual(["prone"]);

  // With Bran beside g5, Mira's arrow is a Sneak Attack, once a turn: 3 + 4, and 3d6 on top.
  t.commit(walk({ id: "w2", charId: "Bran", by: "pc:Bran", x: 4.5, y: 8.5, difficult: false }, t.scene, 0));
  expect(last(t.answers)).toMatchObject({ id: "w2", kind: "move", state: "applied", undo: true });
  t.commit(byHand({ ids: ["g5"], kind: "heal", n: 6 }, t.scene, 0));
  expect([next(t), hp(t, "g5")]).toEqual(["4: Mira", [10]]);
  act(t, "Mira", "w:0", { targets: ["g5"], roll: shot(12, 7, [1], 4, [1, 1, 2]) });
  expect([hp(t, "g5"), t.mini("pc:Mira").sneakAt]).toEqual([[1], "4:0"]);

  // The end, and a long night.
  t.commit(byHand({ ids: ["g2", "g3", "g4", "g5"], kind: "hit", n: 10 }, t.scene, 0));
  expect(hp(t, "g2", "g3", "g4", "g5")).toEqual([0, 0, 0, 0]);
  t.commit(endFight(t.scene));
  t.commit(rested("Tam", "long", t.scene));
  expect([t.scene.board.combat, t.mini("pc:Tam").conds, t.acts.size]).toEqual([null, undefined, 0]);
});
