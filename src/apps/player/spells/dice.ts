// The dice that a spell rolls for the open character: its card shows them and the Cast sheet rolls them, from one reckoning.
import { findDice } from "../../../catalogue/data";
import type { SpellRow } from "../../../catalogue/rows";
import { cantripTiers, statblockCantrip } from "../../../combat/cantrip";
import { damageGroups, signed } from "../../../combat/options";
import { spellPower } from "../../../combat/sheetoptions/power";
import { discipleOfLife, mainText, missilesOf, spellDamageModDice, spellHeal } from "../../../combat/spelloptions";
import { temporaryHp } from "../../../combat/spelloptions/amounts";
import { type DamageDice, upcastDamage, upcastOther, upcastTargets } from "../../../core/dice/upcast";
import { char } from "../app/app";
import type { SpellSheet } from "./slots";

/** One roll that a spell offers. */
export interface SpellRoll {
  expr: string; // dice, such as "8d6" or "1d8+3"
  kind: "heal" | "damage" | "spell"; // "spell" for any other dice of its text
  type: string; // damage type, "healing" for a heal, else ""
  label: string; // its name in reports and toasts
  aria: string; // the badge read aloud; "" where the dice say enough
  what: string; // the spell's own words on dice that are neither its damage nor its healing; "" for those that are
}

/** Everything that a spell rolls. */
export interface SpellRolls {
  rolls: SpellRoll[]; // healing first, then damage
  notes: string[]; // short facts beside them: beams, the level last cast
  several: string; // how many darts, rays or beams there are; "" for one
}

// ---------------------------------------------------------------- the level of the last cast

let lastCasts: { of: string; levels: Map<string, number> } = { of: "", levels: new Map() };

/** The memory of the open character; another one begins with none. */
function castsNow(): Map<string, number> {
  const of = char?.id ?? "";
  if (lastCasts.of !== of) lastCasts = { of, levels: new Map() };
  return lastCasts.levels;
}

/** The spell level that the open character last cast this at; 0 when not since the page loaded or the character opened. */
export function castLevelOf(name: string): number {
  return castsNow().get(name) ?? 0;
}

/** Remembers at which spell level this was cast, until another character opens. */
export function rememberCastLevel(name: string, level: number): void {
  castsNow().set(name, level);
}

// ---------------------------------------------------------------- the rolls

const plain = (dice: string) => dice.replace(/\s+/g, "").toLowerCase();
const facesOf = (dice: string) => /^\d*d(\d+)/i.exec(dice)?.[1];

/** What a text may name without being offered on its own. */
interface Taken {
  dice: Set<string>; // as `plain` writes them
  faces: Set<string | undefined>; // of a cantrip that has grown
}

/** A spell's damage at a level: its groups, what is said of the level, and dice that must not be offered beside them. */
function damageOf(spell: SpellRow, cast: number, casterLevel: number) {
  const printed = damageGroups(spell.cast?.dmg);
  const taken: Taken = { dice: new Set(), faces: new Set() };
  if (!spell.level) {
    const { dmg, beams, also } = statblockCantrip(null, spell, casterLevel);
    const tiers = cantripTiers(spell.description) ?? {};
    const tier = ([17, 11, 5] as const).find((from) => casterLevel >= from);
    const steps = Object.values(tiers).flat();
    for (const dice of steps) {
      taken.dice.add(plain(dice));
      if (casterLevel >= 5) taken.faces.add(facesOf(dice));
    }
    // A cantrip that only strengthens a weapon has no damage of its own, but dice that grow.
    const more = dmg.length || !tier ? also : (tiers[tier] ?? []);
    return { dmg, beams, also: more, said: "", taken };
  }
  const raised = cast ? upcastDamage(spell, cast) : null;
  if (raised) for (const { dice } of printed) taken.dice.add(plain(dice));
  const isPrinted = cast > spell.level && !raised;
  const said = cast && printed.length ? ` (level ${cast}${isPrinted ? ", dice as printed" : ""})` : "";
  return { dmg: raised?.dmg ?? printed, beams: 0, also: [], said, taken };
}

/** The rolls of a spell at the level of its last cast; none without a row. Remember a cast's level before asking. */
export function spellRolls(spell: SpellRow | null | undefined, name: string, sheet: SpellSheet): SpellRolls {
  if (!spell) return { rolls: [], notes: [], several: "" };
  const abilMod = sheet.casting?.abilMod ?? sheet.featCasting?.abilMod ?? 0;
  const own = spell.level || 0;
  const cast = own ? castLevelOf(name) : 0;
  const { dmg, beams, also, said, taken } = damageOf(spell, cast, sheet.level);

  const rolls: SpellRoll[] = [];
  const healAt = cast || own;
  const heal = spellHeal(spell, abilMod, healAt, discipleOfLife(sheet));
  /** The same dice twice are two rolls only where each deals damage of a type of its own. */
  const offer = (roll: SpellRoll) => {
    const dice = plain(roll.expr);
    const isSame = (one: SpellRoll) =>
      plain(one.expr) === dice && (one.kind === "heal" || !roll.type || one.type === roll.type);
    if (dice !== plain(heal?.dice ?? "") && !rolls.some(isSame)) rolls.push(roll);
  };

  if (heal) {
    taken.dice.add(plain(heal.dice));
    rolls.push({
      expr: heal.expr,
      kind: "heal",
      type: "healing",
      label: `${name} healing${healAt > own ? ` (level ${healAt})` : ""}`,
      aria: `${heal.expr} healing${healAt ? ` at level ${healAt}` : ""}`,
      what: "",
    });
  }

  const withMod = spellDamageModDice(spell);
  if (withMod) taken.dice.add(plain(withMod));
  const power = spellPower(sheet, spell, casterOf(sheet, name));
  for (const [i, group] of dmg.entries()) {
    const { dice: base, type } = withMod && abilMod ? addMod(group, withMod, abilMod) : group;
    const dice = i === 0 ? base + signed(power) : base;
    taken.dice.add(plain(group.dice));
    offer({
      expr: dice,
      kind: "damage",
      type: type ?? "",
      label: `${name}${type ? ` ${type}` : ""}${beams > 1 ? " (one beam)" : ""}${said}`,
      aria: cast ? `${dice} ${type || "damage"} at level ${cast}` : "",
      what: "",
    });
  }

  const other = (printed: string, flat = 0, raised = upcastOther(spell, cast, printed)) => {
    const label = raised ? `${name} (level ${cast})` : name;
    const expr = (raised ?? printed) + signed(flat);
    offer({ expr, kind: "spell", type: "", label, aria: "", what: sentenceOn(spell, printed) });
  };
  for (const dice of also) other(dice);
  if (withMod && !dmg.some(({ dice }) => facesOf(dice) === facesOf(withMod))) other(withMod, abilMod);
  const temporary = temporaryHp(spell, own);
  if (temporary) {
    taken.dice.add(plain(temporary));
    other(temporary, 0, cast > own ? temporaryHp(spell, cast) : null);
  }
  for (const expr of findDice(own ? mainText(spell) : spell.description)) {
    if (!taken.dice.has(plain(expr)) && !taken.faces.has(facesOf(expr))) other(expr);
  }

  const several = severalWords(spell, name, cast, beams);
  const notes = beams > 1 ? [several] : [];
  if (cast) notes.push(`last cast at level ${cast}`);
  return { rolls, notes, several };
}

function severalWords(spell: SpellRow, name: string, cast: number, beams: number): string {
  const missiles = missilesOf(name);
  const n = beams > 1 ? beams : missiles && missiles + (upcastTargets(spell, cast)?.n ?? 0);
  if (!n) return "";
  const what = beams > 1 ? "beam" : (upcastTargets(spell, (spell.level ?? 0) + 1)?.what ?? "dart");
  return `${n} ${what}s - ${spell.cast?.attack ? "an attack roll and damage" : "damage"} for each`;
}

/** Longer than this, a sentence is cut at a word. */
const SENTENCE_MAX = 140;

/** What the spell says of some of its dice. */
function sentenceOn(spell: SpellRow, dice: string): string {
  const sentences = mainText(spell).split(/(?<=[.!?])\s+/);
  const found = sentences.find((sentence) => plain(sentence).includes(plain(dice))) ?? "";
  const said = found.includes(" | ") ? found.replace(/:.*/s, ".") : found; // a table is introduced, not recited
  return said.length > SENTENCE_MAX ? `${said.slice(0, SENTENCE_MAX).replace(/\W*\s\S*$/, "")}…` : said;
}

/** The class that casts a spell: the one that has it on its list, else the first; "" where a feat or the like gives it. */
function casterOf({ casting, castingClasses }: SpellSheet, name: string): string {
  if (casting?.feat) return "";
  const owner = castingClasses.find(({ spells }) => Object.values(spells ?? {}).some((names) => names.includes(name)));
  return (owner ?? castingClasses[0])?.name ?? "";
}

/** The group with the caster's modifier, when it rolls the die that the text adds it to. */
function addMod(group: DamageDice, withMod: string, abilMod: number): DamageDice {
  const isThat = /^\d*d\d+$/i.test(group.dice) && facesOf(group.dice) === facesOf(withMod);
  return isThat ? { ...group, dice: group.dice + signed(abilMod) } : group;
}
