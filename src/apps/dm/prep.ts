// The Prep tab: the campaign's sessions with their editor and the page to read at the table, or the notebook.
import { button, el, h } from "../../core/elements";
import { oneOf } from "../../core/fields";
import type { Drawn } from "../../core/repaint";
import { counted } from "../../core/words";
import { shell } from "../shared/shell";
import { draw as drawNotebook } from "./notebook";
import { editSession } from "./prep/sessionform";
import { type PrepSide, prepTab } from "./prep/side";
import { openAtTable } from "./prep/table";
import { exportSheet } from "./prepio";
import { S } from "./store";
import type { PrepSession } from "./types";
import { empty } from "./ui";

export { openPrep } from "./prep/side";

/** What stands in the tab. */
export function draw(): Drawn {
  const side = oneOf<PrepSide>(
    "Prep",
    [
      ["sessions", "Sessions"],
      ["notebook", "Notebook"],
    ],
    prepTab.side,
    (picked) => {
      prepTab.side = picked;
      shell()?.rerender("prep");
    },
  );
  const shown = prepTab.side === "notebook" ? drawNotebook(() => exportSheet("notebook")) : drawSessions();
  return [h("div", { class: "jw-stack" }, [side, ...shown])];
}

const WHAT =
  "Prep as an improv kit: what is true when the session opens, the people likely to show up (a voice and three lines each), places by their senses, four to eight hooks the world is ready to answer, fights with a way out, a cheat sheet, and a few ways to end the night. It reads at the table as a scannable page.";

function drawSessions(): HTMLElement[] {
  const { sessions } = S;
  const tools = h("div", { class: "jw-row" }, [
    button("New session", () => editSession(null), "primary"),
    sessions.length > 0 && button("Export", () => exportSheet("all")),
  ]);
  if (!sessions.length) return [tools, empty("No sessions prepared.", WHAT)];
  const latestFirst = [...sessions].sort((a, b) => (a.date < b.date ? 1 : a.date > b.date ? -1 : 0));
  return [tools, h("ul", { class: "dm-days" }, latestFirst.map(sessionRow))];
}

function sessionRow(session: PrepSession): HTMLElement {
  const { title, date, sections } = session;
  const { cast, hooks, pre } = sections;
  const open = button("", () => openAtTable(session), "way dm-day");
  const day = h("span", { class: "num" }, [date.slice(0, 4), el("br"), date.slice(5)]);
  day.ariaLabel = date;
  const what = [counted(cast.length, "cast card"), counted(hooks.length, "hook")];
  if (pre.length) what.push(`${pre.filter(({ done }) => done).length} of ${pre.length} decided`);
  open.append(day, el("b", null, title || "Untitled session"), el("span", "jw-meta", what.join(" · ")));
  const edit = button("Edit", () => editSession(session), "small");
  edit.ariaLabel = `Edit ${title || "the session"}`;
  return h("li", null, [open, edit]);
}
