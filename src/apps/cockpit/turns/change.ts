// What the end of one turn and the beginning of the next do to whoever's they are.
import type { AbilityKey } from "../../../catalogue/rows";
import { endsAtStart, markDice, turnMarksEnding } from "../../../combat/buffs";
import { blowEnds, laidNow } from "../../../combat/buffs/marks";
import { downOf } from "../../../combat/down";
import { conditionsOf } from "../../../combat/held";
import { saveMode } from "../../../combat/modes";
import { damage } from "../../../combat/resolve";
import type { CombatRow, ConditionEntry, ConditionId, Mini, MiniUses } from "../../../core/board/types";
import { capital } from "../../../core/words";
import { askRoll } from "../ask";
import type { Draft } from "../draft";
import { hurt } from "../judge/dealt";
import { saveRoll } from "../judge/outcome";
import { dropMarks, endGrapples, LATER, setConditions } from "../lasting";
import { charIdOf, defencesAt, editionOf, freshTurn, heroAt, saveOf } from "../people";

/** A fair die: the one of core/chance, or a test's own. */
export type Die = (sides: number) => number;

const TICKED_MAX = 440;

/** Whether the order passes over somebody: by the DM's word, defeated or dead. */
export function isOut(row: CombatRow, draft: Draft): boolean {
  const mini = draft.mini(row.miniId);
  return row.skip === true || mini?.defeated === true || downOf(mini && heroAt(mini, draft.scene)?.ch)?.dead === true;
}

/** Whose turn it is. */
function acting(draft: Draft): Mini | null {
  const { combat } = draft.scene.board;
  return draft.mini(combat?.order[combat.turnIdx]?.miniId);
}

// ---------------------------------------------------------------- the end

/** Counts down what ends with the turn. Going back and forth in the order counts no turn twice. */
export function endTurn(draft: Draft, die: Die, now: number): void {
  const mini = acting(draft);
  const { combat } = draft.scene.board;
  if (!mini || !combat) return;
  for (const { id, marks, markBy } of turnMarksEnding(draft.scene.board.minis, mini.id)) {
    draft.set(id, { marks: marks ?? [], markBy });
  }
  const { added = [] } = combat.turn?.flags ?? {};
  dropBlowMarks(draft, mini.id, "end", (mark, on) => !added.includes(laidNow(mark, on)));
  const end = `${combat.round}:${mini.id}`;
  if (combat.ticked?.includes(end)) return;
  draft.fight({ ticked: [...(combat.ticked ?? []), end].slice(-TICKED_MAX) });
  const held = conditionsOf(mini);
  const left = held.flatMap((entry) => afterTurn(draft, mini, entry, die, now));
  if (held.some((entry) => entry.rounds !== null || entry.save)) setConditions(draft, mini.id, left);
}

/** What is left of a condition after its bearer's turn. A creature saves again; a player is asked to. */
function afterTurn(draft: Draft, mini: Mini, entry: ConditionEntry, die: Die, now: number): ConditionEntry[] {
  const { rounds, save, then } = entry;
  const isLast = rounds !== null && rounds <= 1;
  const less = isLast ? [] : [{ ...entry, rounds: rounds && rounds - 1 }];
  if (!save || (isLast && !then)) return less;
  const charId = charIdOf(mini);
  if (charId === null) {
    if (savesAgain(draft, mini, entry, die)) return [];
    hurtAgain(draft, mini, entry, die, now);
    return isLast ? secondStage(entry) : less;
  }
  const ability = save.abil.toLowerCase();
  const { mode } = saveMode({ saver: mini, ability, edition: editionOf(mini, draft.scene) || null });
  const why = { label: entry.id, src: capital(entry.id) };
  const words = { charId, kind: "save" as const, ...why, ability, ...(mode && { adv: mode }) };
  draft.ask(askRoll(words, { dc: save.dc, ends: entry.id }, now));
  return isLast ? [entry] : less; // what comes next waits for the player's roll
}

function savesAgain(draft: Draft, mini: Mini, { id, save, magic }: ConditionEntry, die: Die): boolean {
  const ability = save!.abil.toLowerCase() as AbilityKey;
  const { autoFail } = saveMode({ saver: mini, ability });
  const { mode } = saveRoll(mini, ability, magic === true, draft.scene);
  const faces = mode ? [die(20), die(20)] : [die(20)];
  const blessed = markDice(mini).reduce((sum, { sign }) => sum + sign * die(4), 0);
  const face = mode === "dis" ? Math.min(...faces) : Math.max(...faces);
  const total = face + (saveOf(mini, ability, draft.scene) ?? 0) + blessed;
  const ok = !autoFail && total >= save!.dc;
  draft.say(`${mini.name} ${ok ? "shakes off" : "stays"} ${id} (${total} against ${save!.dc}).`);
  return ok;
}

/** The damage that a condition's note promises for each save that fails. */
function hurtAgain(draft: Draft, mini: Mini, { note = "" }: ConditionEntry, die: Die, now: number): void {
  const [, n, sides, type = ""] = note.endsWith(LATER) ? (/^(\d+)d(\d+) (\w+)/.exec(note) ?? []) : [];
  if (!n) return;
  const faces = Array.from({ length: Number(n) }, () => die(Number(sides)));
  const dealt = damage([{ dice: `${n}d${sides}`, type }], [faces], false, defencesAt(mini, draft.scene));
  draft.say(`${mini.name} suffers ${dealt.lines.join(", ")}.`);
  hurt(draft, mini.id, dealt.total, now, { types: Object.keys(dealt.byType) });
}

/** What a second failure brings. */
function secondStage({ then, ...entry }: ConditionEntry): ConditionEntry[] {
  return then ? [{ ...entry, ...then, save: null }] : [];
}

/** Ends a condition after its player's save, or lets the second stage begin when its time is up. */
export function judgeSave(draft: Draft, id: string, cond: ConditionId, ok: boolean): void {
  const held = conditionsOf(draft.mini(id));
  const left = held.flatMap((entry) => {
    if (entry.id !== cond) return [entry];
    if (ok) return [];
    return entry.then && (entry.rounds ?? 1) <= 1 ? secondStage(entry) : [entry];
  });
  if (held.some((entry) => entry.id === cond)) setConditions(draft, id, left);
}

/** Ends what this creature's blows have left on others, where that ends at this point of its turn. */
function dropBlowMarks(
  draft: Draft,
  by: string,
  when: "start" | "end",
  isOver: (mark: string, on: string) => boolean = () => true,
): void {
  for (const { id, markBy } of draft.scene.board.minis)
    dropMarks(draft, id, (mark) => blowEnds(mark) === when && markBy?.[mark] === by && isOver(mark, id));
}

// ---------------------------------------------------------------- the beginning

/**
 * Gives whoever begins its turn all that it has again, and asks a dying character for its death save. Without a die nothing
 * recharges.
 */
export function beginTurn(draft: Draft, die: Die | null, now: number): void {
  const mini = acting(draft);
  if (!mini) {
    draft.fight({ turn: undefined });
    return;
  }
  const { la: _, ...uses } = mini.uses ?? ({} as MiniUses);
  const spent = (mini.spent ?? []).filter((key) => !die || !recharges(draft, mini, key, die));
  draft.set(mini.id, {
    ...(mini.react && { react: false }),
    ...(mini.uses?.la !== undefined && { uses }),
    ...(mini.spent && { spent }),
  });
  dropMarks(draft, mini.id, endsAtStart);
  dropBlowMarks(draft, mini.id, "start");
  endGrapples(draft);
  const turn = freshTurn(draft.mini(mini.id)!, draft.scene);
  const down = downOf(heroAt(mini, draft.scene)?.ch);
  draft.fight({ turn: down ? { ...turn, flags: { down: true } } : turn });
  const charId = charIdOf(mini);
  if (charId !== null && down && !down.dead && !down.stable) {
    draft.ask(askRoll({ charId, kind: "death", label: "Death save" }, {}, now));
  }
}

function recharges(draft: Draft, mini: Mini, key: string, die: Die): boolean {
  const [name = "", from] = key.split("|");
  const face = die(6);
  const back = face >= Number(from);
  draft.say(`${mini.name}, ${name}: ${face}, ${back ? "recharged" : "not yet"}.`);
  return back;
}
