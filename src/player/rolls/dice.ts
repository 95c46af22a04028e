// What is in the dice drawer. Each character has its own history and saved rolls, which never leave this device.
import { clamp } from "../../core/geo";
import { isPhysical, setPhysical } from "../../core/physdice";
import { char, el, onChar } from "../app/app";
import { button, hint, row } from "../app/parts";
import { clearRolls, keepRolls, rollStats } from "./dice/history";
import { resultArea, rollDice } from "./dice/result";
import { drawSaved, savedList, typedRow } from "./dice/saved";
import { onRoll, type RollHistoryEntry } from "./report";
import { type ModeChoice, ROLL_MODES } from "./rolls";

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
  physical = el("input");
  host.append(...dieRows(), ...typedRow(), savedList, resultArea, ...historyList(), foot(physical));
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
    numberField("number of dice", 1, 1, 20, (n) => {
      count = n;
    }),
    "mod",
    numberField("modifier", 0, -999, 999, (n) => {
      modifier = n;
    }),
  );

  const modes = el("div", "seg modes");
  modes.setAttribute("role", "group");
  const choose = (chosen: ModeChoice) => {
    mode = chosen;
    for (const [i, [value]] of ROLL_MODES.entries()) {
      modes.children[i]?.classList.toggle("active", value === chosen);
      modes.children[i]?.setAttribute("aria-pressed", `${value === chosen}`);
    }
  };
  modes.append(...ROLL_MODES.map(([value, , short]) => button(short, () => choose(value))));
  choose(0);
  return [keys, numbers, modes];
}

/** A field for a whole number, which it holds within its limits when the player leaves it. */
function numberField(name: string, start: number, min: number, max: number, take: (n: number) => void) {
  const field = el("input", "short");
  Object.assign(field, { type: "number", min, max, value: start, ariaLabel: name });
  field.addEventListener("click", () => field.select()); // not at the focus: Safari sets its caret after that
  field.addEventListener("change", () => {
    const n = clamp(Number.parseInt(field.value, 10) || start, min, max);
    field.value = `${n}`;
    take(n);
  });
  return field;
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

function foot(physical: HTMLInputElement): HTMLElement {
  physical.type = "checkbox";
  physical.addEventListener("change", () => {
    setPhysical(physical.checked);
    refresh(); // storage may have refused
  });
  const real = el("label", "check");
  real.title = "On: every roll asks you to type what your real dice show";
  real.append(physical, "Physical dice");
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
