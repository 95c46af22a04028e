// Several windows at one table, on a network that delays, repeats, drops and cuts. Afterwards all of them agree.
// Run it again as it was: SEED=123 npx vitest run server/table.test.ts
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { afterEach, expect, test, vi } from "vitest";
import { defaultState } from "../src/core/board/empty";
import { applyMessage } from "../src/core/board/reduce";
import type { BoardState } from "../src/core/board/types";
import { createLink } from "../src/core/bus/bridge/link";
import { openBus } from "../src/core/bus/bus";
import type { BusMessage, BusRole } from "../src/core/bus/types";
import { mulberry } from "../src/core/chance";
import { boardTraffic } from "../tests/boardtraffic";
import { type Device, openDevice, openPage } from "../tests/window";
import type { Fate, Hook } from "./hook";
import { startServer, type TableServer } from "./server";
import { visibleBoard } from "./sight";

const SEED = Number(process.env.SEED ?? Date.now() % 2 ** 31);
const ROUNDS = Number(process.env.ROUNDS ?? 250);

/** The windows' clocks run faster than ours, so that their waits do not make the test long. */
const PACE = 40;

const closing: (() => unknown)[] = [];
afterEach(async () => {
  for (const close of closing.splice(0).reverse()) await close();
  vi.restoreAllMocks();
});

async function openTable(hook?: Hook): Promise<TableServer & { folder: string }> {
  const folder = await mkdtemp(join(tmpdir(), "table-"));
  const table = await startServer({ port: 0, dataDir: folder, hook });
  closing.push(async () => {
    await table.close();
    await rm(folder, { recursive: true });
  });
  return { ...table, folder };
}

/** A channel between the windows of one device. */
function channels() {
  const ends = new Set<{
    postMessage: (msg: unknown) => void;
    onmessage: ((event: { data: unknown }) => void) | null;
  }>();
  return () => {
    const end = {
      onmessage: null as ((event: { data: unknown }) => void) | null,
      postMessage: (msg: unknown) => {
        const data = structuredClone(msg);
        for (const other of ends)
          if (other !== end) setImmediate(() => other.onmessage?.({ data: structuredClone(data) }));
      },
      close: () => ends.delete(end),
    };
    ends.add(end);
    return end;
  };
}

/** A window that keeps a board, and asks for it again when a change of its own was refused, as the screens do. */
function openWindow(device: Device, role: BusRole, channel: ReturnType<ReturnType<typeof channels>> | null = null) {
  const bus = openBus(role, createLink(openPage(device)), channel);
  const board = defaultState();
  const heard: BusMessage[] = [];
  const failed = new Set<string | undefined>();
  bus.on((msg) => {
    heard.push(msg);
    applyMessage(board, structuredClone(msg));
  });
  bus.onBridgeError((type, _, msg) => {
    failed.add(msg._mid);
    if (type !== "roll:report") setTimeout(() => bus.send({ t: "state:req" }));
  });
  closing.push(bus.close);
  return { bus, board, heard, failed };
}

const until = async (isSo: () => boolean, ms = 15_000) => {
  const end = Date.now() + ms;
  while (!isSo() && Date.now() < end) await new Promise((done) => setTimeout(done, 20));
};

/** What a network may do to a request. Every stage ends in quiet, and then all windows must agree. */
const NETWORKS: readonly { name: string; cuts?: true; fates: ((random: () => number) => Fate | undefined)[] }[] = [
  {
    name: "slow",
    fates: [() => undefined, (random) => ({ wait: random() * 30 }), (random) => ({ late: random() * 30 })],
  },
  {
    name: "losing requests and answers",
    fates: [
      () => undefined,
      () => undefined,
      (random) => ({ wait: random() * 20 }),
      () => ({ lose: "request" }),
      () => ({ lose: "answer" }),
      () => ({ refuse: { status: 503 } }),
    ],
  },
  { name: "cutting streams", cuts: true, fates: [() => undefined, () => ({ lose: "answer" })] },
];

test(`windows on a bad network end up with the same board, SEED=${SEED}`, { timeout: 120_000 }, async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const random = mulberry(SEED);
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T;
  let network: (typeof NETWORKS)[number] | null = null;
  const table = await openTable(({ path }) => {
    if (!network) return undefined;
    if (path === "/api/events") return network.cuts && { late: 20 + random() * 200, lose: "answer" };
    return pick(network.fates)(random);
  });

  let sending = 0;
  const device = async (key: string): Promise<Device> => {
    const made = await openDevice(table.url, key, PACE);
    const counted: typeof fetch = async (path, init) => {
      if (init?.method !== "POST") return made.fetch(path, init);
      sending++;
      return made.fetch(path, init).finally(() => sending--);
    };
    return { ...made, fetch: counted };
  };
  const desk = await device(table.dmKey);
  const channel = channels();
  const dms = [
    openWindow(desk, "table", channel()),
    openWindow(desk, "dm", channel()),
    openWindow(await device(table.dmKey), "dm"),
  ];
  const players: [owner: string, window: ReturnType<typeof openWindow>][] = [];
  for (const owner of ["mira", "tobin"]) {
    const phone = await device(table.playerKey);
    await phone.fetch("/api/characters", {
      method: "POST",
      body: JSON.stringify({ id: owner, data: { name: owner } }),
    });
    players.push([owner, openWindow(phone, "player")]);
  }
  const windows = [...dms, ...players.map(([, window]) => window)];
  await until(() => windows.every(({ bus }) => bus.linkState() === "up"));
  dms[0]?.bus.send({ t: "state:full", s: structuredClone(dms[0].board) });

  const next = boardTraffic(SEED);
  const rolls: (() => boolean)[] = []; // whether each is still to come
  const play = ([owner, { bus, failed }]: (typeof players)[number], n: number) => {
    const id = `${owner}-${pick([1, 2, 3, 4])}`;
    const at = { gx: pick([1, 2, 3, 4, 5, 6, 7]), gy: 3 };
    const mini = { id, name: "Wolf", cells: 1 as const, color: "#fff", monster: "Wolf", owner, ...at };
    bus.send(random() < 0.3 ? { t: "mini:add", summon: true, mini } : { t: "mini:move", id, owner, ...at });
    const roll: BusMessage = {
      t: "roll:report",
      who: "",
      owner,
      expr: "d20",
      total: n,
      rolls: [n],
      kind: "check",
      note: "",
    };
    bus.send(roll);
    rolls.push(() => !failed.has(roll._mid) && !dms[2]?.heard.some(({ _mid }) => _mid === roll._mid));
  };

  for (network of NETWORKS) {
    for (let n = 0; n < ROUNDS; n++) {
      pick(dms).bus.send(next());
      if (random() < 0.2) play(pick(players), n);
      if (random() < 0.3) await new Promise((done) => setTimeout(done, random() * 12));
    }
    const { name } = network;
    network = null;
    const seen = () => [
      ...dms.map(() => table.board),
      ...players.map(([owner]) => visibleBoard(table.board, (id) => id === owner)),
    ];
    // A creature that the DM shows again comes last on a phone: the order of tokens may differ there.
    const sent = (board: BoardState | undefined, at: number) => {
      const copy = structuredClone(board);
      copy?.minis.sort((a, b) => (a.id < b.id ? -1 : 1));
      // A phone hears of a Sneak Attack only as it happens, and forgets it by the turns of the fight.
      if (at >= dms.length) for (const mini of copy?.minis ?? []) delete mini.sneakAt;
      return JSON.parse(JSON.stringify(copy));
    };
    const agree = () => seen().every((board, at) => isDeepStrictEqual(sent(board, at), sent(windows[at]?.board, at)));
    await until(() => !sending && agree() && !rolls.some((isMissing) => isMissing()));
    for (const [at, board] of seen().entries())
      expect(sent(windows[at]?.board, at), `window ${at} on a network ${name}`).toEqual(sent(board, at));
    expect(rolls.filter((isMissing) => isMissing()).length, `rolls lost on a network ${name}`).toBe(0);
  }
  expect(rolls.length).toBeGreaterThan(20);
});
