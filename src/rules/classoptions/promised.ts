// What a feature's or an option's own text promises to choose, and no list of the class tells.

import type { FeatureRow } from "../../catalogue/rows";
import { entryLevel, type GrantReader, nameKey, type OwedChoice, storedPicks, subclassDefOf } from "../grants";
import { damageTypesIn, nameMap, perRow } from "../tables";
import type { NameMap } from "../types";
import { optionalFeatureId } from "./catalogue";

/** "Choose acid, cold, fire, lightning or poison. You have resistance to that type of damage." */
const damageTypes = perRow(({ text }: FeatureRow) => {
  const [, list] = /^choose ([a-z, ]+ or [a-z]+)\. you have resistance to that type/i.exec(text ?? "") ?? [];
  return list ? damageTypesIn(list) : [];
});

/** 2024: the type of damage that a Draconic Sorcerer is at home in. */
const affinities: GrantReader = (ctx) =>
  ctx.s.classEntries.flatMap(({ def }, i) => {
    const subclass = subclassDefOf(ctx, i);
    return (subclass?.features ?? []).flatMap((feature): OwedChoice[] => {
      const types = (feature.level ?? 0) <= entryLevel(ctx, i) ? damageTypes(feature) : [];
      if (!def || !subclass || !types.length) return [];
      return [
        {
          id: `subclass:type:${nameKey(subclass.name)}:${nameKey(feature.name)}`,
          source: "subclass",
          sourceName: subclass.name,
          kind: "optionalFeature",
          count: 1,
          pool: types.map((type) => type.charAt(0).toUpperCase() + type.slice(1)),
          label: `${subclass.name}: ${feature.name} - choose a type of damage`,
          poolNote: feature.text ?? "",
          step: "class",
          optionOf: feature.name,
          className: def.name,
        },
      ];
    });
  });

/** "You choose one of these options:", each in a paragraph of its own. Those that change with a rest are no choice to keep. */
const tactics = perRow(({ text }: FeatureRow): NameMap<string> | null => {
  const [head = "", ...paragraphs] = (text ?? "").split(/\n\s*\n/);
  if (!/^you choose one of these options:\s*$/i.test(head)) return null;
  return nameMap(
    paragraphs.flatMap((paragraph) => {
      const name = /^([A-Z][A-Za-z' ]{2,40})\. /.exec(paragraph)?.[1];
      return name ? [[name, paragraph.slice(name.length + 2)] as const] : [];
    }),
  );
});

/** 2014: what a Hunter learns at each of the subclass's levels. */
const hunting: GrantReader = (ctx) =>
  ctx.s.classEntries.flatMap(({ def }, i) => {
    const subclass = subclassDefOf(ctx, i);
    return (subclass?.features ?? []).flatMap((feature): OwedChoice[] => {
      const details = (feature.level ?? 0) <= entryLevel(ctx, i) ? tactics(feature) : null;
      if (!def || !subclass || !details) return [];
      return [
        {
          id: `subclass:option:${nameKey(subclass.name)}:${nameKey(feature.name)}`,
          source: "subclass",
          sourceName: subclass.name,
          kind: "optionalFeature",
          count: 1,
          pool: Object.keys(details),
          label: `${subclass.name}: ${feature.name} - choose one`,
          step: "class",
          details,
          optionOf: feature.name,
          className: def.name,
        },
      ];
    });
  });

/** The invocation that brings an Origin feat. */
const LESSONS = "Lessons of the First Ones";

const lessons: GrantReader = ({ ch, s }) =>
  s.classEntries.some(({ name }) => nameKey(name) === "warlock") &&
  storedPicks(ch, optionalFeatureId("Warlock", "EI")).includes(LESSONS)
    ? [
        {
          id: "feat:pseudo:lessons",
          source: "feat:an Origin feat of your choice",
          sourceName: LESSONS,
          kind: "feat",
          count: 1,
          pool: null, // the step's own picker
          label: `${LESSONS}: an Origin feat of your choice`,
          poolNote: "Pick one on this step.",
          step: "feats",
        },
      ]
    : [];

/** All of them. */
export const promisedChoices: GrantReader = (ctx) => [...affinities(ctx), ...hunting(ctx), ...lessons(ctx)];

const GIVES_SKILLS = /\bgain proficiency in the ([a-z ,]+) skills?\b/i;

/** The skills that the text of an invocation gives outright, by name in lower case. */
export function skillsGiven(text: string | undefined): string[] {
  const list = GIVES_SKILLS.exec(text ?? "")?.[1] ?? "";
  return list
    .toLowerCase()
    .split(/, | and /)
    .filter(Boolean);
}
