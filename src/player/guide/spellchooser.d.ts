// Choosing spells by name: which ones a list may hold, and the sheet that fills it.
import type { Edition, SpellRow } from "../../catalogue/rows";
import type { GrantedSpell } from "../../rules/types";
import type { EditionMode } from "./picker";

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

/** The spells a picker may offer, one row a name, by level and name. */
export declare function spellPool(all: readonly SpellRow[], opts?: SpellPoolOptions): SpellRow[];

export interface SpellChooserOptions {
  title: string;
  need: number; // names the list is owed
  target: () => string[]; // the list, asked for at every tap, since a reload replaces the character; filled in place
  pool?: readonly SpellRow[]; // what to offer, or …
  poolFor?: (mode: EditionMode) => SpellRow[]; // … how to make it, which adds the filter by printing
  ed?: Edition; // printing to open on, "classic" when absent
  note?: string;
  held?: ReadonlyMap<string, string>; // bare name to where the character has it: marked, and refused
  exact?: boolean; // Done wants exactly `need`
  onChange?: () => void; // after every change of the list
  onDone?: () => void; // after Done closed the sheet; not when it is left in another way
}

/** Opens the chooser over any open sheet. Names in the list that the pool lacks stand first, so that they can be taken off. */
export declare function chooseSpells(o: SpellChooserOptions): void;

/** Spells added to a class list, by who adds them: the open character's subclass, or its background. */
export declare function expandedBySource(list: readonly GrantedSpell[]): { from: string; names: string[] }[];
