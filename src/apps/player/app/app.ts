// What every Player screen shares: the mode, the open character, the board, the bus and the character store. It is set up
// once, when the page first loads it, and must exist once in the page. It knows no screen.

import { setTableContent } from "../../../catalogue/packs/layer";
import {
  type CharacterListing,
  type CharacterStore,
  type ClaimAnswer,
  HostedStore,
  LocalStore,
  type StoreCapabilities,
  type StoreResult,
  type StrictListing,
} from "../../../character/store";
import type { CharacterRecord } from "../../../character/types";
import { defaultState } from "../../../core/board/empty";
import type { BoardState, DirtyTag } from "../../../core/board/types";
import type { Bus, BusMessage, MessageHandler } from "../../../core/bus/types";
import { trackViewport } from "../../../core/keyboard";
import { loadLate } from "../../../core/late";
import { readKey, writeKey } from "./device";

trackViewport();

// ---------------------------------------------------------------- subscriptions

/** Who wants to hear of one kind of news. A subscriber that fails is logged and stops nobody else. */
function hub<News extends unknown[]>(kind: string) {
  const subscribers = new Set<{ fn: (...news: News) => void }>();
  return {
    on(fn: (...news: News) => void): () => void {
      const own = { fn };
      subscribers.add(own);
      return () => {
        subscribers.delete(own);
      };
    },
    tell(...news: News): void {
      for (const { fn } of [...subscribers]) {
        try {
          fn(...news);
        } catch (failure) {
          console.error(`[player] ${kind} subscriber failed`, failure);
        }
      }
    },
  };
}

// ---------------------------------------------------------------- mode and bus

/** Playing on this device alone, or joined to a DM's table. */
export type PlayerMode = "local" | "hosted";

/** Where the device keeps the mode. */
export const MODE_KEY = "jwp_mode";
/** Where the device keeps the id of the character that opened last. */
export const LAST_CHARACTER_KEY = "jwp_last_char";

/** How long the way to the table waits to be fetched again. */
const JOIN_AGAIN_MS = 2000;

/** The table server puts this on the address of a player whom it let in. */
const ARRIVAL_MARK = "#jw-joined";

/** Whether the page was reached through a table's door. The mark leaves the address, so that a reload is no new arrival. */
function takeArrival(): boolean {
  if (location.hash !== ARRIVAL_MARK) return false;
  try {
    history.replaceState(history.state, "", location.pathname + location.search);
  } catch {
    location.hash = ""; // a frame that may not write its history
  }
  return true;
}

function decideMode(): PlayerMode {
  const hasArrived = takeArrival();
  if (globalThis.JW_JOIN_HREF) return "local"; // the packaged page has no table at its own origin
  const kept = readKey(MODE_KEY);
  const isKept = kept === "local" || kept === "hosted";
  const decided = hasArrived ? "hosted" : isKept ? kept : readKey(LAST_CHARACTER_KEY) ? "hosted" : "local";
  if (decided !== kept) writeKey(MODE_KEY, decided);
  return decided;
}

const mode = decideMode();

/** The mode, decided when the page loads and fixed until it reloads. No request is made to find out. */
export function playerMode(): PlayerMode {
  return mode;
}

/** The bus in both modes. Alone, a message goes nowhere, nothing arrives, and registering for something is harmless. */
export interface PlayerBus extends Omit<Bus, "role" | "cid"> {
  role: "player";
  cid: string | null; // null while alone
}

const nothing = () => {};

/** The way to the table; null while alone, until it has loaded, and once it was closed. */
let table: Bus | null = null;
/** What the page wants of the bus before it has loaded, in order; null when there is no bus to wait for. */
let waiting: ((table: Bus) => void)[] | null = mode === "hosted" ? [] : null;

/** Registers for something as soon as there is a bus. */
function register(start: (table: Bus) => () => void): () => void {
  if (table) return start(table);
  let end: (() => void) | null = nothing;
  waiting?.push((joined) => {
    if (end) end = start(joined);
  });
  return () => {
    end?.();
    end = null;
  };
}

function send(msg: BusMessage): void {
  if (table) table.send(msg);
  else waiting?.push((joined) => joined.send(msg));
}

/** The bus of this page. */
export const bus: PlayerBus = {
  role: "player",
  get cid() {
    return table?.cid ?? null;
  },
  send,
  emit: send,
  on: (fn) => register((joined) => joined.on((msg, meta) => fn(msg, meta))),
  joined: () => table?.joined() ?? false,
  remoteRole: () => table?.remoteRole() ?? null,
  transport: () => table?.transport() ?? null,
  linkState: () => table?.linkState() ?? null,
  markRefused: () => table?.markRefused(),
  onBridgeError: (fn) => register((joined) => joined.onBridgeError(fn)),
  onLinkChange: (fn) => register((joined) => joined.onLinkChange(fn)),
  onReconnect: (fn) => register((joined) => joined.onReconnect(fn)),
  close() {
    table?.close();
    table = waiting = null;
  },
};

/** The table's board as this phone knows it. Changed in place and never replaced; it stays empty while alone. */
export const board: BoardState = defaultState();

const boardNews = hub<[dirty: DirtyTag, msg: BusMessage]>("board");
const busNews = hub<Parameters<MessageHandler>>("bus");

/** Joins the table, and tries again for as long as its modules cannot be fetched. */
async function join(): Promise<void> {
  try {
    const { joinTable } = await loadLate(() => import("./attable"), "joinTable");
    if (!waiting) return; // closed meanwhile
    table = joinTable(board, busNews.tell, boardNews.tell);
  } catch (failure) {
    console.error("[player] the way to the table did not load", failure);
    setTimeout(join, JOIN_AGAIN_MS);
    return;
  }
  const due = waiting;
  waiting = null;
  for (const start of due) start(table);
}
if (mode === "hosted") void join();

/** Calls `fn` after each message that changed the board. Answers the function that ends it, as every subscription here does. */
export function onBoard(fn: (dirty: DirtyTag, msg: BusMessage) => void): () => void {
  return boardNews.on(fn);
}

/** Calls `fn` for every message, this window's own included, before the board takes it. */
export function onBus(fn: MessageHandler): () => void {
  return busNews.on(fn);
}

// ---------------------------------------------------------------- the open character

/** The open character, or null. Read it when you need it; edit it in place and then call `markDirty`. */
export let char: CharacterRecord | null = null;

/** Why subscribers hear of the open character: it was opened, created and opened, let go because the DM moved it, or edited. */
export type CharReason = "load" | "new" | "moved" | "edit";

const charNews = hub<[char: CharacterRecord | null, why: CharReason]>("character");

/** Calls `fn` whenever another character opens or the open one changes. */
export function onChar(fn: (char: CharacterRecord | null, why: CharReason) => void): () => void {
  return charNews.on(fn);
}

/** Tells the `onChar` subscribers. For the modules that open, save and merge; a screen calls `markDirty`. */
export function fire(why: CharReason): void {
  charNews.tell(char, why);
}

/** Puts another record into `char` and does nothing else. Only `setCharacter` calls it. */
export function replaceChar(c: CharacterRecord | null): void {
  char = c;
}

// ---------------------------------------------------------------- characters in the store

/** The store of this mode. Only saving and opening use it directly; screens have the functions below. */
export const store: CharacterStore = mode === "hosted" ? HostedStore : LocalStore;

setTableContent(mode === "hosted");

/** What the store can do, at once and without a request. Screens decide by this what to offer. */
export function storeCapabilities(): StoreCapabilities {
  return store.capabilities();
}

/** The characters to show; empty also when they could not be read. Never choose a free id from it. */
export function listCharacters(): Promise<CharacterListing[]> {
  return store.list();
}

/** The characters, or null when the store could not be read: nothing may then be written under a guessed id. */
export function listCharactersStrict(): Promise<StrictListing | null> {
  return store.listStrict();
}

/** The characters kept on this device, in either mode. */
export function localCharacters(): Promise<CharacterListing[]> {
  return LocalStore.list();
}

/** The stored character, or null for any refusal. */
export async function fetchCharacter(id: string): Promise<CharacterRecord | null> {
  const found = await store.get(id);
  return found.ok ? found.data : null;
}

/** The stored character, or why there is none; status 0 means that the store could not be reached. */
export function fetchCharacterRes(id: string): Promise<StoreResult<CharacterRecord>> {
  return store.get(id);
}

/** Ties an unclaimed sheet of the table to this phone. */
export function claimCharacter(id: string): Promise<ClaimAnswer> {
  return store.claim(id);
}

/** Deletes a character of this device; a table always refuses. */
export function removeCharacter(id: string): Promise<StoreResult> {
  return store.remove(id);
}
