// A choice as its sheet holds it, and what the sheet makes of it.

import type { AbilityKey } from "../../../catalogue/rows";
import { clamp } from "../../../core/geo";
import { own } from "../../../rules/tables/namemap";
import {
  type Adventure,
  type AdventureChoice,
  type AdventureEffect,
  type CheckSpec,
  type FightSpec,
  MAX,
  MAX_AMOUNT,
  MAX_FOES,
} from "../format";
import { parseRequires, requiresText } from "../grammar";
import { addScene, noRoom } from "../studioedit";

/** Stands for a scene that is made with the choice; no scene has such an id. */
export const NEW_SCENE = "__new";

export interface ChoiceForm {
  label: string;
  kind: "go" | "check" | "fight"; // what happens
  to: string; // scene id, as the other ways; NEW_SCENE for one to be made
  roll: "skill" | "ability" | "save";
  skill: string; // by its shown name
  ability: AbilityKey; // of an ability check or a saving throw
  dc: string; // as typed, here and below
  fail: string;
  advantage: "normal" | "advantage" | "disadvantage";
  foes: { name: string; count: string }[];
  lose: string; // empty for none
  flee: string;
  xp: string; // empty for what the monsters are worth
  needs: string;
  why: string;
  isHidden: boolean;
  effects: AdventureEffect[] | null; // null while their text cannot be read
}

/** What the sheet of a choice opens with; a new one leads to `first`. */
export function formOf(choice: AdventureChoice | null, sceneId: string, first: string): ChoiceForm {
  const { check, fight, requires } = choice ?? {};
  return {
    label: choice?.label ?? "",
    kind: fight ? "fight" : check ? "check" : "go",
    to: fight?.win || (choice?.to ?? first),
    roll: check?.save ? "save" : check && !check.skill ? "ability" : "skill",
    skill: check?.skill ?? "Perception",
    ability: check?.save ?? check?.ability ?? "str",
    dc: `${check?.dc ?? 12}`,
    fail: check ? (check.fail ?? "") : sceneId,
    advantage: check?.advantage ? "advantage" : check?.disadvantage ? "disadvantage" : "normal",
    foes: (fight?.monsters ?? [{ name: "Goblin", count: 1 }]).map(({ name, count }) => ({ name, count: `${count}` })),
    lose: fight?.lose ?? "",
    flee: fight?.flee ?? "",
    xp: `${fight?.xp ?? ""}`,
    needs: requires ? requiresText(requires) : "",
    why: choice?.why ?? "",
    isHidden: choice?.hidden === true,
    effects: choice?.effects ?? [],
  };
}

/**
 * Puts what the sheet holds in the place of a choice of that scene, or after the others when there is `was` none. Answers what
 * is wrong, and then nothing has changed.
 */
export function saveChoice(
  adventure: Adventure,
  sceneId: string,
  was: AdventureChoice | null,
  form: ChoiceForm,
  isMonster: (name: string) => boolean,
): string[] {
  const errors: string[] = [];
  const label = form.label.trim().slice(0, MAX.label);
  if (!label) errors.push("Write what the hero does.");
  const made: AdventureChoice = { label, to: "" };

  // What nobody touched stays as it is, even where its text would not read back.
  const isSameNeed = was?.requires && form.needs === requiresText(was.requires);
  const needs = isSameNeed ? { req: was.requires, error: null } : parseRequires(form.needs);
  if (needs.error) errors.push(`Needs: ${needs.error}`);
  if (needs.req) made.requires = needs.req;
  const why = form.why.trim().slice(0, MAX.why);
  if (why) made.why = why;
  if (form.isHidden) made.hidden = true;

  const check = form.kind === "check" ? readCheck(form, was?.check, errors) : null;
  const fight =
    form.kind === "fight"
      ? readFight(form, (name) => !!own(adventure.monsters, name) || isMonster(name), errors)
      : null;
  if (!form.effects) errors.push("The effects cannot be read: what is wrong stands under them.");
  else if (form.effects.length) made.effects = form.effects;

  const ways = [form.to, check && form.fail, fight && form.lose, fight && form.flee];
  const full = noRoom(adventure, ways.filter((to) => to === NEW_SCENE).length);
  if (full && ways.includes(NEW_SCENE)) errors.push(full);
  const scene = own(adventure.scenes, sceneId);
  const at = was ? (scene?.choices.indexOf(was) ?? -1) : (scene?.choices.length ?? -1);
  if (!scene || at < 0) errors.push("This choice was changed elsewhere. Close this and open it again.");
  if (errors.length || !scene) return errors;

  const settle = (to: string) => (to === NEW_SCENE ? addScene(adventure, label.slice(0, MAX.sceneTitle)) : to);
  made.to = settle(form.to);
  if (check) made.check = { ...check, ...(form.fail && { fail: settle(form.fail) }) };
  if (fight) {
    made.fight = { ...fight, win: made.to };
    if (form.lose) made.fight.lose = settle(form.lose);
    if (form.flee) made.fight.flee = settle(form.flee);
  }
  scene.choices.splice(at, 1, made);
  return [];
}

function readCheck(form: ChoiceForm, was: CheckSpec | undefined, errors: string[]): CheckSpec {
  const dc = /^\s*\d+\s*$/.test(form.dc) ? Number(form.dc) : 0;
  if (dc < 1 || dc > 30) errors.push("The DC is a number from 1 to 30.");
  const check: CheckSpec = { dc };
  if (form.roll === "skill") {
    check.skill = form.skill;
    // Stealth may be rolled with Charisma: the sheet does not show that, so it must not change it.
    if (was?.skill === form.skill && was.ability) check.ability = was.ability;
  } else check[form.roll] = form.ability;
  if (form.advantage !== "normal") check[form.advantage] = true;
  return check;
}

function readFight(form: ChoiceForm, isMonster: (name: string) => boolean, errors: string[]): Omit<FightSpec, "win"> {
  const monsters = form.foes
    .map(({ name, count }) => ({ name: name.trim(), count: clamp(Number.parseInt(count, 10) || 1, 1, MAX_FOES) }))
    .filter(({ name }) => name);
  if (!monsters.length) errors.push("Name at least one monster.");
  for (const { name } of monsters) {
    if (!isMonster(name)) errors.push(`No monster called "${name}" in the SRD bestiary or this adventure.`);
  }
  if (!form.xp.trim()) return { monsters };
  return { monsters, xp: clamp(Number.parseInt(form.xp, 10) || 0, 0, MAX_AMOUNT) };
}
