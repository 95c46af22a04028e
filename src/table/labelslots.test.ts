import { expect, test } from "vitest";
import { mulberry } from "../core/chance";
import { type LabelBox, type LabelItem, type LabelSlot, labelSlots, slotBox } from "./labelslots";

const TOKEN: LabelItem = { x: 100, y: 100, r: 18, w: 60, h: 18 };
const BESIDE: LabelSlot = { below: false, shift: 0 };
const crowd = { crowd: true };

const overlap = (a: LabelBox, b: LabelBox) => a.x0 < b.x1 && b.x0 < a.x1 && a.y0 < b.y1 && b.y0 < a.y1;

test("a slot's box is the name with a margin, or the ring's square for a tag within", () => {
  const item = { ...TOKEN, h: 18.36, sw: 20, sh: 18.36 };
  const cases: [LabelSlot, number[]][] = [
    [BESIDE, [67, 133, 54.64, 79]],
    [{ below: true, shift: 0 }, [67, 133, 121, 145.36]],
    [{ ...BESIDE, side: "right" }, [121, 187, 87.82, 112.18]],
    [{ ...BESIDE, side: "left" }, [13, 79, 87.82, 112.18]],
    [{ below: false, shift: -26.36 }, [67, 133, 28.28, 52.64]],
    [{ ...BESIDE, short: true }, [87, 113, 54.64, 79]],
    [{ ...BESIDE, inside: true }, [82, 118, 82, 118]],
  ];
  for (const [slot, edges] of cases) {
    const { x0, x1, y0, y1 } = slotBox(item, slot);
    [x0, x1, y0, y1].forEach((edge, i) => {
      expect(edge, JSON.stringify(slot)).toBeCloseTo(edges[i]!);
    });
  }
});

test("names choose over, under, beside, short, then further out, and a tag when nothing is left", () => {
  const bounds = { x0: 0, x1: 400, y0: 0, y1: 400 };
  const place = (items: LabelItem[], obstacles: LabelBox[] = []) =>
    labelSlots(items, obstacles, { crowd: true, bounds });
  expect(place([TOKEN, { ...TOKEN, x: 140 }])).toEqual([BESIDE, { below: true, shift: 0 }]);
  expect(place([{ ...TOKEN, y: 30 }])).toEqual([{ below: true, shift: 0 }]);
  // Off the edge itself, a token may take its name with it.
  expect(place([{ ...TOKEN, y: 10 }])).toEqual([BESIDE]);

  const pips = [
    { x0: 0, x1: 400, y0: 60, y1: 76 },
    { x0: 0, x1: 400, y0: 125, y1: 140 },
    { x0: 125, x1: 400, y0: 80, y1: 120 },
    { x0: 0, x1: 75, y0: 80, y1: 120 },
  ];
  expect(place([TOKEN], pips)).toEqual([{ below: false, shift: -26 }]);
  expect(place([TOKEN], [{ x0: 0, x1: 400, y0: 0, y1: 400 }])).toEqual([BESIDE]);
  expect(place([{ ...TOKEN, sw: 20, sh: 18 }], [{ ...pips[0]!, x1: 80 }, ...pips.slice(1)])).toEqual([
    { ...BESIDE, short: true },
  ]);

  const packed = Array.from({ length: 25 }, (_, i) => ({
    ...TOKEN,
    x: 110 + 36 * (i % 5),
    y: 110 + 36 * Math.floor(i / 5),
  }));
  expect(place(packed)[12]).toEqual({ ...BESIDE, inside: true });
});

test("in any crowd no name covers another, nor the middle of another ring", () => {
  const random = mulberry(3);
  for (let round = 0; round < 40; round++) {
    const items = Array.from({ length: 60 }, (): LabelItem => {
      const r = 18 + 20 * Math.floor(random() * 3);
      const short = random() < 0.5 ? { sw: 25, sh: 18 } : {};
      return { x: random() * 700 - 100, y: random() * 700 - 100, r, w: 40 + random() * 90, h: 18, ...short };
    });
    const obstacles = items
      .slice(0, 20)
      .map(({ x, y, r }) => ({ x0: x - 12, x1: x + 12, y0: y + r - 12, y1: y + r + 12 }));
    const slots = labelSlots(items, obstacles, crowd);
    expect(labelSlots(structuredClone(items), obstacles, crowd)).toEqual(slots);
    const names = items.flatMap((item, i) => (slots[i]!.inside ? [] : [{ i, box: slotBox(item, slots[i]!) }]));
    const cores = items.map(({ x, y, r }, i) => ({
      i,
      box: { x0: x - 0.7 * r, x1: x + 0.7 * r, y0: y - 0.7 * r, y1: y + 0.7 * r },
    }));
    const covered = names.filter(({ i, box }) =>
      [...names, ...cores].some((other) => other.i !== i && overlap(other.box, box)),
    );
    expect(covered).toEqual([]);
  }
});

test("without a crowd, names stack over and under, and step aside for an obstacle where all fit", () => {
  expect(labelSlots(null)).toEqual([]);
  const above = (step: number) => ({ below: false, shift: 0 - 26 * step });
  const below = (step: number) => ({ below: true, shift: 26 * step });
  const pile = Array.from({ length: 9 }, () => TOKEN);
  const places = [above(0), below(0), above(1), below(1), above(2), below(2), above(3), below(3), above(0)];
  expect(labelSlots(pile)).toEqual(places);
  const band = { x0: 0, x1: 200, y0: 55, y1: 140 };
  expect(labelSlots([TOKEN], [band])).toEqual([above(1)]);
  expect(labelSlots([TOKEN], [{ ...band, y0: -500, y1: 500 }])).toEqual([above(0)]);
  const short = { ...TOKEN, sw: 20, sh: 18 };
  expect(labelSlots([{ ...TOKEN, x: 50 }, { ...TOKEN, x: 50 }, short])[2]).toEqual({ ...above(0), short: true });
});
