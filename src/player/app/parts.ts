// What the Player's sheets are put together from.
import { el } from "./app";

/** A button. */
export function button(label: string, onTap: () => void, cls?: string | null): HTMLButtonElement {
  const made = el("button", cls, label);
  made.type = "button";
  made.addEventListener("click", onTap);
  return made;
}

/** A line of a list to press: what it is, and in small print what it brings, if anything. They stand in a `ways`. */
export function way(label: string, what: string, onTap: () => void): HTMLButtonElement {
  const made = button("", onTap, "way");
  made.ariaLabel = label;
  made.append(el("b", null, label));
  if (what) {
    made.setAttribute("aria-description", what);
    made.append(el("span", "hint", what));
  }
  return made;
}

/** A list of ways on. */
export function ways(...content: HTMLElement[]): HTMLElement {
  const made = el("div", "ways");
  made.append(...content);
  return made;
}

/** A block under its heading. */
export function card(heading: string | null, ...content: (Node | string)[]): HTMLElement {
  const made = el("section", "card");
  if (heading) made.append(el("h3", null, heading));
  made.append(...content);
  return made;
}

/** An aside in small print. */
export function hint(text: string): HTMLElement {
  return el("p", "hint", text);
}

/** Things side by side. */
export function row(...content: (Node | string)[]): HTMLElement {
  const made = el("div", "row");
  made.append(...content);
  return made;
}

/** Where a sheet says how something went, and what can be done about it. */
export interface Telling {
  nodes: readonly HTMLElement[]; // to be put into the sheet
  say: (text: string, ...choices: HTMLElement[]) => void; // in place of what stood there
}

/** A line for news and a row for the choices that come with it; both are out of sight while empty. */
export function telling(): Telling {
  const line = el("p", "told");
  line.setAttribute("role", "status");
  const choices = row();
  const say = (text: string, ...offered: HTMLElement[]) => {
    line.textContent = text;
    choices.replaceChildren(...offered);
    choices.hidden = !offered.length;
  };
  say("");
  return { nodes: [line, choices], say };
}
