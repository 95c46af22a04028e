import { expect, test } from "vitest";
import type { SceneId } from "../../core/board/types";
import { approach, distance, PRESETS, targetLook } from "./look";

test("tension bends a scene toward violet, each as far as it suits it", () => {
  const calm = { bgH: 275, bgS: 48, bgL: 3.8, blobH: 278, blobH2: 300, blobS: 82, blobA: 0.385, motion: 0.55 };
  const full = targetLook({ scene: "parlor", doom: 8 });
  expect(distance(full, { ...calm, moteA: 0.3, violet: 1, vig: 0.85, lamps: 0 })).toBeCloseTo(0);
  expect(targetLook({ scene: "plain", doom: 8 })).toMatchObject({ bgH: 137.5, blobH2: 150, moteA: 0.15, violet: 0.5 });
  expect(targetLook({ scene: "maerith", doom: 8 }).violet).toBe(0.12);
  expect(targetLook({ scene: "blackout", doom: 8 })).toEqual(PRESETS.blackout);
  expect(targetLook({ scene: "toString" as SceneId, doom: 8 })).toEqual(PRESETS.parlor);
});

test("one scene becomes another in the same time at any frame rate", () => {
  const secondsAt = (rate: number) => {
    const look = { ...PRESETS.parlor };
    let frames = 0;
    while (distance(look, PRESETS.fight) >= 0.01) {
      approach(look, PRESETS.fight, 1 / rate);
      frames++;
    }
    return frames / rate;
  };
  expect(secondsAt(60)).toBeCloseTo(8.8, 1);
  expect(secondsAt(10)).toBeCloseTo(8.8, 0);
});
