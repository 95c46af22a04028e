// Choices of more than one row, with a drawing or a colour before each word.
import { el, h } from "../../core/elements";
import { type Choices, oneOf } from "../../core/fields";
import { icon } from "../../core/icons";

/** One of several under its legend. `sign` gives what stands before a choice's words. */
export function choice<Value>(
  legend: string,
  choices: Choices<Value>,
  chosen: Value | null,
  onPick: (value: Value) => void,
  sign?: (value: Value) => Element,
): HTMLFieldSetElement {
  const made = oneOf(null, choices, chosen, onPick);
  for (const [at, [value]] of choices.entries()) if (sign) made.children[at]?.prepend(sign(value));
  return h("fieldset", { class: "mp-choice" }, [el("legend", null, legend), made]);
}

/** A patch of a colour that is painted onto maps. */
export function ink(colour: string): HTMLElement {
  const made = el("span", "mp-ink");
  made.style.background = colour;
  return made;
}

/** The drawing of a grid's shape. */
export const shapeIcon = (shape: string) => icon(shape === "square" ? "board" : "hex");

/** The same element, under an id by which it is found. */
export function withId<Element extends HTMLElement>(id: string, element: Element): Element {
  element.id = id;
  return element;
}
