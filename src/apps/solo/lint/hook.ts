// What an adventure is about, in a sentence.
import type { Adventure } from "../format";

/** The blurb's first sentence, at most 200 characters. */
export function hookOf(adventure: Adventure): string {
  const line = adventure.blurb.split("\n", 1)[0]!.trim();
  return (/^.*?[.!?](?=\s|$)/.exec(line)?.[0] ?? line).slice(0, 200);
}
