// Where this phone's requests stand, one line each.
import { button, el, h } from "../../../../core/elements";
import { type ActRecord, isUnanswered, requests, retry, withdraw } from "../act";
import type { News } from "../news";

/** Lines that stand open; older ones fold. */
const SHOWN = 3;

const clock = (at: number) => {
  const time = new Date(at);
  return [time.getHours(), time.getMinutes()].map((n) => `${n}`.padStart(2, "0")).join(":");
};

function line(r: ActRecord): HTMLElement {
  const isOpen = isUnanswered(r) && !r.cancelling;
  return h("li", null, [
    el("span", "num", clock(r.at)),
    el("span", null, r.text),
    isOpen && r.stale && button("Try again", () => retry(r), "small"),
    isOpen && button("Cancel", () => withdraw(r), "small quiet"),
  ]);
}

/** What came to the character meanwhile. */
export const newsLines = (news: readonly News[]): HTMLElement =>
  h(
    "ul",
    { class: "acts" },
    news.map(({ at, text }) => h("li", null, [el("span", "num", clock(at)), el("span", null, text)])),
  );

const list = (of: readonly ActRecord[]) => h("ul", { class: "acts" }, of.map(line));

let isEarlierOpen = false;

/** The lines, newest first. */
export function statusLines(): HTMLElement[] {
  const recent = requests.filter(({ old }) => !old).slice(-SHOWN);
  const earlier = requests.filter((one) => !recent.includes(one)).reverse();
  const made: HTMLElement[] = recent.length ? [list(recent.reverse())] : [];
  if (earlier.length) {
    const fold = h("details", { class: "fold" }, [el("summary", null, `Earlier (${earlier.length})`), list(earlier)]);
    fold.open = isEarlierOpen;
    fold.addEventListener("toggle", () => {
      isEarlierOpen = fold.open;
    });
    made.push(fold);
  }
  return made;
}
