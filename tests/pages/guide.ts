// The steps of the guided build without the build around them: all stand on the first tab, one below the other.

import { loadClasses, loadFeats, loadRaces, loadSpells } from "../../src/catalogue/data";
import type { CharacterRecord } from "../../src/character/types";
import { card } from "../../src/core/elements";
import { char } from "../../src/player/app/app";
import { derived } from "../../src/player/app/derived";
import { markDirty, openNew } from "../../src/player/app/save";
import { ROOMS } from "../../src/player/app/tabs/rooms";
import { sheetTab } from "../../src/player/play/sheettab";
import { buildSheet, loadRefs } from "../../src/rules/sheet";

// A module's own style sheet comes along only where it is loaded as the app does it.
const { browsePicker } = await import("../../src/player/guide/picker");
const { chooseSpells, spellPool } = await import("../../src/player/guide/spellchooser");
const origin = await import("../../src/player/guide/origin");
const { featPicker } = await import("../../src/player/guide/featpicker");
const { bonusCantripCard, bonusCantripFor, raceGrantPicker } = await import("../../src/player/guide/grantspells");
const { paintFeatStep } = await import("../../src/player/guide/feats");
const { paintSpellStep } = await import("../../src/player/guide/spells");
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

await import("../../src/player/app/boot");
