// The filter by printing over a list to choose from.
import type { Edition } from "../../../../catalogue/rows";
import { el } from "../../../../core/elements";
import { oneOf } from "../../../../core/fields";

/** A filter by printing. */
export type EditionMode = Edition | "all";

const MODES: readonly (readonly [EditionMode, string])[] = [
  ["classic", "2014"],
  ["one", "2024"],
  ["all", "All"],
];

export interface PrintingFilter {
  node: HTMLElement;
  relabel: (counts: Readonly<Record<EditionMode, number>>) => void; // writes how many each choice shows
}

/** Three buttons: the 2014 printing, the 2024 one, both. */
export function printingFilter(chosen: EditionMode, onPick: (mode: EditionMode) => void): PrintingFilter {
  const node = oneOf("Printing", MODES, chosen, onPick);
  return {
    node,
    relabel(counts) {
      for (const [i, [mode, words]] of MODES.entries())
        node.children[i]?.replaceChildren(`${words} `, el("span", "num", `(${counts[mode]})`));
    },
  };
}
