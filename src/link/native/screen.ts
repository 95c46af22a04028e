// How the screen behaves while a page shows.
import type { DialogOutcome } from "../../core/outcome";
import { isNative } from "./bridge";
import { call, type ScreenMode } from "./shell";

/** The lock that keeps the screen on, from the moment it is asked for. */
let wakeLock: Promise<WakeLockSentinel | undefined> | null = null;

async function keepAwake(isOn: boolean): Promise<void> {
  const held = wakeLock;
  if (!isOn) {
    wakeLock = null;
    await (await held)?.release();
  } else if (!held) {
    const asked = Promise.resolve(navigator.wakeLock?.request("screen")).catch(() => undefined);
    const forget = () => {
      if (wakeLock === asked) wakeLock = null;
    };
    wakeLock = asked;
    const lock = await asked;
    if (lock) lock.addEventListener("release", forget);
    else forget();
  }
}

/** Not every browser can lock the orientation, and the types say that none can. */
type LockableOrientation = ScreenOrientation & { lock?: (to: "landscape" | "portrait") => Promise<void> };

/** Sets how the screen behaves, as far as the platform lets it; a browser's refusal counts as done. */
export async function screenMode(mode: ScreenMode): Promise<DialogOutcome<{ via?: "web" }>> {
  if (isNative()) return call("screen", mode);
  const { keepOn, immersive, orientation } = mode;
  const wishes: (() => unknown)[] = [];
  if (keepOn !== undefined) wishes.push(() => keepAwake(keepOn));
  // Given only at a tap: without one a browser refuses, and complains in its console.
  if (immersive === true && !document.fullscreenElement && navigator.userActivation?.isActive !== false)
    wishes.push(() => document.documentElement.requestFullscreen());
  if (immersive === false && document.fullscreenElement) wishes.push(() => document.exitFullscreen());
  await Promise.allSettled(wishes.map(async (wish) => wish()));
  if (orientation === "landscape" || orientation === "portrait") {
    // Only a page that already fills the screen may turn it.
    const turn = async () => (screen.orientation as LockableOrientation).lock?.(orientation);
    await turn().catch(() => {});
  }
  return { ok: true, via: "web" };
}
