// Skills, cantrips and feats that origins, subclasses and feats leave to the player. Species and subclasses state theirs in
// prose, so only a sentence that plainly grants something when the character is made counts.

import { ABIL_NAMES, parseSkillChoice } from "../catalogue/data";
import type { AbilityKey, ClassRow, FeatureRow, RaceRow, SkillId, SubclassRow, SubraceRow } from "../catalogue/rows";
import {
  allSkills,
  classSkillPool,
  eachIdOnce,
  entryLevel,
  type GrantContext,
  type GrantReader,
  grantSourceName,
  kindWord,
  nameKey,
  type OwedChoice,
  subclassDefOf,
  titleWords,
} from "./grants";
import { cantripGrantOf, countOf, raceSkillGrants, skillGrantOf, skillsIn, speciesGrants } from "./skillgrants/prose";
import { maxSpellLevel, perRow } from "./tables";
import { allToolNames, featPool } from "./toolgrants";

export type { SkillSplit } from "./skillgrants/prose";
export { raceSkillGrants } from "./skillgrants/prose";

// ---------------------------------------------------------------- backgrounds

/** Skills that a background leaves open. */
export const backgroundSkillChoice: GrantReader = ({ bg }) => {
  const { n, from } = parseSkillChoice(bg?.skills);
  if (!bg || n < 1) return [];
  return [
    {
      id: "background:skill:0",
      source: "background",
      sourceName: bg.name,
      kind: "skill",
      count: n,
      pool: from.length ? from : allSkills(),
      step: "background",
    },
  ];
};

/** 2014: another skill or tool in place of one that two sources both give. */
export const duplicateFixedReplacement: GrantReader = ({ s }) =>
  s.fixedDup.map(({ kind, name, key, from: [first, second] }) => {
    const shown = kind === "skill" ? titleWords(name) : name;
    return {
      id: `dup:${kind}:${key}`,
      source: "background",
      sourceName: `${second} (replacing ${shown})`,
      kind,
      count: 1,
      pool: kind === "skill" ? allSkills() : allToolNames(),
      label: `${first} and ${second} both give ${shown} - choose another ${kind}`,
      poolNote:
        "When two sources give the same proficiency, you choose a different one of the same kind (PHB, chapter 4).",
      step: "background",
    };
  });

// ---------------------------------------------------------------- species

/** What the traits of one slot leave open; `key` sets the ids of the two kinds of grant apart. */
const speciesSkills = (
  { race, subrace }: GrantContext,
  slot: "race" | "subrace",
  grants: readonly { n: number; pool: SkillId[]; trait: string }[],
  key = "",
): OwedChoice[] =>
  grants.map(({ n, pool, trait }, i) => ({
    id: `${slot}:skill:${key}${i}`,
    source: slot,
    sourceName: grantSourceName(race, subrace, slot),
    kind: "skill",
    count: n,
    pool,
    poolNote: trait && `From the ${trait} trait.`,
    step: "skills",
  }));

/** A species' skills to choose, of all or of a list. */
export const raceSkillChoice: GrantReader = (ctx) => {
  const { slot, grants } = speciesGrants(ctx.race, ctx.subrace, skillGrantOf);
  return speciesSkills(ctx, slot, grants);
};

/** A species' skill where the text names a few and joins them by "or". */
export const raceSkillOrChoice: GrantReader = (ctx) => {
  const splits = raceSkillGrants(ctx.race, ctx.subrace);
  return (["race", "subrace"] as const).flatMap((slot) => speciesSkills(ctx, slot, splits[slot].choices, "or"));
};

/** The bonus cantrip of a species. */
export interface CantripGrant {
  id: string; // of the choice that stores the picks
  slot: "race" | "subrace";
  n: number; // cantrips
  list: string; // class spell list in lower case, or empty
  abilities: AbilityKey[]; // casting ability, or those to choose from
  pool: string[] | null; // the only cantrips to choose from; null: the whole list
  sourceName: string;
  step: "spells" | "race"; // "race" where the first class has no step for spells
  note: string;
  trait: string;
}

/** Whether a class has spells to choose at a level of it. A row without a table of slots has them from the start. */
function choosesSpells(cls: ClassRow | null | undefined, level: number): boolean {
  if (!cls?.spellcasting?.ability) return false;
  const slots = cls.table?.spell_slots?.[level - 1];
  return !slots || maxSpellLevel(slots) > 0 || Number(cls.spellcasting.cantrips_known?.[level - 1]) > 0;
}

/** The bonus cantrip that a species with its subrace gives, or null. `level` is that of the first class. */
export function raceCantripGrant(
  race: RaceRow | null | undefined,
  subrace: SubraceRow | null | undefined,
  cls: ClassRow | null | undefined,
  level = 1,
): CantripGrant | null {
  const { slot, grants } = speciesGrants(race, subrace, cantripGrantOf);
  const [grant] = grants;
  if (!race || !grant) return null;
  const abilities = grant.abilities.map((abil) => ABIL_NAMES[abil]);
  const oneOf = [abilities.slice(0, -1).join(", "), abilities.at(-1)].filter(Boolean).join(" or ");
  const note = [
    grant.list && `From the ${grant.list} spell list.`,
    oneOf && `${oneOf} is your spellcasting ability for it${abilities.length > 1 ? ", your choice" : ""}.`,
  ];
  return {
    ...grant,
    id: `${slot}:cantrip:0`,
    slot,
    sourceName: grantSourceName(race, subrace ?? null, slot),
    step: choosesSpells(cls, level) ? "spells" : "race",
    note: note.filter(Boolean).join(" "),
  };
}

/** A species' bonus cantrip. */
export const raceCantripChoice: GrantReader = (ctx) => {
  const { race, subrace, cls } = ctx;
  const grant = raceCantripGrant(race, subrace, cls, entryLevel(ctx, 0));
  if (!grant) return [];
  const { id, slot, n, list, pool, sourceName, step, note } = grant;
  const fromList = list && ` from the ${list} spell list`;
  return [
    {
      id,
      source: slot,
      sourceName,
      kind: "cantrip",
      count: n,
      pool,
      label: `${sourceName} bonus ${kindWord("cantrip", n)}${fromList}`,
      poolNote: note,
      step,
    },
  ];
};

// ---------------------------------------------------------------- subclasses

const OF_CLASS = /\b(one|two) skills? of your choice from the skills available to [a-z]+ at level 1\b/i;
const OF_LIST =
  /(?:proficiency in|proficient in your choice of|proficiency with) (one|two|three|four) (?:of the following skills(?: of your choice)?|skills from the following list):\s*([^.]+)/i;
const OF_ALL = /proficiency (?:with|in) (one|two|three|four) skills? of your choice(?! from)/i;

/**
 * The skills that a subclass feature leaves open, a null pool standing for the class's own list. Null when it leaves none,
 * or the sheet cannot know whether it does.
 */
const openSkills = perRow(({ text }: FeatureRow): { n: number; pool: SkillId[] | null } | null => {
  const ofClass = OF_CLASS.exec(text ?? "");
  if (ofClass) return { n: countOf(ofClass[1]), pool: null };
  const ofList = OF_LIST.exec(text ?? "");
  if (!ofList) {
    const ofAll = OF_ALL.exec(text ?? "");
    return ofAll && { n: countOf(ofAll[1]), pool: allSkills() };
  }
  const n = countOf(ofList[1]);
  const pool = skillsIn(ofList[2] ?? "");
  const before = ofList.input.slice(Math.max(0, ofList.index - 120), ofList.index);
  return /if you are already proficient/i.test(before) || pool.length < n ? null : { n, pool };
});

/** Skills that a feature of a class or subclass leaves open, at the class's own level. */
export const subclassSkillChoices: GrantReader = (ctx) =>
  ctx.s.classEntries.flatMap(({ def }, i) => {
    if (!def) return [];
    const level = entryLevel(ctx, i);
    const owedBy = (
      slot: "class" | "subclass",
      { name }: ClassRow | SubclassRow,
      feature: FeatureRow,
    ): OwedChoice[] => {
      const open = openSkills(feature);
      if (!open || feature.optional || (feature.level ?? 0) > level) return [];
      const label = `${name}: ${feature.name} - ${open.n} ${kindWord("skill", open.n)} of your choice`;
      return [
        {
          id: `${slot}:skill:${nameKey(name)}:${nameKey(feature.name)}`,
          source: slot,
          sourceName: name,
          kind: "skill",
          count: open.n,
          pool: open.pool ?? classSkillPool(def),
          label,
          step: "class",
        },
      ];
    };
    const subclass = subclassDefOf(ctx, i);
    return [
      ...(def.features ?? []).flatMap((feature) => owedBy("class", def, feature)),
      ...(subclass?.features ?? []).flatMap((feature) => (subclass ? owedBy("subclass", subclass, feature) : [])),
    ];
  });

// ---------------------------------------------------------------- feats

/** Feat categories in the words of a grant, and the code that feat rows carry. */
export const FEAT_CATEGORIES: ReadonlyMap<string, string> = new Map([
  ["origin", "O"],
  ["general", "G"],
  ["epic boon", "EB"],
  ["dark gift", "DG"],
  ["fighting style", "FS"],
]);

/** The feats that offer tools or instruments without listing them. */
const OPEN_FEATS = {
  crafter: {
    kind: "tool",
    words: "three different Artisan's Tools of your choice",
    note: "From the Fast Crafting table. Three DIFFERENT tools.",
  },
  musician: {
    kind: "instrument",
    words: "three Musical Instruments of your choice",
    note: "Any three instruments.",
  },
} as const;

/** A feat list's entry that is a grant in words, with the feat category it allows (empty for any); null for a real feat. */
export function pseudoFeat(name: string): { word: string; category: string } | null {
  const [, before] = /^(.*)\bfeat of your choice$/is.exec(name.replaceAll("*", "").trim()) ?? [];
  if (before === undefined) return null;
  const word = before
    .replace(/\b(?:a|an|the|one|another|1st-level)\b/gi, "")
    .replace(/\s+/g, " ")
    .trim()
    .toLowerCase();
  return { word, category: FEAT_CATEGORIES.get(word) ?? "" };
}

/** The article for a word. */
export function featArticle(word: string): "a" | "an" {
  return /^[aeiou]/i.test(word) ? "an" : "a";
}

/** "… feat of your choice", and the feats that offer tools or instruments without listing them. */
export const featGrantChoices: GrantReader = ({ bg, featList }) =>
  eachIdOnce(
    featList.flatMap(({ name, from }): OwedChoice[] => {
      const source = `feat:${name}` as const;
      const grant = pseudoFeat(name);
      if (grant) {
        const { word } = grant;
        const sourceName = (from === "background" && bg?.name) || "Your feat grant";
        return [
          {
            id: `feat:pseudo:${word || "any"}`,
            source,
            sourceName,
            kind: "feat",
            count: 1,
            pool: null, // the step's own picker, since a feat is chosen by reading what it does
            label: `${sourceName}: ${word ? `${featArticle(word)} ${titleWords(word)} feat` : "a feat"} of your choice`,
            poolNote: word && "Pick one on this step.",
            step: "feats",
          },
        ];
      }
      const key = name.toLowerCase();
      if (key !== "crafter" && key !== "musician") return [];
      const { kind, words, note } = OPEN_FEATS[key];
      return [
        {
          id: `${source}:${kind}:0`,
          source,
          sourceName: name,
          kind,
          count: 3,
          pool: featPool(kind),
          label: `${name}: ${words}`,
          poolNote: note,
          step: "feats",
        },
      ];
    }),
  );

/** Skills that count as proficient while choices are gathered: the fixed ones, and any stored as a pick. */
export function profSkillSet(ctx: GrantContext): Set<SkillId> {
  const held = Object.keys(ctx.s.skillProf).filter((name) => ctx.s.skillProf[name]);
  const picked = Object.values(ctx.ch.choices ?? {}).flat();
  const names = new Set([...held, ...picked].map((name) => String(name).toLowerCase()));
  return new Set(allSkills().filter((skill) => names.has(skill)));
}
