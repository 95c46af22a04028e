// What a finished adventure changes in the character that played it.
import type { CharacterRecord, InventoryEntry } from "../../../character/types";
import { FOUND } from "../../../gear/found";
import { own } from "../../../rules/tables/namemap";
import type { Adventure } from "../format";
import type { RunRecord } from "../run";

const MAX_QUANTITY = 9999;
const MAX_NOTE = 300;

/**
 * The character with what the adventure changed, and each change in a sentence. The record given stays as it is. Call it
 * once a run: a second time would count every gain again.
 */
export function returnToPlayer(
  character: CharacterRecord,
  run: RunRecord,
  adventure: Adventure,
): { character: CharacterRecord; changes: string[] } {
  const back = structuredClone(character);
  const { hero, stats } = run;
  const changes: string[] = [];

  const hp = Math.min(stats.maxHp, Math.max(0, hero.hp));
  back.hp ??= { cur: null, temp: 0, rolls: [], bonusPerLevel: 0 };
  back.hp.cur = hp === stats.maxHp ? null : hp;
  changes.push(`Hit points: ${hp} of ${stats.maxHp}.`);

  if (hero.gold) {
    changeGold(back, hero.gold);
    changes.push(`Gold: ${hero.gold > 0 ? "+" : ""}${hero.gold} gp.`);
  }
  if (hero.xp) changes.push(addExperience(back, hero.xp));

  if (!Array.isArray(back.inventory)) back.inventory = [];
  for (const [id, qty] of Object.entries(hero.items)) {
    if (!qty) continue;
    const { name, text } = own(adventure.items, id) ?? { name: id, text: "" };
    addItem(back.inventory, name, qty, text, `${FOUND}${adventure.title}${text && `: ${text}`}`);
    changes.push(`Item: ${times(name, qty)}.`);
  }
  for (const [name, potion] of Object.entries(stats.potions)) {
    const used = potion.qty - (own(hero.potions, name)?.qty ?? 0);
    if (used <= 0) continue;
    back.inventory = without(back.inventory, name, used);
    changes.push(`Used: ${times(name, used)}.`);
  }
  return { character: back, changes };
}

const times = (name: string, n: number) => (n > 1 ? `${name} x${n}` : name);

/** Platinum pays for what the gold does not cover; the rest of a debt is forgiven. */
function changeGold(character: CharacterRecord, change: number): void {
  const coins = { ...{ cp: 0, sp: 0, ep: 0, gp: 0, pp: 0 }, ...character.coins };
  coins.gp = (coins.gp || 0) + change;
  if (coins.gp < 0) {
    const broken = Math.min(coins.pp || 0, Math.ceil(-coins.gp / 10));
    coins.pp -= broken;
    coins.gp = Math.max(0, coins.gp + 10 * broken);
  }
  character.coins = coins;
}

function addExperience(character: CharacterRecord, xp: number): string {
  if (typeof character.xp !== "number") {
    return `XP earned: ${xp} (your Player sheet does not track XP; level up there when your table says so).`;
  }
  character.xp += xp;
  return `XP: +${xp}.`;
}

/** Adds to an entry that an earlier adventure left, or makes a new one: of two books each keeps what stands in it. */
function addItem(inventory: InventoryEntry[], name: string, qty: number, text: string, note: string): void {
  const isSame = ({ note: known = "" }: InventoryEntry) => known.includes(text) || note.startsWith(known);
  const held = inventory.find((entry) => entry.name === name && entry.custom && isSame(entry));
  if (held) {
    held.qty = Math.min(MAX_QUANTITY, (held.qty || 0) + qty);
    if (text) held.note ||= note.slice(0, MAX_NOTE);
  } else {
    const entry = { name, qty: Math.min(MAX_QUANTITY, qty), equipped: false, attuned: false };
    inventory.push({ ...entry, note: note.slice(0, MAX_NOTE), item: {}, custom: true });
  }
}

/** The inventory without `used` of a name, taken from its entries in order. */
function without(inventory: readonly InventoryEntry[], name: string, used: number): InventoryEntry[] {
  let left = used;
  return inventory.flatMap((entry) => {
    if (entry.name !== name) return [entry];
    const taken = Math.min(left, Math.max(0, entry.qty));
    left -= taken;
    return entry.qty > taken ? [{ ...entry, qty: entry.qty - taken }] : [];
  });
}
