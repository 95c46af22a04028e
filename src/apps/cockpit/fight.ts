// The fight's panel: the order, what the creature in turn can do, and what waits for the DM's word.
import { activeMiniId } from "../../core/board/combat";
import { onCutOff } from "../../core/bus/cutoff";
import { button, el, h } from "../../core/elements";
import { findById } from "../../core/read";
import { type Drawn, painted } from "../../core/repaint";
import { answersPart, offered, passAbsent } from "./fight/answers";
import { askedOf, askPage, headOf } from "./fight/asks";
import { calls, isDecided, stopFight } from "./fight/begin";
import { creaturePart } from "./fight/creature";
import { recentPart } from "./fight/recent";
import { joinersPart, setupPart } from "./fight/setup";
import { readRoster } from "./roster";
import type { Cockpit } from "./types";

export { mountOrder } from "./fight/order";

/** Mounts the panel. Answers what draws it anew. */
export function mountFight(host: HTMLElement, w: Cockpit): () => void {
  const repaint = painted(host, () => draw(w));
  let tick: ReturnType<typeof setTimeout> | undefined;
  let head = headedBy(w);
  const paint = () => {
    passAbsent(w);
    clearTimeout(tick);
    if (offered(w.desk).length) tick = setTimeout(paint, 1000); // a player's seconds run, also while another room is open
    if (host.hidden) return;
    repaint();
    if (!w.hand) {
      const now = headedBy(w);
      if (now.some((id) => !head.includes(id))) requestAnimationFrame(() => host.scrollTo(0, 0));
      head = now;
    }
  };
  return paint;
}

/** Whom and what the panel begins with. Whoever is new there has to be seen. */
const headedBy = ({ desk, selected }: Cockpit): (string | null)[] => [
  ...desk.pending().map(({ act }) => act.id),
  ...offered(desk).map(({ id }) => id),
  selected ?? activeMiniId(desk.board),
];

function draw(w: Cockpit): Drawn {
  const { desk } = w;
  const { board, ledger } = desk;
  const { combat, minis } = board;
  const [asked] = askedOf(w);
  const { first, later } = answersPart(w);
  const selected = findById(minis, w.selected);
  const shown = selected ?? (asked ? null : findById(minis, activeMiniId(board)));
  const isCalling = calls(ledger.prompts).length > 0;
  return [
    ...(asked ? askPage(w, asked) : []),
    ...first,
    ...(shown ? creaturePart(w, shown) : []),
    ...later,
    ...(combat || selected || isCalling ? [] : setupPart(w)),
    ...recentPart(w),
    ...(combat ? lastPart(w) : []),
  ];
}

const showMore = () => requestAnimationFrame(() => document.querySelector(".ck-joins[open]")?.scrollIntoView());

/** What a fight seldom needs: somebody who joins it, and its end. */
function lastPart(w: Cockpit): HTMLElement[] {
  const showJoiners = () => {
    showMore();
    void readRoster(w.paint); // somebody may have come late
  };
  // What is found stands below the field, where a long panel ends.
  const more = h("details", { class: "ck-joins", oninput: showMore }, [
    h("summary", { onclick: showJoiners }, ["Somebody joins the fight"]),
    ...joinersPart(w),
  ]);
  // Once it is decided, the button stands at the top.
  const end = isDecided(w.desk.scene())
    ? []
    : [h("div", { class: "row" }, [button("End the fight", () => stopFight(w), "block")])];
  return [more, ...end];
}

/** Mounts the line that says what waits for the DM, whatever other room is open. */
export function mountWaiting(host: HTMLElement, w: Cockpit): () => void {
  const { desk } = w;
  let isCutOff = false;
  onCutOff(w.bus, (now) => {
    isCutOff = now;
    w.paint();
  });
  host.addEventListener("click", () => {
    if (isCutOff) return;
    if (desk.isUnheard()) return desk.takeOver();
    w.cover(null);
    Object.assign(w, { panel: "fight", selected: null, tool: w.tool === "map" ? "tokens" : w.tool });
    w.paint();
  });
  return painted(host, () => {
    if (isCutOff) {
      host.hidden = false;
      return [el("b", null, "The table's server does not answer. Is it still running?")];
    }
    if (desk.isUnheard()) {
      host.hidden = false;
      return [el("b", null, "Your other window does not answer"), el("span", null, "Take over here")];
    }
    const [asked] = askedOf(w);
    host.hidden = !asked || (w.panel === "fight" && w.tool !== "map");
    return asked ? [el("b", null, headOf(w, asked)), el("span", null, "Open")] : [];
  });
}
