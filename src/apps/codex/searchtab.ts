// The Search tab: results while there is a query, else the home.

import { button, el, h, iconButton } from "../../core/elements";
import { icon } from "../../core/icons";
import { fillList } from "../../core/longlist";
import { undisturbed } from "../../core/repaint";
import { counted } from "../../core/words";
import type { KindId } from "../../reading/links";
import type { SearchGroup, SearchResult } from "./corpus";
import { uncoverList } from "./reader";
import { failedNote, loadingWords, rowEl, setRow, statusLine } from "./rows";
import { drawHome } from "./searchtab/home";
import { app } from "./state";
import { KINDS, kindWord } from "./vocabulary";

const PER_KIND = 5;
const ROWS_SHOWN = { first: 5, others: 3 };
const ALL_MAX = 2000;
const TIMINGS_MAX = 200;

const ALL_KINDS = KINDS.map(({ id }) => id);

/** The tab's parts, from above down. */
interface SearchPane {
  status: HTMLElement;
  home: HTMLElement;
  results: HTMLElement;
}

let parts: SearchPane | null = null;
let field: { input: HTMLInputElement; clear: HTMLElement } | null = null;
let query = ""; // the field's text at the last search
let latest = 0; // number of the last search
let searching: Promise<void> = Promise.resolve(); // until its answer is painted

/** Builds the tab on its first visit. */
export function renderSearch(pane: HTMLElement): void {
  parts = {
    status: statusLine(),
    home: el("div", "cx-home"),
    results: h("div", { class: "cx-results", role: "region", "aria-label": "Results" }),
  };
  pane.append(parts.status, parts.home, parts.results);
  refreshSearch();
  paintHome();
}

/** Brings the tab up to date: on every later visit, and when more of the corpus has loaded. */
export function refreshSearch(): void {
  if (query.trim()) runSearch(query);
  else if (parts) parts.status.textContent = loadingWords(ALL_KINDS);
}

/** Repaints the home; nothing while there is a query. */
export function paintHome(): void {
  if (!parts || query.trim()) return;
  const { home } = parts;
  undisturbed(home, () => {
    home.replaceChildren();
    drawHome(home);
  });
}

// ---------------------------------------------------------------- searching

/** Searches for what the field holds. An answer that a later search has overtaken is dropped. */
export function runSearch(raw: string): void {
  // The best match of a new search comes first, however far down the list was left.
  if (raw !== query) parts?.results.closest(".jw-pane")?.scrollTo(0, 0);
  query = raw;
  latest += 1;
  app.listView = null;
  if (!parts) return;
  if (query.trim()) searching = answer(query.trim(), latest);
  else {
    sections = [];
    parts.results.replaceChildren();
    parts.home.hidden = false;
    paintHome();
    refreshSearch();
  }
}

async function answer(q: string, number: number): Promise<void> {
  const start = performance.now();
  const found = await app.corpus.search(q, { per: PER_KIND });
  if (number !== latest || !found) return;
  const ask = performance.now() - start;
  paintResults(found);
  const paint = performance.now() - start - ask;
  requestAnimationFrame(() =>
    setTimeout(() => {
      const timing = { q, total: found.total, ask, paint, frame: performance.now() - start };
      app.lastSearch = timing;
      app.searches = [...app.searches, timing].slice(-TIMINGS_MAX);
    }),
  );
}

/** A kind's results. */
interface Section {
  root: HTMLElement;
  kind: KindId;
  word: HTMLElement;
  count: HTMLElement;
  rows: HTMLElement;
  all: HTMLButtonElement;
  isWhole: boolean; // the button has put the full list in place of the rows
}

let sections: Section[] = [];

function paintResults({ q, groups, total }: SearchResult): void {
  if (!parts) return;
  const { status, home, results } = parts;
  const loading = loadingWords(ALL_KINDS);
  home.hidden = true;
  if (!total) {
    sections = [];
    status.textContent = loading || `Nothing matches “${q.trim()}”.`;
    const hint = loading
      ? "Nothing yet - the rest of the codex is still loading."
      : 'Nothing in the SRD goes by that name or says it. Try fewer letters, or one word from what it does ("fire", "heal", "undead").';
    results.replaceChildren(el("p", "jw-empty", hint));
    failedNote(results);
    return;
  }
  const matches = counted(total, "match", "matches");
  const kinds = counted(groups.length, "kind");
  status.textContent = [`${matches} in ${kinds}.`, loading].filter(Boolean).join(" ");
  if (!sections.length) results.replaceChildren();
  for (const [at, group] of groups.entries()) {
    const section = sections[at] ?? addSection(results);
    paintSection(section, group, at ? ROWS_SHOWN.others : ROWS_SHOWN.first);
  }
  for (const section of sections.splice(groups.length)) section.root.remove();
}

function addSection(results: HTMLElement): Section {
  const word = el("span");
  const count = el("span", "count");
  const rows = el("div");
  const all = button("", () => void showAll(section), "block");
  const root = h("section", { class: "cx-group" }, [h("h2", null, [word, " ", count]), rows, all]);
  const section: Section = { root, kind: "spell", word, count, rows, all, isWhole: false };
  sections.push(section);
  results.append(root);
  return section;
}

/** Rewrites the rows that stand there, so that typing builds nothing anew. */
function paintSection(section: Section, { kind, count, rows: found }: SearchGroup, most: number): void {
  const { word, rows, all } = section;
  section.kind = kind;
  word.textContent = kindWord(kind, 2);
  section.count.textContent = String(count);
  if (section.isWhole) rows.replaceChildren();
  section.isWhole = false;
  const shown = found.slice(0, most);
  for (const [at, row] of shown.entries()) {
    const old = rows.children[at] as HTMLButtonElement | undefined;
    if (old) setRow(old, row);
    else rows.append(rowEl(row));
  }
  while (rows.children.length > shown.length) rows.lastElementChild?.remove();
  all.hidden = count <= shown.length;
  all.disabled = false;
  all.textContent = `All ${count} ${kindWord(kind, 2).toLowerCase()}`;
}

async function showAll(section: Section): Promise<void> {
  const { kind, rows, all } = section;
  const asked = latest;
  all.disabled = true;
  const found = await app.corpus.search(query.trim(), { kind, limit: ALL_MAX });
  if (asked !== latest) return;
  const whole = found?.groups[0];
  if (!whole) {
    all.disabled = false;
    return;
  }
  section.isWhole = true;
  const next = rows.children.length;
  fillList(rows, whole.rows, (row) => rowEl(row));
  all.hidden = true;
  (rows.children[next] as HTMLElement | undefined)?.focus({ preventScroll: true });
}

// ---------------------------------------------------------------- the field

/** The search field for the masthead. */
export function buildSearchInput(): HTMLElement {
  const input = h("input", {
    type: "search",
    placeholder: "Search spells, monsters, rules…",
    "aria-label": "Search the codex",
    autocomplete: "off",
    autocapitalize: "off",
    autocorrect: "off",
    spellcheck: "false",
    enterkeyhint: "search",
  });
  const clear = iconButton("close", "Clear the search", () => {
    clearSearch();
    input.focus();
  });
  clear.hidden = true;
  field = { input, clear };
  input.addEventListener("input", () => {
    clear.hidden = !input.value;
    uncoverList();
    runSearch(input.value);
  });
  input.addEventListener("focus", () => {
    if (input.value) uncoverList();
  });
  input.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" || event.isComposing) return;
    event.preventDefault();
    // The rows may still be those of the letters before.
    void searching.then(() => {
      parts?.results.querySelector<HTMLElement>(".cx-row")?.click();
      input.blur();
    });
  });
  return h("div", { class: "cx-search", role: "search" }, [icon("search"), input, clear]);
}

/** Whether there is a query. */
export function searched(): boolean {
  return Boolean(field?.input.value);
}

/** Empties the field and comes back to the home; false when it was empty. */
export function clearSearch(): boolean {
  if (!field || !searched()) return false;
  field.input.value = "";
  field.clear.hidden = true;
  runSearch("");
  return true;
}
