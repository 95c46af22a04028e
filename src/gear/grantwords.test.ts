import { expect, test } from "vitest";
import type { Gift } from "./gift";
import { grantWords } from "./grantwords";

const many = ["Rope", "Torch", "Gem", "Lamp", "Oil", "Tent", "Cup"].map((name, i) => ({ name, qty: i + 1 }));

test.each<[Partial<Gift>, string]>([
  [{ item: { name: "Longsword" }, coins: { gp: -15 } }, "The DM gave you Longsword ×1 - paid 15 gp"],
  [
    { item: { name: "Longsword" }, qty: -1, coins: { gp: 7, sp: 5 } },
    "The DM took back Longsword ×1 - you were paid 7 gp 5 sp",
  ],
  [{ coins: { gp: 1250, sp: 3 } }, "The DM gave you 1250 gp, 3 sp"],
  [{ coins: { gp: -1, sp: 5 } }, "The DM took back 5 sp"],
  [
    { item: { name: "Bag" }, from: "player", by: "Bo", contents: many.slice(0, 1) },
    "Bo gave you Bag ×1 - with 1 thing inside: Rope",
  ],
  [
    { item: { name: "Bag" }, qty: -2, from: "player", by: "Bo", contents: many },
    "You gave Bo Bag ×2 - with 7 things inside: Rope, Torch ×2, Gem ×3, Lamp ×4, Oil ×5, Tent ×6, and 1 more",
  ],
])("%j reads %s", (gift, text) => {
  expect(grantWords({ from: "dm", ...gift }, gift.contents ?? []).text).toBe(text);
});
