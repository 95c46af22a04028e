// What every screen of every app is put together from. Texts are set as text, never as markup. It knows no app, and under
// Node it can be imported, though nothing can be made there.
import { icon } from "./icons";

// ---------------------------------------------------------------- elements

/** The page's element of that id, or null. */
export function $(id: string): HTMLElement | null {
  return document.getElementById(id);
}

/** A new element with its classes and its text. */
export function el<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  cls?: string | null,
  text?: string | number | null,
): HTMLElementTagNameMap[Tag] {
  const made = document.createElement(tag);
  if (cls) made.className = cls;
  if (text !== null && text !== undefined) made.textContent = `${text}`;
  return made;
}

/** What `h` takes: attributes and listeners. Null, undefined and false are skipped, and true gives an empty attribute. */
export type Attributes = Listeners & {
  class?: string | null | false; // all its classes
  text?: string | number | null | false; // the element's text
  dataset?: Readonly<Record<string, string | number | boolean>> | null | false; // data attributes
  [attribute: string]: unknown;
};

/** Listeners by "on" and the event's name. */
export type Listeners = {
  [Name in keyof HTMLElementEventMap as `on${Name}`]?: ((event: HTMLElementEventMap[Name]) => void) | null | false;
};

/** What goes inside: texts, numbers and elements. Null, undefined and false are skipped. */
export type Child = Node | string | number | null | undefined | false;

/** A new element with attributes, listeners and children. */
export function h<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attrs?: Attributes | null,
  kids?: readonly Child[] | null,
): HTMLElementTagNameMap[Tag] {
  const made = document.createElement(tag);
  if (attrs) setAttributes(made, attrs);
  if (kids) made.append(...toNodes(kids));
  return made;
}

/** Sets attributes and listeners on an element that is there. */
export function setAttributes(element: HTMLElement, attrs: Attributes): void {
  for (const [name, value] of Object.entries(attrs)) {
    if (value === null || value === undefined || value === false) continue;
    if (name === "class") element.className = `${value}`;
    else if (name === "text") element.textContent = `${value}`;
    else if (name === "dataset") {
      for (const [key, data] of Object.entries(value)) element.dataset[key] = `${data}`;
    } else if (name.startsWith("on") && typeof value === "function") {
      element.addEventListener(name.slice(2), value as EventListener);
    } else element.setAttribute(name, value === true ? "" : `${value}`);
  }
}

const toNodes = (kids: readonly Child[]): (Node | string)[] =>
  kids.flatMap((kid) =>
    kid === null || kid === undefined || kid === false ? [] : [kid instanceof Node ? kid : `${kid}`],
  );

/** Removes every child. */
export function clear(node: Element): void {
  node.replaceChildren();
}

// ---------------------------------------------------------------- what is pressed

/** A button. `cls` gives its rank: "primary", "danger", "quiet", "small", "block", or "rolls" for one that throws dice. */
export function button(
  label: string,
  onTap?: ((event: MouseEvent) => void) | null,
  cls?: string | null,
): HTMLButtonElement {
  const made = el("button", cls, label);
  made.type = "button";
  if (onTap) made.addEventListener("click", onTap);
  return made;
}

/** A button that shows a drawing of the icon set and says its label. */
export function iconButton(
  name: string,
  label: string,
  onTap?: ((event: MouseEvent) => void) | null,
  cls?: string | null,
): HTMLButtonElement {
  const made = button("", onTap, cls ? `glyph ${cls}` : "glyph");
  made.ariaLabel = label;
  made.title = label;
  made.append(icon(name));
  return made;
}

/** Makes an element a button for the keyboard and for screen readers; answers the element. Its click is what a press does. */
export function pressable<Element extends HTMLElement>(node: Element, label?: string): Element {
  node.setAttribute("role", "button");
  node.tabIndex = 0;
  if (label) node.ariaLabel = label;
  return node;
}

globalThis.document?.addEventListener("keydown", (event) => {
  if (event.key !== "Enter" && event.key !== " ") return;
  const { target } = event;
  if (!(target instanceof HTMLElement) || target.getAttribute("role") !== "button") return;
  if (target.matches("button, input, select, textarea, a")) return;
  event.preventDefault();
  target.click();
});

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
  return h("div", { class: "ways" }, content);
}

// ---------------------------------------------------------------- what stands together

/** A block under its heading. */
export function card(heading: string | null, ...content: (Node | string)[]): HTMLElement {
  const made = el("section", "card");
  if (heading) made.append(el("h3", null, heading));
  made.append(...content);
  return made;
}

/** Things side by side. */
export function row(...content: (Node | string)[]): HTMLElement {
  const made = el("div", "row");
  made.append(...content);
  return made;
}

/** An aside in small print. */
export function hint(text: string): HTMLElement {
  return el("p", "hint", text);
}

/** A figure over its word; several stand in an element of the class "tiles". With `onTap` it throws dice, and `name` says which. */
export function tile(figure: string | number, word: string, onTap?: () => void, name?: string): HTMLElement {
  const made = el("div", "tile");
  made.append(el("b", "fig", figure), el("span", "lab", word));
  if (!onTap) return made;
  made.classList.add("rolls");
  made.addEventListener("click", onTap);
  return pressable(made, name);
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
  line.tabIndex = -1;
  const choices = row();
  let isAnswered = false; // by one of the choices, which are gone until there is news of it
  const say = (text: string, ...offered: HTMLElement[]) => {
    isAnswered ||= choices.contains(document.activeElement);
    line.textContent = text;
    choices.replaceChildren(...offered);
    choices.hidden = !offered.length;
    if (!text || !isAnswered) return;
    isAnswered = false;
    if (document.activeElement === document.body) line.focus({ preventScroll: true }); // the next stop is the next choice
  };
  say("");
  return { nodes: [line, choices], say };
}
