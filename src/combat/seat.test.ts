import { expect, test } from "vitest";
import type { BoardCombat, CombatRow, Mini } from "../core/board/types";
import { turnsUntil } from "./seat";

test("whoever waits for a turn counts those that will come, without the dead", () => {
  const order = ["Ana", "orc", "wolf", "Ben", "imp", "Cyn"].map(
    (miniId): CombatRow => ({ miniId, name: miniId, init: 1 }),
  );
  order[4]!.skip = true;
  const minis = [{ id: "orc", defeated: true }, { id: "wolf" }, { id: "Ben", ds: { s: 0, f: 3 } }] as Mini[];
  const until = (who: string, turnIdx: number) =>
    turnsUntil({ order, turnIdx } as BoardCombat, minis, ({ miniId }) => miniId === who);
  expect([until("Cyn", 0), until("Cyn", 2), until("wolf", 0), until("Ana", 0), until("Dov", 0)]).toEqual([
    2, 1, 1, 3, 0,
  ]);
  expect(turnsUntil({ order: order.slice(0, 1), turnIdx: 0 }, minis, () => true)).toBe(0);
});
