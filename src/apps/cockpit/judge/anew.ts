// A blow struck once more with the same dice, after the DM has changed advantage or cover.
import type { RollMode } from "../../../combat/modes";
import { distFt } from "../../../combat/range";
import { hitExpr } from "../../../combat/rules";
import type { DiceTotal } from "../../../core/bus/types";
import { clamp } from "../../../core/geo";
import { charIdOf } from "../people";
import type { Act, ActTarget, Scene, Stance } from "../types";
import { groupsOn } from "./needs";
import { hitOn, isCoveredSave, keptFace, miniOf } from "./outcome";

/** Throws an expression. */
type Throw = (expr: string) => DiceTotal;

/** A target against whom the blow is struck as the DM says. */
export function stanced(target: ActTarget, { mode, cover }: Stance): ActTarget {
  const { mode: ofBoard, cover: before, ...rest } = target;
  const [now, behind] = [mode ?? ofBoard, cover ?? before];
  return { ...rest, ...(now && { mode: now }), ...(behind && { cover: behind }) };
}

/**
 * Whether the DM may still change how an act was struck: one whose dice to hit fell, or to whose Dexterity saves cover can
 * still add. What a player saved against has been told.
 */
export const isBlow = ({ opt, targets }: Act): boolean =>
  ((opt.kind === "attack" && !opt.autoHit) || isCoveredSave(opt)) &&
  targets.length > 0 &&
  targets.every(({ id, d20 }) => d20 !== undefined && (opt.kind === "attack" || !charIdOf({ id })));

/** The act with one blow struck differently. A second d20 falls where one is missing, damage only where it differs. */
export function struckAnew(act: Act, at: number, how: Stance, scene: Scene, roll: Throw): Act {
  const before = act.targets[at];
  if (!before?.d20) return act;
  const { hit: _, crit: __, ...known } = before; // what the DM said of the old roll
  const target = stanced(known, how);
  if (act.opt.kind === "save") {
    delete target.resisted; // it may not have to any more
    return { ...act, targets: act.targets.map((one, i) => (i === at ? target : one)) };
  }
  if (how.mode !== undefined)
    Object.assign(target, { d20: rerolled(act, before, target.mode ?? "", roll), second: true });
  const next = { ...act, targets: act.targets.map((one, i) => (i === at ? target : one)) };
  const [then, now] = [hitOn(act, before, scene), hitOn(next, target, scene)];
  if (target.dmg && then.crit !== now.crit) {
    target.dmg = before.other ?? dealtAnew(next, target, now.crit, scene, roll);
    target.other = before.dmg;
  }
  return next;
}

/** The same d20 under another mode. */
function rerolled(act: Act, target: ActTarget, mode: RollMode, roll: Throw): DiceTotal {
  const { total, faces } = target.d20!;
  const bonus = act.opt.hit ?? 0;
  // Of a roll that was typed only the total is known.
  const kept = keptFace(act, target, target.d20!) ?? clamp(total - bonus, 1, 20);
  const hasTwo = faces.length > 1 && (act.charId !== null || Boolean(target.mode) || target.second === true);
  const [first = kept, ...rest] = faces;
  const other = hasTwo ? rest[0]! : roll("1d20").total;
  const now = mode === "adv" ? Math.max(first, other) : mode === "dis" ? Math.min(first, other) : first;
  return { total: total - kept + now, faces: [first, other, ...(hasTwo ? rest.slice(1) : rest)] };
}

/** Its damage, now that it is a critical hit or no longer one. What a player rolled apart is kept, doubled or halved. */
function dealtAnew(act: Act, target: ActTarget, isCrit: boolean, scene: Scene, roll: Throw): ActTarget["dmg"] {
  const ft = distFt(miniOf(scene, act.by), miniOf(scene, target.id));
  const { rider } = target.dmg!;
  const dealt = roll(hitExpr(act.opt, groupsOn(act, target, scene).own, isCrit, ft));
  if (!rider?.faces.length) return { ...dealt, ...(rider && { rider }) };
  const faces = isCrit
    ? [...rider.faces, ...roll(`${rider.faces.length}d6`).faces]
    : rider.faces.slice(0, rider.faces.length / 2);
  return { ...dealt, rider: { total: faces.reduce((sum, face) => sum + face, 0), faces } };
}
