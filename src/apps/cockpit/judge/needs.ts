// What an act still waits for, in the order to ask: dice, the DM's word, a player.

import { markDice } from "../../../combat/buffs";
import { legendaryResist } from "../../../combat/creature";
import { type ActiveGroup, activeGroups, type DamageAlternative } from "../../../combat/effects";
import { modeWhy } from "../../../combat/modes";
import { type Option, signed } from "../../../combat/options";
import { distFt } from "../../../combat/range";
import { attackExpr, damageExpr, hitExpr, sharedExpr, sharedWord } from "../../../combat/rules";
import { dartShares, scaleDice } from "../../../combat/spelloptions";
import type { Mini } from "../../../core/board/types";
import { reactionsTo } from "../ask";
import { beastAt, charIdOf, defencesAt, heroAt } from "../people";
import type { Act, ActTarget, Need, Scene } from "../types";
import { checkOf } from "./checks";
import { unsettled } from "./defences";
import { asksSave, effectOn, failedBy, hitOn, miniOf, modeAgainst, reactionTo, ridersOn, saveRoll } from "./outcome";

type Missing = Omit<Need, "at"> | null;

/** The spell that ends another one while it is cast. */
export const COUNTERS = "s:counterspell";

/** What is missing now, in the order to ask. What a player has to tell is among it, so that the DM can tell it instead. */
export function needs(act: Act, scene: Scene): Need[] {
  if (act.state !== "begun" && act.state !== "accepted") return [];
  if (act.unsure) return [{ at: -1, what: "whom", from: "dm", why: `${act.opt.name}: whom does it take?` }];
  const own = act.targets.flatMap((_, at) => needOf(act, at, scene) ?? []);
  const shared = sharedRoll(act, scene);
  return shared ? [...own, { at: -1, ...shared }] : own;
}

/** What is missing of one target; null when all is known. */
export function needOf(act: Act, at: number, scene: Scene): Need | null {
  const target = act.targets[at];
  const [by, mini] = [miniOf(scene, act.by), target && miniOf(scene, target.id)];
  if (!target || !by || !mini || target.done || target.out) return null;
  for (const step of STEPS[act.opt.kind] ?? []) {
    const missing = step({ act, target, by, mini, scene });
    if (missing) return { at, ...missing };
  }
  return null;
}

interface Case {
  act: Act;
  target: ActTarget;
  by: Mini;
  mini: Mini;
  scene: Scene;
}

const why = (words: string, reasons: readonly string[]) =>
  reasons.length ? `${words} (${reasons.join("; ")})` : words;

const d20 = (bonus: number) => `1d20${signed(bonus)}`;

/** The dice of Bless and Bane on a creature. */
const blessings = (mini: Mini) =>
  markDice(mini)
    .map(({ sign }) => (sign > 0 ? "+1d4" : "-1d4"))
    .join("");

// ---------------------------------------------------------------- attacks

function attackRoll({ act, target, by, mini, scene }: Case): Missing {
  if (target.d20 || target.hit !== undefined || act.opt.autoHit) return null;
  const reasons = modeWhy(modeAgainst(by, mini, act.opt, scene));
  const expr = attackExpr(act.opt);
  if (!expr) return { what: "hit", from: "dm", why: `Does ${act.opt.name} hit ${mini.name}?` };
  return {
    what: "d20",
    from: "dice",
    expr: expr + blessings(by),
    mode: target.mode ?? "",
    why: why(`${by.name}: ${act.opt.name} on ${mini.name}`, reasons),
  };
}

function armour({ act, target, mini, scene }: Case): Missing {
  if (hitOn(act, target, scene).hit !== null) return null;
  return { what: "hit", from: "dm", why: `${target.d20?.total}: does it hit ${mini.name}?` };
}

/** A player who is hit may answer it before it counts. */
function reaction({ act, target, by, mini, scene }: Case): Missing {
  const charId = charIdOf(mini);
  if (!charId || reactionTo(act, target) !== undefined || by.id === mini.id) return null;
  if (!hitOn(act, target, scene).hit) return null;
  const options = reactionsTo("hit", charId, scene, act).map((opt) => opt.id);
  return options.length ? { what: "reacted", from: "player", options, why: `${mini.name} may react` } : null;
}

/** The phone's answer carries no dice. */
function lessened({ target, mini, scene }: Case): Missing {
  const opt = target.less ? null : heroAt(mini, scene)?.options.find(({ id }) => id === target.reacted);
  return opt?.lessens ? { what: "less", from: "dice", expr: opt.lessens, why: `${mini.name}: ${opt.name}` } : null;
}

function hitSave({ act, target, mini, scene }: Case): Missing {
  const { onHit } = act.opt;
  if (!onHit?.save || !asksSave(act.opt) || !hitOn(act, target, scene).hit) return null;
  if (failedBy(act, target, scene) !== null) return null;
  const { ability, dc } = onHit.save;
  return saveNeed({ what: "save", word: "failed", ability, dc, opt: act.opt, mini, scene });
}

function alternative({ act, target, scene }: Case): Missing {
  const { alts = [] } = act.opt;
  if (!alts.length || target.alt !== undefined || target.dmg || !hitOn(act, target, scene).hit) return null;
  const words = ({ dice, type, label }: DamageAlternative) => [dice, type, label].filter(Boolean).join(" ");
  return { what: "alt", from: "dm", options: alts.map(words), why: `${act.opt.name}: other damage?` };
}

function riders({ act, target, scene }: Case): Missing {
  if (!hitOn(act, target, scene).hit) return null;
  const on = ridersOn(act, target, scene);
  if (!on.includes(null)) return null;
  const options = on.map((holds, i) => (holds === null ? act.opt.riders![i]!.label : ""));
  return { what: "riders", from: "dm", options, why: `${act.opt.name}: more damage?` };
}

function attackDamage({ act, target, by, mini, scene }: Case): Missing {
  const { hit, crit } = hitOn(act, target, scene);
  if (!hit) return null;
  const { own, extra } = groupsOn(act, target, scene);
  const what = own.length && !target.dmg ? "dmg" : extra.length && !target.extra ? "extra" : null;
  if (!what) return null;
  const name = crit ? `${act.opt.name}, critical hit` : act.opt.name;
  const expr = what === "dmg" ? hitExpr(act.opt, own, crit, distFt(by, mini)) : damageExpr(extra, crit);
  return { what, from: "dice", expr, why: `${name}: damage on ${mini.name}` };
}

/**
 * What a hit rolls: its own damage, darts taken together, and what comes on top. A player rolls the first, with Sneak Attack
 * apart, and cannot know whether the rest counts.
 */
export function groupsOn(act: Act, target: ActTarget, scene: Scene): { own: ActiveGroup[]; extra: ActiveGroup[] } {
  const { opt, charId } = act;
  const darts = opt.autoHit ? dartShares(opt.targets ?? 3, act.targets.length)[act.targets.indexOf(target)] : 1;
  if (!darts) return { own: [], extra: [] };
  const on = ridersOn(act, target, scene).map((holds, i) => holds === true && !(charId && isSneak(opt, i)));
  const thrown = opt.autoHit ? { ...opt, dmg: scaleDice(opt.dmg, darts) } : opt;
  const groups = activeGroups(thrown, target.alt ?? -1, on);
  const isExtra = ({ key }: ActiveGroup) => charId !== null && key.startsWith("r");
  return { own: groups.filter((group) => !isExtra(group)), extra: groups.filter(isExtra) };
}

const isSneak = ({ riders = [] }: Option, i: number) => riders[i]?.when === "sneak";

// ---------------------------------------------------------------- saves

function saveNeed(o: {
  what: "d20" | "save";
  word: "hit" | "failed";
  ability: NonNullable<Option["ability"]>;
  dc: number;
  opt: Option;
  mini: Mini;
  scene: Scene;
}): Missing {
  const { what, word, ability, dc, opt, mini, scene } = o;
  const { bonus, mode, reasons } = saveRoll(mini, ability, opt.id.startsWith("s:"), scene);
  const name = `${ability.toUpperCase()} save`;
  if (charIdOf(mini)) return { what, from: "player", mode, why: `${mini.name}: ${name} against ${opt.name}` };
  if (bonus === null) return { what: word, from: "dm", why: `Does ${mini.name} fail a DC ${dc} ${name}?` };
  const lines = modeWhy({ mode, ...reasons });
  const expr = d20(bonus) + blessings(mini);
  return { what, from: "dice", expr, mode, why: why(`${mini.name}: ${name}, DC ${dc}`, lines) };
}

function ownSave({ act, target, mini, scene }: Case): Missing {
  const { ability, dc = 0 } = act.opt;
  if (failedBy(act, target, scene) !== null) return null;
  if (!ability) return { what: "hit", from: "dm", why: `Does ${act.opt.name} take hold of ${mini.name}?` };
  return saveNeed({ what: "d20", word: "hit", ability, dc, opt: act.opt, mini, scene });
}

/** Legendary resistances that a creature has left today. */
export function resistancesLeft(mini: Mini, scene: Scene): number {
  return mini.uses?.lr ?? legendaryResist(beastAt(mini, scene)?.row);
}

function resistance({ act, target, mini, scene }: Case): Missing {
  const left = target.resisted === undefined && failedBy(act, target, scene) ? resistancesLeft(mini, scene) : 0;
  return left > 0
    ? { what: "resisted", from: "dm", why: `${mini.name} fails. Use a legendary resistance (${left} left)?` }
    : null;
}

function condition({ act, target, scene }: Case): Missing {
  const effect = target.cond ? null : effectOn(act, target, scene);
  if (!effect?.choose) return null;
  return { what: "cond", from: "dm", options: [...effect.conds], why: `${act.opt.name}: which condition?` };
}

/** A defence that goes by more than the weapon. */
function defence({ act, target, mini, scene }: Case): Missing {
  const suffers =
    act.opt.kind === "attack" ? hitOn(act, target, scene).hit : failedBy(act, target, scene) || act.opt.halfOnSave;
  const [words] = suffers && target.special === undefined ? unsettled(mini, act.opt, scene) : [];
  return words ? { what: "special", from: "dm", why: `${mini.name}: is it ${words}?` } : null;
}

/** Which type a spell's damage has matters only to whoever resists some of them. */
function damageType({ act, target, mini, scene }: Case): Missing {
  const { types = [], kind } = act.opt;
  const suffers =
    kind === "attack" ? hitOn(act, target, scene).hit : failedBy(act, target, scene) || act.opt.halfOnSave;
  if (!types.length || target.type || !suffers) return null;
  const { resist = {}, immune = {}, vuln = {} } = defencesAt(mini, scene);
  const matters = types.some((type) => type in resist || type in immune || type in vuln);
  return matters ? { what: "type", from: "dm", options: [...types], why: `${act.opt.name}: which damage?` } : null;
}

// ---------------------------------------------------------------- heals and checks

/** Hit points to share out: the DM says who gets how many. */
function share({ act, target, mini }: Case): Missing {
  if (!act.opt.pool || target.dmg) return null;
  const given = act.targets.reduce((sum, one) => sum + (one.dmg?.total ?? 0), 0);
  return { what: "dmg", from: "dm", why: `${act.opt.pool - given} hit points left: how many for ${mini.name}?` };
}

function check({ act, target, by, scene }: Case): Missing {
  const asked = target.hit === undefined ? checkOf(act, scene) : null;
  if (!asked) return null;
  const name = `${by.name}: ${asked.skill}`;
  if (target.d20) {
    return asked.dc ? null : { what: "hit", from: "dm", why: `${name} ${target.d20.total}: does it succeed?` };
  }
  if (heroAt(by, scene) || charIdOf(by)) return { what: "d20", from: "player", why: name };
  return { what: "d20", from: "dice", expr: d20(asked.bonus), why: `${name}, DC ${asked.dc || "?"}` };
}

/** The 2014 rules go by levels that no board shows. */
function countering({ act, target, mini }: Case): Missing {
  if (act.opt.id !== COUNTERS || target.hit !== undefined) return null;
  return { what: "hit", from: "dm", why: `Does ${act.opt.name} stop the spell of ${mini.name}?` };
}

/** By kind of option, what to ask of one target. */
const STEPS: Readonly<Partial<Record<Option["kind"], readonly ((on: Case) => Missing)[]>>> = {
  attack: [
    attackRoll,
    armour,
    reaction,
    lessened,
    hitSave,
    resistance,
    alternative,
    riders,
    condition,
    damageType,
    defence,
    attackDamage,
  ],
  save: [ownSave, resistance, condition, damageType, defence],
  effect: [countering],
  heal: [share],
  check: [check],
  standard: [check],
};

// ---------------------------------------------------------------- for all targets

/** The roll that all targets share: a save's damage, a heal, temporary hit points. */
function sharedRoll({ opt, dmg, targets }: Act, scene: Scene): Missing {
  const expr = sharedExpr(opt);
  if (dmg || opt.pool || opt.poolRes || !targets.some((target) => !target.out && miniOf(scene, target.id))) return null;
  return expr ? { what: "dmg", from: "dice", expr, why: `${opt.name}: ${sharedWord(opt)}` } : null;
}
