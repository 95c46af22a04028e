// Reads the short phrases in which rows state tools and languages: into what is given outright and what is left to choose.

import { editionOf } from "../../catalogue/data";
import type { BackgroundRow, ClassRow, RaceRow, SpeciesGrants, SubraceRow } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import { leadingInt, nameKey, plainName, titleWords } from "../grants";
import { ARTISAN_TOOLS, allToolNames, GAMING_SETS, INSTRUMENTS, RARE_LANGUAGES, STANDARD_LANGUAGES } from "./pools";

export interface GrantSplit {
  fixed: string[]; // given outright
  choices: PickSpec[];
}

export interface PickSpec {
  count: number;
  kind: "tool" | "instrument" | "language";
  pool: string[]; // in the order shown; empty when the phrase names nothing
}

type Entries = readonly string[] | null | undefined;

/** What one phrase gives: a name, or a choice. */
type Reading = string | PickSpec;

function read(entries: Entries, phrase: (text: string) => Reading): GrantSplit {
  const readings = (entries ?? [])
    .map((entry) => (entry ?? "").trim())
    .filter(Boolean)
    .map(phrase);
  return {
    fixed: readings.filter((reading) => typeof reading === "string"),
    choices: readings.filter((reading) => typeof reading !== "string"),
  };
}

const unique = (names: readonly string[]) => [...new Set(names)];

// ---------------------------------------------------------------- counts and lists

const COUNT_WORDS = ["one", "two", "three", "four", "five"];
const COUNT = `(${COUNT_WORDS.join("|")}|\\d+)`;
const CHOOSE_FROM = new RegExp(`^(?:choose|pick)\\s+${COUNT}\\s+from\\s+(.+)$`, "is");
const ANY_OF_ALL = new RegExp(`^any\\s+${COUNT}\\b`, "i");
const ANY_LANGUAGES = new RegExp(`^any\\s+${COUNT}\\b(?:\\s+(standard|rare|exotic)\\b)?`, "i");
const FIRST_COUNT = new RegExp(`\\b${COUNT}\\b`, "i");

function countOf(word = ""): number {
  return COUNT_WORDS.indexOf(word.toLowerCase()) + 1 || leadingInt(word);
}

/** "choose 2 from a, b, c": the count and the names; null for any other phrase. */
function splitChoice(text: string): { count: number; names: string[] } | null {
  const [, count, list] = CHOOSE_FROM.exec(text) ?? [];
  if (!list) return null;
  const names = list.split(",").map((name) => name.trim().replace(/\.$/, ""));
  return { count: countOf(count), names: names.filter(Boolean) };
}

// ---------------------------------------------------------------- tools

/** Words that stand for a whole group, in lower case. */
const CATEGORIES: ReadonlyMap<string, readonly string[]> = new Map([
  ["artisan's tools", ARTISAN_TOOLS],
  ["artisan tools", ARTISAN_TOOLS],
  ["anyartisanstool", ARTISAN_TOOLS],
  ["musical instrument", INSTRUMENTS],
  ["musical instruments", INSTRUMENTS],
  ["anymusicalinstrument", INSTRUMENTS],
  ["gaming set", GAMING_SETS],
  ["gaming sets", GAMING_SETS],
  ["anygamingset", GAMING_SETS],
]);

const groupOf = (name: string) => CATEGORIES.get(name.toLowerCase());

function toolPhrase(text: string): Reading {
  const choice = splitChoice(text) ?? (groupOf(text) && { count: 1, names: [text] });
  if (choice) {
    const pool = unique(choice.names.flatMap((name) => groupOf(name) ?? titleWords(name)));
    const kind = choice.names.every((name) => groupOf(name) === INSTRUMENTS) ? "instrument" : "tool";
    return { count: choice.count, kind, pool };
  }
  const any = ANY_OF_ALL.exec(text);
  return any ? { count: countOf(any[1]), kind: "tool", pool: allToolNames() } : titleWords(text);
}

/** "three musical instruments of your choice": how many, and of which groups. Names in such a phrase are not read. */
function classToolPhrase(text: string): Reading {
  if (!/\bof your choice\b|^choose\b/i.test(text)) return toolPhrase(text);
  const groups = [
    ...(/artisan/i.test(text) ? [ARTISAN_TOOLS] : []),
    ...(/musical instrument/i.test(text) ? [INSTRUMENTS] : []),
    ...(/gaming set/i.test(text) ? [GAMING_SETS] : []),
  ];
  const kind = groups.length === 1 && groups[0] === INSTRUMENTS ? "instrument" : "tool";
  return { count: countOf(FIRST_COUNT.exec(text)?.[1] ?? "one"), kind, pool: groups.flat() };
}

/** A background's, species' or feat's `tools`. */
export function parseToolGrant(entries: Entries): GrantSplit {
  return read(entries, toolPhrase);
}

/** A class's tools, which are worded more freely. */
export function parseClassToolGrant(entries: Entries): GrantSplit {
  const { fixed, choices } = read(entries, classToolPhrase);
  return { fixed: unique(fixed), choices: choices.filter(isOwed) };
}

/** Whether a choice can be settled. One that cannot would stand in the player's way for good. */
export function isOwed(spec: PickSpec): boolean {
  return spec.count > 0 && spec.pool.length > 0;
}

// ---------------------------------------------------------------- languages

function languagePhrase(text: string): Reading {
  const any = ANY_LANGUAGES.exec(text);
  if (any) {
    const group = /rare|exotic/i.test(any[2] ?? "") ? RARE_LANGUAGES : STANDARD_LANGUAGES;
    return { count: countOf(any[1]), kind: "language", pool: [...group] };
  }
  const choice = splitChoice(text);
  if (!choice) return titleWords(text);
  const isOpen = (name: string) => /^(other$|any\b)/i.test(name);
  const named = choice.names.filter((name) => !isOpen(name)).map(titleWords);
  const others = choice.names.some(isOpen) ? [...STANDARD_LANGUAGES, ...RARE_LANGUAGES] : [];
  return { count: choice.count, kind: "language", pool: unique([...named, ...others]) };
}

/** A background's `languages`. */
export function parseLanguageGrant(entries: Entries): GrantSplit {
  return read(entries, languagePhrase);
}

/** The languages of a species with its subrace. */
export function raceLanguageGrant(
  race: RaceRow | null | undefined,
  subrace: SubraceRow | null | undefined,
): GrantSplit {
  // 2014 rows that tell nothing: everyone speaks Common and something else.
  if (race?.languages === null && editionOf(race) !== "one" && !subrace?.languages?.length)
    return { fixed: ["Common"], choices: [{ count: 1, kind: "language", pool: [...STANDARD_LANGUAGES] }] };
  const rows = [race, speaksAsRace(race, subrace) ? null : subrace];
  const splits = rows.filter((row) => !!row).map((row) => rowLanguages(row, race));
  return { fixed: unique(splits.flatMap((s) => s.fixed)), choices: splits.flatMap((s) => s.choices) };
}

/** Whether a subrace only repeats the languages of its race. */
export function speaksAsRace(race: RaceRow | null | undefined, subrace: SubraceRow | null | undefined): boolean {
  return Boolean(race) && JSON.stringify(race?.languages ?? []) === JSON.stringify(subrace?.languages ?? []);
}

/** The languages of one row. Its "other" is its own tongue where a trait names that, else one of the player's choice. */
function rowLanguages(row: RaceRow | SubraceRow, race: RaceRow | null | undefined): GrantSplit {
  const entries = row.languages ?? [];
  const isOther = (entry: string) => nameKey(entry) === "other";
  const { fixed, choices } = parseLanguageGrant(entries.filter((entry) => !isOther(entry)));
  if (!entries.some(isOther)) return { fixed, choices };
  const tongue = ownTongue(row, race);
  if (tongue) return { fixed: [...fixed, tongue], choices };
  const pool = [...STANDARD_LANGUAGES, ...RARE_LANGUAGES];
  return { fixed, choices: [...choices, { count: 1, kind: "language", pool }] };
}

/** The species' name, where its trait about languages uses it as one: "Sandwalker". */
function ownTongue(row: RaceRow | SubraceRow, race: RaceRow | null | undefined): string {
  const traits: SpeciesGrants["traits"] = [...(row.traits ?? []), ...(race?.traits ?? [])];
  const trait = traits.find((t) => typeof t !== "string" && /^languages?$/i.test(t.name));
  const text = typeof trait === "object" ? (trait.text ?? "") : "";
  const names = [row.name, race?.name ?? ""].map((name) => plainName(name.split(";").at(-1)));
  return names.find((name) => name && nameKey(name) !== "common" && spaced(text).includes(spaced(name))) ?? "";
}

/** A text as words between single blanks, so that only whole words are found in it. */
function spaced(text: string): string {
  return ` ${text.replace(/[^\p{L}\p{N}]+/gu, " ").trim()} `;
}

/** Whether the 2024 rule holds that every character knows Common and two more languages. */
export function originLanguageRule(ch: CharacterRecord, bg: BackgroundRow | null | undefined): boolean {
  return (bg ? editionOf(bg) : ch.edition) === "one";
}

/** Languages that class features teach by a class level: Druidic, Thieves' Cant. */
export function classFixedLanguages(def: ClassRow | null | undefined, level: number): string[] {
  const held = (def?.features ?? []).filter((feature) => (feature.level ?? 1) <= level);
  return unique(held.map((feature) => TAUGHT.get(nameKey(feature.name).replace("’", "'")) ?? "").filter(Boolean));
}

/** Feature, in lower case, to the language it teaches. */
const TAUGHT: ReadonlyMap<string, string> = new Map([
  ["druidic", "Druidic"],
  ["thieves' cant", "Thieves' Cant"],
]);
