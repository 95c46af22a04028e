import { loadLate } from "../../core/late";
import { toast } from "../shared/shell";

const load = () => loadLate(() => import("./pressed"), "openSettings");

/** They come once the page stands, so that they are there when the table that serves them no longer is. */
const AHEAD = 4000; // ms

export function loadAhead(): void {
  setTimeout(() => load().catch(() => {}), AHEAD); // a press tries again, and says so
}

/** Opens one of those sheets, or says why it cannot. */
export function open(use: (sheets: typeof import("./pressed")) => void): void {
  load().then(use, (failure) => {
    console.error("[codex] a sheet did not load", failure);
    toast("That could not be loaded - try again once the connection is back.", { kind: "warn" });
  });
}
