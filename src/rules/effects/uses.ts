// Limited uses of classes and of species traits.

import { editionOf } from "../../catalogue/data";
import type { AbilityMap, ClassRow } from "../../catalogue/rows";
import { FEATURES, type FeatureUses } from "../../combat/features";
import { slug } from "../../combat/options";
import type { RestKind } from "../../core/bus/types";
import { READ_MAX } from "../grants";
import { SPECIES_SPELL, tableNum } from "../tables";
import type { ResourceEntry } from "../types";

const USES = Object.values(FEATURES).flatMap(({ uses }) => uses ?? []);

/** The counts that a class table's column gives, by its label in lower case. */
const BY_COLUMN = new Map(USES.flatMap((uses) => (uses.column ? [[uses.column, uses] as const] : [])));

/** The pools of one class at its own level. `held` tells whether the character has a subclass's feature. */
export function resources(
  cls: ClassRow | null | undefined,
  level: number,
  mods: Partial<AbilityMap<number>>,
  held: (feature: string) => boolean = () => false,
): ResourceEntry[] {
  if (!cls) return [];
  const who = { level, ed: editionOf(cls), mods };
  const pools = new Map<string, ResourceEntry>();
  const add = ({ name, back, back2024, pool }: FeatureUses, max: number | null) => {
    if (pools.has(name) || !max || max < 1) return;
    const rest = (who.ed === "one" && back2024) || (typeof back === "function" ? back(who) : back);
    pools.set(name, { key: slug(name).replaceAll("-", "_"), name, max, rest, ...(pool && { pool }) });
  };

  for (const { label } of (cls.table?.columns ?? []).filter(Boolean)) {
    const uses = BY_COLUMN.get(String(label).toLowerCase());
    if (uses) add(uses, tableNum(cls, label, level));
  }
  for (const uses of USES) {
    const own = uses.of?.find(
      ({ cls: name, from, ed }) => name === cls.name && level >= from && (ed ?? who.ed) === who.ed,
    );
    if (own && (!own.sub || held(uses.name))) add(uses, own.max(who));
  }
  return [...pools.values()];
}

// ---------------------------------------------------------------- species traits

/** How often a species trait may be used. */
export interface TraitLimit {
  max: number;
  rest: RestKind; // the rest that brings the uses back
  minLevel: number; // character level from which the trait holds
  open: boolean; // that level is reached
}

const REST = "(short or long|long or short|short|long) rest";
const OPENING_LEVEL =
  /^\s*(?:when you reach|starting at|once you reach|beginning at) (?:character level (\d{1,2})|(\d{1,2})(?:st|nd|rd|th) level)/i;
const BY_PROFICIENCY = new RegExp(
  `a number of times equal to your proficiency bonus\\b[^.]*?regain all (?:expended uses|of them|uses) when you finish an? ${REST}`,
  "i",
);
const ONCE = new RegExp(
  `\\b(?:can['’]t|cannot|can not) (?:use|do so|do this)\\b[^.]*?again until you (?:finish|complete) an? ${REST}`,
  "i",
);

/** The limit that a trait states for itself; null when it states none, or one that belongs to a spell it casts. */
export function speciesResource(trait: { text?: string | null }, prof: number, level: number): TraitLimit | null {
  const text = (trait.text ?? "").slice(0, READ_MAX).replace(/\s+/g, " ");
  const byProficiency = BY_PROFICIENCY.exec(text);
  const found = byProficiency ?? ONCE.exec(text);
  if (!found) return null;
  const sentence = text.slice(text.lastIndexOf(".", found.index) + 1, found.index + found[0].length);
  const about = byProficiency ? text.slice(Math.max(0, found.index - 200), found.index) : sentence;
  if (SPECIES_SPELL.test(about)) return null;

  const opening = OPENING_LEVEL.exec(text);
  const minLevel = Number(opening?.[1] ?? opening?.[2] ?? 1);
  return {
    max: byProficiency ? Math.max(1, prof) : 1,
    rest: /short/i.test(found[1]!) ? "short" : "long",
    minLevel,
    open: level >= minLevel,
  };
}
