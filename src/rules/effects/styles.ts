// Fighting styles: which the character holds, their rules in the printing that granted them, and what they add to an attack.

import { editionOf, findEntry } from "../../catalogue/data";
import type { ClassRow, Edition, FeatRow } from "../../catalogue/rows";
import type { WeaponRow } from "../../character/types";
import { styleKey } from "../styles";
import { nameMap, own, perRow, STYLE_EFFECT, STYLE_FEATURE_NAME, STYLE_OPTION } from "../tables";
import type { FeatListEntry, RulesRefs, Sheet, StyleEntry } from "../types";

/** The rules of one style within a text that lists several; empty when it is not there. */
export function styleTextFromText(text: string | null | undefined, name: string): string {
  const wanted = styleKey(name);
  const rules: string[] = [];
  let reading = false;
  for (const paragraph of (text ?? "").split(/\r?\n\s*\n/).map((part) => part.trim())) {
    const heading = STYLE_OPTION.exec(paragraph);
    if (heading) reading = styleKey(heading[1]) === wanted;
    const body = heading ? paragraph.slice(heading[0].length).trim() : paragraph;
    if (reading && body) rules.push(body);
  }
  return rules.join("\n\n");
}

/** The text of the class's own Fighting Style feature. */
const styleFeatureText = perRow((classRow: ClassRow): string => {
  const own = (classRow.features ?? []).filter((f) => !f.subclass_feature && /^\s*fighting style/i.test(f.name));
  return own.sort((a, b) => (a.level ?? 1) - (b.level ?? 1))[0]?.text ?? "";
});

/** The rules of one style within the class's own feature; empty when it is not there. */
export function styleTextFromFeature(classRow: ClassRow | null | undefined, name: string): string {
  return classRow ? styleTextFromText(styleFeatureText(classRow), name) : "";
}

const isStyleCategory = (feat: FeatRow | null): boolean => !!feat?.category?.startsWith("FS");

/** The feat that is this style, of the printing preferred where there are several; or null. */
export function styleFeat(catalogue: readonly FeatRow[], name: string, preferEd: Edition): FeatRow | null {
  const wanted = styleKey(name);
  const score = (feat: FeatRow) => (feat.ua ? 0 : 2) + (editionOf(feat) === preferEd ? 1 : 0);
  let best: FeatRow | null = null;
  for (const feat of catalogue)
    if (isStyleCategory(feat) && styleKey(feat.name) === wanted && (!best || score(feat) > score(best))) best = feat;
  return best;
}

/** Every style held, each once, with the rules of the printing that granted it. */
export function fightingStylesOf(
  s: Pick<Sheet, "pendingChoices" | "classEntries" | "featCatalogue">,
  refs: Pick<RulesRefs, "feats">,
  featList: readonly FeatListEntry[],
  ed: Edition,
): StyleEntry[] {
  const styles = new Map<string, StyleEntry>();
  const add = (styleName: string, from: string, text: () => string, label?: string) => {
    const name = styleName.trim();
    const key = styleKey(name);
    const held = styles.get(key);
    if (held) {
      if (from !== held.from && !held.alsoFrom.includes(from)) held.alsoFrom.push(from);
    } else if (key) {
      const effect = own(STYLE_EFFECT, key) ?? null;
      styles.set(key, { name, key, from, alsoFrom: [], text: text(), effect, ...(label && { label }) });
    }
  };

  for (const { kind, chosen, origin, sourceName } of s.pendingChoices) {
    if (kind !== "fightingStyle") continue;
    const classRow = s.classEntries.find(({ def }) => def?.name === sourceName)?.def ?? null;
    const printed = (name: string): string =>
      origin
        ? (origin.texts.map((text) => styleTextFromText(text, name)).find(Boolean) ?? "")
        : styleTextFromFeature(classRow, name);
    const ofFeat = (name: string): string => {
      const preferred = origin?.ed ?? (classRow ? editionOf(classRow) : ed);
      return styleFeat(s.featCatalogue ?? refs.feats, name, preferred)?.text ?? "";
    };
    for (const name of chosen) add(name, sourceName || "class", () => printed(name) || ofFeat(name), origin?.label);
  }
  for (const entry of featList) {
    const feat = findEntry(refs.feats, entry.name, entry.ed, ed);
    if (feat && isStyleCategory(feat)) add(feat.name, "feat", () => feat.text ?? "");
  }
  return [...styles.values()];
}

/** Which classes, in lower case, give the character a Fighting Style feature; feats do not count. */
export function styleFeatureOf(s: Pick<Sheet, "features" | "classEntries">): Sheet["styleFeature"] {
  const granting = s.features.filter(
    (f) => (f.kind === "class" || f.kind === "subclass") && STYLE_FEATURE_NAME.test(f.name),
  );
  const key = (name: string) => name.trim().toLowerCase();
  const ownerOf = (subclass: string): string =>
    s.classEntries.findLast(({ def }) => def?.subclasses?.some((sub) => key(sub.name) === key(subclass)))?.def?.name ??
    subclass;
  const classes = nameMap(granting.map((f) => [key(f.kind === "class" ? f.src : ownerOf(f.src)), 1] as const));
  return { any: granting.length > 0, classes };
}

// ---------------------------------------------------------------- attacks

/** What the styles add to one attack row. */
export interface StyleBonus {
  atk: number; // to hit
  dmg: number;
  thrownOnly: number; // part of `dmg` that counts only when a melee weapon is thrown
  meleeOnly: number; // part of `dmg` that does not count when it is thrown
  parts: StylePart[]; // one for each style that concerns the row
}

export interface StylePart {
  style: string;
  applied: boolean;
  text: string; // what it adds, or why it does not
  thrownOnly?: boolean;
  meleeOnly?: boolean;
}

const has = (w: WeaponRow, property: string): boolean =>
  (w.props ?? []).some((word) => String(word).toLowerCase() === property);

/** The bonus for a row; nothing for an unarmed strike. */
export function styleAttackBonus(
  s: Pick<Sheet, "fightingStyles" | "char">,
  w: WeaponRow | null | undefined,
): StyleBonus {
  const bonus: StyleBonus = { atk: 0, dmg: 0, thrownOnly: 0, meleeOnly: 0, parts: [] };
  if (!w || w.unarmed) return bonus;
  const thrown = has(w, "thrown");

  for (const { name: style, effect } of s.fightingStyles ?? []) {
    const word = style.toLowerCase();
    if (effect === "ranged-atk" && w.ranged) {
      bonus.atk += 2;
      bonus.parts.push({ style, applied: true, text: `${word} +2 to hit` });
    } else if (effect === "dueling" && !w.ranged && !has(w, "two-handed")) {
      const why = noDuel(s.char, w);
      if (why) {
        bonus.parts.push({ style, applied: false, text: `${word} not added: ${why}` });
        continue;
      }
      bonus.dmg += 2;
      if (thrown) bonus.meleeOnly += 2; // a thrown weapon makes a ranged attack
      const text = `${word} +2 damage${thrown ? " in melee, not when thrown" : ""}`;
      bonus.parts.push({ style, applied: true, text, meleeOnly: thrown });
    } else if (effect === "thrown-dmg" && thrown) {
      bonus.dmg += 2;
      if (!w.ranged) bonus.thrownOnly += 2;
      const text = `${word} +2 damage${w.ranged ? "" : " when thrown"}`;
      bonus.parts.push({ style, applied: true, text, thrownOnly: !w.ranged });
    }
  }
  return bonus;
}

/**
 * Why a one-handed weapon does not duel; empty when it does. The rows are weapons carried and ready, not those in hand:
 * only a shield tells that the other hand holds no second one.
 */
function noDuel(ch: Sheet["char"], w: WeaponRow): string {
  if (has(w, "versatile") && w.dmg2 && w.grip2 && !ch.shield) return "held in two hands";
  const other = ch.shield ? null : ch.weapons?.find((row) => row !== w && !row.unarmed && !has(row, "two-handed"));
  return other ? `${other.name} is also listed and no shield is worn` : "";
}
