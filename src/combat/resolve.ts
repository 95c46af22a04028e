// What dice come to, for the DM's window: hits, damage after defences, saves. The faces are handed in; nothing is rolled
// here. Import it as a whole, `resolve.damage(…)`: elsewhere its short names mean other things.
import { type DiceTerm, parseDiceExpr } from "../core/dice";
import type { DamageDice } from "../core/dice/upcast";
import type { RollMode } from "./modes";
import { flatValue, listOf, type Option, signed } from "./options";

/** Faces of a d20 roll: one, or both of a pair. */
export type D20Faces = number | readonly number[];

/** A roll's mode, as the rules name it or as a button counts it: 1 for advantage, -1 for disadvantage. */
export type AnyMode = RollMode | 1 | 0 | -1;

/** How an attack came out. */
export interface AttackOutcome {
  hit: boolean | null; // null when the target's armour class is not known: the DM judges
  crit: boolean; // a critical hit
  total: number; // with all bonuses
  nat: number; // the die that counted
}

/** A damage group, with a word about where it comes from. */
export interface LabelledDamage extends DamageDice {
  label?: string; // shown behind its dice
}

/**
 * A creature's defences: damage type in lower case, or "all", to a qualifier. With an empty qualifier it applies; another, such
 * as "from nonmagical attacks", is named and left to the DM.
 */
export interface Defences {
  resist?: Record<string, string>; // half
  immune?: Record<string, string>; // nothing
  vuln?: Record<string, string>; // double
}

/** What damage came to. */
export interface DamageOutcome {
  total: number; // dealt in all
  byType: Record<string, number>; // damage type to what it deals
  lines: string[]; // a text for each type, with what changed it
  dice: string[]; // a text for each group, with its faces
}

/** How a saving throw came out. */
export interface SaveOutcome {
  ok: boolean; // saved
  total: number; // with all bonuses
  dmg: number; // damage before defences
  half: boolean; // saved for half the damage
}

const numberOr0 = (n: unknown) => (typeof n === "number" && Number.isFinite(n) ? n : 0);

/** The die that counts. */
function natural(faces: D20Faces, mode: AnyMode): number {
  const dice = [faces]
    .flat()
    .map(Number)
    .filter((face) => face >= 1 && face <= 20);
  if (!dice.length) throw new Error("no d20 face was given");
  if (mode === "adv" || mode === 1) return Math.max(...dice);
  return mode === "dis" || mode === -1 ? Math.min(...dice) : dice[0]!;
}

/** What exhaustion takes from every d20 test. */
const weariness = (level: number) => 2 * Math.min(6, Math.max(0, Math.trunc(numberOr0(level))));

/**
 * Judges an attack roll. Throws when no face is a d20's. Exhaustion is the attacker's, 0 to 6; by the 2014 rules it counts in
 * the mode, and is 0 here. `rolled` is the total that a
 * phone worked out, with the dice of Bless and Bane; without it the option's bonus counts.
 */
export function attack(
  opt: Pick<Option, "hit" | "critMin">,
  target: { ac?: number | null; acBonus?: number },
  faces: D20Faces,
  mode: AnyMode = "",
  exhaustion = 0,
  rolled?: number | null,
): AttackOutcome {
  const nat = natural(faces, mode);
  const total = (rolled ?? nat + numberOr0(opt?.hit)) - weariness(exhaustion);
  const crit = nat >= (opt?.critMin || 20);
  const known = typeof target?.ac === "number" ? total >= target.ac + numberOr0(target.acBonus) : null;
  return { hit: crit || (nat === 1 ? false : known), crit, total, nat };
}

/** A group's dice and its flat part. A name, such as a summon's spell level, counts nothing. */
function termsOf({ dice }: DamageDice): { terms: readonly DiceTerm[]; mod: number } {
  return parseDiceExpr(dice, { allowNames: true }) ?? { terms: [], mod: flatValue(dice) ?? 0 };
}

/** How many faces each group needs. */
export function diceCount(groups: readonly DamageDice[], crit = false): number[] {
  return listOf(groups).map((group) => termsOf(group).terms.reduce((sum, { n }) => sum + n, 0) * (crit ? 2 : 1));
}

/**
 * Adds up damage rolls, one list of faces a group. Half for a save comes before resistance. Dice that fell counts as they were
 * rolled, for a critical hit or not. Throws when a group lacks faces.
 */
export function damage(
  groups: readonly LabelledDamage[],
  faces: readonly (readonly number[])[],
  crit = false,
  defences: Defences | null = null,
  half = false,
): DamageOutcome {
  const needed = diceCount(groups);
  const rolled = new Map<string, number>();
  const dice = listOf(groups).map((group, i) => {
    const given = faces?.[i] ?? [];
    const n = needed[i]!;
    if (given.length < n) throw new Error(`damage group ${i} needs ${n} faces and got ${given.length}`);
    const doubled = given.length === 2 * n || (crit && given.length > 2 * n);
    const type = group.type?.toLowerCase() || "untyped";
    const { sum, text } = addUp(group, given, doubled);
    rolled.set(type, (rolled.get(type) ?? 0) + sum);
    return `${text} ${type}${group.label ? ` (${group.label})` : ""}`;
  });
  const dealt = [...rolled].map(([type, raw]) => ({ type, ...defend(type, raw, defences, half) }));
  return {
    total: dealt.reduce((sum, { amount }) => sum + amount, 0),
    byType: Object.fromEntries(dealt.map(({ type, amount }) => [type, amount])),
    lines: dealt.map(({ line }) => line),
    dice,
  };
}

/** One group's damage, never below 0, and its dice with their faces. */
function addUp(group: DamageDice, faces: readonly number[], crit: boolean): { sum: number; text: string } {
  const { terms, mod } = termsOf(group);
  let [sum, used, text] = [mod, 0, ""];
  for (const term of terms) {
    const n = crit ? 2 * term.n : term.n;
    const own = faces.slice(used, used + n);
    used += n;
    sum += term.sign * own.reduce((total, face) => total + numberOr0(face), 0);
    text += `${term.sign < 0 ? "-" : text ? "+" : ""}${n}d${term.sides}[${own.join(",")}]`;
  }
  text += text ? signed(mod) : `${mod}`;
  return { sum: Math.max(0, sum), text };
}

/** In the order in which they apply. */
const DEFENCES = [
  ["immune", "immune", () => 0],
  ["resist", "resistant", (amount: number) => Math.floor(amount / 2)],
  ["vuln", "vulnerable", (amount: number) => 2 * amount],
] as const;

/** What is left of one type's damage, and the line that tells how. */
function defend(type: string, raw: number, defences: Defences | null, half: boolean): { amount: number; line: string } {
  let amount = half ? Math.floor(raw / 2) : raw;
  const notes = half ? ["half"] : [];
  for (const [list, word, apply] of type === "healing" ? [] : DEFENCES) {
    const held = defences?.[list] ?? {};
    const words = [type, "all"].filter((key) => Object.hasOwn(held, key)).map((key) => held[key]);
    if (!words.length) continue;
    const only = words.every(Boolean) ? words[0] : "";
    if (!only) amount = apply(amount);
    notes.push(only ? `${word} ${only} - not applied` : word);
  }
  const why = notes.length ? ` (${notes.join(", ")})` : "";
  return { amount, line: `${type} ${raw}${why}${amount === raw ? "" : ` -> ${amount}`}` };
}

/** Judges a saving throw. Neither a 1 nor a 20 decides it. Throws when no face is a d20's. Exhaustion is the saver's. */
export function save(
  opt: Pick<Option, "dc" | "halfOnSave">,
  saveBonus: number,
  faces: D20Faces,
  mode: AnyMode = "",
  rawTotal = 0,
  exhaustion = 0,
): SaveOutcome {
  const total = natural(faces, mode) + numberOr0(saveBonus) - weariness(exhaustion);
  const ok = total >= numberOr0(opt?.dc);
  const half = ok && opt?.halfOnSave === true;
  const raw = Math.max(0, numberOr0(rawTotal));
  return { ok, total, dmg: half ? Math.floor(raw / 2) : ok ? 0 : raw, half };
}

/** New defences with a raging creature's resistances, which win over a qualified one. */
export function withRage(defences: Defences | null | undefined): Required<Defences> {
  return {
    resist: { ...defences?.resist, bludgeoning: "", piercing: "", slashing: "" },
    immune: { ...defences?.immune },
    vuln: { ...defences?.vuln },
  };
}

/** DC of the Constitution save that keeps concentration after this much damage. */
export function concDC(damage: number): number {
  return Math.min(30, Math.max(10, Math.floor(numberOr0(damage) / 2)));
}
