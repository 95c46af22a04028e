// Prep as Markdown, to keep or to read elsewhere. Links stay as written. Pure.
import { KINDS } from "./notebook/names";
import type { CastCard, NotebookEntry, PrepHook, PrepPlace, PrepSession, SavedEncounter } from "./types";

/** A line that stands only when there is something to say. */
const line = (label: string, value: string): string[] => (value ? [`- ${label}: ${value}`] : []);

const after = (label: string, value: string): string => (value ? ` - ${label}: ${value}` : "");

const castLines = (card: CastCard): string[] => [
  `### [[${card.name}]]`,
  "",
  ...line("Mannerism", card.mannerism),
  ...line("Voice tic", card.tic),
  ...line("Wants", card.wants),
  ...line("Won't", card.wont),
  ...card.lines.filter(Boolean).map((said) => `- "${said}"`),
  ...line("Reactive beat", card.beat),
  "",
];

const placeLines = ({ name, tags, can }: PrepPlace): string[] => [
  `### [[${name}]]`,
  "",
  ...line("Senses", tags),
  ...line("The party can", can),
  "",
];

const hookLine = ({ text, anchors, pressure }: PrepHook, i: number): string =>
  `${i + 1}. ${text}${after("anchors", anchors)}${after("pressure", pressure)}`;

/** "4 Skeleton, 1 Wight". */
export const monsterWords = ({ monsters }: SavedEncounter): string =>
  monsters.map(({ count, name }) => `${count} ${name}`).join(", ");

/** A session, with those encounters that its toolbox names. */
export function sessionMarkdown(session: PrepSession, encounters: readonly SavedEncounter[]): string {
  const { open, cast, places, hooks, toolbox, cheat, cold, pre, after: played } = session.sections;
  const fights = toolbox.flatMap((id) => encounters.find((one) => one.id === id) ?? []);
  const part = (heading: string, ...lines: string[]) => [`## ${heading}`, "", ...lines];
  return [
    `# ${session.title || "Session"}`,
    "",
    `Date: ${session.date}`,
    "",
    ...part("State at Open", open.trim() || "-", ""),
    ...part("Cast", ...cast.flatMap(castLines)),
    ...part("Places", ...places.flatMap(placeLines)),
    ...part("Hooks", ...hooks.map(hookLine), ""),
    ...part(
      "Encounter Toolbox",
      ...fights.map((fight) => `- ${fight.name}: ${monsterWords(fight)}${after("exit", fight.exit)}`),
      "",
    ),
    ...part("DM Cheat Sheet", cheat.trim() || "-", ""),
    ...part("Cold Close Options", ...cold.map((image, i) => `${i + 1}. ${image}`), ""),
    ...part("Pre-Decisions", ...pre.map(({ text, done }) => `- [${done ? "x" : " "}] ${text}`), ""),
    ...part(
      "After-Play Notes",
      `- Diverged: ${played.diverged}`,
      `- New canon: ${played.canon}`,
      `- Threads: ${played.threads}`,
      `- For next session: ${played.next}`,
      "",
    ),
  ].join("\n");
}

/** Entries by kind. */
export function notebookMarkdown(entries: readonly NotebookEntry[]): string {
  const lines = KINDS.flatMap(({ id, plural }) => {
    const ofKind = entries.filter(({ type }) => type === id);
    return ofKind.length ? [`## ${plural}`, "", ...ofKind.flatMap(entryLines)] : [];
  });
  return ["# Notebook", "", ...lines].join("\n");
}

const entryLines = ({ name, tags, body }: NotebookEntry): string[] => [
  `### ${name}`,
  "",
  ...(tags ? [`Tags: ${tags}`, ""] : []),
  ...(body.trim() ? [body.trim(), ""] : []),
];
