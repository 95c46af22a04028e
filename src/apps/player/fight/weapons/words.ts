// The words and expressions of the attacks card. Pure.

import { fmtMod } from "../../../../catalogue/data";
import type { WeaponRow } from "../../../../character/types";
import type { AttackNumbers } from "../../../../combat/attack";
import { attacksPerAction, diceText } from "../../../../combat/options";
import { computeAttack } from "../../../../rules/attack";
import { styleSourceLabel } from "../../../../rules/tables";
import type { Sheet, StyleEntry } from "../../../../rules/types";

/** What decides an attack, fact by fact: "STR +3", "slashing", "two-handed", "martial". */
export function weaponFacts(s: Sheet, w: WeaponRow, n: AttackNumbers): string[] {
  const attacks = attacksPerAction(s);
  return [
    `${n.abil.toUpperCase()} ${fmtMod(n.abilMod).replace("-", "−")}${n.abilAuto ? "" : " (set)"}`,
    n.dmgType,
    n.range && `range ${n.range} ft`,
    n.twoHanded && "two-handed",
    n.thrown && "thrown",
    n.finesse && "finesse",
    n.monkDie && `martial arts ${n.monkDie}`,
    w.cat,
    n.rage > 0 && `+${n.rage} damage while raging`,
    savageDie(s, w, n),
    ...n.styles.map(({ text }) => text),
    attacks > 1 && `${attacks} attacks per Attack action`,
  ].filter((fact): fact is string => Boolean(fact));
}

/** What Savage Attacks adds to a melee weapon's critical hit: one of its dice. */
function savageDie({ features }: Sheet, w: WeaponRow, { dmgExpr }: AttackNumbers): string | null {
  const [die] = /d\d+/.exec(dmgExpr ?? "") ?? [];
  const isSavage = features.some(({ kind, name }) => kind === "race" && name === "Savage Attacks");
  return die && isSavage && !w.ranged && !w.unarmed ? `+1${die} on a critical hit` : null;
}

// ---------------------------------------------------------------- damage

/** A row's damage dice: those of a throw where it has its own, doubled on a critical hit; null for none. */
export function damageOf(n: AttackNumbers, isThrown: boolean, isCrit: boolean): string | null {
  if (isThrown) return isCrit ? n.thrownCritExpr : n.thrownExpr;
  return isCrit ? n.critExpr : n.dmgExpr;
}

/** What a damage button reads: dice as they are, a flat amount as its sum. */
export function damageText(expr: string | null): string {
  return expr ? diceText(expr) : "—";
}

/** How a versatile weapon is held, and the damage of both grips. */
export interface Grips {
  one: string;
  two: string;
}

export function gripsOf(s: Sheet, w: WeaponRow): Grips {
  const free = { ...s, shieldFx: { ...s.shieldFx, on: false } };
  const held = (grip2: boolean) => damageText(computeAttack(free, { ...w, grip2 }).dmgExpr);
  return { one: damageText(computeAttack(s, { ...w, grip2: false }).dmgExpr), two: held(true) };
}

// ---------------------------------------------------------------- fighting styles

const CANTRIPS = "The app does not record the two cantrips this grants yet - note them yourself.";

/** Styles that add no number here, by their key. */
const STYLE_NOTES: ReadonlyMap<string, string> = new Map([
  [
    "two-weapon fighting",
    "This sheet has no off-hand attack, so nothing is added: add your ability modifier to the damage of your off-hand (bonus action) attack yourself.",
  ],
  ["blessed warrior", CANTRIPS],
  ["druidic warrior", CANTRIPS],
  ["superior technique", "The app does not track the maneuver or the superiority die yet - note them yourself."],
  [
    "unarmed fighting",
    "Situational: the Unarmed Strike row is not changed - roll this damage yourself when it applies.",
  ],
]);

/** Who granted a style, and who else did: "Fighter fighting style, also a Fighting Style feat - counted once". */
export function styleSources(style: StyleEntry): string {
  const also = style.alsoFrom.map((from) => (from === "feat" ? "a Fighting Style feat" : from));
  return `${styleSourceLabel(style)}${also.length ? `, also ${also.join(", ")} - counted once` : ""}`;
}

const ADDS = new Map([
  ["ranged-atk", { bonus: "+2 to hit", none: "No ranged weapon on this sheet yet." }],
  ["dueling", { bonus: "+2 damage", none: "No one-handed melee weapon on this sheet yet." }],
  ["thrown-dmg", { bonus: "+2 damage", none: "No thrown weapon on this sheet yet." }],
]);

/** What a style does to this character's numbers now. */
export function styleStatus(s: Sheet, style: StyleEntry, rows: readonly WeaponRow[]): string {
  const { effect, key, name } = style;
  if (effect === "ac") {
    return s.acStyle?.applied
      ? `In your AC: +1 while you wear ${s.acStyle.armor.toLowerCase()}.`
      : "Not in your AC now - it counts only while you wear armor.";
  }
  const adds = ADDS.get(effect ?? "");
  if (!adds) return STYLE_NOTES.get(key) ?? "Situational: this sheet adds no number for it - use it at the table.";

  const added: string[] = [];
  const withheld: string[] = [];
  for (const row of rows) {
    for (const part of computeAttack(s, row).styles) {
      if (part.style !== name) continue;
      if (part.applied) added.push(`${row.name}${part.thrownOnly ? " (when thrown)" : ""}`);
      else withheld.push(`${row.name} - ${part.text.slice(part.text.indexOf(":") + 1).trim()}`);
    }
  }
  const told = [
    added.length && `Added: ${adds.bonus} with ${added.join(", ")}.`,
    withheld.length && `Not added to ${withheld.join("; ")}.`,
  ].filter(Boolean);
  return told.join(" ") || adds.none;
}
