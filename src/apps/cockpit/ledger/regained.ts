// A hit brings more than its damage: whoever falls lies unconscious, and the spell that it concentrated on ends with all that it
// kept up. That follows from its sheet. When the hit is undone and the sheet is as before, it is taken back too.
import { conditionsOf } from "../../../combat/held";
import { subjectOf } from "../../../core/bus/messages";
import type { BoardMessage } from "../../../core/bus/types";
import { findById } from "../../../core/read";
import type { Ledger, Scene, Step } from "../types";
import { subjectAt } from "./changes";

/** For how long the board may go on as if the hit had counted, after its player has heard that it was undone, in ms. */
const LATE_MS = 5000;

/** What takes back the fall of a character, or the end of its concentration, step by step; none while its sheet shows it. */
export function regained(l: Ledger, charId: string, scene: Scene): { step: Step; board: BoardMessage[] }[] {
  const token = `pc:${charId}`;
  const hero = scene.heroes.get(charId);
  const mini = findById(scene.board.minis, token);
  const spans = l.prompts.flatMap(({ msg, over }) => {
    if (msg.t !== "hit:note" || !msg.undoes || msg.charId !== charId || !over) return [];
    const hit = l.prompts.find(({ id }) => id === msg.undoes);
    return hit ? { from: hit.at, to: over.at + LATE_MS } : [];
  });
  if (!spans.length || !hero || !mini) return [];
  const isOwn = (msg: BoardMessage) => subjectOf(msg) === token;
  const own = (list: readonly BoardMessage[]) => list.find((msg) => msg.t === "mini:update" && isOwn(msg));
  return l.steps.toReversed().flatMap((step) => {
    const { text, undone, at, did, back } = step;
    if (text || undone || !spans.some(({ from, to }) => at >= from && at <= to)) return [];
    const [made, was] = [own(did), own(back)];
    if (made?.t !== "mini:update" || was?.t !== "mini:update") return [];
    const fell = made.hp === 0 && hero.sheet.hpCur > 0;
    const isAgain = made.conc === false && Boolean(was.concOn) && hero.ch.concentration === was.concOn;
    if (!fell && !isAgain) return [];
    const later = l.steps.filter((one) => one.at > at && !one.undone);
    const isOver = (msg: BoardMessage) =>
      later.some((one) => one.did.some((other) => subjectAt(other) === subjectAt(msg)));
    const others = back.filter((msg) => msg.t !== "combat:set" && !isOwn(msg) && !isOver(msg));
    const came = made.conds?.filter(({ id }) => !was.conds?.some((one) => one.id === id)).map(({ id }) => id) ?? [];
    const conds = conditionsOf(mini).filter(({ id }) => !came.includes(id));
    const { conc, concOn } = was;
    const risen = { t: "mini:update" as const, id: token, conds, ...(isAgain && { conc, concOn }) };
    return { step, board: [risen, ...others] };
  });
}
