import { publicTurnStrip } from "../../../core/board/publicnames";
import type { Display } from "../display";

const STRIP_EDGES = ["top", "bottom", "left", "right"] as const;

let strips: HTMLElement[] | null = null;
let checked = -1; // the change of the board that was looked at last
let shown = "";

function makeStrips(): HTMLElement[] {
  return STRIP_EDGES.map((edge) => {
    const strip = document.createElement("div");
    strip.className = `turn-strip turn-strip-${edge}`;
    strip.hidden = true;
    // Read out once, not four times.
    if (edge === "top") Object.assign(strip, { id: "turnStrip", role: "status" });
    else strip.ariaHidden = "true";
    document.body.append(strip);
    return strip;
  });
}

/** Says along all four edges whose turn it is, as the players may know it. Cheap when nothing changed, as the next one. */
export function syncTurnStrip({ state, changes }: Display): void {
  if (changes === checked) return;
  checked = changes;
  strips ??= makeStrips();
  const text = state.turnStrip ? publicTurnStrip(state.combat, state.minis) : "";
  if (text === shown) return;
  shown = text;
  for (const strip of strips) {
    strip.textContent = text;
    strip.hidden = text === "";
  }
}
