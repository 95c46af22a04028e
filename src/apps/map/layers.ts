// The two layers that cover the whole app, a map on the table and the laying of its grid, and how one leads to the other. The
// tabs open them only here, and neither layer imports the other. What fails is told in a toast.
import { isNative } from "../../link/native";
import { shell, toast } from "../shared/shell";
import * as alignment from "./align";
import { ownScreen, tableScreen } from "./screen";
import * as show from "./show";
import type { MapRecord, SceneStep } from "./types";

/** Draws the tabs that show maps again, after one was changed. */
function redraw(): void {
  for (const tab of ["maps", "scenes"]) shell()?.rerender(tab);
}

/** Whether a map is on the table. Nothing may cover it then. */
export function mapShows(): boolean {
  return show.steps() > 0;
}

let hasWarned = false;

/** Over plain http no browser keeps a screen on, and a map that goes dark in the middle of a fight needs to be touched. */
function warnOfSleep(): void {
  if (hasWarned || isNative() || "wakeLock" in navigator) return;
  hasWarned = true;
  toast("This screen may sleep - set the device itself to stay on while a map shows.", { kind: "warn" });
}

/** Shows a map at true scale, in place of the one that shows; of two requests the later wins. */
export async function showMap(rec: MapRecord, scene: SceneStep | null = null): Promise<void> {
  void tableScreen();
  // A large picture may have to come from a server first.
  const waiting = setTimeout(() => toast(`Opening ${rec.name}...`, { ms: 1500 }), 400);
  const { error } = await show.openShow(rec, { scene, onExit: redraw, onAlign: (one) => void alignMap(one, true) });
  clearTimeout(waiting);
  if (!error) return warnOfSleep();
  toast(error, { kind: "warn" });
  if (!mapShows()) ownScreen();
}

/** Lays a grid over a map's picture; `thenShow` shows the map once it lies. Not while a map shows: nothing takes its place. */
export async function alignMap(rec: MapRecord, thenShow = false): Promise<void> {
  if (mapShows()) return;
  const { error } = await alignment.openAlign(rec, {
    isLate: mapShows,
    onDone: (one) => {
      redraw();
      if (thenShow) void showMap(one);
    },
    onCancel: ({ grid }) => {
      redraw();
      if (!grid.cellPx) toast("Not aligned yet. Options, then Align the grid, when you are ready.");
    },
  });
  if (error) toast(error, { kind: "warn" });
}

/** One step back in the layer that is open; false when none is. */
export function back(): boolean {
  return show.back() || alignment.back(); // a map lies above all
}

/** How many such steps there are now, for the frame. */
export function steps(): number {
  return alignment.steps() + show.steps();
}
