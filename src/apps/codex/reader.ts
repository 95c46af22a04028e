// The reader: one record at a time, with a history of its own.

import { el, h, iconButton } from "../../core/elements";
import { oneOf } from "../../core/fields";
import { icon } from "../../core/icons";
import { undisturbed } from "../../core/repaint";
import { counted } from "../../core/words";
import type { KindId } from "../../reading/links";
import { sheetsOpen, toast, wide } from "../shared/shell";
import type { BrowseFilters, EntryView } from "./corpus";
import { rollExpr } from "./dice";
import { open } from "./later";
import { openPinSheet } from "./pins";
import { renderRecord } from "./render";
import { markOpen, statusLine } from "./rows";
import { app, current, type OpenOptions, type ReaderEntry } from "./state";
import { addRecent, getPrefs, listsWith, refOf } from "./store";
import { kindWord, SOURCES, sourceLabel, sourceYear } from "./vocabulary";

const HISTORY_MAX = 40;

/** So long a record may take before the reader says that it is being opened. */
const PATIENCE_MS = 60;

interface Reader {
  section: HTMLElement;
  back: HTMLButtonElement;
  title: HTMLElement;
  pin: HTMLButtonElement;
  share: HTMLButtonElement;
  scroll: HTMLElement;
}

let reader: Reader | null = null;

/** Builds the reader. Once, at boot. */
export function buildReader(): void {
  const title = h("h2", { tabindex: -1 });
  const scroll = h("div", { class: "cx-scroll" });
  const back = iconButton("prev", "Back", () => void readerBack());
  const withCurrent = (show: (got: EntryView) => void) => () => {
    const got = current()?.got;
    if (got) show(got);
  };
  const pin = iconButton("pin", "Pin to a list", withCurrent(openPinSheet));
  const share = iconButton(
    "share",
    "Share",
    withCurrent((got) => open((s) => s.openShareSheet(got))),
  );
  const section = h("section", { class: "cx-reader", "aria-label": "Reading" }, [
    h("div", { class: "cx-head" }, [back, title, pin, share]),
    scroll,
  ]);
  title.addEventListener("keydown", (event) => scrollWithKeys(event, scroll));
  reader = { section, back, title, pin, share, scroll };
  // Within the panes' element it is out of reach, as they are, while a sheet lies over the page.
  (document.getElementById("jwPanes") ?? document.body).append(section);
  paintReader();
}

/** The title has the focus when a record opens, but stands above what scrolls. */
function scrollWithKeys(event: KeyboardEvent, scroll: HTMLElement): void {
  const page = scroll.clientHeight * 0.9;
  const steps = new Map([
    ["ArrowDown", 60],
    ["ArrowUp", -60],
    ["PageDown", page],
    ["PageUp", -page],
    [" ", event.shiftKey ? -page : page],
    ["Home", -scroll.scrollHeight],
    ["End", scroll.scrollHeight],
  ]);
  const step = steps.get(event.key);
  if (step === undefined || event.ctrlKey || event.altKey || event.metaKey) return;
  event.preventDefault();
  scroll.scrollBy({ top: step });
}

function focusReader(): void {
  setTimeout(() => {
    if (!sheetsOpen()) reader?.title.focus({ preventScroll: true });
  });
}

// ---------------------------------------------------------------- the history

/** Opens an entry, as a step further or from a list. One that cannot be fetched is told and leaves no step. */
export function openRecord(id: number, opts: OpenOptions = {}): void {
  if (!(id >= 0)) return;
  if (opts.from) app.history = [];
  const last = current();
  if (last?.id === id && !last.received) {
    paintReader();
    focusReader();
    return;
  }
  const entry = { id, name: "", got: null, printing: opts.printing ?? null, scroll: 0, received: false };
  push(entry);
  void fetchInto(entry);
}

/** Shows a record that came in a link. */
export function showReceived(got: EntryView): void {
  push({ id: -1, name: got.name, got, printing: null, scroll: 0, received: true });
  paintReader();
  focusReader();
}

function push(entry: ReaderEntry): void {
  const last = current();
  if (last && reader) last.scroll = reader.scroll.scrollTop;
  app.history = [...app.history, entry].slice(-HISTORY_MAX);
}

/** The printing in which an entry is asked for: its own, else the preferred one. */
const printingOf = (entry: ReaderEntry) => entry.printing ?? (getPrefs().printing === "classic" ? "classic" : null);

async function fetchInto(entry: ReaderEntry): Promise<void> {
  // Nearly always the record is there before the next frame, and the page before it need not blink.
  const tell = setTimeout(paintReader, PATIENCE_MS);
  const got = await app.corpus.get(entry.id, printingOf(entry));
  clearTimeout(tell);
  if (!got) {
    const isShown = entry === current();
    app.history = app.history.filter((one) => one !== entry);
    toast("That entry could not be opened.", { kind: "warn" });
    if (isShown) paintReader();
    return;
  }
  entry.got = got;
  entry.name = got.name;
  if (entry === current()) {
    paintReader();
    focusReader();
  }
  const kept = await addRecent(refOf(got));
  if (!kept.ok && !app.warnedRecent) {
    app.warnedRecent = true;
    toast(`Recent history is not being kept: ${kept.error}`, { kind: "warn" });
  }
  app.home();
}

/** Fetches the open entry again in the printing that now counts, and draws it unless another one was opened meanwhile. */
export async function reprint(printing: string | null): Promise<void> {
  const entry = current();
  if (!entry || entry.received) return;
  entry.printing = printing;
  const got = await app.corpus.get(entry.id, printingOf(entry));
  if (!got || entry !== current() || entry.printing !== printing) return;
  entry.got = got;
  drawRecord(entry, 0);
}

/** Opens a random entry; a toast when none fits. */
export async function pickRandom(kind: KindId, filters?: BrowseFilters): Promise<void> {
  const id = await app.corpus.random(kind, filters);
  if (id !== null && id >= 0) return openRecord(id, { from: true });
  const why = app.corpus.isComing(kind) ? "Still loading - try again in a moment." : "Nothing fits that - widen it.";
  toast(why, { kind: "warn" });
}

/** Closes the record that covers the list on a narrow screen; nothing on a wide one. */
export function uncoverList(): void {
  if (wide() || !current()) return;
  app.history = [];
  paintReader();
}

/** How many steps lead back from the open record. */
export function readerSteps(): number {
  return wide() ? Math.max(0, app.history.length - 1) : app.history.length;
}

/** A step back, or out of the reader on a narrow screen; false when there is none. */
export function readerBack(): boolean {
  if (app.history.length > 1) {
    const left = current();
    app.history = app.history.slice(0, -1);
    paintReader();
    reader?.scroll.scrollTo({ top: current()?.scroll ?? 0 });
    // Back to the name that led on, as a browser does.
    const link = reader?.scroll.querySelector<HTMLElement>(`a[data-id="${left?.id}"]`);
    if (link) link.focus({ preventScroll: true });
    else focusReader();
    return true;
  }
  const last = current();
  if (wide() || !last) return false;
  uncoverList();
  document.querySelector<HTMLElement>(`.jw-pane:not([hidden]) .cx-row[data-id="${last.id}"]`)?.focus();
  return true;
}

// ---------------------------------------------------------------- painting

const label = (control: HTMLElement, words: string) => {
  control.setAttribute("aria-label", words);
  control.title = words;
};

/** Shows, hides and paints the reader as the history and the screen's width ask. */
export function paintReader(): void {
  if (!reader) return;
  const { section, back, title, pin, share, scroll } = reader;
  const entry = current();
  const isWide = wide();
  section.classList.toggle("on", isWide || entry !== null);
  section.hidden = !isWide && entry === null;
  document.body.classList.toggle("cx-reading", !isWide && entry !== null);

  const before = app.history.at(-2);
  back.hidden = !entry || (isWide && !before);
  label(back, before ? `Back to ${before.name}` : "Back to the list");
  title.textContent = entry?.name ?? "Codex";
  if (entry?.got) {
    drawRecord(entry, 0);
  } else {
    pin.hidden = true;
    share.hidden = true;
    scroll.replaceChildren(entry ? opening() : empty());
  }
  markOpen();
}

/** Fits the reader to a new width of the screen, about where the reader was. */
export function fitReader(): void {
  const scroll = reader?.scroll;
  const part = scroll ? scroll.scrollTop / scroll.scrollHeight : 0;
  paintReader();
  scroll?.scrollTo({ top: part * scroll.scrollHeight });
}

function opening(): HTMLElement {
  const line = statusLine();
  line.textContent = "Opening…";
  return line;
}

const empty = () =>
  h("div", { class: "reading" }, [
    el("p", null, "Pick a spell, monster, item or rule from the list to read it here."),
    el("p", null, "Names in the text open what they name; dice roll when you tap them."),
  ]);

/** Draws the open record again where it stands. */
export function redrawRecord(): void {
  const entry = current();
  if (reader && entry?.got) drawRecord(entry, reader.scroll.scrollTop);
}

/** Typesets an entry's record, scrolled to a place in it. */
function drawRecord(entry: ReaderEntry, top: number): void {
  const { got, received } = entry;
  if (!reader || !got) return;
  const { pin, share, scroll } = reader;
  const pinned = received ? 0 : listsWith(refOf(got)).length;
  pin.hidden = received;
  share.hidden = false;
  pin.replaceChildren(icon(pinned ? "pinned" : "pin"));
  label(pin, pinned ? `Pinned to ${counted(pinned, "list")} - change` : "Pin to a list");

  undisturbed(scroll, () => {
    const kind = h("div", { class: "cx-kind" }, [el("span", null, kindWord(got.kind, 1)), printings(got)]);
    scroll.replaceChildren(kind);
    if (received) {
      const news = "From a link - this entry is not in this Codex, so it is shown as it was sent.";
      scroll.append(h("p", { class: "told", role: "alert", text: news }));
    }
    renderRecord(scroll, got, { linker: app.linker, open: openRecord, roll: rollExpr, idOf: app.idOf });
  });
  scroll.scrollTo({ top });
}

/** The choice between an entry's printings; nothing when there is one. */
function printings({ printings: codes, record }: EntryView): HTMLElement | null {
  if (codes.length < 2) return null;
  const words = (code: string) => (Object.hasOwn(SOURCES, code) ? `${sourceLabel(code)} (${sourceYear(code)})` : code);
  const choices = codes.map((code) => [code, words(code)] as const);
  const shown = codes.find((code) => code === record.source);
  const made = oneOf("Printing", choices, shown, (code) => {
    if (code !== shown) void reprint(code);
  });
  for (const choice of made.children) choice.classList.add("small");
  return made;
}
