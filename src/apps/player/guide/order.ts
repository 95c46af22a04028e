// The steps of the guided build: their order, which of them a character has, and what each still lacks. Pure.
import type { CharacterRecord } from "../../../character/types";
import { FEAT_OWED, raceGrantFeat } from "../../../rules/sheet/racefeat";
import type { AbilityChoice, BareSheet, BuildIssue, BuildStep, Sheet } from "../../../rules/types";

/** A step with its name on screen, which is that of `stepLabel` (rules/grants) where an issue names the step. */
export interface StepEntry {
  id: BuildStep;
  label: string;
}

/** All ten, in the order of the 2014 rules. */
export const STEPS: readonly StepEntry[] = [
  { id: "race", label: "Race" },
  { id: "class", label: "Class" },
  { id: "abilities", label: "Abilities" },
  { id: "background", label: "Background" },
  { id: "feats", label: "Feats" },
  { id: "skills", label: "Skills" },
  { id: "spells", label: "Spells" },
  { id: "gear", label: "Gear" },
  { id: "name", label: "Name" },
  { id: "review", label: "Review" },
];

/** The order of the steps in the 2024 rules: a background names the abilities that it raises, and brings a feat. */
export const ORDER_2024: readonly BuildStep[] = [
  "class",
  "background",
  "race",
  "feats",
  "abilities",
  "skills",
  "spells",
  "gear",
  "name",
  "review",
];

/** All ten in the order of the character's printing, which a pick can change: hold a step by its id, never by its place. */
export function stepList(c: Pick<CharacterRecord, "edition"> | null): StepEntry[] {
  if (c?.edition !== "one") return [...STEPS];
  return STEPS.toSorted((a, b) => ORDER_2024.indexOf(a.id) - ORDER_2024.indexOf(b.id));
}

/** The character's steps in order, without those on which it has nothing to do. Review is always last. */
export function activeSteps(s: Sheet | BareSheet): StepEntry[] {
  const has = (id: BuildStep) => {
    if (id === "spells") return !!s.char && !!s.casting;
    return id !== "feats" || (!!s.char && s.featStepNeeded);
  };
  return stepList(s.char).filter(({ id }) => has(id));
}

/** Whether no issue names the step; for Review, whether there is none at all. */
export function stepDone(s: Sheet | BareSheet, id: BuildStep): boolean {
  const issues = s.char ? s.issues : [];
  return id === "review" ? !issues.length : !issues.some(({ step }) => step === id);
}

/** What a step's page says is missing. The feat that a species grants can be chosen beside it, too. */
export function issuesOn(s: Sheet, id: BuildStep): BuildIssue[] {
  const own = s.issues.filter(({ step }) => step === id);
  const feat = id === "race" && s.raceFeatDue && !raceGrantFeat(s.char);
  const owed = feat ? s.issues.filter(({ step, msg }) => step === "feats" && msg.endsWith(FEAT_OWED)) : [];
  return [...own, ...owed.map((issue) => ({ ...issue, fix: "Choose it below." }))];
}

/** The first of the character's steps that is not done, else Review. */
export function firstOpenStep(s: Sheet | BareSheet): BuildStep {
  return activeSteps(s).find(({ id }) => !stepDone(s, id))?.id ?? "review";
}

/** The step that an increase comes from; none for one that is no step's. */
function homeOf({ source }: AbilityChoice): BuildStep | null {
  if (source === "race" || source === "subrace") return "race";
  if (source === "background") return "background";
  return source.startsWith("feat:") ? "feats" : null;
}

/** The increases of this step that are owed on Abilities when that lies behind it; `idx` is its own place in `steps`. */
export function carriedAbilityPicks(
  s: Pick<Sheet, "abilityChoices">,
  stepId: BuildStep,
  steps: readonly StepEntry[],
  idx: number,
): AbilityChoice[] {
  const at = steps.findIndex(({ id }) => id === "abilities");
  if (at < 0 || at >= idx) return [];
  return s.abilityChoices.filter((choice) => choice.missing > 0 && homeOf(choice) === stepId);
}

/** How an issue is to be settled, worded for the very step that settles it: "below" for "on the Class step". */
export function hereFix(fix: string, label: string): string {
  const place = new RegExp(`\\s+on the ${label} step`, "i");
  if (!place.test(fix)) return fix;
  return fix.replace(place, " below").replace(/^Pick one below/, `Pick a ${label.toLowerCase()} below`);
}
