// One desk and what it says to phones. That many of them agree over a bad wire is tried by the simulated fight.
import { join } from "node:path";
import { expect, test } from "vitest";
import { assemble } from "../../../tools/data/files";
import type { Edition } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import { defaultState } from "../../core/board/empty";
import type { Bus, BusMessage, MessageHandler, MessageOf, SendErrorHandler } from "../../core/bus/types";
import { scores } from "../../rules/sheet.fixture";
import { createDesk } from "./desk";
import type { Sheets } from "./sheets";
import { libraryOf, weapon } from "./table.fixture";
import { nextTurn, startFight } from "./turns";
import type { Hero } from "./types";

const { hero, beast } = libraryOf(assemble(join(import.meta.dirname, "../../../content")));
const prepared = { cantrips: [], prepared: ["Hold Person", "Bless", "Shield", "Counterspell"], known: [] } as never;
const mace = weapon("Mace", "1d6", "bludgeoning", { cat: "simple" });
const party = (edition: Edition) => [
  hero("Tam", "Wizard", 5, { base: scores(8, 14, 14, 18, 10, 10), spells: prepared, weapons: [mace], edition }),
];

/** A desk whose dice fall as the test says, beside a goblin and a lich. */
function sit(isRead = true, edition: Edition = "one") {
  const heroes = new Map<string, Hero>(party(edition).map((one) => [one.ch.id, one]));
  const kinds = ["Goblin Warrior", "Lich"];
  const faces: number[] = [];
  const sent: BusMessage[] = [];
  const timers: { at: number; fn: () => void }[] = [];
  let now = 1_000_000;
  let handle: MessageHandler = () => {};
  let fail: SendErrorHandler = () => {};
  const bus = {
    role: "dm",
    joined: () => true,
    onBridgeError: (fn: SendErrorHandler) => {
      fail = fn;
      return () => {};
    },
    onLinkChange: () => () => {},
    onReconnect: () => () => {},
    on: (fn: MessageHandler) => {
      handle = fn;
      return () => {};
    },
    send: (msg: BusMessage) => {
      sent.push(msg);
      handle(msg, { local: true });
    },
  } as unknown as Bus;
  let read: (charId: string | null) => void = () => {};
  const sheets: Sheets = {
    heroes,
    beasts: new Map(kinds.map((name) => [name, beast(name)])),
    spell: () => null,
    want: () => {},
    saved: () => {},
    isFailed: () => false,
    isSettled: () => isRead,
    onRead: (fn) => {
      read = fn;
      return () => {};
    },
  };
  const board = defaultState();
  const place = (id: string, gx: number, more: object) => ({
    id,
    name: id,
    cells: 1 as const,
    color: "#888888",
    gx,
    gy: 0.5,
    ...more,
  });
  board.minis = [
    place("pc:Tam", 0.5, {}),
    place("goblin", 1.5, { monster: "Goblin Warrior", hp: 10, maxHp: 10, tag: 1 }),
    place("lich", 2.5, { monster: "Lich", hp: 100, maxHp: 100 }),
  ];
  const section = {
    local: () => null,
    value: () => null,
    save: () => {},
    ready: () => Promise.resolve(false),
    onChange: () => () => {},
  };
  const desk = createDesk({
    win: "laptop",
    bus,
    section: section as never,
    sheets,
    board,
    die: () => faces.shift() ?? expect.fail("no die is left"),
    now: () => now,
    after: (ms, fn) => {
      const timer = { at: now + ms, fn };
      timers.push(timer);
      return () => void timers.splice(timers.indexOf(timer), 1);
    },
    onChange: () => {},
  });
  const wait = async (ms: number) => {
    for (const end = now + ms; now < end; ) {
      now += 100;
      for (const timer of timers.filter(({ at }) => at <= now)) {
        timers.splice(timers.indexOf(timer), 1);
        timer.fn();
      }
      await null;
    }
  };
  const t = {
    desk,
    wait,
    dice: (...more: number[]) => void faces.push(...more),
    fail: (msg: BusMessage, why: string) => fail(msg.t, why, msg),
    hear: (msg: BusMessage) => handle(msg, { local: false, remote: true }),
    /** What went out of these types since the last call. */
    said: <T extends BusMessage["t"]>(...types: T[]) =>
      sent.splice(0).filter((msg) => types.includes(msg.t as T)) as Extract<BusMessage, { t: T }>[],
    sheet: (change: (ch: CharacterRecord) => void) => {
      const old = heroes.get("Tam")!;
      const ch = structuredClone(old.ch);
      change(ch);
      heroes.set("Tam", { ...old, ch, sheet: { ...old.sheet, hpCur: ch.hp.cur ?? old.sheet.hpMax } });
      read("Tam");
    },
    settle: () => {
      isRead = true;
      read("Tam");
    },
    request: (optId: string, more: Partial<MessageOf<"act:req">> = {}) => {
      const { slot } = heroes.get("Tam")!.options.find(({ id }) => id === optId)!;
      const msg = { t: "act:req" as const, id: `act:${optId}`, charId: "Tam", optId, slot, ...more };
      t.hear(structuredClone(msg));
      return msg;
    },
  };
  return t;
}

async function fight(first: string, isRead = true, edition: Edition = "one") {
  const t = sit(isRead, edition);
  t.desk.start();
  await t.wait(6000);
  const order = ["pc:Tam", "goblin", "lich"].map((miniId) => ({ miniId, init: miniId === first ? 20 : 5 }));
  expect(t.desk.commit(startFight(order, t.desk.scene(), 0))).toBe("");
  t.said();
  return t;
}

const strike = {
  roll: { atk: [{ total: 18, faces: [15] }], dmg: [{ total: 4, faces: [4] }], src: "digital" as const },
};

test("what needs the DM's word waits for it, unpaid; a request that comes again gets the same answer", async () => {
  const t = await fight("pc:Tam");
  t.dice(1);
  const asked = t.request("s:hold-person", { targets: ["lich"], upcast: 2 });
  // A lich is no humanoid for the spell's text alone to tell: it fails, and may use a legendary resistance.
  const [waiting] = t.desk.pending();
  expect(waiting!.needs).toMatchObject([{ what: "resisted", from: "dm" }]);
  expect([t.said("act:res"), t.desk.board.combat!.turn!.action]).toEqual([[], 1]);
  t.hear({ t: "act:cancel", id: asked.id, charId: "Mira" }); // it is not hers
  expect(t.desk.pending()).toHaveLength(1);
  t.desk.refuse(asked.id, "it is undead");
  const refused = { id: asked.id, state: "refused", reason: "it is undead" };
  expect([t.said("act:res"), t.desk.board.combat!.turn!.action]).toMatchObject([[refused], 1]);
  t.hear(structuredClone(asked));
  expect(t.said("act:res")).toMatchObject([refused]);

  // Withdrawn before it was ever heard, a request stays so.
  t.hear({ t: "act:cancel", id: "act:w:0", charId: "Tam" });
  t.request("w:0", { targets: ["goblin"], ...strike });
  expect(t.said("act:res").map(({ state }) => state)).toEqual(["cancelled", "cancelled"]);
  t.request("w:0", { id: "act:2", targets: ["goblin"], ...strike });
  expect([t.said("act:res")[0]!.state, t.desk.board.minis[1]!.hp, t.desk.board.combat!.turn!.action]).toEqual([
    "resolved",
    6,
    0,
  ]);

  // The DM takes the blow back, with the action.
  expect([t.desk.undo(), t.desk.board.minis[1]!.hp, t.desk.board.combat!.turn!.action]).toEqual(["", 10, 1]);
  expect(t.said("act:res")).toMatchObject([{ id: "act:2", applied: false, back: true }]);
  expect(t.desk.undo()).toBe("there is nothing that can be taken back");
});

test("the DM changes cover and advantage of the last blow, until the next act: the same dice count", async () => {
  const t = await fight("pc:Tam");
  const goblin = () => t.desk.board.minis[1]!.hp;
  const line = () => t.desk.ledger.steps.findLast(({ undone }) => !undone)!.text;
  const { id } = t.request("w:0", { targets: ["goblin"], ...strike });
  const heard = () => t.said("act:res").map((msg) => [msg.id, msg.state, msg.results[0]?.hit]);
  expect([heard(), goblin(), line()]).toEqual([
    [[id, "resolved", true]],
    6,
    "pc:Tam, Mace: 18 against AC 15 hits goblin, bludgeoning 4.",
  ]);
  expect([t.desk.anew(0, { cover: 5 }), heard(), goblin()]).toEqual(["", [[id, "resolved", false]], 10]);
  expect([line(), t.desk.board.combat!.turn!.action]).toEqual([
    "pc:Tam, Mace: 18 against AC 20 with cover misses goblin.",
    0,
  ]);
  t.dice(20, 5, 6); // a second d20: a critical hit throws its damage anew
  expect([t.desk.anew(0, { mode: "adv" }), goblin()]).toEqual(["", 0]);
  expect([t.desk.anew(0, { mode: "dis" }), goblin()]).toEqual(["", 10]); // 15 of the two again
  expect([t.desk.anew(0, { cover: 0 }), goblin()]).toEqual(["", 6]);
  t.said();
  const scimitar = beast("Goblin Warrior").options.find(({ id }) => id === "m:scimitar")!;
  t.desk.commit(nextTurn(t.desk.scene(), () => 1, 0));
  expect([heard(), t.desk.anew(0, { cover: 2 })]).toEqual([[[id, "applied", true]], "that blow is final"]);

  // A creature's hit is taken off the phone, unless its player has taken it.
  t.desk.commit(nextTurn(t.desk.scene(), () => 1, 0));
  t.dice(11, 3);
  t.desk.use({ by: "goblin", opt: scimitar, targets: ["pc:Tam"], area: null, how: { cover: 2 } });
  t.desk.withdraw(t.said("react:ask")[0]!.id);
  const [note] = t.said("hit:note");
  expect([note!.kind, line()]).toEqual([
    "hit",
    "goblin, Scimitar: 15 against AC 14 with cover hits pc:Tam, slashing 5.",
  ]);
  expect([t.desk.anew(0, { cover: 5 }), t.said("hit:note")]).toMatchObject([
    "",
    [{ id: note!.id, kind: "miss" }, { kind: "miss" }],
  ]);
});

test("cover helps with a Dexterity save: a player's by a lower DC, a creature's also afterwards", async () => {
  const t = await fight("lich");
  const { area, ...opt } = beast("Lich").options.find(({ name }) => /^Fireball/.test(name))!;
  const cast = (id: string, covers = {}) =>
    t.desk.use({ by: "lich", opt: { ...opt, slot: "free" }, targets: [id], area: null, covers });
  t.dice(15, ...Array(8).fill(1));
  const goblin = () => t.desk.board.minis[1]!.hp;
  expect([cast("goblin"), goblin(), t.desk.anew(0, { cover: 5 }), goblin()]).toEqual(["", 2, "", 6]);
  expect([t.desk.anew(0, { cover: 0 }), goblin()]).toEqual(["", 2]);

  t.dice(...Array(8).fill(1));
  expect(cast("pc:Tam", { "pc:Tam": 2 })).toBe("");
  expect(t.desk.ledger.prompts.at(-1)!.dc).toBe((opt.dc ?? 0) - 2);
});

test("nothing is judged before every sheet was read", async () => {
  const t = sit(false);
  t.desk.start();
  await t.wait(6000);
  t.request("w:0", { targets: ["goblin"], ...strike });
  expect(t.said("act:res")).toEqual([]);
  t.settle();
  expect(t.said("act:res")).toMatchObject([{ state: "refused", reason: "not your turn" }]);
});

test("a hit is told until it is taken, a reaction has its time, and lost concentration ends the spell", async () => {
  const t = await fight("goblin");
  const scimitar = beast("Goblin Warrior").options.find(({ id }) => id === "m:scimitar")!;
  const attack = () => t.desk.use({ by: "goblin", opt: scimitar, targets: ["pc:Tam"], area: null });
  t.sheet((ch) => Object.assign(ch, { concentration: "Bless" }));
  t.dice(15);
  expect([attack(), t.said("react:ask")]).toMatchObject([
    "",
    [{ charId: "Tam", options: ["s:shield"], waitMs: 20_000 }],
  ]);
  expect(attack()).not.toBe(""); // the action is spent
  t.dice(3);
  await t.wait(23_000);
  const [again, ended, note, ...rest] = t
    .said("react:ask", "act:res", "hit:note")
    .filter((msg, i, all) => msg.t !== all[i - 1]?.t);
  expect([again, ended, note]).toMatchObject([
    { t: "react:ask" },
    { state: "cancelled", id: again!.id },
    { n: 5, from: "Creature 1" },
  ]);
  expect(rest).toEqual([]);

  // "Not now", and later after all: the damage endangers the spell.
  const ack = (took: number) => t.hear({ t: "hit:ack", id: note!.id, charId: "Tam", took });
  ack(0);
  await t.wait(30_000);
  expect(t.said("hit:note")).toEqual([]);
  ack(5);
  const [ask] = t.said("roll:ask");
  expect(ask).toMatchObject({ kind: "concentration", charId: "Tam" });
  expect(ask).not.toHaveProperty("dc");
  t.dice(2);
  expect(t.desk.answerFor(ask!.id, null)).toBe("");
  expect(t.said("roll:ask-cancel", "mini:update")).toMatchObject([{ conc: false }, { why: "rolled" }]);
  expect(t.desk.answerFor(ask!.id, 20)).toBe("that is over already");
});

test("a hit that was taken is made good when the DM undoes it, with all that its fall ended", async () => {
  const t = await fight("goblin");
  const scimitar = beast("Goblin Warrior").options.find(({ id }) => id === "m:scimitar")!;
  t.sheet((ch) => Object.assign(ch, { concentration: "Bless" }));
  t.desk.commit({ board: [{ t: "mini:update", id: "lich", marks: ["Bless"], markBy: { Bless: "pc:Tam" } }] });
  const state = () => {
    const [tam, , lich] = t.desk.board.minis;
    return [tam!.hp, tam!.conds?.map(({ id }) => id) ?? [], tam!.concOn, lich!.marks ?? []];
  };
  const before = state();
  t.dice(15, 3);
  t.desk.use({ by: "goblin", opt: scimitar, targets: ["pc:Tam"], area: null });
  t.desk.withdraw(t.said("react:ask")[0]!.id);
  const ack = (id: string, took: number) => t.hear({ t: "hit:ack", id, charId: "Tam", took });
  const [hit] = t.said("hit:note");
  ack(hit!.id, 5);
  const [ask] = t.said("roll:ask");
  t.sheet((ch) => {
    Object.assign(ch.hp, { cur: 0, deathSaves: { s: 0, f: 3 } });
    delete ch.concentration;
  });
  expect(state()).toEqual([0, ["unconscious", "prone"], undefined, []]);

  expect([t.desk.undo(), t.desk.board.combat!.turn!.action]).toEqual(["pc:Tam gets 5 hit points back.", 1]);
  const [back] = t.said("hit:note");
  expect(back).toMatchObject({ kind: "heal", n: 5, undoes: hit!.id });
  await t.wait(6000); // the dead have it too
  expect(t.said("hit:note")).toMatchObject([{ id: back!.id }]);
  expect(t.desk.ledger.prompts.find(({ id }) => id === ask!.id)!.over).toBeDefined();
  ack(back!.id, 5);
  t.sheet((ch) => {
    Object.assign(ch.hp, { cur: null, deathSaves: { s: 0, f: 0 } });
    ch.concentration = "Bless";
  });
  expect(state()).toEqual(before);
  expect(t.desk.undo()).toBe("there is nothing that can be taken back");
  await t.wait(40_000);
  expect(t.said("hit:note")).toEqual([]);

  // One that misses is taken back on the phone as well, and one that is taken just then is made good all the same.
  t.dice(2);
  t.desk.use({ by: "goblin", opt: scimitar, targets: ["pc:Tam"], area: null });
  const [missed] = t.said("hit:note");
  expect([t.desk.undo(), t.said("hit:note")]).toMatchObject(["", [{ id: missed!.id, undoes: missed!.id }]]);
  t.dice(15, 3);
  t.desk.use({ by: "goblin", opt: scimitar, targets: ["pc:Tam"], area: null });
  t.desk.withdraw(t.said("react:ask")[0]!.id);
  const [late] = t.said("hit:note");
  expect([t.desk.undo(), t.said("hit:note")]).toMatchObject(["", [{ id: late!.id, kind: "miss" }]]);
  for (const _ of "twice") ack(late!.id, 5);
  expect(t.said("hit:note").filter(({ kind }) => kind === "heal")).toMatchObject([{ undoes: late!.id, n: 5 }]);
});

test("whom the DM leaves out of a spell suffers nothing, and nobody waits any more", async () => {
  const t = await fight("lich");
  const opt = beast("Lich").options.find(({ name }) => /^Fireball/.test(name))!;
  t.dice(...Array(12).fill(2));
  expect(t.desk.use({ by: "lich", opt, targets: ["pc:Tam"], area: { gx: 0.5, gy: 0.5, rot: 0 } })).toBe("");
  const [ask] = t.said("roll:ask");
  expect([ask?.ability, t.desk.withdraw(ask!.id)]).toEqual(["dex", ""]);
  expect(t.said("roll:ask-cancel", "hit:note")).toMatchObject([{ id: ask!.id, why: "cancel" }]);
  expect(t.desk.ledger.acts).toEqual([]);
});

test.each([
  ["one", "resisted", { resisted: false }],
  ["classic", "hit", { hit: true }], // by the DM's word
] as const)("a spell that was countered asks for no save any more, and ends: %s", async (edition, what, word) => {
  const t = await fight("lich", true, edition);
  const opt = beast("Lich").options.find(({ name }) => /^Fireball/.test(name))!;
  t.dice(...Array(12).fill(2));
  const targets = ["pc:Tam", "goblin"];
  t.desk.use({ by: "lich", opt: { ...opt, concentration: true }, targets, area: { gx: 0, gy: 0, rot: 0 } });
  expect(t.desk.board.minis[1]!.hp).toBe(0);
  const paid = structuredClone(t.desk.board.minis[2]!.uses);
  const [ask] = t.said("roll:ask");
  t.dice(1);
  const { id } = t.request("s:counterspell", { targets: ["lich"], upcast: 3 });
  expect(t.desk.pending().at(-1)).toMatchObject({ act: { id }, needs: [{ what, from: "dm" }] });
  t.desk.fill(id, 0, word);
  expect(t.said("roll:ask-cancel")).toMatchObject([{ id: ask!.id }]);
  const [, goblin, lich] = t.desk.board.minis;
  expect([t.desk.pending(), lich!.conc, lich!.hp, lich!.uses]).toEqual([[], undefined, 100, paid]);
  expect([goblin!.hp, goblin!.defeated]).toEqual([10, undefined]);
});

test("a player's spell is countered also when it is through, and by the 2024 rules its slot is back", async () => {
  const t = await fight("pc:Tam");
  t.dice(1);
  const { id } = t.request("s:hold-person", { targets: ["goblin"], upcast: 2 });
  const conds = () => t.desk.board.minis[1]!.conds?.map((entry) => entry.id) ?? [];
  expect(conds()).toEqual(["paralyzed"]);
  t.said();
  const opt = { id: "s:counterspell", name: "Counterspell", slot: "reaction", kind: "effect", range: null } as const;
  const counter = { ...opt, dmg: [], text: "" };
  expect(t.desk.use({ by: "lich", opt: counter, targets: ["pc:Tam"], area: null })).toBe("");
  t.desk.fill(t.desk.pending()[0]!.act.id, 0, { hit: true });
  expect([conds(), t.desk.board.combat!.turn!.action]).toEqual([[], 0]);
  expect(t.said("act:res")).toMatchObject([{ id, applied: false, back: true }]);
});

test("what a player rolls unasked is told, and initiative gives a place in the fight once", async () => {
  const t = await fight("goblin");
  const mini = { id: "pc:Mira", name: "Mira", cells: 1 as const, color: "#888888", gx: 5.5, gy: 0.5 };
  t.hear({ t: "mini:add", mini });
  const report = (kind: string, total: number, _mid: string) =>
    t.hear({ t: "roll:report", _mid, who: "Mira", owner: "Mira", expr: "1d20", total, rolls: [total], kind, note: "" });
  report("check", 14, "a");
  report("initiative", 12, "b");
  report("initiative", 19, "c");
  expect(t.desk.ledger.rolls.map(({ who, words }) => `${who} ${words}`)).toEqual([
    "Mira check: 14",
    "Mira initiative: 12",
    "Mira initiative: 19",
  ]);
  expect(t.desk.board.combat!.order.map(({ charId, init }) => `${charId ?? ""} ${init}`)).toEqual([
    " 20",
    "Mira 12",
    " 5",
    "Tam 5",
  ]);
});

test("whatever was dragged goes back to where it was taken up", async () => {
  const t = await fight("goblin");
  const move = (gx: number) => ({ t: "mini:move" as const, id: "lich", gx, gy: 0.5 });
  expect([t.desk.drag(move(4.5)), t.desk.drag(move(6.5))]).toEqual(["", ""]);
  t.desk.commit({ text: "The lich moves.", board: [move(7.5)] });
  expect([t.said("mini:move").map(({ gx }) => gx), t.desk.undo(), t.desk.board.minis[2]!.gx]).toEqual([
    [4.5, 6.5, 7.5],
    "",
    2.5,
  ]);
});

test("what got lost on the way to the table is sent again, and what it refused is not", async () => {
  const t = await fight("goblin");
  const before = structuredClone(t.desk.board);
  const mini = { id: "g2", name: "g2", cells: 1 as const, color: "#888888", gx: 5.5, gy: 0.5, tag: 2 };
  t.desk.commit({
    text: "One more, and hurt.",
    board: [
      { t: "mini:add", mini },
      { t: "mini:update", id: "goblin", hp: 3 },
    ],
  });
  const [added, hurt] = t.said("mini:add", "mini:update");
  t.fail(added!, "the board is full: 200 tokens are the most");
  t.fail(hurt!, "the table could not be reached");
  await t.wait(1500);
  expect(t.said("state:req")).toHaveLength(1);
  t.hear({ t: "state:full", s: before });
  expect(t.said("mini:add", "mini:update")).toMatchObject([{ id: "goblin", hp: 3 }]);
  expect(t.desk.board.minis.map(({ id, hp }) => `${id} ${hp}`)).toEqual(["pc:Tam 32", "goblin 3", "lich 100"]);
});
