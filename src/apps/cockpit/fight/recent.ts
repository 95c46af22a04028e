// What happened just now, with a way to take it back.

import { button, el, row } from "../../../core/elements";
import { findById } from "../../../core/read";
import { namedLine } from "../../shared/parts";
import { undoable } from "../ledger";
import type { Act, Cockpit } from "../types";
import { rolledLately } from "./answers";
import { BEGINS } from "./begin";
import { coverButton, stancePart } from "./stance";

const LINES = 6;
const OWN_ROLLS = 3; // of these at most: whoever plays with the dice pushes nothing else away

/** How the last blow was struck, as long as the DM can still change it. */
function howPart({ desk, say }: Cockpit, { opt, targets }: Act): HTMLElement[] {
  const nameOf = (id: string) => findById(desk.board.minis, id)?.name ?? "";
  if (opt.kind === "save") {
    const covers = targets.map(({ id, cover = 0 }, at) =>
      coverButton(cover, nameOf(id), (now) => say(desk.anew(at, { cover: now })), nameOf(id)),
    );
    return [row(...covers)];
  }
  return targets.map(({ id, mode = "", cover = 0 }, at) =>
    stancePart({ mode, cover }, nameOf(id), (how) => say(desk.anew(at, how))),
  );
}

/** The last few things that happened, the newest first. */
export function recentPart(w: Cockpit): HTMLElement[] {
  const { ledger, board } = w.desk;
  const names = board.minis.map(({ name }) => name).sort((a, b) => b.length - a.length);
  const last = w.desk.changeable();
  // In a fight nobody asks any more how everybody came to the board.
  const since = board.combat ? ledger.steps.findLastIndex(({ text }) => text === BEGINS) : -1;
  const steps = ledger.steps.slice(since + 1).flatMap(({ id, at, text, undone }) => {
    if (!text || undone) return [];
    const name = names.find((one) => text.startsWith(one)) ?? "";
    const words = text.slice(name.length).replace(/^[,: ]+/, "");
    return [
      {
        at,
        name,
        words,
        undo: undoable(ledger, id) ? id : null,
        how: id === last?.step.id ? howPart(w, last.act) : [],
      },
    ];
  });
  const begun = ledger.steps[since]?.at ?? 0;
  const own = ledger.rolls
    .filter(({ at }) => at >= begun)
    .slice(-OWN_ROLLS)
    .map(({ at, who, words }) => ({ at, name: who, words }));
  const all = [...steps, ...[...rolledLately(w), ...own].map((one) => ({ ...one, undo: null, how: [] }))]
    .sort((a, b) => b.at - a.at)
    .slice(0, LINES);
  if (!all.length) return [];
  return [
    el("h3", null, "Just now"),
    ...all.flatMap(({ name, words, undo, how }) => {
      const back = undo && button("Undo", () => w.say(w.desk.undo(undo)), "small");
      if (back) back.ariaLabel = `Undo: ${name} ${words}`;
      return [namedLine(name || words, name ? words : null, back || null), ...how];
    }),
  ];
}
