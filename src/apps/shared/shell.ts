// The page frame of the DM, Map, Solo and Codex apps: masthead, tabs, sheets, toasts and Back. The Player app has its own.
// Texts are always set as text, never as markup.
// The four apps import neither each other nor the Player's screens, so their modules may use one name for different things.
import { el, h } from "../../core/elements";
import { icon } from "../../core/icons";
import { trackViewport } from "../../core/keyboard";
import { cancelOpen } from "../../core/physdice";
import { type Drawn, painted, type Repaint, soon, undisturbed } from "../../core/repaint";
import type { SpaceId } from "../../core/settings";
import { mountSuite, readySignal } from "../../link/suite";
import { followBack } from "./shell/back";
import { closeTopSheet, sheetsOpen } from "./shell/sheets";
import { tabBefore, watchUpdates } from "./update";

export {
  beginAt,
  closeAllSheets,
  closeTopSheet,
  confirmSheet,
  openSheet,
  type SheetHandle,
  type SheetOptions,
  sheetsOpen,
  type ToastOptions,
  toast,
} from "./shell/sheets";

/** One tab. The frame never empties the pane of one that has `render`. */
export interface ShellTab {
  id: string; // its key
  label: string; // on its button
  icon?: string; // a name of the icon set
  title?: string; // the page's title while it shows; else the label
  draw?(): Drawn; // everything in it, top to bottom: on every visit, and whenever the frame's `rerender` is called
  render?(pane: HTMLElement, arg?: unknown): void; // or draws into it: on the first visit, or on every one with `rerender`
  show?(pane: HTMLElement, arg?: unknown): void; // refreshes it on the other visits
  rerender?: boolean; // draw it afresh on every visit
}

/** What the frame is mounted with. */
export interface ShellOptions {
  appId: Exclude<SpaceId, "player">; // which app
  tag?: string; // beside the product's name
  title?: string; // until the first tab shows
  tabs: ShellTab[]; // in order; Back leads to the first
  start?: string; // the tab to show first
  onBack?: () => unknown; // the app's own step back: only `true` says that it closed something
  steps?: () => number; // how many times `onBack` could do so now, for the browser's Back; else always 1
}

/** The mounted frame. */
export interface ShellHandle {
  go: (id: string, arg?: unknown) => void; // shows a tab; nothing for an id that names none
  current: () => string | null; // the tab that shows
  pane: (id: string) => HTMLElement | null; // a tab's pane
  actions: HTMLElement; // for the app's buttons, beside the title
  setTitle: (text: string) => void; // the page's title
  rerender: (id: string) => void; // draw it afresh, at the end of the task when it shows; whoever uses it is not disturbed
  onTab: (fn: (id: string) => void) => void; // after every change of tab, for the page's life
}

declare global {
  /** The mounted frame, for the console and for tests in a browser. Solo and Codex set it. */
  var __jwShell: ShellHandle | undefined;
}

/** From this width on, two columns stand side by side. */
export const WIDE = "(min-width: 720px)";

/** Whether two columns stand side by side. */
export function wide(): boolean {
  return globalThis.matchMedia?.(WIDE).matches === true;
}

let mounted: ShellHandle | null = null;

/** The mounted frame, or null before. The first tab's `render` can already use it. */
export function shell(): ShellHandle | null {
  return mounted;
}

/** A tab with its elements on the page. */
interface MountedTab {
  tab: ShellTab;
  pane: HTMLElement;
  button: HTMLButtonElement;
  isDrawn: boolean;
  repaint: Repaint; // in place: only a change of tab goes to the top
}

function makeTab(tab: ShellTab, go: ShellHandle["go"]): MountedTab {
  const { id, label } = tab;
  const pane = h("section", {
    id: `pane-${id}`,
    class: "jw-pane",
    dataset: { tab: id },
    "aria-label": label,
    hidden: true,
  });
  const glyph = el("span", "jw-ti");
  if (tab.icon) glyph.append(icon(tab.icon));
  const button = h(
    "button",
    { type: "button", class: "jw-tab", dataset: { tab: id }, "aria-label": label, onclick: () => go(id) },
    [glyph, el("span", "jw-tl", label)],
  );
  const made: MountedTab = { tab, pane, button, isDrawn: false, repaint: () => {} };
  const renderAgain = () => {
    made.isDrawn = true;
    undisturbed(pane, () => tab.render?.(pane));
  };
  made.repaint = soon(renderAgain, { host: pane });
  return made;
}

/** In a browser the Escape key stands in for the phone's Back button. */
function backWithEscape(event: KeyboardEvent): void {
  if (event.key !== "Escape" || event.isComposing || event.keyCode === 229 || globalThis.JW_NATIVE_BACK) return;
  globalThis.__jwBack?.();
}

/** Builds the frame, shows the first tab and takes the boot screen away. Once a page, after the stored data was read. */
export function mountShell(opts: ShellOptions): ShellHandle {
  const { appId, tabs, onBack, steps = () => (onBack ? 1 : 0) } = opts;
  const listeners: ((id: string) => void)[] = [];
  let current: MountedTab | null = null;

  const go = (id: string, arg?: unknown) => {
    const next = all.find(({ tab }) => tab.id === id);
    if (!next) return;
    current = next;
    for (const one of all) {
      const isCurrent = one === next;
      one.pane.hidden = !isCurrent;
      one.button.classList.toggle("active", isCurrent);
      if (isCurrent) one.button.setAttribute("aria-current", "page");
      else one.button.removeAttribute("aria-current");
    }
    title.textContent = next.tab.title ?? next.tab.label;
    const { tab, pane, isDrawn } = next;
    next.isDrawn = true;
    if (tab.draw && !isDrawn) next.repaint = painted(pane, () => tab.draw?.() ?? []);
    else if (tab.draw) next.repaint();
    else if (!isDrawn || tab.rerender) tab.render?.(pane, arg);
    else tab.show?.(pane, arg);
    pane.scrollTop = 0;
    for (const listener of listeners) {
      try {
        listener(id);
      } catch (failure) {
        console.error("[frame] a listener to tabs failed", failure);
      }
    }
  };

  const all = tabs.map((tab) => makeTab(tab, go));
  const title = el("h1", "jw-title", opts.title ?? "");
  const actions = el("div", "jw-actions");
  const banner = h("div", { class: "jw-banner" }, [
    el("span", "jw-word", "Kestrelon"),
    el("span", "jw-tag", (opts.tag ?? "").toUpperCase()),
  ]);
  mountSuite(banner, appId);

  const { body } = document;
  body.classList.add("jw-app", `jw-app-${appId}`);
  body.classList.toggle("jw-no-tabs", all.length < 2);
  body.append(
    h("header", { id: "jwTop", class: "jw-top" }, [banner, h("div", { class: "jw-topbar" }, [title, actions])]),
    h(
      "main",
      { id: "jwPanes", class: "jw-panes" },
      all.map(({ pane }) => pane),
    ),
  );
  if (all.length > 1) {
    const buttons = all.map((one) => one.button);
    body.append(h("nav", { id: "jwTabs", class: "jw-tabs", "aria-label": "Sections" }, buttons));
  }
  body.append(
    h("div", { id: "jwSheetHost", class: "jw-sheet-host" }),
    h("div", { id: "jwToast", role: "status", "aria-live": "polite" }),
  );

  globalThis.__jwBack = () => {
    if (cancelOpen() || closeTopSheet() || onBack?.() === true) return true;
    const [first] = all;
    if (!first || current === first) return false;
    go(first.tab.id);
    return true;
  };
  document.addEventListener("keydown", backWithEscape);
  followBack(
    () => sheetsOpen() + steps() + (current === all[0] ? 0 : 1),
    () => globalThis.__jwBack?.() === true,
  );
  trackViewport(); // sheets stay above the on-screen keyboard
  watchUpdates(() => current?.tab.id ?? null);

  const handle: ShellHandle = {
    go,
    current: () => current?.tab.id ?? null,
    pane: (id) => all.find(({ tab }) => tab.id === id)?.pane ?? null,
    actions,
    setTitle: (text) => {
      title.textContent = text;
    },
    rerender: (id) => {
      const one = all.find(({ tab }) => tab.id === id);
      if (!one) return;
      if (one === current) one.repaint();
      else if (!one.tab.draw) one.isDrawn = false;
    },
    onTab: (fn) => {
      listeners.push(fn);
    },
  };
  mounted = handle;

  const before = tabBefore();
  const start = tabs.find(({ id }) => id === before)?.id ?? opts.start ?? tabs[0]?.id;
  if (start !== undefined) go(start);
  document.getElementById("jwBoot")?.remove();
  readySignal();
  return handle;
}
