// Prep that arrived, put among what the campaign has. Pure but for new ids.
import { nameKey } from "../notebook/names";
import { freshId } from "../records";
import type { NotebookEntry, PrepPayload, PrepSession, SavedEncounter } from "../types";

/** What prep goes into: lists that are changed in place. */
export interface PrepLists {
  sessions: PrepSession[];
  encounters: SavedEncounter[];
  notes: NotebookEntry[];
}

/** What becomes of an entry whose name is taken. */
export type Clash = "both" | "replace" | "skip";

const NAME_MAX = 120;
const COPY = " (copy)";

/** Adds sessions, encounters and notes. The sessions' toolboxes follow their encounters. */
export function mergePrep(into: PrepLists, arriving: Omit<PrepPayload, "campaign">, clash: Clash): void {
  const has = (list: readonly { id: string }[], id: string) => list.some((one) => one.id === id);

  const newIds = new Map<string, string>();
  for (const encounter of arriving.encounters) {
    const id = has(into.encounters, encounter.id) ? freshId("e") : encounter.id;
    newIds.set(encounter.id, id);
    into.encounters.push({ ...encounter, id });
  }

  for (const session of arriving.sessions) {
    const isCopy = has(into.sessions, session.id);
    const { sections, title } = session;
    into.sessions.push({
      ...session,
      ...(isCopy && { id: freshId("s"), title: title.slice(0, NAME_MAX - COPY.length) + COPY }),
      sections: { ...sections, toolbox: sections.toolbox.map((id) => newIds.get(id) ?? id) },
    });
  }

  mergeNotes(into.notes, arriving.notes, clash);
}

function mergeNotes(notes: NotebookEntry[], arriving: readonly NotebookEntry[], clash: Clash): void {
  const ids = new Set(notes.map(({ id }) => id));
  const places = new Map<string, number>(); // by name, the first of each
  for (const [at, { name }] of notes.entries()) if (!places.has(nameKey(name))) places.set(nameKey(name), at);

  /** The name with the first free number behind it. */
  const numbered = (name: string): string => {
    for (let k = 2; ; k += 1) {
      const suffix = ` (${k})`;
      const tried = name.slice(0, NAME_MAX - suffix.length) + suffix;
      if (!places.has(nameKey(tried))) return tried;
    }
  };

  for (const note of arriving) {
    const at = places.get(nameKey(note.name));
    if (at !== undefined && clash === "skip") continue;
    if (at !== undefined && clash === "replace") {
      notes[at] = { ...note, id: notes[at]!.id };
      continue;
    }
    const name = at === undefined ? note.name : numbered(note.name);
    const id = ids.has(note.id) ? freshId("n") : note.id;
    ids.add(id);
    places.set(nameKey(name), notes.length);
    notes.push({ ...note, id, name });
  }
}
