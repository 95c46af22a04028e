// Time and chance of a simulated table. Both come from one seed, so that a run can be had again.
import { mulberry } from "../../src/core/chance";

/** Everything that happens by chance. */
export interface Chance {
  (): number; // from 0 up to 1
  below: (n: number) => number;
  of: <Item>(list: readonly Item[]) => Item;
  is: (share: number) => boolean;
}

/** Chance from a seed. */
export function chanceOf(seed: number): Chance {
  const next = mulberry(seed);
  const below = (n: number) => Math.floor(next() * n);
  return Object.assign(next, {
    below,
    of: <Item>(list: readonly Item[]) => list[below(list.length)]!,
    is: (share: number) => next() < share,
  });
}

interface Event {
  at: number;
  run: () => unknown;
}

/** When every run begins. */
export const START = Date.UTC(2027, 0, 1);

/** A clock that jumps from event to event. */
export function makeClock() {
  let now = START;
  const events: Event[] = []; // the next is the last
  const settled = () => new Promise<void>((done) => process.nextTick(done)); // after all that is ready to run
  return {
    now: () => now,
    after(ms: number, run: () => unknown): () => void {
      const event = { at: now + ms, run };
      let i = events.length;
      while (i > 0 && events[i - 1]!.at <= event.at) i--;
      events.splice(i, 0, event);
      return () => {
        event.run = () => {};
      };
    },
    async pass(ms: number): Promise<void> {
      const until = now + ms;
      await settled();
      while (events.length && events.at(-1)!.at <= until) {
        const event = events.pop()!;
        now = event.at;
        event.run();
        await settled();
      }
      now = until;
    },
  };
}
