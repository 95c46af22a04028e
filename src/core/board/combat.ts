// The initiative tracker.
import { clamp } from "../geo";
import { dictionary, flag, isNumber, isRecord, ownerTag, present, record, text, trimmed, whole } from "../read";
import { COMBAT_MAX } from "./limits";
import type { BoardCombat, BoardState, CombatRow, PcUse, Turn, TurnDeeds } from "./types";

const REVISION_MAX = 1_000_000_000;
const PC_USE_MAX = 24; // characters, and resources of each
const TRUE_DEEDS = ["disengage", "dodge", "rage", "stood", "quickened", "twinned", "still", "down", "second"] as const;

/** A tracker's revision; nothing for anything but a number. Every revision has this one limit, so that any two compare. */
export function readRevision(value: unknown): number | undefined {
  return isNumber(value) ? clamp(Math.floor(value), 0, REVISION_MAX) : undefined;
}

/** A clean tracker; null without a named row. */
export function sanitizeCombat(raw: unknown): BoardCombat | null {
  const r = record(raw);
  const order: CombatRow[] = [];
  for (const row of Array.isArray(r.order) ? r.order : []) {
    if (order.length >= COMBAT_MAX) break;
    const clean = readRow(row);
    if (clean) order.push(clean);
  }
  if (!order.length) return null;
  const ticked = (Array.isArray(r.ticked) ? r.ticked : [])
    .filter((end): end is string => typeof end === "string" && /^\d{1,3}:.{1,80}$/.test(end))
    .slice(-2 * COMBAT_MAX);
  return present<BoardCombat>({
    active: r.active !== false,
    round: whole(r.round, 1, 999, 1),
    turnIdx: whole(r.turnIdx, 0, order.length - 1, 0),
    order,
    rev: readRevision(r.rev),
    gap: flag(r.gap),
    early: flag(r.early),
    ticked: ticked.length ? ticked : undefined,
    turn: sanitizeTurn(r.turn) ?? undefined,
    pcUse: sanitizePcUse(r.pcUse) ?? undefined,
  });
}

function readRow(raw: unknown): CombatRow | null {
  const r = record(raw);
  const name = trimmed(r.name, 40);
  if (!name) return null;
  return present<CombatRow>({
    miniId: typeof r.miniId === "string" && r.miniId ? r.miniId : null,
    name,
    init: whole(r.init, -20, 99, 0),
    charId: ownerTag(r.charId) || undefined,
    reseat: flag(r.reseat),
    skip: flag(r.skip),
  });
}

/** A clean turn record; null for anything but a record. */
export function sanitizeTurn(r: unknown): Turn | null {
  if (!isRecord(r)) return null;
  const move = record(r.move);
  const deeds = record(r.flags);
  const flags: TurnDeeds = {};
  for (const deed of TRUE_DEEDS) if (deeds[deed] === true) flags[deed] = true;
  const light = text(deeds.light, 40);
  if (light) flags.light = light;
  const added = (Array.isArray(deeds.added) ? deeds.added : []).map((id) => text(id, 80)).filter(Boolean);
  if (added.length) flags.added = added.slice(0, 9);
  const crit = text(deeds.crit, 80);
  if (crit) flags.crit = crit;
  const begun = text(deeds.begun, 24);
  if (begun) flags.begun = begun;
  const shield = whole(deeds.shield, 0, 9, 0);
  if (shield) flags.shield = shield;
  const teleport = whole(deeds.teleport, 0, 999, 0);
  if (teleport) flags.teleport = teleport;
  return {
    miniId: text(r.miniId, 80) || null,
    action: whole(r.action, 0, 9, 0),
    bonus: whole(r.bonus, 0, 9, 0),
    extra: whole(r.extra, 0, 9, 0),
    attacks: whole(r.attacks, 0, 9, 0),
    perAction: whole(r.perAction, 0, 9, 1),
    move: {
      speed: whole(move.speed, 0, 999, 0),
      used: whole(move.used, 0, 999, 0),
      dash: whole(move.dash, 0, 999, 0),
    },
    interact: whole(r.interact, 0, 9, 0),
    slotSpell: r.slotSpell === true,
    laMax: whole(r.laMax, 0, 9, 0),
    flags,
  };
}

/** What was spent of each character; null when nothing was. */
export function sanitizePcUse(raw: unknown): PcUse | null {
  const characters = Object.entries(record(raw))
    .filter(([id]) => /^[\w.-]{1,40}$/.test(id))
    .map(([id, spent]) => [id, readSpending(spent)] as const)
    .filter(([, spent]) => spent.length)
    .slice(0, PC_USE_MAX);
  return characters.length ? dictionary(characters.map(([id, spent]) => [id, dictionary(spent)])) : null;
}

function readSpending(raw: unknown): [resource: string, uses: number][] {
  return Object.entries(record(raw))
    .filter(([resource]) => /^[a-z\d_:-]{1,40}$/.test(resource))
    .map(([resource, uses]): [string, number] => [resource, whole(uses, 0, 99, 0)])
    .filter(([, uses]) => uses > 0)
    .slice(0, PC_USE_MAX);
}

/**
 * Takes the rows out for which `test` holds and keeps the turn where it belongs. Ends the fight with its last row. False
 * when none went.
 */
export function dropCombatRows(board: BoardState, test: (row: CombatRow) => boolean): boolean {
  const fight = board.combat;
  if (!fight) return false;
  const before = fight.order.length;
  for (let i = before - 1; i >= 0; i--) {
    const row = fight.order[i];
    if (!row || !test(row)) continue;
    const endsRound = i === fight.turnIdx && i === fight.order.length - 1;
    fight.order.splice(i, 1);
    if (i < fight.turnIdx) fight.turnIdx--;
    if (fight.turnIdx >= fight.order.length) fight.turnIdx = 0;
    if (endsRound) fight.round = Math.min(999, fight.round + 1);
  }
  const dropped = fight.order.length < before;
  if (dropped && !fight.order.length) board.combat = null;
  return dropped;
}

/**
 * The token whose turn it is, hidden or not; null without a fight and on a row without a token. Players' views take
 * `publicActiveId`.
 */
export function activeMiniId(board: BoardState | null | undefined): string | null {
  const fight = board?.combat;
  if (!fight?.active || !fight.order.length) return null;
  return fight.order[clamp(fight.turnIdx, 0, fight.order.length - 1)]?.miniId ?? null;
}
