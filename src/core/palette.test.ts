import { afterEach, expect, it, vi } from "vitest";
import {
  alpha,
  combatantColor,
  DEFAULT_MINI_PIGMENT,
  FX_PIGMENTS,
  invalidatePalette,
  LIGHT_PIGMENTS,
  lighten,
  palette,
  resetCombatantSlots,
  TRANSPARENT,
} from "./palette";

afterEach(() => {
  vi.unstubAllGlobals();
  invalidatePalette();
});

it.each([
  ["#abc", 0.5, "rgba(170,187,204,0.500)"],
  ["#11223344", 2, "rgba(17,34,51,1.000)"],
  [" #FFFFFF ", -1, "rgba(255,255,255,0.000)"],
  ["red", 0.25, "rgba(128,128,128,0.250)"],
  ["#12345", 0.25, "rgba(128,128,128,0.250)"],
  ["", 0.25, "rgba(128,128,128,0.250)"],
])("%s at %d", (colour, opacity, text) => {
  expect(alpha(colour, opacity)).toBe(text);
});

it("brightens", () => {
  expect([lighten("#000000", 0.5), lighten("#ABC", 0), lighten("#123456", 3), lighten("red", 0)]).toEqual([
    "#808080",
    "#aabbcc",
    "#ffffff",
    "#808080",
  ]);
});

it("mixes the game's colours from hue, saturation and lightness", () => {
  expect(TRANSPARENT).toBe("rgba(0,0,0,0.000)");
  expect(FX_PIGMENTS.fire.core).toBe("#ffb029");
  expect(FX_PIGMENTS.darkness.edgeOut).toBe("#451d72");
  expect(LIGHT_PIGMENTS.lantern.dimC).toBe("#8e4d0b"); // a green of exactly 76.5 goes up
  expect(Object.values(LIGHT_PIGMENTS.ember)).toEqual(
    "#ce1609 #b01307 #931006 #f88562 #f65423 #c41508 #f5683d".split(" "),
  );
});

it("reads the theme once until it is told of another", () => {
  expect(palette().ground).toBe(""); // no page, no theme
  expect(DEFAULT_MINI_PIGMENT).toBe("#DEE1E2");
  let ground = " #131617 ";
  vi.stubGlobal("document", { documentElement: {} });
  vi.stubGlobal("getComputedStyle", () => ({
    getPropertyValue: (name: string) => (name === "--qd-ground" ? ground : ""),
  }));
  invalidatePalette();
  const dark = palette();
  ground = "#ECEEEA";
  expect(palette()).toBe(dark);
  invalidatePalette();
  expect([dark.ground, palette().ground]).toEqual(["#131617", "#ECEEEA"]);
});

it("gives a combatant its colour for good", () => {
  const enemies = ["a", "b", "c", "d", "e", "f", "g"].map((id) => combatantColor("enemy", id));
  expect(new Set(enemies).size).toBe(6);
  expect([enemies[0], enemies[6], combatantColor("enemy", "a")]).toEqual(["#7A2320", "#7A2320", "#7A2320"]);
  resetCombatantSlots();
  expect([combatantColor("enemy", null), combatantColor("enemy", "g")]).toEqual(["#7A2320", "#7A2320"]);
});
