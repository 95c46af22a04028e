// The open character's initiative, the same from every button that rolls it.
import type { RollResult } from "../../../core/dice/rolls";
import type { Sheet } from "../../../rules/types";
import { rollModeWith } from "./modes";
import { rollAndReport } from "./report";

/** Rolls and reports initiative, with the character's conditions and with the 2024 Remarkable Athlete. */
export function rollInitiative({ init, rollTraits }: Pick<Sheet, "init" | "rollTraits">): Promise<RollResult | null> {
  const mode = rollModeWith(0, "check");
  const isAthlete = rollTraits.remarkableOne;
  const why = isAthlete ? `Remarkable Athlete${mode.dis ? " cancels it" : ""}` : mode.why;
  return rollAndReport(`1d20${init < 0 ? "" : "+"}${init}`, "initiative", `Initiative${why && ` (${why})`}`, {
    adv: mode.adv || (isAthlete && !mode.dis),
    dis: mode.dis && !isAthlete,
  });
}
