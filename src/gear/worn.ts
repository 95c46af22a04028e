// What a character has on after two screens changed it, each without knowing of the other. Pure.
import type { CharacterRecord, InventoryEntry } from "../character/types";
import { applyWeaponEquip, armorIdOf, isPackWeapon } from "./equip";
import { stackKey } from "./stack";

type Wearer = Pick<CharacterRecord, "armor" | "_armorBefore" | "shield" | "weapons" | "inventory">;

const isShield = (e: InventoryEntry): boolean => armorIdOf(e) === "shield";
const isSuit = (e: InventoryEntry): boolean => !!armorIdOf(e) && !isShield(e);

/** What the sheet wears out of the Pack, by its key; "" for nothing. */
const suitOf = ({ inventory, armor }: Wearer): string =>
  keyOf(inventory.find((e) => e.equipped && armorIdOf(e) === armor));
const shieldOf = ({ inventory, shield }: Wearer): string =>
  keyOf(shield ? inventory.find((e) => e.equipped && isShield(e)) : undefined);
const keyOf = (e: InventoryEntry | undefined): string => (e ? stackKey(e) : "");

/** Has one entry on and no other of its sort. False when it is not there. */
function wearOnly(c: Wearer, isSort: (e: InventoryEntry) => boolean, key: string): boolean {
  const sort = c.inventory.filter(isSort);
  const named = sort.filter((e) => stackKey(e) === key);
  const worn = named.find((e) => e.equipped) ?? named[0];
  for (const e of sort) e.equipped = e === worn;
  return worn !== undefined;
}

const inHand = ({ inventory }: Wearer) =>
  new Map(inventory.filter((e) => e.equipped && isPackWeapon(e.item)).map((e) => [stackKey(e), e]));

/**
 * Has the Pack and the sheet of a merged character agree. One suit and one shield are on: those of `mine` where it changed
 * them since `base`, else those of `theirs`. What has left the Pack comes off, and attack rows follow what is in hand.
 */
export function mergeWorn(base: Wearer, mine: Wearer, theirs: Wearer, merged: CharacterRecord): void {
  const last = (tell: (c: Wearer) => string) => (tell(base) === tell(mine) ? theirs : mine);

  const clad = last((c) => [c.armor, c._armorBefore, suitOf(c)].join("\n"));
  const suit = suitOf(clad);
  const { armor, _armorBefore } = clad;
  const isGone = !wearOnly(merged, isSuit, suit) && suit !== "";
  merged.armor = isGone ? _armorBefore || "none" : armor;
  if (_armorBefore && !isGone) merged._armorBefore = _armorBefore;
  else delete merged._armorBefore;

  const guarded = last((c) => `${c.shield} ${shieldOf(c)}`);
  const shield = shieldOf(guarded);
  merged.shield = wearOnly(merged, isShield, shield) || (guarded.shield && !shield);

  const [had, has] = [inHand(last((c) => JSON.stringify(c.weapons))), inHand(merged)];
  for (const [key, e] of had) if (!has.has(key)) applyWeaponEquip(merged, { ...e, equipped: false });
  for (const [key, e] of has) if (!had.has(key)) applyWeaponEquip(merged, e);
}
