// Whose turn it is, and who is down. Every screen of a phone asks this, so it stands apart from the rest of the rules.

import type { CharacterRecord } from "../../character/types";
import { ownerTag } from "../../core/board/read";
import type { BoardCombat, CombatRow } from "../../core/board/types";

/** A character at 0 hit points, or dead. */
export interface DownState {
  dead: boolean; // by death saves, massive damage or exhaustion
  stable: boolean; // makes no more death saves
  s: number; // successful ones, 0 to 3
  f: number; // failed ones, 0 to 3
  cause: "saves" | "massive" | ""; // what the sheet says that it died of
}

/** The row whose turn it is; null without a running fight. */
export function currentRow(combat: BoardCombat | null | undefined): CombatRow | null {
  if (!combat?.active || !combat.order?.length) return null;
  const at = Math.min(combat.order.length - 1, Math.max(0, Math.trunc(combat.turnIdx) || 0));
  return combat.order[at] ?? null;
}

const sameName = (text: string | null | undefined) => (text ?? "").trim().toLowerCase();

/** What tells a character in the order of a fight. */
type Named = Pick<CharacterRecord, "id" | "name">;

/** Whether a row of the order is this character's. */
export function isCharacterRow(row: CombatRow | null | undefined, ch: Named | null | undefined): boolean {
  if (!row || !ch?.id) return false;
  if (row.charId === ownerTag(ch.id)) return true;
  if (row.miniId) return row.miniId === `pc:${ch.id}`;
  return sameName(ch.name) !== "" && sameName(ch.name) === sameName(row.name);
}

/** Whether it is this character's turn. While a creature acts that the players cannot see, the turn on show is over. */
export function myTurn(combat: BoardCombat | null | undefined, ch: Named | null | undefined): boolean {
  return !combat?.gap && isCharacterRow(currentRow(combat), ch);
}

// ---------------------------------------------------------------- at 0 hit points

/** Whether a character has no hit points left. */
export const atZero = (ch: CharacterRecord | null | undefined) => typeof ch?.hp?.cur === "number" && ch.hp.cur <= 0;

const saves = (n: unknown) => Math.min(3, Math.max(0, Math.trunc(Number(n)) || 0));

/** How a character is down or dead; null while it is up. */
export function downOf(ch: CharacterRecord | null | undefined): DownState | null {
  if (!ch) return null;
  const [s, f] = [saves(ch.hp?.deathSaves?.s), saves(ch.hp?.deathSaves?.f)];
  const zero = atZero(ch);
  const dead = (zero && f === 3) || Math.trunc(Number(ch.exhaustion ?? 0)) >= 6;
  if (!zero && !dead) return null;
  return { dead, stable: !dead && s === 3, s, f, cause: ch.hp?.deathCause ?? "" };
}
