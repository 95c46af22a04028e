// What a build still lacks. Every issue says what is missing or wrong, then where and how it is settled; the guided build
// finishes only when nothing is left. Two builds of the same character word theirs alike.

import { editionOf, SKILLS, showUA, uaCount } from "../../catalogue/data";
import type { EquipmentKit } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import { counted } from "../../core/words";
import { duplicatePicks } from "../choices";
import { kindWord, nameKey, stepLabel } from "../grants";
import { multiclassIssues } from "../multiclass";
import { subraceWord } from "../spellcasting";
import { own, subclassLevel, subraceRequired } from "../tables";
import type { BuildIssue, Sheet } from "../types";
import type { Add, Check } from "./issues/check";
import { increases, scores } from "./issues/scores";
import { featSpells, speciesFeat, spells } from "./issues/spells";

/** The class, the background and their books in one text, by which a starting package is known to be out of date. */
export function startGearKey(ch: CharacterRecord): string {
  const book = (stamp: unknown) => (stamp as { source?: string } | undefined)?.source ?? "";
  return [ch?.cls, book(ch?.pickEd?.cls), ch?.background, book(ch?.pickEd?.background)]
    .map((text) => text ?? "")
    .join("|");
}

/**
 * What the build still lacks, in a fixed order. Every sheet carries the answer as `issues`. Never fails on a half-built
 * character.
 */
export function validate(ch: CharacterRecord, s: Sheet): BuildIssue[] {
  const issues: BuildIssue[] = [];
  const add: Add = (step, msg, fix) => issues.push({ step, msg, fix });
  for (const check of CHECKS) check(ch, s, add);
  return issues;
}

// ---------------------------------------------------------------- who they are

const picks: Check = (ch, _, add) => {
  if (!ch.name?.trim()) add("name", "No name yet.", "Name them on the Name step.");
  if (!ch.race) add("race", "No species/race chosen.", "Pick one on the Race step.");
  if (!ch.cls) add("class", "No class chosen.", "Pick one on the Class step.");
};

const subrace: Check = (ch, { race }, add) => {
  if (!race || ch.subrace || !subraceRequired(race)) return;
  const hidden = showUA() ? 0 : uaCount(race.subraces);
  const n = (race.subraces?.length ?? 0) - hidden;
  const word = subraceWord(race);
  add(
    "race",
    `${race.name} has ${n} ${n === 1 ? word.one : word.many}${hidden ? ` (${hidden} unreleased, hidden)` : ""} and none is chosen.`,
    editionOf(race) === "one"
      ? `Pick your ${word.one} below the species.`
      : "Pick a subrace — most carry their own ability bonus.",
  );
};

const subclasses: Check = (ch, s, add) => {
  const [first, ...later] = s.classEntries ?? [];
  const level = first?.level ?? s.level;
  if (s.cls?.subclasses?.length && !ch.subclass && level >= s.subclassLevel)
    add(
      "class",
      `No subclass, and ${s.cls.name} chooses one at level ${s.subclassLevel}.`,
      "Pick a subclass on the Class step.",
    );
  for (const { def, subclass, level } of later) {
    const at = subclassLevel(def);
    if (!def?.subclasses?.length || subclass || level < at) continue;
    add(
      "class",
      `No subclass for ${def.name}, which chooses one at its level ${at} - this character has ${level}.`,
      `Level up in ${def.name} again: the level-up window offers its subclass for the class that level advances.`,
    );
  }
};

const multiclassMinimums: Check = (ch, s, add) => {
  if (!s.scores) return;
  const waived = new Set((Array.isArray(ch.multiclassWaived) ? ch.multiclassWaived : []).map(nameKey));
  for (const row of multiclassIssues(ch, s.ownScores ?? s.scores, s.classEntries)) {
    if (waived.has(nameKey(row.cls))) continue;
    const raise = `Raise it to ${row.min} on the Ability scores step, or drop the`;
    if (row.first)
      add(
        "class",
        `Multiclassing: ${row.cls} is this character's first class and needs ${row.text} as well; it has ${row.shortText}.`,
        `${raise} levels in the other class — the minimum applies to every class you hold, not only the newest.`,
      );
    else
      add(
        "class",
        `Multiclassing into ${row.cls} needs ${row.text}; this character has ${row.shortText}.`,
        `${raise} ${row.cls} ${row.level === 1 ? "level" : "levels"}.`,
      );
  }
};

// ---------------------------------------------------------------- background, skills, gear

const background: Check = (ch, _, add) => {
  if (!ch.background) add("background", "No background chosen.", "Pick one on the Background step.");
};

const skillName = (id: string): string => SKILLS.find((skill) => skill.id === id.toLowerCase())?.name ?? id;

const classSkills: Check = (ch, s, add) => {
  const say = (msg: string, fix: string) => add("skills", msg, fix);
  if (!s.cls) say("Skills come with a class.", "Pick a class on the Class step first.");
  const cls = s.cls?.name ?? "class";
  const stored = ch.skills ?? [];
  const covered = s.classSkillsCovered ?? [];
  for (const id of covered) {
    const skill = skillName(id);
    const source = own(s.skillGrantFrom, id.toLowerCase())?.label || "another source";
    say(
      `${skill} is now granted by ${source}, so that class pick adds nothing.`,
      `Untap ${skill} and pick another ${cls} skill.`,
    );
  }

  const { n: allowed = 0, from = [] } = s.skillChoice ?? {};
  const picked = stored.length - covered.length;
  // Other sources may have given every skill of the list: what nobody can pick is not owed.
  const open = (from.length ? from : SKILLS.map((skill) => skill.id)).filter((id) => !own(s.skillProf, id));
  const left = Math.min(allowed - picked, open.length);
  if (s.cls && left > 0 && !covered.length)
    say(
      `${counted(left, "class skill proficiency", "class skill proficiencies")} still to pick.`,
      `Tap ${left} more skill(s).`,
    );
  const offList = from.length ? stored.filter((id) => !from.some((skill) => skill === id)) : [];
  if (offList.length)
    say(`${offList.length} class skill pick(s) not on the ${cls} list.`, `Untap: ${offList.join(", ")}.`);
  if (allowed > 0 && left < 0)
    say(`More class skills picked than ${cls} allows (${picked} of ${allowed}).`, `Untap ${-left}.`);
};

const hasKit = (row: { equipment?: EquipmentKit | null } | null): boolean =>
  !!row?.equipment && (!!row.equipment.groups?.length || !!row.equipment.text || !!row.equipment.gold);

const gear: Check = (ch, s, add) => {
  if (ch.build?.done) return;
  const coins = Object.values(ch.coins ?? {}).some((count) => Number(count) > 0);
  const armor = !!ch.armor && ch.armor !== "none";
  const carries = armor || ch.shield || !!ch.weapons?.length || !!ch.inventory?.length || coins;
  if (!carries && !ch.gearChosen)
    add(
      "gear",
      "No gear chosen yet.",
      hasKit(s.cls) || hasKit(s.bg)
        ? "Take your starting equipment (or its gold) on the Gear step, or choose Nothing to add."
        : "Pick armor or a weapon on the Gear step, or choose Nothing to add.",
    );
  const taken = ch.startGear;
  if (taken?.key && typeof taken.key === "string" && taken.key !== startGearKey(ch)) {
    const what = [taken.cls, taken.background].filter(Boolean).join(" · ") || "a different class or background";
    add(
      "gear",
      `Your starting equipment was taken for ${what}.`,
      "Drop it and re-take it on the Gear step, or keep it there.",
    );
  }
};

// ---------------------------------------------------------------- choices

const expertise: Check = (_, { expertiseGrant }, add) => {
  const dropped = expertiseGrant?.dropped.length;
  if (dropped)
    add(
      "skills",
      expertiseGrant.notice,
      `Untap ${dropped === 1 ? "it" : "them"} in the Expertise card on the Skills step.`,
    );
};

const choices: Check = (_, s, add) => {
  for (const { step, sourceName, kind, missing } of s.pendingChoices ?? [])
    if (missing > 0)
      add(
        step,
        `${sourceName}: ${missing} ${kindWord(kind, missing)} still to choose.`,
        `Choose ${missing} more on the ${stepLabel(step)} step.`,
      );
  for (const { choice, value, why } of duplicatePicks(s))
    add(
      choice.step,
      `${choice.sourceName}: ${value} is ${why}, so this pick is wasted.`,
      `Untap ${value} and choose another on the ${stepLabel(choice.step)} step.`,
    );
};

const CHECKS: readonly Check[] = [
  picks,
  subrace,
  subclasses,
  multiclassMinimums,
  scores,
  increases,
  background,
  classSkills,
  gear,
  speciesFeat,
  featSpells,
  spells,
  expertise,
  choices,
];
