// How the Player speaks to the player: a one-line toast, and bottom sheets that stack. Also the answer to Back.
import { isRollLine } from "../../../core/dice/rolls";
import { $, button, el, row } from "../../../core/elements";
import { icon } from "../../../core/icons";
import { whenIdle } from "../../../core/idle";
import { byKeys, isDrawn, showFocus, wireFields } from "../../../core/keyboard";
import { cancelOpen } from "../../../core/physdice";
import { fill, noteControl } from "../../../core/repaint";
import { swapped } from "../../../core/taps";
import { motionOK } from "../../../feel/prefs";
import { isPlaying } from "../../../feel/tray";
import { isNative } from "../../../link/native/bridge";
import { bus } from "./app";

// ---------------------------------------------------------------- toast

/** "bad" for a refusal, "warn" for a warning; "ok" and none look alike. */
export type ToastKind = "ok" | "warn" | "bad";

/** A text longer than this that has an end of a sentence wraps over as many lines as it needs. */
const ONE_LINE = 48;

let taker: ((msg: string) => void) | null = null;
let toastTimer: ReturnType<typeof setTimeout> | undefined;

/** Shows a line of plain text in place of the one showing, for 50 ms a character, at least 1.8 s and at most 8 s. */
export function toast(msg: string, kind?: ToastKind): void {
  const strip = $("toast");
  if (!strip) return;
  const isTaken = !kind && taker !== null;
  const isProse = kind === "bad" || kind === "warn" || (msg.length > ONE_LINE && /[.!?;](\s|$)/.test(msg));
  strip.className = [
    "show",
    kind ?? "",
    isProse ? "prose" : "",
    isRollLine(msg) ? "" : "notice",
    isTaken ? "rc-dup" : "",
  ]
    .filter(Boolean)
    .join(" ");
  strip.textContent = msg;
  if (isTaken) taker?.(msg);
  restartToast();
}

/** Starts the showing toast's time again; nothing when none shows. */
export function restartToast(): void {
  const strip = $("toast");
  if (!strip?.classList.contains("show")) return;
  clearTimeout(toastTimer);
  const time = Math.min(8000, Math.max(1800, 50 * (strip.textContent?.length ?? 0)));
  toastTimer = setTimeout(() => {
    if (isPlaying())
      restartToast(); // nobody has seen it yet
    else strip.classList.remove("show");
  }, time);
}

/**
 * While a taker is set, toasts without a kind hand it their text and carry the class `rc-dup`, which keeps them out of sight
 * behind the roll card. The card sets itself for the rest of the task that showed it, and uncovers the toast when it hides.
 */
export function setToastTaker(take: ((msg: string) => void) | null): void {
  taker = take;
}

bus.onBridgeError((type, why) => {
  // After the running task, in which the roll shows a toast of its own.
  if (type === "roll:report") setTimeout(() => toast(`that roll did not reach the DM - ${why}`, "bad"));
});

// ---------------------------------------------------------------- the stack

interface Sheet {
  title: string | null;
  build: (body: HTMLElement) => void;
  onClose?: () => void;
  place?: ReturnType<typeof noteControl>; // where the keyboard was when another sheet covered this one
}

/** How long a closed sheet takes to slide out, ms. The style sheet's animation takes as long. */
const SLIDE_OUT = 230;

const stack: Sheet[] = []; // the top is the last
let shown: Sheet | null = null; // the one that the layer holds
let cameFrom: Element | null = null; // what had the focus before the first sheet opened
let place: ReturnType<typeof noteControl> = null; // the same for the keyboard, where the page is drawn anew meanwhile
let slideOut: ReturnType<typeof setTimeout> | undefined;

/**
 * Opens a sheet over any that is open. `build` fills the empty body and runs again each time the sheet comes back to
 * the top, so state that must last lives outside it; a failure shows in the body. `onClose` runs once, however it closes.
 */
export function sheet(title: string | null, build: (body: HTMLElement) => void, onClose?: () => void): void {
  const { activeElement } = document;
  const under = stack.at(-1);
  if (!under) cameFrom ??= activeElement === document.body ? null : activeElement;
  if (byKeys()) {
    const around = activeElement?.closest(".sheet-body, .pane");
    const noted = around ? noteControl(around) : null;
    if (under) under.place = noted;
    else place = noted;
  }
  stack.push({ title, build, onClose });
  followBack();
  drawTop();
}

/** Closes the top sheet and draws the one under it afresh. */
export function sheetBack(): void {
  leave(stack.splice(-1));
}

/** Closes every sheet and gives the focus back to where the first one was opened. */
export function closeSheet(): void {
  leave(stack.splice(0).reverse());
}

/** Whether any sheet is open. */
export function sheetOpen(): boolean {
  return stack.length > 0;
}

/** Lets go of sheets that have left the stack. One of them may open another sheet as it goes. */
function leave(closed: readonly Sheet[]): void {
  for (const { onClose } of closed) {
    try {
      onClose?.();
    } catch (failure) {
      console.error("[player] closing a sheet failed", failure);
    }
  }
  followBack();
  if (!stack.length) hide();
  else if (shown !== stack.at(-1)) drawTop();
}

/** What a sheet stands in. */
interface Frame {
  box: HTMLElement;
  body: HTMLElement;
  close: HTMLElement;
}

function frameOf(title: string | null, isOver: boolean): Frame {
  const close = button("", isOver ? sheetBack : closeSheet, "sheet-x");
  close.ariaLabel = isOver ? "Back" : "Close";
  close.append(icon(isOver ? "back" : "close"));

  const box = el("div", "sheet");
  box.setAttribute("role", "dialog");
  box.ariaModal = "true";
  box.append(close);
  if (title) {
    const heading = el("h2", null, title);
    heading.id = "sheetTitle";
    box.setAttribute("aria-labelledby", heading.id);
    box.append(heading);
  }
  const body = el("div", "sheet-body");
  box.append(body);
  wireFields(box);
  return { box, body, close };
}

function drawTop(): void {
  const host = $("sheetHost");
  const top = stack.at(-1);
  if (!host || !top) return;
  const isSwap = host.classList.contains("open");
  endSlideOut(host);
  swapped();
  shown = top;

  const isOver = stack.length > 1;
  const stands = !isOver && top.build === ahead?.build ? ahead.made : null;
  if (ahead) ahead.made = null;
  const { box, body, close } = stands ?? frameOf(top.title, isOver);
  box.classList.add(isSwap ? "sheet-swap" : "sheet-in");
  fill(host, [backdrop(isSwap), box]);
  host.className = "open"; // without the marks of the sheet before

  try {
    if (!stands) top.build(body);
  } catch (failure) {
    console.error("[player] sheet build failed", failure);
    const why = failure instanceof Error ? failure.message : failure;
    body.append(el("p", "hint", `This panel failed to render: ${why}`));
  }
  if (shown !== top) return; // it opened another one over itself
  box.scrollTop = 0;
  // A button before any field, so that a sheet does not throw up the phone's keyboard.
  const first = (what: string) => [...body.querySelectorAll<HTMLElement>(what)].find(isReachable);
  const kept = top.place?.(body).control;
  top.place = null;
  const start = kept ?? first('button, [role="button"][tabindex="0"]') ?? first("input, select, textarea") ?? close;
  start.focus({ preventScroll: true });
  if (kept) showFocus();
}

/** The one sheet that stands before it opens, once the page is at rest. */
let ahead: { title: string; build: Sheet["build"]; made: Frame | null } | null = null;

/** Has a sheet built and laid out before it opens, unseen: the tap then only shows it. It must follow by itself what it shows. */
export function keepAhead(title: string, build: Sheet["build"]): void {
  ahead = { title, build, made: null };
  buildAhead();
}

function buildAhead(): void {
  whenIdle(() => {
    const host = $("sheetHost");
    if (!host || host.hasChildNodes() || !ahead) return; // the sheet that is open now comes here as it closes
    const made = frameOf(ahead.title, false);
    host.append(made.box);
    host.className = "ahead";
    try {
      ahead.build(made.body);
      made.box.getBoundingClientRect(); // has the browser lay it out
      ahead.made = made;
    } catch (failure) {
      console.error("[player] sheet not built ahead", failure); // the next press builds it, and says so
    }
  }, 100);
}

/** A sheet that opens at the end of a tap must not be closed by the click that ends the same tap. */
function backdrop(isSwap: boolean): HTMLElement {
  const back = el("div", isSwap ? "sheet-back" : "sheet-back back-in");
  let isPressed = false;
  back.addEventListener("pointerdown", () => {
    isPressed = true;
  });
  back.addEventListener("click", () => {
    if (isPressed) closeSheet();
  });
  return back;
}

function endSlideOut(host: HTMLElement): void {
  clearTimeout(slideOut);
  host.classList.remove("closing");
  host.removeAttribute("aria-hidden");
}

function hide(): void {
  const host = $("sheetHost");
  if (host?.classList.contains("open")) {
    swapped();
    endSlideOut(host);
    host.className = "";
    if (motionOK()) {
      host.className = "closing";
      host.ariaHidden = "true";
      for (const part of host.querySelectorAll("[id]")) part.removeAttribute("id"); // nothing finds what has gone
      slideOut = setTimeout(() => {
        endSlideOut(host);
        host.replaceChildren();
        buildAhead();
      }, SLIDE_OUT);
    } else {
      host.replaceChildren();
      buildAhead();
    }
  }
  shown = null;
  if (cameFrom instanceof HTMLElement && cameFrom.isConnected) cameFrom.focus();
  else if (byKeys()) {
    const pane = document.querySelector("#panes > .active");
    const heir = pane && place?.(pane).control;
    (heir ?? document.querySelector<HTMLElement>("#tabs > .active"))?.focus();
  }
  cameFrom = null;
  place = null;
}

// ---------------------------------------------------------------- questions

/** A yes-or-no question. */
export interface ConfirmQuestion {
  title?: string; // "Are you sure?" when absent
  text?: string;
  yes?: string; // "Yes"
  no?: string; // "Cancel"
  danger?: boolean; // the yes answer destroys something
}

/** Asks over the open sheet, which is back before the answer's function runs. Closing it in any other way means no. */
export function confirmSheet(o: ConfirmQuestion, onYes: () => void, onNo?: () => void): void {
  let isAnswered = false;
  const answer = (cls: string, word: string, then?: () => void) =>
    button(
      word,
      () => {
        if (isAnswered) return;
        isAnswered = true;
        sheetBack();
        then?.();
      },
      cls,
    );
  sheet(
    o.title || "Are you sure?",
    (body) => {
      if (o.text) body.append(el("p", null, o.text));
      body.append(
        row(
          answer("", o.no || "Cancel", onNo),
          answer(o.danger ? "danger confirm-danger" : "primary wiz-next", o.yes || "Yes", onYes),
        ),
      );
    },
    () => {
      if (isAnswered) return;
      isAnswered = true;
      onNo?.();
    },
  );
}

// ---------------------------------------------------------------- Back in a browser

// While a sheet is open or something is aimed on the board, one entry of the page's history is theirs, so that Back closes them
// and not the page. It cannot be taken out again: after a sheet was closed by its own button, its entry stays and serves the
// next one.
const MARK = "jwSheet";

let isArmed = false;
let undertaking: (() => void) | null = null; // gives up what the player is about, where no sheet is open
let following: ReturnType<typeof setTimeout> | undefined;

/** Has Back give up what the player is about, such as aiming, before it leaves the page; null once that is over. */
export function backGivesUp(giveUp: (() => void) | null): void {
  undertaking = giveUp;
  followBack();
}

/** Brings the history in line once the tap has been answered: the page stands still while the browser writes it. */
function followBack(): void {
  clearTimeout(following);
  following = setTimeout(writeEntry);
}

function writeEntry(): void {
  clearTimeout(following);
  following = undefined;
  if (stack.length || undertaking) armBack();
  else disarmBack();
}

const entryMark = (): unknown => (history.state as Record<string, unknown> | null)?.[MARK];

function armBack(): void {
  if (isArmed || isNative() || globalThis.JW_NATIVE_BACK) return;
  try {
    if (entryMark()) history.replaceState({ [MARK]: "open" }, "");
    else history.pushState({ [MARK]: "open" }, "");
    isArmed = true;
  } catch {
    // A frame that may not write its history: Back stays the browser's, and the sheets have their own ways to close.
  }
}

function disarmBack(): void {
  if (!isArmed) return;
  isArmed = false;
  if (entryMark() === "open") history.replaceState({ [MARK]: "spent" }, "");
}

/** A dialog of the browser's own lies over every sheet, and may stay; false when none is open. */
function askDialog(): boolean {
  const dialog = document.querySelector<HTMLDialogElement>("dialog[open]");
  if (dialog?.dispatchEvent(new Event("cancel", { cancelable: true }))) dialog.close();
  return dialog !== null;
}

/** Closes the box for typed dice, which lies over all else, or a dialog; false when neither is open. */
const closeOver = () => cancelOpen() || askDialog();

addEventListener("popstate", () => {
  // Back may come before the history is in line, from an entry that was spent.
  if (!isArmed && following === undefined) return;
  isArmed = false;
  if (!stack.length && !undertaking) return;
  if (!closeOver()) (stack.length ? sheetBack : undertaking)?.();
  writeEntry(); // the next Back may follow at once
});

// ---------------------------------------------------------------- Back in the native shell

const backHandlers: (() => boolean)[] = [];

/** Registers what Back closes when nothing lies open over the page; `fn` answers whether it did. Newest first. */
export function onBack(fn: () => boolean): void {
  backHandlers.unshift(fn);
}

/** Back from the native shell, one step at a time; false when nothing was open. The page offers it as `__jwBack`. */
export function handleBack(): boolean {
  if (closeOver()) return true;
  if (stack.length) {
    sheetBack();
    return true;
  }
  if (undertaking) {
    undertaking();
    return true;
  }
  return backHandlers.some((fn) => {
    try {
      return fn() === true;
    } catch (failure) {
      console.error("[player] back handler failed", failure);
      return false;
    }
  });
}

globalThis.__jwBack = handleBack;

// ---------------------------------------------------------------- keys

const FOCUSABLE = 'button, input, select, textarea, a[href], summary, [tabindex="0"]';

/** Whether Tab can reach it: not disabled, and drawn. */
const isReachable = (one: HTMLElement): boolean => !one.matches(":disabled") && isDrawn(one);

document.addEventListener("keydown", (event) => {
  if (!stack.length || event.isComposing) return;
  if (event.key === "Escape") closeSheet();
  if (event.key !== "Tab") return;
  const stops = [...($("sheetHost")?.querySelectorAll<HTMLElement>(FOCUSABLE) ?? [])].filter(isReachable);
  if (!stops.length) return;
  const at = stops.indexOf(document.activeElement as HTMLElement);
  const isLeaving = at < 0 || at === (event.shiftKey ? 0 : stops.length - 1);
  if (!isLeaving) return; // the browser's own step
  event.preventDefault();
  stops.at(event.shiftKey ? -1 : 0)?.focus();
});
