// What the DM's window has begun, asked, answered and can take back, as it is saved with the session. Every function
// answers something new and leaves its arguments alone.
import type { BoardCombat, BoardState } from "../../core/board/types";
import type { BoardMessage, MessageOf } from "../../core/bus/types";
import { isRecord, record } from "../../core/read";
import { after, difference, missing, subjectAt } from "./ledger/changes";
import type { Act, ActStage, Answer, Deed, Ledger, OwnRoll, Prompt, Step } from "./types";

/** How long the end of a prompt, and every answer, is repeated to phones that say "hello", in ms. */
export const KEEP_MS = 600_000;

const ANSWERS_MAX = 300;
const SAID_MAX = 100;
const ROLLS_MAX = 50;
const CLOSED_MAX = 300;
const PROMPTS_MAX = 200;

/** Steps that can be taken back. Younger ones than a minute stay in any case, since the table may not have them yet. */
const STEPS_MAX = 40;
const CUT_OFF_MS = 60_000;

const EMPTY: Ledger = {
  v: 1,
  rev: 0,
  lead: null,
  acts: [],
  prompts: [],
  answers: [],
  steps: [],
  said: [],
  rolls: [],
  closed: [],
};

// ---------------------------------------------------------------- two copies

/** A clean ledger from the session's section; an empty one for anything else. Only windows of the DM write there. */
export function readLedger(raw: unknown): Ledger {
  const r = record(raw);
  if (r.v !== 1) return EMPTY;
  const list = <Item>(from: unknown): Item[] =>
    (Array.isArray(from) ? from : []).filter((one) => isRecord(one) && typeof one.id === "string" && one.id !== "");
  const { win, term } = record(r.lead);
  return {
    v: 1,
    rev: Number(r.rev) || 0,
    lead: typeof win === "string" && typeof term === "number" ? { win, term } : null,
    acts: list<Act>(r.acts),
    prompts: list<Prompt>(r.prompts),
    answers: list<Answer>(r.answers),
    steps: list<Step>(r.steps),
    said: list(r.said),
    rolls: list(r.rolls),
    closed: (Array.isArray(r.closed) ? r.closed : []).filter((id) => typeof id === "string"),
  };
}

/** Whether the first copy is the newer one. While one window decides at a time, it holds all that the other does. */
function isNewer(a: Ledger, b: Ledger): boolean {
  const [first, second] = [a, b].map(({ lead }) => lead ?? { win: "", term: 0 });
  if (first!.term !== second!.term) return first!.term > second!.term;
  if (a.rev !== b.rev) return a.rev > b.rev;
  return first!.win <= second!.win;
}

const STAGES: readonly ActStage[] = ["offered", "begun", "accepted", "struck", "final"];

/** How far an act is. One that is struck again is further than it was before. */
const stageOf = ({ state, again = 0 }: Act) => again * STAGES.length + STAGES.indexOf(state);

interface Dated {
  id: string;
  at: number;
}

/** The newer copy's list with what only the older one has, oldest first. */
function union<Item extends Dated>(newer: readonly Item[], older: readonly Item[], max: number): Item[] {
  const known = new Set(newer.map(({ id }) => id));
  const rest = older.filter(({ id }) => !known.has(id));
  if (!rest.length) return newer.slice(-max);
  return [...newer, ...rest].sort((a, b) => a.at - b.at).slice(-max);
}

/** Unites two windows' copies by id. Of one act or prompt the copy that is further along counts, and what is final stays so. */
export function mergeLedgers(mine: unknown, theirs: unknown): Ledger {
  const [a, b] = [readLedger(mine), readLedger(theirs)];
  const [newer, older] = isNewer(a, b) ? [a, b] : [b, a];
  const closed = [...newer.closed, ...older.closed.filter((id) => !newer.closed.includes(id))];
  const isOpen = ({ id }: Dated) => !closed.includes(id);
  const further = <Item extends Dated>(list: readonly Item[], others: readonly Item[], stage: (item: Item) => number) =>
    list.map((item) => {
      const other = others.find(({ id }) => id === item.id);
      return other && stage(other) > stage(item) ? other : item;
    });
  const acts = further(newer.acts, older.acts, stageOf);
  const prompts = further(newer.prompts, older.prompts, ({ over }) => (over ? 1 : 0));
  return {
    v: 1,
    rev: newer.rev,
    lead: newer.lead,
    acts: union(acts, older.acts, Number.POSITIVE_INFINITY).filter(isOpen),
    prompts: union(prompts, older.prompts, PROMPTS_MAX).filter(isOpen),
    answers: union(newer.answers, older.answers, ANSWERS_MAX),
    steps: union(newer.steps, older.steps, Math.max(STEPS_MAX, newer.steps.length)),
    said: union(newer.said, older.said, SAID_MAX),
    rolls: union(newer.rolls, older.rolls, ROLLS_MAX),
    closed: closed.slice(0, CLOSED_MAX),
  };
}

// ---------------------------------------------------------------- decisions

/** What is known under a request's id: its last answer or the act in hand; null when it is new. */
export function find(l: Ledger, id: string): { answer: Answer } | { act: Act } | null {
  const answer = l.answers.findLast((one) => one.id === id);
  if (answer) return { answer };
  const act = l.acts.find((one) => one.id === id);
  return act ? { act } : null;
}

/** The list with these in place of those of their ids, new ones last. */
function put<Item extends { id: string }>(list: readonly Item[], items: readonly Item[] = []): Item[] {
  const now = new Map(items.map((item) => [item.id, item]));
  const kept = list.map((item) => now.get(item.id) ?? item);
  const known = new Set(list.map(({ id }) => id));
  return [...kept, ...[...now.values()].filter(({ id }) => !known.has(id))];
}

/** A miss leaves nothing to take or to read: it goes out once, and nobody hears of it again. */
const isKept = ({ waits, over, took }: Prompt) => waits.length > 0 || over !== undefined || took !== undefined;

/** Writes down what follows from a decision. `board` is the one before it, from which Undo is worked out. */
export function note(l: Ledger, deed: Deed, board: BoardState, now: number): Ledger {
  const acts = put(l.acts, deed.acts);
  const prompts = put(l.prompts, deed.prompts?.filter(isKept));
  const steps = withStep(l, deed, board, now);
  const undoable = new Set(steps.flatMap(({ told = [], undone }) => (undone ? [] : told.map(({ id }) => id))));
  const isGone = ({ id, over, waits, at }: Prompt) =>
    over ? now - over.at > KEEP_MS && !undoable.has(id) : waits.length === 0 && now - at > 24 * KEEP_MS;
  const gone = [...acts.filter(({ state }) => state === "final"), ...prompts.filter(isGone)].map(({ id }) => id);
  const told = (deed.answers ?? []).map((msg): Answer => ({ id: msg.id, at: now, msg }));
  const answers = [...l.answers.filter(({ id }) => !told.some((one) => one.id === id)), ...told];
  return {
    ...l,
    rev: l.rev + 1,
    acts: acts.filter(({ state }) => state !== "final"),
    prompts: prompts.filter((prompt) => !isGone(prompt)).slice(-PROMPTS_MAX),
    answers: answers.slice(-ANSWERS_MAX),
    steps,
    closed: gone.length ? [...new Set([...gone, ...l.closed])].slice(0, CLOSED_MAX) : l.closed,
  };
}

/** Of several orders of a fight only the newest can be missing at the table: the older ones keep no more than their revision. */
function thin(step: Step): Step {
  if (!step.did.some((msg) => msg.t === "combat:set" && msg.combat)) return step;
  const did = step.did.map((msg) =>
    msg.t === "combat:set" && msg.combat ? { t: msg.t, combat: null, rev: msg.combat.rev ?? 0 } : msg,
  );
  return { ...step, did };
}

/** What an act comes to once a player has answered is told where it began, when nothing on the board changes with it. */
function withOutcome(steps: Step[], { text = "", acts = [] }: Deed, told: MessageOf<"hit:note">[]): Step[] {
  if (!text && !told.length) return steps;
  return steps.map((step) => {
    const act = acts.find(({ id }) => step.acts?.includes(id));
    if (!act) return step;
    const bare = `: ${act.opt.name}.`;
    const words = !text || text.endsWith(bare) ? step.text : step.text.endsWith(bare) ? text : `${step.text} ${text}`;
    return { ...step, text: words, ...(told.length && { told: [...(step.told ?? []), ...told] }) };
  });
}

function withStep({ steps, rev }: Ledger, deed: Deed, board: BoardState, now: number): Step[] {
  const inHand = (deed.acts ?? []).flatMap(({ id, state }) => (state === "final" ? [] : [id]));
  const told = (deed.prompts ?? []).flatMap(({ msg, over, took }) =>
    msg.t === "hit:note" && !msg.undoes && !over && took === undefined ? [msg] : [],
  );
  const hasBegun = steps.some(({ acts, undone }) => !undone && deed.acts?.some(({ id }) => acts?.includes(id)));
  const isNew = deed.board?.length || deed.undoes || (deed.text && told.length && !hasBegun);
  if (!isNew) return withOutcome(steps, deed, told);
  const did = deed.board ?? [];
  const step: Step = {
    id: `${rev + 1}:${now.toString(36)}`,
    at: Math.max(now, (steps.at(-1)?.at ?? 0) + 1), // so that they keep their order wherever they are merged
    text: deed.text ?? "",
    did,
    back: lean(inverse(board, did), after(board, did).combat),
    ...(deed.mover && { by: deed.mover }),
    ...(inHand.length && { acts: inHand }),
    ...(told.length && { told }),
    ...(deed.undoes && { undone: true }),
  };
  const isOrder = did.some(({ t }) => t === "combat:set");
  const others = steps.map((one) => {
    const kept = isOrder ? thin(one) : one;
    return one.id === deed.undoes ? { ...kept, undone: true as const } : kept;
  });
  const all = [...others, step];
  return all.filter(({ at }, i) => i >= all.length - STEPS_MAX || now - at < CUT_OFF_MS);
}

/** Notes what a player rolled unasked. */
export const withRoll = (l: Ledger, roll: OwnRoll): Ledger => ({
  ...l,
  rolls: [...l.rolls.filter(({ id }) => id !== roll.id), roll].slice(-ROLLS_MAX),
});

// ---------------------------------------------------------------- taking back

/** What takes changes of a board back. */
export function inverse(board: BoardState, did: readonly BoardMessage[]): BoardMessage[] {
  return difference(after(board, did), board);
}

/** Of the order of a fight a step keeps only the fields that it changed; null stands for one that was not there. */
function lean(back: BoardMessage[], now: BoardCombat | null): BoardMessage[] {
  return back.map((msg) => {
    if (msg.t !== "combat:set" || !msg.combat || !now) return msg;
    const before = msg.combat;
    const keys = Object.keys({ ...now, ...before }) as (keyof BoardCombat)[];
    const changed = keys.filter((key) => JSON.stringify(before[key]) !== JSON.stringify(now[key]));
    return { ...msg, combat: Object.fromEntries(changed.map((key) => [key, before[key] ?? null])) as never };
  });
}

/** What takes a step back, on the board as it is now and with the next revision of its fight. */
export function takeBack({ back }: Step, { combat }: BoardState, rev: number): BoardMessage[] {
  return back.map((msg) => {
    if (msg.t !== "combat:set") return msg;
    return msg.combat ? { t: msg.t, combat: { ...combat, ...msg.combat, rev } } : { ...msg, rev };
  });
}

/** The step that Undo takes back next, or the one with that id; null when a later one changed the same. */
export function undoable(l: Ledger, id?: string): Step | null {
  const canGo = ({ text, undone, back, told }: Step) =>
    text !== "" && !undone && (back.length > 0 || told !== undefined);
  const at = l.steps.findLastIndex((step) => canGo(step) && (id === undefined || step.id === id));
  const step = l.steps[at];
  if (!step) return null;
  const touched = new Set(step.did.map(subjectAt));
  // A token that has only followed its sheet since then can still leave the board.
  const leaves = step.back.every(({ t }) => t === "mini:del");
  const follows = (text: string, msg: BoardMessage) =>
    !text && (leaves || (msg.t === "mini:update" && msg.id.startsWith("pc:"))); // and will again
  const isCovered = l.steps
    .slice(at + 1)
    .some(({ undone, text, did }) => !undone && did.some((msg) => !follows(text, msg) && touched.has(subjectAt(msg))));
  return isCovered ? null : step;
}

/** A character's last move of this turn, while nothing came after it. */
export function lastMove(l: Ledger, charId: string, combat: BoardCombat | null): Step | null {
  const step = undoable(l);
  const { miniId } = combat?.order[combat.turnIdx] ?? {};
  return step?.by === `pc:${charId}` && miniId === step.by ? step : null;
}

// ---------------------------------------------------------------- what got lost

/**
 * What the steps since then changed and the table's board does not show, since the page closed or the link broke before it
 * left.
 */
export function cutOff(l: Ledger, board: BoardState, since: number): BoardMessage[] {
  const steps = l.steps.filter(({ at }) => at >= since);
  return steps.length ? missing(board, steps) : [];
}

/** The answers of the last ten minutes, for a phone that says "hello". */
export function recentAnswers(l: Ledger, now: number): MessageOf<"act:res">[] {
  return l.answers.filter(({ at }) => now - at < KEEP_MS).map(({ msg }) => msg);
}
