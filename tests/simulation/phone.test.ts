// One phone and its DM, word by word: what a bad wire brings once in many fights.
import { expect, test } from "vitest";
import type { Hero } from "../../src/apps/cockpit/types";
import { newTurn } from "../../src/combat/turn";
import type { Bus, BusMessage, MessageHandler, MessageOf, SendErrorHandler } from "../../src/core/bus/types";
import { heroSheet } from "../heroes";
import { openPhone, type Phone } from "./fight/phone";
import { chanceOf, makeClock } from "./time";

const sheet = heroSheet({ mix: "Wizard 5" });
const ch = { ...sheet.char, id: "Tam", hp: { ...sheet.char.hp, cur: 20 } };
const bolt = { id: "s:bolt", name: "Bolt", kind: "effect", range: null, dmg: [], text: "" } as const;
const spell = { level: 1, slots: [4, 3, 2], pools: [{ slots: [4, 3, 2], store: "slots" }], slot: true } as const;
const options = [
  { ...bolt, slot: "free", cost: spell },
  { ...bolt, id: "s:shield", slot: "reaction", cost: spell },
];
const hero = { ch, sheet, options } as unknown as Hero;

/** A phone whose every word the test hears, and which it tells whatever it likes. */
function sitDown() {
  const clock = makeClock();
  const texts = new Map<string, string>();
  let told: BusMessage[] = [];
  let hear = new Set<MessageHandler>();
  let fail: SendErrorHandler = () => {};
  let phone: Phone;
  const open = () => {
    hear = new Set();
    const bus = {
      send: (msg: BusMessage) => {
        told.push(structuredClone(msg));
        for (const fn of hear) fn(msg, { local: true });
      },
      on: (fn: MessageHandler) => hear.add(fn),
      onBridgeError: (fn: SendErrorHandler) => {
        const before = fail;
        fail = (...why) => {
          before(...why);
          fn(...why);
        };
      },
      onReconnect: () => {},
    } as unknown as Bus;
    const own = { isOpen: true };
    const later = (ms: number, fn: () => void) => clock.after(ms, () => own.isOpen && fn());
    phone = openPhone({
      hero,
      bus,
      texts,
      chance: chanceOf(1),
      now: clock.now,
      later,
      save: () => {},
      onResult: () => {},
    });
    return own;
  };
  let page = open();
  const say = (msg: object) => {
    for (const fn of [...hear]) fn({ charId: "Tam", ...msg } as never, { local: false });
  };
  const turn = (round: number) => {
    const order = [{ miniId: "pc:Tam", name: "Tam", init: 3 }];
    const combat = { active: true, round, turnIdx: 0, order, turn: newTurn({ id: "pc:Tam" }), rev: round };
    say({ t: "combat:set", combat });
  };
  say({ t: "mini:add", mini: { id: "pc:Tam", name: "Tam", gx: 0.5, gy: 0.5, cells: 1, color: "#888888" } });
  turn(1);
  return {
    say,
    turn,
    pass: clock.pass,
    deal: async () => {
      phone.deal();
      await clock.pass(0);
    },
    withdraw: () => phone.withdraw(),
    open: (id: string) => {
      const other = { ...structuredClone(ch), id };
      phone.open(other);
      return other;
    },
    /** Uses the slot; answers the request's id. */
    cast: async () => {
      phone.act(options[0] as never, [], null, 1);
      await clock.pass(0);
      return (told.findLast((msg) => msg.t === "act:req") as MessageOf<"act:req">).id;
    },
    fail: (why: string) => fail("act:req", why, told.findLast((msg) => msg.t === "act:req")!),
    reload: async (round = 1) => {
      page.isOpen = false;
      fail = () => {};
      page = open();
      say({ t: "mini:add", mini: { id: "pc:Tam", name: "Tam", gx: 0.5, gy: 0.5, cells: 1, color: "#888888" } });
      turn(round);
      await clock.pass(4000);
    },
    /** What it said since it was last asked. */
    heard: () => {
      const all = told.filter(({ t }) => t !== "hello").map((msg) => msg.t);
      told = [];
      return all;
    },
    hp: () => JSON.parse(texts.get("phone")!).hp as { cur: number; deathSaves?: object },
    spent: () => (JSON.parse(texts.get("phone") ?? '{"slots":[0]}').slots as number[])[0],
  };
}

const accepted = (id: string, state = "resolved") => ({ t: "act:res", id, state, kind: "effect", results: [] });

test("what the DM went ahead with is paid once, whatever was lost or withdrawn meanwhile", async () => {
  const t = sitDown();
  const first = await t.cast();
  await t.pass(6000);
  t.fail("it is not your turn"); // the repeat: the first copy was taken
  t.say(accepted(first));
  t.fail("it is not your turn");
  t.say(accepted(first, "applied"));
  expect(t.spent()).toBe(1);

  const second = await t.cast();
  t.withdraw();
  await t.pass(4000);
  t.say(accepted(second));
  expect(t.spent()).toBe(2);

  const many: string[] = [];
  for (let i = 0; i < 14; i++) many.push(await t.cast());
  t.say(accepted(many[0]!));
  expect(t.spent()).toBe(3);
});

test("a request outlives the page; in a later turn it is only asked after", async () => {
  const t = sitDown();
  const id = await t.cast();
  t.heard();
  await t.reload();
  expect(t.heard()).toEqual(["act:req"]);
  await t.reload(2);
  expect(t.heard()).toEqual(["act:cancel"]);
  t.say({ t: "hello", role: "dm" });
  expect(t.heard()).toEqual(["act:cancel"]);
  t.say(accepted(id));
  t.say({ t: "hello", role: "dm" });
  expect([t.heard(), t.spent()]).toEqual([[], 1]);
});

test("a prompt that comes again gets the same answer, also after a reload", async () => {
  const t = sitDown();
  const hit = { t: "hit:note", id: "hit:1", kind: "hit", n: 3 };
  t.say(hit);
  await t.deal();
  expect(t.heard()).toEqual(["hit:ack"]);
  t.say(hit);
  await t.reload();
  t.say(hit);
  expect(t.heard()).toEqual(["hit:ack", "hit:ack"]);

  const ask = { t: "react:ask", id: "react:1", trigger: "hit", from: "g1", options: ["s:shield"], waitMs: 9000 };
  t.say(ask);
  await t.pass(0);
  await t.deal();
  await t.reload();
  t.say(ask);
  expect([t.heard(), t.spent()]).toEqual([["react:ans", "react:ans"], 0]);
  t.say(accepted("react:1"));
  t.say(accepted("react:1", "applied"));
  expect(t.spent()).toBe(1);
});

test("a hit that the DM takes back is given back by itself, once; a phone that does not remember it has a card", async () => {
  const t = sitDown();
  const hit = (n: number) => t.say({ t: "hit:note", id: `hit:${n}`, kind: "hit", n });
  const back = (n: number) => t.say({ t: "hit:note", id: `back:${n}`, kind: "heal", n: 20, undoes: `hit:${n}` });
  hit(999);
  await t.deal();
  expect(t.hp()).toMatchObject({ cur: 0, deathSaves: { f: 3 } });
  await t.reload();
  t.open("Rook");
  back(999);
  expect([t.heard(), t.hp().cur]).toEqual([["hit:ack"], 0]);
  t.open("Tam");
  back(999);
  expect([t.heard(), t.hp()]).toMatchObject([["hit:ack", "hit:ack"], { cur: 20 }]);

  back(1);
  expect([t.heard(), t.hp().cur]).toEqual([[], 20]);
  await t.deal();
  expect([t.heard(), t.hp().cur]).toEqual([["hit:ack"], 40]);

  // Taken back before it was taken, or before it came at all.
  hit(2);
  for (const n of [2, 3]) t.say({ t: "hit:note", id: `hit:${n}`, kind: "miss", n: 0, undoes: `hit:${n}` });
  hit(3);
  await t.deal();
  expect([t.heard(), t.hp().cur]).toEqual([[], 40]);
});

test("a reaction is its character's alone", async () => {
  const t = sitDown();
  const ask = { t: "react:ask", trigger: "hit", from: "g1", options: ["s:shield"], waitMs: 9000 };
  t.say({ ...ask, id: "react:1" });
  await t.pass(0);
  await t.deal();
  t.say({ ...ask, id: "react:2" });
  t.heard();
  const rook = t.open("Rook");
  await t.deal(); // nothing is up
  t.say(accepted("react:1"));
  expect([t.heard(), t.spent(), rook.slots[0]]).toEqual([[], 0, 0]);
  t.open("Tam");
  t.say(accepted("react:1")); // as the DM's window says again to whoever comes
  expect(t.spent()).toBe(1);
});
