import { expect, test } from "vitest";
import { type MapMount, newMount } from "./mount";
import { fitView, pickMip, toImg, zoomAt } from "./view";
import { refitView } from "./view/place";

const mountOn = (w: number, h: number): MapMount => {
  const stage = { clientWidth: w, clientHeight: h };
  const m = newMount({ isDM: false, src: "", bus: null, els: { stage } as unknown as MapMount["els"] });
  m.img = { src: {} as ImageBitmap, w: 10_000, h: 5000 };
  fitView(m);
  return m;
};

test("the whole picture shows first, and zooming holds the point under the finger", () => {
  const m = mountOn(500, 800);
  expect(m.view).toEqual({ s: 0.05, fit: 0.05, ox: 0, oy: 275 });
  const at = toImg(m, 120, 400);
  zoomAt(m, 120, 400, 10);
  expect(toImg(m, 120, 400)).toEqual(at.map((n) => expect.closeTo(n)));
  zoomAt(m, 0, 0, 1e9);
  expect(m.view.s).toBe(8);
  zoomAt(m, 0, 0, 1e-9);
  expect(m.view.s).toBe(0.0125); // a quarter of the size at which it fits
  expect(m.view.ox).toBeGreaterThanOrEqual(60 - 125); // a strip of it stays
});

test("a map in a hidden tab is fitted once the tab has a size", () => {
  const m = mountOn(0, 0);
  expect(m.fitted).toBe(false);
  Object.assign(m.els.stage, { clientWidth: 1000, clientHeight: 1000 });
  refitView(m);
  expect(m.view.s).toBe(0.1);
  zoomAt(m, 0, 0, 3);
  Object.assign(m.els.stage, { clientWidth: 500 });
  refitView(m);
  expect(m.view).toMatchObject({ fit: 0.05, s: expect.closeTo(0.3) });
});

test("the smallest copy that is sharp enough is drawn", () => {
  const mips = [1, 0.5, 0.25, 0.125].map((k) => ({ k, src: {} as ImageBitmap }));
  const drawnAt = (s: number) => pickMip({ mips, view: { s, ox: 0, oy: 0, fit: 1 } })?.k;
  expect([0.3, 0.25, 0.01, 1, 2].map(drawnAt)).toEqual([0.5, 0.25, 0.125, 1, 1]);
});
