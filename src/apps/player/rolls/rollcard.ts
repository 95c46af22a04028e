// The card over the page that shows the last roll for six seconds. A press on it takes it away and does nothing else; one beside
// it does so too, and still does its own work.

import { mergeNote, type RollKind, type RollResult, rollLine, rollNote } from "../../../core/dice/rolls";
import { $, button, el } from "../../../core/elements";
import { byKeys } from "../../../core/keyboard";
import { naturalD20 } from "../../../feel/tray";
import { onChar } from "../app/app";
import { restartToast, setToastTaker } from "../app/sheets";

/** How long the card stays, ms. */
const STAYS = 6000;

/** What the card's buttons do; a missing one is not offered. */
export interface CardActions {
  again?: () => void; // the player rolled real dice after all
  lucky?: () => void; // the 1 is rolled again
}

let hiding: ReturnType<typeof setTimeout> | undefined;
let cameFrom: HTMLElement | null = null; // what had the focus before one of the card's buttons

/** Shows a roll in place of the last one. For the rest of the task it takes the toast's text as its own line. */
export function showRollCard(res: RollResult, kind: RollKind, label: string, actions: CardActions = {}): void {
  const card = $("rollCard");
  if (!card) return;
  const natural = kind === "attack" ? naturalD20(res) : null;
  isLeft = false;
  card.className = natural === 20 ? "crit" : natural === 1 ? "fumble" : "";
  const detail = el("span", "rc-detail", `${rollLine(res)} ${rollNote(res)}`.trim());
  const buttons = [
    actions.again && offer("✎ I rolled real dice", actions.again, "I rolled real dice - type what they show"),
    actions.lucky && offer("Lucky: roll the 1 again", actions.lucky),
  ].filter((made) => made !== undefined);
  card.hidden = false; // first, or screen readers miss the words
  const title = mergeNote(label, rollNote(res)) || kind || "roll";
  card.replaceChildren(el("b", "rc-total", res.total), el("span", "rc-label", title), detail);
  const acts = el("div", "rc-acts");
  acts.append(...buttons);
  if (buttons.length) card.append(acts);
  isFresh = byKeys();
  isKeyed = isFresh;
  hideLater();
  laidOut.observe(card);

  const head = `${label}: `;
  setToastTaker((msg) => {
    detail.textContent = label && msg.startsWith(head) ? msg.slice(head.length) : msg;
  });
  setTimeout(() => setToastTaker(null));
}

function offer(words: string, act: () => void, name = words): HTMLButtonElement {
  const made = button(words, () => {
    hide();
    act();
  });
  made.ariaLabel = name;
  made.addEventListener("focus", ({ relatedTarget }) => {
    if (relatedTarget instanceof HTMLElement && !$("rollCard")?.contains(relatedTarget)) cameFrom = relatedTarget;
  });
  return made;
}

const hasFocus = (card: HTMLElement | null) => card?.contains(document.activeElement) === true;

function hide(): void {
  isLeft = false;
  clearTimeout(hiding);
  const card = $("rollCard");
  if (hasFocus(card)) cameFrom?.focus({ preventScroll: true });
  if (card?.hidden === false) card.hidden = true; // a browser styles it anew whenever this is set, and every touch comes here
  $("toast")?.classList.replace("rc-dup", "uncovered"); // it has been hidden behind the card
}

/** Hides the card when its time is up, but never under the player's fingers on the keyboard. */
function hideLater(): void {
  clearTimeout(hiding);
  hiding = setTimeout(() => (hasFocus($("rollCard")) ? hideLater() : hide()), STAYS);
}

/** Starts the time of the card and of the toast again, which ran unseen while the dice flew. */
export function restartAfterThrow(): void {
  if ($("rollCard")?.hidden === false) hideLater();
  restartToast();
}

// ---------------------------------------------------------------- what was pressed

let pressed: Element | null = null; // the control that made the roll
let isLeft = false; // the card shows a roll from before the press

/** A click comes right after the finger has left; ms. */
const CLICKED = 50;

/** Scrolls the row that was pressed out from under the card: the next tap there is meant for it. */
function keepPressedInSight(card: HTMLElement): void {
  const row = pressed?.closest(".weapon, .line, .tile, .skill, .entry, .row") ?? pressed;
  const scroller = pressed?.closest(".pane, .sheet-body");
  if (card.hidden || !row?.isConnected || !scroller) return;
  const over = row.getBoundingClientRect().bottom - card.offsetTop; // where it will be once it has risen
  if (over > 0) scroller.scrollBy({ top: over + 8 });
}

/** Runs in the card's first frame, where places are known: asked for at any other time, the browser lays the page out once more. */
const laidOut = new ResizeObserver(([card]) => {
  laidOut.disconnect();
  keepPressedInSight(card!.target as HTMLElement);
});

// Before the pressed control acts, which may make the next roll.
document.addEventListener(
  "pointerdown",
  ({ target }) => {
    if (!(target instanceof Element) || target.closest("#rollCard, #diceTray")) return;
    pressed = target.closest("button, [role=button], summary");
    if (pressed) isLeft = $("rollCard")?.hidden === false;
    else hide();
  },
  { capture: true },
);
// What was pressed may make the next roll, which takes the last one's place: a card less to take away and bring back.
for (const lifted of ["pointerup", "pointercancel"] as const)
  document.addEventListener(lifted, () => isLeft && setTimeout(() => isLeft && hide(), CLICKED));
// The next character has nothing to do with the last one's roll.
onChar((_, why) => {
  if (why === "edit" || $("rollCard")?.hidden !== false) return;
  hide();
  $("toast")?.classList.remove("show");
});
// Not as the finger comes down: what lies beneath would get the click.
document.addEventListener("click", ({ target }) => {
  if (target instanceof Element && target.closest("#rollCard") && !target.closest("button")) hide();
});

// ---------------------------------------------------------------- by keyboard

let isKeyed = false; // the card's roll was made by keyboard
let isFresh = false; // and no Tab was pressed since

/**
 * The first Tab after a roll leads to the card's buttons, which stand at the page's end, and the next one back to where the roll
 * was made. Escape takes the card away, and only then a sheet below it.
 */
function onKey(event: KeyboardEvent): void {
  const box = $("rollCard");
  if (event.isComposing || box?.hidden !== false || document.querySelector(".pd-root")) return;
  const offered = [...box.querySelectorAll("button")];
  const at = offered.indexOf(document.activeElement as HTMLButtonElement);
  const goTo = (stop: HTMLElement | null) => {
    event.preventDefault();
    event.stopImmediatePropagation(); // a sheet would take the focus back
    stop?.focus({ preventScroll: true });
  };
  if (event.key === "Escape") {
    if (at >= 0) goTo(cameFrom);
    else if (isKeyed) goTo(null);
    hide();
  }
  if (event.key !== "Tab") return;
  const isEntering = isFresh && !event.shiftKey && offered.length > 0;
  isFresh = false;
  if (at < 0 && !isEntering) return;
  const next = offered[event.shiftKey ? at - 1 : at + 1];
  if (next || event.shiftKey) goTo(next ?? cameFrom);
  else cameFrom?.focus({ preventScroll: true }); // and the key goes on from there
}

document.addEventListener("keydown", onKey, { capture: true });
