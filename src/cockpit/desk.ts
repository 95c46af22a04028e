// The partner that phones and table display wait for: it hears every message and answers, asks, repeats and keeps. Nothing
// here touches the page, so that tests play whole fights against it, two of them at one table included.
import type { Option } from "../combat/options";
import type { AreaPose } from "../combat/range";
import { currentRow, isCharacterRow } from "../combat/rules";
import { tagMessage } from "../core/board/publicnames";
import { applyMessage } from "../core/board/reduce";
import { defaultState } from "../core/board/state";
import type { BoardState } from "../core/board/types";
import { BOARD_TYPES, isRequestId } from "../core/bus/messages";
import type { SessionSection } from "../core/bus/session";
import type { BoardMessage, Bus, BusMessage, MessageMeta, MessageOf } from "../core/bus/types";
import { newId } from "../core/geo";
import { createLeadership } from "./desk/lead";
import { joined, nextRevision } from "./draft";
import { advance, beginCreature, beginRequest, dismiss, fill, needs, walk } from "./judge";
import { needOf } from "./judge/needs";
import { cutOff, find, lastMove, mergeLedgers, note, recentAnswers, takeBack, undoable } from "./ledger";
import { after } from "./ledger/changes";
import { usable } from "./people";
import { due, end, type Heard, hear, type PromptReply, promptOf, rollFor, stale } from "./prompts";
import { roll } from "./roll";
import type { Sheets } from "./sheets";
import { type Die, mirror, nextTurn, rested } from "./turns";
import type { Act, Deed, Known, Ledger, Need, Prompt, Scene, Step } from "./types";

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
  start: () => void; // says "hello", and sends this board when nobody has one after 400 ms
  commit: (deed: Deed) => string; // writes it down, saves that, and only then sends it: the one way to change anything
  /** Has a creature of the DM do something. */
  use: (o: { by: string; opt: Option; targets: readonly string[]; area: AreaPose | null }) => string;
  takeUp: (actId: string) => string; // an offer
  refuse: (actId: string, reason: string) => string; // an act or an offer
  pending: () => { act: Act; needs: Need[] }[]; // offers, and acts that wait for the DM or a player, oldest first
  fill: (actId: string, at: number, known: Known) => string; // the DM's word, or dice that were typed
  answerFor: (promptId: string, total: number | null) => string; // a player's roll, typed by the DM or with null rolled here
  withdraw: (promptId: string) => string; // no longer wanted
  undo: (stepId?: string) => string; // takes a step back; the last one without an id
  stop: () => void; // the page closes: hands the lead over and ends its timers
}

/** Silence after which nobody has a board, and for how long the table may still send its own, in ms. */
const SILENCE_MS = 400;
const SURE_MS = 5000;

/** How far back the table may not have what was sent, in ms. */
const CUT_OFF_MS = 60_000;

const TICK_MS = 1000;
const HELLO_MS = 150;

const ELSEWHERE = "another window of yours has the table in hand, try again in a moment";
const GONE = "that is over already";

const CHANGES: ReadonlySet<string> = new Set([...BOARD_TYPES, "state:full"]);
const isChange = (msg: BusMessage): msg is BoardMessage => CHANGES.has(msg.t);

/** A desk that has not begun. */
export function createDesk(o: DeskOptions): Desk {
  const { bus, section, sheets, die, now } = o;
  const board = o.board ?? defaultState();
  let ledger = mergeLedgers(section.local(), null);
  let isRead = false; // the session was, or there is none
  let hasBoard = false; // the table's, or the table has none
  let lostAt: number | null = null; // when the link broke
  const sentAt = new Map<string, number>(); // prompt to when it last went out
  const early = new Map<string, BusMessage>(); // requests that came before everything was there, by their ids
  const stops: (() => void)[] = [];
  let greets = false;

  const scene = (): Scene => ({ board, heroes: sheets.heroes, beasts: sheets.beasts, spell: sheets.spell });
  const copy = <Message extends BusMessage>(msg: Message) => bus.send(structuredClone(msg));

  const lead = createLeadership({
    win: o.win,
    now,
    isReady: () => isRead,
    send: (here) => bus.send({ t: "dm:here", ...here }),
    ledger: () => ledger,
    write: (next) => keep({ ...ledger, rev: ledger.rev + 1, lead: next }),
    merge: (theirs) => keep(mergeLedgers(ledger, theirs)),
    onLead: () => {
      bus.send({ t: "hello", role: "dm" }); // phones ask again for what is unanswered
      catchUp();
    },
  });

  /** Whether all is there that a decision stands on. */
  const isAble = () => lead.leads() && hasBoard && sheets.isSettled();

  function keep(next: Ledger): void {
    ledger = next;
    section.save(ledger);
    o.onChange();
  }

  // ---------------------------------------------------------------- deciding

  function commit(deed: Deed): string {
    if (!lead.leads()) return ELSEWHERE;
    if (!Object.keys(deed).length) return "";
    const messages: BoardMessage[] = [];
    let seen = board;
    for (const msg of deed.board ?? []) {
      const tagged = tagMessage(msg, seen.minis, (mini) => mini.id.startsWith("pc:") || Boolean(mini.owner));
      messages.push(tagged as BoardMessage);
      if (msg.t === "mini:add") seen = after(seen, [tagged as BoardMessage]);
    }
    const done = { ...deed, ...(messages.length && { board: messages }) };
    keep(note(ledger, done, board, now()));
    for (const msg of messages) copy(msg);
    for (const msg of deed.answers ?? []) copy(msg);
    for (const prompt of deed.prompts ?? []) repeat(prompt, false);
    return "";
  }

  const nameOf = (id: string) => board.minis.find((mini) => mini.id === id)?.name ?? "";

  /** Rolls what this window's dice can tell, and goes on as far as is known. */
  function play(start: Act): void {
    let act = start;
    for (;;) {
      const next = needs(act, scene()).find(({ from }) => from === "dice");
      if (!next) break;
      act = fill(act, next.at, { [next.what]: roll(next.expr ?? "", next.mode ?? "", die) });
    }
    const deed = advance(act, scene(), now());
    commit({ ...deed, text: deed.text ?? `${nameOf(act.by)}: ${act.opt.name}.` });
  }

  /** Whether an act can go on without anybody. */
  function canGoOn(act: Act): boolean {
    if (act.state === "offered") return false;
    const open = needs(act, scene());
    if (open.some(({ from }) => from === "dice")) return true;
    if (act.state === "begun") return open.every(({ from }) => from === "player");
    const isHeld = open.some(({ at }) => at === -1);
    return act.targets.some((target, at) => {
      if (target.done || target.out) return false;
      const need = needOf(act, at, scene());
      return need ? need.from === "player" && !target.asked : !isHeld;
    });
  }

  /** Goes on with all that is in hand, what came last first: a reaction counts before the hit that it answers. */
  function goOn(): void {
    for (let left = 500; left > 0 && isAble(); left--) {
      const act = ledger.acts.findLast(canGoOn);
      if (!act) return;
      play(act);
    }
  }

  /** Takes what a prompt came to, with the act that waited for it, in one step. */
  function take(p: Prompt, { deed, known }: Heard): void {
    const act = known && ledger.acts.find(({ id }) => id === p.act?.id);
    commit(act && p.act ? joined(deed, { acts: [fill(act, p.act.at, known)] }) : deed);
    goOn();
  }

  function tidy(): void {
    for (const p of stale(ledger.prompts, scene(), now())) take(p, end(p, "ended", scene(), now()));
  }

  /** After everything was read, or the lead came here. */
  function catchUp(): void {
    if (!isAble()) return;
    repair();
    for (const { id } of board.minis) if (id.startsWith("pc:")) follow(id.slice(3));
    tidy();
    goOn();
    const waiting = [...early.values()];
    early.clear();
    for (const msg of waiting) answer(msg);
  }

  /** A token follows its character's sheet. That is nothing to take back. */
  function follow(charId: string): void {
    const { text: _, ...deed } = mirror(charId, scene());
    commit(deed);
  }

  /** Sends again what the table does not show, since it got lost on the way. */
  function repair(): void {
    const since = Math.min(now() - CUT_OFF_MS, lostAt ?? now());
    for (const msg of cutOff(ledger, board, since)) copy(msg);
  }

  // ---------------------------------------------------------------- phones

  const refusal = (msg: { id: string; charId: string }, reason: string): Deed => ({
    answers: [{ t: "act:res", id: msg.id, charId: msg.charId, state: "refused", kind: "", results: [], reason }],
  });

  /** Whatever came under this id before gets the same answer. */
  function isKnown(id: string): boolean {
    const known = find(ledger, id);
    if (known && "answer" in known) copy(known.answer.msg);
    return known !== null;
  }

  function request(msg: MessageOf<"act:req">): void {
    if (isKnown(msg.id)) return;
    const { id, charId, move } = msg;
    if (msg.optId === "undo-move") {
      const step = lastMove(ledger, charId, board.combat);
      const answered = { t: "act:res" as const, id, charId, state: "applied" as const, kind: "undo-move", results: [] };
      commit(
        step ? { ...takenBack(step), answers: [answered] } : refusal(msg, "that move cannot be taken back any more"),
      );
    } else if (msg.optId === "move") {
      const by = `pc:${charId}`;
      const walked = move
        ? walk({ id, charId, by, x: move.to.x, y: move.to.y, difficult: move.difficult }, scene(), now())
        : "it has no end";
      if (typeof walked === "string") commit(refusal(msg, walked));
      else commit({ ...walked, ...(walked.answers?.some(({ undo }) => undo) && { mover: by }) });
    } else {
      const begun = beginRequest(msg, scene(), now());
      if (begun.ok) play(begun.act);
      else commit(refusal(msg, begun.reason));
    }
    goOn();
  }

  function endTurn(msg: MessageOf<"turn:end">): void {
    if (isKnown(msg.id)) return;
    const { id, charId } = msg;
    const name = sheets.heroes.get(charId)?.ch.name ?? "";
    if (!isCharacterRow(currentRow(board.combat), { id: charId, name })) {
      commit(refusal(msg, "it is not your turn"));
      return;
    }
    const answered = { t: "act:res" as const, id, charId, state: "applied" as const, kind: "turn", results: [] };
    commit(joined(nextTurn(scene(), die, now()), { answers: [answered] }));
    tidy();
    goOn();
  }

  /** What has begun gets its answer all the same; anything else is dropped, and stays so when its request comes late. */
  function cancel({ id, charId }: MessageOf<"act:cancel">): void {
    early.delete(id);
    const act = ledger.acts.find((one) => one.id === id);
    if (act?.state !== "begun" && isKnown(id)) return;
    const dropped = { t: "act:res" as const, id, charId, state: "cancelled" as const, kind: "", results: [] };
    commit({ answers: [dropped], ...(act && { acts: [{ ...act, state: "final" }] }) });
  }

  function reply(msg: PromptReply): void {
    const p = promptOf(ledger.prompts, msg);
    const ended = p?.over && (p.over.by ?? find(ledger, p.id));
    if (ended)
      copy("answer" in ended ? ended.answer.msg : (ended as BusMessage)); // the phone has not heard of it
    else if (p) take(p, hear(p, msg, scene(), now()));
    if (msg.t !== "rest:taken" || board.combat) return;
    const { text: _, ...deed } = rested(msg.charId, msg.kind, scene());
    commit(deed);
  }

  const ANSWERS = new Map<string, (msg: never) => void>([
    ["act:req", request],
    ["turn:end", endTurn],
    ["act:cancel", cancel],
    ["roll:report", reply],
    ["hit:ack", reply],
    ["react:ans", reply],
    ["rest:taken", reply],
  ]);

  function answer(msg: BusMessage): void {
    const { id, charId } = msg as MessageOf<"act:req">;
    if (msg.t !== "roll:report" && (!isRequestId(id) || typeof charId !== "string")) return;
    if (isAble()) ANSWERS.get(msg.t)?.(msg as never);
    else if (lead.leads()) early.set(id ?? newId(), msg);
  }

  /** Sends what is due of a prompt. */
  function repeat(p: Prompt, hello: boolean): void {
    const msg = due(p, p.over && !hello ? 0 : (sentAt.get(p.id) ?? 0), now(), hello);
    if (!msg) return;
    sentAt.set(p.id, now());
    bus.send(msg);
  }

  /** A phone has come, or come back: it gets all that is pending, and what it may have missed. Several come together. */
  function greet(): void {
    if (greets) return;
    greets = true;
    o.after(HELLO_MS, () => {
      greets = false;
      if (!lead.leads()) return;
      for (const p of ledger.prompts) repeat(p, true);
      for (const msg of recentAnswers(ledger, now())) copy(msg);
    });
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
    applyMessage(board, msg);
    if (msg.t === "state:full") hasBoard = true;
    if (msg.t === "mini:add" || msg.t === "state:full") wantSheets();
    if (!local && lead.leads() && !isPlayers(msg)) repair();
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
      const isNew = isRequestId(msg.id) && !ledger.said.some(({ id }) => id === msg.id);
      if (isNew) keep({ ...ledger, said: [...ledger.said, { ...msg, at: now() }].slice(-100) });
    } else if (msg.t === "hello" && msg.role === "player") greet();
    else if (msg.t === "hello" && msg.role === "dm") lead.greet();
    else if (msg.t === "state:req" && msg.from === "table" && hasBoard && lead.leads())
      bus.send({ t: "state:full", s: structuredClone(board) });
    else answer(msg);
  }

  function start(): void {
    stops.push(
      bus.on(listen),
      section.onChange((value) => {
        ledger = mergeLedgers(ledger, value);
        lead.check();
        o.onChange();
      }),
      sheets.onRead((charId) => {
        if (charId !== null && isAble()) follow(charId);
        catchUp();
        o.onChange();
      }),
      bus.onLinkChange((state) => {
        if (state === "lost") lostAt ??= now();
      }),
      bus.onReconnect(() => {
        bus.send({ t: "hello", role: "dm" });
        o.after(SURE_MS, () => {
          lostAt = null;
        });
      }),
    );
    void section.ready().then(() => {
      ledger = mergeLedgers(ledger, section.value());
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
        if (bus.joined()) stops.push(o.after(SURE_MS, sure));
        else sure();
      }),
    );
    const tick = () => {
      lead.check();
      if (isAble()) {
        tidy();
        for (const p of ledger.prompts) if (!p.over) repeat(p, false);
      }
      stops.push(o.after(TICK_MS, tick));
    };
    tick();
  }

  // ---------------------------------------------------------------- the DM's hand

  /** Takes a step back, with what it left in hand. */
  function takenBack(step: Step): Deed {
    const { id, acts = [] } = step;
    const undone = takeBack(step, board, nextRevision(scene()));
    const inHand = ledger.acts.filter((act) => acts.includes(act.id));
    return joined(...inHand.map((act) => dropped(act, "the DM took it back")), { board: undone, undoes: id });
  }

  /** Turns an act down, with what its players were asked. */
  function dropped(act: Act, reason: string): Deed {
    const asked = ledger.prompts.filter((p) => p.act?.id === act.id && !p.over);
    return joined(dismiss(act, reason), ...asked.map((p) => end(p, "cancel", scene(), now()).deed));
  }

  const withAct = (actId: string, then: (act: Act) => string | void): string => {
    const act = ledger.acts.find(({ id }) => id === actId);
    if (!isAble()) return ELSEWHERE;
    if (!act) return GONE;
    const refused = then(act) ?? "";
    goOn();
    return refused;
  };

  const withPrompt = (promptId: string, then: (p: Prompt) => string): string => {
    const p = ledger.prompts.find(({ id }) => id === promptId);
    if (!isAble()) return ELSEWHERE;
    return !p || p.over ? GONE : then(p);
  };

  return {
    board,
    get ledger() {
      return ledger;
    },
    scene,
    leads: lead.leads,
    touch: lead.touch,
    start,
    commit: (deed) => {
      const refused = commit(deed);
      if (refused) return refused;
      tidy();
      goOn();
      return "";
    },
    use: (wish) => {
      if (!isAble()) return ELSEWHERE;
      const begun = beginCreature({ id: `dm:${newId()}`, ...wish }, scene(), now());
      if (!begun.ok) return begun.reason;
      play(begun.act);
      goOn();
      return "";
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
      ledger.acts.flatMap((act) => {
        const open = needs(act, scene()).filter(({ from }) => from !== "dice");
        return act.state === "offered" || open.length ? [{ act, needs: open }] : [];
      }),
    fill: (actId, at, known) => withAct(actId, (act) => play(fill(act, at, known))),
    answerFor: (promptId, typed) =>
      withPrompt(promptId, (p) => {
        const expr = typed === null ? rollFor(p, scene()) : "";
        if (expr === null) return "only the player can roll this";
        const mode = p.msg.t === "roll:ask" ? (p.msg.adv ?? "") : "";
        const total = typed ?? roll(expr, mode, die).total;
        take(p, end(p, typed === null ? "rolled" : "entered", scene(), now(), total));
        return "";
      }),
    withdraw: (promptId) =>
      withPrompt(promptId, (p) => {
        take(p, end(p, "cancel", scene(), now()));
        return "";
      }),
    undo: (stepId) => {
      if (!isAble()) return ELSEWHERE;
      const step = undoable(ledger, stepId);
      if (!step) return "there is nothing that can be taken back";
      return commit(takenBack(step));
    },
    stop: () => {
      lead.leave();
      for (const stop of stops.splice(0)) stop();
    },
  };
}
