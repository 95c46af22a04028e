// The name by which a window of the DM is known to the others. It outlives a reload, and a window that is opened after the last
// one was closed goes on under its name, so that nobody waits for the closed one.
import { newId } from "../../core/chance";

const KEY = "kestrelon_window";
const CHANNEL = "kestrelon_windows";

/** How long an open window has to say that a name is its own, in ms. */
const CLAIM_MS = 120;

/** This window's name. A browser copies a tab with all that it keeps, so open windows are asked first. */
export async function windowName(): Promise<string> {
  let name = keptIn("sessionStorage") ?? keptIn("localStorage") ?? newId();
  if (typeof BroadcastChannel === "function") {
    const channel = new BroadcastChannel(CHANNEL);
    const isTaken = await new Promise<boolean>((settle) => {
      channel.onmessage = ({ data }) => data === `mine:${name}` && settle(true);
      channel.postMessage(`whose:${name}`);
      setTimeout(settle, CLAIM_MS, false);
    });
    if (isTaken) name = newId();
    channel.onmessage = ({ data }) => data === `whose:${name}` && channel.postMessage(`mine:${name}`);
  }
  for (const store of ["sessionStorage", "localStorage"] as const) {
    try {
      globalThis[store].setItem(KEY, name);
    } catch {
      // Without storage a reload is another window, which takes over within a minute.
    }
  }
  return name;
}

function keptIn(store: "sessionStorage" | "localStorage"): string | null {
  try {
    return globalThis[store].getItem(KEY);
  } catch {
    return null;
  }
}
