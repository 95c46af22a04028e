// What became of an act, for its player: what no verdict on each target says.
import { publicName } from "../../../core/board/publicnames";
import { counted } from "../../../core/words";
import type { Act, ActTarget, Scene } from "../types";
import { miniOf } from "./outcome";

/** A phone shows no more of a note. */
const NOTE_MAX = 80;

/** With what an attack missed, who was healed by how much, whom a spell overcame; "" where the verdicts say it all. */
export function outcomeInWords({ opt, targets, dmg }: Act, scene: Scene): string {
  const seen = targets.filter(({ id, out, done }) => !out && done && !miniOf(scene, id)?.hidden);
  const names = (some: readonly ActTarget[]) => some.map(({ id }) => publicName(miniOf(scene, id))).join(", ");
  if (!seen.length) return "";
  if (opt.kind === "attack") {
    const isMiss = seen.length === targets.length && seen.every(({ hit, d20 }) => hit === false && d20);
    return isMiss && !opt.graze
      ? fitting(seen.map((one) => `${names([one])}: Miss with ${one.d20?.total}`).join("; "), "")
      : "";
  }
  if (opt.kind === "heal") {
    const [n = 0, ...others] = new Set(seen.map((one) => (one.dmg ?? dmg)?.total ?? 0));
    const amount = opt.healsAll ? "all hit points" : counted(n, "hit point");
    if (others.length) return "";
    if (seen.length === 1) return fitting(`${names(seen)} regains ${amount}`, amount);
    return fitting(`${names(seen)}: ${amount} each`, `${amount} each`);
  }
  const [cond] = opt.onFail?.conds ?? [];
  if (!opt.overcomes || !cond) return "";
  const [down, up] = [seen.filter(({ hit }) => hit), seen.filter(({ hit }) => !hit)];
  const parts = [down.length && `${names(down)}: ${cond}`, up.length && `${names(up)}: not affected`];
  return fitting(parts.filter(Boolean).join("; "), `${down.length} of ${seen.length} ${cond}`);
}

const fitting = (words: string, shorter: string) => (words.length > NOTE_MAX ? shorter : words);
