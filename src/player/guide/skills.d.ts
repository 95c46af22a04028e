// Class skills and expertise. Whatever else makes a skill proficient is shown, and no class pick is spent on it.
import type { Sheet } from "../../rules/types";

/** The class's skill picks among all eighteen skills. */
export declare function skillCard(s: Sheet): HTMLElement;

/** The expertise that classes grant, and old picks that no longer count; null when there is neither. */
export declare function expertiseCard(s: Sheet): HTMLElement | null;
