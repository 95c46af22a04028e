// What is in the dice drawer. Each character has its own history and saved rolls, which never leave this device.
import type { ModeChoice } from "../../../core/dice/rolls";
import { button, el, hint, row } from "../../../core/elements";
import { check, numberField } from "../../../core/fields";
import { isPhysical, setPhysical } from "../../../core/physdice";
import { char, onChar } from "../app/app";
import { clearRolls, keepRolls, rollStats } from "./dice/history";
import { resultArea, rollDice } from "./dice/result";
import { drawSaved, savedList, typedRow } from "./dice/saved";
import { modeRow } from "./moderow";
import { onRoll, type RollHistoryEntry } from "./report";

export { exprWith } from "./dice/typed";

/** One saved roll. At most 24 are kept under "jwp_macros_" and the character's id, oldest first. */
export interface SavedRoll {
  name: string; // at most 32 characters, unique in any letter case
  expr: string; // as typed, at most 64 characters
}

/** The switch for real dice, once the drawer is filled. */
let physical: HTMLInputElement | null = null;

/** Fills the drawer, once a page; later calls do nothing. */
export function init(host: HTMLElement): void {
  if (physical) return;
  host.append(...dieRows(), ...typedRow(), savedList, resultArea, ...historyList(), foot());
  refresh();
  openHistory();
  drawSaved();
  const follow = () => {
    if ((char?.id ?? null) === owner) return;
    openHistory();
    drawSaved();
  };
  onRoll(() => {
    follow(); // a new character gets its lasting id without a word
    rolls = keepRolls(owner, rolls);
    drawHistory();
  });
  onChar(follow);
}

/** Shows what another screen may have changed: each time the drawer opens. */
export function refresh(): void {
  if (physical) physical.checked = isPhysical();
}

// ---------------------------------------------------------------- one kind of die

const DICE = [4, 6, 8, 10, 12, 20, 100];

/** The buttons for dice of one kind, and what the next press rolls: how many, with what added, in which mode. */
function dieRows(): HTMLElement[] {
  let count = 1;
  let modifier = 0;
  let mode: ModeChoice = 0;

  const keys = el("div", "dice-keys");
  for (const sides of DICE) {
    const key = button(`d${sides}`, () => void rollDice(count, sides, modifier, mode), "rolls num");
    key.dataset.die = `${sides}`;
    keys.append(key);
  }

  const numbers = row(
    "×",
    numberField(
      "number of dice",
      1,
      (n) => {
        count = n;
      },
      { class: "short", min: 1, max: 20 },
    ),
    "mod",
    numberField(
      "modifier",
      0,
      (n) => {
        modifier = n;
      },
      { class: "short", min: -999, max: 999 },
    ),
  );

  const modes = modeRow("short", mode, (chosen) => {
    mode = chosen;
  });
  return [keys, numbers, modes];
}

// ---------------------------------------------------------------- history

/** Rolls listed until all are asked for. */
const SHOWN = 8;

let owner: string | null = null; // whose rolls are listed
let rolls: RollHistoryEntry[] = []; // newest first
let showsAll = false;

const stats = hint("");
const log = el("ol", "dice-log");
const more = button(
  "",
  () => {
    showsAll = !showsAll;
    drawHistory();
  },
  "quiet",
);

function historyList(): HTMLElement[] {
  return [stats, log, more];
}

function openHistory(): void {
  owner = char?.id ?? null;
  rolls = keepRolls(owner);
  showsAll = false;
  drawHistory();
}

function drawHistory(): void {
  stats.textContent = rollStats(rolls);
  stats.hidden = !rolls.length;
  const listed = (showsAll ? rolls : rolls.slice(0, SHOWN)).map(({ who, what, total }) => {
    const item = el("li");
    const words = el("span");
    words.append(el("span", "who", who), ` ${what}`);
    item.append(words, el("b", null, total));
    return item;
  });
  log.replaceChildren(...(listed.length ? listed : [el("li", "hint", "no rolls yet")]));
  more.hidden = rolls.length <= SHOWN;
  more.textContent = showsAll ? "Show recent only" : `Show all ${rolls.length} rolls`;
}

function foot(): HTMLElement {
  const real = check("Physical dice", isPhysical(), (isOn) => {
    setPhysical(isOn);
    refresh(); // storage may have refused
  });
  real.title = "On: every roll asks you to type what your real dice show";
  physical = real.control as HTMLInputElement;
  const clear = button(
    "Clear history",
    () => {
      clearRolls(owner);
      openHistory();
    },
    "quiet",
  );
  const made = row(real, clear);
  made.classList.add("spread");
  return made;
}
