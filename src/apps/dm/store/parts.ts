// What a campaign has of its own, part by part: made safe, and put together where two windows changed it.
import { cleanList } from "../../../core/read";
import { merge } from "../../shared/merge";
import { repair } from "../fight";
import { mergeFights } from "../fight/merge";
import { cleanCard, cleanEncounter, cleanNote, cleanSession } from "../records";
import type { FightRecord, HeroCard, NotebookEntry, PrepSession, SavedEncounter } from "../types";

/** What each campaign has of its own. */
export interface CampaignData {
  party: HeroCard[]; // in the DM's order
  fight: FightRecord | null; // null while there is none
  encounters: SavedEncounter[]; // in the order saved
  sessions: PrepSession[]; // in the order made
  notes: NotebookEntry[]; // likewise
}

/** One of them, under a key of its own. */
export type Part = keyof CampaignData;

/** A campaign that has just begun. */
export const nothing = (): CampaignData => ({ party: [], fight: null, encounters: [], sessions: [], notes: [] });

/** Each part from anything, made safe and sharing nothing with it. */
export const READERS: { readonly [Key in Part]: (stored: unknown) => CampaignData[Key] } = {
  party: (stored) => cleanList(stored, Number.POSITIVE_INFINITY, cleanCard),
  fight: repair,
  encounters: (stored) => cleanList(stored, Number.POSITIVE_INFINITY, cleanEncounter),
  sessions: (stored) => cleanList(stored, Number.POSITIVE_INFINITY, cleanSession),
  notes: (stored) => cleanList(stored, Number.POSITIVE_INFINITY, cleanNote),
};

/** All of them. */
export const PARTS = Object.keys(READERS) as readonly Part[];

/** What two windows made of a part; where both meet, as in `mine`. */
export function mergeParts<Key extends Part>(
  part: Key,
  base: unknown,
  mine: unknown,
  theirs: unknown,
): CampaignData[Key] {
  const read = READERS[part];
  const [from, here, there] = [read(base), read(mine), read(theirs)];
  const merged =
    part === "fight"
      ? mergeFights(from as FightRecord, here as FightRecord, there as FightRecord)
      : merge(from, here, there);
  return read(merged);
}
