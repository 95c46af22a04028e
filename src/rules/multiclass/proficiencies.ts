// What entering a class gives. Each class row's own rule counts first; the built-in table, which is the 2014 one, answers
// for rows that state none.

import { editionOf } from "../../catalogue/data";
import type { ClassRow, SkillId } from "../../catalogue/rows";
import { leadingInt, nameKey, plainName } from "../grants";
import type { SheetClassEntry } from "../types";

/** What entering a class after the first one gives. Never saving throws. */
export interface MulticlassGrant {
  armor: string[];
  weapons: string[];
  tools: string[];
  skills: number; // to choose
  skillFrom: "any" | "class" | "data" | null; // any skill, the class's own list, or `skillPool`; null for no skill
  skillPool: SkillId[] | null;
  instruments: number; // to choose
  imported: boolean; // the class row's own rule answered
  ruleSource: "data" | "literal"; // the row, or the built-in table
  empty: boolean; // gives nothing at all
}

/** What one class brings to the character's lists. */
export interface ClassProfShare {
  armor: string[];
  weapons: string[];
  tools: string[];
  row: MulticlassGrant | null; // null for the first class, or when no rule is known
  unknown: boolean; // a later class without a rule: its own level-1 lists stand in
}

type Rule = Partial<Pick<MulticlassGrant, "armor" | "weapons" | "tools" | "skills" | "skillFrom" | "instruments">>;

const LIGHT_MEDIUM_SHIELD = ["light", "medium", "shield"];
const ALL_WEAPONS = ["simple", "martial"];

const BUILT_IN: ReadonlyMap<string, Rule> = new Map<string, Rule>([
  ["barbarian", { armor: ["shield"], weapons: ALL_WEAPONS }],
  ["bard", { armor: ["light"], skills: 1, skillFrom: "any", instruments: 1 }],
  ["cleric", { armor: LIGHT_MEDIUM_SHIELD }],
  ["druid", { armor: LIGHT_MEDIUM_SHIELD }],
  ["fighter", { armor: LIGHT_MEDIUM_SHIELD, weapons: ALL_WEAPONS }],
  ["monk", { weapons: ["simple", "shortswords"] }],
  ["paladin", { armor: LIGHT_MEDIUM_SHIELD, weapons: ALL_WEAPONS }],
  ["ranger", { armor: LIGHT_MEDIUM_SHIELD, weapons: ALL_WEAPONS, skills: 1, skillFrom: "class" }],
  ["rogue", { armor: ["light"], tools: ["Thieves' Tools"], skills: 1, skillFrom: "class" }],
  ["sorcerer", {}],
  ["warlock", { armor: ["light"], weapons: ["simple"] }],
  ["wizard", {}],
  ["artificer", { armor: LIGHT_MEDIUM_SHIELD, tools: ["Thieves' Tools", "Tinker's Tools"] }],
]);

/** The built-in rule of a class, or null. */
export function multiclassRow(name: string | null | undefined): MulticlassGrant | null {
  const rule = BUILT_IN.get(nameKey(plainName(name)));
  return rule ? grantOf(rule, null, "literal") : null;
}

/** The rule that a class row states itself, or null. */
export function importedMulticlassRow(def: ClassRow | null | undefined): MulticlassGrant | null {
  const stated = def?.multiclass_profs;
  if (!stated) return null;
  const skills = leadingInt(stated.skills?.count);
  const pool = (stated.skills?.from ?? []).map(nameKey).filter(Boolean) as SkillId[];
  const rule: Rule = {
    armor: listOf(stated.armor),
    weapons: listOf(stated.weapons),
    tools: listOf(stated.tools),
    skills,
    skillFrom: skills > 0 ? (pool.length ? "data" : "any") : null,
    instruments: leadingInt(stated.instruments),
  };
  return grantOf(rule, pool.length ? pool : null, "data");
}

function listOf(value: string[] | null | undefined): string[] {
  return Array.isArray(value) ? value : [];
}

/** A grant of its own, whose lists nobody else holds. */
function grantOf(rule: Rule, skillPool: SkillId[] | null, ruleSource: MulticlassGrant["ruleSource"]): MulticlassGrant {
  const { armor = [], weapons = [], tools = [], skills = 0, skillFrom = null, instruments = 0 } = rule;
  return {
    armor: [...armor],
    weapons: [...weapons],
    tools: [...tools],
    skills,
    skillFrom,
    skillPool,
    instruments,
    imported: ruleSource === "data",
    ruleSource,
    empty: !armor.length && !weapons.length && !tools.length && !skills && !instruments,
  };
}

/** The rule to go by, or null. An empty one counts only on a 2024 row: there it means that the class gives nothing. */
export function multiclassRowFor(def: ClassRow | null | undefined, name?: string): MulticlassGrant | null {
  const stated = importedMulticlassRow(def);
  if (stated && (!stated.empty || editionOf(def) === "one")) return stated;
  return multiclassRow(def?.name || name) ?? stated;
}

/** The book that a multiclass rule is cited from; `fromRow` when the class row's own rule answered. */
export function multiclassCitation(def: ClassRow | null | undefined, fromRow: boolean, name?: string): string {
  const handbook = "PHB p.163";
  if (!fromRow) return nameKey(plainName(def?.name || name)) === "artificer" ? "TCE" : handbook;
  if (editionOf(def) === "one") return "2024 rules";
  const source = (def?.source ?? "").trim();
  // The SRD's 2014 rules are those of the 2014 handbook.
  if (["", "PHB", "SRD51"].includes(source.toUpperCase())) return handbook;
  const page = String(def?.page ?? "").trim();
  return page ? `${source} p.${page}` : source;
}

/** What a class brings, as the first class or as a later one. */
export function classProfSubset(def: ClassRow | null | undefined, first: boolean): ClassProfShare {
  const row = first ? null : multiclassRowFor(def);
  if (row) return { armor: row.armor, weapons: row.weapons, tools: row.tools, row, unknown: false };
  const own = def?.proficiencies;
  return { armor: listOf(own?.armor), weapons: listOf(own?.weapons), tools: [], row, unknown: !first && Boolean(def) };
}

/** All classes together, each value once, the first class's in front. `unknown` names the later classes without a rule. */
export function aggregateClassProfs(
  entries:
    | readonly (Pick<SheetClassEntry, "cls" | "def" | "first"> & Partial<Pick<SheetClassEntry, "profs">>)[]
    | null
    | undefined,
): { armor: string[]; weapons: string[]; tools: string[]; unknown: string[] } {
  const shares = (entries ?? []).filter(Boolean).map((entry) => ({
    name: entry.def?.name || entry.cls.trim(),
    ...(entry.profs ?? classProfSubset(entry.def, entry.first)),
  }));
  return {
    armor: eachOnce(shares.flatMap((share) => share.armor)),
    weapons: eachOnce(shares.flatMap((share) => share.weapons)),
    tools: eachOnce(shares.flatMap((share) => share.tools)),
    unknown: [...new Set(shares.filter((share) => share.unknown).map((share) => share.name))],
  };
}

/** The values trimmed, each once without regard to case; the first spelling met stays. */
function eachOnce(values: readonly string[]): string[] {
  const met = new Map<string, string>();
  for (const value of values) if (nameKey(value) && !met.has(nameKey(value))) met.set(nameKey(value), value.trim());
  return [...met.values()];
}
