// Eight phones and a table display: how long one dragged token takes to reach them all, and what the server needs for it.
import { fork } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { runLean } from "../../server/lean";
import { startServer } from "../../server/server";
import { defaultState } from "../../src/core/board/empty";
import { createLink } from "../../src/core/bus/bridge/link";
import { openBus } from "../../src/core/bus/bus";
import { openDevice, openPage } from "../../tests/window";

const PHONES = 8;
const STEPS = 300;
const STEP_MS = 16;

interface Started {
  url: string;
  dmKey: string;
  playerKey: string;
}

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms));

/** The server in a process of its own, which tells its memory when asked. */
async function serve() {
  runLean();
  const folder = mkdtempSync(join(tmpdir(), "bench-"));
  const { url, dmKey, playerKey } = await startServer({ port: 0, dataDir: folder });
  process.on("message", () => process.send?.(process.memoryUsage().rss));
  process.on("disconnect", () => {
    rmSync(folder, { recursive: true });
    process.exit();
  });
  process.send?.({ url, dmKey, playerKey } satisfies Started);
}

async function measure() {
  const server = fork(import.meta.filename, ["serve"], { execArgv: ["--import", "tsx"] });
  const answer = <Value>() => new Promise<Value>((done) => server.once("message", (value) => done(value as Value)));
  const { url, dmKey, playerKey } = await answer<Started>();
  const open = async (key: string, role: "dm" | "player") =>
    openBus(role, createLink(openPage(await openDevice(url, key))), null);
  const dm = await open(dmKey, "dm");
  const phones = await Promise.all(Array.from({ length: PHONES }, () => open(playerKey, "player")));
  while (![dm, ...phones].every((bus) => bus.linkState() === "up")) await pause(20);

  const sent = new Map<number, number>();
  const waits: number[] = [];
  for (const phone of phones)
    phone.on((msg) => {
      if (msg.t === "mini:move") waits.push(performance.now() - (sent.get(msg.gx) ?? 0));
    });
  dm.send({ t: "state:full", s: defaultState() });
  dm.send({ t: "mini:add", mini: { id: "ogre", name: "Ogre", cells: 2, color: "#fff", gx: 0, gy: 0 } });
  for (let step = 1; step <= STEPS; step++) {
    sent.set(step, performance.now());
    dm.send({ t: "mini:move", id: "ogre", gx: step, gy: 0 });
    await pause(STEP_MS);
  }
  await pause(500);
  waits.sort((a, b) => a - b);
  const at = (share: number) => (waits[Math.floor(waits.length * share)] ?? 0).toFixed(1);
  const memory = answer<number>();
  server.send("memory");
  console.log(
    `table server, ${PHONES} phones: ${waits.length} of ${PHONES * STEPS} steps of a dragged token shown, half within ${at(0.5)} ms, the slowest after ${at(0.9999)} ms; ${Math.round((await memory) / 1e6)} MB`,
  );
  server.disconnect();
  process.exit();
}

await (process.argv[2] === "serve" ? serve() : measure());
