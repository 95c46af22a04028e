import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SessionWrite } from "../session";
import { createSession } from "./client";
import { createMirror } from "./mirror";

type Answer = { status?: number; [field: string]: unknown } | "none";

/** A device's storage. */
function storage(full = false) {
  const kept = new Map<string, string>();
  const store = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => {
      if (full) throw new Error("quota");
      kept.set(key, text);
    },
    removeItem: (key: string) => kept.delete(key),
  };
  return { kept, store: store as unknown as Storage };
}

const union = (mine: unknown, theirs: unknown) => [...new Set([...(mine as string[]), ...(theirs as string[])])];

/** A page whose server answers reads with `doc` and each write with the next of `answers`, else as saved. */
function page(doc: Answer, { device = storage(), answers = [] as Answer[], isServed = true } = {}) {
  const posts: (SessionWrite & { at: number; keepalive: boolean | undefined })[] = [];
  const bar = vi.fn();
  let hide = () => {};
  const start = Date.now();
  const server = { doc, reads: 0 };
  const answer = (body: Answer) => {
    if (body === "none") throw new TypeError("Failed to fetch");
    const { status = 200, ...rest } = body;
    return Response.json(rest, { status });
  };
  const client = createSession({
    isServed,
    fetch: async (_, init) => {
      if (init?.method !== "POST") {
        server.reads++;
        return answer(server.doc);
      }
      const sent = JSON.parse(String(init.body)) as SessionWrite;
      posts.push({ ...sent, at: Date.now() - start, keepalive: init.keepalive });
      return answer(answers.shift() ?? { ok: true, rev: sent.rev + 1, updated: "" });
    },
    after: (ms, fn) => {
      const timer = setTimeout(fn, ms);
      return () => clearTimeout(timer);
    },
    onHide: (fn) => {
      hide = fn;
    },
    mirror: createMirror(() => device.store),
    paintBar: bar,
  });
  const board = client.section("board", "b");
  const log = client.section("rollLog", "l", { merge: union });
  return { client, board, log, posts, bar, server, device, hide: () => hide() };
}

const doc = (rev: number, data: object = {}, role = "dm"): Answer => ({ rev, updated: "", role, scoped: false, data });
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const patches = (posts: readonly SessionWrite[]) => posts.map(({ patch }) => patch);

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("works from the device's copies without a server, and for a player", async () => {
  const file = page(doc(1), { isServed: false });
  const player = page(doc(1, { board: "theirs" }, "player"));
  expect([await file.client.boot(), await player.client.boot()]).toEqual([false, true]);
  for (const { board } of [file, player]) board.save("mine");
  await pass(60_000);
  expect([file.board.value(), file.board.server(), file.posts, file.server.reads]).toEqual(["mine", null, [], 0]);
  expect([player.board.local(), player.board.server(), player.posts]).toEqual(["mine", "theirs", []]);
  expect(player.bar).not.toHaveBeenCalled();
});

test("leaves the DM's copy on a device alone that reads only what players may see", async () => {
  const device = storage();
  const dm = page("none", { device });
  await dm.client.boot();
  dm.board.save("whole");
  const player = page({ ...(doc(7, { board: "part" }, "player") as object), scoped: true }, { device });
  await player.client.boot();
  player.server.doc = { ...(doc(9, { board: "more" }, "player") as object), scoped: true };
  await player.client.noteRev(9, ["board"]);
  expect([player.board.server(), player.board.local()]).toEqual(["more", "whole"]);
  const again = page(doc(0), { device, answers: [] });
  await again.client.boot();
  await pass(1000);
  expect(patches(again.posts)).toEqual([{ board: "whole" }]);
});

test("sends a burst in one write, and what came meanwhile in the next", async () => {
  const { client, board, log, posts } = page(doc(5, { board: 0 }));
  await client.boot();
  board.save(0);
  for (const at of [1, 2, 3]) {
    board.save(at);
    await pass(200);
  }
  log.save(["a"]);
  await pass(100);
  board.save(4);
  await pass(700);
  expect(patches(posts)).toEqual([{ board: 3, rollLog: ["a"] }, { board: 4 }]);
  expect(posts.map(({ rev, at }) => [rev, at])).toEqual([
    [5, 700],
    [6, 1400],
  ]);
});

test("saves a value that was changed back while the other one was on its way", async () => {
  const { client, board, posts } = page(doc(5, { board: "old" }));
  await client.boot();
  board.save("new");
  void pass(700);
  client.flushNow();
  board.save("old");
  await pass(1500);
  expect(patches(posts)).toEqual([{ board: "new" }, { board: "old" }]);
});

test.each([
  ["unsent", 5, "mine", [{ board: "mine" }]],
  ["unsent, but another window wrote since", 6, "theirs", []],
])("a board that is %s", async (_, rev, value, sent) => {
  const device = storage();
  const before = page(doc(5, { board: "old" }), { device, answers: ["none", "none"] });
  await before.client.boot();
  before.board.save("mine");
  await pass(700);
  const after = page(doc(rev, { board: rev === 5 ? "old" : "theirs" }), { device });
  await after.client.boot();
  expect([after.board.value(), after.board.local()]).toEqual([value, value]);
  await pass(700);
  expect(patches(after.posts)).toEqual(sent);
});

test("unites a list that two windows append to, in every road by which it comes", async () => {
  const device = storage();
  const offline = page("none", { device });
  await offline.client.boot();
  offline.log.save(["mine"]);
  const conflict = { ok: false, conflict: true, rev: 8, updated: "", data: { rollLog: ["theirs", "third"], board: 9 } };
  const { client, log, board, posts, server } = page(doc(7, { rollLog: ["theirs"] }), { device, answers: [conflict] });
  const heard = vi.fn();
  await client.boot();
  expect(log.value()).toEqual(["mine", "theirs"]);
  log.onChange(heard);
  board.save(1);
  await pass(700);
  expect(patches(posts).at(-1)).toEqual({ board: 1, rollLog: ["mine", "theirs", "third"] });
  expect(posts.at(-1)?.rev).toBe(8);
  expect(heard).toHaveBeenCalledTimes(1);
  log.save([...(log.value() as string[]), "fourth"]);
  server.doc = doc(10, { rollLog: ["mine", "theirs", "third", "fifth"] });
  expect(await client.noteRev(10, ["rollLog"])).toBe(true);
  await pass(700);
  expect(patches(posts).at(-1)).toEqual({ rollLog: ["mine", "theirs", "third", "fourth", "fifth"] });
});

test("reads the document again only when another window wrote what matters here", async () => {
  const { client, server } = page(doc(5));
  await client.boot();
  const notes = [
    [5, ["board"]],
    [6, ["board"]],
    [8, ["board"]],
    [9, ["rollLog"]],
  ] as const;
  server.doc = doc(8);
  for (const [rev, sections] of notes) await client.noteRev(rev, sections);
  expect([server.reads, client.rev()]).toEqual([3, 8]);
});

test.each([
  ["none", "the server cannot be reached", { isWide: true }, true],
  [{ status: 503 }, "the server answered 503", undefined, true],
  [{ status: 429 }, "the server answered 429", undefined, true],
  [
    { ok: false, degraded: true, error: "disk full" },
    "the session store is refusing writes (disk full)",
    undefined,
    true,
  ],
  [{ status: 400, error: "no" }, "no", undefined, false],
  [{ status: 403 }, "this window's DM key was refused", { isFinal: true }, false],
] as const)(
  "a save answered %j shows why, and is tried again when that can help",
  async (answer, why, outlook, again) => {
    const { client, board, posts, bar } = page(doc(5), { answers: [answer, answer, answer] });
    await client.boot();
    board.save(1);
    await pass(700);
    expect(bar.mock.lastCall).toEqual([why, outlook]);
    await pass(2000 + 4000 + 8000);
    expect(posts.map(({ at }) => at)).toEqual(again ? [700, 2700, 6700, 14_700] : [700]);
    expect(client.health().ok).toBe(again);
  },
);

test("sends the rest when one section is too large, and names that one until it is saved", async () => {
  const { client, board, log, posts, bar } = page(doc(5), {
    answers: [{ status: 400, error: "section 'board' too large" }],
  });
  await client.boot();
  board.save("large");
  log.save(["a"]);
  await pass(5000);
  expect(patches(posts)).toEqual([{ board: "large", rollLog: ["a"] }, { rollLog: ["a"] }]);
  expect(client.health().why).toBe("the board section is too large for the server to keep");
  board.save("small");
  await pass(700);
  expect(bar.mock.lastCall).toEqual([null, undefined]);
});

test("gives up after five conflicts, and tries later", async () => {
  const conflict = { ok: false, conflict: true, rev: 6, updated: "", data: {} };
  const { client, board, posts } = page(doc(5), { answers: Array(5).fill(conflict) });
  await client.boot();
  board.save(1);
  await pass(700);
  expect([posts.length, client.health().why]).toEqual([5, "the server answered 200"]);
  await pass(2000);
  expect([posts.length, client.health().ok]).toEqual([6, true]);
});

test("a DM's window that opened without its server brings its changes once that is there", async () => {
  const { client, board, log, posts, bar, server } = page("none");
  client.expectWrites();
  await client.boot();
  board.save("mine");
  log.save(["mine"]);
  expect(bar.mock.lastCall?.[0]).toBe("the session could not be loaded from the server");
  await pass(2000);
  server.doc = doc(3, { rollLog: ["theirs"] });
  await pass(3999);
  expect(client.online()).toBe(false);
  await pass(1);
  expect([client.online(), client.health().ok]).toEqual([true, true]);
  await pass(700);
  expect(patches(posts)).toEqual([{ board: "mine", rollLog: ["mine", "theirs"] }]);
});

test("a closing page sends its last change, without keep-alive when that would refuse it", async () => {
  const { client, board, posts, hide } = page(doc(5));
  await client.boot();
  board.save("small");
  hide();
  await pass(0);
  board.save("x".repeat(60_000));
  hide();
  await pass(0);
  expect(posts.map(({ keepalive }) => keepalive)).toEqual([true, false]);
});

test("leaves no old copy where the device's storage is full", async () => {
  const device = storage(true);
  device.kept.set("b", '"old"');
  const { client, board } = page(doc(5, { board: "new" }), { device });
  await client.boot();
  expect([board.local(), board.value()]).toEqual([null, "new"]);
});
