// What every list to choose from is made of: lines that are taken by their box and open to be read, a page of them at a time.
import { button, el, h, hint } from "../../../core/elements";
import { PAGE } from "../../play/frame";

/** A line as it stands now. */
export interface LineState {
  name: string;
  badges: readonly HTMLElement[];
  about: string; // in small print under the name; "" for nothing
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
  // The click comes before the record opens; a browser that finds a word in it opens it without one.
  const summary = h("summary", { onclick: onOpen }, [words]);
  const entry = h("details", { class: "entry", ontoggle: onOpen }, [summary, above, record, act]);

  const redraw = (isAnother = false) => {
    const { name, badges, about, act: word, isChosen, isBarred = false } = read();
    tick.textContent = isChosen ? "✓" : "+";
    tick.ariaLabel = word;
    tick.ariaPressed = `${isChosen}`;
    tick.classList.toggle("barred", isBarred);
    words.replaceChildren(el("span", "name", name), ...badges, ...(about ? [el("span", "src", about)] : []));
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

export interface PagedList<Item> {
  nodes: readonly HTMLElement[]; // the list, and the button that shows more of it
  fill: (items: readonly Item[]) => void; // begins again with the first page
  grow: () => void; // shows the next page, if there is any
  redraw: () => void; // after a change of what its lines tell
}

/** A list that shows a page at first and more when asked. `tell` hears how many are on show. */
export function pagedList<Item>(
  lineOf: (item: Item) => PickLine,
  tell: (shown: number, total: number) => void,
  headingOf: (item: Item) => string = () => "",
): PagedList<Item> {
  const list = el("div");
  let items: readonly Item[] = [];
  let lines: PickLine[] = [];

  const show = (count: number): HTMLElement | undefined => {
    const from = lines.length;
    for (const [i, item] of items.slice(from, from + count).entries()) {
      const heading = headingOf(item);
      const before = items[from + i - 1];
      if (heading && (before === undefined || headingOf(before) !== heading)) list.append(el("h3", null, heading));
      const line = lineOf(item);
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
    fill(found) {
      items = found;
      lines = [];
      list.replaceChildren();
      show(PAGE);
    },
    grow() {
      if (lines.length < items.length) show(MORE);
    },
    redraw() {
      for (const line of lines) line.redraw();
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
