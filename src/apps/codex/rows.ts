// What every list of the app is made of.
import { button, el, h } from "../../core/elements";
import type { Outcome } from "../../core/outcome";
import type { KindId } from "../../reading/links";
import { toast } from "../shared/shell";
import type { EntryRef, EntryRow } from "./corpus";
import { app, current } from "./state";
import { KINDS, kindWord, sourceYear } from "./vocabulary";

export interface RowOptions {
  kindWord?: boolean; // say first what it is
}

/** The id of a row whose entry is not known yet. */
const UNKNOWN = -1;

const idOf = (row: HTMLElement) => Number(row.dataset.id);

/** A row that opens its entry. */
export function rowEl(row: EntryRow, opts?: RowOptions): HTMLButtonElement {
  const made = h("button", { type: "button", class: "cx-row" }, [el("b"), el("span", "years"), el("span", "meta")]);
  // A list that changes under the finger opens what was pressed, not what came in its place.
  let pressed = UNKNOWN;
  made.addEventListener("pointerdown", () => {
    pressed = idOf(made);
  });
  made.addEventListener("click", ({ detail }) => app.open(detail ? pressed : idOf(made), { from: true }));
  setRow(made, row, opts);
  return made;
}

/** Makes an existing row show another entry; touches nothing when it already does. */
export function setRow(button: HTMLButtonElement, row: EntryRow, opts: RowOptions = {}): void {
  if (button.dataset.id === String(row.id)) return;
  button.dataset.id = String(row.id);
  const [name, years, meta] = button.children as unknown as [HTMLElement, HTMLElement, HTMLElement];
  name.textContent = row.name;
  years.textContent = row.src.map(sourceYear).filter(Boolean).join(" · ");
  years.hidden = !years.textContent;
  const word = kindWord(row.kind, 1);
  const isSaid = !opts.kindWord || row.meta.startsWith(word); // "Condition", "Action · 1 action"
  meta.textContent = isSaid ? row.meta : [word, row.meta].filter(Boolean).join(" · ");
  mark(button);
}

function mark(row: HTMLElement): void {
  const isOpen = idOf(row) !== UNKNOWN && idOf(row) === current()?.id;
  row.classList.toggle("jw-here", isOpen);
  if (isOpen) row.setAttribute("aria-current", "true");
  else row.removeAttribute("aria-current");
}

/** Marks the open record's row wherever it stands, and no other. */
export function markOpen(): void {
  for (const row of document.querySelectorAll<HTMLElement>(".cx-row")) mark(row);
}

/**
 * Rows for remembered entries, there at once and whole as soon as their kinds have loaded. `gone` is told of each that the
 * corpus turns out to lack.
 */
export function refRows(refs: readonly EntryRef[], gone: (at: number) => void): HTMLButtonElement[] {
  const rows = refs.map((ref) => {
    const kind = ref.kind as KindId;
    const known = { id: UNKNOWN, kind, name: ref.name, meta: "", src: [ref.source], tier: null };
    const row = rowEl(known, { kindWord: true });
    row.addEventListener("click", async () => {
      if (idOf(row) !== UNKNOWN) return;
      await app.corpus.settled(kind);
      const id = (await app.corpus.find(kind, ref.name, ref.group)) ?? UNKNOWN;
      if (id === UNKNOWN) toast("That entry could not be opened.", { kind: "warn" });
      else app.open(id, { from: true });
    });
    return row;
  });
  for (const kind of new Set(refs.map((ref) => ref.kind as KindId))) {
    const places = [...refs.keys()].filter((at) => refs[at]?.kind === kind);
    void app.corpus.settled(kind).then(async () => {
      const found = await app.corpus.lookup(places.map((at) => refs[at]!));
      for (const [i, at] of places.entries()) {
        const entry = found?.[i];
        if (entry) setRow(rows[at]!, entry, { kindWord: true });
        else if (found && app.loaded[kind]) gone(at);
      }
    });
  }
  return rows;
}

// ---------------------------------------------------------------- what a list says

/** An empty line that screen readers hear when it changes. */
export function statusLine(cls?: string): HTMLParagraphElement {
  return h("p", { class: ["cx-status", cls].filter(Boolean).join(" "), role: "status" });
}

/** Which of these kinds are still loading, in words; empty for none. */
export function loadingWords(kinds: readonly KindId[]): string {
  const missing = KINDS.filter(({ id }) => kinds.includes(id) && !app.loaded[id] && app.corpus.isComing(id));
  return missing.length ? `Still loading ${missing.map(({ many }) => many.toLowerCase()).join(", ")}…` : "";
}

/** Says which data files did not load, with a button to try again; nothing when all did. */
export function failedNote(host: HTMLElement): void {
  if (!app.failed.length) return;
  const note = h("div", { class: "jw-stack cx-failed", role: "alert", dataset: { about: "files" } }, [
    el("p", "jw-alert", `Part of the codex did not load on this device (${app.failed.join(", ")}).`),
    button("Try again", () => {
      app.failed = [];
      app.corpus.retry();
      for (const one of document.querySelectorAll('[data-about="files"]')) one.remove(); // here and on the other tab
    }),
  ]);
  host.append(note);
}

/** Tells a write that failed. */
export function saved(result: Outcome): void {
  if (!result.ok) toast(result.error, { kind: "warn" });
}
