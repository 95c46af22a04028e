// Tools, instruments and languages. The data words them in short phrases; each is read once, here, into what it gives and
// what it leaves to choose, so that the sheet and the cards cannot disagree. Names come out as sheets store them.

import { editionOf, findEntry } from "../catalogue/data";
import type { FeatureRow } from "../catalogue/rows";
import {
  allSkills,
  classSkillPool,
  eachIdOnce,
  type GrantReader,
  grantSourceName,
  nameKey,
  type OwedChoice,
} from "./grants";
import { multiclassCitation } from "./multiclass";
import { perRow } from "./tables";
import {
  classFixedLanguages,
  isOwed,
  originLanguageRule,
  type PickSpec,
  parseClassToolGrant,
  parseLanguageGrant,
  parseToolGrant,
  raceLanguageGrant,
  speaksAsRace,
} from "./toolgrants/phrases";
import { INSTRUMENTS, RARE_LANGUAGES, STANDARD_LANGUAGES_2024 } from "./toolgrants/pools";

export type { GrantSplit, PickSpec } from "./toolgrants/phrases";
export {
  classFixedLanguages,
  originLanguageRule,
  parseClassToolGrant,
  parseLanguageGrant,
  parseToolGrant,
  raceLanguageGrant,
} from "./toolgrants/phrases";
export {
  allToolNames,
  FEAT_POOL_SKIP,
  featPool,
  RARE_LANGUAGES,
  STANDARD_LANGUAGES,
  setFeatPool,
} from "./toolgrants/pools";

/** The picks of one source as choices. Each kind is numbered by itself, over the picks that can be settled. */
function owedPicks(
  prefix: string,
  specs: readonly PickSpec[],
  from: Pick<OwedChoice, "source" | "sourceName" | "step">,
): OwedChoice[] {
  const owed = specs.filter(isOwed);
  const place = (spec: PickSpec) => owed.filter((other) => other.kind === spec.kind).indexOf(spec);
  return owed.map((spec) => ({ id: `${prefix}:${spec.kind}:${place(spec)}`, ...from, ...spec }));
}

/** A background's tools, instruments and languages. */
export const backgroundToolLang: GrantReader = ({ bg }) =>
  owedPicks("background", [...parseToolGrant(bg?.tools).choices, ...parseLanguageGrant(bg?.languages).choices], {
    source: "background",
    sourceName: bg?.name ?? "",
    step: "background",
  });

/** The tools of a species and of its subrace. */
export const raceToolChoice: GrantReader = ({ race, subrace }) =>
  (["race", "subrace"] as const).flatMap((slot) =>
    owedPicks(slot, parseToolGrant((slot === "race" ? race : subrace)?.tools).choices, {
      source: slot,
      sourceName: grantSourceName(race, subrace, slot),
      step: "race",
    }),
  );

/** The tools that feats list. Crafter and Musician list none: `skillgrants.ts` asks for theirs. */
export const featToolChoice: GrantReader = ({ ch, s, featList }) =>
  eachIdOnce(
    featList
      .filter(({ name }) => !["crafter", "musician"].includes(name.toLowerCase()))
      .flatMap(({ name, ed }) => {
        const feat = findEntry(s.featCatalogue, name, ed, ch.edition || "classic");
        return owedPicks(`feat:${name}`, parseToolGrant(feat?.tools).choices, {
          source: `feat:${name}`,
          sourceName: feat?.name ?? name,
          step: "feats",
        });
      }),
  );

/** A species' languages. */
export const raceLanguageChoice: GrantReader = ({ race, subrace }) => {
  if (!race) return [];
  const own = subrace?.languages?.length && !speaksAsRace(race, subrace);
  return owedPicks("race", raceLanguageGrant(race, subrace).choices, {
    source: "race",
    sourceName: grantSourceName(race, subrace, own ? "subrace" : "race"),
    step: "race",
  });
};

/** 2024: the two languages that every character learns beside Common. */
export const originLanguages: GrantReader = ({ ch, s, bg }) => {
  if (!originLanguageRule(ch, bg)) return [];
  return [
    {
      id: "origin:language:0",
      source: "background",
      sourceName: "Origin",
      kind: "language",
      count: 2,
      pool: STANDARD_LANGUAGES_2024.filter((name) => !s.langProf[name]),
      label: "Languages: you know Common and 2 more of your choice",
      step: "background",
    },
  ];
};

/** The first class's tools and instruments. */
export const classToolChoice: GrantReader = ({ cls }) =>
  owedPicks("class", parseClassToolGrant(cls?.proficiencies?.tools).choices, {
    source: "class",
    sourceName: cls?.name ?? "",
    step: "class",
  });

/** "You know two more languages of your choice." */
const openLanguages = perRow(({ text }: FeatureRow) => {
  const count = /\byou know (one|two|three) more languages? of your choice\b/i.exec(text ?? "")?.[1];
  return ["one", "two", "three"].indexOf(count?.toLowerCase() ?? "") + 1;
});

/** 2024: the language that comes with Thieves' Cant, and those of features such as Deft Explorer. */
export const classLanguageChoice: GrantReader = ({ cls, s }) => {
  const pool = [...new Set([...STANDARD_LANGUAGES_2024, ...RARE_LANGUAGES])].filter((name) => !s.langProf[name]);
  const later = s.classEntries.flatMap(({ def, level }) =>
    !def || editionOf(def) !== "one"
      ? []
      : (def.features ?? []).flatMap((feature): OwedChoice[] => {
          const count = openLanguages(feature);
          if (!count || feature.optional || (feature.level ?? 0) > level) return [];
          const id = `class:language:${nameKey(def.name)}:${nameKey(feature.name)}`;
          return [{ id, source: "class", sourceName: feature.name, kind: "language", count, pool, step: "class" }];
        }),
  );
  if (!cls || editionOf(cls) !== "one" || !classFixedLanguages(cls, 1).includes("Thieves' Cant")) return later;
  return [
    {
      id: "class:language:0",
      source: "class",
      sourceName: cls.name,
      kind: "language",
      count: 1,
      pool,
      label: `${cls.name}: Thieves' Cant and 1 more language of your choice`,
      step: "class",
    },
    ...later,
  ];
};

/** The skill and the instrument that a class gives when it is entered later. */
export const multiclassProfChoices: GrantReader = ({ s }) =>
  s.classEntries.slice(1).flatMap(({ cls, def, mc }) => {
    if (!mc || !nameKey(cls)) return [];
    const from = { source: "class", sourceName: `${cls} (multiclass)`, step: "class" } as const;
    const id = `multiclass:${nameKey(cls)}`;
    const owed: OwedChoice[] = [];
    if (mc.skills > 0) {
      const citation = multiclassCitation(def, mc.imported, cls);
      owed.push({
        id: `${id}:skill:0`,
        ...from,
        kind: "skill",
        count: mc.skills,
        pool: mc.skillPool ?? (mc.skillFrom === "class" ? classSkillPool(def) : allSkills()),
        poolNote: `Entering ${cls} after your first class grants this one skill (${citation}), not the class's full list.`,
      });
    }
    if (mc.instruments > 0)
      owed.push({
        id: `${id}:instrument:0`,
        ...from,
        kind: "instrument",
        count: mc.instruments,
        pool: [...INSTRUMENTS],
      });
    return owed;
  });
