// How the windows at a table talk to each other: a message reaches this window's own handlers at once, the device's other
// windows over a channel, and every other device through the table server.
import { recordId } from "../board/read";
import { pageLink } from "./bridge";
import type { Link } from "./bridge/link";
import { BOARD_TYPES, isMessage, subjectOf } from "./messages";
import type { Bus, BusMessage, BusRole, MessageHandler, MessageMeta, MessageType } from "./types";

const CHANNEL = "kestrelon";

/** Message ids that a bus remembers: more than the table ever replays. */
const SEEN_MAX = 2500;

const CHANGES: ReadonlySet<string> = new Set<MessageType>(BOARD_TYPES);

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

/** The thing that a change of the board is about. */
const thingOf = (msg: BusMessage) => `${msg.t.split(":")[0]} ${subjectOf(msg)}`;

/** A record that is added needs its id here: without one every window would make its own. */
function nameAdded(msg: BusMessage): void {
  const added =
    msg.t === "fx:add" ? msg.fx : msg.t === "mini:add" ? msg.mini : msg.t === "light:add" ? msg.light : null;
  if (added && !added.id && Number.isFinite(added.gx)) added.id = recordId(null);
}

/** A bus over any link and channel. */
export function openBus(role: BusRole, link: Link, channel: Channel | null): Bus {
  const handlers = new Set<MessageHandler>();
  const seen = new Map<string, number>(); // message id to how many changes the table had sent by then
  const changed = new Map<string, number>(); // thing to the count of the table's last change of it
  let changes = 0;
  let changedAll = 0; // the count of the table's last change of everything
  let isReplaying = false; // within a board from the table that is new here

  /** Notes an id as the newest; false when it was there. A message without an id is always new. */
  const isNew = (msg: BusMessage) => {
    const id = msg._mid;
    if (!id) return true;
    if (seen.has(id)) return false;
    seen.set(id, changes);
    const oldest = seen.keys().next();
    if (seen.size > SEEN_MAX && !oldest.done) seen.delete(oldest.value);
    return true;
  };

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

  /**
   * The channel is quicker than the table. When the table sent another change of the same thing in between, its own copy
   * counts: the table says what came last.
   */
  const cameTooEarly = (msg: BusMessage) =>
    CHANGES.has(msg.t) && Math.max(changedAll, changed.get(thingOf(msg)) ?? 0) > (seen.get(msg._mid ?? "") ?? changes);

  const noteChange = (msg: BusMessage) => {
    if (msg.t === "state:full" || msg.t.endsWith(":clear")) changedAll = ++changes;
    else if (CHANGES.has(msg.t)) changed.set(thingOf(msg), ++changes);
    if (changed.size > SEEN_MAX) changed.clear();
  };

  const fromTable = (msg: BusMessage, { catchup }: { catchup: boolean }) => {
    if (!catchup) isReplaying = false;
    else if (msg.t === "state:full") isReplaying = !msg._mid || !seen.has(msg._mid);
    const isEarly = cameTooEarly(msg);
    noteChange(msg);
    if (isReplaying) {
      if (msg._mid) seen.delete(msg._mid);
      isNew(msg);
      deliver(msg, { local: false, remote: true, catchup: true });
      return;
    }
    if (isNew(msg)) broadcast(msg);
    else if (!isEarly) return;
    deliver(msg, { local: false, remote: true });
  };

  if (channel)
    channel.onmessage = ({ data }) => {
      if (isMessage(data) && isNew(data)) deliver(data, { local: false });
    };
  const leave = link.addReceiver(fromTable);
  link.start();

  const send = (msg: BusMessage) => {
    if (!isMessage(msg)) return;
    nameAdded(msg);
    msg._mid ??= link.newId(role);
    isNew(msg);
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
    joined: () => link.role() !== null,
    remoteRole: link.role,
    transport: link.transport,
    linkState: link.state,
    markRefused: link.markRefused,
    close: () => {
      channel?.close();
      leave();
      handlers.clear();
    },
    onBridgeError: link.onBridgeError,
    onLinkChange: link.onLinkChange,
    onReconnect: link.onReconnect,
  };
}
