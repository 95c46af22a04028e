// The bar under the header while a fight runs: what is left of the character's turn, or how far off it is.

import { type DownState, downBarText, downOf } from "../../../combat/down";
import { feetLeft, turnFor } from "../../../combat/rules";
import { currentRow, isCharacterRow, myTurn, turnsUntil } from "../../../combat/seat";
import { turnKey } from "../../../combat/sneak";
import { publicName } from "../../../core/board/publicnames";
import type { BoardCombat } from "../../../core/board/types";
import { button } from "../../../core/elements";
import { findById } from "../../../core/read";
import { board, char, onBoard, onChar, storeCapabilities } from "../app/app";
import { isMyTurn, isSeated, ownToken } from "../app/header/seat";

/** What the bar is mounted with. */
export interface TurnBarOptions {
  host: HTMLElement | null; // takes the bar's buttons; without it the bar does nothing
  tab: HTMLElement | null; // the Fight tab's button, shown and hidden with the bar
  open: (slot: string) => void; // opens the Fight tab, on one part of the turn unless `slot` is ""
  onPaint?: () => void; // the bar may have changed its height
}

const READY = "●";
const USED = "○";

const dot = (isReady: boolean) => (isReady ? READY : USED);
const word = (isReady: boolean) => (isReady ? "ready" : "used");

/** What the bar says, and the same to be read aloud. */
interface Words {
  text: string;
  aria: string;
  isOwn: boolean; // the turn is the character's, or that of a creature it summoned
}

/** The running fight, if this character has a place in it. */
function ownFight(): BoardCombat | null {
  const { combat } = board;
  return char?.id && combat?.active && isSeated(combat) && storeCapabilities().board ? combat : null;
}

function wordsOf(combat: BoardCombat, down: DownState | null): Words {
  const mine = myTurn(combat, char);
  const lying = downBarText(down, mine);
  const row = currentRow(combat);
  const isSummons = !mine && !combat.gap && !!row && isMyTurn(row);
  const isOwn = mine || isSummons;
  if (lying) return { ...lying, isOwn };
  if (mine) return { ...turnWords(combat), isOwn };
  if (isSummons) {
    const name = findById(board.minis, row.miniId)?.name || "your summon";
    return { text: `YOUR TURN · ${name}`, aria: `Your turn: ${name}`, isOwn };
  }
  const text = stepsTo(combat) === 1 && !combat.gap ? "You're up next" : waitText(combat);
  return { text, aria: text === "You're up next" ? "You are up next" : text, isOwn };
}

function turnWords(combat: BoardCombat): Pick<Words, "text" | "aria"> {
  const turn = turnFor(combat, char);
  const hasAction = !turn || turn.action + turn.attacks > 0;
  const hasBonus = !turn || turn.bonus > 0;
  const feet = turn && feetLeft(turn);
  const far = feet === null ? "movement not known yet" : `${feet} feet of movement left`;
  return {
    text: `YOUR TURN · Action ${dot(hasAction)} Bonus ${dot(hasBonus)} Move ${feet === null ? "…" : `${feet} ft`}`,
    aria: `Your turn: action ${word(hasAction)}, bonus action ${word(hasBonus)}, ${far}`,
  };
}

/** Turns until one of the character's. */
const stepsTo = (combat: BoardCombat) => turnsUntil(combat, board.minis, isMyTurn);

/** Whose turn it is, as far as the players may know, and how many turns are still to come. */
function waitText(combat: BoardCombat): string {
  const mini = combat.gap ? null : findById(board.minis, currentRow(combat)?.miniId);
  const name = mini?.name ? publicName(mini).trim() : "";
  const short = mini?.id.startsWith("pc:") ? name.split(/\s+/)[0] : name;
  const head = short ? `${short}’s turn` : "Waiting…";
  const steps = stepsTo(combat);
  return steps > 1 ? `${head} · you\u00a0in\u00a0${steps}` : head;
}

/** Mounts the bar. It also opens the Fight tab once whenever a turn of the character begins. */
export function initTurnBar({ host, tab, open, onPaint }: TurnBarOptions): { paint: () => void } {
  if (!host) return { paint: () => {} };
  // With the tab open already, it leads to what the bar speaks of last: how far the character can go.
  const main = button("", () => open(tab?.classList.contains("active") && myTurn(board.combat, char) ? "move" : ""));
  const reaction = button("", () => open("reaction"));
  host.append(main, reaction);
  let drawn = "";
  let lastOwn = "";

  const show = (words: Words | null, reacted: boolean, isDown: boolean) => {
    host.hidden = !words;
    if (tab) tab.hidden = !words;
    if (words) {
      host.classList.toggle("mine", words.isOwn);
      main.textContent = words.text;
      main.ariaLabel = `${words.aria} - open the Combat tab`;
      reaction.textContent = `Reaction ${dot(!reacted)}`;
      reaction.ariaLabel = `Reaction ${word(!reacted)} - open your reactions`;
      reaction.hidden = isDown;
    }
    onPaint?.();
  };

  const paint = () => {
    const combat = ownFight();
    const down = combat && downOf(char);
    const words = combat && wordsOf(combat, down);
    const reacted = ownToken()?.react === true;
    const now = words ? JSON.stringify([words, reacted]) : "";
    if (now !== drawn) {
      drawn = now;
      show(words, reacted, down !== null);
    }
    const own = combat && isCharacterRow(currentRow(combat), char) && !combat.gap ? turnKey(combat) : "";
    const isNew = own !== "" && own !== lastOwn;
    lastOwn = own;
    if (isNew) open("");
  };
  onBoard(paint);
  onChar(paint);
  paint();
  return { paint };
}
