// A character as a file, which is the record itself as indented JSON.

import { asText, scrub } from "../core/read";
import { classLevels, classLevelsLabel } from "./charmodel";
import { idStem, slug } from "./ids";
import { fail, mb, ok, type StoreRefusal, type StoreResult, storeErrorText } from "./store/result";
import type { CharacterRecord } from "./types";
import { isRecord } from "./values";

/** A file to be saved. */
export interface TextFile {
  name: string;
  text: string;
}

/** The longest character file that is read, in characters: 4 MiB. */
export const MAX_CHARACTER_FILE = 4 * 1024 * 1024;

/** The longest picture that a file may bring, as a data URL. */
export const MAX_PORTRAIT = 229_376;
const PORTRAIT = /^data:image\/(?:png|jpeg|webp|gif);base64,[A-Za-z0-9+/=]*$/;

/** The record as a file named after its id; the text ends in one line feed. */
export function characterFile(record: CharacterRecord): TextFile {
  const stem = idStem(record.id || record.name || "character") || "character";
  return { name: `${stem}.json`, text: `${JSON.stringify(record, null, 2)}\n` };
}

// ---------------------------------------------------------------- reading a file

const PICK_EXPORT = "Choose a character file you exported from Kestrelon (Export or import a file, then Export).";
const NOT_CHARACTER = `That file is not a Kestrelon character. ${PICK_EXPORT}`;
const EXPORT_AGAIN = "Export the character again from the device that made it.";

/** What each member must hold when it is there, in the order in which faults are named, and the words for it. */
const SHAPE: readonly (readonly [member: string, type: JsonType, words: string])[] = [
  ["name", "string", "a name"],
  ["id", "string", "an id"],
  ["player", "string", "a player name"],
  ["edition", "string", "an edition"],
  ["race", "string", "a race"],
  ["cls", "string", "a class"],
  ["background", "string", "a background"],
  ["notes", "string", "notes"],
  ["story", "object", "a backstory"],
  ["inspiration", "boolean", "Inspiration"],
  ["level", "number", "a level"],
  ["base", "object", "six ability scores"],
  ["asi", "object", "ability score increases"],
  ["hp", "object", "hit points"],
  ["spells", "object", "a spell list"],
  ["coins", "object", "a coin purse"],
  ["feats", "array", "a list of feats"],
  ["charOptions", "array", "a list of character options"],
  ["skills", "array", "a list of skills"],
  ["expertise", "array", "a list of expertise"],
  ["weapons", "array", "a list of weapons"],
  ["inventory", "array", "an inventory"],
  ["slots", "array", "spell slots"],
  ["pactSlots", "array", "pact spell slots"],
  ["classes", "array", "a list of class levels"],
];

const refuse = (sentence: string): StoreRefusal => fail(0, "invalid", sentence);

/** The player reads how to find a good file; what was wrong with this one goes to the console. */
function refuseStranger(reason: string): StoreRefusal {
  console.warn(`[player] import refused - ${reason}`);
  return refuse(NOT_CHARACTER);
}

/**
 * Reads a character file, or the body that a save sends to a table. Refuses with "invalid" and a sentence that names the
 * first fault and the remedy. Stores nothing, converts nothing, and only checks what kind of value each member holds:
 * the record still has to be brought up to date before it is opened.
 */
export function parseCharacterFile(text: string): StoreResult<CharacterRecord> {
  const source = asText(text);
  if (!source.trim()) return refuse(`That file is empty. ${PICK_EXPORT}`);
  if (source.length > MAX_CHARACTER_FILE)
    return refuse(
      `That file is ${mb(source.length)}, far too large for a character sheet (the limit is ${mb(MAX_CHARACTER_FILE)}), so it is probably not one. ${PICK_EXPORT}`,
    );
  let value: unknown;
  try {
    value = JSON.parse(source);
  } catch (error) {
    return refuseStranger(`not JSON: ${storeErrorText(error)}`);
  }
  if (!isRecord(value))
    return refuseStranger(`holds ${Array.isArray(value) ? "a list" : typeOf(value)}, not one object`);
  return readRecord(unwrap(scrub(value)));
}

/** The character inside the body of a save, `{id, data}`; a character of its own stays as it is. */
function unwrap(value: Record<string, unknown>): Record<string, unknown> {
  const inner = value.data;
  if (!isRecord(inner) || value.base || value.name) return value;
  if (typeof value.id === "string" && typeof inner.id !== "string") inner.id = value.id;
  return inner;
}

const isNamed = (value: unknown): value is string => typeof value === "string" && value.trim() !== "";

function readRecord(character: Record<string, unknown>): StoreResult<CharacterRecord> {
  const { id, name } = character;
  if (!isNamed(name) && !isNamed(id))
    return refuseStranger(`no name and no id; keys: ${Object.keys(character).slice(0, 8).join(", ") || "none"}`);
  for (const [member, type, words] of SHAPE) {
    const found = typeOf(character[member]);
    if (member in character && found !== type)
      return refuse(
        `That character file is damaged: its \`${member}\` should be ${words}, but it holds ${found}. ${EXPORT_AGAIN}`,
      );
  }
  if ("portrait" in character && !isPortrait(character.portrait)) delete character.portrait;
  if (!isNamed(id)) character.id = slug(name as string);
  if (!isNamed(name)) character.name = (character.id as string).replaceAll("_", " ");
  return ok(character as unknown as CharacterRecord);
}

/** Whether a portrait is the picture itself: an address could be anybody's. */
export const isPicture = (value: unknown): value is string => typeof value === "string" && PORTRAIT.test(value);

const isPortrait = (value: unknown): boolean => isPicture(value) && value.length <= MAX_PORTRAIT;

/** One line to tell a character by: "High Elf · Wizard · level 1"; empty for no record. */
export function characterSummary(record: unknown): string {
  if (!isRecord(record)) return "";
  const [race, subrace, cls] = [record.race, record.subrace, record.cls].map(asText);
  const classes = classLevels(record);
  const { level } = record;
  return [
    race && subrace ? `${subrace} ${race}` : race,
    classes ? classLevelsLabel(classes) : cls,
    typeof level === "number" && level > 0 ? `level ${level}` : "",
  ]
    .filter(Boolean)
    .join(" · ");
}

// ---------------------------------------------------------------- data from outside

export type JsonType = "null" | "array" | "string" | "number" | "boolean" | "object";

/** What kind of JSON value this is, in the word that refusals use. */
export function typeOf(value: unknown): JsonType {
  if (value === null) return "null";
  return Array.isArray(value) ? "array" : (typeof value as JsonType);
}
