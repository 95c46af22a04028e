import { expect, it } from "vitest";
import { parseDiceExpr } from "./dice";
import { getFaces, getFacesEach, isPhysical, pairApplies, physTag, randomFaces, setPhysical } from "./physdice";
import { fieldRange, layoutFor, readEntry } from "./physdice/layout";

const dice = (text: string) => parseDiceExpr(text, { allowKeep: true })!;
const labels = (text: string, opts = {}) => layoutFor(dice(text), opts).fields.map((field) => field.label);

it("asks for each die, and for a sum of many", () => {
  expect(labels("2d6-1d4+3")).toEqual(["d6", "d6", "−d4"]);
  expect(labels("6d6")).toHaveLength(6);
  expect(labels("8d6-7d4")).toEqual(["sum of 8d6", "−sum of 7d4"]);
  expect(labels("8d6kh3")).toHaveLength(8);
  expect(fieldRange(layoutFor(dice("8d6")).fields[0]!)).toEqual({ min: 8, max: 48 });
  expect(layoutFor([{ n: 1, faces: 12 }]).fields[0]?.label).toBe("d12");
});

it("makes two d20s of one, and of nothing else", () => {
  expect(layoutFor(dice("1d20+5"), { adv: true, dis: true })).toMatchObject({ pair: "adv", fields: [{}, {}] });
  expect(layoutFor(dice("1d20"), { dis: true }).pair).toBe("dis");
  for (const other of ["2d20", "-1d20", "1d20+1d4", "1d12"])
    expect(pairApplies(dice(other), { adv: true })).toBe(false);
  expect(randomFaces(dice("1d20"), { adv: true }, () => 0.95)).toEqual([[20, 20]]);
  expect(randomFaces(dice("2d6+1d4"), {}, () => 0)).toEqual([[1, 1], [1]]);
});

it("reads what was typed", () => {
  const layout = layoutFor(dice("8d6+1d4"));
  expect(readEntry(layout, [" 30 ", "04"])).toEqual({ ok: true, faces: [[4, 4, 4, 4, 4, 4, 3, 3], [4]], summed: [0] });
  expect(readEntry(layout, ["7", "5"])).toEqual({ ok: false, errors: [0, 1] });
  for (const bad of ["", "0", "7", "+3", "3.0", "00003", "1 2"]) {
    expect(readEntry(layoutFor(dice("1d6")), [bad])).toEqual({ ok: false, errors: [0] });
  }
  expect(readEntry(layoutFor(dice("1d20"), { adv: true }), ["3", "17"])).toMatchObject({ faces: [[3, 17]] });
});

it("rolls by itself where real dice were not asked for, and without storage", async () => {
  setPhysical(true);
  expect(isPhysical()).toBe(false);
  expect(await getFaces(dice("1d2"), { ask: true, digital: true })).toMatchObject({ phys: false, rest: false });
  expect(await getFacesEach([{ parsed: dice("1d6") }, { parsed: dice("2d6") }])).toHaveLength(2);
  expect(await getFacesEach([])).toEqual([]);
  expect(physTag({ phys: false, summed: [0] })).toBe("");
  expect(physTag({ phys: true, summed: [0] })).toContain("add up to it");
});
