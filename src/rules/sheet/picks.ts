// Which catalogue rows the character's picks mean, and the mix of its classes.

import { editionOf, findEntry, preferNewest, profBonus } from "../../catalogue/data";
import type { ClassRow, Edition, RaceRow, SubraceRow } from "../../catalogue/rows";
import { classList } from "../../character/charmodel";
import type { CharacterRecord, StoredStamp } from "../../character/types";
import { findSubclass, oneSources } from "../classes";
import { leadingInt } from "../grants";
import { classProfSubset, multiclassRowFor } from "../multiclass";
import { itemBonuses } from "../tables/items";
import type { RulesRefs, Sheet, SheetClassEntry, SheetWarning } from "../types";

/** What every step of building a sheet is given beside the sheet so far. */
export interface Build {
  ch: CharacterRecord;
  refs: RulesRefs;
  ed: Edition; // the character's printing
  warn(at: SheetWarning["at"], text: string, unset?: boolean): void;
}

type Picks = Pick<Sheet, "cls" | "race" | "bg" | "subrace" | "subclass" | "oneSources">;

/** The rows that the stored names and stamps mean; null for a name that no list holds. */
export function picksOf({ ch, refs, ed }: Build): Picks {
  const stamps = ch.pickEd ?? {};
  const cls = findEntry(refs.classes, ch.cls, stamps.cls, ed);
  const race = findEntry(refs.races, ch.race, stamps.race, ed);
  const one = oneSources(refs);
  return {
    cls,
    race,
    bg: findEntry(refs.backgrounds, ch.background, stamps.background, ed),
    subrace: findSubrace(race, ch.subrace, stamps.subrace),
    subclass: findSubclass(cls, ch.subclass, stamps.subclass, one),
    oneSources: one,
  };
}

function findSubrace(race: RaceRow | null, name: string, stamp: StoredStamp | undefined): SubraceRow | null {
  const rows = name ? (race?.subraces ?? []).filter((sub) => sub?.name === name) : [];
  const { ed, source } = stamp && typeof stamp === "object" ? stamp : { ed: stamp, source: "" };
  return (
    (source && rows.find((sub) => sub.source === source)) ||
    (ed && rows.find((sub) => editionOf(sub) === ed)) ||
    preferNewest(rows)
  );
}

/** The levels held in all and in each class, and what each class brings. */
export function classMixOf(
  { ch, refs, ed }: Build,
  cls: ClassRow | null,
): Pick<Sheet, "level" | "prof" | "classEntries" | "saveClass"> {
  const stored = classList(ch);
  const level = Math.min(20, Math.max(1, leadingInt(ch.level)));
  const classEntries = stored.map((entry, i): SheetClassEntry => {
    const name = entry.cls ?? "";
    const first = i === 0;
    const def = first ? cls : findEntry(refs.classes, name, entry.source, ed);
    return {
      name,
      def,
      level: stored.length === 1 ? level : Math.max(1, leadingInt(entry.level)),
      subclass: entry.subclass ?? "",
      source: entry.source ?? null,
      subSource: entry.subSource ?? null,
      cls: name,
      first,
      mc: first ? null : multiclassRowFor(def, name),
      profs: classProfSubset(def, first),
    };
  });
  return { level, prof: profBonus(level) + itemBonuses(ch).prof, classEntries, saveClass: cls };
}
