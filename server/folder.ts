// One table a folder: two of them would write over each other's characters.
//
// A table leaves a mark there, a file with a number, and takes the folder by being the first to make the next one. A mark
// stays when its table closes, so that no number is ever given twice.
import { mkdir, open, readdir, readFile, readlink, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { record } from "../src/core/read";
import { PRIVATE_FILE, PRIVATE_FOLDER, readWhole } from "./disk";

/** How often a table gives a sign of life, and how long another one waits for it. */
const SIGN_MS = 2000;
const WAIT_MS = 5000;
const LOOK_MS = 250;

const CLOSED = "closed";

const OPEN = (by: string) => new Error(`it is open already${by && ` in process ${by}`}. Stop that one first.`);
const OPENING = new Error("it is just being opened by another program.");

/** A running program. In containers every program has the same number, so its birth tells it from an earlier one. */
interface Program {
  pid: number;
  place: string; // the computer's start and the container, where numbers hold; "" where that cannot be read
  birth: string; // when it began, by the computer's own count
}

/** When a program of this place began; "" when there is none, or where that cannot be read. */
const birthOf = (pid: number): Promise<string> =>
  readFile(`/proc/${pid}/stat`, "utf8").then(
    (line) => line.slice(line.lastIndexOf(")")).split(" ")[20] ?? "",
    () => "",
  );

async function thisProgram(): Promise<Program> {
  const place = await Promise.all([
    readFile("/proc/sys/kernel/random/boot_id", "utf8"),
    readlink("/proc/self/ns/pid"),
  ]).then(
    (parts) => parts.join(" ").replace("\n", ""),
    () => "",
  );
  return { pid: process.pid, place, birth: await birthOf(process.pid) };
}

/** Whether a mark changes while somebody looks, as that of a living table does. */
async function givesSigns(path: string): Promise<boolean> {
  const seen = async () => (await stat(path).catch(() => null))?.mtimeMs;
  const before = await seen();
  if (before === undefined || Math.abs(Date.now() - before) > 6 * WAIT_MS) return false;
  console.warn("[kestrelon] the folder was not closed. Looking whether another table still uses it …");
  for (let waited = 0; waited < WAIT_MS; waited += LOOK_MS) {
    await new Promise((done) => setTimeout(done, LOOK_MS));
    if ((await seen()) !== before) return true;
  }
  return false;
}

/** Refuses a folder whose mark belongs to a table that lives. */
async function checkIsFree(path: string, own: Program): Promise<void> {
  const left = await readWhole(path);
  if (left === null || left === CLOSED) return;
  let by: Partial<Program> = {};
  try {
    by = record(JSON.parse(left));
  } catch {
    // ended, or still busy, while it wrote the mark
  }
  if (own.place && by.place === own.place && by.pid) {
    if ((await birthOf(by.pid)) === by.birth) throw OPEN(String(by.pid));
  } else if (await givesSigns(path)) throw OPEN(String(by.pid ?? ""));
}

/** Takes a folder for this program alone. Answers how to give it back. */
export async function takeFolder(folder: string): Promise<() => Promise<void>> {
  await mkdir(folder, { recursive: true, mode: PRIVATE_FOLDER });
  const pathOf = (n: number) => join(folder, `running-${n}`);
  const marks = async () => {
    const names = await readdir(folder);
    return names.flatMap((name) => Number(/^running-(\d+)$/.exec(name)?.[1] ?? [])).sort((a, b) => a - b);
  };
  const own = await thisProgram();
  const last = (await marks()).at(-1) ?? 0;
  if (last) await checkIsFree(pathOf(last), own);

  const path = pathOf(last + 1);
  const mark = await open(path, "wx", PRIVATE_FILE).catch((failure) => {
    throw failure.code === "EEXIST" ? OPENING : failure;
  });
  const sign = setInterval(() => {
    const now = new Date();
    mark.utimes(now, now).catch(() => {}); // the next one may work, one in two is enough
  }, SIGN_MS);
  sign.unref();
  const leave = async () => {
    clearInterval(sign);
    try {
      await mark.truncate(0);
      await mark.write(CLOSED, 0);
    } finally {
      await mark.close();
    }
  };
  try {
    await mark.write(JSON.stringify(own), 0);
    const all = await marks();
    if (all.at(-1) !== last + 1) throw OPENING; // whoever was slower made a number that was used and cleared away
    for (const old of all.slice(0, -1)) await rm(pathOf(old), { force: true });
  } catch (failure) {
    await leave(); // a full disk takes the file and not its text
    throw failure;
  }
  return leave;
}
