// The DM app's rolls. Their card and the throw on screen are those of apps/shared/rollcard.
import { parseDiceExpr } from "../../core/dice";
import { rollDice } from "../../core/dice/fall";
import { button } from "../../core/elements";
import { naturalD20, type ThrownRoll } from "../../feel/tray/read";
import { rollCard, throwDice } from "../shared/rollcard";
import { sheetsOpen } from "../shared/shell";

/** A finished roll. */
export interface DmRollResult extends ThrownRoll {
  rolls: number[]; // every face, term by term, dropped ones too
  mode: "adv" | "dis" | null; // advantage or disadvantage, where it applied
  total: number;
  text: string; // the working: "[7, 15] + 5"
}

/** What a roll is for. It decides how the tray marks a natural 20 or 1. */
export type DmRollKind = "check" | "save" | "attack" | "damage" | "initiative" | "death save" | "dice";

const HISTORY_MAX = 30;
const CARD_MS = 7000;

const rolled: (Pick<DmRollResult, "expr" | "total" | "text"> & { label: string })[] = [];

/** The page's last 30 rolls, newest first. Read it, never change it. */
export const history: readonly (Pick<DmRollResult, "expr" | "total" | "text"> & { label: string })[] = rolled;

/** A number with its sign apart, as it stands within a sum. */
const added = (n: number) => `${n < 0 ? "-" : "+"} ${Math.abs(n)}`;

/** Rolls and shows nothing; null for text that is no roll. A mode counts for a single d20 alone. */
export function roll(expr: string, mode: DmRollResult["mode"] = null): DmRollResult | null {
  const read = parseDiceExpr(expr, { allowKeep: true, allowMult: true });
  if (!read) return null;
  const [first, ...others] = read.terms;
  const isD20 = first?.n === 1 && first.sides === 20 && !others.length && read.mult === 1;
  const pair = isD20 ? mode : null;
  const { faces, keep, total } = rollDice(read, pair ?? "");
  const working = faces.map((fallen, at) => {
    const sign = read.terms[at]!.sign < 0 ? "- " : at ? "+ " : "";
    return `${sign}[${fallen.join(", ")}]`;
  });
  if (read.mod) working.push(added(read.mod));
  if (read.mult > 1) working.push(`x ${read.mult}`);
  if (read.add) working.push(added(read.add));
  return { expr: read.text, rolls: faces.flat(), mode: pair, keep, total, text: working.join(" ") };
}

const card = rollCard("dmRoll", CARD_MS);

// A screen reader tells only what changes in a card that is there.
if (globalThis.document) card.place().addEventListener("click", card.hide);

// With the keyboard it goes as with a tap, ahead of the tab that Escape would leave.
globalThis.document?.addEventListener(
  "keydown",
  (event) => {
    if (event.key === "Escape" && !sheetsOpen() && card.hide()) event.stopImmediatePropagation();
  },
  { capture: true },
);

/** Shows a roll on the card and the tray, and lists it. */
export function show(res: DmRollResult, label?: string, kind: DmRollKind = "dice"): void {
  const { expr, total, text, mode } = res;
  const title = label || expr;
  card.show({ title, expr: mode ? `${expr} ${mode}` : expr, total, working: text, natural: naturalD20(res) });
  rolled.unshift({ label: title, expr, total, text });
  rolled.length = Math.min(rolled.length, HISTORY_MAX);
  void throwDice(res, kind);
}

/** Rolls and shows the result; null, and nothing shown, for text that is no roll. */
export function rollAndShow(expr: string, label: string, kind: DmRollKind): DmRollResult | null {
  const res = roll(expr);
  if (res) show(res, label, kind);
  return res;
}

/** A button that rolls and shows. `face` is what stands on it, else the expression. Taps do not reach what is around it. */
export function diceButton(
  expr: string,
  label: string,
  kind: DmRollKind,
  face: readonly (Node | string)[] = [expr],
): HTMLButtonElement {
  const rollIt = (event: MouseEvent) => {
    event.stopPropagation();
    rollAndShow(expr, label, kind);
  };
  const made = button("", rollIt, "rolls");
  made.ariaLabel = `Roll ${label ? `${label} ` : ""}${expr}`;
  made.append(...face);
  return made;
}
