// The slots as squares to tap. A tap changes the squares that it spends, and nothing else on the tab.
import { SPELL_ORD } from "../../catalogue/data";
import { button, card, el, h, hint } from "../../core/elements";
import { edit } from "../app/edit";
import { type ShownPool, spentOf } from "./slots";

/** Something drawn once that `show` brings up to date. */
interface Shown {
  made: HTMLElement;
  show: () => void; // to be called at each repaint
}

/** A pool's card. */
export function poolCard(pool: ShownPool): Shown {
  const { label, slots, note } = pool;
  const rows = slots.flatMap((max, i) => (max > 0 ? [slotRow(pool, i + 1, max)] : []));
  const how = "Tap a filled pip to spend it, a spent one to take it back. Rest buttons live on the Sheet tab.";
  return {
    made: card(label, ...rows.map(({ made }) => made), ...(note ? [hint(note)] : []), hint(how)),
    show: () => {
      for (const { show } of rows) show();
    },
  };
}

function slotRow(pool: ShownPool, level: number, max: number): Shown {
  const word = SPELL_ORD[level] ?? `${level}th`;
  const pips = Array.from({ length: max }, (_, i) => button("", () => tapSlot(pool, level, i), "pip"));
  const figure = el("b", "fig");
  let shown = -1;
  const show = () => {
    const spent = spentOf(pool, level);
    if (spent === shown) return;
    shown = spent;
    for (const [i, pip] of pips.entries()) {
      const isSpent = i < spent;
      pip.classList.toggle("spent", isSpent);
      pip.ariaLabel = `${pool.kind === "pact" ? "pact " : ""}${word}-level slot ${i + 1} of ${max}, ${isSpent ? "spent" : "available"}`;
    }
    figure.textContent = `${max - spent}/${max}`;
    figure.classList.toggle("none", spent === max);
  };
  return {
    made: h("div", { class: "slot" }, [el("span", null, word), h("div", { class: "pips" }, pips), figure]),
    show,
  };
}

/** Spends the slots up to this one, or takes it back with those after it. The next tap may come before the repaint. */
function tapSlot(pool: ShownPool, level: number, i: number): void {
  const { store } = pool;
  edit((c) => {
    const counts = Array.isArray(c[store]) ? c[store] : Array<number>(9).fill(0);
    counts[level - 1] = i < spentOf(pool, level) ? i : i + 1;
    c[store] = counts;
  });
}
