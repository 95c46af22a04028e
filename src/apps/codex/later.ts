import { loadLate } from "../../core/late";
import { hasMail } from "../../link/inbox";
import { isNative } from "../../link/native/bridge";
import { toast } from "../shared/shell";

async function load(): Promise<typeof import("./pressed")> {
  const sheets = await loadLate(() => import("./pressed"), "openSettings");
  sheets.takeLinks();
  return sheets;
}

/** When they come unasked where no offline copy keeps them, so that they are there when the table that serves them no longer is. */
const AHEAD = 4000; // ms

export function loadAhead(): void {
  const ahead = () => void load().catch(() => {}); // a press tries again, and says so
  if (isNative() || hasMail("codex"))
    ahead(); // a link waits to be taken
  else if (!navigator.serviceWorker) setTimeout(ahead, AHEAD);
}

/** Opens one of those sheets, or says why it cannot. */
export function open(use: (sheets: typeof import("./pressed")) => void): void {
  load().then(use, (failure) => {
    console.error("[codex] a sheet did not load", failure);
    toast("That could not be loaded - try again once the connection is back.", { kind: "warn" });
  });
}
