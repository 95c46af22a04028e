// The Rules tab: every other kind as a chapter.

import { button, el, h } from "../../core/elements";
import { fillList } from "../../core/longlist";
import { undisturbed } from "../../core/repaint";
import type { KindId } from "../../reading/links";
import { drawGrouped, grouped } from "./browse";
import type { ListResult, ListRow } from "./corpus";
import { failedNote, statusLine } from "./rows";
import { app } from "./state";
import { kindWord } from "./vocabulary";

const CHAPTERS: readonly (readonly [kind: KindId, title: string, line: string])[] = [
  ["condition", "Conditions", "Blinded to Unconscious, and what each one does."],
  ["action", "Actions in combat", "Attack, Dash, Dodge, Help, Hide and the rest."],
  ["rule", "Rules glossary", "Advantage, cover, difficult terrain, areas of effect - the terms the rules lean on."],
  ["class", "Classes", "Level tables and every feature by level."],
  ["subclass", "Subclasses", "The SRD subclass for each class."],
  ["feature", "Class features", "Every class and subclass feature on its own."],
  ["option", "Class options", "Invocations, metamagic, fighting styles and pacts."],
  ["species", "Species", "Size, speed and traits."],
  ["background", "Backgrounds", "Ability scores, feat, skills and gear."],
  ["feat", "Feats", "Origin and general feats, fighting styles, epic boons."],
  ["disease", "Diseases", "What a creature catches and how it ends."],
  ["table", "Tables", "Roll on them right here."],
];

/** Kinds whose rows stand under the group that each names. */
const GROUPED: ReadonlySet<KindId> = new Set<KindId>(["feature", "option", "subclass"]);

let host: HTMLElement | null = null;
let chapter: KindId | null = null;

/** Builds the tab on its first visit. */
export function renderRules(pane: HTMLElement): void {
  host = pane;
  paintRules();
}

/** Repaints the chapters, or the one that is open. */
export function paintRules(): void {
  const pane = host;
  if (!pane) return;
  undisturbed(pane, () => {
    pane.replaceChildren();
    if (chapter) paintChapter(pane, chapter);
    else paintChapters(pane);
  });
}

/** Takes in what has just loaded, without drawing anew what is there to be pressed. */
export function refreshRules(kinds: readonly KindId[]): void {
  for (const row of host?.querySelectorAll<HTMLElement>("[data-chapter]") ?? []) {
    const count = app.counts[row.dataset.chapter as KindId];
    if (row.children[1]) row.children[1].textContent = String(count ?? "…");
  }
  if (chapter && kinds.includes(chapter)) paintRules();
}

/** Whether a chapter stands in place of them all. */
export function chapterOpen(): boolean {
  return chapter !== null;
}

/** Back to the chapters; false when they already show. */
export function closeChapter(): boolean {
  if (!chapter) return false;
  const left = chapter;
  chapter = null;
  paintRules();
  host?.querySelector<HTMLElement>(`[data-chapter="${left}"]`)?.focus();
  return true;
}

function paintChapters(pane: HTMLElement): void {
  pane.append(el("p", "cx-status", "The rules reference by chapter. Spells, monsters and items have their own tabs."));
  failedNote(pane);
  for (const [kind, title, line] of CHAPTERS) {
    const open = () => {
      chapter = kind;
      paintRules();
      pane.scrollTop = 0;
      pane.querySelector("button")?.focus({ preventScroll: true });
    };
    const parts = [el("b", null, title), el("span", "years", app.counts[kind] ?? "…"), el("span", "meta", line)];
    pane.append(h("button", { type: "button", class: "cx-row", dataset: { chapter: kind }, onclick: open }, parts));
  }
}

function paintChapter(pane: HTMLElement, kind: KindId): void {
  const status = statusLine();
  const list = el("div", "cx-list");
  const title = CHAPTERS.find(([id]) => id === kind)?.[1];
  pane.append(
    button("All chapters", () => void closeChapter(), "quiet"),
    h("div", { class: "cx-named" }, [el("h2", null, title)]),
    status,
    list,
  );
  void app.corpus.list(kind, null, "name").then((found) => {
    if (found && list.isConnected) paintEntries(kind, found, status, list);
  });
}

function paintEntries(kind: KindId, { count, rows }: ListResult, status: HTMLElement, list: HTMLElement): void {
  if (!count) {
    if (app.corpus.isComing(kind)) status.textContent = "Loading…";
    else if (app.loaded[kind]) status.textContent = "Nothing here in this build of the SRD.";
    else failedNote(list);
    return;
  }
  status.textContent = `${count} ${kindWord(kind, count).toLowerCase()}.`;
  const groupsOf = ({ group }: ListRow) => [[group || "Other", group || "Other"]] as const;
  const items = grouped(rows, (row) => (GROUPED.has(kind) ? groupsOf(row) : null));
  fillList(list, items, drawGrouped);
}
