// Which side of the Prep tab shows. Whatever adds to the prep turns it to where that went.
import { shell } from "../../shared/shell";

export type PrepSide = "sessions" | "notebook";

/** It lasts while the page lives. */
export const prepTab: { side: PrepSide } = { side: "sessions" };

/** Shows the tab, turned to one of its sides. */
export function openPrep(side: PrepSide): void {
  prepTab.side = side;
  shell()?.go("prep");
}
