import { expect, test } from "vitest";
import type { Mini } from "../../../core/board/types";
import { tplInsideText } from "./covers";
import { selfStart } from "./start";

const token = (id: string, gx: number, gy: number, more: Partial<Mini> = {}): Mini => {
  return { id, name: id, cells: 1, color: "#fff", gx, gy, ...more };
};

test("a newcomer starts beside the party, else clear of the creatures on the nearer side", () => {
  const wolves = [token("a", 9.5, 9.5), token("b", 11, 11, { cells: 2 })]; // from 9 to 12
  const party = [token("pc:mira", 2, 3), token("owl", 4, 5, { owner: "mira" })];
  const cases: [Mini[], [number, number], [number, number]][] = [
    [
      [...wolves, ...party],
      [10, 10],
      [3, 4],
    ],
    [[], [7, 8], [7, 8]],
    [wolves, [20, 10], [20, 10]],
    [wolves, [10.5, 10.5], [6.5, 10.5]],
    [wolves, [11.5, 10.5], [14.5, 10.5]],
    [wolves, [10.5, 9.5], [10.5, 6.5]],
  ];
  for (const [minis, [gx, gy], [x, y]] of cases) expect(selfStart(minis, { gx, gy })).toEqual({ gx: x, gy: y });
});

test("an area tells whom it covers", () => {
  const area = { shape: "circle", sizeFt: 20, gx: 0, gy: 0, rot: 0 } as const;
  const friends = ["pc:ana", "pc:bo", "pc:cy", "pc:di"].map((id) => token(id, 1, 1));
  const wolves = [token("a", 0, 1), token("b", 2, 0), token("far", 9, 9), token("dead", 0, 0, { defeated: true })];
  const text = (...minis: Mini[]) => tplInsideText(area, minis, "pc:ana");
  expect(text()).toBe("Covers nobody yet.");
  expect(text(...wolves, friends[0]!)).toBe("Covers 2 creatures and you.");
  expect(text(wolves[0]!, ...friends)).toBe("Covers 1 creature and 4 of the party.");
  expect(text(friends[0]!, friends[1]!)).toBe("Covers you, pc:bo.");
});
