// What a background gives, in words. The rows hold it as fields, and tell only its story as a text.

import { record as fieldsOf } from "../../core/read";
import { capital } from "../../core/words";
import { listOf, numberOf, recordsOf, textOf, textsOf } from "../../reading/fields";
import type { CorpusRecord } from "./corpus";
import { abilityWords, skillWords } from "./shorthand";

/** What the player picks from, by its code in a kit. */
const CHOICES: ReadonlyMap<string, string> = new Map([
  ["focusSpellcastingHoly", "any holy symbol"],
  ["instrumentMusical", "any musical instrument"],
  ["setGaming", "any gaming set"],
  ["toolArtisan", "any artisan's tools"],
]);

function thingWords(thing: Readonly<Record<string, unknown>>): string {
  const gold = numberOf(thing.gp);
  const [name, label] = [textOf(thing.item), textOf(thing.label)];
  const choice = textOf(thing.choose) && (CHOICES.get(textOf(thing.choose)) ?? "a thing of your choice");
  const what = name ? name + (label && ` (${label})`) : textOf(thing.special) || choice;
  const count = numberOf(thing.qty) ?? 1;
  return [what && count > 1 ? `${what} ×${count}` : what, gold !== null && `${gold} gp`].filter(Boolean).join(", ");
}

/** A kit as its lines: "(A) Robe, 8 gp; or (B) 50 gp". */
function kitWords(kit: unknown): string {
  const groups = recordsOf(fieldsOf(kit).groups).map(({ options }) => {
    const ways = Object.entries(fieldsOf(options)).map(([letter, things]) => {
      const words = recordsOf(listOf(things)).map(thingWords).filter(Boolean).join(", ");
      return letter === "_" ? words : `(${letter}) ${words}`;
    });
    return ways.join("; or ");
  });
  return groups.filter(Boolean).join("; ");
}

/** "Magic Initiate; Cleric" is that feat with the cleric's spells. */
export function featWords(feat: string): string {
  const [name = "", ...remarks] = feat.split("; ");
  return remarks.length ? `${name} (${remarks.join(", ")})` : name;
}

/** Everything that a background gives, each with its label; empty where it gives none. */
export function backgroundFacts(background: CorpusRecord): [label: string, value: string][] {
  return [
    ["Ability scores", abilityWords(textOf(background.ability))],
    ["Feat", textsOf(background.feats).map(featWords).join(", ")],
    ["Skills", skillWords(textsOf(background.skills).join(", "))],
    ["Tools", capital(textsOf(background.tools).join(", "))],
    ["Languages", capital(textsOf(background.languages).join(", "))],
    ["Equipment", capital(kitWords(background.equipment))],
  ];
}
