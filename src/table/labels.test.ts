import { expect, test } from "vitest";
import type { Geo } from "../core/board/types";
import { distinctShorts, layoutLabel, shortLabel, shortLayout, tagLabel } from "./labels";

const GEO: Geo = { cell: 40, ox: 0, oy: 0, scale: 1 };

/** A surface whose letters are all as wide as `em` times the font size. */
function surface(em = 0.5) {
  const measured: string[] = [];
  const c = {
    font: "",
    measureText: (text: string) => {
      measured.push(text);
      return { width: text.length * em * Number.parseFloat(c.font.split(" ")[1]!) };
    },
  };
  return { c: c as unknown as CanvasRenderingContext2D, measured };
}

test("short forms and tags still say who it is", () => {
  const cases: [label: string, short: string, tag: string][] = [
    ["CREATURE 12", "C12", "C12"],
    ["CREATURE 123", "C123", "C123"],
    ["CREATURE", "CREATURE", "CRE"],
    ["GIANT CRAB 2", "GIANT 2", "G2"],
    ["THUNDERWING", "THUNDERWI.", "THU"],
    ["LIZARDFOLK 2", "LIZARDF. 2", "L2"],
    ["ORC", "ORC", "ORC"],
    ["OGRE", "OGRE", "OGR"],
    [" ", "", ""],
  ];
  for (const [label, short, tag] of cases) {
    expect(shortLabel(label)).toBe(short);
    expect(tagLabel(short)).toBe(tag);
  }
  expect(["GIANT C", "GIANT C 2", "GIANT CRAB 123"].map(tagLabel)).toEqual(["GC", "GC2", "GC12"]);
});

test("short forms of different names differ, those of one name do not", () => {
  const shorts = (...labels: (string | null)[]) => distinctShorts(labels);
  expect(shorts("GIANT CRAB", "GIANT SPIDER", "GOBLIN", "GOBLIN", null)).toEqual([
    "GIANT C",
    "GIANT S",
    "GOBLIN",
    "GOBLIN",
    "",
  ]);
  expect(shorts("GIANT CRAB", "GIANT CENTIPEDE")).toEqual(["GIANT CR", "GIANT CE"]);
  expect(shorts("GIANT CRAB 2", "GIANT SPIDER 2")).toEqual(["GIANT C 2", "GIANT S 2"]);
  expect(shorts("THUNDERWING", "THUNDERWIND")).toEqual(["THUNDERWING", "THUNDERWIND"]);
});

test("a long name breaks near its middle and shrinks to fit, but not below what can be read", () => {
  const { c } = surface();
  expect(layoutLabel(c, GEO, "TOVA")).toEqual({ lines: ["TOVA"], fs: 17, lineH: 18.36, h: 18.36, w: 34 });
  expect(layoutLabel(c, GEO, "ADULT BLACK DRAGON").lines).toEqual(["ADULT", "BLACK DRAGON"]);
  expect(layoutLabel(c, GEO, "A BCDEFGHIJKLMNOP").lines).toHaveLength(1);
  const wide = surface(1).c;
  expect(layoutLabel(wide, GEO, "COUNCILLOR BRANNA").lines).toEqual(["COUNCILLOR", "BRANNA"]);
  expect(layoutLabel(wide, GEO, "TWELVELETTER")).toMatchObject({ fs: 15, w: 180 });
  expect(layoutLabel(wide, GEO, "SIXTEENLETTERS!!")).toMatchObject({ fs: 12, w: 192 });
  expect(layoutLabel(c, { ...GEO, cell: 200 }, "TOVA").fs).toBe(32);
  expect(shortLayout(GEO, { lines: ["GIANT CRAB"], fs: 12, lineH: 13, h: 13, w: 60 }, "GIANT").w).toBe(49);
});

test("a name is measured once, however far the board is zoomed", () => {
  const { c, measured } = surface();
  for (let zoom = 1; zoom < 4; zoom += 0.01) layoutLabel(c, { ...GEO, cell: 40 * zoom, scale: zoom }, "ILSE");
  expect(measured).toEqual(["ILSE"]);
  const { fs } = layoutLabel(c, GEO, "ILSE");
  expect(c.font).toMatch(`700 ${fs}px`);
});
