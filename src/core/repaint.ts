// The one way to draw something again while it is in use. Several requests in one task make one paint, and it comes with the
// frame of the tap that asked. What the user is at survives: the focus, what is being typed and its caret, the place in the
// list, opened entries, and a press that has not become a click yet.
import { card, el, hint } from "./elements";
import { showFocus } from "./keyboard";

/** What is drawn, top to bottom. An element that is given again stays where it is, and costs nothing. */
export type Drawn = readonly (HTMLElement | string)[];

/** Asks for a repaint, after a change of what it shows. */
export type Repaint = () => void;

/**
 * Draws what is inside an element: now, and after every call of the function that it answers. A failure shows in the element's
 * place.
 */
export function painted(host: HTMLElement, draw: () => Drawn, when: When = {}): Repaint {
  const paint = () => {
    const carryOn = noteUse(host);
    let content: Drawn;
    try {
      content = draw();
    } catch (failure) {
      console.error("[paint] not drawn", failure);
      content = [hint(`This panel failed to render: ${failure instanceof Error ? failure.message : failure}`)];
    }
    replacing(() => fill(host, content));
    carryOn?.();
  };
  paint();
  return soon(paint, { host, ...when });
}

/** Changes what is inside an element, now, and lets the user go on as if nothing had been replaced. */
export function undisturbed(host: HTMLElement, change: () => void): void {
  const carryOn = noteUse(host);
  replacing(change);
  carryOn?.();
}

/** Makes this the content of an element. What stands there already is not even touched. */
export function fill(host: HTMLElement, content: Drawn): void {
  const given = new Set<unknown>(content);
  for (const old of [...host.childNodes]) if (!given.has(old)) old.remove();
  for (const [i, one] of content.entries()) {
    const there = host.childNodes[i];
    if (there !== one) host.insertBefore(typeof one === "string" ? document.createTextNode(one) : one, there ?? null);
  }
}

/** A card that stays on the page while rows in it come and go; it is given its content at each paint. */
export function keepCard(heading: string): (...content: Drawn) => HTMLElement {
  const made = keepDrawn<HTMLElement>();
  return (...content) => {
    const kept = made([], () => card(heading));
    fill(kept, [kept.firstElementChild as HTMLElement, ...content]);
    return kept;
  };
}

/** Cards that stand below each other where a tab has room for columns. It stays on the page while they come and go. */
export function keepColumn(): (...content: Drawn) => HTMLElement {
  const kept = keepDrawn<HTMLElement>();
  return (...content) => {
    const column = kept([], () => el("div", "column"));
    fill(column, content);
    return column;
  };
}

/**
 * Gives what it drew last again, as long as that would be drawn `from` the same values: a row that is given again costs nothing.
 * A derived sheet is the same one until something changes that the rules read.
 */
export function keepDrawn<Kept>(): (from: readonly unknown[], draw: () => Kept) => Kept {
  let last: { from: readonly unknown[]; drawn: Kept } | null = null;
  return (from, draw) => {
    const isSame = last?.from.length === from.length && last.from.every((one, i) => one === from[i]);
    if (!last || !isSame) last = { from, drawn: draw() };
    return last.drawn;
  };
}

// ---------------------------------------------------------------- one paint a task

/** What a repaint waits for. */
export interface When {
  waitsFor?: string; // a field of this selector there, until it is left
  isLater?: () => boolean; // whether something else is to be seen first, as a sheet over it: it follows a frame later
}

/** What is drawn, if that can be in use. */
interface Place extends When {
  host?: HTMLElement;
}

const asked = new Map<() => void, Place>();
let isDue = false;
let isNextFrame = false; // what was to be seen first is

/** Answers a function that has `paint` run at the end of the task, once, however often it is called until then. */
export function soon(paint: () => void, place: Place = {}): Repaint {
  return () => {
    asked.set(paint, place);
    paintDue();
  };
}

function paintDue(): void {
  if (isDue || !asked.size) return;
  isDue = true;
  queueMicrotask(() => {
    isDue = false;
    const isTurn = ({ isLater }: Place) => isNextFrame || !isLater?.();
    const ready = [...asked].filter(([, place]) => isTurn(place) && !isInUse(place));
    if ([...asked.values()].some((place) => !isTurn(place))) afterFrame();
    isNextFrame = false;
    // Those that note the user's place first: the browser would lay the page out for them once more after any change.
    ready.sort(([, a], [, b]) => Number(!a.host) - Number(!b.host));
    for (const [paint] of ready) asked.delete(paint);
    for (const [paint] of ready) {
      try {
        paint();
      } catch (failure) {
        console.error("[paint] failed", failure);
      }
    }
  });
}

let isFrameDue = false;

function afterFrame(): void {
  if (isFrameDue) return;
  isFrameDue = true;
  requestAnimationFrame(() =>
    setTimeout(() => {
      isFrameDue = false;
      isNextFrame = true;
      paintDue();
    }),
  );
}

// ---------------------------------------------------------------- what is in use

/** How long a browser takes what is typed in a list for the beginning of one word. */
const ONE_WORD = 1000; // ms

/** A browser sends the click some time after the finger has gone. */
const CLICK_WITHIN = 80; // ms

let pressed: Element | null = null; // until the press has become a click, or has not
let letting: ReturnType<typeof setTimeout> | undefined;
let isComposing = false; // a letter that takes several keys
let isTabbing = false; // until the Tab key has moved the focus, which comes after the change of the field that is left
let tabbed: ReturnType<typeof setTimeout> | undefined;
let choosing: Element | null = null; // a list in which the next key may go on with what was typed: 1, then 10
let chosen: ReturnType<typeof setTimeout> | undefined;
let typing: Element | null = null; // a field whose text its listeners have not been told yet
let carried: Element | null = null; // one that got such a text from its forerunner, so that the browser will not tell them

function isInUse({ host, waitsFor }: Place): boolean {
  if (!host) return false;
  const { activeElement } = document;
  if (pressed && host.contains(pressed)) return true; // its click would find another button
  if (isTabbing) return true; // the next field must be there
  if (choosing && choosing === activeElement && host.contains(choosing)) return true;
  return host.contains(activeElement) && (isComposing || (!!waitsFor && activeElement?.matches(waitsFor) === true));
}

function letGo(after: number): void {
  clearTimeout(letting);
  letting = setTimeout(() => {
    pressed = null;
    paintDue();
  }, after);
}

let isReplacing = false;

/** Changes what is on the page. A browser tells of a field's half-typed text as it takes the field away, which nobody must hear. */
function replacing(change: () => void): void {
  isReplacing = true;
  try {
    change();
  } finally {
    isReplacing = false;
  }
}

/** Hears of an event before anything on the page does. */
function hear<Name extends keyof WindowEventMap>(name: Name, listener: (event: WindowEventMap[Name]) => void): void {
  globalThis.window?.addEventListener(name, listener, { capture: true, passive: true });
}

hear("pointerdown", ({ target }) => {
  clearTimeout(letting);
  pressed = target instanceof Element ? target : null;
});
hear("pointerup", () => letGo(CLICK_WITHIN));
hear("pointercancel", () => letGo(CLICK_WITHIN));
hear("click", () => {
  pressed = null; // what this click changes is drawn in its own frame
  letGo(0);
});
hear("keydown", ({ key, target }) => {
  if (key.length === 1 && target instanceof HTMLSelectElement) {
    clearTimeout(chosen);
    choosing = target;
    chosen = setTimeout(() => {
      choosing = null;
      paintDue();
    }, ONE_WORD);
  }
  if (key !== "Tab") return;
  clearTimeout(tabbed);
  isTabbing = true;
  tabbed = setTimeout(() => {
    isTabbing = false;
    paintDue();
  });
});
hear("compositionstart", () => {
  isComposing = true;
});
hear("compositionend", () => {
  isComposing = false;
  paintDue();
});
hear("input", ({ target }) => {
  typing = target as Element;
});
hear("change", (event) => {
  if (isReplacing) return event.stopImmediatePropagation();
  typing = null;
  carried = null;
});
hear("focusout", ({ target }) => {
  if (isReplacing) return;
  if (target === carried) carried?.dispatchEvent(new Event("change", { bubbles: true }));
  if (asked.size) setTimeout(paintDue); // once another element has the focus
});

// ---------------------------------------------------------------- what carries over

const FIELDS = "input, select, textarea";
const CONTROLS = 'button, input, select, textarea, summary, a[href], [tabindex="0"]';

const nameOf = (control: Element) => control.getAttribute("aria-label") ?? control.textContent;

/** What an entry that opens says while it is closed. */
const entryName = (entry: Element) => entry.querySelector("summary")?.textContent;

/** Notes what the user has open and is at, as a way to go on with what takes its place. */
function noteUse(host: HTMLElement): (() => void) | null {
  const opened = [...host.querySelectorAll("details[open]")];
  const focus = noteFocus(host);
  if (!opened.length && !focus) return null;
  return () => {
    // One that is still there was left alone.
    if (opened.some((entry) => !entry.isConnected)) {
      const names = new Set(opened.map(entryName));
      for (const entry of host.querySelectorAll("details")) if (names.has(entryName(entry))) entry.open = true;
    }
    focus?.();
  };
}

type TextField = HTMLInputElement | HTMLTextAreaElement;

const isTextField = (one: Element | undefined): one is TextField =>
  one instanceof HTMLInputElement || one instanceof HTMLTextAreaElement;

/** What a control is called without what it stands at: "Class: Fighter", "Level up to 3". */
const kindOf = (control: Element) => nameOf(control)?.replace(/:.*|\d+/gs, "");

/** Whether it can be gone on with where a control was that has gone. */
interface Heir {
  control: HTMLElement | undefined;
  isSame: boolean; // called as the one before
}

/** Notes the control that has the focus, as a way to find it again, or what stands in its place, in what is drawn next. */
export function noteControl(host: Element): ((now: Element) => Heir) | null {
  const held = document.activeElement;
  if (!(held instanceof HTMLElement) || held === host || !host.contains(held)) return null;
  const before = [...host.querySelectorAll(CONTROLS)];
  const at = before.indexOf(held);
  if (at < 0) return null;
  return (now) => {
    if (now.contains(held)) return { control: held, isSame: true };
    const after = [...now.querySelectorAll<HTMLElement>(CONTROLS)];
    const called = (by: typeof nameOf | typeof kindOf) => {
      const name = by(held);
      const nth = before.slice(0, at).filter((control) => by(control) === name).length;
      return after.filter((control) => by(control) === name)[nth];
    };
    const same = called(nameOf);
    // Where a button has gone, no field may take its place: a phone would scroll there and call up its keyboard.
    const fits = (control: HTMLElement) =>
      !control.matches(":disabled") && (held.matches(FIELDS) || !control.matches(FIELDS));
    if (same?.matches(":disabled")) {
      const there = after.indexOf(same);
      return { control: after.slice(there).find(fits) ?? after.slice(0, there).findLast(fits), isSame: false };
    }
    if (same) return { control: same, isSame: true };
    // A control that switches something may be called otherwise now, but it stands where it stood. The last one may be gone.
    const alike = kindOf(held) ? called(kindOf) : undefined;
    const heir = alike && fits(alike) ? alike : (after.slice(0, at + 1).findLast(fits) ?? after.find(fits));
    return { control: heir, isSame: false };
  };
}

/** Notes what has the focus there, as a way to give it back to what has taken its place; null when nothing has. */
export function noteFocus(host: HTMLElement): (() => void) | null {
  const held = document.activeElement;
  const find = noteControl(host);
  if (!held || !find) return null;
  const text = isTextField(held) ? noteText(held) : null;
  const places = notePlaces(host);
  return () => {
    if (held.isConnected) return;
    const { control, isSame } = find(host);
    control?.focus({ preventScroll: true });
    text?.(isSame && isTextField(control) ? control : null);
    places();
    if (!text) showFocus();
  };
}

/** A browser lays out the page as it takes the focused control away, half empty: whoever was far down would be moved up. */
function notePlaces(host: HTMLElement): () => void {
  const places: [Element, number][] = [];
  for (let around: Element | null = host; around; around = around.parentElement) {
    if (around.scrollTop) places.push([around, around.scrollTop]);
  }
  return () => {
    for (const [scroller, top] of places) if (scroller.scrollTop !== top) scroller.scrollTop = top;
  };
}

/** Notes the caret, and the text as long as nobody was told of it. Without an heir they are told now. */
function noteText(field: TextField): (heir: TextField | null) => void {
  const { value, selectionStart, selectionEnd } = field;
  const isUntold = field === typing || field === carried;
  return (heir) => {
    if (!heir) {
      if (isUntold) field.dispatchEvent(new Event("change", { bubbles: true }));
      return;
    }
    if (isUntold && heir.value !== value) {
      heir.value = value;
      carried = heir;
    }
    if (selectionStart !== null) heir.setSelectionRange(selectionStart, selectionEnd);
    else if (!isUntold) heir.select(); // a number field does not tell, and is selected whole when it is entered
  };
}
