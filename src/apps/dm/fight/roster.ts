// Who fights: heroes and monsters join and leave.

import type { MonsterRow } from "../../../catalogue/rows";
import { initBonus, legendaryResist, rechargeOf } from "../../../combat/creature";
import { modOf } from "../../../combat/options";
import { legendaryActions } from "../../../combat/turn";
import { asText, dictionary, isNumber, whole } from "../../../core/read";
import { xpOf } from "../encmath";
import { freshId } from "../records";
import type { Combatant, FightRecord, HeroCard } from "../types";
import { byId, remember, tell } from "./record";

/** Monsters that join at once. */
const MANY = 30;

/** A creature as it comes into a fight. */
const newcomer = (from: Pick<Combatant, "kind" | "ref" | "name" | "ac" | "hp"> & Partial<Combatant>): Combatant => ({
  id: freshId("k"),
  init: null,
  dex: 0,
  tie: 0,
  temp: 0,
  conds: [],
  exh: 0,
  conc: false,
  dead: false,
  stable: false,
  saves: { s: 0, f: 0 },
  legend: null,
  recharge: dictionary([]),
  notes: "",
  cr: null,
  xp: 0,
  ...from,
});

/** Adds the heroes that are not in yet; answers how many. */
export function addHeroes(f: FightRecord, cards: readonly HeroCard[]): number {
  const there = new Set(f.combatants.filter(({ kind }) => kind === "hero").map(({ ref }) => ref));
  const joining = cards.filter(({ id }) => !there.has(id));
  if (!joining.length) return 0;
  remember(f, "add the party");
  for (const { id, name, ac, hp, init } of joining) {
    const { max, cur, temp } = hp;
    f.combatants.push(
      newcomer({ kind: "hero", ref: id, name, ac, hp: { max, cur }, temp, initBonus: init, dex: init }),
    );
  }
  tell(f, [`The party joins: ${joining.map(({ name }) => name).join(", ")}.`]);
  return joining.length;
}

/** Adds 1 to 30 of a monster, numbered as soon as there are two of its kind; answers their names. */
export function addMonster(f: FightRecord, monster: MonsterRow, count: number): string[] {
  const { name } = monster;
  const joining = whole(count, 1, MANY, 1);
  remember(f, `add ${name}`);
  const kin = f.combatants.filter(({ kind, ref }) => kind === "monster" && ref === name);
  const [only] = kin;
  if (only && kin.length === 1 && only.num === undefined) Object.assign(only, { num: 1, name: `${name} 1` });
  let last = Math.max(0, ...kin.map(({ num }) => num ?? 1));

  const names: string[] = [];
  for (let left = joining; left > 0; left--) {
    const made = newMonster(monster);
    if (last || joining > 1) {
      last++;
      Object.assign(made, { num: last, name: `${name} ${last}` });
    }
    f.combatants.push(made);
    names.push(made.name);
  }
  tell(f, [`Joins the fight: ${names.join(", ")}.`]);
  return names;
}

function newMonster(monster: MonsterRow): Combatant {
  const { name, ac, hp, dex, cr, attacks } = monster;
  const max = whole(hp, 1, 99_999, 1); // the average of its stat block
  const actions = legendaryActions(monster);
  const resist = legendaryResist(monster);
  const recharges = (attacks ?? []).map((attack) => rechargeOf(asText(attack?.name))).filter((one) => one !== null);
  return newcomer({
    kind: "monster",
    ref: name,
    name,
    ac: whole(ac, 0, 99, 10),
    hp: { max, cur: max },
    initBonus: initBonus(monster),
    dex: modOf(dex),
    legend: actions || resist ? { actions, used: 0, resist, usedR: 0 } : null,
    recharge: dictionary(recharges.map(({ name: ability, min }) => [ability, { min, ready: true }])),
    cr: isNumber(cr) ? cr : null,
    xp: xpOf(cr),
  });
}

/** Takes a creature out. A turn of its own passes to the next. */
export function remove(f: FightRecord, id: string): string | null {
  const c = byId(f, id);
  if (!c) return null;
  remember(f, `remove ${c.name}`);
  const at = f.combatants.indexOf(c);
  f.combatants.splice(at, 1);
  if (at < f.turn) f.turn--;
  f.turn = Math.max(0, Math.min(f.turn, f.combatants.length - 1));
  tell(f, [`${c.name} leaves the fight.`]);
  return `${c.name} removed.`;
}
