import { expect, test } from "vitest";
import type { Mini } from "../core/board/types";
import { mini } from "./combat.fixture";
import {
  dragMult,
  escapeBonus,
  escapeDCFor,
  escFromText,
  grappledBy,
  pbForCr,
  releases,
  withGrappler,
} from "./grapple";

test("escape DCs", () => {
  expect(escapeDCFor({ str: 18, cr: 5 })).toBe(15);
  expect(escapeDCFor(null, { mods: { str: 3 }, prof: 2 } as never)).toBe(13);
  expect(escapeDCFor(null)).toBe(0);
  expect(["Grappled (escape DC 14)", "escape DC 99", "none"].map(escFromText)).toEqual([14, 30, 0]);
  expect([0.25, 4, 5, 12, 17, 30].map(pbForCr)).toEqual([2, 2, 3, 4, 6, 9]);
});

test("a grapple remembers who holds, and keeps what it knows", () => {
  expect(withGrappler("grappled", "ogre", 14)).toEqual({ id: "grappled", by: "ogre", esc: 14 });
  expect(withGrappler({ id: "grappled", rounds: null, save: null, by: "troll", esc: 12 }, "ogre", 14)).toMatchObject({
    by: "troll",
    esc: 12,
  });
  expect(withGrappler("prone", "ogre", 14)).not.toHaveProperty("by");
  expect(grappledBy(mini({ conds: ["prone", withGrappler("grappled", "ogre")] }))).toBe("ogre");
});

test("grapples end with their grappler or its reach", () => {
  const held = mini({ id: "held", conds: [withGrappler("grappled", "ogre")] });
  const why = (ogre: Partial<Parameters<typeof mini>[0]> | null, reach?: (m: Mini) => number) =>
    releases([held, ...(ogre ? [mini({ id: "ogre", name: "Ogre", ...ogre })] : [])], reach)[0]?.why;
  expect(why(null)).toBe("its grappler is gone");
  expect(why({ hp: 0 })).toBe("Ogre is down");
  expect(why({ conds: ["stunned"] })).toBe("Ogre is incapacitated");
  expect(why({ gx: 2.5 }, () => 0)).toBe("Ogre is 10 ft away (reach 5 ft)");
  expect(why({ gx: 2.5 }, () => 10)).toBeUndefined();
});

test("what a stat block brings to a grapple", () => {
  expect(escapeBonus({ str: 18, dex: 14, skills: "Acrobatics +6, Stealth +6" })).toEqual({
    skill: "acrobatics",
    bonus: 6,
  });
  expect(escapeBonus({ str: 14, dex: 14 })).toEqual({ skill: "athletics", bonus: 2 });
  expect([dragMult({ traits_list: [{ name: "Abduct" }] }), dragMult({ traits: "It may abduct." })]).toEqual([1, 2]);
});
