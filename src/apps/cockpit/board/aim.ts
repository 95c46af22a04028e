// Aiming in the DM's window: whom an option is meant for, where its area lies, how far a creature can walk. The table sees as
// much of it as the players may.
import { areaStyle } from "../../../combat/effects";
import { canAct, hostile, reachable } from "../../../combat/move";
import type { Option } from "../../../combat/options";
import { type AreaPose, anchoredPose, band, boardShape, clampToRange, distFt, selfOrigin } from "../../../combat/range";
import { areaOf, feetLeft, needsTarget, ringsFor } from "../../../combat/rules";
import type { FxArea } from "../../../core/board/areas";
import { publicAim } from "../../../core/board/publicnames";
import { lineBlocked } from "../../../core/board/terrain";
import type { BoardState, Fx, GridPoint, Mini } from "../../../core/board/types";
import type { MessageOf } from "../../../core/bus/types";
import { fxSnapG } from "../../../core/geo";
import { findById } from "../../../core/read";
import { keepDrawn } from "../../../core/repaint";
import { type AimOverlay, sanitizeAim } from "../../../table/aim";
import { caughtIn, outlineOf } from "../judge/whom";
import { turnOf } from "../people";
import type { Cockpit, InHand, Scene } from "../types";

/** An option in hand. */
export type Aim = Extract<InHand, { does: "aim" }>;

/** Degrees that one press turns an area by. */
const TURN = 15;

// ---------------------------------------------------------------- whom it can reach

/** Whether an option helps, and so may be meant for the one who uses it. */
const isKind = ({ kind }: Option) => kind === "heal" || kind === "effect" || kind === "standard";

/** Those that an option is most likely meant for and can reach now, the nearest first: enemies, or friends for what helps. */
export function reachedBy(by: Mini, opt: Option, { minis, map }: BoardState): Mini[] {
  return minis
    .filter((mini) => {
      if (mini.id === by.id) return isKind(opt);
      if (hostile(by, mini) === isKind(opt)) return false;
      if (mini.defeated && opt.kind !== "heal" && opt.std !== "stabilize") return false;
      const ft = distFt(by, mini);
      // What fights in somebody's space, as a swarm does, stands beside it on the board.
      const isNear = band(opt, ft) !== "out" || (opt.range?.reach === 0 && ft <= 5);
      return isNear && !lineBlocked(map?.terrain, by, mini);
    })
    .sort((a, b) => distFt(by, a) - distFt(by, b));
}

/** The option in a creature's hand, aimed as the DM most likely wants it. */
export function aimed(by: Mini, opt: Option, scene: Scene): Aim {
  const hand: Aim = { does: "aim", by: by.id, opt, picks: [], area: null };
  const enemies = scene.board.minis
    .filter((mini) => hostile(by, mini) && canAct(mini))
    .sort((a, b) => distFt(by, a) - distFt(by, b));
  if (areaOf(opt)) return placed(hand, enemies[0] ?? { gx: by.gx + 1, gy: by.gy }, scene);
  const [only, another] = reachedBy(by, opt, scene.board);
  return { ...hand, picks: only && !another && needsTarget(opt) ? [only.id] : [] };
}

const takesOne = ({ opt, area }: Aim) => !area && (opt.targets ?? 1) <= 1;

/** Whether a creature is the one target already: whoever taps it on the board means it. */
export const isOnly = (hand: Aim, id: string): boolean => takesOne(hand) && hand.picks.includes(id);

/** Picks a creature, or leaves it out. With one target to pick, another one takes its place. */
export function picked(hand: Aim, id: string): Aim {
  const { picks } = hand;
  if (picks.includes(id)) return { ...hand, picks: picks.filter((one) => one !== id) };
  return { ...hand, picks: takesOne(hand) ? [id] : [...picks, id] };
}

// ---------------------------------------------------------------- areas

/** The area in hand where it lies, as it is drawn; null without one. */
export function areaAt({ opt, area, by }: Aim, { minis }: BoardState): (FxArea & Pick<Fx, "style">) | null {
  return area && { ...outlineOf(opt, area, findById(minis, by)), style: areaStyle(opt) };
}

const within = (hand: Aim, area: AreaPose, scene: Scene): Aim => {
  const by = findById(scene.board.minis, hand.by);
  const taken = by ? caughtIn(hand.opt, area, by, scene).taken : [];
  return { ...hand, area, picks: taken.map(({ id }) => id) };
};

/** The area aimed at a point of the board, with all that it covers. */
export function placed(hand: Aim, { gx, gy }: GridPoint, scene: Scene): Aim {
  const by = findById(scene.board.minis, hand.by);
  const spec = areaOf(hand.opt);
  if (!by || !spec) return hand;
  if (hand.opt.range?.self)
    return within(hand, anchoredPose(by, boardShape(spec.shape), spec.ft, gx, gy, hand.area?.rot), scene);
  const { normal, reach } = hand.opt.range ?? {};
  const snapped = fxSnapG(gx, gy);
  const at = clampToRange(by, snapped.gx, snapped.gy, normal ?? reach ?? 0);
  return within(hand, { gx: at.gx, gy: at.gy, rot: hand.area?.rot ?? 0 }, scene);
}

/** The area turned a little: 1 to the right, -1 to the left. */
export function turned(hand: Aim, by: 1 | -1, scene: Scene): Aim {
  const { area, opt } = hand;
  const actor = findById(scene.board.minis, hand.by);
  const spec = areaOf(opt);
  if (!area || !spec || !actor) return hand;
  const shape = boardShape(spec.shape);
  const isCube = shape === "cube";
  const rot = ((isCube ? (area.dir ?? 0) : area.rot) + by * (isCube ? 90 : TURN) + 360) % 360;
  return within(hand, opt.range?.self ? selfOrigin(actor, shape, spec.ft, rot) : { ...area, rot }, scene);
}

// ---------------------------------------------------------------- what is drawn, here and on the table

const squares = keepDrawn<AimOverlay["cells"]>();

/** What is in hand as an aim on the board. */
function messageOf({ hand, desk }: Cockpit): MessageOf<"aim:set"> | null {
  const scene = desk.scene();
  const { minis, map } = scene.board;
  if (!hand || !("by" in hand)) return null;
  const by = findById(minis, hand.by);
  if (!by) return null;
  const { gx, gy, cells: side } = by;
  const at = { gx, gy, cells: side };
  if (hand.does === "walk") {
    const feet = feetLeft(turnOf(by, scene));
    const terrain = map?.terrain;
    const cells = squares([gx, gy, side, feet, terrain], () => reachable(by, feet, false, terrain).cells);
    return { t: "aim:set", at, rings: [], cells };
  }
  const marks = hand.picks.flatMap((id) => {
    const mini = findById(minis, id);
    if (!mini) return [];
    const kind = band(hand.opt, distFt(by, mini)) === "long" ? ("long" as const) : ("ok" as const);
    return [{ gx: mini.gx, gy: mini.gy, cells: mini.cells, kind }];
  });
  return { t: "aim:set", at, rings: hand.area ? [] : ringsFor(hand.opt), marks };
}

/** The aim as this window draws it. */
export const aimOf = (w: Cockpit): AimOverlay | null => sanitizeAim(messageOf(w));

let shared = ""; // what the table shows

/** Shows the table what is aimed, as far as the players may see it, when that has changed. `again`: a display has come. */
export function shareAim(w: Cockpit, again = false): void {
  const { hand, desk, bus } = w;
  const { minis } = desk.board;
  const find = (id: string) => findById(minis, id);
  const aim = messageOf(w);
  const marked = hand?.does === "aim" ? hand.picks.filter(find).map(find) : [];
  const seen = hand && "by" in hand && aim ? publicAim(aim, find(hand.by), marked) : null;
  const now = seen ? JSON.stringify(seen) : "";
  if (now === shared && !(again && seen)) return;
  shared = now;
  bus.send(seen ?? { t: "aim:clear" });
}
