// A table to roll on.
import { button, h } from "../../../core/elements";
import { listOf, textOf } from "../../../reading/fields";
import { type RenderContext, table } from "../../../reading/prose";
import type { CorpusRecord, EntryView } from "../corpus";

/** The rolls that a row answers to, from its first cell: "7", "02–08", "97–00"; null for any other. */
export function rangeOf(cell: string): readonly [from: number, to: number] | null {
  const [, first, last] = /^(\d+)(?:\s*[-–—]\s*(\d+))?$/.exec(cell.trim()) ?? [];
  if (first === undefined) return null;
  const read = (digits: string) => (digits === "00" ? 100 : Number(digits));
  return [read(first), last === undefined ? read(first) : read(last) || 100];
}

/** Typesets a table, with a button that rolls on it and marks the row. */
export function tablePage(host: HTMLElement, record: CorpusRecord, ctx: RenderContext, view: EntryView): void {
  const rows = listOf(record.rows).map((row) => listOf(row).map(textOf));
  const shown = table(listOf(record.columns).map(textOf), rows, ctx, { rowHeads: true });
  const die = textOf(record.dice);
  if (/^\d*d\d+$/.test(die)) {
    const roll = () => {
      const total = ctx.roll?.(die, textOf(record.name) || view.name)?.total;
      if (total === undefined) return;
      for (const [at, row] of [...(shown.tBodies[0]?.rows ?? [])].entries()) {
        const range = rangeOf(rows[at]?.[0] ?? "");
        const isHit = range !== null && total >= range[0] && total <= range[1];
        if (isHit) {
          row.setAttribute("aria-current", "true");
          row.scrollIntoView({ block: "nearest" });
        } else row.removeAttribute("aria-current");
      }
    };
    host.append(h("p", { class: "cx-roll" }, [button(`Roll ${die} on this table`, roll, "rolls")]));
  }
  host.append(shown);
}
