// Ability scores: the two ways of setting them that have rules, and the increases that the player places.

import { ABIL_NAMES, ABILS, editionOf, parseAbilityString } from "../catalogue/data";
import type { AbilityKey, AbilityMap, BackgroundRow, FeatRow, RaceRow, SubraceRow } from "../catalogue/rows";
import type { AbilityPick, CharacterRecord } from "../character/types";
import { nameKey } from "./grants";
import { subraceRequired } from "./tables";
import type { AbilityChoiceSpec } from "./types";

/** The standard array, 15 down to 8; each is placed once. */
export const STD_ARRAY: readonly number[] = [15, 14, 13, 12, 10, 8];

/** What a score from 8 to 15 costs in point buy; all six may cost 27 together. */
export const PB_COST: Readonly<Record<number, number>> = { 8: 0, 9: 1, 10: 2, 11: 3, 12: 4, 13: 5, 14: 7, 15: 9 };

/** Whether nothing of the standard array is placed: only tens and gaps, where a single ten among gaps is a placement. */
export function untouched(base: CharacterRecord["base"]): boolean {
  const placed = ABILS.map((abil) => base[abil]).filter((score) => score != null);
  return placed.every((score) => score === 10) && placed.length !== 1;
}

// ---------------------------------------------------------------- increases

const ABILITY_LIST = "(?:STR|DEX|CON|INT|WIS|CHA)(?:\\s*,\\s*(?:STR|DEX|CON|INT|WIS|CHA))*";
const FROM_LIST = new RegExp(`from\\s+(${ABILITY_LIST})`, "i");
const PICKS = new RegExp(`\\+(\\d)\\s+to\\s+(\\d)\\s+of\\s+(${ABILITY_LIST})`, "gi");

const listed = (list = "") => list.toLowerCase().split(/\s*,\s*/) as AbilityKey[];

/** The increases that a row leaves to the player, in its order. */
export function abilityChoiceSpecs(
  entry: RaceRow | SubraceRow | BackgroundRow | FeatRow | null | undefined,
  kind: "race" | "subrace" | "background" | "feat",
): AbilityChoiceSpec[] {
  const text = entry?.ability ?? "";
  if (kind === "background" && editionOf(entry) === "one") {
    const stated = listed(FROM_LIST.exec(text)?.[1]);
    const from = stated.length > 1 ? stated : printedAbilities((entry as BackgroundRow).text);
    return from.length > 1 ? [{ kind: "bg2024", from: from.slice(0, 3) }] : [];
  }
  return [...text.matchAll(PICKS)].map(([, amount, count, from]) => ({
    kind: "pick",
    amount: Number(amount),
    count: Number(count),
    from: listed(from),
  }));
}

/** The abilities that a background's own words name: "Ability Scores: Intelligence, Wisdom, Charisma". */
function printedAbilities(text: string | null | undefined): AbilityKey[] {
  const names = /Ability Scores?:\s*([A-Za-z ,]+)/.exec(text ?? "")?.[1]?.split(/\s*,\s*(?:and\s+)?|\s+and\s+/) ?? [];
  return names.flatMap((name) => ABILS.find((abil) => ABIL_NAMES[abil].toLowerCase() === nameKey(name)) ?? []);
}

/** Books whose species leave the increase to the player. */
const FLOATING_BOOKS = [
  "MPMM",
  "AAG",
  "FTD",
  "VRGR",
  "RHW",
  "WBtW",
  "SCC",
  "DSotDQ",
  "MCV1SC",
  "MCV2DC",
  "MCV3MC",
  "MCV4EC",
];

/** The increase of a 2014 species that states none; null when there is one, or while a required subrace is missing. */
export function floatingAbilitySpec(
  race: RaceRow | null | undefined,
  subrace: SubraceRow | null | undefined,
): Extract<AbilityChoiceSpec, { kind: "float" }> | null {
  if (!race || editionOf(race) === "one" || (!subrace && subraceRequired(race))) return null;
  const states = (row: RaceRow | SubraceRow | null | undefined) =>
    Object.values(parseAbilityString(row?.ability)).some(Boolean) || abilityChoiceSpecs(row, "race").length > 0;
  if (states(race) || states(subrace)) return null;
  const src = race.source ?? "";
  return { kind: "float", amount: 0, count: 1, from: [...ABILS], known: FLOATING_BOOKS.includes(src), src };
}

/** What the stored picks of one source add up to, and how many are still owed. One counts only in full and by the rules. */
export function applyAbilityPicks(
  specs: readonly AbilityChoiceSpec[],
  picks: readonly (AbilityPick | null | undefined)[] | null | undefined,
): { bonus: Partial<AbilityMap<number>>; missing: number } {
  const bonus: Partial<AbilityMap<number>> = {};
  let missing = 0;
  specs.forEach((spec, i) => {
    const placed = Object.entries(picks?.[i] ?? {}).map(
      ([abil, amount]): Increase => [abil as AbilityKey, Number(amount)],
    );
    const counted = countedIncreases(spec, placed);
    for (const [abil, amount] of counted) bonus[abil] = (bonus[abil] ?? 0) + amount;
    missing += spec.kind === "pick" ? spec.count - counted.length : Number(!counted.length);
  });
  return { bonus, missing };
}

type Increase = [abil: AbilityKey, amount: number];

function countedIncreases(spec: AbilityChoiceSpec, placed: readonly Increase[]): Increase[] {
  const allowed = placed.filter(([abil]) => spec.from.includes(abil));
  if (spec.kind === "pick") return allowed.filter(([, amount]) => amount === spec.amount).slice(0, spec.count);
  // +2 and +1, or +1 three times, and nothing beside them.
  const shape = placed
    .map(([, amount]) => amount)
    .sort()
    .join();
  return allowed.length === placed.length && ["1,2", "1,1,1"].includes(shape) ? allowed : [];
}
