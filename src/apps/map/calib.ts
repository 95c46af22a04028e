// Which calibration holds on the screen that the page is on.
import * as scale from "./scale";
import { activeProfile } from "./store";
import type { CalibrationMethod, CalibrationProfile } from "./types";

/** The calibration in force. */
export interface CalibrationInForce {
  ppi: number; // px an inch to draw with
  calibrated: boolean; // false: only a guess
  profile: CalibrationProfile | null; // whose it is
  key: string; // the screen's, as the `displayKey` of scale.ts makes it
}

/** How a screen was measured, in words. */
export const METHOD_NAMES: Readonly<Record<CalibrationMethod, string>> = {
  card: "bank card",
  ruler: "ruler",
  diagonal: "screen diagonal",
};

/** The screen's size in px; the window's stands in where a browser does not tell. */
export function screenSize(): { w: number; h: number } {
  return { w: globalThis.screen?.width || innerWidth, h: globalThis.screen?.height || innerHeight };
}

/** The calibration in force now: a browser's zoom or another screen changes it at any time. */
export function current(): CalibrationInForce {
  const { w, h } = screenSize();
  const key = scale.displayKey(w, h, globalThis.devicePixelRatio);
  const profile = activeProfile(key);
  if (profile && scale.validPpi(profile.ppi)) return { ppi: profile.ppi, calibrated: true, profile, key };
  const isTouched = globalThis.matchMedia?.("(pointer: coarse)").matches === true;
  return { ppi: scale.guessPpi(isTouched), calibrated: false, profile: null, key };
}

/** It, or another one, in a sentence. */
export function describe({ profile }: CalibrationInForce = current()): string {
  if (!profile) return "Not calibrated - squares are an estimate of an inch.";
  const { name, ppi, method } = profile;
  const how = Object.hasOwn(METHOD_NAMES, method) ? METHOD_NAMES[method] : "hand";
  return `${name}: ${ppi.toFixed(1)} px per inch, by ${how}.`;
}
