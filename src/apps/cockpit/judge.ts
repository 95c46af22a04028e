// What becomes of an act, by the rules: a phone's request is checked as its phone checked it, and what the DM plays goes the
// same way. Nothing here rolls, sends or keeps anything. `needs` says what dice and DM have still to tell, `fill` takes it,
// and `advance` does as much as is known by then.
import type { RollMode } from "../../combat/modes";
import type { DiceTotal, HitNoteKind } from "../../core/bus/types";
import { draftOf } from "./draft";
import { bring } from "./judge/dealt";
import { needs } from "./judge/needs";
import { confirmed } from "./judge/whom";
import { endGrapples } from "./lasting";
import type { Act, Deed, Known, Scene } from "./types";

export { advance, dismiss, results } from "./judge/apply";
export { type Begun, beginCreature, beginReaction, beginRequest } from "./judge/begin";
export { walk } from "./judge/walk";
export { needs };

/** A copy with something more known of a target, or with index -1 of the roll that all share. What was known stays. */
export function fill(act: Act, at: number, known: Known): Act {
  if (at === -1 && known.whom) return act.unsure ? confirmed(act, known.whom) : act;
  if (at === -1) return act.dmg || !known.dmg ? act : { ...act, dmg: known.dmg };
  const targets = act.targets.map((target, i) => {
    if (i !== at) return target;
    const { asked: _, ...rest } = target; // its player may be asked the next thing
    return { ...known, ...rest };
  });
  return { ...act, targets };
}

/**
 * Throws all dice that the window can throw for an act. What is open falls together: to look again after each die would take
 * longer with every target.
 */
export function thrown(start: Act, scene: Scene, roll: (expr: string, mode: RollMode) => DiceTotal): Act {
  let act = start;
  for (;;) {
    const open = needs(act, scene).filter(({ from }) => from === "dice");
    if (!open.length) return act;
    for (const { at, what, expr = "", mode = "" } of open) act = fill(act, at, { [what]: roll(expr, mode) });
  }
}

/** Damage, healing or temporary hit points by the DM's hand: creatures have them at once, characters by a note. */
export function byHand(
  o: { ids: readonly string[]; kind: Extract<HitNoteKind, "hit" | "heal" | "temp">; n: number; type?: string },
  scene: Scene,
  now: number,
): Deed {
  const draft = draftOf(scene);
  const { ids, ...words } = o;
  for (const id of ids) bring(draft, id, words, now);
  endGrapples(draft);
  return draft.deed();
}
