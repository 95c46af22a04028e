// What phones ask of a desk, and how they are answered. The same id gets the same answer, also after a reload.
import { currentRow, isCharacterRow } from "../../../combat/seat";
import { isRequestId } from "../../../core/bus/messages";
import type { BusMessage, MessageOf } from "../../../core/bus/types";
import { newId } from "../../../core/chance";
import { findById } from "../../../core/read";
import type { DeskOptions } from "../desk";
import { joined } from "../draft";
import { beginRequest, walk } from "../judge";
import { find, lastMove, recentAnswers, withRoll } from "../ledger";
import { hear, type PromptReply, promptOf } from "../prompts";
import { nextTurn, rested, seat } from "../turns";
import type { Deed } from "../types";
import type { Keeper } from "./keeper";

/** Several phones that come together are greeted together, after this many ms. */
const HELLO_MS = 150;

export interface Phones {
  answer: (msg: BusMessage) => void; // a request or an answer; nothing for any other message
  answerEarly: () => void; // what came before all was there to judge it
  greet: () => void; // a phone has come, or come back: it gets what is pending, and what it may have missed
}

export function createPhones(
  o: DeskOptions,
  keeper: Keeper,
  { leads, isAble }: { leads: () => boolean; isAble: () => boolean },
): Phones {
  const { sheets, die, now } = o;
  const { ledger, scene, log, copy, commit, play, goOn, take, tidy, repeat, takenBack } = keeper;
  const { board } = scene();
  const early = new Map<string, BusMessage>(); // by their ids
  let greets = false;

  const refusal = (msg: { id: string; charId: string }, reason: string): Deed => ({
    answers: [{ t: "act:res", id: msg.id, charId: msg.charId, state: "refused", kind: "", results: [], reason }],
  });

  /** Whatever came under this id before gets the same answer; nobody hears of another character's. */
  function isKnown({ id, charId }: { id: string; charId: string }): boolean {
    const known = find(ledger(), id);
    if (known && "answer" in known && known.answer.msg.charId === charId) copy(known.answer.msg);
    return known !== null;
  }

  function request(msg: MessageOf<"act:req">): void {
    if (isKnown(msg)) return;
    const { id, charId, move } = msg;
    if (msg.optId === "undo-move") {
      const step = lastMove(ledger(), charId, board.combat);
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
    if (isKnown(msg)) return;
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
  function cancel(msg: MessageOf<"act:cancel">): void {
    const { id, charId } = msg;
    const act = ledger().acts.find((one) => one.id === id && one.charId === charId);
    if (act?.state !== "begun" && isKnown(msg)) return;
    const dropped = { t: "act:res" as const, id, charId, state: "cancelled" as const, kind: "", results: [] };
    commit({ answers: [dropped], ...(act && { acts: [{ ...act, state: "final" }] }) });
  }

  /** What a player rolls unasked, the DM reads. Initiative gives whoever has none a place in the running fight. */
  function unasked({ _mid, who, owner: charId, kind, note, total }: MessageOf<"roll:report">): void {
    log(withRoll(ledger(), { id: _mid ?? newId(), at: now(), who, words: `${note || kind}: ${total}` }));
    const { combat, minis } = board;
    if (kind !== "initiative" || !charId || !combat) return;
    if (combat.order.some((row) => isCharacterRow(row, { id: charId, name: "" }))) return;
    const miniId = findById(minis, `pc:${charId}`)?.id ?? null;
    commit(seat([{ miniId, charId, init: total }], scene()));
  }

  function reply(msg: PromptReply): void {
    const p = promptOf(ledger().prompts, msg);
    if (!p && msg.t === "roll:report" && !msg.ask) unasked(msg);
    const ended = p?.over && msg.t !== "hit:ack" && (p.over.by ?? find(ledger(), p.id));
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
    else if (leads()) early.set(id ?? newId(), msg); // a withdrawal takes the place of its request
  }

  function greet(): void {
    if (greets) return;
    greets = true;
    o.after(HELLO_MS, () => {
      greets = false;
      if (!leads()) return;
      for (const p of ledger().prompts) repeat(p, true);
      for (const msg of recentAnswers(ledger(), now())) copy(msg);
    });
  }

  return {
    answer,
    answerEarly: () => {
      const waiting = [...early.values()];
      early.clear();
      for (const msg of waiting) answer(msg);
    },
    greet,
  };
}
