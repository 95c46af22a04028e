// A phone in a fight, as the table knows it: it asks under an id until it is answered, pays once when the DM's window goes
// ahead, and answers every prompt as often as that comes.
//
// The Player's own modules take this one's place: whoever opens them answers a `Phone`, whose first operations are those of
// `player/fight/act`, while `deal` taps the cards. The simulation knows nothing else of a phone.
import type { CharacterRecord } from "../../../src/character/types";
import { roll } from "../../../src/cockpit/roll";
import type { Option } from "../../../src/combat/options";
import type { AreaPose } from "../../../src/combat/range";
import { creatureFor, damageExpr } from "../../../src/combat/rules";
import { myTurn } from "../../../src/combat/seat";
import { canUse, newTurn, type UseCheck, type UseCost } from "../../../src/combat/turn";
import { defaultState } from "../../../src/core/board/empty";
import { applyMessage } from "../../../src/core/board/reduce";
import type { BoardState, PixelPoint, Turn } from "../../../src/core/board/types";
import type { ActRoll, Bus, BusMessage, DiceTotal, MessageOf } from "../../../src/core/bus/types";
import type { chanceOf } from "../time";

/** What a phone works with. What it stores outlives its page. */
export interface PhoneWorld {
  ch: CharacterRecord; // its character, which is open, as the table had it at first
  options: readonly Option[]; // what that can do
  bus: Bus;
  texts: Map<string, string>; // the device's storage
  save: (ch: CharacterRecord) => void; // to the table, sooner or later
  chance: ReturnType<typeof chanceOf>;
  now: () => number;
  later: (ms: number, fn: () => void) => void;
  newId: (kind: string) => string;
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
  deal: () => boolean; // answers the oldest prompt as some player might; false without one
}

type Request = MessageOf<"act:req" | "turn:end">;

interface Asked {
  msg: Request;
  cost: UseCost;
  state: "sent" | "refused" | "cancelled" | "resolved" | "applied";
  sentAt: number;
  cancelling: boolean;
  copies: number; // that may have come to the table
  isSpent: boolean;
}

type Prompted = MessageOf<"roll:ask" | "hit:note" | "react:ask" | "rest:call">;
type Answered = MessageOf<"roll:report" | "hit:ack" | "react:ans">;

/** What the device keeps, written as a whole. */
interface Kept {
  ch: CharacterRecord;
  asked: Asked[];
  done: [id: string, answer: Answered | null][]; // prompts that were dealt with
  later: MessageOf<"hit:note">[]; // put away with "Not now"
  reactions: { msg: MessageOf<"react:ans">; cost: UseCost; isSpent: boolean }[];
}

const cameTo = (state: MessageOf<"act:res">["state"]): Result["state"] =>
  state === "resolved" || state === "applied" ? "accepted" : state;

const REPEAT_MS = 5000;
const GIVE_UP_MS = 20_000;
const CANCEL_MS = 3000;

export function openPhone(w: PhoneWorld): Phone {
  const { bus, chance, now, later } = w;
  const charId = w.ch.id;
  const stored = w.texts.get("phone");
  const kept: Kept = stored
    ? JSON.parse(stored)
    : { ch: structuredClone(w.ch), asked: [], done: [], later: [], reactions: [] };
  const board = defaultState();
  const prompts: Prompted[] = []; // not dealt with
  const die = (sides: number) => 1 + chance.below(sides);
  const store = () => void w.texts.set("phone", JSON.stringify(kept));
  const copy = (msg: BusMessage) => bus.send(structuredClone(msg));

  const spend = ({ slot, store: pool = "slots", res, n = 1 }: UseCost) => {
    const { ch } = kept;
    if (slot) ch[pool as "slots"][slot - 1]! += 1;
    if (res) ch.res[res] = (ch.res[res] ?? 0) + n;
    if (slot || res) w.save(ch);
  };

  // ---------------------------------------------------------------- requests

  const isOpen = ({ state }: Asked) => state === "sent";
  const isMine = () => myTurn(board.combat, kept.ch);

  function repeat(one: Asked): void {
    if (!one.cancelling) one.copies++;
    store();
    copy(one.cancelling ? { t: "act:cancel", id: one.msg.id, charId } : one.msg);
  }

  function arm(one: Asked): void {
    one.sentAt = now();
    const again = () => {
      if (!isOpen(one) || one.cancelling || now() - one.sentAt >= GIVE_UP_MS) return;
      repeat(one);
      later(REPEAT_MS, again);
    };
    later(REPEAT_MS, again);
  }

  function send(msg: Request, cost: UseCost): void {
    const one: Asked = { msg, cost, state: "sent", sentAt: now(), cancelling: false, copies: 0, isSpent: false };
    kept.asked.push(one);
    arm(one);
    repeat(one);
  }

  function withdraw(one: Asked): void {
    one.cancelling = true;
    repeat(one);
    later(CANCEL_MS, () => {
      if (!isOpen(one) || !one.cancelling) return;
      one.state = "cancelled";
      finish(one, []);
    });
  }

  function finish({ msg, cost, state }: Asked, results: Result["results"]): void {
    store();
    if (state !== "sent") w.onResult({ id: msg.id, state: cameTo(state), msg, cost, results });
  }

  function heard(answer: MessageOf<"act:res">): void {
    const { id, state, results } = answer;
    const isAccepted = state === "resolved" || state === "applied";
    const reaction = kept.reactions.find(({ msg }) => msg.id === id);
    if (reaction) {
      if (isAccepted && !reaction.isSpent) spend(reaction.cost);
      reaction.isSpent ||= isAccepted;
      w.onResult({ id, state: cameTo(state), msg: reaction.msg, cost: reaction.cost, results });
    }
    done(id, null);
    const one = kept.asked.find(({ msg }) => msg.id === id);
    store();
    // What the DM's window went ahead with counts, also when it had been withdrawn here.
    if (!one || one.state === "applied" || one.state === "refused") return;
    if (one.state === "cancelled" && !isAccepted) return;
    if (isAccepted && !one.isSpent) spend(one.cost);
    one.isSpent ||= isAccepted;
    one.state = state;
    one.cancelling = false;
    finish(one, results);
  }

  bus.onBridgeError((type, why, msg) => {
    if (type !== "act:req" && type !== "turn:end") return;
    const one = kept.asked.find((asked) => asked.msg.id === (msg as Request).id);
    // A copy without an answer may have come to the table all the same.
    if (!one || why === "the table could not be reached") return;
    one.copies--;
    if (!isOpen(one) || one.cancelling) return store();
    if (why === "the table stopped answering" || why === "this window is not joined to a table") return store();
    if (one.copies > 0) return withdraw(one);
    one.state = "refused";
    finish(one, []);
  });

  // ---------------------------------------------------------------- prompts

  const done = (id: string, answer: Answered | null) => {
    const at = prompts.findIndex((one) => one.id === id);
    if (at >= 0) prompts.splice(at, 1);
    const known = kept.done.find(([one]) => one === id);
    if (!known) kept.done.push([id, answer]);
    else if (answer) known[1] = answer;
  };

  function reply(id: string, answer: Answered): void {
    done(id, answer);
    store();
    copy(answer);
  }

  function prompted(msg: Prompted): void {
    if (msg.t === "rest:call" ? !msg.charIds.includes(charId) : msg.charId !== charId) return;
    const known = kept.done.find(([id]) => id === msg.id);
    if (known?.[1]) copy(known[1]);
    if (known || prompts.some(({ id }) => id === msg.id)) return;
    if (msg.t === "hit:note" && (msg.kind === "miss" || (msg.n === 0 && !msg.cond && msg.kind !== "stable"))) return;
    prompts.push(structuredClone(msg));
    if (msg.t === "react:ask")
      later(msg.waitMs ?? 20_000, () => prompts.some(({ id }) => id === msg.id) && done(msg.id, null));
  }

  function take(note: MessageOf<"hit:note">): void {
    const { hp } = kept.ch;
    const n = note.n;
    hp.cur = (hp.cur ?? 0) + (note.kind === "heal" ? n : -n);
    kept.later = kept.later.filter(({ id }) => id !== note.id);
    w.save(kept.ch);
    reply(note.id, { t: "hit:ack", id: note.id, charId, took: n });
  }

  /** The attack and its damage, or one damage roll for all. */
  function diceFor(opt: Option, targets: readonly string[]): ActRoll | undefined {
    const groups = opt.dmg.filter(({ dice }) => dice);
    if (opt.kind !== "attack") {
      return groups.length ? { atk: [], dmg: [roll(damageExpr(groups), "", die)], src: "digital" } : undefined;
    }
    const atk: DiceTotal[] = [];
    const dmg = targets.map((): DiceTotal => {
      const face = die(20);
      atk.push({ total: face + (opt.hit ?? 0), faces: [face] });
      return face === 1 ? { total: 0, faces: [] } : roll(damageExpr(groups, face === 20), "", die);
    });
    return { atk, dmg, src: "digital" };
  }

  function react(msg: MessageOf<"react:ask">): void {
    const opt = chance.is(0.2) ? undefined : w.options.find(({ id }) => msg.options.includes(id));
    const answer: MessageOf<"react:ans"> = { t: "react:ans", id: msg.id, charId, optId: opt?.id ?? null };
    if (opt && msg.trigger === "leave") answer.roll = diceFor(opt, [msg.from]);
    if (opt) kept.reactions.push({ msg: answer, cost: check({ ...opt, slot: "reaction" }).cost, isSpent: false });
    reply(msg.id, answer);
  }

  /** Whether an option can be used in this turn, or in a fresh one, and what it takes. */
  function check(opt: Option, turn?: Turn): UseCheck {
    const mini = board.minis.find(({ id }) => id === `pc:${charId}`) ?? null;
    return canUse(turn ?? newTurn(mini), opt, creatureFor(mini, kept.ch, null));
  }

  function deal(): boolean {
    const [msg] = prompts;
    if (!msg) {
      const [put] = kept.later;
      if (put) take(put);
      return put !== undefined;
    }
    if (msg.t === "react:ask") react(msg);
    else if (msg.t === "hit:note" && (msg.n === 0 || chance.is(0.3))) {
      if (msg.n > 0) kept.later.push(msg);
      reply(msg.id, { t: "hit:ack", id: msg.id, charId, took: 0 });
    } else if (msg.t === "hit:note") take(msg);
    else if (msg.t === "roll:ask") {
      const { total, faces } = roll("1d20+2", msg.adv ?? "", die);
      const words = { who: charId, owner: charId, expr: "1d20+2", kind: msg.kind, note: "", ask: msg.id };
      reply(msg.id, { t: "roll:report", total, rolls: faces, ...words });
    } else {
      done(msg.id, null);
      store();
      copy({ t: "rest:taken", id: w.newId("rest"), charId, kind: msg.kind });
    }
    return true;
  }

  // ---------------------------------------------------------------- the page

  const again = () => {
    for (const one of kept.asked) if (isOpen(one)) repeat(one);
  };

  bus.on((msg, { local }) => {
    applyMessage(board, msg);
    if (local) return;
    if (msg.t === "act:res" && msg.charId === charId) heard(msg);
    else if (msg.t === "hello" && msg.role === "dm") again();
    else if (msg.t === "roll:ask-cancel" || msg.t === "roll:ask-verdict") done(msg.id, null);
    else if (msg.t === "roll:ask" || msg.t === "hit:note" || msg.t === "react:ask" || msg.t === "rest:call")
      prompted(msg);
  });
  bus.onReconnect(() => {
    copy({ t: "hello", role: "player" });
    again();
  });
  bus.send({ t: "hello", role: "player" });
  // A page that was reloaded goes on asking; what was asked in a turn that may be over is only withdrawn.
  for (const one of kept.asked.filter(isOpen)) withdraw(one);

  return {
    board,
    act: (opt, targets, area, level) => {
      const { ok, cost } = check(opt, board.combat?.turn);
      if (!isMine() || !ok) return false;
      const dice = diceFor(opt, targets);
      const msg: MessageOf<"act:req"> = {
        t: "act:req",
        id: w.newId("act"),
        charId,
        optId: opt.id,
        slot: opt.slot,
        ...(targets.length && { targets: [...targets] }),
        ...(area && { area }),
        ...(dice && { roll: dice }),
        ...(level && { upcast: level }),
      };
      send(msg, level ? { ...cost, slot: level } : cost);
      return true;
    },
    move: (to) => {
      const move = { to, difficult: false };
      if (isMine()) send({ t: "act:req", id: w.newId("act"), charId, optId: "move", slot: "move", move }, {});
    },
    undoMove: () => {
      if (isMine()) send({ t: "act:req", id: w.newId("act"), charId, optId: "undo-move", slot: "move" }, {});
    },
    endTurn: () => {
      if (isMine()) send({ t: "turn:end", id: w.newId("act"), charId }, {});
    },
    isWaiting: () => kept.asked.some(isOpen),
    retry: () => {
      for (const one of kept.asked) {
        if (!isOpen(one) || one.cancelling || now() - one.sentAt < GIVE_UP_MS) continue;
        arm(one);
        repeat(one);
      }
    },
    withdraw: () => {
      const one = kept.asked.findLast((asked) => isOpen(asked) && !asked.cancelling);
      if (one) withdraw(one);
    },
    deal,
  };
}
