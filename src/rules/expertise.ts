// Expertise that classes grant, each at its own level. These picks live in the character's `expertise`, not in `choices`.

import type { ClassRow, SkillId } from "../catalogue/rows";
import type { CharacterRecord } from "../character/types";
import {
  allSkills,
  andList,
  entryLevel,
  type GrantContext,
  grantContext,
  isFromBook,
  kindWord,
  nameKey,
  type OwedChoice,
  skillName,
} from "./grants";
import { profSkillSet } from "./skillgrants";
import type { ExpertiseFeature, ExpertiseGrant, Sheet } from "./types";

/** Id of the choice that reports what is left. Old characters may hold picks under it too. */
export const EXPERTISE_ID = "class:expertise:0";

// ---------------------------------------------------------------- what classes grant

/** Features that grant expertise in one skill and are not called "Expertise". */
interface PrintedExpertise {
  book: string;
  cls: string;
  feature: string;
  pool?: SkillId[]; // absent for any proficient skill
  note?: string;
}

const PRINTED: readonly PrintedExpertise[] = [
  { book: "XPHB", cls: "Ranger", feature: "Deft Explorer" },
  {
    book: "XPHB",
    cls: "Wizard",
    feature: "Scholar",
    pool: ["arcana", "history", "investigation", "medicine", "nature", "religion"],
    note: "Scholar: Arcana, History, Investigation, Medicine, Nature or Religion.",
  },
  { book: "XUA2023PlayersHandbookP6", cls: "Ranger", feature: "Deft Explorer" },
  { book: "XUA2023PlayersHandbookP6", cls: "Ranger", feature: "Deft Explorer Improvement" },
  {
    book: "XUA2023PlayersHandbookP7",
    cls: "Wizard",
    feature: "Scholar",
    pool: ["arcana", "history", "nature", "religion"],
    note: "Scholar: Arcana, History, Nature or Religion.",
  },
  { book: "PHB", cls: "Ranger", feature: "Deft Explorer" },
];

/** The features of a class that grant expertise up to a class level. */
function expertiseFeatures(def: ClassRow, level: number): ExpertiseFeature[] {
  const features = Array.isArray(def.features) ? def.features : [];
  return features.flatMap((feature): ExpertiseFeature[] => {
    const name = String(feature.name).trim();
    const at = feature.level ?? 1;
    if (feature.subclass_feature || at > level) return [];
    if (nameKey(name) === "expertise") return [{ name, level: at, count: 2, note: "" }];
    // An optional feature may never have been taken, so that nothing can be owed for it.
    const printed = PRINTED.find((row) => row.cls === def.name && row.feature === name && isFromBook(def, row.book));
    if (!printed || feature.optional) return [];
    return [{ name, level: at, count: 1, pool: printed.pool, note: printed.note ?? "" }];
  });
}

const countOf = (features: readonly ExpertiseFeature[]) => features.reduce((sum, { count }) => sum + count, 0);

function expertiseGrants(ctx: GrantContext): ExpertiseGrant {
  const total = ctx.s.level;
  const classes = ctx.cls ? ctx.s.classEntries : [];
  const granting = classes.flatMap((entry, i) => {
    const def = i === 0 ? ctx.cls : entry.def;
    const level = entryLevel(ctx, i);
    const features = def ? expertiseFeatures(def, level) : [];
    return def && features.length ? [{ name: def.name, level, features }] : [];
  });
  const features = granting.flatMap((grant) => grant.features);
  // One feature without a list opens the whole entitlement.
  const restricted = features.length > 0 && features.every((feature) => feature.pool);
  return {
    grants: granting.map(({ name, level, features: own }) => ({ name, level, count: countOf(own) })),
    features,
    allowed: restricted ? unique(features.flatMap((feature) => feature.pool ?? [])) : null,
    note: restricted ? unique(features.map((feature) => feature.note)).join(" ") : "",
    owed: countOf(features),
    wasOwed: ctx.cls ? countOf(expertiseFeatures(ctx.cls, total)) : 0,
    from: andList(unique(granting.map(({ name }) => name))),
    dropped: [],
    notice: "",
  };
}

const unique = (values: readonly string[]) => [...new Set(values)].filter(Boolean);

/** Stored skill ids as sheets compare them, each once. */
const storedSkills = (values: unknown): string[] => (Array.isArray(values) ? unique(values.map(nameKey)) : []);

// ---------------------------------------------------------------- what is left, and what was taken too early

/** The expertise still owed, or null. Its pool may be empty: it is reported all the same. */
export function expertiseChoice(ctx: GrantContext): OwedChoice | null {
  const { owed, allowed, from, note } = expertiseGrants(ctx);
  if (!owed) return null;
  const proficient = profSkillSet(ctx);
  const open = allSkills().filter((skill) => proficient.has(skill) && (!allowed || allowed.includes(skill)));
  const taken = storedSkills(ctx.ch.expertise).filter((skill) => (open as string[]).includes(skill));
  const left = owed - taken.length;
  if (left < 1) return null;
  return {
    id: EXPERTISE_ID,
    source: "class",
    sourceName: from,
    kind: "expertise",
    count: left,
    pool: open.filter((skill) => !taken.includes(skill)),
    label: `${from}: ${left} ${kindWord("expertise", left)} of your choice`,
    poolNote: note,
    step: "skills",
  };
}

/**
 * What the classes grant, and which stored picks they have not reached yet. Stored lists are not touched, so a pick counts
 * again once its level comes. Call it after the choices are folded in; it never throws.
 */
export function classExpertise(record: CharacterRecord, sheet: Sheet): ExpertiseGrant {
  const ctx = grantContext(record, sheet);
  const grant = expertiseGrants(ctx);
  const { owed, wasOwed } = grant;
  if (wasOwed <= owed || record.expertiseOwnLevel === true) return grant;
  const isProficient = (skill: string) => sheet.skillProf[skill];
  const own = storedSkills(record.expertise).filter(isProficient);
  const older = storedSkills(record.choices?.[EXPERTISE_ID]).filter(
    (skill) => isProficient(skill) && !own.includes(skill),
  );
  const picks = [...own, ...older.slice(0, Math.max(0, wasOwed - own.length))];
  // An older count by the total level allowed these. Picks beyond even that were never a class's, and stay.
  const dropped = picks.slice(owed, wasOwed);
  return { ...grant, dropped, notice: dropped.length ? droppedNotice(ctx, dropped) : "" };
}

/** Which picks are not applied, and the class level that they wait for. */
function droppedNotice(ctx: GrantContext, dropped: readonly string[]): string {
  const { cls } = ctx;
  const total = ctx.s.level;
  const own = entryLevel(ctx, 0);
  if (!cls) return "";
  const [next] = expertiseFeatures(cls, total)
    .filter((feature) => feature.level > own)
    .sort((a, b) => a.level - b.level);
  const skills = `${andList(dropped.map(skillName))} ${dropped.length > 1 ? "are" : "is"} not applied as expertise`;
  const needs = `${cls.name}'s level-${next?.level} ${next?.name} needs ${cls.name} level ${next?.level}`;
  return `${skills}: ${needs}, and this character is ${cls.name} ${own} (level ${total} overall).`;
}
