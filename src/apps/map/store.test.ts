import { expect, it } from "vitest";
import { DEFAULT_PREFS, mergePrefs, readMap } from "./store";

const grid = (given: unknown) => readMap({ id: "m", name: "A map", grid: given })?.grid;

it("reads a grid from anything", () => {
  const none = { type: "square", cellPx: 0, offsetX: 0, offsetY: 0, feet: 5 };
  expect(grid({ cellPx: 7.5, offsetX: 3, feet: 0, type: "round" })).toEqual(none);
  expect(grid({ cellPx: 9000, feet: "5" })).toEqual(none);
  expect(grid({ type: "none", cellPx: 140, offsetX: 300, offsetY: -30, feet: 100 })).toEqual({
    ...{ type: "none", cellPx: 140, offsetX: 20, offsetY: 110, feet: 100 },
  });
  for (const broken of [null, { id: "m", name: "A map" }, { id: "m", grid: {} }, { name: "A map", grid: {} }]) {
    expect(readMap(broken)).toBeNull();
  }
});

it("keeps what a map of each kind needs", () => {
  const base = { id: "m", name: "A map", grid: {}, w: 99_999, h: 0.2, notes: "n".repeat(3000) };
  expect(readMap({ ...base, kind: "image", mime: "text/html" })).toMatchObject({ w: 8192, h: 1, mime: "image/png" });
  expect(readMap({ ...base, kind: "sample", file: "https://elsewhere.example/a.webp" })).toMatchObject({ file: "" });
  expect(readMap({ ...base, kind: "blank", surface: "lava" })).toMatchObject({ w: 0, h: 0, surface: "bone" });
  expect(readMap(base)?.notes).toHaveLength(2000);
});

it("fills preferences up, and drops what is out of range", () => {
  expect(mergePrefs("nonsense")).toEqual(DEFAULT_PREFS);
  const kept = mergePrefs({ grid: { opacity: 7, ink: "cyan" }, landscape: false, boost: "no", diagonal: "alternate" });
  expect(kept).toEqual({
    ...DEFAULT_PREFS,
    grid: { ...DEFAULT_PREFS.grid, ink: "cyan" },
    landscape: false,
    diagonal: "alternate",
  });
});
