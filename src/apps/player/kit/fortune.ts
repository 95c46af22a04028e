// What the oracle answers and the generators make. Pure but for the dice, which are those of core/chance.
import { die, pick } from "../../../core/chance";
import {
  AND_TWISTS,
  BUT_TWISTS,
  COMPLICATIONS,
  NAME_PARTS,
  type NameStyle,
  NPC_QUIRK,
  NPC_TRAIT,
  NPC_WANT,
  TAVERN_ADJ,
  TAVERN_NOUN,
  TRINKETS,
  WEATHER_DETAIL,
  WEATHER_SKY,
} from "./tables";

/** The four answers. */
export type OracleWord = "Exceptional yes" | "Yes" | "No" | "Exceptional no";

/** The far fifth of a side with that many faces. */
const fifth = (faces: number) => Math.max(1, Math.round(faces / 5));

/** What a roll of 1 to 100 answers when `t` of 100 are a yes; the far fifth of each side is exceptional. */
export function oracleWord(t: number, r: number): OracleWord {
  if (r <= t) return r <= fifth(t) ? "Exceptional yes" : "Yes";
  return r > 100 - fifth(100 - t) ? "Exceptional no" : "No";
}

const from = (list: readonly string[]): string => pick(list) ?? "";

/** A twist to go with an answer, or "" five times in six. */
export function twist(): string {
  return die(6) === 1 ? from(die(2) === 1 ? AND_TWISTS : BUT_TWISTS) : "";
}

// ---------------------------------------------------------------- names

const twoNames = (style: "common" | "dwarvish") => {
  const { a, b, s1, s2 } = NAME_PARTS[style];
  return `${from(a)}${from(b)} ${from(s1)}${from(s2)}`;
};

const NAMES: Readonly<Record<NameStyle, () => string>> = {
  common: () => twoNames("common"),
  dwarvish: () => twoNames("dwarvish"),
  elvish() {
    const { a, m, b } = NAME_PARTS.elvish;
    const first = from(a) + from(m) + from(b);
    return die(2) === 1 ? first : `${first} ${from(a)}${from(b)}`;
  },
  orcish() {
    const { a, b, e } = NAME_PARTS.orcish;
    const first = from(a) + from(b);
    return die(3) === 1 ? `${first} ${from(e)}` : first;
  },
};

/** A name. */
export function makeName(style: NameStyle): string {
  return NAMES[Object.hasOwn(NAMES, style) ? style : "common"]();
}

function tavernName(): string {
  const noun = from(TAVERN_NOUN);
  return die(4) === 1 ? `The ${noun} & ${from(TAVERN_NOUN)}` : `The ${from(TAVERN_ADJ)} ${noun}`;
}

// ---------------------------------------------------------------- generators

export type GeneratorName = "NPC" | "Complication" | "Weather" | "Tavern" | "Trinket";

/** What makes each, in the order offered. */
const GENERATORS: Readonly<Record<GeneratorName, () => string>> = {
  NPC: () => `${from(NPC_TRAIT)}; ${from(NPC_WANT)}; ${from(NPC_QUIRK)}.`,
  Complication: () => from(COMPLICATIONS),
  Weather: () => `${from(WEATHER_SKY)} - ${from(WEATHER_DETAIL)}.`,
  Tavern: tavernName,
  Trinket: () => `${from(TRINKETS).replace(/^./, (letter) => letter.toUpperCase())}.`,
};

/** The generators, in the order offered. */
export const GENERATOR_NAMES = Object.keys(GENERATORS) as readonly GeneratorName[];

/** One result of a generator, as shown and logged. */
export function generate(kind: GeneratorName): string {
  return GENERATORS[kind]();
}
