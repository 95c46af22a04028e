// The table's folder on disk. A file is replaced in one step, so that a power cut leaves the old text or the new one.
import { randomBytes } from "node:crypto";
import { mkdir, open, readdir, readFile, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";

/** Only the table's owner may read what lies there: keys, and other people's characters. */
export const PRIVATE_FILE = 0o600;
export const PRIVATE_FOLDER = 0o700;

/** Puts a file's new name on the disk too, without which a power cut may bring the old file back. */
async function syncFolder(path: string): Promise<void> {
  const folder = await open(path);
  try {
    await folder.sync();
  } finally {
    await folder.close();
  }
}

/** Writes a text beside the file that it is for, and makes sure that it is on the disk; answers where. */
async function writeBeside(path: string, text: string | Buffer): Promise<string> {
  await mkdir(dirname(path), { recursive: true, mode: PRIVATE_FOLDER });
  const beside = `${path}.${randomBytes(6).toString("hex")}.new`;
  try {
    const file = await open(beside, "wx", PRIVATE_FILE);
    try {
      await file.writeFile(text);
      await file.sync();
    } finally {
      await file.close();
    }
    return beside;
  } catch (failure) {
    await rm(beside, { force: true });
    throw failure;
  }
}

/** Puts a whole new file in the old one's place. */
export async function writeWhole(path: string, text: string | Buffer): Promise<void> {
  const beside = await writeBeside(path, text);
  try {
    await rename(beside, path);
    await syncFolder(dirname(path)).catch(() => {}); // some systems cannot; the file is whole all the same
  } catch (failure) {
    await rm(beside, { force: true });
    throw failure;
  }
}

/** Where a folder keeps what `writeTogether` has begun: the names of the new files, and of those that they replace. */
const MOVES = "moves.json";

const readMoves = (value: unknown) =>
  Array.isArray(value) && value.every((move) => Array.isArray(move) && move.every((name) => typeof name === "string"))
    ? (value as [string, string][])
    : null;

async function finishMoves(folder: string): Promise<void> {
  const path = join(folder, MOVES);
  const moves = await readOrSetAside(path, readMoves, "a gift that was on its way may be missing or there twice");
  if (moves === null) return;
  for (const [from, to] of moves)
    await rename(join(folder, from), join(folder, to)).catch((failure) => {
      if (failure.code !== "ENOENT") throw failure; // moved already, before the program ended
    });
  await syncFolder(folder).catch(() => {});
  await rm(path);
}

/** Replaces several files of a folder: all of them or, whatever happens, none. `clearUnfinished` is a part of it. */
export async function writeTogether(folder: string, files: readonly (readonly [name: string, text: string])[]) {
  const besides: string[] = [];
  try {
    for (const [name, text] of files) besides.push(await writeBeside(join(folder, name), text));
    const moves = files.map(([name], i) => [basename(besides[i] ?? ""), name]);
    await writeWhole(join(folder, MOVES), JSON.stringify(moves));
    await finishMoves(folder);
  } catch (failure) {
    for (const left of [join(folder, MOVES), ...besides]) await rm(left, { force: true });
    throw failure;
  }
}

/** Ends in a folder what a program was doing there when it was killed. For its next start, before anything is read. */
export async function clearUnfinished(folder: string): Promise<void> {
  await finishMoves(folder);
  for (const name of await readdir(folder)) if (name.endsWith(".new")) await rm(join(folder, name), { force: true });
}

/** The file's text; null when there is none. Any other trouble is thrown: unreadable is not empty. */
export async function readWhole(path: string): Promise<string | null> {
  try {
    return await readFile(path, "utf8");
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code === "ENOENT") return null;
    throw failure;
  }
}

/** Keeps a damaged file under another name, and says so. `then` tells what becomes of the table without it. */
export async function setAside(path: string, then: string): Promise<void> {
  const aside = `${path}.damaged-${Date.now()}`;
  await rename(path, aside);
  console.warn(`[kestrelon] ${basename(path)} was damaged. It is kept as ${aside}; ${then}.`);
}

/**
 * What `read` makes of the file's JSON; null when there is no file. One that is damaged, or of which `read` makes null, is set
 * aside.
 */
export async function readOrSetAside<Value>(
  path: string,
  read: (value: unknown) => Value | null,
  then: string,
): Promise<Value | null> {
  const text = await readWhole(path);
  if (text === null) return null;
  let value: Value | null = null;
  try {
    value = read(JSON.parse(text));
  } catch {
    // no JSON: damaged like a file that holds something else
  }
  if (value === null) await setAside(path, then);
  return value;
}

/** Runs tasks one after the other. Each caller gets the outcome of its own; a failed one does not stop the next. */
export function inTurn(): <Gain>(task: () => Promise<Gain>) => Promise<Gain> {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const run = last.then(task);
    last = run.catch(() => {}); // its own caller hears of it
    return run;
  };
}
