// One choice of a scene: "- [Climb](#roof) {check: Athletics DC 12, fail: #yard}".
import { type AdventureChoice, type CheckSpec, type FightSpec, MAX, MAX_AMOUNT } from "../format";
import { parseCheck, parseEffects, parseMonsters, parseRequires } from "../grammar";
import type { ReadProblem } from "../markdown";

const KEYS = new Set(["requires", "why", "hide", "check", "fail", "adv", "effects", "fight", "lose", "flee", "xp"]);

/** Whether a value means yes. */
export const isYes = (value: string): boolean => ["yes", "true", "on", "1"].includes(value.trim().toLowerCase());

/** What stands between braces, by key; an attribute without a value counts as absent, and of two the last one holds. */
export function readAttributes(block: string, report: (part: string) => void): Map<string, string> {
  const attributes = new Map<string, string>();
  for (const part of splitOutside(block)) {
    const [, key, value] = /^([a-z]+)\s*:(.*)$/is.exec(part) ?? [];
    if (key === undefined || value === undefined) report(part);
    else attributes.set(key.toLowerCase(), value.trim());
  }
  return attributes;
}

/** Splits at every comma that stands in no parentheses. */
function splitOutside(text: string): string[] {
  const parts: string[] = [];
  let depth = 0;
  let from = 0;
  for (let at = 0; at <= text.length; at++) {
    const char = text[at];
    if (char === "(") depth++;
    else if (char === ")") depth = Math.max(0, depth - 1);
    else if (char === undefined || (char === "," && !depth)) {
      parts.push(text.slice(from, at).trim());
      from = at + 1;
    }
  }
  return parts.filter(Boolean);
}

/** Reads a choice line; null when it has not the form of one. Attributes that cannot be read are reported and left out. */
export function readChoice(
  line: string,
  report: (msg: string, level?: ReadProblem["level"]) => void,
): AdventureChoice | null {
  const [, label = "", to, rest = ""] = /^[-*]\s*\[([^\]]+)\]\(#([a-z0-9][a-z0-9-]*)\)(.*)$/s.exec(line) ?? [];
  const block = rest.trim();
  if (!to || !label.trim() || (block && !(block.startsWith("{") && block.endsWith("}") && block.length > 1))) {
    report('write a choice as "- [What you do](#scene-id) {attributes}"');
    return null;
  }
  const attributes = readAttributes(block.slice(1, -1), (part) => report(`cannot read "${part}" in a choice`));
  for (const key of attributes.keys()) if (!KEYS.has(key)) report(`"${key}" is not a choice attribute`);
  const given = (key: string) => attributes.get(key) || null;
  const target = (key: string) => {
    const id = /^#([a-z0-9][a-z0-9-]*)$/.exec(given(key) ?? "")?.[1];
    if (given(key) && !id) report(`${key}: write "#scene-id"`);
    return id;
  };

  const choice: AdventureChoice = { label: label.trim().slice(0, MAX.label), to };
  const requires = parseRequires(given("requires") ?? "");
  if (requires.error) report(`requires: ${requires.error}`);
  if (requires.req) choice.requires = requires.req;
  const why = given("why");
  if (why) choice.why = why.slice(0, MAX.why);
  if (isYes(given("hide") ?? "")) choice.hidden = true;

  const check = given("check");
  if (check) {
    const read = readCheck(check, given("adv"), () => target("fail"), Boolean(given("fail")), report);
    if (read) choice.check = read;
  } else if (given("fail")) report('"fail" belongs with a check');

  const effects = parseEffects(given("effects") ?? "");
  for (const error of effects.errors) report(error);
  if (effects.effects.length) choice.effects = effects.effects;

  const fight = given("fight");
  if (fight) {
    const { monsters, error, left } = parseMonsters(fight);
    if (error) report(`fight: ${error}`);
    else choice.fight = readFight(monsters, to, target, given("xp"), report);
    if (left) report(`fight: only the first ${monsters.length} kinds of monsters take part`, "warn");
  } else if (given("lose") || given("flee")) report('"lose" and "flee" belong with a fight');
  if (check && fight) report("a choice is a check or a fight, not both");
  return choice;
}

function readCheck(
  text: string,
  adv: string | null,
  target: () => string | undefined,
  hasFail: boolean,
  report: (msg: string) => void,
): CheckSpec | null {
  const { check, error } = parseCheck(text);
  if (!check) {
    report(`check: ${error}`);
    return null;
  }
  const fail = target();
  if (fail) check.fail = fail;
  else if (!hasFail) report('a check needs "fail: #scene" for when it fails');
  if (adv) check[isYes(adv) ? "advantage" : "disadvantage"] = true;
  return check;
}

function readFight(
  monsters: FightSpec["monsters"],
  win: string,
  target: (key: string) => string | undefined,
  xp: string | null,
  report: (msg: string) => void,
): FightSpec {
  const fight: FightSpec = { monsters, win };
  const lose = target("lose");
  const flee = target("flee");
  if (lose) fight.lose = lose;
  if (flee) fight.flee = flee;
  if (xp && /^\d+$/.test(xp)) fight.xp = Math.min(Number(xp), MAX_AMOUNT);
  else if (xp) report("xp is a whole number");
  return fight;
}
