// An item as a weapon to attack with.
import type { ItemSnapshot, WeaponRow } from "../character/types";

/** The one-digit bonus in a magic item's name, wherever it stands: "+1 Longsword", "Vicious +1 Longsword". */
const MAGIC_BONUS = /(?:^|\s)\+(\d)(?=\s|$)/;

/** A new attack row for an item, with the magic bonus of its name. The caller sets `fromPack`. */
export function weaponFromItem(item: ItemSnapshot): WeaponRow {
  const name = item.name ?? "";
  const bonus = Number(MAGIC_BONUS.exec(name)?.[1] ?? 0);
  return {
    name,
    cat: item.weapon_category ?? "",
    dmg1: item.dmg1 ?? "",
    dmg2: item.dmg2 || null,
    dmgType: item.dmg_type ?? "",
    props: (item.properties ?? []).filter((property): property is string => typeof property === "string"),
    range: item.range ?? "",
    ranged: item.type_code === "R",
    src: item.source ?? "",
    magic: item.magic === true,
    abil: "auto",
    prof: "auto",
    atkBonus: bonus,
    dmgBonus: bonus,
    grip2: false,
  };
}
