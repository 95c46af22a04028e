// The searchable list of monsters that the Build tab and the fight both add from. Every list of the page shares one search.
import { CREATURE_TYPES } from "../../catalogue/bestiary";
import { byName } from "../../catalogue/byname";
import { crText, foldSearch } from "../../catalogue/data";
import type { MonsterRow } from "../../catalogue/rows";
import { button, el, h } from "../../core/elements";
import { type Choices, dropDown, labelled } from "../../core/fields";
import { clamp } from "../../core/geo";
import { fillList } from "../../core/longlist";
import { isNumber } from "../../core/read";
import { counted } from "../../core/words";
import { stepper } from "../shared/parts";
import { openSheet, toast } from "../shared/shell";
import { monsters } from "./data";
import { openStatblock } from "./statblock";
import { searchField } from "./ui";

/** Adds so many of a monster and answers what to tell the DM. */
export type Add = (m: MonsterRow, count: number) => string;

/** What is looked for. */
interface Search {
  words: string; // as typed
  from: number | null; // lowest challenge rating; null for any
  to: number | null;
  type: string; // "" for any
}

/** It stays as it is from one list to the next. */
const search: Search = { words: "", from: null, to: null, type: "" };

const RATINGS = [0, 0.125, 0.25, 0.5, ...Array.from({ length: 24 }, (_, at) => at + 1), 30];
const CR_CHOICES: Choices<number | null> = [[null, "Any"], ...RATINGS.map((cr) => [cr, crText(cr)] as const)];
const TYPE_CHOICES: Choices<string> = [["", "Any type"], ...CREATURE_TYPES.map((type) => [type, type] as const)];

const PAUSE = 120; // ms from the last keystroke to the search
const MOST = 20; // of a monster at each tap

const kindOf = ({ base_type, type }: MonsterRow) => base_type || type || "";

/** The monsters that fit, the nearest names first. */
export function matching(rows: readonly MonsterRow[], { words, from, to, type }: Search): MonsterRow[] {
  const isRated = ({ cr }: MonsterRow) => {
    const rating = isNumber(cr) ? cr : -1;
    return rating >= (from ?? -1) && rating <= (to ?? rating);
  };
  const fitting = rows.filter((m) => isRated(m) && foldSearch(kindOf(m)).startsWith(foldSearch(type)));
  return byName(fitting, foldSearch(words).trim(), ({ name }) => foldSearch(name));
}

/** The list with its search and filters. `verb` names what its buttons do, for screen readers. */
export function bestiary(verb: string, add: Add): HTMLElement {
  let each = 1;
  const status = h("p", { class: "hint", role: "status", text: "Opening the bestiary..." });
  const list = el("ul", "dm-beasts");

  const lineOf = (m: MonsterRow) => {
    const rating = crText(m.cr);
    const what = [`CR ${rating}`, kindOf(m), `AC ${m.ac ?? "-"}`, `HP ${m.hp ?? "-"}`].join(" · ");
    const open = button("", () => void openStatblock(m));
    open.ariaLabel = `${m.name}, challenge ${rating}. Stat block.`;
    open.append(el("b", null, m.name), el("span", "hint", what));
    const take = button("Add", () => toast(add(m, each), { kind: "ok" }), "small");
    take.ariaLabel = `${verb}: ${m.name}`;
    return h("li", { class: "line named dm-beast" }, [open, take]);
  };

  const show = async () => {
    const rows = await monsters();
    const found = matching(rows, search);
    status.textContent = !rows.length
      ? "The bestiary did not load on this device. Close this and try again."
      : found.length
        ? counted(found.length, "creature")
        : "No creature matches. Try fewer words, or widen the challenge rating.";
    status.classList.toggle("none", !found.length); // a sentence, which takes the line
    fillList(list, found, lineOf);
  };

  let timer: ReturnType<typeof setTimeout> | undefined;
  const words = searchField("Search the SRD bestiary", search.words, "goblin, dragon, wolf...", (typed) => {
    search.words = typed;
    clearTimeout(timer);
    timer = setTimeout(show, PAUSE);
  });
  const filter = <Key extends "from" | "to" | "type">(key: Key, name: string, choices: Choices<Search[Key]>) => {
    const pick = (value: Search[Key]) => {
      search[key] = value;
      void show();
    };
    return labelled(dropDown(name, choices, search[key], pick));
  };

  const number = h("b", { "aria-live": "polite", text: each });
  const step = (by: number) => () => {
    each = clamp(each + by, 1, MOST);
    number.textContent = `${each}`;
  };

  void show();
  return h("div", null, [
    h("div", { class: "dm-search" }, [
      labelled(words),
      h("div", { class: "dm-three" }, [
        filter("from", "CR from", CR_CHOICES),
        filter("to", "CR to", CR_CHOICES),
        filter("type", "Type", TYPE_CHOICES),
      ]),
    ]),
    h("div", { class: "dm-each" }, [
      status,
      el("span", null, "How many each tap"),
      stepper(["Fewer", "More"], number, step(-1), step(1)),
    ]),
    list,
  ]);
}

/** Opens a sheet with the list; it stays open for more. */
export function openBestiary(title: string, verb: string, add: Add): void {
  openSheet(title, (body) => body.append(bestiary(verb, add)), { wide: true });
}
