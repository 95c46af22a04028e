// What each sound is made of.
import type { SoundName } from "../feel";
import { burst, type Studio, tone } from "./studio";

/** When, how loud and how high a sound plays. */
interface Cue {
  t: number; // audio clock, seconds
  g: number; // 0 to 1
  p: number; // factor of the pitch
}

const C5 = 523.25;
const E5 = 659.25;
const G5 = 783.99;
const C6 = 1046.5;
const four = [0, 1, 2, 3];

/** Every sound. Dice clatter in noise; whatever means something to the hero has a tone. */
export const SOUNDS: ReadonlyMap<SoundName, (room: Studio, cue: Cue) => void> = new Map<
  SoundName,
  (room: Studio, cue: Cue) => void
>([
  ["tap", (room, { t, g, p }) => burst(room, t, { hz: 2400 * p, q: 2, gain: 0.08 * g, decay: 0.03 })],
  [
    "roll",
    (room, { t, g }) => {
      for (const i of four) {
        const at = t + 0.035 * i + 0.012 * Math.random();
        burst(room, at, { hz: 1800 + 900 * Math.random(), q: 5, gain: 0.12 * g, decay: 0.045 });
      }
    },
  ],
  [
    "bounce",
    (room, { t, g, p }) => {
      burst(room, t, { hz: (1100 + 700 * Math.random()) * p, q: 6, gain: 0.35 * g, decay: 0.06 });
      burst(room, t, { hz: 320 * p, q: 1.5, gain: 0.18 * g, decay: 0.05 });
    },
  ],
  ["settle", (room, { t, g, p }) => burst(room, t, { hz: 900 * p, q: 3, gain: 0.12 * g, decay: 0.08 })],
  [
    "crit",
    (room, { t, g }) => {
      tone(room, t, { hz: C5, wave: "triangle", gain: 0.16 * g, lasts: 0.22 });
      tone(room, t + 0.09, { hz: G5, wave: "triangle", gain: 0.16 * g, lasts: 0.3 });
      tone(room, t + 0.18, { hz: C6, wave: "triangle", gain: 0.14 * g, lasts: 0.55 });
    },
  ],
  [
    "fumble",
    (room, { t, g }) => {
      tone(room, t, { hz: 220, to: 110, wave: "sawtooth", gain: 0.2 * g, lasts: 0.45 });
      burst(room, t, { hz: 180, q: 1, gain: 0.2 * g, decay: 0.2 });
    },
  ],
  [
    "damage",
    (room, { t, g }) => {
      burst(room, t, { hz: 160, q: 0.8, gain: 0.4 * g, decay: 0.16 });
      tone(room, t, { hz: 140, to: 70, gain: 0.18 * g, lasts: 0.18 });
    },
  ],
  [
    "heal",
    (room, { t, g }) => {
      tone(room, t, { hz: E5, gain: 0.1 * g, lasts: 0.3, attack: 0.04 });
      tone(room, t + 0.08, { hz: 987.77, gain: 0.08 * g, lasts: 0.4, attack: 0.05 });
    },
  ],
  [
    "heartbeat",
    (room, { t, g }) => {
      tone(room, t, { hz: 62, to: 48, gain: 0.5 * g, lasts: 0.14 });
      tone(room, t + 0.2, { hz: 58, to: 44, gain: 0.35 * g, lasts: 0.14 });
    },
  ],
  [
    "success",
    (room, { t, g }) => {
      tone(room, t, { hz: 587.33, wave: "triangle", gain: 0.12 * g, lasts: 0.18 });
      tone(room, t + 0.1, { hz: 880, wave: "triangle", gain: 0.12 * g, lasts: 0.3 });
    },
  ],
  ["fail", (room, { t, g }) => tone(room, t, { hz: 196, to: 147, wave: "triangle", gain: 0.16 * g, lasts: 0.35 })],
  [
    "turn",
    (room, { t, g }) => {
      tone(room, t, { hz: 440, wave: "triangle", gain: 0.1 * g, lasts: 0.16 });
      tone(room, t + 0.12, { hz: 660, wave: "triangle", gain: 0.1 * g, lasts: 0.22 });
    },
  ],
  [
    "levelup",
    (room, { t, g }) => {
      for (const i of four) {
        const hz = [C5, E5, G5, C6][i] ?? C6;
        tone(room, t + 0.08 * i, { hz, wave: "triangle", gain: 0.12 * g, lasts: 0.5 - 0.05 * i });
      }
    },
  ],
  ["page", (room, { t, g }) => burst(room, t, { hz: 3200, q: 0.7, gain: 0.05 * g, decay: 0.09 })],
]);
