// Uses as squares to tap, those spent first.
import { button, h } from "../../../core/elements";

/** Something on the page that changes in place. Drawn again, what was pressed would lose the focus, and the browser its layout. */
export interface Live<Made extends HTMLElement = HTMLElement> {
  made: Made;
  show: () => void; // brings it up to date; to be called at each repaint
}

/** What a row of squares counts. */
export interface PipPlan {
  max: number;
  name: string; // of one: "Rage use", before "1 of 2"
  spent: () => number;
  tap: (i: number) => void; // on the square of that index, from 0
}

/** A square for each use. */
export function pips({ max, name, spent, tap }: PipPlan): Live {
  const squares = Array.from({ length: max }, (_, i) => button("", () => tap(i), "pip"));
  let shown = -1;
  const show = () => {
    const now = spent();
    if (now === shown) return;
    shown = now;
    for (const [i, square] of squares.entries()) {
      const isSpent = i < now;
      square.classList.toggle("spent", isSpent);
      square.ariaLabel = `${name} ${i + 1} of ${max}, ${isSpent ? "spent" : "available"}`;
    }
  };
  show();
  return { made: h("div", { class: "pips" }, squares), show };
}

/** Writes a text where it reads otherwise, as a browser would lay out the same words again. */
export function say(place: HTMLElement, words: string): void {
  if (place.textContent !== words) place.textContent = words;
}
