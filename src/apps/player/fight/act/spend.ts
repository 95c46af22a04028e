// What an accepted act costs the character's own sheet: taken when the DM's window goes ahead, and only once.
import { type Option, sheetName } from "../../../../combat/options";
import { sheetSpend } from "../../../../combat/rules";
import type { UseCost } from "../../../../combat/turn";
import { char } from "../../app/app";
import { edit } from "../../app/edit";
import { keptList } from "../kept";

/** Takes what an accepted act costs off the open character's sheet. Hit points are never among it. */
export function spendOnSheet(cost: UseCost, opt: Option | null): void {
  if (!opt) return;
  const { slot, res, n, conc } = sheetSpend(cost, opt);
  if (!slot && !res && !conc) return;
  edit((c) => {
    if (slot) {
      const store = cost.store ?? "slots";
      const spent = Array.isArray(c[store]) ? c[store] : Array<number>(9).fill(0);
      spent[slot - 1] = (Number(spent[slot - 1]) || 0) + 1;
      c[store] = spent;
    }
    if (res) {
      c.res ??= {};
      c.res[res] = (Number(c.res[res]) || 0) + n;
    }
    if (conc) c.concentration = sheetName(opt);
  });
}

const paid = keptList<string>("paid", 100, (id) => typeof id === "string");

/** Pays for the request or prompt of that id, unless this device has done so before. */
export function payOnce(id: string, cost: UseCost, opt: Option | null): void {
  if (!char || !opt) return;
  const ids = paid.read(char.id);
  if (ids.includes(id)) return;
  paid.write(char.id, [...ids, id]);
  spendOnSheet(cost, opt);
}
