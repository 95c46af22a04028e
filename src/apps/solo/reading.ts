// Text or data that somebody brings, read as an adventure and judged. Wait for `whenMonsters` first: until the bestiary is
// there, every fight names unknown foes.
import { record } from "../../core/read";
import { packageOf } from "../../core/settings";
import { type LinkEnvelope, makeLink } from "../../link/link";
import { readAdventureJson, toJson } from "./adventurejson";
import { monsterExists, monsterNames, monsters } from "./content";
import { type Adventure, FORMAT } from "./format";
import { type LintFinding, validate } from "./lint";
import { parseMarkdown, type ReadProblem, type SceneLines } from "./markdown";

/** An adventure to take, perhaps with warnings; or a sentence, everything that was found, and what could be read. */
export type AdventureReadResult =
  | { kind: "adventure"; adventure: Adventure; problems: ReadProblem[] }
  | { kind: "error"; error: string; problems: ReadProblem[]; adventure?: Adventure | null };

const refuse = (error: string): AdventureReadResult => ({ kind: "error", error, problems: [] });

/** Reads Solo Markdown or an adventure file's text. */
export function readAdventureText(text: string): AdventureReadResult {
  const whole = text.replace(/^\uFEFF/, "");
  const given = whole.trim();
  if (!given) return refuse("That is empty.");
  if (given.startsWith("{")) {
    let value: unknown;
    try {
      value = JSON.parse(given);
    } catch {
      return refuse("That file is not valid JSON.");
    }
    return readAdventureObject(value);
  }
  if (!/^(?:#\s|<!--)/.test(given)) {
    return refuse('That is not an adventure: Solo Markdown starts with a "# Title" line.');
  }
  const { adventure, problems, lines } = parseMarkdown(whole);
  return judge(adventure, problems, lines);
}

/** Reads parsed data, which it cleans in place. */
export function readAdventureObject(value: unknown): AdventureReadResult {
  if (record(value).format !== FORMAT) return refuse("That is not a Kestrelon adventure.");
  const { adventure, problems } = readAdventureJson(value);
  return judge(adventure, problems);
}

/** Adds what the linter finds, and decides. */
function judge(adventure: Adventure | null, read: readonly ReadProblem[], lines?: SceneLines): AdventureReadResult {
  const reported = new Set(read.map((problem) => problem.line));
  const lineOf = ({ scene, choice }: LintFinding): number | undefined => {
    const at = scene === null ? undefined : lines?.get(scene);
    return choice === null ? at?.line : at?.choices[choice];
  };
  const problems = [...read];
  // Without the bestiary, as without a network, nobody can say that a creature is missing from it.
  const context = monsterNames().length ? { monsterExists } : {};
  for (const finding of adventure ? validate(adventure, context) : []) {
    const line = lineOf(finding);
    // The reader has said it already, in its own words.
    const isKnown = (finding.code === "no-fail" || finding.code === "no-dc") && line && reported.has(line);
    if (!isKnown)
      problems.push({ level: finding.level, ...(line && { line }), scene: finding.scene, msg: finding.msg });
  }
  const errors = problems.filter((problem) => problem.level === "error").length;
  if (adventure && !errors) return { kind: "adventure", adventure, problems };
  const error = errors === 1 ? "That adventure has a problem." : `That adventure has ${errors} problems.`;
  return { kind: "error", error, problems, adventure };
}

/** Resolves when the bestiary is there or has failed to load. */
export async function whenMonsters(): Promise<void> {
  await monsters();
}

/** A problem in one line, its place first. */
export function problemText(problem: ReadProblem): string {
  const place = [problem.line && `line ${problem.line}`, problem.scene && `scene ${problem.scene}`].filter(Boolean);
  return place.length ? `${place.join(", ")}: ${problem.msg}` : problem.msg;
}

/** The adventure as a link. */
export function adventureLink(adventure: Adventure): LinkEnvelope {
  return makeLink("adventure", toJson(adventure), { from: packageOf("solo"), title: adventure.title });
}
