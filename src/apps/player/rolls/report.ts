// Every roll of the Player ends here: it goes to the DM, the dice fly, the card shows it and the history keeps it.

import type { MessageOf } from "../../../core/bus/types";
import {
  canReenter,
  floorDamage,
  mergeNote,
  parseDice,
  type RollKind,
  type RollResult,
  remark,
  rerollD20,
  rollAsk,
  rollLine,
  rollNote,
} from "../../../core/dice/rolls";
import { button } from "../../../core/elements";
import type { PairOptions } from "../../../core/physdice";
import { naturalD20, play } from "../../../feel/tray";
import type { RollTraits } from "../../../rules/types";
import { bus, char } from "../app/app";
import { noteOpen } from "../app/edit";
import { toast } from "../app/sheets";
import { restartAfterThrow, showRollCard } from "./rollcard";

/** Changes a roll's total and note, by its faces as Reliable Talent does, or by dice rolled beside it, such as Bless. */
export type RollAdjust = (res: RollResult) => void;

/** What a report may have besides the roll. */
export interface ReportOptions {
  ask?: string; // id of the DM's request that it answers; the card then offers nothing
  adjust?: RollAdjust; // what was done to the total: done again when the roll is repeated, never sent
  rerolled?: true; // Lucky has had its turn
}

/**
 * Reports a finished roll. True once its throw is over, false when there was none. Do not wait for it: a toast raised in
 * the same task becomes the card's own line.
 */
export async function report(
  res: RollResult | null,
  kind: RollKind = "",
  note = "",
  opts: ReportOptions = {},
): Promise<boolean> {
  if (!res) return false;
  bus.send(messageOf(res, kind, note, opts.ask));
  const thrown = res.phys ? false : play(res, kind);
  keep(res, kind, note);
  if (kind !== "dice") {
    const offers = !opts.ask;
    showRollCard(res, kind, note, {
      ...(offers && canReenter(res, kind) && { again: () => void reenter(res, kind, note, opts) }),
      ...(offers && !opts.rerolled && luckyApplies(res, kind) && { lucky: () => void reroll(res, kind, note, opts) }),
    });
  }
  const isThrown = await thrown;
  if (isThrown) restartAfterThrow();
  return isThrown;
}

function messageOf(res: RollResult, kind: RollKind, note: string, ask = ""): MessageOf<"roll:report"> {
  return {
    t: "roll:report",
    who: char?.name || "player",
    ...(char?.id && { owner: char.id }),
    expr: res.expr.slice(0, 64),
    total: res.total,
    rolls: res.rolls.slice(0, 60),
    kind: (kind || "roll").slice(0, 24),
    note: mergeNote(note, res.note.trim()).slice(0, 140),
    ...(res.phys && { src: "phys" }),
    ...(/^[\w:-]{1,40}$/.test(ask) && { ask }),
  };
}

// ---------------------------------------------------------------- rolling

/**
 * Rolls, reports and toasts the line: what every dice chip and roll button does. Null when the player closed the dice box,
 * when another character has opened meanwhile, or for an expression that cannot be read, which it says. The result may be
 * applied to the open character at once.
 */
export async function rollAndReport(
  expr: string,
  kind: RollKind = "",
  label = "",
  opts: PairOptions & { adjust?: RollAdjust } = {},
): Promise<RollResult | null> {
  if (!parseDice(expr)) {
    toast(`cannot roll "${expr}"`, "bad");
    return null;
  }
  const res = await forSameCharacter(rollAsk(expr, opts, { label: label || kind || "roll" }));
  return res && finish(res, kind, label, { adjust: opts.adjust });
}

/** What a roll waits for, such as typed dice. When another character has opened by then, it is nobody's: null. */
export async function forSameCharacter<Got>(waited: Promise<Got | null>): Promise<Got | null> {
  const isSame = noteOpen();
  const got = await waited;
  return isSame() ? got : null;
}

function adjust(res: RollResult, change: RollAdjust | undefined): void {
  try {
    change?.(res);
  } catch (error) {
    console.error("[player] a roll was reported without its adjustment", error);
  }
}

/** Reports a roll with its line as a toast, which becomes the card's. */
function finish(res: RollResult, kind: RollKind, label: string, opts: ReportOptions): RollResult {
  adjust(res, opts.adjust);
  floorDamage(res, kind);
  void report(res, kind, label, opts);
  toast(`${label && `${label}: `}${rollLine(res)} ${rollNote(res)}`.trim());
  return res;
}

/** Rolls the same again with real dice. The first roll stands, with whatever it did. */
async function reenter(res: RollResult, kind: RollKind, note: string, opts: ReportOptions): Promise<void> {
  const label = note.trim();
  const mode = { adv: res.mode === "adv", dis: res.mode === "dis" };
  const title = `${label || kind || "roll"} - re-entered`;
  const again = await forSameCharacter(rollAsk(res.expr, mode, { label: title, ask: true }));
  if (again) finish(again, kind, `${label} re-entered`.trim(), { adjust: opts.adjust });
}

/** A button that shows dice and rolls them; "damage" unless told otherwise. */
export function diceChip(expr: string, kind: RollKind = "damage", label?: string): HTMLButtonElement {
  const throwIt = (event: MouseEvent) => {
    event.preventDefault(); // it may stand in a summary or a row that opens
    event.stopPropagation();
    void rollAndReport(expr, kind, label);
  };
  return button(expr, throwIt, "rolls num");
}

// ---------------------------------------------------------------- Lucky

/** The rolls of a d20 in which Lucky may roll a 1 again. A death save counts where it is rolled. */
const LUCKY: readonly RollKind[] = ["attack", "save", "check", "initiative"];

let traits: RollTraits | null = null;

/** Hands over the open sheet's roll traits, or none, for the card's offer of Lucky. */
export function setRollTraits(now: RollTraits | null): void {
  traits = now;
}

/** Whether the card may offer to roll a 1 again. */
export function luckyApplies(res: RollResult, kind: RollKind): boolean {
  return !!traits?.lucky && !res.phys && LUCKY.includes(kind) && naturalD20(res) === 1;
}

/** Rolls the 1 again, and the new face counts, whatever it is. */
async function reroll(res: RollResult, kind: RollKind, note: string, opts: ReportOptions): Promise<void> {
  const die = await forSameCharacter(rollAsk("1d20", {}, { label: "Lucky - roll the 1 again" }));
  if (!die) return;
  const next = rerollD20(res, die.total);
  if (die.phys) next.phys = true;
  remark(next, "Lucky: the 1 rolled again");
  adjust(next, opts.adjust);
  const label = `${note && `${note} - `}Lucky reroll`;
  void report(next, kind, label, { adjust: opts.adjust, rerolled: true });
  toast(`${label}: ${rollLine(next)}`);
}

// ---------------------------------------------------------------- history

/** One roll as the dice drawer lists and stores it. */
export interface RollHistoryEntry {
  who: string; // the character's name, "you" for none
  what: string; // the roll's label, else its kind, and the dice
  total: number;
  nat: number | null; // its natural d20
  t: number; // when, ms since the epoch
}

/** Rolls kept for the page's life, of every character. */
const KEPT = 40;

type Listener = (res: RollResult, kind: RollKind, note: string) => void;

let kept: { charId: string | null; entry: RollHistoryEntry }[] = []; // newest first
const listeners: Listener[] = [];

function keep(res: RollResult, kind: RollKind, note: string): void {
  const entry: RollHistoryEntry = {
    who: char?.name || "you",
    what: `${note || kind || "roll"} ${res.expr}`,
    total: res.total,
    nat: naturalD20(res),
    t: Math.max(Date.now(), (kept[0]?.entry.t ?? 0) + 1), // no two alike
  };
  kept = [{ charId: char?.id ?? null, entry }, ...kept].slice(0, KEPT);
  for (const listener of [...listeners]) {
    try {
      listener(res, kind, note);
    } catch (error) {
      console.error("[player] a roll was not taken up", error);
    }
  }
}

/** Calls `fn` for every later roll, for the page's life. */
export function onRoll(fn: Listener): void {
  listeners.push(fn);
}

/** The last rolls that this page made for a character, or for none, newest first. */
export function recentRolls(id: string | null = null): RollHistoryEntry[] {
  return kept.filter(({ charId }) => charId === id).map(({ entry }) => entry);
}

/** Forgets them, when the player clears the history. */
export function forgetRolls(id: string | null = null): void {
  kept = kept.filter(({ charId }) => charId !== id);
}
