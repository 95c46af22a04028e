// A spell's area that a player placed is known by its id alone: "p:", the character's id, ":", "c-" when it lasts by
// concentration, the spell's slug, "-" and a fresh id. Boards drop every other mark of its owner.
import { newId } from "../chance";
import type { Fx } from "./types";

/** Areas that one character may have on the board. */
export const PLAYER_FX_MAX = 4;

/** As long as boards keep an id. */
const ID_MAX = 80;

/** A slug of at least this length may have been cut short. */
const CUT_MIN = 15;

const LASTING = "c-";

/** How the ids of a character's areas begin. */
export function ownHead(charId: string): string {
  return `p:${charId}:`;
}

/** Whose area this is, from its id; "" for one of the DM's. */
export function zoneOwner(id: string): string {
  return /^p:([^:]*):/.exec(id)?.[1] ?? "";
}

/** A spell's name as its areas' ids have it. Here an apostrophe becomes a dash, unlike in the ids of a fight's options. */
export function spellSlug(name: string | null | undefined): string {
  return (name ?? "")
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "");
}

/** The id of a new area, at most 80 characters. */
export function zoneId(charId: string, spell: string, conc: boolean): string {
  const head = ownHead(charId) + (conc ? LASTING : "");
  const tail = `-${newId()}`;
  const room = Math.max(1, ID_MAX - head.length - tail.length);
  const slug = spellSlug(spell).slice(0, room).replace(/-+$/, "");
  return head + (slug || "area".slice(0, room)) + tail;
}

/** The slug in an area's id, which may have been cut short. */
export function zoneSlug(id: string): string {
  const spell = id.split(":").slice(2).join(":");
  const pieces = (spell.startsWith(LASTING) ? spell.slice(LASTING.length) : spell).split("-");
  return pieces.slice(0, -2).join("-");
}

/** Ids of the character's areas that last by concentration on another spell than this one; "" for none. */
export function endedZones(fx: readonly Fx[], charId: string, concentration: string): string[] {
  const now = spellSlug(concentration);
  const isKept = (slug: string) => slug !== "" && (slug === now || (slug.length >= CUT_MIN && now.startsWith(slug)));
  return fx
    .map(({ id }) => id)
    .filter((id) => id.startsWith(ownHead(charId) + LASTING) && !(now && isKept(zoneSlug(id))));
}
