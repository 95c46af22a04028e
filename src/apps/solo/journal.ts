// The Journal tab: the current play-through as it grows, and the earlier ones.
import { button, el, h } from "../../core/elements";
import { fillList } from "../../core/longlist";
import type { Drawn } from "../../core/repaint";
import { fileStem } from "../../link/link";
import { saveText } from "../shared/linkui";
import { namedLine } from "../shared/parts";
import { confirmSheet, openSheet, shell } from "../shared/shell";
import { changed, S } from "./app";
import { entryText, journalMarkdown, storyNote } from "./journaltext";
import { openNote } from "./playsheets";
import type { LogEntry, RunRecord } from "./run";
import { earlierJournals } from "./runs";
import type { PlayJournal } from "./store";
import * as store from "./store";
import { dateText, list } from "./ui";

/** The current play-through's journal. */
function journalOf({ id, advId, advTitle, stats, created, story, rewinds, log }: RunRecord): PlayJournal {
  return { runId: id, advId, advTitle, hero: stats.name, started: created, story, rewinds, log };
}

const about = (journal: PlayJournal) => `${journal.hero} · started ${dateText(journal.started)}${storyNote(journal)}`;

function exportButton(journal: PlayJournal, cls?: string): HTMLElement {
  const name = `${fileStem(journal.advTitle || "journal", 50)}-journal.md`;
  return button("Export as Markdown", () => void saveText(name, journalMarkdown(journal), "text/markdown"), cls);
}

/** Fills a list with a journal's lines, as they are scrolled to. */
function fillEntries(host: HTMLElement, log: readonly LogEntry[]): void {
  const lines = log.map(entryText).filter(({ text }) => text);
  fillList(host, lines, ({ cls, text }) => el("li", cls, text));
}

const entries = () => h("ol", { class: "so-entries", "aria-label": "Journal entries" });

// ---------------------------------------------------------------- the tab

/** It stays on the page, so that whoever reads keeps the place. */
let current: HTMLElement | null = null;
let earlier: HTMLElement | null = null;

/** The Journal tab: the current play-through as it grows, and the earlier ones. */
export function renderJournal(): Drawn {
  const run = S.playtest ? null : S.run;
  earlier ??= el("section");
  void fillEarlier(earlier);
  return [h("div", { class: "so-shelf" }, [...(run ? nowPlaying(run) : nothing()), earlier])];
}

function nothing(): HTMLElement[] {
  const how =
    "Your journal fills as you play: every scene, choice and roll, and any notes you add. Start an adventure in the Library.";
  return [el("p", "jw-prose", how), button("Go to the Library", () => shell()?.go("library"), "primary")];
}

function nowPlaying(run: RunRecord): HTMLElement[] {
  const journal = journalOf(run);
  const log = current ?? entries();
  current = log;
  // It fills as far as it is seen, so it has to be on the page.
  queueMicrotask(() => fillEntries(log, run.log));
  return [
    h("header", null, [
      h("div", null, [
        el("p", "so-kicker", "Now playing"),
        el("h2", null, run.advTitle),
        el("p", "jw-meta", about(journal)),
      ]),
    ]),
    h("div", { class: "jw-row" }, [button("Add a note", openNote, "primary"), exportButton(journal)]),
    log,
  ];
}

/** The earlier play-throughs, once they are read. Only the last question's answer counts. */
let asked = 0;

async function fillEarlier(host: HTMLElement): Promise<void> {
  asked += 1;
  const mine = asked;
  const found = await earlierJournals();
  if (mine !== asked) return;
  if (!found.ok) return host.replaceChildren(el("p", "told warn", found.error));
  if (!found.list.length) return host.replaceChildren();
  host.replaceChildren(el("h2", null, "Earlier play-throughs"), list(found.list.map(earlierLine)));
}

function earlierLine(journal: PlayJournal): HTMLElement {
  const { advTitle, hero, started, endTitle } = journal;
  const date = dateText(started);
  const open = button("Open", () => openJournal(journal));
  open.ariaLabel = `Open the journal of ${advTitle}, ${date}`;
  return namedLine(advTitle, `${hero} · ${date} · ${endTitle || "set aside"}`, open);
}

function openJournal(journal: PlayJournal): void {
  openSheet(
    journal.advTitle,
    (body, close) => {
      const remove = async () => {
        const options = { yes: "Delete", danger: true };
        if (!(await confirmSheet("Delete this journal?", "It is removed from this device.", options))) return;
        if (!(await store.deleteJournal(journal.runId)).ok) return;
        close();
        changed();
      };
      const log = entries();
      body.classList.add("jw-stack");
      body.append(
        el("p", "jw-meta", about(journal)),
        h("div", { class: "jw-row" }, [
          exportButton(journal, "primary"),
          button("Delete", () => void remove(), "danger"),
        ]),
        log,
      );
      fillEntries(log, journal.log);
    },
    { wide: true },
  );
}
