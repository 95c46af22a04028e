// The card over a page that shows its last roll, and the throw of its dice on screen before it.
import { el, h } from "../../core/elements";
import type { ThrownRoll } from "../../feel/tray";
import { sheetsOpen } from "./shell/sheets";

/** What the card says. */
export interface CardWords {
  title: string; // what the roll was for
  expr: string; // the dice, beside it
  total: number;
  working: string; // the faces and what was added
  natural: number | null; // the face of a single d20
  acts?: readonly HTMLElement[]; // buttons
}

export interface RollCard {
  place: () => HTMLElement; // puts the empty card on the page: a screen reader tells only what changes in one that is there
  show: (words: CardWords) => void; // in place of what it says, for its whole time
  hide: () => boolean; // false when it did not show
  isOpen: () => boolean;
  noteOpener: () => void; // remembers what has the focus, which the card gives back
}

/** The one card of a page. `ms`: how long it shows. */
export function rollCard(id: string, ms: number): RollCard {
  let built: HTMLElement | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let opener: Element | null = null;

  const place = () => {
    if (!built) {
      built = h("div", { id, class: "jw-roll", role: "status" });
      document.body.append(built);
    }
    return built;
  };
  const isOpen = () => built?.classList.contains("show") === true;
  const hide = () => {
    if (!built || !isOpen()) return false;
    clearTimeout(timer);
    if (built.contains(document.activeElement) && opener instanceof HTMLElement && opener.isConnected) {
      opener.focus({ preventScroll: true });
    }
    built.className = "jw-roll";
    built.replaceChildren();
    return true;
  };
  const show = ({ title, expr, total, working, natural, acts = [] }: CardWords) => {
    const card = place();
    const hadFocus = card.contains(document.activeElement);
    const isNotable = natural === 20 || natural === 1;
    card.replaceChildren(
      h("p", { class: "rolled" }, [el("b", null, title), " ", el("span", "num", expr)]),
      el("b", "total", total),
      el("p", "faces", working),
      ...(isNotable ? [el("p", "natural", `Natural ${natural}`)] : []),
      ...(acts.length ? [h("div", { class: "acts" }, acts)] : []),
    );
    card.className = `jw-roll show${natural === 20 ? " ok" : natural === 1 ? " bad" : ""}`;
    // What was rolled in a sheet shows over it. What was rolled on the page lies under the next sheet, as the page does.
    card.classList.toggle("over", sheetsOpen() > 0);
    card.inert = false;
    if (hadFocus) acts[0]?.focus({ preventScroll: true });
    clearTimeout(timer);
    timer = setTimeout(hide, ms);
  };
  const noteOpener = () => {
    if (!place().contains(document.activeElement)) opener = document.activeElement;
  };
  return { place, show, hide, isOpen, noteOpener };
}

/** Throws the dice on screen, until they lie still. The tray is large, so it comes with the first throw. */
export async function throwDice(roll: ThrownRoll, kind: string): Promise<void> {
  try {
    const { play } = await import("../../feel/tray");
    await play(roll, kind);
  } catch (failure) {
    console.error("[dice] the tray did not load", failure); // the card shows what was rolled all the same
  }
}
