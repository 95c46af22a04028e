// The slots as squares to tap.
import { SPELL_ORD } from "../../../catalogue/data";
import { card, el, h, hint } from "../../../core/elements";
import { edit } from "../app/edit";
import { type Live, pips, say } from "../play/pips";
import { type ShownPool, spentOf } from "./slots";

/** A pool's card. */
export function poolCard(pool: ShownPool): Live {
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

function slotRow(pool: ShownPool, level: number, max: number): Live {
  const word = SPELL_ORD[level] ?? `${level}th`;
  const spent = () => spentOf(pool, level);
  const name = `${pool.kind === "pact" ? "pact " : ""}${word}-level slot`;
  const squares = pips({ max, name, spent, tap: (i) => tapSlot(pool, level, i) });
  const left = el("b", "fig");
  const show = () => {
    squares.show();
    say(left, `${max - spent()}/${max}`);
    left.classList.toggle("none", spent() === max);
  };
  return { made: h("div", { class: "slot" }, [el("span", null, word), squares.made, left]), show };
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
