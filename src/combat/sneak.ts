// When Sneak Attack counts, and when a death save that was asked for is no longer wanted. Phone and DM's window both ask here.

import type { CharacterRecord } from "../character/types";
import type { BoardCombat, DeathSaves, Mini } from "../core/board/types";
import type { RollAskKind } from "../core/bus/types";
import { downOf } from "./down";
import type { RollMode } from "./modes";
import { canAct, hostile } from "./move";
import { listOf } from "./options";
import { distFt } from "./range";

/** One hit that may be a Sneak Attack. */
export interface SneakQuestion {
  mode: RollMode; // of the attack roll
  attacker: Mini | null; // its token
  target: Mini | null; // likewise
  minis: readonly Mini[]; // the board's
  combat: BoardCombat | null; // the fight
  used: boolean; // another hit of the same act already is one
}

/** A roll that the DM's window waits for. */
export interface PendingAsk {
  id: string; // of the request
  charId: string; // who rolls
  spec: { kind: RollAskKind }; // what
}

/** A character as the DM's window holds it, or that it could not be read. */
export type HeldCharacter = { hp: number | null; dead: boolean; ds: DeathSaves; failed?: false } | { failed: true };

/** Why a death save is no longer wanted, as shown. */
export type StaleReason = "back above 0 HP" | "dead" | "stable";

/** The running turn as a token's `sneakAt` notes it: round, ":" and turn index; "" without a fight. */
export function turnKey(combat: BoardCombat | null | undefined): string {
  if (!combat?.active) return "";
  return `${Math.max(1, Math.trunc(combat.round) || 1)}:${Math.max(0, Math.trunc(combat.turnIdx) || 0)}`;
}

/** Whether an ally of the attacker that can act stands within 5 feet of the target. */
export function allyNear(
  attacker: Mini | null | undefined,
  target: Mini | null | undefined,
  minis: readonly Mini[],
): boolean {
  if (!attacker || !target) return false;
  return listOf(minis).some(
    (m) => canAct(m) && m.id !== attacker.id && !hostile(m, attacker) && hostile(m, target) && distFt(m, target) <= 5,
  );
}

/** Whether an enemy that can act stands within 5 feet of a creature: that hampers its ranged attacks. */
export function enemyNear(attacker: Mini | null | undefined, minis: readonly Mini[]): boolean {
  return Boolean(attacker) && listOf(minis).some((m) => canAct(m) && hostile(m, attacker) && distFt(m, attacker!) <= 5);
}

/** Whether a hit qualifies, with the reason as shown. The weapon is not judged here: only the right ones carry the rider. */
export function sneakOk(q: SneakQuestion): { ok: boolean; why: string } {
  const now = turnKey(q.combat);
  if (q.used || (now && q.attacker?.sneakAt === now)) return { ok: false, why: "already used this turn" };
  if (q.mode === "adv") return { ok: true, why: "advantage" };
  if (q.mode === "dis") return { ok: false, why: "the attack has disadvantage" };
  return allyNear(q.attacker, q.target, q.minis)
    ? { ok: true, why: "an ally is within 5 ft of the target" }
    : { ok: false, why: "no advantage and no ally within 5 ft of the target" };
}

/** The pending death saves that are no longer wanted; `sheets` goes by character id. Whose character could not be read stays. */
export function staleDeathAsks(
  list: readonly PendingAsk[],
  sheets: ReadonlyMap<string, HeldCharacter>,
): { id: string; charId: string; why: StaleReason }[] {
  return listOf(list).flatMap((ask) => {
    const held = ask?.spec?.kind === "death" ? sheets.get(ask.charId) : undefined;
    const why = held && !held.failed ? staleReason(held.dead, held.hp, held.ds?.s) : "";
    return why ? [{ id: ask.id, charId: ask.charId, why }] : [];
  });
}

function staleReason(dead: boolean, hp: number | null | undefined, successes: number | undefined): StaleReason | "" {
  if (dead) return "dead";
  if (typeof hp === "number" && hp > 0) return "back above 0 HP";
  return (successes ?? 0) >= 3 ? "stable" : "";
}

/** Why a death save asked of the open character is no longer wanted; "" while it is, and for any other roll. */
export function phoneDeathStale(
  ask: { charId: string; kind: RollAskKind } | null | undefined,
  ch: CharacterRecord | null | undefined,
): StaleReason | "" {
  if (ask?.kind !== "death" || !ch || ch.id !== ask.charId) return "";
  const down = downOf(ch);
  const cur = ch.hp?.cur;
  if (down?.dead) return "dead";
  return typeof cur === "number" ? staleReason(false, cur, ch.hp.deathSaves?.s) : "";
}
