// The bar that offers to take a removal back for a few seconds. It stands outside the tab, whose repaints do not reach it.
import { $, button, el } from "../../../core/elements";

/** How long an Undo is offered, ms. */
const UNDO_MS = 8000;

let bar: HTMLElement | null = null;
let text: HTMLElement | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;
let undo = () => {}; // the last removal alone

/** Shows what was done, with its way back. */
export function showUndoBar(label: string, onUndo: () => void): void {
  if (!bar || !text) {
    bar = el("div", "update-bar undo");
    text = el("span");
    bar.setAttribute("role", "status");
    const press = () => {
      hideUndoBar();
      undo();
    };
    bar.append(text, button("Undo", press, "small"));
    $("toast")?.before(bar); // which keeps clear of it
  }
  undo = onUndo;
  bar.hidden = false;
  text.textContent = label;
  clearTimeout(timer);
  timer = setTimeout(hideUndoBar, UNDO_MS);
}

/** Takes the bar away. */
function hideUndoBar(): void {
  clearTimeout(timer);
  if (bar) bar.hidden = true;
}
