// A character's sheet: everything the rules derive from its record, worked out anew each time. Pure but for the loading.

import type { CharacterRecord } from "../character/types";
import { fightingStylesOf, styleFeatureOf } from "./effects";
import { encumbranceOf } from "./load";
import { loadRefs } from "./refs";
import { spellcastingOf } from "./sheet/casting";
import { armorClassOf, hitPointsOf, initiativeOf, movementOf } from "./sheet/defence";
import { featChoicesFor } from "./sheet/featchoices";
import {
  closingOf,
  featuresOf,
  remarkableAthlete,
  resistancesOf,
  resourcesOf,
  rollTraitsOf,
  warnOfDoubleSpells,
  warnOfMissing,
} from "./sheet/features";
import { validate } from "./sheet/issues";
import { type Build, classMixOf, picksOf } from "./sheet/picks";
import { raceGrantsFeat } from "./sheet/racefeat";
import { heldFeats, savesOf, scoresOf } from "./sheet/scores";
import { fixedProfsOf, skillNumbersOf, skillSourcesOf, takeChoices } from "./sheet/skills";
import { classSpellsOf, spellGrantsOf } from "./sheet/spellgrants";
import { draconicResilience } from "./spellcasting";
import type { BareSheet, RulesRefs, Sheet, SheetFrame } from "./types";

export { loadRefs } from "./refs";
export { type GrantFilter, grantFilterParts, grantFilterWords, spellMatchesGrant } from "./sheet/grantfilter";
export { startGearKey, validate } from "./sheet/issues";
export { RACE_FEAT_ID, raceGrantFeat, raceGrantsFeat } from "./sheet/racefeat";

/** Loads the lists and builds the sheet. Rejects only when building does. */
export async function loadSheet(ch: CharacterRecord): Promise<Sheet>;
export async function loadSheet(ch: CharacterRecord | null): Promise<Sheet | BareSheet>;
export async function loadSheet(ch: CharacterRecord | null): Promise<Sheet | BareSheet> {
  return buildSheet(ch, await loadRefs());
}

/** Adds a finished group to the sheet. Each later step may read it; the compiler knows no step that reads ahead. */
function publish<S extends object, Group extends object>(s: S, group: Group): asserts s is S & Group {
  Object.assign(s, group);
}

/**
 * The sheet of a character, which it only reads; without one, a bare sheet. A name that no list holds gives null and a
 * warning. Throws, with a message, on rows of a shape it cannot read: every caller goes on without a sheet and says so.
 */
export function buildSheet(ch: CharacterRecord, refs: RulesRefs): Sheet;
export function buildSheet(ch: CharacterRecord | null, refs: RulesRefs): Sheet | BareSheet;
export function buildSheet(ch: CharacterRecord | null, refs: RulesRefs): Sheet | BareSheet {
  const frame: SheetFrame = { ok: false, warnings: [], warningsAt: [] };
  if (!ch) return { char: null, ...frame };
  const build: Build = {
    ch,
    refs,
    ed: ch.edition || "classic",
    warn(at, text, unset = false) {
      frame.warnings.push(text);
      frame.warningsAt.push({ at, text, unset });
    },
  };

  // The order is part of the rules: an item that sets Constitution changes the hit points, training with shields that was
  // chosen counts for the armour class, and what casts only later is known before class features add spells.
  const s: { char: CharacterRecord } & SheetFrame = { char: ch, ...frame };
  publish(s, picksOf(build));
  publish(s, classMixOf(build, s.cls));

  const feats = heldFeats(build, s.bg);
  const raceFeatDue = raceGrantsFeat(s.race) || raceGrantsFeat(s.subrace);
  publish(s, {
    featList: feats.map((feat) => feat.entry),
    featNames: feats.map((feat) => feat.entry.name),
    featChoices: featChoicesFor(build, feats),
    raceFeatDue,
    featStepNeeded: raceFeatDue || feats.length > 0,
  });
  const { resilient, ...scores } = scoresOf(build, s, feats);
  publish(s, scores);
  publish(s, savesOf(build, s, resilient));

  publish(s, fixedProfsOf(build, s, feats));
  takeChoices(ch, s);
  s.featStepNeeded ||= s.pendingChoices.some(({ step }) => step === "feats");
  publish(s, { fightingStyles: fightingStylesOf(s, refs, s.featList, build.ed) });
  publish(s, skillSourcesOf(ch, s));
  publish(s, skillNumbersOf(s, feats));

  const draconic = draconicResilience(s, s.subclass);
  publish(s, hitPointsOf(build, s, draconic));
  publish(s, armorClassOf(build, s, draconic));
  publish(s, { init: initiativeOf(build, s) });
  publish(s, movementOf(build, s));

  publish(s, spellcastingOf(build, s));
  publish(s, spellGrantsOf(build, s));
  publish(s, featuresOf(build, s, feats));
  publish(s, { styleFeature: styleFeatureOf(s) });
  publish(s, classSpellsOf(s));

  publish(s, rollTraitsOf(s));
  if (s.rollTraits.remarkable) publish(s, remarkableAthlete(s));
  publish(s, { resources: resourcesOf(s), resistances: resistancesOf(s) });
  publish(s, closingOf(build, s));
  warnOfMissing(build, s);
  publish(s, { load: encumbranceOf(ch, s) });
  s.speed = s.load.state === "over" ? Math.min(5, s.speed) : Math.max(0, s.speed - s.load.penalty);
  warnOfDoubleSpells(build, s);
  publish(s, { issues: validate(ch, s as unknown as Sheet) });
  return s;
}
