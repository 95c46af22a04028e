// Actions that come down to an ability check: escaping a grapple, hiding, stabilising somebody.

import { escapeBonus, escapeDCFor, grappledBy } from "../../../combat/grapple";
import { conditionsOf } from "../../../combat/held";
import { modOf } from "../../../combat/options";
import type { Mini } from "../../../core/board/types";
import { beastAt, editionOf, heroAt } from "../people";
import type { Act, Scene } from "../types";
import { miniOf } from "./outcome";

/** A check that decides an act. */
export interface Check {
  skill: string; // that its user rolls, as the sheet names it
  bonus: number; // of a creature
  dc: number; // to reach; 0 when the DM judges the total
}

/** The check that an act asks of its user, or null. */
export function checkOf({ opt, by }: Act, scene: Scene): Check | null {
  const mini = miniOf(scene, by);
  if (!mini) return null;
  const beast = beastAt(mini, scene);
  switch (opt.std) {
    case "escape-grapple": {
      const { skill, bonus } = escapeBonus(beast?.row);
      return { ...better(mini, scene, skill), bonus, dc: escapeDC(mini, scene) };
    }
    case "hide": {
      const printed = /\bstealth *([-+]\d+)/i.exec(beast?.row.skills ?? "")?.[1];
      // The 2014 rules set it against whoever looks.
      const classic = editionOf(mini, scene) === "classic";
      return { skill: "stealth", bonus: Number(printed ?? modOf(beast?.row.dex)), dc: classic ? 0 : 15 };
    }
    case "stabilize":
      return { skill: "medicine", bonus: 0, dc: 10 };
  }
  return null;
}

/** The skill by which a character escapes better. */
function better(mini: Mini, scene: Scene, skill: "athletics" | "acrobatics"): { skill: string } {
  const mod = heroAt(mini, scene)?.sheet.skillMod;
  return { skill: mod ? (mod.acrobatics > mod.athletics ? "acrobatics" : "athletics") : skill };
}

function escapeDC(mini: Mini, scene: Scene): number {
  const printed = conditionsOf(mini).find((entry) => entry.id === "grappled")?.esc;
  const grappler = miniOf(scene, grappledBy(mini));
  return printed || escapeDCFor(beastAt(grappler, scene)?.row, heroAt(grappler, scene)?.sheet) || 10;
}
