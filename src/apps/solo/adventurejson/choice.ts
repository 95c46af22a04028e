// The choices of received scenes, and the effects there and in the scenes themselves.

import { ABILS } from "../../../catalogue/data";
import { isNumber, isRecord, oneOf, present, record, text, whole } from "../../../core/read";
import {
  type AdventureChoice,
  type AdventureEffect,
  type CheckSpec,
  type FightEntry,
  type FightSpec,
  isId,
  isKey,
  MAX,
  MAX_AMOUNT,
  MAX_FOES,
  MAX_TEXT,
  type Requirement,
  type RequirementAtom,
  skillOf,
} from "../format";
import { checkCheck, checkEffect, checkRequire } from "../grammar";

type Report = (msg: string) => void;

/** What a reader of data takes. */
export interface Limits {
  isDraft: boolean; // keeps what is unfinished, and all that Solo Markdown can say
  isName: (value: unknown) => value is string; // what can name a scene, item or flag
  choices: number; // in one scene
  text: number; // characters of one scene
}

const OTHERS = { isDraft: false, isName: isId, choices: 40, text: MAX.scene };
const OWN = { isDraft: true, isName: isKey, choices: Number.POSITIVE_INFINITY, text: MAX_TEXT };
/** For what somebody else may have made, and for what this app has stored. */
export const LIMITS: { readonly others: Limits; readonly own: Limits } = { others: OTHERS, own: OWN };

const EFFECT_KEYS = ["item", "flag", "cond", "gold", "xp", "hp"] as const;

/** The sound effects of a list; the others are reported. */
export function readEffects(value: unknown, limits: Limits, report: Report): AdventureEffect[] {
  return (Array.isArray(value) ? value : []).flatMap((given) => {
    // Solo Markdown gives conditions of any name; for the test they are like flags.
    const { cond, ...others } = record(given);
    const problem = checkEffect(limits.isDraft && cond !== undefined ? { ...others, flag: cond } : given);
    if (problem) {
      report(problem);
      return [];
    }
    const from = record(given);
    const key = EFFECT_KEYS.find((kind) => Object.hasOwn(from, kind))!;
    const why = text(from.why, MAX.why) || undefined;
    return [present({ [key]: from[key], why }) as unknown as AdventureEffect];
  });
}

/** A clean choice; null when it has no label or leads nowhere, which only a draft may. */
export function readChoice(value: unknown, limits: Limits, report: Report): AdventureChoice | null {
  const refuse = (msg: string) => {
    report(msg);
    return null;
  };
  if (!isRecord(value)) return refuse("it is damaged");
  const label = text(value.label, MAX.label);
  if (!label.trim() && !limits.isDraft) return refuse("it has no label");
  const target = record(value.fight).win || value.to;
  const to = limits.isName(target) ? target : "";
  if (!to && !limits.isDraft) return refuse("it has no target scene");

  const choice: AdventureChoice = { label, to };
  if (value.requires !== undefined && value.requires !== null) {
    const problem = checkRequire(value.requires, 0, limits.isName);
    if (problem) report(problem);
    else choice.requires = readRequire(record(value.requires), limits);
  }
  const why = text(value.why, MAX.why);
  if (why) choice.why = why;
  if (value.hidden === true) choice.hidden = true;
  const check = value.check ? readCheck(value.check, limits, report) : null;
  if (check) choice.check = check;
  const effects = readEffects(value.effects, limits, report);
  if (effects.length) choice.effects = effects;
  const fight = value.fight ? readFight(record(value.fight), to, limits, report) : null;
  if (fight) choice.fight = fight;
  if (check && fight) report("a choice is a check or a fight, not both");
  return choice;
}

/** A copy of a requirement that passed, with nothing else in it. */
function readRequire(from: Readonly<Record<string, unknown>>, limits: Limits): Requirement {
  const members = (list: unknown) => (list as unknown[]).map((member) => readRequire(record(member), limits));
  if (from.all) return { all: members(from.all) };
  if (from.any) return { any: members(from.any) };
  for (const key of ["item", "notItem", "flag", "notFlag"] as const) {
    if (limits.isName(from[key])) return { [key]: from[key] } as unknown as RequirementAtom;
  }
  if (isNumber(from.gold) && from.gold >= 0) return { gold: from.gold };
  const min = from.min as number;
  const ability = oneOf(ABILS, from.ability);
  return ability ? { ability, min } : { skill: from.skill as string, min };
}

function readCheck(value: unknown, limits: Limits, report: Report): CheckSpec | null {
  const from = record(value);
  const dc = whole(from.dc, 0, 99, 0);
  const problem = checkCheck(limits.isDraft ? { ...from, dc: 1 } : value);
  if (problem) {
    report(problem);
    return null;
  }
  const fail = limits.isName(from.fail) ? from.fail : undefined;
  if (!fail) report("a check needs a fail scene");
  const advantage = from.advantage === true || undefined;
  return present<CheckSpec>({
    dc,
    skill: skillOf(text(from.skill, MAX.name))?.name,
    ability: oneOf(ABILS, from.ability),
    save: oneOf(ABILS, from.save),
    fail,
    advantage,
    disadvantage: (!advantage && from.disadvantage === true) || undefined,
  });
}

function readFight(
  from: Readonly<Record<string, unknown>>,
  win: string,
  limits: Limits,
  report: Report,
): FightSpec | null {
  if (!Array.isArray(from.monsters) || !from.monsters.length) {
    report("a fight needs monsters");
    return null;
  }
  const monsters = from.monsters.slice(0, MAX_FOES).flatMap((given): FightEntry[] => {
    const { name, count } = record(given);
    if (typeof name !== "string") {
      report("a fight monster has no name");
      return [];
    }
    const many = isNumber(count) ? Math.max(1, Math.min(MAX_FOES, Math.floor(count))) : 1;
    return [{ name: name.slice(0, MAX.name), count: many }];
  });
  if (!monsters.length) return null;
  const scene = (key: "lose" | "flee"): string | undefined => {
    const id = from[key];
    if (id && !limits.isName(id)) report(`${key} must name a scene`);
    return limits.isName(id) ? id : undefined;
  };
  const xp = isNumber(from.xp) && from.xp >= 0 ? Math.min(Math.floor(from.xp), MAX_AMOUNT) : undefined;
  return present<FightSpec>({ monsters, win, lose: scene("lose"), flee: scene("flee"), xp });
}
