// The steps of the guided build without the build around them: all stand on the first tab, one below the other.

import { char } from "../../src/apps/player/app/app";
import { derived } from "../../src/apps/player/app/derived";
import { markDirty, openNew } from "../../src/apps/player/app/save";
import { sheetTab } from "../../src/apps/player/app/sheettab";
import { ROOMS } from "../../src/apps/player/app/tabs/rooms";
import { loadClasses, loadFeats, loadRaces, loadSpells } from "../../src/catalogue/data";
import type { CharacterRecord } from "../../src/character/types";
import { card } from "../../src/core/elements";
import { buildSheet, loadRefs } from "../../src/rules/sheet";

// A module's own style sheet comes along only where it is loaded as the app does it.
const { browsePicker } = await import("../../src/apps/player/guide/picker");
const { chooseSpells, spellPool } = await import("../../src/apps/player/guide/spellchooser");
const origin = await import("../../src/apps/player/guide/origin");
const { featPicker } = await import("../../src/apps/player/guide/featpicker");
const { bonusCantripCard, bonusCantripFor, raceGrantPicker } = await import("../../src/apps/player/guide/grantspells");
const { paintFeatStep } = await import("../../src/apps/player/guide/feats");
const { paintSpellStep } = await import("../../src/apps/player/guide/spells");
const refs = await loadRefs();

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
  takeFeat: () => featPicker(refs, derived()!),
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
    draw(s) {
      const step = (...content: (HTMLElement | null)[]) =>
        card(null, ...content.filter((one): one is HTMLElement => !!one));
      const cantrip = bonusCantripFor(s, "race");
      const [feats, spells] = [card("Feats"), card("Spells")];
      paintFeatStep(feats, refs, s);
      paintSpellStep(spells, s);
      return [
        step(
          origin.raceRow(refs, s),
          s.race?.subraces?.length ? origin.subraceRow(refs, s) : null,
          s.raceGrant && raceGrantPicker(s),
          cantrip && bonusCantripCard(s, cantrip, null),
        ),
        step(origin.classRow(refs, s), origin.subclassRow(s), origin.multiclassNote(s)),
        step(origin.backgroundRow(refs, s)),
        ...(s.featStepNeeded ? [feats] : []),
        spells,
      ];
    },
  }),
);

await import("../../src/apps/player/main");
