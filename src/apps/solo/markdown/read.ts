// From text to adventure, line by line. Each kind of section has a reader for its lines.

import { oneOf } from "../../../core/read";
import {
  type Adventure,
  type AdventureScene,
  ENDS,
  emptyAdventure,
  isDice,
  isId,
  MAX,
  MAX_SCENES,
  MAX_TEXT,
  RESTS,
  slugify,
} from "../format";
import { parseEffects } from "../grammar";
import type { MarkdownResult, ReadProblem } from "../markdown";
import { type BlockLine, parseMonsterBlock } from "../monsterblock";
import { isYes, readAttributes, readChoice } from "./choice";

/** The reader's place in the text. */
interface Reader {
  adventure: Adventure;
  problems: ReadProblem[];
  lines: Map<string, { line: number; choices: number[] }>; // of the scenes and their choices
  line: number; // number of the current line
  section: Section;
  paragraph: string[]; // lines of the open paragraph
  scene: { id: string; record: AdventureScene; text: string[] } | null; // the open scene and its paragraphs
  monster: { name: string; lines: BlockLine[] } | null; // the open block
  blurb: string[]; // paragraphs
  firstScene: string | null; // id of the first scene written
  seen: Set<string>; // metadata keys with any value
}

type Section = "title" | "meta" | "items" | "flags" | "monster" | "scene" | "skip";

/** Reads a whole adventure and never stops at the first fault. */
export function parseMarkdown(text: string | null | undefined): MarkdownResult {
  const given = text ?? "";
  if (given.length > MAX_TEXT) {
    const msg = "That text is too large to be an adventure.";
    return { ok: false, adventure: null, problems: [{ level: "error", line: 0, scene: null, msg }], lines: new Map() };
  }
  const reader: Reader = {
    adventure: { ...emptyAdventure(), id: "", title: "" },
    problems: [],
    lines: new Map(),
    line: 0,
    section: "title",
    paragraph: [],
    scene: null,
    monster: null,
    blurb: [],
    firstScene: null,
    seen: new Set(),
  };
  for (const line of given.split(/\r\n|\r|\n/)) {
    reader.line++;
    if (!readLine(reader, line.trim())) break;
  }
  closeSection(reader);
  finish(reader);
  const { adventure, problems, lines } = reader;
  return { ok: !problems.some((problem) => problem.level === "error"), adventure, problems, lines };
}

function report(reader: Reader, msg: string, level: ReadProblem["level"] = "error", line = reader.line): void {
  reader.problems.push({ level, line, scene: reader.scene?.id ?? null, msg });
}

/** What a heading says: the text behind "#" or "##" and a blank; null for another line. */
function heading(line: string, mark: string): string | null {
  const rest = line.slice(mark.length);
  return line.startsWith(mark) && /^\s/.test(rest) ? rest.trim() : null;
}

/** Whether a line is one comment and nothing else. */
const isComment = (line: string) => line.startsWith("<!--") && line.indexOf("-->", 4) === line.length - 3;

/** Takes one line; false when nothing more is to be read. */
function readLine(reader: Reader, line: string): boolean {
  if (isComment(line)) return true;
  if (reader.section === "title") {
    if (!line) return true;
    reader.section = "meta";
    const title = heading(line, "#");
    if (title) {
      reader.adventure.title = title.slice(0, MAX.title);
      return true;
    }
    report(reader, 'the first line must be the title: "# The Drowned Bell"');
  }
  const opened = heading(line, "##");
  if (opened !== null) {
    closeSection(reader);
    return openSection(reader, opened);
  }
  if (heading(line, "#") !== null) {
    report(reader, 'only the first line is a "# " title; scenes use "## "');
    return true;
  }
  if (reader.section === "meta") readMeta(reader, line);
  else if (reader.section === "items") readItem(reader, line);
  else if (reader.section === "flags") readFlag(reader, line);
  else if (reader.section === "monster") reader.monster?.lines.push({ line: reader.line, text: line });
  else if (reader.scene) readSceneLine(reader, reader.scene, line);
  return true;
}

// ---------------------------------------------------------------- sections

function openSection(reader: Reader, title: string): boolean {
  const { adventure } = reader;
  const word = title.toLowerCase();
  if (word === "@items" || word === "@flags") {
    reader.section = word === "@items" ? "items" : "flags";
    return true;
  }
  if (/^@monster\s/i.test(title)) {
    reader.section = "monster";
    reader.monster = { name: title.slice("@monster".length).trim().slice(0, MAX.name), lines: [] };
    return true;
  }
  const [, id, name = ""] = /^([a-z0-9][a-z0-9-]*)\s*:(.*)$/s.exec(title) ?? [];
  if (!id || !name.trim()) {
    reader.section = "skip";
    report(reader, 'a scene heading is "## id: Title" with a lowercase id (letters, digits, hyphens)');
    return true;
  }
  if (reader.lines.has(id)) report(reader, `the scene id "${id}" is used twice`);
  else if (reader.lines.size >= MAX_SCENES) {
    report(reader, `too many scenes (the limit is ${MAX_SCENES})`);
    return false;
  }
  const record: AdventureScene = {
    title: name.trim().slice(0, MAX.sceneTitle),
    text: "",
    enter: [],
    end: null,
    rest: null,
    choices: [],
  };
  adventure.scenes[id] = record;
  reader.section = "scene";
  reader.scene = { id, record, text: [] };
  reader.firstScene ??= id;
  reader.lines.set(id, { line: reader.line, choices: [] });
  return true;
}

function closeSection(reader: Reader): void {
  closeParagraph(reader);
  const { adventure, scene, monster } = reader;
  if (scene) scene.record.text = scene.text.join("\n\n");
  reader.scene = null;
  if (monster) {
    if (Object.hasOwn(adventure.monsters, monster.name)) {
      report(reader, `monster ${monster.name} is defined twice`, "error", monster.lines[0]?.line ?? 0);
    }
    adventure.monsters[monster.name] = parseMonsterBlock(monster.name, monster.lines, reader.problems);
  }
  reader.monster = null;
}

/** A paragraph is one line, however many it was written on. */
function closeParagraph(reader: Reader): void {
  const text = reader.paragraph.join(" ").replace(/\s+/g, " ").trim();
  if (text) (reader.scene?.text ?? reader.blurb).push(text);
  reader.paragraph = [];
}

// ---------------------------------------------------------------- metadata

const META_KEYS = new Set(["id", "level", "author", "start", "version", "licence", "license", "hidedc", "rest"]);

/** Takes one part of a metadata line; a text says what is wrong with it. */
function applyMeta(adventure: Adventure, key: string, value: string): string | null {
  if (key === "level") return readLevel(adventure, value);
  if (key === "id") {
    if (!isId(value)) return "the id must be lowercase letters, digits and hyphens";
    adventure.id = value;
  } else if (key === "start") {
    if (!isId(value)) return "start must be a scene id";
    adventure.start = value;
  } else if (key === "rest") {
    if (value !== "scene" && value !== "anywhere") return 'rest is "scene" or "anywhere"';
    adventure.rest = value;
  } else if (key === "hidedc") adventure.hideDC = isYes(value);
  else if (key === "author" || key === "version") adventure[key] = value.slice(0, MAX[key]);
  else adventure.licence = value.slice(0, MAX.licence);
  return null;
}

function readLevel(adventure: Adventure, value: string): string | null {
  const [, from, to = from] = /^(\d{1,2})(?:\s*-\s*(\d{1,2}))?$/.exec(value) ?? [];
  if (!from) return 'level is "1" or "1-3"';
  const levels: [number, number] = [Number(from), Number(to)];
  if (levels[0] < 1 || levels[1] > 20 || levels[1] < levels[0]) return "levels run from 1 to 20, low to high";
  adventure.levels = levels;
  return null;
}

function readMeta(reader: Reader, line: string): void {
  const isBlurb = reader.blurb.length > 0 || reader.paragraph.length > 0;
  const parts = isBlurb ? null : metaParts(line);
  for (const [key, value] of parts ?? []) {
    reader.seen.add(key);
    const problem = applyMeta(reader.adventure, key, value);
    if (problem) report(reader, problem);
  }
  if (!line) closeParagraph(reader);
  else if (!parts) reader.paragraph.push(line);
}

/** The keys and values of a metadata line; null for any other line. A line of its own belongs to the licence alone. */
function metaParts(line: string): [key: string, value: string][] | null {
  const parts = /^licen[cs]e\s*:/i.test(line) ? [line] : line.split(/(?<=\s)\|(?=\s)/);
  const read = parts.map((part): [string, string] => {
    const [, key = "", value = ""] = /^\s*(\w+)\s*:(.*)$/s.exec(part) ?? [];
    return [key.toLowerCase(), value.trim()];
  });
  return read.every(([key]) => META_KEYS.has(key)) ? read : null;
}

// ---------------------------------------------------------------- items and flags

function readItem(reader: Reader, line: string): void {
  if (!line) return;
  const [, id, name = "", text = "", block = ""] =
    /^-\s*([a-z0-9][a-z0-9-]*)\s*:([^|{}]*)(?:\|([^{}]*))?(?:\{(.*)\})?$/s.exec(line) ?? [];
  if (!id || !name.trim()) {
    report(reader, 'write an item as "- brass-key: Brass key | what it is"');
    return;
  }
  const { items } = reader.adventure;
  if (Object.hasOwn(items, id)) report(reader, `the item "${id}" is defined twice`);
  items[id] = { name: name.trim().slice(0, MAX.name), text: text.trim().slice(0, MAX.item) };
  const use = readAttributes(block, () => {}).get("use"); // what else stands there is for later versions
  if (!use) return;
  const heal = /^heal\s+(\S+)$/i.exec(use)?.[1];
  if (isDice(heal)) items[id].use = { heal };
  else report(reader, 'an item use is "{use: heal 2d4+2}"');
}

function readFlag(reader: Reader, line: string): void {
  if (!line) return;
  const [, id, text = ""] = /^-\s*([a-z0-9][a-z0-9-]*)\s*:(.*)$/s.exec(line) ?? [];
  if (id) reader.adventure.flags[id] = text.trim().slice(0, MAX.flag);
  else report(reader, 'write a flag as "- bell-rung: The bell has been rung"');
}

// ---------------------------------------------------------------- scenes

function readSceneLine(reader: Reader, scene: NonNullable<Reader["scene"]>, line: string): void {
  const { id, record } = scene;
  const isBlock = line.length > 1 && line.startsWith("{") && line.endsWith("}");
  const isChoice = /^[-*]\s*\[/.test(line);
  if (line && !isBlock && !isChoice && !line.startsWith(">")) {
    reader.paragraph.push(line);
    return;
  }
  closeParagraph(reader);
  if (isBlock) readSceneAttributes(reader, record, line.slice(1, -1));
  else if (isChoice) {
    const choice = readChoice(line, (msg, level) => report(reader, msg, level));
    if (!choice) return;
    record.choices.push(choice);
    reader.lines.get(id)?.choices.push(reader.line);
  } else if (line) {
    const list = /^>\s*effects?\s*:(.*)$/is.exec(line)?.[1];
    if (list === undefined) report(reader, 'a "> " line in a scene is "> effect: ..."');
    const { effects, errors } = parseEffects(list ?? "");
    for (const effect of effects) record.enter.push(effect);
    for (const error of errors) report(reader, error);
  }
}

function readSceneAttributes(reader: Reader, record: AdventureScene, block: string): void {
  for (const [key, value] of readAttributes(block, (part) => report(reader, `cannot read "${part}"`))) {
    const word = value.toLowerCase();
    if (key === "end") {
      record.end = oneOf(ENDS, word) ?? record.end;
      if (!oneOf(ENDS, word)) report(reader, "end is victory, defeat or neutral");
    } else if (key === "rest") {
      record.rest = oneOf(RESTS, word) ?? record.rest;
      if (!oneOf(RESTS, word)) report(reader, "rest is short or long");
    } else report(reader, `a scene attribute is end or rest, not "${key}"`);
  }
}

// ---------------------------------------------------------------- the end

/** What the text left out. */
function finish(reader: Reader): void {
  const { adventure, seen, firstScene } = reader;
  adventure.blurb = reader.blurb.join("\n\n").slice(0, MAX.blurb);
  if (!adventure.title) report(reader, 'the adventure has no "# Title" line', "error", 1);
  else adventure.id ||= slugify(adventure.title);
  if (!seen.has("level")) report(reader, 'the metadata line needs "level: 1-3"', "error", 2);
  if (!seen.has("author")) report(reader, 'the metadata line needs "author: ..."', "warn", 2);
  if (!adventure.start && firstScene) {
    adventure.start = firstScene;
    report(reader, `no "start:" - starting at the first scene, ${firstScene}`, "warn", 2);
  }
}
