// The Spells, Monsters and Items tabs.

import { crText } from "../../catalogue/data/words";
import { button, el, h, iconButton } from "../../core/elements";
import { icon } from "../../core/icons";
import { fillList } from "../../core/longlist";
import { counted } from "../../core/words";
import type { BrowseFilters, ListRow, SortId } from "./corpus";
import { type BrowseKind, NOUN, describe as wordsFor } from "./filters";
import { open } from "./later";
import { pickRandom } from "./reader";
import { failedNote, rowEl, statusLine } from "./rows";
import { app } from "./state";
import { ITEM_CATS, RARITY, RARITY_LABEL } from "./vocabulary";

/** How a browse list can be ordered. The page makes the groups of the last three itself. */
export type BrowseOrder = SortId | "class" | "school" | "type";

/** Until the next letter of a name. */
const TYPING_MS = 60;

const ORDERS: Readonly<Record<BrowseKind, readonly (readonly [order: BrowseOrder, label: string])[]>> = {
  spell: [
    ["level", "By level"],
    ["class", "By class"],
    ["school", "By school"],
    ["name", "A to Z"],
  ],
  monster: [
    ["cr", "By challenge"],
    ["type", "By type"],
    ["name", "A to Z"],
  ],
  item: [
    ["rarity", "By rarity"],
    ["type", "By type"],
    ["cost", "By cost"],
    ["name", "A to Z"],
  ],
};

/** Orders in which the corpus can list; it lists the others by name. */
const SORTS: ReadonlySet<BrowseOrder> = new Set<BrowseOrder>(["level", "cr", "rarity", "cost", "name"]);

/** The parts of a tab that change. */
interface BrowsePane {
  filter: HTMLButtonElement;
  filterWord: HTMLElement;
  order: HTMLSelectElement;
  name: HTMLInputElement;
  chips: HTMLElement;
  status: HTMLElement;
  list: HTMLElement;
}

/** What a tab is narrowed to. It lasts as long as the page. */
interface BrowseView {
  filters: BrowseFilters;
  order: BrowseOrder;
  name: string; // the name field's text
  latest: number; // number of the last request
  parts: BrowsePane | null; // null before the first visit
}

const newView = (order: BrowseOrder): BrowseView => ({ filters: {}, order, name: "", latest: 0, parts: null });

const views: Readonly<Record<BrowseKind, BrowseView>> = {
  spell: newView("level"),
  monster: newView("cr"),
  item: newView("rarity"),
};

/** Sets a tab's order, whether or not it has been visited. */
export function orderBrowse(kind: BrowseKind, order: BrowseOrder): void {
  views[kind].order = order;
}

/** The filters in force with the name. */
const wanted = ({ filters, name }: BrowseView): BrowseFilters => ({ ...filters, name });

// ---------------------------------------------------------------- groups

/** The headings that a row belongs under, each with its sort key; null for a list without headings. */
export function groupKey(
  kind: BrowseKind,
  order: BrowseOrder,
  row: ListRow,
): [key: string | number, label: string][] | null {
  const { level = 0, classes = [], cr, type, rarity, cat } = row;
  switch (`${kind} ${order}`) {
    case "spell level":
      return [[level, level ? `Level ${level}` : "Cantrips"]];
    case "spell class":
      return (classes.length ? classes : ["No class list"]).map((name) => [name, name]);
    case "spell school": {
      const school = row.meta.replace(/^Level \d /, "").split(" ", 1)[0] ?? "";
      return [[school, school]];
    }
    case "monster cr":
      return [typeof cr === "number" ? [cr, `Challenge ${crText(cr)}`] : [99, "Challenge varies"]];
    case "monster type":
      return [[type ?? "", type || "Other"]];
    case "item rarity": {
      const at = RARITY.indexOf(rarity!);
      return [[at, at < 0 ? "Other" : RARITY_LABEL[rarity!]]];
    }
    case "item type": {
      const at = ITEM_CATS.findIndex(({ id }) => id === cat);
      return [[at < 0 ? 99 : at, ITEM_CATS[at]?.label ?? "Other"]];
    }
    default:
      return null;
  }
}

interface Heading {
  heading: string;
  count: number;
}

/** Rows with the headings above them, for one long list. */
export function grouped<Row extends ListRow>(
  rows: readonly Row[],
  groupsOf: (row: Row) => readonly (readonly [key: string | number, label: string])[] | null,
): (Row | Heading)[] {
  const groups = new Map<string, { key: string | number; rows: Row[] }>();
  for (const row of rows) {
    const own = groupsOf(row);
    if (!own) return [...rows];
    for (const [key, label] of own) {
      const group = groups.get(label) ?? { key, rows: [] };
      groups.set(label, group);
      group.rows.push(row);
    }
  }
  return [...groups]
    .sort(([, { key: a }], [, { key: b }]) => (a < b ? -1 : a > b ? 1 : 0))
    .flatMap(([heading, group]) => [{ heading, count: group.rows.length }, ...group.rows]);
}

/** Draws an item of such a list. */
export function drawGrouped(item: ListRow | Heading): HTMLElement {
  if (!("heading" in item)) return rowEl(item);
  return h("h2", null, [el("span", null, item.heading), " ", el("span", "count", item.count)]);
}

// ---------------------------------------------------------------- the tab

/** Builds a tab on its first visit. */
export function renderBrowse(kind: BrowseKind, pane: HTMLElement): void {
  const view = views[kind];
  const [one, many] = NOUN[kind];
  const filterWord = el("span", null, "Filter");
  const filter = button("", () => void openSheet(kind));
  filter.append(icon("filter"), filterWord);
  const options = ORDERS[kind].map(([value, label]) => h("option", { value, text: label }));
  const order = h("select", { "aria-label": `Order the ${many}` }, options);
  order.addEventListener("change", () => {
    view.order = order.value as BrowseOrder;
    refreshBrowse(kind);
  });
  const random = iconButton("random", `Random ${one} from this list`, () => void pickRandom(kind, wanted(view)));

  const find = `Find ${kind === "item" ? "an" : "a"} ${one} by name`;
  const name = h("input", {
    type: "search",
    class: "jw-input",
    placeholder: find,
    "aria-label": find,
    autocomplete: "off",
    autocapitalize: "off",
    spellcheck: "false",
    enterkeyhint: "search",
  });
  let waiting: ReturnType<typeof setTimeout> | undefined;
  name.addEventListener("input", () => {
    clearTimeout(waiting);
    waiting = setTimeout(() => {
      view.name = name.value;
      refreshBrowse(kind);
    }, TYPING_MS);
  });

  const chips = el("div", "cx-chips");
  const status = statusLine();
  const list = el("div", "cx-list");
  pane.append(h("div", { class: "cx-tools" }, [filter, order, random, name]), chips, status, list);
  view.parts = { filter, filterWord, order, name, chips, status, list };
  refreshBrowse(kind);
}

async function openSheet(kind: BrowseKind): Promise<void> {
  const view = views[kind];
  const facets = await app.corpus.facets(kind);
  const count = async (filters: BrowseFilters) => {
    const found = await app.corpus.list(kind, { ...filters, name: view.name }, "name");
    return found?.count ?? null;
  };
  const apply = (filters: BrowseFilters) => {
    view.filters = filters;
    refreshBrowse(kind);
  };
  open((s) => s.openFilters(kind, view.filters, facets, count, apply));
}

/** Asks for the list again and paints it; nothing before the first visit. */
export function refreshBrowse(kind: BrowseKind): void {
  const view = views[kind];
  if (!view.parts) return;
  view.parts.order.value = view.order;
  paintChips(kind, view, view.parts);
  view.latest += 1;
  void answer(kind, view, view.parts, view.latest);
}

function paintChips(kind: BrowseKind, view: BrowseView, { filter, filterWord, chips }: BrowsePane): void {
  const words = wordsFor(kind, view.filters);
  filterWord.textContent = words.length ? `Filter · ${words.length}` : "Filter";
  filter.setAttribute("aria-label", words.length ? `Filter, ${words.length} in use` : "Filter");
  const clear = () => {
    view.filters = {};
    refreshBrowse(kind);
    filter.focus({ preventScroll: true });
  };
  chips.replaceChildren(
    ...(words.length ? [el("span", null, words.join(" · ")), button("Clear", clear, "quiet")] : []),
  );
}

async function answer(kind: BrowseKind, view: BrowseView, parts: BrowsePane, number: number): Promise<void> {
  const { order } = view;
  const found = await app.corpus.list(kind, wanted(view), SORTS.has(order) ? (order as SortId) : "name");
  if (!found || number !== view.latest) return;
  const { status, list } = parts;
  const [one, many] = NOUN[kind];
  const isLost = !app.loaded[kind] && app.ready && app.failed.length > 0;
  const loading = app.loaded[kind] || isLost ? "" : `Loading ${many}…`;
  if (found.count) {
    const matches = counted(found.count, one, many);
    status.textContent = loading ? `${matches} so far. ${loading}` : `${matches}.`;
    fillList(
      list,
      grouped(found.rows, (row) => groupKey(kind, order, row)),
      drawGrouped,
    );
    return;
  }
  status.textContent = loading || (isLost ? "" : "Nothing matches.");
  fillList(list, [], drawGrouped);
  if (isLost) failedNote(list);
  else if (!loading) list.append(nothing(kind, view, parts));
}

function nothing(kind: BrowseKind, view: BrowseView, { name }: BrowsePane): HTMLElement {
  const clear = () => {
    view.filters = {};
    view.name = "";
    name.value = "";
    refreshBrowse(kind);
    name.focus({ preventScroll: true });
  };
  const fits = view.name ? `“${view.name}” and these filters` : "these filters";
  return h("div", { class: "jw-empty" }, [
    el("p", null, `No ${NOUN[kind][1]} fit ${fits}.`),
    button("Clear the filters", clear),
  ]);
}
