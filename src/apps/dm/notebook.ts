// The campaign's notebook, and the links between names that any of its texts may hold.
import { foldSearch } from "../../catalogue/data";
import { button, el, h } from "../../core/elements";
import { labelled, oneOf, textArea, textField } from "../../core/fields";
import { fillList } from "../../core/longlist";
import { type Drawn, keepDrawn, undisturbed } from "../../core/repaint";
import { counted } from "../../core/words";
import { confirmSheet, openSheet, shell, toast } from "../shared/shell";
import { openEditor } from "./editor";
import { KINDS, mentionsOf, nameKey, piecesOf, withoutLinks } from "./notebook/names";
import { cleanNote, freshId } from "./records";
import { S, save } from "./store";
import type { NotebookEntry, NoteType } from "./types";
import { empty, searchField } from "./ui";

export { KINDS, namesIn } from "./notebook/names";

const kindLabel = (type: NoteType) => KINDS.find(({ id }) => id === type)?.label ?? "Note";

/** After a change of the notebook. */
function saved(): void {
  save("notes");
  shell()?.rerender("prep");
}

/** Cleans an entry, adds and saves it, also under a name that is taken; null when it has no name. */
export function addNote(from: Partial<NotebookEntry>): NotebookEntry | null {
  const note = cleanNote(from);
  if (!note) return null;
  if (S.notes.some(({ id }) => id === note.id)) note.id = freshId("n");
  S.notes.push(note);
  saved();
  return note;
}

/** The first entry of a name, in any case and accents; null for none. */
export function findByName(name: string): NotebookEntry | null {
  const key = nameKey(name);
  return S.notes.find((note) => foldedName(note) === key) ?? null;
}

/** Gives of an entry what `fold` made of it before: entries are replaced, never changed. */
function remembered(fold: (note: NotebookEntry) => string): (note: NotebookEntry) => string {
  const known = new WeakMap<NotebookEntry, string>();
  return (note) => {
    const text = known.get(note) ?? fold(note);
    known.set(note, text);
    return text;
  };
}

const foldedName = remembered(({ name }) => nameKey(name));
const foldedText = remembered(({ name, body, tags }) => foldSearch(`${name} ${body} ${tags}`));

// ---------------------------------------------------------------- links in texts

/** A text with each link as a button, a paragraph a line. */
export function prose(text: string): HTMLElement[] {
  return text
    .split(/\r?\n/)
    .filter((line) => line.trim())
    .map((line) => h("p", null, linkify(line)));
}

/** The same for a text that stands within a line. */
export function linkify(text: string): (Node | string)[] {
  return piecesOf(text).map((piece) => (typeof piece === "string" ? piece : linkTo(piece.target, piece.shown)));
}

/** A button that opens the entry of a name, or offers to make it. */
export function linkTo(name: string, shown = name): HTMLButtonElement {
  const isThere = findByName(name) !== null;
  const made = button(shown, () => void openLink(name), isThere ? "dm-link" : "dm-link missing");
  made.ariaLabel = `${isThere ? "Open" : "Create"} ${name}`;
  return made;
}

async function openLink(name: string): Promise<void> {
  const note = findByName(name);
  if (note) return viewNote(note);
  const question = "Nothing in this campaign's notebook is called that yet. Make the entry now?";
  if (await confirmSheet(`No entry called "${name}"`, question, { yes: "Make it" })) editNote(null, name);
}

// ---------------------------------------------------------------- the list

/** What is looked for; it stays while the page lives. */
const view: { kind: NoteType | null; words: string } = { kind: null, words: "" };

function found(): NotebookEntry[] {
  const words = foldSearch(view.words).split(/\s+/).filter(Boolean);
  return S.notes
    .filter((note) => !view.kind || note.type === view.kind)
    .filter((note) => words.every((word) => foldedText(note).includes(word)))
    .sort((a, b) => compare(foldedName(a), foldedName(b)));
}

const compare = (a: string, b: string) => (a < b ? -1 : Number(a > b));

const keepResults = keepDrawn<{ count: HTMLElement; list: HTMLElement }>();

/** The count and the list, which stay on the page and are filled anew with every keystroke. */
const results = () =>
  keepResults([], () => ({ count: h("p", { class: "jw-meta", "aria-live": "polite" }), list: el("ul", "jw-list") }));

function showFound(): void {
  const { count, list } = results();
  const notes = found();
  count.textContent = notes.length ? counted(notes.length, "entry", "entries") : "Nothing matches. Try another word.";
  undisturbed(list, () => fillList(list, notes, entryRow));
}

function entryRow(note: NotebookEntry): HTMLElement {
  const row = button("", () => viewNote(note), "way dm-day");
  row.append(
    el("span", "num", kindLabel(note.type)),
    el("b", null, note.name),
    el("span", "jw-meta", withoutLinks(note.body.slice(0, 1000)).slice(0, 90)),
  );
  return h("li", null, [row]);
}

/** What stands in the Prep tab while it shows the notebook. `exportIt` offers the notebook as a file. */
export function draw(exportIt: () => void): Drawn {
  const tools = h("div", { class: "jw-row" }, [
    button("New entry", () => editNote(null), "primary"),
    S.notes.length > 0 && button("Export the notebook", exportIt),
  ]);
  if (!S.notes.length) {
    const what =
      "Keep the people, places, factions, threads and items of this campaign here. Write [[Name]] in any note or prep section and it becomes a link to that entry. Generators in Tools save here too.";
    return [tools, empty("The notebook is empty.", what)];
  }
  const search = searchField("Search the notebook", view.words, "a name or a word in a note", (words) => {
    view.words = words;
    showFound();
  });
  const kinds = oneOf<NoteType | null>(
    "Kind of entry",
    [[null, "All"], ...KINDS.map(({ id, plural }) => [id, plural] as const)],
    view.kind,
    (kind) => {
      view.kind = kind;
      showFound();
    },
  );
  kinds.classList.add("dm-kinds", "four");
  for (const kind of kinds.children) kind.classList.add("small");
  queueMicrotask(showFound); // once they are on the page: a long list looks for what scrolls it
  const { count, list } = results();
  return [tools, labelled(search), kinds, count, list];
}

// ---------------------------------------------------------------- one entry

function viewNote(note: NotebookEntry): void {
  openSheet(
    note.name,
    (body, close) => {
      const leaveFor = (next: () => void) => () => {
        close();
        next();
      };
      body.classList.add("jw-stack");
      const kind = kindLabel(note.type).toUpperCase();
      const text = note.body.trim() ? prose(note.body) : [el("p", "jw-meta", "Nothing written yet.")];
      body.append(
        el("p", "jw-meta", note.tags ? `${kind} · ${note.tags}` : kind),
        h("div", { class: "jw-prose" }, text),
        ...mentions(note, leaveFor),
        h("div", { class: "jw-row" }, [
          button(
            "Edit",
            leaveFor(() => editNote(note)),
            "primary",
          ),
          button("Delete", () => void deleteNote(note).then((isGone) => isGone && close()), "danger"),
        ]),
      );
    },
    { wide: true },
  );
}

/** Who else writes of an entry. */
function mentions(note: NotebookEntry, leaveFor: (next: () => void) => () => void): HTMLElement[] {
  const { notes, sessions } = mentionsOf(note.name, S.notes, S.sessions);
  const others = notes.filter((one) => one !== note);
  const named = [
    ...others.map((other) => {
      const made = button(
        other.name,
        leaveFor(() => viewNote(other)),
        "dm-link",
      );
      made.ariaLabel = `Open ${other.name}`;
      return made;
    }),
    ...sessions.map(({ title }) => `the session "${title}"`),
  ];
  if (!named.length) return [];
  const line = h(
    "p",
    { class: "jw-prose" },
    named.flatMap((one, i) => (i ? [" · ", one] : [one])),
  );
  return [el("h3", "jw-h3", "Mentioned in"), line];
}

async function deleteNote({ id, name }: NotebookEntry): Promise<boolean> {
  const what = "The entry goes from this campaign's notebook. Links to it stay as text.";
  if (!(await confirmSheet(`Delete ${name}?`, what, { yes: "Delete", danger: true }))) return false;
  S.notes = S.notes.filter((note) => note.id !== id);
  saved();
  toast(`${name} deleted.`, { kind: "ok" });
  return true;
}

/** Opens an entry to write in, or a new one, perhaps with its name. */
function editNote(note: NotebookEntry | null, name = ""): void {
  const start = note ?? { id: freshId("n"), type: "npc" as const, name, body: "", tags: "" };
  let { type } = start;
  const kind = oneOf(
    "Kind",
    KINDS.map(({ id, label }) => [id, label] as const),
    type,
    (picked) => {
      type = picked;
    },
  );
  kind.classList.add("dm-kinds");
  const nameField = textField("Name", start.name, null, { maxlength: 120 });
  const body = textArea("Notes ([[Name]] links to another entry)", start.body, null, { rows: 8, maxlength: 20_000 });
  const tags = textField("Tags", start.tags, null, { maxlength: 200, placeholder: "ally, the old mill, act two" });
  const alert = h("p", { class: "jw-alert", role: "alert", hidden: true });
  const refuse = (why: string) => {
    alert.textContent = why;
    alert.hidden = false;
    setTimeout(() => nameField.focus());
    return false;
  };

  openEditor(note ? `Edit ${note.name}` : "New entry", {
    content: [
      h("div", null, [el("span", "jw-label", "Kind"), kind]),
      labelled(nameField),
      labelled(body),
      labelled(tags),
      alert,
    ],
    read: () => ({ ...start, type, name: nameField.value, body: body.value, tags: tags.value }),
    cancel: true,
    save: (written) => {
      const clean = cleanNote(written);
      if (!clean) return refuse("Give the entry a name first.");
      const other = findByName(clean.name);
      if (other && other.id !== clean.id) {
        return refuse(
          `Another entry is already called "${other.name}". Pick a different name so [[links]] know which one you mean.`,
        );
      }
      const at = S.notes.findIndex(({ id }) => id === clean.id);
      if (at < 0) S.notes.push(clean);
      else S.notes[at] = clean;
      saved();
      toast(`Saved ${clean.name}.`, { kind: "ok" });
      return true;
    },
  });
}
