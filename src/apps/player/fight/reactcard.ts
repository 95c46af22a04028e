// The card that offers a reaction while the DM's window waits for it.

import type { Option } from "../../../combat/options";
import { creatureFor, optDetail, ownDamageText, resultWords } from "../../../combat/rules";
import { canUse, newTurn, type UseCost } from "../../../combat/turn";
import { isRequestId } from "../../../core/bus/messages";
import type { ActRoll, BusMessage, MessageOf } from "../../../core/bus/types";
import { button, el, h } from "../../../core/elements";
import { board, bus, char, onBus, onChar } from "../app/app";
import { onChange, want } from "../app/arbiter";
import { ownToken } from "../app/header/seat";
import { toast } from "../app/sheets";
import { initActs } from "./act";
import { settleCost } from "./act/spend";
import { rollFor } from "./actroll";
import { answerAgain, keepAnswer } from "./answers";
import { callCard } from "./callcard";
import { optionsOf } from "./combat/options";
import { hasFields, keptList } from "./kept";

/** A prompt as the phone keeps it. It goes when another character opens. */
export interface ReactAsk {
  id: string; // of the prompt
  charId: string; // who may react
  trigger: MessageOf<"react:ask">["trigger"]; // what happened
  from: string | null; // token id of the creature that did it
  options: string[]; // ids of the options offered, at most 8
  until: number; // when the DM's window stops waiting, ms since the epoch by this phone's clock
}

/** A reaction that was chosen. It is paid when the DM's window says that it counts, which a reload may come before. */
interface Chosen {
  id: string; // of its prompt
  opt: Option;
  cost: UseCost;
  roll?: ActRoll; // of an opportunity attack
}

type Shown =
  | { ask: ReactAsk; phase: "ask"; offers: Option[] } // to choose from, once the sheet was read
  | { ask: ReactAsk; phase: "told"; line: string; isOver: boolean }; // on its way, or what came of it

const WAIT_MS = 20_000;
const WAIT_MAX_MS = 120_000;
const TOLD_MS = 3000;
const TICK_MS = 500;

const TITLES: Readonly<Record<ReactAsk["trigger"], string>> = {
  hit: "You are hit - use a reaction?",
  leave: "A creature leaves your reach - an opportunity attack?",
};

/**
 * A clean prompt for that character; null for anyone else's and for one that cannot be read. `now` is in ms since the epoch.
 * Rolls that the DM asks for have the `cleanAsk` of asks/ask.
 */
export function cleanAsk(msg: unknown, charId: string, now: number): ReactAsk | null {
  const r = (typeof msg === "object" && msg !== null ? msg : {}) as Record<string, unknown>;
  const { id, trigger, from, options, waitMs } = r;
  if (!isRequestId(id) || !charId || r.charId !== charId || (trigger !== "hit" && trigger !== "leave")) return null;
  const isId = (one: unknown): one is string => typeof one === "string" && one.length <= 80;
  const wait = typeof waitMs === "number" && waitMs > 0 ? Math.min(WAIT_MAX_MS, waitMs) : WAIT_MS;
  return {
    id,
    charId,
    trigger,
    from: typeof from === "string" ? from : null,
    options: (Array.isArray(options) ? options : []).filter(isId).slice(0, 8),
    until: now + wait,
  };
}

let queue: ReactAsk[] = []; // not answered, oldest first
let shown: Shown | null = null;
let ticking: ReturnType<typeof setInterval> | undefined;
let leaving: ReturnType<typeof setTimeout> | undefined; // of the line that tells what came of it
const chosen = keptList<Chosen>("reactions", 20, hasFields("opt", "cost"));

const card = callCard();

const secondsLeft = ({ until }: ReactAsk) => Math.max(0, Math.ceil((until - Date.now()) / 1000));

// ---------------------------------------------------------------- messages

function hear(msg: BusMessage, { local }: { local: boolean }): void {
  if (msg.t === "react:ask") offer(msg);
  else if (msg.t === "act:res" && !local && msg.charId === char?.id) settle(msg);
}

function offer(msg: MessageOf<"react:ask">): void {
  const ask = cleanAsk(msg, char?.id ?? "", Date.now());
  if (!ask || ask.id === shown?.ask.id || queue.some(({ id }) => id === ask.id)) return;
  if (answerAgain(ask.charId, ask.id)) return;
  queue.push(ask);
  if (shown?.phase === "told" && shown.isOver) shown = null;
  render();
}

/** The DM's window waits no longer: the prompt is over, and a reaction that counts is paid. */
function settle(answer: MessageOf<"act:res">): void {
  const { id, charId, state } = answer;
  const own = chosen.read(charId).find((one) => one.id === id);
  const isOurs = own || shown?.ask.id === id || queue.some((ask) => ask.id === id);
  if (!isOurs) return;
  keepAnswer(charId, id, null);
  queue = queue.filter((ask) => ask.id !== id);
  const counts = state === "resolved" || state === "applied";
  if (own && counts) settleCost(answer, own.cost, own.opt);
  if (own && state !== "resolved") drop(charId, id); // nothing more will come
  if (shown?.ask.id === id) {
    if (own) tell(shown.ask, outcome(own, answer));
    else shown = null;
  }
  render();
}

const drop = (charId: string, id: string) =>
  chosen.write(
    charId,
    chosen.read(charId).filter((one) => one.id !== id),
  );

function outcome({ opt, roll }: Chosen, { state, kind, results, reason, applied }: MessageOf<"act:res">): string {
  const [first] = Array.isArray(results) ? results : [];
  if (state === "refused") return `${opt.name} - the DM refused it: ${reason || "no reason given"}`;
  if (state === "cancelled") return `${opt.name} - too late: the DM waited no longer`;
  if (kind !== "attack" || !first) return `${opt.name} - used.`;
  const words = `${opt.name} - ${resultWords("attack", first)}${ownDamageText(opt, roll, 0, "attack", first)}`;
  if (state !== "applied") return `${words}${first.hit ? " - damage sent to the DM" : ""}`;
  return `${words} - the DM ${applied === false ? "did not apply it" : "applied it"}`;
}

// ---------------------------------------------------------------- the card

/** Says what became of a choice, for a moment on the card and then as a toast. */
function tell(ask: ReactAsk, line: string, isOver = true): void {
  const own: Shown = { ask, phase: "told", line, isOver };
  shown = own;
  clearTimeout(leaving);
  if (!isOver) return;
  leaving = setTimeout(() => {
    if (shown !== own) return;
    shown = null;
    render();
    toast(line);
  }, TOLD_MS);
}

function render(): void {
  const isLive = (ask: ReactAsk) => ask.until > Date.now();
  if (shown?.phase === "ask" && !isLive(shown.ask)) shown = null;
  if (!shown) {
    queue = queue.filter(isLive);
    const [next] = queue;
    if (next) {
      shown = { ask: next, phase: "ask", offers: [] };
      void readOffers(next);
    }
  }
  clearInterval(ticking);
  if (!want("react", shown !== null) || !shown) {
    card.hide();
    return;
  }
  if (shown.phase === "ask") ticking = setInterval(tick, TICK_MS);
  draw(shown);
}

async function readOffers(ask: ReactAsk): Promise<void> {
  const { options } = await optionsOf(char);
  if (shown?.phase !== "ask" || shown.ask !== ask) return;
  shown.offers = options.filter(({ id }) => ask.options.includes(id));
  render();
}

const HELPS = new Map<Option["scripted"], string>([
  ["shield", "+5 AC against this hit and until your next turn"],
  ["uncanny-dodge", "halves the damage of this hit"],
]);

/** What a reaction does about the hit, which its figures do not tell. */
const helpOf = ({ scripted, lessens }: Option): string =>
  lessens ? `takes ${lessens} off the damage` : (HELPS.get(scripted) ?? "");

let timer: HTMLElement | null = null; // the time left on the card

function draw(now: Shown): void {
  const { ask } = now;
  const title = TITLES[ask.trigger];
  if (now.phase === "told") {
    const close = () => {
      shown = null;
      render();
    };
    const acts = now.isOver && h("div", { class: "call-acts" }, [button("Done", close)]);
    card.show({ title, content: [el("h2", null, title), el("p", null, now.line), acts] });
    return;
  }
  timer = h("p", { class: "call-left", role: "timer" });
  writeTime(ask);
  const offers = now.offers.map((opt) => {
    const told = [optDetail(opt), helpOf(opt)].filter(Boolean);
    const made = button("", () => void choose(ask, opt), "telling");
    made.append(el("b", null, opt.name), ...told.map((line) => el("span", null, line)));
    return made;
  });
  const none = button("No reaction", () => refuse(ask));
  const acts = h("div", { class: "call-acts" }, [...offers, none]);
  card.show({ title, content: [timer, el("h2", null, title), acts] });
}

function writeTime(ask: ReactAsk): void {
  if (!timer) return;
  timer.textContent = `${secondsLeft(ask)} s left`;
  timer.style.setProperty("--left", `${Math.min(1, Math.max(0, (ask.until - Date.now()) / WAIT_MS))}`);
}

function tick(): void {
  if (shown?.phase !== "ask") return;
  writeTime(shown.ask);
  if (!secondsLeft(shown.ask)) render();
}

// ---------------------------------------------------------------- the choice

const isStillOpen = (ask: ReactAsk) => char?.id === ask.charId && queue.includes(ask);

function answer(ask: ReactAsk, optId: string | null, roll?: ActRoll): void {
  const { id, charId } = ask;
  queue = queue.filter((one) => one !== ask);
  const msg = { t: "react:ans" as const, id, charId, optId, ...(roll && { roll }) };
  keepAnswer(charId, id, msg);
  bus.send(msg);
}

function refuse(ask: ReactAsk): void {
  if (!isStillOpen(ask)) return;
  shown = null;
  answer(ask, null);
  render();
}

async function choose(ask: ReactAsk, opt: Option): Promise<void> {
  if (!isStillOpen(ask) || shown?.phase !== "ask") return;
  const creature = creatureFor(ownToken(), char, board.combat?.pcUse);
  const used: Option = ask.trigger === "leave" ? { ...opt, slot: "reaction" } : opt;
  const { cost } = canUse(newTurn(creature), used, creature);
  let roll: ActRoll | undefined;
  if (ask.trigger === "leave") {
    tell(ask, `Rolling ${opt.name}…`, false);
    render();
    const rolled = await rollFor(opt, [{ id: ask.from ?? "", band: "in" }]).catch(() => null);
    if (!isStillOpen(ask)) return; // over, or another character's screen by now
    if (!rolled || rolled.did === "cancelled") {
      shown = null; // the prompt comes back while there is time
      render();
      return;
    }
    if (rolled.did === "rolled") roll = rolled.roll;
  }
  chosen.write(ask.charId, [...chosen.read(ask.charId), { id: ask.id, opt, cost, ...(roll && { roll }) }]);
  tell(ask, `${opt.name} - sent to the DM`);
  answer(ask, opt.id, roll);
  render();
}

/**
 * Takes a reaction that was tapped elsewhere as the answer to the open prompt, if that offers it: asked for by itself, it would
 * be spent without changing the hit. False when no prompt waits for it.
 */
export function answersPrompt(opt: Option): boolean {
  if (shown?.phase !== "ask" || !shown.ask.options.includes(opt.id) || !isStillOpen(shown.ask)) return false;
  void choose(shown.ask, opt);
  return true;
}

/** An answer that got lost. The DM's window asks again while it waits, and is answered then. */
function lost({ id, charId }: MessageOf<"react:ans">, why: string): void {
  const own = chosen.read(charId).find((one) => one.id === id);
  if (!own || charId !== char?.id) return;
  const line = `${own.opt.name} did not reach the DM - ${why}`;
  if (shown?.ask.id === id) {
    tell(shown.ask, line);
    render();
  } else toast(line, "bad");
}

// ---------------------------------------------------------------- the page

let openId = "";

/** Another character's prompts are not this one's to answer. What this one is still to pay for, the DM's window tells again. */
function followChar(): void {
  const id = char?.id ?? "";
  if (id === openId) return;
  const isFirst = openId === "";
  openId = id;
  queue = [];
  shown = null;
  render();
  if (id && !isFirst && chosen.read(id).length) bus.send({ t: "hello", role: "player" });
}

let isListening = false;

/** Begins to listen, once. Call it before the phone's first "hello". */
export function initReactCard(): void {
  if (isListening) return;
  isListening = true;
  initActs();
  onBus(hear);
  onChar(followChar);
  onChange(() => render());
  bus.onBridgeError((type, why, msg) => {
    if (type === "react:ans") lost(msg as MessageOf<"react:ans">, why);
  });
  followChar();
}
