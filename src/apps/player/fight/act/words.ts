// What became of a request, in one line of the Fight tab.
import { riderHolds } from "../../../../combat/effects";
import { flatValue, type Option } from "../../../../combat/options";
import { distFt } from "../../../../combat/range";
import { ownDamageText, resultWords } from "../../../../combat/rules";
import { publicName } from "../../../../core/board/publicnames";
import type { ActResult, ActRoll, MessageOf } from "../../../../core/bus/types";
import { findById } from "../../../../core/read";
import { board } from "../../app/app";
import { ownToken } from "../../app/header/seat";
import type { ActRecord } from "../act";
import { sneakUsed } from "../actroll";

const nameOf = (id: string) => {
  const mini = findById(board.minis, id);
  return mini ? publicName(mini) : "a creature";
};

/** What the player's own state adds without dice to each of the damage rolls, such as a rage. */
function ownRiders(opt: Option | null, roll: ActRoll | undefined, results: readonly ActResult[]): number[] {
  const context = { mode: "", actor: ownToken() ?? null, target: null, targetPc: false, alt: null } as const;
  const isThrown = (id: string | undefined) => distFt(ownToken(), findById(board.minis, id)) > (opt?.range?.reach ?? 0);
  const added = (i: number) =>
    (opt?.riders ?? [])
      .filter(
        ({ when, melee }) =>
          when.startsWith("self:") && riderHolds(when, context) && !(melee && isThrown(results[i]?.target)),
      )
      .reduce((sum, { dice }) => sum + (flatValue(dice) ?? 0), 0);
  return roll?.dmg.map((_, i) => added(i)) ?? [];
}

/** The damage with what the DM's window counts besides: the own riders, and a Sneak Attack that qualified. */
function withOwnRiders(roll: ActRoll | undefined, added: readonly number[]): ActRoll | undefined {
  const sneaks = sneakUsed();
  const dmg = roll?.dmg.map((one, i) => ({
    ...one,
    total: one.total + (added[i] ?? 0) + (sneaks ? (one.rider?.total ?? 0) : 0),
  }));
  return roll && dmg && { ...roll, dmg };
}

/**
 * An accepted request with its answer. The player reads the own damage, never what a creature's defences left of it. What the
 * own state added is kept with the request from its first answer on: a rage that begins later changes no earlier hit.
 */
export function outcomeText(r: ActRecord, answer: MessageOf<"act:res">): string {
  const { name, msg, opt } = r;
  const { kind, results, note, undo } = answer;
  if (msg.t === "turn:end") return "End my turn - your turn ended.";
  if (kind === "move") return `Move - done.${undo === true ? " Undo move puts you back." : ""}`;
  if (kind === "undo-move") return "Undo move - you are back where you stood, with the feet.";
  if (note) return `${name} - ${note.slice(0, 80)}`;
  r.added ??= ownRiders(opt, msg.roll, results);
  const roll = withOwnRiders(msg.roll, r.added);
  const told = results.map(
    (one, i) => `${nameOf(one.target)}: ${resultWords(kind, one)}${ownDamageText(opt, roll, i, kind, one)}`,
  );
  return [name, told.join("; "), ending(answer, (opt?.dmg.length ?? 0) > 0)].filter(Boolean).join(" - ");
}

/** How far the DM is with it; "" where the results say all. */
function ending({ state, results, applied }: MessageOf<"act:res">, hurts: boolean): string {
  const isHit = results.some(({ hit }) => hit === true);
  if (state === "applied") return applied === false ? "the DM did not apply it" : isHit ? "the DM applied it" : "";
  return isHit && hurts ? "damage sent to the DM" : results.length ? "" : "done";
}
