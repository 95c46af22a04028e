// An adventure as data: in files, in links and in this device's own store.
import { isNumber, isRecord, oneOf, present, record, scrub, text } from "../../core/read";
import { nameMap } from "../../rules/tables/namemap";
import { LIMITS, type Limits, readChoice, readEffects } from "./adventurejson/choice";
import {
  type Adventure,
  type AdventureItem,
  type AdventureScene,
  ENDS,
  emptyAdventure,
  FORMAT,
  type IdMap,
  isDice,
  isId,
  MAX,
  MAX_SCENES,
  RESTS,
  VERSION,
} from "./format";
import type { ReadProblem } from "./markdown";
import { checkMonster, readMonster } from "./monsterblock";

export interface AdventureJsonResult {
  ok: boolean; // nothing at all was wrong
  adventure: Adventure | null; // repaired as far as possible; null for data that is no adventure
  problems: ReadProblem[]; // all errors, without lines
}

/** A deep copy to write to a file or put into a link. */
export function toJson(adventure: Adventure): Adventure {
  return { ...structuredClone(adventure), format: FORMAT, v: VERSION };
}

/** Takes apart what somebody sent. Cleans the value in place, and builds a new adventure from what is sound. */
export function readAdventureJson(value: unknown): AdventureJsonResult {
  const problems: ReadProblem[] = [];
  const report = (msg: string, scene?: string) => {
    problems.push({ level: "error", scene: scene ?? null, msg });
  };
  const refuse = (msg: string): AdventureJsonResult => {
    report(msg);
    return { ok: false, adventure: null, problems };
  };
  const from = scrub(value);
  if (!isRecord(from)) return refuse("That is not an adventure.");
  if (from.format !== FORMAT) return refuse("That is not a Kestrelon adventure file.");
  if (typeof from.v !== "number" || from.v > VERSION) {
    return refuse("That adventure was made by a newer Kestrelon Solo. Update the app, then import it again.");
  }
  const adventure = build(from, LIMITS.others, report);
  return { ok: !problems.length, adventure, problems };
}

/**
 * Rebuilds an adventure that this app stored or backed up, with everything that its author has not finished and that only
 * Solo Markdown can say. Null when it is none.
 */
export function readDraft(value: unknown): Adventure | null {
  if (!isRecord(value) || value.format !== FORMAT || !isId(value.id) || !isRecord(value.scenes)) return null;
  return build(value, LIMITS.own, () => {});
}

/** Tells what is wrong, and in which scene. */
type Report = (msg: string, scene?: string) => void;

const quoted = (key: string) => `"${key.slice(0, 40)}"`;

/** A draft keeps the texts that its author has left empty, and its unfinished choices. */
function build(from: Readonly<Record<string, unknown>>, limits: Limits, report: Report): Adventure {
  const title = text(from.title, MAX.title);
  const levels = readLevels(from.levels);
  if (!levels) report("levels must be [low, high] between 1 and 20");
  const hasStart = limits.isName(from.start);
  if (!hasStart) report("start must name a scene");
  return {
    ...emptyAdventure(title),
    ...(limits.isDraft && { title }),
    ...(isId(from.id) && { id: from.id }),
    author: text(from.author, MAX.author),
    version: text(from.version, MAX.version) || (limits.isDraft ? "" : "1.0"),
    levels: levels ?? [1, 1],
    blurb: text(from.blurb, MAX.blurb),
    licence: text(from.licence, MAX.licence) || text(from.license, MAX.licence),
    start: hasStart ? (from.start as string) : "",
    hideDC: from.hideDC === true,
    rest: from.rest === "anywhere" ? "anywhere" : "scene",
    items: readItems(from.items, limits, report),
    flags: readFlags(from.flags, limits, report),
    monsters: readMonsters(from.monsters, limits, report),
    scenes: readScenes(from.scenes, limits, report),
  };
}

function readLevels(value: unknown): [number, number] | null {
  if (!Array.isArray(value) || value.length !== 2 || !value.every(isNumber)) return null;
  const [low, high] = value as [number, number];
  return low >= 1 && high <= 20 && low <= high ? [Math.floor(low), Math.floor(high)] : null;
}

function readItems(value: unknown, limits: Limits, report: Report): IdMap<AdventureItem> {
  const items = nameMap<AdventureItem>();
  for (const [id, given] of Object.entries(record(value))) {
    const from = record(given);
    if (!limits.isName(id) || typeof from.name !== "string") {
      report(`the item ${quoted(id)} is damaged`);
      continue;
    }
    const { heal } = record(from.use);
    items[id] = present<AdventureItem>({
      name: text(from.name, MAX.name),
      text: text(from.text, MAX.item),
      use: isDice(heal) ? { heal } : undefined,
    });
  }
  return items;
}

function readFlags(value: unknown, limits: Limits, report: Report): IdMap<string> {
  const flags = nameMap<string>();
  for (const [id, given] of Object.entries(record(value))) {
    if (limits.isName(id)) flags[id] = text(given, MAX.flag);
    else report(`the flag ${quoted(id)} has a bad id`);
  }
  return flags;
}

function readMonsters(value: unknown, limits: Limits, report: Report): Adventure["monsters"] {
  const monsters: Adventure["monsters"] = nameMap();
  for (const [key, given] of Object.entries(record(value))) {
    const name = key.slice(0, MAX.name);
    const problem = limits.isDraft ? null : checkMonster(given, name);
    if (problem) report(problem);
    else monsters[name] = readMonster(given, name);
  }
  return monsters;
}

function readScenes(value: unknown, limits: Limits, report: Report): IdMap<AdventureScene> {
  const scenes = nameMap<AdventureScene>();
  if (!isRecord(value)) {
    report("the adventure has no scenes");
    return scenes;
  }
  const given = Object.entries(value);
  if (given.length > MAX_SCENES) report(`too many scenes (the limit is ${MAX_SCENES})`);
  for (const [id, scene] of given.slice(0, MAX_SCENES)) {
    if (!limits.isName(id)) report(`${quoted(id)} is not a scene id (lowercase letters, digits, hyphens)`);
    else if (!isRecord(scene)) report("the scene is damaged", id);
    else scenes[id] = readScene(scene, id, limits, (msg) => report(msg, id));
  }
  return scenes;
}

function readScene(
  from: Readonly<Record<string, unknown>>,
  id: string,
  limits: Limits,
  report: Report,
): AdventureScene {
  const end = oneOf(ENDS, from.end) ?? null;
  const rest = oneOf(RESTS, from.rest) ?? null;
  if (!end && (from.end ?? null) !== null) report("end must be victory, defeat, neutral or null");
  if (!rest && (from.rest ?? null) !== null) report("rest must be short, long or null");
  const choices = Array.isArray(from.choices) ? from.choices.slice(0, limits.choices) : [];
  return {
    title: text(from.title, MAX.sceneTitle) || (limits.isDraft ? "" : id),
    text: text(from.text, limits.text),
    enter: readEffects(from.enter, limits, report),
    end,
    rest,
    choices: choices.flatMap(
      (choice, index) => readChoice(choice, limits, (msg) => report(`choice ${index + 1}: ${msg}`)) ?? [],
    ),
  };
}
