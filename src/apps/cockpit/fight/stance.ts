// Advantage and cover, by the DM's word.
import type { RollMode } from "../../../combat/modes";
import { button, h } from "../../../core/elements";
import { type Choices, oneOf } from "../../../core/fields";
import type { Cover, Stance } from "../types";

const MODES: Choices<RollMode> = [
  ["dis", "Disadvantage"],
  ["", "Normal"],
  ["adv", "Advantage"],
];

const COVERS: Choices<Cover> = [
  [0, "No cover"],
  [2, "Cover +2"],
  [5, "Cover +5"],
];

const NEXT: ReadonlyMap<Cover, Cover> = new Map([
  [0, 2],
  [2, 5],
  [5, 0],
]);

/** The cover of somebody who saves, one of many: each tap is the next one. */
export function coverButton(now: Cover, name: string, onPick: (cover: Cover) => void, before = ""): HTMLElement {
  const words = now ? `Cover +${now}` : "No cover";
  const made = button(before ? `${before}: ${words.toLowerCase()}` : words, () => onPick(NEXT.get(now) ?? 0), "small");
  made.ariaLabel = `Cover of ${name}: ${now ? `+${now}` : "none"}`;
  return made;
}

/** How a blow on somebody is struck, with a tap to change it. */
export function stancePart(now: Required<Stance>, name: string, onPick: (change: Stance) => void): HTMLElement {
  const modes = oneOf<RollMode>(`Roll against ${name}`, MODES, now.mode, (mode) => onPick({ mode }));
  modes.classList.add("modes");
  const covers = oneOf<Cover>(`Cover of ${name}`, COVERS, now.cover, (cover) => onPick({ cover }));
  if (!now.cover) covers.firstElementChild?.classList.add("held"); // what is usual is not loud
  return h("div", { class: "ck-stance" }, [modes, covers]);
}
