// The numbers of a character's weapon attacks: the same on the phone and in the DM's window.

import type { AbilityKey, ClassRow, DiceCell, Edition, TableCell } from "../catalogue/rows";
import type { WeaponRow } from "../character/types";
import { asText } from "../core/read";
import type { StyleBonus, StylePart } from "../rules/effects";
import type { Sheet, SheetClassEntry, SheetFeature } from "../rules/types";
import { featureRule } from "./features";
import { hasFeature, listOf, signed } from "./options";

/** One weapon row worked out for one sheet. */
export interface AttackNumbers {
  styles: StylePart[]; // what each fighting style does to the row, or why it does nothing
  styleAtk: number; // what the styles add to hit
  styleDmg: number; // and to damage, in melee and thrown together
  thrownDice: string | null; // dice of a throw whose damage differs from a melee hit's; null when it does not
  thrownMod: number | null; // its modifier
  thrownExpr: string | null; // both together
  thrownCritExpr: string | null; // the same for a critical hit
  abil: AbilityKey; // ability of the attack
  abilMod: number; // its modifier
  abilAuto: boolean; // the rules chose it, not the player
  prof: boolean; // the proficiency bonus counts
  profAuto: boolean; // whether it would by the character's classes
  profOverridden: boolean; // the player decided it
  atk: number; // to hit
  dice: string; // damage dice in use, or a flat number; "" for none
  dmgMod: number; // damage modifier
  dmgExpr: string | null; // both together; null without dice
  critExpr: string | null; // the same for a critical hit
  dmgType: string; // as the row has it
  finesse: boolean; // goes by Strength or Dexterity, whichever is better
  versatile: boolean; // has dice for two hands
  twoHanded: boolean; // needs both hands
  thrown: boolean; // may be thrown
  grip2: boolean; // a versatile weapon held in two hands; never while a shield is worn
  altDice: string | null; // dice of a versatile weapon's other grip
  monkDie: string | null; // the Martial Arts die, where it took the place of the weapon's own
  range: string; // normal and long range in feet: "20/60", or ""
  rage: number; // what a rage adds to the damage; 0 for nothing
}

/** The character rules that the maths calls. They stand above this folder, so rules/attack hands them in. */
export interface AttackRules {
  tableCol: (cls: ClassRow | null | undefined, label: string, level: number) => TableCell; // a class table's cell
  featureOwner: (s: Sheet, f: SheetFeature) => SheetClassEntry | null; // the class that gave a feature
  styleAttackBonus: (s: Sheet, w: WeaponRow) => StyleBonus; // what fighting styles add
  wearingArmor: (ch: Sheet["char"]) => boolean; // body armour, of any kind
}

/** The maths that needs the character rules. Dice are null where there are none. */
export interface AttackMaths {
  /** One weapon row's numbers: a fresh record, which the caller may change. */
  computeAttack: (s: Sheet, w: WeaponRow) => AttackNumbers;
  /** The Martial Arts die, at the level of the class that has it. */
  monkDie: (s: Sheet) => string | null;
  /** The dice that a feature's own class table gives it, at that class's level. */
  featureDice: (s: Sheet, name: string) => string | null;
  /** The dice in the first of these table columns that holds any at the level. */
  colDice: (cls: ClassRow | null | undefined, labels: readonly string[], level: number) => string | null;
}

const has = (w: WeaponRow, property: string) => (w.props ?? []).some((p) => p.toLowerCase() === property);

/** A weapon's name without a magic bonus in front and a remark in parentheses behind. */
export const baseName = (w: Pick<WeaponRow, "name">) =>
  asText(w.name)
    .toLowerCase()
    .replace(/^\+\d+ +/, "")
    .replace(/\([^)]*\)\s*$/, "")
    .trim();

const singular = (word: string) =>
  word.endsWith("ies") ? `${word.slice(0, -3)}y` : word.replace(/([a-rt-z])s$/, "$1");

/** Whether the character's classes make it proficient with a weapon, whatever the row says. */
export function isProficient(s: Pick<Sheet, "weaponProf" | "cls">, w: WeaponRow): boolean {
  if (w.unarmed) return true;
  const trained = s.weaponProf?.length ? s.weaponProf : (s.cls?.proficiencies?.weapons ?? []);
  return trained.some((entry) => {
    const text = entry.toLowerCase();
    const properties = /^martial weapons? that have the (.+?) propert/.exec(text)?.[1];
    if (properties) {
      return w.cat === "martial" && properties.split(/,|\bor\b|\band\b/).some((p) => p.trim() && has(w, p.trim()));
    }
    const kind = text.replace(/\bweapons?\s*$/, "").trim();
    if (kind === "simple" || kind === "martial") return w.cat === kind;
    return kind !== "" && (singular(kind) === baseName(w) || kind === baseName(w));
  });
}

/** A damage expression with every count of dice doubled and its numbers as they are. */
export function critDice(expr: string): string {
  return expr
    ? expr.replace(/(\d*)d(\d+)/gi, (_, n: string, faces: string) => `${2 * Math.max(1, Number(n || 1))}d${faces}`)
    : expr;
}

/** The faces of an expression's first die; 0 for flat damage. */
export function facesOf(expr: string): number {
  return Number(/d(\d+)/i.exec(expr)?.[1] ?? 0);
}

/** A new row for the strike that needs no weapon. */
export function unarmedWeapon(): WeaponRow {
  return {
    name: "Unarmed Strike",
    cat: "",
    dmg1: "1",
    dmg2: null,
    dmgType: "bludgeoning",
    props: [],
    range: "",
    ranged: false,
    src: "rules",
    magic: false,
    abil: "auto",
    prof: "auto",
    atkBonus: 0,
    dmgBonus: 0,
    grip2: false,
    unarmed: true,
  };
}

/** Dice written as text, "2d6" or "d6", as "NdM"; null for anything else. */
function plainDice(text: string): string | null {
  const [, n, faces] = /^(\d*)d(\d+)$/i.exec(text.replace(/\s+/g, "")) ?? [];
  return faces ? `${n || 1}d${faces}` : null;
}

/** The dice in a class table's cell, whichever of its forms it has. */
function cellDice(cell: TableCell): string | null {
  if (typeof cell === "string" && !cell.trim().startsWith("{")) return plainDice(cell);
  let dice: unknown = cell;
  if (typeof cell === "string") {
    try {
      dice = JSON.parse(cell);
    } catch {
      return null; // a broken cell of a content pack holds no dice
    }
  }
  const rolls = (dice as Partial<DiceCell> | null)?.toRoll;
  if (!Array.isArray(rolls)) return null;
  const terms = rolls
    .map((roll) => ({ n: Math.trunc(Number(roll?.number)), faces: Math.trunc(Number(roll?.faces)) }))
    .filter(({ n, faces }) => n > 0 && faces > 0);
  return terms.length ? terms.map(({ n, faces }) => `${n}d${faces}`).join("+") : null;
}

/** The first die that a cell names, whatever stands around it. */
function firstDie(cell: TableCell | undefined): string | null {
  const text = typeof cell === "string" ? cell : JSON.stringify(cell ?? "");
  const faces = /"faces"\s*:\s*(\d+)/.exec(text)?.[1];
  if (faces) return `${/"number"\s*:\s*(\d+)/.exec(text)?.[1] ?? 1}d${faces}`;
  const [, n, sides] = /(\d*)\s*d\s*(\d+)/i.exec(text) ?? [];
  return sides ? `${n || 1}d${sides}` : null;
}

/** Dice followed by a modifier; null without dice. */
const withMod = (dice: string, mod: number) => (dice ? `${dice}${signed(mod)}` : null);

const whole = (n: unknown) => Math.trunc(Number(n)) || 0;

/** Whether a monk's Martial Arts cover a weapon. */
function isMonkWeapon(w: WeaponRow, s: Sheet): boolean {
  if (w.unarmed) return true;
  if (s.cls?.edition === "one") return !w.ranged && (w.cat === "simple" || (w.cat === "martial" && has(w, "light")));
  if (baseName(w).includes("shortsword")) return true;
  return w.cat === "simple" && !w.ranged && !has(w, "two-handed") && !has(w, "heavy");
}

/** The printing of a warlock's pact weapon, which may be any in melee; null for whoever has none. */
function pactOf(s: Sheet): Edition | null {
  if (!hasFeature(s, "Pact of the Blade")) return null;
  return listOf(s.classEntries).find(({ name }) => name === "Warlock")?.def?.edition ?? "classic";
}

/** The attack maths on the given rules. */
export function attackMaths(rules: AttackRules): AttackMaths {
  const colDice: AttackMaths["colDice"] = (cls, labels, level) => {
    for (const label of labels) {
      const dice = cellDice(rules.tableCol(cls, label, level));
      if (dice) return dice;
    }
    return null;
  };

  const monkDie: AttackMaths["monkDie"] = (s) => {
    if (!s?.cls) return null;
    const classes = s.classEntries?.length ? s.classEntries : [{ def: s.cls, level: s.level }];
    const cells = classes.map(({ def, level }) => rules.tableCol(def, "Martial Arts", level));
    return firstDie(cells.find((cell) => cell !== null));
  };

  const rageDamage = (s: Sheet) => {
    const cells = listOf(s.classEntries).map(({ def, level }) => rules.tableCol(def, "Rage Damage", level));
    return Math.max(0, ...cells.map((cell) => whole(/\d+/.exec(`${cell ?? ""}`)?.[0])));
  };

  const featureDice: AttackMaths["featureDice"] = (s, name) => {
    const asked = name.trim().toLowerCase();
    const feature = listOf(s.features).find((f) => asText(f?.name).trim().toLowerCase() === asked);
    if (!feature) return null;
    const owner = rules.featureOwner(s, feature);
    return colDice(
      owner?.def ?? s.cls,
      featureRule(feature.name)?.columns ?? [feature.name],
      Math.max(1, owner?.level ?? s.level),
    );
  };

  const computeAttack: AttackMaths["computeAttack"] = (s, w) => {
    const finesse = has(w, "finesse");
    const versatile = has(w, "versatile") && Boolean(w.dmg2);
    const artsDie = monkDie(s);
    const encumbered = s.shieldFx?.on || rules.wearingArmor(s.char); // Martial Arts need free limbs
    const monk = artsDie !== null && !encumbered && isMonkWeapon(w, s);
    const artsOr = (dice: string) => (monk && facesOf(artsDie) > facesOf(dice) ? artsDie : dice);

    const { str = 0, dex = 0 } = s.mods;
    const abilAuto = !w.abil || w.abil === "auto";
    const ruled = finesse || monk ? (dex >= str ? "dex" : "str") : w.ranged ? "dex" : "str";
    const pact = !w.unarmed && !w.ranged ? pactOf(s) : null;
    const byPact = pact === "one" && (s.mods.cha ?? 0) > (s.mods[ruled] ?? 0) ? "cha" : ruled;
    const abil: AbilityKey = abilAuto ? byPact : (w.abil as AbilityKey);
    const abilMod = s.mods[abil] ?? 0;

    const profAuto = isProficient(s, w) || pact !== null;
    const profOverridden = w.prof === "yes" || w.prof === "no";
    const prof = profOverridden ? w.prof === "yes" : profAuto;

    const style = rules.styleAttackBonus(s, w);
    const grip2 = versatile && Boolean(w.grip2) && !s.shieldFx?.on;
    const oneHand = `${w.dmg1 ?? ""}`; // a row from elsewhere may hold a number
    const held = grip2 ? `${w.dmg2 ?? ""}` : oneHand;
    const dice = artsOr(held);
    const dmgMod = abilMod + whole(w.dmgBonus) + style.dmg - style.thrownOnly;

    // A throw takes one hand, and has its own damage only where a style tells it from a melee hit.
    const apart = style.thrownOnly !== 0 || style.meleeOnly !== 0;
    const thrownDice = apart ? artsOr(oneHand) : null;
    const thrownMod = apart ? dmgMod + style.thrownOnly - style.meleeOnly : null;

    return {
      styles: style.parts,
      styleAtk: style.atk,
      styleDmg: style.dmg,
      thrownDice,
      thrownMod,
      thrownExpr: withMod(thrownDice ?? "", thrownMod ?? 0),
      thrownCritExpr: withMod(critDice(thrownDice ?? ""), thrownMod ?? 0),
      abil,
      abilMod,
      abilAuto,
      prof,
      profAuto,
      profOverridden,
      atk: abilMod + (prof ? s.prof : 0) + whole(w.atkBonus) + style.atk,
      dice,
      dmgMod,
      dmgExpr: withMod(dice, dmgMod),
      critExpr: withMod(critDice(dice), dmgMod),
      dmgType: w.dmgType || "",
      finesse,
      versatile,
      twoHanded: has(w, "two-handed"),
      thrown: has(w, "thrown"),
      grip2,
      altDice: versatile ? (grip2 ? oneHand : w.dmg2) : null,
      monkDie: dice === held ? null : artsDie,
      range: w.range || "",
      rage: abil === "str" && !w.ranged ? rageDamage(s) : 0,
    };
  };

  return { computeAttack, monkDie, featureDice, colDice };
}
