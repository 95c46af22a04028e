// The sections of the Story tab. Every word is set as text.
import { isRecord } from "../../../character/values";
import type {
  JournalPage,
  Quest,
  QuestState,
  Recap,
  SharedView,
  StoryItem,
  TimelineEvent,
  WikiEntry,
  WikiType,
} from "../../../core/bus/answers";
import { button, card, el, h } from "../../../core/elements";
import { staysInside } from "../../../core/read";

/** What a view holds, each list sound enough to walk. */
export interface Lists {
  recaps: Recap[];
  quests: Quest[];
  wiki: WikiEntry[];
  timeline: TimelineEvent[];
  journal: JournalPage[];
}

export type SectionId = keyof Lists | "search";
type Item = Quest | WikiEntry | TimelineEvent | JournalPage;
type Items = ReadonlyMap<string, Item>;
type Jump = (id: string) => void;

const records = <One>(list: readonly One[] | undefined): One[] =>
  (Array.isArray(list) ? list.filter(isRecord) : []) as One[];

/** The lists of a view. */
export function listsOf({ recaps, quests, wiki, timeline, journal }: SharedView): Lists {
  return {
    recaps: records(recaps),
    quests: records(quests),
    wiki: records(wiki),
    timeline: records(timeline),
    journal: records(journal),
  };
}

/** Every item that others may link to, by its id. */
export function itemsOf(view: SharedView): Items {
  const { quests, wiki, timeline, journal } = listsOf(view);
  return new Map([...quests, ...wiki, ...timeline, ...journal].map((item) => [item.id, item]));
}

const SECTION_OF: Readonly<Record<Item["kind"], SectionId>> = {
  quest: "quests",
  wiki: "wiki",
  timeline: "timeline",
  journal: "journal",
};

/** The section in which an item stands. */
export function sectionOf(item: Item | undefined): SectionId | null {
  return item && Object.hasOwn(SECTION_OF, item.kind) ? SECTION_OF[item.kind] : null;
}

/** The element id of an item's card. */
export const anchorOf = (id: string) => `pc-item-${`${id}`.replace(/\W/g, "")}`;

// ---------------------------------------------------------------- pieces

const words = (text: string | undefined) => (text ? [h("div", { class: "reading" }, [paragraphs(text)])] : []);

/** A text that keeps its line breaks. */
function paragraphs(text: string): HTMLElement {
  const made = el("p", null, text);
  made.style.whiteSpace = "pre-line";
  return made;
}

function itemCard(id: string, heading: string, ...content: HTMLElement[]): HTMLElement {
  const made = card(heading, ...content);
  made.id = anchorOf(id);
  return made;
}

/** Buttons to the items that this one names. */
function ties(items: Items, links: StoryItem["links"], jump: Jump): HTMLElement[] {
  const made = (Array.isArray(links) ? links : []).flatMap((id) => {
    const item = items.get(id);
    const named = item && ("name" in item && item.name ? item.name : "title" in item ? item.title : "");
    return item ? [button(named || "Linked", () => jump(id))] : [];
  });
  return made.length ? [h("div", { class: "ties" }, made)] : [];
}

/** Groups under their titles, each only when it holds something. */
function grouped<Key, One>(
  groups: readonly (readonly [Key, string])[],
  list: readonly One[],
  keyOf: (one: One) => Key,
  draw: (one: One) => HTMLElement,
): HTMLElement[] {
  return groups.flatMap(([key, title]) => {
    const members = list.filter((one) => keyOf(one) === key);
    return members.length ? [el("h3", "group", title), ...members.map(draw)] : [];
  });
}

// ---------------------------------------------------------------- the sections

function drawRecaps(view: SharedView): HTMLElement[] {
  return listsOf(view).recaps.map(({ id, title, date, sections }) => {
    const parts = records(sections).flatMap((part) => [
      ...(part.title ? [el("h4", null, part.title)] : []),
      ...words(part.text),
    ]);
    return itemCard(id, `${title || "Session notes"}${date ? ` - ${date}` : ""}`, ...parts);
  });
}

const STATES: readonly (readonly [QuestState, string])[] = [
  ["in_progress", "In progress"],
  ["planned", "Planned"],
  ["blocked", "Blocked"],
  ["done", "Done"],
  ["failed", "Failed"],
];

function drawQuests(view: SharedView, jump: Jump): HTMLElement[] {
  const items = itemsOf(view);
  return grouped(
    STATES,
    listsOf(view).quests,
    ({ state }) => state,
    ({ id, title, text, steps, links }) => {
      const deeds = records(steps).flatMap((step) =>
        step.text ? [el("li", step.done ? "done" : null, `${step.done ? "☑" : "☐"} ${step.text}`)] : [],
      );
      return itemCard(
        id,
        title || "Untitled quest",
        ...words(text),
        ...(deeds.length ? [h("ul", { class: "deeds" }, deeds)] : []),
        ...ties(items, links, jump),
      );
    },
  );
}

const TYPES: readonly (readonly [WikiType, string])[] = [
  ["npc", "NPCs"],
  ["place", "Places"],
  ["faction", "Factions"],
  ["item", "Items"],
  ["other", "Other"],
];

/** A picture of the table's, and nothing else. */
const isPicture = (path: unknown): path is string =>
  typeof path === "string" && /^assets\/[^?#\s]+\.(?:png|jpe?g|webp|gif)$/i.test(path) && staysInside(path);

function drawWiki(view: SharedView, jump: Jump): HTMLElement[] {
  const items = itemsOf(view);
  return grouped(
    TYPES,
    listsOf(view).wiki,
    ({ type }) => type || "other",
    ({ id, name, image, text, links }) => {
      const made = h("details", { class: "entry", id: anchorOf(id) }, [
        h("summary", null, [el("span", "name", name || "Unnamed")]),
        isPicture(image) && h("img", { src: `/${image}`, alt: name ?? "", loading: "lazy" }),
        ...words(text),
        ...ties(items, links, jump),
      ]);
      return made;
    },
  );
}

function drawTimeline(view: SharedView, jump: Jump): HTMLElement[] {
  const items = itemsOf(view);
  const sessions = new Map(records(view.sessions).map((one) => [one.id, one]));
  const before = "Before the first session";
  const titleOf = ({ session }: TimelineEvent) => {
    const named = session ? sessions.get(session) : undefined;
    if (!named) return before;
    const which = typeof named.number !== "number" ? "A session" : `Session ${named.number}`;
    return named.date ? `${which} - ${named.date}` : which;
  };
  const keyOf = ({ session = "" }: TimelineEvent) => (sessions.has(session) ? session : "");
  const { timeline } = listsOf(view);
  const groups = new Map(timeline.map((event) => [keyOf(event), titleOf(event)]));
  return grouped([...groups], timeline, keyOf, ({ id, title, when, text, links }) =>
    itemCard(
      id,
      title || "Untitled event",
      ...(typeof when === "string" && when ? [el("p", "when", when)] : []),
      ...words(text),
      ...ties(items, links, jump),
    ),
  );
}

function drawJournal(view: SharedView): HTMLElement[] {
  return listsOf(view).journal.map(({ id, title, text }) => itemCard(id, title || "Untitled page", ...words(text)));
}

/** The sections in the order shown. The search draws itself. */
export const SECTIONS = [
  { id: "recaps", title: "Recaps", draw: drawRecaps },
  { id: "quests", title: "Quests", draw: drawQuests },
  { id: "wiki", title: "Wiki", draw: drawWiki },
  { id: "timeline", title: "Timeline", draw: drawTimeline },
  { id: "journal", title: "Journal", draw: drawJournal },
  { id: "search", title: "Search" },
] as const;
