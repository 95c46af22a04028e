// Fighting styles that classes, subclasses and feats owe. A style that the character holds is not offered again, except by
// the first class itself. What a style then does is in `effects.ts`.

import { editionOf, findEntry } from "../catalogue/data";
import type { ClassRow, Edition, FeatRow, FeatureRow } from "../catalogue/rows";
import { expertiseChoice } from "./expertise";
import {
  countedPicks,
  eachIdOnce,
  entryLevel,
  type GrantContext,
  type GrantReader,
  nameKey,
  type OwedChoice,
  storedPicks,
} from "./grants";
import { nameMap, perRow, STYLE_OPTION } from "./tables";
import type { FeatListEntry } from "./types";

/** A choice of style. Its pool is never empty. */
type StyleChoice = OwedChoice & { pool: string[] };

// ---------------------------------------------------------------- names and feats

/** What two spellings of one style have in common; empty for no name. */
export function styleKey(name: string | null | undefined): string {
  return nameKey(name)
    .replace(/^fighting style\s*:/, "")
    .replace(/\s+/g, " ")
    .trim();
}

const isStyleCategory = (feat: FeatRow | null) => Boolean(feat?.category?.startsWith("FS"));

/** Whether a feat is itself a fighting style. Playtest ones carry no category and are named "Fighting Style: Archery". */
export function isStyleFeat(feat: FeatRow): boolean {
  return isStyleCategory(feat) || /^fighting style\s*:/i.test(feat.name);
}

/** The one class whose feature such a feat asks for; empty when any will do. */
export function styleFeatClass(feat: FeatRow): "paladin" | "ranger" | "" {
  return feat.category === "FS:P" ? "paladin" : feat.category === "FS:R" ? "ranger" : "";
}

// ---------------------------------------------------------------- what a class offers

/** The class's own feature that gives a style: the earliest up to a class level, or at any level. */
function classStyleFeature(def: ClassRow, level = Number.POSITIVE_INFINITY): FeatureRow | null {
  const levelOf = (feature: FeatureRow) => feature.level ?? 1;
  const own = (def.features ?? []).filter(
    (feature) =>
      !feature.subclass_feature && nameKey(feature.name).startsWith("fighting style") && levelOf(feature) <= level,
  );
  return own.sort((a, b) => levelOf(a) - levelOf(b))[0] ?? null;
}

/** The styles whose rules a feature prints, each opening a paragraph of its own. */
const printedStyles = perRow(({ text }: FeatureRow): string[] => {
  const paragraphs = (text ?? "").split(/\n\s*\n/);
  return [...new Set(paragraphs.flatMap((paragraph) => STYLE_OPTION.exec(paragraph.trim())?.[1] ?? []))];
});

/** The styles that a class's feature lets choose from. The 2024 one prints none: there each style is a feat. */
function stylePool(ctx: GrantContext, def: ClassRow, feature: FeatureRow | null): string[] {
  if (!feature) return [];
  const printed = printedStyles(feature);
  if (printed.length) return printed;
  const ofClass = ["paladin", "ranger"].filter((name) => nameKey(def.name).includes(name));
  const feats = ctx.s.featCatalogue.filter(
    (feat) => !feat.ua && (feat.category === "FS" || ofClass.includes(styleFeatClass(feat))),
  );
  return [...new Set(feats.map((feat) => feat.name))];
}

/** What a style does: from the feature that prints it, or from its feat. */
function styleText(ctx: GrantContext, feature: FeatureRow | null, style: string): string {
  const printed = (feature?.text ?? "").split(/\n\s*\n/).find((paragraph) => paragraph.trim().startsWith(`${style}. `));
  if (printed) return printed.trim().slice(style.length + 2);
  return ctx.s.featCatalogue.find((feat) => feat.name === style && isStyleCategory(feat))?.text ?? "";
}

const styleTexts = (ctx: GrantContext, feature: FeatureRow | null, pool: readonly string[]) =>
  nameMap(pool.map((style) => [style, styleText(ctx, feature, style)]));

function classStyleChoice(ctx: GrantContext, def: ClassRow | null, level: number): StyleChoice | null {
  const feature = def && classStyleFeature(def, level);
  const pool = def ? stylePool(ctx, def, feature) : [];
  if (!def || !pool.length) return null;
  return {
    id: "class:fightingStyle:0",
    source: "class",
    sourceName: def.name,
    kind: "fightingStyle",
    count: 1,
    pool,
    details: styleTexts(ctx, feature, pool),
    label: `${def.name}: a fighting style of your choice`,
    poolNote: `The options this printing of ${def.name} lists, at level ${feature?.level ?? 1}.`,
    step: "class",
  };
}

const firstClassStyle = (ctx: GrantContext) => classStyleChoice(ctx, ctx.cls, entryLevel(ctx, 0));

/** The first class's style, then the expertise that its classes still owe. */
export const classFeatureChoices: GrantReader = (ctx) =>
  [firstClassStyle(ctx), expertiseChoice(ctx)].filter((choice) => choice !== null);

/** The style of each class entered later. */
export const multiclassFightingStyles: GrantReader = laterClassStyles;

function laterClassStyles(ctx: GrantContext): StyleChoice[] {
  const taken = new Set<string>();
  const take = ({ id, pool }: StyleChoice) => {
    for (const style of storedPicks(ctx.ch, id)) if (pool.includes(style)) taken.add(nameKey(style));
  };
  const first = firstClassStyle(ctx);
  if (first) take(first);
  return ctx.s.classEntries.flatMap(({ name, def }, i) => {
    const choice = i > 0 && nameKey(name) ? classStyleChoice(ctx, def, entryLevel(ctx, i)) : null;
    const pool = choice?.pool.filter((style) => !taken.has(nameKey(style))) ?? [];
    if (!choice || !pool.length) return [];
    const later: StyleChoice = {
      ...choice,
      id: `multiclass:${nameKey(name)}:fightingStyle:0`,
      pool,
      poolNote: `${choice.poolNote} A style you already have from another class is not offered again.`,
    };
    take(later);
    return [later];
  });
}

// ---------------------------------------------------------------- subclasses and feats

/** The style, or further style, that a subclass gives. */
export const subclassFightingStyles: GrantReader = (ctx) =>
  grantedStyles(ctx).filter((choice) => choice.source === "subclass");

/** The style that a feat takes from a class's list. */
export const featFightingStyles: GrantReader = (ctx) =>
  grantedStyles(ctx).filter((choice) => choice.source !== "subclass");

/**
 * What subclasses and feats give, without the styles that the character holds. Where two grants picked the same style it
 * belongs to the earlier one, and the other has to choose again.
 */
function grantedStyles(ctx: GrantContext): StyleChoice[] {
  const grants = [...subclassGrants(ctx), ...featGrants(ctx)];
  if (!grants.length) return [];
  const held = heldStyles(ctx);
  const free = grants.map((grant) => ({ ...grant, pool: grant.pool.filter((style) => !held.has(styleKey(style))) }));
  const owner = new Map<string, StyleChoice>();
  for (const grant of free) {
    const unclaimed = grant.pool.filter((style) => !owner.has(styleKey(style)));
    for (const style of countedPicks(ctx.ch, { ...grant, pool: unclaimed })) owner.set(styleKey(style), grant);
  }
  const isOpen = (style: string, grant: StyleChoice) => (owner.get(styleKey(style)) ?? grant) === grant;
  return free
    .map((grant) => ({ ...grant, pool: grant.pool.filter((style) => isOpen(style, grant)) }))
    .filter((grant) => grant.pool.length);
}

/** The keys of the styles that classes and Fighting Style feats give. */
function heldStyles(ctx: GrantContext): Set<string> {
  const classes = [firstClassStyle(ctx), ...laterClassStyles(ctx)].filter((choice) => choice !== null);
  const feats = ctx.featList.map((held) => featRow(ctx, held)).filter(isStyleCategory);
  const names = [...classes.flatMap((choice) => countedPicks(ctx.ch, choice)), ...feats.map((feat) => feat?.name)];
  return new Set(names.map(styleKey));
}

const featRow = ({ ch, s }: GrantContext, { name, ed }: FeatListEntry) =>
  findEntry(s.featCatalogue, name, ed, ch.edition || "classic");

function subclassGrants(ctx: GrantContext): StyleChoice[] {
  return ctx.s.classEntries.flatMap((entry, i) => {
    const def = i === 0 ? ctx.cls : entry.def;
    const subclass = i === 0 ? ctx.subclass : def?.subclasses?.findLast((row) => row.name === entry.subclass);
    if (!def || !subclass || !nameKey(def.name)) return [];
    const level = entryLevel(ctx, i);
    const own = classStyleFeature(def);
    return (subclass.features ?? [])
      .filter(
        (feature) => /^\s*(?:additional )?fighting style\s*$/i.test(feature.name) && (feature.level ?? 1) <= level,
      )
      .map((feature) => {
        const printed = printedStyles(feature);
        const pool = printed.length ? printed : stylePool(ctx, def, own);
        return { feature, pool, details: styleTexts(ctx, printed.length ? feature : own, pool) };
      })
      .filter(({ pool }) => pool.length)
      .map(({ feature, pool, details }, place) => ({
        id: `subclass:${nameKey(def.name)}:fightingStyle:${place}`,
        source: "subclass",
        sourceName: subclass.name,
        kind: "fightingStyle",
        count: 1,
        pool,
        details,
        label: `${subclass.name}: ${/^\s*additional\b/i.test(feature.name) ? "another" : "a"} fighting style of your choice`,
        poolNote: `${subclass.name}'s ${feature.name}, at ${def.name} level ${feature.level ?? 1}. A style you already have is not offered again.`,
        step: "class",
        origin: { texts: [feature.text ?? "", own?.text ?? ""], ed: editionOf(def) },
      }));
  });
}

const FEAT_STYLE = /\bfighting style option of your choice from the ([a-z]+) class\b/i;

function featGrants(ctx: GrantContext): StyleChoice[] {
  const owed = ctx.featList.flatMap((held): StyleChoice[] => {
    const { name } = held;
    const feat = featRow(ctx, held);
    const word = FEAT_STYLE.exec(feat?.text ?? "")?.[1];
    const def = word && styleClassRow(ctx, word, editionOf(feat));
    const own = def ? classStyleFeature(def) : null;
    const pool = def ? stylePool(ctx, def, own) : [];
    if (!def || !pool.length) return [];
    const source = def.source ? ` (${def.source})` : "";
    return [
      {
        id: `feat:${name}:fightingStyle:0`,
        source: `feat:${name}`,
        sourceName: name,
        kind: "fightingStyle",
        count: 1,
        pool,
        details: styleTexts(ctx, own, pool),
        label: `${name}: a fighting style of your choice`,
        poolNote: `The ${def.name}'s options${source}. If you already have a style, the one you choose must be different.`,
        step: "feats",
        origin: { texts: [own?.text ?? ""], ed: editionOf(def), label: `${name} feat` },
      },
    ];
  });
  return eachIdOnce(owed);
}

/** The class that a feat names: a released row before a playtest one, then one of the feat's printing, then a core book's. */
function styleClassRow(ctx: GrantContext, word: string, ed: Edition): ClassRow | null {
  const isNamed = (def: ClassRow | null) => nameKey(def?.name) === word.toLowerCase();
  const score = (def: ClassRow) =>
    (def.ua ? 0 : 4) + (editionOf(def) === ed ? 2 : 0) + (["PHB", "XPHB"].includes(def.source ?? "") ? 1 : 0);
  const rows = ctx.s.classCatalogue.filter(isNamed).sort((a, b) => score(b) - score(a));
  return rows[0] ?? ctx.s.classEntries.find(({ def }) => isNamed(def))?.def ?? null;
}
