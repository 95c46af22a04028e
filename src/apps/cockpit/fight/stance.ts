// Advantage and cover, by the DM's word.
import type { RollMode } from "../../../combat/modes";
import { h } from "../../../core/elements";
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

/** The cover of somebody who saves, with a tap to change it. */
export function coverPart(now: Cover, name: string, onPick: (cover: Cover) => void): HTMLElement {
  const covers = oneOf<Cover>(`Cover of ${name}`, COVERS, now, onPick);
  if (!now) covers.firstElementChild?.classList.add("held"); // what is usual is not loud
  return covers;
}

/** How a blow on somebody is struck, with a tap to change it. */
export function stancePart(now: Required<Stance>, name: string, onPick: (change: Stance) => void): HTMLElement {
  const modes = oneOf<RollMode>(`Roll against ${name}`, MODES, now.mode, (mode) => onPick({ mode }));
  modes.classList.add("modes");
  return h("div", { class: "ck-stance" }, [modes, coverPart(now.cover, name, (cover) => onPick({ cover }))]);
}
