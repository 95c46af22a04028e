// The Player with its Table tab, and in the Fight tab's place one wide button that notes every press.

import { button } from "../../src/core/elements";
import { board, char } from "../../src/player/app/app";
import { armTemplate } from "../../src/player/app/hooks";
import { markDirty } from "../../src/player/app/save";
import { ROOMS } from "../../src/player/app/tabs/rooms";

// Loaded as the app does it, so that their style sheets come along.
const { startAim, startMove } = await import("../../src/player/fight/aim");
const { openSummon } = await import("../../src/player/spells/summons");

const kit = {
  board,
  armTemplate,
  openSummon,
  startAim,
  startMove,
  sent: [] as unknown[], // what an aim gave back
  pressed: 0, // presses on the Fight tab
  concentrate(spell: string | undefined) {
    if (char) char.concentration = spell;
    markDirty();
  },
};
export type BoardKit = typeof kit;
Object.assign(globalThis, { kit });

ROOMS.set("combat", async () => ({
  init(pane) {
    const row = button("A row of the Fight tab", () => kit.pressed++, "block");
    row.style.height = "100%";
    pane.append(row);
  },
}));

await import("../../src/player/app/boot");
