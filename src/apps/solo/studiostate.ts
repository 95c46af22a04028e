// What is open in the Studio, and its saving. The views reach each other through this module, never by importing the frame.
import { soon } from "../../core/repaint";
import { swapped } from "../../core/taps";
import { shell } from "../shared/shell";
import { saveUserAdventure } from "./app";
import { changed, S } from "./app/state";
import { monsterExists, monsterNames } from "./content";
import type { Adventure } from "./format";
import { type LintFinding, validate } from "./lint";
import { whenMonsters } from "./reading";

export type StudioView = "scenes" | "details" | "things" | "monsters" | "map" | "check" | "markdown";

/**
 * The editor holds no adventure: `edited` finds it in the app's list, so that one replaced or deleted elsewhere is never written
 * back. Every step to another place makes a new record, by which the views know whether they can stay as they are.
 */
export interface EditorState {
  readonly id: string; // of the adventure
  readonly sel: string | null; // id of the selected scene
  readonly view: StudioView;
  readonly editing: boolean; // the scene's editor was opened; a narrow screen then hides the list
}

/** The one state of the tab; no editor while the Studio's home shows. */
export const studio: { editor: EditorState | null } = { editor: null };

const entryOf = (id: string | undefined) => S.user.find(({ adventure }) => adventure.id === id);

/** The adventure that is open, to be changed in place; null when none is, or when it is gone. */
export function edited(): Adventure | null {
  return entryOf(studio.editor?.id)?.adventure ?? null;
}

// ---------------------------------------------------------------- where the author is

const scrollUp = soon(() => shell()?.pane("studio")?.scrollTo(0, 0));

/** Another page stands there, which a double tap does not mean. */
function toTop(): void {
  swapped();
  scrollUp();
}

/** Opens one of the user's own adventures, at a scene if given; the home when there is none of that id. */
export function openAdventure(id: string, scene?: string): void {
  void flush();
  const adventure = entryOf(id)?.adventure;
  const first = adventure && (adventure.start || Object.keys(adventure.scenes)[0]);
  studio.editor = adventure ? { id, sel: scene ?? first ?? null, view: "scenes", editing: scene !== undefined } : null;
  changed();
  toTop();
}

/** Saves the open adventure and leads to the Studio's home. */
export function closeAdventure(): void {
  void flush();
  studio.editor = null;
  changed();
  toTop();
}

/** Draws the editor at another place. */
export function turnTo(place: Partial<Omit<EditorState, "id">>): void {
  if (studio.editor) studio.editor = { ...studio.editor, ...place };
  changed();
}

/** Leads to another page of the editor, from its top. */
export function goTo(place: Partial<Omit<EditorState, "id">>): void {
  turnTo(place);
  toTop();
}

/** Opens the editor of a scene. */
export function openScene(sel: string): void {
  goTo({ view: "scenes", sel, editing: true });
}

// ---------------------------------------------------------------- changes

const PAUSE = 350; // ms

let isUnsaved = false;
let pause: ReturnType<typeof setTimeout> | undefined;

/** Says that the open adventure was changed. It is saved 350 ms after the last time. */
export function touch(): void {
  isUnsaved = true;
  judged = null;
  clearTimeout(pause);
  pause = setTimeout(() => void flush(), PAUSE);
}

/** Changes the open adventure and draws what shows it. Does nothing once it is gone. */
export function edit(change: (adventure: Adventure) => void): void {
  const adventure = edited();
  if (!adventure) return;
  change(adventure);
  touch();
  changed();
}

/** Saves the open adventure now, if anything is new: another window may have saved it since. */
export async function flush(): Promise<void> {
  clearTimeout(pause);
  const adventure = edited();
  if (!adventure || !isUnsaved) return;
  isUnsaved = false;
  const saved = await saveUserAdventure(adventure);
  if (!saved.ok) isUnsaved = true; // the user has been told; the next change and every way out try again
}

/** Puts another adventure of the same id in the place of the open one. */
export function replaceEdited(adventure: Adventure): void {
  const entry = entryOf(studio.editor?.id);
  if (entry?.adventure.id !== adventure.id) return;
  entry.adventure = adventure;
  touch();
}

/** Forgets the open adventure without a last save, for it is about to be deleted. */
export function forget(): void {
  clearTimeout(pause);
  isUnsaved = false;
  studio.editor = null;
}

// A phone may end a page that it has put aside.
globalThis.document?.addEventListener("visibilitychange", () => {
  if (document.hidden) void flush();
});

// ---------------------------------------------------------------- what is wrong

let judged: { adventure: Adventure; findings: readonly LintFinding[] } | null = null;
let hasBestiary = false;

/** Resolves when it is known whether there is a bestiary; until then no fight is judged. */
export async function whenJudged(): Promise<boolean> {
  await whenMonsters();
  const isHere = monsterNames().length > 0;
  if (isHere !== hasBestiary) {
    hasBestiary = isHere;
    judged = null;
    changed();
  }
  return isHere;
}

/** What is wrong with the open adventure, worked out once a change. */
export function problemsOf(): readonly LintFinding[] {
  const adventure = edited();
  if (!adventure) return [];
  if (judged?.adventure !== adventure) {
    judged = { adventure, findings: validate(adventure, hasBestiary ? { monsterExists } : {}) };
  }
  return judged.findings;
}
