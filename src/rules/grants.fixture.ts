// For tests: a character as far as readers of choices look at it, made of the rows that a case is about.

import type { BackgroundRow, ClassRow, FeatRow, OptionalFeatureRow, RaceRow, SubraceRow } from "../catalogue/rows";
import type { CharacterRecord } from "../character/types";
import { type GrantContext, type GrantReader, grantContext, type SheetBeforeChoices } from "./grants";
import { aggregateClassProfs, classProfSubset, multiclassRowFor } from "./multiclass";
import { nameMap } from "./tables";
import type { SheetClassEntry } from "./types";

export interface Someone {
  ch?: Partial<CharacterRecord>;
  race?: RaceRow;
  subrace?: SubraceRow;
  bg?: BackgroundRow;
  classes?: [def: ClassRow, level: number, subclass?: string][];
  feats?: FeatRow[]; // held, and all there are unless `catalogue` names more
  catalogue?: FeatRow[];
  options?: OptionalFeatureRow[];
  skills?: string[]; // proficiencies from fixed grants; so are the next two
  tools?: string[];
  languages?: string[];
  fixedDup?: SheetBeforeChoices["fixedDup"];
}

export function contextOf(who: Someone): GrantContext {
  const { race = null, subrace = null, bg = null, classes = [], feats = [] } = who;
  const classEntries = classes.map(([def, level, subclass = ""], i): SheetClassEntry => {
    const first = i === 0;
    const mc = first ? null : multiclassRowFor(def);
    const name = def.name;
    const profs = classProfSubset(def, first);
    return { name, cls: name, def, level, subclass, source: null, subSource: null, first, mc, profs };
  });
  const cls = classEntries[0]?.def ?? null;
  const { armor, weapons } = aggregateClassProfs(classEntries);
  const held = (names: string[] = []) => nameMap(names.map((name) => [name, true]));
  const ch = { edition: "classic", choices: {}, expertise: [], feats: [], ...who.ch } as unknown as CharacterRecord;
  return grantContext(ch, {
    char: ch,
    race,
    subrace,
    bg,
    cls,
    subclass: cls?.subclasses?.find((row) => row.name === classEntries[0]?.subclass) ?? null,
    level: classEntries.reduce((sum, entry) => sum + entry.level, 0) || 1,
    classEntries,
    featList: feats.map(({ name, edition }) => ({ name, ed: edition ?? "classic", list: "", from: "chosen" })),
    skillProf: held(who.skills),
    toolProf: held(who.tools),
    langProf: held(who.languages),
    armorProf: armor,
    weaponProf: weapons,
    profFromLabel: nameMap(),
    fixedDup: who.fixedDup ?? [],
    featCatalogue: who.catalogue ?? feats,
    classCatalogue: classes.map(([def]) => def),
    optFeatureCatalogue: who.options ?? [],
  });
}

/** What a reader asks of someone, by the ids of the choices. */
export function owedBy(reader: GrantReader, who: Someone) {
  return Object.fromEntries(reader(contextOf(who)).map((choice) => [choice.id, choice]));
}
