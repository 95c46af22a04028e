// The Oracle tab: journals of play without an adventure, where the tables answer for a game master.

import { crText } from "../../catalogue/data/words";
import { die as fairDie } from "../../core/chance";
import { button, el, h } from "../../core/elements";
import { dropDown, labelled, numberField, textArea, textField } from "../../core/fields";
import { clamp } from "../../core/geo";
import { type Drawn, fill } from "../../core/repaint";
import { fileStem } from "../../link/link";
import { saveText } from "../shared/linkui";
import { namedLine } from "../shared/parts";
import { confirmSheet, openSheet, toast } from "../shared/shell";
import { changed, currentHero } from "./app";
import { monster, monsters, oracle } from "./content";
import { seedFrom } from "./dice";
import type { OracleTables } from "./oracle";
import * as rolls from "./oracle";
import { entryLines, LONGEST, MAX_ENTRIES, type OracleEntry, type OracleJournal, oracleMarkdown } from "./oraclelog";
import * as store from "./store";
import { dateText, list } from "./ui";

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

/** A level from 1 to 20 as typed; 1 for anything else. */
const readLevel = (field: HTMLInputElement) => clamp(Number.parseInt(field.value, 10) || 1, 1, 20);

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
    body.append(
      labelled(title),
      labelled(level),
      button("Start", () => void start(), "primary"),
    );
  });
}

// ---------------------------------------------------------------- the open journal

type NewEntry = OracleEntry extends infer Entry ? (Entry extends OracleEntry ? Omit<Entry, "at"> : never) : never;

/** Adds an entry and saves the journal, its dice with it, so that nothing is rolled again. */
function add(journal: OracleJournal, entry: NewEntry): void {
  journal.entries.push({ at: new Date().toISOString(), ...entry } as OracleEntry);
  if (journal.entries.length > MAX_ENTRIES) journal.entries.splice(0, journal.entries.length - MAX_ENTRIES);
  keep(journal);
}

function keep(journal: OracleJournal): void {
  void store.saveOracle(journal);
  changed();
}

/** What a field says, which is then empty. */
function takeText(field: HTMLInputElement | HTMLTextAreaElement, max: number): string {
  const said = field.value.trim().slice(0, max);
  field.value = "";
  return said;
}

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

// ---------------------------------------------------------------- tools

function tools(journal: OracleJournal, known: OracleTables): HTMLElement[] {
  const card = (heading: string, ...content: HTMLElement[]) =>
    h("section", { class: "card" }, [el("h3", null, heading), ...content]);
  return [
    card("Ask the oracle", ...asking(journal, known)),
    card("Set up a scene", ...settingUp(journal, known)),
    card("Inspiration", inspiration(journal, known)),
    card("A random encounter", ...meeting(journal, known)),
  ];
}

/** Adds what a tool brought, and tells it beside the tool too: the log may be far up the page. */
function answering(journal: OracleJournal): { line: HTMLElement; answer: (entry: NewEntry) => void } {
  const line = h("p", { class: "told so-answer", hidden: true });
  const answer = (entry: NewEntry) => {
    add(journal, entry);
    const last = journal.entries.at(-1);
    const { head, body } = last ? entryLines(last) : { head: "", body: "" };
    line.replaceChildren(el("b", null, head), el("span", null, body));
    line.hidden = false;
  };
  return { line, answer };
}

function asking(journal: OracleJournal, known: OracleTables): HTMLElement[] {
  const question = textField("A yes-or-no question", "", null, {
    maxlength: LONGEST.question,
    placeholder: "Is the ferryman still at his post?",
  });
  const { line, answer } = answering(journal);
  let odds = known.odds.find(({ id }) => id === journal.lastOdds)?.id ?? "even";
  const picker = dropDown(
    "How likely is yes?",
    known.odds.map(({ id, label }) => [id, label] as const),
    odds,
    (picked) => {
      odds = picked;
    },
  );
  const ask = () => {
    const { odds: label, answer: said, roll, event = null } = rolls.ask(journal, known, odds);
    journal.lastOdds = odds;
    answer({ t: "ask", q: takeText(question, LONGEST.question), odds: label, answer: said, roll, event });
  };
  return [labelled(question), labelled(picker), button("Ask", ask, "primary block rolls"), line];
}

function settingUp(journal: OracleJournal, known: OracleTables): HTMLElement[] {
  const expected = textField("What you expect to happen", "", null, {
    maxlength: LONGEST.question,
    placeholder: "I reach the ford at dusk",
  });
  const { line, answer } = answering(journal);
  const setUp = () => {
    const { kind, roll, text, event = null } = rolls.setup(journal, known);
    answer({ t: "scene", expect: takeText(expected, LONGEST.question), kind, roll, text, event });
  };
  return [labelled(expected), button("Set up the scene", setUp, "block rolls"), line];
}

function inspiration(journal: OracleJournal, known: OracleTables): HTMLElement {
  const { line, answer } = answering(journal);
  const roll = (label: string, make: () => NewEntry) => button(label, () => answer(make()), "rolls");
  const made = h("div", { class: "so-two" }, [
    roll("An action", () => ({ t: "meaning", ...rolls.meaning(journal, known, "action") })),
    roll("A description", () => ({ t: "meaning", ...rolls.meaning(journal, known, "description") })),
    roll("Someone", () => ({ t: "npc", ...rolls.npc(journal, known) })),
    roll("Somewhere", () => ({ t: "location", ...rolls.location(journal, known) })),
  ]);
  return h("div", null, [made, line]);
}

function meeting(journal: OracleJournal, known: OracleTables): HTMLElement[] {
  const { line, answer } = answering(journal);
  let setting = rolls.SETTINGS.find(({ id }) => id === journal.lastSetting) ?? rolls.SETTINGS[0]!;
  const where = dropDown(
    "Where",
    rolls.SETTINGS.map((one) => [one, one.label] as const),
    setting,
    (picked) => {
      setting = picked;
    },
  );
  const level = numberField("Hero level", journal.level || 1, null, { min: 1, max: 20 });
  const meet = () => {
    journal.level = readLevel(level);
    level.value = `${journal.level}`;
    journal.lastSetting = setting.id;
    const met = rolls.encounter(journal, known, setting.id, journal.level, (name) => monster(name)?.cr ?? null);
    if ("error" in met) {
      toast(met.error, { kind: "warn" });
      return;
    }
    const text = encounterText(met);
    answer({ t: "encounter", setting: setting.label, level: journal.level, text, monsters: met.monsters });
  };
  const fields = h("div", { class: "so-two" }, [labelled(where), labelled(level)]);
  return [fields, button("Roll an encounter", meet, "block rolls"), line];
}

/** Whom the hero meets: "2 x Blood Hawk (challenge 1/8, AC 12, 7 hit points). 50 XP." */
function encounterText({ monsters: met, xp }: rolls.Encounter): string {
  const foes = met.map(({ name, count, cr }) => {
    const row = monster(name);
    const numbers = row ? `, AC ${row.ac}, ${row.hp} hit points` : "";
    return `${count > 1 ? `${count} x` : "A"} ${name} (challenge ${crText(cr)}${numbers})`;
  });
  return `${foes.join(", ")}. ${xp} XP.`;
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
