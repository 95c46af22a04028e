// What the texts of species, feats and backgrounds give: resistances, and suggestions for the story.

import type { BackgroundRow } from "../../catalogue/rows";
import type { Story } from "../../character/types";
import { DAMAGE_TYPES, damageTypesIn, TABLE_FIELD } from "../tables";
import type { DamageType } from "../types";

/** The damage type of a dragon ancestry, from the table in the species' text; empty when it has none. */
export function ancestryDamageType(raceText: string, dragon: string | null | undefined): DamageType | "" {
  const word = /[^\s]+/.exec((dragon ?? "").replace(/dragon|ancestry/gi, " "))?.[0].toLowerCase();
  if (!word) return "";
  for (const [, colour, type] of raceText.matchAll(/(?:^|\s)(\S+?)(?=[^\S\r\n]*\|[^\S\r\n]*([a-z]+))/gi))
    if (colour?.toLowerCase() === word) return DAMAGE_TYPES.find((known) => known === type?.toLowerCase()) ?? "";
  return "";
}

const SOMETIMES = /\b(?:while|when|whenever|if|until|for the duration|for 1 minute|choose|chosen|reaction|instead)\b/i;
const OF_ANCESTRY = /draconic ancestry|dragon ancestor|your ancestry/i;

/** Resistances that a text gives at all times, each once; those that hold only sometimes are left out. */
export function resistanceTypes(text: string | null | undefined, ancestryType: DamageType | ""): DamageType[] {
  const types = new Set<DamageType>();
  if (!text || !/resistance (?:to|against)\s/i.test(text)) return [];
  for (const sentence of text.split(/[.!?]\s+|[\r\n]+/)) {
    const to = /resistance (?:to|against)\s(.*)/i.exec(sentence)?.[1];
    if (!to || SOMETIMES.test(sentence)) continue;
    if (!OF_ANCESTRY.test(to)) for (const type of damageTypesIn(to)) types.add(type);
    else if (ancestryType) types.add(ancestryType);
  }
  return [...types];
}

/** A table of suggestions. */
export interface SuggestionTable {
  die: number; // its faces
  rows: string[];
}

/** The suggestions that a 2014 background prints, by the part of the story they are for. */
export function backgroundTables(
  bg: BackgroundRow | null | undefined,
): Partial<Record<Exclude<keyof Story, "backstory">, SuggestionTable>> {
  const tables: ReturnType<typeof backgroundTables> = {};
  let open: SuggestionTable | null = null;
  for (const line of (bg?.text ?? "").split(/\r?\n/).map((text) => text.trim())) {
    const head = /^d(\d+)\s*\|\s*(.+)$/i.exec(line);
    const row = /^\d+\s*\|\s*(.+)$/.exec(line);
    if (head) {
      const title = head[2]!.toLowerCase();
      const field = TABLE_FIELD.find(([word, part]) => title.includes(word) && !tables[part])?.[1];
      open = field ? { die: Number(head[1]), rows: [] } : null;
      if (field && open) tables[field] = open;
    } else if (row) open?.rows.push(row[1]!);
    else if (line) open = null;
  }
  for (const [, field] of TABLE_FIELD) if (!tables[field]?.rows.length) delete tables[field];
  return tables;
}
