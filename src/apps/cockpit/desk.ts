// The partner that phones and table display wait for: it hears every message and answers, asks, repeats and keeps. Nothing
// here touches the page, so that tests play whole fights against it, two of them at one table included.
import type { Option } from "../../combat/options";
import type { AreaPose } from "../../combat/range";
import { defaultState } from "../../core/board/empty";
import { applyMessage } from "../../core/board/reduce";
import type { BoardState } from "../../core/board/types";
import { BOARD_TYPES, isRequestId } from "../../core/bus/messages";
import type { SessionSection } from "../../core/bus/session";
import type { BoardMessage, Bus, BusMessage, MessageMeta } from "../../core/bus/types";
import { newId } from "../../core/chance";
import { createKeeper, type DragMessage, ELSEWHERE } from "./desk/keeper";
import { createLeadership, type Leadership } from "./desk/lead";
import { createPhones } from "./desk/phones";
import { beginCreature, dismiss, fill, needs } from "./judge";
import { undoable } from "./ledger";
import { usable } from "./people";
import { end, rollFor } from "./prompts";
import { roll } from "./roll";
import type { Sheets } from "./sheets";
import type { Die } from "./turns";
import type { Act, Covers, Deed, Known, Ledger, Need, Prompt, Scene, Stance, Step } from "./types";

/** What a desk works with. */
export interface DeskOptions {
  win: string; // this window's name, the same after a reload and no other window's
  bus: Bus; // of role "dm"
  section: SessionSection; // the session document's "cockpit", with `mergeLedgers`; its mirror is this window's alone
  sheets: Sheets; // characters and stat blocks
  board?: BoardState; // as the session has it, for a table that has none
  die: Die; // for creatures
  now: () => number; // ms since the epoch
  after: (ms: number, fn: () => void) => () => void; // a timer; answers what stops it
  onChange: () => void; // something here changed: draw anew
}

/** One window's desk. What it cannot do it says in words for the DM; "" when it is done. */
export interface Desk {
  readonly board: BoardState; // the table's; changed in place, by messages only
  readonly ledger: Ledger; // replaced with every change
  scene: () => Scene; // for the rules
  leads: () => boolean; // this window decides; another one shows the same
  touch: () => void; // the DM uses this window: it leads as soon as the other one has handed over
  isUnheard: () => boolean; // the other one does not answer, though this one is at the table
  takeOver: () => void; // then leads without it
  start: () => void; // says "hello", and sends this board when nobody has one after 400 ms
  drag: (msg: DragMessage) => string; // moves something in the DM's hand, up to 10 times a second; `commit` lays it down
  commit: (deed: Deed) => string; // writes it down, saves that, and only then sends it: the one way to change anything
  /** Has a creature of the DM do something. */
  use: (o: {
    by: string;
    opt: Option;
    targets: readonly string[];
    area: AreaPose | null;
    ticks?: readonly number[]; // riders of `opt` that count, where only the DM can know
    how?: Stance; // the DM's word on advantage and cover
    covers?: Covers; // and on the cover of each who saves
  }) => string;
  changeable: () => { act: Act; step: Step } | null; // the last blow, while the DM can still change how it was struck
  anew: (at: number, how: Stance) => string; // judges it again so, with the same dice; `at` is its target's index
  takeUp: (actId: string) => string; // an offer
  refuse: (actId: string, reason: string) => string; // an act or an offer
  pending: () => { act: Act; needs: Need[] }[]; // offers, and acts that wait for the DM or a player, oldest first
  fill: (actId: string, at: number, known: Known) => string; // the DM's word, or dice that were typed
  answerFor: (promptId: string, total: number | null) => string; // a player's roll, typed by the DM or with null rolled here
  withdraw: (promptId: string) => string; // no longer wanted
  undo: (stepId?: string) => string; // takes a step back, the last one without an id; says what players have back by it
  stop: () => void; // the page closes: hands the lead over and ends its timers
}

/** Silence after which nobody has a board, and for how long the table may still send its own, in ms. */
const SILENCE_MS = 400;
const SURE_MS = 5000;

const TICK_MS = 1000;

/** Why a change may come to the table yet. Any other reason is a refusal. */
const PASSING = /^the table (?:could not be reached|stopped answering|did not accept it)/;

const GONE = "that is over already";
const READING = "the table is still being read, try again in a moment";

const CHANGES: ReadonlySet<string> = new Set([...BOARD_TYPES, "state:full"]);
const isChange = (msg: BusMessage): msg is BoardMessage => CHANGES.has(msg.t);

/** A desk that has not begun. */
export function createDesk(o: DeskOptions): Desk {
  const { bus, section, sheets, die, now } = o;
  const board = o.board ?? defaultState();
  let isRead = false; // the session was, or there is none
  let hasBoard = false; // the table's, or the table has none
  let lostAt: number | null = null; // when the link broke
  let wasUnheard = false;
  const stops: (() => void)[] = [];
  let stopTicking = () => {};
  let stopAsking = () => {};

  const leads = () => lead.leads();
  /** A window that is cut off itself hears nobody. */
  const isUnheard = () => lead.isUnheard() && (!bus.joined() || bus.linkState() === "up");
  /** Whether all is there that a decision stands on. */
  const isAble = () => leads() && hasBoard && sheets.isSettled();
  const keeper = createKeeper(o, board, { leads, isAble });
  const phones = createPhones(o, keeper, { leads, isAble });
  const { ledger, scene, keep, commit, play, goOn, take, tidy, dropped } = keeper;

  const lead: Leadership = createLeadership({
    win: o.win,
    now,
    isReady: () => isRead,
    send: (here) => bus.send({ t: "dm:here", ...here }),
    ledger,
    write: (next) => keep({ ...ledger(), rev: ledger().rev + 1, lead: next }),
    merge: keeper.merge,
    onLead: () => {
      bus.send({ t: "hello", role: "dm" }); // phones ask again for what is unanswered
      catchUp();
    },
  });

  /** After everything was read, or the lead came here. */
  function catchUp(): void {
    if (!isAble()) return;
    keeper.repair(lostAt);
    for (const { id } of board.minis) if (id.startsWith("pc:")) keeper.follow(id.slice(3));
    tidy();
    goOn();
    phones.answerEarly();
  }

  // ---------------------------------------------------------------- messages

  const wantSheets = () => {
    const ids = board.minis.flatMap(({ id }) => (id.startsWith("pc:") ? [id.slice(3)] : []));
    sheets.want(ids, [...new Set(board.minis.flatMap(({ monster }) => monster ?? []))]);
  };

  /** A change that a player made on the phone, of what is the player's own. */
  const isPlayers = (msg: BoardMessage) => {
    const { owner, mini } = msg as { owner?: string; mini?: { owner?: string } };
    return Boolean(owner ?? mini?.owner);
  };

  function change(msg: BoardMessage, { local }: MessageMeta): void {
    if (!local && leads() && isPlayers(msg)) keeper.witness(msg);
    applyMessage(board, msg);
    if (msg.t === "state:full") hasBoard = true;
    if (msg.t === "mini:add" || msg.t === "state:full") wantSheets();
    if (!local && leads() && !isPlayers(msg)) keeper.repair(lostAt);
    if (!local && (msg.t === "state:full" || msg.t === "mini:add")) catchUp();
    o.onChange();
  }

  function listen(msg: BusMessage, meta: MessageMeta): void {
    if (isChange(msg)) {
      change(msg, meta);
      return;
    }
    if (meta.local) return;
    if (msg.t === "dm:here") lead.hear(msg);
    else if (msg.t === "char:saved") sheets.saved(msg.id, msg.rev);
    else if (msg.t === "note:dm") {
      const { said } = ledger();
      const isNew = isRequestId(msg.id) && !said.some(({ id }) => id === msg.id);
      if (isNew) keeper.log({ ...ledger(), said: [...said, { ...msg, at: now() }].slice(-100) });
    } else if (msg.t === "hello" && msg.role === "player") phones.greet();
    else if (msg.t === "hello" && msg.role === "dm") lead.greet();
    else if (msg.t === "state:req" && msg.from === "table" && hasBoard && leads())
      bus.send({ t: "state:full", s: structuredClone(board) });
    else phones.answer(msg);
  }

  /** A change did not come to the table. Its board tells what it has, and what got lost is then sent again. */
  function failed(why: string, msg: BusMessage): void {
    if (!isChange(msg) || msg.t === "state:full" || !bus.joined()) return;
    if (!PASSING.test(why)) keeper.forget(msg);
    stopAsking();
    stopAsking = o.after(TICK_MS, () => bus.send({ t: "state:req", from: "dm" }));
  }

  function start(): void {
    stops.push(
      bus.on(listen),
      section.onChange((value) => {
        keeper.merge(value, true);
        lead.check();
        o.onChange();
      }),
      sheets.onRead((charId) => {
        if (charId !== null && isAble()) keeper.follow(charId);
        catchUp();
        o.onChange();
      }),
      bus.onLinkChange((state) => {
        if (state === "lost") lostAt ??= now();
      }),
      bus.onBridgeError((_, why, msg) => failed(why, msg)),
      bus.onReconnect(() => {
        bus.send({ t: "hello", role: "dm" });
        o.after(SURE_MS, () => {
          lostAt = null;
        });
      }),
    );
    void section.ready().then(() => {
      keeper.merge(section.value(), true);
      isRead = true;
      lead.check();
      catchUp();
    });
    wantSheets();
    bus.send({ t: "state:req", from: "dm" });
    bus.send({ t: "hello", role: "dm" });
    const sure = () => {
      hasBoard = true;
      catchUp();
    };
    stops.push(
      o.after(SILENCE_MS, () => {
        if (hasBoard) return;
        bus.send({ t: "state:full", s: structuredClone(board) });
        hasBoard = false; // the table may have one after all, and says so
        const later = () => void stops.push(o.after(SURE_MS, sure));
        if (bus.joined()) later();
        // Over a slow wire the bus does not know yet whether there is a table.
        else void section.ready().then((isServed) => (isServed ? later() : sure()));
      }),
    );
    const tick = () => {
      lead.check();
      if (isUnheard() !== wasUnheard) {
        wasUnheard = !wasUnheard;
        o.onChange();
      }
      if (isAble()) {
        tidy();
        for (const p of ledger().prompts) if (!p.over) keeper.repeat(p, false);
      }
      stopTicking = o.after(TICK_MS, tick);
    };
    tick();
  }

  // ---------------------------------------------------------------- the DM's hand

  const busy = () => (leads() ? READING : ELSEWHERE);

  const withAct = (actId: string, then: (act: Act) => string | void): string => {
    const act = ledger().acts.find(({ id }) => id === actId);
    if (!isAble()) return busy();
    if (!act) return GONE;
    const refused = then(act) ?? "";
    goOn();
    return refused;
  };

  const withPrompt = (promptId: string, then: (p: Prompt) => string): string => {
    const p = ledger().prompts.find(({ id }) => id === promptId);
    if (!isAble()) return busy();
    return !p || p.over ? GONE : then(p);
  };

  return {
    board,
    get ledger() {
      return ledger();
    },
    scene,
    leads,
    touch: lead.touch,
    isUnheard,
    takeOver: () => isUnheard() && lead.takeOver(),
    start,
    drag: keeper.drag,
    commit: (deed) => {
      const refused = commit(deed);
      if (refused) return refused;
      tidy();
      goOn();
      return "";
    },
    use: (wish) => {
      if (!isAble()) return busy();
      const begun = beginCreature({ id: `dm:${newId()}`, ...wish }, scene(), now());
      if (!begun.ok) return begun.reason;
      play(begun.act);
      goOn();
      return "";
    },
    changeable: keeper.changeable,
    anew: (at, how) => {
      if (!isAble()) return busy();
      const refused = keeper.anew(at, how);
      goOn();
      return refused;
    },
    takeUp: (actId) =>
      withAct(actId, (act) => {
        const by = board.minis.find(({ id }) => id === act.by);
        const check = by && usable(by, act.opt, scene());
        if (!check?.ok) {
          commit(dismiss(act, ""));
          return check?.reason ?? GONE;
        }
        play({ ...act, state: "begun" });
      }),
    refuse: (actId, reason) => withAct(actId, (act) => void commit(dropped(act, reason))),
    pending: () =>
      ledger().acts.flatMap((act) => {
        const open = needs(act, scene()).filter(({ from }) => from !== "dice");
        return act.state === "offered" || open.length ? [{ act, needs: open }] : [];
      }),
    fill: (actId, at, known) => withAct(actId, (act) => play(fill(act, at, known))),
    answerFor: (promptId, typed) =>
      withPrompt(promptId, (p) => {
        const { msg } = p;
        const isTheirs = msg.t !== "roll:ask" || msg.kind === "death" || msg.kind === "initiative";
        const expr = typed === null ? rollFor(p, scene()) : "";
        if (isTheirs || expr === null) return "only the player can roll this";
        const total = typed ?? roll(expr, msg.adv ?? "", die).total;
        take(p, end(p, typed === null ? "rolled" : "entered", scene(), now(), total));
        return "";
      }),
    withdraw: (promptId) =>
      withPrompt(promptId, (p) => {
        take(p, end(p, "cancel", scene(), now()));
        return "";
      }),
    undo: (stepId) => {
      if (!isAble()) return busy();
      const step = undoable(ledger(), stepId);
      if (!step) return "there is nothing that can be taken back";
      const deed = keeper.takenBack(step);
      const refused = commit(deed);
      if (refused) return refused;
      for (const { id } of board.minis) if (id.startsWith("pc:")) keeper.follow(id.slice(3));
      return deed.text ?? "";
    },
    stop: () => {
      keeper.saveLog();
      lead.leave();
      stopTicking();
      stopAsking();
      for (const stop of stops.splice(0)) stop();
    },
  };
}
