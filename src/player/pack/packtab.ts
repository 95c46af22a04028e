// The Pack tab: purse, load, and everything carried.
import "/styles/pack.css";
import { foldSearch } from "../../catalogue/data";
import { packsRevision, whenPacksKnown } from "../../catalogue/packs";
import { attunementCap } from "../../character/charmodel";
import type { CharacterRecord, InventoryEntry } from "../../character/types";
import { COIN_KINDS } from "../../core/coins";
import { $, button, card, el, hint, tile } from "../../core/elements";
import { check, textField } from "../../core/fields";
import { fill, keepDrawn } from "../../core/repaint";
import type { Sheet } from "../../rules/types";
import { edit } from "../app/edit";
import { sheetTab } from "../play/sheettab";
import { customSheet, openSearch } from "./additem";
import { coinCard } from "./coinsheet";
import { canGive } from "./give";
import { attunedCount, groupOf, type PackGroup } from "./inventory";
import { placesOf } from "./places";
import { type Around, entryOf, pounds, thingRow } from "./thing";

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
  const places = placesOf(c.inventory);
  const around: Around = { sheet: s, places, packs: `${packsRevision()} ${isKnown}` };
  if (filter.of !== c.id) Object.assign(filter, { of: c.id, text: "" }, folded.clear());
  if (c.inventory.length < FILTER_AT) filter.text = "";
  const things = new Map<PackGroup, InventoryEntry[]>(GROUPS.map(([group]) => [group, []]));
  for (const e of places.loose) things.get(groupOf(e))?.push(e);
  const groups = GROUPS.flatMap(([group, title]) => {
    const own = things.get(group) ?? [];
    return own.length ? [groupCard(group, title, own, around)] : [];
  });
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
  applyFilter(groups, c.inventory.length);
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

function groupCard(
  group: PackGroup,
  title: string,
  things: readonly InventoryEntry[],
  around: Around,
): HTMLDetailsElement {
  const { made, count } = groupCards.get(group) ?? newGroup(group, title);
  count.textContent = `·  ${things.length}`;
  fill(made, [made.firstElementChild as HTMLElement, ...things.flatMap((e) => branch(e, around, 0))]);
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
function branch(e: InventoryEntry, around: Around, depth: number): HTMLElement[] {
  const inside = around.places.inside(e).flatMap((one) => branch(one, around, depth + 1));
  if (!inside.length) return [thingRow(e, around)];
  if (depth >= STEPS_IN) return [thingRow(e, around), ...inside];
  const block = blocks.get(e) ?? el("div", "inside");
  blocks.set(e, block);
  fill(block, inside);
  return [thingRow(e, around), block];
}

// ---------------------------------------------------------------- finding

/** Fewer things than these are seen at a glance. */
const FILTER_AT = 8;

const filter = { of: "", text: "" }; // of which character, and what is typed

const found = hint("");
found.setAttribute("role", "status");

/** What is found is looked at above the on-screen keyboard. */
const toTop = () => {
  if (document.documentElement.classList.contains("kb-open")) find.scrollIntoView({ block: "start" });
};

const find = textField("Find in your pack", "", null, {
  type: "search",
  class: "find",
  placeholder: "Find in your pack",
  onfocus: () => setTimeout(toTop, 250), // once the keyboard has taken its place
  oninput: () => {
    filter.text = find.value;
    const pane = find.parentElement;
    if (pane)
      applyFilter([...pane.querySelectorAll<HTMLDetailsElement>(".fold")], pane.querySelectorAll(".thing").length);
  },
});

let opened: HTMLDetailsElement | null = null; // by the filter, as the only one left

/** Hides what was not asked for. Nothing is drawn again, so the keyboard stays up. */
function applyFilter(groups: readonly HTMLDetailsElement[], total: number): void {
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
      ? `${matches.length} of ${total} match`
      : `nothing in your pack matches "${filter.text.trim()}"`;
  showOnly(query && matches.length === 1 ? matches[0]! : null);
}

/** What is found alone opens, and closes again with the search. */
function showOnly(row: HTMLDetailsElement | null): void {
  if (opened === row) return;
  if (opened) opened.open = false;
  opened = row && !row.open ? row : null;
  if (opened) opened.open = true;
}
