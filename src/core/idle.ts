/** Does something when the browser has nothing else to do. Safari does not say when that is: there it has a pause before it, ms. */
export function whenIdle(work: () => void, pause: number): void {
  if ("requestIdleCallback" in globalThis) requestIdleCallback(work);
  else setTimeout(work, pause);
}
