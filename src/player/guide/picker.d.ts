// The one sheet in which a row of the rules catalogue is picked: searched, filtered by printing, read in full, then taken.
import type { CatalogueRow, Edition } from "../../catalogue/rows";

/** A filter by printing. */
export type EditionMode = Edition | "all";

/** What the picker offers, and what it does with the row taken. */
export interface PickerOptions<Row extends CatalogueRow> {
  onPick: (row: Row) => void | Promise<void>; // the very row taken, of the printing selected; the picker closes once it settles
  items?: readonly Row[]; // the whole list; filters hide rows, callers do not
  title?: string;
  note?: string; // a line under the title
  placeholder?: string; // of the search field
  charEd?: Edition; // the character's printing, "classic" when absent; the filter opens on it
  startEdition?: EditionMode; // or on this, where the list may lack that printing
  editionFilter?: boolean; // false: no filter and no word of printings, for rows that share their parent's
  kinds?: { label?: string; of: (row: Row) => string | null | undefined }; // a second filter, where a list mixes kinds of things
  groupOf?: (row: Row) => string; // heading to list the row under; "" for none. Such rows come last
  isChosen?: (row: Row) => boolean; // the character has this very row now
  value?: string; // or, without `isChosen`, the name of what it has
  meta?: (row: Row) => string; // a line under the name; "" for none
  detail?: (row: Row, box: HTMLElement) => void; // fills the row when it first opens
  disabled?: (row: Row) => string | null; // why the row cannot be taken; empty or null when it can
  allowDisabled?: boolean; // that reason is only shown
  takeLabel?: (row: Row) => string; // "Choose Elf" when absent
  stayOpen?: boolean; // several may be taken
}

/** Opens the picker over any open sheet. It changes no character: that is up to `onPick`. */
export declare function browsePicker<Row extends CatalogueRow>(opts: PickerOptions<Row>): void;

/**
 * The list by how well each name matches a search: the same, its beginning, the beginning of a word, within one, not at all.
 * Equal matches keep their order, and an empty search gives the list itself.
 */
export declare function rankByName<Item>(
  list: readonly Item[],
  q: string,
  nameOf: (item: Item) => string,
): readonly Item[];

/** One line of the list: every printing of a name. */
export interface PickerSlot<Row extends CatalogueRow> {
  group: string; // its heading, "" for none
  rows: Row[]; // best printing first
  head: Row; // the one shown: the character's own, else the best
}

/** Folds rows of one name and group into one line each; those without a group come first. */
export declare function foldPrintings<Row extends CatalogueRow>(
  list: readonly Row[],
  groupOf?: (row: Row) => string,
  isChosen?: (row: Row) => boolean,
): PickerSlot<Row>[];
