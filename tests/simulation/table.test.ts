import { expect, test } from "vitest";
import { simulate } from "./run";

// SEED=n runs that one alone.
const only = Number(process.env.SEED);
const seeds = only ? [only] : Array.from({ length: 300 }, (_, i) => i + 1);

test("no edit is lost, none counts twice, and no character is written over another", { timeout: 180_000 }, async () => {
  for (const seed of seeds) expect(await simulate(seed, 150), `seed ${seed}`).toEqual([]);
});
