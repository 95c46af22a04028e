// The feat that a species grants: the species only says so, the player's feats are one list. So each feat has to be traced
// to what it answers.

import type { RaceRow, SubraceRow } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import { own, perRow } from "../tables";

/** Key in the character's `choices` for the feat that the species grants. */
export const RACE_FEAT_ID = "race:featgrant";

/** Matches a trait whose text grants a feat. */
export const GIVES_FEAT = /(?:^|[^a-z])gains?\s+(?:one|an|a|1)\s+(?:\S+\s+){0,2}feat(?![a-z])/i;

/** The texts of a row's traits; one that is only a name is its own text. */
export const traitTexts = perRow((entry: RaceRow | SubraceRow): string[] =>
  (entry.traits ?? []).map((trait) => (typeof trait === "string" ? trait : (trait?.text ?? ""))),
);

const givesFeat = perRow((entry: RaceRow | SubraceRow) => traitTexts(entry).some((text) => GIVES_FEAT.test(text)));

/** Whether a species or subrace grants a feat. */
export function raceGrantsFeat(entry: RaceRow | SubraceRow | null): boolean {
  return !!entry && givesFeat(entry);
}

/** Feats taken at a level-up, or for a grant of another source. */
function answeredElsewhere(ch: CharacterRecord): Set<string> {
  const feats = new Set<string>();
  for (const entry of Object.values(ch.levelLog ?? {})) if (entry?.feat) feats.add(entry.feat);
  for (const [id, picks] of Object.entries(ch.choices ?? {}))
    if (id.startsWith("feat:pseudo:") && Array.isArray(picks)) for (const name of picks) feats.add(name);
  return feats;
}

/** How the build says that this feat is still to be chosen. */
export const FEAT_OWED = "grants a feat and none is chosen.";

/** The feat that the player took for the species' grant; "" while there is none. */
export function raceGrantFeat(ch: CharacterRecord): string {
  const feats = ch.feats ?? [];
  const stored = own(ch.choices, RACE_FEAT_ID)?.[0];
  if (stored && feats.includes(stored)) return stored;
  const elsewhere = answeredElsewhere(ch);
  return feats.find((name) => !elsewhere.has(name)) ?? "";
}

/** Feats that nothing accounts for. */
export function unaccountedFeats(ch: CharacterRecord): string[] {
  const elsewhere = answeredElsewhere(ch);
  const species = raceGrantFeat(ch);
  return (ch.feats ?? []).filter((name) => name !== species && !elsewhere.has(name));
}
