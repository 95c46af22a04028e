import { loadLate } from "../../core/late";
import { isNative } from "../../link/native/bridge";
import { hasMail } from "../../link/suite";
import { toast } from "../shared/shell";

async function load(): Promise<typeof import("./pressed")> {
  const sheets = await loadLate(() => import("./pressed"), "openSettings");
  sheets.takeLinks();
  return sheets;
}

/** They come once the page stands, so that they are there when the table that serves them no longer is; at once for a link. */
const AHEAD = 4000; // ms

export function loadAhead(): void {
  setTimeout(() => load().catch(() => {}), isNative() || hasMail("codex") ? 0 : AHEAD); // a press tries again, and says so
}

/** Opens one of those sheets, or says why it cannot. */
export function open(use: (sheets: typeof import("./pressed")) => void): void {
  load().then(use, (failure) => {
    console.error("[codex] a sheet did not load", failure);
    toast("That could not be loaded - try again once the connection is back.", { kind: "warn" });
  });
}
