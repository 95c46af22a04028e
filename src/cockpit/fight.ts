// The fight's panel: the order, what the creature in turn can do, and what waits for the DM's word.
import { hostile, isParty } from "../combat/move";
import { activeMiniId } from "../core/board/combat";
import { findById } from "../core/board/read";
import { button, el, h } from "../core/elements";
import { type Drawn, painted } from "../core/repaint";
import { answersPart, isCounting } from "./fight/answers";
import { askedOf, askPage, headOf } from "./fight/asks";
import { finish } from "./fight/begin";
import { creaturePart } from "./fight/creature";
import { recentPart } from "./fight/recent";
import { bestiaryPart, setupPart } from "./fight/setup";
import type { Cockpit } from "./types";

export { mountOrder } from "./fight/order";

/** Mounts the panel. Answers what draws it anew. */
export function mountFight(host: HTMLElement, w: Cockpit): () => void {
  const repaint = painted(host, () => draw(w));
  let tick: ReturnType<typeof setTimeout> | undefined;
  return () => {
    repaint();
    clearTimeout(tick);
    if (isCounting(w)) tick = setTimeout(repaint, 1000); // a player's seconds run
  };
}

function draw(w: Cockpit): Drawn {
  const { desk } = w;
  const { board, ledger } = desk;
  const { combat, minis } = board;
  const [asked] = askedOf(w);
  const answers = answersPart(w);
  const selected = findById(minis, w.selected);
  const acting = findById(minis, activeMiniId(board));
  const shown = selected ?? (asked || answers.length ? null : acting);
  const parts: HTMLElement[][] = [asked ? askPage(w, asked) : [], answers, shown ? creaturePart(w, shown) : []];
  if (!shown && acting && !asked) parts.push([back(w, acting.name, acting.id)]);
  if (!combat && !selected) parts.push(setupPart(w));
  parts.push(recentPart(w));
  if (combat) {
    const isWon = !minis.some(
      (mini) => !isParty(mini) && !mini.defeated && minis.some((other) => hostile(mini, other)),
    );
    const end = () => {
      w.selected = null;
      w.hand = null;
      w.say(desk.commit(finish(ledger.prompts, desk.scene(), Date.now())));
    };
    parts.push([
      h("details", { class: "entry ck-rule" }, [el("summary", null, "One more creature"), ...bestiaryPart(w)]),
      button("End the fight", end, isWon ? "primary block" : "quiet block"),
    ]);
  }
  return parts.flat();
}

/** While players answer, the creature in turn is one tap away. */
function back(w: Cockpit, name: string, id: string): HTMLElement {
  const open = () => {
    w.selected = id;
    w.paint();
  };
  return h("div", { class: "row" }, [button(`To ${name}`, open, "small")]);
}

/** Mounts the line that says what waits for the DM, whatever other room is open. */
export function mountWaiting(host: HTMLElement, w: Cockpit): () => void {
  host.addEventListener("click", () => {
    w.cover(null);
    Object.assign(w, { panel: "fight", selected: null, tool: w.tool === "map" ? "tokens" : w.tool });
    w.paint();
  });
  return painted(host, () => {
    const [asked] = askedOf(w);
    host.hidden = !asked || (w.panel === "fight" && w.tool !== "map");
    return asked ? [el("b", null, headOf(w, asked)), el("span", null, "Open")] : [];
  });
}
