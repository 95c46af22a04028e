import { expect, test } from "vitest";
import { reopenId } from "./reopen";

const row = (id: string, mine = true) => ({ id, mine });

test.each([
  [[row("Ayla")], "Ayla", false, "Ayla"],
  [[row("Ayla")], "Ayla", true, null],
  [[row("Ayla", false)], "Ayla", false, null],
  [[], "", false, null],
  [[null, "x", row("Rook")], "unnamed", false, "Rook"],
  [[row("Rook"), row("Vex")], "unnamed_2", false, null],
  [[row("unnamed_2", false), row("Rook")], "unnamed_2", false, null],
  [[row("Rook")], "unnamed_x", false, null],
  [undefined, "unnamed", false, null],
])("%j with %j reopens, chooser asked for: %s → %s", (list, want, chooser, id) => {
  expect(reopenId(list, want, chooser)).toBe(id);
});
