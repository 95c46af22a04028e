// What on the board is the player's. A character's own token has the id "pc:" and the character's id: `ownToken` of
// app/header/seat finds it. A summon, and the own token when the phone placed it, have the character's `ownerTag` as owner.
import type { Fx, Mini } from "../../../core/board/types";
import { ownHead } from "../../../core/board/zones";
import { findById, ownerTag } from "../../../core/read";
import { board, char } from "../app/app";

/** The open character's id, if it can own anything on the board; null while it has no name. */
export function boardIdentity(): string | null {
  return char?.id && char.id !== "unnamed" && char.name.trim() ? char.id : null;
}

/** The id of the character's own token; null without a character. */
export function selfTokenId(): string | null {
  return char ? `pc:${char.id}` : null;
}

/** Whether the player may drag this token: the character owns it. One that the DM placed for it is not owned. */
export function ownSummon(m: Pick<Mini, "owner"> | null | undefined): boolean {
  const id = boardIdentity();
  return !!id && !!m?.owner && m.owner === ownerTag(id);
}

/** Whether this token shows in fog and wins a press among others: the character's own, whoever placed it, or its summon. */
export function isOwn(m: Pick<Mini, "id" | "owner">): boolean {
  return m.id === selfTokenId() || (!!m.owner && m.owner === ownerTag(char?.id));
}

/** Whether the token is still on the board. */
export function onTable(m: Pick<Mini, "id">): boolean {
  return findById(board.minis, m.id) !== undefined;
}

/** The character's areas on the board, in drawing order. */
export function ownZones(): Fx[] {
  const id = boardIdentity();
  return id ? board.fx.filter((fx) => fx.id.startsWith(ownHead(id))) : [];
}

/** Whether a fight is on: then tokens move by Move, and only the DM places a character. */
export function fightOn(): boolean {
  return board.combat?.active === true;
}
