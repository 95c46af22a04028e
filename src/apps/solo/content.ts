// What ships with the app. Each thing is fetched when first asked for and kept for the page's life; a load that brought
// nothing is not kept, so that the next call tries again. Nothing here rejects.
import { loadMonsters } from "../../catalogue/data";
import type { MonsterRow } from "../../catalogue/rows";
import { record } from "../../core/read";
import type { Adventure } from "./format";
import { parseMarkdown, type ReadProblem } from "./markdown";
import type { OracleTables } from "./oracle";

const FOLDER = "assets/adventures";

/** A shipped adventure. It is read anew at every start, so it can be reset but never lost. */
export interface BundledAdventure {
  adventure: Adventure;
  source: "bundled";
  file: string; // its file's name
  problems: ReadProblem[]; // what the reader found
}

/** Calls share one load; one whose answer is `isEmpty` is forgotten, so that the next call tries again. */
function keeping<T>(load: () => Promise<T>, isEmpty: (answer: T) => boolean): () => Promise<T> {
  let kept: Promise<T> | null = null;
  return () => {
    kept ??= load().then((answer) => {
      if (isEmpty(answer)) kept = null;
      return answer;
    });
    return kept;
  };
}

async function download(path: string): Promise<Response> {
  const answer = await fetch(path);
  if (!answer.ok) throw new Error(`${path} answered ${answer.status}`);
  return answer;
}

/** A file's value; null with a warning when it does not arrive. */
async function fetchJson(path: string): Promise<unknown> {
  try {
    return await (await download(path)).json();
  } catch (error) {
    console.warn("[solo] load failed:", path, error);
    return null;
  }
}

async function fetchAdventure(file: string): Promise<BundledAdventure | null> {
  try {
    const text = await (await download(`${FOLDER}/${encodeURIComponent(file)}`)).text();
    const { adventure, problems } = parseMarkdown(text);
    const hasScenes = adventure && Object.keys(adventure.scenes).length > 0;
    return hasScenes ? { adventure, source: "bundled", file, problems } : null;
  } catch (error) {
    console.warn("[solo] load failed:", file, error);
    return null;
  }
}

/** The shipped adventures in library order; a file that does not load is left out. */
export const bundled: () => Promise<BundledAdventure[]> = keeping(
  async () => {
    const { adventures } = record(await fetchJson(`${FOLDER}/index.json`));
    const files = (Array.isArray(adventures) ? adventures : []).filter((file) => typeof file === "string");
    return (await Promise.all(files.map(fetchAdventure))).filter((entry) => entry !== null);
  },
  (list) => !list.length,
);

let bestiary: ReadonlyMap<string, MonsterRow> = new Map();

/** The bestiary by name, content packs first. */
export const monsters: () => Promise<ReadonlyMap<string, MonsterRow>> = keeping(
  async () => {
    const rows = new Map<string, MonsterRow>();
    for (const row of await loadMonsters()) if (row?.name && !rows.has(row.name)) rows.set(row.name, row);
    bestiary = rows;
    return rows;
  },
  (rows) => !rows.size,
);

/** The creature of exactly this name; null for none, and for all before `monsters` has resolved. */
export function monster(name: string): MonsterRow | null {
  return bestiary.get(name) ?? null;
}

/** Whether there is a creature of exactly this name. */
export function monsterExists(name: string): boolean {
  return bestiary.has(name);
}

/** The names of all creatures, sorted. */
export function monsterNames(): string[] {
  return [...bestiary.keys()].sort();
}

/** The oracle's tables, or null when they cannot be read. */
export const oracle: () => Promise<OracleTables | null> = keeping(
  async () => (await fetchJson("assets/oracle.json")) as OracleTables | null,
  (tables) => !tables,
);
