// The rules at the table without a network: one search over spells, items, monsters, feats and conditions.
import {
  foldSearch,
  loadFailed,
  loadFeats,
  loadItems,
  loadMonsters,
  loadSpells,
  showUA,
} from "../../../catalogue/data";
import { packsRevision } from "../../../catalogue/packs";
import { button, card, el, h, hint } from "../../../core/elements";
import { readKey, writeKey } from "../app/device";
import { openEntry } from "./entry";
import {
  buildSlots,
  type CompendiumCat,
  type CompendiumRows,
  type CompendiumSlot,
  conditionSlots,
  dotted,
  editionsOf,
  metaOf,
  search,
} from "./lookup";

// ---------------------------------------------------------------- the lists

type ListedCat = Exclude<CompendiumCat, "conditions">;

/** The lists of the rules catalogue. */
const LISTS: {
  [Cat in ListedCat]: {
    file: Parameters<typeof loadFailed>[0];
    noun: string;
    load: () => Promise<readonly CompendiumRows[Cat][]>;
  };
} = {
  spells: { file: "spells.json", noun: "spells", load: loadSpells },
  feats: { file: "feats.json", noun: "feats", load: loadFeats },
  items: { file: "items.json", noun: "items", load: loadItems },
  monsters: { file: "monsters.json", noun: "the bestiary", load: loadMonsters },
};

/** A category's entries, with the packs and the playtest switch that they were made under. */
interface Index {
  rev: number;
  ua: boolean;
  slots: readonly CompendiumSlot[];
}

// Shared by every compendium of the page.
const indexes = new Map<CompendiumCat, Index>();
const pending = new Map<CompendiumCat, Promise<void>>();
const failed = new Set<CompendiumCat>(); // not tried again before the player asks

async function load<Cat extends ListedCat>(cat: Cat, rev: number, ua: boolean): Promise<void> {
  const { file, load: read } = LISTS[cat];
  try {
    const list = await read();
    if (list.length || !loadFailed(file)) {
      indexes.set(cat, { rev, ua, slots: buildSlots(cat, list, ua) as readonly CompendiumSlot[] });
      return;
    }
  } catch (failure) {
    console.warn("[compendium] a list could not be read", cat, failure);
  }
  failed.add(cat);
  indexes.delete(cat);
}

/**
 * The entries of a category as far as they are there; null while they load and after that failed. `changed` is called when
 * more arrived. Only what the player does (`isAsked`) tries a failed load again.
 */
function ensure(cat: CompendiumCat, changed: () => void, isAsked: boolean): readonly CompendiumSlot[] | null {
  if (cat === "conditions") {
    const known = indexes.get(cat) ?? { rev: 0, ua: false, slots: conditionSlots() };
    indexes.set(cat, known);
    return known.slots;
  }
  const [rev, ua] = [packsRevision(), showUA()];
  const known = indexes.get(cat);
  const usable = known?.ua === ua ? known.slots : null;
  const running = pending.get(cat);
  if (running) void running.then(changed);
  else if (!usable || known?.rev !== rev) {
    if (failed.has(cat) && !isAsked) return null;
    failed.delete(cat);
    const loading = load(cat, rev, ua).finally(() => pending.delete(cat));
    pending.set(cat, loading);
    void loading.then(changed);
  }
  return usable;
}

// ---------------------------------------------------------------- the screen

type Category = CompendiumCat | "all";

const CATS: readonly (readonly [id: Category, label: string, prompt: string])[] = [
  ["all", "All", "Search spells, items, monsters, feats and conditions - by name or by what they do."],
  ["spells", "Spells", 'Type a spell name, a school or what it does ("fire", "heal", "evocation").'],
  ["items", "Items", 'Type an item name, a type or a rarity ("longsword", "potion", "legendary").'],
  ["monsters", "Monsters", 'Type a creature name or type ("goblin", "dragon", "undead", "cr 5").'],
  ["feats", "Feats", 'Type a feat name or what it gives ("alert", "origin", "spell").'],
  ["conditions", "Conditions", "Type a condition, or pick one below."],
];

const CAT_WORD: Readonly<Record<CompendiumCat, string>> = {
  conditions: "Condition",
  spells: "Spell",
  feats: "Feat",
  items: "Item",
  monsters: "Monster",
};

const ALL: readonly CompendiumCat[] = ["conditions", "spells", "feats", "items", "monsters"];
const SHOWN = 50;
const PAUSE = 120; // ms without a keystroke before a search

const storedCat = (): Category => CATS.find(([id]) => id === readKey("jwp_comp_cat"))?.[0] ?? "all";

/** The categories that a search looks through. The bestiary is large, so it waits for something to look for. */
function searched(cat: Category, query: string): readonly CompendiumCat[] {
  if (cat === "all") return query ? ALL : [];
  return cat === "monsters" && !query ? [] : [cat];
}

/** Adds the compendium to `host`. Lists are loaded when a search first needs them, the bestiary only for a typed one. */
export function mountCompendium(host: HTMLElement): HTMLElement {
  let cat = storedCat();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isLanding = false; // one repaint for all lists that land together

  const field = h("input", {
    class: "find",
    type: "search",
    "aria-label": "Search the compendium",
    placeholder: "Search…",
    enterkeyhint: "search",
    autocomplete: "off",
    autocapitalize: "off",
    spellcheck: "false",
  });
  const chips = h("div", { class: "strip", role: "group", "aria-label": "Category" });
  const status = h("p", { class: "hint", role: "status" });
  const results = el("div");
  const made = card("Compendium", field, chips, status, results);
  made.id = "compendium";

  const landed = () => {
    if (isLanding) return;
    isLanding = true;
    setTimeout(() => {
      isLanding = false;
      if (made.isConnected) run(false);
    });
  };

  const run = (isAsked: boolean) => {
    clearTimeout(timer);
    const query = foldSearch(field.value).trim();
    const found: CompendiumSlot[] = [];
    const [loading, missing]: string[][] = [[], []];
    for (const one of searched(cat, query)) {
      const slots = ensure(one, landed, isAsked);
      if (slots) found.push(...slots);
      else if (one !== "conditions") (pending.has(one) ? loading : missing)!.push(LISTS[one].noun);
    }
    const notes = [
      loading!.length && `Loading ${loading!.join(", ")}…`,
      missing!.length && `${missing!.join(", ")} did not load on this device - search again to retry.`,
    ];

    const say = (text: string | 0 | false, ...content: Node[]) => {
      status.textContent = [text, ...notes].filter(Boolean).join(" ");
      status.hidden = !status.textContent;
      results.replaceChildren(...content);
    };
    if (!query) {
      const prompt = CATS.find(([id]) => id === cat)![2];
      say(false, hint(prompt), ...(cat === "conditions" ? [listOf(found, false)] : []));
      return;
    }
    if (query.length === 1 && cat !== "conditions") {
      say(false, hint("Keep typing…"));
      return;
    }
    const hits = search(found, query);
    const count = hits.length.toLocaleString("en-US");
    if (!hits.length) say(!loading!.length && `Nothing matches "${field.value.trim()}".`);
    else if (hits.length > SHOWN) {
      say(`Showing ${SHOWN} of ${count} - keep typing to narrow it.`, listOf(hits.slice(0, SHOWN), cat === "all"));
    } else say(hits.length === 1 ? "1 match." : `${count} matches.`, listOf(hits, cat === "all"));
  };

  field.addEventListener("input", () => {
    clearTimeout(timer);
    timer = setTimeout(run, PAUSE, true);
  });
  field.addEventListener("keydown", (event) => {
    if (event.key !== "Enter") return;
    event.preventDefault();
    run(true);
    field.blur(); // so that the phone's keyboard makes room
  });

  const marks = () => {
    for (const [at, chip] of [...chips.children].entries()) chip.ariaPressed = `${CATS[at]![0] === cat}`;
  };
  chips.append(
    ...CATS.map(([id, label]) =>
      button(label, () => {
        if (id === cat) return;
        cat = id;
        writeKey("jwp_comp_cat", id); // forgotten by a device that refuses
        marks();
        run(true);
      }),
    ),
  );
  marks();
  host.append(made);
  run(true);
  return made;
}

function listOf(slots: readonly CompendiumSlot[], isMixed: boolean): HTMLElement {
  const made = el("div", "kit-hits");
  made.append(...slots.map((slot) => rowFor(slot, isMixed)));
  return made;
}

function rowFor(slot: CompendiumSlot, isMixed: boolean): HTMLElement {
  const word = CAT_WORD[slot.cat];
  const made = button("", () => openEntry(slot), "way");
  made.ariaLabel = `Open ${slot.name}, ${word.toLowerCase()}`;
  made.append(
    el("b", null, slot.name),
    el("span", "hint", editionsOf(slot)),
    el("span", "hint", dotted(isMixed && word, metaOf(slot))),
  );
  return made;
}
