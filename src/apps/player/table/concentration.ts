import { endedZones, spellSlug } from "../../../core/board/zones";
import { board, bus, char, onChar } from "../app/app";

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
    const { id: owner, slug } = seen;
    if (!owner || owner !== before.id || slug === before.slug) return;
    // All of them first: each send takes its area off the phone's own copy of the board at once.
    for (const id of endedZones(board.fx, owner, slug)) bus.send({ t: "fx:del", id, owner });
  });
}
