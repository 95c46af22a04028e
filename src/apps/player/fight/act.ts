// What a joined phone asks of the DM's window in a fight. A request is sent again under its id until it is answered; what it
// costs leaves the character's sheet only when the DM's window goes ahead with it, and only once.

import type { Option } from "../../../combat/options";
import type { AreaPose } from "../../../combat/range";
import { myTurn } from "../../../combat/seat";
import { turnKey } from "../../../combat/sneak";
import type { UseCost } from "../../../combat/turn";
import type { PixelPoint } from "../../../core/board/types";
import { NOT_JOINED, STOPPED, UNREACHED } from "../../../core/bus/bridge/outgoing";
import type { ActResult, MessageOf } from "../../../core/bus/types";
import { board, bus, char, onBoard, onBus, onChar } from "../app/app";
import { noteOpen } from "../app/edit";
import { toast } from "../app/sheets";
import { settleCost } from "./act/spend";
import { outcomeText } from "./act/words";
import { newActId } from "./actid";
import { rollFor } from "./actroll";
import { type AimPick, moveSettled } from "./aim";
import { hasFields, keptList } from "./kept";

/** A request as it is sent. */
export type ActMessage = MessageOf<"act:req" | "turn:end">;

/** Where a request stands. The first two are unanswered, "refused" and "applied" are final; a cancelled one may yet be accepted. */
export type ActState = "sent" | "waiting" | "cancelled" | "refused" | "resolved" | "applied";

/** One request as the phone keeps it. */
export interface ActRecord {
  id: string; // of the message, from `newActId` of actid
  msg: ActMessage; // as built; every copy sent is a fresh one
  opt: Option | null; // what is done; null for a move, an undo and the end of a turn
  cost: UseCost; // what it takes, with the slot and the hit points chosen
  name: string; // first words of its line
  state: ActState; // where it stands
  text: string; // its line on the Fight tab
  results: ActResult[]; // from the answer
  kind: string; // from the answer, "" before
  added?: number[]; // to each damage roll by the character's state, as it was at the first answer
  turn: string; // the fight and its turn when it was first sent
  sentAt: number; // when its timers were last started, ms since the epoch
  at: number; // when its line last changed
  copies: number; // sent and not reported lost; while there are any, a lost one refuses nothing
  stale: boolean; // given up after 20 s; the player may try again
  cancelling: boolean; // its withdrawal is out, and the DM's window has not said what became of it
  why: string; // why this phone withdrew it without being told to; "" when the player did
  old: boolean; // finished before the character's turn began
}

const LISTED = 12; // requests, unless more are unanswered

const WAIT_MS = 3000; // until the player reads that the DM is awaited
const REPEAT_MS = 5000;
const GIVE_UP_MS = 20_000;

/** This phone's requests, oldest first, at most 12: finished ones go first. Unanswered ones outlive a reload. Changed in place. */
export const requests: ActRecord[] = [];

let owner = ""; // id of the character that they are of
const kept = keptList<ActRecord>("acts", 40, hasFields("msg", "cost"));

/** Whether a request waits for its answer. */
export const isUnanswered = ({ state }: ActRecord): boolean => state === "sent" || state === "waiting";

/** Whether the DM's window may still say that it went ahead, so that the character has to pay. */
const isOpen = (r: ActRecord) => isUnanswered(r) || r.cancelling;

const listeners = new Set<() => void>();

/** Calls `fn` after every change of a request. Answers the function that ends it. */
export function onRequests(fn: () => void): () => void {
  listeners.add(fn);
  return () => {
    listeners.delete(fn);
  };
}

function changed(): void {
  if (owner) kept.write(owner, requests.filter(isOpen));
  for (const fn of [...listeners]) fn();
}

function say(r: ActRecord, text: string): void {
  r.text = text;
  r.at = Date.now();
}

const find = (id: unknown) => requests.find((one) => one.id === id);

// ---------------------------------------------------------------- turns

/** The running turn, told from the same one of another fight. */
function turnNow(): string {
  const { combat } = board;
  const seats = combat?.order.map(({ miniId, name, init }) => `${miniId ?? name} ${init}`) ?? [];
  return combat?.active ? `${turnKey(combat)} ${seats}` : "";
}

let undoMark = ""; // the turn in which the last move can be taken back
let wasFighting = false;
let lastOwn = ""; // the last turn of the character

/** A new fight begins with an empty list, and a new turn puts aside what came before. */
function followFight(): void {
  const isFighting = board.combat?.active === true;
  const isNew = isFighting && !wasFighting;
  wasFighting = isFighting;
  const turn = myTurn(board.combat, char) ? turnKey(board.combat) : lastOwn;
  const isNext = turn !== lastOwn;
  lastOwn = turn;
  const kept = isNew ? requests.filter(isOpen) : [...requests];
  const finished = kept.filter((r) => !isUnanswered(r) && !r.old);
  if (!(isNew || isNext) || (!finished.length && kept.length === requests.length)) return;
  for (const r of finished) r.old = true;
  requests.splice(0, requests.length, ...kept);
  changed();
}

// ---------------------------------------------------------------- sending

interface Timers {
  wait?: ReturnType<typeof setTimeout>;
  again?: ReturnType<typeof setInterval>;
}
const timers = new Map<string, Timers>();

function stop({ id }: ActRecord): void {
  const { wait, again } = timers.get(id) ?? {};
  clearTimeout(wait);
  clearInterval(again);
  timers.delete(id);
}

/** Sends one more copy, or of a withdrawn request its withdrawal. */
function copyOut(r: ActRecord): void {
  const { id, charId } = r.msg;
  if (r.cancelling) {
    bus.send({ t: "act:cancel", id, charId });
    return;
  }
  r.copies++;
  bus.send(structuredClone(r.msg));
}

/** Sends a request from the start: again every 5 s, and for 20 s. */
function start(r: ActRecord): void {
  stop(r);
  Object.assign(r, { state: "sent", stale: false, sentAt: Date.now() });
  say(r, `${r.name} - sent to the DM`);
  const wait = setTimeout(() => {
    if (r.state !== "sent" || r.cancelling) return;
    r.state = "waiting";
    say(r, `${r.name} - waiting for the DM`);
    changed();
  }, WAIT_MS);
  const repeat = () => {
    if (Date.now() - r.sentAt < GIVE_UP_MS - REPEAT_MS / 2) {
      copyOut(r);
      return;
    }
    stop(r);
    r.stale = true;
    say(r, `${r.name} - the DM screen hasn't answered`);
    changed();
  };
  timers.set(r.id, { wait, again: setInterval(repeat, REPEAT_MS) });
  copyOut(r);
}

/** Sends a request that is built already, and keeps it. */
export function send(msg: ActMessage, meta: { opt?: Option; cost?: UseCost; name?: string } = {}): ActRecord {
  if (msg.t !== "act:req" || msg.optId !== "undo-move") undoMark = ""; // whatever follows a move keeps it
  const { opt = null, cost = {}, name = "Request" } = meta;
  const { id } = msg;
  const now = Date.now();
  const stand = { state: "sent" as const, text: "", results: [], kind: "", turn: turnNow(), sentAt: now, at: now };
  const flags = { copies: 0, stale: false, cancelling: false, why: "", old: false };
  const r: ActRecord = { id, msg, opt, cost, name, ...stand, ...flags };
  requests.push(r);
  while (requests.length > LISTED) {
    const finished = requests.findIndex((one) => !isOpen(one));
    if (finished < 0) break;
    requests.splice(finished, 1);
  }
  start(r);
  changed();
  return r;
}

/** Sends an unanswered request again, from the start. */
export function retry(r: ActRecord): void {
  if (!isUnanswered(r) || r.cancelling) return;
  start(r);
  changed();
}

/** Withdraws an unanswered request. When the DM's window went ahead all the same, its answer still counts. */
export function withdraw(r: ActRecord): void {
  if (!isUnanswered(r) || r.cancelling) return;
  say(r, `${r.name} - cancelling…`);
  takeBack(r, "");
}

/** Asks to drop a request, and takes it for dropped when nobody answers. The question goes out again until somebody does. */
function takeBack(r: ActRecord, why: string): void {
  stop(r);
  Object.assign(r, { cancelling: true, stale: false, why });
  const wait = setTimeout(() => {
    if (!r.cancelling || !isUnanswered(r)) return;
    dropped(r);
    changed();
  }, WAIT_MS);
  timers.set(r.id, { wait });
  copyOut(r);
  changed();
}

function dropped(r: ActRecord): void {
  r.state = r.why ? "refused" : "cancelled";
  say(r, r.why ? `${r.name} - refused: ${r.why}` : `${r.name} - cancelled`);
}

/** Sends what is open once more. What was meant for a turn that is over is only asked after, so that it does not come late. */
function resend(sendOn: (r: ActRecord) => void = copyOut): void {
  for (const r of requests.filter(isOpen)) {
    if (r.cancelling) copyOut(r);
    else if (r.turn === turnNow()) sendOn(r);
    else takeBack(r, "that turn is over");
  }
}

/** A copy that did not leave, for the reasons that the bus gives. */
function lost(id: string, why: string): void {
  const r = find(id);
  if (!r || why === UNREACHED) return; // it may have come through, and only its answer is lost
  r.copies--;
  if (!isUnanswered(r) || r.cancelling) return;
  if (r.copies < 1) {
    stop(r);
    r.state = "refused";
    say(r, `${r.name} - refused: ${why}`);
    changed();
  } else if (why !== STOPPED && why !== NOT_JOINED && !why.startsWith("the table did not accept it")) {
    // The table takes no more copies: an earlier one may have been answered.
    takeBack(r, why);
  }
}

// ---------------------------------------------------------------- answers

function hear(answer: MessageOf<"act:res">): void {
  const r = find(answer.id);
  if (!r || answer.charId !== char?.id || !(isOpen(r) || r.state === "resolved")) return;
  stop(r);
  const isLate = r.cancelling && !r.why;
  const { state } = answer;
  r.cancelling = false;
  if (state === "cancelled") dropped(r);
  else if (state === "refused") {
    r.state = state;
    say(r, `${r.name} - the DM refused it: ${answer.reason || "no reason given"}`);
  } else if (state === "resolved" || state === "applied") {
    settleCost(answer, r.cost, r.opt);
    const { kind = "" } = answer;
    const results = Array.isArray(answer.results) ? answer.results : [];
    Object.assign(r, { state, kind, results });
    say(r, outcomeText(r, { ...answer, results }));
    if (kind === "move") undoMark = answer.undo === true ? turnKey(board.combat) : "";
    if (kind === "undo-move") undoMark = "";
  }
  if (isLate && r.state !== "cancelled") r.text += " (too late to cancel)";
  if (r.msg.t === "act:req" && r.msg.slot === "move") {
    if (r.state === "refused") toast(r.text, "warn"); // the player looks at the board
    moveSettled();
  }
  changed();
}

// ---------------------------------------------------------------- what is asked

/** The fields that every request has; null while no character is open. */
const begin = () => (char?.id ? { id: newActId(), charId: char.id } : null);

/**
 * Rolls what an option rolls and asks for it. `level` is the spell slot's, 0 for none. Null when nothing was sent: no
 * character is open, or the player closed the dice, which it says.
 */
export async function act(
  opt: Option,
  cost: UseCost,
  picks: readonly AimPick[],
  area: AreaPose | null,
  level = 0,
): Promise<ActRecord | null> {
  const begun = begin();
  if (!begun) return null;
  const isSame = noteOpen();
  const rolled = await rollFor(opt, picks);
  if (!isSame()) return null;
  if (rolled.did === "cancelled") {
    if (!rolled.told) toast("not rolled - nothing was sent");
    return null;
  }
  const msg: ActMessage = {
    t: "act:req",
    ...begun,
    optId: opt.id,
    slot: opt.slot,
    ...(picks.length > 0 && { targets: picks.map(({ id }) => id) }),
    ...(area && { area: { gx: area.gx, gy: area.gy, rot: area.rot || 0 } }),
    ...(rolled.did === "rolled" && { roll: rolled.roll }),
    ...(level > 0 && { upcast: level }),
    ...(opt.readied && { ready: true as const }),
  };
  const pool = rolled.did === "rolled" ? rolled.pool : undefined;
  // A pool is spent by the hit points that it gives.
  const taken = pool === undefined ? cost : { ...cost, res: cost.res ?? opt.poolRes?.res, n: pool };
  return send(msg, { opt, cost: taken, name: opt.name });
}

/** Asks for a move to a tapped point, in squares. */
export function sendMove(to: PixelPoint, difficult: boolean): ActRecord | null {
  const begun = begin();
  const move = { to: { x: to.x, y: to.y }, difficult };
  return begun && send({ t: "act:req", ...begun, optId: "move", slot: "move", move }, { name: "Move" });
}

/** Whether the last move can still be taken back. */
export function moveUndoable(): boolean {
  return undoMark !== "" && undoMark === turnKey(board.combat) && myTurn(board.combat, char);
}

/** Asks to take the last move back. */
export function sendUndoMove(): ActRecord | null {
  const begun = moveUndoable() ? begin() : null;
  if (!begun) return null;
  undoMark = "";
  return send({ t: "act:req", ...begun, optId: "undo-move", slot: "move" }, { name: "Undo move" });
}

/** What takes the last move back, to be offered on a button; null while there is nothing to take back. */
export function undoChoice(): (() => void) | null {
  return moveUndoable() ? () => void sendUndoMove() : null;
}

/** Ends the character's turn. */
export function endTurn(): ActRecord | null {
  const begun = begin();
  return begun && send({ t: "turn:end", ...begun }, { name: "End my turn" });
}

// ---------------------------------------------------------------- the page

/** Takes up what the device keeps of the open character. */
function takeUp(): void {
  const id = char?.id;
  if (!id || id === owner) return;
  for (const r of requests) stop(r);
  owner = id;
  undoMark = "";
  requests.splice(0, requests.length, ...kept.read(id));
  if (requests.length) whenBoardStands(() => resend(start));
  for (const fn of [...listeners]) fn();
}

/** Whose turn it is the phone knows with the whole board. Where none comes, no fight is on. */
function whenBoardStands(then: () => void): void {
  if (board.combat) {
    then();
    return;
  }
  const go = () => {
    clearTimeout(patience);
    end();
    then();
  };
  const patience = setTimeout(go, GIVE_UP_MS);
  const end = onBoard((_, msg) => {
    if (board.combat || msg.t === "state:full") go();
  });
}

let isListening = false;

/**
 * Begins to listen for answers, once. Whenever a DM's window opens, the link comes back or the page was reloaded, every
 * unanswered request goes out once more. The reaction card and the Fight tab both call it.
 */
export function initActs(): void {
  if (isListening) return;
  isListening = true;
  onBus((msg, { local }) => {
    if (msg.t === "act:res") hear(msg);
    else if (msg.t === "hello" && msg.role === "dm" && !local) resend();
  });
  bus.onReconnect(() => resend());
  bus.onBridgeError((type, why, msg) => {
    if (type === "act:req" || type === "turn:end") lost((msg as ActMessage).id, why);
  });
  onBoard(followFight);
  onChar(takeUp);
  followFight();
  takeUp();
}
