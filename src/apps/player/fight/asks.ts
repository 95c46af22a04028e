// The card on which a player makes a roll that the DM asks for. It never shows a DC, and it goes only when the roll is made
// or no longer wanted.

import { myTurn } from "../../../combat/seat";
import { phoneDeathStale } from "../../../combat/sneak";
import type { BusMessage, MessageOf, RollAskKind } from "../../../core/bus/types";
import { floorDamage, type RollResult, remark, rollAsk, rollLine, rollNote } from "../../../core/dice/rolls";
import { button, el, h, hint } from "../../../core/elements";
import { cancelOpen } from "../../../core/physdice";
import { buzz } from "../../../feel/feel";
import { loadSheet } from "../../../rules/sheet";
import { board, bus, char, onBoard, onBus, onChar } from "../app/app";
import { onChange, want } from "../app/arbiter";
import { toast } from "../app/sheets";
import { applyDeathSave } from "../play/hp";
import { markDie } from "../rolls/modes";
import { report } from "../rolls/report";
import { answerAgain, keepAnswer } from "./answers";
import { askExpr, askTitle, cleanAsk, type RollAsk, resultMs } from "./asks/ask";
import { callCard, callChip } from "./callcard";
import { cancelText, verdictText } from "./hitnote";

type Roll = ReturnType<typeof askExpr>;

/** Rolls that Bless and Bane change. */
const MARKED: readonly RollAskKind[] = ["attack", "save", "concentration"];

let queue: RollAsk[] = []; // for any character of this device, oldest first
let rolling: RollAsk | null = null; // its dice may be waited for
let result: { ask: RollAsk; res: RollResult } | null = null; // just rolled, on show
let closing: ReturnType<typeof setTimeout> | undefined; // of the result
let isAside = false; // put away behind the chip
let paints = 0; // tells an answer of the sheet for an older drawing
let read: { id: string; roll: Roll } | null = null; // what the sheet said last
const verdicts = new Map<string, boolean>(); // by request: saved, or concentration kept
const announced = new Set<string>(); // requests that the phone has buzzed for

const card = callCard();
const chip = callChip("asked", () => {
  isAside = false;
  paint();
});

const isOpenChar = ({ charId }: RollAsk) => charId === char?.id;
const isIdle = () => !rolling && !result;

/** A request is over. Its answer, if there was one, is kept already. */
function forget({ id, charId }: Pick<RollAsk, "id" | "charId">): void {
  keepAnswer(charId, id, null);
  queue = queue.filter((one) => one.id !== id);
}

/** Drops death saves that are not being rolled; true when one went. */
function dropDeaths(which: (ask: RollAsk) => boolean): boolean {
  const gone = queue.filter((ask) => ask.kind === "death" && ask !== rolling && which(ask));
  for (const ask of gone) forget(ask);
  return gone.length > 0;
}

// ---------------------------------------------------------------- messages

function hear(msg: BusMessage, { local }: { local: boolean }): void {
  if (local && msg.t === "roll:report") keepReport(msg);
  else if (msg.t === "roll:ask") take(msg);
  else if (msg.t === "roll:ask-verdict" && typeof msg.ok === "boolean") {
    verdicts.set(msg.id, msg.ok);
    if (result?.ask.id !== msg.id || rolling) return;
    armResult();
    paint();
  } else if (msg.t === "roll:ask-cancel") withdrawn(msg);
}

/** Notes what a request was answered with. Initiative rolled elsewhere in the app answers the request for it too. */
function keepReport(msg: MessageOf<"roll:report">): void {
  const charId = msg.owner ?? "";
  if (msg.ask) keepAnswer(charId, msg.ask, msg);
  else if (msg.kind === "initiative") {
    const asked = queue.filter((ask) => ask.kind === "initiative" && ask.charId === charId);
    for (const ask of asked) {
      keepAnswer(charId, ask.id, { ...msg, ask: ask.id });
      forget(ask);
    }
    if (asked.length && isIdle()) paint();
  }
}

function take(msg: MessageOf<"roll:ask">): void {
  const ask = cleanAsk(msg);
  if (!ask || queue.some(({ id }) => id === ask.id) || answerAgain(ask.charId, ask.id)) return;
  if (phoneDeathStale(ask, char)) {
    forget(ask);
    return;
  }
  if (ask.kind === "death") dropDeaths(({ charId }) => charId === ask.charId);
  queue.push(ask);
  if (rolling) return;
  if (result && isOpenChar(ask)) closeResult();
  else if (!result) paint();
}

function withdrawn({ id, charId, why }: MessageOf<"roll:ask-cancel">): void {
  const ask = queue.find((one) => one.id === id);
  if (ask && why) toast(cancelText(why, askTitle(ask)), "warn");
  forget({ id, charId });
  if (ask && ask === rolling) cancelOpen();
  else if (ask && !result) paint();
}

// ---------------------------------------------------------------- the card

function paint(): void {
  paints++;
  const waiting = queue.filter(isOpenChar);
  const shown = result?.ask ?? waiting[0];
  if (!shown) isAside = false;
  const isShown = !!shown && (!!result || !isAside);
  const hasScreen = want("ask", isShown);
  const n = waiting.length;
  const asks = isAside && !result && n > 0;
  const words = n > 1 ? `Roll requested (${n})` : "Roll requested";
  chip(asks ? words : "", `The DM asked for ${n > 1 ? `${n} rolls` : "a roll"} - open`);
  if (shown && asks) announce(shown);
  if (!shown || !isShown || !hasScreen) card.hide();
  else if (result) showResult(result);
  else void showRequest(shown, n);
}

function announce({ id }: RollAsk): void {
  if (announced.has(id)) return;
  announced.add(id);
  buzz(120); // the DM waits
}

const numbers = (before: string, figure: string | number, after = "") =>
  h("p", null, [before, el("span", "num", figure), after]);

async function showRequest(ask: RollAsk, n: number): Promise<void> {
  const own = paints;
  announce(ask);
  drawRequest(ask, n, read?.id === ask.id ? read.roll : undefined);
  const roll = await rollOf(ask);
  if (own !== paints) return;
  const isNews = read?.id !== ask.id || JSON.stringify(read.roll) !== JSON.stringify(roll);
  read = { id: ask.id, roll };
  if (isNews) drawRequest(ask, n, roll);
}

/** `roll` is undefined until the sheet has been read, and null when that has nothing for it. */
function drawRequest(ask: RollAsk, n: number, roll: Roll | undefined): void {
  const title = askTitle(ask);
  const act = (words: string, typed: boolean, cls: string) =>
    roll && button(words, () => void go(ask, roll, typed), cls);
  const putOff = () => {
    isAside = true;
    paint();
  };
  const buttons = [
    act("Roll", false, "primary rolls"),
    act("I rolled real dice", true, "rolls"),
    roll !== undefined && button("Roll later", putOff, "quiet"),
  ];
  card.show({
    title: `The DM asks: ${title}`,
    cls: ask.kind === "death" ? "big" : "",
    content: [
      hint(`${n > 1 ? `1 of ${n} - ` : ""}The DM asks you to roll`),
      ask.src !== "" && el("p", null, ask.src),
      el("h2", null, title),
      rollWords(roll),
      roll !== undefined && h("div", { class: "call-acts" }, buttons),
    ],
  });
}

function rollWords(roll: Roll | undefined): HTMLElement {
  if (roll === undefined) return el("p", null, "Reading your sheet");
  if (!roll) return el("p", null, "This roll is not on your sheet - roll it yourself and tell the DM.");
  const { adv, dis } = roll.opts;
  return numbers("Roll ", roll.expr, adv ? " with advantage" : dis ? " with disadvantage" : "");
}

async function rollOf(ask: RollAsk): Promise<Roll> {
  const c = char;
  try {
    return c && askExpr(ask, await loadSheet(c), c);
  } catch (failure) {
    console.error("[player] a roll that was asked for is not on the sheet", failure);
    return null;
  }
}

function showResult({ ask, res }: NonNullable<typeof result>): void {
  const title = askTitle(ask);
  const verdict = verdictText(ask.kind, verdicts.get(ask.id));
  const done = button("Done", closeResult, "primary");
  card.show({
    title: `The DM asks: ${title}`,
    cls: ask.kind === "death" ? "past" : "",
    content: [
      ask.src !== "" && el("p", null, ask.src),
      el("h2", null, title),
      numbers("You rolled ", res.total),
      verdict !== "" && el("p", null, verdict),
      hint(`${rollLine(res)} ${rollNote(res)}`.trim() + (res.phys ? " (your dice)" : "")), // the note tells of Bless
      ask.dmgNote !== "" && el("p", null, ask.dmgNote),
      h("div", { class: "call-acts" }, [done]),
    ],
    focus: done,
  });
}

/** The result goes by itself after a while. */
function armResult(): void {
  clearTimeout(closing);
  if (result) closing = setTimeout(() => !rolling && closeResult(), resultMs(result.ask.kind));
}

function closeResult(): void {
  clearTimeout(closing);
  result = null;
  paint();
}

// ---------------------------------------------------------------- the roll

async function go(ask: RollAsk, roll: NonNullable<Roll>, typed: boolean): Promise<void> {
  if (rolling) return;
  rolling = ask;
  card.still();
  const title = askTitle(ask);
  const res = await rollIt(ask, roll, title, typed).catch((failure) => {
    console.error("[player] a roll that was asked for failed", failure);
    return null;
  });
  rolling = null;
  // It may have been withdrawn meanwhile, or another character may be open by now.
  if (res && queue.includes(ask) && isOpenChar(ask)) {
    floorDamage(res, ask.kind);
    void report(res, ask.kind, title, { ask: ask.id });
    if (ask.kind === "death") applyDeathSave(res, char?.hp?.cur);
    forget(ask);
    result = { ask, res };
    armResult();
  }
  paint();
}

async function rollIt(ask: RollAsk, { expr, opts }: NonNullable<Roll>, title: string, typed: boolean) {
  const res = await rollAsk(expr, opts, { label: title, ask: typed });
  const bonus = res && MARKED.includes(ask.kind) ? await markDie(title) : 0;
  if (res && bonus) {
    res.total += bonus;
    remark(res, `${bonus > 0 ? "+" : ""}${bonus} (Bless/Bane d4)`);
  }
  return res;
}

// ---------------------------------------------------------------- the page

let isListening = false;
let openId = ""; // the character that was open last
let wasFighting = false;

function followChar(): void {
  const isSame = char?.id === openId;
  openId = char?.id ?? "";
  const isChanged = dropDeaths((ask) => phoneDeathStale(ask, char) !== "") || !isSame;
  if (isChanged && isIdle()) paint();
}

function followBoard(): void {
  const isFighting = board.combat?.active === true;
  const isOver = wasFighting && !isFighting;
  wasFighting = isFighting;
  if (isOver && dropDeaths(() => true) && isIdle()) paint();
  if (isFighting && result?.ask.kind === "initiative" && !rolling && myTurn(board.combat, char)) closeResult();
}

/** Begins to listen, once. Call it before the phone's first "hello", which brings back what was asked meanwhile. */
export function initAsks(): void {
  if (isListening) return;
  isListening = true;
  onBus(hear);
  onChange(() => {
    if (!rolling) paint();
  });
  onChar(followChar);
  onBoard(followBoard);
  bus.onReconnect(() => bus.send({ t: "hello", role: "player" }));
  followBoard();
  followChar();
}
