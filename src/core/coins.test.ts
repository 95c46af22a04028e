import fc from "fast-check";
import { expect, it } from "vitest";
import {
  coinWords,
  fmtCp,
  type LoosePurse,
  payFrom,
  purseDelta,
  restAfter,
  splitPool,
  splitShares,
  toCp,
  tradeUp,
} from "./coins";

it("counts only what is a positive number", () => {
  const purse = { gp: "2", sp: 3.9, cp: -4, pp: Number.POSITIVE_INFINITY, ep: null };
  expect(toCp(purse)).toBe(230);
  expect(tradeUp({ cp: 125, sp: 95, ep: 1 })).toEqual({ pp: 0, gp: 10, ep: 1, sp: 7, cp: 5 });
  expect(purseDelta({ gp: 5, sp: 1 }, { gp: 2, cp: 3, sp: 1 })).toEqual({ gp: -3, cp: 3 });
});

it.each<[LoosePurse, number, string | null, string, string]>([
  [{ gp: 1, sp: 167 }, 500, "1 gp, 40 sp", "", "127 sp"],
  [{ pp: 1 }, 480, "1 pp", "5 gp, 2 sp", "5 gp, 2 sp"],
  [{ pp: 2, gp: 3, ep: 1 }, 20, "1 ep", "3 sp", "2 pp, 3 gp, 3 sp"],
  [{ gp: 5 }, 500, "5 gp", "", ""],
  [{ gp: 5 }, 501, null, "", ""],
])("%j pays %d cp", (purse, cost, paid, change, left) => {
  const payment = payFrom(purse, cost);
  if (paid === null) return expect(payment).toBe(null);
  expect([payment?.paid, payment?.change, payment?.purse].map(coinWords)).toEqual([paid, change, left]);
});

it("never makes or loses a copper", () => {
  const coins = fc.nat({ max: 30 });
  const purses = fc.record({ pp: coins, gp: coins, ep: coins, sp: coins, cp: coins });
  fc.assert(
    fc.property(purses, fc.nat({ max: 40_000 }), fc.nat({ max: 9 }), (purse, cost, n) => {
      const payment = payFrom(purse, cost);
      expect(payment === null).toBe(toCp(purse) < cost);
      if (payment) {
        expect(toCp(payment.purse)).toBe(toCp(purse) - cost);
        expect(toCp(payment.paid) - toCp(payment.change)).toBe(cost);
        expect(Math.min(...Object.values(payment.purse))).toBeGreaterThanOrEqual(0);
      }
      const { eachCp, restCp } = splitShares(purse, n);
      expect(eachCp * n + restCp).toBe(toCp(purse));
    }),
  );
});

it("shares among the party, the dead left out", () => {
  const chars = [
    { id: "a" },
    { id: "b", bound: true },
    null,
    { id: "c", bound: true },
    { id: "d", bound: true, unreadable: true },
  ];
  const ids = (pool: { id: string }[]) => pool.map((char) => char.id);
  const ticked = splitPool(chars, ["a", "c"], (id) => id === "c");
  expect([ids(ticked.have), ids(ticked.dead), ticked.source, ticked.size]).toEqual([["a"], ["c"], "ticked", 2]);
  const bound = splitPool(chars, ["d"]);
  expect([ids(bound.have), bound.source]).toEqual([["b", "c"], "bound"]);
  expect([restAfter(["a", "b"], "b"), restAfter(["a", "b"], "x"), restAfter(["a", "b"]), restAfter([], "a")]).toEqual([
    "a",
    "a",
    "a",
    null,
  ]);
});

it("says amounts", () => {
  expect([fmtCp(125_000), fmtCp(480), fmtCp(0), fmtCp(-3)]).toEqual(["1,250 gp", "4 gp 8 sp", "0 cp", "0 cp"]);
  expect([coinWords({ gp: -3, sp: 4000, pp: 0 }), coinWords(null)]).toEqual(["3 gp, 4,000 sp", ""]);
});
