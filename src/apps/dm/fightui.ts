// The Fight tab: the order of battle, the turn, and on a wide screen the creature beside it.
import { button, el, h } from "../../core/elements";
import { type Drawn, fill, keepDrawn } from "../../core/repaint";
import { counted } from "../../core/words";
import { confirmSheet, shell, WIDE, wide } from "../shared/shell";
import { monsters } from "./data";
import { current, isBeginning, next, prev, sort, start } from "./fight";
import { amount } from "./fightactions";
import { addParty, commit, desk } from "./fightdesk";
import { addMonsters, encounterMenu, initiativeMenu, moreMenu, takeBack } from "./fightui/menus";
import { rowsOf } from "./fightui/rows";
import { drawSide, turnSide } from "./fightui/side";
import { S } from "./store";
import type { FightRecord } from "./types";
import { empty } from "./ui";

// Both columns scroll on their own, so they stay where they are and only their content is drawn again.
const list = el("div", "dm-list");
const side = h("aside", { class: "dm-side", "aria-label": "Selected creature" });
const notes = h("div", { class: "dm-notes", "aria-live": "polite" });
const rows = h("ol", { class: "dm-order", "aria-label": "Order of battle" });

globalThis.matchMedia?.(WIDE).addEventListener("change", () => shell()?.rerender("fight"));

// What is given again costs nothing, keeps the focus, and is not read out once more.
const keepNotes = keepDrawn<HTMLElement[]>();
const keepBars = keepDrawn<HTMLElement[]>();
const keepFoot = keepDrawn<HTMLElement>();

let isOpened = false;

/** The bestiary is large: a fight that goes on after a pause has it before the first stat block is asked for. */
function openBook({ combatants }: FightRecord): void {
  if (isOpened || !combatants.some(({ kind }) => kind === "monster")) return;
  isOpened = true;
  void monsters();
}

/** What stands in the tab. */
export function draw(): Drawn {
  const f = S.fight;
  if (!f?.combatants.length) {
    fill(list, [nobody()]);
    return [list];
  }
  openBook(f);
  inPlace(list, () => {
    fill(
      notes,
      keepNotes([desk.notes], () => desk.notes.map(noteOf)),
    );
    fill(rows, rowsOf(f));
    fill(list, [statusOf(f), notes, ...barsOf(f), rows, footOf(f)]);
  });
  if (!wide()) return [list];
  inPlace(side, () => fill(side, drawSide(f)));
  turnSide(side, f);
  return [list, side];
}

/** Changes a column. As the control with the focus goes, a browser lays the column out half empty, which moves it up. */
function inPlace(column: HTMLElement, change: () => void): void {
  const held = document.activeElement;
  const top = column.contains(held) ? column.scrollTop : 0;
  change();
  if (top && !held?.isConnected) column.scrollTop = top;
}

const barsOf = ({ running }: FightRecord) =>
  keepBars([running, desk.sel, desk.orderMode], () => [
    ...(running ? [] : [setupBar()]),
    ...(desk.sel ? [selectBar(desk.sel)] : []),
    ...(desk.orderMode ? [orderBar()] : []),
  ]);

const footOf = (f: FightRecord) =>
  keepFoot([f, f.running, !f.undo.length, isBeginning(f)], () => (f.running ? turnBar(f) : startBar(f)));

function nobody(): HTMLElement {
  return empty(
    "No fight yet.",
    "Add the party in one tap, then monsters from the SRD bestiary or a saved encounter. Roll initiative, start the fight, and this screen keeps the turn, the hit points and the conditions.",
    button("Add the party", addParty, "primary"),
    button("Add monsters", addMonsters),
    button("Run a saved encounter", encounterMenu),
  );
}

// ---------------------------------------------------------------- what is told

function statusOf(f: FightRecord): HTMLElement {
  const acting = current(f);
  if (acting) {
    const { name } = acting;
    return h("p", { class: "dm-now" }, [
      el("span", "num", `Round ${f.round}`),
      el("b", null, `${name}${name.endsWith("s") ? "'" : "'s"} turn`),
    ]);
  }
  const missing = unrolled(f).length;
  const who = missing ? `${counted(missing, "creature")} without initiative` : "Everyone has initiative";
  return h("p", { class: "dm-now" }, [el("span", null, "Setting up"), el("b", null, who)]);
}

const noteOf = (sentence: string) => el("p", sentence.includes("Constitution save") ? "told warn" : "told", sentence);

const unrolled = ({ combatants }: FightRecord) => combatants.filter(({ init }) => init === null);

// ---------------------------------------------------------------- bars

const setupBar = () =>
  h("div", { class: "dm-mode" }, [
    button("Add the party", addParty, "small"),
    button("Add monsters", addMonsters, "small"),
    button("From an encounter", encounterMenu, "small"),
    button("Roll initiative", initiativeMenu, "small"),
  ]);

function selectBar(picked: readonly string[]): HTMLElement {
  const act = (label: string, kind: "damage" | "heal" | "temp") => {
    const made = button(label, () => amount(kind, [...picked]), "small");
    made.disabled = !picked.length;
    return made;
  };
  const done = () => {
    desk.sel = null;
    shell()?.rerender("fight");
  };
  const count = picked.length ? `${counted(picked.length, "creature")} selected` : "Tap the creatures to pick them.";
  return h("div", { class: "dm-mode dm-hold" }, [
    el("p", null, count),
    act("Damage", "damage"),
    act("Heal", "heal"),
    act("Temp HP", "temp"),
    button("Done", done, "small"),
  ]);
}

function orderBar(): HTMLElement {
  const byInitiative = () => {
    if (S.fight) sort(S.fight);
    commit("Sorted by initiative.");
  };
  const done = () => {
    desk.orderMode = false;
    shell()?.rerender("fight");
  };
  return h("div", { class: "dm-mode dm-hold" }, [
    el("p", null, "Move rows with the arrows."),
    button("Sort by initiative", byInitiative, "small"),
    button("Done", done, "primary small"),
  ]);
}

function lower(f: FightRecord, before: HTMLElement | null, onward: HTMLElement): HTMLElement {
  const undone = button("Undo", takeBack);
  undone.disabled = !f.undo.length;
  return h("div", { class: "dm-bar" }, [before, undone, button("More", moreMenu), onward]);
}

/** Draws a change of turns with the row whose turn it is in sight, and what is told above the list too where both fit. */
function commitTurn(told: string | readonly string[]): void {
  commit(told);
  requestAnimationFrame(() => {
    list.scrollTop = 0;
    rows.querySelector(".jw-here")?.scrollIntoView({ block: "nearest" });
  });
}

function turnBar(f: FightRecord): HTMLElement {
  const back = () => {
    if (prev(f)) commitTurn(`Back to ${current(f)?.name}.`);
  };
  const onward = () => {
    const told = next(f);
    desk.focusId = null; // the second column follows the turn again
    commitTurn(told);
  };
  const previous = button("Previous", back);
  previous.disabled = isBeginning(f);
  return lower(f, previous, button("Next turn", onward, "primary"));
}

function startBar(f: FightRecord): HTMLElement {
  const begin = async () => {
    const missing = unrolled(f);
    if (missing.length && !(await startAnyway(missing.map(({ name }) => name)))) return;
    if (S.fight === f) commitTurn(start(f));
  };
  return lower(
    f,
    null,
    button("Start the fight", () => void begin(), "primary"),
  );
}

const startAnyway = (names: readonly string[]) =>
  confirmSheet(
    "Start without initiative?",
    `${counted(names.length, "creature")} (${names.join(", ")}) ${names.length === 1 ? "has" : "have"} no initiative yet and will go last. Roll for the monsters first, or enter the heroes' rolls.`,
    { yes: "Start anyway" },
  );
