// The six dice as solids: their faces and numbers, the turn that shows a chosen face, and the drawing of one die.
// x runs right, y down and z toward the viewer. A solid has radius 1 and is drawn at a radius in pixels.
import type { DieSolid, SolidFace, SolidSides } from "./solids/shapes";
import { type Quat, qFromTo, qRot, qTurn } from "./solids/turn";

export { channelsOf, type DieColours, type DrawnDie, drawDie, shadeRamp } from "./solids/draw";
export { labelFor, type TrayDie } from "./solids/label";
export { type DieSolid, type SolidFace, type SolidSides, solid } from "./solids/shapes";
export { type Quat, qRot, qSlerp, qTurn, randQ, type Vec3 } from "./solids/turn";

/** The orientation that shows a face upright to the viewer, then turned by `tilt` radians. */
export function uprightFor(face: SolidFace, tilt: number): Quat {
  const facing = qFromTo(face.n, [0, 0, 1]);
  const up = qRot(facing, face.up);
  return qTurn(facing, [0, 0, 1], tilt - Math.atan2(up[0], -up[1]));
}

/** How far a die leans back that would otherwise show nothing but one flat face, in radians. */
const LEAN: ReadonlyMap<SolidSides, number> = new Map([
  [4, 0.5],
  [6, 0.3],
]);

/** How a die lies that landed on a face: as `uprightFor`, seen from the player's side of the table. */
export function lying(die: DieSolid, face: SolidFace, tilt: number): Quat {
  return qTurn(uprightFor(face, tilt), [1, 0, 0], LEAN.get(die.sides) ?? 0);
}
