// What a class row and its level table say.
import { editionOf } from "../../catalogue/data";
import type { ClassRow, ClassSpellcasting, Edition, SubclassRow, TableCell } from "../../catalogue/rows";
import type { NameMap, Sheet } from "../types";

/** The cell of the column with that label, in any case, at a class level held to 1..20; null when there is none. */
export function tableCol(cls: ClassRow | null | undefined, label: string, level: number): TableCell {
  const columns = cls?.table?.columns;
  if (!Array.isArray(columns)) return null;
  const wanted = label.toLowerCase();
  const column = columns.find((c) => Array.isArray(c?.values) && String(c.label).toLowerCase() === wanted);
  return column?.values[Math.min(20, Math.max(1, level)) - 1] ?? null;
}

/** A class table's cell as a whole number, from the first digits in it: 3 from "3rd"; null from "Unlimited". */
export function tableNum(cls: ClassRow | null | undefined, label: string, level: number): number | null {
  const cell = tableCol(cls, label, level);
  const digits = /-?\d+/.exec(typeof cell === "object" ? JSON.stringify(cell) : String(cell));
  return digits ? Number(digits[0]) : null;
}

/** The faces of a hit die: 12 from "d12"; 8 when there is nothing to read. */
export function dieFaces(hd: string | null | undefined): number {
  return Number(/d(\d+)/i.exec(hd ?? "")?.[1]) || 8;
}

/** Levels that the character holds in the named class, in any case; 0 for none. Class features go by this, never by the total. */
export function classLevel(s: Pick<Sheet, "classEntries">, name: string): number {
  const wanted = name.trim().toLowerCase();
  let levels = 0;
  for (const { def, level } of s.classEntries ?? []) if (def?.name.trim().toLowerCase() === wanted) levels += level;
  return levels;
}

/** The class level at which a subclass is chosen; 3 when the class's subclasses do not tell. */
export function subclassLevel(cls: ClassRow | null | undefined): number {
  let lowest = Number.POSITIVE_INFINITY;
  for (const sub of cls?.subclasses ?? [])
    for (const { level } of sub.features ?? []) if (typeof level === "number" && level < lowest) lowest = level;
  return Number.isFinite(lowest) ? lowest : 3;
}

/** The class levels that bring an ability score improvement or an epic boon, ascending. */
export function asiLevels(cls: ClassRow | null | undefined): number[] {
  const levels = new Set<number>();
  for (const { name, level } of cls?.features ?? [])
    if (typeof level === "number" && /ability score improvement|epic boon/i.test(name)) levels.add(level);
  return [...levels].sort((a, b) => a - b);
}

/** Whether the class keeps a spellbook. */
export function usesSpellbook(cls: ClassRow | null | undefined): boolean {
  if (!cls) return false;
  return cls.name === "Wizard" || (cls.features ?? []).some((f) => /spellbook/i.test(f.name));
}

/** Spells in the book of a wizard of that level who copied none. */
export function spellbookSize(level: number): number {
  return 6 + 2 * Math.max(0, level - 1);
}

/** Whether the class may replace a known spell when it levels. */
export function canSwapOnLevel(sc: ClassSpellcasting | null | undefined): boolean {
  return sc?.model === "known" || sc?.model === "pact-known";
}

/** The highest spell level with a slot, 0 for none. */
export function maxSpellLevel(slots: readonly (number | null)[]): number {
  return slots.findLastIndex((count) => (count ?? 0) > 0) + 1;
}

/** The printing of a subclass row, from the row, its book (`one`: books that print 2024 content) or its class. */
export function subclassEdition(x: SubclassRow, def: ClassRow | null, one: NameMap<true>): Edition {
  if (x.edition === "one" || x.edition === "classic") return x.edition;
  if (!x.source) return "classic";
  if (one[x.source]) return "one";
  return def && x.source === def.source ? editionOf(def) : "classic";
}
