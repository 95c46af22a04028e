// An adventure judged as a story: whether every way leads somewhere, and what it names without defining it.
import type { Adventure, AdventureChoice, AdventureEffect } from "./format";
import { requireAtoms } from "./grammar";

export { hookOf } from "./lint/hook";

export type LintCode =
  | "no-scenes"
  | "no-start"
  | "bad-start"
  | "no-title"
  | "unknown-item"
  | "unknown-flag"
  | "no-text"
  | "dead-end"
  | "end-choices"
  | "unreachable"
  | "no-target"
  | "missing-target"
  | "no-dc"
  | "no-fail"
  | "unknown-monster"
  | "unused-flag"
  | "unused-item"
  | "no-ending";

export interface LintFinding {
  level: "error" | "warn"; // must be mended, or only worth a look
  code: LintCode; // which test
  scene: string | null; // where
  choice: number | null; // index of the choice in that scene
  msg: string; // a whole sentence
}

/** Findings that are only worth a look. */
const WARNINGS = new Set<LintCode>(["no-text", "end-choices", "unreachable", "unused-flag", "unused-item"]);

/** A scene that a choice can lead to, and by which outcome. */
export interface ChoiceTarget {
  to: string; // scene id, which may name none
  why: "go" | "fail" | "win" | "lose" | "flee"; // the outcome
}

const VERBS: Readonly<Record<ChoiceTarget["why"], string>> = {
  go: "goes to",
  fail: "fails to",
  win: "wins to",
  lose: "loses to",
  flee: "flees to",
};

/** Everything worth telling an adventure's author. Without `monsterExists` every name counts as a monster of the bestiary. */
export function validate(
  adventure: Adventure,
  context: { monsterExists?: (name: string) => boolean } = {},
): LintFinding[] {
  const findings: LintFinding[] = [];
  let scene: string | null = null;
  let choice: number | null = null;
  const tell = (code: LintCode, msg: string) => {
    findings.push({ level: WARNINGS.has(code) ? "warn" : "error", code, scene, choice, msg });
  };
  const { items, flags, monsters, scenes, start } = adventure;
  const isScene = (id: string) => Object.hasOwn(scenes, id);
  if (!Object.keys(scenes).length) {
    tell("no-scenes", "The adventure has no scenes yet.");
    return findings;
  }

  const usedItems = new Set<string>();
  const usedFlags = new Set<string>();
  const useItem = (id: string | undefined) => {
    if (id === undefined) return;
    usedItems.add(id);
    if (!Object.hasOwn(items, id)) tell("unknown-item", `Unknown item "${id}" - add it under Items.`);
  };
  const useFlag = (id: string | undefined) => {
    if (id === undefined) return;
    usedFlags.add(id);
    if (!Object.hasOwn(flags, id)) tell("unknown-flag", `Unknown flag "${id}" - add it under Flags.`);
  };
  const useEffects = (effects: readonly AdventureEffect[] = []) => {
    for (const effect of effects) {
      if ("item" in effect) useItem(effect.item.slice(1));
      if ("flag" in effect) useFlag(effect.flag.slice(1));
    }
  };

  if (!start) tell("no-start", "Choose the first scene (start).");
  else if (!isScene(start)) tell("bad-start", `The start scene "${start}" does not exist.`);
  if (!adventure.title.trim()) tell("no-title", "The adventure has no title.");

  const reached = reachable(adventure);
  for (const [id, { title, text, enter, end, choices }] of Object.entries(scenes)) {
    scene = id;
    useEffects(enter);
    if (!text.trim()) tell("no-text", `The scene "${title}" has no text.`);
    if (!end && !choices.length) tell("dead-end", `The scene "${title}" has no way out and is not an ending.`);
    if (end && choices.length) tell("end-choices", `The ending "${title}" has choices; they will not be shown.`);
    if (reached.size && !reached.has(id)) tell("unreachable", `Nothing leads to "${title}".`);
    for (const [index, { label, requires, check, fight, effects }] of choices.entries()) {
      choice = index;
      for (const { to, why } of targetsOf(choices[index]!)) {
        if (!to) tell("no-target", `The choice "${label}" goes nowhere.`);
        else if (!isScene(to)) {
          tell("missing-target", `The choice "${label}" ${VERBS[why]} "${to}", which does not exist.`);
        }
      }
      for (const atom of requires ? requireAtoms(requires) : []) {
        if ("item" in atom) useItem(atom.item);
        else if ("notItem" in atom) useItem(atom.notItem);
        else if ("flag" in atom) useFlag(atom.flag);
        else if ("notFlag" in atom) useFlag(atom.notFlag);
      }
      useEffects(effects);
      if (check && !check.dc) tell("no-dc", `The check on "${label}" has no DC.`);
      if (check && !check.fail) tell("no-fail", `The check on "${label}" has nowhere to go when it fails.`);
      for (const { name } of fight?.monsters ?? []) {
        if (Object.hasOwn(monsters, name) || (context.monsterExists?.(name) ?? true)) continue;
        tell("unknown-monster", `No monster called "${name}" in the SRD bestiary or this adventure.`);
      }
    }
    choice = null;
  }
  scene = null;

  for (const id of Object.keys(flags)) {
    if (!usedFlags.has(id)) tell("unused-flag", `The flag "${id}" is never used.`);
  }
  for (const [id, item] of Object.entries(items)) {
    if (!usedItems.has(id)) tell("unused-item", `The item "${item.name}" is never given or needed.`);
  }
  if (!Object.values(scenes).some(({ end }) => end)) {
    tell("no-ending", "The adventure has no ending - mark a scene as one.");
  }
  return findings;
}

/** Where a choice can lead. */
export function targetsOf(choice: AdventureChoice): ChoiceTarget[] {
  const { to, check, fight } = choice;
  const targets: ChoiceTarget[] = fight ? [{ to: fight.win || to, why: "win" }] : [{ to, why: "go" }];
  if (fight?.lose) targets.push({ to: fight.lose, why: "lose" });
  if (fight?.flee) targets.push({ to: fight.flee, why: "flee" });
  if (!fight && check?.fail) targets.push({ to: check.fail, why: "fail" });
  return targets;
}

/** Each scene's different targets in the order met, those that name no scene included. */
export function links(adventure: Adventure): Map<string, string[]> {
  return new Map(
    Object.entries(adventure.scenes).map(([id, scene]) => [
      id,
      [...new Set(scene.choices.flatMap((choice) => targetsOf(choice).map(({ to }) => to)))],
    ]),
  );
}

/** The scenes that the story can reach, each with the fewest choices it takes; empty without a first scene. */
export function reachable(adventure: Adventure): Map<string, number> {
  const ways = links(adventure);
  const depths = new Map<string, number>();
  if (ways.has(adventure.start)) depths.set(adventure.start, 0);
  // A map is walked in the order of its growth: first in, first out.
  for (const [id, depth] of depths) {
    for (const to of ways.get(id) ?? []) if (ways.has(to) && !depths.has(to)) depths.set(to, depth + 1);
  }
  return depths;
}

/** Counts for the Library and the Studio. */
export interface AdventureStats {
  scenes: number; // all of them
  endings: number; // scenes that end the story
  checks: number; // choices with a check
  fights: number; // choices with a fight
  words: number; // in all scene texts
}

/** Counts an adventure's scenes, endings, checks, fights and words. */
export function stats(adventure: Adventure): AdventureStats {
  const scenes = Object.values(adventure.scenes);
  const choices = scenes.flatMap((scene) => scene.choices);
  return {
    scenes: scenes.length,
    endings: scenes.filter((scene) => scene.end).length,
    checks: choices.filter((choice) => choice.check).length,
    fights: choices.filter((choice) => choice.fight).length,
    words: scenes.reduce((sum, scene) => sum + (scene.text.match(/\S+/g)?.length ?? 0), 0),
  };
}
