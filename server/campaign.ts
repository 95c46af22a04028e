// The texts of the campaign: the DM writes them, and players read what is no draft.
import { copyFile } from "node:fs/promises";
import { join } from "node:path";
import type { CampaignDoc, CampaignSave, QuestState, SharedView, WikiType } from "../src/core/bus/answers";
import { isHandoutImg } from "../src/core/handout";
import { cleanList, flag, isNumber, oneOf, present, record, text } from "../src/core/read";
import { once } from "./bytes";
import { inTurn, readOrSetAside, writeWhole } from "./disk";

const ITEMS_MAX = 2000; // of each kind
const PARTS_MAX = 100; // sections, steps and links of an item
const TEXT_MAX = 40_000;
const LINE_MAX = 200;
const ID_MAX = 40;

const STATES: readonly QuestState[] = ["in_progress", "planned", "blocked", "done", "failed"];
const TYPES: readonly WikiType[] = ["npc", "place", "faction", "item", "other"];

/** The campaign of a table whose DM has not named one. */
const FIRST = { id: "first", name: "" };

export interface Campaign {
  id: () => string;
  read: () => CampaignDoc & { rev: string };
  /** What players may read. */
  shared: () => SharedView;
  sharedText: () => Buffer; // the same as JSON
  /**
   * Saves the whole document; answers its revision and whether players see something else now, or null when it was made on
   * an older one.
   */
  save: (body: unknown) => Promise<{ rev: string; isNews: boolean } | null>;
}

// ---------------------------------------------------------------- reading

type Fields = Readonly<Record<string, unknown>>;

const line = (value: unknown) => text(value, LINE_MAX) || undefined;
const words = (value: unknown) => text(value, TEXT_MAX) || undefined;
const idOf = (value: unknown) => text(value, ID_MAX);
const parts = <Part>(value: unknown, read: (part: Fields) => Part) =>
  Array.isArray(value) ? cleanList(value, PARTS_MAX, (part) => read(record(part))) : undefined;
const linksOf = (value: unknown) =>
  Array.isArray(value) ? cleanList(value, PARTS_MAX, (id) => idOf(id) || null) : undefined;

/** The items of a list that have an id, each built anew by `read`. */
const items = <Item extends object>(value: unknown, read: (item: Fields) => Item) =>
  cleanList(value, ITEMS_MAX, (raw) => {
    const item = record(raw);
    const id = idOf(item.id);
    return id ? present({ id, draft: flag(item.draft), own: words(item.own), ...read(item) }) : null;
  });

function readDoc(value: unknown): CampaignDoc {
  const r = record(value);
  const campaign = record(r.campaign);
  return {
    campaign: { id: idOf(campaign.id) || FIRST.id, name: text(campaign.name, LINE_MAX) },
    recaps: items(r.recaps, (one) => ({
      title: line(one.title),
      date: line(one.date),
      session: idOf(one.session) || undefined,
      sections: parts(one.sections, (part) => present({ title: line(part.title), text: words(part.text) })),
    })),
    quests: items(r.quests, (one) => ({
      kind: "quest" as const,
      title: line(one.title),
      text: words(one.text),
      state: oneOf(STATES, one.state) ?? "planned",
      steps: parts(one.steps, (step) => present({ text: line(step.text), done: flag(step.done) })),
      links: linksOf(one.links),
    })),
    wiki: items(r.wiki, (one) => ({
      kind: "wiki" as const,
      name: line(one.name),
      type: oneOf(TYPES, one.type),
      image: isHandoutImg(one.image) ? one.image : undefined,
      text: words(one.text),
      links: linksOf(one.links),
    })),
    timeline: items(r.timeline, (one) => ({
      kind: "timeline" as const,
      title: line(one.title),
      when: line(one.when),
      text: words(one.text),
      session: idOf(one.session) || undefined,
      links: linksOf(one.links),
    })),
    journal: items(r.journal, (one) => ({ kind: "journal" as const, title: line(one.title), text: words(one.text) })),
    sessions: items(r.sessions, (one) => ({
      number: isNumber(one.number) ? one.number : undefined,
      date: line(one.date),
    })),
  };
}

// ---------------------------------------------------------------- for players

/** The document without drafts, the DM's own notes, links to drafts, and sessions that nothing shown was played in. */
function withoutDrafts({ campaign, sessions, ...lists }: CampaignDoc): SharedView {
  const open = <Item extends { draft?: true; own?: string }>(list: readonly Item[]) =>
    list.filter(({ draft }) => !draft).map(({ draft, own, ...item }) => item);
  const { recaps, journal } = lists;
  const [quests, wiki, timeline] = [open(lists.quests), open(lists.wiki), open(lists.timeline)];
  const known = new Set([...quests, ...wiki, ...timeline, ...open(journal)].map(({ id }) => id));
  const linked = <Item extends { links?: string[] }>(list: readonly Item[]) =>
    list.map((item) => (item.links ? { ...item, links: item.links.filter((id) => known.has(id)) } : item));
  const byName = new Intl.Collator(undefined, { numeric: true }).compare; // players look for a name
  wiki.sort((a, b) => byName(a.name ?? "", b.name ?? ""));
  const told = open(recaps);
  const played = new Set([...told, ...timeline].map(({ session }) => session));
  return {
    campaign,
    recaps: told,
    quests: linked(quests),
    wiki: linked(wiki),
    timeline: linked(timeline),
    journal: open(journal),
    sessions: sessions.filter(({ id }) => played.has(id)),
  } as SharedView;
}

export async function openCampaign(folder: string, now: () => number = Date.now): Promise<Campaign> {
  const path = join(folder, "campaign.json");
  const inLine = inTurn();
  const kept = await readOrSetAside(
    path,
    (value) => (record(value).campaign ? { rev: text(record(value).rev, 40) || "0", doc: readDoc(value) } : null),
    "the DM's window has the texts until it is closed",
  );
  let doc = kept?.doc ?? readDoc({ campaign: FIRST });
  let rev = kept?.rev ?? "0";
  let view = withoutDrafts(doc);
  const shared = () => ({ ...view, rev });
  const write = () => once(() => Buffer.from(JSON.stringify(shared())));
  let written = write();

  return {
    id: () => doc.campaign.id,
    read: () => ({ ...doc, rev }),
    shared,
    sharedText: () => written(),
    save: (body) =>
      inLine(async () => {
        if (String((record(body) as Partial<CampaignSave>)._baseRev) !== rev) return null;
        const next = readDoc(body);
        // Another campaign begins: the texts of this one stay in the folder.
        if (next.campaign.id !== doc.campaign.id && rev !== "0") await copyFile(path, `${path}.until-${now()}`);
        const nextRev = String(Math.max(now(), Number(rev) + 1));
        await writeWhole(path, JSON.stringify({ rev: nextRev, ...next }));
        doc = next;
        rev = nextRev;
        const before = JSON.stringify(view);
        view = withoutDrafts(doc);
        written = write();
        return { rev, isNews: JSON.stringify(view) !== before };
      }),
  };
}
