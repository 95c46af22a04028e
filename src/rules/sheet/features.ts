// The features a character holds, and what follows from them: crits, roll traits, limited uses, resistances, warnings.
import { editionOf, SKILLS } from "../../catalogue/data";
import type { ClassRow, OptionalFeatureRow, RaceRow, SubclassRow, SubraceRow } from "../../catalogue/rows";
import { findSubclass } from "../classes";
import { masteryLabel } from "../classoptions";
import {
  ancestryDamageType,
  grantedOverlap,
  optionState,
  resistanceTypes,
  resources,
  speciesResource,
} from "../effects";
import { andList, nameKey } from "../grants";
import {
  asiLevels,
  backgroundFeature,
  damageTypesIn,
  grantSourceNames,
  perRow,
  raceTitle,
  subclassLevel,
} from "../tables";
import { itemEffect, itemInUse } from "../tables/items";
import type { ClassPick, Sheet, SheetFeature, SheetResource } from "../types";
import type { Build } from "./picks";
import { traitTexts } from "./racefeat";
import type { HeldFeat } from "./scores";

// ---------------------------------------------------------------- classes

/** A class's features at its own level. One that would replace another is not held by itself. */
function classFeatures(def: ClassRow, level: number, s: Pick<Sheet, "featureOptions">) {
  const held: SheetFeature[] = [];
  const optional: SheetFeature[] = [];
  for (const f of def.features ?? []) {
    const at = f.level ?? 0;
    const text = f.text ?? "";
    if (at > level || (f.subclass_feature && text.length < 60)) continue; // a short text only marks the subclass's slot
    const state = optionState(s, def, f);
    if (state === "unchosen") continue;
    const feature = { name: f.name, level: at, text, src: def.name, kind: "class", optional: !!f.optional } as const;
    if (f.optional) optional.push(feature);
    else held.push(state ? { ...feature, text: `${text}\n\n${state.note}` } : feature);
  }
  return { held, optional };
}

const subclassFeatures = (sub: SubclassRow | null, level: number): SheetFeature[] =>
  (sub?.features ?? [])
    .filter((f) => (f.level ?? 0) <= level)
    .map((f) => ({ name: f.name, level: f.level ?? 0, text: f.text ?? "", src: sub?.name ?? "", kind: "subclass" }));

// ---------------------------------------------------------------- species

const NOT_FEATURES = /^\s*(?:age|size|languages|alignment)\s*$/i;
const ARRIVES =
  /^\s*(?:when you reach|once you reach|starting at|beginning at|at) (?:character )?(?:level (\d+)|(\d+)(?:st|nd|rd|th) level)/i;

/** A species trait with the character level from which it holds. */
interface Trait {
  name: string;
  text: string;
  from: number;
}

const traitsOf = perRow((row: RaceRow | SubraceRow): Trait[] =>
  (row.traits ?? []).map((trait) => {
    const name = typeof trait === "string" ? trait : (trait?.name ?? "");
    const text = typeof trait === "string" ? "" : (trait?.text ?? "");
    const level = ARRIVES.exec(text);
    return { name, text, from: Number(level?.[1] ?? level?.[2] ?? 1) };
  }),
);

/** Traits of the species and of its subrace, which may restate some: "Gnomish Lineage (Forest Gnome)". */
function speciesFeatures({ race, subrace, level }: Pick<Sheet, "race" | "subrace" | "level">): SheetFeature[] {
  const ofSubrace = subrace ? traitsOf(subrace) : [];
  const restated = new Set(
    ofSubrace.flatMap(({ name }) => [nameKey(name), nameKey(name.replace(/\s*\([^()]*\)\s*$/, ""))]),
  );
  const held = ({ name, from }: Trait) => !NOT_FEATURES.test(name) && from <= level;
  const feature = ({ name, text }: Trait, src: string): SheetFeature => ({ name, level: 0, text, src, kind: "race" });

  const ofRace = race ? traitsOf(race).filter((trait) => held(trait) && !restated.has(nameKey(trait.name))) : [];
  const listed = new Set<string>();
  const once = ({ name }: Trait) => !listed.has(name.toLowerCase()) && !!listed.add(name.toLowerCase());
  const title = raceTitle(race, subrace);
  return [
    ...ofRace.map((trait) => feature(trait, race?.name ?? "")),
    ...ofSubrace.filter((trait) => held(trait) && once(trait)).map((trait) => feature(trait, title)),
  ];
}

// ---------------------------------------------------------------- feats, background, picked options

function featFeatures({ ch }: Build, feats: readonly HeldFeat[], bg: Sheet["bg"]): SheetFeature[] {
  const chosen = new Set((ch.feats ?? []).map((text) => nameKey(text.split(";")[0])));
  return feats.flatMap(({ entry, row }) => {
    if (!row) return [];
    const src = chosen.has(nameKey(entry.name)) || !bg ? "Feat" : `${bg.name} background`;
    return [{ name: row.name, level: 0, text: row.text ?? "", src, kind: "feat" }];
  });
}

const PICKED_TITLES: Record<Exclude<ClassPick["kind"], "optionalFeature">, readonly [title: string, text: string]> = {
  weaponMastery: ["Weapon Mastery", "You can use the mastery property of these kinds of weapons."],
  favoredEnemy: ["Favored Enemy", "Your favored enemies."],
  favoredTerrain: ["Natural Explorer", "Your favored terrain."],
  dragonAncestor: ["Dragon Ancestor", "Your draconic ancestry and its damage type."],
};

/** The text of the first option of each name, and of each name in each printing. */
const optionTexts = perRow(
  (rows: OptionalFeatureRow[]) =>
    new Map(
      rows
        .toReversed()
        .flatMap((row) => [row.name, `${editionOf(row)}|${row.name}`].map((key) => [key, row.text ?? ""])),
    ),
);

/** Options that the player picked: invocations and the like one by one, the others as one feature a class. */
function pickedFeatures({
  classPicks = [],
  optFeatureCatalogue,
  classEntries,
}: Pick<Sheet, "classPicks" | "optFeatureCatalogue" | "classEntries">) {
  const texts = optionTexts(optFeatureCatalogue);
  const features: SheetFeature[] = [];
  const groups = new Map<string, SheetFeature>();
  for (const { kind, name, cls, group, source } of classPicks) {
    if (kind === "optionalFeature") {
      const owner = classEntries.find(({ def }) => def?.name === cls)?.def;
      const text = texts.get(`${editionOf(owner)}|${name}`) ?? texts.get(name) ?? "";
      const src = group ? `${source} (${group})` : source;
      features.push({
        name: text || !group ? name : `${group}: ${name}`,
        level: 0,
        text,
        src,
        kind: "class",
        picked: true,
      });
      continue;
    }
    const shown = kind === "weaponMastery" ? masteryLabel(name) : name;
    const [title, text] = PICKED_TITLES[kind];
    const known = groups.get(`${kind}|${cls}`);
    if (known) known.name += `, ${shown}`;
    else
      groups.set(`${kind}|${cls}`, {
        name: `${title}: ${shown}`,
        level: 0,
        text,
        src: cls,
        kind: "class",
        picked: true,
      });
  }
  return [...features, ...groups.values()];
}

// ---------------------------------------------------------------- all features

const ORDER: Record<SheetFeature["kind"], number> = { race: 0, background: 1, feat: 2, class: 3, subclass: 4 };

/** Every feature held, each class's at its own level. */
export function featuresOf(
  build: Build,
  s: Pick<
    Sheet,
    | "classEntries"
    | "subclass"
    | "oneSources"
    | "race"
    | "subrace"
    | "level"
    | "bg"
    | "featureOptions"
    | "classPicks"
    | "optFeatureCatalogue"
  >,
  feats: readonly HeldFeat[],
): Pick<Sheet, "features" | "optionalFeatures" | "backgroundFeature"> {
  const ofClasses = s.classEntries.flatMap(({ def, level }) => (def ? [classFeatures(def, level, s)] : []));
  const ofSubclasses = s.classEntries.flatMap(({ first, def, subclass, subSource, level }) =>
    subclassFeatures(first ? s.subclass : findSubclass(def, subclass, subSource, s.oneSources), level),
  );
  const ofBackground = backgroundFeature(s.bg);
  const features: SheetFeature[] = [
    ...ofClasses.flatMap(({ held }) => held),
    ...ofSubclasses,
    ...speciesFeatures(s),
    ...featFeatures(build, feats, s.bg),
    ...(ofBackground
      ? [{ ...ofBackground, level: 0, src: `${s.bg?.name} background`, kind: "background" as const }]
      : []),
    ...pickedFeatures(s),
  ];
  return {
    features: features.sort((a, b) => ORDER[a.kind] - ORDER[b.kind] || a.level - b.level),
    optionalFeatures: ofClasses.flatMap(({ optional }) => optional),
    backgroundFeature: ofBackground,
  };
}

// ---------------------------------------------------------------- what follows from them

/** The lowest natural d20 that crits, and the traits that change a roll. */
export function rollTraitsOf({ features }: Pick<Sheet, "features">): Pick<Sheet, "critMin" | "rollTraits"> {
  const named = (name: string) => features.filter((f) => nameKey(f.name) === name);
  const athlete = named("remarkable athlete");
  const one = ({ text }: SheetFeature) => /advantage on initiative/i.test(text); // the 2024 feature
  return {
    critMin: named("superior critical").length ? 18 : named("improved critical").length ? 19 : 20,
    rollTraits: {
      lucky: [...named("lucky"), ...named("luck")].some((f) => f.kind === "race"),
      reliable: named("reliable talent").length > 0,
      remarkable: athlete.some((f) => !one(f)),
      remarkableOne: athlete.some(one),
    },
  };
}

/**
 * 2014 Remarkable Athlete: half the proficiency bonus, rounded up, on physical checks that have none. Where Jack of All Trades
 * adds its own half, this adds nothing.
 */
export function remarkableAthlete(
  s: Pick<Sheet, "prof" | "skillMod" | "skillProf" | "init" | "jackOfAllTrades" | "joatChecks">,
): Pick<Sheet, "skillMod" | "init"> {
  const half = Math.ceil(s.prof / 2);
  const skillMod = { ...s.skillMod };
  for (const { id, abil } of SKILLS)
    if (["str", "dex", "con"].includes(abil) && !s.skillProf[id] && !s.jackOfAllTrades) skillMod[id] += half;
  return { skillMod, init: s.joatChecks ? s.init : s.init + half };
}

/** Limited uses: two classes that give the same pool give the larger one, never both. */
export function resourcesOf(s: Pick<Sheet, "classEntries" | "mods" | "features" | "prof" | "level">): SheetResource[] {
  const pools = new Map<string, SheetResource>();
  const ofSubclass = new Set(s.features.flatMap((f) => (f.kind === "subclass" ? nameKey(f.name) : [])));
  for (const { def, level } of s.classEntries)
    for (const pool of resources(def, level, s.mods, (name) => ofSubclass.has(nameKey(name)))) {
      if ((pools.get(pool.name)?.max ?? 0) >= pool.max) continue;
      pools.set(pool.name, { ...pool, cls: def?.name, clsLevel: level });
    }
  for (const feature of s.features) {
    if (feature.kind !== "race" || !feature.name || pools.has(feature.name)) continue;
    const limit = speciesResource(feature, s.prof, s.level);
    if (!limit?.open) continue;
    const words = feature.name.toLowerCase().match(/[a-z0-9]+/g) ?? [];
    const { max, rest } = limit;
    pools.set(feature.name, { key: `sp_${words.join("_")}`, name: feature.name, max, rest, species: true, feature });
  }
  return [...pools.values()];
}

/** The damage type of a dragon's ancestry, which the species' own table tells. */
const ancestryType = perRow((subrace: SubraceRow, race: RaceRow) =>
  ancestryDamageType(traitTexts(race).join("\n"), subrace.name),
);

const AFFINITY = "Elemental Affinity";

/** Damage that the species, the feats and the items in use let the character resist at all times. */
export function resistancesOf({
  char,
  race,
  subrace,
  features,
  classPicks = [],
}: Pick<Sheet, "char" | "race" | "subrace" | "features" | "classPicks">): Sheet["resistances"] {
  const ancestry = race && subrace ? ancestryType(subrace, race) : "";
  const from = new Map<Sheet["resistances"][number]["type"], string>();
  for (const { kind, name, text } of features)
    if (kind === "race" || kind === "feat")
      for (const type of resistanceTypes(text, ancestry)) if (!from.has(type)) from.set(type, name);
  for (const { name, group } of classPicks)
    if (group === AFFINITY) for (const type of damageTypesIn(name)) if (!from.has(type)) from.set(type, group);
  for (const e of char.inventory ?? [])
    for (const type of (itemInUse(e) && itemEffect(e).resists) || []) if (!from.has(type)) from.set(type, e.name);
  return [...from].map(([type, name]) => ({ type, from: name }));
}

/** What the first class says of its levels, and whether the picks belong to one printing. */
export function closingOf(
  { ed }: Build,
  { cls, race, bg }: Pick<Sheet, "cls" | "race" | "bg">,
): Pick<Sheet, "asiLevels" | "subclassLevel" | "ok" | "pickedEd" | "editionRef" | "crossEdition"> {
  const pickedEd = { race: race && editionOf(race), cls: cls && editionOf(cls), background: bg && editionOf(bg) };
  const editionRef = pickedEd.cls ?? ed;
  const picks = ["race", "cls", "background"] as const;
  return {
    asiLevels: asiLevels(cls),
    subclassLevel: subclassLevel(cls),
    ok: !!cls && !!race,
    pickedEd,
    editionRef,
    crossEdition: picks.filter((pick) => pickedEd[pick] && pickedEd[pick] !== editionRef),
  };
}

// ---------------------------------------------------------------- warnings

/** Says which picks no list holds. */
export function warnOfMissing({ ch, warn }: Build, { cls, race, bg }: Pick<Sheet, "cls" | "race" | "bg">): void {
  const missing = (kind: "class" | "race" | "background", name: string) =>
    warn(
      kind,
      `${kind} "${name}" is not in this device's data - if it came from a content pack, that pack is not installed`,
    );
  if (!cls && ch.cls) missing("class", ch.cls);
  else if (!cls) warn("class", "no class chosen", true);
  if (!race && ch.race) missing("race", ch.race);
  else if (!race) warn("race", "no race chosen", true);
  if (!bg && ch.background) missing("background", ch.background);
}

/** Says which spells take up room on the player's own list though they are always prepared. */
export function warnOfDoubleSpells(
  { ch, warn }: Build,
  { casting, subclass, cls }: Pick<Sheet, "casting" | "subclass" | "cls">,
): void {
  if (!casting?.granted.length) return;
  const { listKey, granted } = casting;
  const names = grantedOverlap(granted, ch.spells?.[listKey] ?? []);
  if (!names.length) return;
  const doubled = granted.filter((spell) => names.some((name) => nameKey(name) === nameKey(spell.name)));
  const by = grantSourceNames(doubled, subclass?.name ?? cls?.name ?? "your class");
  const [is, it] = names.length === 1 ? ["is", "it"] : ["are", "them"];
  warn(
    "class",
    `${andList(names)} ${is} ${listKey} and also always prepared by ${andList(by)} - swap ${it} for other spells on the Spells tab`,
  );
}
