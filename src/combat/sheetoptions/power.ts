// What a character's own features make of the spells of its classes.
import type { SpellRow } from "../../catalogue/rows";
import type { Sheet } from "../../rules/types";
import { keyOf, listOf, type Option, signed } from "../options";

type Caster = Pick<Sheet, "features" | "mods"> & Partial<Pick<Sheet, "classPicks" | "dragonAncestor">>;

/** Spells that roll for each ray or dart: a feature adds to one of them, whichever that is. */
const SEVERAL_ROLLS = new Set(["scorching-ray", "magic-missile"]);

const has = ({ features }: Caster, name: string, src?: string): boolean =>
  listOf(features).some((f) => f?.name === name && (src === undefined || f.src === src));

/** The damage that a sorcerer's dragon makes stronger, in lower case; "" for none. */
function affinityOf(s: Caster): string {
  const chosen = s.classPicks?.find(({ group }) => group === "Elemental Affinity")?.name;
  return (chosen ?? (has(s, "Elemental Affinity") ? s.dragonAncestor?.damage : "") ?? "").toLowerCase();
}

/** What features add to the damage of a spell that this class casts; 0 for nothing. */
export function spellPower(s: Caster, spell: SpellRow, cls: string): number {
  const { cha = 0, int = 0, wis = 0 } = s.mods ?? {};
  const key = keyOf(spell.name);
  if (!spell.level && key === "eldritch-blast" && has(s, "Agonizing Blast")) return cha;
  if (!spell.level && has(s, "Potent Spellcasting", cls)) return wis;
  const affinity = SEVERAL_ROLLS.has(key) ? "" : affinityOf(s);
  if (affinity && spell.cast?.dmg?.some(({ type }) => type?.toLowerCase() === affinity)) return cha;
  const isEvoked = cls === "Wizard" && spell.school === "Evocation" && !SEVERAL_ROLLS.has(key);
  return isEvoked && has(s, "Empowered Evocation") ? int : 0;
}

/** How far Eldritch Spear throws a blast: in 2024 by the warlock's level, which takes the cantrip that is thrown most. */
function reachFurther(opt: Option, s: Sheet, spell: SpellRow | null): void {
  if (keyOf(spell?.name) !== "eldritch-blast" || !has(s, "Eldritch Spear") || !opt.range?.normal) return;
  const warlock = listOf(s.classEntries).find(({ name }) => name === "Warlock");
  const far = warlock?.def?.edition === "one" ? opt.range.normal + 30 * warlock.level : 300;
  opt.range = { ...opt.range, normal: far, long: far };
}

/** Strengthens an option, in place, by the features of whoever casts it. */
export function empower(opt: Option, s: Sheet, spell: SpellRow | null, cls: string): void {
  reachFurther(opt, s, spell);
  const [first, ...others] = opt.dmg;
  if (!spell || !first || (opt.kind !== "attack" && opt.kind !== "save")) return;
  const power = spellPower(s, spell, cls);
  if (power) opt.dmg = [{ ...first, dice: first.dice + signed(power) }, ...others];
  if (opt.kind === "save" && !spell.level && cls === "Wizard" && has(s, "Potent Cantrip")) opt.halfOnSave = true;
}
