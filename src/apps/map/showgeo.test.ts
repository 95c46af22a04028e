import { beforeEach, describe, expect, it } from "vitest";
import type { CalibrationInForce } from "./calib";
import type { DecodedPicture } from "./images";
import { linesAt } from "./showdraw/grid";
import * as geo from "./showgeo";
import { prefs, readMap } from "./store";
import type { MapGrid } from "./types";

const calibrated = (ppi: number): CalibrationInForce => ({ ppi, calibrated: true, profile: null, key: "" });

/** A view of 1000 by 800 px on a map, as it opens; without a size, on a blank grid. */
function view(ppi: number, size: { w: number; h: number } | null, grid: Partial<MapGrid> = {}): geo.ShowState {
  const kind = size ? "image" : "blank";
  const rec = readMap({ id: "m", name: "A map", kind, ...size, grid });
  const pic = size && ({ ...size } as DecodedPicture);
  const s = { rec, pic, calib: calibrated(ppi), W: 1000, H: 800, z: 1, tx: 0, ty: 0 } as geo.ShowState;
  geo.setupGeometry(s);
  geo.home(s);
  return s;
}

/** How far the grid's origin is from the screen's own inches, px. */
const offInches = (s: geo.ShowState) => {
  const { ox, oy } = geo.geoOf(s);
  return [ox, oy].map((at) => Math.abs(at / s.calib.ppi - Math.round(at / s.calib.ppi)) * s.calib.ppi);
};

beforeEach(() => {
  prefs().snap = true;
});

it("puts every line within a device pixel of its inch, on any screen", () => {
  for (const ppi of [96, 149.5, 160, 350]) {
    for (const ratio of [1, 1.25, 2, 2.63]) {
      const lines = linesAt(0, ppi * ratio, 3600 * ratio);
      for (const [i, x] of lines.entries()) expect(Math.abs(x - i * ppi * ratio)).toBeLessThanOrEqual(0.5);
      expect(lines.length).toBeGreaterThan(3600 / ppi);
    }
  }
});

describe("a map on the table", () => {
  it("opens at an inch a square, its lines on the screen's inches", () => {
    const s = view(160, { w: 2800, h: 2100 }, { cellPx: 70, offsetX: 12, offsetY: 30 });
    expect(geo.geoOf(s)).toMatchObject({ cell: 160, scale: 160 / 70 });
    expect(Math.max(...offInches(s))).toBeCloseTo(0);
    expect(view(160, null)).toMatchObject({ tx: 0, ty: 0, aligned: true });
  });

  it("shows a picture without a grid whole, and never moves it by itself", () => {
    const s = view(160, { w: 2000, h: 1000 });
    expect(s).toMatchObject({ cell: 320, aligned: false, tx: 0, ty: 150 });
    s.tx = 33;
    geo.settle(s);
    expect(s.tx).toBe(33);
  });

  it("lands on true scale when it is almost there, and snaps", () => {
    const s = view(160, { w: 2800, h: 2100 }, { cellPx: 70 });
    geo.zoomAt(s, 1.03, 200, 200);
    geo.settle(s);
    expect(s.z).toBe(1);
    expect(Math.max(...offInches(s))).toBeCloseTo(0);
    geo.zoomAt(s, 1.05);
    geo.settle(s);
    expect(s.z).toBeCloseTo(1.05);
    geo.zoomAt(s, 999);
    expect(s.z).toBe(10);
  });

  it("keeps some of the picture in sight", () => {
    const s = view(100, { w: 1000, h: 100 }, { cellPx: 100 });
    [s.tx, s.ty] = [-5000, 5000];
    geo.clampPan(s);
    expect([s.tx, s.ty]).toEqual([50 - 1000, 800 - 50]);
  });

  it("takes a new calibration about the middle, and leaves a picture without a grid as it is", () => {
    const s = view(100, { w: 4000, h: 4000 }, { cellPx: 100 });
    prefs().snap = false;
    const middle = () => (s.W / 2 - s.tx) / geo.geoOf(s).scale;
    const before = middle();
    geo.recalibrate(s, calibrated(150));
    expect(middle()).toBeCloseTo(before);
    expect(geo.geoOf(s).cell).toBe(150);
    const whole = view(100, { w: 4000, h: 4000 });
    const { scale } = geo.geoOf(whole);
    geo.recalibrate(whole, calibrated(150));
    expect(geo.geoOf(whole)).toMatchObject({ cell: 150, scale });
  });
});
