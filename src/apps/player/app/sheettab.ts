// A tab that shows the open character's sheet.

import { $, button, card, hint } from "../../../core/elements";
import { type Drawn, painted, type Repaint } from "../../../core/repaint";
import type { Sheet } from "../../../rules/types";
import { char } from "./app";
import { derived, renewRules } from "./derived";
import { sheetOpen } from "./sheets";
import type { TabModule } from "./tabs";

/** What makes one tab differ from another. */
export interface SheetTabPlan {
  draw: (s: Sheet) => Drawn; // everything in the pane, top to bottom; a card may be given again
  nobody: string; // said while no character is open
  failed: string; // heading when the sheet cannot be worked out
  waitsFor?: string; // while one of these has the focus, nothing is drawn: "textarea"
}

/** The functions of a tab's module. Every `refresh` draws it again, as `painted` does. */
export function sheetTab(plan: SheetTabPlan): Required<TabModule> {
  let repaint: Repaint | null = null;

  const draw = (): Drawn => {
    if (!char)
      return [
        card(
          "No character",
          hint(plan.nobody),
          button("Characters", () => $("charSwitch")?.click()),
        ),
      ];
    try {
      const s = derived();
      return s ? plan.draw(s) : [hint("loading…")];
    } catch (failure) {
      console.error("[player] tab not drawn", failure);
      return [card(plan.failed, hint(failure instanceof Error ? failure.message : `${failure}`))];
    }
  };

  const refresh = () => {
    repaint?.();
    if (char) void renewRules().then((isNews) => isNews && repaint?.());
  };

  return {
    init(pane) {
      repaint = painted(pane, draw, { waitsFor: plan.waitsFor, isLater: sheetOpen });
      refresh();
    },
    refresh,
    invalidate() {}, // it is drawn anew whenever it opens
  };
}
