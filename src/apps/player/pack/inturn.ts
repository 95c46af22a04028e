// Drinking or feeding a potion in a fight takes a part of the character's turn, which the DM's window counts.
import type { InventoryEntry } from "../../../character/types";
import { myTurn } from "../../../combat/seat";
import { isPotion } from "../../../gear/inventory";
import { board, char } from "../app/app";
import { noteOpen } from "../app/edit";
import { confirmSheet } from "../app/sheets";
import { act } from "../fight/act";
import { optionsOf } from "../fight/combat/options";
import { fightNow, shownRows } from "../fight/combat/rows";

/**
 * Uses something of the Pack. `use` answers whether it was used up: then the turn pays for a potion. Where the turn has no room
 * for one, the player is asked first, since the DM may have allowed it.
 */
export async function useInTurn(e: InventoryEntry, use: () => Promise<boolean>): Promise<void> {
  const c = char;
  if (!c || !isPotion(e) || !board.combat?.active || !myTurn(board.combat, c)) {
    await use();
    return;
  }
  const isSame = noteOpen();
  await optionsOf(c);
  if (!isSame()) return;
  const now = fightNow(c);
  const row = [...shownRows(now, "bonus"), ...shownRows(now, "action")].find(({ opt }) => opt.std === "potion");
  if (row && !row.ok) {
    const question = {
      title: e.name,
      text: `Your turn has no room for it: ${row.reason}.`,
      yes: "Use it all the same",
    };
    confirmSheet(question, () => void (isSame() && use()));
    return;
  }
  if ((await use()) && row && isSame()) void act({ ...row.opt, name: e.name }, row.cost, [], null);
}
