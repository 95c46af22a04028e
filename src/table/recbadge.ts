// Tells everyone at the table that the session is being recorded.
import type { Bus } from "../core/bus/types";

const NOTICE_MS = 8000;

/** What the badge says in each state; in any other nothing is recorded. */
const WORDS = new Map<unknown, string>([
  ["recording", "● REC"],
  ["paused", "REC paused"],
]);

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

/**
 * The table display's badge: shows in `el` that the session is being recorded, for as long as the table server says so. An
 * answer to a question that was asked before the last notice counts for nothing.
 */
export function mount(el: HTMLElement, bus: Pick<Bus, "on" | "onReconnect">): void {
  const pill = part("span", "ccRecPill", PILL);
  const banner = part("div", "ccRecBanner", BANNER);
  const words = document.createElement("p");
  words.textContent = "This session is being recorded";
  banner.append(words);
  el.hidden = true;
  el.append(pill, banner);
  let notices = 0;
  let hiding: ReturnType<typeof setTimeout> | undefined;

  const show = (state: unknown) => {
    const said = WORDS.get(state);
    el.hidden = pill.hidden = said === undefined;
    if (said !== undefined) pill.textContent = said;
    else banner.hidden = true;
  };

  const flash = () => {
    banner.hidden = false;
    clearTimeout(hiding);
    hiding = setTimeout(() => {
      banner.hidden = true;
    }, NOTICE_MS);
  };

  const ask = async () => {
    const before = notices;
    try {
      const answer = await fetch("/api/recording/status", { cache: "no-store" });
      if (!answer.ok) return; // a server that records nothing
      const { state } = (await answer.json()) as { state?: unknown };
      if (notices === before) show(state);
    } catch {
      // The badge stays as it is; it is asked again when the link is back.
    }
  };

  bus.on((msg) => {
    if (msg.t !== "cc:rec") return;
    notices++;
    show(msg.state);
    if (msg.notice === true) flash();
  });
  bus.onReconnect(() => void ask());
  void ask();
}
