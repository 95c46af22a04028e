// How a joined phone reads a fight: whose turn it is, what is left of it, which options to offer and in what words. The DM's
// window judges requests by the same answers, so a phone never offers what would then be refused.

import type { CharacterRecord } from "../character/types";
import type { BoardCombat, ConditionEntry, Mini, PcUse, Turn } from "../core/board/types";
import type { ActResult, ActRoll, AimRing } from "../core/bus/types";
import { parseDiceExpr } from "../core/dice";
import type { DamageDice } from "../core/dice/upcast";
import { facesOf } from "./attack";
import { atZero } from "./down";
import { riderText } from "./effects";
import type { ScriptKey } from "./features";
import { conditionsOf } from "./held";
import { cursingOf } from "./laterdeeds";
import { diceText, flatValue, listOf, type Option, type OptionSlot, signed } from "./options";
import { type AreaSpec, type Body, boardShape, type RangeSpec, sideOf } from "./range";
import { myTurn } from "./seat";
import {
  type CreatureState,
  canUse,
  copyOf,
  NO_FIRST,
  NO_HIT,
  NOT_BEGUN,
  STILL_CURSED,
  type UseCheck,
  type UseCost,
} from "./turn";

/** The groups of options on the Fight tab. Free options stand with the actions, free moves in a group of their own. */
export type SlotGroup = OptionSlot | "move";

/** An option as the Fight tab offers it. */
export interface OptionRow {
  opt: Option; // the option
  ok: boolean; // it can be used now
  reason: string; // why not; "" when it can
  warn: string; // a warning that refuses nothing; "" for none
  cost: UseCost; // what using it takes; empty when refused
}

/** What an accepted act spends on the character's sheet. */
export interface SheetSpend {
  slot: number; // level of the spell slot, 0 for none
  res: string; // resource key, "" for none
  n: number; // uses of it
  conc: boolean; // the character concentrates on the option from now on
}

/** Why nothing but a reaction is offered outside the character's turn. */
export const NOT_YOUR_TURN = "not your turn";
/** Why an option whose part of the turn has a request out is not offered. */
export const WAITING = "waiting for the DM";
/** Refusals that mean that an option has no use at all now: its row is left out. */
export const STRUCTURAL: readonly string[] = [
  "not prone",
  "already standing",
  "not grappled",
  NO_FIRST,
  NO_HIT,
  NOT_BEGUN,
  STILL_CURSED,
];

const NO_TO_HIT = "no attack bonus on your sheet for it";

/** Scripted features that act on whoever uses them. */
const ON_SELF: ReadonlySet<ScriptKey> = new Set([
  "second-wind",
  "action-surge",
  "rage",
  "steady-aim",
  "quickened-spell",
  "twinned-spell",
  "patient-defense",
  "step-of-the-wind",
  "shield",
  "uncanny-dodge",
  "misty-step",
  "multiattack",
  "extra-attack",
  "cunning-action",
  "nimble-escape",
]);

// ---------------------------------------------------------------- options

/** Whether an option belongs to a group. */
export function inSlot(opt: Option | null | undefined, group: SlotGroup): boolean {
  if (!opt) return false;
  const own = opt.slot === "free" ? (opt.kind === "move" ? "move" : "action") : opt.slot;
  return own === group || opt.slot === group;
}

/** Whether a target must be picked on the board. */
export function needsTarget(opt: Option | null | undefined): boolean {
  if (!opt || (opt.scripted && ON_SELF.has(opt.scripted))) return false;
  if (opt.std === "attack") return true;
  if (opt.range?.self && !opt.range.area && !opt.area) return false;
  return opt.kind === "attack" || opt.kind === "save" || opt.kind === "heal" || (opt.targets ?? 0) >= 1;
}

/** The options of a group, in their order, with what the turn allows. `mine`: it is the character's turn. */
export function rowsFor(
  options: readonly Option[],
  turn: Turn | null,
  creature: CreatureState,
  group: SlotGroup,
  mine: boolean,
): OptionRow[] {
  return listOf(options)
    .filter((opt) => inSlot(opt, group))
    .map((opt) => ({ opt, ...verdict(opt, turn, creature, mine) }));
}

function verdict(opt: Option, turn: Turn | null, creature: CreatureState, mine: boolean): UseCheck {
  const refused = (reason: string): UseCheck => ({ ok: false, reason, warn: "", cost: {} });
  if (!mine && opt.slot !== "reaction") return refused(NOT_YOUR_TURN);
  try {
    const check = canUse(turn, opt, creature);
    const blind = check.ok && opt.kind === "attack" && !opt.autoHit && typeof opt.hit !== "number";
    return blind ? refused(NO_TO_HIT) : check;
  } catch (fault) {
    // One odd record from the table must not take the whole list away.
    console.error(`[combat] cannot judge ${opt.id}`, fault);
    return refused("the rules cannot say");
  }
}

/** The line under an option's name: how it is rolled, its damage, range and cost. "" when there is nothing to say. */
export function optDetail(opt: Option | null | undefined): string {
  if (!opt) return "";
  return [rollText(opt), damageText(opt), rangeText(opt.range), costText(opt.cost), targetsText(opt)]
    .filter(Boolean)
    .join(" · ");
}

const always = (n: number) => (n < 0 ? `${n}` : `+${n}`);

function rollText(opt: Option): string {
  if (typeof opt.hit === "number") return `${always(opt.hit)} to hit`;
  if (typeof opt.dc !== "number") return "";
  return opt.ability ? `DC ${opt.dc} ${opt.ability.toUpperCase()}` : `DC ${opt.dc}`;
}

function damageText(opt: Option): string {
  if (opt.highest || opt.tempHp || opt.overcomes) return `${sharedExpr(opt)} ${sharedWord(opt)}`;
  if (opt.healsAll) return "all hit points";
  if (opt.pool) return `${opt.pool} hit points to share`;
  const groups = listOf(opt.dmg).filter((group) => group.dice);
  if (!groups.length) return "";
  const dice = groups.map((group) => [diceText(group.dice), group.type].filter(Boolean).join(" ")).join(" + ");
  const chosen = opt.types ? " or another type" : "";
  const missed = opt.graze ? `, ${opt.graze} on a miss` : "";
  return `${dice}${chosen}${opt.halfOnSave ? ", half on save" : ""}${missed}${riderText(opt)}`;
}

/** What an option spends beyond its part of the turn; "" for nothing. */
export function costText(cost: Option["cost"]): string {
  if (!cost) return "";
  if ("la" in cost && cost.la > 1) return `costs ${cost.la}`;
  if ("res" in cost) return `uses ${cost.name || cost.res}`;
  if ("slot" in cost) return `level ${cost.level || 1} slot`;
  if (!("day" in cost)) return "";
  const level = /^Level \d(?= slots$)/.exec(cost.day)?.[0];
  return level ? `${level} slot (${cost.max ?? 1} a day)` : `${cost.max ?? 1}/day`;
}

function targetsText(opt: Option): string {
  if (opt.autoHit) return opt.targets === 1 ? "always hits" : `${opt.targets ?? 3} darts, each hits`;
  return (opt.targets ?? 0) > 1 ? `${opt.targets} targets` : "";
}

/** A range in words. */
export function rangeText(range: RangeSpec | null | undefined): string {
  if (!range) return "";
  const { reach, normal, long, area } = range;
  const parts: string[] = [];
  if (typeof reach === "number") parts.push(`reach ${reach} ft`);
  if (typeof normal === "number") parts.push(`${normal}${(long ?? 0) > normal ? `/${long}` : ""} ft`);
  if (parts.length) return parts.join(" or ");
  if (!range.self) return "";
  return area?.ft ? `self (${area.ft}-ft ${area.shape || "area"})` : "self";
}

/** The area that an option covers, or null. */
export function areaOf(opt: Option | null | undefined): AreaSpec | null {
  return [opt?.area, opt?.range?.area].find((area) => area && area.ft > 0) ?? null;
}

/**
 * The area as it lies around its user, or null. A circle that begins at a body grows by what that is wider than one square, half
 * of it on each side.
 */
export function areaAround(
  opt: Option | null | undefined,
  by: Pick<Body, "cells"> | null | undefined,
): AreaSpec | null {
  const area = areaOf(opt);
  if (!area || !opt?.range?.self || boardShape(area.shape) !== "circle") return area;
  return { ...area, ft: area.ft + (sideOf(by ?? {}) - 1) * 2.5 };
}

/** The circles to draw around whoever aims an option: reach or range, and a longer long range. */
export function ringsFor(opt: Option | null | undefined): AimRing[] {
  const { reach = 0, normal = 0, long = 0 } = opt?.range ?? {};
  const near = Math.max(reach, normal);
  return [...(near > 0 ? [{ ft: near, dashed: false }] : []), ...(long > near ? [{ ft: long, dashed: true }] : [])];
}

/** What to roll to hit; "" without an attack bonus. */
export function attackExpr(opt: Option | null | undefined): string {
  return typeof opt?.hit === "number" ? `1d20${always(Math.trunc(opt.hit))}` : "";
}

/** What to roll for damage groups; a critical hit doubles the dice and nothing else. */
export function damageExpr(groups: readonly DamageDice[], crit = false): string {
  return listOf(groups)
    .map(({ dice }) => {
      const expr = parseDiceExpr(dice, { allowNames: true });
      if (!expr) return dice;
      const terms = expr.terms.map(
        ({ n, sides, sign }, i) => `${sign < 0 ? "-" : i ? "+" : ""}${crit ? 2 * n : n}d${sides}`,
      );
      return terms.join("") + signed(expr.mod);
    })
    .filter(Boolean)
    .join("+");
}

/**
 * The damage of a hit. A critical one in melee rolls some weapon dice besides: `ft` is how far the target stands, where anybody
 * knows it.
 */
export function hitExpr(opt: Option, groups: readonly DamageDice[], crit: boolean, ft: number | null): string {
  const more = crit ? critDiceAt(opt, ft) : 0;
  const [first, ...others] = groups.filter(({ dice }) => dice);
  const faces = facesOf(first?.dice ?? "");
  if (!more || !first || !faces) return damageExpr(groups, crit);
  return [damageExpr([first], true), `${more}d${faces}`, damageExpr(others, true)].filter(Boolean).join("+");
}

/** How many weapon dice a critical hit at that distance rolls besides. */
export const critDiceAt = ({ critDice = 0, range }: Option, ft: number | null): number =>
  range?.reach && (ft ?? 0) <= range.reach ? critDice : 0;

/** Whether the option adds to a hit that was critical. */
export const addsToCrit = ({ adds }: Option, turn: Turn | null | undefined, targetId: string): boolean =>
  adds === true && turn?.flags.crit === targetId;

/** What damage comes to on average. */
export const averageOf = (groups: readonly DamageDice[]): number =>
  groups.reduce((all, { dice }) => {
    const { terms, mod } = parseDiceExpr(dice, { allowNames: true }) ?? { terms: [], mod: flatValue(dice) ?? 0 };
    return all + terms.reduce((sum, { n, sides, sign }) => sum + (sign * n * (sides + 1)) / 2, mod);
  }, 0);

/** What all targets of an option share: a save's damage, healing, temporary hit points, the hit points that it overcomes. */
export function sharedExpr({ kind, dmg, tempHp, overcomes, highest }: Option): string {
  const dice = tempHp ?? overcomes?.dice;
  const expr = dice ?? (kind === "save" || kind === "heal" ? damageExpr(listOf(dmg)) : "");
  const { terms, mod } = (highest && parseDiceExpr(expr)) || { terms: [], mod: 0 };
  return terms.length ? `${terms.reduce((sum, { n, sides, sign }) => sum + sign * n * sides, mod)}` : expr;
}

/** What that is, in a word. */
export const sharedWord = ({ kind, tempHp, overcomes }: Option): string =>
  tempHp ? "temporary hit points" : overcomes ? "hit points" : kind === "heal" ? "healing" : "damage";

// ---------------------------------------------------------------- turns

/** A copy of the character's turn as the board has it, else what `fresh` makes, else null. */
export function turnFor(
  combat: BoardCombat | null | undefined,
  ch: CharacterRecord | null | undefined,
  fresh?: () => Turn,
): Turn | null {
  const turn = combat?.turn;
  if (turn && ch?.id && turn.miniId === `pc:${ch.id}` && myTurn(combat, ch)) return copyOf(turn);
  return fresh?.() ?? null;
}

/** Feet left to move, never below 0. */
export function feetLeft(turn: Turn | null | undefined): number {
  const { speed = 0, dash = 0, used = 0 } = turn?.move ?? {};
  return Math.max(0, speed + dash - used);
}

/**
 * The character as the turn rules read it: its token if it has one, what it and the DM have spent for it in this fight, and with
 * the other tokens whom its curses hold.
 */
export function creatureFor(
  mini: Mini | null | undefined,
  ch: CharacterRecord | null | undefined,
  tally: PcUse | null | undefined,
  minis: readonly Mini[] = [],
): CreatureState {
  const res: Record<string, number> = Object.assign(Object.create(null), ch?.res);
  const slots = [...listOf(ch?.slots)];
  const pactSlots = [...listOf(ch?.pactSlots)];
  const id = ch?.id ?? "";
  const own = tally && Object.hasOwn(tally, id) ? tally[id] : null;
  for (const [key, n] of Object.entries(own ?? {})) {
    const [, pool, level] = /^(slot|pact):([1-9])$/.exec(key) ?? [];
    if (!pool) {
      res[key] = (res[key] ?? 0) + n;
      continue;
    }
    const counts = pool === "pact" ? pactSlots : slots;
    const at = Number(level) - 1;
    while (counts.length <= at) counts.push(0);
    counts[at] = (counts[at] ?? 0) + n;
  }
  const concOn = ch?.concentration ?? "";
  const cursing = cursingOf(concOn, mini?.id, minis);
  const creature: CreatureState = {
    ...(mini ?? { id: `pc:${id}` }),
    ...{ res, slots, pactSlots, concOn, cursing },
    ...(ch?.edition === "classic" && { is2014: true }),
  };
  return atZero(ch) ? { ...creature, conds: downConds(mini?.conds) } : creature;
}

// ---------------------------------------------------------------- at 0 hit points

/** The conditions with Unconscious and Prone among them. */
export function downConds(conds: readonly ConditionEntry[] | null | undefined): ConditionEntry[] {
  const held = conditionsOf({ conds: [...listOf(conds)] });
  const missing = (["unconscious", "prone"] as const).filter((id) => !held.some((entry) => entry.id === id));
  return [...listOf(conds), ...missing.map((id): ConditionEntry => ({ id, rounds: null, note: "0 HP", save: null }))];
}

// ---------------------------------------------------------------- results

/** What an accepted act spends on the sheet. Hit points are never among it. */
export function sheetSpend(cost: UseCost, opt: Option): SheetSpend {
  const { slot = 0, res = "", n = 1 } = cost ?? {};
  return { slot, res, n: res ? n : 0, conc: opt?.concentration === true };
}

/** A result in words, by the kind of what was resolved. */
export function resultWords(kind: string, result: ActResult | null | undefined): string {
  if (!result) return "";
  if (kind !== "attack" && kind !== "save") return "done";
  if (typeof result.hit !== "boolean") return "the DM judges it";
  if (kind === "save") return result.hit ? "failed its save" : "saved";
  return result.hit ? (result.crit ? "Critical hit!" : "Hit!") : "Miss";
}

/** The damage that the player rolled, to follow those words; never what was left of it after the target's defences. */
export function ownDamageText(
  opt: Option | null | undefined,
  roll: ActRoll | null | undefined,
  index: number,
  kind: string,
  result: ActResult | null | undefined,
): string {
  const total = roll?.dmg?.[kind === "attack" ? index : 0]?.total;
  if (!opt || !result || typeof total !== "number" || !Number.isFinite(total)) return "";
  const types = new Set(
    listOf(opt.dmg)
      .filter((group) => group.dice)
      .map((group) => group.type?.toLowerCase() || ""),
  );
  const type = types.size === 1 ? [...types][0] : "";
  const said = (n: number) => ` — ${n}${type ? ` ${type}` : ""}`;
  if (kind === "attack" && result.hit === false && opt.graze) return said(opt.graze);
  if ((kind === "attack" || kind === "save") && result.hit === true) return said(total);
  return kind === "save" && result.hit === false && opt.halfOnSave ? `${said(Math.floor(total / 2))} (half)` : "";
}
