// Putting something into the Pack by hand.
import { editionLabel, editionOf, loadItems } from "../../../catalogue/data";
import type { ItemRow } from "../../../catalogue/rows";
import { QUANTITY_MAX } from "../../../character/gear";
import { button, el, hint } from "../../../core/elements";
import { labelled, numberField, textField } from "../../../core/fields";
import { clamp } from "../../../core/geo";
import { asText } from "../../../core/read";
import { addEntry, normRarity } from "../../../gear/inventory";
import { findItems } from "../../../gear/itemsearch";
import { NOTE_MAX } from "../../../gear/stack";
import { edit } from "../app/edit";
import { closeSheet, sheet, toast } from "../app/sheets";
import { acquire, payMode, payToggle, priceWords, tellFull } from "./buy";
import { itemName, originChips } from "./itemcard";

const PAUSE = 140; // ms without a keystroke
const FIRST = 8; // rows until more are asked for

/** Opens the search of the item list. */
export function openSearch(): void {
  sheet("Add an item", (body) => {
    let items: readonly ItemRow[] | null = null; // null until the list is there
    let query = "";
    let isAll = false;
    let pause: ReturnType<typeof setTimeout> | undefined;

    const results = el("div", "ways");
    results.setAttribute("role", "status");
    const say = (text: string) => results.replaceChildren(hint(text));

    const search = () => {
      if (!items?.length) return;
      const typed = field.value.trim();
      if (typed !== query) isAll = false;
      query = typed;
      const { found, total } = findItems(items, typed);
      if (typed.length < 2) return results.replaceChildren();
      if (!found.length) return say("nothing matches");
      const twins = new Set(
        found.filter(({ name }, i) => found.findIndex((one) => one.name === name) !== i).map(({ name }) => name),
      );
      results.replaceChildren(
        ...found.slice(0, isAll ? undefined : FIRST).map((row) => wareRow(row, twins.has(row.name))),
      );
      if (isAll || found.length <= FIRST) return;
      const words =
        total > found.length ? `Show ${found.length} of ${total} matches` : `Show all ${found.length} matches`;
      const more = () => {
        isAll = true;
        search();
      };
      results.append(button(words, more, "block"));
    };

    const field = textField("search items…", "", null, {
      type: "search",
      class: "find",
      placeholder: "search items…",
      oninput: () => {
        clearTimeout(pause);
        pause = setTimeout(search, PAUSE);
      },
    });
    body.append(field, hint("Type at least two letters. Tap a result to add one to your pack."), payToggle(), results);

    say("loading the item list…");
    loadItems().then(
      (list) => {
        items = list;
        if (!list.length) return say("the item list is unavailable on this device — use a custom entry instead.");
        say(`${list.length.toLocaleString("en-US")} items ready, your content packs included.`);
        if (field.isConnected) field.focus({ preventScroll: true });
        if (field.value.trim()) search();
      },
      (failure) => say(`item list unavailable (${failure?.message ?? failure}) — use a custom entry instead.`),
    );
  });
}

/** One thing to take or to buy. Where both printings have one of its name, it says which this is. */
function wareRow(item: ItemRow, hasTwin: boolean): HTMLButtonElement {
  const add = () => {
    const isFree = !payMode() || !priceWords(item);
    const entry = acquire(item);
    if (!entry || entry === "full") return;
    closeSheet();
    if (isFree) toast(`${item.name} added`); // else it says what was paid
  };
  const made = button("", add, "way ware");
  made.ariaLabel = `Add ${item.name}`;
  const facts = [asText(item.type), normRarity(item), hasTwin && editionLabel(editionOf(item))].filter(Boolean);
  made.append(itemName(item.name, item, "b"), ...originChips(item), el("span", "hint", facts.join(" · ")));
  const price = priceWords(item);
  made.setAttribute("aria-description", [...facts, price].filter(Boolean).join(" · "));
  if (price) made.append(el("span", "price num", price));
  return made;
}

/** Opens the sheet for a thing that is in no list. */
export function customSheet(): void {
  sheet("Custom entry", (body) => {
    const name = textField("Name", "", null, { placeholder: "item name", maxlength: 120 });
    const qty = numberField("Qty", 1, null, { min: 1, max: QUANTITY_MAX });
    const weight = numberField("lb ea", 0, null, { min: 0, step: 0.1, inputmode: "decimal" });
    const note = textField("Note", "", null, { placeholder: "what it is / what it does", maxlength: NOTE_MAX });
    const add = () => {
      const named = name.value.trim().slice(0, 120);
      if (!named) return toast("name it first");
      const pounds = Number(weight.value);
      const item = Number.isFinite(pounds) && pounds > 0 ? { name: named, weight: pounds } : {};
      const count = clamp(Number.parseInt(qty.value, 10) || 1, 1, QUANTITY_MAX);
      const seed = { name: named, item, custom: true as const, note: note.value.slice(0, NOTE_MAX) };
      const isIn = edit((c) => {
        if (!addEntry(c, seed, count)) return false;
      });
      if (isIn) closeSheet();
      else tellFull();
    };
    const two = el("div", "two");
    two.append(labelled(qty), labelled(weight));
    body.append(
      labelled(name),
      two,
      labelled(note),
      button("Add to pack", add, "primary"),
      hint("Custom entries are yours alone — a DM grant of the same name never merges into one."),
    );
  });
}
