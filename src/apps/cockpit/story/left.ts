// What a window had not saved when it was closed. The device keeps it until the texts are read here again.
import { isRecord } from "../../../character/values";
import type { CampaignDoc } from "../../../core/bus/answers";

const KEY = "kestrelon_texts_unsaved";
const LISTS = ["recaps", "quests", "wiki", "timeline", "journal", "sessions"] as const;

/** Texts as they were read and as they were left, both without those that stayed the same. */
export interface Left {
  base: CampaignDoc;
  mine: CampaignDoc;
}

/** Keeps what differs. */
export function leave(base: CampaignDoc, mine: CampaignDoc): void {
  const left = { base: { ...base }, mine: { ...mine } };
  for (const list of LISTS) {
    const before = new Map(base[list].map((one) => [one.id, JSON.stringify(one)]));
    const after = new Map(mine[list].map((one) => [one.id, JSON.stringify(one)]));
    const isChanged = ({ id }: { id: string }) => before.get(id) !== after.get(id);
    Object.assign(left.base, { [list]: base[list].filter(isChanged) });
    Object.assign(left.mine, { [list]: mine[list].filter(isChanged) });
  }
  try {
    localStorage.setItem(KEY, JSON.stringify(left));
  } catch {
    // A full device: nobody is there to be told.
  }
}

/** What was left, and the way to forget it once it is saved; null for nothing. */
export function findLeft(): (Left & { forget: () => void }) | null {
  try {
    const text = localStorage.getItem(KEY);
    const left: unknown = JSON.parse(text ?? "null");
    const isSound = (doc: unknown) =>
      isRecord(doc) && isRecord(doc.campaign) && LISTS.every((list) => Array.isArray(doc[list]));
    if (!isRecord(left) || !isSound(left.base) || !isSound(left.mine)) return null;
    const forget = () => {
      if (localStorage.getItem(KEY) === text) localStorage.removeItem(KEY); // another window may have left more since
    };
    return { ...(left as unknown as Left), forget };
  } catch {
    return null; // nothing that could be used
  }
}
