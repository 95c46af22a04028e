// The rules of hit points, worked on a record in place. Numbers are read as their leading digits, and never below 0.

import { isDead } from "../../../../character/record";
import type { CharacterRecord, HitPoints } from "../../../../character/types";
import { wholeNumber } from "../../../../character/values";
import type { DeathSaves } from "../../../../core/board/types";
import type { RollResult } from "../../../../core/dice/rolls";
import type { DamageTaken, HealingTaken, HpBounds } from "../hp";

/** How a hit or a save killed; "" when it did not. */
export type Death = "" | "massive" | "saves";

/** The record's hit points. An older record may have none. */
export function hpOf(c: CharacterRecord): HitPoints {
  c.hp ??= { cur: null, temp: 0, rolls: [], bonusPerLevel: 0 };
  return c.hp;
}

const maxOf = (o: HpBounds) => wholeNumber(o.max, 1);

/** The current hit points: the record's own, else the sheet's, else the maximum. */
export function currentHp(c: CharacterRecord, o: HpBounds): number {
  const known = [c.hp?.cur, o.cur].find(Number.isFinite);
  return Math.min(maxOf(o), wholeNumber(known ?? maxOf(o), 0));
}

/** The death saves so far, none where the record has no tally. */
export function deathSaves(c: CharacterRecord): DeathSaves {
  const count = (value: unknown) => Math.min(3, wholeNumber(value, 0));
  return { s: count(c.hp?.deathSaves?.s), f: count(c.hp?.deathSaves?.f) };
}

/** Sets the hit points. Whoever falls, or is up, starts with no death saves. */
export function setHp(c: CharacterRecord, to: number, o: HpBounds): void {
  const hp = hpOf(c);
  const wasUp = currentHp(c, o) > 0;
  hp.cur = Math.min(maxOf(o), wholeNumber(to, 0));
  if (hp.deathSaves && (wasUp || hp.cur > 0)) hp.deathSaves = { s: 0, f: 0 };
}

/** Whether damage would bring a character down that is up, without killing it at once. */
export function wouldFall(c: CharacterRecord, n: number, o: HpBounds): boolean {
  const before = currentHp(c, o);
  const rest = wholeNumber(n, 0) - wholeNumber(c.hp?.temp, 0);
  return before > 0 && rest >= before && rest - before < maxOf(o);
}

/**
 * Takes damage. Temporary hit points go first; what is left may kill at once, or count as failed death saves. Whoever `endures`
 * keeps 1 hit point in place of falling.
 */
export function hurt(
  c: CharacterRecord,
  n: number,
  o: HpBounds & { crit?: boolean; endures?: boolean },
): DamageTaken & { death: Death } {
  const hp = hpOf(c);
  const wasDead = isDead(c);
  const before = currentHp(c, o);
  const took = wholeNumber(n, 0);
  const temp = wholeNumber(hp.temp, 0);
  const soaked = Math.min(temp, took);
  const rest = took - soaked;
  const massive = rest > 0 && rest - before >= maxOf(o);
  const fails = rest > 0 && before === 0 && !massive ? (o.crit ? 2 : 1) : 0;

  const stays = o.endures === true && wouldFall(c, n, o);
  if (soaked) hp.temp = temp - soaked;
  setHp(c, stays ? 1 : before - rest, o);
  if (massive) hp.deathSaves = { s: 0, f: 3 };
  if (fails) {
    const { s, f } = deathSaves(c);
    hp.deathSaves = s === 3 ? { s: 0, f: fails } : { s, f: Math.min(3, f + fails) }; // a hit ends stability
  }
  const kills = massive ? "massive" : fails && hp.deathSaves?.f === 3 ? "saves" : "";

  // The whole amount counts for concentration, temporary hit points or not.
  const conc = !c.concentration || !took ? "" : hp.cur === 0 ? "ended" : "save";
  const half = Math.max(10, Math.floor(took / 2));
  const dc = conc !== "save" ? 0 : c.edition === "one" ? Math.min(30, half) : half;
  if (conc === "ended") delete c.concentration;
  return { took, soaked, cur: hp.cur ?? 0, massive, deathFails: fails, conc, dc, death: wasDead ? "" : kills };
}

/** What a hit can change of a character. */
export interface Body {
  cur: number; // hit points
  temp: number;
  saves: DeathSaves;
  concentration: string; // "" for none
}

export const bodyOf = (c: CharacterRecord, o: HpBounds): Body => ({
  cur: currentHp(c, o),
  temp: wholeNumber(c.hp?.temp, 0),
  saves: deathSaves(c),
  concentration: c.concentration ?? "",
});

/** Gives back what a hit made of a body, death included. What has come since then stays. */
export function unhurt(c: CharacterRecord, was: Body, made: Body, o: HpBounds): void {
  const hp = hpOf(c);
  const { cur, temp, saves } = bodyOf(c, o);
  hp.cur = Math.min(maxOf(o), cur + Math.max(0, was.cur - made.cur));
  hp.temp = Math.max(temp, Math.min(was.temp, temp + was.temp - made.temp));
  const isSame = saves.s === made.saves.s && saves.f === made.saves.f;
  const fails = Math.max(0, made.saves.f - was.saves.f);
  const before = isSame ? was.saves : { s: saves.s, f: Math.max(0, saves.f - fails) };
  if (hp.deathSaves) hp.deathSaves = hp.cur > 0 ? { s: 0, f: 0 } : before;
  if (was.concentration && !c.concentration && hp.cur > 0) c.concentration = was.concentration;
}

/** Heals, unless the character is dead. */
export function heal(c: CharacterRecord, n: number, o: HpBounds): HealingTaken {
  const before = currentHp(c, o);
  if (isDead(c)) return { dead: true, healed: 0, cur: before, wasDown: true };
  setHp(c, before + wholeNumber(n, 0), o);
  const cur = currentHp(c, o);
  return { dead: false, healed: cur - before, cur, wasDown: before === 0 };
}

/** Gives temporary hit points where they are more than there are. */
export function giveTemp(c: CharacterRecord, n: number): { temp: number; kept: boolean } {
  const hp = hpOf(c);
  const had = wholeNumber(hp.temp, 0);
  const given = wholeNumber(n, 0);
  if (given <= had) return { temp: had, kept: true };
  hp.temp = given;
  return { temp: given, kept: false };
}

/** Counts a death save by its natural die; null when the character is up, stable or dead. */
export function countSave(
  c: CharacterRecord,
  res: RollResult,
): "up" | "success" | "failure" | "stable" | "dead" | null {
  const hp = hpOf(c);
  const { s, f } = deathSaves(c);
  if (isDead(c) || s === 3 || f === 3) return null;
  const natural = res.mode && res.rolls.length === 2 ? res.keep : (res.rolls[0] ?? res.total);
  if (natural === 20) {
    hp.cur = 1;
    hp.deathSaves = { s: 0, f: 0 };
    return "up";
  }
  const now = natural >= 10 ? { s: s + 1, f } : { s, f: Math.min(3, f + (natural === 1 ? 2 : 1)) };
  hp.deathSaves = now;
  return now.f === 3 ? "dead" : now.s === 3 ? "stable" : now.s > s ? "success" : "failure";
}

/** Makes a dying character stable; false when it is not dying. */
export function steady(c: CharacterRecord): boolean {
  const { s, f } = deathSaves(c);
  if (typeof c.hp?.cur !== "number" || c.hp.cur > 0 || isDead(c) || s === 3) return false;
  c.hp.deathSaves = { s: 3, f };
  return true;
}
