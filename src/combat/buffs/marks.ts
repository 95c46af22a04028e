// What the marks on a token add to its numbers.
import type { Mini } from "../../core/board/types";

/** Armour class that a mark adds. */
const MARK_AC = new Map([
  ["shield of faith", 2],
  ["haste", 2],
  ["shimmering shield", 2], // a monster's legendary action lays it
  ["shield", 5], // the reaction
]);

/** Marks that add a d4 to attacks and saves, or take one away. */
const MARK_DIE = new Map<string, { sign: 1 | -1; name: "Bless" | "Bane" }>([
  ["bless", { sign: 1, name: "Bless" }],
  ["bane", { sign: -1, name: "Bane" }],
]);

/** What a token's marks add to its armour class. */
export function acBonus(m: Pick<Mini, "marks"> | null | undefined): number {
  return (m?.marks ?? []).reduce((sum, mark) => sum + (MARK_AC.get(mark.toLowerCase()) ?? 0), 0);
}

/** The d4s that a token's marks add to its attacks and saves, or take away, in the order of the marks. */
export function markDice(m: Pick<Mini, "marks"> | null | undefined): { sign: 1 | -1; name: "Bless" | "Bane" }[] {
  return (m?.marks ?? []).flatMap((mark) => MARK_DIE.get(mark.toLowerCase()) ?? []);
}

// ---------------------------------------------------------------- spells that last on their caster

/** The mark of a spell that acts again while it lasts, with the level of the slot that was paid: "Spiritual Weapon (3)". */
export const markOf = (spell: string, level: number): string => (level ? `${spell} (${level})` : spell);

/** The spell that such a mark names. */
export const spellOfMark = (mark: string): string => mark.replace(/ \(\d\)$/, "");

const MINUTES = new Set(["Shillelagh", "Produce Flame", "Innate Sorcery"]);

/** Whether a mark tells of something that lasts for a minute or so, and so no longer than a fight. */
export const isLasting = (mark: string): boolean => spellOfMark(mark) !== mark || MINUTES.has(mark);

// ---------------------------------------------------------------- what blows with mastered weapons leave

/** Until when such a mark lasts: the start or the end of its setter's next turn. */
const BLOWS = new Map<string, "start" | "end">([
  ["Sap", "start"],
  ["Slowed", "start"],
  ["Vex", "end"],
]);

/** When a blow's mark ends with its setter's turn; undefined for any other mark. */
export const blowEnds = (mark: string): "start" | "end" | undefined => BLOWS.get(mark);

/** How the setter's turn notes that it laid the mark just now, so that the mark outlasts it. */
export const laidNow = (mark: string, on: string): string => `${mark} ${on}`;
