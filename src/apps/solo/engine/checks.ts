// Ability checks and saving throws.
import { ABIL_NAMES, fmtMod, type Skill } from "../../../catalogue/data";
import type { AbilityKey } from "../../../catalogue/rows";
import { combine, type D20Mode, d20 } from "../dice";
import { type CheckSpec, skillOf } from "../format";
import type { CheckOutcome, Force, RunRecord } from "../run";
import { has } from "./health";

/** What goes into a check before the die. */
export interface CheckMath {
  mod: number; // added to the die
  parts: string[]; // what it is made of
  mode: D20Mode;
  why: string[]; // reasons for the mode, or for the failure
  autoFail?: boolean; // it cannot succeed
}

/** What goes into a check before the die. */
export function checkMath(run: RunRecord, check: CheckSpec): CheckMath {
  const why: string[] = [];
  const parts: string[] = [];
  let mod = 0;
  if (check.save) {
    mod = run.stats.saves[check.save] ?? 0;
    parts.push(`${ABIL_NAMES[check.save]} save ${fmtMod(mod)}`);
    if (failsSave(run, check.save)) return { mod, parts, mode: null, why: ["you cannot move"], autoFail: true };
    if (check.save === "dex" && has(run, "restrained")) why.push("restrained");
  } else {
    const skill = check.skill ? skillOf(check.skill) : null;
    const ability = check.ability ?? skill?.abil;
    if (ability) {
      mod = run.stats.mods[ability] ?? 0;
      parts.push(`${ABIL_NAMES[ability]} ${fmtMod(mod)}`);
    }
    for (const [name, n] of skill && ability ? training(run, skill, ability) : []) {
      if (n) parts.push(`${name} ${fmtMod(n)}`);
      mod += n;
    }
    for (const cond of ["poisoned", "frightened"]) if (has(run, cond)) why.push(cond);
    const needsSight = skill?.id === "perception" || skill?.id === "investigation";
    if (needsSight && has(run, "blinded")) why.push("blinded");
  }
  const isHindered = why.length > 0;
  if (check.advantage) why.push("advantage from the scene");
  if (check.disadvantage) why.push("disadvantage from the scene");
  return { mod, parts, mode: combine(check.advantage === true, isHindered || check.disadvantage === true), why };
}

/** Whether a save fails whatever the die shows: a body that cannot move does not dodge. */
export function failsSave(run: RunRecord, ability: AbilityKey): boolean {
  return (ability === "str" || ability === "dex") && ["paralyzed", "stunned", "unconscious"].some((c) => has(run, c));
}

/** What a skill adds to the ability, by name. The sheet knows its own total; whatever it holds besides is a bonus. */
function training(run: RunRecord, skill: Skill, ability: AbilityKey): [name: string, n: number][] {
  const { skills, mods } = run.stats;
  const [name, n] = standing(run, skill);
  const total = skills[skill.id];
  const isKnown = ability === skill.abil && typeof total === "number";
  return [
    [name, n],
    ["bonus", isKnown ? total - (mods[ability] ?? 0) - n : 0],
  ];
}

function standing(run: RunRecord, skill: Skill): [name: string, n: number] {
  const { expert, skillProf, joat, prof } = run.stats;
  if (expert[skill.id]) return ["expertise", 2 * prof];
  if (skillProf[skill.id]) return ["proficiency", prof];
  return ["jack of all trades", joat ? Math.floor(prof / 2) : 0];
}

/** Rolls a check. A certain outcome uses up its die all the same. */
export function rollCheck(run: RunRecord, check: CheckSpec, opts: { force?: Force } = {}): CheckOutcome {
  const { mod, mode, parts, why, autoFail = false } = checkMath(run, check);
  const rolled = d20(run, mod, mode);
  const forced = opts.force || null;
  const ok = forced ? forced === "pass" : !autoFail && rolled.total >= check.dc;
  return { ...rolled, dc: check.dc, ok, parts, why, autoFail, forced };
}

/** What a check is called beside its roll: "Stealth check". */
export function checkLabel(check: CheckSpec): string {
  if (check.save) return `${ABIL_NAMES[check.save]} saving throw`;
  const { skill: name, ability } = check;
  if (!name) return ability ? `${ABIL_NAMES[ability]} check` : "Check";
  const skill = skillOf(name);
  const isUsual = !ability || ability === skill?.abil;
  return isUsual ? `${skill?.name ?? name} check` : `${ABIL_NAMES[ability]} (${skill?.name ?? name}) check`;
}
