import { expect, it } from "vitest";
import { covered, type FxArea, inArea } from "./areas";
import type { Footprint } from "./types";

const area = (shape: FxArea["shape"], sizeFt: number, rot = 0): FxArea => ({ shape, sizeFt, rot, gx: 0, gy: 0 });

it.each<[area: FxArea, inside: [number, number][], outside: [number, number][]]>([
  // In pixels, at 40 a square.
  [area("circle", 20), [[113, 113]], [[114, 114]]],
  [area("cube", 10, 45), [[40, -40]], [[41, 0]]],
  [
    area("cone", 15),
    [
      [-4, 0],
      [120, 64],
      [124, 0],
    ],
    [
      [-5, 0],
      [120, 66],
      [125, 0],
    ],
  ],
  [
    area("line", 30, 90),
    [
      [25, 240],
      [-25, 0],
    ],
    [
      [26, 100],
      [0, 245],
    ],
  ],
])("tells whether a point lies in %o", (shape, inside, outside) => {
  const holds = ([x, y]: [number, number]) => inArea(shape, { gx: x / 40, gy: y / 40 }, 40);
  expect(inside.map(holds)).toEqual(inside.map(() => true));
  expect(outside.map(holds)).toEqual(outside.map(() => false));
});

it("covers whoever stands in an area with the middle or nearly half the base, but nobody unseen or defeated", () => {
  const at = (id: string, gx: number, cells: Footprint, more = {}) => ({ id, gx, gy: 0, cells, ...more });
  const minis = [
    at("middle", 2, 1),
    at("edge", 4.4, 1),
    at("beside", 4.5, 1),
    at("ogre", 4.9, 2),
    at("unseen", 1, 1, { hidden: true }),
    at("down", 1, 1, { defeated: true }),
  ];
  expect(covered(area("circle", 20), minis).map((mini) => mini.id)).toEqual(["middle", "edge", "ogre"]);
});
