// The home: what was read last, the pinned lists, and ways into the rest.

import { button, el, h } from "../../../core/elements";
import { dropDown } from "../../../core/fields";
import { shell } from "../../shared/shell";
import { type BrowseOrder, orderBrowse, refreshBrowse } from "../browse";
import type { BrowseFilters } from "../corpus";
import type { BrowseKind } from "../filters";
import { newListSheet, paintListView } from "../pins";
import { pickRandom } from "../reader";
import { failedNote, refRows, saved } from "../rows";
import { closeChapter, paintRules } from "../rules";
import { app } from "../state";
import { clearRecents, getLists, getRecents, loadLists, loadRecents, type PinList, unreadReason } from "../store";
import { CR_BANDS } from "../vocabulary";

const RECENTS_SHOWN = 12;
const NAMES_SHOWN = 4;

/** Draws the home, or the list that stands in its place. */
export function drawHome(host: HTMLElement): void {
  if (app.listView !== null) {
    paintListView(host, app.listView);
    return;
  }
  failedNote(host);
  unreadNote(host);
  host.append(recents(), lists(), browse(), random());
}

/** Says that recents and lists are there but out of reach. */
function unreadNote(host: HTMLElement): void {
  const reason = unreadReason();
  if (!reason) return;
  const again = async () => {
    await Promise.all([loadRecents(), loadLists()]);
    app.home();
  };
  const note = [el("p", "jw-alert", reason), button("Try again", () => void again())];
  host.append(h("div", { class: "jw-stack cx-failed", role: "alert" }, note));
}

function group(title: string, action: HTMLElement | null, ...content: readonly HTMLElement[]): HTMLElement {
  return h("section", { class: "cx-group" }, [
    h("div", { class: "cx-title" }, [el("h2", null, title), action]),
    ...content,
  ]);
}

function recents(): HTMLElement {
  const refs = getRecents().slice(0, RECENTS_SHOWN);
  if (!refs.length) {
    const hint = "What you open lands here, newest first. Type above to find anything in the SRD - a typo is fine.";
    return group("Recent", null, el("p", "jw-prose", hint));
  }
  const clear = async () => {
    saved(await clearRecents());
    app.home();
  };
  const rows = refRows(refs, (at) => rows[at]?.remove());
  return group(
    "Recent",
    button("Clear", () => void clear(), "quiet"),
    ...rows,
  );
}

// ---------------------------------------------------------------- lists

function listRow({ id, name, items }: PinList): HTMLElement {
  const names = items.slice(0, NAMES_SHOWN).map((item) => item.name);
  const more = items.length > NAMES_SHOWN ? "…" : "";
  const open = () => {
    app.listView = id;
    app.home();
    shell()?.pane("search")?.scrollTo({ top: 0 });
  };
  return h("button", { type: "button", class: "cx-row", onclick: open }, [
    el("b", null, name),
    el("span", "years", items.length),
    el("span", "meta", names.length ? names.join(", ") + more : "Empty - pin something to it"),
  ]);
}

function lists(): HTMLElement {
  const rows = getLists().map(listRow);
  const hint = "Pin anything you open into a named list - “Tonight’s monsters” - with the pin above the record.";
  const content = rows.length ? rows : [el("p", "jw-prose", hint)];
  return group("Your lists", button("New list", newListSheet, "quiet"), ...content);
}

// ---------------------------------------------------------------- ways in

const SHORTCUTS: readonly [label: string, tab: string, kind: BrowseKind, order: BrowseOrder][] = [
  ["Spells by level", "spells", "spell", "level"],
  ["Spells by class", "spells", "spell", "class"],
  ["Monsters by challenge", "monsters", "monster", "cr"],
  ["Items by rarity", "items", "item", "rarity"],
];

function browse(): HTMLElement {
  const ways = SHORTCUTS.map(([label, tab, kind, order]) =>
    button(label, () => {
      orderBrowse(kind, order);
      shell()?.go(tab);
      refreshBrowse(kind);
    }),
  );
  const rules = button("Rules by chapter", () => {
    closeChapter();
    shell()?.go("rules");
    paintRules();
  });
  return group("Browse", null, h("div", { class: "cx-ways" }, [...ways, rules]));
}

/** Which choice each picker shows, by its label: drawing the home anew must not change it. */
const chosen = new Map<string, number>();

/** A choice that narrows a random pick, and the button that makes it. */
function picker(
  kind: BrowseKind,
  label: string,
  any: string,
  choices: readonly { label: string; filters: BrowseFilters }[],
): HTMLElement {
  const options = [any, ...choices.map((choice) => choice.label)].map((words, at) => [at, words] as const);
  const select = dropDown(label, options, chosen.get(label), (at) => chosen.set(label, at));
  const pick = button(`Random ${kind}`, () => void pickRandom(kind, choices[select.selectedIndex - 1]?.filters ?? {}));
  return h("div", { class: "cx-pick" }, [select, pick]);
}

const BANDS = CR_BANDS.map(({ label, min, max }) => ({ label, filters: { crMin: min, crMax: max } }));
const LEVELS = Array.from({ length: 10 }, (_, level) => ({
  label: level ? `Level ${level}` : "Cantrip",
  filters: { level: [level] },
}));

const random = () =>
  group(
    "Random",
    null,
    picker("monster", "Challenge rating band", "Any challenge", BANDS),
    picker("spell", "Spell level", "Any level", LEVELS),
  );
