// What a monster does on its turn. The hero is its only target, and is left alone once down.
import { ABIL_NAMES } from "../../../catalogue/data";
import * as resolve from "../../../combat/resolve";
import type { FightMonster } from "../combat";
import { combine, d20, die, roll } from "../dice";
import { has, hurt } from "../engine";
import { failsSave } from "../engine/checks";
import type { DamagePart } from "../format";
import type { MonsterAttack } from "../profile";
import type { RunRecord } from "../run";
import { feed, fightOf, finish, ofType, say } from "./report";

/** Whether the hero still stands, so that a monster would attack. */
const isUp = ({ hero }: RunRecord) => hero.hp > 0 && !hero.dying && !hero.dead;

/** A power when one is ready, else the attacks of an ordinary turn. */
export function monstersTurn(run: RunRecord, monster: FightMonster): void {
  if (!isUp(run)) return;
  const power = readyPower(run, monster);
  if (power) usePower(run, monster, power);
  else for (const index of monster.p.plan) if (isUp(run)) makeAttack(run, monster, monster.p.attacks[index]!);
}

/** The first power that is ready, used up. Those behind it do not roll to recharge on this turn. */
function readyPower(run: RunRecord, monster: FightMonster): MonsterAttack | null {
  for (const [index, power] of monster.p.attacks.entries()) {
    if (power.kind !== "save") continue;
    const used = monster.used[index] ?? 0;
    if (power.recharge !== null) {
      if (monster.spent[index] && !recharges(run, monster, power)) continue;
      monster.spent[index] = true;
    } else if (power.perDay === null || used >= power.perDay || monster.saveDone) continue;
    monster.used[index] = used + 1;
    monster.saveDone = true;
    return power;
  }
  return null;
}

function recharges(run: RunRecord, monster: FightMonster, power: MonsterAttack): boolean {
  const face = die(run, 6);
  const isBack = face >= power.recharge!;
  if (isBack) say(run, monster.label, `${monster.label}'s ${power.name} recharges (${face}).`);
  return isBack;
}

function usePower(run: RunRecord, { label }: FightMonster, { name, save, dc, dmg, half }: MonsterAttack): void {
  const ability = save!;
  const isHeld = ability === "dex" && has(run, "restrained");
  const rolled = d20(run, run.stats.saves[ability] ?? 0, combine(false, isHeld));
  const isSaved = !failsSave(run, ability) && rolled.total >= dc!;
  const what = `Your ${ABIL_NAMES[ability]} save against ${label}'s ${name}`;
  feed(run, { t: "roll", who: "hero", what, ...rolled, vs: `DC ${dc}`, ok: isSaved });
  if (isSaved && !half) {
    say(run, label, "You resist it.");
    return;
  }
  const damage = rollDamage(run, dmg);
  hitHero(run, label, isSaved ? `${name} (half)` : name, dmg, isSaved ? Math.floor(damage / 2) : damage);
}

// ---------------------------------------------------------------- attacks

/** Conditions of the hero that help whoever attacks. */
const HELPLESS = ["restrained", "blinded", "paralyzed", "stunned", "unconscious"];

function makeAttack(run: RunRecord, { label }: FightMonster, attack: MonsterAttack): void {
  const { ac } = run.stats;
  const isProne = has(run, "prone");
  const held = HELPLESS.filter((cond) => has(run, cond));
  const isDodging = fightOf(run).dodging;
  const why = [
    ...(isDodging ? ["you are dodging"] : []),
    ...(isProne ? ["you are prone"] : []),
    ...held.map((cond) => `you are ${cond}`),
  ];
  const isHelped = held.length > 0 || (isProne && !attack.ranged);
  const rolled = d20(run, attack.hit!, combine(isHelped, isDodging || (isProne && attack.ranged)));
  const { hit, crit: isNatural } = resolve.attack({ hit: rolled.mod }, { ac }, rolled.keep);
  const ok = hit === true;
  const crit = ok && (isNatural || (!attack.ranged && (has(run, "paralyzed") || has(run, "unconscious"))));
  feed(run, { t: "roll", who: label, what: `${label}: ${attack.name}`, ...rolled, vs: `your AC ${ac}`, ok, crit, why });
  if (!ok) say(run, label, `${label} misses you.`);
  else hitHero(run, label, attack.name, attack.dmg, rollDamage(run, attack.dmg, crit), crit);
}

/** Every part rolled and held against what the hero resists, added up. */
function rollDamage(run: RunRecord, dmg: readonly DamagePart[], crit = false): number {
  return dmg.reduce((sum, { dice, type }) => {
    const { total } = roll(run, dice, { crit });
    return sum + (resists(run, type) ? Math.floor(total / 2) : total);
  }, 0);
}

/** Damage of weapons, which magic and rage take otherwise. */
export const BLOWS = ["bludgeoning", "piercing", "slashing"];

function resists(run: RunRecord, type: string): boolean {
  return run.stats.resistances.includes(type) || (fightOf(run).raging > 0 && BLOWS.includes(type));
}

function hitHero(
  run: RunRecord,
  label: string,
  what: string,
  dmg: readonly DamagePart[],
  amount: number,
  crit = false,
): void {
  const { taken, down, dead, massive } = hurt(run, amount, { crit });
  const types = dmg.flatMap((part) => part.type || []).join(" and ");
  const end = massive ? " The blow kills you outright." : dead ? " You die." : down ? " You fall, dying." : "";
  const start = crit ? "A critical hit: " : "";
  say(run, label, `${start}${label}'s ${what} deals you ${ofType(taken, types)} damage.${end}`, { hurt: taken });
  if (dead) finish(run, "dead");
}
