// The one sheet in which a row of the rules catalogue is picked: searched, filtered by printing, read in full, then taken.
import { counted } from "../../../core/words";
import "/styles/build.css";
import {
  bookName,
  catalogue,
  editionLabel,
  editionOf,
  foldSearch,
  searchText,
  setShowUA,
  showUA,
  uaCount,
} from "../../../catalogue/data";
import { packMark } from "../../../catalogue/packs";
import type { CatalogueRow, Edition } from "../../../catalogue/rows";
import { button, el, h, hint, row as sideBySide } from "../../../core/elements";
import { check, dropDown, markChoice } from "../../../core/fields";
import { markChip, tallSheet } from "../app/frame";
import { sheet, sheetBack, toast } from "../app/sheets";
import { badge, type LineState, type PickLine, pagedList, pickLine, searchField } from "./picker/lines";
import { foldPrintings, type PickerSlot, rankByName } from "./picker/match";
import { type EditionMode, printingFilter } from "./picker/printing";

export { foldPrintings, type PickerSlot, rankByName } from "./picker/match";
export type { EditionMode } from "./picker/printing";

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
export function browsePicker<Row extends CatalogueRow>(opts: PickerOptions<Row>): void {
  const { items = [], title = null, charEd = "classic", editionFilter = true, stayOpen = false } = opts;
  const isChosen = opts.isChosen ?? ((row: Row) => !!opts.value && row.name === opts.value);
  const playtest = uaCount(items);
  const kindOf = (row: Row) => opts.kinds?.of(row) || "";
  const kinds = [...new Set(items.map(kindOf))].filter(Boolean);

  let query = "";
  let printing: EditionMode = editionFilter ? (opts.startEdition ?? charEd) : "all";
  let isUA = showUA();
  let kind = "";
  const rowsOf = (edition: EditionMode) => catalogue(items, { edition, ua: isUA });
  const hasBoth = editionFilter && rowsOf("classic").length > 0 && rowsOf("one").length > 0;

  // ---- what is above the list

  const filter = printingFilter(printing, (chosen) => {
    printing = chosen;
    search();
  });
  const switchUA = check(playtest ? `show UA (${playtest})` : "no UA in this list", playtest > 0 && isUA, (isOn) => {
    isUA = isOn;
    setShowUA(isOn);
    search();
  });
  (switchUA.control as HTMLInputElement).disabled = !playtest;
  const kindWords = opts.kinds?.label || "Type";
  const kindChoices = ["", ...kinds];
  const kindSelect = dropDown(
    kindWords,
    kindChoices.map((value) => [value, value] as const),
    kind,
    (chosen) => {
      kind = chosen;
      search();
    },
  );
  const tally = h("p", { class: "tally", role: "status" });
  const field = searchField(opts.placeholder ?? "search · name or text", (typed) => {
    query = typed;
    search();
  });

  // ---- the list

  const list = pagedList<PickerSlot<Row>>({
    lineOf: (slot) => lineOf(slot),
    tell(shown, total) {
      tally.textContent = total ? countLine(shown, total) : "nothing matches. Try the All filter, or a different word";
    },
    keyOf: ({ group, rows }) => [group, ...rows.map((row) => items.indexOf(row))].join(" "),
    headingOf: ({ group }) => group,
  });

  const countLine = (shown: number, total: number): string => {
    const words = printing === "all" ? "both printings" : `${editionLabel(printing)} printing`;
    const hidden = isUA ? 0 : uaCount(catalogue(items, { edition: printing, ua: true }));
    return [`showing ${shown} of ${total}`, hasBoth && words, hidden > 0 && `${hidden} UA hidden`]
      .filter(Boolean)
      .join(" · ");
  };

  const matches = (passing: readonly Row[]): readonly Row[] => {
    const wanted = foldSearch(query).trim();
    const ofKind = kind ? passing.filter((row) => kindOf(row) === kind) : passing;
    if (!wanted) return ofKind;
    const found = ofKind.filter((row) => foldSearch(row.name).includes(wanted) || searchText(row).includes(wanted));
    return rankByName(found, wanted, (row) => foldSearch(row.name));
  };

  const search = () => {
    const passing = rowsOf(printing);
    const [classic, one] = [rowsOf("classic").length, rowsOf("one").length];
    filter.relabel({ classic, one, all: classic + one });
    for (const [i, value] of kindChoices.entries()) {
      const count = value ? passing.filter((row) => kindOf(row) === value).length : passing.length;
      const words = `${value || "All"} (${count})`;
      const option = kindSelect.options[i];
      if (option && option.text !== words) option.text = words;
    }
    list.fill(foldPrintings(matches(passing), opts.groupOf, isChosen));
  };

  const lineOf = (slot: PickerSlot<Row>): PickLine => {
    let selected = slot.head;
    const others = slot.rows.length - 1;
    const state = (): LineState => {
      const reason = opts.disabled?.(selected) || "";
      const mark = packMark(selected);
      const held = isChosen(selected);
      const badges = [
        mark && markChip(mark),
        editionFilter && badge(editionLabel(editionOf(selected))),
        selected.source && badge(selected.source, "", bookName(selected.source)),
        selected.ua === true && badge("UA"),
        others > 0 && badge(counted(others, "more printing")),
        held && badge("CHOSEN", "mine"),
        reason && badge(reason, "warn"),
      ];
      return {
        name: selected.name,
        badges: badges.filter((one): one is HTMLElement => !!one),
        about: opts.meta?.(selected) || "",
        act: opts.takeLabel?.(selected) || `Choose ${selected.name}`,
        isChosen: held,
        isBarred: !!reason,
      };
    };
    const printings = slot.rows.map((row) => {
      const words = `${bookName(row.source) || "no book"} · ${editionLabel(editionOf(row))}${row.ua === true ? " · UA" : ""}`;
      return button(
        words,
        () => {
          selected = row;
          markChoice(choice, slot.rows.indexOf(row));
          line.redraw(true);
        },
        "small",
      );
    });
    const choice = h("span", { class: "row" }, printings);
    markChoice(choice, slot.rows.indexOf(selected));
    const line = pickLine(
      state,
      () => void take(selected),
      (box) => opts.detail?.(selected, box),
      others > 0 ? sideBySide(el("span", "hint", "Printing"), choice) : null,
    );
    return line;
  };

  // ---- taking

  let isOpen = true;
  let isTaking = false;
  const take = async (row: Row) => {
    const reason = opts.disabled?.(row);
    if (reason && !opts.allowDisabled) return toast(`${row.name} · ${reason}`);
    if (isTaking) return;
    isTaking = true;
    try {
      const settled = opts.onPick(row);
      if (settled) await settled; // else it closes with the tap
    } finally {
      isTaking = false;
    }
    if (stayOpen) list.redraw();
    else if (isOpen) sheetBack();
  };

  const sift = h("div", { class: "sift" }, [
    hasBoth && filter.node,
    switchUA,
    kinds.length > 1 && h("label", { class: "kinds" }, [el("span", "hint", kindWords), kindSelect]),
    tally,
  ]);
  const content = [...(opts.note ? [hint(opts.note)] : []), field, sift, ...list.nodes];
  search();
  let isBack = false;
  sheet(
    title,
    (body) => {
      if (isBack) list.redraw(); // the sheet that was open over this one may have changed what the character has
      isBack = true;
      body.append(...content);
      tallSheet(body);
    },
    () => {
      isOpen = false;
    },
  );
}
