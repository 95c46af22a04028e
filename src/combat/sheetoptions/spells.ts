// The spells that a character can cast within a turn, each with the numbers of whoever gives it.

import type { AbilityKey, SpellRow } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import type { GrantCasting, Sheet } from "../../rules/types";
import type { DamageRider } from "../effects";
import { type FreeUse, freeUse, grantKey } from "../freecasts";
import { withLaterDeeds } from "../laterdeeds";
import {
  hasFeature,
  listOf,
  type Option,
  type OptionCost,
  type ResourceCost,
  type SlotCost,
  type SlotPool,
  signed,
  slotFromCastingTime,
} from "../options";
import type { SheetContext } from "../sheetoptions";
import { damageModFrom, discipleOfLife, healFrom, onHitOf, spellOption } from "../spelloptions";
import { upcastOption } from "../upcast";
import { empower } from "./power";
import { isBlow, needsWeapon, type WeaponSpell } from "./weaponspells";

/** The numbers of whoever gives a spell. */
interface Caster {
  atk?: number | null;
  dc?: number | null;
  abilMod?: number | null;
  abil?: AbilityKey;
  name?: string; // of the class
  feat?: string; // counts the free casts of a feat, species or book
}

/** How a grant's spell is cast. */
type GrantedCast = Partial<Pick<GrantCasting["spells"][number], "use" | "per" | "how" | "castAt">>;

const INNATE = "Innate Sorcery";

/** "You can cast Mage Armor on yourself at will, without a spell slot." */
const AT_WILL =
  /\b[Yy]ou can cast ([A-Z][\w'’]*(?: (?:of |with )?[A-Z][\w'’]*)*)( on yourself)?(?: on [^.]*?)?(?: at will,)? without a spell slot\b/;

const key = (name: string) => name.trim().toLowerCase();

/** The slots that a character can spend, the class tables' first. */
export function slotPoolsOf(s: Sheet): SlotPool[] {
  const any = (slots: readonly number[] | undefined) => slots?.some((n) => n > 0);
  const pact = s.pactMagic;
  return [
    ...(any(s.spellSlots) ? [{ slots: [...s.spellSlots], store: "slots" as const }] : []),
    ...(pact && any(pact.slots) ? [{ slots: [...pact.slots], store: pact.store ?? "slots", pact: true as const }] : []),
  ];
}

/** What a slot of some level costs. */
export function slotCostOf(s: Sheet, level: number, pools = slotPoolsOf(s)): SlotCost {
  return { slot: true, level, slots: [...listOf(s.spellSlots)], pools };
}

/** The class whose numbers cast a spell: the one that has it on its list or keeps it prepared; else the first that casts. */
function casterOf(s: Sheet): (name: string) => Caster {
  const { casting } = s;
  const classes = listOf(s.castingClasses);
  const first: Caster = {
    atk: casting?.atk ?? null,
    dc: casting?.dc ?? null,
    abilMod: casting?.abilMod ?? 0,
    ...(casting && { abil: casting.abil }),
    name: classes[0]?.name ?? "",
  };
  const byName = new Map<string, Caster>();
  const add = (name: string, caster: Caster) => {
    if (!byName.has(key(name))) byName.set(key(name), caster);
  };
  for (const one of classes)
    for (const names of Object.values(one.spells ?? {})) for (const name of names) add(name, one);
  for (const { name, cls } of listOf(casting?.granted)) {
    const owner = classes.find((one) => one.name === cls);
    if (owner) add(name, owner);
  }
  return (name) => byName.get(key(name)) ?? first;
}

/** The spells, and what those that curse a target or bless a weapon add to every hit. */
export function spellOptions(
  s: Sheet,
  ch: CharacterRecord,
  ctx: SheetContext,
): { options: Option[]; onHits: DamageRider[]; armed: WeaponSpell[] } {
  const { casting } = s;
  const pools = slotPoolsOf(s);
  const levels = [1, 2, 3, 4, 5, 6, 7, 8, 9].filter((level) => pools.some(({ slots }) => (slots[level - 1] ?? 0) > 0));
  const listed = new Set<string>();
  const out: Option[] = [];
  const armed: WeaponSpell[] = []; // those that need a weapon
  const onHits = new Map<string, DamageRider & { weapon: boolean }>();
  const ofClass = casterOf(s);

  /** The spell's row and option; null when casting takes longer than a turn. */
  const option = (name: string, by: Caster, costOf: (spell: SpellRow | null) => OptionCost | null) => {
    const spell = ctx.spellLookup?.(name) ?? null;
    const slot = spell ? slotFromCastingTime(spell.casting_time) : "action";
    if (!slot) return null;
    const cost = costOf(spell);
    const opt = spellOption(name, spell, slot, by.atk, by.dc, cost && { cost }, null, s.level || 1);
    const onHit = onHitOf(name, spell);
    const isSlayer = spell?.name === "Hunter's Mark" && spell.edition === "one" && hasFeature(s, "Foe Slayer");
    if (onHit) onHits.set(key(name), isSlayer ? { ...onHit, dice: "1d10" } : onHit);
    return { spell, opt };
  };

  /** Lists a spell, with what it does later. */
  const list = ({ opt, spell }: { opt: Option; spell: SpellRow | null }, by: Caster) => {
    if (spell && needsWeapon(spell)) armed.push({ opt, spell, abil: by.abil ?? "wis" });
    if (!isBlow(spell)) out.push(...withLaterDeeds(opt, spell, levels));
  };

  /** Lists a cast that takes no slot. */
  const free = (name: string, by: Caster, res: string, { max, back }: FreeUse, castAt?: number | null) => {
    const cost: ResourceCost = { res, n: 1, max, name: `free cast (${back} rest)` };
    const made = option(name, by, () => (max ? cost : null));
    if (!made) return;
    healFrom(made.opt, made.spell, by.abilMod ?? 0);
    const cast = castAt && castAt > (made.spell?.level ?? 0) ? upcastOption(made.opt, castAt, made.spell) : made.opt;
    out.push({ ...cast, id: `${made.opt.id}:free`, name: `${name} (free cast)` });
  };

  const { cantrips, known, prepared } = ch?.spells ?? {};
  for (const name of [cantrips, known, prepared, casting?.grantedNames].flatMap((names) => listOf(names))) {
    if (!name || listed.has(key(name))) continue;
    listed.add(key(name));
    const by = ofClass(name);
    const made = option(name, by, (spell) => (spell?.level ? slotCostOf(s, spell.level, pools) : null));
    if (!made) continue;
    const { opt, spell } = made;
    damageModFrom(opt, spell, by.abilMod ?? 0);
    empower(opt, s, spell, by.name ?? "");
    if (by.name === "Sorcerer" && hasFeature(s, INNATE)) opt.innate = true;
    const heals = healFrom(opt, spell, by.abilMod ?? 0, discipleOfLife(s));
    if (!heals && opt.scripted === "healing-word" && spell) {
      const dice = spell.edition === "one" ? "2d4" : "1d4";
      Object.assign(opt, { dmg: [{ dice: dice + signed(by.abilMod ?? 0), type: "healing" }], targets: 1 });
    }
    list(made, by);
  }

  for (const { spell, key: res, max, back } of listOf(s.classFreeCasts)) {
    free(spell, ofClass(spell), res, { max, back, ritual: false });
  }

  for (const { text, src, name } of listOf(s.features)) {
    const [, spell, oneself] = /invocation/i.test(src ?? "") ? (AT_WILL.exec(text ?? "") ?? []) : [];
    if (!spell) continue;
    const at = out.length;
    free(spell, ofClass(spell), "", { max: 0, back: null, ritual: false });
    for (const opt of out.slice(at)) {
      if (oneself) opt.range = { self: true };
      if (oneself) delete opt.targets;
      if (name === "Fiendish Vigor" && /\bhighest\b/i.test(text ?? "")) opt.highest = true;
    }
  }

  const extra = (name: string | null | undefined, by: Caster, how: GrantedCast = {}) => {
    if (!name) return;
    const level = ctx.spellLookup?.(name)?.level ?? 0;
    const uses = by.feat && level > 0 ? freeUse(how, s.prof) : null;
    if (uses && !uses.ritual) free(name, by, grantKey(by.feat ?? "", name), uses, how.castAt);
    if (listed.has(key(name)) || (level > 0 && !pools.length)) return;
    const made = option(name, by, () => (level > 0 ? slotCostOf(s, level, pools) : null));
    if (!made) return;
    listed.add(key(name));
    healFrom(made.opt, made.spell, by.abilMod ?? 0);
    list(made, by);
  };
  const { featCasting: feat } = s;
  for (const name of [...listOf(feat?.cantrips), ...listOf(feat?.spells)]) {
    extra(name, { ...feat, feat: feat?.feat || "feat" });
  }
  for (const card of listOf(s.grantCasting)) {
    const by = { ...card, feat: card.key };
    for (const name of listOf(card.cantrips)) extra(name, by);
    for (const spell of listOf(card.spells)) extra(spell.name, by, spell);
  }
  for (const { name } of listOf(s.bonusSpells)) extra(name, ofClass(name));

  if (hasFeature(s, "Supreme Healing")) {
    for (const opt of out) if (opt.kind === "heal" && opt.dmg.length) opt.highest = true;
  }
  const riders = [...onHits.values()];
  const ofAnyAttack = riders.filter(({ weapon }) => !weapon).map(plain);
  for (const opt of out) {
    if (ofAnyAttack.length && opt.kind === "attack" && !opt.autoHit)
      opt.riders = [...(opt.riders ?? []), ...ofAnyAttack];
  }
  return { options: out, onHits: riders.map(plain), armed };
}

const plain = ({ weapon: _, ...rider }: DamageRider & { weapon: boolean }): DamageRider => rider;
