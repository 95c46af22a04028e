// Which printing of a spell a caster casts, for the DM's window.

import type { Edition, SpellRow } from "../catalogue/rows";
import { asText } from "../core/read";
import { listOf } from "./options";

/** The best row of one name: of the asked printing, else preferred, else shipped with the app, else the first. Null for none. */
export function pickRow(rows: readonly (SpellRow | null | undefined)[], edition: Edition | "" = ""): SpellRow | null {
  const rank = (row: SpellRow) =>
    (edition && (row.edition ?? "classic") === edition ? 4 : 0) + (row.preferred ? 2 : 0) + (row.__pack ? 0 : 1);
  let best: SpellRow | null = null;
  for (const row of listOf(rows)) if (row && (!best || rank(row) > rank(best))) best = row;
  return best;
}

/** A lookup over the whole spell list, by name in any case and printing; it remembers its answers. */
export function spellIndex(list: readonly SpellRow[]): (name: string, edition?: Edition | "") => SpellRow | null {
  const byName = new Map<string, SpellRow[]>();
  for (const row of listOf(list)) {
    const name = asText(row?.name).toLowerCase();
    if (!name) continue;
    const rows = byName.get(name);
    if (rows) rows.push(row);
    else byName.set(name, [row]);
  }
  const answers = new Map<string, SpellRow | null>();
  return (name, edition) => {
    const printing = edition === "one" || edition === "classic" ? edition : "";
    const asked = asText(name).toLowerCase();
    const key = `${printing}|${asked}`;
    let row = answers.get(key);
    if (row === undefined) {
      row = pickRow(byName.get(asked) ?? [], printing);
      answers.set(key, row);
    }
    return row;
  };
}

/** Codes of the 2024 core books. */
const BOOKS_2024 = ["XMM", "XPHB", "XDMG"];

/** The printing that a character or a stat block follows; "" when it does not say. */
export function editionOfCaster(
  caster: { edition?: Edition | null; source?: string | null } | null | undefined,
): Edition | "" {
  if (caster?.edition === "one" || caster?.edition === "classic") return caster.edition;
  const source = asText(caster?.source).toUpperCase();
  if (!source) return "";
  return BOOKS_2024.includes(source) ? "one" : "classic";
}
