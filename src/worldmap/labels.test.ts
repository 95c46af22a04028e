import { expect, test } from "vitest";
import { type PinLabel, placeLabels } from "./labels";

const pin = (x: number, y: number, w = 60): PinLabel => ({ x, y, w, text: `${x},${y}` });
const spotsOf = (...pins: PinLabel[]) => placeLabels(pins, 400, 300).map(({ x, y }) => [x, y]);

test("a name stands where it covers neither another pin nor another name", () => {
  expect(spotsOf(pin(100, 100))).toEqual([[111, 100]]);
  expect(spotsOf(pin(390, 100))).toEqual([[319, 100]]); // no room at its right
  // A pin at its right, and one at its left too.
  expect(spotsOf(pin(100, 100), pin(130, 100))[0]).toEqual([29, 100]);
  expect(spotsOf(pin(100, 100), pin(130, 100), pin(70, 100))[0]).toEqual([70, 120]);
  // The name before it counts, though its own pin does not.
  expect(spotsOf(pin(100, 100), pin(100, 110))).toEqual([
    [111, 100],
    [29, 110],
  ]);
});

test("a name that fits nowhere stands under its pin, and one wider than the stage is cut", () => {
  expect(spotsOf(pin(395, 2, 390))).toEqual([[8, 22]]);
  expect(placeLabels([pin(395, 2, 390)], 400, 20)).toEqual([{ x: 8, y: 22, text: "395,2" }]);
  const shorten = (maxW: number) => ({ text: "A long…", w: maxW });
  expect(placeLabels([{ ...pin(200, 100, 900), shorten }], 400, 300)).toEqual([{ x: 2, y: 120, text: "A long…" }]);
});
