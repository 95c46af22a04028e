// Whom the hero fights: "Goblin x2 + Wolf".
import { type FightEntry, MAX_FOES } from "../format";

/**
 * Reads "Goblin x2 + Wolf". Empty with a message when any part of it is wrong. A fight holds twelve kinds; `left` counts
 * those past them, which are not taken.
 */
export function parseMonsters(text: string): { monsters: FightEntry[]; error: string | null; left: number } {
  const fail = (error: string) => ({ monsters: [], error, left: 0 });
  const pieces = text
    .split("+")
    .map((piece) => piece.trim())
    .filter(Boolean);
  if (!pieces.length) return fail('name the monsters: "Goblin x2 + Wolf"');
  const monsters: FightEntry[] = [];
  for (const piece of pieces) {
    const counted = /\sx\s*(\d{1,2})$/i.exec(piece);
    const count = Number(counted?.[1] ?? 1);
    if (count < 1 || count > MAX_FOES) return fail("between 1 and 12 of each monster");
    monsters.push({ name: counted ? piece.slice(0, counted.index).trim() : piece, count });
  }
  return { monsters: monsters.slice(0, MAX_FOES), error: null, left: Math.max(0, monsters.length - MAX_FOES) };
}

/** A list of foes as text, every count written out. */
export function monstersText(list: readonly FightEntry[]): string {
  return list.map((entry) => `${entry.name} x${entry.count || 1}`).join(" + ");
}
