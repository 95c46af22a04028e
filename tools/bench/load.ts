// A full house: 50 windows, of which 10 move a token 20 times a second. How long each move takes to be answered and to reach
// the others, beside a server that does nothing but pass texts on to as many event streams.
import { fork } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { Agent, createServer, get, type IncomingMessage, request, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { runLean } from "../../server/lean";
import { startServer } from "../../server/server";
import { defaultState } from "../../src/core/board/empty";
import { openDevice } from "../../tests/window";

const WINDOWS = 50;
const MOVERS = 10;
const A_SECOND = 20;
const SECONDS = 8;

interface Started {
  url: string;
  dmKey: string;
  playerKey: string;
}

/** The table, with its folder on this disk. */
async function serveTable(): Promise<Started> {
  runLean();
  const folder = mkdtempSync(join(tmpdir(), "bench-"));
  process.on("disconnect", () => rmSync(folder, { recursive: true }));
  return startServer({ port: 0, dataDir: folder });
}

/** Passes the body of every post on to every stream. */
async function serveBare(): Promise<Started> {
  const streams = new Set<ServerResponse>();
  const server = createServer(async (asked, answer) => {
    if (asked.method !== "POST") {
      answer.writeHead(200, { "Content-Type": "text/event-stream" }).write("data: {}\n\n");
      return void streams.add(answer);
    }
    let text = "";
    for await (const part of asked) text += part;
    for (const stream of streams) stream.write(`data: ${text}\n\n`);
    answer.end('{"ok":true}');
  });
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, dmKey: "", playerKey: "" };
}

async function serve(start: () => Promise<Started>) {
  process.on("disconnect", () => process.exit());
  const { url, dmKey, playerKey } = await start();
  process.send?.({ url, dmKey, playerKey } satisfies Started);
}

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms));

/** "4.1 ms, 99 of 100 within 7.9 ms" */
function words(times: number[]): string {
  const sorted = times.sort((a, b) => a - b);
  const at = (share: number) => (sorted[Math.floor(sorted.length * share)] ?? Number.NaN).toFixed(1);
  return `${at(0.5)} ms, 99 of 100 within ${at(0.99)} ms`;
}

/** Loads a server; `cookieOf` lets a window in. */
async function load(what: string, url: string, cookieOf: (n: number) => Promise<string>): Promise<void> {
  const agent = new Agent({ keepAlive: true });
  const cookies = await Promise.all(Array.from({ length: WINDOWS }, (_, n) => cookieOf(n)));
  const begun = new Map<number, number>();
  const answered: number[] = [];
  const arrived: number[] = [];
  for (const [n, Cookie] of cookies.entries())
    get(`${url}/api/events?cid=c${n}`, { headers: { Cookie } }, (stream: IncomingMessage) => {
      stream.setEncoding("utf8").on("data", (text: string) => {
        for (const [, gy] of text.matchAll(/"gy":(\d+)/g)) {
          const start = begun.get(Number(gy));
          if (start) arrived.push(performance.now() - start);
        }
      });
    });
  await pause(500);

  let moves = 0;
  const move = (n: number) =>
    new Promise<void>((done) => {
      const step = ++moves;
      const msg = { t: "mini:move", id: `wolf-${n}`, gx: 1, gy: step };
      const headers = { Cookie: cookies[n], "Content-Type": "application/json" };
      begun.set(step, performance.now());
      const sent = request(`${url}/api/bus`, { method: "POST", headers, agent }, (answer) => {
        if (answer.statusCode !== 200) throw new Error(`${what} answered ${answer.statusCode}`);
        answer.resume().on("end", () => {
          answered.push(performance.now() - begun.get(step)!);
          done();
        });
      });
      sent.end(JSON.stringify({ src: `c${n}`, msg }));
    });
  const play = async (n: number) => {
    await pause((n * 1000) / A_SECOND / MOVERS);
    const start = performance.now();
    for (let i = 1; i <= SECONDS * A_SECOND; i++) {
      await move(n);
      await pause(start + (i * 1000) / A_SECOND - performance.now());
    }
  };
  await Promise.all(Array.from({ length: MOVERS }, (_, n) => play(n)));
  await pause(200);
  console.log(`${what}: answered in ${words(answered)}; with the others in ${words(arrived)}`);
}

async function measure(kind: "table" | "bare"): Promise<void> {
  const server = fork(import.meta.filename, [kind], { execArgv: ["--import", "tsx"] });
  const { url, dmKey, playerKey } = await new Promise<Started>((done) => server.once("message", done));
  if (kind === "bare") await load("a bare event stream", url, async () => "");
  else {
    const dm = await openDevice(url, dmKey);
    const minis = Array.from({ length: MOVERS }, (_, n) => ({
      ...{ id: `wolf-${n}`, owner: `hero-${n}`, name: "Wolf", cells: 1, color: "#fff", gx: 1, gy: 1 },
    }));
    const msg = { t: "state:full", s: { ...defaultState(), minis } };
    await dm.fetch("/api/bus", { method: "POST", body: JSON.stringify({ src: "cdm", msg }) });
    await load("a table of 50 windows, 10 of them moving tokens 20 times a second", url, async (n) => {
      const phone = await openDevice(url, playerKey);
      const body = JSON.stringify({ id: `hero-${n}`, data: { name: `Hero ${n}` } });
      await phone.fetch("/api/characters", { method: "POST", body });
      return phone.cookie;
    });
  }
  server.disconnect();
}

const [kind] = process.argv.slice(2);
if (kind) await serve(kind === "bare" ? serveBare : serveTable);
else {
  await measure("table");
  await measure("bare");
  process.exit(); // the streams stay open
}
