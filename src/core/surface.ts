/** A canvas beside the page: the one kept before, or a new one when the device has lost it, as its graphics may after a sleep. */
export function surfaceFrom(kept: HTMLCanvasElement | undefined): HTMLCanvasElement {
  return kept && !kept.getContext("2d")?.isContextLost?.() ? kept : document.createElement("canvas");
}
