import { expect, test } from "vitest";
import { notedCanvas } from "../../tests/canvas";
import type { ConditionEntry, Geo, Mini } from "../core/board/types";
import { drawActiveHalo, drawMinis, type MiniPaint, miniHit, miniRadius, sizeToCells, uniqueMiniName } from "./minis";

const GEO: Geo = { cell: 40, ox: 0, oy: 0, scale: 1 };
const mini = (more: Partial<Mini> = {}): Mini => {
  return { id: "a", name: "Ogre", cells: 1, color: "#abcdef", gx: 5.5, gy: 5.5, ...more };
};
const cond = (id: string, rounds: number | null = null) => ({ id, rounds, save: null }) as ConditionEntry;

/** What is drawn of some tokens. */
function drawn(minis: Mini[], opts?: MiniPaint) {
  const { ctx, ink } = notedCanvas();
  drawMinis(ctx, minis, GEO, opts);
  const texts = ink.filter(({ call }) => call === "fillText");
  return { ink, texts, words: texts.map(({ args }) => args[0]) };
}

test("a ring fills its base, less a little, and can be hit just outside", () => {
  expect([1, 2, 3, 4].map((cells) => miniRadius(GEO, cells))).toEqual([18, 38, 58, 78]);
  expect(miniRadius({ ...GEO, cell: 10 }, 1)).toBe(9);
  const { gx, gy } = mini();
  const [x, y] = [40 * gx, 40 * gy];
  expect(miniHit(mini(), GEO, x + 22, y)).toBe(true);
  expect(miniHit(mini(), GEO, x + 23, y)).toBe(false);
});

test("a token shows its name, its conditions in order and how many more there are", () => {
  const conds = [cond("prone", 3), cond("toString")];
  expect(drawn([mini({ conds, exh: 3, marks: ["Bless"] })]).words).toEqual(["PR", "3", "??", "E3", "BL", "OGRE"]);
  const seven = ["blinded", "charmed", "deafened", "frightened", "grappled", "invisible", "stunned"].map((id) =>
    cond(id),
  );
  expect(drawn([mini({ conds: seven })]).words).toEqual(["BL", "CH", "DF", "FR", "GR", "+2", "OGRE"]);
  const old = ["poisoned"] as unknown as ConditionEntry[];
  expect(drawn([mini({ conds: old })]).words).toEqual(["PO", "OGRE"]);
  const pips = drawn([mini({ conds: seven.slice(0, 2) })]).texts;
  expect(pips[0]!.args[1], "the first pip is the right one").toBeGreaterThan(pips[1]!.args[1] as number);
});

test("who is hidden stays so, who is down is crossed out, and whose turn it is shines", () => {
  const hidden = mini({ hidden: true });
  expect(drawn([hidden]).ink).toEqual([]);
  expect(drawn([hidden], { showHidden: true, dim: 0.5 }).texts[0]?.globalAlpha).toBeCloseTo(0.2);

  const crosses = (one: Mini) => drawn([one]).ink.filter(({ call, path }) => call === "stroke" && path.length === 4);
  expect(crosses(mini())).toHaveLength(0);
  for (const one of [mini({ hp: 0 }), mini({ hp: 5, defeated: true })]) {
    expect(crosses(one).map(({ globalAlpha }) => globalAlpha)).toEqual([0.81, 0.81]);
    expect(drawn([one]).texts[0]?.globalAlpha).toBe(0.45);
  }

  const strokes = (opts?: MiniPaint) => drawn([mini()], opts).ink.filter(({ call }) => call === "stroke").length;
  expect(strokes({ activeId: "a" }) - strokes()).toBe(2);
  expect(strokes({ hoverId: "a" }) - strokes()).toBe(1);
  const { ctx, ink } = notedCanvas();
  drawActiveHalo(ctx, GEO, [hidden], "a");
  drawActiveHalo(ctx, GEO, [mini()], null);
  expect(ink).toEqual([]);
  drawActiveHalo(ctx, GEO, [mini()], "a");
  expect(ink[0]?.path[0]).toEqual(["arc", 220, 220, 18 + 7.25, 0, 2 * Math.PI]);
});

test("names are drawn over every ring and every aim", () => {
  const aim = { at: { gx: 5.5, gy: 5.5, cells: 1 }, rings: [{ ft: 5, dashed: false }], cells: [], marks: [] };
  const { ink } = drawn([mini({ gx: 1.5 }), mini({ id: "b", gx: 9.5 })], { aim });
  const firstName = ink.findIndex(({ call }) => call === "strokeText");
  expect(ink.slice(firstName).every(({ call }) => call.endsWith("Text"))).toBe(true);
});

test("a new token gets a name of its own, and a base of its size", () => {
  const named = (...names: string[]) => names.map((name) => ({ name }));
  expect(uniqueMiniName(named("owl"), "Owl")).toBe("Owl 2");
  expect(uniqueMiniName(named("Goblin", "Goblin 2"), " Goblin ")).toBe("Goblin 3");
  expect(uniqueMiniName(named("x".repeat(40)), "x".repeat(40))).toBe(`${"x".repeat(38)} 2`);
  expect(uniqueMiniName([], " ")).toBe("Token");
  expect(["large", "H", "Gargantuan", "S/M", "T", null, 3, 5].map(sizeToCells)).toEqual([2, 3, 4, 1, 1, 1, 3, 1]);
});
