// The steps of the guided build without the build around them: each is a page of its own, opened from the first tab.

import { loadClasses, loadFeats, loadRaces, loadSpells } from "../../src/catalogue/data";
import type { CharacterRecord } from "../../src/character/types";
import { button, card } from "../../src/core/elements";
import { char } from "../../src/player/app/app";
import { markDirty, openNew } from "../../src/player/app/save";
import { ROOMS } from "../../src/player/app/tabs/rooms";
import { sheetTab } from "../../src/player/play/sheettab";
import { buildSheet, loadRefs } from "../../src/rules/sheet";

// A module's own style sheet comes along only where it is loaded as the app does it.
const { browsePicker } = await import("../../src/player/guide/picker");
const { chooseSpells, spellPool } = await import("../../src/player/guide/spellchooser");

/** Opens a new character that has got this far. */
function begin(given: Partial<CharacterRecord> = {}): void {
  openNew();
  Object.assign(char!, given);
  markDirty();
}

const kit = {
  begin,
  browsePicker,
  buildSheet,
  chooseSpells,
  loadClasses,
  loadFeats,
  loadRaces,
  loadRefs,
  loadSpells,
  markDirty,
  spellPool,
};
export type GuideKit = typeof kit;
Object.assign(globalThis, { kit });

ROOMS.set("character", async () =>
  sheetTab({
    nobody: "Nobody is being built.",
    failed: "Not drawn",
    draw: () => [card("Guided build", button("Nothing yet"), char?.name ?? "")],
  }),
);

await import("../../src/player/app/boot");
