// The Story tab: what the DM shares of the campaign, as the table server gives it. The last view stays on the device, for a
// phone that loses the table.
import { isRecord } from "../../../character/values";
import type { SharedView } from "../../../core/bus/answers";
import { ask } from "../../../core/bus/ask";
import type { Bus } from "../../../core/bus/types";
import { $, h, hint } from "../../../core/elements";
import { markChoice, oneOf } from "../../../core/fields";
import { type Drawn, keepDrawn, painted, type Repaint } from "../../../core/repaint";
import { playerMode } from "../app/app";
import { readKey, writeKey } from "../app/device";
import { drawSearch, forget } from "./search";
import { anchorOf, itemsOf, listsOf, SECTIONS, type SectionId, sectionOf } from "./sections";

/** The device's copy of the last view. */
interface StoryCache {
  v: 1;
  campaign: { id: string; name: string };
  rev: unknown;
  received: string; // when, as ISO 8601 text
  view: SharedView;
}

const CACHE_KEY = "jwp_campaign_view";

/** Phones ask one after the other, not all at once. */
const SPREAD = 700; // ms

/** Whether this page has a DM's table to ask. */
const isAllowed = () => playerMode() === "hosted" && !globalThis.JW_WEB_PLAYER;

// ---------------------------------------------------------------- state

let tab: { pane: HTMLElement; repaint: Repaint } | null = null; // once it has been opened
let cache: StoryCache | null = null;
let isLive = false; // the last answer was good, and the link stands
let shown: SectionId = "recaps";
let chosen: SectionId = "recaps"; // what the player picked, also while there is nothing in it
const places = new Map<SectionId, number>(); // how far down each section was read, in pixels
let isBooted = false;

function readCache(): StoryCache | null {
  try {
    const stored: unknown = JSON.parse(readKey(CACHE_KEY) ?? "null");
    const isSound = isRecord(stored) && stored.v === 1 && isRecord(stored.view) && isRecord(stored.campaign);
    return isSound ? (stored as unknown as StoryCache) : null;
  } catch {
    return null; // damaged: the next answer replaces it
  }
}

const paint = () => tab?.repaint();

/** Forgets what was found and read in a campaign, as another one is on. */
function forgetCampaign(): void {
  forget();
  places.clear();
}

// ---------------------------------------------------------------- loading

let isLoading = false;
let isWanted = false; // once more, when the running one is over
let expected: string | null = null; // the campaign that the DM switched to
let isRepeat = false; // the running request repeats one whose answer left before the switch

async function load(): Promise<void> {
  if (isLoading) {
    isWanted = true;
    return;
  }
  isLoading = true;
  const view = await readView();
  if (!view) {
    isLive = false;
    isRepeat = false;
  } else if (expected && view.campaign.id !== expected && !isRepeat) {
    isRepeat = true;
    isWanted = true;
  } else {
    expected = null;
    isRepeat = false;
    isLive = true;
    const { id, name = "" } = view.campaign;
    if (cache && cache.campaign.id !== id) forgetCampaign();
    const isSame = cache && JSON.stringify(cache.view) === JSON.stringify(view); // then nothing is drawn again
    const received = new Date().toISOString();
    cache = { v: 1, campaign: { id, name }, rev: view.rev, received, view: isSame ? cache!.view : view };
    writeKey(CACHE_KEY, JSON.stringify(cache)); // a full device keeps it for the page
  }
  isLoading = false;
  paint();
  if (isWanted) {
    isWanted = false;
    void load();
  }
}

/** What the DM shares; null when it could not be read, which the status line tells. */
async function readView(): Promise<SharedView | null> {
  const answer = await ask<SharedView>("/api/campaign/shared");
  const view: unknown = answer.ok && answer.said;
  const isView = isRecord(view) && isRecord(view.campaign) && typeof view.campaign.id === "string";
  return isView ? (view as unknown as SharedView) : null;
}

/** Shows the tab's button and follows the campaign; once a page, and only at a DM's table. */
export function boot(bus: Pick<Bus, "on" | "onReconnect" | "onLinkChange">): void {
  if (isBooted || !isAllowed()) return;
  isBooted = true;
  const opener = document.querySelector<HTMLElement>('#tabs > [data-tab="campaign"]');
  if (opener) opener.hidden = false;
  cache = readCache();
  bus.on((msg) => {
    if (msg.t !== "cc:shared") return;
    if (typeof msg.campaign === "string" && msg.campaign) {
      expected = msg.campaign;
      if (cache && cache.campaign.id !== expected) {
        cache = null;
        writeKey(CACHE_KEY, null);
        forgetCampaign();
        paint();
      }
    }
    setTimeout(() => void load(), Math.floor(Math.random() * SPREAD));
  });
  bus.onReconnect(() => {
    expected = null;
    void load();
  });
  bus.onLinkChange((state) => {
    if (state !== "lost" && state !== "refused") return;
    isLive = false;
    paint();
  });
  void load();
}

// ---------------------------------------------------------------- the tab

/** A time in the device's own way. */
function timeWords(iso: string, withDay: boolean): string {
  const at = new Date(iso);
  if (Number.isNaN(at.getTime())) return "";
  try {
    return at.toLocaleString([], { hour: "numeric", minute: "2-digit", ...(withDay && { weekday: "short" }) });
  } catch {
    return iso.slice(11, 16);
  }
}

function statusText(): string {
  if (!cache) return "Can't reach the DM's table. Shared notes appear here once you are connected.";
  if (!isLive) return `Offline - showing what the DM shared, received ${timeWords(cache.received, true)}`;
  const isEmpty = Object.values(listsOf(cache.view)).every((list) => !list.length);
  if (isEmpty) return "Nothing shared yet. The DM chooses what appears here.";
  return `Updated ${timeWords(cache.received, false)}`;
}

/** Opens a section where it was left; the one on show goes back to its top. */
function show(section: SectionId): void {
  if (tab) places.set(shown, section === shown ? 0 : tab.pane.scrollTop);
  chosen = section;
  shown = section;
  paint();
  afterPaint(() => {
    if (tab) tab.pane.scrollTop = places.get(section) ?? 0;
  });
}

/** Runs after the repaint that was just asked for. */
const afterPaint = (then: () => void) => queueMicrotask(then);

/** Opens what the player chose. For a search that has found nothing yet the keyboard comes along. */
function choose(section: SectionId): void {
  show(section);
  if (!isLive) void load(); // one lost answer leaves the tab offline, though the table may be there
  afterPaint(() => {
    if (!tab?.pane.querySelector(".ways")) $("storyQuery")?.focus({ preventScroll: true });
  });
}

/** Goes to an item: its section opens, and its card stands at the top. */
function jump(id: string): void {
  const section = cache && sectionOf(itemsOf(cache.view).get(id));
  if (section) goTo(section, id);
}

function goTo(section: SectionId, id: string): void {
  show(section);
  afterPaint(() => {
    const card = $(anchorOf(id));
    if (card instanceof HTMLDetailsElement) card.open = true;
    card?.scrollIntoView({ block: "start" });
  });
}

const keptChips = keepDrawn<HTMLElement>(); // a small phone has no room for all six, and the player scrolled there
/** The sections as they were left, with what was opened there, until the DM shares something else. */
const keptSections = new Map(SECTIONS.map(({ id }) => [id, keepDrawn<HTMLElement[]>()]));

function draw(): Drawn {
  const status = h("p", { class: "hint", role: "status", text: statusText() });
  if (!cache) return [status];
  const { view } = cache;
  const lists = listsOf(view);
  const open = SECTIONS.filter(({ id }) => id === "search" || lists[id].length);
  const has = (id: SectionId) => open.some((one) => one.id === id);
  if (has(chosen)) shown = chosen;
  else if (!has(shown) || shown === "search") shown = open[0]!.id;

  const ids = open.map(({ id }) => id);
  const chips = keptChips([ids.join()], () => {
    const made = oneOf<SectionId>(
      "Sections",
      open.map(({ id, title }) => [id, title] as const),
      null,
      choose,
    );
    made.className = "strip";
    return made;
  });
  const at = ids.indexOf(shown);
  markChoice(chips, at);
  afterPaint(() => {
    // Only the row moves: the player may be reading far down.
    const chip = chips.children[at] as HTMLElement;
    chips.scrollLeft = chip.offsetLeft - (chips.clientWidth - chip.offsetWidth) / 2;
  });
  const section = SECTIONS.find(({ id }) => id === shown)!;
  const content =
    section.id === "search"
      ? drawSearch({ isLive: () => isLive, repaint: paint, openItem: jump, openRecap })
      : keptSections.get(shown)!([view], () => section.draw(view, jump));
  return [status, chips, ...(content.length ? content : [hint("Nothing here yet.")])];
}

/** Goes to a recap. Several may tell of one session, and one may name none. */
function openRecap({ id, session }: { id?: string; session?: string }): void {
  const recaps = cache ? listsOf(cache.view).recaps : [];
  const recap = recaps.find((one) => one.id === id) ?? recaps.find((one) => session && one.session === session);
  if (recap) goTo("recaps", recap.id);
}

/** Mounts the tab. Away from a table it says that it needs one. */
export function init(pane: HTMLElement): void {
  if (!isAllowed()) {
    pane.append(hint("The Story tab needs a DM's table."));
    return;
  }
  pane.classList.add("story");
  cache ??= readCache();
  tab = { pane, repaint: painted(pane, draw) };
  void load();
}

/** Draws and asks the table server again. */
export function refresh(): void {
  if (!isAllowed()) return;
  paint();
  void load();
}

/** Draws only. */
export function invalidate(): void {
  paint();
}
