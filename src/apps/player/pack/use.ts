// Using things up and spending charges, from an open row of the Pack.
import { isDead } from "../../../character/record";
import type { InventoryEntry } from "../../../character/types";
import type { RollKind } from "../../../core/dice/rolls";
import { button, el, row } from "../../../core/elements";
import { clamp } from "../../../core/geo";
import { once } from "../../../core/taps";
import { counted } from "../../../core/words";
import { chargesMax, liveEntry } from "../../../gear/inventory";
import { stackKey } from "../../../gear/stack";
import { loadSheet } from "../../../rules/sheet";
import { itemHealDice, itemRechargeDice } from "../../../rules/tables";
import { char } from "../app/app";
import { edit } from "../app/edit";
import { toast } from "../app/sheets";
import { hpBounds, takeHealing } from "../play/hp";
import { forSameCharacter, rollAndReport } from "../rolls/report";
import { useInTurn } from "./inturn";
import { takeOne } from "./undo";

/** The entry as it is now; null, and the player told, when it has left the Pack since its row was drawn. */
export function stillHeld(e: InventoryEntry): InventoryEntry | null {
  const entry = char && liveEntry(char, e);
  if (!entry) toast(`${e.name} is no longer in your pack`);
  return entry;
}

// ---------------------------------------------------------------- consumables

/** What is being used while its dice are out: a second tap must not use it again. */
const inUse = new Set<string>();

/** The buttons of a consumable: drinking heals as any healing does. `onUsed` runs once one is used up. */
export function useRow(e: InventoryEntry, onUsed?: () => void): HTMLElement {
  const dice = itemHealDice(e.item);
  const used = (isUsed: boolean) => {
    if (isUsed) onUsed?.();
    return isUsed;
  };
  if (!dice) {
    const use = async () => {
      const entry = stillHeld(e);
      const isUsed = entry !== null && takeOne(entry);
      if (isUsed) toast(`used ${entry.name}`);
      return used(isUsed);
    };
    return once(row(button("Use one", () => void useInTurn(e, use))));
  }

  /** Runs one way of using it up, with the other out of reach meanwhile. */
  const alone = (use: (entry: InventoryEntry) => Promise<boolean>) => async () => {
    const entry = stillHeld(e);
    const key = `${char?.id} ${stackKey(e)}`;
    if (!entry || inUse.has(key)) return;
    inUse.add(key);
    for (const one of [drink, feed]) one.disabled = true;
    try {
      await useInTurn(entry, async () => used(await use(entry)));
    } finally {
      inUse.delete(key);
      for (const one of [drink, feed]) one.disabled = false;
    }
  };
  const drink = button(
    `Drink: heal ${dice}`,
    alone((entry) => drinkOne(entry, dice)),
    "rolls",
  );
  const feed = button(
    `Feed to someone (roll ${dice})`,
    alone((entry) => feedOne(entry, dice)),
    "rolls",
  );
  feed.title =
    "pour it into another creature now: roll the healing and take one from your pack - the DM or that player applies it. To hand the potion over unopened, use Give to...";
  return once(row(drink, feed));
}

/** Rolls for an entry. Null when nothing came of it, or when it has left the Pack by then. */
async function rollFor(
  e: InventoryEntry,
  dice: string,
  kind: RollKind,
  label: string,
): Promise<{ total: number; entry: InventoryEntry } | null> {
  const res = await rollAndReport(dice, kind, `${e.name} - ${label}`);
  const entry = res && stillHeld(e);
  return entry && { total: Math.max(0, res.total), entry };
}

/** Answers whether it was drunk. */
async function drinkOne(e: InventoryEntry, dice: string): Promise<boolean> {
  if (isDead(char)) {
    toast("dead - a potion cannot bring you back");
    return false;
  }
  const rolled = await rollFor(e, dice, "potion", "drunk");
  if (!rolled || !char) return false;
  const s = await forSameCharacter(loadSheet(char)).catch((failure) => {
    console.error("[player] no sheet to heal on", failure);
    toast(`your sheet could not be worked out - ${e.name} is still in your pack`, "bad");
    return null;
  });
  const entry = s && stillHeld(rolled.entry);
  const done = entry && takeHealing(rolled.total, hpBounds(s));
  if (!done || done.dead) return false;
  takeOne(entry);
  const healed = done.healed ? `+${done.healed} hit points` : "already at full - nothing healed";
  toast(`${e.name}: rolled ${rolled.total}, ${healed}`);
  return true;
}

/** Answers whether it was fed to somebody. */
async function feedOne(e: InventoryEntry, dice: string): Promise<boolean> {
  const rolled = await rollFor(e, dice, "healing", "given to another creature");
  if (!rolled) return false;
  takeOne(rolled.entry);
  toast(`${e.name}: ${rolled.total} hit points for the one you fed it to - tell the DM who`);
  return true;
}

// ---------------------------------------------------------------- charges

/** More than these are not drawn one by one. */
const PIPS_MAX = 20;

const usedOf = (e: InventoryEntry): number => clamp(Math.floor(e.chargesUsed ?? 0), 0, chargesMax(e));

/** What is left of an entry's charges: "5/7 charges"; "" for an item without. */
export function chargesText(e: InventoryEntry): string {
  const max = chargesMax(e);
  return max ? `${max - usedOf(e)}/${max} charges` : "";
}

/** The charges of an entry, spent and regained one by one. Only for an item that has any. */
export function chargesRow(e: InventoryEntry): HTMLElement {
  const [max, used] = [chargesMax(e), usedOf(e)];
  const made = el("div", "charges");
  made.append(el("span", "hint", "Charges"), el("b", "fig", `${max - used}/${max}`));

  /** Quick taps come before the row is drawn again, so each counts from what is spent by then. */
  const set = (count: (used: number) => number) => {
    edit(() => {
      const entry = stillHeld(e);
      if (!entry) return false;
      const next = clamp(count(usedOf(entry)), 0, max);
      if (next) entry.chargesUsed = next;
      else delete entry.chargesUsed;
    });
  };

  if (max <= PIPS_MAX) {
    const pips = el("div", "pips");
    for (let i = 1; i <= max; i++) {
      const isSpent = i <= used;
      const pip = button("", () => set(() => (isSpent ? i - 1 : i)), isSpent ? "pip spent" : "pip");
      pip.ariaLabel = `${e.name} charge ${i} of ${max}, ${isSpent ? "spent" : "left"}`;
      pips.append(pip);
    }
    made.append(pips);
  }

  const regains = itemRechargeDice(e.item);
  const isRolled = /d/.test(regains);
  const recharge = async () => {
    if (!regains || regains === "all") {
      set(() => 0);
      return toast(`${e.name}: charges back to ${max}`);
    }
    if (!isRolled) {
      set((spent) => spent - Number(regains));
      return toast(`${e.name}: ${regains} charges back`);
    }
    const rolled = await rollFor(e, regains, "recharge", "recharge");
    if (!rolled) return;
    const back = Math.min(usedOf(rolled.entry), rolled.total);
    set((spent) => spent - back);
    toast(`${e.name}: rolled ${rolled.total}, ${counted(back, "charge")} back`);
  };
  const spend = button("Spend 1", () => set((spent) => spent + 1));
  spend.disabled = used >= max;
  const again = button(
    isRolled ? `Recharge (roll ${regains})` : "Recharge",
    () => void recharge(),
    isRolled ? "rolls" : "",
  );
  again.disabled = !used;
  const what = regains && regains !== "all" ? `the item regains ${regains}` : "back to full";
  again.title = `at dawn, or when the DM says - ${what}`;
  made.append(row(spend, again));
  return made;
}
