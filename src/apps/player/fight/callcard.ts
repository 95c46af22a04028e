// A prompt of the DM's, as a dialog over whatever tab is open. Which of them has the screen, the arbiter says.
import { h } from "../../../core/elements";
import { soon, undisturbed } from "../../../core/repaint";
import { leaving, once } from "../../../core/taps";

/** What a card shows. */
export interface CallContent {
  title: string; // its name for screen readers
  content: readonly (HTMLElement | false)[]; // top to bottom
  cls?: string; // "big" for one that nobody overlooks, "past" for one that lets taps through to the tab
  focus?: HTMLElement; // takes the focus; else the card itself
}

/** One card. Showing it again replaces what is on it. */
export interface CallCard {
  show: (content: CallContent) => void;
  hide: () => void;
  still: () => void; // its buttons do nothing until it is shown again
  isShown: () => boolean;
}

const STOPS = "button:not(:disabled), input";

/** Makes a card that is not on the page yet. */
export function callCard(): CallCard {
  const box = h("div", { class: "call-card", tabindex: -1 });
  const root = once(h("div", { class: "call", role: "dialog" }, [box]));
  let shown: CallContent | null = null;
  let cameFrom: Element | null = null; // what had the focus before
  let isPressed = false; // a press began on the card

  // A card may come up under a finger that is about to lift: that tap was meant for what lay there before.
  root.addEventListener("pointerdown", () => {
    isPressed = true;
  });
  root.addEventListener(
    "click",
    (event) => {
      if (event.detail > 0 && !isPressed) event.stopPropagation();
    },
    true,
  );
  root.addEventListener("keydown", (event) => {
    if (event.key !== "Tab" || root.ariaModal !== "true") return;
    const stops = [...box.querySelectorAll<HTMLElement>(STOPS)];
    const at = stops.indexOf(document.activeElement as HTMLElement);
    if (at >= 0 && at !== (event.shiftKey ? 0 : stops.length - 1)) return; // the browser's own step
    event.preventDefault();
    stops.at(event.shiftKey ? -1 : 0)?.focus();
  });

  const draw = () => {
    if (!shown) return;
    const { title, content, cls = "", focus = box } = shown;
    root.className = `call ${cls}`.trim();
    root.ariaLabel = title;
    root.ariaModal = `${cls !== "past"}`;
    undisturbed(box, () => box.replaceChildren(...content.filter((one) => one !== false)));
    if (!root.contains(document.activeElement)) focus.focus({ preventScroll: true });
  };
  const drawAgain = soon(draw, { host: root }); // not under a finger

  return {
    show(content) {
      if (shown && shown.title !== content.title) leaving(box);
      shown = content;
      if (root.isConnected) {
        drawAgain();
        return;
      }
      isPressed = false;
      cameFrom = document.activeElement;
      document.body.append(root);
      draw();
    },
    hide() {
      shown = null;
      if (!root.isConnected) return;
      leaving(box);
      const hadFocus = root.contains(document.activeElement);
      root.remove();
      if (hadFocus && cameFrom instanceof HTMLElement && cameFrom.isConnected) cameFrom.focus({ preventScroll: true });
      cameFrom = null;
    },
    still() {
      for (const one of box.querySelectorAll("button")) one.disabled = true;
    },
    isShown: () => root.isConnected,
  };
}

/** A card put away as a button above the tab bar. What it answers shows it with these words, or takes it away for none. */
export function callChip(cls: string, onTap: () => void): (words: string, aria?: string) => void {
  let made: HTMLButtonElement | null = null;
  return (words, aria = `${words} - open`) => {
    if (!words) {
      made?.remove();
      return;
    }
    made ??= h("button", { type: "button", class: `call-chip ${cls}`.trim(), onclick: onTap });
    if (made.textContent !== words) made.textContent = words;
    made.ariaLabel = aria;
    if (!made.isConnected) document.body.append(made);
  };
}
