// What a creature's traits add to its attacks: more damage under some condition, and weapons that count as magical.
import type { TraitRow } from "../../catalogue/rows";
import { asText } from "../../core/read";
import { type Option, plainName } from "../options";

const EXTRA = /\bdeals? an extra \d+ \((\d+d\d+)\)(?: ([a-z]+))? damage\b/i;
const WITH = /\bwith an? ([A-Z][\w' ]*?) attack\b/;
const MAGICAL = /\bweapon attacks are magical\b/i;

/** Completes a creature's attacks, in place. The DM ticks what counts: nobody is asked. */
export function addTraits(list: readonly Option[], traits: readonly TraitRow[]): void {
  const attacks = list.filter(({ kind, id }) => kind === "attack" && id.startsWith("m:"));
  const isMagical = traits.some(({ text }) => MAGICAL.test(asText(text)));
  for (const opt of attacks) opt.magic = isMagical;
  for (const { name, text } of traits) {
    const told = asText(text).replace(/\s+/g, " ");
    const [, dice, type] = EXTRA.exec(told) ?? [];
    if (!dice || /\balready include\b/i.test(told)) continue;
    const attack = WITH.exec(told)?.[1];
    for (const opt of attacks) {
      const isMeant = attack
        ? plainName(opt.name) === attack
        : !/\bmelee weapon attacks\b/i.test(told) || opt.range?.reach;
      if (!isMeant) continue;
      const rider = { label: plainName(name), when: "tick" as const, dice, type: type ?? opt.dmg[0]?.type ?? null };
      opt.riders = [...(opt.riders ?? []), rider];
    }
  }
}
