// Which spells a list may hold. Pure but for the device's playtest switch.
import { bareSpellName, editionOf, showUA, spellOnClassList, spellsByName } from "../../../../catalogue/data";
import type { ClassRow, Edition, SpellRow } from "../../../../catalogue/rows";
import type { SpellSecrets } from "../../../../rules/spellcasting";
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

/**
 * The class lists that a class's levelled spells may come from; null for any. Magical Secrets opens further ones to a Bard:
 * by the 2014 rules any list, for two spells at each level that has the feature. `newAt`: only that level's spells are meant.
 */
export function listsFor(
  def: Pick<ClassRow, "features" | "edition">,
  { levels }: Pick<SpellSecrets, "levels">,
  own: string | readonly string[],
  newAt?: number,
): SpellPoolOptions["clsName"] {
  if (!levels.length) return own;
  if (editionOf(def) === "one") return [own, "Cleric", "Druid", "Wizard"].flat();
  return newAt === undefined || levels.includes(newAt) ? null : own;
}

const { compare } = new Intl.Collator();

const printings = new WeakMap<readonly SpellRow[], Map<string, SpellRow[]>>();

/** One row a name of a printing, by level and name. A chooser asks for several pools of one list at once. */
function printed(all: readonly SpellRow[], edMode: EditionMode, ed: Edition): readonly SpellRow[] {
  const known = printings.get(all) ?? new Map<string, SpellRow[]>();
  printings.set(all, known);
  const wanted = edMode === "all" ? ed : edMode;
  const key = `${edMode} ${wanted}`;
  const before = known.get(key);
  if (before) return before;
  const rows = edMode === "all" ? all : all.filter((spell) => editionOf(spell) === edMode);
  const sorted = [...spellsByName(rows, wanted).values()].sort(
    (a, b) => (a.level ?? 0) - (b.level ?? 0) || compare(a.name, b.name),
  );
  known.set(key, sorted);
  return sorted;
}

const bareSet = (names: readonly string[] | null | undefined) => new Set((names ?? []).map(bareSpellName));

/** The spells that a list may hold, one row a name, by level and name. */
export function poolOf(all: readonly SpellRow[], opts: SpellPoolOptions): SpellRow[] {
  const { ed = "classic", edMode = opts.anyEdition ? "all" : ed, level = null, maxLevel = null } = opts;
  const ua = opts.ua ?? showUA();
  const [excluded, extra, kept] = [bareSet(opts.exclude), bareSet(opts.extraNames), bareSet(opts.keep)];
  const closed = opts.fromNames ? bareSet(opts.fromNames) : null;

  return printed(all, edMode, ed).filter((spell) => {
    const spellLevel = spell.level ?? 0;
    if (level === 0 && spellLevel > 0) return false;
    if (level === "leveled" && (spellLevel === 0 || (maxLevel !== null && spellLevel > maxLevel))) return false;
    const name = bareSpellName(spell.name);
    if (excluded.has(name) || (closed && !closed.has(name))) return false;
    const isNamed = closed !== null || extra.has(name);
    if (spell.ua === true && !ua && !isNamed && !kept.has(name)) return false;
    return isNamed || spellOnClassList(spell, opts.clsName);
  });
}
