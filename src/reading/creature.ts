// What every stat block reads and shows alike, whatever else each app puts into its own. Rows of packs are not trusted: a
// malformed part costs only itself.
import { ABILS } from "../catalogue/data/abilities";
import type { AbilityKey, MonsterRow } from "../catalogue/rows";
import { el, h, pressable } from "../core/elements";
import { asText, isRecord } from "../core/read";
import { listOf, numberOf, textOf, textsOf } from "./fields";

/** A trait, as its row has it. */
export interface Trait {
  name: string; // may be empty
  text: string;
}

/** An action of any sort, read for play. */
export interface CreatureAction extends Trait {
  hit: number | null; // attack bonus
  dc: string; // of its saving throw: "14 CON", "13"; empty for none
  damage: { dice: string; type: string }[]; // the dice without blanks; the type may be empty
}

const partsOf = (list: unknown) => listOf(list).filter(isRecord);

export function traitsOf({ traits_list }: Pick<MonsterRow, "traits_list">): Trait[] {
  return partsOf(traits_list).map(({ name, text }) => ({ name: asText(name), text: asText(text) }));
}

export function actionsOf({ attacks }: Pick<MonsterRow, "attacks">): CreatureAction[] {
  return partsOf(attacks).map(({ name, text, hit, dc, dmg }) => ({
    name: asText(name),
    text: asText(text),
    hit: numberOf(hit),
    dc: dcText(dc),
    damage: partsOf(dmg)
      .map(({ dice, type }) => ({ dice: asText(dice).replace(/\s+/g, ""), type: asText(type) }))
      .filter(({ dice }) => dice),
  }));
}

function dcText(dc: unknown): string {
  if (!isRecord(dc)) return asText(dc);
  const value = asText(dc.val);
  return value && `${value} ${asText(dc.abil).toUpperCase()}`.trim();
}

/** The spells of a creature, line by line: "At will: Light, Sacred Flame". */
export function spellLinesOf({ spell_blocks }: Pick<MonsterRow, "spell_blocks">): string[] {
  return partsOf(spell_blocks).flatMap(({ name, header, lines, footer }) => {
    const spells = listOf(lines).map((line) => {
      if (!isRecord(line)) return textOf(line);
      const label = textOf(line.label);
      return (label && `${label}: `) + (textsOf(line.spells).join(", ") || textOf(line.text));
    });
    return [textOf(header) || textOf(name), ...spells, textOf(footer)].filter(Boolean);
  });
}

/** A signed number as it is printed, with a true minus sign. */
export const signed = (n: number): string => `${n < 0 ? "−" : "+"}${Math.abs(n)}`;

/** The six ability scores, each a tile; `large` says which of its two figures is. With `onTap` they throw dice. */
export function scoreTiles(
  creature: Partial<Record<AbilityKey, unknown>>,
  large: "score" | "modifier",
  onTap?: (ability: AbilityKey, modifier: number) => void,
): HTMLElement {
  const tiles = ABILS.map((code) => {
    const score = numberOf(creature[code]);
    const label = code.toUpperCase();
    if (score === null) {
      return h("div", { class: "tile", role: "img", "aria-label": `${label} unknown` }, [
        el("span", "lab", label),
        el("b", "fig", "—"),
      ]);
    }
    const modifier = Math.floor((score - 10) / 2);
    const figures = [`${score}`, signed(modifier)];
    if (large === "modifier") figures.reverse();
    const says = `${label} ${score}, modifier ${modifier < 0 ? "minus" : "plus"} ${Math.abs(modifier)}`;
    const made = h("div", { class: "tile", role: "img", "aria-label": says }, [
      el("span", "lab", label),
      el("b", "fig", figures[0]),
      el("small", "num", figures[1]),
    ]);
    if (!onTap) return made;
    made.classList.add("rolls");
    made.addEventListener("click", () => onTap(code, modifier));
    return pressable(made, `Roll ${says}`);
  });
  return h("div", { class: "scores", role: "group", "aria-label": "Ability scores" }, tiles);
}
