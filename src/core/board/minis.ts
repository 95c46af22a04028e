// Tokens: what a token may carry, read from anything. Null means that nothing usable is left.
import { DEFAULT_MINI_PIGMENT } from "../palette/ground";
import {
  condId,
  count,
  dictionary,
  flag,
  isCssColor,
  isNumber,
  number,
  oneOf,
  ownerTag,
  present,
  record,
  recordId,
  text,
  trimmed,
  whole,
} from "../read";
import { ABILS, CONDS } from "./limits";
import type { ConditionEntry, DeathSaves, Footprint, Mini, MiniUses } from "./types";

const IMG_MAX = 16_000;
const IMG = /^(?:data:image\/(?:jpeg|png|webp);base64,[A-Za-z\d+/=]+|tokens\/[\da-f]{1,64}\.(?:jpg|png|webp))$/;

/** A clean token; null without a name, a base of 1 to 4 squares or a position. */
export function sanitizeMini(raw: unknown): Mini | null {
  const r = record(raw);
  const name = trimmed(r.name, 40);
  if (!name || !isFootprint(r.cells) || !isNumber(r.gx) || !isNumber(r.gy)) return null;
  const maxHp = whole(r.maxHp, 1, 999, undefined);
  const marks = sanitizeMarks(r.marks) ?? undefined;
  return present<Mini>({
    id: recordId(r.id),
    name,
    cells: r.cells,
    color: isCssColor(r.color) ? r.color : DEFAULT_MINI_PIGMENT,
    gx: number(r.gx, -1000, 1000, 0),
    gy: number(r.gy, -1000, 1000, 0),
    monster: text(r.monster, 80) || undefined,
    owner: ownerTag(r.owner) || undefined,
    maxHp,
    hp: whole(r.hp, 0, maxHp ?? 999, undefined),
    temp: count(r.temp, 999),
    conds: sanitizeConds(r.conds) ?? undefined,
    conc: flag(r.conc),
    spent: sanitizeSpent(r.spent) ?? undefined,
    hidden: flag(r.hidden),
    defeated: flag(r.defeated),
    ko: flag(r.ko),
    nameShown: flag(r.nameShown),
    tag: readTag(r.tag),
    uses: sanitizeUses(r.uses) ?? undefined,
    ds: sanitizeDs(r.ds) ?? undefined,
    note: cleanMiniNote(r.note) || undefined,
    react: flag(r.react),
    exh: count(r.exh, 6),
    marks,
    sneakAt: readSneakAt(r.sneakAt),
    markBy: sanitizeMarkBy(r.markBy, marks) ?? undefined,
    concOn: cleanConcOn(r.concOn) || undefined,
    img: typeof r.img === "string" && r.img.length <= IMG_MAX && IMG.test(r.img) ? r.img : undefined,
  });
}

/** The squares a side that a creature of this size takes up, from the word or its first letter. */
export function miniCells(size: string | null | undefined): Footprint {
  const cells = new Map<string, Footprint>([
    ["G", 4],
    ["H", 3],
    ["L", 2],
  ]);
  return cells.get((size ?? "").trim().charAt(0).toUpperCase()) ?? 1;
}

/** Whether a token's base can have this side. */
export function isFootprint(value: unknown): value is Footprint {
  return value === 1 || value === 2 || value === 3 || value === 4;
}

/** The number by which the players know a creature; nothing outside 1 to 99. */
export function readTag(value: unknown): number | undefined {
  return isNumber(value) && value >= 1 && value <= 99 ? Math.round(value) : undefined;
}

/** The turn of a Sneak Attack; nothing for another text. */
export function readSneakAt(value: unknown): string | undefined {
  return typeof value === "string" && /^\d{1,3}:\d{1,3}$/.test(value) ? value : undefined;
}

/** Conditions, one entry each; an entry may also be a bare condition id. */
export function sanitizeConds(raw: unknown): ConditionEntry[] | null {
  const conds = new Map<string, ConditionEntry>();
  for (const entry of Array.isArray(raw) ? raw : []) {
    const id = oneOf(CONDS, condId(entry));
    if (id && !conds.has(id)) conds.set(id, readCondition(id, record(entry)));
  }
  return conds.size ? [...conds.values()] : null;
}

function readCondition(id: ConditionEntry["id"], r: Readonly<Record<string, unknown>>): ConditionEntry {
  const save = record(r.save);
  const abil = oneOf(ABILS, save.abil);
  const then = record(r.then);
  const next = oneOf(CONDS, then.id);
  return present<ConditionEntry>({
    id,
    rounds: count(r.rounds, 99) ?? null,
    save: abil && isNumber(save.dc) ? { abil, dc: whole(save.dc, 1, 30, 1) } : null,
    note: trimmed(r.note, 80) || undefined,
    by: text(r.by, 80) || undefined,
    esc: whole(r.esc, 1, 30, undefined),
    // biome-ignore lint/suspicious/noThenProperty: the name that stored boards and messages have; no promise holds a condition
    then: next && next !== id ? { id: next, rounds: count(then.rounds, 99) ?? null } : undefined,
    magic: r.magic === true || undefined,
    // A cut id would name another caster.
    cby: typeof r.cby === "string" && r.cby && r.cby.length <= 80 ? r.cby : undefined,
  });
}

/** What a creature has used up. */
export function sanitizeUses(raw: unknown): MiniUses | null {
  const r = record(raw);
  const cast: [string, number][] = [];
  for (const [spell, times] of Object.entries(record(r.day)).slice(0, 30)) {
    const n = count(times, 9);
    if (n && spell.length <= 80) cast.push([spell, n]);
  }
  const uses = present<MiniUses>({
    la: whole(r.la, 0, 9, undefined),
    lr: whole(r.lr, 0, 9, undefined),
    day: cast.length ? dictionary(cast) : undefined,
  });
  return Object.keys(uses).length ? uses : null;
}

/** Death saves; null when there are none. */
export function sanitizeDs(raw: unknown): DeathSaves | null {
  const r = record(raw);
  const saves = { s: whole(r.s, 0, 3, 0), f: whole(r.f, 0, 3, 0) };
  return saves.s || saves.f ? saves : null;
}

/** Effect markers, none twice in any letter case. */
export function sanitizeMarks(raw: unknown): string[] | null {
  const marks = new Map<string, string>();
  for (const entry of Array.isArray(raw) ? raw : []) {
    if (marks.size >= 8) break;
    const mark = shortLine(entry, 24);
    if (mark && !marks.has(mark.toLowerCase())) marks.set(mark.toLowerCase(), mark);
  }
  return marks.size ? [...marks.values()] : null;
}

/** Who set which mark, for marks that the token carries. */
export function sanitizeMarkBy(
  raw: unknown,
  marks: readonly string[] | null | undefined,
): Record<string, string> | null {
  const setters = new Map<string, string>();
  for (const [key, by] of Object.entries(record(raw))) {
    const mark = marks?.find((own) => own.toLowerCase() === key.toLowerCase());
    if (mark && typeof by === "string" && by && by.length <= 80 && setters.size < 8) setters.set(mark, by);
  }
  return setters.size ? dictionary(setters) : null;
}

/** Abilities that wait for their recharge. */
export function sanitizeSpent(raw: unknown): string[] | null {
  const spent = new Set<string>();
  for (const entry of Array.isArray(raw) ? raw : []) {
    if (spent.size < 12 && typeof entry === "string" && /^[^|]{1,60}\|[1-6]$/.test(entry)) spent.add(entry);
  }
  return spent.size ? [...spent] : null;
}

/** A token's note without control characters; "" when nothing is left. */
export function cleanMiniNote(raw: unknown): string {
  return trimmed(
    without(raw, (char) => char < " " && char !== "\t" && char !== "\n"),
    200,
  );
}

/** The name of the spell that a creature concentrates on; "" when nothing is left. */
export function cleanConcOn(raw: unknown): string {
  return shortLine(raw, 40);
}

/** A text for one line, without control characters and angle brackets. */
function shortLine(raw: unknown, max: number): string {
  return trimmed(
    without(raw, (char) => char < " " || char === "<" || char === ">"),
    max,
  );
}

function without(raw: unknown, unwanted: (char: string) => boolean): string {
  return typeof raw === "string" ? Array.from(raw, (char) => (unwanted(char) ? "" : char)).join("") : "";
}

const MARK_TAGS = new Map([
  ["bless", "BL"],
  ["bane", "BN"],
  ["hex", "HX"],
  ["hunter's mark", "HM"],
  ["dodge", "DG"],
  ["haste", "HS"],
  ["slow", "SL"],
  ["shield of faith", "SF"],
  ["faerie fire", "FF"],
]);

/** A mark's short tag for its pip: "BL" for Bless, "RDY" for anything readied, "??" for nothing. */
export function markTag(text: string | null | undefined): string {
  const mark = (text ?? "").trim().toLowerCase();
  const known = MARK_TAGS.get(mark);
  if (known) return known;
  if (/^ready(?!\w)/.test(mark)) return "RDY";
  const [first, second] = mark.match(/[a-z\d]+/g) ?? [];
  return ((second ? `${first?.[0]}${second[0]}` : first?.slice(0, 2)) ?? "??").toUpperCase();
}
