// How long the board waits for a creature's move area, over a map that is full of walls and rough ground.

import { destination, reachable } from "../../src/combat/move";
import type { BoardTerrain, Square } from "../../src/core/board/types";
import { mulberry } from "../../src/core/chance";

const SIDE = 60;
const ROUNDS = 400;

/** A 60 by 60 board, a fifth of it solid and two fifths difficult. */
function cave(): BoardTerrain {
  const random = mulberry(8);
  const terrain: BoardTerrain = { d: [], s: [] };
  for (let i = 0; i < SIDE * SIDE; i++) {
    const square: Square = [i % SIDE, Math.floor(i / SIDE)];
    const draw = random();
    if (draw < 0.2) terrain.s.push(square);
    else if (draw < 0.6) terrain.d.push(square);
  }
  return terrain;
}

/** The middle one of many runs, in milliseconds: one slow run of the machine changes nothing. */
function median(run: () => unknown): string {
  const times = Array.from({ length: ROUNDS }, () => {
    const start = performance.now();
    run();
    return performance.now() - start;
  }).sort((a, b) => a - b);
  return times[ROUNDS / 2]!.toFixed(2);
}

const terrain = cave();
const middle = { gx: SIDE / 2 + 0.5, gy: SIDE / 2 + 0.5, cells: 1 };
const walk = median(() => reachable(middle, 60, false, terrain));
const farthest = median(() => reachable(middle, 999, false, terrain));
const tap = median(() => destination(middle, { x: 34, y: 33 }, 60, false, terrain));
console.log(
  `move over terrain, 60 × 60 squares: ${walk} ms for 60 ft, ${farthest} ms for 999 ft, ${tap} ms for a tap (budget 1 ms)`,
);
