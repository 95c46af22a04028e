// A condition by the DM's word.
import { escapeDCFor, withGrappler } from "../../../combat/grapple";
import type { ConditionId } from "../../../core/board/types";
import { draftOf } from "../draft";
import { endConditions, endGrapples, setConditions } from "../lasting";
import { beastAt, heroAt } from "../people";
import type { Deed, Scene } from "../types";
import { endIfHelpless } from "./dealt";

/** Lays a condition on a token until it is taken off. Whoever is grappled is held `by` that token, "" for a trap or a vine. */
export function lay(id: string, cond: ConditionId, by: string, scene: Scene): Deed {
  const draft = draftOf(scene);
  const holder = draft.mini(by);
  const esc = escapeDCFor(beastAt(holder, scene)?.row, heroAt(holder, scene)?.sheet);
  const held = (draft.mini(id)?.conds ?? []).filter((entry) => entry.id !== cond);
  setConditions(draft, id, [...held, withGrappler({ id: cond, rounds: null, save: null }, by, esc)]);
  endIfHelpless(draft, id);
  endGrapples(draft);
  return draft.deed();
}

/** Takes a condition off. */
export function liftOff(id: string, cond: ConditionId, scene: Scene): Deed {
  const draft = draftOf(scene);
  endConditions(draft, id, (entry) => entry.id === cond);
  endGrapples(draft);
  return draft.deed();
}
