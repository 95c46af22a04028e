import { expect, test } from "vitest";
import { blankCharacter } from "../../../character/record";
import type { CharacterRecord, HitPoints } from "../../../character/types";
import { parseDice, rollWith } from "../../../core/dice/rolls";
import { bodyOf, countSave, giveTemp, heal, hurt, steady, unhurt } from "./hp/rules";

const hero = (hp: Partial<HitPoints>, more: Partial<CharacterRecord> = {}): CharacterRecord => {
  const blank = blankCharacter("Vex");
  return { ...blank, ...more, hp: { ...blank.hp, ...hp } };
};
const saves = (s: number, f: number) => ({ deathSaves: { s, f } });
const tally = (c: CharacterRecord) => [c.hp.deathSaves?.s, c.hp.deathSaves?.f];

// hit points and death saves before, the damage, and what is left with a maximum of 20
test.each([
  ["temporary hit points go first", { cur: 20, temp: 4 }, 10, { soaked: 4, cur: 14 }, [undefined, undefined]],
  ["unhurt until it was ever set", { cur: null }, 3, { cur: 17 }, [undefined, undefined]],
  ["a fall starts a new count", { cur: 5, ...saves(1, 2) }, 24, { cur: 0, massive: false, death: "" }, [0, 0]],
  ["too much kills at once", { cur: 5 }, 25, { cur: 0, massive: true, death: "massive" }, [0, 3]],
  ["a hit when down", { cur: 0 }, 1, { deathFails: 1 }, [0, 1]],
  ["ends stability", { cur: 0, ...saves(3, 2) }, 1, { deathFails: 1, death: "" }, [0, 1]],
  ["soaked, it does not count", { cur: 0, temp: 5, ...saves(0, 1) }, 5, { deathFails: 0 }, [0, 1]],
  ["the third failure kills", { cur: 0, ...saves(1, 2) }, 1, { massive: false, death: "saves" }, [1, 3]],
  ["nobody dies twice", { cur: 0, ...saves(0, 3) }, 99, { massive: true, death: "" }, [0, 3]],
])("damage: %s", (_, hp, n, taken, after) => {
  const c = hero(hp);
  expect(hurt(c, n, { max: 20 })).toMatchObject(taken);
  expect(tally(c)).toEqual(after);
});

test.each([
  ["keeps 1 hit point", 5, 1],
  ["is no help against what kills at once", 25, 0],
])("who endures %s", (_, n, cur) => {
  expect(hurt(hero({ cur: 5 }, { concentration: "Bless" }), n, { max: 20, endures: true })).toMatchObject({
    cur,
    conc: cur ? "save" : "ended",
  });
});

// the character before a hit and its damage, what came since then, and what is left when the hit is taken back
test.each([
  ["no more than was lost", { cur: 5, temp: 4 }, 12, {}, { cur: 5, temp: 4 }, [undefined, undefined]],
  ["death by massive damage", { cur: 5, ...saves(0, 0) }, 60, {}, { cur: 5 }, [0, 0]],
  ["three saves failed after the fall", { cur: 5 }, 9, saves(1, 3), { cur: 5 }, [0, 0]],
  ["the third failed save", { cur: 0, ...saves(1, 2) }, 1, {}, { cur: 0 }, [1, 2]],
  ["the end of stability", { cur: 0, ...saves(3, 1) }, 1, {}, { cur: 0 }, [3, 1]],
  ["healed since then", { cur: 9 }, 6, { cur: 13 }, { cur: 19 }, [undefined, undefined]],
  ["never above the maximum", { cur: 15 }, 6, { cur: 18 }, { cur: 20 }, [undefined, undefined]],
  ["more temporary hit points since then", { cur: 9, temp: 5 }, 3, { temp: 8 }, { cur: 9, temp: 8 }, []],
])("a hit taken back: %s", (_, hp, n, since, left, after) => {
  const c = hero(hp, { concentration: "Bless" });
  const was = bodyOf(c, { max: 20 });
  hurt(c, n, { max: 20 });
  const made = bodyOf(c, { max: 20 });
  Object.assign(c.hp, since);
  unhurt(c, was, made, { max: 20 });
  expect(c.hp).toMatchObject(left);
  if (after.length) expect(tally(c)).toEqual(after);
  expect(c.concentration).toBe(hp.cur ? "Bless" : undefined);
});

test("a critical hit on one who is down fails two death saves", () => {
  expect(hurt(hero({ cur: 0 }), 3, { max: 20, crit: true }).deathFails).toBe(2);
});

test.each([
  ["classic", 5, 10],
  ["classic", 25, 12],
  ["classic", 70, 35],
  ["one", 70, 30],
] as const)("concentration (%s) against %i damage: DC %i", (edition, n, dc) => {
  const c = hero({ cur: 90, temp: 90 }, { edition, concentration: "Bless" });
  expect(hurt(c, n, { max: 90 })).toMatchObject({ conc: "save", dc, cur: 90 });
  expect(hurt(c, 0, { max: 90 })).toMatchObject({ conc: "", dc: 0 });
  expect(hurt(c, 200, { max: 200 })).toMatchObject({ conc: "ended", dc: 0 });
  expect("concentration" in c).toBe(false);
});

test("healing stops at the maximum, clears the death saves and leaves the dead alone", () => {
  const c = hero({ cur: 0, temp: 2, ...saves(1, 2) });
  expect(heal(c, 5.7, { max: 20 })).toEqual({ dead: false, healed: 5, cur: 5, wasDown: true });
  expect([c.hp.temp, ...tally(c)]).toEqual([2, 0, 0]);
  expect(heal(c, 99, { max: 20 })).toEqual({ dead: false, healed: 15, cur: 20, wasDown: false });
  const dead = hero({ cur: 0, ...saves(0, 3) });
  expect(heal(dead, 5, { max: 20 })).toMatchObject({ dead: true, healed: 0 });
  expect(dead.hp.cur).toBe(0);
});

test("of two amounts of temporary hit points the higher stays", () => {
  const c = hero({ temp: 3 });
  expect(giveTemp(c, 8)).toEqual({ temp: 8, kept: false });
  expect(giveTemp(c, 5)).toEqual({ temp: 8, kept: true });
  expect(c.hp.temp).toBe(8);
});

test.each([
  ["10", [[10]], {}, [0, 2], "success", [1, 2]],
  ["the third success", [[15]], {}, [2, 2], "stable", [3, 2]],
  ["9", [[9]], {}, [2, 0], "failure", [2, 1]],
  ["a 1 counts twice, to three at most", [[1]], {}, [0, 2], "dead", [0, 3]],
  ["20", [[20]], {}, [1, 2], "up", [0, 0]],
  ["with disadvantage", [[15, 4]], { dis: true }, [0, 0], "failure", [0, 1]],
  ["with advantage", [[4, 15]], { adv: true }, [0, 0], "success", [1, 0]],
  ["when stable", [[20]], {}, [3, 0], null, [3, 0]],
  ["when dead", [[20]], {}, [0, 3], null, [0, 3]],
] as const)("death save: %s", (_, faces, opts, [s, f], came, after) => {
  const c = hero({ cur: 0, ...saves(s, f) });
  const res = rollWith("1d20+2", parseDice("1d20+2")!, faces, opts); // the total never counts
  expect(countSave(c, res)).toBe(came);
  expect(tally(c)).toEqual(after);
  expect(c.hp.cur).toBe(came === "up" ? 1 : 0);
});

test("who died of exhaustion rolls no death save and is not made stable", () => {
  const c = hero({ cur: 0 }, { exhaustion: 6 });
  expect(countSave(c, rollWith("1d20", parseDice("1d20")!, [[20]]))).toBe(null);
  expect(steady(c)).toBe(false);
});

test("the dying become stable once", () => {
  const c = hero({ cur: 0, ...saves(1, 2) });
  expect([steady(c), steady(c), tally(c)]).toEqual([true, false, [3, 2]]);
  expect(steady(hero({ cur: 1 }))).toBe(false);
});
