import { afterEach, expect, test, vi } from "vitest";
import type { Link, Receiver } from "./bridge/link";
import { type Channel, openBus } from "./bus";
import type { BusMessage, MessageMeta } from "./types";

afterEach(() => vi.restoreAllMocks());

/** A bus with a hand on its link and its channel. */
function window(role: "dm" | "table" = "dm") {
  let receive: Receiver = () => {};
  let sent = 0;
  const posted: BusMessage[] = [];
  const link = {
    cid: "cme",
    newId: (as: string) => `cme:${as}:${++sent}`,
    start: vi.fn(),
    addReceiver: (fn: Receiver) => {
      receive = fn;
      return vi.fn();
    },
    send: (msg: BusMessage) => posted.push(msg),
  } as unknown as Link;
  const channel = { postMessage: vi.fn(), onmessage: null as Channel["onmessage"], close: vi.fn() };
  const bus = openBus(role, link, channel);
  const heard: string[] = [];
  bus.on((msg, meta) => heard.push(describe(msg, meta)));
  const fromTable = (msg: object, catchup = false) => receive(msg as BusMessage, { catchup });
  const fromChannel = (data: unknown) => channel.onmessage?.({ data });
  return { bus, channel, posted, heard, fromTable, fromChannel };
}

const describe = (msg: BusMessage, { local, remote, catchup }: MessageMeta) =>
  [msg.t, local && "local", remote && "remote", catchup && "catchup"].filter(Boolean).join(" ");
const move = (n: number, gx = n) => ({ t: "mini:move", id: "a", gx, gy: 0, _mid: `x:dm:${n}` });

test("delivers a message here at once, and once each to channel and table", () => {
  const { bus, channel, posted, heard, fromChannel } = window();
  const msg: BusMessage = { t: "doom", v: 1 };
  bus.send(msg);
  expect(msg._mid).toBe("cme:dm:1");
  fromChannel({ ...msg });
  bus.send("no message" as unknown as BusMessage);
  expect([heard, posted.length, channel.postMessage.mock.calls.length]).toEqual([["doom local"], 1, 1]);
});

test("goes on when a handler or the channel fails", () => {
  const log = vi.spyOn(console, "error").mockReturnValue();
  const { bus, channel, heard } = window();
  channel.postMessage.mockImplementation(() => {
    throw new Error("cannot be copied");
  });
  const off = bus.on(() => {
    throw new Error("broken screen");
  });
  bus.on((msg) => heard.push(`second ${msg.t}`));
  bus.send({ t: "doom", v: 1 });
  off();
  bus.send({ t: "doom", v: 2 });
  expect(heard).toEqual(["doom local", "second doom", "doom local", "second doom"]);
  expect(log).toHaveBeenCalledTimes(3);
});

test("drops what came before, by whichever road, and passes the table's news on to the device", () => {
  const { channel, heard, fromTable, fromChannel } = window();
  fromChannel(move(1));
  fromTable(move(1));
  fromTable(move(2));
  fromChannel(move(2));
  fromChannel({ t: "ping" });
  fromChannel({ t: "ping" });
  expect(heard).toEqual(["mini:move", "mini:move remote", "ping", "ping"]);
  expect(channel.postMessage).toHaveBeenCalledTimes(1);
});

test("forgets an id after 2500 newer ones", () => {
  const { heard, fromChannel } = window();
  for (let n = 0; n <= 2500; n++) fromChannel(move(n));
  fromChannel(move(1));
  expect(heard).toHaveLength(2501);
  fromChannel(move(0));
  expect(heard).toHaveLength(2502);
});

test("replays a new board with every change after it, and takes a known one for seen", () => {
  const { channel, heard, fromTable } = window();
  const board = { t: "state:full", _mid: "x:table:1" };
  fromTable(move(1));
  fromTable(board, true);
  fromTable(move(1), true);
  fromTable(move(2));
  fromTable(board, true);
  fromTable(move(1), true);
  fromTable(move(3), true);
  expect(heard).toEqual([
    "mini:move remote",
    "state:full remote catchup",
    "mini:move remote catchup",
    "mini:move remote",
    "mini:move remote",
  ]);
  expect(channel.postMessage).toHaveBeenCalledTimes(3);
});

test("lets the table's order count when the channel was quicker", () => {
  const { heard, fromTable, fromChannel } = window();
  fromChannel(move(2));
  fromTable(move(1)); // moved by another device before
  fromTable(move(2));
  expect(heard).toEqual(["mini:move", "mini:move remote", "mini:move remote"]);
  for (const n of [3, 4, 5]) fromChannel(move(n));
  for (const n of [3, 4, 5]) fromTable(move(n));
  expect(heard).toHaveLength(6);
});

test("asks for the board when the channel brought two new areas in another order than the table", () => {
  const { posted, fromTable, fromChannel } = window();
  const add = (n: number) => ({ t: "fx:add", fx: { id: `f${n}`, gx: 1, gy: 1 }, _mid: `x:dm:${n}` });
  for (const n of [1, 2, 3]) fromChannel(add(n));
  fromTable(add(1));
  fromTable(add(3));
  expect(posted).toEqual([]);
  fromTable(add(2));
  expect(posted).toEqual([{ t: "state:req" }]);
});

test("gives an added record its id, so that every window has the same", () => {
  const { bus } = window();
  const placed = { t: "mini:add", mini: { name: "Wolf", gx: 1, gy: 1 } } as unknown as BusMessage;
  const armed = { t: "mini:add", mini: { name: "Wolf" } } as unknown as BusMessage;
  bus.send(placed);
  bus.send(armed);
  expect(placed).toHaveProperty("mini.id", expect.stringMatching(/./));
  expect(armed).not.toHaveProperty("mini.id");
});
