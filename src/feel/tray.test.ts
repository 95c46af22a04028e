import { expect, it } from "vitest";
import { solid } from "./solids";
import { diceFor, naturalD20, type ThrownRoll } from "./tray";
import { fly, spread } from "./tray/flight";
import { markedNatural } from "./tray/read";

const roll = (expr: string, rolls: number[], more: Partial<ThrownRoll> = {}): ThrownRoll => ({ expr, rolls, ...more });
const seen = (res: ThrownRoll) =>
  diceFor(res)
    ?.map((die) => `d${die.sides}:${die.label}${die.value === null ? "?" : ""}${die.dropped ? " dropped" : ""}`)
    .join(", ") ?? null;

it.each<[string, ThrownRoll, string | null]>([
  ["dice in their order", roll("2d6+1d4-1", [3, 5, 2]), "d6:3, d6:5, d4:2"],
  ["any case, and one die without a count", roll("D20 + d8", [7, 8]), "d20:7, d8:8"],
  ["the lower of a pair", roll("1d20+5", [14, 20], { mode: "adv", keep: 20 }), "d20:14 dropped, d20:20"],
  ["one of two equal ones", roll("1d20", [9, 9], { mode: "dis", keep: 9 }), "d20:9, d20:9 dropped"],
  ["a d100 as two dice", roll("1d100", [47]), "d10:40, d10:7"],
  ["the ends of a d100", roll("2d100", [100, 7]), "d10:00, d10:0, d10:00, d10:7"],
  [
    "odd sizes on the next solid",
    roll("1d3+1d5+1d7+1d9+1d15+1d16+1d30", [2, 5, 7, 9, 15, 16, 30]),
    "d6:2?, d6:5?, d8:7?, d10:9?, d12:15?, d20:16?, d20:30?",
  ],
  ["nothing that does not fit", roll("2d6", [1, 2, 3]), null],
  ["nothing for a flat amount", roll("5", []), null],
])("draws %s", (_, res, dice) => {
  expect(seen(res)).toBe(dice);
});

it.each<[ThrownRoll, string, number | null, number | null]>([
  [roll("1d20+5", [20]), "attack", 20, 20],
  [roll("1d20+1d4", [1, 3], { keep: 4 }), "check", 1, 1],
  [roll("d20", [12]), "save", 12, null],
  [roll("1d20", [1]), "damage", 1, null],
  [roll("1d20", [1, 20], { mode: "adv", keep: 20 }), "roll", 20, 20],
  [roll("2d20", [20, 5]), "attack", null, null],
  [roll("1d200", [20]), "attack", null, null],
  [roll("1d4+1d20", [2, 20]), "attack", null, null],
])("finds the natural d20 of %o as %s", (res, kind, natural, marked) => {
  expect(naturalD20(res)).toBe(natural);
  expect(markedNatural(res, kind)).toBe(marked);
});

it.each([
  [390, 844, 26.5],
  [844, 390, 26.5],
  [1280, 800, 54.4],
  [320, 480, 22],
])("fourteen dice come to rest side by side on %d × %d, clear of the total", (w, h, r) => {
  let seed = 11;
  const rnd = () => {
    seed = (seed * 16807) % 2147483647;
    return seed / 2147483647;
  };
  const d20 = solid(20)!;
  const table = { w, h, top: Math.max(110, 0.2 * h) + 40 };
  const dice = d20.faces.slice(0, 14).map((face) => ({ solid: d20, face, r }));
  for (let i = 0; i < 20; i += 1) {
    const { paths } = fly(dice, table, rnd);
    const ends = paths.map((path) => path.at(-1)!);
    for (const [at, end] of ends.entries()) {
      expect(end.y - r).toBeGreaterThanOrEqual(table.top - 1);
      expect(end.y + r).toBeLessThan(h);
      expect(Math.abs(end.x - w / 2) + r).toBeLessThan(w / 2);
      expect(end.high).toBe(0);
      for (const other of ends.slice(at + 1)) {
        expect(Math.hypot(end.x - other.x, end.y - other.y)).toBeGreaterThan(1.9 * r);
      }
      // Nothing stands still in the air or stops dead: the last steps are the smallest.
      const [before, last] = paths[at]!.slice(-2);
      expect(Math.hypot(last!.x - before!.x, last!.y - before!.y)).toBeLessThan(1);
    }
  }
});

it("moves dice apart that lie on one spot", () => {
  const dice = Array.from({ length: 5 }, () => ({ x: 100, y: 300, r: 30 }));
  spread(dice, { w: 390, h: 844, top: 200 });
  const gaps = dice.flatMap((a, i) => dice.slice(i + 1).map((b) => Math.hypot(a.x - b.x, a.y - b.y)));
  expect(Math.min(...gaps)).toBeGreaterThan(59);
});
