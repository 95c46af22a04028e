import { beforeEach, expect, test, vi } from "vitest";
import { mini } from "../../../combat/combat.fixture";
import type { ConditionId, Mini } from "../../../core/board/types";
import { conditionNote, conditionRollMode, hasDmToken, markDie, rollModeWith, selfConditions } from "./modes";

const app = vi.hoisted(() => ({ char: null as unknown, board: { minis: [] as Mini[] } }));
vi.mock("../app/app", () => app);

/** Opens a sheet that keeps these conditions, at a table with these tokens. */
const open = (conds: unknown, ...minis: Mini[]) => {
  app.char = { id: "Ayla", conds };
  app.board.minis = minis;
};
const own = (conds: ConditionId[], marks: string[] = []) => mini({ id: "pc:Ayla", conds, marks });

beforeEach(() => open([]));

test("what the player keeps counts only without a token", () => {
  open(["poisoned", "poisoned", "sleepy", 7, "prone"], mini({ id: "pc:Rook", conds: ["stunned"] }));
  expect(selfConditions()).toEqual(["poisoned", "prone"]);
  expect(hasDmToken()).toBe(false);
  expect(conditionRollMode("check")).toEqual({ mode: -1, adv: [], dis: ["poisoned"], autoFail: "" });
  expect(conditionNote("attack")).toBe("Poisoned, prone: Disadvantage");

  open(["poisoned"], own(["invisible"]));
  expect(hasDmToken()).toBe(true);
  expect(conditionNote("check")).toBe("");
  expect(conditionNote("attack")).toBe("Unseen attacker: Advantage");

  app.char = null;
  expect([selfConditions(), hasDmToken(), conditionNote("attack")]).toEqual([[], false, ""]);
});

test("the player's choice and the conditions cancel each other", () => {
  open([], own(["poisoned"]));
  expect(rollModeWith(0, "check")).toEqual({ adv: false, dis: true, why: "poisoned" });
  expect(rollModeWith(-1, "check")).toEqual({ adv: false, dis: true, why: "poisoned" });
  expect(rollModeWith(1, "check")).toEqual({ adv: false, dis: false, why: "poisoned cancels it" });
  expect(rollModeWith(1, "save", "wis")).toEqual({ adv: true, dis: false, why: "" });
});

test("a save that fails by itself is told, not applied", () => {
  open([], own(["paralyzed", "restrained"]));
  expect(conditionNote("save", "dex")).toBe("Restrained: Disadvantage · Paralyzed: STR and DEX saves fail");
  expect(rollModeWith(0, "save", "str")).toEqual({ adv: false, dis: false, why: "" });
  app.char = { id: "Ayla", hp: { cur: 0 } };
  app.board.minis = [];
  expect(conditionNote("save", "str")).toBe("Unconscious: STR and DEX saves fail");
  expect([conditionNote("save", "wis"), conditionNote("check")]).toEqual(["", ""]);
});

test("Bless adds a d4 and Bane takes one away, by the token alone", async () => {
  const random = vi.spyOn(Math, "random").mockReturnValueOnce(0.9).mockReturnValueOnce(0.3);
  open([], own([], ["Bless", "Hex", "bane"]));
  expect(await markDie("Attack")).toBe(4 - 2);
  open([]);
  expect(await markDie()).toBe(0);
  random.mockRestore();
});
