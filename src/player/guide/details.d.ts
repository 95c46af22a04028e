// What a catalogue row does, in full, written into an opened row of a picker or onto a step's page. Only reads; what a row
// leaves empty is not shown. A malformed row may throw, which the picker reports.
import type { BackgroundRow, ClassRow, FeatRow, RaceRow, SubclassRow, SubraceRow } from "../../catalogue/rows";
import type { Sheet } from "../../rules/types";

/** Writes what a species gives. */
export declare function raceDetail(row: RaceRow, box: HTMLElement): void;

/** Writes what a subrace adds to its species. */
export declare function subraceDetail(row: SubraceRow, box: HTMLElement): void;

/** Writes what a class gives, with its subclasses once the open character's level calls for one. */
export declare function classDetail(row: ClassRow, box: HTMLElement): void;

/** Writes what a subclass gives, level by level. */
export declare function subclassDetail(row: SubclassRow, box: HTMLElement): void;

/** Writes what a background gives. */
export declare function backgroundDetail(row: BackgroundRow, box: HTMLElement): void;

/** Writes what a feat does, and what the character lacks for it. */
export declare function featDetail(row: FeatRow, box: HTMLElement, sheet: Sheet): void;
