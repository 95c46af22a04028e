// A phone in a fight: the Player's own modules for it, with a hand that presses what is on the screen. Made up are the app
// around them, which keeps the character, and the page.

import type { Hero } from "../../../src/apps/cockpit/types";
import type { CharacterRecord } from "../../../src/character/types";
import type { Option } from "../../../src/combat/options";
import type { AreaPose } from "../../../src/combat/range";
import { creatureFor } from "../../../src/combat/rules";
import { myTurn } from "../../../src/combat/seat";
import { canUse, newTurn, type UseCheck, type UseCost } from "../../../src/combat/turn";
import { defaultState } from "../../../src/core/board/empty";
import { applyMessage } from "../../../src/core/board/reduce";
import type { BoardState, PixelPoint, Turn } from "../../../src/core/board/types";
import type { Bus, BusMessage, MessageHandler, MessageOf } from "../../../src/core/bus/types";
import { bundle } from "../bundle";
import type { chanceOf } from "../time";
import { openScreen, Piece } from "./screen";

/** What a phone works with. What it stores outlives its page. */
export interface PhoneWorld {
  hero: Hero; // its character, which is open, as the table had it at first, with what it can do
  bus: Bus;
  texts: Map<string, string>; // the device's storage
  save: (ch: CharacterRecord) => void; // to the table, sooner or later
  chance: ReturnType<typeof chanceOf>;
  now: () => number;
  later: (ms: number, fn: () => void) => () => void;
  onResult: (result: Result) => void; // a request or a reaction has got further
}

/** What a phone believes of something that it asked for, or of a reaction under its prompt's id. */
export interface Result {
  id: string;
  state: "accepted" | "refused" | "cancelled";
  msg: MessageOf<"act:req" | "turn:end" | "react:ans">;
  cost: UseCost;
  results: MessageOf<"act:res">["results"];
}

/** One page of a phone. */
export interface Phone {
  board: BoardState; // as this phone sees it
  act: (opt: Option, targets: readonly string[], area: AreaPose | null, level: number) => boolean; // false when it cannot be used
  move: (to: PixelPoint) => void;
  undoMove: () => void;
  endTurn: () => void;
  isWaiting: () => boolean; // something is unanswered
  retry: () => void; // what was given up
  withdraw: () => void; // the newest unanswered request
  open: (ch: CharacterRecord) => void; // another character of the device
  deal: () => boolean; // presses something on the card that is up, as some player might; false without one
}

type Player = typeof import("./player");

const GIVEN = [
  ...["Math", "Date", "console", "setTimeout", "clearTimeout", "setInterval", "clearInterval"],
  ...["document", "localStorage", "navigator", "Node", "HTMLElement", "app"],
];

/** The app around the fight. `app` comes with each page. */
const openPlayer = await bundle<Player>("tests/simulation/fight/player.ts", GIVEN, {
  "apps/player/app/app": `
    export let { char } = app;
    export const { board, bus, onBus, onBoard, onChar } = app;
    app.become = (other) => { char = other; };
    export const storeCapabilities = () => ({ board: true });`,
  "apps/player/app/derived": "export const derived = () => app.sheet;",
  "apps/player/app/save": "export const { markDirty } = app; export const noteDeath = () => {};",
  "apps/player/app/sheets":
    "export const toast = () => {}; export const sheet = () => {}; export const closeSheet = () => {};",
  "apps/player/fight/aim": "export const moveSettled = () => {};",
  "apps/player/fight/combat/options": "export const optionsOf = async () => app;",
  "apps/player/rolls/report": "export const report = async (...roll) => app.report(...roll);",
  "apps/player/play/rests": "export const restFromCall = async (kind) => app.rest(kind);",
  "rules/sheet": "export const loadSheet = async () => app.sheet;",
  "core/repaint": "export const soon = (paint) => paint; export const undisturbed = (_, change) => change();",
  "feel/feel": "export const feel = () => {}, buzz = () => {};",
  "feel/moments": "export const moment = () => {};",
  "feel/tray": "export const whenSettled = async () => {};",
});

const listenTo =
  <Listener>(news: Set<Listener>) =>
  (fn: Listener) => {
    news.add(fn);
    return () => void news.delete(fn);
  };

const cameTo = (state: MessageOf<"act:res">["state"]): Result["state"] =>
  state === "resolved" || state === "applied" ? "accepted" : state;

export function openPhone(w: PhoneWorld): Phone {
  const { bus, texts, chance, now, later } = w;
  const { options, sheet } = w.hero;
  const kept = texts.get("phone");
  const char: CharacterRecord = kept ? JSON.parse(kept) : structuredClone(w.hero.ch);
  texts.set("kestrelon.sneakAuto", "0"); // whether it counts only the DM's window knows
  const charId = char.id;
  const board = defaultState();
  const screen = openScreen();
  const own = () => board.minis.find(({ id }) => id === `pc:${charId}`) ?? null;

  // ---------------------------------------------------------------- the app

  const markDirty = () => {
    texts.set("phone", JSON.stringify(char));
    w.save(char);
  };
  const [busNews, boardNews] = [new Set<MessageHandler>(), new Set<(dirty: unknown, msg: BusMessage) => void>()];
  const charNews = new Set<() => void>();
  const rolls = (res: { total: number; rolls: number[]; expr: string }, kind: string, note: string, more: object) =>
    bus.send({
      ...{
        t: "roll:report",
        who: charId,
        owner: charId,
        kind,
        note,
        expr: res.expr,
        total: res.total,
        rolls: res.rolls,
      },
      ...more,
    });
  const sheetNow = () => ({ ...sheet, char, hpMax: 900, hpCur: char.hp.cur ?? 0 });
  const app = {
    char,
    board,
    bus,
    options,
    onBus: listenTo(busNews),
    onBoard: listenTo(boardNews),
    onChar: listenTo(charNews),
    become: (_: CharacterRecord) => {},
    markDirty,
    report: rolls,
    rest: (kind: "long") => bus.send({ t: "rest:taken", id: `rest:${now().toString(36)}`, charId, kind }),
    get sheet() {
      return sheetNow();
    },
  };
  const timer = (ms: number, fn: () => void) => later(ms, fn);
  const repeat = (fn: () => void, ms: number) => {
    let stop = () => {};
    const again = () => {
      stop = timer(ms, again);
      fn();
    };
    stop = timer(ms, again);
    return () => stop();
  };
  const player = openPlayer({
    Math: Object.assign(Object.create(Math), { random: chance }),
    Date: Object.assign(
      class extends Date {
        constructor(at?: number) {
          super(at ?? now());
        }
      },
      { now },
    ),
    console: { ...console, warn: () => {} },
    setTimeout: (fn: () => void, ms = 0) => timer(ms, fn),
    clearTimeout: (stop?: () => void) => stop?.(),
    setInterval: repeat,
    clearInterval: (stop?: () => void) => stop?.(),
    document: screen,
    localStorage: {
      getItem: (key: string) => texts.get(key) ?? null,
      setItem: (key: string, text: string) => void texts.set(key, text),
      removeItem: (key: string) => void texts.delete(key),
    },
    navigator: {},
    Node: Piece,
    HTMLElement: Piece,
    app,
  });

  // ---------------------------------------------------------------- what the phone believes

  /** Whether an option can be used in this turn, or in a fresh one, and what it takes. */
  const check = (opt: Option, turn?: Turn): UseCheck =>
    canUse(turn ?? newTurn(own()), opt, creatureFor(own(), char, null));

  player.onRequests(() => {
    for (const { id, msg, cost, state, results } of player.requests)
      if (state !== "sent" && state !== "waiting") w.onResult({ id, state: cameTo(state), msg, cost, results });
  });

  /** Reactions that were sent, with what they take, by their prompts. */
  const reacted = new Map<string, Pick<Result, "msg" | "cost">>(JSON.parse(texts.get("reacted") ?? "[]"));
  const watch = (msg: BusMessage, isOwn: boolean) => {
    const opt = msg.t === "react:ans" && isOwn && options.find(({ id }) => id === msg.optId);
    if (opt && !reacted.has(msg.id)) {
      reacted.set(msg.id, { msg, cost: check({ ...opt, slot: "reaction" }).cost });
      texts.set("reacted", JSON.stringify([...reacted]));
    }
    const sent = msg.t === "act:res" && !isOwn && reacted.get(msg.id);
    if (sent) w.onResult({ id: msg.id, state: cameTo(msg.state), ...sent, results: msg.results });
  };

  /** The DM ends a concentration on the board, and the character's with it. */
  let wasConc = false;
  const followConc = () => {
    const isConc = own()?.conc === true;
    if (wasConc && !isConc && char.concentration) {
      delete char.concentration;
      markDirty();
    }
    wasConc = isConc;
  };

  bus.on((msg, meta) => {
    watch(msg, meta.local);
    for (const fn of busNews) fn(msg, meta);
    const dirty = applyMessage(board, msg);
    if (!dirty) return;
    followConc();
    for (const fn of boardNews) fn(dirty, msg);
  });

  // ---------------------------------------------------------------- the screen

  let rest: Piece | null = null;
  player.initAsks();
  player.initReactCard();
  player.initHitCard();
  player.initRestCall({
    onBus: app.onBus,
    getChar: () => char,
    sheet: (_: string, build: (body: Piece) => void) => {
      rest = new Piece("div");
      build(rest);
    },
    closeSheet: () => {
      rest = null;
    },
    el: (tag: string) => new Piece(tag),
    toast: () => {},
  } as never);
  bus.send({ t: "hello", role: "player" });

  function deal(): boolean {
    const [call, chip] = ["call", "call-chip"].map((cls) =>
      screen.body.children.find((one) => one.classList.contains(cls)),
    );
    const buttons = (call ?? rest)?.querySelectorAll("button").filter((one) => !one.disabled) ?? (chip ? [chip] : []);
    const [first] = buttons;
    if (!first) return false;
    // Most do what the card is there for; none types real dice.
    const others = buttons.filter(({ words }) => !/real dice/.test(words));
    (chance.is(0.7) || rest ? first : chance.of(others)).press();
    return true;
  }

  const isMine = () => myTurn(board.combat, char);
  return {
    board,
    act: (opt, targets, area, level) => {
      const { ok, cost } = check(opt, board.combat?.turn);
      if (!isMine() || !ok) return false;
      const picks = targets.map((id) => ({ id, band: "in" as const }));
      void player.act(opt, level ? { ...cost, slot: level } : cost, picks, area, level);
      return true;
    },
    move: (to) => void (isMine() && player.sendMove(to, false)),
    undoMove: () => void player.sendUndoMove(),
    endTurn: () => void (isMine() && player.endTurn()),
    isWaiting: () => player.requests.some(player.isUnanswered),
    retry: () => {
      for (const one of player.requests) if (one.stale) player.retry(one);
    },
    withdraw: () => {
      const one = player.requests.findLast((asked) => player.isUnanswered(asked) && !asked.cancelling);
      if (one) player.withdraw(one);
    },
    open: (ch) => {
      app.become(ch.id === charId ? char : ch);
      for (const fn of charNews) fn();
    },
    deal,
  };
}
