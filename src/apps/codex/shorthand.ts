// What the data says in shorthand, put into words.

import { abilityNamesIn as namesIn, SKILLS } from "../../catalogue/data/abilities";

const COUNTS = ["no", "one", "two", "three", "four", "five", "six"];

const SKILL_NAMES = new Map(SKILLS.map(({ id, name }) => [id as string, name]));
const SKILL_IDS = new RegExp(`\\b(?:${[...SKILL_NAMES.keys()].join("|")})\\b`, "g");

/** "choose 2 from arcana, history" with the skills by their names. */
export function skillWords(text: string): string {
  return text.replace(SKILL_IDS, (id) => SKILL_NAMES.get(id) ?? id);
}

/** Things with how many there are of each: "2 Dagger" is "Dagger ×2", "rope (feet) x50" is "rope (50 feet)". */
export function countedWords(kit: string): string {
  return kit
    .replace(/\b(\d{1,3}) (?!gp\b)([^,;\n]{1,80}?)(?=[,;\n]| or \(|$)/g, "$2 ×$1")
    .replace(/\((\w{1,20})\) x(\d{1,3})/g, "($2 $1)")
    .replace(/ x(?=\d)/g, " ×");
}

/** One increase: "+1 to 1 of STR, DEX" is "+1 to Strength or Dexterity", "+30 MAX" is "up to 30". */
function increaseWords(part: string): string {
  const [, limit] = /^\+(\d+) MAX$/.exec(part) ?? [];
  if (limit) return `up to ${limit}`;
  const [, bonus, count, codes = ""] = /^(\+\d+) to (\d) of (.+)$/.exec(part) ?? [];
  if (!bonus) return namesIn(part);
  const names = namesIn(codes).split(", ");
  if (names.length === COUNTS.length - 1) return `${bonus} to ${COUNTS[Number(count)]} of your choice`;
  const last = names.pop();
  return count === "1"
    ? `${bonus} to ${names.join(", ")} or ${last}`
    : `${bonus} to ${COUNTS[Number(count)]} of ${names.join(", ")} and ${last}`;
}

/** What a species or feat adds to ability scores, in words. A feat's choices are alternatives. */
export function abilityWords(shorthand: string): string {
  const [, three] = /^\+2\/\+1 from ([A-Z, ]+);/.exec(shorthand) ?? [];
  if (three) return `${namesIn(three)}: +2 to one and +1 to another, or +1 to each`;
  const parts = shorthand.split("; ").filter((part) => /^\+\d+ (to \d of |MAX$|STR|DEX|CON|INT|WIS|CHA)/.test(part));
  if (!parts.length) return shorthand;
  const isChoice = (part: string | undefined) => part?.includes(" of ") === true;
  return parts
    .map((part, at) => {
      const before = at === 0 ? "" : isChoice(part) && isChoice(parts[at - 1]) ? ", or " : ", ";
      return before + increaseWords(part);
    })
    .join("");
}
