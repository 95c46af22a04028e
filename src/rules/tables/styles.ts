// Fighting styles, and how the books print them and other features.
import type { NameMap, StyleEffect, StyleEntry } from "../types";
import { nameMap } from "./namemap";

/** What a style changes, by its key; other styles are only read. */
export const STYLE_EFFECT: NameMap<StyleEffect> = nameMap([
  ["defense", "ac"],
  ["archery", "ranged-atk"],
  ["dueling", "dueling"],
  ["thrown weapon fighting", "thrown-dmg"],
]);

/** Matches the paragraph that opens a style's rules inside a feature text; group 1 is the style's name. */
export const STYLE_OPTION = /^([A-Z][A-Za-z'’-]+(?: [A-Z][A-Za-z'’-]+){0,3})\.\s/;

/** Matches the name of a feature that grants a fighting style. */
export const STYLE_FEATURE_NAME = /^\s*(?:additional\s+)?fighting style\b/i;

/** Who granted a style, as a player reads it; "" for no style. */
export function styleSourceLabel(st: Pick<StyleEntry, "from" | "label"> | null): string {
  if (!st) return "";
  if (st.label) return st.label;
  return st.from === "feat" ? "Fighting Style feat" : `${st.from} fighting style`;
}

const FEATURE_META = /^[ \t]*\d+(?:st|nd|rd|th)-level[^\r\n]*?\bfeature\b[^\r\n]*(?=[\r\n])/i;

/** Parts the line that says where a feature comes from (`meta`, "" for none) from its rules. */
export function splitFeatureText(text: string | null | undefined): { meta: string; body: string } {
  const all = text ?? "";
  const meta = FEATURE_META.exec(all)?.[0] ?? "";
  return { meta: meta.trim(), body: all.slice(meta.length).trim() };
}
