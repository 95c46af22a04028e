// The box in which a player types what the real dice show. At most one is open on a page.
import { el, h } from "../elements";
import type { DiceSource, PairOptions } from "./entry";
import { fieldRange, layoutFor, readEntry } from "./layout";

/** What the entry box shows and offers. */
export interface BoxOptions extends PairOptions {
  label?: string; // what the roll is, in the box's title
  expr?: string; // the dice as the user knows them, in the title
  noDigital?: boolean; // no "Roll for me"
  rest?: boolean; // offer "Roll the rest for me"
}

/** How the entry box was answered; null when it was cancelled. */
export type EntryAnswer =
  { faces: number[][]; summed: number[]; phys: true; digital?: false } | { digital: true; rest?: true } | null;

let closeOpenBox: ((answer: EntryAnswer) => void) | null = null;

/** Cancels the open entry box; false when none is open. Back calls this first. */
export function cancelOpen(): boolean {
  if (!closeOpenBox) return false;
  closeOpenBox(null);
  return true;
}

/** Opens the entry box and cancels one that is open. */
export function obtainDice(parsed: DiceSource, opts: BoxOptions = {}): Promise<EntryAnswer> {
  cancelOpen();
  const layout = layoutFor(parsed, opts);
  const focusedBefore = document.activeElement;

  const inputs = layout.fields.map((field, i) => {
    const { min, max } = fieldRange(field);
    return h("input", {
      type: "text",
      inputmode: "numeric",
      maxlength: "4",
      autocomplete: "off",
      "data-pd-field": String(i),
      "aria-label": `${field.label}, ${min} to ${max}`,
    });
  });
  const button = (key: string, word: string) => h("button", { type: "button", "data-pd": key }, [word]);
  const buttons = [h("button", { type: "submit", class: "pd-ok", "data-pd": "ok" }, ["OK"])];
  if (!opts.noDigital) buttons.push(button("digital", "Roll for me"));
  if (opts.rest) buttons.push(button("rest", "Roll the rest for me"));
  buttons.push(button("cancel", "Cancel"));

  const error = h("div", { id: "pdErr", class: "pd-err", "aria-live": "polite" });
  const how = layout.pair
    ? `Roll two d20s - the ${layout.pair === "adv" ? "higher" : "lower"} one counts.`
    : "Type what each die shows.";
  const labels = inputs.map((input, i) => h("label", { class: "pd-field" }, [layout.fields[i]?.label, input]));
  const box = h(
    "form",
    { class: "pd-box", role: "dialog", "aria-modal": "true", "aria-labelledby": "pdTitle", novalidate: true },
    [
      h("div", { id: "pdTitle", class: "pd-title", text: [opts.label, opts.expr].filter(Boolean).join(" · ") }),
      el("div", "pd-hint", how),
      h("div", { class: "pd-fields" }, labels),
      error,
      h("div", { class: "pd-btns" }, buttons),
    ],
  );
  const root = h("div", { id: "pdRoot", class: "pd-root" }, [el("div", "pd-back"), box]);

  return new Promise((resolve) => {
    const close = (answer: EntryAnswer) => {
      if (closeOpenBox !== close) return;
      closeOpenBox = null;
      root.remove();
      if (focusedBefore instanceof HTMLElement && focusedBefore.isConnected) focusedBefore.focus();
      resolve(answer);
    };
    closeOpenBox = close;

    const submit = () => {
      const entry = readEntry(
        layout,
        inputs.map((input) => input.value),
      );
      if (entry.ok) return close({ faces: entry.faces, summed: entry.summed, phys: true });
      inputs.forEach((input, i) => {
        markInvalid(input, entry.errors.includes(i));
      });
      const first = entry.errors[0] ?? 0;
      const field = layout.fields[first];
      if (!field) return;
      const needing = entry.errors.length === 1 ? "One field needs" : `${entry.errors.length} fields need`;
      const { min, max } = fieldRange(field);
      error.textContent = `${needing} a whole number - ${field.label} takes ${min} to ${max}.`;
      inputs[first]?.focus();
    };

    box.addEventListener("submit", (event) => {
      event.preventDefault();
      submit();
    });
    box.addEventListener("input", (event) => {
      markInvalid(event.target as HTMLElement, false);
      error.textContent = "";
    });
    box.addEventListener("click", (event) => {
      const key = (event.target as HTMLElement).dataset.pd;
      if (key === "digital") close({ digital: true });
      if (key === "rest") close({ digital: true, rest: true });
      if (key === "cancel") close(null);
    });
    root.addEventListener("keydown", (event) => {
      event.stopPropagation(); // the sheet behind would take Escape for itself
      if (event.isComposing) return;
      if (event.key === "Escape") {
        event.preventDefault();
        close(null);
      }
      if (event.key === "Tab") {
        event.preventDefault();
        const stops: HTMLElement[] = [...inputs, ...buttons];
        const at = stops.indexOf(document.activeElement as HTMLElement);
        const next = event.shiftKey ? (at > 0 ? at - 1 : stops.length - 1) : (at + 1) % stops.length;
        stops[next]?.focus();
      }
    });

    document.body.append(root);
    (inputs[0] ?? buttons[0])?.focus();
  });
}

function markInvalid(input: HTMLElement, invalid: boolean): void {
  if (invalid) input.setAttribute("aria-invalid", "true");
  else input.removeAttribute("aria-invalid");
}
