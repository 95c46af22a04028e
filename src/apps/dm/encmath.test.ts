import { expect, it } from "vitest";
import type { MonsterRow } from "../../catalogue/rows";
import { mulberry } from "../../core/chance";
import { DANGERS, randomEncounter, rate, xpOf } from "./encmath";

it.each([
  [0, 10],
  [0.1, 10],
  [-3, 10],
  [0.125, 25],
  [0.5, 100],
  [1, 200],
  [2.5, 450],
  [20, 25000],
  [25, 75000],
  [31, 155000],
  [null, 0],
  ["1", 0],
])("a challenge rating of %j is worth %d experience points", (cr, xp) => {
  expect(xpOf(cr)).toBe(xp);
});

it.each([
  ["four skeletons, a party of level 3", [[0.25, 4]], [3, 3, 3, 3], "Easy", 400, 2, [300, 600, 900, 1600]],
  ["one monster, two beginners", [[1, 1]], [1, 1], "Deadly", 300, 1.5, [50, 100, 150, 200]],
  ["exactly the threshold, six heroes", [[0.5, 3]], [1, 1, 1, 1, 1, 1], "Hard", 450, 1.5, [150, 300, 450, 600]],
  ["one monster, six heroes", [[1, 1]], [1, 1, 1, 1, 1, 1], "Trivial", 100, 0.5, [150, 300, 450, 600]],
  ["a horde, one hero", [[0, 15]], [20], "Trivial", 750, 5, [2800, 5700, 8500, 12700]],
  [
    "an unknown monster among known ones",
    [
      [null, 2],
      [1, 1],
    ],
    [1, 1, 1],
    "Deadly",
    400,
    2,
    [75, 150, 225, 300],
  ],
  ["nobody to fight", [[1, 2]], [], "Trivial", 600, 1.5, [0, 0, 0, 0]],
  [
    "counts and levels that are none",
    [
      [1, -2],
      [1, Number.NaN],
    ],
    [0, 21, 4.9],
    "Trivial",
    0,
    1,
    [125, 250, 375, 500],
  ],
] as [string, [number | null, number][], number[], string, number, number, number[]][])(
  "rates %s",
  (_, rows, levels, word, adjusted, mult, thresholds) => {
    const rated = rate(
      rows.map(([cr, count]) => ({ cr, count })),
      levels,
    );
    expect({ ...rated, word: DANGERS[rated.idx] }).toMatchObject({ word, adjusted, mult, thresholds });
  },
);

const monster = (name: string, cr: number | null, type = "Humanoid (orc)") =>
  ({ name, cr, type, base_type: type.split(" ")[0] }) as MonsterRow;

const pool = [
  monster("Warchief", 4),
  monster("Orc", 0.5),
  monster("Bandit", 0.125, "Humanoid (any race)"),
  monster("Wolf", 0.25, "Beast"),
  monster("Ogre", 2, "Giant"),
  monster("Shade", null, "Undead"),
];

it("suggests an encounter of the wanted difficulty, and the same one for the same chance", () => {
  for (let seed = 1; seed <= 60; seed++) {
    const danger = 1 + (seed % 4);
    const found = randomEncounter(pool, [3, 3, 3, 3], danger, mulberry(seed));
    const rows = (found ?? []).map(({ name, count }) => ({ cr: pool.find((m) => m.name === name)?.cr ?? null, count }));
    expect(rate(rows, [3, 3, 3, 3]).idx, `seed ${seed}`).toBe(danger);
    expect(randomEncounter(pool, [3, 3, 3, 3], danger, mulberry(seed))).toEqual(found);
  }
});

it("gives a leader followers of its own people, and the nearest when nothing fits", () => {
  const chances =
    (...list: number[]) =>
    () =>
      list.shift() ?? 0;
  // A leader, the warchief among four weak enough, an orc rather than a bandit, and four of them.
  const led = randomEncounter(pool, [5, 5, 5, 5], 4, chances(0.5, 0, 0, 0.5));
  expect(led).toEqual([
    { name: "Warchief", count: 1 },
    { name: "Orc", count: 4 },
  ]);
  expect(randomEncounter([monster("Rat", 0)], [20], 9, mulberry(1))).toEqual([{ name: "Rat", count: 8 }]);
  expect(randomEncounter(pool, [], 2)).toBeNull();
  expect(randomEncounter([monster("Shade", null)], [3], 2)).toBeNull();
});
