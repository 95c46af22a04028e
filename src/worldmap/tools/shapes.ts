// Changes of the fog, each of them a step of Undo.
import { type MapPoint, type RevealShape, SHAPE_CAP, uid } from "../document";
import type { MapMount } from "../mount";
import { hideTip } from "../panels";
import { edit, markDirty } from "../sync";
import { drawStatus, rebuildFog, requestRender } from "../view";

const SAME_CORNER = 4; // CSS pixels: the presses of the double-click that closes a polygon

/** Whether the document has room for no further shape. */
export function isFull({ state }: MapMount): boolean {
  return state.reveals.length >= SHAPE_CAP;
}

/** Says that there is no room, until the next press on the map. */
export function refuse(m: MapMount): void {
  m.capNotice = `shape cap (${SHAPE_CAP}) reached — Hide all to start over`;
  drawStatus(m);
}

/** Shows the fog as the shapes now make it. */
function showFog(m: MapMount): void {
  rebuildFog(m);
  requestRender(m);
}

/** Adds a shape that lifts the fog, or lays it while hiding. */
export function addShape(m: MapMount, shape: RevealShape): void {
  if (isFull(m)) {
    refuse(m);
    return;
  }
  edit(m, { reveals: [...m.state.reveals, m.hideMode ? { ...shape, m: "hide" } : shape] });
  showFog(m);
}

/** Forgets the polygon that is being drawn. */
export function dropPoly(m: MapMount): void {
  if (!m.polyPts) return;
  m.polyPts = null;
  requestRender(m);
}

/** Makes a shape of the polygon that is being drawn; with fewer than three corners it goes. */
export function closePoly(m: MapMount): void {
  const pts: MapPoint[] = [...(m.polyPts ?? [])];
  dropPoly(m);
  if (pts.length < 3) return;
  const isDoubled = () => {
    const [before, last] = pts.slice(-2);
    return before && last && Math.hypot(last[0] - before[0], last[1] - before[1]) * m.view.s < SAME_CORNER;
  };
  while (isDoubled()) pts.pop();
  if (pts.length >= 3) addShape(m, { id: uid("r"), t: "poly", pts });
}

/** Uncovers the whole map. Groups keep their shapes for later; all others are in the new one. */
export function revealAll(m: MapMount): void {
  const { reveals, w, h } = m.state;
  const grouped = reveals.filter(({ g }) => g !== undefined);
  if (grouped.length >= SHAPE_CAP) {
    refuse(m);
    return;
  }
  edit(m, { reveals: [...grouped, { id: uid("r"), t: "rect", x: 0, y: 0, w, h }] });
  showFog(m);
}

/** Covers the whole map, and forgets all shapes and groups. Pins stay. */
export function hideAll(m: MapMount): void {
  edit(m, { reveals: [], groups: [] });
  m.selection = new Set();
  showFog(m);
  m.ui.groups();
}

/** Takes back the last change. */
export function undo(m: MapMount): void {
  const before = m.undoStack.pop();
  if (!before) return;
  Object.assign(m.state, before);
  m.selection = new Set();
  hideTip(m);
  showFog(m);
  m.ui.groups();
  markDirty(m);
}
