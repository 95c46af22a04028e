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

/** What `h` puts inside: texts, numbers and elements. */
export type Child = Node | string | number | null | undefined | false;

/** A new element with a class and a text. */
export function el<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  cls?: string | null,
  text?: string | number | null,
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  if (cls) element.className = cls;
  if (text !== null && text !== undefined) element.textContent = String(text);
  return element;
}

function setAttribute(element: HTMLElement, name: string, value: unknown): void {
  if (value === null || value === undefined || value === false) return;
  if (name === "class") element.className = String(value);
  else if (name === "text") element.textContent = String(value);
  else if (name === "dataset") {
    for (const [key, data] of Object.entries(value)) element.dataset[key] = String(data);
  } else if (name.startsWith("on") && typeof value === "function") {
    element.addEventListener(name.slice(2), value as EventListener);
  } else element.setAttribute(name, value === true ? "" : String(value));
}

/** A new element with attributes, listeners and children. */
export function h<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attrs?: Attributes | null,
  kids?: readonly Child[] | null,
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(attrs ?? {})) setAttribute(element, name, value);
  for (const kid of kids ?? []) {
    if (kid === null || kid === undefined || kid === false) continue;
    element.append(typeof kid === "number" ? String(kid) : kid);
  }
  return element;
}

/** A button that submits nothing. `cls` adds "primary", "danger", "quiet" or "block". */
export function button(
  label: string,
  onClick?: ((event: MouseEvent) => void) | null,
  cls?: string | null,
): HTMLButtonElement {
  const made = el("button", cls ? `jw-btn ${cls}` : "jw-btn", label);
  made.type = "button";
  if (onClick) made.addEventListener("click", onClick);
  return made;
}
