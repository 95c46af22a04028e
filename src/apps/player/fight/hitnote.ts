// What comes to a character from the DM's window, read and put into words. No text tells a number that the note does not
// carry, nor anything of another creature's armour class, DC or hit points.

import { ABILS } from "../../../catalogue/data";
import type { AbilityKey } from "../../../catalogue/rows";
import type { CharacterRecord } from "../../../character/types";
import { downOf } from "../../../combat/down";
import { listOf } from "../../../combat/options";
import type { HitNoteKind, MessageOf, RollAskKind } from "../../../core/bus/types";
import { asText } from "../../../core/read";
import { capital, counted } from "../../../core/words";
import type { DamageTaken, HealingTaken, takeTempHp } from "../play/hp";

/** One note. Texts are "" where the message has none. */
export interface HitNote {
  id: string; // of the message
  charId: string; // whose
  kind: HitNoteKind; // what it was
  n: number; // damage, healing or temporary hit points, 0 to 999; 0 for a miss
  type: string; // damage type
  src: string; // the attack or spell
  from: string; // who did it, as this phone may know them
  crit: boolean; // a critical hit
  saved: boolean | null; // how the save went; null when it does not say
  half: boolean; // half damage on a save
  ability: AbilityKey | ""; // the save's
  cond: string; // conditions added, separated by commas; only for a hit and a save
  undoes?: string; // id of the note that the DM takes back
}

/** The words for a note. */
export interface CardText {
  card: boolean; // the player has something to take or to read; false means a toast at most
  title: string; // of the card
  lines: string[]; // a paragraph each
  take: number; // what its Take button takes; 0 for no such button
  takeLabel?: string; // that button's words, for healing and temporary hit points
  toast: string; // to show instead of a card; "" for none
}

const KINDS: readonly HitNoteKind[] = ["hit", "miss", "save", "heal", "stable", "temp"];

const text = (value: unknown, most: number) => (typeof value === "string" ? value.trim().slice(0, most) : "");

/** A clean note; null without an id, a character or a known kind. */
export function cleanNote(msg: unknown): HitNote | null {
  const r = (typeof msg === "object" && msg !== null ? msg : {}) as Record<string, unknown>;
  const kind = KINDS.find((known) => known === r.kind);
  if (!kind || typeof r.id !== "string" || !/^[\w:-]{1,40}$/.test(r.id)) return null;
  if (typeof r.charId !== "string" || !r.charId) return null;
  const counted = kind !== "miss" && typeof r.n === "number" && Number.isFinite(r.n);
  const ability = text(r.ability, 24).slice(0, 3).toLowerCase();
  const undoes = text(r.undoes, 40);
  return {
    id: r.id,
    charId: r.charId,
    kind,
    n: counted ? Math.min(999, Math.max(0, Math.round(r.n as number))) : 0,
    type: text(r.type, 24),
    src: text(r.src, 60),
    from: text(r.from, 40),
    crit: r.crit === true,
    saved: typeof r.saved === "boolean" ? r.saved : null,
    half: r.half === true,
    ability: ABILS.find((known) => known === ability) ?? "",
    cond: kind === "miss" || kind === "heal" || kind === "temp" ? "" : text(r.cond, 60),
    ...(undoes && { undoes }),
  };
}

/** Whether the player has to act on a note. */
export function noteKept(note: HitNote | null): boolean {
  if (!note || note.kind === "miss") return false;
  return note.n > 0 || (note.cond !== "" && note.saved !== true);
}

/** Who did it and with what, as far as the note says. */
const sourceLine = ({ from, src }: HitNote, unknown: string) => [from, src].filter(Boolean).join(" - ") || unknown;

const damageWords = ({ n, type }: HitNote) => `${n} ${type ? `${type} ` : ""}damage`;

/** What the note's conditions mean now: those that lasted, and those that ended before the player looked. */
function conditionLines(cond: string, now: readonly string[] | undefined): string[] {
  const names = cond.split(/,\s*/).filter(Boolean);
  const lasts = (name: string) => !now || now.includes(name.toLowerCase());
  const words = (list: string[]) => list.map(capital).join(", ");
  const [on, over] = [names.filter(lasts), names.filter((name) => !lasts(name))];
  return [
    ...(on.length ? [`You are now ${words(on)}`] : []),
    ...(over.length ? [`${words(over)} - already over`] : []),
  ];
}

const failedSaves = (two: boolean) => (two ? "two failed death saves" : "a failed death save");

/**
 * The words for any note. `down`: the character is at 0 hit points. `now`: the conditions of its token, so that one that has
 * ended is not told as lasting; without it all of them count.
 */
export function noteText(note: HitNote | null, down = false, now?: readonly string[]): CardText | null {
  if (!note) return null;
  switch (note.kind) {
    case "heal":
      return healText(note, { down });
    case "temp":
      return tempText(note);
    case "stable":
      return { card: false, title: "You are stable", lines: [], take: 0, toast: stableToast(note) };
    case "miss":
      return { card: false, title: "", lines: [], take: 0, toast: missToast(note) };
    case "save":
      return saveText(note, down, now);
    case "hit":
      return hitText(note, down, now);
  }
}

const bracketed = (src: string) => (src ? ` (${src})` : "");

const stableToast = ({ from, src }: HitNote) =>
  from ? `You are stable - ${from}${bracketed(src)}: no more death saves` : "You are stable: no more death saves";

const missToast = ({ from, src }: HitNote) =>
  from ? `${from} missed you${bracketed(src)}` : "Something attacked you - it missed";

const downLines = (note: HitNote, down: boolean) =>
  down && note.n > 0 ? [`You are down: this counts as ${failedSaves(note.crit)}`] : [];

function saveText(note: HitNote, down: boolean, now: readonly string[] | undefined): CardText {
  const save = note.ability ? `${note.ability.toUpperCase()} save` : "Saving throw";
  const title = `${save}: ${note.saved ? "you saved" : "you failed"}`;
  const lines = [
    sourceLine(note, "Something attacks you"),
    note.n ? `${note.half ? "Half damage: " : ""}${damageWords(note)}` : "No damage",
    ...(note.saved ? [] : conditionLines(note.cond, now)),
    ...downLines(note, down),
  ];
  const card = noteKept(note);
  return { card, title, lines, take: note.n, toast: card ? "" : `${title} - no damage` };
}

function hitText(note: HitNote, down: boolean, now: readonly string[] | undefined): CardText {
  const lines = [
    ...(note.crit ? ["Critical hit"] : []),
    sourceLine(note, "Something attacks you"),
    ...conditionLines(note.cond, now),
    ...downLines(note, down),
  ];
  const card = noteKept(note);
  const title = note.n ? `You were hit: ${damageWords(note)}` : "You were hit";
  return { card, title, lines, take: note.n, toast: card ? "" : "You were hit - no damage" };
}

/** The words for healing. */
export function healText(note: HitNote | null, state: { down?: boolean; dead?: boolean } = {}): CardText | null {
  if (!note) return null;
  const n = Math.max(0, note.n);
  const lines = [sourceLine(note, "Something heals you")];
  if (state.dead) lines.push("You are dead: healing cannot bring you back - a revival spell can");
  else if (state.down) lines.push("You are at 0 HP: this gets you back up and clears your death saves");
  return {
    card: n > 0,
    title: `You were healed: ${counted(n, "hit point")}`,
    lines,
    take: state.dead ? 0 : n,
    takeLabel: `Take ${n} healing`,
    toast: "",
  };
}

/** The words for temporary hit points. */
export function tempText(note: HitNote | null): CardText | null {
  if (!note) return null;
  const n = Math.max(0, note.n);
  return {
    card: n > 0,
    title: `You gain ${counted(n, "temporary hit point")}`,
    lines: [
      sourceLine(note, "Something protects you"),
      "Temporary hit points do not stack: you keep the higher amount",
    ],
    take: n,
    takeLabel: `Take ${n} temp HP`,
    toast: "",
  };
}

/** What the notes that were put away come to. */
export function chipText(notes: readonly HitNote[]): string {
  const sum = (of: (note: HitNote) => boolean) =>
    listOf(notes)
      .filter(of)
      .reduce((total, note) => total + note.n, 0);
  const helps = ({ kind }: HitNote) => kind === "heal" || kind === "temp";
  const [healing, damage] = [sum(helps), sum((note) => !helps(note))];
  if (healing && !damage) return `Healing to take: ${healing}`;
  return `Damage to take: ${damage}${healing ? ` - healing to take: ${healing}` : ""}`;
}

/** What taking `n` damage did. */
export function tookText(n: number, r: DamageTaken | null, ch: CharacterRecord | null): string {
  return `You took ${n} damage${r ? aftermath(r, ch) : ""}`;
}

function aftermath(r: DamageTaken, ch: CharacterRecord | null): string {
  if (r.massive) return " - massive damage: you are dead";
  if (downOf(ch)?.dead) return " - three failed death saves: you are dead";
  if (r.deathFails) return ` - ${failedSaves(r.deathFails > 1)}`;
  return r.cur === 0 ? " - you are down (0 HP)" : "";
}

/** What taking `n` healing did. */
export function healedText(n: number, r: HealingTaken | null): string {
  if (r?.dead) return "You are dead - healing cannot bring you back";
  if (!r) return "your sheet could not be read - nothing was taken";
  return `You took ${n} healing: ${r.cur} HP${r.wasDown && r.cur > 0 ? " - you are back up" : ""}`;
}

/** What taking `n` temporary hit points did. */
export function tempTakenText(n: number, r: ReturnType<typeof takeTempHp>): string {
  if (!r) return "your sheet could not be read - nothing was taken";
  return r.kept && r.temp > n
    ? `You keep your ${r.temp} temporary hit points (more than ${n})`
    : `You have ${r.temp} temporary hit points`;
}

/** How an asked save went; "" for other rolls and without a verdict. */
export function verdictText(kind: RollAskKind, ok?: boolean | null): string {
  if (typeof ok !== "boolean") return "";
  if (kind === "concentration") return ok ? "Concentration kept" : "Concentration lost";
  return kind === "save" ? (ok ? "Saved" : "Failed") : "";
}

/** Why the DM no longer wants a roll. */
export function cancelText(why: MessageOf<"roll:ask-cancel">["why"], label?: string | null): string {
  const what = asText(label).trim().slice(0, 120) || "the roll";
  switch (why) {
    case "entered":
      return `The DM entered your ${what} - no need to roll it`;
    case "rolled":
      return `The DM rolled ${what} for you`;
    case "ended":
      return `The DM withdrew ${what} - the game night ended`;
    default:
      return `The DM cancelled: ${what}`;
  }
}
