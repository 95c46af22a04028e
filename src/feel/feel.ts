// How a press, a roll, a hit or a heal feels. The device's switches for sound and vibration are tested here and nowhere
// else. Sounds are synthesised. What a device cannot do it leaves out; nothing here fails.
import { clamp } from "../core/geo";
import { SOUNDS } from "./feel/sounds";
import { mayStart, studio, wake } from "./feel/studio";
import { pref } from "./prefs";

/** Feedback that has both a vibration and a sound. */
export type FeelName =
  | "tap"
  | "roll"
  | "bounce"
  | "settle"
  | "crit"
  | "fumble"
  | "damage"
  | "heal"
  | "heartbeat"
  | "success"
  | "fail"
  | "turn"
  | "levelup";

export type HapticName = FeelName | "select";
export type SoundName = FeelName | "page";

export interface SoundOptions {
  gain?: number; // times the device's volume; 1 when absent
  pitch?: number; // factor, heard in taps, bounces and settling dice; 1 when absent
  delay?: number; // seconds from now
}

/** Milliseconds of vibration and pause in turn. */
const PATTERNS: ReadonlyMap<HapticName, readonly number[]> = new Map<HapticName, readonly number[]>([
  ["tap", [8]],
  ["select", [12]],
  ["roll", [14, 30, 10]],
  ["bounce", [6]],
  ["settle", [18]],
  ["crit", [30, 40, 30, 40, 90]],
  ["fumble", [120, 60, 40]],
  ["damage", [40, 30, 60]],
  ["heal", [10, 40, 10, 40, 10]],
  ["heartbeat", [70, 110, 50]],
  ["success", [20, 60, 40]],
  ["fail", [90]],
  ["turn", [25, 50, 25]],
  ["levelup", [20, 40, 20, 40, 20, 40, 120]],
]);

/** Ticks that nobody misses while something longer is playing. */
const SHORT: ReadonlySet<HapticName> = new Set<HapticName>(["tap", "select", "bounce", "settle"]);

/** When the last longer pattern is over, ms since the epoch. */
let busyUntil = 0;

/** Vibrates even where the device prefers not to: for what nobody should miss. Before the page's first press no browser does. */
export function buzz(pattern: number | readonly number[]): void {
  if (!mayStart()) return;
  try {
    navigator.vibrate?.([pattern].flat());
  } catch {
    // A device that refuses stays still.
  }
}

/** Vibrates. A short tick never cuts a longer pattern, and a longer one always starts at once. */
export function haptic(name: HapticName): void {
  const pattern = PATTERNS.get(name);
  if (!pattern || !pref("haptics") || !mayStart()) return;
  const now = Date.now();
  if (!SHORT.has(name)) busyUntil = now + pattern.reduce((sum, part) => sum + part, 0);
  else if (now < busyUntil) return;
  buzz(pattern);
}

/** Plays a sound. */
export function sound(name: SoundName, opts: SoundOptions = {}): void {
  const play = SOUNDS.get(name);
  if (!play || !pref("diceSound")) return;
  const room = studio();
  if (!room) return;
  wake(room);
  try {
    play(room, {
      t: room.context.currentTime + (opts.delay ?? 0),
      g: clamp(pref("volume") * (opts.gain ?? 1), 0, 1),
      p: opts.pitch || 1,
    });
  } catch {
    // A voice that cannot be built is not heard.
  }
}

/** Vibrates and plays the sound of that name. */
export function feel(name: FeelName, opts?: SoundOptions): void {
  haptic(name);
  sound(name, opts);
}

/** Wakes the audio, which a page may do only within a press: call it on every one. Nothing while sound is off. */
export function unlockAudio(): void {
  if (!pref("diceSound")) return;
  const room = studio();
  if (room) wake(room);
}
