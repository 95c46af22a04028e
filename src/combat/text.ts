// Rules texts as the readers of this folder take them.
import { asText } from "../core/read";

let last = { text: "", line: "" };

/** A text with one blank for each run of white space. Several readers go through one text in turn, so the last one is kept. */
export function oneLine(text: string | null | undefined): string {
  const from = asText(text);
  if (from !== last.text) last = { text: from, line: from.replace(/\s+/g, " ") };
  return last.line;
}
