// The hero's weapons and spells against the monsters, and what the monsters make of them.
import { ABIL_NAMES, fmtMod } from "../../../catalogue/data";
import * as resolve from "../../../combat/resolve";
import type { FightMonster } from "../combat";
import { BLOWS } from "../combat/monsters";
import { feed, fightOf, living, ofType, say } from "../combat/report";
import { combine, type D20Mode, d20, roll } from "../dice";
import { has, heal } from "../engine";
import type { HeroAttack, SpellShape } from "../hero";
import type { Force, RunRecord } from "../run";

/** Conditions of the hero that hinder an attack. */
const HINDERED = ["poisoned", "blinded", "frightened", "restrained", "prone"];

/** The monster aimed at, or the first that stands; undefined when none does. */
function targetOf(run: RunRecord, index: number | undefined): FightMonster | undefined {
  const fight = fightOf(run);
  const aimed = index === undefined ? undefined : fight.monsters[index];
  return aimed && !aimed.dead ? aimed : living(fight)[0];
}

/** An attack roll against a monster, judged and reported. */
interface Aimed {
  hit: boolean;
  crit: boolean;
  natural: number; // the face that counted
  mode: D20Mode;
}

function attackRoll(
  run: RunRecord,
  target: FightMonster,
  attack: { what: string; hit: number; critMin: number; isSpell: boolean },
  force: Force,
): Aimed {
  const conds = HINDERED.filter((cond) => has(run, cond));
  const why = [...conds.map((cond) => `you are ${cond}`), ...(target.marked ? ["the target is marked"] : [])];
  const mode = combine(target.marked, conds.length > 0);
  const rolled = d20(run, attack.hit, mode);
  const { ac } = target.p;
  const judged = resolve.attack({ hit: attack.hit, critMin: attack.critMin }, { ac }, rolled.keep);
  // A playtest's "pass" does not save a weapon from a natural 1.
  const isPassed = force === "pass" && (attack.isSpell || rolled.keep > 1);
  const hit = force !== "fail" && (judged.hit === true || isPassed);
  const crit = force !== "fail" && judged.crit;
  const forced = force === "pass" && rolled.keep === 20 ? null : force || null;
  target.marked = false;
  const { what } = attack;
  feed(run, { t: "roll", who: "hero", what, ...rolled, vs: `AC ${ac}`, ok: hit, crit, why, forced });
  return { hit, crit, natural: rolled.keep, mode };
}

// ---------------------------------------------------------------- weapons

/** Attacks with a weapon. */
export function strike(run: RunRecord, weapon: HeroAttack, index: number | undefined, force: Force): void {
  const target = targetOf(run, index);
  if (!target) return;
  const { name, atk, type } = weapon;
  const what = `Attack: ${name} at ${target.label}`;
  const critMin = run.stats.critMin || 20;
  const { hit, crit, natural, mode } = attackRoll(run, target, { what, hit: atk, critMin, isSpell: false }, force);
  if (!hit) {
    say(run, "hero", natural === 1 ? "A natural 1: a clean miss." : `You miss ${target.label}.`);
    return;
  }
  const { expr, rolls, total: raw } = roll(run, weapon.dmg, { crit });
  const extra = extraDamage(run, weapon, mode, crit);
  const sum = Math.max(
    0,
    extra.reduce((all, part) => all + part.n, raw),
  );
  const { dealt, words } = damage(target, sum, type, weapon.magic);
  const parts = extra.map((part) => part.text).join(", ");
  const text = parts ? `${parts[0]!.toUpperCase()}${parts.slice(1)}. ${words}` : words;
  const title = `${crit ? "Critical hit! " : ""}${name} damage`;
  feed(run, { t: "roll", who: "hero", what: title, expr, rolls, raw, total: dealt, text });
}

/** What rage and Sneak Attack add to a hit. */
function extraDamage(run: RunRecord, weapon: HeroAttack, mode: D20Mode, crit: boolean): { n: number; text: string }[] {
  const { rage, sneak } = run.stats.features;
  const { raging, turnFlags } = fightOf(run);
  const extra: { n: number; text: string }[] = [];
  if (rage && raging > 0 && !weapon.ranged && weapon.abil === "str")
    extra.push({ n: rage.dmg, text: `rage +${rage.dmg}` });
  if (sneak && !turnFlags.sneak && mode === "adv" && (weapon.finesse || weapon.ranged)) {
    turnFlags.sneak = true;
    const { total } = roll(run, sneak.dice, { crit });
    extra.push({ n: total, text: `sneak attack ${total}` });
  }
  return extra;
}

/** Takes damage off a monster, after what it resists, and says so. */
function damage(
  target: FightMonster,
  amount: number,
  written: string,
  isMagic: boolean,
): { dealt: number; words: string } {
  const type = written.toLowerCase();
  const { immune, resist, vuln, nonmagic } = target.p;
  const plain = !isMagic && BLOWS.includes(type) ? nonmagic : null;
  let dealt = amount;
  let note = "";
  if (immune.includes(type) || plain === "immune") [dealt, note] = [0, " (it is immune)"];
  else if (resist.includes(type) || plain === "resist") [dealt, note] = [Math.floor(amount / 2), " (it resists)"];
  else if (vuln.includes(type) || plain === "vuln") [dealt, note] = [2 * amount, " (it is vulnerable)"];
  target.hp = Math.max(0, target.hp - dealt);
  target.dead = target.hp === 0;
  const fall = target.dead ? ` ${target.label} falls.` : "";
  return { dealt, words: `${target.label} takes ${ofType(dealt, type)} damage${note}.${fall}` };
}

// ---------------------------------------------------------------- spells

/** What a spell does, in a few words. */
export function spellLine(run: RunRecord, spell: SpellShape): string {
  const { spellAtk, spellDc, spellMod } = run.stats;
  if (spell.kind === "other") return "";
  if (spell.kind === "heal") return `heal ${spell.dice}${spell.addMod ? fmtMod(spell.mod ?? spellMod) : ""}`;
  const hurts = ofType(spell.dice, spell.type);
  const rays = spell.rays > 1 ? `${spell.rays} x ` : "";
  if (spell.kind === "attack") return `${fmtMod(spell.atk ?? spellAtk ?? 0)} to hit, ${rays}${hurts}`;
  if (spell.kind === "auto") return `${rays}${hurts}, never misses`;
  return `${ABIL_NAMES[spell.save]} save DC ${spell.dc ?? spellDc ?? 0}, ${hurts}${spell.area ? ", every foe" : ""}`;
}

/** Dice with the count of their first term multiplied. */
const multiplied = (dice: string, times: number): string =>
  dice.replace(/(\d*)d(\d+)/i, (_, n: string, sides: string) => `${Number(n || 1) * times}d${sides}`);

/** A spell's dice at the hero's level and with `above` slot levels more than its own. */
function diceOf(spell: Exclude<SpellShape, { kind: "other" }>, level: number, above: number): string {
  const tier = 1 + [5, 11, 17].filter((from) => level >= from).length;
  const dice = spell.cantripScale ? multiplied(spell.dice, tier) : spell.dice;
  return above > 0 && spell.upcast ? `${dice}+${multiplied(spell.upcast, above)}` : dice;
}

/** Lets a spell take effect, its time and slot already spent. */
export function castSpell(
  run: RunRecord,
  spell: SpellShape,
  above: number,
  index: number | undefined,
  force: Force,
): void {
  if (spell.kind === "other") return;
  const dice = diceOf(spell, run.stats.level, above);
  if (spell.kind === "heal") {
    const { expr, rolls, total } = roll(run, `${dice}${spell.addMod ? fmtMod(spell.mod ?? run.stats.spellMod) : ""}`);
    const text = `You regain ${heal(run, total)} hit points.`;
    feed(run, { t: "roll", who: "hero", what: spell.name, expr, rolls, total, text });
    return;
  }
  const first = targetOf(run, index);
  for (const aimed of spell.area ? living(fightOf(run)) : first ? [first] : []) {
    for (let ray = 0; ray < (spell.rays || 1) + above * (spell.more ?? 0); ray++) {
      const target = aimed.dead ? living(fightOf(run))[0] : aimed;
      if (!target) return;
      if (spell.kind === "attack") castAt(run, spell, dice, target, force);
      else if (spell.kind === "save") castOn(run, spell, dice, target, force);
      else wound(run, spell.name, spell.type, dice, target);
    }
  }
}

function castAt(
  run: RunRecord,
  spell: Extract<SpellShape, { kind: "attack" }>,
  dice: string,
  target: FightMonster,
  force: Force,
): void {
  const what = `${spell.name} at ${target.label}`;
  const attack = { what, hit: spell.atk ?? run.stats.spellAtk ?? 0, critMin: 20, isSpell: true };
  const { hit, crit } = attackRoll(run, target, attack, force);
  if (!hit) {
    say(run, "hero", `It misses ${target.label}.`);
    return;
  }
  wound(run, spell.name, spell.type, dice, target, { crit });
  if (spell.marks && !target.dead) target.marked = true;
}

function castOn(
  run: RunRecord,
  spell: Extract<SpellShape, { kind: "save" }>,
  dice: string,
  target: FightMonster,
  force: Force,
): void {
  const dc = spell.dc ?? run.stats.spellDc ?? 0;
  const rolled = d20(run, target.p.saves[spell.save] ?? 0);
  const isSaved = force ? force === "fail" : rolled.total >= dc;
  const what = `${target.label} ${ABIL_NAMES[spell.save]} save`;
  feed(run, { t: "roll", who: target.label, what, ...rolled, vs: `DC ${dc}`, ok: isSaved, forced: force || null });
  if (isSaved && !spell.half) say(run, "hero", `${target.label} shrugs it off.`);
  else wound(run, spell.name, spell.type, dice, target, { half: isSaved });
}

/** Rolls a spell's damage and deals it. */
function wound(
  run: RunRecord,
  name: string,
  type: string,
  dice: string,
  target: FightMonster,
  { crit = false, half = false } = {},
): void {
  const { expr, rolls, total: raw } = roll(run, dice, { crit });
  const { dealt, words } = damage(target, Math.max(0, half ? Math.floor(raw / 2) : raw), type, true);
  const what = `${name} damage${half ? " (half)" : ""}`;
  feed(run, { t: "roll", who: "hero", what, expr, rolls, raw, total: dealt, text: words });
}
