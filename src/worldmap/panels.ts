// What stands over and beside the map: a pin's words, its form, and the reveal groups.
import { button, el, h } from "../core/elements";
import { check, markChoice, textField } from "../core/fields";
import { clamp } from "../core/geo";
import { PIN_PIGMENTS } from "../core/palette";
import { findById } from "../core/read";
import { painted } from "../core/repaint";
import { GROUP_CAP, type MapPin, PIN_CAP, type RevealGroup, uid } from "./document";
import type { MapMount } from "./mount";
import { edit, markDirty } from "./sync";
import { isDMView, rebuildFog, requestRender, stageSize, toScr } from "./view";

const MARGIN = 4; // CSS pixels from the stage's edge

/** Sets an element, which shows already, beside a pin: at its right, at its left, or under it where the stage is narrow. */
function putBeside(m: MapMount, element: HTMLElement, pin: MapPin, away: number, up: number): void {
  const { x, y } = toScr(m, pin.x, pin.y);
  const stage = stageSize(m);
  const { offsetWidth: w, offsetHeight: h } = element;
  const hasRoom = (left: number) => left >= MARGIN && left + w <= stage.w - MARGIN;
  const side = [x + away, x - away - w].find(hasRoom);
  const hold = (at: number, length: number, room: number) =>
    clamp(at, MARGIN, Math.max(MARGIN, room - length - MARGIN));
  element.style.left = `${side ?? hold(x + away, w, stage.w)}px`;
  element.style.top = `${hold(side === undefined ? y + away : y - up, h, stage.h)}px`;
}

// ---------------------------------------------------------------- a pin's words

/** Shows a pin's name and notes beside it. The DM's own note shows only to the DM. */
export function showTip(m: MapMount, pin: MapPin): void {
  const { tip } = m.els;
  const lines = [pin.pnote, isDMView(m) && pin.note ? `DM: ${pin.note}` : ""].filter(Boolean);
  tip.replaceChildren(el("b", null, pin.name || "pin"), ...lines.map((line) => el("div", null, line)));
  tip.hidden = false;
  putBeside(m, tip, pin, 14, 10);
}

/** Hides a pin's name and notes. */
export function hideTip({ els: { tip } }: MapMount): void {
  tip.hidden = true;
}

// ---------------------------------------------------------------- a pin's form

const COLOURS = ["red", "amber", "green", "blue", "violet", "white"];

/** Opens a pin's form. Nothing changes until it is saved. */
export function openPinEdit(m: MapMount, pin: MapPin): void {
  const { pinEdit } = m.els;
  if (!pinEdit) return;
  m.editingPinId = pin.id;
  const field = (name: string, text: string, max: number) =>
    textField(name, text, null, { placeholder: name, maxlength: max, autocomplete: "off" });
  const name = field("pin name", pin.name, 60);
  const note = field("DM note (only you see it)", pin.note, 400);
  const pnote = field("note for players (shown on tap)", pin.pnote, 400);
  let { color } = pin;
  const hues = h("div", { class: "wm-hues", role: "group", "aria-label": "Colour" });
  const mark = () => markChoice(hues, PIN_PIGMENTS.indexOf(color));
  for (const [i, hue] of PIN_PIGMENTS.entries()) {
    const choice = button("", () => {
      color = hue;
      mark();
    });
    choice.ariaLabel = COLOURS[i] ?? hue;
    choice.style.setProperty("--hue", hue);
    hues.append(choice);
  }
  mark();
  const visible = check("visible to players", pin.revealed);
  const store = () => {
    const words = ({ value }: HTMLInputElement, max: number) => value.trim().slice(0, max);
    savePin(m, {
      ...(findById(m.state.pins, pin.id) ?? pin), // a merge may have moved it
      ...{ name: words(name, 60), note: words(note, 400), pnote: words(pnote, 400) },
      color,
      revealed: (visible.control as HTMLInputElement).checked,
    });
  };
  const ends = h("div", { class: "wm-ends" }, [
    button("Save", store, "active"),
    button("Delete", () => deletePin(m, pin.id), "danger"),
  ]);
  pinEdit.replaceChildren(name, note, pnote, hues, visible, ends);
  pinEdit.onkeydown = (event) => {
    if (event.key === "Enter" && event.target instanceof HTMLInputElement) store();
  };
  pinEdit.classList.add("on");
  putBeside(m, pinEdit, pin, 16, 20);
  name.focus({ preventScroll: true });
}

/** Saves a pin as the form has it; one that is gone comes back, if there is room. */
function savePin(m: MapMount, pin: MapPin): void {
  const { pins } = m.state;
  const isThere = findById(pins, pin.id) !== undefined;
  if (isThere || pins.length < PIN_CAP) {
    edit(m, { pins: isThere ? pins.map((one) => (one.id === pin.id ? pin : one)) : [...pins, pin] });
    m.blankPinId = null;
  }
  closePinEdit(m);
}

function deletePin(m: MapMount, id: string): void {
  edit(m, { pins: m.state.pins.filter((pin) => pin.id !== id) });
  closePinEdit(m);
}

/** Closes a pin's form; a pin that was just placed and was not saved goes, unless another DM has named it meanwhile. */
export function closePinEdit(m: MapMount): void {
  const { blankPinId } = m;
  m.blankPinId = null;
  m.editingPinId = null;
  m.els.pinEdit?.classList.remove("on");
  if (blankPinId && findById(m.state.pins, blankPinId)?.name === "") {
    m.state.pins = m.state.pins.filter(({ id }) => id !== blankPinId);
    markDirty(m); // a save may have sent it
  }
  requestRender(m);
}

// ---------------------------------------------------------------- reveal groups

/** Draws the reveal groups, and again whenever `m.ui.groups` is called. A name that is being typed stays. */
export function mountGroups(m: MapMount): void {
  const { groups: panel } = m.els;
  if (!panel) return;
  const name = textField("Name of the group", "", null, {
    class: "wm-gname",
    placeholder: "e.g. The north road survey",
    maxlength: 60,
    autocomplete: "off",
    spellcheck: "false",
  });
  const hint = h("p", null, [
    "Paint reveals, switch to ",
    el("b", null, "Select"),
    ', click the shapes, name the set. Later, one press = "the party bought that regional map".',
  ]);
  const heading = el("h2", null, "Reveal groups");
  const store = () => {
    if (makeGroup(m, name.value.trim())) name.value = "";
  };
  m.ui.groups = painted(panel, () => {
    const { groups, reveals } = m.state;
    const count = m.selection.size;
    const save = button(`Save ${count} selected`, store);
    save.disabled = !count;
    const sizes = new Map<string | undefined, number>();
    for (const { g } of reveals) sizes.set(g, (sizes.get(g) ?? 0) + 1);
    const rows = groups.map((group) => groupRow(m, group, sizes.get(group.id) ?? 0));
    return [heading, hint, name, save, rows.length ? h("ul", null, rows) : el("p", null, "no groups yet")];
  });
}

function groupRow(m: MapMount, group: RevealGroup, size: number): HTMLElement {
  const { id, name, on } = group;
  const title = el("b", null, name);
  title.title = name;
  const toggle = button(on ? "Revealed" : "Reveal", () => {
    const groups = m.state.groups.map((one) => (one.id === id ? { ...one, on: !one.on } : one));
    change(m, { groups });
  });
  toggle.ariaPressed = `${on}`;
  const remove = button("×", () => deleteGroup(m, id), "danger glyph");
  remove.title = "delete the group (its shapes stay revealed)";
  remove.ariaLabel = `Delete ${name}`;
  return h("li", null, [title, el("span", "num", size), toggle, remove]);
}

function change(m: MapMount, lists: Parameters<typeof edit>[1]): void {
  edit(m, lists);
  rebuildFog(m);
  requestRender(m);
  m.ui.groups();
}

/** Makes the selected shapes a group; one that was in another leaves it. False when there is no room for one. */
function makeGroup(m: MapMount, name: string): boolean {
  const { groups, reveals } = m.state;
  const { selection } = m;
  if (!selection.size || groups.length >= GROUP_CAP) return false;
  const group: RevealGroup = { id: uid("g"), name: (name || `Map ${groups.length + 1}`).slice(0, 60), on: true };
  const shapes = reveals.map((shape) => (selection.has(shape.id) ? { ...shape, g: group.id } : shape));
  m.selection = new Set();
  change(m, { groups: [...groups, group], reveals: shapes });
  return true;
}

/** Deletes a group. Its shapes stay, and count from now on. */
function deleteGroup(m: MapMount, id: string): void {
  const { groups, reveals } = m.state;
  const freed = reveals.map((shape) => {
    if (shape.g !== id) return shape;
    const { g: _, ...free } = shape;
    return free;
  });
  change(m, { groups: groups.filter((group) => group.id !== id), reveals: freed });
}
