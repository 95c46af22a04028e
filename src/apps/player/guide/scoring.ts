// The rules of the Abilities step. Pure: they work on the record they are given, and the caller reports the edit. The
// standard array and the costs of point buy are in rules/abilities.

import { ABILS, editionOf, findByName, provenance, SKILLS } from "../../../catalogue/data";
import type { AbilityKey, ClassRow } from "../../../catalogue/rows";
import type { AbilityPick, CharacterRecord } from "../../../character/types";
import { clamp } from "../../../core/geo";
import { PB_COST, STD_ARRAY, untouched } from "../../../rules/abilities";
import { heldElsewhere } from "../../../rules/choices";
import { EXPERTISE_ID } from "../../../rules/expertise";
import { allSkills } from "../../../rules/grants";
import { buildSheet, RACE_FEAT_ID, raceGrantFeat } from "../../../rules/sheet";
import { own } from "../../../rules/tables";
import type { AbilityChoiceSpec, ChoiceRecord, RulesRefs, Sheet } from "../../../rules/types";
import { addFeat, placeIncrease } from "./picks";

// ---------------------------------------------------------------- four ways of setting the scores

export type ScoreMode = CharacterRecord["scoreMode"];

/** The way in which a character's scores are set: the standard array where it tells none. */
export const modeOf = (c: Pick<CharacterRecord, "scoreMode">): ScoreMode => c.scoreMode || "array";

/** The six scores as the player placed them: an untouched standard array is empty, whatever stands in the record. */
export function placedScores(c: Pick<CharacterRecord, "scoreMode" | "base">): CharacterRecord["base"] {
  return modeOf(c) === "array" && untouched(c.base) ? noScores() : c.base;
}

const scoresOf = (score: (abil: AbilityKey) => number | null) =>
  Object.fromEntries(ABILS.map((abil) => [abil, score(abil)])) as CharacterRecord["base"];

/** Six scores that are still to be placed. */
export const noScores = (): CharacterRecord["base"] => scoresOf(() => null);

/** What a score costs in point buy; null for one that it does not sell. */
export function costOf(score: number | null): number | null {
  return own(PB_COST as Record<string, number>, `${score}`) ?? null;
}

/** What six scores cost. One that point buy does not sell counts `odd`. */
export function costOfAll(base: CharacterRecord["base"], odd = 0): number {
  return ABILS.reduce((sum, abil) => sum + (costOf(base[abil]) ?? odd), 0);
}

/** The points of point buy. */
export const POINTS = 27;

/** Changes the way and gives up the scores that it does not allow. Answers a sentence when point buy had to begin again, else "". */
export function setScoreMode(c: CharacterRecord, mode: ScoreMode): string {
  const base = placedScores(c);
  c.scoreMode = mode;
  if (mode === "manual") c.base = scoresOf((abil) => base[abil] ?? 10);
  if (mode === "array") c.base = scoresOf((abil) => (STD_ARRAY.includes(base[abil] ?? 0) ? base[abil] : null));
  if (mode === "roll") {
    const free = [...(c.rolledScores ?? [])];
    c.base = scoresOf((abil) => {
      const at = free.indexOf(base[abil] ?? 0);
      return at < 0 ? null : (free.splice(at, 1)[0] ?? null);
    });
  }
  if (mode !== "pointbuy") return "";
  c.base = scoresOf((abil) => (costOf(base[abil]) === null ? 8 : base[abil]));
  const total = costOfAll(c.base);
  if (total <= POINTS) return "";
  c.base = scoresOf(() => 8);
  return `those scores cost ${total} of ${POINTS} points - point buy starts again from 8s`;
}

/** Sets one score; null empties it. Answers why it was refused, and then nothing changed; else "". */
export function setScore(c: CharacterRecord, abil: AbilityKey, value: number | null): string {
  const base = placedScores(c);
  const next = { ...base, [abil]: value };
  const why = value === null ? "" : refusal(modeOf(c), base, next, abil, value);
  if (!why) c.base = next;
  return why;
}

type Scores = CharacterRecord["base"];

function refusal(mode: ScoreMode, base: Scores, next: Scores, abil: AbilityKey, value: number): string {
  if (mode === "manual") return value === clamp(value, 1, 20) ? "" : "manual scores run 1–20";
  if (mode === "array") {
    const holder = ABILS.find((other) => other !== abil && base[other] === value);
    return holder ? `${value} is already assigned to ${holder.toUpperCase()}` : "";
  }
  if (mode !== "pointbuy") return "";
  if (costOf(value) === null) return "point buy runs 8–15";
  // A score that point buy does not sell costs more than all the points; what lowers the cost is always taken.
  const cost = costOfAll(next, 99);
  const isAffordable = cost <= POINTS || cost < costOfAll(base, 99);
  return isAffordable ? "" : `${abil.toUpperCase()} ${value} would cost ${cost} of ${POINTS} points`;
}

/** Whether what is being typed can no longer become a score: "1" may still be the 12 of point buy. */
export function isBadScore(typed: string, min: number, max: number): boolean {
  const text = typed.trim();
  if (!text) return false;
  const score = Number(text);
  if (!Number.isInteger(score) || score > max) return true;
  return score < min && (score <= 0 || score * 10 > max);
}

// ---------------------------------------------------------------- increases

/** Whether an increase of +2 and +1, or of +1 three times, stands as the rules have it. Until then it adds nothing. */
export function isPlaced(spec: AbilityChoiceSpec, pick: AbilityPick): boolean {
  const placed = Object.entries(pick);
  const shape = placed.map(([, by]) => by).sort();
  return placed.every(([abil]) => spec.from.includes(abil as AbilityKey)) && ["1,2", "1,1,1"].includes(shape.join());
}

/** Places every increase that is still empty, on the abilities that come first in the order. */
export function suggestBonuses(
  c: CharacterRecord,
  s: Pick<Sheet, "abilityChoices">,
  order: readonly AbilityKey[],
): void {
  for (const { source, specs } of s.abilityChoices) {
    for (const [at, spec] of specs.entries()) {
      if (Object.keys(own(c.abilityPicks, source)?.[at] ?? {}).length) continue;
      const ranked = order.filter((abil) => spec.from.includes(abil));
      const amounts = spec.kind === "pick" ? Array<number>(spec.count).fill(spec.amount || 1) : [2, 1];
      if (!amounts.length || ranked.length < amounts.length) continue;
      placeIncrease(c, { source }, new Map([[at, Object.fromEntries(amounts.map((by, i) => [ranked[i], by]))]]));
    }
  }
}

// ---------------------------------------------------------------- filling in for the player

/** The abilities of each class, most needed first. */
const PRIORITY: ReadonlyMap<string, string> = new Map([
  ["Barbarian", "str con dex wis cha int"],
  ["Bard", "cha dex con wis int str"],
  ["Cleric", "wis con str dex cha int"],
  ["Druid", "wis con dex int cha str"],
  ["Fighter", "str con dex wis cha int"],
  ["Monk", "dex wis con str cha int"],
  ["Paladin", "str cha con wis dex int"],
  ["Ranger", "dex wis con str int cha"],
  ["Rogue", "dex con int wis cha str"],
  ["Sorcerer", "cha con dex wis int str"],
  ["Warlock", "cha con dex wis int str"],
  ["Wizard", "int con dex wis cha str"],
  ["Artificer", "int con dex wis cha str"],
]);

/** The abilities as a class needs them, most needed first, as a new list. */
export function suggestOrder(cls: Pick<ClassRow, "name" | "spellcasting" | "saves"> | null | undefined): AbilityKey[] {
  const known = PRIORITY.get(cls?.name ?? "");
  if (known) return known.split(" ") as AbilityKey[];
  const first = cls?.spellcasting?.ability || cls?.saves?.[0]?.toLowerCase() || "str";
  const order = [first, "con", ...ABILS] as AbilityKey[];
  return [...new Set(order)].filter((abil) => ABILS.includes(abil));
}

/** The order of the abilities for a character, whose class may be in no list. */
export const orderFor = (c: Pick<CharacterRecord, "cls">, cls: ClassRow | null): AbilityKey[] =>
  suggestOrder(PRIORITY.has(c.cls) ? { name: c.cls } : cls);

/** Lays six values out on the abilities, the first value on the first ability. */
export function layOut(c: CharacterRecord, values: readonly number[], order: readonly AbilityKey[]): void {
  c.base = scoresOf((abil) => values[order.indexOf(abil)] ?? null);
}

/** Species' feats that ask for nothing more, the best first. */
const EASY_FEATS: readonly string[] = ["Alert", "Savage Attacker"];

/**
 * Makes every choice that is still empty and can be made for anyone: an untouched standard array, increases, class skills,
 * choices with a list, the species' feat. Answers how many picks that were. What the player chose stays.
 */
export function fillRest(c: CharacterRecord, s: Sheet, refs: RulesRefs): number {
  const order = orderFor(c, s.cls);
  let made = 0;
  if (modeOf(c) === "array" && untouched(c.base)) {
    c.scoreMode = "array";
    layOut(c, STD_ARRAY, order);
    made += 6;
  }
  const before = JSON.stringify(c.abilityPicks);
  suggestBonuses(c, s, order);
  if (JSON.stringify(c.abilityPicks) !== before) made++;

  // Each pick can end or open another choice, so that the sheet is looked at again in between.
  made += fillSkills(c, buildSheet(c, refs));
  made += fillChoices(c, refs);
  return made + fillFeat(c, s, refs);
}

function fillSkills(c: CharacterRecord, s: Sheet): number {
  const { n, from } = s.skillChoice;
  if (!s.cls) return 0;
  const open = (from.length ? from : allSkills()).filter((id) => !c.skills.includes(id) && !own(s.skillGrantFrom, id));
  const before = c.skills.length;
  for (const id of open.toSorted((a, b) => modFor(s, b) - modFor(s, a)))
    if (c.skills.length < n && !isLastFor(c, s, id)) c.skills = [...c.skills, id];
  return c.skills.length - before;
}

/** Whether another choice, from a short list, would find nothing left without this skill. */
function isLastFor(c: CharacterRecord, s: Sheet, id: string): boolean {
  const isOpen = (choice: ChoiceRecord) => (value: string) =>
    !c.skills.some((skill) => skill === value) && !choice.chosen.includes(value) && !heldElsewhere(s, choice, value);
  return s.pendingChoices.some(
    (choice) =>
      choice.kind === "skill" &&
      choice.missing > 0 &&
      choice.pool?.includes(id) &&
      choice.pool.filter(isOpen(choice)).length <= choice.missing,
  );
}

const modFor = (s: Sheet, id: string): number => s.mods[SKILLS.find((skill) => skill.id === id)?.abil ?? "str"];

function fillChoices(c: CharacterRecord, refs: RulesRefs): number {
  const tried = new Set<string>();
  let made = 0;
  for (;;) {
    const s = buildSheet(c, refs);
    const next = s.pendingChoices.find(({ id, missing, pool }) => missing > 0 && pool?.length && !tried.has(id));
    if (!next) return made;
    tried.add(next.id);
    made += fillChoice(c, s, next);
  }
}

function fillChoice(c: CharacterRecord, s: Sheet, choice: ChoiceRecord): number {
  const { id, pool, count, chosen } = choice;
  const open = (pool ?? []).filter((value) => !chosen.includes(value) && !heldElsewhere(s, choice, value));
  const picks = open.slice(0, count - chosen.length);
  // Expertise has a list of its own, from which its card can take it off again.
  if (id === EXPERTISE_ID) c.expertise = [...c.expertise.filter((one) => own(s.skillProf, one)), ...picks];
  else if (picks.length) c.choices = { ...c.choices, [id]: [...chosen, ...picks] };
  return picks.length;
}

function fillFeat(c: CharacterRecord, s: Sheet, refs: RulesRefs): number {
  if (!s.raceFeatDue || raceGrantFeat(c)) return 0;
  const rows = EASY_FEATS.filter((name) => !s.featNames.includes(name)).map((name) =>
    findByName(refs.feats, name, editionOf(s.race)),
  );
  const feat = rows.find((row) => row !== null);
  if (!feat) return 0;
  addFeat(c, feat.name, provenance(feat));
  c.choices = { ...c.choices, [RACE_FEAT_ID]: [feat.name] };
  return 1;
}
