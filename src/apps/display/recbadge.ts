// Tells everyone at the table that the session is being recorded.
import type { Bus } from "../../core/bus/types";
import { followRecording } from "../../core/recording";

const NOTICE_MS = 8000;

const PILL =
  "position:fixed;z-index:50;top:var(--s-2);right:var(--s-2);padding:var(--s-1) var(--s-2);background:var(--qd-accent);color:var(--qd-sheet);font-family:var(--qd-operate);font-size:var(--t-meta)";
const BANNER =
  "position:fixed;z-index:50;top:40%;left:50%;transform:translate(-50%,-50%);padding:var(--s-3) var(--s-4);border:1px solid var(--qd-accent);background:var(--jw-panel);color:var(--qd-ink);font-family:var(--qd-operate);font-size:calc(2 * var(--t-ui))";

function part(tag: "span" | "div", id: string, style: string): HTMLElement {
  const el = document.createElement(tag);
  el.id = id;
  el.style.cssText = style;
  el.hidden = true;
  return el;
}

/** The table display's badge: shows in `el` that the session is being recorded, for as long as the table server says so. */
export function mount(el: HTMLElement, bus: Pick<Bus, "on" | "onReconnect">): void {
  const pill = part("span", "ccRecPill", PILL);
  const banner = part("div", "ccRecBanner", BANNER);
  const words = document.createElement("p");
  words.textContent = "This session is being recorded";
  banner.append(words);
  el.hidden = true;
  el.append(pill, banner);
  let hiding: ReturnType<typeof setTimeout> | undefined;

  followRecording(bus, ({ words: said, notice }) => {
    el.hidden = pill.hidden = !said;
    if (said) pill.textContent = said;
    else banner.hidden = true;
    if (!notice) return;
    banner.hidden = false;
    clearTimeout(hiding);
    hiding = setTimeout(() => {
      banner.hidden = true;
    }, NOTICE_MS);
  });
}
