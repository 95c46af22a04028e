// The lists that the rules are read from. They load beside the rules, which are as large.
import { loadBackgrounds, loadClasses, loadFeats, loadOptionalFeatures, loadRaces } from "../catalogue/data";
import type { RulesRefs } from "./types";

/** The catalogue lists for `buildSheet`. Never rejects: a file that did not arrive is an empty list and is tried again next time. */
export async function loadRefs(): Promise<RulesRefs> {
  const [classes, races, feats, backgrounds, optfeatures] = await Promise.all([
    loadClasses(),
    loadRaces(),
    loadFeats(),
    loadBackgrounds(),
    loadOptionalFeatures(),
  ]);
  return { classes, races, feats, backgrounds, optfeatures };
}
