import { describe, expect, it } from "vitest";
import { type DiceOptions, parseDiceExpr } from "./dice";

const KEEP = { allowKeep: true };
const MULT = { allowMult: true };
const NAMES = { allowNames: true };

describe("reads", () => {
  it.each<[string, DiceOptions, object]>([
    ["2d8+1d6+3", {}, { mod: 3, text: "2d8+1d6+3" }],
    ["d6", {}, { terms: [{ n: 1, sides: 6, sign: 1 }], text: "1d6" }],
    ["+2d6", {}, { text: "2d6" }],
    ["-1d4+10", {}, { terms: [{ n: 1, sides: 4, sign: -1 }], mod: 10, text: "-1d4+10" }],
    ["2 D 6 + 0 3", {}, { text: "2d6+3" }],
    ["007d06+005", {}, { text: "7d6+5" }],
    ["1d6 2", {}, { text: "1d62" }],
    ["1d6+2+3-0", {}, { mod: 5, text: "1d6+2+3-0" }],
    ["40d6+20d4-999", {}, { mod: -999 }],
    ["4d6KH3", KEEP, { terms: [{ n: 4, sides: 6, sign: 1, keep: 3, high: true }], text: "4d6kh3" }],
    ["2d20kl2", KEEP, { terms: [{ n: 2, sides: 20, sign: 1, keep: 2, high: false }] }],
    ["2d6×100", MULT, { mult: 100, text: "2d6*100" }],
    ["2d6X10+5-2", MULT, { mult: 10, add: 3, text: "2d6*10+3" }],
    ["1d6+2x3+5-5", MULT, { mod: 2, mult: 3, add: 0, text: "1d6+2*3" }],
    ["2d6*10-4", MULT, { add: -4, text: "2d6*10-4" }],
    [
      "bonus+1d4-summonSpellLevel",
      NAMES,
      {
        extra: [
          { name: "bonus", sign: 1 },
          { name: "summonSpellLevel", sign: -1 },
        ],
        text: "bonus+1d4-summonSpellLevel",
      },
    ],
    [`${" ".repeat(300)}1d6`, {}, { text: "1d6" }],
  ])("%s", (written, opts, found) => {
    expect(parseDiceExpr(written, opts)).toMatchObject(found);
  });
});

describe("refuses", () => {
  it.each<[unknown, DiceOptions?]>([
    [""],
    [6],
    ["+3"],
    ["2d"],
    ["1d6+"],
    ["2d6 1d4"],
    ["1d6+1.5"],
    ["1d6+-2"],
    ["1d1"],
    ["1d101"],
    ["0d6"],
    ["41d6"],
    ["40d6+21d4"],
    ["1d6+1000"],
    ["4d6kh3"],
    ["4d6kh5", KEEP],
    ["4d6kh0", KEEP],
    ["4d6k3", KEEP],
    ["2d6*100"],
    ["2d6*0", MULT],
    ["2d6*100001", MULT],
    ["2d6*100+1000", MULT],
    ["2d6*10*10", MULT],
    ["4d6kh3*2", { ...KEEP, ...MULT }],
    ["1d6+abc*2", { ...NAMES, ...MULT }],
    ["1d10+abc"],
    ["1d10+x", NAMES],
    [`1d6${"+1".repeat(99)}`],
  ])("%s", (written, opts) => {
    expect(parseDiceExpr(written, opts)).toBe(null);
  });
});
