// The Sheet tab's card for rests and Hit Dice.

import { button, card, el, hint, row } from "../../../core/elements";
import { keepDrawn } from "../../../core/repaint";
import type { Sheet } from "../../../rules/types";
import { confirmLongRest, doRest, hitDieButtons } from "./rests";
import { fightOn, hdLog, REST_BLOCKED } from "./rests/rest";

const keptRest = keepDrawn<HTMLElement>();

/** The card "Rest", the same one again while nothing on it changes. */
export function restCard(s: Sheet): HTMLElement {
  const isFighting = fightOn();
  return keptRest([s, isFighting, ...hdLog(s.char.id)], () => drawCard(s, isFighting));
}

function drawCard(s: Sheet, isFighting: boolean): HTMLElement {
  const rests = [
    button("Short rest", () => doRest(s, "short"), "wide"),
    button("Long rest", () => confirmLongRest(s), "wide"),
  ];
  for (const rest of rests) {
    rest.disabled = isFighting;
    if (isFighting) rest.title = REST_BLOCKED;
  }
  const made = card("Rest", row(...rests));
  if (isFighting) made.append(hint(`${REST_BLOCKED} - rest when the DM ends it.`));
  const dice = row(...hitDieButtons(s), el("span", null, `Hit Dice: ${s.hdLeft} of ${s.level} left`));
  dice.classList.add("spread");
  made.append(dice, ...spentDice(s), hint(restWords(s)));
  return made;
}

function spentDice(s: Sheet): HTMLElement[] {
  const spent = hdLog(s.char.id);
  if (!spent.length) return [];
  const rolls = spent.map(({ faces, die, con, total }) => {
    const bonus = con ? ` ${con < 0 ? "-" : "+"} ${Math.abs(con)}` : "";
    return `d${faces} ${die ?? "?"}${bonus} = ${total}`;
  });
  const line = el("p", null, `Spent this rest: ${rolls.join(" · ")} `);
  line.append(el("b", null, `Healed ${spent.reduce((sum, { heal }) => sum + heal, 0)}`));
  return [line];
}

function restWords(s: Sheet): string {
  const dice = s.char.edition === "one" ? "every spent Hit Die" : "half your Hit Dice back";
  const pact = s.casting?.pact ? ", and your pact slots" : "";
  return `Long rest: full HP, all spell slots, every resource, and ${dice}. Short rest: short-rest resources${pact}; spend Hit Dice above to heal.`;
}
