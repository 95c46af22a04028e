// Who owns what in a mix of classes. A feature's level and table are those of the class that gave it, never the total.

import { editionOf } from "../catalogue/data";
import type { ClassRow, SubclassRow } from "../catalogue/rows";
import type { CharacterRecord, StoredStamp } from "../character/types";
import { nameKey } from "./grants";
import { dieFaces, nameMap, subclassEdition } from "./tables";
import type { NameMap, RulesRefs, Sheet, SheetClassEntry, SheetFeature } from "./types";

/** The entry of the named class; null when it is not held or its row is not loaded. */
export function classEntryOf(s: Pick<Sheet, "classEntries">, name: string): SheetClassEntry | null {
  const wanted = nameKey(name);
  return (wanted && s.classEntries?.find(({ def }) => def && nameKey(def.name) === wanted)) || null;
}

/** The entry whose class or subclass gave the feature; null for origins and feats, which go by the total level. */
export function featureOwner(
  s: Pick<Sheet, "classEntries">,
  f: Pick<SheetFeature, "src" | "kind">,
): SheetClassEntry | null {
  if (f.kind === "class") return classEntryOf(s, f.src);
  const wanted = f.kind === "subclass" && nameKey(f.src);
  return (wanted && s.classEntries?.find(({ def, subclass }) => def && nameKey(subclass) === wanted)) || null;
}

/** Faces of the hit die of each level from 1 to `total`: by the record of level-ups, else in the order of the classes. */
export function levelDice(
  ch: Pick<CharacterRecord, "levelLog">,
  entries: readonly SheetClassEntry[],
  total: number,
): number[] {
  const facesOf = new Map(entries.map((entry) => [nameKey(entry.name), dieFaces(entry.def?.hit_die)]));
  facesOf.delete("");
  const inOrder = entries.flatMap(({ level, def }) =>
    Array<number>(Math.min(level, total)).fill(dieFaces(def?.hit_die)),
  );
  return Array.from({ length: total }, (_, i) => {
    const logged = i > 0 ? facesOf.get(nameKey(ch.levelLog?.[i + 1]?.cls)) : undefined;
    return logged ?? inOrder[i] ?? inOrder[0] ?? 8;
  });
}

/** The subclass row that a pick means where several share the name: by its stamp, else the best match for the class. Or null. */
export function findSubclass(
  classRow: ClassRow | null | undefined,
  name: string,
  pe: StoredStamp | null | undefined,
  one: NameMap<true>,
): SubclassRow | null {
  if (!classRow || !name) return null;
  const rows = (classRow.subclasses ?? []).filter((row) => row.name === name);
  const stamped = pe && typeof pe === "object" && pe.source ? rows.find((row) => row.source === pe.source) : null;
  const score = (row: SubclassRow) =>
    (row.ua ? 0 : 8) +
    (subclassEdition(row, classRow, one) === editionOf(classRow) ? 4 : 0) +
    (row.reprinted ? 0 : 2) +
    (row.source === classRow.source ? 1 : 0);
  return stamped ?? rows.sort((a, b) => score(b) - score(a))[0] ?? null;
}

const booksOf = new WeakMap<RulesRefs["backgrounds"], NameMap<true>>();

/** Source codes that print 2024 rules. Kept as long as the catalogue stays the same. */
export function oneSources(refs: Pick<RulesRefs, "races" | "classes" | "backgrounds" | "feats">): NameMap<true> {
  const { races, classes, backgrounds, feats } = refs;
  const known = backgrounds && booksOf.get(backgrounds);
  if (known) return known;
  const books = nameMap<true>();
  for (const rows of [races, classes, backgrounds, feats])
    for (const row of rows ?? []) if (row.source && editionOf(row) === "one") books[row.source] = true;
  // The data layer hands out a new list of backgrounds whenever content packs change.
  if (backgrounds) booksOf.set(backgrounds, books);
  return books;
}
