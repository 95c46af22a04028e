// Pieces that the four apps and the DM's window have in common, beside those of core/elements and core/fields. The Player does
// without them: its first load is at its limit.
import { button, type Child, el, h } from "../../core/elements";

/** A line of a list: a name with what became of it, and its figures or controls. */
export function namedLine(name: string, what: Child, ...controls: (HTMLElement | null)[]): HTMLElement {
  const [first, ...more] = controls.filter((one) => one !== null);
  const end = more.length ? h("span", { class: "row" }, [first, ...more]) : first;
  return h("div", { class: "line named" }, [
    h("span", null, [el("b", null, name), what ? h("small", null, [what]) : null]),
    end,
  ]);
}

/** A number, or a field in its place, between two buttons of these names. */
export function stepper(
  [down, up]: readonly [down: string, up: string],
  value: number | HTMLElement,
  less: () => void,
  more: () => void,
): HTMLElement {
  const step = (sign: string, name: string, onTap: () => void) => {
    const made = button(sign, onTap, "glyph");
    made.ariaLabel = name;
    return made;
  };
  const shown = typeof value === "number" ? el("b", null, value) : value;
  return h("span", { class: "stepper" }, [step("−", down, less), shown, step("+", up, more)]);
}
