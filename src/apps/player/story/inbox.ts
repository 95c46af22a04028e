// Handouts on the phone: a card when one comes, one at a time, and the header's button that lists them again.

import type { CharacterRecord } from "../../../character/types";
import { ask } from "../../../core/bus/ask";
import type { BusMessage, MessageOf } from "../../../core/bus/types";
import { button, type el, h } from "../../../core/elements";
import { handoutCard } from "../../../core/handout";
import { record } from "../../../core/read";
import { buzz } from "../../../feel/feel";
import { char, playerMode } from "../app/app";
import { type closeSheet, type sheet, toast } from "../app/sheets";
import {
  addGrant,
  addHandout,
  clearHandouts,
  dropHandout,
  INBOX_PREFIX,
  type InboxEntry,
  type InboxStore,
  type KeptHandout,
  markRead,
  readInbox,
  seedHandouts,
  unreadCount,
  visibleIn,
} from "./inboxlist";

/** What the inbox is mounted with. */
export interface InboxOptions {
  host?: HTMLElement | null; // takes the button
  store: InboxStore | null; // null where the device keeps nothing: cards still show
  getChar: () => Pick<CharacterRecord, "id"> | null; // the open one
  el: typeof el; // this and the next two: the app's own helpers
  sheet: typeof sheet;
  closeSheet: typeof closeSheet;
  onChange?: () => void; // the button came, went or counts otherwise: the header may have changed height
}

/** The inbox of this page. */
export interface InboxApi {
  show: (msg: MessageOf<"handout:show">) => void; // keeps a handout and shows its card, or queues it
  clear: () => void; // the DM takes all handouts back
  grant: (text: string, note: string) => void; // keeps word of a gift; opens no card
  refresh: () => void; // draws the button for the open character
  revoke: (id: string) => void; // the DM takes one back
  seed: (list: unknown, revoked: unknown) => number; // takes in what the table server kept; answers how many are new
  setCampaign: (id: unknown) => boolean; // only this campaign's entries show; true when that is a change
  state: () => { shown: string | null; queued: number }; // id of the card on screen, and how many wait
}

/** A handout's card, with the character whose inbox keeps it. */
interface Card {
  entry: KeptHandout;
  charId: string | null;
}

const BUZZ = 120; // ms
const ID_MAX = 40;

const isText = (value: unknown): value is string => typeof value === "string" && value !== "";

/** A time as two digits each, or nothing when it is not known. */
function clock(at: number): string {
  const time = new Date(at);
  const two = (n: number) => `${n}`.padStart(2, "0");
  return at ? `${two(time.getHours())}:${two(time.getMinutes())}` : "";
}

/** The line of an entry in the list. */
function rowText(entry: InboxEntry): string {
  if (entry.kind === "grant") return entry.text;
  const words = entry.title.trim() || entry.text.trim() || "A handout";
  return words.length > ID_MAX ? `${words.slice(0, ID_MAX)}…` : words;
}

let inbox: InboxApi | null = null;

/** Mounts the inbox, once a page. */
export function initInbox(o: InboxOptions): InboxApi {
  const { store, getChar, el, sheet, closeSheet } = o;
  let campaign = "";
  let queue: Card[] = []; // the first is on screen
  let drawn: HTMLElement | null = null;
  let cameFrom: Element | null = null; // gets the focus back, and with it what is being typed
  let told = ""; // what the button last said
  const closed = new Set<string>(); // handouts that the player has put away since the page was loaded

  const charId = () => getChar()?.id || null;
  const visible = () => visibleIn(readInbox(store, charId()), campaign);

  // ---- the button

  const count = el("span", "num");
  const opener = button("Handouts", () => openList(), "inbox");
  opener.append(" ", count);
  opener.hidden = true;
  o.host?.append(opener);

  const refresh = () => {
    const list = visible();
    const unread = unreadCount(list);
    opener.hidden = !list.length;
    count.hidden = !unread;
    count.textContent = `${unread}`;
    opener.ariaLabel = unread ? `Handouts, ${unread} unread` : "Handouts";
    const says = `${list.length > 0} ${unread}`;
    if (says === told) return;
    told = says;
    try {
      o.onChange?.();
    } catch (failure) {
      console.warn("[inbox] the header was not measured", failure);
    }
  };

  // ---- the card

  const paint = () => {
    const { entry } = queue[0] ?? {};
    const place = drawn?.dataset.hoId === entry?.id ? (drawn?.firstElementChild?.scrollTop ?? 0) : 0;
    if (!drawn) cameFrom = document.activeElement;
    drawn?.remove();
    drawn = null;
    if (!entry) {
      if (cameFrom instanceof HTMLElement) cameFrom.focus({ preventScroll: true });
      cameFrom = null;
      return;
    }
    const waiting = queue.length - 1;
    drawn = handoutCard(entry, "ho-phone");
    drawn.ariaModal = "true";
    const box = drawn.firstElementChild!;
    const many =
      waiting === 1
        ? "1 more handout - it opens when you close this one"
        : `${waiting} more handouts - they open when you close this one`;
    if (waiting) box.append(el("p", "hint", many));
    const close = button("Close", () => leave(false), "primary");
    const later = button(`Later (${waiting} in Handouts)`, () => leave(true));
    box.append(h("div", { class: "ho-acts" }, [close, waiting ? later : null]));
    drawn.addEventListener("keydown", (event) => {
      // A sheet below hears nothing of it.
      if (event.key === "Escape") leave(false);
      else if (event.key === "Tab") (document.activeElement === close && waiting ? later : close).focus();
      else return;
      event.preventDefault();
      event.stopPropagation();
    });
    document.body.append(drawn);
    box.scrollTop = place;
    close.focus({ preventScroll: true });
  };

  /** Puts the card on screen away, or with it all that wait. */
  const leave = (isAll: boolean) => {
    const [shown] = queue;
    if (shown) {
      closed.add(shown.entry.id);
      markRead(store, shown.charId, shown.entry.id);
    }
    queue = isAll ? [] : queue.slice(1);
    paint();
    refresh();
  };

  /** Takes cards away, and draws only when that changed the screen. */
  const keepOnly = (stays: (card: Card) => boolean) => {
    const left = queue.filter(stays);
    if (left.length === queue.length) return;
    queue = left;
    paint();
  };

  // ---- the list

  const openList = () => {
    sheet("Handouts", (body) => {
      const list = visible().reverse();
      const rows = list.map((entry) => {
        const row = button(
          "",
          () => (entry.kind === "grant" ? readGrant(entry.id, row) : reopen(entry)),
          "way note-row",
        );
        row.classList.toggle("new", !entry.read);
        row.append(el("span", null, rowText(entry)), el("span", "num", clock(entry.at)));
        if (entry.kind === "grant" && entry.note) row.append(el("span", "hint", entry.note));
        return row;
      });
      body.append(rows.length ? h("div", { class: "ways" }, rows) : el("p", "hint", "Nothing from the DM yet."));
    });
  };
  const readGrant = (id: string, row: HTMLElement) => {
    markRead(store, charId(), id);
    row.classList.remove("new");
    refresh();
  };
  const reopen = (entry: KeptHandout) => {
    closeSheet();
    queue = [{ entry, charId: charId() }, ...queue.filter((card) => card.entry.id !== entry.id)];
    paint();
  };

  const api: InboxApi = {
    show(msg) {
      const owner = charId();
      const entry = addHandout(store, owner, msg, Date.now(), campaign) ?? {
        kind: "handout",
        id: `${msg.id ?? ""}`.slice(0, ID_MAX),
        title: msg.title ?? "",
        text: msg.text ?? "",
        img: msg.img ?? null,
        at: Date.now(),
        read: false,
      };
      const known = queue.findIndex((card) => card.entry.id === entry.id && card.charId === owner);
      if (known >= 0) {
        queue[known]!.entry = entry;
        if (!known) paint();
      } else if (!msg.quiet) {
        queue.push({ entry, charId: owner });
        paint(); // also says how many wait
        buzz(BUZZ);
      }
      refresh();
    },
    clear() {
      queue = [];
      paint();
      clearHandouts(store, campaign);
      refresh();
    },
    grant(text, note) {
      if (addGrant(store, charId(), text, note, Date.now(), campaign)) refresh();
    },
    refresh,
    revoke(id) {
      if (!isText(id)) return;
      const gone = id.slice(0, ID_MAX);
      keepOnly(({ entry }) => entry.id !== gone);
      dropHandout(store, charId(), gone);
      refresh();
    },
    seed(list, revoked) {
      const owner = charId();
      if (!owner) return 0;
      const gone = (Array.isArray(revoked) ? revoked : []).filter(isText).map((id) => id.slice(0, ID_MAX));
      keepOnly(({ entry }) => !gone.includes(entry.id));
      const before = new Set(readInbox(store, owner).map(({ id }) => id));
      const added = seedHandouts(store, owner, list, revoked, campaign);
      // Read before there was this character: to the player it is no news.
      const known = [...closed].filter((id) => !before.has(id) && markRead(store, owner, id));
      refresh();
      return added - known.length;
    },
    setCampaign(id) {
      const next = isText(id) ? id.slice(0, ID_MAX) : "";
      if (!next || next === campaign) return false;
      campaign = next;
      keepOnly(({ entry }) => !entry.campaign || entry.campaign === next);
      refresh();
      return true;
    },
    state: () => ({ shown: queue[0]?.entry.id ?? null, queued: Math.max(0, queue.length - 1) }),
  };
  // Another window of this device has read some, or received them.
  globalThis.addEventListener?.("storage", ({ key }) => {
    if (!key?.startsWith(INBOX_PREFIX)) return;
    const isReadThere = ({ entry, charId }: Card) =>
      !entry.read && readInbox(store, charId).some(({ id, read }) => read && id === entry.id);
    keepOnly((card) => !isReadThere(card));
    refresh();
  });
  refresh();
  inbox = api;
  return api;
}

// ---------------------------------------------------------------- the table

let seeded: string | null = null; // the character that was read last
let readings = 0; // a late answer to an older one may name the campaign before
let changes = 0; // what the DM has shown and taken back: an answer that left before knows nothing of it

/**
 * Reads the open character's handouts from the table server, once for each character that opens, or now with `force`. Only
 * while joined; failures are silent.
 */
export async function seedInbox(force: boolean): Promise<void> {
  const id = char?.id;
  if (!inbox || !id || playerMode() !== "hosted" || (!force && id === seeded)) return;
  seeded = id;
  const mine = ++readings;
  const before = changes;
  const answer = await ask("/api/handouts/mine");
  if (!answer.ok) return; // read again with the next reconnection or character
  if (char?.id !== id || mine !== readings) return;
  if (changes !== before) return seedInbox(true);
  const { campaign, handouts, revoked } = record(answer.said);
  inbox.setCampaign(campaign);
  const added = inbox.seed(handouts, revoked);
  if (added === 1) toast("A handout from the DM is waiting - open Handouts");
  else if (added) toast(`${added} handouts from the DM are waiting - open Handouts`);
}

/** Whether a handout is for this phone. */
function isForMe({ to, char: one, chars }: MessageOf<"handout:show">): boolean {
  const id = char?.id;
  if (to === "phones" || to === "both") return true;
  if (to === "char") return !!id && one === id;
  return to === "chars" && !!id && Array.isArray(chars) && chars.includes(id);
}

/** Takes the messages about handouts and the DM's campaign; give it every message. */
export function onHandout(msg: BusMessage): void {
  if (!inbox) return;
  if (msg.t === "cc:shared") {
    if (typeof msg.campaign === "string" && inbox.setCampaign(msg.campaign)) void seedInbox(true);
    return;
  }
  if (msg.t.startsWith("handout:")) changes++;
  if (msg.t === "handout:revoke") inbox.revoke(msg.id);
  else if (msg.t === "handout:clear") {
    if (msg.to !== "table") inbox.clear();
  } else if (msg.t === "handout:show" && isForMe(msg)) inbox.show(msg);
}
