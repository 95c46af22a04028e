// What a phone sent of an act, as far as it can be used. Its window is somebody else's: every field is checked.
import type { AreaPose } from "../../../combat/range";
import type { ActRoll, DiceTotal } from "../../../core/bus/types";
import { isNumber, record } from "../../../core/read";

const TARGETS_MAX = 24;
const FACES_MAX = 60;
const TOTAL_MAX = 9999;

const listOf = (raw: unknown): unknown[] => (Array.isArray(raw) ? raw.slice(0, TARGETS_MAX) : []);

/** Token ids in the order picked. */
export const readTargets = (raw: unknown): string[] =>
  listOf(raw).filter((id): id is string => typeof id === "string" && id !== "");

/** Where an area was placed; null without a point. */
export function readArea(raw: unknown): AreaPose | null {
  const { gx, gy, rot } = record(raw);
  return isNumber(gx) && isNumber(gy) ? { gx, gy, rot: isNumber(rot) ? rot : 0 } : null;
}

function readTotal(raw: unknown): DiceTotal {
  const r = record(raw);
  const faces = Array.isArray(r.faces) ? r.faces.filter((face) => isNumber(face) && face >= 1 && face <= 100) : [];
  const total = isNumber(r.total) ? Math.min(TOTAL_MAX, Math.max(-TOTAL_MAX, Math.trunc(r.total))) : 0;
  return { total, faces: faces.slice(0, FACES_MAX) };
}

/** The dice of an act. */
export function readRoll(raw: unknown): ActRoll {
  const r = record(raw);
  const dmg = listOf(r.dmg).map((one) => {
    const { rider } = record(one);
    return { ...readTotal(one), ...(rider ? { rider: readTotal(rider) } : {}) };
  });
  return { atk: listOf(r.atk).map(readTotal), dmg, src: r.src === "phys" ? "phys" : "digital" };
}
