// What the players may know of the creatures on the board. Nothing here changes what it is given.
import type { BusMessage, MessageOf } from "../bus/types";
import type { BoardCombat, CombatRow, Mini } from "./types";

/** The name of a creature whose own the players may not see. */
export const CREATURE_NAME = "Creature";

const TAG_MAX = 99;

const isTag = (tag: unknown): tag is number => typeof tag === "number" && tag >= 1 && tag <= TAG_MAX;
const nameOn = (one: { name?: unknown } | null | undefined) => (typeof one?.name === "string" ? one.name.trim() : "");
const isOwnToken = (id: unknown) => typeof id === "string" && id.startsWith("pc:");

/** The name that the players may see. */
export function publicName(mini: Mini | null | undefined): string {
  const known = isOwnToken(mini?.id) || !!mini?.owner || mini?.nameShown === true;
  return known ? nameOn(mini) || CREATURE_NAME : creatureLabel(mini);
}

/** "Creature", with the token's number when it has one. */
export function creatureLabel(mini: Mini | null | undefined): string {
  return isTag(mini?.tag) ? `${CREATURE_NAME} ${Math.round(mini.tag)}` : CREATURE_NAME;
}

/** The lowest number, 1 to 99, that no other token holds; 0 when all are taken. */
export function freeTag(minis: readonly Mini[], exceptId?: string): number {
  const others = Array.isArray(minis) ? (minis as readonly Mini[]).filter((mini) => mini.id !== exceptId) : [];
  const taken = new Set(others.map(({ tag }) => typeof tag === "number" && Math.round(tag)));
  for (let tag = 1; tag <= TAG_MAX; tag++) if (!taken.has(tag)) return tag;
  return 0;
}

/**
 * The DM's outgoing message with its creature numbered, so that the players can tell creatures apart; the message itself
 * when it needs none.
 */
export function tagMessage(
  msg: BusMessage,
  minis: readonly Mini[],
  isPlayers: (mini: Mini) => boolean = () => false,
): BusMessage {
  const board = Array.isArray(minis) ? (minis as readonly Mini[]) : [];
  if (msg?.t === "mini:add") {
    const { mini } = msg;
    if (!mini || isPlayers(mini)) return msg;
    if (mini.hidden) {
      // The players have not met it: it takes its number when it is revealed.
      const { tag, ...unnumbered } = mini;
      return tag === undefined ? msg : { ...msg, mini: unnumbered };
    }
    if (isTag(mini.tag) && !board.some((other) => other.id !== mini.id && other.tag === mini.tag)) return msg;
    const tag = freeTag(board, mini.id);
    return tag ? { ...msg, mini: { ...mini, tag } } : msg;
  }
  if (msg?.t !== "mini:update") return msg;
  const mini = board.find((other) => other.id === msg.id);
  if (msg.hidden === false && msg.reveal) {
    const tag = !mini || isPlayers(mini) || typeof mini.tag === "number" ? 0 : freeTag(board, mini.id);
    return tag ? { ...msg, tag, reveal: { ...msg.reveal, tag } } : msg;
  }
  const isRename = typeof msg.name === "string" && msg.tag === undefined;
  return isRename && typeof mini?.tag === "number" ? { ...msg, tag: mini.tag } : msg;
}

/** The tokens with the names that the players may see; a token whose name stays is the same record. */
export function publicMinis(minis: readonly Mini[]): Mini[] {
  if (!Array.isArray(minis)) return [];
  return (minis as readonly Mini[]).map((mini) => {
    const name = publicName(mini);
    return name === mini.name ? mini : { ...mini, name };
  });
}

/**
 * The aim that the players may see, without marks on hidden tokens; null when a hidden creature aims. `marked` holds the
 * token of each mark, in order.
 */
export function publicAim(
  msg: BusMessage | null | undefined,
  actor: Mini | null | undefined,
  marked?: readonly (Mini | null | undefined)[],
): MessageOf<"aim:set"> | null {
  if (msg?.t !== "aim:set" || !actor || actor.hidden) return null;
  const aim = structuredClone(msg);
  if (Array.isArray(aim.marks)) aim.marks = aim.marks.filter((_, i) => !marked?.[i]?.hidden);
  return aim;
}

interface ShownTurn {
  row: CombatRow; // whose turn the players see
  text: string; // the strip
}

/** The turn that the players may see. While a hidden creature acts, it stays with whoever acted before. */
function shownTurn(combat: BoardCombat | null | undefined, minis: readonly Mini[]): ShownTurn | null {
  const order = combat?.order;
  if (!combat?.active || !order?.length || combat.early) return null;
  const tokens = new Map((Array.isArray(minis) ? (minis as readonly Mini[]) : []).map((mini) => [mini.id, mini]));
  const tokenOf = (row: CombatRow | undefined) => (row?.miniId ? tokens.get(row.miniId) : undefined);
  const isUnseen = (row: CombatRow | undefined) => !!(tokenOf(row)?.hidden || row?.skip || tokenOf(row)?.defeated);
  const nameOf = (row: CombatRow) =>
    !row.miniId || isOwnToken(row.miniId) ? nameOn(row) || "?" : publicName(tokenOf(row));

  const rows = order.length;
  const current = Math.min(Math.max(Math.trunc(combat.turnIdx) || 0, 0), rows - 1);
  let at = current;
  let round = combat.round || 1;
  if (tokenOf(order[at])?.hidden) {
    do {
      if (at === 0) round--;
      at = (at + rows - 1) % rows;
    } while (at !== current && isUnseen(order[at]));
    if (at === current) return null;
  }
  const row = order[at];
  if (!row || round < 1) return null; // before the first round nobody had a turn

  const later = [...order.slice(at + 1), ...order.slice(0, at)].find((next) => !isUnseen(next));
  return { row, text: `Round ${round} · ${nameOf(row)}${later ? ` · next ${nameOf(later)}` : ""}` };
}

/**
 * Whose turn it is and who is next, as the players may know it: "Round 2 · Mira · next Creature 3". "" when there is nothing
 * to show.
 */
export function publicTurnStrip(combat: BoardCombat | null | undefined, minis: readonly Mini[]): string {
  return shownTurn(combat, minis)?.text ?? "";
}

/** The token of the turn that the strip shows; null without one. */
export function publicActiveId(combat: BoardCombat | null | undefined, minis: readonly Mini[]): string | null {
  return shownTurn(combat, minis)?.row.miniId ?? null;
}
