import { expect, test } from "vitest";
import { simulate } from "./fight/run";

// SEED=n runs that one alone.
const only = Number(process.env.SEED);
const seeds = only ? [only] : Array.from({ length: 200 }, (_, i) => i + 1);

test.each(seeds)(
  "a fight is paid for, suffered and shown exactly once, whatever wire and pages do: seed %i",
  async (seed) => {
    expect(await simulate(seed, 80)).toEqual([]);
  },
);
