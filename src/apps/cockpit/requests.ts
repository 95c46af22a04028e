// What the DM's window asks of the table server besides messages. All of it needs the DM's key.

import type { CharacterRecord } from "../../character/types";
import type {
  CampaignAnswer,
  CampaignDoc,
  CampaignSave,
  CharacterRow,
  GiftRequest,
  PhoneRow,
  Recording,
  ShownHandout,
  WayIn,
} from "../../core/bus/answers";
import { ask } from "../../core/bus/ask";
import type { Outcome } from "../../core/outcome";
import { mergeList } from "../../worldmap/merge";

/** How often texts are saved again on top of what another window saved first. */
const CONFLICTS_MAX = 5;

/** A change of which only the outcome matters. */
async function order(path: string, body: object): Promise<Outcome> {
  const answer = await ask(path, body);
  return answer.ok ? { ok: true } : { ok: false, error: answer.error };
}

const rows = <Row>(list: Row[] | undefined): Row[] => (Array.isArray(list) ? list : []);

// ---------------------------------------------------------------- characters and their players

/** Phones: GET "/api/players". Characters, whoever holds them: GET "/api/characters". */
export async function readPlayers(): Promise<Outcome<{ phones: PhoneRow[]; characters: CharacterRow[] }>> {
  const [phones, characters] = await Promise.all([
    ask<{ players: PhoneRow[] }>("/api/players"),
    ask<{ characters: CharacterRow[] }>("/api/characters"),
  ]);
  if (!phones.ok) return { ok: false, error: phones.error };
  if (!characters.ok) return { ok: false, error: characters.error };
  return { ok: true, phones: rows(phones.said.players), characters: rows(characters.said.characters) };
}

/** The addresses by which phones join: GET "/api/way-in". */
export async function readWayIn(): Promise<Outcome<{ addresses: string[] }>> {
  const answer = await ask<WayIn>("/api/way-in");
  return answer.ok ? { ok: true, addresses: rows(answer.said.addresses) } : { ok: false, error: answer.error };
}

/** Any character's record: GET "/api/characters?id=". */
export async function readCharacter(id: string): Promise<Outcome<{ ch: CharacterRecord }>> {
  const answer = await ask<CharacterRecord>(`/api/characters?id=${encodeURIComponent(id)}`);
  if (!answer.ok) return { ok: false, error: answer.error };
  return { ok: true, ch: answer.said as CharacterRecord };
}

/** Hands a character to a phone, or with null to whoever claims it: POST "/api/assign-character". */
export const assign = (id: string, device: string | null): Promise<Outcome> =>
  order("/api/assign-character", { id, device });

/**
 * Takes a character off the table: POST "/api/remove-character" {id}. Refused while a phone holds it, since its next save
 * would bring it back: assign it to nobody first. The server keeps the file aside.
 */
export const removeCharacter = (id: string): Promise<Outcome> => order("/api/remove-character", { id });

// ---------------------------------------------------------------- gifts

/** Gives something, or takes it back. Call it again with the same `gid` when the answer was lost: it is given once. */
export const give = (gift: GiftRequest): Promise<Outcome> => order("/api/grant", gift);

// ---------------------------------------------------------------- what players may read

/** The texts, drafts included. */
export async function readCampaign(): Promise<Outcome<{ doc: CampaignDoc; rev: string }>> {
  const answer = await ask<CampaignAnswer>("/api/campaign");
  if (!answer.ok) return { ok: false, error: answer.error };
  const { rev = "", campaign = { id: "", name: "" }, ...lists } = answer.said;
  const { recaps, quests, wiki, timeline, journal, sessions } = lists;
  const doc: CampaignDoc = {
    campaign,
    recaps: rows(recaps),
    quests: rows(quests),
    wiki: rows(wiki),
    timeline: rows(timeline),
    journal: rows(journal),
    sessions: rows(sessions),
  };
  return { ok: true, doc, rev: String(rev) };
}

/** Puts what this window changed onto the newer texts. Another campaign is nothing to unite with. */
export function united(base: CampaignDoc, mine: CampaignDoc, theirs: CampaignDoc): CampaignDoc {
  if (mine.campaign.id !== theirs.campaign.id) return mine;
  return {
    campaign: mine.campaign.name === base.campaign.name ? theirs.campaign : mine.campaign,
    recaps: mergeList(base.recaps, mine.recaps, theirs.recaps),
    quests: mergeList(base.quests, mine.quests, theirs.quests),
    wiki: mergeList(base.wiki, mine.wiki, theirs.wiki),
    timeline: mergeList(base.timeline, mine.timeline, theirs.timeline),
    journal: mergeList(base.journal, mine.journal, theirs.journal),
    sessions: mergeList(base.sessions, mine.sessions, theirs.sessions),
  };
}

/** Saves them. When another window saved first, both sides' items are merged by id, as the world map's are, and saved again. */
export async function saveCampaign(
  doc: CampaignDoc,
  base: { doc: CampaignDoc; rev: string },
): Promise<Outcome<{ doc: CampaignDoc; rev: string }>> {
  let [next, before] = [doc, base];
  for (let attempt = 0; attempt < CONFLICTS_MAX; attempt++) {
    const body: CampaignSave = { ...next, _baseRev: before.rev };
    const answer = await ask<{ rev: string }>("/api/campaign", body);
    if (answer.ok) return { ok: true, doc: next, rev: String(answer.said.rev) };
    if (answer.status !== 409) return { ok: false, error: answer.error };
    const newer = await readCampaign();
    if (!newer.ok) return newer;
    next = united(before.doc, next, newer.doc);
    before = newer;
  }
  return { ok: false, error: "another window keeps saving these texts, try again in a moment" };
}

/** All handouts, whoever they are for: GET "/api/handouts/mine". Showing and taking back are messages. */
export async function readHandouts(): Promise<Outcome<{ handouts: ShownHandout[] }>> {
  const answer = await ask<{ handouts: ShownHandout[] }>("/api/handouts/mine");
  return answer.ok ? { ok: true, handouts: rows(answer.said.handouts) } : { ok: false, error: answer.error };
}

// ---------------------------------------------------------------- recording

/** Says so to everybody: POST "/api/recording" {state}; then the server sends "cc:rec", with `notice` when one begins. */
export async function setRecording(state: Recording): Promise<Outcome<{ since: string }>> {
  const answer = await ask<{ since: string }>("/api/recording", { state });
  return answer.ok ? { ok: true, since: answer.said.since ?? "" } : { ok: false, error: answer.error };
}
