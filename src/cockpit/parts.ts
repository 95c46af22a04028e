// The small pieces that the rooms of the DM's window have in common.
import { button, type Child, el, h } from "../core/elements";

/** The head of a panel: what it is about, a line beneath, and what can be done with it as a whole. */
export function who(name: string, what?: Child | Child[], ...buttons: HTMLElement[]): HTMLElement {
  const words = what === undefined || what === "" ? null : h("p", null, Array.isArray(what) ? what : [what]);
  return h("header", { class: "ck-who" }, [el("h2", null, name), words, ...buttons]);
}

/** A line of a list: a name with what became of it, and its figures or controls. */
export function row(name: string, what: Child, ...controls: (HTMLElement | null)[]): HTMLElement {
  const [first, ...more] = controls.filter((one) => one !== null);
  const end = more.length ? h("span", { class: "row" }, [first, ...more]) : first;
  return h("div", { class: "line" }, [
    h("span", null, [el("b", null, name), what ? h("small", null, [what]) : null]),
    end,
  ]);
}

/** A setting with its control. */
export const line = (name: string, control: HTMLElement): HTMLElement =>
  h("div", { class: "line" }, [el("span", null, name), control]);

/** A number between two buttons, or a field in its place. */
export function count(
  value: number | HTMLElement,
  less: () => void,
  more: () => void,
  [down, up]: readonly [string, string] = ["Fewer", "More"],
): HTMLElement {
  const step = (sign: string, name: string, onTap: () => void) => {
    const made = button(sign, onTap, "glyph");
    made.ariaLabel = name;
    return made;
  };
  const shown = typeof value === "number" ? el("b", null, value) : value;
  return h("span", { class: "ck-count" }, [step("−", down, less), shown, step("+", up, more)]);
}

/** Things side by side. */
export const two = (...content: Child[]): HTMLElement => h("div", { class: "ck-two" }, content);
export const three = (...content: Child[]): HTMLElement => h("div", { class: "ck-three" }, content);

/** A button that is on or off. */
export function switchable(label: string, isOn: boolean, onTap: () => void, cls?: string): HTMLButtonElement {
  const made = button(label, onTap, cls);
  made.ariaPressed = `${isOn}`;
  return made;
}
