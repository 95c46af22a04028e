// What a guest with the players' key, a second server and a power cut may do to a table.
import { type ChildProcess, spawn } from "node:child_process";
import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { defaultState } from "../src/core/board/empty";
import { type Device, openDevice } from "../tests/window";
import { takeFolder } from "./folder";
import { startServer } from "./server";

interface Alone {
  url: string;
  playerKey: string;
  dmKey: string;
  process: ChildProcess;
  kill: () => Promise<unknown>;
}

let folder: string;
const running = new Set<Alone>();

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "table-"));
});
afterEach(async () => {
  for (const table of running) await table.kill();
  await rm(folder, { recursive: true });
  vi.restoreAllMocks();
});

/** Starts a table as `npm start` does, in a process of its own. */
async function startAlone(...options: string[]): Promise<Alone> {
  const args = ["--import", "tsx", ...options, join(import.meta.dirname, "alone.fixture.ts"), folder];
  const child = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
  const line = await new Promise<string>((done, failed) => {
    child.stdout.once("data", (text) => done(String(text)));
    child.once("exit", () => failed(new Error("the table ended")));
  });
  const table: Alone = {
    ...JSON.parse(line),
    process: child,
    kill: async () => {
      running.delete(table);
      if (child.exitCode !== null || child.signalCode !== null) return;
      const gone = new Promise((done) => child.once("exit", done));
      child.kill("SIGKILL");
      await gone;
    },
  };
  running.add(table);
  child.once("exit", (code, signal) => {
    if (running.has(table)) console.error(`the table ended by itself: ${code ?? signal}`);
  });
  return table;
}

const post = (device: Device, path: string, body: unknown) =>
  device.fetch(path, { method: "POST", body: JSON.stringify(body) });
const token = (id: string, more: object = {}) => ({ id, name: id, cells: 1, color: "#fff", gx: 1, gy: 1, ...more });

test("one player's key cannot use up the table's memory", { timeout: 120_000 }, async () => {
  const table = await startAlone("--max-old-space-size=512");
  const dm = await openDevice(table.url, table.dmKey);
  const record = { name: "Mira", notes: "x".repeat(4_100_000) };
  const statuses = new Set<number>();
  for (let phone = 0; phone < 3; phone++) {
    const device = await openDevice(table.url, table.playerKey);
    for (let n = 0; n < 42; n++) {
      const saved = await post(device, "/api/characters", { id: `c${phone}-${n}`, data: record });
      statuses.add(saved.status);
      await saved.text();
    }
    expect((await post(device, "/api/characters", { id: "large", data: [record, record] })).status).toBe(413);
    const polls = Array.from({ length: 40 }, (_, n) => device.fetch(`/api/poll?cid=c${phone}-${n}`));
    expect((await Promise.all(polls)).filter(({ ok }) => ok)).toHaveLength(24);
  }
  expect([...statuses].sort()).toEqual([200, 409]);

  // Taken apart, each of these fills a hundred megabytes.
  const device = await openDevice(table.url, table.playerKey);
  const body = `{"id":"many","data":{"list":[${"{},".repeat(1_300_000)}{}]}}`;
  const saves = Array.from({ length: 12 }, () => device.fetch("/api/characters", { method: "POST", body }));
  expect((await Promise.all(saves)).every(({ ok }) => ok)).toBe(true);
  // And nobody reads what these answer.
  const answers = await Promise.all(Array.from({ length: 300 }, () => device.fetch("/api/characters?id=many")));
  expect(answers.every(({ ok }) => ok)).toBe(true);
  for (const { body } of answers) await body?.cancel();

  // A thousand windows wait for a board of three megabytes.
  const img = `data:image/png;base64,${"A".repeat(15_900)}`;
  const minis = Array.from({ length: 200 }, (_, n) => token(`t${n}`, { img, note: "x".repeat(200) }));
  const heard = async (device: Device, cid: string) => {
    for (;;) {
      const text = await (await device.fetch(`/api/poll?wait=1&cid=${cid}`)).text();
      if (text.includes('"t199"')) return;
    }
  };
  const windows = await Promise.all(
    Array.from({ length: 1000 }, async (_, n) => {
      const device = await openDevice(table.url, table.playerKey);
      await (await device.fetch(`/api/poll?cid=w${n}`)).text();
      return { hears: heard(device, `w${n}`) };
    }),
  );
  const s = { ...defaultState(), minis };
  expect((await post(dm, "/api/bus", { src: "cdm", msg: { t: "state:full", s } })).status).toBe(200);
  await Promise.all(windows.map(({ hears }) => hears));
  expect(table.process.exitCode).toBeNull();
});

test("a table that is killed while it writes has every change that it had answered", { timeout: 60_000 }, async () => {
  let answered = { moves: 0, coins: 0 };
  for (let round = 0; round < 4; round++) {
    const table = await startAlone();
    const dm = await openDevice(table.url, table.dmKey);
    const mira = await openDevice(table.url, table.playerKey);
    const say = (msg: object) => post(dm, "/api/bus", { src: "cdm", msg });
    if (round === 0) await say({ t: "state:full", s: { ...defaultState(), minis: [token("ogre")] } });
    const id = `mira-${round}`;
    const before = answered.coins;
    const write = async (what: "moves" | "coins", send: (n: number) => Promise<Response>) => {
      for (let n = answered[what] + 1; ; n++) {
        if (!(await send(n)).ok) throw new Error("refused");
        answered = { ...answered, [what]: n };
      }
    };
    const writing = Promise.allSettled([
      write("moves", (gx) => say({ t: "mini:move", id: "ogre", gx, gy: 1 })),
      write("coins", (coins) => post(mira, "/api/characters", { id, data: { name: "Mira", coins } })),
    ]);
    await new Promise((done) => setTimeout(done, 150 + 100 * round));
    await table.kill();
    await writing;
    const again = await startServer({ port: 0, dataDir: folder, pages: folder });
    const found = await again.characters.read(id, null);
    const coins = found.ok ? JSON.parse(found.body).coins : before; // killed before its first save
    const at = again.board.minis[0]?.gx ?? 0;
    await again.close();
    // One more may have reached the disk, whose answer nobody heard.
    expect([at - answered.moves, coins - answered.coins].every((more) => more === 0 || more === 1)).toBe(true);
    expect((await readdir(folder, { recursive: true })).filter((name) => name.endsWith(".new"))).toEqual([]);
  }
  expect(answered.moves).toBeGreaterThan(20);
});

test("of several tables that start beside the mark of a killed one, one runs", { timeout: 60_000 }, async () => {
  const killed = await startAlone();
  await expect(takeFolder(folder)).rejects.toThrow("open already");
  await killed.kill();
  const marks = async () => (await readdir(folder)).filter((name) => name.startsWith("running-"));
  const left = await readFile(join(folder, (await marks())[0] ?? ""), "utf8");
  for (let round = 0; round < 40; round++) {
    const tries = await Promise.allSettled(Array.from({ length: 6 }, () => takeFolder(folder)));
    const taken = tries.filter((one) => one.status === "fulfilled");
    expect(taken).toHaveLength(1);
    const [last = ""] = await marks();
    await taken[0]?.value();
    // The same again; in a container the killed one had the number that this program has now.
    await writeFile(join(folder, last), round % 2 ? left : JSON.stringify({ ...JSON.parse(left), pid: process.pid }));
  }
});

test("a mark that says nothing of its program counts while it changes", { timeout: 30_000 }, async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const path = join(folder, "running-3");
  await writeFile(path, "{");
  const sign = setInterval(() => writeFile(path, "{"), 1000);
  await expect(takeFolder(folder)).rejects.toThrow("open already");
  clearInterval(sign);
  await (await takeFolder(folder))();
});
