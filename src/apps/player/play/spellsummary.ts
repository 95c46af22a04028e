// Which of the character's classes each chosen spell belongs to.

import { materialize } from "../../../character/spellstore";
import type { Sheet } from "../../../rules/types";
import { char } from "../app/app";
import { markDirtySilently } from "../app/save";

/**
 * Gives every spell of the open character to one of its classes and notes on the sheet whether that was a guess. True when
 * the record changed; that is saved without a repaint, so that a repaint may call this.
 */
export function syncSpellOwners(s: Sheet): boolean {
  const spells = char?.spells;
  if (!spells || !s.spellClassKeys.length) return false;
  const { changed } = materialize(spells, s.spellClassKeys, s.spellPrimaryKey);
  if (s.casting) s.casting.attributed = spells.attributed === "migrated" ? "migrated" : "exact";
  if (changed) markDirtySilently();
  return changed;
}
