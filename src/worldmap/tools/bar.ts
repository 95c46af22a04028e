// The editor's bar of tools.
import { button, el, h } from "../../core/elements";
import { markChoice } from "../../core/fields";
import { isConfirmed } from "../confirm";
import type { MapMount, MapTool } from "../mount";
import { closePinEdit, hideTip } from "../panels";
import { hideEmpty, showEmpty } from "../sync";
import { drawStatus, hasPicture, requestRender } from "../view";
import { dropPoly, hideAll, revealAll, undo } from "./shapes";

type Choice<Value> = readonly [value: Value, words: string, title: string];

const TOOLS: readonly Choice<MapTool>[] = [
  ["pan", "Pan", "drag to pan (players always pan)"],
  ["brush", "Brush", "drag to paint reveals"],
  ["rect", "Rect", "drag a revealed rectangle"],
  ["poly", "Poly", "click vertices, double-click to close"],
  ["select", "Select", "click shapes to select them for a group, or a pin to edit it"],
  ["pin", "Pin", "click to drop / edit a pin"],
];

const SIZES: readonly Choice<MapMount["brushSize"]>[] = [
  ["s", "S", "small brush"],
  ["m", "M", "medium brush"],
  ["l", "L", "large brush"],
];

/** One of several, each with its title. */
function choices<Value>(name: string, rows: readonly Choice<Value>[], now: Value, onPick: (value: Value) => void) {
  const group = h("div", { class: "seg", role: "group", "aria-label": name });
  for (const [at, [value, words, title]] of rows.entries()) {
    const pick = () => {
      markChoice(group, at);
      onPick(value);
    };
    group.append(titled(words, title, pick));
  }
  markChoice(
    group,
    rows.findIndex(([value]) => value === now),
  );
  return group;
}

function titled(words: string, title: string, onTap: (event: MouseEvent) => void, cls?: string): HTMLButtonElement {
  const made = button(words, onTap, cls);
  made.title = title;
  return made;
}

function pickTool(m: MapMount, tool: MapTool): void {
  m.tool = tool;
  if (tool !== "poly") dropPoly(m);
  if (tool !== "select" && m.selection.size) {
    m.selection = new Set();
    m.ui.groups();
  }
  closePinEdit(m);
  requestRender(m);
}

/** Fills the bar; its status line stays at its end. */
export function makeBar(m: MapMount): void {
  const { bar, status, groups, empty } = m.els;
  if (!bar || !status || !groups) return;
  const chooseMap = () => {
    if (empty.classList.contains("on") && m.state.image) hideEmpty(m);
    else showEmpty(m);
  };
  const mode = titled("Reveal", "Reveal removes fog; Hide paints it back (eraser)", () => {
    m.hideMode = !m.hideMode;
    mode.textContent = m.hideMode ? "Hide" : "Reveal";
    mode.classList.toggle("danger", m.hideMode);
    requestRender(m);
  });
  /** A change of everything takes two presses. */
  const whole = (words: string, title: string, change: (m: MapMount) => void, cls?: string) => {
    const made = titled(words, title, () => hasPicture(m) && isConfirmed(made, "Sure?") && change(m), cls);
    return made;
  };
  const showGroups = titled("Groups", 'named reveal groups — the "they bought a map" button', () => {
    showGroups.ariaPressed = `${groups.classList.toggle("on")}`;
    m.ui.groups();
  });
  const preview = titled("Player view", "see exactly what players see", () => {
    m.previewOn = !m.previewOn;
    preview.ariaPressed = `${m.previewOn}`;
    dropPoly(m);
    closePinEdit(m);
    hideTip(m);
    drawStatus(m);
  });
  for (const one of [showGroups, preview]) one.ariaPressed = "false";
  const line = () => el("i");
  bar.prepend(
    titled("Map…", "choose or change the world map image", chooseMap),
    line(),
    choices("Tool", TOOLS, m.tool, (tool) => pickTool(m, tool)),
    line(),
    choices("Brush", SIZES, m.brushSize, (size) => {
      m.brushSize = size;
      requestRender(m);
    }),
    mode,
    line(),
    titled("Undo", "undo the last change - fog, groups or pins", () => undo(m)),
    whole("Reveal all", "double-press: uncover the whole map", revealAll),
    whole("Hide all", "double-press: fog the whole map again", hideAll, "danger"),
    line(),
    showGroups,
    preview,
  );
  drawStatus(m);
}
