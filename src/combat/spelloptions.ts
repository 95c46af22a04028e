// Spells as options, for monsters and characters alike, and the one reading of how much a spell heals.

import type { AbilityKey, MonsterRow, SpellRow } from "../catalogue/rows";
import { type DamageDice, upcastHealing } from "../core/dice/upcast";
import { asText } from "../core/read";
import type { Sheet } from "../rules/types";
import { buffFor, parseTargets } from "./buffs";
import { statblockCantrip } from "./cantrip";
import { type DamageRider, effectOf, effectsFor, sightNeeded } from "./effects";
import { FEATURES, scriptKey } from "./features";
import { hasFeature, keyOf, listOf, type Option, type OptionSlot, plainName, signed } from "./options";
import { parseRange, type RangeSpec } from "./range";
import { addAmounts, CREATURES_MAX, plus } from "./spelloptions/amounts";
import { oneLine } from "./text";

/** What whoever asks for a list of options lends for its spells. */
export interface SpellContext {
  spellLookup?: (name: string) => SpellRow | null | undefined; // a spell by its name; without it none is known
}

/** How much a spell heals. */
export interface SpellHealing {
  expr: string; // to roll, at the level cast
  dice: string; // as printed, at the spell's own level
  withMod: boolean; // the caster's modifier counts
  flat: number; // the number in `expr`
}

/** Spells that make several separate rolls, by their key. */
const SEVERAL = new Map([
  ["magic-missile", 3],
  ["scorching-ray", 3],
]);

/** How many separate rolls a spell makes at its own level: its darts or rays; 0 for one that makes no more than one. */
export const missilesOf = (name: string): number => SEVERAL.get(keyOf(name)) ?? 0;

/** Whether a spell's darts hit without a roll. */
const autoHits = (key: string, spell: SpellRow) =>
  key === "magic-missile" || /\beach dart (?:hits|strikes)\b/i.test(spell.description ?? "");

/** Spells that hurt one creature whatever it rolls: its save is about something else. */
const HURTS_ANYWAY = new Set(["heat-metal", "feeblemind"]);

/** Spells whose save is only for somebody who minds: a friend's shield may glow. */
const FRIENDLY = new Set(["light"]);

/**
 * A spell as an option. `spell` is null when the catalogue does not have it, `hit` and `dc` are the caster's, `extra` wins
 * over what was read (callers give the cost there), `caster` is a monster, `level` a character's.
 */
export function spellOption(
  name: string,
  spell: SpellRow | null | undefined,
  slot: OptionSlot,
  hit: number | null | undefined,
  dc: number | null | undefined,
  extra?: Partial<Option> | null,
  caster?: MonsterRow | null,
  level?: number | null,
): Option {
  const key = keyOf(name);
  const opt: Option = {
    id: `s:${key}`,
    name,
    slot,
    kind: "effect",
    range: null,
    dmg: [],
    text: "spell record not loaded",
  };
  if (spell) {
    // A row without a range at all says nothing; null is how the catalogue writes "Self".
    const range = spell.range === null ? "Self" : spell.range;
    opt.text = [spell.casting_time, range, spell.duration].filter(Boolean).join(" - ");
    opt.range = parseRange(range);
    if (spell.area?.shape && spell.area.ft) {
      opt.area = { shape: spell.area.shape, ft: spell.area.ft };
      if (opt.range?.self) opt.range = { self: true, area: { ...opt.area } };
    }
    addCast(opt, key, spell, hit, dc, caster, level);
    if (spell.concentration) opt.concentration = true;
    if (key === "spare-the-dying") stabilise(opt, spell, level ?? 0);
  }
  const script = scriptKey(plainName(name));
  if (script) {
    const { kind, effect, ft } = FEATURES[script];
    opt.scripted = script;
    if (kind) opt.kind = kind;
    if (effect === "teleport" && ft) opt.ft = ft;
  }
  if (spell) {
    Object.assign(opt, effectsFor(opt, spell, dc));
    laterDamage(opt, spell);
    if (spell.area?.style) opt.areaStyle = spell.area.style;
    if (sightNeeded(spell)) opt.sight = true;
    addBuff(opt, name, spell);
    addAmounts(opt, spell);
    addChoice(opt, mainText(spell));
    if (opt.chooses) opt.targets ??= parseTargets(spell.description)?.targets;
    if (key === "fire-storm") scatter(opt);
  }
  return Object.assign(opt, extra);
}

/** "Each creature of your choice in a …", "choose up to six creatures in a …": the area takes nobody else. */
const CHOSEN =
  /\b(?:creatures? of (?:your|its|the [\w'’ ]+['’]s) choice (?:in|that are in)\b|choose up to \w+ creatures in\b|choose any creatures\b[^.]* that the spirits leave alone\b|creatures you choose there\b)/i;

/** Of an area that takes only whom its user picks, those are foes to be harmed or friends to be helped. */
export function addChoice(opt: Option, text: string): void {
  if ((opt.area || opt.range?.area) && CHOSEN.test(text)) {
    opt.chooses = opt.kind === "save" || opt.kind === "attack" ? "foes" : "friends";
  }
}

/** How the spell is rolled: an attack, a save or darts, with its damage. */
function addCast(
  opt: Option,
  key: string,
  spell: SpellRow,
  hit: number | null | undefined,
  dc: number | null | undefined,
  caster: MonsterRow | null | undefined,
  level: number | null | undefined,
): void {
  const { cast } = spell;
  if (cast?.attack) {
    opt.kind = "attack";
    if (typeof hit === "number") opt.hit = hit;
    if (opt.range?.normal && /\bmelee spell attack\b/i.test(mainText(spell))) opt.melee = true;
  } else if (cast?.save && !FRIENDLY.has(key)) {
    opt.kind = "save";
    if (typeof dc === "number") opt.dc = dc;
    opt.ability = asText(cast.save).toLowerCase() as AbilityKey;
    opt.halfOnSave = cast.halfOnSave === true;
  }
  const { dmg, beams } = statblockCantrip(caster, spell, level);
  opt.dmg = dmg;
  if (beams > 1) opt.targets = beams;
  const several = SEVERAL.get(key);
  if (several) opt.targets = several;
  const smite = opt.kind === "effect" && SMITES.test(mainText(spell));
  const anyway = smite || HURTS_ANYWAY.has(key);
  if (anyway || (opt.kind === "effect" && dmg.length && autoHits(key, spell))) {
    opt.kind = "attack";
    opt.autoHit = true;
    opt.targets ??= anyway ? 1 : 3;
    opt.darts = opt.targets;
  }
  // "Self" is where such a spell begins: the fire in your hand is thrown at somebody else.
  if (opt.range?.self && !opt.range.area && opt.kind !== "effect") opt.range = throwRange(spell);
  savedDamage(opt, spell);
  if (smite) opt.adds = true;
  if (smite) moreAgainst(opt, spell);
  chosenType(opt, spell);
}

/** Its ten cubes lie wherever its caster wants them: whoever is picked stands in one. */
function scatter(opt: Option): void {
  delete opt.area;
  opt.targets = CREATURES_MAX;
}

/** "Choose acid, cold, or fire": damage whose type is the caster's to choose. */
function chosenType(opt: Option, spell: SpellRow): void {
  if (!opt.dmg.some(({ type }) => !type)) return;
  const list = /\bchoose ((?:[a-z]+, )+(?:or )?[a-z]+)\b/i.exec(mainText(spell))?.[1];
  if (!list) return;
  opt.types = list.toLowerCase().split(/, (?:or )?/);
  const type = opt.types[0]!;
  opt.dmg = opt.dmg.map((group) => ({ ...group, type: group.type ?? type }));
}

/** "…or 1d8 more than that if the target is a fiend": the DM knows. */
function moreAgainst(opt: Option, spell: SpellRow): void {
  const [, dice, whom] = /\bor (\d+d\d+) more than that (if the target is [^.]{1,40})/i.exec(mainText(spell)) ?? [];
  if (dice && whom) opt.riders = [{ label: whom, when: "ask", dice, type: opt.dmg[0]?.type ?? null }];
}

/** "It makes another Wisdom saving throw. If it fails, it takes 4d10 psychic damage": no part of the first failure. */
function laterDamage(opt: Option, spell: SpellRow): void {
  if (opt.kind !== "save" || !opt.onFail?.repeat) return;
  const [first = "", later = ""] = mainText(spell).split(/\bmakes another\b/i);
  const [, dice, type] = /\bfail[^.]*?\btakes (\d+d\d+) ([a-z]+) damage/i.exec(later) ?? [];
  if (!dice || !type) return;
  opt.onFail = { ...opt.onFail, later: [{ dice, type: type.toLowerCase() }] };
  if (!first.includes(dice)) opt.dmg = opt.dmg.filter((group) => group.dice !== dice);
}

/** "You deal an extra 1d6 force damage to it whenever you hit it with an attack roll": what later hits gain. */
const LATER_HITS =
  /\bextra (\d+d\d+)(?: ([a-z]+))? damage (?:to it )?(?:whenever you hit it with an? (weapon )?attack|on a hit)\b/i;

/** What a spell that lies on a target, or on its caster, adds to every hit; null for any other. */
export function onHitOf(name: string, spell: SpellRow | null | undefined): (DamageRider & { weapon: boolean }) | null {
  const mark = spell && buffFor(name, spell)?.mark;
  const found = mark && LATER_HITS.exec(mainText(spell));
  if (!found) return null;
  const [all, dice, type, weapon] = found;
  const own = / on a hit$/i.test(all); // it blesses the caster's own weapons
  const on = own
    ? { label: `with ${mark}`, when: `self:mark:${mark}` }
    : { label: `on the target of ${mark}`, when: `target:mark:${mark}` };
  return { ...on, dice: dice!, type: type?.toLowerCase() ?? null, weapon: own || !!weapon } as DamageRider & {
    weapon: boolean;
  };
}

/** "Your hit deals an extra 2d8 radiant damage": it strikes whoever was just hit. */
const SMITES = /\bhit deals an extra \d+d\d+ /i;

/** How far a spell of range "Self" reaches from its caster; null when it goes where a weapon hits. */
function throwRange(spell: SpellRow): RangeSpec | null {
  const text = mainText(spell);
  const far = Number(/\b(?:within (\d+) feet of you|up to (\d+) feet away)\b/i.exec(text)?.slice(1).find(Boolean) ?? 0);
  if (far) return { normal: far, long: far };
  return /\bmelee spell attack\b/i.test(text) ? { reach: 5 } : null;
}

/** Damage that an attack's text deals only behind a save is no part of the hit: the DM says whom it strikes. */
function savedDamage(opt: Option, spell: SpellRow): void {
  if (opt.kind !== "attack" || opt.dmg.length < 2) return;
  const [hit = "", ...saved] = mainText(spell).split(/\bsaving throw\b/i);
  const ability = /\b([a-z]+) *$/i.exec(hit)?.[1];
  const behind = opt.dmg.filter(({ dice }) => !hit.includes(dice) && saved.join(" ").includes(dice));
  if (!ability || !behind.length) return;
  opt.dmg = opt.dmg.filter((group) => !behind.includes(group));
  opt.riders = behind.map((group) => ({ ...group, label: `on a failed ${ability} save`, when: "ask" }));
}

/** Spare the Dying works like a healer's kit. The 2024 printing reaches further with the caster's level. */
function stabilise(opt: Option, spell: SpellRow, level: number): void {
  const near = opt.range?.normal;
  const times = level >= 17 ? 8 : level >= 11 ? 4 : level >= 5 ? 2 : 1;
  const far: RangeSpec = near ? { normal: near * times, long: near * times } : { reach: 5 };
  Object.assign(opt, { kind: "check", std: "healers-kit", targets: 1, dmg: [] } satisfies Partial<Option>);
  if (!opt.range || (spell.edition === "one" && near)) opt.range = far;
}

function addBuff(opt: Option, name: string, spell: SpellRow): void {
  const buff = buffFor(name, spell);
  if (!buff) return;
  if (buff.mark && opt.kind === "effect") opt.mark = buff.mark;
  if (buff.failMark && opt.kind === "save" && !opt.onFail?.mark) {
    opt.onFail = effectOf({ ...opt.onFail, mark: buff.failMark });
  }
  if (!opt.area) opt.targets ??= buff.targets;
  if (buff.perLevel) {
    opt.targetsPerLevel = buff.perLevel;
    opt.targetsFrom = buff.from || (spell.level ?? 0);
  }
}

// ---------------------------------------------------------------- healing

// Rows never change, and a dozen readings of each begin here.
const mainTexts = new WeakMap<SpellRow, string>();

/** A spell's text without its paragraph about higher slots. */
export function mainText(spell: SpellRow | null | undefined): string {
  if (!spell) return "";
  let text = mainTexts.get(spell);
  if (text === undefined) {
    text = oneLine(spell.description).split(/(?:At Higher Levels|Using a Higher-Level Spell Slot)[.:]/i, 1)[0]!;
    mainTexts.set(spell, text);
  }
  return text;
}

const HEALS_WITH_MOD =
  /\bregains? (?:a number of )?hit points equal to (\d+d\d+) (?:\+|plus) your spellcasting ability modifier\b/i;
const HEALS = /\b(?:regains?|restores?|restoring) (\d+d\d+(?: ?\+ ?\d+)?) hit points\b/i;

/** The healing of a spell cast at a level, or null. `disciple`: a Life cleric casts it from the class's list. */
export function spellHeal(
  spell: SpellRow | null | undefined,
  abilMod: number,
  castLevel: number,
  disciple = false,
): SpellHealing | null {
  const modified = healDice(spell);
  const dice = modified ?? HEALS.exec(mainText(spell))?.[1]?.replace(/ /g, "");
  if (!dice) return null;
  const own = spell?.level ?? 0;
  const cast = Math.max(own, castLevel || 0);
  const withMod = modified !== null;
  const flat = (withMod ? abilMod : 0) + (disciple && own >= 1 ? 2 + cast : 0);
  return { expr: (upcastHealing(spell, cast, dice) ?? dice) + signed(flat), dice, withMod, flat };
}

/** The dice to which a healing spell's text adds the caster's modifier, or null. */
export function healDice(spell: SpellRow | null | undefined): string | null {
  return HEALS_WITH_MOD.exec(oneLine(spell?.description))?.[1] ?? null;
}

/** The dice to which a damage spell's text adds the caster's modifier, or null. */
export function spellDamageModDice(spell: SpellRow | null | undefined): string | null {
  const sentence = /\bdamage equal to (\d+d\d+) (?:\+|plus) your spellcasting ability modifier\b/i;
  return sentence.exec(mainText(spell))?.[1] ?? null;
}

/** Whether the character is a Life cleric whose spells heal more. */
export function discipleOfLife(s: Pick<Sheet, "features"> | null | undefined): boolean {
  return hasFeature(s, "Disciple of Life");
}

/** Turns an option into a heal, in place, when its spell reads as one. False when it does not. */
export function healFrom(opt: Option, spell: SpellRow | null | undefined, abilMod: number, disciple = false): boolean {
  const heal =
    opt.kind === "effect" || opt.kind === "heal" ? spellHeal(spell, abilMod, spell?.level ?? 0, disciple) : null;
  if (!heal) {
    // A plain number of hit points is healing, too; what only raises a maximum is not.
    const isPlain = opt.kind === "heal" && /\bregains \d+ hit points\b/i.test(mainText(spell));
    if (disciple && isPlain && opt.dmg[0]) {
      opt.dmg = [{ ...opt.dmg[0], dice: plus(opt.dmg[0].dice, 2 + (spell?.level ?? 0)) }];
      opt.discipleOfLife = true;
    }
    return false;
  }
  opt.kind = "heal";
  opt.dmg = [{ dice: heal.expr, type: "healing" }];
  if (disciple && spell?.level) opt.discipleOfLife = true;
  opt.targets ??= parseTargets(spell?.description)?.targets ?? 1;
  return true;
}

/** Adds the caster's modifier, in place, to the damage to which the spell's text adds it. */
export function damageModFrom(opt: Option, spell: SpellRow | null | undefined, abilMod: number): void {
  const dice = spellDamageModDice(spell)?.toLowerCase();
  if (!dice) return;
  opt.dmg = opt.dmg.map((group) =>
    group.dice.toLowerCase() === dice ? { ...group, dice: group.dice + signed(abilMod) } : group,
  );
}

// ---------------------------------------------------------------- darts

/** How many darts each of `picks` targets gets, dealt in turn from the first. */
export function dartShares(darts: number, picks: number): number[] {
  const whole = (n: number) => Math.max(0, Math.trunc(n) || 0);
  const [all, shares] = [whole(darts), whole(picks)];
  return Array.from({ length: shares }, (_, i) => Math.floor(all / shares) + (i < all % shares ? 1 : 0));
}

/** The damage of `k` darts as one roll. */
export function scaleDice(groups: readonly DamageDice[], k: number): DamageDice[] {
  const times = Math.max(1, Math.trunc(k) || 1);
  return listOf(groups).map(({ dice, type }) => {
    const terms = [
      ...asText(dice)
        .replace(/\s+/g, "")
        .matchAll(/([-+]?)(\d*)(d\d+)?/gi),
    ].filter(([term]) => /\d/.test(term));
    const scaled = terms.map(([, sign, n, die = ""], i) => {
      const count = times * Number(n || 1);
      return `${sign === "-" ? "-" : i ? "+" : ""}${count}${die}`;
    });
    return { dice: scaled.join("") || dice, type: type ?? null };
  });
}
