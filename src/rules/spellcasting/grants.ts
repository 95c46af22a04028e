// The spells that features bring: always prepared, or only added to what may be picked.

import { parseSpellTableGroups, type SpellTableGroup } from "../../catalogue/data";
import type { BackgroundRow, ClassRow, FeatureRow, SubclassRow } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import { CLASS_SPELL_GRANTS, nameMap, own, perRow, tableNum } from "../tables";
import type { GrantedSpell, GrantOption, Sheet } from "../types";

/** A subclass feature that prints spell tables. */
export interface GrantSource {
  key: string; // the feature's name, and its key in the character's `spellOptions`
  feature: string;
  kind: "granted" | "expanded"; // always prepared, or only added to what may be picked
  counts: boolean; // against the number prepared or known
  groups: SpellTableGroup[];
}

const spellTables = perRow((row: FeatureRow | BackgroundRow): SpellTableGroup[] => parseSpellTableGroups(row.text));

const EXPANDS = /expanded spell list|added to the[a-z\s]*spell list/i;
const FREE =
  /\b(?:do|does)(?:n['’]t| not) count against|always have (?:the listed|certain|these) spells (?:prepared|ready)/i;

/** What a feature brings by its spell tables; null when it prints none. */
const sourceOf = perRow((feature: FeatureRow): GrantSource | null => {
  const groups = spellTables(feature);
  if (!groups.length) return null;
  const text = feature.text ?? "";
  const expands = EXPANDS.test(text);
  return {
    key: feature.name,
    feature: feature.name,
    kind: expands ? "expanded" : "granted",
    counts: !expands && !FREE.test(text),
    groups,
  };
});

/** The features of a subclass, up to a class level, that print spell tables. */
export function grantSources(subclass: SubclassRow | null | undefined, level: number): GrantSource[] {
  return (subclass?.features ?? []).flatMap((feature) =>
    (feature.level ?? 0) <= level ? (sourceOf(feature) ?? []) : [],
  );
}

/** The table that counts: the only one, or the one chosen by its label. */
function tableInUse(
  { key, groups }: GrantSource,
  choices: CharacterRecord["spellOptions"],
): SpellTableGroup | undefined {
  return groups.length === 1 ? groups[0] : groups.findLast((group) => group.label === own(choices, key));
}

/**
 * The spells that a subclass's features bring up to a class level, each once. Of several tables only the one chosen counts,
 * and none until then.
 */
export function grantedSpells(
  subclass: SubclassRow | null | undefined,
  level: number,
  choices: CharacterRecord["spellOptions"],
): GrantedSpell[] {
  const spells = new Map<string, GrantedSpell>();
  for (const source of grantSources(subclass, level)) {
    const table = tableInUse(source, choices);
    const option = source.groups.length > 1 ? table?.label : null;
    for (const row of table?.rows ?? []) {
      if (row.level > level) continue;
      for (const name of row.names) {
        const key = name.toLowerCase();
        const { feature: from, kind, counts } = source;
        if (!spells.has(key)) spells.set(key, { name, atLevel: row.level, from, option, kind, counts });
      }
    }
  }
  return [...spells.values()];
}

/** The features of a subclass that leave a choice of spell table. */
export function grantOptions(
  subclass: SubclassRow | null | undefined,
  level: number,
  choices: CharacterRecord["spellOptions"],
): GrantOption[] {
  return grantSources(subclass, level)
    .filter((source) => source.groups.length > 1)
    .map((source) => ({
      key: source.key,
      feature: source.feature,
      kind: source.kind,
      labels: source.groups.map((group) => group.label),
      chosen: tableInUse(source, choices)?.label ?? null,
      preview: nameMap(
        source.groups.map(({ label, rows }) => [label, rows.map((row) => `${row.level}: ${row.names.join(", ")}`)]),
      ),
    }));
}

/** The list with what the background adds to it; the very list when it adds nothing. */
export function withBackgroundList(expanded: GrantedSpell[], bg: BackgroundRow | null | undefined): GrantedSpell[] {
  if (!bg || !/added to the spell list of your spellcasting class/i.test(bg.text ?? "")) return expanded;
  const list = [...expanded];
  const held = new Set(list.map((spell) => spell.name.toLowerCase()));
  for (const row of spellTables(bg).flatMap((group) => group.rows))
    for (const name of row.names) {
      if (held.has(name.toLowerCase())) continue;
      held.add(name.toLowerCase());
      list.push({ name, atLevel: row.level, from: bg.name, bg: true, option: null, kind: "expanded", counts: false });
    }
  return list;
}

// ---------------------------------------------------------------- class features

/** A spell that a class feature keeps prepared. */
export interface ClassFeatureSpell {
  spell: string;
  feature: string;
  cls: string; // the feature's class
  level: number; // class level at which the feature arrives
  free: number; // casts without a slot, back on a long rest
}

// An apostrophe is printed straight or curly.
const CLASS_GRANTS = CLASS_SPELL_GRANTS.map((grant) => ({
  ...grant,
  named: new RegExp(grant.spell.replace(/[^a-z ]/gi, "."), "i"),
}));

/** The spells that the class features on a sheet keep prepared. */
export function classFeatureSpells(s: Pick<Sheet, "features" | "classEntries">): ClassFeatureSpell[] {
  return CLASS_GRANTS.flatMap(({ cls, feature, spell, free, named }) => {
    const held = s.features.find(
      (f) => f.kind === "class" && f.src === cls && f.name === feature && named.test(f.text),
    );
    if (!held) return [];
    const entry = s.classEntries.find(({ def }) => def?.name === cls);
    const casts = typeof free === "number" ? free : entry ? tableNum(entry.def, free.column, entry.level) : 0;
    return [{ spell, feature, cls, level: held.level, free: casts ?? 0 }];
  });
}

/** The spells that a class's features keep prepared at a level, be it only planned. */
export function classGrantsAt(cls: ClassRow | null | undefined, level: number): GrantedSpell[] {
  return CLASS_GRANTS.flatMap(({ cls: owner, feature, spell, named }) => {
    if (cls?.name !== owner) return [];
    const held = cls.features?.find((f) => f.name === feature && (f.level ?? 1) <= level && named.test(f.text ?? ""));
    if (!held) return [];
    return [
      {
        name: spell,
        atLevel: held.level ?? 1,
        from: feature,
        kind: "granted",
        counts: false,
        classGrant: true,
        cls: owner,
      },
    ];
  });
}
