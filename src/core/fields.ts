// What is filled in, ticked and chosen. Every field takes its name first, then what it holds, then what a change calls. The name
// is for screen readers; `labelled` shows it too.
import { type Attributes, button, el, h } from "./elements";
import { clamp } from "./geo";

/** What can be chosen: each value with its words. */
export type Choices<Value> = readonly (readonly [value: Value, words: string])[];

// ---------------------------------------------------------------- typed

/** A line of text. `onChange` gets it when the user is done; for every keystroke, pass `oninput` among the attributes. */
export function textField(
  name: string,
  text: string | null | undefined,
  onChange?: ((text: string, field: HTMLInputElement) => void) | null,
  attrs?: Attributes,
): HTMLInputElement {
  const made = h("input", { type: "text", "aria-label": name, ...attrs });
  made.value = text ?? "";
  if (onChange) made.addEventListener("change", () => onChange(made.value, made));
  return made;
}

/** Several lines of text; as `textField`. */
export function textArea(
  name: string,
  text: string | null | undefined,
  onChange?: ((text: string, field: HTMLTextAreaElement) => void) | null,
  attrs?: Attributes,
): HTMLTextAreaElement {
  const made = h("textarea", { "aria-label": name, ...attrs });
  made.value = text ?? "";
  if (onChange) made.addEventListener("change", () => onChange(made.value, made));
  return made;
}

/** A number field's limits, beside any attributes. */
export type NumberAttributes = Attributes & { min?: number; max?: number };

/**
 * A whole number, 0 or more unless `min` says otherwise; null starts it empty. `onChange` gets it within the limits, and the
 * starting value for text that holds none; the field then shows the same.
 */
export function numberField(
  name: string,
  start: number | null,
  onChange?: ((n: number, field: HTMLInputElement) => void) | null,
  attrs: NumberAttributes = {},
): HTMLInputElement {
  const { min = 0, max = Number.MAX_SAFE_INTEGER } = attrs;
  // That keyboard has no minus sign.
  const inputmode = min < 0 ? null : "numeric";
  const made = h("input", { type: "number", "aria-label": name, inputmode, min, ...attrs });
  made.value = `${start ?? ""}`;
  made.addEventListener("click", () => made.select()); // not at the focus: Safari sets its caret after that
  if (onChange) {
    made.addEventListener("change", () => {
      const typed = Number.parseInt(made.value, 10);
      const n = clamp(Number.isNaN(typed) ? (start ?? 0) : typed, min, max);
      made.value = `${n}`;
      onChange(n, made);
    });
  }
  return made;
}

/** A slider. `onChange` gets the number when it is let go; for every step on the way, pass `oninput` among the attributes. */
export function slider(
  name: string,
  value: number,
  onChange: (n: number) => void,
  attrs: Attributes & { min: number; max: number; step: number },
): HTMLInputElement {
  const made = h("input", { type: "range", "aria-label": name, ...attrs });
  made.value = `${value}`;
  made.addEventListener("change", () => onChange(Number(made.value)));
  return made;
}

/** A slider under its name, which shows what it stands at. `onInput` gets every step on the way. */
export function shownSlider(
  name: string,
  value: number,
  say: (n: number) => string,
  onInput: (n: number) => void,
  attrs: Attributes & { min: number; max: number; step: number },
): HTMLLabelElement {
  const shown = h("output", { "aria-hidden": "true" }); // the slider itself says the same
  const show = (n: number) => {
    shown.textContent = say(n);
    made.ariaValueText = say(n);
  };
  const oninput = () => {
    show(Number(made.value));
    onInput(Number(made.value));
  };
  const made = slider(name, value, () => {}, { ...attrs, oninput });
  show(value);
  return h("label", { class: "slide" }, [el("span", null, name), shown, made]);
}

// ---------------------------------------------------------------- chosen

/**
 * A row of buttons of which one is on; none for a value that is not offered. `onPick` also runs for the one that was on. The
 * name is null where a legend says it.
 */
export function oneOf<Value>(
  name: string | null,
  choices: Choices<Value>,
  chosen: Value | null | undefined,
  onPick: (value: Value) => void,
): HTMLElement {
  const made = h("div", { class: "seg", role: "group", "aria-label": name });
  const buttons = choices.map(([value, words], at) =>
    button(words, () => {
      markChoice(made, at);
      onPick(value);
    }),
  );
  made.append(...buttons);
  markChoice(
    made,
    choices.findIndex(([value]) => value === chosen),
  );
  return made;
}

/** Switches a row that `oneOf` made to its choice at that place, without telling anybody. */
export function markChoice(row: Element, at: number): void {
  for (const [i, choice] of [...row.children].entries()) choice.setAttribute("aria-pressed", `${i === at}`);
}

/** A drop-down, for more choices than a row holds. It opens on the first for a value that is not offered. */
export function dropDown<Value>(
  name: string,
  choices: Choices<Value>,
  chosen: Value | null | undefined,
  onPick?: ((value: Value) => void) | null,
  attrs?: Attributes,
): HTMLSelectElement {
  const options = choices.map(([, words]) => el("option", null, words));
  const made = h("select", { "aria-label": name, ...attrs }, options);
  const at = choices.findIndex(([value]) => value === chosen);
  made.selectedIndex = Math.max(0, at);
  made.addEventListener("change", () => {
    const choice = choices[made.selectedIndex];
    if (choice) onPick?.(choice[0]);
  });
  return made;
}

// ---------------------------------------------------------------- on or off

/** A box to tick within its words; the label's `control` is the box. */
export function check(words: string, isOn: boolean, onChange?: ((isOn: boolean) => void) | null): HTMLLabelElement {
  const box = h("input", { type: "checkbox" });
  box.checked = isOn;
  if (onChange) box.addEventListener("change", () => onChange(box.checked));
  return h("label", { class: "check" }, [box, words]);
}

/** A switch that takes effect at once, on a line with its words and what it does. */
export function toggle(
  words: string,
  isOn: boolean,
  onChange: (isOn: boolean) => void,
  what?: string | null,
): HTMLLabelElement {
  const box = h("input", { type: "checkbox", role: "switch" });
  box.checked = isOn;
  box.addEventListener("change", () => onChange(box.checked));
  const text = h("span", null, [el("b", null, words), ...(what ? [el("br"), el("span", "hint", what)] : [])]);
  return h("label", { class: "line switch" }, [text, box]);
}

// ---------------------------------------------------------------- with its name

/** A field with its name above it, and a hint below it if there is one. */
export function labelled(field: HTMLElement, what?: string | null): HTMLLabelElement {
  if (what) field.setAttribute("aria-description", what);
  const name = field.getAttribute("aria-label");
  return h("label", { class: "field" }, [el("span", null, name), field, what ? el("small", "hint", what) : null]);
}
