// Where a creature can go this turn, what it costs, and who may strike as it leaves. A move may pass through other
// creatures; only where it ends is judged.
import { type TerrainIndex, terrainIndex } from "../core/board/terrain";
import type { BoardTerrain, GridPoint, Mini, Square, Turn } from "../core/board/types";
import { heldBy, INCAP } from "./held";
import { hasCond } from "./modes";
import { listOf } from "./options";
import { type Body, distFt, firstSquare, sideOf } from "./range";
import type { CreatureState } from "./turn";

/** A square by its whole-number top-left corner; of a creature, the first that its base covers. */
export interface Anchor {
  x: number; // squares to the right of the grid's origin
  y: number; // squares down from it
}

/** What a creature can reach. */
export interface MoveArea {
  k: number; // steps it can take at most on either axis
  cells: Square[]; // every square that it can cover, at most CELLS_MAX
}

/** The move that a tap asks for. */
export interface Destination {
  anchor: Anchor; // where it ends
  squares: number; // steps from the start, as the crow flies
  ft?: number; // feet of the cheapest way; only on a map with terrain
}

/** A creature that may strike at one that leaves its reach. */
export interface Threat {
  id: string; // of its token
  name: string; // of its token
  reach: number; // feet
}

const BLOCK_MAX = 51;

/** Most squares of a move area, and so of one drawn aim. */
export const CELLS_MAX = BLOCK_MAX * BLOCK_MAX;

/** The anchor of a creature where it stands. */
export function anchorOf(m: Body): Anchor {
  const side = sideOf(m);
  return { x: firstSquare(m.gx, side), y: firstSquare(m.gy, side) };
}

/** The centre of a base of that side at an anchor. */
export function centreOf(anchor: Anchor, cells: number): GridPoint {
  return { gx: anchor.x + cells / 2, gy: anchor.y + cells / 2 };
}

/** Steps that a budget in feet pays for. */
export function stepsFor(budgetFt: number, difficult: boolean): number {
  return budgetFt > 0 ? Math.floor(budgetFt / (difficult ? 10 : 5)) : 0;
}

/** The steps that a budget pays for, held so that the whole area fits a drawn aim. */
const boundFor = (side: number, budgetFt: number, difficult: boolean) =>
  Math.min(stepsFor(budgetFt, difficult), Math.floor((BLOCK_MAX - side) / 2));

/** Everything within a budget in feet. `difficult` doubles the whole move, as the player calls the ground. */
export function reachable(
  m: Body,
  budgetFt: number,
  difficult: boolean,
  terrain: BoardTerrain | null | undefined,
): MoveArea {
  const side = sideOf(m);
  const start = anchorOf(m);
  const index = terrainIndex(terrain);
  const cells: Square[] = [];
  if (!index.any) {
    const k = boundFor(side, budgetFt, difficult);
    const across = 2 * k + side;
    for (let i = 0; i < across * across; i++) {
      cells.push([start.x - k + (i % across), start.y - k + Math.floor(i / across)]);
    }
    return { k, cells };
  }
  const { k, reached } = walk(start, side, budgetFt, difficult, index);
  const across = 2 * k + side;
  const listed = new Uint8Array(across * across);
  for (const { x, y } of reached) {
    for (let i = 0; i < side * side && cells.length < CELLS_MAX; i++) {
      const [cx, cy] = [x + (i % side), y + Math.floor(i / side)];
      const at = (cy - start.y + k) * across + (cx - start.x + k);
      if (!listed[at]) cells.push([cx, cy]);
      listed[at] = 1;
    }
  }
  return { k, cells };
}

/** The cheapest move that covers a tapped point; null when none within the budget does. */
export function destination(
  m: Body,
  square: Anchor,
  budgetFt: number,
  difficult: boolean,
  terrain: BoardTerrain | null | undefined,
): Destination | null {
  const side = sideOf(m);
  const start = anchorOf(m);
  const tap = { x: Math.floor(square.x), y: Math.floor(square.y) };
  const stepsTo = ({ x, y }: Anchor) => Math.max(Math.abs(x - start.x), Math.abs(y - start.y));
  const index = terrainIndex(terrain);
  if (!index.any) {
    // On each axis the base moves just far enough to cover the tapped square.
    const toward = (from: number, to: number) => Math.min(to, Math.max(from, to - side + 1));
    const anchor = { x: toward(start.x, tap.x), y: toward(start.y, tap.y) };
    const squares = stepsTo(anchor);
    return squares <= boundFor(side, budgetFt, difficult) ? { anchor, squares } : null;
  }
  let best: Destination | null = null;
  for (const { x, y, ft } of walk(start, side, budgetFt, difficult, index).reached) {
    if (tap.x < x || tap.x >= x + side || tap.y < y || tap.y >= y + side) continue;
    const squares = stepsTo({ x, y });
    if (!best || ft < best.ft! || (ft === best.ft && squares < best.squares)) best = { anchor: { x, y }, squares, ft };
  }
  return best;
}

/** The steps to the neighbouring anchors. Their order decides between ways of equal cost. */
const STEPS = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
  [1, 1],
  [1, -1],
  [-1, 1],
  [-1, -1],
] as const;

/** What stands under a base: nothing, difficult ground, or a square that it cannot enter. */
const OPEN = 0;
const ROUGH = 1;
const BLOCKED = 2;

/**
 * The cheapest way to every anchor within the budget, in the order first reached. Costs are whole multiples of 5 feet, so one
 * list of anchors a cost, taken in rising order, needs no sorting.
 */
function walk(start: Anchor, side: number, budgetFt: number, difficult: boolean, terrain: TerrainIndex) {
  const k = boundFor(side, budgetFt, false);
  const budget = budgetFt > 0 ? Math.floor(budgetFt) : 0;
  // One column and row more on every side are blocked, so that no step needs a look at the bound.
  const across = 2 * k + 3;
  const ground = new Uint8Array(across * across).fill(BLOCKED);
  for (let y = -k; y <= k; y++) {
    for (let x = -k; x <= k; x++) {
      ground[(y + k + 1) * across + x + k + 1] = groundAt(terrain, start.x + x, start.y + y, side);
    }
  }
  const from = (k + 1) * across + k + 1;
  const cost = new Int32Array(across * across).fill(-1);
  const order = [from];
  const buckets: number[][] = [[from]];
  cost[from] = 0;
  for (let b = 0; b < buckets.length; b++) {
    for (const at of buckets[b] ?? []) {
      if (cost[at] !== 5 * b) continue; // a cheaper way was found since
      for (const [dx, dy] of STEPS) {
        const to = at + dy * across + dx;
        if (ground[to] === BLOCKED) continue;
        // No squeezing between two solid squares.
        if (dx && dy && ground[at + dx] === BLOCKED && ground[at + dy * across] === BLOCKED) continue;
        const ft = 5 * b + (difficult || ground[to] === ROUGH ? 10 : 5);
        const known = cost[to]!;
        if (ft > budget || (known >= 0 && known <= ft)) continue;
        if (known < 0) order.push(to);
        cost[to] = ft;
        const list = buckets[ft / 5];
        if (list) list.push(to);
        else buckets[ft / 5] = [to];
      }
    }
  }
  const reached = order.map((at) => ({
    x: start.x + (at % across) - k - 1,
    y: start.y + Math.floor(at / across) - k - 1,
    ft: cost[at]!,
  }));
  return { k, reached };
}

function groundAt(terrain: TerrainIndex, x: number, y: number, side: number): number {
  let ground = OPEN;
  for (let i = 0; i < side * side; i++) {
    const kind = terrain.at(x + (i % side), y + Math.floor(i / side));
    if (kind === "s") return BLOCKED;
    if (kind === "d") ground = ROUGH;
  }
  return ground;
}

// ---------------------------------------------------------------- who else is there

const isDown = (m: Mini) => typeof m.hp === "number" && m.hp <= 0;

/** Who stands where the mover would end, or null. Dead monsters are not in the way; `ignore` lists tokens that move along. */
export function occupant(
  minis: readonly Mini[],
  mover: Mini | null | undefined,
  anchor: Anchor,
  ignore?: readonly string[] | null,
): Mini | null {
  if (!mover) return null;
  const side = sideOf(mover);
  const apart = (a: number, sideA: number, b: number, sideB: number) => a + sideA <= b || b + sideB <= a;
  const standing = (m: Mini) => {
    if (!m || m.id === mover.id || ignore?.includes(m.id) || m.defeated || (!isParty(m) && isDown(m) && !m.ko))
      return false;
    const at = anchorOf(m);
    return !apart(at.x, sideOf(m), anchor.x, side) && !apart(at.y, sideOf(m), anchor.y, side);
  };
  return listOf(minis).find(standing) ?? null;
}

/** Whether a token is a character's or its summon; everything else is on the DM's side. */
export function isParty(m: Mini | null | undefined): boolean {
  return Boolean(m && (m.id?.startsWith("pc:") || m.owner));
}

/** Whether two tokens are on different sides. */
export function hostile(a: Mini | null | undefined, b: Mini | null | undefined): boolean {
  return Boolean(a && b && a.id !== b.id) && isParty(a) !== isParty(b);
}

/** Whether a creature is in the fight and able to act. */
export function canAct(m: Mini | null | undefined): m is Mini {
  return Boolean(m && !m.defeated && !isDown(m)) && !INCAP.some((id) => hasCond(m, id));
}

/** Whether a creature can still take a reaction. */
export function canReact(m: Mini | null | undefined): boolean {
  return canAct(m) && !m.react;
}

/** Who may make an opportunity attack on this move. `reachOf` gives a token's reach in feet. */
export function oaThreats(
  mover: Mini,
  from: Body,
  to: Body,
  minis: readonly Mini[],
  reachOf: (m: Mini) => number,
  disengaged: boolean,
): Threat[] {
  if (disengaged || !mover || !from || !to) return [];
  return listOf(minis).flatMap((m) => {
    if (!hostile(m, mover) || !canReact(m)) return [];
    const reach = reachOf(m);
    return reach > 0 && distFt(m, from) <= reach && distFt(m, to) > reach ? [{ id: m.id, name: m.name, reach }] : [];
  });
}

/** Why a creature cannot move at all, in words; "" when it can. */
export function moveBlockedReason(
  turn: Turn | null | undefined,
  m: Pick<CreatureState, "conds"> | null | undefined,
): string {
  const held = heldBy(m);
  if (held) return `speed 0 (${held})`;
  if (!turn?.move) return "no turn record - start the fight first";
  return Math.trunc(turn.move.speed) > 0 ? "" : "speed 0";
}
