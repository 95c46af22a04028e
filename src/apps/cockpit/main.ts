// The entry of the DM's window at the table, which only /index.html loads, for the DM's key: puts the rooms on the page and
// starts the desk. Nothing imports it.

import { LSKEY } from "../../core/board/limits";
import { sanitizeState } from "../../core/board/state";
import { createBus } from "../../core/bus/bus";
import {
  sessionExpectWrites,
  sessionFlushNow,
  sessionNoteRev,
  sessionOnline,
  sessionSection,
  sessionSetCid,
  sessionWritable,
} from "../../core/bus/session";
import { isStranger } from "../../core/bus/stranger";
import { die } from "../../core/chance";
import { $, button, el, h } from "../../core/elements";
import { applyPrefs } from "../../feel/prefs";
import { toast } from "../shared/shell/sheets";
import { tabBefore, watchUpdates } from "../shared/update";
import { type BoardView, mountBoard, take } from "./board";
import { createDesk } from "./desk";
import { mountFight, mountOrder, mountWaiting } from "./fight";
import { mountGround } from "./ground";
import { mergeLedgers } from "./ledger";
import { mountPlayers, showList } from "./players";
import { readCharacter } from "./requests";
import { mountScreen } from "./screen";
import { createSheets } from "./sheets";
import { mountStory } from "./story";
import type { Cockpit, Panel } from "./types";
import { windowName } from "./windowname";

/** A table display that has not told its size yet counts as a full HD one. */
const FULL_HD = { w: 1920, h: 1080 };

/** A hold on the window for the console and for tests in a browser. */
export interface CockpitHandle {
  w: Cockpit;
  board: BoardView;
}

declare global {
  /** Set when the window has started. */
  var __jwc: CockpitHandle | undefined;
}

applyPrefs();
// The start page is this one only for the DM. By its own name anybody can open it.
if (!location.pathname.endsWith("/index.html") && (await isStranger())) await refuse();
watchUpdates(() => w.panel);
const bus = createBus("dm");
sessionExpectWrites();
sessionSetCid(bus.cid);
const win = await windowName();
const section = sessionSection("cockpit", `kestrelon_cockpit_${win}`, { merge: mergeLedgers });
const kept = sessionSection("board", LSKEY);
await kept.ready();

const repaints: (() => void)[] = [];
const desk = createDesk({
  win,
  bus,
  section,
  sheets: createSheets({ read: readCharacter }),
  board: sanitizeState(kept.value()),
  die,
  now: Date.now,
  after: (ms, fn) => {
    const timer = setTimeout(fn, ms);
    return () => clearTimeout(timer);
  },
  onChange: () => paintNext(),
});

/** A window in the background has no frames, and some of what it draws it also decides. */
const FRAMELESS_MS = 250;

let callOffPaint: (() => void) | null = null;

/** Whatever comes from the table is drawn once a frame: with six phones dragging, that is a hundred messages a second. */
function paintNext(): void {
  if (callOffPaint) return;
  const paint = () => {
    callOffPaint?.();
    callOffPaint = null;
    w.paint();
  };
  const frame = requestAnimationFrame(paint);
  const timer = setTimeout(paint, FRAMELESS_MS);
  callOffPaint = () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}

const w: Cockpit = {
  desk,
  bus,
  view: FULL_HD,
  tool: "tokens",
  panel: "fight",
  selected: null,
  hand: null,
  onTable: null,
  paint: () => {
    for (const repaint of repaints) repaint();
  },
  say: (text) => text && toast(`${text[0]!.toUpperCase()}${text.slice(1)}`),
  cover: (page) => {
    covering?.remove();
    covering = page;
    stage.hidden = page !== null;
    side.hidden = page?.classList.contains("ck-world") === true;
    if (page) root.insertBefore(page, side);
    w.paint();
  },
};

// ---------------------------------------------------------------- the page

const PANELS: readonly (readonly [Panel, string])[] = [
  ["fight", "Fight"],
  ["players", "Players"],
  ["story", "Story"],
  ["screen", "Table"],
];

let covering: HTMLElement | null = null; // what stands in the board's place

const root = $("cockpit")!;
const order = h("header", { class: "ck-order", "aria-label": "Order of the fight" });
const turn = el("div", "ck-turn");
const stage = h("main", { class: "ck-stage", "aria-label": "Board" });
const waiting = button("", null, "ck-waits");
const pane = (name: string) => h("section", { class: "ck-pane", "aria-label": name });
const panes = new Map<Panel | "ground", HTMLElement>([
  ["ground", pane("Map and grid")],
  ...PANELS.map(([id, name]) => [id, pane(name)] as const),
]);
const tabs = PANELS.map(([id, name]) => {
  const tab = button(name, () => open(id), "jw-tab");
  tab.setAttribute("aria-controls", `ck-${id}`);
  panes.get(id)!.id = `ck-${id}`;
  return tab;
});
const side = h("aside", { class: "ck-side", "aria-label": "Now" }, [
  waiting,
  ...panes.values(),
  h("nav", { class: "jw-tabs", "aria-label": "Rooms" }, tabs),
]);

/** Opens a room. On the tab of the open one, what is selected there is laid down. */
function open(panel: Panel): void {
  if (w.panel === panel) w.selected = null;
  if (w.panel === panel && panel === "players") showList(w);
  if (panel === "fight" && w.tool === "map") w.tool = "tokens";
  if (panel !== "story") w.cover(null);
  w.panel = panel;
  w.paint();
}

function showRooms(): void {
  const shown = w.panel === "fight" && w.tool === "map" ? "ground" : w.panel;
  for (const [id, host] of panes) host.hidden = id !== shown;
  for (const [i, tab] of tabs.entries()) {
    const isHere = PANELS[i]![0] === w.panel;
    tab.classList.toggle("active", isHere);
    tab.ariaCurrent = isHere ? "page" : null;
  }
}

/** Whoever has no DM's key sees why nothing is here. Never ends: nothing else starts there. */
function refuse(): Promise<never> {
  const page = $("cockpit")!;
  page.className = "";
  page.append(
    h("main", { class: "jw-pane" }, [
      h("div", { class: "jw-empty" }, [
        el("h1", null, "This is the DM's window"),
        el("p", null, "Open it with the address that Kestrelon shows the DM when it starts."),
        h("p", null, [h("a", { href: "/" }, ["To the players' page"])]),
      ]),
    ]),
  );
  $("jwBoot")?.remove();
  return new Promise(() => {});
}

function start(): void {
  root.append(order, turn, stage, side);
  const board = mountBoard(stage, w);
  /** A room that is drawn while it is open, and as it opens. */
  const room = (id: Panel | "ground", mount: (host: HTMLElement, w: Cockpit) => () => void) => {
    const host = panes.get(id)!;
    const repaint = mount(host, w);
    return () => {
      if (!host.hidden) repaint();
    };
  };
  repaints.push(
    showRooms,
    board.paint,
    mountOrder(order, turn, w),
    mountWaiting(waiting, w),
    room("ground", mountGround),
    mountFight(panes.get("fight")!, w),
    room("players", mountPlayers),
    mountStory(panes.get("story")!, w),
    room("screen", mountScreen),
  );
  const before = tabBefore();
  for (const [panel] of PANELS) if (panel === before) open(panel);
  showRooms();
  bus.on((msg, meta) => {
    const view = msg.t === "view" ? msg : msg.t === "state:full" ? msg.view : undefined;
    if (view && view.w > 100 && view.h > 100) {
      w.view = { w: view.w, h: view.h };
      w.paint();
    }
    if (msg.t === "session:updated" && !meta.local) void sessionNoteRev(msg.rev, msg.sections);
  });
  bus.onBridgeError((_type, why) => w.say(`That did not reach the table: ${why}`));
  for (const use of ["pointerdown", "keydown"]) addEventListener(use, desk.touch, { capture: true, passive: true });
  addEventListener("keydown", (key) => {
    if (key.key === "Escape" && w.hand) take(w, null);
  });
  addEventListener("pagehide", () => {
    desk.stop();
    sessionFlushNow(); // what that has written down
  });
  addEventListener("pageshow", ({ persisted }) => persisted && location.reload());
  desk.start();
  globalThis.__jwc = { w, board };
}

if (sessionOnline() && !sessionWritable()) await refuse();
start();
$("jwBoot")?.remove();
