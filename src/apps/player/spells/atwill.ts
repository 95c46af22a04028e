// Spells that an option of a class lets the character cast at will.
import type { GrantCasting, Sheet } from "../../../rules/types";

/** What options of a class, such as a Warlock's invocations, let the character cast at will. */
export function atWill(s: Pick<Sheet, "features" | "castingClasses" | "casting">): GrantCasting[] {
  return s.features.flatMap(({ picked, name: title, text, src }) => {
    const [, name] = /^You can cast ([^.,]+?)(?: on yourself)? at will\b/.exec(picked ? text : "") ?? [];
    const numbers = s.castingClasses.find((one) => src.startsWith(one.name)) ?? s.casting;
    if (!name || !numbers) return [];
    const { abil, abilMod, dc, atk } = numbers;
    const spells = [{ name, use: "will" as const }];
    return [{ key: `option:${title}`, title, abilUnset: false, abil, abilMod, dc, atk, cantrips: [], spells }];
  });
}
