// Where a session is written: nine sections, each of which may stay empty.
import { button, el, h, hint } from "../../../core/elements";
import { labelled, textArea, textField } from "../../../core/fields";
import { confirmSheet, shell, toast } from "../../shared/shell";
import { openEditor } from "../editor";
import { prose } from "../notebook";
import { blankSections, freshId, today } from "../records";
import { S, save } from "../store";
import type { CastCard, PrepSections, PrepSession } from "../types";
import { type ListOf, listEditor, tooMany } from "./listeditor";

/** After a change of the sessions. */
function saved(): void {
  save("sessions");
  shell()?.rerender("prep");
}

/** Opens a session to write in, or a new one. */
export function editSession(session: PrepSession | null): void {
  const draft: PrepSession = session
    ? structuredClone(session)
    : { id: freshId("s"), title: `Session ${S.sessions.length + 1}`, date: today(), sections: blankSections() };
  const { sections } = draft;
  const date = textField("Date", draft.date, null, { type: "date" });
  date.addEventListener("input", () => {
    draft.date = date.value || session?.date || today();
  });

  openEditor(`Prep: ${session?.title || "session"}`, {
    content: [
      h("div", { class: "jw-grid2" }, [line("Title", draft, "title", 120), labelled(date)]),
      hint("Write [[Name]] anywhere to link a notebook entry. Skip any section that does not help this session."),
      ...(session ? [] : lastWords()),
      h("div", null, partsOf(sections)),
    ],
    read: () => draft,
    save: () => {
      keep(draft);
      return true;
    },
    soFar: {
      keep: () => put(writtenIn(structuredClone(draft))),
      drop: () => (session ? put(session) : drop(draft)),
    },
    ...(session && { remove: () => removeSession(session) }),
  });
}

/** What was noted after the last session for the next one; empty when nothing was. */
function lastWords(): HTMLElement[] {
  const last = S.sessions.reduce<PrepSession | null>((a, b) => (a && a.date > b.date ? a : b), null);
  const words = last?.sections.after.next.trim();
  if (!words) return [];
  return [
    h("section", null, [
      el("h3", "jw-h3", `For this session, noted after "${last?.title || "Untitled session"}"`),
      h("div", { class: "jw-prose" }, prose(words)),
    ]),
  ];
}

/** Stores a session, in the place that it has. */
function put(session: PrepSession): void {
  const at = S.sessions.findIndex(({ id }) => id === session.id);
  if (at < 0) S.sessions.push(session);
  else S.sessions[at] = session;
  saved();
}

function drop({ id }: PrepSession): void {
  S.sessions = S.sessions.filter((session) => session.id !== id);
  saved();
}

/** What was written, without what stayed blank. */
function writtenIn(draft: PrepSession): PrepSession {
  const { sections } = draft;
  return {
    ...draft,
    title: draft.title.trim() || "Untitled session",
    sections: {
      ...sections,
      cast: sections.cast.filter(({ lines, ...card }) => isWritten(card) || isWritten(lines)),
      places: sections.places.filter(isWritten),
      hooks: sections.hooks.filter(isWritten),
      cold: sections.cold.filter((image) => image.trim()),
      pre: sections.pre.filter(({ text }) => text.trim()),
    },
  };
}

function keep(draft: PrepSession): void {
  const written = writtenIn(draft);
  put(written);
  const { title } = written;
  const { length } = written.sections.hooks;
  const more = length >= 1 && length <= 3 ? " Four to eight hooks give the table room to wander." : "";
  toast(`Saved "${title}".${more}`, { kind: "ok" });
}

const isWritten = (item: object) => Object.values(item).some((text) => text.trim());

async function removeSession(session: PrepSession): Promise<boolean> {
  const { title } = session;
  const what = "The session prep goes. The notebook and saved encounters stay.";
  if (!(await confirmSheet(`Delete "${title}"?`, what, { yes: "Delete", danger: true }))) return false;
  drop(session);
  toast("Session deleted.", { kind: "ok" });
  return true;
}

// ---------------------------------------------------------------- fields that write into a record

type TextKeys<Of> = { [Key in keyof Of]-?: Of[Key] extends string ? Key : never }[keyof Of];

const line = <Of extends object>(name: string, of: Of, key: TextKeys<Of>, max: number, placeholder?: string) =>
  labelled(textField(name, of[key] as string, null, { maxlength: max, placeholder, oninput: writer(of, key) }));

const lines = <Of extends object>(name: string, of: Of, key: TextKeys<Of>, max: number, rows = 2) =>
  labelled(textArea(name, of[key] as string, null, { maxlength: max, rows, oninput: writer(of, key) }));

const writer =
  <Of extends object>(of: Of, key: keyof Of) =>
  ({ target }: Event) => {
    of[key] = (target as HTMLInputElement).value as Of[keyof Of];
  };

// ---------------------------------------------------------------- the nine parts

function part(heading: string, what: string, isOpen: boolean, ...content: HTMLElement[]): HTMLElement {
  return h("details", { class: "dm-part", open: isOpen }, [
    el("summary", null, heading),
    h("div", { class: "jw-stack" }, [hint(what), ...content]),
  ]);
}

function partsOf(sections: PrepSections): HTMLElement[] {
  const { after } = sections;
  return [
    part(
      "State at Open",
      "One paragraph: the present moment as the session opens.",
      true,
      lines("Where things stand", sections, "open", 8000, 4),
    ),
    part(
      "Hooks",
      "Four to eight choices the world has an answer ready for. Build these first.",
      true,
      listEditor({
        items: sections.hooks,
        add: "Add a hook",
        max: 8,
        blank: () => ({ text: "", anchors: "", pressure: "" }),
        fields: (hook) => [
          lines("If the party...", hook, "text", 800),
          line("Anchors (who, where, what it touches)", hook, "anchors", 800),
          line("Soft pressure (what pushes if they wait)", hook, "pressure", 800),
        ],
      }),
    ),
    part("Cast", "The people likely to surface. Voice first, plot second.", false, listEditor(castOf(sections))),
    part(
      "Places",
      "Sensory tags, not floor plans - and what the party can do there.",
      false,
      listEditor({
        items: sections.places,
        add: "Add a place",
        max: 40,
        blank: () => ({ name: "", tags: "", can: "" }),
        fields: (place) => [
          line("Name", place, "name", 120),
          line("Sensory tags", place, "tags", 800, "wet stone, tallow smoke, a dog that will not stop"),
          lines("What the party can do here", place, "can", 800),
        ],
      }),
    ),
    part(
      "Encounter Toolbox",
      "Saved encounters to reach for, each with a way out that is not a fight to the death.",
      false,
      toolbox(sections),
    ),
    part(
      "DM Cheat Sheet",
      "DCs, lore reminders, the tone. Scannable in five seconds.",
      true,
      lines("DCs, lore, tone", sections, "cheat", 8000, 5),
    ),
    part(
      "Cold Close options",
      "Three or four possible final images. Pick one at the table.",
      false,
      listEditor(closingsOf(sections)),
    ),
    part(
      "Pre-Decisions",
      "The facts to decide before the session, the ones players might pin down fast.",
      false,
      listEditor({
        items: sections.pre,
        add: "Add a decision",
        max: 30,
        blank: () => ({ text: "", done: false }),
        fields: (decision) => [line("Decide before the session", decision, "text", 400)],
      }),
    ),
    part(
      "After-Play Notes",
      "Filled in the same night: what diverged, new canon, open threads, for next session.",
      false,
      lines("Diverged", after, "diverged", 8000),
      lines("New canon", after, "canon", 8000),
      lines("Threads", after, "threads", 8000),
      lines("For next session", after, "next", 8000),
    ),
  ];
}

const castOf = ({ cast }: PrepSections): ListOf<CastCard> => ({
  items: cast,
  add: "Add a cast card",
  max: 40,
  blank: () => ({ name: "", mannerism: "", tic: "", wants: "", wont: "", lines: ["", "", ""], beat: "" }),
  fields: (card) => [
    line("Name", card, "name", 120),
    h("div", { class: "jw-grid2" }, [
      line("Mannerism", card, "mannerism", 400),
      line("Voice tic", card, "tic", 400),
      line("Wants", card, "wants", 400),
      line("Won't", card, "wont", 400),
    ]),
    ...([0, 1, 2] as const).map((i) => line<Record<0 | 1 | 2, string>>(`Sample line ${i + 1}`, card.lines, i, 400)),
    lines("Reactive beat (if the party does X, they...)", card, "beat", 800),
  ],
});

/** Closing images are bare texts: each is edited in a record of its own, and written back as it changes. */
function closingsOf(sections: PrepSections): ListOf<{ text: string }> {
  const items = sections.cold.map((text) => ({ text }));
  return {
    items,
    add: "Add a closing image",
    max: 4,
    blank: () => ({ text: "" }),
    fields: (image) => [lines("Final image", image, "text", 2000)],
    onChange: () => {
      sections.cold = items.map(({ text }) => text);
    },
  };
}

const TOOLS_MAX = 20;

function toolbox(sections: PrepSections): HTMLElement {
  if (!S.encounters.length) {
    return el("p", "jw-prose", "No saved encounters yet - build them on the Build tab, with an exit condition each.");
  }
  const toggles = S.encounters.map(({ id, name }) => {
    const made = button("", () => {
      const isIn = sections.toolbox.includes(id);
      if (!isIn && sections.toolbox.length >= TOOLS_MAX) return tooMany(TOOLS_MAX);
      sections.toolbox = isIn ? sections.toolbox.filter((one) => one !== id) : [...sections.toolbox, id];
      mark();
    });
    const mark = () => {
      const isIn = sections.toolbox.includes(id);
      made.textContent = isIn ? `In the toolbox: ${name}` : `Add: ${name}`;
      made.ariaPressed = `${isIn}`;
    };
    mark();
    return made;
  });
  return h("div", { class: "jw-row" }, toggles);
}
