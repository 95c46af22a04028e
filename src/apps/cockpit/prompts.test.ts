import { expect, test } from "vitest";
import type { MessageOf, RollAskKind } from "../../core/bus/types";
import { askRoll, callRest, tell } from "./ask";
import { due, end, hear, passOver, promptOf, rolledSeats, stale } from "./prompts";
import type { Hero, Prompt, Scene } from "./types";

const scene = (conc = true): Scene => ({
  board: { minis: [{ id: "pc:Tam", conc }], combat: null } as never,
  heroes: new Map([["Tam", { ch: { hp: { cur: 0 } }, sheet: { hpCur: 0 } } as Hero]]),
  beasts: new Map(),
  spell: () => null,
});
const ask = (kind: RollAskKind, now: number, charId = "Tam"): Prompt =>
  askRoll({ charId, kind, label: kind }, { dc: 10 }, now);
const report = (more: Partial<MessageOf<"roll:report">>): MessageOf<"roll:report"> => ({
  t: "roll:report",
  who: "Tam",
  owner: "Tam",
  expr: "1d20",
  total: 12,
  rolls: [12],
  kind: "save",
  note: "",
  ...more,
});

test("a prompt is found by its id, a rest by character and kind, and by nobody else's answer", () => {
  const [save, first] = [ask("save", 1), ask("initiative", 1)];
  const rest = callRest("long", ["Tam", "Mira"], 1);
  const list = [save, first, rest];
  const found = (msg: Parameters<typeof promptOf>[1]) => promptOf(list, msg)?.id;
  expect(found(report({ ask: save.id }))).toBe(save.id);
  expect(found(report({ ask: save.id, owner: "Mira" }))).toBeUndefined();
  expect(found(report({}))).toBeUndefined();
  expect(found(report({ kind: "initiative" }))).toBe(first.id); // rolled without the card
  const taken = { t: "rest:taken" as const, id: "rest:x", charId: "Mira" };
  expect([found({ ...taken, kind: "long" }), found({ ...taken, kind: "short" })]).toEqual([rest.id, undefined]);
  const { deed } = hear(rest, { ...taken, kind: "long" }, scene(), 2);
  const [left] = deed.prompts!;
  expect([left!.waits, due(left!, 0, 9000, true)]).toMatchObject([["Tam"], { charIds: ["Tam"] }]);
  expect(passOver(left!, "Tam", 3).prompts).toMatchObject([{ waits: [], over: { at: 3 } }]);
});

test("what waits goes out every five seconds, after half a minute seldom, and to whoever comes back; its end too", () => {
  const hit = tell({ charId: "Tam", kind: "hit", n: 5 }, 1000);
  const sent = (p: Prompt, sentAt: number, now: number, hello = false) => due(p, sentAt, now, hello)?.t;
  expect([sent(hit, 0, 1000), sent(hit, 1000, 5000), sent(hit, 1000, 6000)]).toEqual([
    "hit:note",
    undefined,
    "hit:note",
  ]);
  expect([sent(hit, 70_000, 90_000), sent(hit, 70_000, 90_000, true)]).toEqual([undefined, "hit:note"]);
  expect(sent(hit, 60_000, 90_000)).toBe("hit:note"); // the phone may have lost its answer without knowing
  expect(due(hit, 0, 1, true)).not.toBe(hit.msg);
  const { deed } = hear(ask("save", 1), report({ total: 9 }), scene(), 2);
  const ended = deed.prompts![0]!;
  expect([sent(ended, 5, 10), due(ended, 5, 10, true)]).toMatchObject([
    undefined,
    { t: "roll:ask-verdict", ok: false },
  ]);
});

test("rolls that nobody wants any more are withdrawn", () => {
  const list = [
    ask("death", 1),
    ask("death", 2),
    ask("initiative", 1),
    ask("initiative", 2),
    ask("concentration", 3),
    ask("save", 4),
  ];
  const kinds = (conc: boolean, hasEnded = false) =>
    stale(list, scene(conc), 10, hasEnded).map(({ msg, at }) => `${"kind" in msg && msg.kind} ${at}`);
  expect(kinds(true)).toEqual(["death 1", "initiative 1"]);
  expect(kinds(false, true)).toEqual(["death 1", "death 2", "initiative 1", "concentration 3"]);
  // The second fight of an evening takes nobody's roll from the first one.
  const again = [
    { ...ask("initiative", 1), total: 17 },
    { ...ask("initiative", 1, "Mira"), total: 9 },
    ask("initiative", 5),
  ];
  expect(rolledSeats(again)).toEqual([{ miniId: "pc:Mira", charId: "Mira", init: 9 }]);
});

test("the dead neither rest nor heal", () => {
  const list = [
    tell({ charId: "Tam", kind: "heal", n: 5 }, 1),
    tell({ charId: "Tam", kind: "hit", n: 5 }, 1), // its phone answers
    callRest("long", ["Tam", "Mira"], 1),
    callRest("long", ["Tam"], 1),
  ];
  const dead = scene();
  dead.heroes.get("Tam")!.ch.hp.deathSaves = { s: 0, f: 3 };
  expect([stale(list, scene(), 10), stale(list, dead, 10)]).toEqual([[], [list[0], list[3]]]);
});

test("a roll that nobody wants any more goes without a word", () => {
  const ended = (why: "cancel" | null) => end(ask("death", 1), why, scene(), 2).deed.prompts![0]!.over!.by;
  expect([ended("cancel"), ended(null)]).toMatchObject([{ why: "cancel" }, { t: "roll:ask-cancel" }]);
  expect(ended(null)).not.toHaveProperty("why");
});

test("whoever has not taken a rest is asked for the next one instead", () => {
  const [short, long] = [callRest("short", ["Tam"], 1), callRest("long", ["Tam", "Mira"], 2)];
  expect(stale([short, long], scene(), 10)).toEqual([short]);
});
