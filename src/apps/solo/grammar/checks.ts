// What is rolled, and against what: "Wisdom (Perception) DC 12".
import { ABIL_NAMES, ABILS } from "../../../catalogue/data";
import { isNumber, isRecord } from "../../../core/read";
import { abilOf, type CheckSpec, skillOf } from "../format";

/** Reads "Wisdom (Perception) DC 12", without the scene of a failure. */
export function parseCheck(text: string): { check: CheckSpec | null; error: string | null } {
  const fail = (error: string) => ({ check: null, error });
  const pass = (check: CheckSpec) => ({ check, error: null });
  const found = /\sDC\s*(\d{1,2})$/i.exec(text.trim());
  if (!found) return fail('a check needs a DC: "Wisdom (Perception) DC 12"');
  const dc = Number(found[1]);
  const what = text.trim().slice(0, found.index).trim();

  const [, under, name] = /^(\w+)\s*\(([^()]*)\)$/.exec(what) ?? [];
  if (under !== undefined && name !== undefined) {
    const ability = abilOf(under);
    const skill = skillOf(name);
    if (!ability) return fail(`"${under}" is not an ability`);
    if (!skill) return fail(`"${name.trim()}" is not a skill`);
    return pass({ dc, skill: skill.name, ...(ability !== skill.abil && { ability }) });
  }
  const saver = /^(\w+)\s+(?:save|saving\s+throw)$/i.exec(what)?.[1];
  if (saver !== undefined) {
    const save = abilOf(saver);
    return save ? pass({ dc, save }) : fail(`"${saver}" is not an ability`);
  }
  const ability = abilOf(what);
  if (ability) return pass({ dc, ability });
  const skill = skillOf(what);
  return skill ? pass({ dc, skill: skill.name }) : fail(`"${what}" is not a skill, an ability or a save`);
}

/** A check as text without its DC. */
export function checkName(check: CheckSpec): string {
  if (check.save) return `${ABIL_NAMES[check.save]} save`;
  if (!check.skill) return check.ability ? ABIL_NAMES[check.ability] : "?";
  const skill = skillOf(check.skill);
  return skill ? `${ABIL_NAMES[check.ability ?? skill.abil]} (${skill.name})` : check.skill;
}

/** A check as text, its DC at the end. */
export function checkText(check: CheckSpec): string {
  return `${checkName(check)} DC ${check.dc}`;
}

/** What is wrong with a received check, or null. */
export function checkCheck(value: unknown): string | null {
  if (!isRecord(value)) return "a check is not an object";
  const { dc, skill, save, ability } = value;
  const isAbility = (key: unknown) => ABILS.some((known) => known === key);
  if (!isNumber(dc) || dc < 1 || dc > 40) return "a check needs a DC from 1 to 40";
  if (skill && save) return "a check is a skill or a save, not both";
  if (skill && !(typeof skill === "string" && skillOf(skill))) return `"${shown(skill)}" is not a skill`;
  if (save && !isAbility(save)) return `"${shown(save)}" is not an ability to save with`;
  if (ability && !isAbility(ability)) return `"${shown(ability)}" is not an ability`;
  return skill || save || ability ? null : "a check needs a skill, an ability or a save";
}

const shown = (value: unknown): string => (typeof value === "string" ? value : JSON.stringify(value)).slice(0, 40);
