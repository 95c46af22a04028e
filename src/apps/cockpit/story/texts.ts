// The campaign's texts: all of them in the board's place, the open one in the panel.
import type { CampaignDoc } from "../../../core/bus/answers";
import { newId } from "../../../core/chance";
import { button, el, h } from "../../../core/elements";
import { type Choices, check, dropDown, labelled, oneOf, textArea, textField } from "../../../core/fields";
import type { Drawn } from "../../../core/repaint";
import { two, who } from "../parts";
import type { Cockpit } from "../types";
import { addText, type Book, type BookText, findText, type Section, textsOf, titleOf } from "./book";
import { picturePart } from "./picture";

const SECTIONS: Choices<Section> = [
  ["quests", "Quests"],
  ["recaps", "Recaps"],
  ["wiki", "Wiki"],
  ["timeline", "Timeline"],
  ["journal", "Journal"],
];

const ONE: Readonly<Record<Section, string>> = {
  quests: "Quest",
  recaps: "Recap",
  wiki: "Wiki entry",
  timeline: "Event",
  journal: "Page",
};

const STATES: Choices<string> = [
  ["planned", "Planned"],
  ["in_progress", "In progress"],
  ["blocked", "Blocked"],
  ["done", "Done"],
  ["failed", "Failed"],
];

const TYPES: Choices<string> = [
  ["npc", "Person"],
  ["place", "Place"],
  ["faction", "Faction"],
  ["item", "Item"],
  ["other", "Other"],
];

/** What the DM looks at. */
export interface TextsView {
  book: Book;
  open: string | null; // id of the text in the panel
  section: Section | null; // null for all
  find: string; // as typed
}

const wordOf = (choices: Choices<string>, value: string | undefined) => choices.find(([id]) => id === value)?.[1] ?? "";

const sessionName = (doc: CampaignDoc, id: string | undefined) => {
  const session = doc.sessions.find((one) => one.id === id);
  return session ? [`Session ${session.number ?? "?"}`, session.date].filter(Boolean).join(", ") : "";
};

/** The line under a text's title. */
function about(doc: CampaignDoc, section: Section, text: BookText): string {
  const { state, steps = [], type, when, date, session } = text;
  if (section === "quests") {
    const done = steps.filter((step) => step.done).length;
    return [wordOf(STATES, state), steps.length && `${done} of ${steps.length} steps`].filter(Boolean).join(", ");
  }
  if (section === "wiki") return wordOf(TYPES, type) || "Other";
  if (section === "timeline") return when || sessionName(doc, session) || "Event";
  if (section === "recaps") return date || sessionName(doc, session) || "Recap";
  return "Page";
}

// ---------------------------------------------------------------- all of them

/** The page with every text, and the bar beneath it. */
export function bookPage(w: Cockpit, view: TextsView): Drawn {
  const { book } = view;
  const doc = book.doc();
  const news = book.news();
  if (!doc) return [h("div", { class: "ck-page" }, [el("p", "hint", news || "The texts are being read.")])];
  const wanted = view.find.trim().toLowerCase();
  const shown = SECTIONS.filter(([section]) => !view.section || view.section === section);
  const all = SECTIONS.flatMap(([section]) => textsOf(doc, section));
  const open = (id: string) => {
    view.open = id;
    w.panel = "story";
    w.paint();
  };
  const share = (section: Section, id: string) =>
    book.edit((next) => {
      const text = textsOf(next, section).find((one) => one.id === id);
      if (text?.draft) delete text.draft;
      else if (text) text.draft = true;
    });
  const lists = shown.flatMap(([section, heading]) => {
    const texts = textsOf(doc, section).filter((one) => !wanted || JSON.stringify(one).toLowerCase().includes(wanted));
    if (!texts.length) return [];
    const rows = texts.map((text) => {
      const title = titleOf(text);
      const read = button("", () => open(text.id), "ck-text");
      read.append(el("b", null, title), el("small", null, about(doc, section, text)));
      const shared = button(
        text.draft ? "Share" : "Shared",
        () => share(section, text.id),
        text.draft ? "small" : "small held",
      );
      shared.ariaLabel = text.draft ? `Share ${title} with the players` : `${title}: players read it. Take it back`;
      return h("li", { class: "line", "aria-current": text.id === view.open && "true" }, [read, shared]);
    });
    return [h("section", null, [el("h2", "group", heading), h("ul", null, rows)])];
  });
  const name = textField(
    "Name of the campaign",
    doc.campaign.name,
    (typed) => book.edit((next) => Object.assign(next.campaign, { name: typed.trim() })),
    {
      placeholder: "Name of the campaign",
      maxlength: 80,
    },
  );
  const nothing = el(
    "p",
    "hint",
    all.length
      ? "Nothing here says that."
      : "Write what the players should remember: quests, people, places. They read it on their phones once you share it.",
  );
  const find = h("input", {
    type: "search",
    class: "end",
    placeholder: "Find a text",
    "aria-label": "Find a text",
    oninput: () => {
      view.find = find.value;
      w.paint();
    },
  });
  find.value = view.find;
  const make = (section: Section) => open(addText(book, section));
  const { section } = view;
  const kinds = SECTIONS.map(([id]) => [id, id === "wiki" ? "Person, place or thing" : ONE[id]] as const);
  const add = section
    ? button("New", () => make(section), "")
    : dropDown<Section | null>("New text", [[null, "New"], ...kinds], null, (kind) => kind && make(kind));
  add.ariaLabel = "New text";
  return [
    h("div", { class: "ck-page" }, [
      h("header", null, [
        name,
        el("p", null, `Players read ${all.filter(({ draft }) => !draft).length} of ${all.length} texts`),
      ]),
      ...(news ? [el("p", "told warn", news)] : []),
      h("div", { class: "ck-columns" }, lists.length ? lists : [nothing]),
    ]),
    h("div", { class: "ck-tools", role: "toolbar", "aria-label": "Texts" }, [
      oneOf<Section | null>("Which", [[null, "All"], ...SECTIONS], view.section, (section) => {
        view.section = section;
        w.paint();
      }),
      find,
      add,
    ]),
  ];
}

// ---------------------------------------------------------------- the open one

/** The form of the open text; null when none is open. */
export function textPart(w: Cockpit, view: TextsView): HTMLElement[] | null {
  const { book } = view;
  const doc = book.doc();
  const found = findText(doc, view.open);
  if (!doc || !found) return null;
  const { section, text } = found;
  const edit: Edit = (change) =>
    book.edit((next) => {
      const own = findText(next, text.id)?.text;
      if (own) Object.assign(own, change(own));
    });
  const set =
    (field: "title" | "name" | "text" | "own" | "when" | "date" | "state" | "type" | "session") => (value: string) =>
      edit(() => ({ [field]: value }));
  const area = (name: string, value: string | undefined, onChange: (typed: string) => void) =>
    labelled(textArea(name, value, onChange, { rows: 4 }));
  const close = () => {
    view.open = null;
    w.paint();
  };
  const remove = () => {
    book.edit((next) => {
      const list = textsOf(next, section);
      list.splice(
        list.findIndex(({ id }) => id === text.id),
        1,
      );
    });
    close();
  };
  const title =
    section === "wiki"
      ? labelled(textField("Name", text.name, set("name")))
      : labelled(textField("Title", text.title, set("title")));
  const fields: Readonly<Record<Section, () => HTMLElement[]>> = {
    quests: () => [
      area("Players read", text.text, set("text")),
      labelled(dropDown("State", STATES, text.state, set("state"))),
      ...steps(text, edit),
    ],
    wiki: () => [
      labelled(dropDown("What it is", TYPES, text.type, set("type"))),
      ...picturePart(w, {
        id: text.id,
        img: text.image ?? "",
        alt: titleOf(text),
        use: (path) => edit(() => ({ image: path || undefined })),
      }),
      area("Players read", text.text, set("text")),
    ],
    timeline: () => [
      labelled(textField("When, in the game", text.when, set("when"))),
      sessions(doc, text, book, set("session")),
      area("Players read", text.text, set("text")),
    ],
    journal: () => [area("Players read", text.text, set("text"))],
    recaps: () => [
      labelled(textField("Date", text.date, set("date"))),
      sessions(doc, text, book, set("session")),
      ...parts(text, edit),
    ],
  };
  const own = area("Only you read", text.own, set("own"));
  own.classList.add("ck-own");
  return [
    who(
      ONE[section],
      text.draft ? "Players do not read it yet." : "Players read it, but not your note.",
      button("Back", close, "small"),
    ),
    title,
    ...fields[section](),
    own,
    ...(section === "recaps" || section === "journal" ? [] : leads(doc, text, view, edit, w)),
    h("div", { class: "row ck-rule" }, [button("Delete it", remove, "small danger")]),
  ];
}

/** Changes some fields of the open text. */
type Edit = (change: (one: BookText) => Partial<BookText>) => void;

function steps({ steps = [] }: BookText, edit: Edit): HTMLElement[] {
  const boxes = steps.map((step, at) =>
    check(step.text || "…", step.done === true, (done) =>
      edit((one) => ({ steps: one.steps?.with(at, { ...step, done }) })),
    ),
  );
  const field = textField(
    "Another step",
    "",
    (typed) => {
      if (typed.trim()) edit((one) => ({ steps: [...(one.steps ?? []), { text: typed.trim() }] }));
    },
    { placeholder: "Another step" },
  );
  const last = button("Remove the last", () => edit((one) => ({ steps: one.steps?.slice(0, -1) })), "small");
  return [
    ...(steps.length ? [h("div", { class: "ck-steps" }, boxes)] : []),
    h("label", null, [field]),
    ...(steps.length ? [h("div", { class: "row" }, [last])] : []),
  ];
}

function parts({ sections = [] }: BookText, edit: Edit): HTMLElement[] {
  const change = (at: number, field: "title" | "text") => (typed: string) =>
    edit((one) => ({ sections: one.sections?.with(at, { ...one.sections[at], [field]: typed }) }));
  return [
    ...sections.flatMap(({ title, text }, at) => [
      labelled(textField(sections.length > 1 ? `Heading ${at + 1}` : "Heading", title, change(at, "title"))),
      labelled(textArea("Players read", text, change(at, "text"), { rows: 5 })),
    ]),
    button("Add a part", () => edit((one) => ({ sections: [...(one.sections ?? []), {}] })), "small"),
  ];
}

/** The session in which it was played; a new one is counted on. */
function sessions(doc: CampaignDoc, text: BookText, book: Book, set: (id: string) => void): HTMLElement {
  const NEW = "new";
  const next = Math.max(0, ...doc.sessions.map(({ number }) => number ?? 0)) + 1;
  const choices: Choices<string> = [
    ["", "No session"],
    ...doc.sessions.map(({ id }) => [id, sessionName(doc, id)] as const),
    [NEW, `New: session ${next}`],
  ];
  return labelled(
    dropDown("Session", choices, text.session ?? "", (id) => {
      if (id !== NEW) return set(id);
      const made = newId();
      const date = new Date().toLocaleDateString([], { day: "numeric", month: "long" });
      book.edit((doc) => void doc.sessions.push({ id: made, number: next, date }));
      set(made);
    }),
  );
}

/** Other texts that this one names, and a way to name one more. */
function leads(doc: CampaignDoc, text: BookText, view: TextsView, edit: Edit, w: Cockpit): HTMLElement[] {
  const { links = [] } = text;
  const linked = links.flatMap((id) => findText(doc, id)?.text ?? []);
  const others = SECTIONS.filter(([section]) => section !== "recaps")
    .flatMap(([section]) => textsOf(doc, section))
    .filter(({ id }) => id !== text.id && !links.includes(id));
  const ways = linked.map((one) =>
    button(
      titleOf(one),
      () => {
        view.open = one.id;
        w.paint();
      },
      "small",
    ),
  );
  const add = dropDown<string | null>(
    "Leads to",
    [[null, "Add a text"], ...others.map((one) => [one.id, titleOf(one)] as const)],
    null,
    (id) => id && edit((one) => ({ links: [...(one.links ?? []), id] })),
  );
  const last = button("Remove the last", () => edit((one) => ({ links: one.links?.slice(0, -1) })), "small quiet");
  return [
    el("h3", null, "Leads to"),
    ...(ways.length ? [two(...ways)] : []),
    h("label", null, [add]),
    ...(ways.length ? [last] : []),
  ];
}
