// One thing in the Pack: a line that opens on what can be done with it, and on its record.
import { attunementCap } from "../../../character/charmodel";
import { QUANTITY_MAX } from "../../../character/gear";
import type { CharacterRecord, InventoryEntry } from "../../../character/types";
import { button, el, hint, row } from "../../../core/elements";
import { dropDown, labelled, textArea } from "../../../core/fields";
import { fill, keepDrawn } from "../../../core/repaint";
import { counted } from "../../../core/words";
import { applyArmorEquip, applyWeaponEquip, putInside } from "../../../gear/equip";
import { attunedCount, chargesMax, groupOf, liveEntry } from "../../../gear/inventory";
import type { Places } from "../../../gear/places";
import { NOTE_MAX } from "../../../gear/stack";
import { speedNote } from "../../../rules/load";
import { entryKey, isContainer, isWeightless, itemEffectText } from "../../../rules/tables";
import { needsAttunement } from "../../../rules/tables/items";
import type { Sheet } from "../../../rules/types";
import { char } from "../app/app";
import { edit, noteOpen } from "../app/edit";
import { toast } from "../app/sheets";
import { canGive, giveSheet } from "./give";
import { chip, itemDetail, itemName, originChips, originHint } from "./itemcard";
import { removeWithUndo } from "./undo";
import { chargesRow, chargesText, stillHeld, useRow } from "./use";

/** What the rows of one repaint share. */
export interface Around {
  sheet: Sheet;
  places: Places;
  packs: string; // changes when it may be known anew which content packs are there
}

/** Which rows are open, by name: they stay so through repaints, and for things of the same name. */
const open = new Map<string, boolean>();

/** A weight as the Pack shows it, to one decimal; an arrow's to two. */
export const pounds = (weight: number): string => {
  const part = weight < 0.1 ? 100 : 10;
  return `${Math.round(weight * part) / part} lb`;
};

const weightOf = ({ item, qty }: InventoryEntry): number => (typeof item.weight === "number" ? item.weight * qty : 0);

// ---------------------------------------------------------------- the line

/** A thing on the page. A repaint draws only those parts again that say something else now. */
interface Row {
  node: HTMLDetailsElement;
  around: Around; // as last drawn, for when it opens
  summary: HTMLElement;
  line: ReturnType<typeof keepDrawn<HTMLElement>>; // in the summary
  count?: ReturnType<typeof countRow>; // once it has been open
  wear?: ReturnType<typeof wearRow>;
  parts: Map<string, ReturnType<typeof keepDrawn<HTMLElement[]>>>;
}

const rows = new WeakMap<InventoryEntry, Row>();

/** The entry of each row, for the filter. */
export const entryOf = new WeakMap<Element, InventoryEntry>();

function newRow(e: InventoryEntry, around: Around): Row {
  const node = el("details", "entry thing");
  const summary = el("summary");
  const made: Row = { node, around, summary, line: keepDrawn(), parts: new Map() };
  node.append(summary);
  node.addEventListener("toggle", () => {
    open.set(entryKey(e), node.open);
    if (node.open) drawRow(e, made);
  });
  rows.set(e, made);
  entryOf.set(node, e);
  return made;
}

/** Whether an entry was drawn before, which makes its row cheap. */
export const hasRow = (e: InventoryEntry): boolean => rows.has(e);

/** The row of an entry, as it is now. */
export function thingRow(e: InventoryEntry, around: Around): HTMLDetailsElement {
  const made = rows.get(e) ?? newRow(e, around);
  made.around = around;
  const isOpen = open.get(entryKey(e)) === true;
  if (made.node.open !== isOpen) made.node.open = isOpen;
  drawRow(e, made);
  return made.node;
}

function drawRow(e: InventoryEntry, made: Row): void {
  const { node, around, summary, line } = made;
  const held = around.places.inside(e).length;
  const facts = [e.name, e.item, e.qty, e.chargesUsed, e.equipped, e.attuned, held, around.packs];
  const words = line(facts, () => lineOf(e, held));
  if (summary.firstChild !== words) summary.replaceChildren(words);
  if (node.open) fill(node, [summary, ...bodyOf(e, made)]);
}

function lineOf(e: InventoryEntry, held: number): HTMLElement {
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
  return words;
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

/** What an open row shows: each part is drawn again when what it is drawn from has changed. */
function bodyOf(e: InventoryEntry, made: Row): HTMLElement[] {
  const { around, parts } = made;
  const { places, packs, sheet } = around;
  made.count ??= countRow(e);
  made.wear ??= wearRow(e);
  const { item } = e;
  const part = (name: string, from: readonly unknown[], draw: () => HTMLElement[]) => {
    const kept = parts.get(name) ?? keepDrawn<HTMLElement[]>();
    parts.set(name, kept);
    return kept(from, draw);
  };
  const effect = itemEffectText(e);
  const boxes = places.boxesFor(e).map(entryKey).join("\n");
  const holds = isContainer(e) ? holdsWords(e, places.inside(e)) : "";
  return [
    ...part("origin", [item, packs], () => originHint(item)),
    ...made.count.show(sheet),
    ...(groupOf(e) === "consumable" ? part("use", [item], () => [useRow(e)]) : made.wear.show()),
    ...part("effect", [effect], () => (effect ? [hint(`On your sheet: ${effect}.`)] : [])),
    ...part("charges", [item, e.chargesUsed], () => (chargesMax(e) ? [chargesRow(e)] : [])),
    ...part("note", [e.note], () => [noteField(e)]),
    ...part("record", [item, packs], () => [itemDetail(item, e.name)]),
    ...part("place", [boxes, places.holder(e)], () => placeRow(e, places)),
    ...part("holds", [holds], () => (holds ? [hint(holds)] : [])),
    ...part("ways", [canGive()], () => [
      row(
        ...(canGive() ? [button("Give to…", () => give(e))] : []),
        button("Remove from pack", () => remove(e), "danger"),
      ),
    ]),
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

/** How many there are, and what they do to the load. Its buttons stay, since they are tapped many times in a row. */
function countRow(e: InventoryEntry): { show: (s: Sheet) => HTMLElement[] } {
  const fewer = button("−", () => {
    const entry = char && liveEntry(char, e);
    if (entry?.qty === 1) remove(entry);
    else change(e, (one) => (one.qty -= 1));
  });
  const more = button("+", () => change(e, (one) => (one.qty = Math.min(QUANTITY_MAX, one.qty + 1))));
  fewer.ariaLabel = `one fewer ${e.name}`;
  more.ariaLabel = `one more ${e.name}`;
  const [made, count, carried] = [el("div", "count-of"), el("span", "num"), hint("")];
  made.append(el("span", "hint", "Qty"), fewer, count, more);
  return {
    show: ({ load }) => {
      count.textContent = `${e.qty}`;
      const { weight } = e.item;
      if (typeof weight !== "number" || !weight) return [made];
      const slow = speedNote({ load }) && `, ${load.state === "over" ? "speed 5 ft" : `speed −${load.penalty} ft`}`;
      carried.textContent = `${pounds(weight)} each · you carry ${pounds(load.carried)} of ${pounds(load.cap)}${slow}`;
      return [made, carried];
    },
  };
}

/** Wearing and attuning. Its buttons stay too: one tap puts a thing on, the next takes it off. */
function wearRow(e: InventoryEntry): { show: () => HTMLElement[] } {
  const warning = hint("");
  warning.hidden = true;
  warning.setAttribute("role", "status");

  const equip = () =>
    change(e, (entry, c) => {
      entry.equipped = !entry.equipped;
      const told = applyArmorEquip(c, entry) || applyWeaponEquip(c, entry);
      if (told) toast(told);
    });
  const attune = () => {
    const [held, cap] = [char ? attunedCount(char) : 0, attunementCap(char)];
    if (!e.attuned && held >= cap) {
      warning.textContent = `A creature can be attuned to no more than ${cap} magic items at a time. Ending an attunement takes no time; attuning to a new item takes a short rest.`;
      warning.hidden = false;
      toast(`already attuned to ${cap} items — drop one first`);
      return;
    }
    change(e, (entry) => {
      entry.attuned = !entry.attuned;
      toast(entry.attuned ? `attuned to ${entry.name} (${held + 1}/${cap})` : `attunement dropped: ${entry.name}`);
    });
  };
  const [wear, bind, slots] = [button("", equip), button("", attune), hint("")];
  const made = [row(wear, bind, slots), warning];
  return {
    show: () => {
      const [held, cap] = [char ? attunedCount(char) : 0, attunementCap(char)];
      const isBound = e.attuned || e.custom === true || needsAttunement(e.item);
      wear.textContent = e.equipped ? "Equipped" : "Equip";
      bind.textContent = e.attuned ? "Attuned" : "Attune";
      wear.ariaPressed = `${e.equipped}`;
      bind.ariaPressed = `${e.attuned}`;
      bind.disabled = !isBound;
      bind.title = isBound ? "" : "this item does not require attunement";
      slots.textContent = `${held}/${cap} attunement slots used`;
      warning.hidden ||= held < cap;
      return made;
    },
  };
}

/** How long typing pauses before a note is kept, ms. */
const PAUSE = 400;

/** Letters that a phone shows beside each other. */
const LINE = 36;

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
  const field = textArea("Note", e.note, keep, {
    rows: 1 + Math.floor(e.note.length / LINE), // where it does not grow by itself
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
    change(e, (entry, c) => {
      const isOff = putInside(c, entry, box);
      const off = isOff ? ", and you no longer wear it" : "";
      toast(box ? `${entry.name} is in the ${box.name}${off}` : `${entry.name} is out of its container`);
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

function holdsWords(box: InventoryEntry, inside: readonly InventoryEntry[]): string {
  const weight = pounds(inside.reduce((sum, e) => sum + weightOf(e), 0));
  const holds = inside.length
    ? `Holds ${counted(inside.length, "entry", "entries")}, ${weight}. `
    : 'Empty. Open an item and choose this in its "In" box to put it here. ';
  const counts = isWeightless(box)
    ? "Extradimensional: what is inside does not count toward your load."
    : "What is inside still counts toward your load.";
  return holds + counts;
}
