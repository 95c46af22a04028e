// XML compendiums, the exchange format of other tabletop apps, turned into content packs.

import type { Outcome } from "../core/outcome";
import { asText } from "../core/read";

import { KINDS } from "./fc5/rows";
import { readXml, type XmlResult } from "./fc5/xml";
import type { CatalogueRow, ContentPackFile } from "./rows";

const FIRST_CHARACTERS = 2048;

/** Whether a text begins like a compendium. A text that opens with "{" or "[" is JSON, whatever it mentions. */
export function looksLikeCompendium(text: string): boolean {
  const start = asText(text).slice(0, FIRST_CHARACTERS).trimStart().toLowerCase();
  if (/^[{[]/.test(start)) return false;
  return start.startsWith("<?xml") || start.startsWith("<compendium") || /<compendium[\s>]/.test(start);
}

const refuse = (error: string) => ({ ok: false as const, error });

/**
 * The compendium as a pack file, with the number of rows read, or a sentence that says why not. Never throws, and loads
 * nothing that the document refers to. Every row counts as 2014; what the format does not carry is left out.
 */
export function parseCompendium(
  text: string,
  opts?: { name?: string },
): Outcome<{ pack: ContentPackFile; count: number }> {
  const lists = new Map([...KINDS.values()].map(({ key }) => [key, [] as CatalogueRow[]]));
  let read: XmlResult;
  try {
    read = readXml(asText(text).trimStart(), (element) => {
      const kind = KINDS.get(element.name);
      const row = kind?.read(element);
      if (row?.name) lists.get(kind!.key)!.push(row);
    });
  } catch {
    return refuse("that file could not be read as XML.");
  }
  if ("error" in read) return refuse(`that XML is malformed and was not imported: ${read.error}`);
  if (read.root?.toLowerCase() !== "compendium")
    return refuse(`that XML is not a compendium: its root element is <${read.root ?? "nothing"}>, not <compendium>.`);
  const filled = [...lists].filter(([, rows]) => rows.length);
  if (!filled.length) {
    const kinds = ["monster", "spell", "item", "race", "class", "background", "feat"].map((kind) => `<${kind}>`);
    return refuse(`that compendium has no entries this app can read. It looked for ${kinds.join(", ")}.`);
  }
  return {
    ok: true,
    pack: { name: opts?.name || "Imported compendium", ...Object.fromEntries(filled) },
    count: filled.reduce((sum, [, rows]) => sum + rows.length, 0),
  };
}
