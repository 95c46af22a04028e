// The dice of an act, rolled before its request leaves. They reach the DM inside the request: no roll card, no report.

import { attackMode, autoCrit, modeWhy, type RollMode } from "../../../combat/modes";
import type { Option } from "../../../combat/options";
import { flatValue } from "../../../combat/options";
import { distFt } from "../../../combat/range";
import { addsToCrit, attackExpr, damageExpr, hitExpr, sharedExpr, sharedWord } from "../../../combat/rules";
import { enemyNear, turnKey } from "../../../combat/sneak";
import { dartShares, scaleDice } from "../../../combat/spelloptions";
import type { ActRoll, DiceTotal } from "../../../core/bus/types";
import { rollAsk } from "../../../core/dice/rolls";
import { check } from "../../../core/fields";
import { findById } from "../../../core/read";
import { counted } from "../../../core/words";
import { board, char } from "../app/app";
import { readKey, writeKey } from "../app/device";
import { ownToken } from "../app/header/seat";
import { markDie } from "../rolls/modes";
import { askPool } from "./actroll/pool";
import type { AimPick } from "./aim";

/** What became of rolling an act. */
export type RolledAct =
  | { did: "rolled"; roll: ActRoll; pool?: number } // `pool`: hit points to take from the option's pool
  | { did: "cancelled"; told?: true } // the player closed the dice, or the pool is empty and that was told: send nothing
  | { did: "nothing" }; // the option rolls nothing: send it without dice

type Damage = ActRoll["dmg"][number];

const CANCELLED: RolledAct = { did: "cancelled" };
const NO_DAMAGE: Readonly<Damage> = { total: 0, faces: [] };

const groupsOf = (opt: Option) => opt.dmg.filter(({ dice }) => dice);

/** Rolls an option against the picked targets. Never rejects. */
export async function rollFor(opt: Option, picks: readonly AimPick[]): Promise<RolledAct> {
  if (opt.poolRes) return askPool(opt, picks);
  if (opt.kind === "attack") return opt.autoHit ? rollDarts(opt, picks) : rollAttacks(opt, picks);
  const expr = sharedExpr(opt);
  if (!expr) return { did: "nothing" };
  const rolled = await rollDamage(expr, `${opt.name} - ${sharedWord(opt)}`);
  return rolled ? done([], [rolled], [rolled.phys]) : CANCELLED;
}

const done = (atk: DiceTotal[], dmg: Damage[], typed: readonly boolean[]): RolledAct => ({
  did: "rolled",
  roll: {
    atk,
    dmg: dmg.map(({ total, faces, rider }) => ({ total, faces, ...(rider && { rider }) })),
    src: typed.includes(true) ? "phys" : "digital",
  },
});

/** Rolls damage, never below 0; flat damage needs no dice. Null when the player closed the box. */
export async function rollDamage(
  expr: string,
  label: string,
): Promise<{ total: number; faces: number[]; phys: boolean } | null> {
  const flat = flatValue(expr);
  if (flat !== null) return { total: Math.max(0, flat), faces: [], phys: false };
  const rolled = await rollAsk(expr, {}, { label });
  return rolled && { total: Math.max(0, rolled.total), faces: rolled.rolls.slice(0, 60), phys: rolled.phys === true };
}

/** Darts always hit. They are dealt in turn, and those at one pick are one roll. */
async function rollDarts(opt: Option, picks: readonly AimPick[]): Promise<RolledAct> {
  const groups = groupsOf(opt);
  const shares = dartShares(opt.targets ?? 3, picks.length);
  const dmg: Damage[] = [];
  const typed: boolean[] = [];
  for (const i of picks.keys()) {
    const n = shares[i] ?? 0;
    const crit = addsToCrit(opt, board.combat?.turn, picks[i]!.id);
    const expr = n > 0 ? damageExpr(scaleDice(groups, n), crit) : "";
    const rolled = expr ? await rollDamage(expr, `${opt.name} - ${counted(n, "dart")}`) : null;
    if (expr && !rolled) return CANCELLED;
    dmg.push(rolled ?? NO_DAMAGE);
    typed.push(rolled?.phys === true);
  }
  return done([], dmg, typed);
}

// ---------------------------------------------------------------- attacks

async function rollAttacks(opt: Option, picks: readonly AimPick[]): Promise<RolledAct> {
  const expr = attackExpr(opt);
  if (!expr) return { did: "nothing" };
  const atk: DiceTotal[] = [];
  const dmg: Damage[] = [];
  const typed: boolean[] = [];
  let sneak = sneakDice(opt);
  for (const pick of picks) {
    const bonus = await markDie(`${opt.name} - attack`);
    const { mode, why } = phoneMode(opt, pick);
    const label = `${opt.name} - attack${why.length ? ` (${why.join("; ")})` : ""}`;
    const d20 = await rollAsk(expr, { adv: mode === "adv", dis: mode === "dis" }, { label });
    if (!d20) return CANCELLED;
    typed.push(d20.phys === true);
    atk.push({ total: d20.total + bonus, faces: d20.rolls.slice(0, 2) });

    const natural = d20.mode ? d20.keep : (d20.rolls[0] ?? 0);
    const groups = groupsOf(opt);
    if (natural === 1 || !groups.length) {
      dmg.push(NO_DAMAGE);
      continue;
    }
    const crit = natural >= (opt.critMin ?? 20) || isAutoCrit(pick);
    const rolled = await rollDamage(hitExpr(opt, groups, crit, against(pick).ft), `${opt.name} - damage`);
    if (!rolled) return CANCELLED;
    typed.push(rolled.phys);
    const entry: Damage = { total: rolled.total, faces: rolled.faces };
    dmg.push(entry);
    if (!sneak) continue;
    const rider = await rollDamage(damageExpr([sneak], crit), `${opt.name} - Sneak Attack`);
    sneak = null; // once an act, and not asked for again when the player closed it
    if (rider) entry.rider = { total: Math.min(999, rider.total), faces: rider.faces.slice(0, 20) };
    typed.push(rider?.phys === true);
  }
  return done(atk, dmg, typed);
}

/** Where the target of a pick stands; null unless both tokens are on the board. */
function against({ id }: AimPick) {
  const [own, target] = [ownToken(), findById(board.minis, id)];
  return { own, target, ft: own && target ? distFt(own, target) : null };
}

/** How the d20 against a target is rolled, as far as the phone can tell, and why. */
export function phoneMode(opt: Option, pick: AimPick): { mode: RollMode; why: string[] } {
  const { own: attacker, target, ft } = against(pick);
  const near = enemyNear(attacker, board.minis);
  const edition = char?.edition || null;
  const found = attackMode({ attacker, target, opt, ft, band: pick.band, enemyNear: near, edition });
  return { mode: found.mode, why: modeWhy(found) };
}

function isAutoCrit(pick: AimPick): boolean {
  const { target, ft } = against(pick);
  return autoCrit(target, ft) !== "";
}

// ---------------------------------------------------------------- Sneak Attack

const SNEAK_KEY = "kestrelon.sneakAuto";

let isAuto: boolean | null = null; // until it was read

const sneaks = () => {
  isAuto ??= readKey(SNEAK_KEY) !== "0";
  return isAuto;
};

/** Whether the character has made its Sneak Attack of this turn. */
export function sneakUsed(): boolean {
  const now = turnKey(board.combat);
  return now !== "" && ownToken()?.sneakAt === now;
}

const sneakRider = (opt: Option) => opt.riders?.find(({ when, dice }) => when === "sneak" && dice) ?? null;

/** Whether an option may be a Sneak Attack. */
export const canSneak = (opt: Option): boolean => sneakRider(opt) !== null;

const sneakDice = (opt: Option) => (sneaks() && !sneakUsed() ? sneakRider(opt) : null);

/** The switch that adds Sneak Attack whenever it qualifies. The device keeps it. */
export function sneakSwitch(): HTMLElement {
  const words = `Sneak Attack when it qualifies (the DM checks)${sneakUsed() ? " - used this turn" : ""}`;
  return check(words, sneaks(), (isOn) => {
    isAuto = isOn;
    writeKey(SNEAK_KEY, isOn ? "1" : "0");
  });
}
