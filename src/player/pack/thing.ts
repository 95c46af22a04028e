// One thing in the Pack: a line that opens on what can be done with it, and on its record.
import { attunementCap } from "../../character/charmodel";
import { QUANTITY_MAX } from "../../character/gear";
import type { CharacterRecord, InventoryEntry } from "../../character/types";
import { button, el, hint, row } from "../../core/elements";
import { dropDown, labelled, textField } from "../../core/fields";
import { speedNote } from "../../rules/load";
import { entryKey, isContainer, isWeightless, itemEffectText } from "../../rules/tables";
import { needsAttunement } from "../../rules/tables/items";
import type { Sheet } from "../../rules/types";
import { char } from "../app/app";
import { edit, noteOpen } from "../app/edit";
import { toast } from "../app/sheets";
import { applyArmorEquip, applyWeaponEquip } from "./equip";
import { canGive, giveSheet } from "./give";
import { attunedCount, chargesMax, groupOf, liveEntry } from "./inventory";
import { chip, itemDetail, itemName, originChips, originHint } from "./itemcard";
import type { Places } from "./places";
import { NOTE_MAX } from "./stack";
import { removeWithUndo } from "./undo";
import { chargesRow, chargesText, stillHeld, useRow } from "./use";

/** What the rows of one repaint share. */
export interface Around {
  sheet: Sheet;
  places: Places;
  facts: string; // all of it that an open row shows, to tell whether it must be drawn again
}

/** Which rows are open, by name: they stay so through repaints, and for things of the same name. */
const open = new Map<string, boolean>();

/** A weight as the Pack shows it, to one decimal. */
export const pounds = (weight: number): string => `${Math.round(weight * 10) / 10} lb`;

const weightOf = ({ item, qty }: InventoryEntry): number => (typeof item.weight === "number" ? item.weight * qty : 0);

// ---------------------------------------------------------------- the line

interface Drawn {
  node: HTMLDetailsElement;
  item: InventoryEntry["item"];
  line: string; // what the line and the entry's own part of the body were drawn from
  around: string | null; // what the body was; null while there is none
}

/** A repaint draws again only what has changed. */
const drawn = new WeakMap<InventoryEntry, Drawn>();

/** The entry of each row, for the filter. */
export const entryOf = new WeakMap<Element, InventoryEntry>();

/** The row of an entry; the same one again while nothing on it changes. */
export function thingRow(e: InventoryEntry, around: Around): HTMLDetailsElement {
  const held = around.places.inside(e).length;
  const line = JSON.stringify([{ ...e, item: null }, held]);
  const known = drawn.get(e);
  const isOpen = open.get(entryKey(e)) === true;
  if (known?.line === line && known.item === e.item && known.node.open === isOpen) {
    if (known.around === null || known.around === around.facts) return known.node;
  }

  const node = el("details", "entry thing");
  const made: Drawn = { node, item: e.item, line, around: null };
  const fill = () => {
    if (made.around !== null) return;
    made.around = around.facts;
    node.append(...bodyOf(e, around));
  };
  node.append(summaryOf(e, held));
  node.open = isOpen;
  if (isOpen) fill();
  node.addEventListener("toggle", () => {
    open.set(entryKey(e), node.open);
    if (node.open) fill();
  });
  drawn.set(e, made);
  entryOf.set(node, e);
  return node;
}

function summaryOf(e: InventoryEntry, held: number): HTMLElement {
  const words = el("span");
  words.append(itemName(e.name, e.item));
  if (e.qty > 1) words.append(el("span", "many num", `×${e.qty}`));
  const charges = chargesText(e);
  const chips = [
    ...(charges ? [chip(charges)] : []),
    ...originChips(e.item),
    ...(e.equipped ? [chip("EQUIPPED", "", "badge worn")] : []),
    ...(held && isContainer(e) ? [chip(`${held} inside`)] : []),
    ...(e.attuned ? [chip("ATTUNED", "", "badge worn")] : needsAttunement(e.item) ? [chip("attune")] : []),
  ];
  words.append(...chips.flatMap((one) => [one, " "]));
  const made = el("summary");
  made.append(words);
  return made;
}

// ---------------------------------------------------------------- what is done with it

/** Changes an entry, unless it has left the Pack since its row was drawn. */
function change(e: InventoryEntry, how: (entry: InventoryEntry, c: CharacterRecord) => void): void {
  edit((c) => {
    const entry = stillHeld(e);
    if (!entry) return false;
    how(entry, c);
  });
}

function bodyOf(e: InventoryEntry, around: Around): HTMLElement[] {
  const effect = itemEffectText(e);
  return [
    ...originHint(e.item),
    ...countRow(e, around.sheet),
    ...(groupOf(e) === "consumable" ? [useRow(e)] : wearRow(e)),
    ...(effect ? [hint(`On your sheet: ${effect}.`)] : []),
    ...(chargesMax(e) ? [chargesRow(e)] : []),
    noteField(e),
    itemDetail(e.item, e.name),
    ...placeRow(e, around.places),
    ...(isContainer(e) ? [holdsHint(e, around.places.inside(e))] : []),
    row(
      ...(canGive() ? [button("Give to…", () => give(e))] : []),
      button("Remove from pack", () => remove(e), "danger"),
    ),
  ];
}

function give(e: InventoryEntry): void {
  const entry = stillHeld(e);
  if (entry) giveSheet(entry, () => open.delete(entryKey(entry)));
}

function remove(e: InventoryEntry): void {
  const entry = stillHeld(e);
  if (entry && removeWithUndo(entry)) open.delete(entryKey(entry));
}

/** How many there are, and what they do to the load. */
function countRow(e: InventoryEntry, { load }: Sheet): HTMLElement[] {
  const fewer = button("−", () => {
    const entry = char && liveEntry(char, e);
    if (entry?.qty === 1) remove(entry);
    else change(e, (one) => (one.qty -= 1));
  });
  const more = button("+", () => change(e, (one) => (one.qty = Math.min(QUANTITY_MAX, one.qty + 1))));
  fewer.ariaLabel = `one fewer ${e.name}`;
  more.ariaLabel = `one more ${e.name}`;
  const made = el("div", "count-of");
  made.append(el("span", "hint", "Qty"), fewer, el("span", "num", e.qty), more);
  const weight = e.item.weight;
  if (typeof weight !== "number" || !weight) return [made];
  const slow = speedNote({ load }) && `, ${load.state === "over" ? "speed 5 ft" : `speed −${load.penalty} ft`}`;
  return [made, hint(`${pounds(weight)} each · you carry ${pounds(load.carried)} of ${pounds(load.cap)}${slow}`)];
}

function wearRow(e: InventoryEntry): HTMLElement[] {
  const cap = attunementCap(char);
  const count = char ? attunedCount(char) : 0;
  const warning = hint(
    `A creature can be attuned to no more than ${cap} magic items at a time. Ending an attunement takes no time; attuning to a new item takes a short rest.`,
  );
  warning.hidden = true;
  warning.setAttribute("role", "status");

  const equip = () =>
    change(e, (entry, c) => {
      entry.equipped = !entry.equipped;
      const told = applyArmorEquip(c, entry) || applyWeaponEquip(c, entry);
      if (told) toast(told);
    });
  const attune = () => {
    const held = char ? attunedCount(char) : 0;
    if (!e.attuned && held >= cap) {
      warning.hidden = false;
      toast(`already attuned to ${cap} items — drop one first`);
      return;
    }
    change(e, (entry) => {
      entry.attuned = !entry.attuned;
      toast(entry.attuned ? `attuned to ${entry.name} (${held + 1}/${cap})` : `attunement dropped: ${entry.name}`);
    });
  };
  const wear = button(e.equipped ? "Equipped" : "Equip", equip);
  const bind = button(e.attuned ? "Attuned" : "Attune", attune);
  wear.ariaPressed = `${e.equipped}`;
  bind.ariaPressed = `${e.attuned}`;
  if (!e.attuned && !e.custom && !needsAttunement(e.item)) {
    bind.disabled = true;
    bind.title = "this item does not require attunement";
  }
  return [row(wear, bind, hint(`${count}/${cap} attunement slots used`)), warning];
}

/** How long typing pauses before a note is kept, ms. */
const PAUSE = 400;

function noteField(e: InventoryEntry): HTMLElement {
  let pause: ReturnType<typeof setTimeout> | undefined;
  const isSame = noteOpen();
  const keep = () => {
    clearTimeout(pause);
    const note = field.value.slice(0, NOTE_MAX);
    edit((c) => {
      const entry = isSame() ? liveEntry(c, e) : null;
      if (!entry || entry.note === note) return false;
      entry.note = note;
    });
  };
  const field = textField("Note", e.note, keep, {
    placeholder: "where it came from, charges left…",
    maxlength: NOTE_MAX,
    oninput: () => {
      clearTimeout(pause);
      pause = setTimeout(keep, PAUSE);
    },
  });
  return labelled(field);
}

// ---------------------------------------------------------------- containers

function placeRow(e: InventoryEntry, places: Places): HTMLElement[] {
  const boxes = places.boxesFor(e);
  const holder = places.holder(e);
  if (!boxes.length && !holder) return [];
  const put = (box: InventoryEntry | null) =>
    change(e, (entry) => {
      if (box) entry.inside = entryKey(box);
      else delete entry.inside;
      toast(box ? `${entry.name} is in the ${box.name}` : `${entry.name} is out of its container`);
    });
  const chosen = boxes.find((box) => holder && entryKey(box) === entryKey(holder)) ?? null;
  const choice = dropDown<InventoryEntry | null>(
    `which container ${e.name} is in`,
    [
      [null, "not in a container"],
      ...boxes.map((box) => [box, `${box.name}${isWeightless(box) ? " (weightless inside)" : ""}`] as const),
    ],
    chosen,
    put,
  );
  const made = el("div", "put");
  made.append(el("span", "hint", "In"), choice);
  return [made];
}

function holdsHint(box: InventoryEntry, inside: readonly InventoryEntry[]): HTMLElement {
  const weight = pounds(inside.reduce((sum, e) => sum + weightOf(e), 0));
  const holds = inside.length
    ? `Holds ${inside.length} ${inside.length === 1 ? "entry" : "entries"}, ${weight}. `
    : 'Empty. Open an item and choose this in its "In" box to put it here. ';
  const counts = isWeightless(box)
    ? "Extradimensional: what is inside does not count toward your load."
    : "What is inside still counts toward your load.";
  return hint(holds + counts);
}
