// What a catalogue row does, in full, written into an opened row of a picker or onto a step's page. Only reads; what a row
// leaves empty is not shown. A malformed row may throw, which the picker reports.
import { editionOf, featEligible, parseSkillChoice, prerequisiteWords } from "../../../catalogue/data";
import type {
  BackgroundRow,
  ClassRow,
  FeatRow,
  FeatureRow,
  RaceRow,
  SubclassRow,
  SubraceRow,
} from "../../../catalogue/rows";
import { totalLevel } from "../../../character/charmodel";
import { el } from "../../../core/elements";
import { loadLate } from "../../../core/late";
import { rulesText } from "../../../reading/typeset";
import { kindWord, skillName } from "../../../rules/grants";
import { subclassLevel, usesSpellbook } from "../../../rules/tables";
import { parseLanguageGrant, parseToolGrant } from "../../../rules/toolgrants";
import type { ChoiceKind, Sheet } from "../../../rules/types";
import { char } from "../app/app";
import { featBox, kv } from "../app/frame";
import { featCategoryWords, featLabel, increaseWords, speedText } from "./words";

const heading = (text: string) => el("h4", null, text);

// ---------------------------------------------------------------- species

/** Writes what a species gives. */
export function raceDetail(row: RaceRow, box: HTMLElement): void {
  kv(box, "Ability", row.ability || (editionOf(row) === "one" ? "from your background" : ""));
  kv(box, "Size", row.size);
  kv(box, "Speed", speedText(row.speed));
  kv(box, "Darkvision", row.darkvision ? `${row.darkvision} ft` : "none");
  kv(box, "Languages", row.languages);
  kv(box, "Subraces", [...new Set((row.subraces ?? []).map(({ name }) => name))]);
  traitList(row, box);
}

/** Writes what a subrace adds to its species. */
export function subraceDetail(row: SubraceRow, box: HTMLElement): void {
  kv(box, "Ability", row.ability);
  kv(box, "Speed", speedText(row.speed));
  kv(box, "Darkvision", row.darkvision ? `${row.darkvision} ft` : "");
  traitList(row, box);
}

function traitList({ traits }: RaceRow | SubraceRow, box: HTMLElement): void {
  const told = (traits ?? []).filter(Boolean);
  if (!told.length) return;
  const boxes = told.map((trait) => (typeof trait === "string" ? featBox(trait) : featBox(trait.name, trait.text)));
  box.append(heading("Traits"), ...boxes);
}

// ---------------------------------------------------------------- classes

/** Writes what a class gives, with its subclasses once the open character's level calls for one. */
export function classDetail(row: ClassRow, box: HTMLElement): void {
  const { armor, weapons, tools, skills } = row.proficiencies ?? {};
  const like = el("p");
  box.append(like);
  // The words for beginners are many, and come when they are read.
  loadLate(() => import("./glossary"), "likeToPlay").then(
    ({ likeToPlay }) => {
      like.textContent = likeToPlay(row.name);
    },
    (failure) => console.error("[player] the words for beginners are not loaded", failure), // the rest says enough
  );
  kv(box, "Hit die", row.hit_die);
  kv(box, "Saving throws", row.saves);
  kv(box, "Armor", armor?.length ? armor : "none");
  kv(box, "Weapons", weapons?.length ? weapons : "none");
  kv(box, "Tools", tools?.length ? tools : "none");
  kv(box, "Skills", skills?.join("; "));
  kv(box, "Spellcasting", castingWords(row));

  const from = subclassLevel(row);
  const isDue = Math.max(1, totalLevel(char)) >= from;
  const subclasses = (isDue && row.subclasses) || [];
  const options = subclasses.length === 1 ? "1 option" : `${subclasses.length} options`;
  if (subclasses.length) kv(box, "Subclass", `${options}, chosen at level ${from}`);
  const features = (row.features ?? []).filter(
    ({ level, subclass_feature }) => !!level && level <= 3 && (isDue || !subclass_feature),
  );
  if (features.length) {
    const boxes = features.map(({ level, name, text }) => featBox(`L${level} · ${name}`, text));
    box.append(heading("Features, levels 1–3"), ...boxes);
  }
  if (subclasses.length)
    box.append(heading("Subclasses"), el("p", null, subclasses.map(({ name }) => name).join(" · ")));
}

function castingWords(row: ClassRow): string {
  const { ability, progression, model } = row.spellcasting ?? {};
  if (!ability) return "none";
  const isKnown = model === "known" || model === "pact-known";
  return [
    ability.toUpperCase(),
    progression && `${progression} caster`,
    isKnown ? "spells KNOWN" : "spells PREPARED",
    usesSpellbook(row) && "spellbook",
  ]
    .filter(Boolean)
    .join(" · ");
}

/** Writes what a subclass gives, level by level. */
export function subclassDetail(row: SubclassRow, box: HTMLElement): void {
  const byLevel = new Map<number, FeatureRow[]>();
  for (const feature of row.features ?? []) {
    const level = feature.level ?? 0;
    byLevel.set(level, [...(byLevel.get(level) ?? []), feature]);
  }
  for (const [level, features] of [...byLevel].sort(([a], [b]) => a - b))
    box.append(heading(`Level ${level}`), ...features.map(({ name, text }) => featBox(name, text)));
}

// ---------------------------------------------------------------- backgrounds

/** Lines of a background's text that say what the facts above it say. */
const TOLD = /^\s*(?:ability scores|feat|skill proficienc(?:y|ies)|tool proficienc(?:y|ies)|languages?)\s*:/i;

/** Writes what a background gives. */
export function backgroundDetail(row: BackgroundRow, box: HTMLElement): void {
  const { fixed, n } = parseSkillChoice(row.skills);
  const skills = n > 0 ? [{ count: n, kind: "skill" as const }] : [];
  const tools = parseToolGrant(row.tools);
  const languages = parseLanguageGrant(row.languages);
  kv(box, "Skills", granted(fixed.map(skillName), skills));
  kv(box, "Tools", granted(tools.fixed, tools.choices));
  kv(box, "Languages", granted(languages.fixed, languages.choices));
  kv(box, "Feat", row.feats?.map(featLabel));
  kv(box, "Ability", row.ability);
  const text = (row.text ?? "")
    .split(/\r?\n/)
    .filter((line) => !TOLD.test(line))
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();
  if (text) box.append(rulesText(text));
}

/** What is given outright, then what is left to choose: "Common", "choose 2 languages". */
function granted(fixed: readonly string[], choices: readonly { count: number; kind: ChoiceKind }[]): string[] {
  return [...fixed, ...choices.map(({ count, kind }) => `choose ${count} ${kindWord(kind, count)}`)];
}

// ---------------------------------------------------------------- feats

/** Writes what a feat does, and what the character lacks for it. */
export function featDetail(row: FeatRow, box: HTMLElement, sheet: Sheet): void {
  kv(box, "Prerequisite", prerequisiteWords(row.prerequisite ?? "") || "none");
  const { ok, why } = featEligible(row, sheet);
  if (!ok) box.append(el("p", "hint warn", `You do not meet this prerequisite, ${why}.`));
  kv(box, "Ability", increaseWords(row.ability));
  kv(box, "Category", featCategoryWords(row.category));
  if (row.text) box.append(rulesText(row.text));
}
