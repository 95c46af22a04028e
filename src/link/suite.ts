// The whole-suite build: five apps as five spaces of one, each its own page.
import { APPS } from "../core/apps";
import { packageOf, type SpaceId } from "../core/settings";

/** One space. */
export interface SuiteSpace {
  id: SpaceId; // which app
  name: string; // "Kestrelon Player"
  short: string; // "Player"
  page: string; // its entry page, from the build's root
  logo: string; // its picture, likewise
  tagline: string; // one sentence
}

/** The spaces in the order of the switcher; a later one lies forward. */
export const SPACES: readonly SuiteSpace[] = [
  {
    id: "player",
    name: "Kestrelon Player",
    short: "Player",
    page: "player.html",
    logo: "icon-192.png",
    tagline: "Your character sheet, dice and spells, at the table or on your own.",
  },
  {
    id: "dm",
    name: "Kestrelon DM",
    short: "DM",
    page: "dm.html",
    logo: "apps/dm/icon-192.png",
    tagline: "Run the game: party, initiative, encounters and session prep.",
  },
  {
    id: "solo",
    name: "Kestrelon Solo",
    short: "Solo",
    page: "solo.html",
    logo: "apps/solo/icon-192.png",
    tagline: "Play adventures on your own, or write your own.",
  },
  {
    id: "map",
    name: "Kestrelon Map",
    short: "Map",
    page: "map.html",
    logo: "apps/map/icon-192.png",
    tagline: "The battle map on the table, at a true one-inch grid.",
  },
  {
    id: "codex",
    name: "Kestrelon Codex",
    short: "Codex",
    page: "codex.html",
    logo: "apps/codex/icon-192.png",
    tagline: "Every SRD rule, spell, monster and item, offline.",
  },
];

/** Package identifier of each separate app to the space that took its place. */
export const PACKAGES: Readonly<Record<string, SpaceId>> = Object.fromEntries(
  SPACES.map(({ id }) => [packageOf(id), id]),
);

/** Per-tab storage: from which side the next page slides in. Every entry page reads it first thing. */
const DIRECTION = "jw.suite.dir";

declare global {
  /** The space has drawn its first view. */
  var __jwMounted: boolean | undefined;
  /** The transition that opened this page, while it runs. */
  var __jwSwitch: ViewTransition | null | undefined;
}

/** Whether this page belongs to the whole-suite build. */
export function suiteOn(): boolean {
  return Boolean(globalThis.JW_SUITE);
}

/** A space; null for an id that names none. */
export function space(id: SpaceId): SuiteSpace;
export function space(id: string): SuiteSpace | null;
export function space(id: string): SuiteSpace | null {
  return SPACES.find((one) => one.id === id) ?? null;
}

/** The space that took over a separate app, or null. */
export function spaceOfPackage(packageId: string): SpaceId | null {
  return (Object.hasOwn(PACKAGES, packageId) && PACKAGES[packageId]) || null;
}

// ---------------------------------------------------------------- leaving for another space

/** Tells the next page from which side to slide in. */
export function markSwitch(fromId: string | undefined, toId: string): void {
  const from = SPACES.findIndex(({ id }) => id === fromId);
  const to = SPACES.findIndex(({ id }) => id === toId);
  if (from < 0 || to < 0 || from === to) return;
  try {
    sessionStorage.setItem(DIRECTION, to > from ? "fwd" : "back");
  } catch {
    // Storage refuses: the next page cross-fades instead.
  }
}

/** Where this device opened the Player last: a page that a table handed out leads back to that table. */
const PLAYER_PAGE = "jw_player_page";
const TABLE_PAGE = "./";

/** Notes that the open Player page is a table's, or the suite's own. */
export function notePlayerPage(isTables: boolean): void {
  try {
    if (isTables) localStorage.setItem(PLAYER_PAGE, TABLE_PAGE);
    else localStorage.removeItem(PLAYER_PAGE);
  } catch {
    // Storage refuses: the suite's own page opens.
  }
}

/** The page that opens a space. */
function pageOf({ id, page }: SuiteSpace): string {
  try {
    return id === "player" && localStorage.getItem(PLAYER_PAGE) === TABLE_PAGE ? TABLE_PAGE : page;
  } catch {
    return page;
  }
}

/** Opens a space in place of this page; false when there is none or the page cannot leave. */
export function go(id: string): boolean {
  const to = space(id);
  if (!to) return false;
  markSwitch(globalThis.JW_SPACE, id);
  try {
    location.assign(pageOf(to));
    return true;
  } catch {
    return false;
  }
}

/** No page opens now, this one neither: there is no network, and over plain http no offline copy. */
const isStranded = () => navigator.onLine === false && !navigator.serviceWorker;

/** A link that opens a space in place of this page. */
export function spaceLink(to: SuiteSpace, fromId: string | undefined): HTMLAnchorElement {
  const link = document.createElement("a");
  link.href = pageOf(to);
  link.setAttribute("aria-label", `Open ${to.name}`);
  link.addEventListener("click", (event) => {
    if (!isStranded()) return markSwitch(fromId, to.id);
    event.preventDefault();
    alert(`${to.name} cannot open without a connection. This page stays as it is.`);
  });
  return link;
}

// ---------------------------------------------------------------- the switcher

/** A transition stops when two elements carry one name, so the strip that is not to be seen yet goes without. */
function nameForTransition(strip: HTMLElement, isNamed: boolean): void {
  for (const element of [strip, strip.querySelector<HTMLElement>(".here")]) {
    element?.style.setProperty("view-transition-name", isNamed ? "" : "none");
  }
}

function switcherEntry(to: SuiteSpace, selfId: SpaceId): HTMLElement {
  const isHere = to.id === selfId;
  const entry = isHere ? document.createElement("span") : spaceLink(to, selfId);
  entry.className = isHere ? "jw-suite-go here" : "jw-suite-go";
  entry.dataset.space = to.id;
  if (isHere) {
    // A link that leads nowhere: only what has a role can have a name.
    entry.setAttribute("role", "link");
    entry.setAttribute("aria-disabled", "true");
    entry.setAttribute("aria-current", "page");
    entry.setAttribute("aria-label", `${to.name}, open now`);
  } else {
    entry.title = `${to.short}: ${to.tagline}`;
  }
  const logo = new Image(28, 28);
  logo.className = "jw-suite-logo";
  logo.alt = "";
  logo.decoding = "async";
  logo.src = to.logo;
  const name = document.createElement("span");
  name.className = "jw-suite-name";
  name.textContent = to.short;
  entry.append(logo, name);
  return entry;
}

/** Draws the switcher into `host`; null and nothing drawn outside the whole-suite build. */
export function mountSuite(host: HTMLElement | null | undefined, selfId: SpaceId): HTMLElement | null {
  if (!suiteOn() || !host) return null;
  const strip = document.createElement("nav");
  strip.className = "jw-suite";
  strip.setAttribute("aria-label", "Kestrelon spaces");
  for (const one of SPACES) if (one.id === selfId || APPS.includes(one.id)) strip.append(switcherEntry(one, selfId));
  host.append(strip);
  document.documentElement.classList.add("jw-suite-on");
  const standIn = document.getElementById("jwSkel");
  if (standIn && !standIn.contains(strip)) nameForTransition(strip, false);
  return strip;
}

/** Says that this page has drawn its first view: ends the switch and fires "jw-mounted". Once a page. */
export function readySignal(): void {
  if (globalThis.__jwMounted) return;
  globalThis.__jwMounted = true;
  const standIn = document.getElementById("jwSkel");
  if (standIn) {
    const strips = [...document.querySelectorAll<HTMLElement>(".jw-suite")].filter((strip) => !standIn.contains(strip));
    const takeOver = () => {
      for (const strip of strips) nameForTransition(strip, true);
      standIn.remove();
    };
    const running = globalThis.__jwSwitch;
    if (running) {
      for (const strip of strips) nameForTransition(strip, false);
      running.finished.then(takeOver, takeOver);
    } else takeOver();
  }
  document.dispatchEvent(new Event("jw-mounted", { bubbles: true }));
}
