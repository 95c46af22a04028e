// How texts refer to entries of the notebook: `[[Name]]` or `[[Name|label]]`. Pure.
import { foldSearch } from "../../../catalogue/data";
import type { NotebookEntry, NoteType, PrepSession } from "../types";

/** The kinds of entry in the order of filters and exports, with their labels. */
export const KINDS: readonly { id: NoteType; label: string; plural: string }[] = [
  { id: "npc", label: "NPC", plural: "NPCs" },
  { id: "place", label: "Place", plural: "Places" },
  { id: "faction", label: "Faction", plural: "Factions" },
  { id: "thread", label: "Thread", plural: "Threads" },
  { id: "item", label: "Item", plural: "Items" },
  { id: "rule", label: "Rule", plural: "Rules" },
];

/** What a name is compared by: case, accents and the kind of apostrophe do not count. */
export const nameKey = (name: string): string => foldSearch(name).trim();

/** A piece of a text: plain, or a link with what it shows. */
export type Piece = string | { target: string; shown: string };

const LINK = /\[\[([^\]|\n\r]{1,120})(?:\|([^\]\n\r]{1,120}))?\]\]/g;

/** A text as its plain pieces and its links. What does not complete a link is plain. */
export function piecesOf(text: string): Piece[] {
  const pieces: Piece[] = [];
  let at = 0;
  for (const found of text.matchAll(LINK)) {
    const target = found[1]!.trim();
    if (!target) continue;
    if (found.index > at) pieces.push(text.slice(at, found.index));
    pieces.push({ target, shown: found[2]?.trim() || target });
    at = found.index + found[0].length;
  }
  if (at < text.length) pieces.push(text.slice(at));
  return pieces;
}

/** The names that a text links to, also where the closing brackets are missing. */
export function namesIn(text: string): string[] {
  return [...text.matchAll(/\[\[([^\]|\n\r]*)/g)].map((found) => found[1]!.trim()).filter(Boolean);
}

/** A text with each link replaced by the name it leads to. */
export function withoutLinks(text: string): string {
  return piecesOf(text)
    .map((piece) => (typeof piece === "string" ? piece : piece.target))
    .join("");
}

/** Every text in a record of plain data, in its order. */
export function textsIn(value: unknown): string[] {
  if (typeof value === "string") return [value];
  return typeof value === "object" && value !== null ? Object.values(value).flatMap(textsIn) : [];
}

/** The entries that a session names, in the order of their first mention: by links, and its cast by their names. */
export function entriesNamed(
  { sections }: Pick<PrepSession, "sections">,
  find: (name: string) => NotebookEntry | null,
): NotebookEntry[] {
  const names = [...textsIn(sections).flatMap(namesIn), ...sections.cast.map((card) => card.name)];
  return [...new Set(names.map(find))].filter((entry) => entry !== null);
}

/** The entries and sessions that mention a name. A session counts for a longer name that begins with it, too. */
export function mentionsOf(
  name: string,
  notes: readonly NotebookEntry[],
  sessions: readonly PrepSession[],
): { notes: NotebookEntry[]; sessions: PrepSession[] } {
  const key = nameKey(name);
  return {
    notes: notes.filter(({ body }) => namesIn(body).some((target) => nameKey(target) === key)),
    sessions: sessions.filter(({ sections }) =>
      textsIn(sections)
        .flatMap(namesIn)
        .some((target) => nameKey(target).startsWith(key)),
    ),
  };
}
