// Spells by name, and the spell tables that features print.
import { asText } from "../../core/read";
import type { Edition, SpellRow } from "../rows";
import { betterSpell } from "./printings";

/** Spell levels in words, 0 to 9. */
export const SPELL_ORD: readonly string[] = ["Cantrip", "1st", "2nd", "3rd", "4th", "5th", "6th", "7th", "8th", "9th"];

/** One row a spell name, by name in lower case; `ed` wins where a name has both printings. Build it once a repaint. */
export function spellsByName(spells: readonly SpellRow[], ed?: Edition | null): Map<string, SpellRow> {
  const byName = new Map<string, SpellRow>();
  for (const spell of spells ?? []) {
    if (!spell?.name) continue;
    const key = spell.name.toLowerCase();
    const kept = byName.get(key);
    byName.set(key, kept ? betterSpell(kept, spell, ed) : spell);
  }
  return byName;
}

/** The spell of a name, also when a table annotated it; null when unknown. */
export function spellLookup(
  map: ReadonlyMap<string, SpellRow> | null | undefined,
  name: string | null | undefined,
): SpellRow | null {
  if (!map || !name) return null;
  return map.get(name.toLowerCase()) ?? map.get(bareSpellName(name)) ?? null;
}

/** A spell's own name in lower case, without the marks and notes that tables add. */
export function bareSpellName(name: string | null | undefined): string {
  let bare = (name ?? "")
    .toLowerCase()
    .replace(/[‘’ʼ`]/g, "'")
    .trimEnd();
  while (bare.endsWith("*")) bare = bare.slice(0, -1);
  bare = bare.trim();
  const opens = bare.endsWith(")") ? bare.lastIndexOf("(") : -1;
  return opens < 0 ? bare : bare.slice(0, opens).trim();
}

/** Whether the spell is on a list of one of the classes; always true when none is named. */
export function spellOnClassList(spell: SpellRow, names: string | readonly string[] | null | undefined): boolean {
  const wanted = (typeof names === "string" ? [names] : (names ?? []))
    .filter(Boolean)
    .map((name) => name.toLowerCase());
  if (!wanted.length) return true;
  const lists = (spell?.classes ?? []).map((cls) => asText(cls).toLowerCase());
  return wanted.some((name) => lists.some((list) => list === name || list.startsWith(`${name} (`)));
}

/** The range as shown: "Self" where the row could not say, empty where it has none. */
export function spellRangeText(spell: SpellRow | null | undefined): string {
  return spell?.range === null ? "Self" : (spell?.range ?? "");
}

// ---------------------------------------------------------------- spell tables

const SMALL_WORDS = /\b(?:And|From|Into|Of|Or|The|To|Via|With|Without)\b/g;

/** A spell's name from a table, as a title: "Protection from Evil and Good". */
export function titleCaseSpell(text: string): string {
  const title = (text ?? "")
    .trim()
    .replace(/\.$/, "")
    .replace(/\s+/g, " ")
    .replace(/(^|[^\p{L}'’])(\p{Ll})/gu, (_, before: string, letter: string) => before + letter.toUpperCase())
    .replace(SMALL_WORDS, (word) => word.toLowerCase());
  return title.charAt(0).toUpperCase() + title.slice(1);
}

/** One table of always-prepared spells in a feature's text. */
export interface SpellTableGroup {
  label: string; // the line above it, "Arctic"; empty for none
  rows: { level: number; names: string[] }[]; // by class level
}

const SPELL_COLUMN = /^(?:spell|circle|oath|domain|expanded|prepared spells)/i;
const LONGEST_LABEL = 47;

/** The spell tables that a text prints, in order; none when it holds no such table. */
export function parseSpellTableGroups(text: unknown): SpellTableGroup[] {
  if (typeof text !== "string" || !text.includes("|")) return [];
  const groups: SpellTableGroup[] = [];
  let label = "";
  let open: SpellTableGroup | null = null;
  for (const line of text.split(/\r?\n/).map((each) => each.trim())) {
    const row = readRow(line);
    if (isHeader(line)) {
      open = { label, rows: [] };
      groups.push(open);
    } else if (row) {
      if (row.names.length) open?.rows.push(row);
    } else {
      open = null;
      if (line.endsWith(":") && line.length <= LONGEST_LABEL) label = line.slice(0, -1).trim();
    }
  }
  return groups.filter((group) => group.rows.length);
}

/** "Druid Level | Circle Spells". */
function isHeader(line: string): boolean {
  const bar = line.indexOf("|");
  const first = line.slice(0, Math.max(0, bar)).trim();
  return /^[a-z ]+$/i.test(first) && /\blevel$/i.test(first) && SPELL_COLUMN.test(line.slice(bar + 1).trim());
}

/** "3rd | mirror image, misty step". A row beyond level 20 has no names. */
function readRow(line: string): { level: number; names: string[] } | null {
  const found = /^(\d{1,2})(?:st|nd|rd|th)?\s*\|/i.exec(line);
  if (!found) return null;
  const level = Number(found[1]);
  const cells = level >= 1 && level <= 20 ? line.slice(found[0].length).split(",") : [];
  return { level, names: cells.map(titleCaseSpell).filter((name) => name.length > 1 && /\p{L}/u.test(name)) };
}
