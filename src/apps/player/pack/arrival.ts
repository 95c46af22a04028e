// Telling the player that something came or went: in passing, among the handouts, and in a banner over the open tab, which
// makes room for it, so that a tap meant for the tab still lands there.
import "/styles/pack.css";
import { $, el } from "../../../core/elements";
import { type Repaint, soon } from "../../../core/repaint";
import { hooks } from "../app/hooks";
import { toast } from "../app/sheets";

export interface Arrival {
  text: string;
  note: string; // of whoever gave it; may be empty
  isTaken: boolean;
}

const SHOWN = 5200; // ms
const GAP = 10; // px
const GONE = 5900; // ms, once it has faded

/** Shows one arrival. */
export function showArrival({ text, note, isTaken }: Arrival): void {
  toast(text);
  try {
    hooks.inboxGrant?.(text, note);
  } catch (failure) {
    console.error("[player] an arrival is not among the handouts", failure); // the banner still tells of it
  }
  const banner = el("button", isTaken ? "arrival taken" : "arrival");
  banner.type = "button";
  banner.append(el("b", null, text));
  if (note) banner.append(el("span", null, note));
  const panes = $("panes") ?? document.body;
  makeRoom ??= soon(giveRoom, { host: panes }); // not while a finger is down: its tap would land elsewhere
  const remove = () => {
    banner.remove();
    makeRoom?.();
  };
  banner.addEventListener("click", remove);
  banner.style.top = `${roomIn(panes) + GAP}px`; // below any other
  panes.append(banner);
  makeRoom();
  setTimeout(() => {
    banner.classList.add("leaving");
    makeRoom?.();
  }, SHOWN);
  setTimeout(remove, GONE);
}

let makeRoom: Repaint | null = null;

/** How far the banners on show reach down, wherever they are on their way. */
function roomIn(panes: HTMLElement): number {
  const shown = [...panes.querySelectorAll<HTMLElement>(":scope > .arrival:not(.leaving)")];
  return Math.max(0, ...shown.map((banner) => banner.offsetTop + banner.offsetHeight));
}

/** Has the tabs begin below the banners on show. */
function giveRoom(): void {
  const panes = $("panes");
  if (!panes) return;
  const room = roomIn(panes);
  panes.classList.toggle("arriving", room > 0);
  if (room) panes.style.setProperty("--arriving", `${room}px`);
  else panes.style.removeProperty("--arriving");
}
