// The Codex page's entry: reads what the device keeps, starts the corpus, mounts the frame with its five tabs and the
// reader, and passes on to them what has loaded. Nothing imports it.
import { iconButton } from "../../core/elements";
import { fold } from "../../core/fold";
import type { KindId } from "../../reading/links";
import { makeLinker } from "../../reading/links";
import { mountShell, shell, WIDE } from "../shared/shell";
import { refreshBrowse, renderBrowse } from "./browse";
import { type ProgressMessage, type ReadyMessage, startCorpus } from "./client";
import { card } from "./dice";
import { type BrowseKind, NOUN } from "./filters";
import { loadAhead, open } from "./later";
import { applyLook } from "./look";
import { buildReader, fitReader, openRecord, readerBack, readerSteps, redrawRecord, uncoverList } from "./reader";
import { markOpen } from "./rows";
import { chapterOpen, closeChapter, paintRules, refreshRules, renderRules } from "./rules";
import { buildSearchInput, clearSearch, paintHome, refreshSearch, renderSearch, searched } from "./searchtab";
import { type AppState, app, current } from "./state";
import { loadLists, loadPrefs, loadRecents } from "./store";
import { KINDS } from "./vocabulary";

declare global {
  /** The app's state, for the console and for tests in a browser. */
  var __cx: AppState | undefined;
}

// ---------------------------------------------------------------- what has loaded

function onProgress({ ok, file, kinds, ...message }: ProgressMessage): void {
  for (const kind of kinds) app.loaded[kind] = true;
  if ("counts" in message && message.counts) app.counts = message.counts;
  if (!ok && !app.failed.includes(file)) app.failed = [...app.failed, file];
  if (shell()) refresh(kinds);
}

/** Brings what is on the page up to date after something became of these kinds. */
function refresh(kinds: readonly KindId[]): void {
  if (isOnSearch()) refreshSearch();
  for (const kind of kinds) if (Object.hasOwn(NOUN, kind)) refreshBrowse(kind as BrowseKind);
  refreshRules(kinds);
}

function onReady({ dict, counts, failed, ms }: ReadyMessage): void {
  app.ready = true;
  app.counts = counts ?? app.counts;
  app.failed = failed ?? [];
  app.linker = makeLinker(dict);
  app.names = new Map();
  for (const [phrase, id, kind] of dict) {
    const key = nameKey(kind, phrase);
    if (!app.names.has(key)) app.names.set(key, id);
  }
  const missing = KINDS.map(({ id }) => id).filter((id) => !app.loaded[id]);
  // With every file in, a kind that nothing was found for has nothing.
  if (!app.failed.length) for (const id of missing) app.loaded[id] = true;
  app.timings.ready = performance.now() - app.timings.boot;
  app.timings.loadMs = ms;
  if (!shell()) return;
  app.redraw();
  refresh(missing);
  // Whatever can be pressed is drawn anew only where something new has to be said.
  if (app.failed.length) {
    app.home();
    paintRules();
  }
}

const nameKey = (kind: string, name: string) => `${kind}|${fold(name)}`;
const isOnSearch = () => shell()?.current() === "search";

// ---------------------------------------------------------------- the page

/** One step back within the app; false when there is none. */
function onBack(): boolean {
  if (card.hide()) return true;
  if (current() && readerBack()) return true;
  const tab = shell()?.current();
  if (tab === "rules") return closeChapter();
  if (tab !== "search") return false;
  if (app.listView === null) return clearSearch();
  app.listView = null;
  paintHome();
  return true;
}

/** How many such steps there are. */
function steps(): number {
  const isInChapter = shell()?.current() === "rules" && chapterOpen();
  const isSearching = app.listView !== null || searched();
  return readerSteps() + [card.isOpen(), isInChapter, isSearching].filter(Boolean).length;
}

function boot(): void {
  const browse = (id: string, kind: BrowseKind, label: string, icon: string) => ({
    id,
    label,
    icon,
    render: (pane: HTMLElement) => renderBrowse(kind, pane),
  });
  const frame = mountShell({
    appId: "codex",
    tag: "CODEX",
    onBack,
    steps,
    tabs: [
      {
        id: "search",
        label: "Search",
        icon: "search",
        render: renderSearch,
        show: () => {
          refreshSearch();
          paintHome();
        },
      },
      browse("spells", "spell", "Spells", "spells"),
      browse("monsters", "monster", "Monsters", "monster"),
      browse("items", "item", "Items", "inventory"),
      { id: "rules", label: "Rules", icon: "story", render: renderRules },
    ],
  });
  frame.actions.before(buildSearchInput());
  frame.actions.append(iconButton("gear", "Settings", () => open((s) => s.openSettings())));
  buildReader();
  card.place();

  const tabChanged = () => {
    document.body.classList.toggle("cx-on-search", isOnSearch());
    uncoverList();
    markOpen();
  };
  frame.onTab(tabChanged);
  tabChanged();
  globalThis.matchMedia?.(WIDE).addEventListener("change", fitReader);
  globalThis.__jwShell = frame;
  app.open = openRecord;
  app.redraw = redrawRecord;
  app.home = () => {
    if (isOnSearch()) paintHome();
  };
  app.idOf = (kind, name) => app.names.get(nameKey(kind, name)) ?? -1;
}

globalThis.__cx = app;
app.corpus = startCorpus({ onProgress, onReady }); // it works while the device reads what it keeps
await Promise.all([loadPrefs(), loadRecents(), loadLists()]);
applyLook();
boot();
loadAhead();
app.timings.firstPaint = performance.now() - app.timings.boot;
