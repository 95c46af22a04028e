// The table's folder on disk. A file is replaced in one step, so that a power cut leaves the old text or the new one.
import { randomBytes } from "node:crypto";
import { mkdir, open, readFile, rename, rm } from "node:fs/promises";
import { dirname } from "node:path";

/** Only the table's owner may read what lies there: keys, and other people's characters. */
const PRIVATE_FILE = 0o600;
const PRIVATE_FOLDER = 0o700;

/** Writes beside the file, makes sure that it is on the disk, and puts it in the old one's place. */
export async function writeWhole(path: string, text: string): Promise<void> {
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
    await rename(beside, path);
  } catch (failure) {
    await rm(beside, { force: true });
    throw failure;
  }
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

/** The file's value; null when there is no file. One that is no JSON is named in the error and left as it is. */
export async function readJson(path: string): Promise<unknown> {
  const text = await readWhole(path);
  try {
    return text === null ? null : JSON.parse(text);
  } catch {
    throw new Error(`${path} is damaged. Repair it, or move it away to start without it.`);
  }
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
