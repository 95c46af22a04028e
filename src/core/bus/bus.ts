// How the windows at a table talk to each other: a message reaches this window's own handlers at once, the device's other
// windows over a channel, and every other device through the table server.
import { recordId } from "../read";
import { pageLink } from "./bridge";
import type { Link } from "./bridge/link";
import { createMemory } from "./memory";
import { isMessage } from "./messages";
import type { Bus, BusMessage, BusRole, MessageHandler, MessageMeta } from "./types";

const CHANNEL = "kestrelon";

/** The part of a BroadcastChannel that a bus uses. */
export interface Channel {
  postMessage: (msg: unknown) => void;
  onmessage: ((event: { data: unknown }) => void) | null;
  close: () => void;
}

/** Joins this window to the bus and, at the page's first, asks the table server who it is. One a page, kept for the page's life. */
export function createBus(role: BusRole): Bus {
  if (typeof BroadcastChannel === "function")
    return openBus(role, pageLink(), new BroadcastChannel(CHANNEL) as Channel);
  console.warn("[kestrelon] bus: no channel to the other windows of this device");
  return openBus(role, pageLink(), null);
}

/** A record that is added needs its id here: without one every window would make its own. */
function nameAdded(msg: BusMessage): void {
  const added =
    msg.t === "fx:add" ? msg.fx : msg.t === "mini:add" ? msg.mini : msg.t === "light:add" ? msg.light : null;
  if (added && !added.id && Number.isFinite(added.gx)) added.id = recordId(null);
}

/** A bus over any link and channel. */
export function openBus(role: BusRole, link: Link, channel: Channel | null): Bus {
  const handlers = new Set<MessageHandler>();
  const memory = createMemory();
  let isReplaying = false; // within a board from the table that is new here

  const deliver = (msg: BusMessage, meta: MessageMeta) => {
    for (const handle of [...handlers])
      try {
        handle(msg, meta);
      } catch (failure) {
        console.error("[kestrelon] bus handler failed", msg.t, failure);
      }
  };

  const broadcast = (msg: BusMessage) => {
    try {
      channel?.postMessage(msg);
    } catch (failure) {
      console.error("[kestrelon] bus send failed", failure);
    }
  };

  const fromTable = (msg: BusMessage, { catchup }: { catchup: boolean }) => {
    if (!catchup) isReplaying = false;
    else if (msg.t === "state:full") isReplaying = !memory.has(msg);
    const isKnown = memory.has(msg);
    if (catchup && !isReplaying && isKnown) return;
    const isAstray = !isReplaying && memory.isAstray(msg);
    const isDue = memory.confirm(msg);
    if (isAstray) link.send({ t: "state:req" });
    if (isReplaying) {
      // The board starts anew, so every change after it counts, seen or not.
      if (!isDue) memory.take(msg);
      deliver(msg, { local: false, remote: true, catchup: true });
      return;
    }
    if (!isDue) return;
    if (!isKnown) broadcast(msg);
    deliver(msg, { local: false, remote: true });
  };

  if (channel)
    channel.onmessage = ({ data }) => {
      if (!isMessage(data) || memory.has(data)) return;
      memory.take(data);
      deliver(data, { local: false });
    };
  const leave = link.addReceiver(fromTable);
  link.start();

  const send = (msg: BusMessage) => {
    if (!isMessage(msg)) return;
    nameAdded(msg);
    msg._mid ??= link.newId(role);
    memory.take(msg);
    broadcast(msg);
    link.send(msg);
    deliver(msg, { local: true });
  };

  return {
    role,
    cid: link.cid,
    send,
    emit: send,
    on: (fn) => {
      handlers.add(fn);
      return () => {
        handlers.delete(fn);
      };
    },
    remoteRole: link.role,
    onBridgeError: link.onBridgeError,
    joined: () => link.role() !== null,
    onLinkChange: link.onLinkChange,
    linkState: link.state,
    markRefused: link.markRefused,
    onReconnect: link.onReconnect,
    transport: link.transport,
    close: () => {
      channel?.close();
      leave();
      handlers.clear();
    },
  };
}
