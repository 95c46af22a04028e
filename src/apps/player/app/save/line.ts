// The link to the table, as saving sees it, and the line under the header that tells the player of it.
import { $ } from "../../../../core/elements";
import { bus } from "../app";
import { ROOMS } from "../tabs/rooms";
import { isJoined, isUnsaved, open } from "./state";

/** A link that is back within this time was never lost, ms. */
const GRACE = 3000;

let isDown = false;
let isRefused = false; // the table no longer accepts this window's key
let isFromCopy = false; // the open character came from this phone's copy
let grace: ReturnType<typeof setTimeout> | undefined;

/** Notes whether the open character had to come from this phone's copy. */
export function setOpenedOffline(on: boolean): void {
  isFromCopy = on;
  paintDeviceNote();
}

/** Whether the table has been out of reach for a while; never while alone. */
export function connectionLost(): boolean {
  return isJoined && (isDown || isRefused || isFromCopy || navigator.onLine === false);
}

/** Repaints the line that says so, and that changes are only on this phone. */
export function paintDeviceNote(): void {
  const line = $("hdrOffline");
  if (!line) return;
  const text = isJoined ? words() : "";
  if (line.textContent === text) return;
  line.hidden = !text;
  line.textContent = text;
}

function words(): string {
  const life = open();
  const isKept = !!life?.failed && isUnsaved(life) && life.kept?.dirty === true;
  const kept = " Your changes are kept on this phone.";
  if (isRefused) {
    const way = ROOMS.has("table") ? "rejoin from the Table tab" : "ask the DM for the new one";
    const refusal = `The table no longer accepts this link - ${way}`;
    return isKept ? `${refusal}.${kept}` : refusal;
  }
  if (connectionLost())
    return isKept ? `Not connected to the table - reconnecting.${kept}` : "Not connected to the table - reconnecting…";
  return isKept ? `Changes not sent yet - retrying.${kept}` : "";
}

bus.onLinkChange((state) => {
  clearTimeout(grace);
  isRefused = state === "refused";
  if (state === "up") {
    isDown = false;
    isFromCopy = false;
  } else if (state === "lost") {
    grace = setTimeout(() => {
      isDown = true;
      paintDeviceNote();
    }, GRACE);
    return;
  }
  paintDeviceNote();
});

addEventListener("online", paintDeviceNote);
addEventListener("offline", () => setTimeout(paintDeviceNote, GRACE));
