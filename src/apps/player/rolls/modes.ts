// What the open character's own conditions do to its rolls. They are read off its token on the board; without one, the
// conditions that the player keeps on the sheet count.

import type { AbilityKey } from "../../../catalogue/rows";
import { wholeNumber } from "../../../character/values";
import { markDice } from "../../../combat/buffs/marks";
import { attackMode, checkMode, saveMode } from "../../../combat/modes";
import { CONDS } from "../../../core/board/limits";
import type { ConditionEntry, ConditionId, Mini } from "../../../core/board/types";
import { type ModeChoice, rollAsk } from "../../../core/dice/rolls";
import type { PairOptions } from "../../../core/physdice";
import { char } from "../app/app";
import { ownToken } from "../app/header/seat";

/** The rolls that conditions bear on. Initiative is a check. */
export type TestKind = "attack" | "save" | "check";

/** What the conditions do to a roll. */
export interface ConditionMode {
  mode: ModeChoice; // what they come to
  adv: string[]; // reasons for advantage, as shown
  dis: string[]; // reasons for disadvantage
  autoFail: ConditionId | ""; // makes the save fail: told, never applied
}

/** The conditions that the player keeps on the open sheet, each once. */
export function selfConditions(): ConditionId[] {
  const kept = new Set<unknown>(Array.isArray(char?.conds) ? char.conds : []);
  return [...kept].flatMap((id) => CONDS.find((known) => known === id) ?? []);
}

/** Whether the board has the character's own token; then the DM keeps its conditions. */
export function hasDmToken(): boolean {
  return ownToken() !== undefined;
}

/** A token in place of the one that the board does not have, with the conditions that the player keeps. */
function standIn(): Mini {
  const conds = selfConditions().map((id): ConditionEntry => ({ id, rounds: null, save: null }));
  const exh = wholeNumber(char?.exhaustion, 0);
  return { id: `pc:${char?.id}`, name: "", gx: 0, gy: 0, cells: 1, color: "", conds, ...(exh && { exh }) };
}

/** What the character's conditions do to a roll; `ability` is a save's. */
export function conditionRollMode(kind: TestKind, ability?: AbilityKey): ConditionMode {
  const token = ownToken() ?? standIn();
  const edition = char?.edition || "classic";
  const save = kind === "save" ? saveMode({ saver: token, ability: ability ?? "", edition }) : null;
  const other = () =>
    kind === "attack" ? attackMode({ attacker: token, band: "in", edition }) : checkMode({ actor: token, edition });
  const found = save ?? other();
  const isDown = char?.hp?.cur === 0; // the DM's token may not say so yet
  const isBodily = ability === "str" || ability === "dex";
  const words = (reasons: string[]) => reasons.map((why) => why.replace(/^attacker /, ""));
  return {
    mode: found.mode === "adv" ? 1 : found.mode === "dis" ? -1 : 0,
    adv: words(found.adv),
    dis: words(found.dis),
    autoFail: save?.autoFail || (save && isDown && isBodily ? "unconscious" : ""),
  };
}

/**
 * The player's choice together with the character's conditions: how to roll, and why, for the roll's label; `why` is "" when
 * they play no part.
 */
export function rollModeWith(
  player: ModeChoice,
  kind: TestKind,
  ability?: AbilityKey,
): Required<PairOptions> & { why: string } {
  const { mode, adv, dis } = conditionRollMode(kind, ability);
  const both = Math.sign(player + mode); // one of each cancels
  const why = (mode > 0 ? adv : mode < 0 ? dis : []).join(", ");
  return { adv: both > 0, dis: both < 0, why: player * mode < 0 ? `${why} cancels it` : why };
}

/** What to show beside the choice: "Poisoned: Disadvantage"; "" when nothing applies. */
export function conditionNote(kind: TestKind, ability?: AbilityKey): string {
  const { adv, dis, autoFail } = conditionRollMode(kind, ability);
  const told = [
    [dis.join(", "), "Disadvantage"],
    [adv.join(", "), "Advantage"],
    [autoFail, "STR and DEX saves fail"],
  ] as const;
  return told
    .filter(([why]) => why)
    .map(([why, effect]) => `${why.charAt(0).toUpperCase()}${why.slice(1)}: ${effect}`)
    .join(" · ");
}

/**
 * Rolls the d4 of each Bless and Bane on the character's token and gives their sum, below 0 for Bane. The caller adds it
 * to its own roll. A closed dice box counts 0.
 */
export async function markDie(label?: string): Promise<number> {
  let sum = 0;
  for (const { sign, name } of markDice(ownToken())) {
    const res = await rollAsk("1d4", {}, { label: `${label || "Roll"} - ${name}` });
    sum += sign * (res?.total ?? 0);
  }
  return sum;
}
