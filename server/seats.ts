// Who has room at the table. Whoever holds the players' key can come as any number of devices, so what the table has room for
// is dealt out by shares: one for each player, and one for all the devices that nobody knows yet.

/** Players who have a share without the DM's doing. */
export const SEATS = 12;

/** The share of all devices without one of their own. */
export const OTHERS = "";

/** The seat of a device that the DM handed a character. */
export const BY_DM = 0;

/** Characters, windows, and places on the board that every share has for certain. */
export const ROOM = { characters: 40, windows: 24, tokens: 6, areas: 4 } as const;

/** Places on the board that only the DM fills. */
const DM_PLACES = { tokens: 40, areas: 20 } as const;

/** A character's place: who holds it, and the how-manieth of all devices that was to hold one. */
export interface Held {
  device: string | null;
  seat: number;
}

/** The seat that a device has; a new one behind all others when it holds nothing yet. */
export function seatOf(all: Iterable<Held>, device: string): number {
  let [own, last] = [Number.POSITIVE_INFINITY, BY_DM];
  for (const held of all) {
    last = Math.max(last, held.seat);
    if (held.device === device) own = Math.min(own, held.seat);
  }
  return Number.isFinite(own) ? own : last + 1;
}

/** The devices with a share of their own: the first that held a character, and those that the DM handed one. */
export function seatedOf(all: Iterable<Held>): ReadonlySet<string> {
  const seats = new Map<string, number>();
  for (const { device, seat } of all)
    if (device !== null) seats.set(device, Math.min(seat, seats.get(device) ?? Number.POSITIVE_INFINITY));
  const inOrder = [...seats].sort(([, a], [, b]) => a - b).map(([device]) => device);
  const given = inOrder.filter((device) => seats.get(device) === BY_DM);
  return new Set(inOrder.slice(0, given.length + SEATS));
}

/**
 * Whether a share may put one more thing on the board. Each has its few places for certain; beyond those it takes what is left
 * when everybody has theirs. `placed` is whose things lie there: null for the DM's.
 */
export function hasPlace(
  what: keyof typeof DM_PLACES,
  max: number,
  placed: readonly (string | null)[],
  own: string,
  seated: number,
): boolean {
  const counts = new Map<string, number>();
  for (const share of placed) if (share !== null) counts.set(share, (counts.get(share) ?? 0) + 1);
  const used = counts.get(own) ?? 0;
  const forPlayers = max - DM_PLACES[what] - placed.filter((share) => share === null).length;
  const shares = Math.max(SEATS, seated) + 1;
  const certain = Math.min(ROOM[what], Math.floor(forPlayers / shares));
  if (placed.length >= max - DM_PLACES[what]) return false;
  if (used < certain) return true;
  const idle = (shares - counts.size) * certain;
  const taken = [...counts.values()].reduce((sum, count) => sum + Math.max(count, certain), idle);
  return taken < forPlayers;
}
