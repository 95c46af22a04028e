// What a choice takes: "(item key or flag open) & gold 5".
import { ABIL_NAMES, ABILS, fmtMod } from "../../../catalogue/data";
import { isNumber, isRecord } from "../../../core/read";
import { own } from "../../../rules/tables/namemap";
import { type Adventure, abilOf, isId, MAX_AMOUNT, type Requirement, type RequirementAtom, skillOf } from "../format";

/** Groups that may stand inside each other. */
const MAX_DEPTH = 12;
const TOO_DEEP = "a requirement is nested too deeply";
/** Open parentheses at one place of a text; most of them may be superfluous. */
const MAX_OPEN = 100;

type Group = Exclude<Requirement, RequirementAtom>;
type Operator = "all" | "any";

interface Token {
  text: string; // as written
  mark?: "(" | ")" | Operator; // what it does, when it is no condition
  atom?: () => RequirementAtom | string; // the condition, or what is wrong with it
}

/** Reads "(item key or flag open) & gold 5". Both null for an empty text; only a message for a bad one. */
export function parseRequires(text: string): { req: Requirement | null; error: string | null } {
  const tokens = tokensOf(text);
  if (typeof tokens === "string") return { req: null, error: tokens };
  if (!tokens.length) return { req: null, error: null };
  const reader = { tokens, at: 0 };
  const req = readExpression(reader, 0);
  if (typeof req === "string") return { req: null, error: req };
  if (reader.at < tokens.length) return { req: null, error: 'a ")" has no "("' };
  return isTooDeep(req, 0) ? { req: null, error: TOO_DEEP } : { req, error: null };
}

// ---------------------------------------------------------------- reading

/** What can stand in a requirement; each pattern is tried at one place, in this order. */
const TOKENS: readonly [pattern: RegExp, read: (found: readonly string[]) => Omit<Token, "text">][] = [
  [/[()]/y, ([mark]) => ({ mark: mark as "(" | ")" })],
  [/&/y, () => ({ mark: "all" })],
  [/or\b/iy, () => ({ mark: "any" })],
  [
    /(!?)\s*(item|flag)\s+([a-z0-9][a-z0-9-]*)/iy,
    ([, not, kind, name]) => ({ atom: () => holds(Boolean(not), kind!.toLowerCase() === "item", name!.toLowerCase()) }),
  ],
  [/gold\s+(\d+)/iy, ([, amount]) => ({ atom: () => ({ gold: atLeast(amount) }) })],
  [
    /skill\s+([a-z][a-z\s]*)(?<=\s)([+-]?\d+)/iy,
    ([, name, min]) => ({
      atom: () => {
        const skill = skillOf(name!);
        return skill ? { skill: skill.name, min: atLeast(min) } : `"${name!.trim()}" is not a skill`;
      },
    }),
  ],
  [
    /ability\s+([a-z]+)\s+([+-]?\d+)/iy,
    ([, word, min]) => ({
      atom: () => {
        const ability = abilOf(word!);
        return ability ? { ability, min: atLeast(min) } : `"${word}" is not an ability`;
      },
    }),
  ],
];

const atLeast = (digits = ""): number => Math.max(-MAX_AMOUNT, Math.min(MAX_AMOUNT, Number(digits))) + 0;

function holds(not: boolean, isItem: boolean, name: string): RequirementAtom {
  if (isItem) return not ? { notItem: name } : { item: name };
  return not ? { notFlag: name } : { flag: name };
}

/** The text in pieces, or what is wrong with it. */
function tokensOf(text: string): Token[] | string {
  const tokens: Token[] = [];
  const blank = /\s*/y;
  for (let at = 0; ; ) {
    blank.lastIndex = at;
    blank.exec(text);
    at = blank.lastIndex;
    if (at === text.length) return tokens;
    let found: RegExpExecArray | null = null;
    for (const [pattern, read] of TOKENS) {
      pattern.lastIndex = at;
      found = pattern.exec(text);
      if (!found) continue;
      tokens.push({ text: found[0], ...read(found) });
      at = pattern.lastIndex;
      break;
    }
    if (!found) return `cannot read "${text.slice(at).trim()}" (try "item key", "!flag alarm", "gold 5")`;
  }
}

interface Reader {
  tokens: readonly Token[];
  at: number; // index of the next one
}

/** A run of terms with one operator between them, up to its ")" or the end. A text says what is wrong. */
function readExpression(reader: Reader, open: number): Requirement | string {
  const terms: Requirement[] = [];
  let operator: Operator | null = null;
  for (;;) {
    const term = readTerm(reader, open);
    if (typeof term === "string") return term;
    terms.push(term);
    const next = reader.tokens[reader.at];
    if (!next || next.mark === ")") break;
    if (next.mark !== "all" && next.mark !== "any") return `"${next.text}": join requirements with & or "or"`;
    if (operator && operator !== next.mark) return 'mixing & and "or" needs parentheses';
    operator = next.mark;
    reader.at++;
  }
  if (!operator) return terms[0]!;
  return operator === "all" ? { all: terms } : { any: terms };
}

function readTerm(reader: Reader, open: number): Requirement | string {
  const token = reader.tokens[reader.at++];
  if (!token) return "the requirement ends too soon";
  if (token.atom) return token.atom();
  if (token.mark !== "(") return `"${token.text}" is in the wrong place`;
  if (open >= MAX_OPEN) return TOO_DEEP;
  const inner = readExpression(reader, open + 1);
  if (typeof inner === "string") return inner;
  return reader.tokens[reader.at++]?.mark === ")" ? inner : 'a "(" is not closed';
}

// ---------------------------------------------------------------- walking

const isGroup = (requirement: Requirement): requirement is Group => "all" in requirement || "any" in requirement;
const membersOf = (group: Group): Requirement[] => ("all" in group ? group.all : group.any);

function isTooDeep(requirement: Requirement, depth: number): boolean {
  if (depth > MAX_DEPTH) return true;
  return isGroup(requirement) && membersOf(requirement).some((member) => isTooDeep(member, depth + 1));
}

/** Every single condition in a requirement, in reading order. */
export function requireAtoms(requirement: Requirement): RequirementAtom[] {
  return isGroup(requirement) ? membersOf(requirement).flatMap(requireAtoms) : [requirement];
}

/** A requirement as text. */
export function requiresText(requirement: Requirement): string {
  if (isGroup(requirement)) {
    const texts = membersOf(requirement).map((member) =>
      isGroup(member) ? `(${requiresText(member)})` : requiresText(member),
    );
    return texts.join("all" in requirement ? " & " : " or ");
  }
  if ("item" in requirement) return `item ${requirement.item}`;
  if ("notItem" in requirement) return `!item ${requirement.notItem}`;
  if ("flag" in requirement) return `flag ${requirement.flag}`;
  if ("notFlag" in requirement) return `!flag ${requirement.notFlag}`;
  if ("gold" in requirement) return `gold ${requirement.gold}`;
  if ("skill" in requirement) return `skill ${requirement.skill} ${requirement.min}`;
  return `ability ${requirement.ability} ${requirement.min}`;
}

/** What a player reads when a requirement is not met. */
export function requireWords(requirement: Requirement, adventure: Adventure): string {
  const words = (member: Requirement) => requireWords(member, adventure);
  const item = (id: string) => own(adventure.items, id)?.name || id;
  const flag = (id: string) => own(adventure.flags, id) || id;
  if ("all" in requirement) return requirement.all.map(words).join("; ");
  if ("any" in requirement) {
    return `Needs one of: ${requirement.any.map((member) => words(member).replace(/^Needs /, "")).join(", or ")}`;
  }
  if ("item" in requirement) return `Needs the ${item(requirement.item)}`;
  if ("notItem" in requirement) return `Not while carrying the ${item(requirement.notItem)}`;
  if ("flag" in requirement) return `Needs: ${flag(requirement.flag)}`;
  if ("notFlag" in requirement) return `Not now: ${flag(requirement.notFlag)}`;
  if ("gold" in requirement) return `Needs ${requirement.gold} gold`;
  const what = "skill" in requirement ? requirement.skill : ABIL_NAMES[requirement.ability];
  return `Needs ${what} ${fmtMod(requirement.min)}`;
}

// ---------------------------------------------------------------- data

/**
 * What is wrong with a received requirement, or null; `depth` counts the groups around it, of which there may be twelve.
 * `isName` says what can name an item or a flag.
 */
export function checkRequire(value: unknown, depth = 0, isName: (value: unknown) => boolean = isId): string | null {
  if (depth > MAX_DEPTH) return TOO_DEEP;
  if (!isRecord(value)) return "a requirement is not an object";
  if (value.all !== undefined || value.any !== undefined) {
    const members = value.all ?? value.any;
    if (!Array.isArray(members) || !members.length) return "all/any must be a non-empty list";
    for (const member of members) {
      const problem = checkRequire(member, depth + 1, isName);
      if (problem) return problem;
    }
    return null;
  }
  const isAtom =
    [value.item, value.notItem, value.flag, value.notFlag].some(isName) ||
    (isNumber(value.gold) && value.gold >= 0) ||
    (isNumber(value.min) &&
      (ABILS.some((key) => key === value.ability) ||
        (typeof value.skill === "string" && skillOf(value.skill) !== null)));
  return isAtom ? null : "a requirement must be item, notItem, flag, notFlag, gold, skill+min, ability+min, all or any";
}
