import { filterOf } from "../../../table/filter";
import type { Display } from "../display";

/** Both videos too, so that nothing changes when one takes over. */
const FILTERED = ["amb", "lights", "map", "vid", "vid2"];

let written = "";

/** Puts the board's brightness and saturation on the picture, where they changed. */
export function applyOutputFilter({ state, perf }: Display): void {
  const filter = filterOf(state);
  if (filter === written) return;
  written = filter;
  for (const id of FILTERED) {
    const el = document.getElementById(id);
    if (!el) continue;
    el.style.filter = filter;
    perf.layer("filterWrites");
  }
}
