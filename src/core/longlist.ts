// Lists of hundreds of lines, drawn as they are scrolled to.
import { h } from "./elements";

const CHUNK = 40;

/** How far below the visible part a list is drawn ahead. */
const AHEAD = "600px";

/** A list as it stands. */
interface Filled {
  drawn: number; // items that have their element
  watch: IntersectionObserver | null; // while more are to come
}

const lists = new WeakMap<HTMLElement, Filled>();

/** The element around a list that scrolls; null for the page itself. */
function scrollerOf(host: HTMLElement): Element | null {
  for (let at: Element | null = host; at && at !== document.body; at = at.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(at).overflowY)) return at;
  }
  return null;
}

/**
 * Fills an element of the page with a long list, 40 items at a time, the next ones as the reader comes near. Filled again, it
 * holds at least as much as was read, so that the reader keeps the place; `least` is how much must be there at once.
 */
export function fillList<Item>(
  host: HTMLElement,
  items: readonly Item[],
  draw: (item: Item) => HTMLElement,
  least = CHUNK,
): void {
  const before = lists.get(host);
  before?.watch?.disconnect();
  const list: Filled = { drawn: 0, watch: null };
  lists.set(host, list);

  const end = h("i", { class: "list-end", "aria-hidden": "true" });
  const next = (count: number) => {
    end.remove();
    host.append(...items.slice(list.drawn, list.drawn + count).map(draw));
    list.drawn = Math.min(items.length, list.drawn + count);
    if (list.drawn < items.length) host.append(end);
  };
  host.replaceChildren();
  next(globalThis.IntersectionObserver ? Math.max(CHUNK, least, before?.drawn ?? 0) : items.length);
  if (list.drawn >= items.length) return;

  const watch = new IntersectionObserver(
    (seen) => {
      if (!seen.some(({ isIntersecting }) => isIntersecting)) return;
      watch.unobserve(end);
      next(CHUNK);
      if (list.drawn < items.length) watch.observe(end);
    },
    // The margin counts only when the root is what scrolls, not the window.
    { root: scrollerOf(host), rootMargin: `${AHEAD} 0px` },
  );
  list.watch = watch;
  watch.observe(end);
}
