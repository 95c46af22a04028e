// Moving on the map in the character's turn, from the Fight tab or by a tap on its own token.
import { char } from "../../app/app";
import { sendMove, undoChoice } from "../act";
import { startMove } from "../aim";
import { optionsOf } from "./options";
import { dashChoice, fightNow, moveRefusal } from "./rows";

/** Shows where the character can go. */
export const walkOnMap = (): boolean =>
  startMove({ send: sendMove, dash: () => (char ? dashChoice(char) : null), undo: undoChoice });

/** The same, where the character can move now; false when it cannot. */
export function walkIfAble(): boolean {
  if (!char || moveRefusal(fightNow(char))) return false;
  void optionsOf(char); // the bar offers Dash as soon as they are there
  return walkOnMap();
}
