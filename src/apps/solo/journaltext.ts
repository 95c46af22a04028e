// A play-through's journal as text.
import type { LogEntry, LogLine, RunEnd } from "./run";
import type { PlayJournal } from "./store";
import { dateText, type ShownRoll } from "./ui";

/** How a line of the journal looks. */
export type JournalClass = "scene" | "choice" | "roll" | "effect" | "fight" | "note" | "rewind" | "end";

const ENDINGS: Readonly<Record<RunEnd["kind"], string>> = {
  fallen: "The hero fell",
  victory: "Victory",
  defeat: "Defeat",
  neutral: "The end",
};

/** A journal entry as a line; one without text is not shown. Rolls are worded for reading later, not as on the Play tab. */
export function entryText(entry: LogEntry | LogLine): { cls: JournalClass; text: string } {
  switch (entry.t) {
    case "scene":
      return { cls: "scene", text: entry.title };
    case "choice":
      return { cls: "choice", text: `You chose: ${entry.label}` };
    case "roll": {
      const text = "text" in entry && entry.text ? `. ${entry.text}` : "";
      return { cls: "roll", text: `${entry.what || "Roll"} - ${rollText(entry)}${text}` };
    }
    case "fight":
    case "say":
      return { cls: "fight", text: entry.text };
    case "note":
      return { cls: "note", text: entry.text };
    case "rewind":
      return { cls: "rewind", text: entry.text || "Rewound the last choice (story mode)." };
    case "end":
      return { cls: "end", text: `${ENDINGS[entry.kind] ?? ENDINGS.neutral}: ${entry.title}` };
    default:
      return { cls: "effect", text: entry.text };
  }
}

function rollText({
  what,
  expr,
  rolls = [],
  mode,
  total,
  dc,
  vs,
  ok,
  forced,
}: ShownRoll & { what: string; vs?: string }): string {
  const how = mode ? (mode === "adv" ? "advantage " : "disadvantage ") : "";
  const dice = rolls.length ? `${how}${rolls.join(", ")} -> ` : "";
  const against = dc ? ` vs DC ${dc}` : vs ? ` vs ${vs}` : "";
  const isTest = Boolean(dc) || /save|saving|death/i.test(what);
  const verdict = ok === undefined ? "" : isTest ? (ok ? " (success)" : " (failure)") : ok ? " (hit)" : " (miss)";
  return `${expr ? `${expr}: ` : ""}${dice}${total}${against}${verdict}${forced ? " [forced]" : ""}`;
}

/** That choices could be taken back, and how many were; empty when they could not. */
export function storyNote({ story, rewinds }: Pick<PlayJournal, "story" | "rewinds">): string {
  if (!story) return "";
  return ` · story mode${rewinds ? `, ${rewinds} rewind${rewinds === 1 ? "" : "s"}` : ""}`;
}

const MARKDOWN: Readonly<Record<JournalClass, (text: string) => string[]>> = {
  scene: (text) => ["", `## ${text}`, ""],
  choice: (text) => [`**${text}**`],
  note: (text) => ["", ...text.split("\n").map((line) => `> ${line}`), ""],
  rewind: (text) => [`*${text}*`],
  end: (text) => ["", `**${text}**`],
  roll: (text) => [`- ${text}`],
  effect: (text) => [`- ${text}`],
  fight: (text) => [`- ${text}`],
};

/** A whole journal as Markdown. */
export function journalMarkdown(journal: PlayJournal): string {
  const { advTitle, hero, started, log } = journal;
  const lines = log.map(entryText).flatMap(({ cls, text }) => (text ? MARKDOWN[cls](text) : []));
  const head = `Hero: ${hero || "unknown"} · started ${dateText(started)}${storyNote(journal)}`;
  const whole = [`# ${advTitle} - journal`, "", head, "", ...lines].join("\n");
  return `${whole.replace(/\n{3,}/g, "\n\n").trimEnd()}\n`;
}
