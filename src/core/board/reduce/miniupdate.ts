// What "mini:update" does to a token: whatever field is present replaces what the token has.
import { isCssColor, isNumber, number, trimmed, whole } from "../../read";
import {
  cleanConcOn,
  cleanMiniNote,
  isFootprint,
  readSneakAt,
  readTag,
  sanitizeConds,
  sanitizeDs,
  sanitizeMarkBy,
  sanitizeMarks,
  sanitizeSpent,
  sanitizeUses,
} from "../minis";
import type { Mini } from "../types";

/** A field that a token may lack. */
type Optional = { [K in keyof Mini]-?: undefined extends Mini[K] ? K : never }[keyof Mini];

const FLAGS = ["defeated", "ko", "hidden", "nameShown", "conc", "react"] as const;

/** Changes a token in place; false when the message holds nothing for it. */
export function updateMini(mini: Mini, m: Readonly<Record<string, unknown>>): boolean {
  let changed = false;
  const put = <K extends Optional>(key: K, value: Mini[K] | null | "" | 0) => {
    if (value) mini[key] = value;
    else delete mini[key];
    changed = true;
  };

  if (isFootprint(m.cells)) {
    if (m.cells !== mini.cells) {
      mini.cells = m.cells;
      changed = true;
    }
    // Another size stands on other squares, so the new centre comes with it.
    if (isNumber(m.gx) && isNumber(m.gy)) {
      moveTo(mini, m);
      changed = true;
    }
  }

  const name = trimmed(m.name, 40);
  if (name) {
    mini.name = name;
    changed = true;
  }
  if (isCssColor(m.color)) {
    mini.color = m.color;
    changed = true;
  }
  const tag = readTag(m.tag);
  if (tag && tag !== mini.tag) put("tag", tag);
  for (const flag of FLAGS) if (typeof m[flag] === "boolean") put(flag, m[flag] || null);

  if (isNumber(m.maxHp)) put("maxHp", whole(m.maxHp, 1, 999, 1));
  if (isNumber(m.hp)) {
    mini.hp = whole(m.hp, 0, 999, 0);
    changed = true;
  }
  if (mini.hp !== undefined && mini.maxHp !== undefined) mini.hp = Math.min(mini.hp, mini.maxHp);
  if (isNumber(m.temp)) put("temp", whole(m.temp, 0, 999, 0));
  if (isNumber(m.exh)) put("exh", whole(m.exh, 0, 6, 0));

  // Records are cleared by null, lists by an empty one, texts by "".
  if (typeof m.uses === "object") put("uses", sanitizeUses(m.uses));
  if (typeof m.ds === "object") put("ds", sanitizeDs(m.ds));
  if (Array.isArray(m.conds)) put("conds", sanitizeConds(m.conds));
  if (Array.isArray(m.spent)) put("spent", sanitizeSpent(m.spent));
  if (Array.isArray(m.marks)) put("marks", sanitizeMarks(m.marks));
  if (typeof m.markBy === "object") put("markBy", sanitizeMarkBy(m.markBy, mini.marks));
  else if (mini.markBy) {
    // A mark taken off takes its caster with it. That alone is no change: the mark was one.
    const setters = sanitizeMarkBy(mini.markBy, mini.marks);
    if (setters) mini.markBy = setters;
    else delete mini.markBy;
  }
  if (typeof m.note === "string") put("note", cleanMiniNote(m.note));
  if (typeof m.sneakAt === "string") put("sneakAt", readSneakAt(m.sneakAt) ?? null);
  if (m.conc === false) delete mini.concOn;
  if (typeof m.concOn === "string") put("concOn", cleanConcOn(m.concOn));
  return changed;
}

/** Moves a thing on the board. A coordinate that is no number stays. */
export function moveTo(thing: { gx: number; gy: number }, m: Readonly<Record<string, unknown>>): void {
  thing.gx = number(m.gx, -1000, 1000, thing.gx);
  thing.gy = number(m.gy, -1000, 1000, thing.gy);
}
