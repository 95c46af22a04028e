import { expect, test } from "vitest";
import { defaultState } from "../src/core/board/empty";
import { publicActiveId, publicTurnStrip } from "../src/core/board/publicnames";
import { sanitizeState } from "../src/core/board/state";
import { visibleBoard } from "./sight";

test("a display with the players' key shows the same turn as one with the DM's", () => {
  const kinds = [{}, { hidden: true }, { defeated: true }, { skip: true }] as const;
  for (let n = 0; n < kinds.length ** 4; n++) {
    const rows = ["a", "b", "c", "d"].map((id, at) => ({ id, ...kinds[Math.floor(n / kinds.length ** at) % 4] }));
    const minis = rows.map(({ id, ...kind }) => ({ id, name: id, nameShown: true, cells: 1, gx: 1, gy: 1, ...kind }));
    const order = rows.map(({ id, ...kind }) => ({ miniId: id, name: id, init: 1, ...kind }));
    for (const [round, turnIdx] of [1, 2].flatMap((round) => order.map((_, turnIdx) => [round, turnIdx]))) {
      const combat = { active: true, round, turnIdx, order };
      const whole = sanitizeState({ ...defaultState(), minis, combat });
      const seen = sanitizeState(visibleBoard(whole, () => false));
      const shown = ({ combat, minis }: typeof whole) => [
        publicTurnStrip(combat, minis),
        publicActiveId(combat, minis),
      ];
      expect(shown(seen), JSON.stringify([round, turnIdx, rows])).toEqual(shown(whole));
    }
  }
});
