// A tab that shows the open character's sheet: drawn anew after every change, while the player goes on as if nothing had
// been replaced.

import { card, clear, hint } from "../../core/elements";
import { buildSheet, loadRefs } from "../../rules/sheet";
import type { Sheet } from "../../rules/types";
import { char } from "../app/app";
import type { TabModule } from "../app/tabs";

/** What makes one tab differ from another. */
export interface SheetTabPlan {
  draw: (s: Sheet) => readonly HTMLElement[]; // everything in the pane, top to bottom; a card may be given again
  nobody: string; // said while no character is open
  failed: string; // heading when the sheet cannot be worked out
  waitsFor?: string; // while one of these has the focus, nothing is drawn: "textarea"
}

/**
 * The functions of a tab's module. Requests of one task make one repaint, and only the newest one draws. The old content
 * stays until the new one is ready; the scroll position, the focus and open entries carry over, and no tap is lost.
 */
export function sheetTab(plan: SheetTabPlan): Required<TabModule> {
  let pane: HTMLElement | null = null;
  let newest = 0; // counts the repaints asked for
  let isEmpty = true; // nothing of a character is on show

  const refresh = () => {
    if (!pane) return;
    newest += 1;
    if (!char) {
      isEmpty = true;
      pane.replaceChildren(card("No character", hint(plan.nobody)));
      return;
    }
    if (isEmpty) pane.replaceChildren(hint("loading…"));
    void paint(pane, newest);
  };

  const paint = async (host: HTMLElement, turn: number) => {
    let content: readonly HTMLElement[];
    try {
      const refs = await loadRefs();
      await whenUntouched(host, plan.waitsFor);
      if (turn !== newest || !char) return;
      content = plan.draw(buildSheet(char, refs));
    } catch (failure) {
      if (turn !== newest) return;
      console.error("[player] tab not drawn", failure);
      content = [card(plan.failed, hint(failure instanceof Error ? failure.message : `${failure}`))];
    }
    if (isEmpty) host.replaceChildren(...content);
    else replaceUnnoticed(host, content);
    isEmpty = false;
  };

  return {
    init(host) {
      pane = host;
      clear(host);
      isEmpty = true;
      refresh();
    },
    refresh,
    invalidate() {}, // it is drawn anew whenever it opens
  };
}

/** Gives what it drew last again, as long as that would be drawn `from` the same. */
export function keepDrawn<Drawn>(): (from: readonly unknown[], draw: () => Drawn) => Drawn {
  let last: { from: readonly unknown[]; drawn: Drawn } | null = null;
  return (from, draw) => {
    const isSame = last?.from.length === from.length && last.from.every((one, i) => one === from[i]);
    if (!last || !isSame) last = { from, drawn: draw() };
    return last.drawn;
  };
}

// ---------------------------------------------------------------- replacing what is in use

const CONTROLS = 'button, input, select, textarea, summary, a[href], [tabindex="0"]';

const nameOf = (control: Element) => control.ariaLabel ?? control.textContent;

/** What an entry that opens says while it is closed. */
const entryName = (entry: Element) => entry.querySelector("summary")?.textContent;

function replaceUnnoticed(pane: HTMLElement, content: readonly HTMLElement[]): void {
  const opened = new Set([...pane.querySelectorAll("details[open]")].map(entryName));
  const focused = focusIn(pane);
  replaceAll(pane, content);
  for (const entry of pane.querySelectorAll("details")) if (opened.has(entryName(entry))) entry.open = true;
  focused?.();
}

/** A card that is given again stays where it is, and costs nothing. */
function replaceAll(pane: HTMLElement, content: readonly HTMLElement[]): void {
  const given = new Set<Element>(content);
  for (const old of [...pane.children]) if (!given.has(old)) old.remove();
  for (const [i, one] of content.entries()) {
    const there = pane.children[i];
    if (there !== one) pane.insertBefore(one, there ?? null);
  }
}

/** Notes which control has the focus, as a way to give it to the one that takes its place. */
function focusIn(pane: HTMLElement): (() => void) | null {
  const before = [...pane.querySelectorAll<Element>(CONTROLS)];
  const at = document.activeElement ? before.indexOf(document.activeElement) : -1;
  if (at < 0) return null;
  const name = nameOf(before[at]!);
  const nth = before.slice(0, at).filter((control) => nameOf(control) === name).length;
  return () => {
    const after = [...pane.querySelectorAll<HTMLElement>(CONTROLS)];
    // A control that switches something may be called otherwise now, but it stands where it stood.
    const heir = after.filter((control) => nameOf(control) === name)[nth] ?? after[at];
    heir?.focus({ preventScroll: true });
  };
}

// ---------------------------------------------------------------- hands off while the player is at it

/** A browser sends the click some time after the finger has gone. */
const CLICK_WITHIN = 80; // ms

let pressed: Element | null = null; // until the press has become a click, or has not
let letting: ReturnType<typeof setTimeout> | undefined;
let waiting: (() => void)[] = [];

function letGo(after: number): void {
  clearTimeout(letting);
  letting = setTimeout(() => {
    pressed = null;
    const woken = waiting;
    waiting = [];
    for (const wake of woken) wake();
  }, after);
}

addEventListener(
  "pointerdown",
  ({ target }) => {
    clearTimeout(letting);
    pressed = target instanceof Element ? target : null;
  },
  { capture: true, passive: true },
);
for (const end of ["pointerup", "pointercancel"]) {
  addEventListener(end, () => letGo(CLICK_WITHIN), { capture: true, passive: true });
}
addEventListener("click", () => letGo(0), { capture: true, passive: true });

/** Waits while a press is under way in the pane, since its click would find another button, and while one of `fields` is in use. */
async function whenUntouched(pane: HTMLElement, fields: string | undefined): Promise<void> {
  for (;;) {
    const field = fields ? pane.querySelector(`:is(${fields}):focus`) : null;
    if (field) await new Promise((resolve) => field.addEventListener("blur", resolve, { once: true }));
    else if (pressed && pane.contains(pressed)) await new Promise<void>((resolve) => waiting.push(resolve));
    else return;
  }
}
