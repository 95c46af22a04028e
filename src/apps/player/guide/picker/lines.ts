// What every list to choose from is made of: lines that are taken by their box and open to be read, a page of them at a time.
import { button, el, h, hint } from "../../../../core/elements";
import { PAGE } from "../../app/frame";

/** A line as it stands now. */
export interface LineState {
  name: string;
  badges: readonly HTMLElement[];
  about: string; // in small print under the name; "" for nothing
  gist?: string; // what it does, as far as two more lines have room
  act: string; // what taking it is called: "Choose Bard"
  isChosen: boolean;
  isBarred?: boolean; // it says why in its badges
}

export interface PickLine {
  node: HTMLElement;
  redraw: (isAnother?: boolean) => void; // after a change; `isAnother`: its record is another one, too
}

/** A line to choose. `detail` fills its record when it is first opened, and `above` stands over that. */
export function pickLine(
  read: () => LineState,
  take: () => void,
  detail: (box: HTMLElement) => void,
  above?: HTMLElement | null,
): PickLine {
  const tick = button("", take, "tick");
  const words = el("span");
  const record = el("div", "detail");
  const act = button("", take, "take");
  let isRead = false;

  const readOut = () => {
    isRead = true;
    record.replaceChildren();
    try {
      detail(record);
    } catch (failure) {
      record.append(hint(`detail unavailable: ${failure instanceof Error ? failure.message : failure}`));
    }
  };
  const onOpen = () => {
    if (!isRead) readOut();
  };
  let isPressed = false;
  // The click comes before the record opens; a browser that finds a word in it opens it without one.
  const onclick = () => {
    isPressed = true;
    onOpen();
  };
  /** What opens below the end of the list would not be seen to open. */
  const ontoggle = () => {
    onOpen();
    if (isPressed && entry.open) entry.scrollIntoView({ block: "nearest" });
    isPressed = false;
  };
  const summary = h("summary", { onclick }, [words]);
  const entry = h("details", { class: "entry", ontoggle }, [summary, above, record, act]);

  const redraw = (isAnother = false) => {
    const { name, badges, about, gist, act: word, isChosen, isBarred = false } = read();
    tick.textContent = isChosen ? "✓" : "+";
    tick.ariaLabel = word;
    tick.ariaPressed = `${isChosen}`;
    tick.classList.toggle("barred", isBarred);
    words.replaceChildren(el("span", "name", name));
    for (const one of badges) words.append(el("wbr"), one); // a line breaks there before it breaks a name
    if (about) words.append(el("span", "src", about));
    if (gist) words.append(el("span", "src gist", gist));
    act.textContent = word;
    act.classList.toggle("primary", !isBarred);
    act.classList.toggle("unset", isBarred);
    if (isAnother && isRead) readOut();
  };
  redraw();
  return { node: h("article", { class: "pick" }, [tick, entry]), redraw };
}

/** A word beside a name. Not a control. */
export function badge(word: string, cls = "", title = ""): HTMLElement {
  return h("span", { class: `badge ${cls}`.trim(), text: word, title: title || null });
}

// ---------------------------------------------------------------- pages

const MORE = 60;

/** What a list shows of its items. */
export interface PagedPlan<Item> {
  lineOf: (item: Item) => PickLine;
  tell: (shown: number, total: number) => void; // hears how many are on show
  keyOf?: (item: Item) => unknown; // the same for two items that are one line; the item itself when absent
  headingOf?: (item: Item) => string; // "" for none
}

export interface PagedList<Item> {
  nodes: readonly HTMLElement[]; // the list, and the button that shows more of it
  fill: (items: readonly Item[], isAnother?: boolean) => void; // from the first page; `isAnother`: not only another search
  grow: () => void; // shows the next page, if there is any
  redraw: () => void; // after a change of what its lines tell
}

/** A list that shows a page at first and more when asked. */
export function pagedList<Item>(plan: PagedPlan<Item>): PagedList<Item> {
  const { lineOf, tell, keyOf = (item) => item, headingOf = () => "" } = plan;
  const list = el("div");
  const made = new Map<unknown, PickLine>(); // a search that comes back to a line finds it as it was left
  let items: readonly Item[] = [];
  let lines: PickLine[] = [];

  const show = (count: number): HTMLElement | undefined => {
    const from = lines.length;
    for (const [i, item] of items.slice(from, from + count).entries()) {
      const heading = headingOf(item);
      const before = items[from + i - 1];
      if (heading && (before === undefined || headingOf(before) !== heading)) list.append(el("h3", null, heading));
      const line = made.get(keyOf(item)) ?? lineOf(item);
      made.set(keyOf(item), line);
      list.append(line.node);
      lines.push(line);
    }
    const left = items.length - lines.length;
    more.hidden = !left;
    more.textContent = `Show ${Math.min(MORE, left)} more (${left} left)`;
    tell(lines.length, items.length);
    return lines[from]?.node;
  };
  const more = button(
    "",
    () => {
      const next = show(MORE);
      if (more.hidden) next?.querySelector("summary")?.focus({ preventScroll: true });
    },
    "block",
  );

  return {
    nodes: [list, more],
    fill(found, isAnother = false) {
      if (isAnother) made.clear();
      items = found;
      lines = [];
      list.replaceChildren();
      show(PAGE);
    },
    grow() {
      if (lines.length < items.length) show(MORE);
    },
    redraw() {
      for (const line of made.values()) line.redraw();
    },
  };
}

// ---------------------------------------------------------------- above the list

const PAUSE = 90; // ms without a keystroke

/** The field that searches a list. It does not take the focus: that would bring up the keyboard. */
export function searchField(placeholder: string, search: (typed: string) => void): HTMLInputElement {
  let pause: ReturnType<typeof setTimeout> | undefined;
  const field = h("input", {
    type: "search",
    class: "find",
    placeholder,
    "aria-label": placeholder,
    oninput: () => {
      clearTimeout(pause);
      pause = setTimeout(() => search(field.value), PAUSE);
    },
  });
  return field;
}
