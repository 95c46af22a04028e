import { expect, test } from "vitest";
import { blankCharacter } from "../character/record";
import type { CoinMap } from "../core/coins";
import { addCoins, dropCoins, fmtGp, payGp } from "./purse";

test.each([
  [12, "12 gp"],
  [1.5, "1 gp 5 sp"],
  [2.25, "2 gp 25 cp"],
  [1234.5, "1,234 gp 5 sp"],
  [0.5, "5 sp"],
  [0.15, "15 cp"],
  [0, "0 cp"],
  [null, "—"],
])("%s gold reads %s", (gp, words) => {
  expect(fmtGp(gp)).toBe(words);
});

test.each<[string, (c: ReturnType<typeof blankCharacter>) => unknown, CoinMap, CoinMap]>([
  ["paying gathers small coins", (c) => payGp(c, 1), { sp: 30 }, { gp: 2, sp: 0 }],
  ["electrum is broken at need", (c) => payGp(c, 0.2), { ep: 1, pp: 1 }, { ep: 0, pp: 1, sp: 3 }],
  ["then platinum", (c) => payGp(c, 15), { ep: 1, pp: 2 }, { ep: 0, pp: 0, gp: 5, sp: 5 }],
  ["too little pays nothing", (c) => payGp(c, 15), { gp: 14, sp: 9 }, { gp: 14, sp: 9 }],
  [
    "what gold has no room for stays silver",
    (c) => payGp(c, 0.1),
    { gp: 9_999_999, sp: 31 },
    { gp: 9_999_999, sp: 30 },
  ],
  ["starting gold in", (c) => addCoins(c, 10.1), { cp: 3 }, { gp: 10, sp: 1, cp: 3 }],
  ["and out, as far as it goes", (c) => dropCoins(c, 15), { gp: 10, ep: 2, pp: 1 }, { gp: 0, ep: 2, pp: 1 }],
])("%s", (_, change, before, after) => {
  const c = blankCharacter("Ana");
  Object.assign(c.coins, before);
  change(c);
  expect(c.coins).toEqual({ pp: 0, gp: 0, ep: 0, sp: 0, cp: 0, ...after });
});
