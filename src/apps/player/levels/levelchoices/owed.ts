// What a level owes beside its spells. Most of it is found on a copy of the character that has taken the level already. Pure.

import { ABILS, mod, SKILLS, type Skill } from "../../../../catalogue/data";
import type { AbilityKey, AbilityMap } from "../../../../catalogue/rows";
import type { CharacterRecord } from "../../../../character/types";
import { type ClassOptionSet, classOptionSets } from "../../../../rules/classoptions";
import { EXPERTISE_ID } from "../../../../rules/expertise";
import { buildSheet } from "../../../../rules/sheet";
import { sheetKey } from "../../../../rules/sheetkey";
import type {
  AbilityChoice,
  ChoiceRecord,
  FeatChoice,
  FeatGrantChoice,
  PickedIncrease,
  Sheet,
} from "../../../../rules/types";
import { featAbilityChoices, isPicked, ownScore, pickedAbilities } from "../../guide/increases";
import { writeLevel } from "../levelcommit/write";
import type { AdvancingClass, LevelTaken } from "../levelup/plan";

// ---------------------------------------------------------------- fixed options, and the increase

/** The class's fixed options that are due by its new level and not on the record yet. */
export function owedOptions(ch: Pick<CharacterRecord, "choices">, { def, next }: AdvancingClass): ClassOptionSet[] {
  return classOptionSets(def).filter(
    ({ id, level, options }) => level <= next && !ch.choices?.[id]?.some((pick) => options.includes(pick)),
  );
}

/** The points that the increase gives an ability: 0, 1 or 2. */
export function pointsOn({ a, b }: LevelTaken["plan"], ability: AbilityKey): number {
  return Number(a === ability) + Number(b === ability);
}

/** The ability modifiers with the increase picked so far. A score that an item sets keeps its higher one. */
export function asiMods({ s, plan }: Pick<LevelTaken, "s" | "plan">, c: AdvancingClass): AbilityMap<number> {
  const mods = { ...s.mods };
  if (!c.isAsi || plan.mode !== "asi") return mods;
  for (const ability of ABILS) {
    const points = pointsOn(plan, ability);
    if (points) mods[ability] = Math.max(mods[ability], mod(ownScore(s, ability) + points));
  }
  return mods;
}

// ---------------------------------------------------------------- everything else

/** What the level owes beyond what was owed before it. */
export interface LevelPreview {
  copy: CharacterRecord; // with the level and the picks so far
  sheet: Sheet; // of that copy
  choices: ChoiceRecord[]; // new ones, and those that grew
  exp: OwedExpertise | null;
  featAbility: AbilityChoice | null; // the feat's own increase
  featGrants: FeatGrantChoice[]; // the feat's spells
  featOther: Exclude<FeatChoice, FeatGrantChoice>[]; // what only the build can ask
}

/** Skills to be given expertise. */
export interface OwedExpertise {
  need: number;
  pool: Skill[]; // to choose from
  from: string; // the granting classes in words
}

let last: { key: string; refs: unknown; owed: LevelPreview | null } | null = null;

/**
 * What the level owes with the picks so far; null when no sheet can be built for it. The answer is kept while the character
 * and the picks that it depends on stay as they are.
 */
export function previewOwed(
  w: Pick<LevelTaken, "refs" | "s" | "total" | "plan">,
  c: AdvancingClass,
): LevelPreview | null {
  if (!c.def) return null;
  const { newCantrips: _c, newSpells: _s, newBook: _b, overlapNow: _o, swapOverlap: _w, hp: _h, ...picks } = w.plan;
  const key = JSON.stringify([w.total, picks, sheetKey(w.s.char)]);
  if (last?.key !== key || last.refs !== w.refs) last = { key, refs: w.refs, owed: preview(w, c) };
  return last.owed;
}

function preview(
  { refs, s, total, plan }: Pick<LevelTaken, "refs" | "s" | "total" | "plan">,
  c: AdvancingClass,
): LevelPreview | null {
  const { portrait: _, ...rest } = s.char;
  const copy: CharacterRecord = structuredClone(rest);
  writeLevel(copy, total, plan, null);
  let sheet: Sheet;
  try {
    sheet = buildSheet(copy, refs);
  } catch (failure) {
    console.error("[player] the new level cannot be tried out", failure); // the rest of the window does without
    return null;
  }

  const countBefore = new Map(s.pendingChoices.map(({ id, count }) => [id, count]));
  const choices = sheet.pendingChoices.filter(
    ({ id, kind, pool, count }) =>
      kind !== "featureOption" && id !== EXPERTISE_ID && pool?.length && count > (countBefore.get(id) ?? 0),
  );
  const ofFeat = plan.feat ? sheet.featChoices.filter(({ feat, from }) => feat === plan.feat && from === "chosen") : [];
  const hadBefore = new Set(s.abilityChoices.map(({ source }) => source));
  return {
    copy,
    sheet,
    choices,
    exp: owedExpertise(s, sheet, c),
    featAbility: (plan.feat && featAbilityChoices(sheet).find(({ source }) => !hadBefore.has(source))) || null,
    featGrants: ofFeat.filter((choice) => choice.kind === "grant"),
    featOther: ofFeat.filter(
      (choice) => choice.kind === "spells" || (choice.kind === "skills" && choice.have.length < choice.need),
    ) as LevelPreview["featOther"],
  };
}

function owedExpertise(s: Sheet, after: Sheet, c: AdvancingClass): OwedExpertise | null {
  const { owed, allowed, from } = after.expertiseGrant;
  const more = owed - s.expertiseGrant.owed;
  const held = s.char.expertise ?? [];
  const pool = SKILLS.filter(
    ({ id }) => after.skillProf[id] && !held.includes(id) && (!allowed || allowed.includes(id)),
  );
  return more > 0 && pool.length ? { need: Math.min(more, pool.length), pool, from: from || c.name } : null;
}

/** The skills picked for expertise, without one whose proficiency was given up again. */
export const expertisePicks = ({ pool }: OwedExpertise, { expertise }: LevelTaken["plan"]): string[] =>
  expertise.filter((picked) => pool.some(({ id }) => id === picked));

/** The increases of a feat that the player places, with their place among all of them. */
export function pickedSpecs({ specs }: AbilityChoice): { at: number; spec: PickedIncrease }[] {
  return [...specs.entries()].flatMap(([at, spec]) =>
    isPicked(spec) && spec.from.length && spec.count ? [{ at, spec }] : [],
  );
}

/** How many picks a feat's increase still lacks. */
export function missingPicks(choice: AbilityChoice, plan: LevelTaken["plan"]): number {
  return pickedSpecs(choice).reduce(
    (left, { at, spec }) => left + Math.max(0, spec.count - pickedAbilities(spec, plan.featAbility[at]).length),
    0,
  );
}
