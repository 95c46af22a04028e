// The small pieces that the rooms of the DM's window have in common.
import { button, type Child, el, h } from "../../core/elements";

/** The head of a panel: what it is about, a line beneath, and what can be done with it as a whole. */
export function who(name: string, what?: Child | Child[], ...buttons: HTMLElement[]): HTMLElement {
  const words = what === undefined || what === "" ? null : h("p", null, Array.isArray(what) ? what : [what]);
  return h("header", { class: "ck-who" }, [el("h2", null, name), words, ...buttons]);
}

/** A setting with its control. */
export const line = (name: string, control: HTMLElement): HTMLElement =>
  h("div", { class: "line" }, [el("span", null, name), control]);

/** Things side by side. */
export const two = (...content: Child[]): HTMLElement => h("div", { class: "ck-two" }, content);
export const three = (...content: Child[]): HTMLElement => h("div", { class: "ck-three" }, content);

/** A button that is on or off. */
export function switchable(label: string, isOn: boolean, onTap: () => void, cls?: string): HTMLButtonElement {
  const made = button(label, onTap, cls);
  made.ariaPressed = `${isOn}`;
  return made;
}
