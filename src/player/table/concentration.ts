import { board, bus, char, onChar } from "../app/app";
import { boardIdentity } from "./own";
import { tab } from "./state";
import { endedZones, spellSlug } from "./zones";

/** The open character and the spell that it concentrates on. */
const now = () => ({ id: char?.id, slug: spellSlug(char?.concentration) });

/**
 * Takes the open character's areas off the board when it stops concentrating on their spell. Opening another character
 * ends nothing. The boot of a joined phone starts it, so that it works before the Table tab is opened; call it once.
 */
export function watchConcentration(): void {
  let seen = now();
  onChar(() => {
    const before = seen;
    seen = now();
    const owner = boardIdentity();
    if (seen.id !== before.id || seen.slug === before.slug || !owner) return;
    // All of them first: each send takes its area off the phone's own copy of the board at once.
    const ended = endedZones(board.fx, owner, seen.slug);
    for (const id of ended) bus.send({ t: "fx:del", id, owner });
    if (!ended.length) return;
    if (tab.ownZone && ended.includes(tab.ownZone)) tab.ownZone = null;
    tab.dirty = true;
    tab.paint.placeBar();
  });
}
