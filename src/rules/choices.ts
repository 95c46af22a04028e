// Everything a character still has to choose: gathered anew for each sheet and never stored. Only the picks are kept, in
// the character's `choices`, where a player's tap alone writes. An id there that nothing asks for applies nothing and stays.

import type { CharacterRecord } from "../character/types";
import {
  classFeatureOptions,
  dragonAncestorChoice,
  optionalFeatureChoices,
  optionEffect,
  promisedChoices,
  rangerFavoredChoices,
  skillsGiven,
  weaponMasteryChoice,
} from "./classoptions";
import {
  countedPicks,
  type GrantReader,
  grantContext,
  kindWord,
  nameKey,
  type OwedChoice,
  type SheetBeforeChoices,
} from "./grants";
import {
  backgroundSkillChoice,
  duplicateFixedReplacement,
  featGrantChoices,
  raceCantripChoice,
  raceSkillChoice,
  raceSkillOrChoice,
  subclassSkillChoices,
} from "./skillgrants";
import { classFeatureChoices, featFightingStyles, multiclassFightingStyles, subclassFightingStyles } from "./styles";
import { nameMap, own } from "./tables";
import {
  backgroundToolLang,
  classLanguageChoice,
  classToolChoice,
  featToolChoice,
  multiclassProfChoices,
  originLanguages,
  raceLanguageChoice,
  raceToolChoice,
} from "./toolgrants";
import type { ChoiceKind, ChoiceRecord, ClassPick, HeldProfs, NameMap, Sheet } from "./types";

// ---------------------------------------------------------------- gathering

/** All 25 readers. Their order is that of the cards, of the issues, and of who keeps a value that two choices picked. */
export const GRANTS: readonly GrantReader[] = [
  backgroundSkillChoice,
  backgroundToolLang,
  classFeatureChoices,
  featGrantChoices,
  raceSkillChoice,
  raceCantripChoice,
  raceToolChoice,
  featToolChoice,
  multiclassProfChoices,
  multiclassFightingStyles,
  subclassFightingStyles,
  featFightingStyles,
  raceSkillOrChoice,
  raceLanguageChoice,
  originLanguages,
  classToolChoice,
  classLanguageChoice,
  classFeatureOptions,
  optionalFeatureChoices,
  weaponMasteryChoice,
  rangerFavoredChoices,
  dragonAncestorChoice,
  promisedChoices,
  subclassSkillChoices,
  duplicateFixedReplacement,
];

/** Readers whose failure the console has been told of. */
const reported = new Set<GrantReader>();

/** Every choice owed, settled ones too, with the picks that count. A reader that throws costs only its own choices. */
export function pendingChoices(ch: CharacterRecord, s: Partial<SheetBeforeChoices> | null): ChoiceRecord[] {
  const ctx = grantContext(ch, s);
  const owed = GRANTS.flatMap((reader) => {
    try {
      return reader(ctx);
    } catch (error) {
      // A content pack's row of an odd shape must not blank the whole build.
      if (!reported.has(reader)) console.warn("[player] some choices cannot be read and are left out:", error);
      reported.add(reader);
      return [];
    }
  });
  return owed.map((choice) => withPicks(ch, choice));
}

function withPicks(ch: CharacterRecord, owed: OwedChoice): ChoiceRecord {
  const { sourceName, kind, count } = owed;
  const chosen = countedPicks(ch, owed);
  const label = `${sourceName && `${sourceName}: `}${count} ${kindWord(kind, count)} of your choice`;
  const pool = owed.pool && [...owed.pool]; // readers keep theirs from one sheet to the next
  return { poolNote: "", ...owed, pool, label: owed.label || label, chosen, missing: count - chosen.length };
}

// ---------------------------------------------------------------- what is held already

/** The proficiencies among which a kind's values are looked for. Values of other kinds are never doubled. */
const HELD_GROUP: Partial<Record<ChoiceKind, keyof HeldProfs<unknown>>> = {
  skill: "skill",
  tool: "tool",
  instrument: "tool",
  language: "language",
};

type HeldOn = Pick<Sheet, "profBefore" | "profPickedBy">;

/** Whether a fixed grant gives a value that this choice offers, and which. Empty when none does. */
function knownWords(s: HeldOn, c: ChoiceRecord, v: string): string {
  const group = HELD_GROUP[c.kind];
  const from = group && s.profBefore[group][nameKey(v)];
  if (from === undefined) return "";
  return from ? `already known from ${from}` : "already known";
}

/** The choices that picked a value, this one included, in the order of the list. */
function pickersOf(s: HeldOn, c: ChoiceRecord, v: string): { id: string; name: string }[] {
  const group = HELD_GROUP[c.kind];
  return (group && s.profPickedBy[group][nameKey(v)]) ?? [];
}

/** Where the character already has this value, in words; empty when it is free for this choice. */
export function heldElsewhere(s: HeldOn | null, c: ChoiceRecord, v: string): string {
  if (!s?.profBefore) return "";
  const other = pickersOf(s, c, v).find(({ id }) => id !== c.id);
  return knownWords(s, c, v) || (other ? `already chosen for ${other.name || "another choice"}` : "");
}

/** A pick that adds nothing. */
export interface DuplicatePick {
  choice: ChoiceRecord; // the later one, where two picked the same
  value: string;
  why: string; // "already known from Acolyte"
}

/** All picks that add nothing, in the order of the choices. */
export function duplicatePicks(s: HeldOn & Pick<Sheet, "pendingChoices">): DuplicatePick[] {
  if (!s?.profBefore) return [];
  return (s.pendingChoices ?? []).flatMap((choice) =>
    choice.chosen.flatMap((value) => {
      const [first] = pickersOf(s, choice, value);
      const isLater = first && first.id !== choice.id;
      const why = knownWords(s, choice, value) || (isLater ? `also chosen for ${first.name || "another choice"}` : "");
      return why ? [{ choice, value, why }] : [];
    }),
  );
}

// ---------------------------------------------------------------- folding the picks in

/** Folds the picks into the sheet, in place, and notes what was held before and who picked what. */
export function applyChoices(_ch: CharacterRecord, s: Sheet, list: readonly ChoiceRecord[]): void {
  for (const held of ["skillProf", "skillExpert", "toolProf", "langProf"] as const) s[held] ??= nameMap();
  for (const trained of ["armorProf", "weaponProf"] as const) s[trained] ??= [];
  s.profBefore = {
    skill: heldBefore(s, "skill", s.skillProf),
    tool: heldBefore(s, "tool", s.toolProf),
    language: heldBefore(s, "language", s.langProf),
  };
  s.profPickedBy = { skill: nameMap(), tool: nameMap(), language: nameMap() };
  for (const choice of list)
    for (const pick of choice.chosen) {
      const group = HELD_GROUP[choice.kind];
      if (group) {
        const by = { id: choice.id, name: choice.sourceName };
        s.profPickedBy[group][nameKey(pick)] = [...pickersOf(s, choice, pick), by];
      }
      FOLD[choice.kind]?.(s, pick, choice);
    }
}

/** What fixed grants give, each with the source that the sheet noted for it. */
function heldBefore(s: Sheet, group: keyof HeldProfs<string>, held: NameMap<boolean>): NameMap<string> {
  const keys = Object.keys(held)
    .filter((name) => held[name])
    .map(nameKey);
  return nameMap(keys.map((key) => [key, s.profFromLabel?.[`${group}:${key}`] ?? ""]));
}

type Fold = (s: Sheet, pick: string, choice: ChoiceRecord) => void;

const learnTool: Fold = (s, pick) => {
  s.toolProf[pick] = true;
};

/** Beside the class's own allowance, never within it. */
const learnSpell =
  (level: 0 | 1): Fold =>
  (s, name, { sourceName }) => {
    s.bonusSpells ??= [];
    s.bonusSpells.push({ name, from: sourceName, level });
  };

const listPick =
  (kind: ClassPick["kind"]): Fold =>
  (s, name, { className, sourceName, optionOf }) => {
    s.classPicks ??= [];
    s.classPicks.push({ kind, name, cls: className || sourceName, group: optionOf ?? "", source: sourceName });
  };

/** What a pick of each kind does. Increases and feats are in lists of their own on the record, and applied from there. */
const FOLD: Partial<Record<ChoiceKind, Fold>> = {
  skill: (s, pick) => {
    s.skillProf[pick.toLowerCase()] = true;
  },
  expertise: (s, pick) => {
    s.skillExpert[pick.toLowerCase()] = true;
  },
  tool: learnTool,
  instrument: learnTool,
  language: (s, pick) => {
    s.langProf[pick] = true;
  },
  cantrip: learnSpell(0),
  spell: learnSpell(1),
  fightingStyle: (s, pick) => {
    s.featureChoice ??= { fightingStyle: pick };
  },
  featureOption: (s, option, { id, className: cls = "", optionOf: feature = "" }) => {
    s.featureOptions ??= nameMap();
    s.featureOptions[id] = { cls, feature, option };
    const effect = optionEffect(cls, feature, option);
    addMissing(s.armorProf, effect?.armor);
    addMissing(s.weaponProf, effect?.weapons);
  },
  dragonAncestor: (s, pick, choice) => {
    const [, dragon = pick, damage = ""] = /^(.*?) \((.*)\)$/.exec(pick) ?? [];
    s.dragonAncestor = { dragon, damage, cls: choice.className ?? "" };
    s.langProf.Draconic = true;
    listPick("dragonAncestor")(s, pick, choice);
  },
  optionalFeature: (s, pick, choice) => {
    for (const skill of skillsGiven(own(choice.details, pick))) s.skillProf[skill] = true;
    listPick("optionalFeature")(s, pick, choice);
  },
  weaponMastery: listPick("weaponMastery"),
  favoredEnemy: listPick("favoredEnemy"),
  favoredTerrain: listPick("favoredTerrain"),
};

function addMissing(list: string[], names: readonly string[] = []): void {
  for (const name of names) if (!list.some((held) => nameKey(held) === nameKey(name))) list.push(name);
}
