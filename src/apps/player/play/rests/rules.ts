// The rules of resting, worked on a record in place. `s` is a sheet of that record; whatever a rest or a Hit Die has changed
// since it was drawn is read from the record itself.

import { editionOf } from "../../../../catalogue/data";
import { isDead } from "../../../../character/record";
import type { CharacterRecord } from "../../../../character/types";
import { wholeNumber } from "../../../../character/values";
import { shortRestCasts } from "../../../../combat/freecasts";
import type { RestCount } from "../../../../feel/moments";
import { hitDiceSpent } from "../../../../rules/sheet/defence";
import { own } from "../../../../rules/tables";
import type { Sheet } from "../../../../rules/types";
import { currentHp, hpOf, setHp } from "../hp/rules";

type HitDice = Pick<Sheet, "level" | "hitDicePool" | "hitDie" | "hpMax">;

const noSlots = (): number[] => Array(9).fill(0);

const sum = (counts: readonly unknown[]): number => counts.reduce<number>((all, n) => all + wholeNumber(n, 0), 0);

/** Uses spent of a resource. */
const spentOf = (c: CharacterRecord, key: string): number => wholeNumber(own(c.res, key), 0);

/** What the character has now, to be compared after a rest. A pool of points counts as one use, however much is gone. */
export function countFor(c: CharacterRecord, s: Pick<Sheet, "resources" | "hpMax">): RestCount {
  const pools = new Set(s.resources.filter(({ pool }) => pool).map(({ key }) => key));
  const uses = Object.entries(c.res ?? {}).map(([key, spent]) =>
    pools.has(key) ? Math.min(1, wholeNumber(spent, 0)) : spent,
  );
  return {
    hp: currentHp(c, { max: s.hpMax }),
    hd: -wholeNumber(c.hp?.hdSpent, 0),
    slots: -sum([...(c.slots ?? []), ...(c.pactSlots ?? [])]),
    uses: -sum(uses),
  };
}

// ---------------------------------------------------------------- Hit Dice

/** The Hit Dice by size, largest first. Where the classes are not known, all are of the first one's size. */
export function diceOf({ hitDicePool, hitDie, level }: Omit<HitDice, "hpMax">): Sheet["hitDicePool"] {
  return hitDicePool.length ? hitDicePool : [{ die: hitDie, count: level }];
}

/** Hit Dice of one size that are left. */
export function diceLeft(c: CharacterRecord, s: HitDice, die: number): number {
  return hitDiceSpent(c, diceOf(s), s.level).hdLeftBy[die] ?? 0;
}

/** Writes how many dice of each size are spent, and the total that belongs to it. */
function storeSpent(c: CharacterRecord, counts: readonly (readonly [die: number, spent: number])[]): void {
  const spent = counts.filter(([, n]) => n > 0);
  Object.assign(hpOf(c), { hdSpentBy: Object.fromEntries(spent), hdSpent: sum(spent.map(([, n]) => n)) });
}

/** Spends one Hit Die and heals by what it came to. Answers the hit points gained. */
export function spendDie(c: CharacterRecord, s: HitDice, die: number, total: number): number {
  const dice = diceOf(s);
  const { hdSpentBy } = hitDiceSpent(c, dice, s.level);
  storeSpent(
    c,
    dice.map((size) => [size.die, Math.min(size.count, (hdSpentBy[size.die] ?? 0) + (size.die === die ? 1 : 0))]),
  );
  const bounds = { max: s.hpMax };
  const before = currentHp(c, bounds);
  setHp(c, before + total, bounds);
  return currentHp(c, bounds) - before;
}

/** The largest dice come back first: all of them, or by the 2014 rules half the level's worth. */
function regainDice(c: CharacterRecord, s: HitDice): void {
  const dice = diceOf(s);
  const { hdSpentBy, hdSpent } = hitDiceSpent(c, dice, s.level);
  let back = c.edition === "one" ? hdSpent : Math.max(1, Math.floor(s.level / 2));
  storeSpent(
    c,
    dice.map(({ die }) => {
      const spent = hdSpentBy[die] ?? 0;
      const regained = Math.min(back, spent);
      back -= regained;
      return [die, spent - regained];
    }),
  );
}

// ---------------------------------------------------------------- rests

/** Takes a short rest; answers the sorcery points that it brought back. */
export function restShort(
  c: CharacterRecord,
  s: Pick<Sheet, "resources" | "pactMagic" | "classEntries" | "grantCasting" | "classFreeCasts">,
): number {
  c.res ??= {};
  for (const key of shortRestCasts(s)) delete c.res[key];
  for (const { key, max, rest } of s.resources) {
    const spent = spentOf(c, key);
    if (rest === "short") delete c.res[key];
    else if (rest === "short1" && spent > 0) c.res[key] = Math.min(spent, max) - 1;
  }
  if (s.pactMagic) c[s.pactMagic.store] = noSlots();
  return restoreSorcery(c, s);
}

const SORCERY = "sorcery_points";

/** A 2014 Sorcerer of level 20 regains four points on a short rest. */
function restoreSorcery(c: CharacterRecord, s: Pick<Sheet, "resources" | "classEntries">): number {
  const entries = s.classEntries.filter(({ name }) => name.trim().toLowerCase() === "sorcerer");
  const isMaster = sum(entries.map(({ level }) => level)) >= 20 && editionOf(entries[0]?.def) !== "one";
  const max = s.resources.find(({ key }) => key === SORCERY)?.max || Number.POSITIVE_INFINITY;
  const used = Math.min(spentOf(c, SORCERY), max);
  if (!isMaster || !used) return 0;
  const gain = Math.min(4, used);
  c.res[SORCERY] = used - gain;
  return gain;
}

/** Takes a long rest. Nothing changes for the dead: false. */
export function restLong(c: CharacterRecord, s: HitDice & Pick<Sheet, "pactMagic">): boolean {
  if (isDead(c)) return false;
  regainDice(c, s);
  Object.assign(hpOf(c), { cur: s.hpMax, temp: 0, deathSaves: { s: 0, f: 0 } });
  const exhaustion = wholeNumber(c.exhaustion, 0);
  if (exhaustion > 0) c.exhaustion = exhaustion - 1;
  delete c.concentration;
  c.slots = noSlots();
  if (s.pactMagic) c[s.pactMagic.store] = noSlots();
  c.res = {};
  return true;
}
