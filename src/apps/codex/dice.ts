// Dice in records: rolled, thrown on screen and shown on a card.

import { die } from "../../core/chance";
import { parseDiceExpr } from "../../core/dice";
import { button, el, h } from "../../core/elements";
import { toast } from "../shared/shell";

export interface CodexRoll {
  total: number;
  rolls: number[]; // every face in order
  expr: string; // as the dice grammar spells it
  mod: number; // sum of the plain numbers
  label: string; // what it was for; may be empty
  mode: ""; // never two d20s
}

const HISTORY_MAX = 20;
const CARD_MS = 9000;

let rolled: CodexRoll[] = [];

/** Rolls an expression at once; the dice on screen and the card follow. Null, with a toast, when it cannot be read. */
export function rollExpr(expr: string | null | undefined, label?: string): CodexRoll | null {
  const read = parseDiceExpr(expr ?? "");
  if (!read) {
    toast("That cannot be rolled.", { kind: "warn" });
    return null;
  }
  const rolls: number[] = [];
  let total = read.mod;
  for (const { n, sides, sign } of read.terms) {
    for (let at = 0; at < n; at++) {
      const face = die(sides);
      rolls.push(face);
      total += sign * face;
    }
  }
  const roll: CodexRoll = { total, rolls, expr: read.text, mod: read.mod, label: label ?? "", mode: "" };
  rolled = [roll, ...rolled].slice(0, HISTORY_MAX);
  const card = buildCard();
  if (!card.contains(document.activeElement)) opener = document.activeElement;
  void throwDice(roll).then(() => showCard(roll));
  return roll;
}

/** The face of a roll that begins with a single d20; null for any other. */
const d20Of = ({ expr, rolls }: CodexRoll) => (/^1d20(?!\d)/.test(expr) ? rolls[0]! : null);

/** Throws the dice on screen, until they lie still. The tray is large, so it comes with the first throw. */
async function throwDice(roll: CodexRoll): Promise<void> {
  try {
    const { play } = await import("../../feel/tray");
    await play(roll, d20Of(roll) === null ? "damage" : "attack");
  } catch (failure) {
    console.error("[codex] the dice tray did not load", failure); // the card shows what was rolled all the same
  }
}

/** The last 20 rolls, newest first. */
export function rollHistory(): CodexRoll[] {
  return structuredClone(rolled);
}

// ---------------------------------------------------------------- the card

let built: HTMLElement | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;
let opener: Element | null = null; // had the focus before the card did

/** The card, empty until the first roll. It stands there from the start, since a screen reader tells only what changes. */
export function buildCard(): HTMLElement {
  if (!built) {
    built = h("div", { id: "cxRoll", role: "status" });
    document.body.append(built);
  }
  return built;
}

function showCard(roll: CodexRoll): void {
  const card = buildCard();
  const hadFocus = card.contains(document.activeElement);
  const { label, expr, total, rolls, mod } = roll;
  const added = mod ? ` ${mod < 0 ? "−" : "+"} ${Math.abs(mod)}` : "";
  const natural = d20Of(roll);
  const isNotable = natural === 20 || natural === 1;
  const again = button("Roll again", () => void rollExpr(expr, label));
  card.replaceChildren(
    h("p", { class: "cx-rolled" }, [el("b", null, label || "Roll"), " ", el("span", "num", expr)]),
    el("b", "cx-total", total),
    el("p", "cx-faces", rolls.join(" · ") + added),
    ...(isNotable ? [el("p", "cx-natural", `Natural ${natural}`)] : []),
    h("div", { class: "cx-acts" }, [again, button("Done", hideCard, "quiet")]),
  );
  card.className = natural === 20 ? "show ok" : natural === 1 ? "show bad" : "show";
  if (hadFocus) again.focus({ preventScroll: true });
  clearTimeout(timer);
  timer = setTimeout(hideCard, CARD_MS);
}

/** Hides the card of the last roll; false when it did not show. */
export function hideCard(): boolean {
  if (!built || !cardOpen()) return false;
  clearTimeout(timer);
  if (built.contains(document.activeElement) && opener instanceof HTMLElement && opener.isConnected) {
    opener.focus({ preventScroll: true });
  }
  built.className = "";
  built.replaceChildren();
  return true;
}

/** Whether the card of the last roll shows. */
export function cardOpen(): boolean {
  return built?.classList.contains("show") === true;
}
