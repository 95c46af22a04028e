// What a new level still asks of the build.
import type { BuildIssue } from "../../../../rules/types";

/** What an issue is about: each level has new figures for a spellbook that holds more than it must. */
const aboutOf = ({ step, msg }: BuildIssue) => `${step} ${msg.replace(/\d+/g, "n")}`;

/** The first issue that is not among those from before the level. */
export function newIssue(before: readonly BuildIssue[], now: readonly BuildIssue[]): BuildIssue | undefined {
  const known = new Set(before.map(aboutOf));
  // The window asked for every cantrip that there is: one still missing then is on no list.
  return now.find((issue) => !known.has(aboutOf(issue)) && !/\bcantrip\(s\) still to choose/.test(issue.msg));
}
