// What a pick writes into a character's record, and what goes with the pick that it replaces. Pure, and the same for a pick
// by hand and at random; the caller reports the edit. The character's printing follows its species, class and background.

import type {
  BackgroundRow,
  CatalogueRow,
  ClassRow,
  ProvenanceStamp,
  RaceRow,
  SkillId,
  SubraceRow,
} from "../../catalogue/rows";
import type { CharacterRecord, PickStamps } from "../../character/types";

/** The picks that keep a stamp; feats have stamps by name. */
export type PickSlot = Exclude<keyof PickStamps, "feats">;

/** Notes which printing and book a pick was taken from; without it the rules may read a namesake. */
export declare function stamp(c: CharacterRecord, slot: PickSlot, row: CatalogueRow): void;

/** Takes a species. The subrace, the increases, choices and spells of the old one go, also when it is the same again. */
export declare function takeRace(c: CharacterRecord, row: RaceRow): void;

/** Takes a subrace, or none. The increases, choices and spells of the old one go. */
export declare function takeSubrace(c: CharacterRecord, row: SubraceRow | null): void;

/** Takes a background; the increases and choices of the old one go. */
export declare function takeBackground(c: CharacterRecord, row: BackgroundRow): void;

/**
 * Takes the first class; the subclass goes. Another class than before also ends what was chosen for the old one, but for
 * the skills in `keep`: its own spells (`classKeys` are the casting classes), skills, expertise and hit-die rolls.
 */
export declare function takeClass(
  c: CharacterRecord,
  row: ClassRow,
  classKeys: readonly string[],
  keep?: readonly SkillId[],
): void;

/** Adds a feat with its stamp, once. */
export declare function addFeat(c: CharacterRecord, name: string, stamp: ProvenanceStamp): void;

// ---------------------------------------------------------------- before a new class is taken

/** The class skills that the character may keep in a new class: those it offers, as many as it lets the player pick. */
export declare function classChangeKeeps(c: CharacterRecord, row: ClassRow): SkillId[];

/** How many spells a change of the first class takes: different names over all lists, or only that class's where others cast too. */
export declare function spellCount(c: CharacterRecord, classKeys: readonly string[]): number;

/** The classes that a player may take: no sidekicks, unless `keep` says so of one already held. */
export declare function pcClassRows(list: readonly ClassRow[], keep?: (row: ClassRow) => boolean): ClassRow[];
