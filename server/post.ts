// What the server does with a message that a window posts: checks it, changes the table's board, and sends it on to the
// windows that it is for, to each as much as it may see.
import { FX_MAX, LIGHT_MAX, MINI_MAX } from "../src/core/board/limits";
import { sanitizeMini } from "../src/core/board/minis";
import { sanitizeFx, sanitizeLight, sanitizeState } from "../src/core/board/state";
import type { BoardState } from "../src/core/board/types";
import { BOARD_TYPES, subjectOf } from "../src/core/bus/messages";
import type { BusMessage, MessageType, NoticeFields } from "../src/core/bus/types";
import { findById, ownerTag } from "../src/core/read";
import type { KeptBoard } from "./board";
import type { Characters } from "./characters";
import type { Handouts } from "./handouts";
import { openInspiration } from "./inspiration";
import type { Guest } from "./keys";
import { checkPlayerPost, type Sender } from "./playerposts";
import { type Listener, type Relay, SERVER } from "./relay";
import { hasPlace, OTHERS } from "./seats";
import { changesOrder, type Owns, secretsOf, visibleAim, visibleBoard, visibleChange, visibleOrder } from "./sight";
import type { TokenPictures } from "./tokenpictures";

/** Message ids that are remembered: a browser may repeat a request whose answer got lost. */
const IDS_MAX = 5000;

const CHANGES: ReadonlySet<string> = new Set<MessageType>([...BOARD_TYPES, "state:full"]);
const MOVES: ReadonlySet<string> = new Set<MessageType>(["mini:move", "fx:move", "fx:rot", "light:move"]);

/** Types for the phones of one character. */
const FOR_CHARACTER: ReadonlySet<string> = new Set<MessageType>([
  "roll:ask",
  "roll:ask-cancel",
  "roll:ask-verdict",
  "act:res",
  "react:ask",
  "hit:note",
  "insp:give",
]);

/** Types for the DM's windows. */
const FOR_DM: ReadonlySet<string> = new Set<MessageType>([
  "act:req",
  "act:cancel",
  "turn:end",
  "react:ans",
  "hit:ack",
  "rest:taken",
  "note:dm",
  "spell:cast",
  "fx:arm",
  "asks:list",
  "asks:act",
  "act:claim",
  "dm:here",
]);

/** What the table itself tells. No window may say it: a gift that only one phone heard of would be nowhere else. */
const OF_THE_TABLE: ReadonlySet<string> = new Set<keyof NoticeFields>([
  "char:saved",
  "char:assigned",
  "char:moved",
  "item:grant",
  "session:updated",
  "worldmap:updated",
  "assets:updated",
  "cc:rec",
  "cc:shared",
]);

/** Types that phones do not get. */
const FOR_SCREENS: ReadonlySet<string> = new Set<MessageType>(["aim:set", "aim:clear"]);

/** Changes that are remembered, to see which of them a window had not read when it made its own. */
const HISTORY_MAX = 1000;

/** Stands for everything on the board. */
const ALL = "*";

/** A change of the board. */
interface Change {
  n: number; // of its message
  cid: string; // the window that made it
  only?: string; // the one window that it was sent to
  msg: BusMessage;
  things: readonly string[];
}

/**
 * What a message changes on the board. Where two windows change the same thing at once, they end up with different boards
 * unless one of them is told. "mini+" stands for the list of tokens: who is on it, in which order, and whether it is full.
 */
function thingsOf(msg: BusMessage): readonly string[] {
  const [kind = "", deed] = msg.t.split(":");
  if (msg.t === "state:full" || deed === "clear") return [ALL];
  const thing = `${kind}:${subjectOf(msg)}`;
  const isListed = deed === "add" || deed === "del" || (msg.t === "mini:update" && msg.reveal);
  if (!isListed) return [thing];
  // A token takes its place in the order of a fight with it.
  return kind === "mini" ? [thing, "mini+", "combat:"] : [thing, `${kind}+`];
}

const overlap = (a: readonly string[], b: readonly string[]) =>
  a.includes(ALL) || b.includes(ALL) || a.some((thing) => b.includes(thing));

/** Why a board has no place for what a message adds; null when it has, or when the message adds nothing. */
function fullness({ minis, fx, lights }: BoardState, msg: BusMessage): string | null {
  const isFull = (list: readonly { id: string }[], max: number, added: { id: string } | null) =>
    list.length >= max && added !== null && !findById(list, added.id);
  const full = (max: number, what: string) => `the board is full: ${max} ${what} are the most`;
  if (msg.t === "mini:add" && isFull(minis, MINI_MAX, sanitizeMini(msg.mini))) return full(MINI_MAX, "tokens");
  const area = msg.t === "fx:add" ? sanitizeFx(msg.fx) : null;
  if (area?.mode === "zone" && isFull(fx, FX_MAX, area)) return full(FX_MAX, "areas");
  if (msg.t === "light:add" && isFull(lights, LIGHT_MAX, sanitizeLight(msg.light))) return full(LIGHT_MAX, "lights");
  return null;
}

/** What became of a message. */
export interface Taken {
  refused: string | null; // why it was not taken
  written: Promise<unknown>; // over once it is on the disk
}

export interface Post {
  /** Takes a message from a window that has read up to a parcel's number. */
  take: (from: Listener, msg: BusMessage, read: number) => Promise<Taken>;
  /** Sends a message of the server's own. */
  tell: (msg: BusMessage, to?: (one: Listener) => boolean) => void;
  /** A board from storage as this guest may see it. */
  boardFor: (guest: Guest, stored: unknown) => BoardState;
  /** Writes what still waits for a phone. */
  close: () => Promise<void>;
  /** The whole board as a window may see it, and the handout on it for those that show or lead it. */
  wholeBoard: (to: Listener) => BusMessage[];
}

const DONE = Promise.resolve();

export function openPost(
  kept: KeptBoard,
  characters: Characters,
  { pictures, handouts }: { pictures: TokenPictures; handouts: Handouts },
  relay: () => Relay,
): Post {
  const ids = new Set<string>();
  const history: Change[] = kept.early.map((msg) => ({ n: 0, cid: SERVER, msg, things: thingsOf(msg) }));
  let aimedIn = ""; // the turn in which a phone's aim was drawn; "" while there is none
  let boards = new Map<string, BusMessage>(); // the whole board as it is now, for each view

  const ownsOf =
    (device: string): Owns =>
    (charId) =>
      characters.holder(charId) === device;

  /** What a device may still put on the board, beside what lies there. */
  const placesFor =
    (device: string): Sender["hasPlace"] =>
    (what, owners) => {
      const seated = characters.seated();
      const shareOf = (one: string) => (seated.has(one) ? one : OTHERS);
      const holders = new Map(characters.all().map((one) => [ownerTag(one.id), one.device]));
      const placed = owners.map((owner) => {
        const holder = holders.get(ownerTag(owner)) ?? null;
        return holder === null ? null : shareOf(holder);
      });
      return hasPlace(what, what === "tokens" ? MINI_MAX : FX_MAX, placed, shareOf(device), seated.size);
    };

  /** Windows with the same view see the same, so that they share one text. */
  const viewOf = ({ role, device }: Guest, secrets = secretsOf(kept.board)): string => {
    if (role === "dm") return "dm";
    return secrets.length > 0 ? `player ${secrets.filter(ownsOf(device)).join("\n")}` : "player ";
  };

  const apply = (msg: BusMessage) => {
    boards = new Map();
    return kept.apply(msg);
  };

  const remember = (id: string | undefined) => {
    if (!id) return;
    ids.add(id);
    const oldest = ids.values().next();
    if (ids.size > IDS_MAX && !oldest.done) ids.delete(oldest.value);
  };

  /** Whether a window is among those that a message is for. */
  const isFor = (msg: BusMessage, to: Listener): boolean => {
    if (FOR_DM.has(msg.t)) return to.guest.role === "dm";
    if (FOR_SCREENS.has(msg.t)) return to.guest.role === "dm" || to.isDisplay;
    const isTheirs = (charId: unknown) => characters.holder(String(charId)) === to.guest.device;
    if (FOR_CHARACTER.has(msg.t)) return isTheirs((msg as BusMessage & { charId: string }).charId);
    if (msg.t !== "handout:show" || to.guest.role === "dm") return true;
    if (msg.to === "char") return isTheirs(msg.char);
    return msg.to !== "chars" || (Array.isArray(msg.chars) && msg.chars.some(isTheirs));
  };

  /** Changes by others that a window had not read; null when that is too long ago to know. */
  const unreadBy = (from: Listener, read: number): Change[] | null => {
    const first = history[0];
    if (first && history.length >= HISTORY_MAX && read < first.n) return null;
    const begin = history.findLastIndex(({ n }) => n <= read) + 1;
    return history.slice(begin).filter((one) => (one.only ? one.only === from.cid : one.cid !== from.cid));
  };

  /** The same before the table has a board: then nothing was sent to a window that had not come yet. */
  const missedBy = (from: Listener, read: number): Change[] =>
    history.filter(({ n, cid }) => cid !== from.cid && (n <= from.since || n > read));

  const note = (change: Change) => {
    history.push(change);
    if (history.length > HISTORY_MAX) history.shift();
  };

  /** Tells a window that its own move came last, after another's that it had not read when it moved. */
  const sendBack = (to: Listener, { _mid, ...msg }: BusMessage, things: readonly string[]) => {
    const n = relay().next();
    note({ n, cid: SERVER, only: to.cid, msg: msg as BusMessage, things });
    relay().send(to, n, SERVER, msg as BusMessage);
  };

  /** Sends a change of the board on, to each window as much of it as it may see. */
  const passChange = (from: Listener, msg: BusMessage, wasSeen: boolean) => {
    const { board } = kept;
    const n = relay().next();
    note({ n, cid: from.cid, msg, things: thingsOf(msg) });
    const refreshesOrder = board.combat !== null && changesOrder(msg, wasSeen);
    const orderN = refreshesOrder ? relay().next() : n;
    const views = new Map<string, { seen: BusMessage | null; order: BusMessage | null }>();
    const lookAs = ({ role, device }: Guest) => {
      if (role === "dm") return { seen: msg, order: null };
      const owns = ownsOf(device);
      const seen = visibleChange(msg, wasSeen, board, owns);
      return {
        seen: seen && seen !== msg && msg._mid ? { ...seen, _mid: msg._mid } : seen,
        order: refreshesOrder ? visibleOrder(board, owns) : null,
      };
    };
    const secrets = secretsOf(board);
    for (const to of relay().listeners()) {
      if (to === from) continue;
      const view = viewOf(to.guest, secrets);
      const look = views.get(view) ?? lookAs(to.guest);
      views.set(view, look);
      const { seen, order } = look;
      if (seen) relay().send(to, n, from.cid, seen);
      if (order) relay().send(to, orderN, SERVER, order);
    }
  };

  /**
   * A whole board from a window. What others changed meanwhile is put back onto it; and a window that has not even read
   * the table's board yet does not replace it. The first one comes from a window that may not know what players have placed.
   */
  const takeBoard = (from: Listener, msg: BusMessage, read: number) => {
    const unread = kept.isKnown() ? unreadBy(from, read) : missedBy(from, read);
    const hasRead = !kept.isKnown() || (from.boardAt !== null && read >= from.boardAt);
    if (!unread || !hasRead) {
      relay().catchUp(from);
      return DONE;
    }
    const written = [msg, ...unread.map((change) => change.msg)].map((one) => apply(one).kept);
    from.boardAt ??= 0;
    passChange(from, { ...msg, t: "state:full", s: kept.board }, false);
    if (unread.length > 0) relay().catchUp(from);
    return Promise.all(written);
  };

  const takeChange = (from: Listener, msg: BusMessage, read: number) => {
    const unread = unreadBy(from, read);
    const token = findById(kept.board.minis, (msg as { id?: unknown }).id);
    const wasSeen = token !== undefined && !token.hidden;
    const { tag, kept: written } = apply(msg);
    passChange(from, msg, wasSeen);
    const things = thingsOf(msg);
    const hasBoard = from.boardAt === null || read >= from.boardAt;
    const isCrossed = !hasBoard || !unread || unread.some((change) => overlap(change.things, things));
    if (isCrossed && kept.isKnown()) {
      if (unread && tag !== null && MOVES.has(msg.t)) sendBack(from, msg, things);
      else relay().catchUp(from);
    }
    return written;
  };

  const boardAsSeenBy = ({ guest, isDisplay }: Listener): BusMessage | null => {
    // What players have placed by themselves is a board for other phones only: the DM's windows may bring the whole one.
    if (!kept.isKnown() && (guest.role === "dm" || isDisplay || history.length === 0)) return null;
    const { board } = kept;
    const view = kept.view();
    const known = boards.get(viewOf(guest));
    if (known) return known;
    const s = guest.role === "dm" ? board : visibleBoard(board, ownsOf(guest.device));
    const msg: BusMessage = { t: "state:full", s, ...(view && { view }) };
    boards.set(viewOf(guest), msg);
    return msg;
  };

  /** Sends a message that changes nothing on to whom it is for. */
  const pass = (from: Listener, msg: BusMessage) => {
    const tell = (part: BusMessage, isAmong: (to: Listener) => boolean = () => true) =>
      relay().tell(from.cid, part, (to) => to.cid !== from.cid && isFor(msg, to) && isAmong(to));
    if (msg.t !== "aim:set") return tell(msg);
    tell(msg, ({ guest }) => guest.role === "dm");
    tell(visibleAim(msg, kept.board), ({ guest }) => guest.role !== "dm");
  };

  const tell: Post["tell"] = (msg, to = () => true) => relay().tell(SERVER, msg, to);
  const inspiration = openInspiration(characters, tell);

  const turnNow = ({ combat }: BoardState) => `turn ${combat && [combat.round, combat.turnIdx]}`;

  /** Takes a phone's aim off the table with its turn: a phone that fell asleep does not. */
  const endAim = () => {
    if (!aimedIn || aimedIn === turnNow(kept.board)) return;
    aimedIn = "";
    const msg: BusMessage = { t: "aim:clear", pc: true };
    tell(msg, (to) => isFor(msg, to));
  };

  return {
    take: async (from, posted, read) => {
      const taken = (written: Promise<unknown> = DONE): Taken => ({ refused: null, written });
      if (posted._mid?.startsWith?.(`${from.cid}:`) && ids.has(posted._mid)) return taken();
      const sender = {
        cid: from.cid,
        isDisplay: from.isDisplay,
        owns: ownsOf(from.guest.device),
        characters: () => characters.heldBy(from.guest.device),
        nameOf: characters.name,
        board: kept.board,
        hasPlace: placesFor(from.guest.device),
      };
      // What a phone aims at gets its place here, also when the DM plays on it.
      const isFree = from.guest.role === "dm" && posted.t !== "aim:pc";
      const judge = (msg: BusMessage): BusMessage | string => {
        if (OF_THE_TABLE.has(msg.t)) return "only the table itself says that";
        const checked = isFree ? msg : checkPlayerPost(msg, sender);
        return typeof checked === "string" ? checked : (fullness(kept.board, checked) ?? checked);
      };
      const checked = judge(posted);
      if (typeof checked === "string") return { refused: checked, written: DONE };
      const msg = await pictures.take(checked);
      if (msg._mid && ids.has(msg._mid)) return taken();
      // While a picture was written, others may have taken the last places.
      const now = msg.t.endsWith(":add") ? judge(posted) : msg;
      if (typeof now === "string") return { refused: now, written: DONE };
      remember(msg._mid);
      if (msg.t === "hello" && msg.role === "table" && !from.isDisplay) {
        from.isDisplay = true;
        if (from.guest.role !== "dm") relay().catchUp(from); // it was taken for a phone until now
      }
      if (msg.t === "state:full") return taken(takeBoard(from, msg, read));
      if (CHANGES.has(msg.t)) {
        const written = takeChange(from, msg, read);
        endAim();
        return taken(written);
      }
      if (posted.t === "aim:pc") aimedIn = msg.t === "aim:set" ? turnNow(kept.board) : "";
      if (msg.t === "state:req" && kept.isKnown()) relay().catchUp(from);
      else pass(from, msg);
      if (msg.t === "insp:give") inspiration.follow(String(msg.charId));
      return taken(msg.t === "view" ? apply(msg).kept : handouts.hear(msg));
    },

    tell,
    close: inspiration.close,

    boardFor: ({ role, device }, stored) => {
      const board = sanitizeState(stored);
      return role === "dm" ? board : visibleBoard(board, ownsOf(device));
    },

    wholeBoard: (to) => {
      const handout = to.guest.role === "dm" || to.isDisplay ? handouts.onTable() : null;
      return [boardAsSeenBy(to), handout].filter((msg) => msg !== null);
    },
  };
}
