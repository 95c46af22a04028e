import { expect, test, vi } from "vitest";
import { heroSheet } from "../../../../../tests/heroes";
import { askExpr, askTitle, cleanAsk, type RollAsk } from "./ask";

vi.mock("../../app/app", () => ({ char: null }));

const ana = heroSheet({
  mix: "Wizard 5",
  base: { str: 10, dex: 14, con: 12, int: 18, wis: 8, cha: 10 },
  weapons: ["Dagger"],
});
const ask = (more: object) => cleanAsk({ id: "roll:1", charId: "Ana", kind: "save", ...more }) as RollAsk;

test.each([
  [{ ability: "DEX", adv: "adv" }, "DEX saving throw", "1d20+2", { adv: true, dis: false }],
  [{ ability: "int" }, "INT saving throw", "1d20+7"],
  [{ ability: "luck" }, "Saving throw", null],
  [{ kind: "concentration" }, "CON saving throw - concentration", "1d20+1"],
  [{ kind: "death", adv: "dis" }, "Death saving throw", "1d20", { adv: false, dis: true }],
  [{ kind: "initiative" }, "Roll initiative", "1d20+2"],
  [{ kind: "check", ability: "wis" }, "WIS check", "1d20-1"],
  [{ kind: "check", ability: "sleight of hand" }, "Sleight of Hand check", "1d20+2"],
  [{ kind: "attack", optId: "w:0", label: " Dagger " }, "Dagger", "1d20+5"],
  [{ kind: "attack", optId: "w:unarmed", label: "Fist" }, "Fist", "1d20+3"],
  [{ kind: "attack", optId: "s:fire-bolt" }, "attack", "1d20+7"],
  [{ kind: "damage", optId: "w:0" }, "damage", "1d4+2", {}],
  [{ kind: "damage", optId: "w:0", crit: true }, "damage", "2d4+2", {}],
  [{ kind: "damage", optId: "w:7", expr: "8d6", adv: "adv" }, "damage", "8d6", {}],
  [{ kind: "damage", expr: "a lot" }, "damage", null],
])("%j is %s, %s", (given, title, expr, opts?: object) => {
  const asked = ask(given);
  expect(askTitle(asked)).toBe(title);
  const roll = askExpr(asked, ana, ana.char);
  expect(roll?.expr ?? null).toBe(expr);
  if (opts) expect(roll?.opts).toEqual(opts);
});

test.each([{ id: "a b" }, { id: "x".repeat(41) }, { charId: "" }, { kind: "luck" }])("%j is no request", (given) =>
  expect(ask(given)).toBeNull(),
);
