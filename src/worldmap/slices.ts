// Long work in short slices, so that a map that opens never holds up a finger.

const SLICE = 4; // ms; a slow phone takes a frame's time for what a desktop does in this

/** Lets the browser do what waits. Not a timer: those of a hidden page come once a second. */
const pause = () =>
  new Promise<void>((done) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      done();
    };
    port2.postMessage(null);
  });

/**
 * Work in steps. After one that ends in "pause" the browser gets its turn at once: it does what a canvas was told only when
 * the task is over, and that can take far longer than the telling.
 */
export type Steps<Result = void> = Generator<"pause" | undefined, Result>;

/** Does some work in slices, until it ends or is no longer wanted; answers whether it ended. */
export async function inSlices(steps: Steps, isWanted: () => boolean): Promise<boolean> {
  for (;;) {
    const until = performance.now() + SLICE;
    let step = steps.next();
    while (!step.done && !step.value && performance.now() < until) step = steps.next();
    if (step.done) return true;
    await pause();
    if (!isWanted()) return false;
  }
}
