// What each scene looks like, in numbers that can be moved from one to the next.
import type { BoardState, SceneId } from "../../core/board/types";
import { lerp } from "../../core/geo";
import { DOOM_DRIFT, SCENE_PIGMENTS, type ScenePigment } from "../../core/palette";

/** A mood in numbers. The layer moves from one to the next. Strengths run from 0 to 1. */
export interface Look extends ScenePigment {
  blobA: number; // strength of the drifting light
  motion: number; // speed of everything, times the board's own
  moteA: number; // strength of the fireflies
  violet: number; // strength of the pulse that tension brings
  vig: number; // how far the dark closes in from the edges
  lamps: number; // strength of the four lamps
}

/** Each scene's look without tension. */
export const PRESETS: Readonly<Record<SceneId, Look>> = {
  plain: { ...SCENE_PIGMENTS.plain, blobA: 0, motion: 0, moteA: 0, violet: 0, vig: 0.08, lamps: 0 },
  parlor: { ...SCENE_PIGMENTS.parlor, blobA: 0.55, motion: 0.55, moteA: 0.95, violet: 0, vig: 0.15, lamps: 0 },
  fight: { ...SCENE_PIGMENTS.fight, blobA: 0.5, motion: 1.05, moteA: 0.7, violet: 0.12, vig: 0.3, lamps: 0 },
  maerith: { ...SCENE_PIGMENTS.maerith, blobA: 0.42, motion: 0.04, moteA: 0.12, violet: 0, vig: 0.42, lamps: 0 },
  implosion: { ...SCENE_PIGMENTS.implosion, blobA: 0, motion: 0.06, moteA: 0, violet: 0, vig: 0.55, lamps: 1 },
  blackout: { ...SCENE_PIGMENTS.blackout, blobA: 0, motion: 0, moteA: 0, violet: 0, vig: 1, lamps: 0 },
};

/** What people see a scene called: "CALM", "TENSE". */
export const SCENE_NAMES: Readonly<Record<SceneId, string>> = {
  plain: "PLAIN",
  parlor: "CALM",
  fight: "TENSE",
  maerith: "EERIE",
  implosion: "SHOCK",
  blackout: "BLACKOUT",
};

/** How far full tension bends each scene. */
const DOOM_SENS: Readonly<Record<SceneId, number>> = {
  plain: 0.5,
  parlor: 1,
  fight: 1,
  maerith: 0.12,
  implosion: 0,
  blackout: 0,
};

const DOOM_MAX = 8;

/** Tension as a share of the most there is. */
export const doomShare = (doom: number) => doom / DOOM_MAX;

/** The look that a board asks for, tension included. */
export function targetLook({ scene, doom }: Pick<BoardState, "scene" | "doom">): Look {
  const isKnown = Object.hasOwn(PRESETS, scene);
  const look = { ...(isKnown ? PRESETS[scene] : PRESETS.parlor) };
  const d = isKnown ? doomShare(doom) * DOOM_SENS[scene] : 0;
  if (d <= 0) return look;
  // Hues move as plain numbers: from green through teal to violet.
  for (const key of Object.keys(DOOM_DRIFT) as (keyof typeof DOOM_DRIFT)[])
    look[key] = lerp(look[key], DOOM_DRIFT[key], d);
  look.bgL *= 1 - 0.62 * d;
  look.blobA *= 1 - 0.3 * d;
  look.violet = Math.max(look.violet, d);
  look.vig = lerp(look.vig, 0.85, d);
  look.moteA = lerp(look.moteA, 0.3, d);
  return look;
}

const FIELDS = Object.keys(PRESETS.plain) as (keyof Look)[];

/** How far two looks are apart. */
export const distance = (a: Look, b: Look) => FIELDS.reduce((sum, key) => sum + Math.abs(a[key] - b[key]), 0);

/** Moves a look toward another: the same way in the same time at any frame rate. */
export function approach(look: Look, target: Look, seconds: number): void {
  const share = 1 - Math.exp(-seconds / 0.9);
  for (const key of FIELDS) look[key] = lerp(look[key], target[key], share);
}
