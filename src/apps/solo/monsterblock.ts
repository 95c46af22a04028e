// An adventure's own creatures: their block of text, and the ones that come as data.
import { ABILS } from "../../catalogue/data";
import type { AbilityKey } from "../../catalogue/rows";
import { asText, isNumber, isRecord, number, present, record, text, whole } from "../../core/read";
import { abilOf, type DamagePart, type InlineAttack, type InlineMonster, isDice, MAX } from "./format";
import type { ReadProblem } from "./markdown";

const MAX_HP = 2000;
const MAX_ATTACKS = 20;
const MAX_TRAITS = 20;
const MAX_PARTS = 8; // of one attack's damage
const MAX_WORDS = 20; // damage types in one list
const MAX_LINE = 400; // a speed, or a text of saving throws

/** A middling creature without attacks, to start from. */
export function newMonster(name: string): InlineMonster {
  return {
    name,
    size: "Medium",
    type: "Humanoid",
    ac: 12,
    hp: 10,
    hp_formula: "3d8",
    speed: "30 ft.",
    str: 10,
    dex: 10,
    con: 10,
    int: 10,
    wis: 10,
    cha: 10,
    cr: 0.25,
    saves: null,
    resist: [],
    immune: [],
    vulnerable: [],
    multiattack: 1,
    attacks: [],
    traits_list: [],
    original: true,
  };
}

// ---------------------------------------------------------------- text

/** A line of a block and where it stands in its text, from 1. */
export interface BlockLine {
  line: number; // its number
  text: string; // as written
}

const SOMEWHERE = /(?<=\s)\|(?=\s)/;
const bars = (line: string) => line.split(SOMEWHERE).map((part) => part.trim());
/** What stands behind "word:" at the start of a line; null for another line. */
const behind = (line: string, word: string): string | null =>
  line.slice(0, word.length).toLowerCase() === word ? line.slice(word.length).trim() : null;

/** Reads a block without its heading. Each unreadable line adds to `problems`, and the creature is made from the rest. */
export function parseMonsterBlock(name: string, lines: readonly BlockLine[], problems: ReadProblem[]): InlineMonster {
  const monster = newMonster(name);
  const report = (line: number, msg: string) => problems.push({ level: "error", line, scene: null, msg });
  let hasStats = false;
  let hasAbilities = false;
  for (const { line, text: written } of lines) {
    const given = written.trim();
    if (!given) continue;
    const stats = behind(given, "stats:");
    const abilities = behind(given, "abilities:");
    const item = given.startsWith("-") ? given.slice(1).trimStart() : "";
    const attack = behind(item, "attack:");
    const save = behind(item, "save:");
    const trait = behind(item, "trait:");
    const times = /^multiattack:\s*(\d)$/i.exec(item)?.[1];
    if (stats !== null) {
      hasStats = true;
      readStats(monster, stats);
    } else if (abilities !== null) {
      hasAbilities = true;
      for (const [key, value] of pairs(abilities)) {
        const ability = ABILS.find((abil) => abil === key);
        if (ability && /^\d+$/.test(value)) monster[ability] = Number(value);
      }
    } else if (/^(?:saves|resist|immune|vulnerable):/i.test(given)) {
      readDefences(monster, given);
    } else if (times) {
      monster.multiattack = Number(times);
    } else if (attack !== null) {
      const read = parseAttack(attack);
      if (read) monster.attacks.push(read);
      else report(line, 'write an attack as "- attack: Name | +4 | 1d8+2 slashing"');
    } else if (save !== null) {
      const read = parseSave(save);
      if (read) monster.attacks.push(read);
      else report(line, 'write a save as "- save: Name | dex DC 12 | 2d6 cold | half"');
    } else if (trait?.includes(".")) {
      const end = trait.indexOf(".");
      monster.traits_list.push({ name: trait.slice(0, end).trim(), text: trait.slice(end + 1).trim() });
    } else report(line, `monster ${name}: cannot read "${given.slice(0, 60)}"`);
  }
  const first = lines[0]?.line ?? 0;
  if (!hasStats) report(first, `monster ${name} has no "stats:" line`);
  if (!hasAbilities) report(first, `monster ${name} has no "abilities:" line`);
  if (!monster.attacks.length) report(first, `monster ${name} has no attack`);
  return readMonster(monster, name);
}

/** "size Medium | ac 12", each part as a key and its value. */
function pairs(text: string): [key: string, value: string][] {
  return bars(text).flatMap((part) => {
    const [, key, value] = /^(\w+):?\s+(.+)$/s.exec(part) ?? [];
    return key && value ? [[key.toLowerCase(), value]] : [];
  });
}

function readStats(monster: InlineMonster, line: string): void {
  for (const [key, value] of pairs(line)) {
    if (key === "size" || key === "type" || key === "speed") monster[key] = value;
    if (key === "ac") monster.ac = Number(/^\d+/.exec(value)?.[0] ?? monster.ac);
    if (key === "hp") {
      const [, points, formula] = /^(\d+)(?:\s*\(([^()]*)\))?/.exec(value) ?? [];
      if (!points) continue;
      monster.hp = Number(points);
      monster.hp_formula = formula?.replace(/\s/g, "") || null;
    }
    if (key === "cr") {
      const [, over, under] = /^(\d+)(?:\/(\d+))?$/.exec(value) ?? [];
      if (over && under !== "0") monster.cr = Number(over) / Number(under ?? 1);
    }
  }
}

function readDefences(monster: InlineMonster, line: string): void {
  for (const part of bars(line)) {
    const [, word = "", value = ""] = /^(\w+)\s*:(.*)$/s.exec(part) ?? [];
    const key = word.toLowerCase();
    if (key === "saves") monster.saves = value.trim() || null;
    if (key === "resist" || key === "immune" || key === "vulnerable") monster[key] = wordsOf(value.split(","));
  }
}

const wordsOf = (list: readonly string[]): string[] =>
  list.map((word) => word.trim().toLowerCase()).filter((word) => word !== "");

function parseAttack(line: string): InlineAttack | null {
  const [name, toHit = "", damage = "", extra = ""] = bars(line);
  const dmg = parseDamage(damage);
  if (!name || !/^[+-]?\d+$/.test(toHit) || !dmg) return null;
  const range = /^range\s+(.+)$/is.exec(extra)?.[1];
  return { name, kind: "attack", hit: Number(toHit) + 0, dmg, ...(range && { range }) };
}

function parseSave(line: string): InlineAttack | null {
  const [name, against = "", damage = "", extra = ""] = bars(line);
  const [, word = "", dc] = /^(\w+)\s+DC\s*(\d+)$/i.exec(against) ?? [];
  const save = abilOf(word);
  const dmg = parseDamage(damage);
  if (!name || !save || !dmg) return null;
  return { name, kind: "save", save, dc: Number(dc), dmg, halfOnSave: /half/i.test(extra) };
}

/** "1d8+2 slashing + 2d6 cold"; null when any part is unreadable. */
function parseDamage(text: string): DamagePart[] | null {
  const parts: DamagePart[] = [];
  for (const part of text.split(/(?<=\s)\+(?=\s+\d)/)) {
    const [, dice, type] = /^(\d*d\d+(?:\s*[+-]\s*\d+)?|\d+)\s+([a-z]+)$/i.exec(part.trim()) ?? [];
    if (!dice || !type) return null;
    parts.push({ dice: dice.replace(/\s/g, ""), type: type.toLowerCase() });
  }
  return parts;
}

/** The block as text, heading included. */
export function monsterMarkdown(monster: InlineMonster): string {
  const formula = monster.hp_formula ? ` (${monster.hp_formula})` : "";
  const rating = new Map([
    [0.125, "1/8"],
    [0.25, "1/4"],
    [0.5, "1/2"],
  ]).get(monster.cr);
  const defences = [
    monster.saves && `saves: ${monster.saves}`,
    ...(["resist", "immune", "vulnerable"] as const).map(
      (key) => monster[key].length > 0 && `${key}: ${monster[key].join(", ")}`,
    ),
  ].filter(Boolean);
  const lines = [
    `## @monster ${monster.name}`,
    `stats: size ${monster.size} | type ${monster.type} | ac ${monster.ac} | hp ${monster.hp}${formula} | speed ${monster.speed} | cr ${rating ?? monster.cr}`,
    `abilities: ${ABILS.map((key) => `${key} ${monster[key]}`).join(" | ")}`,
    defences.join(" | "),
    monster.multiattack > 1 ? `- multiattack: ${monster.multiattack}` : "",
    ...monster.attacks.map(attackMarkdown),
    ...monster.traits_list.map((trait) => `- trait: ${trait.name}. ${trait.text}`),
  ];
  return lines
    .filter(Boolean)
    .map((line) => line.replace(/[\r\n]+/g, " ").trimEnd())
    .join("\n");
}

function attackMarkdown(attack: InlineAttack): string {
  const damage = attack.dmg.map((part) => `${part.dice} ${part.type}`).join(" + ");
  if (attack.kind === "save") {
    return `- save: ${attack.name} | ${attack.save} DC ${attack.dc} | ${damage}${attack.halfOnSave ? " | half" : ""}`;
  }
  const toHit = attack.hit >= 0 ? `+${attack.hit}` : attack.hit;
  return `- attack: ${attack.name} | ${toHit} | ${damage}${attack.range ? ` | range ${attack.range}` : ""}`;
}

// ---------------------------------------------------------------- data

/** What is wrong with a received creature, or null. */
export function checkMonster(value: unknown, name: string): string | null {
  if (!isRecord(value)) return `monster ${name} is not an object`;
  const { ac, hp, attacks } = value;
  if (!isNumber(ac) || !isNumber(hp) || hp < 1 || hp > MAX_HP) return `monster ${name} needs a number ac and hp`;
  const missing = ABILS.find((key) => !isNumber(value[key]));
  if (missing) return `monster ${name} needs ${missing}`;
  if (!Array.isArray(attacks) || !attacks.length) return `monster ${name} has no attacks`;
  for (const attack of attacks) {
    if (!isRecord(attack) || typeof attack.name !== "string" || !Array.isArray(attack.dmg)) {
      return `monster ${name}: an attack is damaged`;
    }
    for (const part of attack.dmg) {
      const { dice } = record(part);
      if (!isDice(dice)) return `monster ${name}: "${asText(dice).slice(0, 40)}" is not dice`;
    }
  }
  return null;
}

/** A clean copy of one that passed: the fields known here, each of its own kind and within its bounds, and no others. */
export function readMonster(value: unknown, name: string): InlineMonster {
  const from = record(value);
  const blank = newMonster(name);
  const scores = ABILS.map((key) => [key, whole(from[key], 0, 99, 10)] as const);
  return {
    ...blank,
    size: text(from.size, MAX.name) || blank.size,
    type: text(from.type, MAX.name) || blank.type,
    ac: whole(from.ac, 0, 99, blank.ac),
    hp: whole(from.hp, 1, MAX_HP, blank.hp),
    hp_formula: text(from.hp_formula, MAX.name) || null,
    speed: text(from.speed, MAX_LINE) || blank.speed,
    ...(Object.fromEntries(scores) as Record<AbilityKey, number>),
    cr: number(from.cr, 0, 30, blank.cr),
    saves: text(from.saves, MAX_LINE) || null,
    resist: readWords(from.resist),
    immune: readWords(from.immune),
    vulnerable: readWords(from.vulnerable),
    multiattack: whole(from.multiattack, 1, 9, 1),
    attacks: listOf(from.attacks, MAX_ATTACKS).flatMap((attack) => readAttack(record(attack)) ?? []),
    traits_list: listOf(from.traits_list, MAX_TRAITS).map((trait) => ({
      name: text(record(trait).name, MAX.name),
      text: text(record(trait).text, MAX.item),
    })),
  };
}

const listOf = (value: unknown, max: number): unknown[] => (Array.isArray(value) ? value.slice(0, max) : []);
const readWords = (value: unknown): string[] => wordsOf(listOf(value, MAX_WORDS).map((word) => text(word, 40)));

/** An attack that can be rolled; null for anything else, such as a power without a saving throw. */
function readAttack(from: Readonly<Record<string, unknown>>): InlineAttack | null {
  const name = text(from.name, MAX.name);
  const dmg = listOf(from.dmg, MAX_PARTS).flatMap((part): DamagePart[] => {
    const { dice, type } = record(part);
    return isDice(dice) ? [{ dice: dice.replace(/\s/g, ""), type: text(type, 40).toLowerCase() }] : [];
  });
  if (from.kind !== "save") {
    const hit = whole(from.hit, -99, 99, null);
    const range = text(from.range, 40) || undefined;
    return hit === null ? null : present<InlineAttack>({ name, kind: "attack", hit, dmg, range });
  }
  // A row of the bestiary keeps the ability and its number together.
  const pair = record(from.dc);
  const save = abilOf(text(from.save ?? pair.abil, 20));
  const dc = whole(pair.val ?? from.dc, 0, 99, null);
  return save && dc !== null ? { name, kind: "save", save, dc, dmg, halfOnSave: from.halfOnSave === true } : null;
}
