// The line that says which round it is and whose turn.

import { isDead } from "../../../../character/record";
import { $, button, el } from "../../../../core/elements";
import { buzz } from "../../../../feel/feel";
import { rollInitiative } from "../../rolls/initiative";
import { board, char, storeCapabilities } from "../app";
import { derived, renewRules } from "../derived";
import { toast } from "../sheets";
import { isMyTurn, isSeated } from "./seat";

interface TurnLine {
  round: string;
  whose: string; // "" where the turn bar says it, and outside a fight
  isMine: boolean;
  asks: boolean; // the character has no place in the order yet
  key: string; // tells one turn from the next
}

/** What the line says about the board's fight. */
function turnLine(): TurnLine {
  const fight = board.combat?.active ? board.combat : null;
  const asks = !!fight && !!char?.id && !isSeated(fight) && !isDead(char);
  const rows = fight?.order ?? [];
  const at = Math.min(Math.max(0, fight?.turnIdx ?? 0), rows.length - 1);
  const now = rows[at];
  if (!fight || !now) return { round: "", whose: "", isMine: false, asks, key: "" };
  const next = rows.length > 1 ? rows[(at + 1) % rows.length] : undefined;
  const isMine = !fight.gap && isMyTurn(now); // while a hidden creature acts, the turn on show is over
  const isToldElsewhere = isSeated(fight) && storeCapabilities().board;
  const whose = isMine ? "YOUR TURN" : next && !fight.gap && isMyTurn(next) ? "You're up next" : "Waiting…";
  const round = fight.round || 1;
  return {
    round: `Round ${round}`,
    whose: isToldElsewhere ? "" : whose,
    isMine,
    asks,
    key: `${round}|${at}|${now.miniId || now.name}`,
  };
}

let lastKey = "";
let drawn = "";

/** Repaints whose turn it is, and buzzes when it becomes this character's. */
export function paintTurn(): void {
  const line = turnLine();
  if (line.isMine && line.key !== lastKey) buzz(200);
  lastKey = line.key;
  document.body.classList.toggle("in-fight", board.combat?.active === true);

  const strip = $("hdrTurn");
  const { round, whose, isMine, asks } = line;
  const signature = JSON.stringify([round, whose, isMine, asks]);
  if (!strip || signature === drawn) return;
  drawn = signature;
  const words = el("span", null, whose ? `${round} · ` : round);
  if (whose) words.append(el("b", null, whose));
  strip.replaceChildren(...(round ? [words] : []), ...(asks ? [initiativeButton()] : []));
  strip.classList.toggle("mine", isMine);
  strip.classList.toggle("hidden", !round && !asks);
}

function initiativeButton(): HTMLElement {
  const made = button("Roll initiative", () => void rollMine(), "rolls small");
  made.id = "hdrInitBtn";
  return made;
}

async function rollMine(): Promise<void> {
  const asking = char;
  if (!asking) return toast("open a character first");
  await renewRules();
  const s = char?.id === asking.id && derived();
  if (s) await rollInitiative(s);
}
