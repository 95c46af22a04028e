// The fight that a group without a DM keeps on one phone, and the rules of its turns. Nothing of it reaches a character or a
// table. The rules are pure; the one fight in memory is stored whole after every change.
import { isRecord } from "../../../character/values";
import { stepOrder } from "../../../combat/order";
import { die } from "../../../core/chance";
import { CONDITION_TEXT, type ConditionName } from "../../../core/conditions";
import { asText } from "../../../core/read";
import { writeKey } from "../app/device";
import { int, loadJson } from "./common";

/** A stored fight. */
export interface KitEncounter {
  round: number; // 1 or more
  turn: string | null; // id of the entry whose turn it is; null before the first
  entries: KitEntry[]; // in the order added
}

/** One of those who fight. In the rules data a KitEntry is a line of starting equipment. */
export interface KitEntry {
  id: string; // at most 40 characters
  name: string; // at most 60 characters
  kind: "pc" | "monster" | "other";
  init: number | null; // initiative; null before it is rolled
  initBonus: number; // its bonus, which also breaks ties
  hp: number; // 0 to `maxHp`
  maxHp: number; // 0: hit points are not tracked
  ac: number | null;
  conds: ConditionName[]; // in the order set, each once
  mon?: string; // a monster's name in the bestiary, at most 80 characters
  charId?: string; // the character it was made from; each joins once
}

const UNTRACKED_MAX = 9999; // hit points of an entry without a maximum

const newId = () => `k${Date.now().toString(36)}${(die(1_000_000) - 1).toString(36)}`;

const wholeOrNone = (value: unknown) =>
  typeof value === "number" && Number.isFinite(value) ? Math.round(value) : null;

const isCondition = (id: unknown): id is ConditionName => typeof id === "string" && Object.hasOwn(CONDITION_TEXT, id);

/** Builds a clean entry from anything, with an id of its own when it has none; null for what is no record. */
export function normEntry(x: unknown): KitEntry | null {
  if (!isRecord(x)) return null;
  const maxHp = Math.max(0, int(x.maxHp, 0));
  const entry: KitEntry = {
    id: (typeof x.id === "string" && x.id.slice(0, 40)) || newId(),
    name: asText(x.name).slice(0, 60) || "Unnamed",
    kind: x.kind === "pc" || x.kind === "monster" ? x.kind : "other",
    init: wholeOrNone(x.init),
    initBonus: int(x.initBonus, 0),
    hp: Math.min(maxHp || UNTRACKED_MAX, Math.max(0, int(x.hp, maxHp))),
    maxHp,
    ac: wholeOrNone(x.ac),
    conds: [...new Set(Array.isArray(x.conds) ? x.conds.filter(isCondition) : [])],
  };
  if (typeof x.mon === "string" && x.mon) entry.mon = x.mon.slice(0, 80);
  if (typeof x.charId === "string" && x.charId) entry.charId = x.charId;
  return entry;
}

/** Builds a clean fight from anything; an empty one when there is nothing to read. */
export function normEnc(x: unknown): KitEncounter {
  if (!isRecord(x)) return { round: 1, turn: null, entries: [] };
  const entries = (Array.isArray(x.entries) ? x.entries : []).flatMap((one) => normEntry(one) ?? []);
  const turn = entries.find(({ id }) => id === x.turn)?.id ?? null;
  return { round: Math.max(1, int(x.round, 1)), turn, entries };
}

// ---------------------------------------------------------------- turns

/** Everyone in order: by initiative, bonus, and who came first. Without an initiative they come last. */
export function sorted(fight: KitEncounter): KitEntry[] {
  const place = ({ init }: KitEntry) => init ?? -Infinity;
  // Two without an initiative are level, though their difference is no number.
  return [...fight.entries].sort((a, b) => place(b) - place(a) || b.initBonus - a.initBonus);
}

/** Whether turns pass someone over: only a monster, at 0 of tracked hit points. */
export function isDown(e: KitEntry): boolean {
  return e.kind === "monster" && e.maxHp > 0 && e.hp === 0;
}

/** What came of a step. */
export interface TurnStep {
  moved: boolean;
  say: string; // to tell the player, "" for nothing
}

/** Gives the turn to the next (1) or the one before (-1), and counts the rounds. The first step starts the fight. */
export function step(fight: KitEncounter, dir: 1 | -1): TurnStep {
  const order = sorted(fight);
  const first = order.find((e) => !isDown(e));
  if (!order.length) return { moved: false, say: "" };
  if (!first) return { moved: false, say: "everyone in the fight is down" };
  const at = order.findIndex(({ id }) => id === fight.turn);
  if (at < 0) {
    if (dir < 0) return { moved: false, say: "" };
    fight.turn = first.id;
    const isUnrolled = order.some(({ init }) => init === null);
    return { moved: true, say: isUnrolled ? "some have no initiative yet - they go last" : "" };
  }
  const next = stepOrder({ at, round: fight.round }, dir, order.length, (i) => isDown(order[i]!));
  Object.assign(fight, { round: next.round, turn: order[next.at]!.id });
  return { moved: true, say: "" };
}

/** Takes someone out of the fight; the turn passes on, in the same round. The Pack has a `removeEntry` of its own. */
export function removeEntry(fight: KitEncounter, id: string): void {
  const order = sorted(fight);
  const at = order.findIndex((e) => e.id === id);
  if (at < 0) return;
  fight.entries = fight.entries.filter((e) => e.id !== id);
  if (fight.turn === id) {
    const next = [...order.slice(at + 1), ...order.slice(0, at)].find((e) => !isDown(e));
    fight.turn = next?.id ?? null;
  }
  if (!fight.entries.length) Object.assign(fight, normEnc(null));
}

// ---------------------------------------------------------------- the fight in memory

/** The fight on this device. Change it in place, then `commit`. */
export let enc: KitEncounter = normEnc(loadJson("jwp_encounter"));

let paint: (fresh: ReadonlySet<string>) => void = () => {};
let fresh = new Set<string>(); // joined since the last painting

/** Reads the stored fight again. */
export function loadEnc(): void {
  enc = normEnc(loadJson("jwp_encounter"));
}

/** Stores the fight and draws the tracker again. */
export function commit(): void {
  writeKey("jwp_encounter", JSON.stringify(enc)); // a full device still runs the fight, until the page closes
  const joined = fresh;
  fresh = new Set();
  paint(joined);
}

/** Adds entries at the end, which the tracker lets slide in, and commits. */
export function join(entries: readonly KitEntry[]): void {
  enc.entries.push(...entries);
  for (const { id } of entries) fresh.add(id);
  commit();
}

/** The tracker hands in how it is drawn; `fresh` are the ids that joined since the last time. */
export function onCommit(draw: (fresh: ReadonlySet<string>) => void): void {
  paint = draw;
}
