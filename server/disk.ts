// The table's folder on disk. A file is replaced in one step, so that a power cut leaves the old text or the new one.
import { randomBytes } from "node:crypto";
import { mkdir, open, readFile, rename, rm, stat } from "node:fs/promises";
import { dirname, join } from "node:path";

/** Only the table's owner may read what lies there: keys, and other people's characters. */
const PRIVATE_FILE = 0o600;
const PRIVATE_FOLDER = 0o700;

/** Puts a file's new name on the disk too, without which a power cut may bring the old file back. */
async function syncFolder(path: string): Promise<void> {
  const folder = await open(path);
  try {
    await folder.sync();
  } finally {
    await folder.close();
  }
}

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
    await syncFolder(dirname(path)).catch(() => {}); // some systems cannot; the file is whole all the same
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

/** How often a table says in its folder that it is still open, and how long that counts. */
const SIGN_MS = 20_000;
const SIGN_COUNTS_MS = 60_000;

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (failure) {
    return (failure as NodeJS.ErrnoException).code === "EPERM"; // it is there, and another user's
  }
}

/** Takes a folder for this program alone: two servers would write over each other's characters. Answers how to give it back. */
export async function takeFolder(folder: string): Promise<() => Promise<void>> {
  const path = join(folder, "running");
  await mkdir(folder, { recursive: true, mode: PRIVATE_FOLDER });
  const left = await readWhole(path);
  if (left !== null) {
    // The number of a program that was killed may soon be another's, so it counts only beside a fresh sign.
    const isFresh = Date.now() - (await stat(path)).mtimeMs < SIGN_COUNTS_MS;
    if (isFresh && isRunning(Number(left)))
      throw new Error(`it is open already, in process ${left}. Stop that one first.`);
    await rm(path, { force: true });
  }
  const mark = await open(path, "wx", PRIVATE_FILE).catch((failure) => {
    throw failure.code === "EEXIST" ? new Error("it is just being opened by another program.") : failure;
  });
  const sign = setInterval(() => {
    const now = new Date();
    mark.utimes(now, now).catch(() => {}); // the next one may work, and one in three is enough
  }, SIGN_MS);
  sign.unref();
  const leave = async () => {
    clearInterval(sign);
    await mark.close();
    await rm(path, { force: true });
  };
  try {
    await mark.writeFile(String(process.pid));
  } catch (failure) {
    await leave(); // a full disk takes the file and not its text
    throw failure;
  }
  return leave;
}
