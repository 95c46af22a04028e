// Whom an area takes: everybody in it, or those whom its user would choose.
import { hostile } from "../../../combat/move";
import type { Option } from "../../../combat/options";
import { type AreaPose, boardShape } from "../../../combat/range";
import { areaAround } from "../../../combat/rules";
import { covered, type FxArea } from "../../../core/board/areas";
import type { Mini } from "../../../core/board/types";
import { beastAt } from "../people";
import type { Act, Scene } from "../types";

/** Whether an area of this kind does anything to a creature in it. What begins at its user spares its user. */
export function isAffected(mini: Mini, opt: Option, by: Mini, scene: Scene): boolean {
  if (mini.id === by.id) return !opt.range?.self || opt.chooses === "friends";
  if (!opt.onlyType) return true;
  const row = beastAt(mini, scene)?.row; // whoever has no stat block is of no such kind
  return (row?.base_type ?? row?.type ?? "").toLowerCase().includes(opt.onlyType);
}

/** An option's area where it lies on the board. */
export function outlineOf(opt: Option, { gx, gy, rot }: AreaPose, by: Mini | null | undefined): FxArea {
  const { shape, ft } = areaAround(opt, by)!;
  return { shape: boardShape(shape), sizeFt: ft, gx, gy, rot };
}

/** Everybody whom an area can take, and those among them whom its user most likely wants: see `chooses`. */
export function caughtIn(opt: Option, area: AreaPose, by: Mini, scene: Scene): { inside: Mini[]; taken: Mini[] } {
  const inside = covered(outlineOf(opt, area, by), scene.board.minis).filter((mini) =>
    isAffected(mini, opt, by, scene),
  );
  if (!opt.chooses) return { inside, taken: inside };
  const far = ({ gx, gy }: Mini) => Math.hypot(gx - area.gx, gy - area.gy);
  const wanted = inside.filter((mini) => hostile(by, mini) === (opt.chooses === "foes"));
  return { inside, taken: wanted.sort((a, b) => far(a) - far(b)).slice(0, opt.targets) };
}

/** The act with only these in its area, as the DM has confirmed. */
export function confirmed({ unsure: _, ...act }: Act, whom: readonly string[]): Act {
  const targets = act.targets.map(({ out: _, ...target }) =>
    whom.includes(target.id) ? target : { ...target, out: true as const },
  );
  return { ...act, targets };
}
