// Which spells a list may hold. Pure but for the device's playtest switch.
import { bareSpellName, editionOf, showUA, spellOnClassList, spellsByName } from "../../../catalogue/data";
import type { Edition, SpellRow } from "../../../catalogue/rows";
import type { EditionMode } from "../picker/printing";

/** Which spells a picker may offer. Names compare without the marks that tables add. */
export interface SpellPoolOptions {
  ed?: Edition; // the character's printing, "classic" when absent; wins where a name has both
  edMode?: EditionMode; // printing to offer; `ed` when absent
  anyEdition?: boolean; // every printing, when `edMode` is absent
  clsName?: string | readonly string[] | null; // class list, or several together; none: every spell
  level?: 0 | "leveled" | null; // cantrips only, none of them, or both
  maxLevel?: number | null; // highest level with "leveled"; 0 offers nothing, null sets no limit
  extraNames?: readonly string[]; // also offered, though on no list
  exclude?: readonly string[]; // never offered
  fromNames?: readonly string[] | null; // a closed list, such as a spellbook, in place of the class's
  ua?: boolean; // playtest rows; the device's switch when absent
  keep?: readonly string[]; // playtest spells offered all the same; those held when absent
}

const { compare } = new Intl.Collator();

const bareSet = (names: readonly string[] | null | undefined) => new Set((names ?? []).map(bareSpellName));

/** The spells that a list may hold, one row a name, by level and name. */
export function poolOf(all: readonly SpellRow[], opts: SpellPoolOptions): SpellRow[] {
  const { ed = "classic", edMode = opts.anyEdition ? "all" : ed, level = null, maxLevel = null } = opts;
  const ua = opts.ua ?? showUA();
  const [excluded, extra, kept] = [bareSet(opts.exclude), bareSet(opts.extraNames), bareSet(opts.keep)];
  const closed = opts.fromNames ? bareSet(opts.fromNames) : null;

  const isOffered = (spell: SpellRow): boolean => {
    const name = bareSpellName(spell.name);
    const spellLevel = spell.level ?? 0;
    if (excluded.has(name)) return false;
    if (spell.ua === true && !ua && !kept.has(name) && !extra.has(name) && !closed?.has(name)) return false;
    if (closed && !closed.has(name)) return false;
    if (level === 0 && spellLevel > 0) return false;
    if (level === "leveled" && (spellLevel === 0 || (maxLevel !== null && spellLevel > maxLevel))) return false;
    return closed !== null || extra.has(name) || spellOnClassList(spell, opts.clsName);
  };

  const printed = edMode === "all" ? all : all.filter((spell) => editionOf(spell) === edMode);
  return [...spellsByName(printed, edMode === "all" ? ed : edMode).values()]
    .filter(isOffered)
    .sort((a, b) => (a.level ?? 0) - (b.level ?? 0) || compare(a.name, b.name));
}
