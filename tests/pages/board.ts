// The Player with its Table tab, and in the Fight tab's place one wide button that notes every press.

import { board, char } from "../../src/apps/player/app/app";
import { armTemplate } from "../../src/apps/player/app/hooks";
import { markDirty } from "../../src/apps/player/app/save";
import { ROOMS } from "../../src/apps/player/app/tabs/rooms";
import { button } from "../../src/core/elements";

// Loaded as the app does it, so that their style sheets come along.
const { startAim, startMove } = await import("../../src/apps/player/fight/aim");
const { openSummon } = await import("../../src/apps/player/spells/summons");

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

await import("../../src/apps/player/main");
