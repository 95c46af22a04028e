// What the catalogue writes in codes and short forms, as a reader says it. Pure. A skill's name comes from the `skillName`
// of rules/grants.
import type { ClassRow, GrantEntry, SpeedModes } from "../../catalogue/rows";
import type { Sheet } from "../../rules/types";

/** A feat's category: "Origin" for "O". An unknown code reads as itself. */
export declare function featCategoryWords(code: string | null | undefined): string;

/** A feat as granted, with its list in brackets: "Magic Initiate (Cleric)". */
export declare function featLabel(text: string | null | undefined): string;

/** "walk 30 ft, swim 30 ft"; "" for none. */
export declare function speedText(speed: SpeedModes | null | undefined): string;

/** A tool grant: "any musical instrument" for the code that stands for it. */
export declare function toolGrantWords(code: string | null | undefined): string;

/** What a class calls the subclass it chooses at that level, such as "Divine Domain"; "Subclass" when it does not tell. */
export declare function slotNameOf(cls: ClassRow | null | undefined, atLevel: number): string;

/** How a granted spell is used: "1/long rest", "always prepared, cast as 2nd level"; may be "". */
export declare function grantUseWords(it: Pick<GrantEntry, "cantrip" | "use" | "per" | "how" | "castAt">): string;

/** When a class's spells begin: "starts at Ranger level 2". */
export declare function laterWords(L: Sheet["castingLater"]): string;
