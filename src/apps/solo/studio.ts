// The Studio tab: the user's own adventures, and the frame around their editor.
import { button, el, h, iconButton } from "../../core/elements";
import { labelled, textArea, textField } from "../../core/fields";
import { type Drawn, fill } from "../../core/repaint";
import { nameMap } from "../../rules/tables/namemap";
import { namedLine } from "../shared/parts";
import { openSheet, toast } from "../shared/shell";
import { freeAdventureId, S, saveUserAdventure } from "./app";
import { shareAdventure, takeAdventure } from "./exchange";
import { type Adventure, type AdventureScene, emptyAdventure, MAX } from "./format";
import { stats } from "./lint";
import { openPlaytest } from "./playtest";
import { readAdventureText, whenMonsters } from "./reading";
import type { StoredAdventure } from "./store";
import { alertLine, CODE } from "./studio/fields";
import { viewCheck, viewMarkdown } from "./studiocheck";
import { viewDetails, viewMonsters, viewThings } from "./studiodetails";
import { openHelp } from "./studiohelp";
import { viewMap } from "./studiomap";
import { viewScenes } from "./studioscenes";
import { closeAdventure, edited, flush, goTo, openAdventure, type StudioView, studio, whenJudged } from "./studiostate";
import { dateText, list } from "./ui";

const VIEWS: readonly (readonly [view: StudioView, label: string, draw: () => Drawn])[] = [
  ["scenes", "Scenes", viewScenes],
  ["details", "Details", viewDetails],
  ["things", "Items & flags", viewThings],
  ["monsters", "Monsters", viewMonsters],
  ["map", "Map", viewMap],
  ["check", "Check", viewCheck],
  ["markdown", "Markdown", viewMarkdown],
];

let hasAsked = false; // for the bestiary

export function renderStudio(): Drawn {
  if (!hasAsked) void whenJudged();
  hasAsked = true;
  const adventure = edited();
  return [adventure ? desk(adventure) : home()];
}

/** A step back within the Studio, saving on the way out of the editor; false on its home. */
export function studioBack(): boolean {
  if (!edited()) return false;
  if (studio.editor?.editing) goTo({ editing: false });
  else closeAdventure();
  return true;
}

/** How many such steps there are, for the browser's Back. */
export function studioSteps(): number {
  return edited() ? 1 + Number(studio.editor?.editing === true) : 0;
}

// ---------------------------------------------------------------- the editor's frame

interface Desk {
  all: HTMLElement;
  title: HTMLElement;
  tabs: HTMLElement;
  page: HTMLElement; // the view that shows
}

let made: Desk | null = null;

function makeDesk(): Desk {
  const title = el("h2");
  const share = () => {
    const adventure = edited();
    if (!adventure) return;
    void flush();
    shareAdventure(adventure);
  };
  const header = h("header", null, [
    iconButton("back", "All my adventures", closeAdventure),
    h("div", null, [el("p", "so-kicker", "Editing"), title]),
    h("div", { class: "jw-row" }, [
      button("Playtest", () => openPlaytest(studio.editor?.sel), "primary"),
      button("Share", share),
    ]),
  ]);
  const tabs = h(
    "div",
    { class: "so-views", role: "tablist", "aria-label": "Edit", onkeydown: moveAlong },
    VIEWS.map(([view, label]) => {
      const tab = button(label, () => goTo({ view, editing: false }));
      tab.role = "tab";
      tab.dataset.view = view;
      return tab;
    }),
  );
  const page = h("div", { role: "tabpanel" });
  return { all: h("div", { class: "so-desk" }, [header, tabs, page]), title, tabs, page };
}

/** The arrow keys lead from tab to tab, as everywhere. */
function moveAlong({ key, target }: KeyboardEvent): void {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[key];
  if (!step || !(target instanceof HTMLElement)) return;
  const next = step < 0 ? target.previousElementSibling : target.nextElementSibling;
  if (next instanceof HTMLElement) {
    next.focus();
    next.click();
  }
}

function desk(adventure: Adventure): HTMLElement {
  made ??= makeDesk();
  const { all, title, tabs, page } = made;
  const at = VIEWS.find(([view]) => view === studio.editor?.view) ?? VIEWS[0]!;
  title.textContent = adventure.title;
  page.ariaLabel = at[1];
  for (const tab of tabs.children as HTMLCollectionOf<HTMLElement>) {
    const isHere = tab.dataset.view === at[0];
    if (isHere && tab.ariaSelected !== "true")
      requestAnimationFrame(() => tab.scrollIntoView({ block: "nearest", inline: "center" }));
    tab.ariaSelected = `${isHere}`;
    tab.tabIndex = isHere ? 0 : -1;
  }
  fill(page, at[2]());
  return all;
}

// ---------------------------------------------------------------- the home

function home(): HTMLElement {
  const none =
    "Nothing written yet. Start a new adventure, paste one written in Solo Markdown, or copy a bundled adventure from the Library (Details, then Make a copy) to see how it is built.";
  const written = [...S.user].sort((a, b) => ((a.updated ?? "") < (b.updated ?? "") ? 1 : -1));
  return h("div", { class: "so-shelf" }, [
    h("header", null, [el("h2", null, "Your adventures"), button("New adventure", openNew, "primary")]),
    written.length ? list(written.map(adventureLine)) : el("p", "jw-prose", none),
    h("div", { class: "jw-row" }, [
      button("Paste or open Solo Markdown", openPaste),
      button("How to write in Solo Markdown", openHelp),
    ]),
  ]);
}

function adventureLine({ adventure, source, updated }: StoredAdventure): HTMLElement {
  const { scenes, endings } = stats(adventure);
  const from = source === "imported" ? "imported" : "written here";
  const what = [`${scenes} scenes`, `${endings} endings`, from, dateText(updated)].filter(Boolean).join(" · ");
  const change = button("Edit", () => openAdventure(adventure.id), "primary");
  change.ariaLabel = `Edit ${adventure.title}`;
  return namedLine(adventure.title, what, change);
}

const blank = (title: string): AdventureScene => ({ title, text: "", enter: [], end: null, rest: null, choices: [] });

/** The least that is a story: where it begins, and how it ends. */
function newAdventure(title: string, author: string): Adventure {
  return {
    ...emptyAdventure(title),
    id: freeAdventureId(title),
    author,
    licence: `Original work by ${author || "the author"} | uses SRD 5.1 / 5.2.1 monsters`,
    start: "start",
    scenes: nameMap([
      ["start", { ...blank("Where it begins"), choices: [{ label: "Go on", to: "the-end" }] }],
      ["the-end", { ...blank("The end"), end: "victory" }],
    ]),
  };
}

function openNew(): void {
  openSheet("New adventure", (body, close) => {
    const onkeydown = (event: KeyboardEvent) => {
      if (event.key !== "Enter" || event.isComposing) return;
      event.preventDefault(); // or the key also presses what gets the focus
      void create();
    };
    const title = textField("Title", "", null, { maxlength: MAX.title, placeholder: "The Drowned Bell", onkeydown });
    const author = textField("Author", "", null, { maxlength: MAX.author, placeholder: "Your name", onkeydown });
    let started: Adventure | null = null; // a second try must not make a second one
    let isBusy = false;
    const create = async () => {
      if (isBusy) return;
      isBusy = true;
      const made = newAdventure(title.value.trim() || "Untitled adventure", author.value.trim());
      if (started) made.id = started.id;
      started = made;
      const saved = await saveUserAdventure(made, "written");
      isBusy = false;
      if (!saved.ok) return;
      close();
      openAdventure(made.id, made.start);
    };
    body.classList.add("jw-stack");
    body.append(
      labelled(title),
      labelled(author),
      button("Create", () => void create(), "primary"),
    );
  });
}

function openPaste(): void {
  openSheet("Solo Markdown", (body, close) => {
    const text = textArea("Adventure text", "", null, { ...CODE, rows: 12 });
    const alert = alertLine();
    const add = async () => {
      await whenMonsters();
      const taken = await takeAdventure(readAdventureText(text.value));
      if (!taken.ok) return alert.say(taken.error);
      close();
      toast(taken.message, { kind: "ok" });
    };
    body.classList.add("jw-stack");
    body.append(
      el("p", null, "Paste an adventure written in Solo Markdown. Problems are listed with their line numbers."),
      labelled(text),
      button("Add to my adventures", () => void add(), "primary"),
      alert.el,
    );
  });
}
