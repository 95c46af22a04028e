// How the open character's hit points change, by the rules and in one place, always on the player's own action. Amounts are
// read as whole numbers of 0 or more. Each operation reports its edit, and does nothing while no character is open.

import { wholeNumber } from "../../../character/values";
import { featureRule } from "../../../combat/features";
import type { RollResult } from "../../../core/dice/rolls";
import { feel } from "../../../feel/feel";
import { moment } from "../../../feel/moments";
import { whenSettled } from "../../../feel/tray";
import type { Sheet, SheetResource } from "../../../rules/types";
import { char } from "../app/app";
import { ownToken } from "../app/header/seat";
import { hooks } from "../app/hooks";
import { markDirty, noteDeath } from "../app/save";
import { toast } from "../app/sheets";
import { countSave, giveTemp, heal, hurt, steady, wouldFall } from "./hp/rules";
import { spentOf, useResource } from "./resources/uses";

/** The hit points of the sheet. */
export interface HpBounds {
  max: number;
  cur?: number; // counts while the character's own were never set
}

/** The bounds that a sheet gives. One that is not whole may say too little, and nobody loses hit points for that. */
export function hpBounds({ ok, hpMax, hpCur, char }: Pick<Sheet, "ok" | "hpMax" | "hpCur" | "char">): HpBounds {
  const stored = wholeNumber(char.hp?.cur, 0);
  return ok || stored <= hpMax ? { max: hpMax, cur: hpCur } : { max: stored, cur: stored };
}

/** What a hit did. */
export interface DamageTaken {
  took: number; // the whole amount
  soaked: number; // of it, what temporary hit points took
  cur: number; // hit points now
  massive: boolean; // killed at once
  deathFails: 0 | 1 | 2; // failed death saves added
  conc: "" | "ended" | "save"; // concentration: untouched, lost, or to be saved
  dc: number; // of that save, else 0
}

/** The trait that lets the open character keep 1 hit point where this damage would bring it down; null for none. */
export function enduranceFor(n: number, s: Sheet | null): SheetResource | null {
  if (!s || !char || !wouldFall(char, n, hpBounds(s))) return null;
  return s.resources.find((one) => featureRule(one.name)?.endures && spentOf(s.char, one) < one.max) ?? null;
}

/**
 * Damage; `crit` for a critical hit, `endures` for the trait that its player uses against falling. Says itself what becomes of
 * concentration and when it kills at once.
 */
export function takeDamage(
  n: number,
  { endures, ...o }: HpBounds & { crit?: boolean; endures?: SheetResource | null },
): DamageTaken | null {
  const c = char;
  if (!c) return null;
  const spell = c.concentration;
  const { death, ...taken } = hurt(c, n, { ...o, endures: Boolean(endures) });
  if (endures) useResource(c, endures);
  if (death) noteDeath(death);
  if (taken.massive) {
    toast(`massive damage - ${taken.took - taken.soaked} against ${o.max} maximum hit points: dead`);
  }
  if (taken.conc === "ended") {
    toast(`concentration on ${spell} ends - you are unconscious`);
    hooks.refreshHeader();
  } else if (taken.conc === "save") {
    toast(
      `concentration on ${spell}: ${ownToken()?.conc ? "the DM asks for your CON save" : `CON save DC ${taken.dc}`}`,
    );
  }
  markDirty();
  return taken;
}

/** What healing did. */
export interface HealingTaken {
  dead: boolean; // nothing changed: the dead are not healed
  healed: number; // hit points gained
  cur: number;
  wasDown: boolean; // was at 0
}

/** Healing, up to the maximum. */
export function takeHealing(n: number, o: HpBounds): HealingTaken | null {
  if (!char) return null;
  const done = heal(char, n, o);
  if (!done.dead) markDirty();
  return done;
}

/** Temporary hit points do not add up: the higher amount stays. `kept`: it was the one already there. */
export function takeTempHp(n: number): { temp: number; kept: boolean } | null {
  if (!char) return null;
  const done = giveTemp(char, n);
  if (!done.kept) markDirty();
  return done;
}

/**
 * Counts a death save by its natural die, with its feedback; `curNow` are the hit points at this moment. "up": back on its
 * feet. "skipped": none was due, since the character is up, stable or dead.
 */
export function applyDeathSave(
  res: RollResult | null,
  curNow: number | null | undefined,
): "up" | "counted" | "skipped" {
  if (!res || !char || typeof curNow !== "number" || !(curNow <= 0)) return "skipped";
  const came = countSave(char, res);
  if (!came) return "skipped";
  if (came === "dead") noteDeath("saves");
  const { name } = char;
  markDirty();
  if (came === "up") {
    toast("natural 20 - back up with 1 hit point");
    void moment("Back on your feet", "A natural 20 - 1 hit point", "good");
    return "up";
  }
  if (came === "dead") void moment("Dead", `${name || "Your character"} failed three death saves`, "bad");
  else if (came === "stable") void moment("Stable", "Three successes - no more death saves", "good");
  else void whenSettled().then(() => feel(came === "success" ? "success" : "heartbeat"));
  return "counted";
}

/** Makes a dying character stable; false when it is not dying. */
export function applyStable(): boolean {
  const isSteady = char !== null && steady(char);
  if (isSteady) markDirty();
  return isSteady;
}
