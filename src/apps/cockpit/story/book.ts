// The campaign's texts as this window has them: saved a moment after each change, and united with what another window saved.
import type { CampaignDoc } from "../../../core/bus/answers";
import { newId } from "../../../core/chance";
import { readCampaign, saveCampaign, united } from "../requests";
import { findLeft, leave } from "./left";

/** The lists of texts. */
export type Section = "quests" | "recaps" | "wiki" | "timeline" | "journal";

/** Any text, with the fields of all kinds. */
export interface BookText {
  id: string;
  kind?: "quest" | "wiki" | "timeline" | "journal";
  draft?: true; // players do not read it
  own?: string; // only the DM reads this
  title?: string;
  name?: string; // of a wiki entry, in place of a title
  text?: string;
  links?: string[]; // ids of other texts
  state?: string; // of a quest
  steps?: { text?: string; done?: boolean }[]; // of a quest
  type?: string; // of a wiki entry
  image?: string; // likewise, a picture path
  when?: string; // of an event, in the game's world
  date?: string; // of a recap
  session?: string; // of a recap or event
  sections?: { title?: string; text?: string }[]; // of a recap
}

const SAVE_MS = 800;

type Read = { doc: CampaignDoc; rev: string };

/** The texts on this window. */
export interface Book {
  doc: () => CampaignDoc | null; // null until they are read
  news: () => string; // what the DM should know of the last save; "" when all is well
  read: () => Promise<void>; // reads them again, and unites them with what is not saved yet
  edit: (change: (doc: CampaignDoc) => void) => void; // on a copy that takes the old one's place
  leave: () => void; // the window closes: what is not saved yet is there when it opens again
}

export function openBook(changed: () => void): Book {
  let doc: CampaignDoc | null = null;
  let base: Read | null = null;
  let news = "";
  let isSaving = false;
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let left = findLeft(); // by the window that was here before

  const isEdited = () => doc !== null && base !== null && doc !== base.doc;

  const read = async () => {
    const answer = await readCampaign();
    if (isSaving) return; // what comes with the save is newer
    if (answer.ok) {
      if (doc && base && isEdited()) doc = united(base.doc, doc, answer.doc);
      else if (!doc && left?.base.campaign.id === answer.doc.campaign.id) {
        doc = united(left.base, left.mine, answer.doc);
        saveSoon(0);
      } else doc = answer.doc;
      base = { doc: answer.doc, rev: answer.rev };
      news = "";
    } else news = `The texts could not be read: ${answer.error}`;
    changed();
  };

  const save = async () => {
    if (isSaving || !doc || !base || !isEdited()) return;
    isSaving = true;
    const sent = doc;
    const answer = await saveCampaign(sent, base);
    isSaving = false;
    if (answer.ok) {
      // What was typed since then goes on top of what another window saved.
      doc = doc === sent ? answer.doc : united(sent, doc, answer.doc);
      base = { doc: answer.doc, rev: answer.rev };
      news = "";
      left?.forget();
      left = null;
    } else news = `Not saved yet: ${answer.error}`;
    if (isEdited()) saveSoon(answer.ok ? SAVE_MS : 5 * SAVE_MS);
    changed();
  };

  const saveSoon = (ms: number) => {
    clearTimeout(waiting);
    waiting = setTimeout(() => void save(), ms);
  };

  if (left) void read();

  return {
    doc: () => doc,
    news: () => news,
    read,
    edit: (change) => {
      if (!doc) return;
      doc = structuredClone(doc);
      change(doc);
      saveSoon(SAVE_MS);
      changed();
    },
    leave: () => {
      if (doc && base && isEdited()) leave(base.doc, doc);
    },
  };
}

const KINDS: Readonly<Record<Section, Partial<BookText>>> = {
  quests: { kind: "quest", title: "New quest", state: "planned" },
  recaps: { title: "New recap", sections: [{ text: "" }] },
  wiki: { kind: "wiki", name: "New entry", type: "npc" },
  timeline: { kind: "timeline", title: "New event" },
  journal: { kind: "journal", title: "New page" },
};

/** The texts of a section. */
export const textsOf = (doc: CampaignDoc, section: Section): BookText[] => doc[section] as BookText[];

/** A new text, which players do not read yet; answers its id. */
export function addText(book: Book, section: Section): string {
  const id = newId();
  book.edit((doc) => textsOf(doc, section).unshift({ id, draft: true, ...structuredClone(KINDS[section]) }));
  return id;
}

/** A text by its id, with its section; null when it is gone. */
export function findText(doc: CampaignDoc | null, id: string | null): { section: Section; text: BookText } | null {
  for (const section of Object.keys(KINDS) as Section[]) {
    const text = doc && textsOf(doc, section).find((one) => one.id === id);
    if (text) return { section, text };
  }
  return null;
}

/** What a text is called. */
export const titleOf = ({ name, title }: BookText): string => name || title || "Without a title";
