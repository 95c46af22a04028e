import { defaultState } from "../../src/core/board/empty";
import { applyMessage } from "../../src/core/board/reduce";
import { createBus } from "../../src/core/bus/bus";
import * as session from "../../src/core/bus/session";
import type { BusMessage, BusRole } from "../../src/core/bus/types";
import * as upload from "../../src/core/bus/upload";

const bus = createBus((new URLSearchParams(location.search).get("role") ?? "player") as BusRole);
const board = defaultState();
const heard: { msg: BusMessage; at: number }[] = [];
const failed: string[] = [];
const returns: number[] = [];

bus.on((msg) => {
  heard.push({ msg, at: Date.now() });
  applyMessage(board, msg);
});
bus.onBridgeError((type, why) => failed.push(`${type}: ${why}`));
bus.onReconnect(() => returns.push(Date.now()));
session.sessionSetCid(bus.cid);

const kit = { ...session, ...upload, bus, board, heard, failed, returns };
export type WindowKit = typeof kit;
Object.assign(globalThis, { kit });
