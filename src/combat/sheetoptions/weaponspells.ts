// Spells that are cast through a weapon: a blow that goes by the caster's ability, or a staff that does for a while.

import type { AbilityKey, SpellRow } from "../../catalogue/rows";
import type { CharacterRecord, WeaponRow } from "../../character/types";
import type { Sheet } from "../../rules/types";
import { baseName } from "../attack";
import type { DamageRider } from "../effects";
import { keyOf, listOf, type Option } from "../options";
import type { SheetContext } from "../sheetoptions";
import { attacksWith } from "./weapons";

/** Such a spell, with the ability of whoever gives it. */
export interface WeaponSpell {
  opt: Option;
  spell: SpellRow;
  abil: AbilityKey;
}

/** Whether a spell is nothing without a weapon. */
export const isBlow = (spell: SpellRow | null): boolean =>
  keyOf(spell?.name) === "true-strike" && spell?.edition === "one";
const isStaff = (spell: SpellRow | null): boolean => keyOf(spell?.name) === "shillelagh";
export const needsWeapon = (spell: SpellRow | null): boolean => isBlow(spell) || isStaff(spell);

/** How often a cantrip has grown at a character's level. */
const steps = (s: Sheet) => [5, 11, 17].filter((from) => s.level >= from).length;

/** The attacks that these spells make of the character's weapons. */
export function weaponSpells(
  s: Sheet,
  ch: CharacterRecord,
  ctx: SheetContext,
  spells: readonly WeaponSpell[],
  onHits: readonly DamageRider[],
): Option[] {
  const rows = listOf(ch?.weapons).flatMap((row, i) => (row?.name && !row.unarmed ? [{ row, i }] : []));
  const attack = (row: WeaponRow, i: number): Option =>
    attacksWith(s, { row, id: `w:${i}`, numbers: ctx.computeAttack?.(s, row) }, ctx, onHits)[0]!;
  return spells.flatMap(({ opt, spell, abil }) => {
    if (isBlow(spell)) {
      return rows.map(({ row, i }): Option => {
        const hit = attack(swungBy(row, abil), i);
        const more = steps(s) ? [{ dice: `${steps(s)}d6`, type: "radiant" }] : [];
        const types = typesOf(hit, "radiant");
        return {
          ...hit,
          ...types,
          id: `${opt.id}:w:${i}`,
          name: `${opt.name} (${row.name})`,
          dmg: [...hit.dmg, ...more],
        };
      });
    }
    const die = spell.edition === "one" ? (["1d8", "1d10", "1d12", "2d6"][steps(s)] ?? "1d8") : "1d8";
    return rows
      .filter(({ row }) => /^(?:club|quarterstaff)$/.test(baseName(row)))
      .map(({ row, i }): Option => {
        const own = (s.mods[abil] ?? 0) > (s.mods.str ?? 0) ? abil : "str";
        const hit = attack({ ...swungBy(row, own), dmg1: die, dmg2: null, grip2: false, magic: true }, i);
        const types = spell.edition === "one" ? typesOf(hit, "force") : {};
        return {
          ...hit,
          ...types,
          id: `w:${i}:${keyOf(spell.name)}`,
          name: `${row.name} (${spell.name})`,
          after: spell.name,
        };
      });
  });
}

/** The row with any ability, which a stored one cannot name. */
const swungBy = (row: WeaponRow, abil: AbilityKey): WeaponRow => ({ ...row, abil: abil as WeaponRow["abil"] });

/** The weapon's own damage type, or another one as its user picks. */
const typesOf = ({ dmg: [first] }: Option, other: string): Pick<Option, "types"> =>
  first?.type ? { types: [first.type, other] } : {};
