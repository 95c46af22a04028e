// A sample map: its plan, and how a plan becomes a picture.
import { type Box, type Field, makeField } from "./field";
import { finish, type Light, light } from "./light";

export interface Plan {
  id: string; // a short lower-case word, which also names the files
  name: string; // as shown
  cols: number; // squares
  rows: number;
  seed: number; // another number gives other stones in the same place
  notes: string; // a sentence that tells the DM the ways in and the dangers
  light: Light;
  draw: (F: Field) => void; // puts everything down, the ground first
}

export interface Picture {
  width: number;
  height: number;
  pixels: Uint8ClampedArray<ArrayBuffer>; // red, green, blue and alpha
}

/** Draws a plan with squares of `px` pixels, or a part of it. */
export function drawPlan(plan: Plan, px: number, part?: Box): Picture {
  const F = makeField(plan.cols, plan.rows, px, plan.seed, part);
  plan.draw(F);
  finish(F, plan.light.rough);
  return { width: F.width, height: F.height, pixels: light(F, plan.light) };
}
