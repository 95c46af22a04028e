// A journal of play without an adventure.
import type { DiceStream } from "./dice";
import type { Encounter, OracleAnswer, RandomEvent } from "./oracle";
import { dateText } from "./ui";

export { LONGEST, MAX_ENTRIES, readOracle } from "./oraclelog/read";

export interface OracleJournal extends DiceStream {
  id: string;
  title: string; // 1 to 80 characters
  created: string; // ISO time
  updated: string; // of the last save
  level: number; // the hero's, for encounters, 1 to 20
  hero: string; // name of whoever played when it began; may be empty
  entries: OracleEntry[]; // oldest first, at most 3,000
  threads: { text: string; open: boolean }[]; // open questions and goals, each at most 160 characters
  characters: { text: string }[]; // people who matter, likewise
  lastOdds?: string; // what the forms begin with: odds, by their id
  lastSetting?: string; // and setting, likewise
}

export interface OracleQuestion {
  t: "ask";
  q: string; // up to 200 characters, or none
  odds: string; // label
  answer: OracleAnswer;
  roll: number; // 1 to 100
  event: RandomEvent | null;
}

export interface OracleScene {
  t: "scene";
  expect: string; // what the player foresaw: up to 200 characters, or none
  kind: "expected" | "altered" | "interrupted";
  roll: number; // 1 to 10
  text: string; // what happens instead, or that it does
  event: RandomEvent | null;
}

/** One thing in the log, with the ISO time when it came there. */
export type OracleEntry = { at: string } & (
  | OracleQuestion
  | OracleScene
  | { t: "meaning"; which: "action" | "description"; words: string }
  | { t: "npc"; name: string; role: string; trait: string; want: string }
  | { t: "location"; mood: string; kind: string; feature: string }
  | { t: "encounter"; setting: string; level: number; text: string; monsters: Encounter["monsters"] } // `setting`: its label
  | { t: "thread"; open: boolean; text: string }
  | { t: "character"; text: string }
  | { t: "note"; text: string } // at most 4,000 characters
);

// ---------------------------------------------------------------- told

const KINDS = { expected: "As expected", altered: "Altered", interrupted: "Interrupted" } as const;

/** An entry as the log shows it; either line may be empty. */
export function entryLines(entry: OracleEntry): { head: string; body: string } {
  switch (entry.t) {
    case "ask": {
      const { q, odds, answer, roll, event } = entry;
      const happens = event ? ` · Random event: ${event.focus} - ${event.words}` : "";
      return { head: `${q || "A question"} (${odds})`, body: `${answer} · d100 ${roll}${happens}` };
    }
    case "scene": {
      const { expect, kind, roll, text, event } = entry;
      const how = KINDS[kind];
      const happens = event ? ` ${event.focus}: ${event.words}.` : "";
      return { head: `Scene: ${expect || "the next scene"}`, body: `${how} (d10 ${roll}). ${text}${happens}` };
    }
    case "meaning":
      return { head: entry.which === "description" ? "Description" : "Action", body: entry.words };
    case "npc":
      return { head: `Someone: ${entry.name}`, body: `${entry.role}, ${entry.trait}; wants ${entry.want}.` };
    case "location":
      return { head: `Somewhere: ${entry.mood} ${entry.kind}`, body: `Notable: ${entry.feature}.` };
    case "encounter":
      return { head: `Encounter (${entry.setting}, level ${entry.level})`, body: entry.text };
    case "thread":
      return { head: entry.open ? "Thread opened" : "Thread closed", body: entry.text };
    case "character":
      return { head: "Character added", body: entry.text };
    default:
      return { head: "", body: entry.text };
  }
}

/** A whole journal as Markdown. */
export function oracleMarkdown(journal: OracleJournal): string {
  const { title, hero, created, entries, threads, characters } = journal;
  const told = entries.flatMap((entry) => {
    const { head, body } = entryLines(entry);
    return entry.t === "note" ? [body, ""] : [`- **${head}** - ${body}`];
  });
  const lines = [
    `# ${title}`,
    "",
    `A freeform solo journal${hero && ` · hero: ${hero}`} · started ${dateText(created)}`,
    "",
    ...told,
    "",
    "## Threads",
    "",
    ...(threads.length ? threads.map(({ text, open }) => `- [${open ? " " : "x"}] ${text}`) : ["- none"]),
    "",
    "## Characters",
    "",
    ...(characters.length ? characters.map(({ text }) => `- ${text}`) : ["- none"]),
  ];
  return `${lines.join("\n")}\n`;
}
