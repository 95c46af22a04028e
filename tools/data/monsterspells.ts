// A creature's spellcasting: "caster: level 9, INT, DC 14, +6" and below it one line for each kind of use.
import { ABILITY } from "../../src/apps/codex/vocabulary";
import type { MonsterSpellBlock, TraitRow } from "../../src/catalogue/rows";
import { ABILS } from "../../src/core/board/limits";
import type { AbilityCode } from "../../src/core/board/types";
import type { Creature } from "./actions";
import { type Card, fault, field, oneOf, splitList } from "./cards";
import { ordinal } from "./words";

export interface Casting {
  block: MonsterSpellBlock;
  short: TraitRow; // for the running text, which need not repeat the spells
  spells: string[];
  often: Record<string, string>; // spell name to how often
  dc: number | null;
  attack: number | null;
}

export function spellBlock(part: Card, creature: Creature): Casting {
  const { year, called, book } = creature;
  const value = field(part, "caster", year) ?? "";
  const [, level, ability = "", dc, attack] =
    /^(?:level (\d+), )?([A-Z]{3})(?:, DC (\d+))?(?:, ([+-]\d+))?$/.exec(value) ?? [];
  if (!ability) fault(part, `caster "${value}" does not read like "level 9, INT, DC 14, +6"`);
  const name = ABILITY[oneOf(part, "the ability", ability as AbilityCode, ABILS)];
  const classList = field(part, "list", year);
  const without = field(part, "without", year); // "material components"

  const figures = [dc && `spell save DC ${dc}`, attack && `${attack} to hit with spell attacks`]
    .filter(Boolean)
    .join(", ");
  const rank = level
    ? `The ${called} is a${/^(8|11|18)$/.test(level) ? "n" : ""} ${ordinal(Number(level))}-level spellcaster. Its`
    : `The ${called}'s`;
  const header = `${rank} spellcasting ability is ${name}${figures ? ` (${figures})` : ""}. It ${level ? `has these ${classList ? `${classList} ` : ""}spells prepared` : `can cast these spells${without ? ` without ${without}` : ""}`}:`;

  const lines: { label: string; spells: string[] }[] = [];
  const after: string[] = [];
  const often: Record<string, string> = {};
  const spells: string[] = [];
  for (const { text } of part.body) {
    const line = /^([^:]{3,40}): (.+)$/.exec(text);
    if (!line) {
      if (text) after.push(text);
      continue;
    }
    const label = line[1]!;
    const names = splitList(line[2]!, /,\s*(?![^(]*\))/).map((given) => {
      const [, bare = given, remark = ""] = /^(.+?)(\*| \(.+\))?$/.exec(given) ?? [];
      const spell = book.spells.get(bare.toLowerCase());
      if (!spell) fault(part, `there is no spell "${bare}"`);
      else {
        spells.push(spell);
        often[spell] = label.startsWith("Cantrips") ? "at will" : label.toLowerCase();
      }
      return `${spell ?? bare}${remark}`;
    });
    lines.push({ label, spells: names });
  }
  if (!lines.length) fault(part, "lists no spells");
  const shows = part.name.startsWith("Trait: ") ? "trait" : "action";
  const block: MonsterSpellBlock = { name: part.name.replace(/^[\w ]+: /, ""), shows, header, lines };
  if (after.length) block.footer = after.join("\n");
  return {
    block,
    short: { name: block.name ?? "", text: level ? `${ordinal(Number(level))}-level spellcaster.` : "See its spells." },
    spells,
    often,
    dc: dc ? Number(dc) : null,
    attack: attack ? Number(attack) : null,
  };
}
