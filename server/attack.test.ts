// What a guest with the players' key, a second server and a power cut may do to a table.
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { Agent, request } from "node:http";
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
  longestWait: () => Promise<number>; // of anybody since the last time, in ms of the table's processor time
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
  const child = spawn(process.execPath, args, { stdio: ["pipe", "pipe", "inherit"] });
  const line = await new Promise<string>((done, failed) => {
    child.stdout.once("data", (text) => done(String(text)));
    child.once("exit", () => failed(new Error("the table ended")));
  });
  const table: Alone = {
    ...JSON.parse(line),
    process: child,
    longestWait: async () => {
      const answer = once(child.stdout, "data");
      child.stdin.write("?");
      return Number(String(await answer));
    },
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

/** Only a table that hangs takes so long, ms: a busy machine needs a minute or two for these. */
const PATIENCE = 600_000;

/** 100 ms of a quiet machine; where others fill its caches, the same takes up to three times as long. */
const WAIT_MAX = 300;

/** A device of somebody who passes the players' key around. Every second one comes from another address. */
async function openStranger({ url, playerKey }: Alone, n: number): Promise<Device> {
  const localAddress = n % 2 && process.platform === "linux" ? "127.0.0.2" : "127.0.0.1";
  const agent = new Agent({ maxSockets: 30 });
  const headers: Record<string, string> = {};
  const ask: Device["fetch"] = (path, { method = "GET", body = "" } = {}) =>
    new Promise((done, failed) => {
      const sent = request(`${url}${path}`, { agent, method, headers, localAddress }, async (answer) => {
        const [cookie] = answer.headers["set-cookie"] ?? [];
        if (cookie) headers.Cookie = cookie.split(";")[0] ?? "";
        const parts: Buffer[] = [];
        for await (const part of answer) parts.push(part);
        const status = answer.statusCode ?? 500;
        done(new Response(status === 204 ? null : Buffer.concat(parts), { status }));
      });
      sent.on("error", failed).end(body);
    });
  await ask(`/?key=${playerKey}`);
  return { fetch: ask, cookie: headers.Cookie ?? "", pace: 1 };
}

const times = <Gain>(count: number, make: (n: number) => Gain) => Array.from({ length: count }, (_, n) => make(n));

/** How many of these are taken. Each device asks for one after the other, and all at the same time. */
async function taken(asks: (() => Promise<Response>)[][]): Promise<number> {
  const each = asks.map(async (own) => {
    let count = 0;
    for (const ask of own) if ((await ask()).ok) count++;
    return count;
  });
  return (await Promise.all(each)).reduce((sum, count) => sum + count, 0);
}

test("any number of devices with the players' key leave the DM and the players their table", {
  timeout: PATIENCE,
}, async () => {
  const table = await startAlone();
  const dm = await openDevice(table.url, table.dmKey);
  const mira = await openDevice(table.url, table.playerKey);
  const say = (who: Device, src: string, msg: object) => post(who, "/api/bus", { src, msg });
  const save = (who: Device, id: string, more: object = {}) =>
    post(who, "/api/characters", { id, data: { name: id, ...more } });
  const wolf = (owner: string, id: string) => ({
    t: "mini:add",
    summon: true,
    mini: token(id, { owner, monster: "Wolf" }),
  });
  const area = (owner: string, n: number) => {
    const fx = { id: `p:${owner}:${n}`, shape: "cube", sizeFt: 10, style: "fire", mode: "zone", gx: 1, gy: 1 };
    return { t: "fx:add", owner, fx };
  };
  await say(dm, "cdm", { t: "state:full", s: defaultState() });
  expect((await save(mira, "mira")).status).toBe(200);
  const feelsNothing = async () => {
    expect(await table.longestWait()).toBeLessThan(WAIT_MAX);
    expect((await say(dm, "cdm", { t: "doom", v: 1 })).status).toBe(200);
    expect((await say(mira, "cmira", { t: "roll:report", owner: "mira", total: 1, rolls: [1] })).status).toBe(200);
  };
  const strangers = await Promise.all(times(40, (n) => openStranger(table, n)));
  const [first] = strangers as [Device];
  await feelsNothing();

  // Characters: the first eleven strangers sit down as players, and the rest share what one has.
  const sheets = strangers.slice(0, 13).map((who, n) => times(41, (m) => () => save(who, `s${n}-${m}`)));
  expect(await taken(sheets)).toBe(12 * 40);
  expect((await save(mira, "mira-2")).status).toBe(200);
  await feelsNothing();

  // One phone with forty characters.
  const greedy = times(160, (n) => [wolf(`s0-${n % 40}`, `w${n}`), area(`s0-${n % 40}`, n)].map((msg) => ({ msg })));
  await post(first, "/api/bus", { src: "c0", msgs: greedy.flat() });
  const own = times(4, (n) => [wolf("mira", `m${n}`), area("mira", n)]).flat();
  expect(await taken([own.map((msg) => () => say(mira, "cmira", msg))])).toBe(8);

  // Windows that wait for news.
  const windows = strangers.map((who, n) => times(30, (m) => () => who.fetch(`/api/poll?cid=c${n}-${m}`)));
  expect(await taken(windows)).toBeLessThanOrEqual(12 * 24);
  expect(await taken([times(5, (n) => () => mira.fetch(`/api/poll?cid=cmira${n}`))])).toBe(5);
  await feelsNothing();

  // Rolls in the DM's name, five hundred a post.
  await dm.fetch("/api/poll?cid=cdm");
  const roll = { msg: { t: "roll:report", who: "The DM", total: 20, rolls: [20] } };
  const rolls = strangers.map((who, n) => post(who, "/api/bus", { src: `c${n}-0`, msgs: times(500, () => roll) }));
  await Promise.all(rolls);
  await feelsNothing();
  const heard: { msg: { t: string; who?: string } }[] = [];
  for (let more = true; more; ) {
    const said = await (await dm.fetch("/api/poll?cid=cdm")).json();
    heard.push(...said.events);
    more = said.more;
  }
  expect(heard.filter(({ msg }) => msg.t === "roll:report").length).toBeLessThan(12 * 45);
  expect(heard.filter(({ msg }) => msg.who === "The DM")).toEqual([]);

  // Sheets of empty records, and one whose picture lies elsewhere.
  const empty = `{"id":"s0-0","data":{"list":[${"{},".repeat(1_300_000)}{}]}}`;
  const fat = strangers.slice(0, 5).map((who) => [() => who.fetch("/api/characters", { method: "POST", body: empty })]);
  expect(await taken(fat)).toBe(0);
  await save(first, "s0-0", { portrait: "http://127.0.0.1:9/seen.png" });
  expect(await (await dm.fetch("/api/characters?id=s0-0")).text()).not.toContain("seen.png");
  await feelsNothing();
});

test("one player's key cannot use up the table's memory", { timeout: PATIENCE }, async () => {
  const table = await startAlone("--max-old-space-size=512");
  const dm = await openDevice(table.url, table.dmKey);
  const record = { name: "Mira", notes: "x".repeat(4_100_000) };
  const device = await openDevice(table.url, table.playerKey);
  for (let n = 0; n < 40; n++) await (await post(device, "/api/characters", { id: `c${n}`, data: record })).text();
  expect((await post(device, "/api/characters", { id: "large", data: [record, record] })).status).toBe(413);
  // Nobody reads what these answer.
  const answers = await Promise.all(times(150, (n) => device.fetch(`/api/characters?id=c${n % 5}`)));
  expect(answers.every(({ ok }) => ok)).toBe(true);
  for (const { body } of answers) await body?.cancel();

  // A table full of windows waits for a board of three megabytes.
  const img = `data:image/png;base64,${"A".repeat(15_900)}`;
  const minis = times(200, (n) => token(`t${n}`, { img, note: "x".repeat(200) }));
  const heard = async (who: Device, cid: string) => {
    for (;;) {
      const text = await (await who.fetch(`/api/poll?wait=1&cid=${cid}`)).text();
      if (text.includes('"t199"')) return;
    }
  };
  const phones = await Promise.all(times(12, () => openDevice(table.url, table.playerKey)));
  const windows = phones.flatMap((who, phone) => times(2, (n) => ({ who, cid: `w${phone}-${n}` })));
  for (const { who, cid } of windows) await (await who.fetch(`/api/poll?cid=${cid}`)).text();
  const hears = windows.map(({ who, cid }) => heard(who, cid));
  const s = { ...defaultState(), minis };
  expect((await post(dm, "/api/bus", { src: "cdm", msg: { t: "state:full", s } })).status).toBe(200);
  await Promise.all(hears);
  expect(table.process.exitCode).toBeNull();
});

test("a table that is killed while it writes has every change that it had answered", {
  timeout: PATIENCE,
}, async () => {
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

test("of several tables that start beside the mark of a killed one, one runs", { timeout: PATIENCE }, async () => {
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

test("a mark that says nothing of its program counts while it changes", { timeout: PATIENCE }, async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const path = join(folder, "running-3");
  await writeFile(path, "{");
  const sign = setInterval(() => writeFile(path, "{"), 1000);
  await expect(takeFolder(folder)).rejects.toThrow("open already");
  clearInterval(sign);
  await (await takeFolder(folder))();
});
