// What an accepted act costs the character's own sheet: taken when the DM's window goes ahead, and only once.
import { type Option, sheetName } from "../../../../combat/options";
import { sheetSpend } from "../../../../combat/rules";
import type { UseCost } from "../../../../combat/turn";
import type { MessageOf } from "../../../../core/bus/types";
import { char } from "../../app/app";
import { edit } from "../../app/edit";
import { keptList } from "../kept";

/**
 * Takes what an accepted act costs off the open character's sheet, or with `times` -1 gives it back. Hit points are never
 * among it.
 */
export function spendOnSheet(cost: UseCost, opt: Option | null, times: 1 | -1 = 1): void {
  if (!opt) return;
  const { slot, res, n, conc } = sheetSpend(cost, opt);
  if (!slot && !res && !conc) return;
  edit((c) => {
    if (slot) {
      const store = cost.store ?? "slots";
      const spent = Array.isArray(c[store]) ? c[store] : Array<number>(9).fill(0);
      spent[slot - 1] = Math.max(0, (Number(spent[slot - 1]) || 0) + times);
      c[store] = spent;
    }
    if (res) {
      c.res ??= {};
      c.res[res] = Math.max(0, (Number(c.res[res]) || 0) + times * n);
    }
    if (conc && times > 0) c.concentration = sheetName(opt);
    else if (conc && c.concentration === sheetName(opt)) delete c.concentration;
  });
}

const paid = keptList<string>("paid", 100, (id) => typeof id === "string");

/** Pays for the request or prompt of that id, unless this device has done so before. */
function payOnce(id: string, cost: UseCost, opt: Option | null): void {
  if (!char || !opt) return;
  const ids = paid.read(char.id);
  if (ids.includes(id)) return;
  paid.write(char.id, [...ids, id]);
  spendOnSheet(cost, opt);
}

const returned = keptList<string>("returned", 100, (id) => typeof id === "string");

/**
 * Settles what an answer means for the sheet: the act is paid once, and given back once when the DM took it back. Nobody
 * concentrates on a spell that did not come about.
 */
export function settleCost(
  { id, back, applied }: Pick<MessageOf<"act:res">, "id" | "back" | "applied">,
  cost: UseCost,
  opt: Option | null,
): void {
  payOnce(id, cost, opt);
  if (applied !== false || !char || !opt) return;
  if (!back) {
    if (opt.concentration && char.concentration === sheetName(opt)) spendOnSheet({}, opt, -1);
    return;
  }
  const ids = returned.read(char.id);
  if (ids.includes(id)) return;
  returned.write(char.id, [...ids, id]);
  spendOnSheet(cost, opt, -1);
}
