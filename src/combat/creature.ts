// What a stat block says in words, as values: what its creature resists, how well it saves, how far it reaches.
import type { AbilityKey, MonsterRow } from "../catalogue/rows";
import { CONDS } from "../core/board/limits";
import type { ConditionId } from "../core/board/types";
import { asText } from "../core/read";
import { listOf, modOf, type Option } from "./options";
import type { Defences } from "./resolve";

/** The text behind one heading: "Resistances: cold; Immunities: poison". */
const listed = (wri: string | null | undefined, heading: string) =>
  new RegExp(`(?:^|; *)${heading}: *(.*?)(?=; *(?:[A-Z][a-z]+ )?[A-Z][a-z]+:|$)`).exec(asText(wri))?.[1] ?? "";

const TYPE =
  /^(acid|bludgeoning|cold|fire|force|lightning|necrotic|piercing|poison|psychic|radiant|slashing|thunder)\b */i;
const PHYSICAL = /^(?:bludgeoning|piercing|slashing)$/;

/** The damage types of a list. "Bludgeoning, piercing, and slashing from nonmagical weapons" qualifies all three. */
function typesIn(list: string): Record<string, string> {
  const found: Record<string, string> = {};
  let shared = "";
  for (const part of list.split(/; *|,? and |, */).reverse()) {
    const type = TYPE.exec(part)?.[1]?.toLowerCase();
    const words = part.replace(TYPE, "").trim();
    if (type) found[type] = words || (PHYSICAL.test(type) ? shared : "");
    else if (words) found.all = words; // "damage from spells"
    shared = type && PHYSICAL.test(type) ? found[type]! : "";
  }
  return found;
}

/** The defences that a stat block prints. */
export function defencesOf(wri: string | null | undefined): Required<Defences> {
  const types = (heading: string) => typesIn(listed(wri, heading));
  return { resist: types("Resistances"), immune: types("Immunities"), vuln: types("Vulnerabilities") };
}

/** The conditions that a creature cannot have. */
export function immuneTo(wri: string | null | undefined): ConditionId[] {
  const words = listed(wri, "Condition Immunities").toLowerCase();
  return CONDS.filter((id) => new RegExp(`\\b${id}\\b`).test(words));
}

/** What a creature adds to a saving throw. */
export function saveBonus(
  monster: Pick<MonsterRow, AbilityKey | "saves"> | null | undefined,
  ability: AbilityKey,
): number {
  const printed = new RegExp(`\\b${ability}[a-z]* ?([-+−]\\d+)`, "i").exec(asText(monster?.saves))?.[1];
  return printed ? Number(printed.replace("−", "-")) : modOf(monster?.[ability]);
}

/** Feet within which a creature can strike whoever walks away: the reach of its longest melee attack, 0 without one. */
export function strikeReach(options: readonly Option[]): number {
  const melee = listOf(options).filter(
    (opt) => opt.kind === "attack" && opt.slot === "action" && !opt.id.startsWith("s:"),
  );
  return Math.max(0, ...melee.map((opt) => opt.range?.reach ?? 0));
}

/** What a creature adds to its initiative. */
export function initBonus({ init_bonus, dex }: Pick<MonsterRow, "init_bonus" | "dex">): number {
  return typeof init_bonus === "number" ? init_bonus : modOf(dex);
}

/** Legendary resistances that a stat block has a day. */
export function legendaryResist(monster: Pick<MonsterRow, "traits_list"> | null | undefined): number {
  const printed = listOf(monster?.traits_list).map(
    ({ name }) => /^legendary resistance \((\d+)/i.exec(name ?? "")?.[1],
  );
  return Number(printed.find(Boolean) ?? 0);
}

/** Uses a day that a name or a frequency states: 3 in "(3/Day)"; 0 for none. */
export const usesPerDay = (text: string) => Number(/(\d+)\s*\/\s*day\b/i.exec(text)?.[1] ?? 0);

/** An ability that comes back on a die, by the name of its action: "Fire Breath (Recharge 5–6)"; null for any other. */
export function rechargeOf(action: string): { name: string; min: number } | null {
  const min = /\(recharge (\d)/i.exec(action)?.[1];
  return min ? { name: action.replace(/\s*\(recharge[^)]*\)/i, "").trim(), min: Number(min) } : null;
}
