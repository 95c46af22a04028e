import { type Child, el, h } from "../../../core/elements";
import type { Combatant } from "../types";

/** "12 / 30 +5 hit points · AC 16", as it stands over whatever is done with a creature, and what else is told there. */
export function vitals(cls: string | null, { hp, temp, ac }: Combatant, ...more: readonly Child[]): HTMLElement {
  const life = `${hp.cur} / ${hp.max}${temp ? ` +${temp}` : ""}`;
  return h("p", { class: cls }, [el("b", null, life), " hit points · AC ", el("b", null, ac), ...more]);
}

/** " · initiative 17"; nothing before it is rolled. */
export const rolled = ({ init }: Combatant): Child[] => (init === null ? [] : [" · initiative ", el("b", null, init)]);
