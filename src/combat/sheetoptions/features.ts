// What a character's features let it do in a fight, and what they cost.

import type { AbilityKey, Edition } from "../../catalogue/rows";
import { asText } from "../../core/read";
import type { Sheet, SheetFeature, SheetResource } from "../../rules/types";
import { effectOf, effectsFor } from "../effects";
import { FEATURES, type FeatureHolder, featureRule, type ScriptKey, scriptKey } from "../features";
import { classifyFeature, hasFeature, listOf, type Option, type ResourceCost, signed, slug } from "../options";
import type { RangeSpec } from "../range";
import type { SheetContext } from "../sheetoptions";
import { addedStrike, divineSmite, eldritchSmite } from "./smites";
import { breathOptions, speciesOption } from "./species";

/** The options, and the standard actions that features allow as bonus actions. */
export function featureOptions(
  s: Sheet,
  weapons: readonly Option[],
  ctx: SheetContext,
): { options: Option[]; grants: string[] } {
  const grants: string[] = [];
  const traits = new Set<string>();
  const options = listOf(s.features).flatMap((feature) => {
    if (!feature?.name || typeof feature.name !== "string") return []; // a pack may hold anything there
    const key = slug(feature.name);
    // A lineage prints some traits of its species again.
    if (feature.kind === "race" && traits.has(key)) return [];
    if (feature.kind === "race") traits.add(key);
    const script = featureKey(feature);
    if (script) grants.push(...(FEATURES[script].grants ?? []));
    return featureOption({ s, feature, who: holderOf(s, feature, ctx), weapons, grants }, script);
  });
  return { options, grants };
}

/** One feature with all that its own rules may read. */
interface Reading {
  s: Sheet;
  feature: SheetFeature;
  who: FeatureHolder;
  weapons: readonly Option[];
  grants: string[]; // takes further standard actions
}

/** The Hunter has a feature that is called Multiattack, too: it is not that of a stat block. */
const featureKey = ({ name }: SheetFeature): ScriptKey | "" => {
  const key = scriptKey(name);
  return key === "multiattack" ? "" : key;
};

/** Who has a feature: a class or subclass at its own level, or the character itself. */
function holderOf(s: Sheet, { name, src, kind }: SheetFeature, ctx: SheetContext): FeatureHolder {
  const entry = listOf(s.classEntries).find((one) => [one.name, one.def?.name, one.subclass].includes(src));
  const ed: Edition | null | undefined = kind === "race" ? s.pickedEd?.race : entry?.def?.edition;
  return {
    level: entry?.level || s.level || 1,
    ed: ed ?? s.editionRef ?? "classic",
    mods: s.mods ?? {},
    die: featureRule(name)?.columns ? (ctx.featureDice?.(s, name) ?? "") : "",
  };
}

/** What tells when a feature is used. Of a choice between fighting styles only the one taken counts. */
function toldBy(s: Sheet, { name, text }: SheetFeature): string {
  if (!/fighting style$/i.test(name.trim())) return text ?? "";
  const taken = listOf(s.fightingStyles).map((style) => `${style.name}.`.toLowerCase());
  return (text ?? "")
    .split(/\n+/)
    .filter((paragraph) => taken.some((style) => paragraph.trim().toLowerCase().startsWith(style)))
    .join("\n");
}

function featureOption(reading: Reading, key: ScriptKey | ""): Option[] {
  const { s, feature, who } = reading;
  const rule = featureRule(feature.name);
  const opt: Option = {
    id: `f:${slug(feature.name)}`,
    name: feature.name,
    slot: rule?.slot ?? classifyFeature(toldBy(s, feature)),
    kind: rule?.kind ?? "effect",
    range: { ...(rule?.range ?? { self: true }) },
    dmg: [],
    text: asText(feature.text),
    src: feature.src || "",
  };
  const pool =
    opt.slot === "passive" ? undefined : listOf(s.resources).find((r) => r.pool && sameSlug(r.name, feature.name));
  if (pool) {
    const { key: res, max, name } = pool;
    opt.cost = { res, n: 1, max, name };
    Object.assign(opt, {
      kind: "heal",
      range: { reach: 5 },
      targets: 1,
      poolRes: { res, max, name },
    } satisfies Partial<Option>);
  } else {
    const cost = costOf(s, feature, rule?.res ?? []);
    if (cost) opt.cost = cost;
    // What spends another feature's uses is chosen, though its text names no part of the turn.
    if (cost && opt.slot === "passive" && !sameSlug(cost.name, feature.name)) opt.slot = "free";
  }
  if (rule?.targets) opt.targets = rule.targets;
  if (rule?.heals) opt.dmg = [{ dice: rule.heals(who), type: "healing" }];
  const tempHp = rule?.shields?.(who);
  if (tempHp) opt.tempHp = tempHp;
  if (rule?.lessens) opt.lessens = rule.lessens(who);
  if (rule?.against && !hasFeature(s, "Deflect Energy")) opt.against = rule.against;
  if (key) opt.scripted = key;
  const own = PARTICULARS.get(key || slug(feature.name));
  if (own) return own(opt, reading);
  return [feature.kind === "race" ? speciesOption(opt) : opt];
}

// ---------------------------------------------------------------- costs

const sameSlug = (a: string, b: string) => slug(a) === slug(b);

const resourceCost = (r: SheetResource | undefined, n = 1): ResourceCost | null =>
  r && !r.pool ? { res: r.key, n, max: r.max, name: r.name } : null;

/** What using a feature spends: the first of these resources, uses of its own, or what its text says. */
function costOf(s: Sheet, feature: SheetFeature, keys: readonly string[]): ResourceCost | null {
  const resources = listOf(s.resources);
  const byKey = keys.map((key) => resources.find((r) => r.key === key)).find(Boolean);
  if (byKey) return resourceCost(byKey);
  const own = resources.find((r) => sameSlug(r.name, feature.name));
  if (own || slug(feature.name) === "channel-divinity") return resourceCost(own);
  if (/^channel divinity:/i.test(feature.name))
    return resourceCost(resources.find((r) => r.key === "channel_divinity"));
  return spentBy(resources, `${feature.name} ${feature.text ?? ""}`.replace(/\s+/g, " "));
}

const NUMBERS = new Map([
  ["a", 1],
  ["one", 1],
  ["two", 2],
]);

/** "expend a use of your Channel Divinity", "For 3 ki points", "you spend 5 sorcery points". */
const SPENDS =
  /\b(?:(?:expends?|spends?) (a|one|two|\d+) uses? of (?:your |this class['’]?s )?|(?:expends?|spends?|for) (one|\d+) (?=(?:ki|focus|sorcery) points?\b))([a-z][a-z' ]*)/gi;

/** The words before a price that only some further effect has: "You can also spend 8 ki points to…". */
const BESIDES = /\b(?:also|then|if you|if this|regains?)\b/i;

/** What a text says that using its feature spends. */
function spentBy(resources: readonly SheetResource[], text: string): ResourceCost | null {
  for (const found of text.matchAll(SPENDS)) {
    const [, uses, points, what = ""] = found;
    const before = text.slice(text.lastIndexOf(".", found.index) + 1, found.index);
    const words = what.toLowerCase();
    const r = resources.find(({ name }) => words.startsWith(name.toLowerCase().replace(/ points$/, "")));
    if (r && !BESIDES.test(before)) return resourceCost(r, NUMBERS.get((uses ?? points)!) ?? Number(uses ?? points));
  }
  return null;
}

// ---------------------------------------------------------------- features with rules of their own

/** Levels in a class; the character's own where it holds none. */
function classLevel(s: Sheet, name: string): number {
  return s.classEntries?.find((entry) => entry.name === name || entry.def?.name === name)?.level || s.level || 1;
}

function clericDc(s: Sheet): number {
  const own = s.casting?.perClass?.find((entry) => entry.name === "Cleric")?.dc;
  return own ?? s.casting?.dc ?? 8 + (s.prof ?? 2) + (s.mods?.wis ?? 0);
}

/** What some features make of their option, by the key of their script or the slug of their name. */
const PARTICULARS = new Map<string, (opt: Option, reading: Reading) => Option[]>([
  [
    "flurry",
    (opt, { s, weapons }) => [{ ...strikes(opt, fist(weapons)), targets: hasFeature(s, "heightened focus") ? 3 : 2 }],
  ],
  ["martial-arts", (opt, { weapons }) => [{ ...strikes(opt, fist(weapons)), targets: 1 }]],
  ["frenzy", (opt, reading) => frenzy(opt, reading)],
  // Whoever is inspired shows the die until the DM takes it off.
  [
    "bardic-inspiration",
    (opt, { who }) => {
      const die = [5, 10, 15].reduce((faces, from) => faces + (who.level >= from ? 2 : 0), 6);
      return [{ ...opt, mark: `Bardic Inspiration d${die}` }];
    },
  ],
  ["rage", (opt) => [{ ...opt, mark: "Rage" }]],
  ["reckless-attack", (opt) => [{ ...opt, mark: "Reckless" }]],
  // 2014: what it costs depends on the spell.
  [
    "twinned-spell",
    ({ scripted, ...opt }, { s, who }) => {
      const points = resourceCost(listOf(s.resources).find(({ key }) => key === "sorcery_points"));
      if (who.ed === "one" || !points) return [opt];
      return [{ ...opt, ...(scripted && { scripted }), twinFor: points }];
    },
  ],
  [
    "lifedrinker",
    (opt, reading) => [reading.who.ed === "one" ? addedStrike(opt, reading, "necrotic", "psychic", "radiant") : opt],
  ],
  ["eldritch-smite", (opt, { s }) => [eldritchSmite(s, opt)]],
  ["innate-sorcery", (opt) => [{ ...opt, mark: "Innate Sorcery" }]],
  ["steady-aim", (opt) => [{ ...opt, mark: "Steady Aim" }]],
  ["patient-defense", (opt, reading) => monkMoves(opt, reading, ["disengage"], ["dodge"])],
  ["step-of-the-wind", (opt, reading) => monkMoves(opt, reading, ["dash"], ["disengage", "dash"])],
  ["divine-spark", (opt, { s }) => divineSpark(s, opt)],
  ["turn-undead", (opt, { s, who }) => [{ ...opt, ...turnUndead(s, who) }]],
  [
    "preserve-life",
    (opt, { s }) => [
      {
        ...opt,
        kind: "heal",
        range: { normal: 30, long: 30 },
        targets: 8,
        pool: 5 * classLevel(s, "Cleric"),
      },
    ],
  ],
  ["divine-smite", (opt, { s }) => [divineSmite(s, opt)]],
  [
    "divine-strike",
    (opt, reading) => [addedStrike(opt, reading, "radiant", ...(reading.who.ed === "one" ? ["necrotic"] : []))],
  ],
  ["primal-strike", (opt, reading) => [addedStrike(opt, reading, "cold", "fire", "lightning", "thunder")]],
  ["brutal-strike", (opt, reading) => [addedStrike(opt, reading)]],
  // One of the hunter's choices; what another one does stands with the feature itself.
  [
    "hunters-prey",
    (opt, reading) => [
      opt,
      { ...addedStrike(opt, reading), id: `${opt.id}:colossus-slayer`, name: `${opt.name} (Colossus Slayer)` },
    ],
  ],
  [
    "stunning-strike",
    (opt, reading) => [
      { ...forced(opt, reading, "con", "wis", { reach: 5 }), ...(reading.who.ed === "one" && { once: true as const }) },
    ],
  ],
  [
    "abjure-foes",
    (opt, reading) => [forced(opt, reading, "wis", "cha", { normal: 60, long: 60 }, reading.who.mods.cha)],
  ],
  // In 2024 it takes hold of those around its user whom that one chooses: the DM asks them.
  [
    "intimidating-presence",
    (opt, reading) => [reading.who.ed === "one" ? opt : forced(opt, reading, "wis", "cha", { normal: 30, long: 30 })],
  ],
  ["breath-weapon", (opt, { s, who }) => breathOptions(s, opt, who)],
]);

const fist = (weapons: readonly Option[]) => weapons.find((one) => one.id === "w:unarmed");

/** A feature that lets its user strike with this weapon. */
function strikes(opt: Option, weapon: Option | undefined): Option {
  if (!weapon) return opt;
  const { hit, critMin, ability, dmg, range, riders, magic, types } = structuredClone(weapon);
  return {
    ...opt,
    kind: "attack",
    dmg,
    range,
    ...(hit !== undefined && { hit }),
    ...(magic !== undefined && { magic }),
    ...(types && { types }),
    ...(critMin && { critMin }),
    ...(ability && { ability }),
    ...(riders && { riders }),
  };
}

/** 2014: one more blow with a melee weapon on each turn of a rage. In 2024 the turn's first hit deals more. */
function frenzy(opt: Option, reading: Reading): Option[] {
  if (reading.who.ed === "one") return [addedStrike(opt, reading)];
  const held = reading.weapons.filter(({ id, slot, range }) => slot === "action" && range?.reach && id !== "w:unarmed");
  if (!held.length) return [opt];
  return held.map((weapon) => ({
    ...strikes(opt, weapon),
    id: `${opt.id}:${weapon.id}`,
    name: `${opt.name} (${weapon.name})`,
    targets: 1,
  }));
}

/**
 * A monk's bonus actions. In 2024 one standard action is free, and the point buys both; the 2014 point buys one of those that
 * the feature names.
 */
function monkMoves(
  opt: Option,
  { who, grants }: Reading,
  free: readonly string[],
  bought: readonly NonNullable<Option["std"]>[],
): Option[] {
  if (who.ed === "one") {
    grants.push(...free);
    return [opt];
  }
  const { scripted: _, ...plain } = opt;
  return bought.map((std): Option => {
    const kind = std === "dash" ? "move" : "standard";
    if (bought.length === 1) return { ...plain, kind, std };
    return {
      ...plain,
      id: `${opt.id}:${std}`,
      name: `${opt.name} (${std[0]!.toUpperCase()}${std.slice(1)})`,
      kind,
      std,
    };
  });
}

/** A feature against which the creatures picked save. `by` is the ability that its DC goes by. */
function forced(
  opt: Option,
  { s }: Reading,
  ability: AbilityKey,
  by: AbilityKey,
  range: RangeSpec,
  targets = 1,
): Option {
  const dc = 8 + (s.prof ?? 2) + (s.mods?.[by] ?? 0);
  const made: Option = { ...opt, kind: "save", ability, dc, halfOnSave: false, range, targets: Math.max(1, targets) };
  return { ...made, ...effectsFor(made) };
}

function turnUndead(s: Sheet, { ed }: FeatureHolder): Partial<Option> {
  const sears = hasFeature(s, "sear undead");
  return {
    kind: "save",
    ability: "wis",
    dc: clericDc(s),
    halfOnSave: false,
    range: { self: true, area: { shape: "radius", ft: 30 } },
    onlyType: "undead",
    ...(ed === "one" && { chooses: "foes" as const }),
    onFail: effectOf({ conds: ["frightened", "incapacitated"], rounds: 10 }),
    dmg: sears ? [{ dice: `${Math.max(1, s.mods?.wis ?? 0)}d8`, type: "radiant" }] : [],
  };
}

/** Divine Spark heals or harms, as its user picks: three options for the one feature. */
function divineSpark(s: Sheet, feature: Option): Option[] {
  const level = classLevel(s, "Cleric");
  const dice = `${1 + [7, 13, 18].filter((from) => level >= from).length}d8${signed(s.mods?.wis ?? 0)}`;
  const spark = (word: "heal" | "radiant" | "necrotic"): Option => ({
    ...feature,
    id: `f:divine-spark:${word}`,
    name: `Divine Spark (${word})`,
    slot: "action",
    kind: word === "heal" ? "heal" : "save",
    range: { normal: 30, long: 30 },
    dmg: [{ dice, type: word === "heal" ? "healing" : word }],
    targets: 1,
    ...(feature.cost && { cost: { ...feature.cost } }),
    ...(word !== "heal" && { ability: "con", dc: clericDc(s), halfOnSave: true }),
  });
  return [spark("heal"), spark("radiant"), spark("necrotic")];
}
