// A content pack as a file: reading, checking and writing it. Nothing here stores anything.

import { type TextFile, typeOf } from "../character/file";
import { fail, mb, ok, type StoreRefusal, type StoreResult, storeErrorText } from "../character/store/result";
import { isRecord } from "../character/values";
import { asText, scrub } from "../core/read";
import { looksLikeCompendium, parseCompendium } from "./fc5";
import { MAX_PACK_FILE, PACK_TYPE_KEYS, PACK_TYPES } from "./packfile/types";
import { validateEntries } from "./packfile/validate";
import type { ContentPack, PackCounts, PackEntries } from "./rows";

export { MAX_PACK_FILE, PACK_TYPE_KEYS, PACK_TYPES, type PackType } from "./packfile/types";
export { validateEntries } from "./packfile/validate";

const MAX_ROWS = 50_000; // of one type
const MAX_ALL_ROWS = 100_000;

const refuse = (sentence: string): StoreRefusal<never> => fail(0, "invalid", sentence);
const grouped = (count: number): string => count.toLocaleString("en-US");

// ---------------------------------------------------------------- reading

/**
 * Reads a pack file, JSON or an XML compendium, into the record to store. Refuses with "invalid" and a sentence. Rows stay
 * as they were but for unsafe member names; `name` is the file's name, in case the pack has none.
 */
export function parsePackFile(text: string, opts?: { name?: string }): StoreResult<ContentPack> {
  const source = asText(text);
  if (!source.trim()) return refuse("that file is empty.");
  if (source.length > MAX_PACK_FILE)
    return refuse(
      `that file is ${mb(source.length)}, which is larger than a content pack may be (the limit is ${mb(MAX_PACK_FILE)}). It is probably not a content file.`,
    );
  const read = looksLikeCompendium(source) ? readXml(source, opts) : readJson(source);
  if (!read.ok) return read;
  const file = read.data;
  const content = readContent(file);
  if (!content.ok) return content;
  const name = packName(file, opts?.name);
  return ok({
    id: packId(name),
    name,
    generated: typeof file.generated === "string" ? file.generated : null,
    mtime: Math.floor(Date.now() / 1000),
    bytes: source.length,
    ...content.data,
  });
}

type File = Record<string, unknown>;

function readXml(source: string, opts?: { name?: string }): StoreResult<File, never> {
  const converted = parseCompendium(source, opts);
  return converted.ok ? ok({ ...converted.pack }) : refuse(converted.error);
}

function readJson(source: string): StoreResult<File, never> {
  let value: unknown;
  try {
    value = JSON.parse(source);
  } catch (error) {
    return refuse(`that file is not valid JSON: ${storeErrorText(error)}`);
  }
  if (isRecord(value)) return ok(value);
  const kind = Array.isArray(value) ? "a list" : typeOf(value);
  return refuse(`a content pack holds one JSON object; this file holds ${kind}.`);
}

/** The lists of the file, checked whole. */
function readContent(file: File): StoreResult<{ counts: PackCounts; entries: PackEntries }, never> {
  const present = PACK_TYPES.filter(({ key }) => Object.hasOwn(file, key) && file[key] !== null);
  for (const { key, list } of present)
    if (!Array.isArray(file[key]))
      return refuse(`that file's \`${key}\` should be ${list}, but it holds ${typeOf(file[key])}.`);
  if (!present.length) {
    const keys = Object.keys(file).slice(0, 8).join(", ") || "nothing";
    const known = PACK_TYPE_KEYS.map((key) => `\`${key}\``).join(", ");
    return refuse(
      `that file holds nothing Kestrelon can read. A content pack carries one or more of ${known}; this file has: ${keys}.`,
    );
  }

  const counts: PackCounts = {};
  const entries: Record<string, unknown[]> = {};
  let total = 0;
  for (const type of present) {
    const rows = file[type.key] as unknown[];
    if (rows.length > MAX_ROWS)
      return refuse(
        `that file's \`${type.key}\` holds ${grouped(rows.length)} entries, which is more than one content pack may carry (the limit is ${grouped(MAX_ROWS)}).`,
      );
    const fault = validateEntries(type, rows);
    if (fault) return fault as StoreRefusal<never>;
    for (const row of rows as { __pack?: unknown }[]) delete row.__pack; // items copied out of a character bring the mark of their old pack
    counts[type.key] = rows.length;
    entries[type.key] = rows;
    total += rows.length;
  }
  if (!total) {
    const names = present.map(({ key }) => `\`${key}\``).join(" and ");
    return refuse(`that file has ${names}, but the list is empty, so there is nothing to add.`);
  }
  if (total > MAX_ALL_ROWS)
    return refuse(
      `that file holds ${grouped(total)} entries in total, which is more than one content pack may carry (the limit is ${grouped(MAX_ALL_ROWS)}).`,
    );
  return ok({ counts, entries: scrub(entries) as PackEntries });
}

/** What can serve as a pack's name: without ".json" and what ids cannot hold. */
function nameStem(text: unknown): string {
  return asText(text)
    .replace(/\.json$/i, "")
    .replace(/[^A-Za-z0-9 _-]/g, " ")
    .replace(/\s+/g, " ")
    .trim()
    .slice(0, 64)
    .trim();
}

const packId = (name: string): string => name.replaceAll(" ", "_") || "pack";

function packName(file: File, fileName: string | undefined): string {
  const own = (value: unknown) => (typeof value === "string" ? nameStem(value) : "");
  return own(file.name) || nameStem(fileName) || own(file.pack) || "content pack";
}

// ---------------------------------------------------------------- writing

/** The file of a stored pack: the rows as they came, in the order of the types. */
export function packFile(pack: ContentPack): TextFile {
  const name = pack.name || pack.id;
  const lists = PACK_TYPE_KEYS.flatMap((key) => (pack.entries[key]?.length ? [[key, pack.entries[key]] as const] : []));
  const file = {
    generated: pack.generated || `${new Date().toISOString().slice(0, 19)}+00:00`,
    name,
    count: lists.reduce((sum, [, rows]) => sum + rows.length, 0),
    ...Object.fromEntries(lists),
  };
  return { name: `${packId(nameStem(name))}.json`, text: `${JSON.stringify(file, null, 2)}\n` };
}
