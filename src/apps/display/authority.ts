// The table display holds the board for all windows: it finds it at the start, answers whoever asks, and keeps it saved.
// Nothing here touches the page, so that many windows can be tried against each other in one script.
import { applyMessage } from "../../core/board/reduce";
import { sanitizeState } from "../../core/board/state";
import type { BoardState, DirtyTag } from "../../core/board/types";
import type { SessionSection } from "../../core/bus/session";
import type { Bus, BusMessage, MessageMeta, MessageType, TableView } from "../../core/bus/types";
import { isRecord } from "../../core/read";

/** What the authority works with. */
export interface AuthorityOptions {
  bus: Pick<Bus, "send" | "onReconnect" | "remoteRole">; // this window's, of role "table"
  section: Pick<SessionSection, "ready" | "local" | "server" | "save">; // the session document's "board"
  view: () => TableView; // the page's size; a width of 0 means not yet known
  onAdopt: () => void; // the board was replaced by the session document's, without a message
}

/** What a message did to the board. */
export interface BoardChange {
  tag: DirtyTag; // what changed
  sameGround: boolean; // a whole board came, with the map and the grid that were there
}

/** Holds the board. One that another window sends wins over the session document's, and that one over this device's. */
export interface Authority {
  /** Changed in place, never replaced. */
  board: BoardState;
  /** Asks the others for theirs and, unless one has come after 400 ms, sends them this one. */
  start: () => void;
  /** Answers a message or applies it to the board; null when the board stays as it was. */
  take: (msg: BusMessage, meta: MessageMeta) => BoardChange | null;
  /** Tells the others the page's size, once it has one. */
  announceView: () => void;
  /** Saves at once, for a page that closes. */
  flush: () => void;
}

const DECISION_MS = 400;
const BEAT_MS = 10_000;
const SAVE_MS = 250;

/** Changes that are too dear to wait for the next ones. */
const SAVED_AT_ONCE: ReadonlySet<MessageType> = new Set<MessageType>(["combat:set", "map:set", "state:full"]);

/** Whether this window may speak for the table. One with the players' key sees less than there is, and only looks on. */
export const isLead = (bus: Pick<Bus, "remoteRole">): boolean => bus.remoteRole() !== "player";

const groundOf = ({ map, grid }: BoardState) => JSON.stringify([map, grid]);

/**
 * An authority with this device's copy of the board. Only a message that changed the board keeps the session document's
 * from being adopted.
 */
export function createAuthority({ bus, section, view, onAdopt }: AuthorityOptions): Authority {
  const stored = section.local();
  const board = sanitizeState(stored);
  let hasBoard = isRecord(stored); // it came from somewhere: the empty one of a new device must not replace another
  let isReplaced = false; // by another window's, or the table server's
  let isChanged = false; // by another window, before the session document came
  let isAnnounced = false;
  let isKnown = false; // the table knows this window for a screen, whatever its key
  let saving: ReturnType<typeof setTimeout> | undefined;

  const sendBoard = () => {
    if (!hasBoard || !isLead(bus)) return;
    const size = view();
    bus.send({ t: "state:full", s: board, ...(size.w > 0 && { view: size }) });
  };

  const announceView = () => {
    if (view().w > 0 && (isLead(bus) || isKnown)) bus.send({ t: "view", ...view() });
  };

  /** A screen with the players' key is one to the table only after its greeting, which a board answers. */
  const beKnown = () => {
    if (isKnown || isLead(bus)) return;
    isKnown = true;
    setTimeout(announceView, DECISION_MS);
  };

  const save = () => {
    clearTimeout(saving);
    saving = undefined;
    if (isLead(bus)) section.save(board);
  };

  const saveSoon = () => {
    clearTimeout(saving);
    saving = setTimeout(save, SAVE_MS);
  };

  /** However late the session document comes, it is newer than this device's copy. */
  const adoptSession = () => {
    const copy = section.server();
    if (isReplaced || isChanged || !isRecord(copy)) return;
    applyMessage(board, { t: "state:full", s: copy as unknown as BoardState });
    hasBoard = true;
    onAdopt();
    if (isAnnounced) sendBoard();
  };

  const decide = () => {
    if (isReplaced) return;
    isAnnounced = true;
    sendBoard();
  };

  const ask = () => bus.send({ t: "state:req", from: "table" });
  const beat = () => bus.send({ t: "hello", role: "table", beat: true });

  const apply = (msg: BusMessage, isLocal: boolean): BoardChange | null => {
    const ground = msg.t === "state:full" ? groundOf(board) : null;
    const tag = applyMessage(board, msg);
    if (tag === null) return null;
    hasBoard = true;
    if (msg.t === "state:full") isReplaced = true;
    else if (!isLocal) isChanged = true;
    if (SAVED_AT_ONCE.has(msg.t)) save();
    else saveSoon();
    return { tag, sameGround: ground !== null && ground === groundOf(board) };
  };

  return {
    board,
    announceView,
    flush: () => {
      if (saving !== undefined) save();
    },

    start: () => {
      bus.send({ t: "hello", role: "table" });
      ask();
      bus.onReconnect(ask);
      void section.ready().then(adoptSession);
      setTimeout(decide, DECISION_MS);
      setInterval(beat, BEAT_MS);
    },

    take: (msg, { local }) => {
      if (msg.t === "state:full" && !local) beKnown();
      if (msg.t === "state:full") return local ? null : apply(msg, false);
      if (msg.t === "state:req" && !local) sendBoard();
      if (msg.t === "hello" && !local && msg.role === "dm") {
        beat();
        announceView();
      }
      return apply(msg, local);
    },
  };
}
