// Named lists of pinned entries.

import { button, el, h, iconButton } from "../../core/elements";
import type { Outcome } from "../../core/outcome";
import { undisturbed } from "../../core/repaint";
import { confirmSheet, openSheet, toast } from "../shared/shell";
import type { EntryRef, EntryView } from "./corpus";
import { refRows, saved } from "./rows";
import { app } from "./state";
import { deleteList, getList, getLists, listsWith, newList, refOf, renameList, toggleInList } from "./store";

const EXAMPLE = "Tonight’s monsters";

const cheer = (text: string) => toast(text, { kind: "ok" });

/** A sheet's line for what went wrong; `say` shows it, or hides it for nothing. */
function alertLine(): { line: HTMLElement; say: (error?: string) => void } {
  const line = h("p", { class: "jw-alert", role: "alert", hidden: true });
  const say = (error = "") => {
    line.textContent = error;
    line.hidden = !error;
  };
  return { line, say };
}

/** A field for a list's name with the button that takes it; Enter presses that. */
function nameField(label: string, value: string, action: string, onName: (name: string) => Promise<void>) {
  const field = h("input", { class: "jw-input", id: "cxListName", maxlength: 60, placeholder: EXAMPLE, value });
  field.autocomplete = "off";
  let isBusy = false; // a second press would make a second list
  const go = async () => {
    if (isBusy) return;
    isBusy = true;
    await onName(field.value).finally(() => {
      isBusy = false;
    });
  };
  const take = button(action, () => void go(), "primary");
  field.addEventListener("keydown", (event) => {
    if (event.key === "Enter" && !event.isComposing) take.click();
  });
  const block = h("div", null, [h("label", { class: "jw-label", for: field.id, text: label }), field]);
  return { field, parts: [block, h("div", { class: "jw-row jw-row-end" }, [take])] };
}

/** Opens the sheet that puts an entry into lists. */
export function openPinSheet(got: EntryView): void {
  const ref = refOf(got);
  openSheet(`Pin ${got.name}`, (body) => {
    const lists = el("div", "jw-stack");
    const { line, say } = alertLine();

    /** Shows what was done, here and on the page below. */
    const done = (news: string) => {
      say();
      cheer(news);
      undisturbed(lists, paint);
      app.redraw();
      app.home();
    };
    const paint = () => {
      const within = listsWith(ref);
      const rows = getLists().map(({ id, name }) => {
        const isIn = within.includes(id);
        const toggle = button(isIn ? `In ${name}` : `Add to ${name}`, async () => {
          const changed = await toggleInList(id, ref, !isIn);
          if (changed.ok) done(isIn ? `Taken off ${name}.` : `Pinned to ${name}.`);
          else say(changed.error);
        });
        toggle.setAttribute("aria-pressed", String(isIn));
        return toggle;
      });
      const none = `No lists yet. Name one below - "${EXAMPLE}", "Wizard spells to learn".`;
      lists.replaceChildren(...(rows.length ? rows : [el("p", "jw-prose", none)]));
    };

    const { field, parts } = nameField("A new list", "", "Make it and pin", async (name) => {
      const made = await newList(name);
      const pinned = made.ok ? await toggleInList(made.id, ref, true) : made;
      if (made.ok && pinned.ok) {
        field.value = "";
        return done(`Pinned to ${getList(made.id)?.name ?? name.trim()}.`);
      }
      say(pinned.error ?? undefined);
      if (made.ok) undisturbed(lists, paint);
    });
    paint();
    body.classList.add("jw-stack");
    body.append(lists, ...parts, line);
  });
}

/** Opens a sheet that asks for a list's name and closes when it was taken. */
function nameSheet(
  title: string,
  label: string,
  value: string,
  action: string,
  take: (name: string) => Promise<Outcome>,
) {
  openSheet(title, (body, close) => {
    const { line, say } = alertLine();
    const { parts } = nameField(label, value, action, async (name) => {
      const taken = await take(name);
      if (!taken.ok) return say(taken.error);
      close();
      app.home();
    });
    body.classList.add("jw-stack");
    body.append(...parts, line);
  });
}

/** Opens the sheet that makes a list. */
export function newListSheet(): void {
  nameSheet("New list", "Name", "", "Make the list", async (name) => {
    const made = await newList(name);
    if (made.ok) cheer("List made. Pin things to it from any record.");
    return made;
  });
}

// ---------------------------------------------------------------- one list

/** Goes back to the home. */
function closeList(): void {
  app.listView = null;
  app.home();
}

async function askToDelete(id: string, name: string): Promise<void> {
  const question = "The list goes; what was in it stays in the codex.";
  if (!(await confirmSheet(`Delete ${name}?`, question, { yes: "Delete", danger: true }))) return;
  const deleted = await deleteList(id);
  if (!deleted.ok) return saved(deleted);
  closeList();
  cheer("List deleted.");
}

/** Paints a list in place of the home. A name is called missing only when its kind has loaded. */
export function paintListView(host: HTMLElement, id: string): void {
  const list = getList(id);
  if (!list) {
    closeList();
    return;
  }
  const { name, items } = list;
  const rename = () => nameSheet(`Rename ${name}`, "List name", name, "Save", (next) => renameList(id, next));
  host.append(
    button("All lists", closeList, "quiet"),
    h("div", { class: "cx-named" }, [
      el("h2", null, name),
      button("Rename", rename, "small"),
      button("Delete list", () => void askToDelete(id, name), "small danger"),
    ]),
  );
  if (!items.length) {
    host.append(el("p", "jw-prose", "Empty. Open a spell, monster or rule and tap the pin above it to add it here."));
    return;
  }

  const takeOff = async (ref: EntryRef) => {
    saved(await toggleInList(id, ref, false));
    app.home();
  };
  const rows = refRows(items, (at) => {
    rows[at]?.replaceWith(el("p", "cx-gone", `${items[at]?.name} is not in this version of the codex.`));
  });
  const lines = rows.map((row, at) => {
    const ref = items[at]!;
    const remove = iconButton("close", `Take ${ref.name} off ${name}`, () => void takeOff(ref), "quiet");
    return h("li", null, [row, remove]);
  });
  host.append(h("ul", { class: "cx-kept" }, lines));
}
