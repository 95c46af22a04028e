// Which messages a bus has had, and in which order they took effect here.
import { BOARD_TYPES, subjectOf } from "./messages";
import type { BusMessage, MessageType } from "./types";

/** Ids that are remembered: more than the table ever replays. */
const IDS_MAX = 2500;

const CHANGES: ReadonlySet<string> = new Set<MessageType>([...BOARD_TYPES, "state:full"]);

export interface Memory {
  has: (msg: BusMessage) => boolean;
  /** The message takes effect now. */
  take: (msg: BusMessage) => void;
  /**
   * The table's copy of a message came: whether it is to take effect, for the first time or again. The device's channel is
   * quicker than the table; but the order of the table counts, so a change that the table put behind another one of the same
   * thing has to come behind it here too.
   */
  confirm: (msg: BusMessage) => boolean;
  /** Whether something added stands here in front of what the table added before it. Taking it again would not move it. */
  isAstray: (msg: BusMessage) => boolean;
}

export function createMemory(): Memory {
  const taken = new Map<string, number>(); // message id to when it took effect
  const confirmed = new Map<string, number>(); // thing on the board to when the table's last change of it took effect
  let confirmedAll = 0; // the same for what changes everything
  let latest = 0; // the highest of all these
  let clock = 0;

  const take = ({ _mid: id }: BusMessage) => {
    clock++;
    if (!id) return;
    taken.delete(id);
    taken.set(id, clock);
    const oldest = taken.keys().next();
    if (taken.size > IDS_MAX && !oldest.done) taken.delete(oldest.value);
  };

  /** What the table's order counts for among all things of a kind: their list. */
  const listOf = ({ t }: BusMessage) => (t.endsWith(":add") ? t : null);

  return {
    has: ({ _mid: id }) => id !== undefined && taken.has(id),
    take,
    confirm: (msg) => {
      const at = msg._mid ? taken.get(msg._mid) : undefined;
      const isChange = CHANGES.has(msg.t);
      const isWhole = msg.t === "state:full" || msg.t.endsWith(":clear");
      const thing = `${msg.t.split(":")[0]} ${subjectOf(msg)}`;
      const last = isWhole ? latest : Math.max(confirmedAll, confirmed.get(thing) ?? 0);
      const isDue = at === undefined || (isChange && at < last);
      if (isDue) take(msg);
      if (!isChange) return isDue;
      const effect = isDue ? clock : (at ?? clock);
      if (confirmed.size > IDS_MAX) confirmed.clear();
      if (isWhole) confirmedAll = Math.max(confirmedAll, effect);
      else confirmed.set(thing, effect);
      const list = listOf(msg);
      if (list) confirmed.set(list, Math.max(effect, confirmed.get(list) ?? 0));
      latest = Math.max(latest, effect);
      return isDue;
    },
    isAstray: (msg) => {
      const at = msg._mid ? taken.get(msg._mid) : undefined;
      const list = listOf(msg);
      return at !== undefined && list !== null && at < (confirmed.get(list) ?? 0);
    },
  };
}
