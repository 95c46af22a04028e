// Tells a screen when the table's server has not answered for a while: until then a lost link is no news.
import type { Bus } from "./types";

/** A link that comes back sooner was never missed. */
const PATIENCE_MS = 4000;

/** Calls `fn` when the window has been cut off for a while, and when it is back. */
export function onCutOff(bus: Pick<Bus, "onLinkChange">, fn: (isCutOff: boolean) => void): void {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let isCutOff = false;
  const set = (now: boolean) => {
    if (now === isCutOff) return;
    isCutOff = now;
    fn(now);
  };
  bus.onLinkChange((state) => {
    clearTimeout(waiting);
    if (state === "lost") waiting = setTimeout(() => set(true), PATIENCE_MS);
    else set(false);
  });
}
