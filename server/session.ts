// The session document: named sections that must survive a restart, with one revision for all of them. The server does
// not look into a section; it keeps each as the text that it sends on.
import { join } from "node:path";
import type { TableRole } from "../src/core/bus/types";
import { record } from "../src/core/read";
import { inTurn, readOrSetAside, writeWhole } from "./disk";

/** A board full of pictures takes about 4 million characters. */
const SECTION_MAX = 8_000_000;
const SECTIONS_MAX = 40;
const SECTION_NAME = /^[\w-]{1,40}$/;

/** The one section that a player's window may read, without what the DM hides on it. */
const FOR_PLAYERS = "board";

/** What a write came to. `body` is the whole answer as JSON, since it may carry the document. */
export interface Written {
  status: 200 | 400;
  body: string;
  saved?: { rev: number; sections: string[] }; // for the notice to the other windows
}

export interface Session {
  /** The document as this role may see it, as JSON. `visible` answers what a player may see of a stored board. */
  read: (role: TableRole, visible: (board: unknown) => unknown) => string;
  write: (body: unknown) => Promise<Written>;
}

interface Doc {
  rev: number;
  updated: string;
  sections: ReadonlyMap<string, string>; // name to the value's JSON
}

/** The document as JSON, with what else belongs beside it. */
function toJson(doc: Doc, more: object = {}): string {
  const head = JSON.stringify({ ...more, rev: doc.rev, updated: doc.updated });
  return `${head.slice(0, -1)},"data":{${[...doc.sections].map(([name, value]) => `"${name}":${value}`).join(",")}}}`;
}

const EMPTY: Doc = { rev: 1, updated: "", sections: new Map() };

function readDoc(value: unknown): Doc | null {
  const { rev, updated, data } = record(value);
  if (typeof rev !== "number") return null;
  const sections = Object.entries(record(data)).map(([name, section]) => [name, JSON.stringify(section)] as const);
  return { rev, updated: String(updated), sections: new Map(sections) };
}

export async function openSession(folder: string): Promise<Session> {
  const path = join(folder, "session.json");
  const inLine = inTurn();
  let doc = (await readOrSetAside(path, readDoc, "the DM's windows bring it back")) ?? EMPTY;

  const refuse = (error: string): Written => ({ status: 400, body: JSON.stringify({ ok: false, error }) });

  return {
    read: (role, visible) => {
      if (role === "dm") return toJson(doc, { role, scoped: false });
      const board = doc.sections.get(FOR_PLAYERS);
      const seen = board === undefined ? [] : [[FOR_PLAYERS, JSON.stringify(visible(JSON.parse(board)))] as const];
      return toJson({ ...doc, sections: new Map(seen) }, { role, scoped: true });
    },

    write: (body) =>
      inLine(async () => {
        const { rev, patch } = record(body);
        const changes = Object.entries(record(patch)).map(([name, value]) => [name, JSON.stringify(value)] as const);
        if (typeof rev !== "number" || changes.length === 0) return refuse("this is no change of the session");
        if (rev !== doc.rev) return { status: 200, body: toJson(doc, { ok: false, conflict: true }) };
        const sections = new Map([...doc.sections, ...changes]);
        const odd = changes.find(([name]) => !SECTION_NAME.test(name));
        if (odd || sections.size > SECTIONS_MAX) return refuse("the session has no such section");
        const large = changes.find(([, value]) => value.length > SECTION_MAX);
        if (large) return refuse(`section '${large[0]}' too large`);
        const next: Doc = { rev: doc.rev + 1, updated: new Date().toISOString(), sections };
        try {
          await writeWhole(path, toJson(next));
        } catch (failure) {
          const error = failure instanceof Error ? failure.message : "the disk refused it";
          return { status: 200, body: JSON.stringify({ ok: false, degraded: true, error }) };
        }
        doc = next;
        const answer = { ok: true, rev: next.rev, updated: next.updated };
        return {
          status: 200,
          body: JSON.stringify(answer),
          saved: { rev: next.rev, sections: changes.map(([name]) => name) },
        };
      }),
  };
}
