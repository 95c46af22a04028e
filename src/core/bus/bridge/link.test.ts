import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { BusMessage } from "../types";
import { createLink } from "./link";
import type { Stream, World } from "./world";

type Answer = { status: number; body?: unknown } | "none" | "silence" | Promise<Response>;

/** A page on a network that answers as told. */
function page(
  answerTo: (path: string, sent: { msg: BusMessage; msgs?: { msg: BusMessage }[] }) => Answer | undefined,
  hasStreams = true,
) {
  const asked: { at: number; path: string; type: string | undefined }[] = [];
  const streams: (Stream & { url: string })[] = [];
  const events = new Map<string, () => void>();
  const start = Date.now();
  const world: World = {
    cid: "cme",
    isServed: true,
    fetch: async (url, init) => {
      const path = String(url);
      const sent = init?.body ? JSON.parse(String(init.body)) : {};
      asked.push({ at: Date.now() - start, path: path.replace(/\?.*/, ""), type: sent.msg?.t });
      const answer = answerTo(path, sent) ?? { status: 200, body: { ok: true, events: [] } };
      if (answer === "none") throw new TypeError("Failed to fetch");
      if (answer === "silence")
        return new Promise((_, reject) => init?.signal?.addEventListener("abort", () => reject(new Error("late"))));
      return answer instanceof Promise ? answer : Response.json(answer.body ?? {}, { status: answer.status });
    },
    openStream: hasStreams
      ? (url) => {
          const stream = { url, readyState: 0, onopen: null, onmessage: null, onerror: null, close: vi.fn() };
          streams.push(stream);
          return stream;
        }
      : null,
    after: (ms, fn) => {
      const timer = setTimeout(fn, ms);
      return () => clearTimeout(timer);
    },
    now: Date.now,
    isHidden: () => false,
    on: (event, fn) => events.set(event, fn),
  };
  const link = createLink(world);
  const failed: string[] = [];
  const states: string[] = [];
  const received: string[] = [];
  link.onBridgeError((type, why) => failed.push(`${type}: ${why}`));
  link.onLinkChange((state) => states.push(state));
  const leave = link.addReceiver((msg, { catchup }) => received.push(catchup ? `(${msg.t})` : msg.t));
  const paths = (path: string) => asked.filter((one) => one.path === path);
  return { link, leave, asked, paths, streams, events, failed, states, received };
}

const whoami = (path: string, status = 200, role = "dm"): Answer | undefined =>
  path === "/api/whoami" ? { status, body: { role } } : undefined;
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const roll = () => ({ t: "roll:report" }) as BusMessage;
const move = (gx: number, id = "a"): BusMessage => ({ t: "mini:move", id, gx, gy: 0 });

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(Math, "random").mockReturnValue(0);
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("holds a window's first messages until it knows the table, and posts them in order", async () => {
  const { link, asked, failed } = page((path) => whoami(path));
  link.start();
  link.send({ t: "view", w: 800, h: 600 });
  link.send({ t: "hello", role: "table" });
  link.send(move(1));
  for (let n = 0; n < 19; n++) link.send(roll());
  await pass(0);
  const posted = asked.filter(({ type }) => type).map(({ type }) => type);
  expect(posted.slice(0, 2)).toEqual(["view", "hello"]);
  expect(posted).toHaveLength(20);
  expect(posted).not.toContain("mini:move");
  expect(failed).toEqual([]);
});

test("asks again after 2, 4, 8 and 16 s while the table stumbles, also when it says 429", async () => {
  const answers = [503, 429, 503, 503, 200];
  const { link, paths, failed } = page((path) => whoami(path, answers.shift()));
  link.start();
  link.send(roll());
  await pass(100);
  link.send(roll());
  expect(failed).toEqual(["roll:report: this window is not joined to a table"]);
  await pass(40_000);
  expect(paths("/api/whoami").map(({ at }) => at)).toEqual([0, 2000, 6000, 14_000, 30_000]);
  expect(paths("/api/bus")).toHaveLength(1);
});

test("stays alone where no table knows the page's key", async () => {
  const { link, leave, paths, failed } = page((path) => whoami(path, 401));
  link.start();
  link.send(roll());
  link.send({ t: "hello", role: "player" });
  await pass(60_000);
  expect(failed).toEqual(["roll:report: this window is not joined to a table"]);
  expect(paths("/api/whoami")).toHaveLength(1);
  leave();
  link.start();
  expect(paths("/api/whoami")).toHaveLength(2);
});

test.each([
  [{ status: 500 }, "the table did not accept it (500)", "up"],
  [{ status: 429 }, "the table did not accept it (429)", "up"],
  [{ status: 403, body: { error: "not your token" } }, "not your token", "up"],
  [{ status: 403, body: { error: "key required" } }, "key required", "refused"],
  [{ status: 403 }, "the table refused it", "up"],
  ["none", "the table could not be reached", "up"],
] as const)("a post answered %j is reported as %s", async (answer, why, state) => {
  const { link, streams, failed } = page((path) => whoami(path) ?? (path === "/api/bus" ? answer : undefined));
  link.start();
  await pass(0);
  streams[0]?.onopen?.();
  link.send(move(1));
  link.send({ t: "hello", role: "dm" });
  await pass(0);
  expect(failed).toEqual([`mini:move: ${why}`]);
  expect(link.state()).toBe(state);
});

test("sends the changes that wait together and in order, of several moves only the newest", async () => {
  const posted: number[][] = [];
  const answers: (() => void)[] = [];
  const refused = [{ at: 1, error: "not your token" }];
  const { link, failed } = page((path, { msg, msgs = [{ msg }] }) => {
    if (path !== "/api/bus") return whoami(path);
    posted.push(msgs.map((one) => (one.msg as { gx: number }).gx));
    return new Promise((done) => answers.push(() => done(Response.json({ ok: true, refused }))));
  });
  link.start();
  await pass(0);
  for (const gx of [1, 2, 3]) link.send(move(gx));
  link.send(move(9, "b"));
  link.send(move(4));
  for (let n = 0; n < 2; n++) {
    answers.shift()?.();
    await pass(0);
  }
  expect(posted).toEqual([[1], [9, 4]]);
  expect(failed).toEqual(["mini:move: not your token"]);
});

test("stops posting after twenty failures, until the table is heard again", async () => {
  let isDown = true;
  const { link, paths, streams, failed } = page(
    (path) => whoami(path) ?? (isDown && path === "/api/bus" ? "none" : undefined),
  );
  link.start();
  await pass(0);
  for (let n = 0; n < 21; n++) {
    link.send(roll());
    await pass(0);
  }
  expect(paths("/api/bus")).toHaveLength(20);
  expect(failed.at(-1)).toBe("roll:report: the table stopped answering");
  isDown = false;
  streams[0]?.onmessage?.({ data: "{}" });
  link.send(roll());
  await pass(0);
  expect(paths("/api/bus")).toHaveLength(21);
});

test("asks for the board when the answer to a change got lost", async () => {
  let isDown = true;
  const { link, asked, streams } = page((path) => whoami(path) ?? (isDown && path === "/api/bus" ? "none" : undefined));
  link.start();
  await pass(0);
  link.send(move(1));
  await pass(0);
  isDown = false;
  streams[0]?.onmessage?.({ data: "{}" });
  await pass(0);
  expect(asked.at(-1)?.type).toBe("state:req");
});

test("marks the table's board and the changes right after it as a catch-up", async () => {
  const { link, streams, received } = page((path) => whoami(path));
  link.start();
  await pass(0);
  const tell = (src: string, t: string) => streams[0]?.onmessage?.({ data: JSON.stringify({ src, msg: { t } }) });
  tell("server", "state:full");
  tell("server", "mini:move");
  tell("cme", "mini:move");
  tell("cother", "mini:move");
  tell("server", "mini:move");
  tell("cother", "state:full");
  streams[0]?.onmessage?.({ data: "no JSON" });
  expect(received).toEqual(["(state:full)", "(mini:move)", "mini:move", "mini:move", "state:full"]);
});

test("polls for good when the stream delivers nothing in 8 s, also after the bus was opened anew", async () => {
  const { link, leave, streams, paths } = page((path) => whoami(path));
  link.start();
  await pass(7999);
  expect(link.transport()).toBe("stream");
  await pass(1);
  expect(link.transport()).toBe("polling");
  expect(streams[0]?.close).toHaveBeenCalled();
  await pass(1000);
  expect(paths("/api/poll").map(({ at }) => at)).toEqual([8000, 8250, 8500, 8750, 9000]);
  leave();
  link.addReceiver(() => {});
  link.start();
  await pass(0);
  expect(streams).toHaveLength(1);
  expect(link.transport()).toBe("polling");
});

test("arms the proof at every start", async () => {
  const { link, leave, streams } = page((path) => whoami(path));
  link.start();
  await pass(0);
  streams[0]?.onmessage?.({ data: "{}" });
  leave();
  link.addReceiver(() => {});
  link.start();
  await pass(8000);
  expect(link.transport()).toBe("polling");
});

test("backs off while polls fail, asks for the board then, and starts at once when the device is online", async () => {
  let status = 200;
  const urls: string[] = [];
  const { link, events, paths, states } = page((path) => {
    if (path.startsWith("/api/poll")) urls.push(path);
    return whoami(path) ?? { status, body: { events: [] } };
  }, false);
  const back = vi.fn();
  link.onReconnect(back);
  link.start();
  await pass(0);
  status = 401;
  await pass(250);
  expect(states).toEqual(["up", "refused"]);
  await pass(3000 + 6000 + 12_000);
  expect(paths("/api/poll").map(({ at }) => at)).toEqual([0, 250, 3250, 9250, 21_250]);
  status = 200;
  events.get("online")?.();
  events.get("online")?.();
  await pass(299);
  expect(urls.at(-2)).toContain("&resync=1");
  expect(urls.at(-1)).not.toContain("resync");
  expect(back).not.toHaveBeenCalled();
  await pass(1);
  expect(back).toHaveBeenCalledTimes(1);
  expect(states).toEqual(["up", "refused", "up"]);
});

test("asks again when nobody answers: 15 s after a question, and 40 s after a poll", async () => {
  const silent = new Set(["/api/whoami"]);
  const { link, paths } = page((path) => (silent.delete(path.replace(/\?.*/, "")) ? "silence" : whoami(path)), false);
  link.start();
  await pass(17_000);
  expect(link.role()).toBe("dm");
  silent.add("/api/poll");
  const polls = paths("/api/poll").length;
  await pass(250 + 39_999);
  expect(paths("/api/poll")).toHaveLength(polls + 1);
  await pass(3001);
  expect(paths("/api/poll")).toHaveLength(polls + 2);
});

test("reopens a stream that was silent for 40 s", async () => {
  const { link, streams, states } = page((path) => whoami(path));
  const back = vi.fn();
  link.onReconnect(back);
  link.start();
  await pass(0);
  streams[0]?.onopen?.();
  streams[0]?.onmessage?.({ data: '{"n":7}' });
  await pass(39_999);
  expect(streams).toHaveLength(1);
  await pass(5000);
  expect(streams[1]?.url).toBe("/api/events?cid=cme&read=7");
  streams[1]?.onopen?.();
  await pass(300);
  expect(states).toEqual(["up", "lost", "up"]);
  expect(back).toHaveBeenCalledTimes(1);
});

test("says that the link is back when posts arrive again after a while, though the stream stood all the time", async () => {
  let isDown = false;
  const { link, streams, states } = page((path) => (isDown ? "none" : whoami(path, 200, "player")));
  const back = vi.fn();
  link.onReconnect(back);
  link.start();
  await pass(0);
  streams[0]?.onopen?.();
  const beat = () => streams[0]?.onmessage?.({ data: "{}" });
  beat();
  setInterval(beat, 15_000);
  for (const ms of [4000, 120_000]) {
    isDown = true;
    link.send(roll());
    await pass(ms);
    isDown = false;
    await pass(6000);
  }
  expect([back.mock.calls.length, states]).toEqual([1, ["up"]]); // a post that gets lost now and then is none
});

test("tells the table that a player's phone is there, and never for a DM", async () => {
  const player = page((path) => whoami(path, 200, "player"));
  const dm = page((path) => whoami(path));
  for (const { link } of [player, dm]) link.start();
  await pass(10_000);
  expect(player.paths("/api/alive").map(({ at }) => at)).toEqual([0, 5000, 10_000]);
  player.events.get("pagehide")?.();
  await pass(10_000);
  expect(player.paths("/api/alive")).toHaveLength(3);
  expect(dm.paths("/api/alive")).toHaveLength(0);
});
