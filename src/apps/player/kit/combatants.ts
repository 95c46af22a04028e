// Who joins the Kit's fight. Pure but for the dice.
import { mod } from "../../../catalogue/data";
import type { MonsterRow } from "../../../catalogue/rows";
import type { CharacterRecord } from "../../../character/types";
import { initBonus } from "../../../combat/creature";
import { roll } from "../../../core/dice/rolls";
import { clamp } from "../../../core/geo";
import { isNumber } from "../../../core/read";
import type { Sheet } from "../../../rules/types";
import { int } from "./common";
import { type KitEncounter, type KitEntry, normEntry } from "./encounter";

/** A monster's hit points: the average, or rolled where asked for or where there is no average. */
export function monsterHp(m: MonsterRow, rollIt: boolean): number {
  const average = isNumber(m.hp) ? Math.max(0, Math.round(m.hp)) : 0;
  const rolled = (rollIt || !average) && m.hp_formula ? roll(m.hp_formula) : null;
  return rolled ? Math.max(1, rolled.total) : average;
}

/** The most copies of a monster that join at once. */
export const QTY_MAX = 12;

/** Entries for 1 to 12 of a monster, numbered on from those in the fight; one that comes alone keeps its plain name. */
export function monsterEntries(fight: KitEncounter, m: MonsterRow, qty: number, rollIt: boolean): KitEntry[] {
  const count = clamp(Math.trunc(qty), 1, QTY_MAX);
  const have = fight.entries.filter(({ mon }) => mon === m.name).length;
  return Array.from({ length: count }, (_, i) => {
    const hp = monsterHp(m, rollIt);
    return normEntry({
      name: count > 1 || have ? `${m.name} ${have + i + 1}` : m.name,
      kind: "monster",
      mon: m.name,
      initBonus: initBonus(m),
      hp,
      maxHp: hp,
      ac: m.ac,
    })!;
  });
}

/** A character's entry, with its numbers as they are now. Without a sheet it still joins, with untracked hit points. */
export function pcEntry(c: CharacterRecord, s: Sheet | null): KitEntry {
  const dex = int(c.base?.dex, 10) + int(c.asi?.dex, 0);
  const maxHp = isNumber(s?.hpMax) && s.hpMax > 0 ? s.hpMax : 0;
  return normEntry({
    name: c.name || "Unnamed character",
    kind: "pc",
    charId: `${c.id}`,
    initBonus: isNumber(s?.init) ? s.init : mod(dex),
    maxHp,
    hp: maxHp && isNumber(s?.hpCur) ? s.hpCur : maxHp,
    ac: s?.ac,
  })!;
}
