// Where most writing happens: the list of scenes, and the editor of the selected one. Both stay on the page: a letter typed
// changes the record and nothing else.
import { button, el, h } from "../../core/elements";
import { type Choices, dropDown, labelled, textArea, textField } from "../../core/fields";
import { fillList } from "../../core/longlist";
import { type Drawn, fill, keepDrawn, soon } from "../../core/repaint";
import { own } from "../../rules/tables/namemap";
import { namedLine } from "../shared/parts";
import { confirmSheet, shell, toast } from "../shared/shell";
import { type Adventure, type AdventureChoice, type AdventureScene, type EndKind, isId, MAX } from "./format";
import { checkText, monstersText, requiresText } from "./grammar";
import { openPlaytest } from "./playtest";
import { alertLine, CODE, sceneName, typed, withAlert } from "./studio/fields";
import { choiceSheet, effectsField } from "./studiochoice";
import { addScene, BAD_ID, leadingTo, noRoom, renameScene } from "./studioedit";
import { edit, edited, goTo, openScene, problemsOf, studio, touch, turnTo } from "./studiostate";
import { list } from "./ui";

/** The list of scenes and the editor of the selected one. */
export function viewScenes(): Drawn {
  const adventure = edited();
  const { editor } = studio;
  if (!adventure || !editor) return [];
  frame ??= makeFrame();
  const { desk, form } = frame;
  desk.classList.toggle("editing", editor.editing);
  const scene = editor.sel === null ? undefined : own(adventure.scenes, editor.sel);
  const isOpen = scene && editor.sel !== null;
  fill(form, isOpen ? sceneEditor(adventure, editor.sel, scene) : [el("p", null, "Choose a scene to edit.")]);
  form.classList.toggle("two", Boolean(isOpen));
  drawRows();
  return [desk];
}

interface Frame {
  desk: HTMLElement; // everything
  rows: HTMLElement; // the list
  form: HTMLElement; // the editor
}

let frame: Frame | null = null;

function makeFrame(): Frame {
  const rows = h("ul", { "aria-label": "Scenes" });
  const form = el("div", "so-form");
  const side = h("div", { class: "so-list jw-stack" }, [rows, button("New scene", addNew, "block")]);
  return { desk: h("div", { class: "so-edit" }, [side, form]), rows, form };
}

function addNew(): void {
  const adventure = edited();
  if (!adventure) return;
  const full = noRoom(adventure);
  if (full) {
    toast(full, { kind: "warn" });
    return;
  }
  const id = addScene(adventure, "New scene");
  touch();
  openScene(id);
}

// ---------------------------------------------------------------- the list

let rowOf = new Map<string, HTMLElement>(); // those drawn, by scene id
let drawnFor: { ids: string; editor: unknown } = { ids: "", editor: null };

/** Once the list stands on the page, which is what its filling goes by. */
const drawRows = soon(() => {
  const adventure = edited();
  const { editor } = studio;
  if (!adventure || !editor || !frame) return;
  const ids = Object.keys(adventure.scenes);
  const key = [editor.id, ...ids].join("\n");
  const at = editor.sel === null ? -1 : ids.indexOf(editor.sel);
  if (key !== drawnFor.ids || (at >= 0 && !rowOf.has(ids[at]!))) {
    rowOf = new Map();
    fillList(frame.rows, ids, makeRow, at + 1);
  } else for (const [id, row] of rowOf) dressRow(row, id);
  const isMoved = drawnFor.editor !== editor;
  drawnFor = { ids: key, editor };
  if (isMoved && editor.sel !== null) showRow(rowOf.get(editor.sel), frame.rows.parentElement);
});

/** Brings the selected scene into view. A list that scrolls by itself must not take the page along. */
function showRow(row: HTMLElement | undefined, side: HTMLElement | null): void {
  const pane = shell()?.pane("studio");
  const top = pane?.scrollTop ?? 0;
  row?.scrollIntoView({ block: "nearest" });
  if (pane && side && side.scrollHeight > side.clientHeight) pane.scrollTop = top;
}

function makeRow(id: string): HTMLElement {
  const row = button("", () => openScene(id), "way so-pick");
  row.append(el("b"), el("span"));
  rowOf.set(id, row);
  dressRow(row, id);
  return h("li", null, [row]);
}

/** Writes what a scene is and what it lacks, where that is not there yet. */
function dressRow(row: HTMLElement, id: string): void {
  const adventure = edited();
  const scene = own(adventure?.scenes, id);
  const [title, tags] = row.children;
  if (!adventure || !scene || !title || !tags) return;
  const flaw = flaws().get(id);
  const words = [id, id === adventure.start && "start", scene.end, flaw].filter(Boolean).join(" · ");
  const looks = flaw ? "hint flawed" : "hint";
  if (title.textContent !== scene.title) title.textContent = scene.title;
  if (tags.textContent !== words) tags.textContent = words;
  if (tags.className !== looks) tags.className = looks;
  const isHere = id === studio.editor?.sel;
  row.classList.toggle("jw-here", isHere);
  row.ariaCurrent = isHere ? "true" : null;
}

const keepFlaws = keepDrawn<Map<string, string>>();

/** The scenes that need a look, by id. */
function flaws(): Map<string, string> {
  const findings = problemsOf();
  return keepFlaws([findings], () => {
    const found = new Map<string, string>();
    for (const { scene, level } of findings) {
      if (scene !== null && found.get(scene) !== "needs fixing")
        found.set(scene, level === "error" ? "needs fixing" : "check");
    }
    return found;
  });
}

// ---------------------------------------------------------------- the editor

const ENDINGS: Choices<EndKind | null> = [
  [null, "Not an ending"],
  ["victory", "Ending: victory"],
  ["defeat", "Ending: defeat"],
  ["neutral", "Ending: neutral"],
];
const RESTS: Choices<AdventureScene["rest"]> = [
  [null, "No rest here"],
  ["short", "Short rest"],
  ["long", "Long rest"],
];

const keepFields = keepDrawn<HTMLElement>();

function sceneEditor(adventure: Adventure, id: string, scene: AdventureScene): HTMLElement[] {
  return [keepFields([scene, studio.editor], () => sceneFields(id, scene)), scenePart(adventure, id, scene)];
}

function sceneFields(id: string, scene: AdventureScene): HTMLElement {
  const set = (change: (now: AdventureScene) => void) => {
    const now = own(edited()?.scenes, id);
    if (!now) return;
    change(now);
    touch();
  };
  const title = textField("Title", scene.title, null, {
    maxlength: MAX.sceneTitle,
    ...typed((text) => {
      set((now) => {
        now.title = text.slice(0, MAX.sceneTitle) || id;
      });
      const row = rowOf.get(id);
      if (row) dressRow(row, id);
    }),
  });
  const alert = alertLine();
  const rename = (text: string) => {
    const to = text.trim();
    const now = edited();
    const isTaken = to !== id && own(now?.scenes, to) !== undefined;
    alert.say(to === id ? "" : !isId(to) ? BAD_ID : isTaken ? "Another scene already has that id." : "");
    if (!now || to === id || !isId(to) || isTaken) return;
    renameScene(now, id, to);
    touch();
    turnTo({ sel: to });
  };
  const what = "What the hero reads (second person, present tense; *emphasis*; a blank line between paragraphs)";
  const text = textArea(what, scene.text, null, {
    class: "so-text",
    rows: 9,
    maxlength: MAX.scene,
    ...typed((written) =>
      set((now) => {
        now.text = written;
      }),
    ),
  });
  const end = dropDown("Ending", ENDINGS, scene.end, (kind) =>
    edit((now) => {
      const at = own(now.scenes, id);
      if (at) at.end = kind;
    }),
  );
  const rest = dropDown("Rest", RESTS, scene.rest, (kind) =>
    set((now) => {
      now.rest = kind;
    }),
  );
  const enter = effectsField("On entering (effects)", scene.enter, (effects) =>
    set((now) => {
      now.enter = effects;
    }),
  );
  const idField = textField("Id (links use it; renaming updates every link)", id, rename, { ...CODE, maxlength: 64 });
  return h("div", { class: "jw-stack" }, [
    button("All scenes", () => goTo({ editing: false }), "so-back"),
    labelled(title),
    withAlert(idField, alert),
    labelled(text),
    h("div", { class: "jw-grid2" }, [labelled(end), labelled(rest)]),
    enter.el,
  ]);
}

/** Its choices, and what can be done with the scene. */
function scenePart(adventure: Adventure, id: string, scene: AdventureScene): HTMLElement {
  const lines = scene.choices.map((choice, at) => {
    const change = button("Edit", () => choiceSheet(id, at), "small");
    change.ariaLabel = `Edit choice: ${choice.label}`;
    return namedLine(choice.label, choiceWords(adventure, choice), change);
  });
  const makeStart = () =>
    edit((now) => {
      now.start = id;
    });
  return h("div", { class: "jw-stack" }, [
    el("h3", null, "Choices"),
    scene.end && el("p", null, "An ending shows no choices."),
    lines.length > 0 && list(lines),
    button("Add a choice", () => choiceSheet(id, -1)),
    h("div", { class: "jw-row" }, [
      button("Playtest from here", () => openPlaytest(id)),
      id !== adventure.start && button("Make this the start", makeStart),
      button("Delete scene", () => void deleteScene(id), "danger"),
    ]),
  ]);
}

/** Where a choice leads, and what it asks. */
function choiceWords(adventure: Adventure, { to, check, fight, requires }: AdventureChoice): string {
  const parts = [
    `to ${sceneName(adventure, fight?.win || to)}`,
    check && `${checkText(check)}, fail to ${sceneName(adventure, check.fail)}`,
    fight && `fight ${monstersText(fight.monsters)}`,
    requires && `needs ${requiresText(requires)}`,
  ];
  return parts.filter(Boolean).join(" · ");
}

async function deleteScene(id: string): Promise<void> {
  const adventure = edited();
  const scene = own(adventure?.scenes, id);
  if (!adventure || !scene) return;
  const { length } = leadingTo(adventure, id);
  const question = length
    ? `Choices in ${length} scene${length === 1 ? "" : "s"} lead here; Check will list them.`
    : "Nothing leads here.";
  if (!(await confirmSheet(`Delete "${scene.title}"?`, question, { yes: "Delete", danger: true }))) return;
  const now = edited();
  if (!now) return;
  delete now.scenes[id];
  touch();
  goTo({ sel: now.start, editing: false });
}
