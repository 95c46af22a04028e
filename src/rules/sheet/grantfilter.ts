// What a grant lets the player pick, as the data writes it: "level=1|school=E;D".
import type { SpellRow } from "../../catalogue/rows";
import { nameMap, own } from "../tables";

/** What a grant lets the player pick, read from a filter such as "level=1|school=E;D". Null: anything. */
export interface GrantFilter {
  levels: number[] | null; // spell levels, 0 for cantrips
  schools: string[] | null; // full names
  classes: string[] | null; // class lists, in any case
  ritual: boolean;
  attack: boolean; // needs an attack roll
  action: boolean; // takes an action to cast
}

const SCHOOL_WORD = nameMap([
  ["A", "Abjuration"],
  ["C", "Conjuration"],
  ["D", "Divination"],
  ["E", "Enchantment"],
  ["V", "Evocation"],
  ["I", "Illusion"],
  ["N", "Necromancy"],
  ["T", "Transmutation"],
]);

/** Reads a filter; parts it does not know are ignored. */
export function grantFilterParts(filter: string | null | undefined): GrantFilter {
  const parts: GrantFilter = {
    levels: null,
    schools: null,
    classes: null,
    ritual: false,
    attack: false,
    action: false,
  };
  for (const part of (filter ?? "").split("|")) {
    const at = part.indexOf("=");
    const key = part.slice(0, at).trim().toLowerCase();
    const value = part.slice(at + 1).trim();
    if (at < 0 || !key || !value) continue;
    const items = value
      .split(";")
      .map((item) => item.trim())
      .filter(Boolean);
    if (key === "level") parts.levels = items.filter((item) => /^\d+$/.test(item)).map(Number);
    else if (key === "school") parts.schools = items.map((item) => own(SCHOOL_WORD, item.toUpperCase()) ?? item);
    else if (key === "class") parts.classes = items;
    else if (key === "spell attack") parts.attack = true;
    else if (key === "time") parts.action = value === "action";
    else if (key.includes("components") && /ritual/i.test(value)) parts.ritual = true;
  }
  return parts;
}

/** Whether a filter asks for cantrips and nothing else. */
export function onlyCantrips(filter: string | null | undefined): boolean {
  const { levels } = grantFilterParts(filter);
  return levels?.length === 1 && levels[0] === 0;
}

const SPELL_ORDINAL = ["cantrip", "1st", "2nd", "3rd", "4th", "5th", "6th", "7th", "8th", "9th"];

function levelWords(levels: readonly number[] | null): string {
  const [level = 0, ...more] = levels ?? [];
  if (!levels?.length) return "spell";
  if (more.length) return `spell of level ${levels.join("/")}`;
  return level ? `${SPELL_ORDINAL[level]}-level spell` : "cantrip";
}

/** A filter in words: "Enchantment or Divination 1st-level spell". */
export function grantFilterWords(filter: string | null | undefined): string {
  const { levels, schools, classes, ritual, attack } = grantFilterParts(filter);
  const listed = [schools, classes].map((names) => names?.join(" or ")).filter(Boolean);
  let words = [...listed, levelWords(levels)].join(" ");
  if (ritual) words = /spell$/.test(words) ? words.replace(/spell$/, "ritual spell") : `${words} with the ritual tag`;
  return attack ? `${words} that needs an attack roll` : words;
}

/** Whether a spell satisfies a filter. */
export function spellMatchesGrant(spell: SpellRow | null | undefined, filter: string | null | undefined): boolean {
  if (!spell) return false;
  const { levels, schools, classes, ritual, attack, action } = grantFilterParts(filter);
  const onList = (name: string) => spell.classes?.some((cls) => cls.toLowerCase() === name.toLowerCase());
  return (
    (!levels || levels.includes(Math.trunc(Number(spell.level ?? 0)))) &&
    (!schools || schools.includes(spell.school ?? "")) &&
    (!classes || classes.some(onList)) &&
    (!ritual || !!spell.ritual) &&
    (!attack || !!spell.cast?.attack) &&
    (!action || /^(1 )?action\b/i.test(spell.casting_time ?? ""))
  );
}
