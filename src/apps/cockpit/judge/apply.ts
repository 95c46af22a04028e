// An act goes on: it is paid for once, players are asked, and whoever is judged suffers what it brings.
import type { ActResult, MessageOf } from "../../../core/bus/types";
import { askReaction, askRoll } from "../ask";
import { type Draft, draftOf } from "../draft";
import { endGrapples } from "../lasting";
import { charIdOf, usable } from "../people";
import type { Act, Deed, Need, Scene } from "../types";
import { checkOf } from "./checks";
import { KEEPS_CONCENTRATION } from "./dealt";
import { HOLDS_OUT } from "./holdsout";
import { needOf, needs } from "./needs";
import { miniOf, saveCover } from "./outcome";
import { pay } from "./pay";
import { CHECKED, suffer, verdict } from "./suffer";
import { outcomeInWords } from "./words";

/**
 * Goes on as far as is known, and answers the act in `acts`. Once dice and DM have told all that they can before a player is
 * asked, the act is accepted: turn, uses and recharges are paid on the board, a phone's own slots by the phone. Then players
 * are asked, and each target that is known suffers what it suffers, without waiting for the others. Twice does nothing more.
 */
export function advance(act: Act, scene: Scene, now: number): Deed {
  const draft = draftOf(scene);
  proceed(structuredClone(act), draft, now);
  return draft.deed();
}

/** Goes on with an act, in place, as part of a decision. */
export function proceed(act: Act, draft: Draft, now: number): void {
  draft.keep(act);
  if (act.state !== "begun" && act.state !== "accepted") return;
  const waits = needs(act, draft.scene);
  const begins = act.state === "begun";
  if (begins) {
    if (waits.some((need) => need.from !== "player")) return;
    // Since it began, something else may have taken the same action.
    const by = draft.mini(act.by);
    const isAsked = act.opt.id === KEEPS_CONCENTRATION || act.opt.id === HOLDS_OUT; // nobody chose to do it
    const check = by && !isAsked ? usable(by, act.opt, draft.scene) : null;
    if (check && !check.ok) {
      act.state = "final";
      draft.say(`${by?.name}, ${act.opt.name}: ${check.reason}.`);
      if (act.charId) draft.answer(refusal(act, check.reason));
      return;
    }
    pay(act, draft);
    act.state = "accepted";
  }
  const shared = waits.some((need) => need.at === -1);
  for (const [at, target] of act.targets.entries()) {
    if (target.done || target.out) continue;
    if (!draft.mini(target.id)) target.out = true; // its token is gone
    const need = target.out ? null : needOf(act, at, draft.scene);
    if (need?.from === "player" && !target.asked) target.asked = askPlayer(act, at, need, draft, now) ?? undefined;
    if (!need && !shared && !target.out) suffer(act, target, draft, now);
  }
  if (act.targets.every((target) => target.done || target.out)) {
    act.state = "final";
    endGrapples(draft);
    if (act.charId) draft.answer(answerOf(act, "applied", draft.scene));
  } else if (begins && act.charId) draft.answer(answerOf(act, "resolved", draft.scene));
}

/** What a phone is told of each target by now: nothing of creatures that its player does not see. */
export function results(act: Act, scene: Scene): ActResult[] {
  return act.targets
    .filter(({ id, out }) => !out && !miniOf(scene, id)?.hidden)
    .map((target) => {
      const { hit, crit } = verdict(act, target, scene);
      return { target: target.id, ...(hit !== null && { hit }), crit };
    });
}

function answerOf(act: Act, state: "resolved" | "applied", scene: Scene): MessageOf<"act:res"> {
  const { id, opt } = act;
  const [first] = act.targets;
  const told = results(act, scene);
  const outcome = first?.done ? CHECKED[opt.std ?? ""]?.[first.hit ? 0 : 1] : "your roll decides";
  const isDone = state === "applied" && !told.length;
  const note = (checkOf(act, scene) && outcome) || (isDone ? "done" : outcomeInWords(act, scene));
  const kind = opt.kind === "move" ? "standard" : opt.kind; // "move" tells a phone that its token has moved
  return { t: "act:res", id, charId: act.charId ?? "", state, kind, results: told, ...(note && { note }) };
}

/** Turns an act down. Once it is accepted, the phone has paid and hears that it was not applied. */
export function dismiss(act: Act, reason: string): Deed {
  const final: Act = { ...act, state: "final" };
  return act.state === "final" || !act.charId ? { acts: [final] } : { acts: [final], answers: [refusal(act, reason)] };
}

function refusal({ id, charId, opt, state }: Act, reason: string): MessageOf<"act:res"> {
  const answer = { t: "act:res" as const, id, charId: charId ?? "", kind: opt.kind, results: [], reason };
  return state === "accepted" || state === "struck"
    ? { ...answer, state: "applied", applied: false }
    : { ...answer, state: "refused" };
}

/** Asks a target's player; the prompt's id, or null when nothing went out. */
function askPlayer(act: Act, at: number, need: Need, draft: Draft, now: number): string | null {
  const target = act.targets[at]!;
  const waiting = { id: act.id, at, what: need.what };
  if (need.what === "reacted") {
    // One reaction answers all darts of a volley.
    if (act.targets.some((one) => one !== target && one.id === target.id && one.asked)) return null;
    const charId = charIdOf(draft.mini(target.id)) ?? "";
    const prompt = askReaction({ charId, trigger: "hit", from: act.by, act: waiting, blow: act }, draft.scene, now);
    draft.ask(prompt);
    return prompt?.id ?? null;
  }
  const check = checkOf(act, draft.scene);
  const { onHit } = act.opt;
  const save = act.opt.kind === "attack" ? onHit?.save : { ability: act.opt.ability, dc: act.opt.dc };
  const charId = charIdOf(draft.mini(check ? act.by : target.id)) ?? "";
  const prompt = askRoll(
    {
      charId,
      kind: check ? "check" : "save",
      label: act.opt.name,
      ability: check?.skill ?? save?.ability,
      ...(!draft.mini(act.by)?.hidden && { src: act.opt.name.slice(0, 60) }),
      ...(need.mode && { adv: need.mode }),
    },
    { dc: check?.dc || (save?.dc && save.dc - saveCover(act, target)), act: waiting },
    now,
  );
  draft.ask(prompt);
  return prompt.id;
}
