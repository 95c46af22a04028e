// Lightning over a map: two flashes and a fade. More than three flashes in a second can hurt people.
import { lerp } from "../../../core/geo";
import { reducedMotion } from "../../../feel/prefs";
import type { ShowView } from "../showgeo";

type Keyframes = readonly (readonly [ms: number, opacity: number])[];

const FLASHES: Keyframes = [
  [0, 0.9],
  [70, 0.9],
  [71, 0.15],
  [190, 0.15],
  [191, 0.75],
  [260, 0.75],
  [700, 0],
];
const ONE_SOFT: Keyframes = [
  [0, 0.5],
  [160, 0.5],
  [161, 0],
];
const APART_MS = 1000; // from one start to the next

/** How bright the flash is at a moment after its start; 0 once it is over. */
export function flashAt(frames: Keyframes, ms: number): number {
  const at = frames.findLastIndex(([from]) => from <= ms);
  const [here, next] = [frames[at], frames[at + 1]];
  return here && next ? lerp(here[1], next[1], (ms - here[0]) / (next[0] - here[0])) : 0;
}

/** The lightning of one view. */
export function makeLightning({ s, layers }: Pick<ShowView, "s" | "layers">): { strike: () => void; stop: () => void } {
  let start = Number.NEGATIVE_INFINITY;
  let frame = 0;

  return {
    strike: () => {
      if (performance.now() - start < APART_MS) return;
      start = performance.now();
      const frames = reducedMotion() ? ONE_SOFT : FLASHES;
      const [end] = frames.at(-1)!;
      const step = () => {
        const ms = performance.now() - start;
        s.flash = flashAt(frames, ms);
        layers.redraw("map");
        if (ms < end) frame = requestAnimationFrame(step);
      };
      step();
    },
    stop: () => cancelAnimationFrame(frame),
  };
}
