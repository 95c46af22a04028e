// The Oracle tab: journals of play without an adventure, where the tables answer for a game master.

import { die as fairDie } from "../../core/chance";
import { button, el, h } from "../../core/elements";
import { labelled, numberField, textArea, textField } from "../../core/fields";
import { type Drawn, fill } from "../../core/repaint";
import { fileStem } from "../../link/link";
import { saveText } from "../shared/linkui";
import { namedLine } from "../shared/parts";
import { confirmSheet, openSheet, toast } from "../shared/shell";
import { changed, currentHero } from "./app";
import { monsters, oracle } from "./content";
import { seedFrom } from "./dice";
import type { OracleTables } from "./oracle";
import { tools } from "./oraclejournal/tools";
import { add, keep, readLevel, takeText } from "./oraclejournal/writing";
import { entryLines, LONGEST, type OracleEntry, type OracleJournal, oracleMarkdown } from "./oraclelog";
import * as store from "./store";
import { dateText, list, once } from "./ui";

let tables: OracleTables | null = null;
let state: "new" | "loading" | "failed" | "ready" = "new";

/** The open journal with its page; the fields on it are made once, so that nothing half-typed is lost. */
let open: { journal: OracleJournal; draw: () => HTMLElement } | null = null;

/** The Oracle tab: the journals, or the open one. */
export function renderOracle(): Drawn {
  if (state === "new") void begin();
  if (state === "failed") {
    const text = "The oracle tables could not be read. Close the app and open it again.";
    return [h("p", { class: "jw-alert", role: "alert", text })];
  }
  if (state !== "ready") return [el("p", "jw-meta", "Opening the oracle…")];
  return [open ? open.draw() : shelf()];
}

async function begin(): Promise<void> {
  state = "loading";
  [tables] = await Promise.all([oracle(), monsters()]);
  state = tables ? "ready" : "failed";
  changed();
}

/** A step back from an open journal to the list; false when none is open. A restore takes it before it writes. */
export function oracleBack(): boolean {
  if (!open) return false;
  open = null;
  changed();
  return true;
}

/** Whether `oracleBack` has a step to take. */
export function isJournalOpen(): boolean {
  return open !== null;
}

function openJournal(journal: OracleJournal, known: OracleTables): void {
  open = { journal, draw: makeDesk(journal, known) };
  changed();
}

// ---------------------------------------------------------------- the journals

/** It stays on the page while the journals are read. */
let kept: HTMLElement | null = null;
let asked = 0;

function shelf(): HTMLElement {
  const how =
    "No adventure, no game master: you imagine the scene, ask the oracle what happens, and write it down. Ask yes-or-no questions, set up scenes, and roll for meaning, people, places and fights.";
  kept ??= el("div");
  void fillShelf(kept);
  return h("div", { class: "so-shelf" }, [
    h("header", null, [el("h2", null, "Freeform journals"), button("New journal", openNew, "primary")]),
    el("p", "jw-prose", how),
    kept,
  ]);
}

async function fillShelf(host: HTMLElement): Promise<void> {
  asked += 1;
  const mine = asked;
  const found = await store.oracleJournals();
  if (mine !== asked) return;
  if (!found.ok) return host.replaceChildren(el("p", "told warn", found.error));
  const none = "No journals yet. Start one and ask your first question.";
  host.replaceChildren(found.list.length ? list(found.list.map(journalLine)) : el("p", "jw-prose", none));
}

function journalLine(journal: OracleJournal): HTMLElement {
  const { title, entries, threads, updated } = journal;
  const left = threads.filter((thread) => thread.open).length;
  const made = button("Open", () => tables && openJournal(journal, tables));
  made.ariaLabel = `Open ${title}`;
  return namedLine(title, `${entries.length} entries · ${left} open threads · ${dateText(updated)}`, made);
}

function openNew(): void {
  openSheet("New journal", (body, close) => {
    const hero = currentHero()?.character;
    const title = textField("Title", "", null, {
      maxlength: LONGEST.title,
      placeholder: "e.g. The road to Kessel Ford",
    });
    const level = numberField("Hero level, for encounters", hero?.level || 1, null, { min: 1, max: 20 });
    const start = async () => {
      const now = new Date().toISOString();
      const journal: OracleJournal = {
        id: `oj-${Date.now().toString(36)}`,
        title: title.value.trim().slice(0, LONGEST.title) || "Untitled journal",
        created: now,
        updated: now,
        rng: seedFrom(fairDie(2 ** 32) - 1),
        level: readLevel(level),
        hero: hero?.name ?? "",
        entries: [],
        threads: [],
        characters: [],
      };
      if (!(await store.saveOracle(journal)).ok) return;
      close();
      if (tables) openJournal(journal, tables);
    };
    body.classList.add("jw-stack");
    body.append(labelled(title), labelled(level), button("Start", once(start), "primary"));
  });
}

// ---------------------------------------------------------------- the open journal

/** Makes the page of a journal; what it answers brings that up to date. */
function makeDesk(journal: OracleJournal, known: OracleTables): () => HTMLElement {
  const log = h("ol", { "aria-label": "Journal", "aria-live": "polite" });
  const threads = el("div");
  const characters = el("div");
  const more = el("div");
  const rows = new WeakMap<OracleEntry, HTMLElement>();
  let shown = FIRST_SHOWN;

  const rowOf = (entry: OracleEntry) => {
    const { head, body } = entryLines(entry);
    const row =
      rows.get(entry) ?? h("li", { class: entry.t }, [head && el("b", null, head), body && el("span", null, body)]);
    rows.set(entry, row);
    row.classList.toggle("newest", entry === journal.entries.at(-1));
    return row;
  };
  const page = h("div", { class: "so-oracle" }, [
    h("header", null, [
      h("div", null, [el("p", "so-kicker", "Freeform journal"), el("h2", null, journal.title)]),
      button("All journals", oracleBack),
    ]),
    h("div", { class: "so-log" }, [more, log, ...writing(journal)]),
    h("div", { class: "so-tables" }, [
      ...tools(journal, known),
      thingCard("Threads", threads, "thread", "An open question or goal", (text) => {
        journal.threads.push({ text, open: true });
        add(journal, { t: "thread", open: true, text });
      }),
      thingCard("Characters", characters, "character", "Someone who matters", (text) => {
        journal.characters.push({ text });
        add(journal, { t: "character", text });
      }),
      h("div", { class: "jw-row" }, [
        button(
          "Export as Markdown",
          () => void saveText(`${fileStem(journal.title, 50)}.md`, oracleMarkdown(journal), "text/markdown"),
        ),
        button("Delete", () => void remove(journal), "danger"),
      ]),
    ]),
  ]);

  return () => {
    const { entries } = journal;
    const nothing = "Nothing yet. Write what is happening, then ask the oracle a question about it.";
    fill(log, entries.length ? entries.slice(-shown).map(rowOf) : [h("li", null, [el("span", null, nothing)])]);
    const earlier = button("Earlier entries", () => {
      shown += MORE_SHOWN;
      changed();
    });
    fill(more, entries.length > shown ? [earlier] : []);
    fill(threads, threadLines(journal));
    fill(characters, characterLines(journal));
    return page;
  };
}

/** Entries that an opened journal shows, and how many more at a time: who asks the oracle reads the last ones. */
const FIRST_SHOWN = 60;
const MORE_SHOWN = 300;

async function remove(journal: OracleJournal): Promise<void> {
  const question = "The journal is removed from this device. Export it first to keep a copy.";
  if (!(await confirmSheet(`Delete ${journal.title}?`, question, { yes: "Delete", danger: true }))) return;
  if ((await store.deleteOracle(journal.id)).ok) oracleBack();
}

function writing(journal: OracleJournal): HTMLElement[] {
  const note = textArea("Write in the journal", "", null, {
    rows: 3,
    maxlength: LONGEST.note,
    placeholder: "What happens next, in your words",
  });
  const write = () => {
    const text = takeText(note, LONGEST.note);
    if (text) add(journal, { t: "note", text });
    else toast("Write something first.");
  };
  return [labelled(note), button("Add to the journal", write, "primary block")];
}

// ---------------------------------------------------------------- threads and characters

function thingCard(
  heading: string,
  lines: HTMLElement,
  noun: string,
  placeholder: string,
  onAdd: (text: string) => void,
): HTMLElement {
  const field = textField(`New ${noun}`, "", null, { maxlength: LONGEST.thing, placeholder });
  const take = () => {
    const text = takeText(field, LONGEST.thing);
    if (text) onAdd(text);
  };
  return h("section", { class: "card" }, [
    el("h3", null, heading),
    lines,
    h("div", { class: "so-add" }, [field, button("Add", take)]),
  ]);
}

const keptList = (lines: HTMLElement[]) => h("ul", { class: "so-kept" }, lines);

function threadLines(journal: OracleJournal): HTMLElement[] {
  if (!journal.threads.length) return [el("p", "jw-meta", "No threads yet.")];
  const lines = journal.threads.map((thread) => {
    const label = thread.open ? "Close" : "Reopen";
    const flip = button(
      label,
      () => {
        thread.open = !thread.open;
        add(journal, { t: "thread", open: thread.open, text: thread.text });
      },
      "small",
    );
    flip.ariaLabel = `${label} thread: ${thread.text}`;
    return h("li", { class: thread.open ? "line" : "line closed" }, [el("span", null, thread.text), flip]);
  });
  return [keptList(lines)];
}

function characterLines(journal: OracleJournal): HTMLElement[] {
  if (!journal.characters.length) return [el("p", "jw-meta", "No characters yet.")];
  const lines = journal.characters.map((character) => {
    const away = button(
      "Remove",
      () => {
        journal.characters = journal.characters.filter((one) => one !== character);
        keep(journal);
      },
      "quiet small",
    );
    away.ariaLabel = `Remove ${character.text}`;
    return h("li", { class: "line" }, [el("span", null, character.text), away]);
  });
  return [keptList(lines)];
}
