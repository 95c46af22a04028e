// Who the character is: the rows for species, class and background, each opening the picker.

import type { ClassRow, FeatRow, SubclassRow } from "../../catalogue/rows";
import type { StoredStamp } from "../../character/types";
import type { RulesRefs, Sheet } from "../../rules/types";

/** The row for the species. */
export declare function raceRow(refs: RulesRefs, s: Sheet): HTMLElement;

/** The row for the subrace, where the species has any; an optional one can be taken off again. */
export declare function subraceRow(refs: RulesRefs, s: Sheet): HTMLElement;

/** The row for the first class. Another one is taken only after the player agreed to what it ends. */
export declare function classRow(refs: RulesRefs, s: Sheet): HTMLElement;

/** The row for the background. */
export declare function backgroundRow(refs: RulesRefs, s: Sheet): HTMLElement;

/** The row for the first class's subclass; null for a class without any. Ask for it once the class's own level has reached it. */
export declare function subclassRow(s: Sheet): HTMLElement | null;

/** How each class of a mix stands against its ability minimums; null for a character of one class. It refuses nothing. */
export declare function multiclassNote(s: Sheet): HTMLElement | null;

// ---------------------------------------------------------------- subclasses

/** Whose subclass a picker sets, and where the pick goes. */
export interface SubclassTarget {
  name: string; // the class
  slotName: string; // its own word for a subclass: "Divine Domain"
  subLevel: number; // class level at which it is chosen
  multi: boolean; // not the first class, or one being entered
  def: ClassRow;
  get: () => string; // the present subclass, "" for none
  pe: () => StoredStamp | null; // its stamp
  set: (name: string, row: SubclassRow) => void; // stores the pick, and reports the edit where it is one
}

/** Picks among a class's subclasses, for the first class unless a target is given. `preview`: the level is still to come. */
export declare function openSubclassPicker(
  s: Sheet,
  subs: readonly SubclassRow[],
  preview: boolean,
  target?: SubclassTarget,
): void;

// ---------------------------------------------------------------- fighting styles among the feats

/** Why a Fighting Style feat gives nothing new: its style is held already. "" for any other feat. */
export declare function heldStyleReason(feat: FeatRow, s: Pick<Sheet, "fightingStyles">): string;

/** Why a Fighting Style feat cannot be taken: the class feature it asks for is missing. "" for any other feat. */
export declare function styleFeatureReason(feat: FeatRow, s: Pick<Sheet, "styleFeature">): string;
