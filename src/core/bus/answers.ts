// What the table server is asked and answers, besides messages: typed once for it and for every window that asks.
import type { CoinMap } from "../coins";
import type { GrantedItem, ItemGrant, MessageOf } from "./types";

/** A request without an answer for this long is lost, in ms. */
export const ANSWER_MS = 15_000;

// ---------------------------------------------------------------- phones and characters

/** A phone at the table. */
export interface PhoneRow {
  device: string; // its name at the server
  name: string; // its player's; "" until given
  online: boolean; // heard of within 15 s
  visible: boolean; // its page is on screen
  characters: string[]; // ids of those that it holds
}

/** A character at the table. */
export interface CharacterRow {
  id: string;
  name: string;
  bound: boolean; // a phone holds it
}

/** Answer to a GET of "/api/way-in", for the DM alone: it holds the players' key. */
export interface WayIn {
  addresses: string[]; // by which phones join, the likeliest first; none where the computer is in no network
}

// ---------------------------------------------------------------- things and coins that change hands

/**
 * Body of a POST to "/api/grant". The server writes it into the stored character with `gid` among its `_grants`, and only then
 * announces it as "item:grant". Things that do not fit into the Pack, or coins that are not there to take, refuse all of it.
 */
export interface GiftRequest extends Pick<ItemGrant, "gid" | "to" | "qty" | "custom" | "note" | "coins"> {
  item?: GrantedItem; // absent for coins alone
}

/** A character that may receive something. */
export interface TransferTarget {
  id: string;
  name: string; // as the table shows it
}

/** Answer to a GET of "/api/transfer-targets"; with an error status, `error` alone. */
export interface TransferTargets {
  targets?: TransferTarget[];
  error?: string; // a sentence for the player
}

/** Body of a POST to "/api/transfer". */
export type TransferRequest = ItemTransfer | CoinTransfer;

export interface ItemTransfer {
  id: string; // the request's own: asked again, it gets the same answer and moves nothing more
  from: string; // character id of the giver
  to: string; // and of the receiver
  item: { name: string; custom: boolean }; // the entry as held
  qty: number; // 1 to all of them
  contents?: { name: string; custom?: true }[]; // what goes along inside it, outermost first; absent: it stays
}

export interface CoinTransfer {
  id: string; // as above
  from: string;
  to: string;
  coins: CoinMap; // whole numbers above 0
  change: boolean; // the purse may pay with other coins and take change
}

/** Answer to a POST to "/api/transfer"; with an error status, `error` alone. */
export interface TransferReply {
  grant?: ItemGrant; // what left the giver; it also comes over the bus, with the same id
  error?: string; // a sentence for the player
}

// ---------------------------------------------------------------- the campaign, as the DM shares it

/** Answer of a GET of "/api/campaign/shared": only what the DM shares with players. The phone checks what it reads. */
export interface SharedView {
  campaign: { id: string; name?: string }; // the DM's active one
  rev?: string | number; // revision of the view
  recaps?: Recap[]; // what happened, by session
  quests?: Quest[]; // what is to be done
  wiki?: WikiEntry[]; // people, places and things
  timeline?: TimelineEvent[]; // what happened in the game's world
  journal?: JournalPage[]; // anything else
  sessions?: SessionInfo[]; // name the timeline's groups
}

/** What every item of a view has. */
export interface StoryItem {
  id: string; // by which others link to it
  title?: string; // its heading
  text?: string; // its words, with line breaks
  links?: string[]; // ids of items to jump to
}

/** A game session told again. */
export interface Recap extends Pick<StoryItem, "id" | "title"> {
  date?: string; // as the DM wrote it
  session?: string; // id of the session
  sections?: Pick<StoryItem, "title" | "text">[]; // its parts
}

/** A quest. */
export interface Quest extends StoryItem {
  kind: "quest"; // the section that it opens in
  state: QuestState; // how it stands
  steps?: { text?: string; done?: boolean }[]; // what it takes; only the DM ticks them
}

/** How a quest stands, in the order shown. */
export type QuestState = "in_progress" | "planned" | "blocked" | "done" | "failed";

/** An entry of the wiki. */
export interface WikiEntry extends Omit<StoryItem, "title"> {
  kind: "wiki"; // the section that it opens in
  name?: string; // its heading
  type?: WikiType; // what it is about; "other" when absent
  image?: string; // picture path under "assets/"
}

/** What the wiki is about, in the order shown. */
export type WikiType = "npc" | "place" | "faction" | "item" | "other";

/** Something that happened. */
export interface TimelineEvent extends StoryItem {
  kind: "timeline"; // the section that it opens in
  when?: string; // the date in the game's world
  session?: string; // id of the game session in which it was played
}

/** A page of the journal. */
export interface JournalPage extends Omit<StoryItem, "links"> {
  kind: "journal"; // the section that it opens in
}

/** A game session. */
export interface SessionInfo {
  id: string; // by which recaps and events name it
  number?: number; // counted by the DM
  date?: string; // as the DM wrote it
}

/** Body of a POST to "/api/search". */
export interface SearchRequest {
  q: string; // what was typed
  limit: number; // most results wanted
}

/** Answer to a POST to "/api/search". */
export interface SearchAnswer {
  results?: SearchResult[]; // best first
  building?: boolean; // the server prepares its index: ask again
  updating?: boolean; // likewise
  error?: string; // why it failed, a sentence for the player
}

/** One place where the query was found. */
export interface SearchResult {
  title?: string; // its heading
  snippet?: { t: string; m?: boolean }[]; // its words in pieces; `m` marks those that match
  open?: { kind?: string; id?: string; session?: string }; // an item's id; with kind "note" a recap's, or its session
}

// ---------------------------------------------------------------- the campaign, as the DM writes it

/** An item of the campaign. The server sends players those without `draft`, links only to them, and never what is the DM's own. */
export type Drafted<Item> = Item & { draft?: true; own?: string };

/** The campaign's texts, always saved whole. Another `campaign.id` begins another campaign; the old one is kept aside. */
export interface CampaignDoc {
  campaign: Required<SharedView["campaign"]>;
  recaps: Drafted<Recap>[];
  quests: Drafted<Quest>[];
  wiki: Drafted<WikiEntry>[];
  timeline: Drafted<TimelineEvent>[];
  journal: Drafted<JournalPage>[];
  sessions: SessionInfo[];
}

/** Answer of a GET of "/api/campaign". */
export interface CampaignAnswer extends CampaignDoc {
  rev: string; // its revision, for the next save
}

/** Body of a POST to "/api/campaign"; then the server sends "cc:shared". On an old revision it answers 409 with `error` "stale". */
export interface CampaignSave extends CampaignDoc {
  _baseRev: string; // revision that the edits are based on
}

// ---------------------------------------------------------------- handouts and recording

/** A handout that was shown and not taken back, as the server keeps it. */
export type ShownHandout = Omit<MessageOf<"handout:show">, "t" | "_mid" | "quiet"> & { at: number }; // ms since the epoch

/** Answer of a GET of "/api/handouts/mine". */
export interface HandoutsAnswer {
  campaign?: string; // id of the DM's active campaign
  handouts?: HandoutRecord[]; // for the asking device's characters
  revoked?: string[]; // ids that the DM took back
}

/** A handout as the table server keeps it. */
export interface HandoutRecord extends Pick<MessageOf<"handout:show">, "id" | "title" | "text" | "img"> {
  at: number; // when the DM last showed it, ms since the epoch
}

/** Whether the evening is recorded, as phones are told. The suite itself records nothing. */
export type Recording = "recording" | "paused" | "stopped";
