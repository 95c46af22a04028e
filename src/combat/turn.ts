// What is left of a creature's turn, what an option takes of it, and what remains after. Nothing that is passed in changes.

import type { MonsterRow } from "../catalogue/rows";
import type { ConditionId, Mini, Turn } from "../core/board/types";
import { asText } from "../core/read";
import type { Sheet } from "../rules/types";
import { conditionsOf, hasMark, INCAP, SPEED_ZERO } from "./held";
import { attacksPerAction, listOf, type Option, type SlotCost, type SlotStore } from "./options";

/** The creature that acts: its token, and for a character what its player has spent. */
export interface CreatureState
  extends Pick<Mini, "id" | "conds" | "react" | "exh" | "uses" | "spent" | "marks" | "concOn"> {
  cursing?: string[]; // marks of its concentration that lie on somebody who still fights
  res?: Record<string, number>; // resource key to uses spent
  slots?: number[]; // spent spell slots, spell level 1 first
  pactSlots?: number[]; // the same for a pact pool of its own
  is2014?: true; // a character of the 2014 rules
}

/** What using an option takes; only what applies is there. `spend` takes the first five off the turn, the caller does the rest. */
export interface UseCost {
  action?: 1; // an action
  attack?: 1; // an attack of an action already taken
  bonus?: 1; // the bonus action
  move?: number; // feet
  slot?: number; // a spell slot of this level: also one more on the character's counter
  store?: SlotStore; // that counter
  reaction?: 1; // the reaction, noted on the token
  la?: number; // legendary actions, off the token's uses
  res?: string; // a resource of the character
  n?: number; // uses of it
  day?: string; // one more use today, on the token
}

/** Whether an option fits what is left. */
export interface UseCheck {
  ok: boolean; // it fits
  reason: string; // why not, as shown; "" when it fits
  cost: UseCost; // empty on a refusal
  warn: string; // to show beside an option that fits; "" for none
}

/** Whether a move fits. */
export interface MoveCheck {
  ok: boolean; // it fits
  ft: number; // what it costs, in feet
  turn: Turn; // after the move; a plain copy when it does not fit
}

const holds = (m: Pick<Mini, "conds"> | null | undefined, ids: readonly ConditionId[]) =>
  conditionsOf(m).some((entry) => ids.includes(entry.id));

/** A creature's turn at its start. Without a source it walks 30 feet. */
export function newTurn(
  creature: CreatureState | null | undefined,
  source?:
    | (Pick<Sheet, "speed" | "features"> & Partial<Pick<Sheet, "char">>)
    | Pick<MonsterRow, "speed" | "legendary_uses" | "attacks">
    | null,
): Turn {
  const able = holds(creature, INCAP) ? 0 : 1;
  const tired = Math.min(6, Math.max(0, Math.floor(creature?.exh ?? 0)));
  const is2014 = Boolean(source && "char" in source && source.char?.edition === "classic");
  const lamed = hasMark(creature, "Slowed") ? 10 : 0; // by a blow
  const speed = holds(creature, SPEED_ZERO) ? 0 : Math.max(0, slowed(speedOf(source?.speed), tired, is2014) - lamed);
  return {
    miniId: creature?.id ?? null,
    action: able,
    bonus: able,
    extra: 0,
    attacks: 0,
    perAction: source && "features" in source ? attacksPerAction(source) : 1,
    move: { speed, used: 0, dash: 0 },
    interact: able,
    slotSpell: false,
    laMax: source && !("features" in source) ? legendaryActions(source) : 0,
    flags: {},
  };
}

/** What exhaustion leaves of a speed: 5 feet less a level, or by the 2014 rules half from level 2 and none from level 5. */
function slowed(speed: number, exhaustion: number, is2014: boolean): number {
  if (!is2014) return Math.max(0, speed - 5 * exhaustion);
  return exhaustion >= 5 ? 0 : exhaustion >= 2 ? Math.floor(speed / 2) : speed;
}

/** The first speed counts. What cannot walk goes by its next one: a ghost flies, a shark swims. */
function speedOf(speed: number | string | null | undefined): number {
  if (typeof speed === "number" && Number.isFinite(speed)) return Math.max(0, speed);
  const printed = [...String(speed ?? "").matchAll(/(\d+)\s*ft/gi)].map((found) => Number(found[1]));
  return printed.find(Boolean) ?? printed[0] ?? 30;
}

/** Legendary actions that a stat block has a round. */
export function legendaryActions(monster: Pick<MonsterRow, "legendary_uses" | "attacks">): number {
  const printed = monster.legendary_uses?.n;
  if (typeof printed === "number") return printed;
  return listOf(monster.attacks).some((row) => asText(row?.name).startsWith("Legendary: ")) ? 3 : 0;
}

/** A copy that may be changed. */
export const copyOf = (turn: Turn): Turn => ({ ...turn, move: { ...turn.move }, flags: { ...turn.flags } });

/** Feet left to move. */
const feetOf = ({ move }: Turn) => move.speed + move.dash - move.used;

/** A count by a name that comes from a sheet or a stat block. */
const countOf = (counts: Record<string, number> | undefined, name: string) =>
  counts && Object.hasOwn(counts, name) ? counts[name]! : 0;

/** One test of `canUse`: the refusal, or what the option takes. */
type Verdict = string | UseCost;

/** Whether an option can be used now, and what it takes. A reaction fits on anyone's turn. */
export function canUse(
  turn: Turn | null | undefined,
  opt: Option | null | undefined,
  creature: CreatureState | null | undefined,
): UseCheck {
  const refused = (reason: string): UseCheck => ({ ok: false, reason, cost: {}, warn: "" });
  if (!turn || !opt) return refused("no option");
  const cost: UseCost = {};
  for (const test of [ability, whileItLasts, oncePerTurn, partOfTurn, resource, spellSlot, dailyUse]) {
    const verdict = test(turn, opt, creature);
    if (typeof verdict === "string") return refused(verdict);
    Object.assign(cost, verdict);
  }
  return {
    ok: true,
    reason: "",
    cost,
    warn: cost.slot
      ? secondSpell(turn, opt, creature)
      : opt.scripted === "rage" && hasMark(creature, "Rage")
        ? "already raging"
        : "",
  };
}

type Creature = CreatureState | null | undefined;

/** What the rules say of another spell with a slot in the same turn; "" where they allow it. */
function secondSpell(turn: Turn, { slot }: Option, creature: Creature): string {
  if (!turn.slotSpell) return "";
  if (!creature?.is2014) return "a spell with a slot was already cast this turn (2024: one per turn)";
  const isBonus = slot === "bonus" || turn.bonus < 1;
  return isBonus ? "beside a spell cast as a bonus action only a cantrip can be cast (2014)" : "";
}

function ability(turn: Turn, opt: Option, creature: Creature): Verdict {
  if (opt.slot === "passive") return "always on - not something to use";
  if (holds(creature, INCAP)) return "incapacitated";
  if (opt.scripted === "steady-aim" && turn.move.used > 0) return "only before you move";
  if (opt.std === "escape-grapple" && !holds(creature, ["grappled"])) return "not grappled";
  return opt.sight && holds(creature, ["blinded"]) ? "you can't see (Blinded)" : {};
}

/** Why a spell's later deed is not due: it does not last, or its curse lies on somebody yet. */
export const NOT_BEGUN = "cast it first";
export const STILL_CURSED = "the first target is not down yet";

function whileItLasts(
  { flags }: Turn,
  { after, onLaterTurns, passesOn, mark = "" }: Option,
  creature: Creature,
): Verdict {
  if (after && !hasMark(creature, after)) return NOT_BEGUN;
  if (onLaterTurns && flags.begun === after) return "not in the turn of the spell itself";
  if (!passesOn) return {};
  if (creature?.concOn !== passesOn) return NOT_BEGUN;
  return creature.cursing?.includes(mark) ? STILL_CURSED : {};
}

/** Why the extra attack with a second light weapon is not due, before the first. */
export const NO_FIRST = "attack with another light weapon first";

/** Why the further blow of a weapon that cleaves is not due. */
export const NO_HIT = "hit somebody with it first";

/** How a turn notes a hit that allows a further blow. */
export const hitNoted = (optId: string): string => `hit ${optId}`;

function oncePerTurn({ flags }: Turn, { id, secondOf, once, afterHit }: Option): Verdict {
  if (afterHit && !flags.added?.includes(hitNoted(afterHit))) return NO_HIT;
  if (once && flags.added?.includes(id)) return "already used this turn";
  if (secondOf === undefined) return {};
  if (flags.second) return "already made this turn";
  return flags.light && flags.light !== secondOf ? {} : NO_FIRST;
}

function partOfTurn(turn: Turn, opt: Option, creature: Creature): Verdict {
  switch (opt.slot) {
    case "action":
      if (turn.flags.quickened && isCast(opt)) return {};
      if (turn.attacks > 0 && takesAttack(opt)) return opt.leads ? {} : { attack: 1 };
      return turn.action > 0 ? { action: 1 } : "no action left";
    case "bonus":
      return turn.bonus > 0 ? { bonus: 1 } : "bonus action used";
    case "reaction":
      return creature?.react ? "reaction used" : { reaction: 1 };
    case "legendary": {
      const la = opt.cost && "la" in opt.cost ? opt.cost.la : 1;
      const left = creature?.uses?.la;
      return (typeof left === "number" ? left : turn.laMax) < la ? "not enough legendary actions" : { la };
    }
    default:
      return opt.std === "stand" ? standUp(turn, creature) : {};
  }
}

/** Whether an option is one of the attacks of an action. A spell takes the whole action, unless the Multiattack names it. */
const takesAttack = (opt: Option) => opt.inMulti === true || (opt.kind === "attack" && !opt.id.startsWith("s:"));

/** Whether an option is a spell as it is cast: what it does later is none. */
const isCast = ({ id, slot, after }: Option) => id.startsWith("s:") && slot === "action" && !after;

function standUp(turn: Turn, creature: Creature): Verdict {
  if (!holds(creature, ["prone"])) return "not prone";
  if (turn.flags.stood) return "already standing";
  const move = Math.ceil(turn.move.speed / 2);
  return move > 0 && feetOf(turn) >= move ? { move } : "not enough movement to stand";
}

function resource(_turn: Turn, { cost: own, also }: Option, creature: Creature): Verdict {
  const cost = also ?? own;
  if (!cost || !("res" in cost)) return {};
  const n = cost.n ?? 1;
  const spent = countOf(creature?.res, cost.res);
  return spent + n > (cost.max ?? Number.POSITIVE_INFINITY) ? `${cost.name || cost.res} used up` : { res: cost.res, n };
}

function spellSlot(_turn: Turn, { cost }: Option, creature: Creature): Verdict {
  if (!cost || !("slot" in cost)) return {};
  return lowestSlot(cost, creature) ?? "no spell slot left";
}

/** The lowest free slot that serves; of two on one level the earlier pool's. */
function lowestSlot(cost: SlotCost, creature: Creature): Pick<UseCost, "slot" | "store"> | null {
  const pools = cost.pools?.length ? cost.pools : [{ slots: cost.slots ?? [], store: "slots" as const }];
  for (let slot = Math.max(1, cost.level || 1); slot <= 9; slot++) {
    const pool = pools.find(
      ({ slots, store }) => (slots[slot - 1] ?? 0) > (creature?.[store ?? "slots"]?.[slot - 1] ?? 0),
    );
    if (pool) return { slot, store: pool.store ?? "slots" };
  }
  return null;
}

function dailyUse(_turn: Turn, { cost, rechargeKey, rechargesWith = [] }: Option, creature: Creature): Verdict {
  const day = cost && "day" in cost ? cost.day : "";
  if (cost && "day" in cost && countOf(creature?.uses?.day, day) >= (cost.max ?? Number.POSITIVE_INFINITY)) {
    return "used up today";
  }
  if (creature?.spent?.some((key) => key === rechargeKey || rechargesWith.includes(key))) return "recharging";
  return day ? { day } : {};
}

/** The turn after using an option; a plain copy when it is refused. A spell never brings weapon attacks with its action. */
export function spend(
  turn: Turn | null | undefined,
  opt: Option | null | undefined,
  creature: CreatureState | null | undefined,
): Turn {
  const after = turn ? copyOf(turn) : newTurn(creature);
  const { ok, cost } = canUse(turn, opt, creature);
  if (!ok || !opt) return after;
  if (cost.action) {
    after.action -= 1;
    if (opt.inMulti && opt.multiN !== undefined) after.attacks = opt.multiN - (opt.leads ? 0 : 1);
    else if (takesAttack(opt)) after.attacks = Math.max(0, after.perAction - 1);
  }
  if (cost.attack) after.attacks -= 1;
  if (cost.bonus) after.bonus -= 1;
  after.move.used += cost.move ?? 0;
  if (cost.slot) after.slotSpell = true;
  if (isCast(opt)) delete after.flags.quickened;
  if (opt.also) delete after.flags.twinned;
  if (opt.begins) after.flags.begun = opt.begins;
  if (opt.once) after.flags.added = [...(after.flags.added ?? []), opt.id];
  const { light } = after.flags;
  if (opt.secondOf !== undefined) after.flags.second = true;
  else if (opt.light) {
    const weapon = /^w:\w+/.exec(opt.id)?.[0] ?? opt.id; // thrown or not
    after.flags.light = light && light !== weapon ? "*" : weapon;
  }
  return { ...after, ...AFTERMATH.get(opt.std ?? opt.scripted ?? "")?.(after, opt) };
}

const dashed = ({ move }: Turn) => ({ ...move, dash: move.dash + move.speed });

/** What standard actions and scripted features change on the turn that they are used on, beside their cost. */
const AFTERMATH = new Map<string, (turn: Turn, opt: Option) => Partial<Turn>>([
  ["attack", (turn) => ({ attacks: turn.attacks + turn.perAction })],
  ["dash", (turn) => ({ move: dashed(turn) })],
  ["step-of-the-wind", (turn) => ({ move: dashed(turn), flags: { ...turn.flags, disengage: true } })],
  ["disengage", ({ flags }) => ({ flags: { ...flags, disengage: true } })],
  ["patient-defense", ({ flags }) => ({ flags: { ...flags, disengage: true, dodge: true } })],
  ["dodge", ({ flags }) => ({ flags: { ...flags, dodge: true } })],
  ["stand", ({ flags }) => ({ flags: { ...flags, stood: true } })],
  ["multiattack", (turn, opt) => ({ attacks: turn.attacks + (opt.n ?? 1) })],
  ["action-surge", ({ action, extra }) => ({ action: action + 1, extra: extra + 1 })],
  ["steady-aim", ({ flags, move }) => ({ move: { ...move, speed: 0, dash: 0 }, flags: { ...flags, still: true } })],
  ["quickened-spell", ({ flags }) => ({ flags: { ...flags, quickened: true } })],
  ["twinned-spell", ({ flags }) => ({ flags: { ...flags, twinned: true } })],
  ["rage", ({ flags }) => ({ flags: { ...flags, rage: true } })],
  ["shield", ({ flags }) => ({ flags: { ...flags, shield: 5 } })],
  ["misty-step", ({ flags }, opt) => ({ flags: { ...flags, teleport: opt.ft ?? 30 } })],
]);

/** The turn with the speed that its creature has now, after a condition that holds it has come or gone. */
export function withSpeed(
  turn: Turn,
  creature: CreatureState | null | undefined,
  source?: Parameters<typeof newTurn>[1],
): Turn {
  const after = copyOf(turn);
  after.move.speed = turn.flags.still ? 0 : newTurn(creature, source).move.speed;
  return after;
}

/** A move of so many squares over open or difficult ground. */
export function moveCost(turn: Turn, squares: number, difficult: boolean): MoveCheck {
  return moveCostFt(turn, Math.max(0, Math.floor(squares)) * (difficult ? 10 : 5));
}

/** A move whose cost in feet is known, as a walk over terrain gives it. */
export function moveCostFt(turn: Turn, feet: number): MoveCheck {
  const ft = Math.max(0, Math.floor(feet));
  const ok = ft <= feetOf(turn);
  const after = copyOf(turn);
  if (ok) after.move.used += ft;
  return { ok, ft, turn: after };
}

/** Whether leaving an enemy's reach draws an attack: not after Disengage or a teleport. */
export function provokesOA(turn: Turn | null | undefined): boolean {
  return !turn?.flags?.disengage && !turn?.flags?.teleport;
}
