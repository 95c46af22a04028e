// Skills, tools, languages, armour and weapons: what is given outright, what the choices add, and the numbers of the skills.

import { editionOf, parseSkillChoice, SKILLS } from "../../catalogue/data";
import type { BackgroundRow, ClassRow, FeatureRow, RaceRow, SkillId, SubraceRow } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import { applyChoices, pendingChoices } from "../choices";
import { skillsGiven, weaponsIn } from "../classoptions";
import { optionCheckBonus } from "../effects";
import { classExpertise } from "../expertise";
import type { SheetBeforeChoices } from "../grants";
import { nameKey, subclassDefOf } from "../grants";
import { aggregateClassProfs } from "../multiclass";
import { raceSkillGrants } from "../skillgrants";
import { nameMap, own, perRow, raceTitle } from "../tables";
import {
  classFixedLanguages,
  originLanguageRule,
  parseClassToolGrant,
  parseLanguageGrant,
  parseToolGrant,
  raceLanguageGrant,
} from "../toolgrants";
import type { DoubledProf, NameMap, Sheet } from "../types";
import type { Build } from "./picks";
import { traitTexts } from "./racefeat";
import type { HeldFeat } from "./scores";

const isSkill = (id: string): id is SkillId => SKILLS.some((skill) => skill.id === id);

// ---------------------------------------------------------------- what is given outright

/** One proficiency that needs no choice. */
interface Given {
  kind: "skill" | "tool" | "language";
  name: string;
  from: string; // who gives it, as shown; "" is not told
}

const fixedOfBackground = perRow((bg: BackgroundRow) => ({
  skill: parseSkillChoice(bg.skills).fixed,
  tool: parseToolGrant(bg.tools).fixed,
  language: parseLanguageGrant(bg.languages).fixed,
}));
const fixedTools = perRow((row: { tools?: string[] | null }) => parseToolGrant(row.tools).fixed);
const fixedClassTools = perRow((cls: ClassRow) => parseClassToolGrant(cls.proficiencies?.tools).fixed);

type Origins = Pick<Sheet, "cls" | "race" | "subrace" | "bg" | "classEntries">;
type SpeciesSkills = ReturnType<typeof raceSkillGrants>;

/** Proficiencies that every source gives outright, in the order in which a later source's name takes an earlier one's place. */
function givenOutright(
  { ch }: Build,
  s: Origins & Pick<Sheet, "featChoices">,
  feats: readonly HeldFeat[],
  species: SpeciesSkills,
) {
  const { cls, race, subrace, bg } = s;
  const given: Given[] = [];
  const add = (kind: Given["kind"], names: readonly string[], from = "") => {
    for (const name of names) given.push({ kind, name, from });
  };
  add("skill", ch.skills ?? [], cls?.name);
  const ofBackground = bg && fixedOfBackground(bg);
  if (ofBackground) add("skill", ofBackground.skill, bg.name);

  const raceSkills: NameMap<string> = nameMap();
  if (race) for (const id of species.race.fixed) raceSkills[id] ??= race.name;
  if (subrace) for (const id of species.subrace.fixed) raceSkills[id] ??= raceTitle(race, subrace);
  for (const id in raceSkills) add("skill", [id], raceSkills[id]);

  for (const choice of s.featChoices) {
    if (choice.kind !== "skills") continue;
    for (const name of choice.have) {
      const id = name.toLowerCase();
      if (isSkill(id)) add("skill", [id]);
      else add("tool", [name]);
    }
  }
  if (ofBackground) add("tool", ofBackground.tool, bg.name);
  if (ofBackground) add("language", ofBackground.language, bg.name);
  for (const row of [race, subrace]) if (row) add("tool", fixedTools(row), row.name);
  for (const { row } of feats) if (row) add("tool", fixedTools(row));
  add("language", raceLanguageGrant(race, subrace).fixed, race?.name);
  if (originLanguageRule(ch, bg)) add("language", ["Common"]);
  if (cls) add("tool", fixedClassTools(cls), cls.name);
  for (const { def, level } of s.classEntries) if (def) add("language", classFixedLanguages(def, level), def.name);
  return { given, raceSkills };
}

/** 2014: skills and tools that two sources give outright, with the first two sources. */
function doubled({ cls, race, subrace, bg }: Origins, species: SpeciesSkills): DoubledProf[] {
  const sources = new Map<string, DoubledProf>();
  const add = (kind: DoubledProf["kind"], names: readonly string[], from: string | undefined) => {
    for (const spelled of names) {
      const name = spelled.trim();
      const key = name.toLowerCase();
      if (!key || !from) continue;
      const met = sources.get(`${kind}:${key}`) ?? { kind, name, key, from: [] };
      if (!met.from.includes(from)) met.from.push(from);
      sources.set(`${kind}:${key}`, met);
    }
  };
  if (cls) add("tool", fixedClassTools(cls), cls.name);
  add("skill", species.race.fixed, race?.name);
  add("skill", species.subrace.fixed, subrace?.name);
  for (const row of [race, subrace]) if (row) add("tool", fixedTools(row), row.name);
  if (bg) add("skill", fixedOfBackground(bg).skill, bg.name);
  if (bg) add("tool", fixedOfBackground(bg).tool, bg.name);
  const twice = [...sources.values()].filter((prof) => prof.from.length > 1);
  return [...twice.filter((prof) => prof.kind === "skill"), ...twice.filter((prof) => prof.kind === "tool")].map(
    (prof) => ({ ...prof, from: prof.from.slice(0, 2) }),
  );
}

/** "You gain proficiency with heavy armor", "You have proficiency with longswords and shortbows". */
function trainingIn(text: string | null | undefined): { armor: string[]; weapons: string[] } {
  const sentence = /\byou (?:gain|have) (?:proficiency|training) with ([^.]+)/i.exec(text ?? "")?.[1] ?? "";
  const kinds = ["light", "medium", "heavy"].filter((kind) => new RegExp(`\\b${kind} armou?r\\b`, "i").test(sentence));
  return {
    armor: /\bshields?\b/i.test(sentence) ? [...kinds, "shield"] : kinds,
    weapons: [...(/\bmartial weapons\b/i.test(sentence) ? ["martial"] : []), ...weaponsIn(sentence)],
  };
}

const ofFeature = perRow((feature: FeatureRow) => trainingIn(feature.text));
const ofSpecies = perRow((row: RaceRow | SubraceRow) => traitTexts(row).map(trainingIn));

/** Armour and weapons that the species and, at each class's own level, the subclasses train their members in. */
function furtherTraining(s: Pick<Sheet, "race" | "subrace" | "classEntries" | "subclass">) {
  const ofSubclasses = s.classEntries.flatMap(({ level }, i) =>
    (subclassDefOf({ subclass: s.subclass, s }, i)?.features ?? [])
      .filter((feature) => (feature.level ?? 0) <= level)
      .map(ofFeature),
  );
  return [...ofSubclasses, ...[s.race, s.subrace].flatMap((row) => (row ? ofSpecies(row) : []))];
}

/** All proficiencies before any choice counts, with the catalogues that the choices are read from. */
export function fixedProfsOf(
  build: Build,
  s: Origins & Pick<Sheet, "featChoices" | "subclass">,
  feats: readonly HeldFeat[],
): Pick<
  Sheet,
  | "skillProf"
  | "skillExpert"
  | "raceSkills"
  | "toolProf"
  | "langProf"
  | "armorProf"
  | "weaponProf"
  | "mcUnknown"
  | "featCatalogue"
  | "classCatalogue"
  | "optFeatureCatalogue"
  | "profFromLabel"
  | "fixedDup"
> {
  const { ch, refs, ed } = build;
  const species = raceSkillGrants(s.race, s.subrace);
  const { given, raceSkills } = givenOutright(build, s, feats, species);
  const mix = aggregateClassProfs(s.classEntries);
  const held = (kind: Given["kind"], more: readonly string[] = []) =>
    nameMap([...given.filter((one) => one.kind === kind).map((one) => one.name), ...more].map((name) => [name, true]));
  const training = furtherTraining(s);
  const told = given.filter((one) => one.from);
  return {
    skillProf: held("skill"),
    skillExpert: nameMap((ch.expertise ?? []).map((id) => [id, true])),
    raceSkills,
    toolProf: held("tool", mix.tools),
    langProf: held("language"),
    armorProf: [...new Set([...mix.armor, ...training.flatMap((by) => by.armor)])],
    weaponProf: [...new Set([...mix.weapons, ...training.flatMap((by) => by.weapons)])],
    mcUnknown: mix.unknown,
    featCatalogue: refs.feats ?? [],
    classCatalogue: refs.classes ?? [],
    optFeatureCatalogue: Array.isArray(refs.optfeatures) ? refs.optfeatures : [],
    profFromLabel: nameMap(told.map(({ kind, name, from }) => [`${kind}:${nameKey(name)}`, from])),
    fixedDup: ed === "one" ? [] : doubled(s, species),
  };
}

// ---------------------------------------------------------------- choices

type Choices = Pick<
  Sheet,
  | "pendingChoices"
  | "profBefore"
  | "profPickedBy"
  | "bonusSpells"
  | "featureChoice"
  | "featureOptions"
  | "dragonAncestor"
  | "classPicks"
>;

/** Gathers what the character has to choose and folds its picks into the sheet, in place. */
export function takeChoices<S extends SheetBeforeChoices>(ch: CharacterRecord, s: S): asserts s is S & Choices {
  const list = pendingChoices(ch, s);
  Object.assign(s, { pendingChoices: list });
  applyChoices(ch, s as unknown as Sheet, list);
}

/** Where skills come from beside the class picks; and the class's expertise, with marks that it does not grant taken back. */
export function skillSourcesOf(
  ch: CharacterRecord,
  s: SheetBeforeChoices & Choices & Pick<Sheet, "raceSkills" | "featChoices" | "skillExpert">,
): Pick<Sheet, "skillGrantFrom" | "classSkillsCovered" | "expertiseGrant" | "skillExpert"> {
  const skillGrantFrom: Sheet["skillGrantFrom"] = nameMap();
  const add = (name: string, label: string, kind: "background" | "species" | "feat" | "other") => {
    const id = name.toLowerCase();
    if (isSkill(id)) skillGrantFrom[id] ??= { label, kind };
  };
  for (const id of s.bg ? fixedOfBackground(s.bg).skill : []) add(id, s.bg?.name ?? "", "background");
  for (const id in s.raceSkills) add(id, s.raceSkills[id] ?? "", "species");
  for (const choice of s.featChoices)
    if (choice.kind === "skills") for (const id of choice.have) add(id, choice.feat, "feat");
  for (const { kind, source, sourceName, chosen, details } of s.pendingChoices) {
    // A class pick from before stays: the rules give nothing in its place.
    for (const pick of kind === "optionalFeature" ? chosen : [])
      for (const id of skillsGiven(own(details, pick)))
        if (!ch.skills?.some((skill) => skill === id)) add(id, pick, "other");
    if (kind !== "skill") continue;
    const by =
      source === "background"
        ? "background"
        : source === "race" || source === "subrace"
          ? "species"
          : source.startsWith("feat")
            ? "feat"
            : "other";
    for (const id of chosen) add(id, sourceName, by);
  }

  const expertiseGrant = classExpertise(ch, s as unknown as Sheet);
  const { skillExpert } = s;
  for (const id of expertiseGrant.dropped) skillExpert[id] = false;
  const classSkillsCovered = (ch.skills ?? []).filter((id) => own(skillGrantFrom, id.toLowerCase()));
  return { skillGrantFrom, classSkillsCovered, expertiseGrant, skillExpert };
}

// ---------------------------------------------------------------- numbers

/** What the first class lets the player pick. */
const classSkillChoice = perRow((cls: ClassRow) => parseSkillChoice(cls.proficiencies?.skills));

/** Skill modifiers and passive scores. */
export function skillNumbersOf(
  s: Pick<
    Sheet,
    "cls" | "classEntries" | "prof" | "mods" | "itemBonus" | "skillProf" | "skillExpert" | "featureOptions"
  >,
  feats: readonly HeldFeat[],
): Pick<Sheet, "jackOfAllTrades" | "joatChecks" | "skillMod" | "passive" | "skillChoice"> {
  const bard = s.classEntries.findLast(({ name, def }) => def && name.toLowerCase() === "bard");
  const jackOfAllTrades = (bard?.level ?? 0) >= 2;
  const profBonusFor = (id: SkillId): number => {
    if (s.skillProf[id]) return s.skillExpert[id] ? 2 * s.prof : s.prof;
    return jackOfAllTrades ? Math.floor(s.prof / 2) : 0;
  };
  const skillMod = Object.fromEntries(
    SKILLS.map(({ id, abil }) => [id, s.mods[abil] + profBonusFor(id) + s.itemBonus.checks + optionCheckBonus(s, id)]),
  ) as Sheet["skillMod"];
  const observant = feats.some(({ row }) => row && row.name.toLowerCase() === "observant" && editionOf(row) !== "one");
  const noticed = observant ? 5 : 0;
  return {
    jackOfAllTrades,
    joatChecks: jackOfAllTrades && editionOf(bard?.def) !== "one",
    skillMod,
    passive: {
      perception: 10 + skillMod.perception + noticed,
      investigation: 10 + skillMod.investigation + noticed,
      insight: 10 + skillMod.insight,
    },
    skillChoice: s.cls ? classSkillChoice(s.cls) : { n: 0, from: [], fixed: [] },
  };
}
