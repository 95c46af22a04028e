// The numbers of the table's messages. A phone passes over whatever has a number that it has read, so none may come twice, not
// even after a restart with a clock that was set back.
import { join } from "node:path";
import { isNumber } from "../src/core/read";
import { readOrSetAside, writeWhole } from "./disk";

/** So many numbers are noted as given ahead of time, so that the disk is asked once in an evening. */
const AHEAD = 1_000_000;

export interface Numbers {
  last: () => number;
  next: () => number;
}

/** Numbers from the clock on, which is above every one from before a restart, unless it was set back. */
export function numbersFrom(first: number, given: (n: number) => void = () => {}): Numbers {
  let count = first;
  return {
    last: () => count,
    next: () => {
      given(++count);
      return count;
    },
  };
}

export const byClock = (now: () => number): number => Math.floor(now() / 1000) * 1000;

export async function openNumbers(folder: string, now: () => number = Date.now): Promise<Numbers> {
  const path = join(folder, "numbers.json");
  const kept = await readOrSetAside(path, (value) => (isNumber(value) ? value : null), "messages go on by the clock");
  const first = Math.max(byClock(now), kept ?? 0);
  let noted = first + AHEAD;
  const note = () => writeWhole(path, String(noted));
  await note();
  return numbersFrom(first, (n) => {
    if (n < noted - AHEAD / 2) return;
    noted = n + AHEAD;
    note().catch((failure) => console.warn("[kestrelon] the clock alone numbers the next start's messages:", failure));
  });
}
