// The strip of tabs and their panes. A tab's module is loaded when its tab first opens.
import { myTurn } from "../../../combat/seat";
import { $, button, card, clear, hint, row } from "../../../core/elements";
import { type IconName, icon } from "../../../core/icons";
import { whenIdle } from "../../../core/idle";
import { readySignal } from "../../../link/suite";
import type { BuildStep } from "../../../rules/types";
import { watchUpdates } from "../../shared/update";
import { board, char, storeCapabilities } from "./app";
import { derived, lookAgain, renewRules } from "./derived";
import { sheetOpen, toast } from "./sheets";
import { loadRoom, ROOMS } from "./tabs/rooms";
import { watchSwipes } from "./tabs/swipe";
import { reloadApp } from "./tabs/update";

/** The tabs; the label on "character" reads Sheet. */
export type TabId =
  "character" | "abilities" | "spells" | "skills" | "inventory" | "table" | "combat" | "worldmap" | "campaign";

/** What the module behind every tab exports, always under these names. */
export interface TabModule {
  init(pane: HTMLElement): void; // once, on its emptied pane: keep the pane and draw
  refresh?(): void; // draw again: the tab opened, or its character or rules data changed
  invalidate?(): void; // the same while the tab is hidden: the next `refresh` must draw afresh
}

/** The Sheet tab, which also holds the ways into building a character. */
export interface SheetTabModule extends TabModule {
  openBuild(step: BuildStep | null): void | Promise<void>;
  openLevelUp(): void | Promise<void>;
  openCharacterDetails(): void | Promise<void>;
  pickPortrait(): void | Promise<void>;
}

/** The Fight tab, which can open on one part of the turn. */
export interface FightTabModule extends TabModule {
  focus(slot: string): void;
}

// ---------------------------------------------------------------- opening

let current: TabId = "character";

/** Tabs that have drawn into their pane at least once. */
const open = new Map<TabId, TabModule>();
/** Tabs whose pane waits for its module. */
const waiting = new Set<TabId>();

const tabButtons = () => [...document.querySelectorAll<HTMLButtonElement>("#tabs > .tab")];
const idOf = (tab: HTMLElement) => tab.dataset.tab as TabId;
const paneOf = (id: TabId) => $(`pane-${id}`);

/** Opens a tab; the open one is drawn again. An unknown id opens the Sheet tab. Screens call `hooks.switchTab`. */
export function openTab(id: TabId): void {
  const from = current;
  current = ROOMS.has(id) ? id : "character";
  const pane = paneOf(current);
  if (!pane) return;
  for (const other of document.querySelectorAll("#panes > .pane")) {
    other.classList.toggle("active", other === pane);
    other.ariaHidden = other === pane ? null : "true";
    // Whatever scrolls and has no buttons is a stop of the Tab key, seen or not.
    if (other === pane) other.removeAttribute("tabindex");
    else other.setAttribute("tabindex", "-1");
  }
  for (const tab of tabButtons()) {
    const isOpen = idOf(tab) === current;
    tab.classList.toggle("active", isOpen);
    tab.ariaSelected = `${isOpen}`;
  }
  enterPane(pane, from, current);
  if (!waiting.has(current)) void draw(current, pane);
}

/** Opens the Sheet tab for a character that was just opened. On its own turn the Fight tab has opened by itself, and stays. */
export function showOpened(): void {
  if (current !== "combat" || !myTurn(board.combat, char)) openTab("character");
}

async function draw(id: TabId, pane: HTMLElement): Promise<void> {
  try {
    const known = open.get(id);
    if (known) known.refresh?.();
    else if (ROOMS.has(id)) {
      waiting.add(id);
      pane.replaceChildren(hint("loading…"));
      const loaded = await loadRoom(id).finally(() => waiting.delete(id));
      open.set(id, loaded);
      clear(pane);
      loaded.init(pane);
    }
  } catch (failure) {
    console.error("[player] tab failed:", id, failure);
    showFailure(pane, id, failure);
  }
  dismissBoot();
}

function showFailure(pane: HTMLElement, id: TabId, failure: unknown): void {
  const retry = () => {
    open.delete(id);
    openTab(id);
  };
  pane.replaceChildren(
    card(
      `${id} unavailable`,
      hint(failure instanceof Error ? failure.message : `${failure}`),
      // A module that does not fit the older code in the page's memory fails on every retry.
      row(
        button("Retry", retry, "small"),
        button("Reload app", () => void reloadApp(), "small"),
      ),
    ),
  );
}

/** As long as the style sheet lets a pane and its cards move. */
const ENTERING = 400; // ms

let entering: ReturnType<typeof setTimeout> | undefined;

/** Ends the movement of the pane that came last, or cards that are drawn anew would move again. */
let stand = () => {};

/** Slides a pane in from the side where its tab stands. Nothing slides over a drawing canvas. */
function enterPane(pane: HTMLElement, from: TabId, to: TabId): void {
  clearTimeout(entering);
  stand();
  const isBoard = to === "table" && storeCapabilities().board;
  if (from === to || to === "worldmap" || isBoard || pane.querySelector("canvas")) return;
  const order = tabButtons().map(idOf);
  const way = order.indexOf(to) > order.indexOf(from) ? "enter-r" : "enter-l";
  pane.classList.add(way);
  stand = () => pane.classList.remove(way);
  entering = setTimeout(stand, ENTERING);
}

/** Tells every loaded tab that what it shows may have changed. */
export function refreshTabs(): void {
  lookAgain();
  for (const [id, tab] of open) {
    try {
      if (id === current && tab.refresh) tab.refresh();
      else tab.invalidate?.();
    } catch (failure) {
      console.error("[player] tab not refreshed:", id, failure); // the next press of its button tries again, and says so
    }
  }
  drawAheadLater();
}

// ---------------------------------------------------------------- drawn ahead

/** The tabs that show the character alone. Whichever is opened next stands already, and opening it is one frame's work. */
const OF_CHARACTER: readonly TabId[] = ["character", "abilities", "skills", "inventory", "spells"];

/** How long the character has to stay as it is, ms. */
const REST = 1500;
const PAUSE = 100; // ms

let resting: ReturnType<typeof setTimeout> | undefined;

function drawAheadLater(): void {
  clearTimeout(resting);
  resting = setTimeout(() => (sheetOpen() ? drawAheadLater() : void drawAhead()), REST);
}

/** Draws the hidden tabs anew in quiet moments, one after the other. */
async function drawAhead(): Promise<void> {
  const round = resting;
  const quiet = () => new Promise<void>((go) => whenIdle(go, PAUSE));
  await renewRules(); // the open tab comes first
  for (const id of OF_CHARACTER) {
    try {
      if (id === "spells" && !derived()?.casting) continue; // every spell there is would be loaded for it
      await loadRoom(id);
    } catch {
      return; // no network now, or no such sheet: the tab loads when it opens, and says what is wrong
    }
    await quiet();
    const pane = paneOf(id);
    if (round !== resting || !char) return; // it has changed again
    if (!pane || id === current || waiting.has(id)) continue;
    await draw(id, pane);
    await quiet();
    pane.querySelector(".card")?.getBoundingClientRect(); // has the browser lay out what nobody sees yet
  }
}

// ---------------------------------------------------------------- ways into a tab

/** Opens the Sheet tab and runs one of the ways into building a character. */
export function intoCharacter(fn: "openBuild", step: BuildStep | null): void;
export function intoCharacter(fn: "openLevelUp" | "openCharacterDetails" | "pickPortrait"): void;
export function intoCharacter(fn: Exclude<keyof SheetTabModule, keyof TabModule>, step: BuildStep | null = null): void {
  openTab("character");
  loadRoom("character").then(
    (sheet) => void (sheet as Partial<SheetTabModule>)[fn]?.(step),
    () => toast("could not open the character module"),
  );
}

/** Opens the Fight tab, on that part of the turn unless `slot` is empty. */
export function openCombat(slot: string): void {
  openTab("combat");
  if (!slot) return;
  loadRoom("combat").then(
    (fight) => (fight as Partial<FightTabModule>).focus?.(slot),
    () => {}, // the pane says what went wrong
  );
}

// ---------------------------------------------------------------- the strip

const TAB_ICONS: Readonly<Record<TabId, IconName>> = {
  character: "character",
  abilities: "abilities",
  spells: "spells",
  skills: "skills",
  inventory: "inventory",
  table: "board",
  combat: "d20",
  worldmap: "worldmap",
  campaign: "story",
};

/** What only a DM's table has to show. */
const TABLE_ONLY: ReadonlySet<TabId> = new Set(["worldmap", "campaign"]);

/** Wires the strip, the swipe between tabs and the offer to reload after an update. The boot calls it once. */
export function initTabs(): void {
  for (const tab of tabButtons()) {
    const id = idOf(tab);
    const isShared = id === "worldmap" || (id === "campaign" && !globalThis.JW_WEB_PLAYER);
    if (!ROOMS.has(id) || (TABLE_ONLY.has(id) && !(isShared && storeCapabilities().board))) tab.hidden = true;
    tab.querySelector(".ti")?.append(icon(TAB_ICONS[id]));
    tab.addEventListener("click", () => openTab(id));
  }
  watchSwipes((way) => {
    const steps = tabButtons().filter((tab) => !tab.hidden);
    const next = steps[steps.findIndex((tab) => idOf(tab) === current) + way];
    if (next) openTab(idOf(next));
  });
  watchUpdates(
    () => current,
    () => void reloadApp(),
  );
}

/** Takes the boot screen away once something is drawn; later calls do nothing. */
export function dismissBoot(): void {
  const boot = $("jwBoot");
  if (!boot || boot.classList.contains("jw-boot-done")) return;
  readySignal();
  boot.classList.add("jw-boot-done");
  setTimeout(() => boot.remove(), 200); // also where the fade never runs
}
