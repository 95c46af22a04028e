import { expect, test, vi } from "vitest";
import type { BusMessage } from "../../../core/bus/types";
import { initRestCall } from "./restcall";

const sent = vi.hoisted(() => [] as BusMessage[]);
vi.mock("../app/app", () => ({ bus: { send: (msg: BusMessage) => sent.push(msg) } }));
vi.mock("../app/device", () => ({ readKey: () => null, writeKey: () => false }));

test("a rest that the DM's window did not hear of is told again when it calls again, and the card is not", () => {
  const sheet = vi.fn();
  const page = () => {
    let hear: (msg: BusMessage, meta: { local: boolean }) => void = () => {};
    const onBus = (fn: never) => (hear = fn);
    initRestCall({ onBus, getChar: () => ({ id: "Ana" }), sheet } as never);
    return hear;
  };
  const call = (charId: string) => ({
    t: "rest:call" as const,
    id: "rest:1",
    kind: "short" as const,
    charIds: [charId],
  });
  const taken = { t: "rest:taken" as const, id: "rest:x", charId: "Ana", kind: "short" as const };
  const hear = page();
  hear(call("Ben"), { local: false });
  hear(call("Ana"), { local: false });
  hear(call("Ana"), { local: false });
  expect([sheet.mock.calls.length, sent]).toEqual([1, []]);
  hear(taken, { local: true });
  hear(call("Ana"), { local: false });
  expect([sheet.mock.calls.length, sent]).toEqual([1, [taken]]);
});
