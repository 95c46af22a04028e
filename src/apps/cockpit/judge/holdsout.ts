// Traits by which a creature stays on its feet when damage would bring it down.
import type { Option } from "../../../combat/options";
import type { Mini } from "../../../core/board/types";
import { newId } from "../../../core/chance";
import type { Draft } from "../draft";
import { beastAt } from "../people";
import type { Act, Scene } from "../types";

/** What is known of damage beside its amount. */
export interface Harm {
  crit?: boolean; // from a critical hit
  types?: readonly string[]; // empty or absent where nobody said
}

/** One such trait. */
interface Toughness {
  name: RegExp; // of the trait
  holds: (n: number, harm: Harm, text: string) => boolean; // whether it helps against this
  dc?: (n: number) => number; // the Constitution save that decides; without one it always helps
  once?: true; // until a rest
}

const TOUGH: readonly Toughness[] = [
  {
    name: /^undead fortitude\b/i,
    holds: (_, { crit, types = [] }) => !crit && !types.includes("radiant"),
    dc: (n) => 5 + n,
  },
  {
    name: /^relentless\b/i,
    holds: (n, _, text) => n <= Number(/\bif (\d+) damage or less\b/i.exec(text)?.[1] ?? 0),
    once: true,
  },
];

/** The id of the save by which a creature stays on its feet. */
export const HOLDS_OUT = "std:hold-out";

/**
 * Whether a creature that damage would bring down keeps 1 hit point, and what that takes: a save that is still to be rolled, or
 * its one time until a rest.
 */
export function holdsOut(draft: Draft, mini: Mini, n: number, harm: Harm, now: number): boolean {
  const found = toughness(mini, n, harm, draft.scene);
  if (!found) return false;
  const { name, dc } = found;
  if (dc !== undefined) draft.keep(saveOf(mini, name, dc, now));
  else {
    const day = { ...mini.uses?.day, [name]: 1 };
    draft.set(mini.id, { uses: { ...mini.uses, day } });
    draft.say(`${mini.name} stays on its feet with 1 hit point: ${name}.`);
  }
  return true;
}

function toughness(mini: Mini, n: number, harm: Harm, scene: Scene): { name: string; dc?: number } | null {
  for (const trait of beastAt(mini, scene)?.row.traits_list ?? []) {
    const rule = TOUGH.find(({ name }) => name.test(trait.name ?? ""));
    const name = (trait.name ?? "").replace(/ *\(.*/, "");
    if (!rule?.holds(n, harm, trait.text ?? "") || (rule.once && mini.uses?.day?.[name])) continue;
    return { name, ...(rule.dc && { dc: rule.dc(n) }) };
  }
  return null;
}

function saveOf(mini: Mini, name: string, dc: number, now: number): Act {
  const about = { range: null, dmg: [], text: "", ability: "con" as const, dc };
  const opt: Option = { id: HOLDS_OUT, name, slot: "free", kind: "save", ...about };
  const own = { by: mini.id, charId: null, opt, cost: {}, area: null };
  return { id: `hold:${newId()}`, at: now, ...own, state: "begun", targets: [{ id: mini.id }] };
}
