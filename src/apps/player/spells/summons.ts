// The creatures of a summoning spell. Summoning spends nothing; the spell is cast on the Cast sheet.
import "/styles/spells.css";
import { loadFailed } from "../../../catalogue/data";
import { packMark } from "../../../catalogue/packs";
import type { Edition, MonsterRow } from "../../../catalogue/rows";
import { miniCells } from "../../../core/board/minis";
import type { Footprint } from "../../../core/board/types";
import { button, el, h, hint, iconButton } from "../../../core/elements";
import { textField } from "../../../core/fields";
import { drawing, ICONS, icon } from "../../../core/icons";
import { fillList } from "../../../core/longlist";
import { BOARD_THEME } from "../../../core/palette";
import { storeCapabilities } from "../app/app";
import { markChip } from "../app/frame";
import { armSummon } from "../app/hooks";
import { closeSheet, sheet, toast } from "../app/sheets";
import { openStatblock } from "../play/statblock";
import { resolveSummon, summonMeta, summonSpec } from "./summons/creatures";

export { isSummonSpell, resolveSummon, SUMMONS, type SummonSpec, summonMeta, summonSpec } from "./summons/creatures";

/** A creature waiting for taps on the board. The Table tab counts `left` down in the record itself. */
export interface ArmedSummon {
  name: string; // what the tokens are called; a number follows from the second on
  monster: string; // exact name of the stat block
  cells: Footprint; // side of the base
  color: string; // the ring, as CSS text
  left: number | null; // creatures still to place; null until the player is done
}

ICONS.info = drawing('<circle cx="12" cy="12" r="9"/><path d="M12 11v5.5"/><circle cx="12" cy="7.6" r=".9"/>');

const DRAWN_MAX = 250;

/** Opens the list of a spell's creatures; a tap on one arms it for the Table tab. */
export function openSummon(spellName: string, edition: Edition): void {
  const spec = summonSpec(spellName, edition);
  if (!spec) {
    toast(`no curated list for ${spellName}`);
    return;
  }
  // What was typed outlives a stat block that opens over the sheet.
  let query = "";
  let rows: MonsterRow[] | null = null;
  sheet(spellName, (body) => {
    const list = h("ul", { class: "summons", "aria-live": "polite" }, [el("li", "hint", "loading the bestiary…")]);
    const paint = () => {
      if (!rows) return;
      const needle = query.toLowerCase();
      const found = rows.filter(({ name }) => name.toLowerCase().includes(needle));
      if (found.length) fillList(list, found.slice(0, DRAWN_MAX), (row) => creatureLine(row, spec));
      else list.replaceChildren(nothingFound(needle));
    };
    // The only field of a sheet gets the focus, and would bring up the keyboard over the creatures that are about to come.
    const search = textField("search", query, null, {
      type: "search",
      class: "find",
      placeholder: "search",
      disabled: !rows,
      oninput: () => {
        query = search.value;
        paint();
      },
    });
    if (spec.note) body.append(hint(spec.note));
    const ways = ["Tap a name to place it on the table; tap ", icon("info"), " to read its statblock first."];
    body.append(h("p", { class: "hint" }, ways), search, list);
    paint();
    if (rows) return;
    resolveSummon(spec).then(
      (found) => {
        rows = found;
        search.disabled = false;
        paint();
      },
      (failure) => list.replaceChildren(el("li", "hint", `bestiary unavailable: ${failure?.message ?? failure}`)),
    );
  });
}

/** Whether there is a board to place something on. A phone that plays alone has none, and says so. */
export function hasBoard(what: string): boolean {
  const has = storeCapabilities().board;
  if (!has) toast(`no board here - join a DM's table to place ${what}`);
  return has;
}

function nothingFound(needle: string): HTMLElement {
  if (loadFailed("monsters.json"))
    return el("li", "told warn", "the bestiary did not load on this device — close this and cast again to retry");
  return el("li", "hint", needle ? `nothing matches “${needle}”` : "nothing matches");
}

function creatureLine(row: MonsterRow, { count = null }: { count?: number | null }): HTMLElement {
  const { name, mini_size, size, mini_color } = row;
  const arm = () => {
    if (!hasBoard(name)) return;
    const looks = { cells: miniCells(mini_size || size), color: mini_color || BOARD_THEME.ok };
    closeSheet();
    armSummon({ name, monster: name, ...looks, left: count });
    toast(`tap the board to place ${name}`);
  };
  const pick = button("", arm, "way");
  const mark = packMark(row);
  pick.append(el("b", null, name), ...(mark ? [markChip(mark)] : []), el("span", "hint", summonMeta(row)));
  const read = iconButton("info", `${name} - statblock`, () => void openStatblock(row), "quiet");
  return h("li", null, [pick, read]);
}
