// Plays an adventure thousands of times with every quick class, and prints how it went.

import type { Adventure } from "../../src/apps/solo/format";
import { derive } from "../../src/apps/solo/hero";
import { validate } from "../../src/apps/solo/lint";
import { QUICK_CLASSES, quickHero } from "../../src/apps/solo/quickhero";
import { own } from "../../src/rules/tables";
import { type Habit, type Played, play, type Table } from "./player";

/** What many runs came to. */
export interface Tally {
  careful: Map<string, Played[]>; // by class
  careless: Map<string, Played[]>;
}

/** Runs of each class from which the careful learn, twice over, and their first seed, far from those of the runs that count. */
const SCOUTS = 100;
const SCOUT_SEED = 1_000_000;

/** Plays with every quick class, each so many times, at the adventure's lowest level unless told otherwise. */
export async function playAll(table: Table, runs: number, level = table.adventure.levels[0]): Promise<Tally> {
  const heroes = await Promise.all(
    Object.keys(QUICK_CLASSES).map(async (cls) => {
      const hero = quickHero({ cls, race: "Human" });
      hero.level = hero.classes[0]!.level = level;
      return [cls, await derive(hero)] as const;
    }),
  );
  // No two runs share their dice: one odd throw would else teach the same to every class.
  const playWith = (habit: Habit, times: number, seed = 1) =>
    new Map(
      heroes.map(([cls, stats], at) => [
        cls,
        Array.from({ length: times }, (_, n) => play(table, stats, seed + n * heroes.length + at, habit)),
      ]),
    );
  const careless: Habit = { isCareful: false, promise: () => 0 };
  // A reader feels from the words where a way leads. Here that sense comes from how others fared who went there: first the
  // careless, then those who had learnt from them. None of them counts, and they are as many for one run as for a thousand:
  // how well the careful know a story does not depend on how often it is played.
  const strays = playWith(careless, SCOUTS, SCOUT_SEED);
  const scouts = playWith({ isCareful: true, promise: promiseOf(strays) }, SCOUTS, 2 * SCOUT_SEED);
  return {
    careful: playWith({ isCareful: true, promise: promiseOf(scouts, strays) }, runs),
    careless: playWith(careless, runs),
  };
}

/** What an end is worth to a player. A bargain is better than a grave. */
const WORTH = new Map([
  ["victory", 1],
  ["neutral", 0.4],
]);

/** How well runs ended that came through a scene or a choice, on average; a middling guess for a place that few saw. */
function promiseOf(...played: ReadonlyMap<string, readonly Played[]>[]): Habit["promise"] {
  const fates = new Map<string, { sum: number; n: number }>();
  for (const { run, end, taken } of played.flatMap((runs) => [...runs.values()].flat())) {
    for (const place of new Set([...Object.keys(run.visited), ...taken])) {
      const { sum, n } = fates.get(place) ?? { sum: 0.6, n: 2 };
      fates.set(place, { sum: sum + (WORTH.get(end) ?? 0), n: n + 1 });
    }
  }
  return (place) => {
    const fate = fates.get(place);
    return fate ? fate.sum / fate.n : 0.3;
  };
}

// ---------------------------------------------------------------- telling

const percent = (part: number, all: number) => `${Math.round((100 * part) / Math.max(1, all))} %`;

/** One line of the table. */
const line = ([first, ...cells]: (string | number)[]) =>
  `  ${`${first}`.padEnd(10)}${cells.map((cell) => `${cell}`.padStart(15)).join("")}`;

/** Counts, largest first. */
function countsOf(words: readonly string[]): [string, number][] {
  const counts = new Map<string, number>();
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1);
  return [...counts].sort((a, b) => b[1] - a[1]);
}

/** Prints the table; false when the story does not hold: a dead end, an endless run, or a part that nobody sees. */
export function report(adventure: Adventure, { careful, careless }: Tally): boolean {
  const won = (runs: readonly Played[]) => percent(runs.filter(({ end }) => end === "victory").length, runs.length);
  const steps = (runs: readonly Played[]) => runs.map(({ run }) => run.steps);
  const row = (cls: string, runs: readonly Played[], others: readonly Played[]) =>
    line([
      cls,
      won(runs),
      percent(runs.filter(({ end }) => end === "fallen").length, runs.length),
      won(others),
      Math.round(steps(runs).reduce((sum, n) => sum + n, 0) / runs.length),
      Math.max(...steps(runs), ...steps(others)),
    ]);
  const all = [...careful.values()].flat();
  const rash = [...careless.values()].flat();
  const every = [...all, ...rash];
  console.log(`\n${adventure.title}: ${every.length} runs`);
  console.log(line(["", "careful wins", "and dies", "careless wins", "steps", "most steps"]));
  for (const [cls, runs] of careful) console.log(row(cls, runs, careless.get(cls)!));
  console.log(row("All", all, rash));

  const endings = countsOf(all.map(({ run, end }) => `${end}: ${run.ended?.scene ?? run.scene}`));
  console.log("How the careful end:", endings.map(([end, n]) => `${end} ${percent(n, all.length)}`).join(", "));
  const seenBy = (id: string) => all.filter(({ run }) => own(run.visited, id)).length;
  const scenes = Object.keys(adventure.scenes).map((id) => `${id} ${percent(seenBy(id), all.length)}`);
  console.log("What the careful see:", scenes.join(", "));
  const fights = new Map<string, string[]>();
  for (const { key, over } of every.flatMap((played) => played.fights)) {
    fights.set(key, [...(fights.get(key) ?? []), over]);
  }
  for (const [key, ends] of fights) {
    const parts = countsOf(ends).map(([over, n]) => `${over} ${percent(n, ends.length)}`);
    console.log(`Fight at ${key}: ${ends.length} times, ${parts.join(", ")}`);
  }

  const seen = new Set(every.flatMap(({ run }) => Object.keys(run.visited)));
  const taken = new Set(every.flatMap((played) => played.taken));
  const choices = Object.entries(adventure.scenes).flatMap(([id, scene]) =>
    scene.end ? [] : scene.choices.map((choice, index) => ({ key: `${id}/${index}`, label: choice.label })),
  );
  const faults = [
    ...countsOf(every.filter(({ end }) => end === "stuck").map(({ run }) => `No way on at "${run.scene}"`)),
    ...countsOf(every.filter(({ end }) => end === "endless").map(({ run }) => `Endless, last at "${run.scene}"`)),
  ].map(([text, n]) => `${text}, in ${n} runs`);
  for (const id of Object.keys(adventure.scenes)) if (!seen.has(id)) faults.push(`Nobody came to "${id}"`);
  for (const fault of faults) console.log(`FAULT    ${fault}`);
  for (const { key, label } of choices) if (!taken.has(key)) console.log(`warning  Nobody took ${key}, "${label}"`);
  return !faults.length && !validate(adventure).some((finding) => finding.level === "error");
}
