// The bar that offers to take a removal back. It stands outside the tab, whose repaints do not reach it.
import { $, button, el } from "../../../core/elements";

let bar: HTMLElement | null = null;
let text: HTMLElement | null = null;

/** Shows what was done, with its way back. */
export function showUndoBar(label: string, onUndo: () => void): void {
  if (!bar || !text) {
    bar = el("div", "update-bar undo");
    text = el("span");
    bar.setAttribute("role", "status");
    bar.append(text, button("Undo", onUndo, "small"));
    $("toast")?.before(bar); // which keeps clear of it
  }
  bar.hidden = false;
  text.textContent = label;
}

/** Takes the bar away. */
export function hideUndoBar(): void {
  if (bar) bar.hidden = true;
}
