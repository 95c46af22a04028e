// The Pack tab: purse, load, and everything carried.
import "/styles/pack.css";
import { foldSearch } from "../../../catalogue/data";
import { packsRevision, whenPacksKnown } from "../../../catalogue/packs";
import { attunementCap } from "../../../character/charmodel";
import type { CharacterRecord, InventoryEntry } from "../../../character/types";
import { COIN_KINDS } from "../../../core/coins";
import { $, button, card, el, hint, tile } from "../../../core/elements";
import { check, textField } from "../../../core/fields";
import { fill, keepDrawn } from "../../../core/repaint";
import { attunedCount, groupOf, type PackGroup } from "../../../gear/inventory";
import { placesOf } from "../../../gear/places";
import type { Sheet } from "../../../rules/types";
import { char } from "../app/app";
import { edit } from "../app/edit";
import { sheetTab } from "../app/sheettab";
import { customSheet, openSearch } from "./additem";
import { coinCard } from "./coinsheet";
import { canGive } from "./give";
import { type Around, entryOf, hasRow, pounds, thingRow } from "./thing";

const tab = sheetTab({
  draw,
  nobody: "Pick a character first - tap the name at the top.",
  failed: "Pack unavailable",
  // Never under the player's fingers. A choice that was made is done with its list.
  waitsFor: "input:not([type=checkbox]), textarea, select:not([data-done])",
});

export const { refresh, invalidate } = tab;

/** Keeps the tab's pane and draws it. */
export function init(pane: HTMLElement): void {
  pane.addEventListener(
    "click",
    ({ target }) => {
      // A phone leaves the focus in a field when a button is tapped, and with it what was typed.
      const field = document.activeElement;
      const isOther = target instanceof Element && target.closest("button") !== null;
      if (isOther && field instanceof HTMLInputElement && pane.contains(field)) field.blur();
    },
    true,
  );
  pane.addEventListener(
    "change",
    ({ target }) => {
      if (target instanceof HTMLSelectElement) target.dataset.done = "";
    },
    true,
  );
  tab.init(pane);
}

const keptPurse = keepDrawn<HTMLElement>();
const keptLoad = keepDrawn<HTMLElement>();
const keptAdd = keepDrawn<HTMLElement>();

function draw(s: Sheet): HTMLElement[] {
  const c = s.char;
  askForPacks();
  if (filter.of !== c.id) Object.assign(filter, { of: c.id, text: "" }, folded.clear());
  if (c.inventory.length < FILTER_AT) filter.text = "";
  const groups = drawGroups({ sheet: s, places: placesOf(c.inventory), packs: `${packsRevision()} ${isKnown}` });
  const empty = card(
    "Nothing carried yet",
    hint(
      "Add gear with the search above, or wait for the DM to hand you something — granted items drop straight in here.",
    ),
  );
  const made = [
    keptPurse([c.id, canGive(), ...COIN_KINDS.map((kind) => c.coins[kind])], coinCard),
    keptLoad([s], () => loadCard(s, c)),
    keptAdd([], addCard),
    ...(c.inventory.length < FILTER_AT ? [] : [find, found]),
    ...(groups.length ? groups : [empty]),
  ];
  if (find.value.trim() !== filter.text.trim()) find.value = filter.text;
  return made;
}

let asked = -1; // the packs' revision for which it was asked which of them are there
let isKnown = false;

function askForPacks(): void {
  if (asked === packsRevision()) return;
  asked = packsRevision();
  isKnown = false;
  whenPacksKnown().then(
    () => {
      isKnown = true;
      tab.refresh();
    },
    () => {}, // the marks then tell only where things came from, which is true either way
  );
}

// ---------------------------------------------------------------- load

function loadCard(s: Sheet, c: CharacterRecord): HTMLElement {
  const { load } = s;
  const tiles = el("div", "tiles");
  tiles.append(
    tile(pounds(load.carried), "CARRIED"),
    tile(pounds(load.cap), "CAPACITY"),
    tile(`${attunedCount(c)}/${attunementCap(c)}`, "ATTUNED"),
  );
  const made = card("Load", tiles, hint(`Str ${s.scores.str} · ${loadWords(s)}`));
  made.classList.add("load");
  made.classList.toggle("over", load.state === "over" || load.state === "heavy");
  made.style.setProperty("--load", `${Math.min(1, load.cap ? load.carried / load.cap : 1)}`);
  if (c.edition !== "one") {
    const words = "Use variant encumbrance (2014 optional rule: speed −10 ft past 5 × Str, −20 ft past 10 × Str)";
    made.append(
      check(words, c.variantEncumbrance === true, (isOn) => {
        edit((open) => {
          open.variantEncumbrance = isOn;
        }, s);
      }),
    );
  }
  return made;
}

function loadWords({ load: { state, variant } }: Sheet): string {
  if (state === "over") return "over carrying capacity — push, drag or lift only (speed 5 ft, up to twice capacity)";
  if (!variant) return "within carrying capacity";
  if (state === "heavy")
    return "heavily encumbered (variant) — speed −20, disadvantage on Str/Dex/Con checks, attacks and saves";
  return state === "encumbered" ? "encumbered (variant) — speed −10" : "unencumbered";
}

function addCard(): HTMLElement {
  const made = card("Add", button("+ From the item list", openSearch), button("+ Custom entry", customSheet));
  made.classList.add("adding");
  return made;
}

// ---------------------------------------------------------------- what is carried

const GROUPS: readonly (readonly [PackGroup, string])[] = [
  ["magic", "Magic items"],
  ["gear", "Gear & equipment"],
  ["consumable", "Consumables"],
];

const folded = new Set<PackGroup>(); // of the character whose filter is held

/** What stays on the page while things in it come and go. */
const groupCards = new Map<PackGroup, { made: HTMLDetailsElement; count: HTMLElement }>();
const blocks = new WeakMap<InventoryEntry, HTMLElement>();

/** So many rows of a group are new on the page in one go: a tall screen of them. */
const AT_ONCE = 20;

/** One go at drawing a group. */
interface Go {
  around: Around;
  left: number; // rows that may still be made; below 0 when some had to wait
}

let latest: Around | null = null; // what was drawn last

/** Draws the groups that have anything in them. Of hundreds of things the first are there at once, the others right behind. */
function drawGroups(around: Around): HTMLDetailsElement[] {
  latest = around;
  const things = new Map<PackGroup, InventoryEntry[]>(GROUPS.map(([group]) => [group, []]));
  for (const e of around.places.loose) things.get(groupOf(e))?.push(e);
  let isWhole = true;
  const groups = GROUPS.flatMap(([group, title]) => {
    const own = things.get(group) ?? [];
    if (!own.length) return [];
    const go: Go = { around, left: AT_ONCE };
    const made = groupCard(group, title, own, go);
    isWhole &&= go.left >= 0;
    return [made];
  });
  applyFilter(groups);
  const goOn = () => latest === around && drawGroups(around);
  if (!isWhole) requestAnimationFrame(() => setTimeout(goOn));
  return groups;
}

function groupCard(group: PackGroup, title: string, things: readonly InventoryEntry[], go: Go): HTMLDetailsElement {
  const { made, count } = groupCards.get(group) ?? newGroup(group, title);
  count.textContent = `·  ${things.length}`;
  fill(made, [made.firstElementChild as HTMLElement, ...things.flatMap((e) => branch(e, go, 0))]);
  made.open = !folded.has(group);
  return made;
}

function newGroup(group: PackGroup, title: string): { made: HTMLDetailsElement; count: HTMLElement } {
  const [made, summary, heading, count] = [
    el("details", "card fold"),
    el("summary"),
    el("h3", null, `${title}  `),
    el("span", "num"),
  ];
  heading.append(count);
  summary.append(heading);
  made.append(summary);
  made.addEventListener("toggle", () => {
    if (made.open) folded.delete(group);
    else folded.add(group);
  });
  groupCards.set(group, { made, count });
  return { made, count };
}

/** So many containers within each other are set in; deeper ones stand in the same block. */
const STEPS_IN = 5;

/** A thing with all that is in it below it. */
function branch(e: InventoryEntry, go: Go, depth: number): HTMLElement[] {
  if (!hasRow(e)) go.left -= 1;
  if (go.left < 0 && !hasRow(e)) return [];
  const made = thingRow(e, go.around);
  const inside = go.around.places.inside(e).flatMap((one) => branch(one, go, depth + 1));
  if (!inside.length) return [made];
  if (depth >= STEPS_IN) return [made, ...inside];
  const block = blocks.get(e) ?? el("div", "inside");
  blocks.set(e, block);
  fill(block, inside);
  return [made, block];
}

// ---------------------------------------------------------------- finding

/** Fewer things than these are seen at a glance. */
const FILTER_AT = 8;

const filter = { of: "", text: "" }; // of which character, and what is typed

const found = hint("");
found.setAttribute("role", "status");

const bottomOf = (one: Element | null | undefined): number => one?.getBoundingClientRect().bottom ?? 0;

/** What is found is looked at with its buttons, above the on-screen keyboard and the tabs. */
const toTop = () => {
  const edge = Math.min(bottomOf(find.parentElement), globalThis.visualViewport?.height ?? Number.POSITIVE_INFINITY);
  const isHidden = () => find === document.activeElement && bottomOf(opened?.querySelector(".row")) > edge;
  if (isHidden() || document.documentElement.classList.contains("kb-open")) find.scrollIntoView({ block: "start" });
  if (isHidden()) opened?.scrollIntoView({ block: "start" });
};

const find = textField("Find in your pack", "", null, {
  type: "search",
  class: "find",
  placeholder: "Find in your pack",
  onfocus: () => setTimeout(toTop, 250), // once the keyboard has taken its place
  oninput: () => {
    filter.text = find.value;
    applyFilter([...groupCards.values()].flatMap(({ made }) => (made.isConnected ? [made] : [])));
  },
  onkeydown: (event: KeyboardEvent) => {
    if (event.key !== "Enter" || event.isComposing || !filter.text.trim()) return;
    event.preventDefault(); // it would press the button that it goes to
    goToFound();
  },
});

/** Goes on to what is done with the thing found, else to the first one; an on-screen keyboard makes room. */
function goToFound(): void {
  const rows = find.parentElement?.querySelectorAll<HTMLElement>(".thing:not([hidden]) > summary") ?? [];
  (opened?.querySelector<HTMLElement>(".row > button:enabled") ?? rows[0])?.focus();
}

let opened: HTMLDetailsElement | null = null; // by the filter, as the one looked for

/** Hides what was not asked for. Nothing is drawn again, so the keyboard stays up. */
function applyFilter(groups: readonly HTMLDetailsElement[]): void {
  const query = foldSearch(filter.text).trim();
  $("pane-inventory")?.classList.toggle("finding", query !== "");
  const matches: HTMLDetailsElement[] = [];
  for (const group of groups) {
    let isShown = false;
    for (const row of group.querySelectorAll<HTMLDetailsElement>(".thing")) {
      const { name = "", note = "" } = entryOf.get(row) ?? {};
      const isMatch = !query || foldSearch(name).includes(query) || foldSearch(note).includes(query);
      row.hidden = !isMatch;
      isShown ||= isMatch;
      if (isMatch) matches.push(row);
    }
    for (const block of group.querySelectorAll<HTMLElement>(".inside"))
      block.hidden = !block.querySelector(".thing:not([hidden])");
    group.hidden = !isShown;
    if (query && isShown) group.open = true;
  }
  found.textContent = !query
    ? ""
    : matches.length
      ? `${matches.length} of ${char?.inventory.length} match`
      : `nothing in your pack matches "${filter.text.trim()}"`;
  showOnly(query ? meant(matches, query) : null);
}

/** Among more than these a player looks for another letter, not for a row. */
const FEW = 8;

/** The row that is looked for: the only one found, or the only one of a few whose name begins so. */
function meant(matches: readonly HTMLDetailsElement[], query: string): HTMLDetailsElement | null {
  if (matches.length === 1) return matches[0]!;
  const begun = matches.filter((row) => foldSearch(entryOf.get(row)?.name ?? "").startsWith(query));
  return begun.length === 1 && matches.length <= FEW ? begun[0]! : null;
}

/** What was looked for opens, and closes again with the search. */
function showOnly(row: HTMLDetailsElement | null): void {
  if (opened === row) return;
  if (opened) opened.open = false;
  opened = row && !row.open ? row : null;
  if (!opened) return;
  opened.addEventListener("toggle", toTop, { once: true }); // once it is drawn
  opened.open = true;
}
