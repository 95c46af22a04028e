// How hard an encounter is for a party, by experience points, and a random one of a wanted difficulty. Pure.
import type { MonsterRow } from "../../catalogue/rows";
import { clamp } from "../../core/geo";
import { isNumber } from "../../core/read";

/** Challenge ratings with their experience points, rising. */
const XP_BY_CR: readonly (readonly [cr: number, xp: number])[] = [
  ...([
    [0, 10],
    [0.125, 25],
    [0.25, 50],
    [0.5, 100],
  ] as const),
  ...[
    200, 450, 700, 1100, 1800, 2300, 2900, 3900, 5000, 5900, 7200, 8400, 10000, 11500, 13000, 15000, 18000, 20000,
    22000, 25000, 33000, 41000, 50000, 62000, 75000, 90000, 105000, 120000, 135000, 155000,
  ].map((xp, i) => [i + 1, xp] as const),
];

/** Experience points for a challenge rating; 0 for anything but a number. */
export function xpOf(cr: unknown): number {
  if (!isNumber(cr)) return 0;
  return XP_BY_CR.findLast(([rating]) => rating <= cr)?.[1] ?? 10;
}

/** A party's thresholds in adjusted experience points. */
export type Budget = [easy: number, medium: number, hard: number, deadly: number];

/** What one hero adds to the thresholds, by level from 1. */
const THRESHOLDS: readonly Readonly<Budget>[] = [
  [25, 50, 75, 100],
  [50, 100, 150, 200],
  [75, 150, 225, 400],
  [125, 250, 375, 500],
  [250, 500, 750, 1100],
  [300, 600, 900, 1400],
  [350, 750, 1100, 1700],
  [450, 900, 1400, 2100],
  [550, 1100, 1600, 2400],
  [600, 1200, 1900, 2800],
  [800, 1600, 2400, 3600],
  [1000, 2000, 3000, 4500],
  [1100, 2200, 3400, 5100],
  [1250, 2500, 3800, 5700],
  [1400, 2800, 4300, 6400],
  [1600, 3200, 4800, 7200],
  [2000, 3900, 5900, 8800],
  [2100, 4200, 6300, 9500],
  [2400, 4900, 7300, 10900],
  [2800, 5700, 8500, 12700],
];

/** The difficulty in words, from "Trivial" to "Deadly"; the index is how many thresholds are reached. */
export const DANGERS: readonly string[] = ["Trivial", "Easy", "Medium", "Hard", "Deadly"];

/** An encounter's difficulty. */
export interface EncounterRating {
  base: number; // the monsters' experience points, which the party earns
  mult: number; // factor for their number
  adjusted: number; // base × mult, rounded
  idx: number; // 0 to 4, a place in DANGERS
  count: number; // monsters
  thresholds: Budget; // of the party
}

/** Heroes that a rating counts. */
const HEROES_MAX = 30;

const cleanLevels = (levels: readonly number[]) =>
  levels
    .map(Math.trunc)
    .filter((level) => level >= 1 && level <= THRESHOLDS.length)
    .slice(0, HEROES_MAX);

function budget(levels: readonly number[]): Budget {
  const sum: Budget = [0, 0, 0, 0];
  for (const level of levels) for (const [i, xp] of THRESHOLDS[level - 1]!.entries()) sum[i]! += xp;
  return sum;
}

/** Each number of monsters from which the next factor holds. */
const CROWDS = [1, 2, 3, 7, 11, 15];
const FACTORS = [0.5, 1, 1.5, 2, 2.5, 3, 4, 5];

/** Many monsters are worse than their sum; a small party feels it more, and a big one less. */
function multiplier(monsters: number, heroes: number): number {
  if (monsters <= 0) return 1;
  const crowd = CROWDS.filter((from) => monsters >= from).length;
  const shift = heroes >= 6 ? -1 : heroes === 1 || heroes === 2 ? 1 : 0;
  return FACTORS[crowd + shift]!;
}

/** Rates monsters against heroes of these levels. A monster of unknown rating is worth nothing. */
export function rate(
  rows: readonly { cr: number | null; count: number }[],
  levels: readonly number[],
): EncounterRating {
  const party = cleanLevels(levels);
  let [base, count] = [0, 0];
  for (const row of rows) {
    const n = isNumber(row.count) ? Math.max(0, Math.trunc(row.count)) : 0;
    base += xpOf(row.cr) * n;
    count += n;
  }
  const mult = multiplier(count, party.length);
  const adjusted = Math.round(base * mult);
  const thresholds = budget(party);
  const idx = party.length ? thresholds.filter((from) => adjusted >= from).length : 0;
  return { base, mult, adjusted, idx, count, thresholds };
}

// ---------------------------------------------------------------- a random encounter

interface Pick {
  m: MonsterRow;
  count: number;
}

/** Encounters that are tried before the nearest one has to do. */
const TRIES = 300;

/**
 * Draws an encounter from `pool` that comes as near as it can to the difficulty, 1 (easy) to 4 (deadly); null when the pool
 * or the party gives nothing. The same numbers from `rnd`, 0 up to 1, give the same encounter.
 */
export function randomEncounter(
  pool: readonly MonsterRow[],
  levels: readonly number[],
  danger: number,
  rnd: () => number = Math.random,
): { name: string; count: number }[] | null {
  const rated = pool.filter((m) => isNumber(m.cr));
  const party = cleanLevels(levels);
  if (!rated.length || !party.length) return null;

  const wanted = clamp(Math.trunc(danger), 1, 4);
  const thresholds = budget(party);
  const low = thresholds[wanted - 1]!;
  const high = thresholds[wanted] ?? low * 1.6;
  const middle = (low + high) / 2;

  let nearest: { picks: Pick[]; off: number } | null = null;
  for (let i = 0; i < TRIES; i++) {
    const picks = draw(rated, high, rnd);
    if (!picks.length) continue;
    const monsters = picks.reduce((sum, { count }) => sum + count, 0);
    const xp = picks.reduce((sum, { m, count }) => sum + xpOf(m.cr) * count, 0) * multiplier(monsters, party.length);
    if (xp >= low && xp < high) return named(picks);
    const off = Math.abs(xp - middle);
    if (!nearest || off < nearest.off) nearest = { picks, off };
  }
  return nearest && named(nearest.picks);
}

const named = (picks: readonly Pick[]) => picks.map(({ m, count }) => ({ name: m.name, count }));

/** One creature, a pair, a leader with followers, or a pack; none when nothing is weak enough. */
function draw(rated: readonly MonsterRow[], high: number, rnd: () => number): Pick[] {
  const upTo = (xp: number, from = rated) => {
    const weak = from.filter((m) => xpOf(m.cr) <= xp);
    return weak.length ? weak[Math.floor(rnd() * weak.length)] : undefined;
  };
  const shape = rnd();
  if (shape < 0.25) return group(upTo(high), () => 1);
  if (shape < 0.45) return group(upTo(high / 3), () => 2);
  if (shape >= 0.8) return group(upTo(high / 8), () => 3 + Math.floor(rnd() * 6));

  const leader = upTo(high / 2);
  if (!leader) return [];
  const follower = upTo(xpOf(leader.cr) / 2, kinOf(leader, rated));
  const isOther = follower && follower.name !== leader.name;
  return [{ m: leader, count: 1 }, ...(isOther ? group(follower, () => 2 + Math.floor(rnd() * 4)) : [])];
}

const group = (m: MonsterRow | undefined, count: () => number): Pick[] => (m ? [{ m, count: count() }] : []);

const kindOf = (m: MonsterRow) => (m.base_type || m.type || "").toLowerCase();

/** Weaker creatures of the same type: of the leader's own people, as "Humanoid (orc)", where there are any. */
function kinOf(leader: MonsterRow, rated: readonly MonsterRow[]): readonly MonsterRow[] {
  const kin = rated.filter((m) => m.cr! < leader.cr! && kindOf(m) === kindOf(leader));
  const own = leader.type?.includes("(") ? kin.filter((m) => m.type === leader.type) : [];
  return own.length ? own : kin;
}
