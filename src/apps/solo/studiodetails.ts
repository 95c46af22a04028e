// What an adventure says of itself, the things and facts in it, and its own creatures.
import { button, el, h } from "../../core/elements";
import { labelled, numberField, textArea, textField, toggle } from "../../core/fields";
import { clamp } from "../../core/geo";
import { type Drawn, keepDrawn } from "../../core/repaint";
import { once } from "../../core/taps";
import { own } from "../../rules/tables/namemap";
import { namedLine } from "../shared/parts";
import { confirmSheet, openSheet, toast } from "../shared/shell";
import { deleteUserAdventure } from "./app";
import { changed } from "./app/state";
import { type Adventure, type InlineMonster, MAX } from "./format";
import { monsterMarkdown } from "./monsterblock";
import { alertLine, CODE, into, part, scenePicker, typed } from "./studio/fields";
import { addMonster, putMonster, readMonsterText, saveFlag, saveItem } from "./studioedit";
import { edit, edited, forget, studio, touch } from "./studiostate";
import { list } from "./ui";

const keepDetails = keepDrawn<Drawn>();

/** The adventure's title, levels, blurb and rules. */
export function viewDetails(): Drawn {
  const adventure = edited();
  return adventure ? keepDetails([adventure, studio.editor], () => details(adventure)) : [];
}

function details(adventure: Adventure): Drawn {
  const set = <Key extends keyof Adventure>(key: Key, value: Adventure[Key]) => {
    const now = edited();
    if (!now) return;
    now[key] = value;
    touch();
  };
  const text = (name: string, key: "title" | "author" | "version" | "licence") =>
    labelled(
      textField(name, adventure[key], null, {
        maxlength: MAX[key],
        ...typed((words) => set(key, words.slice(0, MAX[key]))),
      }),
    );
  const level = (name: string, value: number) =>
    numberField(name, value, null, { min: 1, max: 20, onchange: setLevels });
  const low = level("Lowest level", adventure.levels[0]);
  const high = level("Highest level", adventure.levels[1]);
  function setLevels() {
    // The fields keep what was typed: the other one may be next.
    const from = clamp(Number.parseInt(low.value, 10) || 1, 1, 20);
    const to = Number.parseInt(high.value, 10);
    set("levels", [from, Number.isNaN(to) ? from : clamp(to, from, 20)]);
  }
  const blurb = textArea("Blurb (its first sentence is the Library hook)", adventure.blurb, null, {
    class: "so-text",
    rows: 5,
    maxlength: MAX.blurb,
    ...typed((words) => set("blurb", words.slice(0, MAX.blurb))),
  });
  const id = textField("Adventure id (fixed once created; saves are kept under it)", adventure.id, null, {
    ...CODE,
    readonly: true,
  });
  return [
    h("div", { class: "so-page jw-stack" }, [
      text("Title", "title"),
      h("div", { class: "jw-grid2" }, [text("Author", "author"), text("Version", "version")]),
      h("div", { class: "jw-grid2" }, [labelled(low), labelled(high)]),
      labelled(blurb),
      text("Licence line", "licence"),
      scenePicker("First scene", adventure, adventure.start, (start) => set("start", start)),
      h("div", null, [
        toggle("Hide DCs from the player", adventure.hideDC, (isOn) => set("hideDC", isOn)),
        toggle(
          "Allow a short rest in any scene",
          adventure.rest === "anywhere",
          (isOn) => set("rest", isOn ? "anywhere" : "scene"),
          "Otherwise only scenes marked with a rest offer one.",
        ),
      ]),
      labelled(id),
      h("div", { class: "jw-row" }, [button("Delete this adventure", () => void deleteIt(), "danger")]),
    ]),
  ];
}

async function deleteIt(): Promise<void> {
  const adventure = edited();
  if (!adventure) return;
  const question = "It is removed from this device with its saves. Share or export it first to keep a copy.";
  if (!(await confirmSheet(`Delete ${adventure.title}?`, question, { yes: "Delete", danger: true }))) return;
  forget();
  const deleted = await deleteUserAdventure(adventure.id);
  if (!deleted.ok) toast(deleted.error, { kind: "warn", ms: 8000 });
  changed();
}

// ---------------------------------------------------------------- items and flags

/** Its items and flags. */
export function viewThings(): Drawn {
  const adventure = edited();
  if (!adventure) return [];
  const line = (noun: string, name: string, what: string, onTap: () => void) => {
    const change = button("Edit", onTap, "small");
    change.ariaLabel = `Edit ${noun} ${name}`;
    return namedLine(name, what, change);
  };
  const items = Object.entries(adventure.items).map(([id, { name, text, use }]) => {
    const what = [id, use && `heals ${use.heal}`, text].filter(Boolean).join(" · ");
    return line("item", name, what, () => itemSheet(id));
  });
  const flags = Object.entries(adventure.flags).map(([id, what]) => line("flag", id, what, () => flagSheet(id)));
  return [
    h("div", { class: "so-page jw-columns" }, [
      h("section", { class: "jw-stack" }, [
        ...part("Items", "Things the hero can carry. Effects give and take them; choices can need them."),
        items.length > 0 && list(items),
        button("Add an item", () => itemSheet()),
      ]),
      h("section", { class: "jw-stack" }, [
        ...part(
          "Flags",
          'Facts the adventure remembers. Set them with effects ("flag +x") and test them in a choice\'s Needs.',
        ),
        flags.length > 0 && list(flags),
        button("Add a flag", () => flagSheet()),
      ]),
    ]),
  ];
}

/** A sheet whose fields make one entry. `save` changes the adventure, or says why not. */
function entrySheet(
  title: string,
  fields: readonly HTMLElement[],
  save: (adventure: Adventure) => string | null,
  remove: ((adventure: Adventure) => void) | null,
): void {
  openSheet(title, (body, close) => {
    const alert = alertLine();
    const finish = (change: (adventure: Adventure) => void) => {
      edit(change);
      close();
    };
    const done = () => {
      const adventure = edited();
      const problem = adventure && save(adventure);
      if (problem) alert.say(problem);
      else finish(() => {});
    };
    body.classList.add("jw-stack");
    body.append(
      ...fields.map((field) => labelled(field)),
      alert.el,
      h("div", { class: "jw-row jw-row-end" }, [
        remove && button("Delete", () => finish(remove), "danger"),
        button("Done", done, "primary"),
      ]),
    );
  });
}

const idField = (name: string, id: string | undefined, placeholder: string, onType: (id: string) => void) =>
  textField(name, id, null, { ...CODE, maxlength: 64, placeholder, readonly: id !== undefined, ...typed(onType) });

function itemSheet(id?: string): void {
  const item = id === undefined ? undefined : own(edited()?.items, id);
  const form = { id: "", name: item?.name ?? "", text: item?.text ?? "", heal: item?.use?.heal ?? "" };
  entrySheet(
    item ? "Edit item" : "New item",
    [
      textField("Name", form.name, null, {
        maxlength: MAX.name,
        placeholder: "Brass key",
        ...typed(into(form, "name")),
      }),
      idField("Id (used in effects and needs)", id, "brass-key", into(form, "id")),
      textArea("Description", form.text, null, { rows: 3, maxlength: MAX.item, ...typed(into(form, "text")) }),
      textField("Heals when used (dice; leave empty if it is not a consumable)", form.heal, null, {
        ...CODE,
        maxlength: 20,
        placeholder: "2d4+2",
        ...typed(into(form, "heal")),
      }),
    ],
    (adventure) => saveItem(adventure, id ?? null, form),
    id === undefined ? null : (adventure) => delete adventure.items[id],
  );
}

function flagSheet(id?: string): void {
  const form = { id: "", what: (id !== undefined && own(edited()?.flags, id)) || "" };
  entrySheet(
    id === undefined ? "New flag" : "Edit flag",
    [
      idField("Id", id, "bell-rung", into(form, "id")),
      textField("What it means", form.what, null, {
        maxlength: MAX.flag,
        placeholder: "The bell has been rung",
        ...typed(into(form, "what")),
      }),
    ],
    (adventure) => saveFlag(adventure, id ?? null, form.id, form.what),
    id === undefined ? null : (adventure) => delete adventure.flags[id],
  );
}

// ---------------------------------------------------------------- monsters

/** Each creature's editor stays as it is, with what is half-written there, until the creature itself is another. */
const blocks = new WeakMap<InlineMonster, HTMLElement>();

/** Its own creatures, a block of text each. */
export function viewMonsters(): Drawn {
  const how =
    "Fights use the 5E SRD bestiary by name. Write your own creatures here, one block each, in the Solo Markdown monster form.";
  const monsters = Object.entries(edited()?.monsters ?? {}).map(([name, monster]) => {
    const block = blocks.get(monster) ?? monsterEditor(name, monster);
    blocks.set(monster, block);
    return block;
  });
  return [
    h("div", { class: "so-page jw-stack" }, [
      el("p", null, how),
      ...monsters,
      once(button("Add a monster", () => edit(addMonster))),
    ]),
  ];
}

function monsterEditor(name: string, monster: InlineMonster): HTMLElement {
  const alert = alertLine();
  const text = textArea("Stat block", monsterMarkdown(monster), null, { ...CODE, rows: 8 });
  const remove = () =>
    edit((now) => {
      delete now.monsters[name];
    });
  const apply = async () => {
    const { monster: made, error } = readMonsterText(text.value);
    alert.say(error ?? "");
    if (!made) return;
    if (made.name !== name && own(edited()?.monsters, made.name)) {
      const question = "The adventure already has a monster of that name. This block would take its place.";
      if (!(await confirmSheet(`Replace ${made.name}?`, question, { yes: "Replace", danger: true }))) return;
    }
    edit((now) => putMonster(now, name, made));
    toast(`Saved ${made.name}.`, { kind: "ok" });
  };
  return h("section", { class: "card" }, [
    el("h3", null, name),
    labelled(text),
    alert.el,
    h("div", { class: "jw-row jw-row-end" }, [
      once(button("Remove", remove, "danger")),
      button("Apply", () => void apply(), "primary"),
    ]),
  ]);
}
