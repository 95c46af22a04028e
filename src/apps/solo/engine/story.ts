// From scene to scene: what a hero may choose, and what a choice leads to.
import type { Outcome } from "../../../core/outcome";
import { own } from "../../../rules/tables/namemap";
import type { Adventure, AdventureChoice, CheckSpec, Requirement } from "../format";
import { skillOf } from "../format";
import { requireWords } from "../grammar";
import type { CheckOutcome, EffectEvent, Force, RunRecord } from "../run";
import { checkLabel, rollCheck } from "./checks";
import { applyEffects } from "./effects";
import { goldNow, log } from "./record";

const MAX_HISTORY = 30;

const sceneOf = (run: RunRecord, adventure: Adventure) =>
  run.scene === null ? undefined : own(adventure.scenes, run.scene);

/** Goes to a scene: its effects apply, and an ending ends the run unless the hero is down. Refuses a missing scene. */
export function enterScene(run: RunRecord, adventure: Adventure, id: string): Outcome<{ events: EffectEvent[] }> {
  const scene = own(adventure.scenes, id);
  if (!scene) return { ok: false, error: `The scene "${id}" is missing from this adventure.` };
  run.scene = id;
  run.visited[id] = (own(run.visited, id) ?? 0) + 1;
  run.steps++;
  log(run, { t: "scene", id, title: scene.title });
  const events = applyEffects(run, adventure, scene.enter);
  reachEnding(run, adventure);
  return { ok: true, events };
}

/** Ends the run when the hero is up in an ending, as after a death save there; true when it did. */
export function reachEnding(run: RunRecord, adventure: Adventure): boolean {
  const scene = sceneOf(run, adventure);
  if (!scene?.end || run.ended || run.hero.dying || run.hero.dead) return false;
  run.ended = { kind: scene.end, scene: run.scene, title: scene.title };
  log(run, { t: "end", kind: scene.end, title: scene.title });
  return true;
}

// ---------------------------------------------------------------- choices

/** Whether the hero meets a requirement; nothing is always met. */
export function meets(run: RunRecord, adventure: Adventure, requirement: Requirement | null | undefined): boolean {
  if (!requirement) return true;
  const isMet = (member: Requirement) => meets(run, adventure, member);
  const holds = (id: string) => (own(run.hero.items, id) ?? 0) > 0;
  if ("all" in requirement) return requirement.all.every(isMet);
  if ("any" in requirement) return requirement.any.some(isMet);
  if ("item" in requirement) return holds(requirement.item);
  if ("notItem" in requirement) return !holds(requirement.notItem);
  if ("flag" in requirement) return own(run.flags, requirement.flag) === true;
  if ("notFlag" in requirement) return own(run.flags, requirement.notFlag) !== true;
  if ("gold" in requirement) return goldNow(run) >= requirement.gold;
  if ("skill" in requirement) {
    const skill = skillOf(requirement.skill);
    return skill !== null && (run.stats.skills[skill.id] ?? 0) >= requirement.min;
  }
  return (run.stats.mods[requirement.ability] ?? 0) >= requirement.min;
}

/** A choice as it is offered. */
export interface OfferedChoice {
  index: number; // its place in the scene
  choice: AdventureChoice;
  ok: boolean; // it can be taken
  reason: string; // why not; empty when it can
  hidden: boolean; // only a playtest shows it unmet
}

/** The current scene's choices; none in an ending. */
export function choicesFor(run: RunRecord, adventure: Adventure): OfferedChoice[] {
  return allChoices(run, adventure).filter((offered) => offered.ok || !offered.hidden || run.god);
}

function allChoices(run: RunRecord, adventure: Adventure): OfferedChoice[] {
  const scene = sceneOf(run, adventure);
  if (!scene || scene.end) return [];
  return scene.choices.map((choice, index) => {
    const ok = meets(run, adventure, choice.requires);
    const reason = ok || !choice.requires ? "" : choice.why || requireWords(choice.requires, adventure);
    return { index, choice, ok, reason, hidden: choice.hidden === true };
  });
}

/** What taking a choice leads to. */
export type Taken =
  | { kind: "blocked"; reason: string } // nothing changed
  | { kind: "check"; roll: CheckOutcome; to: string; events: EffectEvent[]; check: CheckSpec } // show it, then enter `to`
  | { kind: "fight"; choice: AdventureChoice } // start it
  | { kind: "move"; to: string; events: EffectEvent[] }; // enter `to`

/** Takes the choice at an index of the current scene, in story mode after remembering the run. Never enters the next scene. */
export function take(run: RunRecord, adventure: Adventure, index: number, opts: { force?: Force } = {}): Taken {
  const offered = allChoices(run, adventure)[index];
  if (!offered) return { kind: "blocked", reason: "That choice is not here." };
  if (!offered.ok && !run.god) return { kind: "blocked", reason: offered.reason };
  if (run.hero.dying || run.hero.dead) return { kind: "blocked", reason: "You are down." };

  const { choice } = offered;
  const { check, effects = [] } = choice;
  if (run.story) remember(run);
  log(run, { t: "choice", label: choice.label, scene: run.scene! });
  if (check) {
    const rolled = rollCheck(run, check, opts);
    const { expr, rolls, mode, total, dc, ok, forced } = rolled;
    log(run, { t: "roll", what: checkLabel(check), expr, rolls, mode, total, dc, ok, forced });
    const events = ok ? applyEffects(run, adventure, effects) : [];
    return { kind: "check", roll: rolled, to: ok ? choice.to : (check.fail ?? ""), events, check };
  }
  if (choice.fight) return { kind: "fight", choice };
  return { kind: "move", to: choice.to, events: applyEffects(run, adventure, effects) };
}

/** Keeps the run as it stands, without its journal and its earlier selves. The hero's numbers never change, so all share them. */
function remember(run: RunRecord): void {
  const { stats, ...rest } = run;
  run.history.push({ ...structuredClone({ ...rest, log: [], history: [] }), stats });
  if (run.history.length > MAX_HISTORY) run.history.shift();
}

/** Takes back that a choice was taken which then led nowhere: its line in the journal, and the run that was kept. */
export function untake(run: RunRecord, choice: AdventureChoice): void {
  const last = run.log.at(-1);
  if (last?.t !== "choice" || last.label !== choice.label || last.scene !== run.scene) return;
  run.log.pop();
  if (run.story) run.history.pop();
}
