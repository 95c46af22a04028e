// Changes to an adventure that touch more than one place. What an author's names stand for is rebuilt as a whole, since such a
// name may be one that every object has.
import { nameMap, own } from "../../rules/tables/namemap";
import {
  type Adventure,
  type AdventureItem,
  type AdventureScene,
  type InlineMonster,
  isDice,
  isId,
  MAX,
  MAX_SCENES,
  slugify,
} from "./format";
import { targetsOf } from "./lint";
import { parseMarkdown, type ReadProblem } from "./markdown";
import { newMonster } from "./monsterblock";

/** What is said about an id that is none. */
export const BAD_ID = "An id is lowercase letters, digits and hyphens.";

/** Why no scene can be added, while there is a reason. */
export function noRoom(adventure: Adventure, more = 1): string | null {
  const isFull = Object.keys(adventure.scenes).length + more > MAX_SCENES;
  return isFull ? `An adventure holds at most ${MAX_SCENES} scenes.` : null;
}

// ---------------------------------------------------------------- scenes

/** Adds an empty scene at the end and gives its id. */
export function addScene(adventure: Adventure, title: string): string {
  const stem = /[a-z0-9]/i.test(title) ? slugify(title) : "scene";
  let id = stem;
  for (let n = 2; own(adventure.scenes, id); n++) id = `${stem.slice(0, 63 - `${n}`.length)}-${n}`;
  const scene: AdventureScene = { title, text: "", enter: [], end: null, rest: null, choices: [] };
  adventure.scenes = nameMap([...Object.entries(adventure.scenes), [id, scene]]);
  return id;
}

/** Gives a scene another id, in its place and wherever something leads to it. */
export function renameScene(adventure: Adventure, from: string, to: string): void {
  const now = (id: string) => (id === from ? to : id);
  adventure.scenes = nameMap(Object.entries(adventure.scenes).map(([id, scene]) => [now(id), scene]));
  adventure.start = now(adventure.start);
  for (const { choices } of Object.values(adventure.scenes)) {
    for (const choice of choices) {
      const { check, fight } = choice;
      choice.to = now(choice.to);
      if (check?.fail) check.fail = now(check.fail);
      if (fight?.win) fight.win = now(fight.win);
      if (fight?.lose) fight.lose = now(fight.lose);
      if (fight?.flee) fight.flee = now(fight.flee);
    }
  }
}

/** The scenes with a choice that can lead here, the scene itself included. */
export function leadingTo(adventure: Adventure, id: string): string[] {
  return Object.entries(adventure.scenes)
    .filter(([, { choices }]) => choices.some((choice) => targetsOf(choice).some(({ to }) => to === id)))
    .map(([from]) => from);
}

// ---------------------------------------------------------------- items and flags

/** An item as its sheet holds it. */
export interface ItemForm {
  id: string; // of a new one; empty for one made from the name
  name: string;
  text: string;
  heal: string; // dice; empty for nothing to use
}

/** Stores an item in the place of the one that is `known`, or as a new one. A sentence says why not. */
export function saveItem(adventure: Adventure, known: string | null, form: ItemForm): string | null {
  const name = form.name.trim().slice(0, MAX.name);
  const id = known ?? (form.id.trim() || slugify(name));
  const heal = form.heal.replace(/\s/g, "");
  if (!name) return "Name the item.";
  if (known === null && !isId(id)) return BAD_ID;
  if (known === null && own(adventure.items, id)) return "There is already an item with that id.";
  if (heal && !isDice(heal)) return "Healing is dice like 2d4+2.";
  const item: AdventureItem = { name, text: form.text.trim().slice(0, MAX.item), ...(heal && { use: { heal } }) };
  adventure.items[id] = item;
  return null;
}

/** Stores what a flag means, as `saveItem` does an item. */
export function saveFlag(adventure: Adventure, known: string | null, typed: string, what: string): string | null {
  const id = known ?? typed.trim();
  if (known === null && !isId(id)) return BAD_ID;
  if (known === null && own(adventure.flags, id) !== undefined) return "That flag exists.";
  adventure.flags[id] = what.trim().slice(0, MAX.flag);
  return null;
}

// ---------------------------------------------------------------- monsters

/** Adds a creature to start from. */
export function addMonster(adventure: Adventure): void {
  let name = "New creature";
  for (let n = 2; own(adventure.monsters, name); n++) name = `New creature ${n}`;
  const monster = newMonster(name);
  monster.attacks.push({ name: "Claw", kind: "attack", hit: 3, dmg: [{ dice: "1d6+1", type: "slashing" }] });
  putMonster(adventure, null, monster);
}

/** Puts a creature at the end, in place of one and of any other of its name. */
export function putMonster(adventure: Adventure, old: string | null, monster: InlineMonster): void {
  const others = Object.entries(adventure.monsters).filter(([name]) => name !== old && name !== monster.name);
  adventure.monsters = nameMap([...others, [monster.name, monster]]);
}

/** Reads one creature's block, or says what is wrong with it, a line for each fault. */
export function readMonsterText(
  text: string,
): { monster: InlineMonster; error: null } | { monster: null; error: string } {
  // The reader takes whole adventures, so the block gets the smallest one around it.
  const lines = ["# x", "level: 1 | author: x | start: x", "", text, "", "## x: x", "{end: neutral}"];
  const { adventure, problems } = parseMarkdown(lines.join("\n"));
  const errors = problems.filter(({ level }) => level === "error").map(({ msg }) => msg);
  if (errors.length) return { monster: null, error: errors.join("\n") };
  const [monster, ...others] = Object.values(adventure?.monsters ?? {});
  const hasMore = [adventure?.items, adventure?.flags].some((map) => Object.keys(map ?? {}).length);
  if (!monster?.name || others.length || hasMore || Object.keys(adventure?.scenes ?? {}).length !== 1) {
    return { monster: null, error: 'Write exactly one "## @monster Name" block.' };
  }
  return { monster, error: null };
}

// ---------------------------------------------------------------- as text

/** Reads a text that is to take an adventure's place. It keeps the id, and what its author left empty on purpose. */
export function readWhole(
  text: string,
  old: Adventure,
): { adventure: Adventure; errors: null } | { adventure: null; errors: ReadProblem[] } {
  const { adventure, problems } = parseMarkdown(text);
  const errors = problems.filter(({ level }) => level === "error");
  if (!adventure || errors.length) return { adventure: null, errors };
  adventure.id = old.id; // play-throughs are kept under it
  if (!old.author && adventure.author === "Unknown") adventure.author = "";
  if (!old.version && adventure.version === "1.0") adventure.version = "";
  return { adventure, errors: null };
}
