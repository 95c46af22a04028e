// What a character can do, read from its sheet: weapons, spells, features, and what each costs.

import type { SpellRow } from "../catalogue/rows";
import type { CharacterRecord, WeaponRow } from "../character/types";
import { asText } from "../core/geo";
import type { Sheet, SheetFeature, SheetResource } from "../rules/types";
import { type AttackMaths, unarmedWeapon } from "./attack";
import { effectOf } from "./effects";
import { FEATURES, type FeatureHolder, type ScriptKey, scriptKey } from "./features";
import {
  classifyFeature,
  damageGroups,
  listOf,
  type Option,
  type OptionCost,
  type ResourceCost,
  type SlotCost,
  type SlotPool,
  signed,
  slotFromCastingTime,
  slug,
  uniqueIds,
  withStandard,
} from "./options";
import type { RangeSpec } from "./range";
import { damageModFrom, discipleOfLife, healFrom, type SpellContext, spellOption } from "./spelloptions";

/** What the caller lends. Without a function its answers count as none. */
export interface SheetContext extends SpellContext, Partial<Pick<AttackMaths, "computeAttack" | "featureDice">> {}

/**
 * A character's own options and then the standard ones. Weapon ids count every stored row, nameless ones too. `ch` is the
 * sheet's own character when it is left out.
 */
export function sheetOptions(s: Sheet, ch?: CharacterRecord | null, lent?: SheetContext | null): Option[] {
  const character = ch ?? s.char;
  const ctx = lent ?? {};
  const weapons = weaponOptions(s, character, ctx);
  const { options: features, grants } = featureOptions(s, weapons, ctx);
  const own = [...weapons, ...stabiliseOptions(character), ...spellOptions(s, character, ctx), ...features];
  return withStandard(uniqueIds(own), grants);
}

// ---------------------------------------------------------------- weapons

function weaponOptions(s: Sheet, ch: CharacterRecord, ctx: SheetContext): Option[] {
  const stored = listOf(ch?.weapons);
  const rows = stored.some((row) => row?.unarmed) ? stored : [...stored, unarmedWeapon()];
  return rows.flatMap((row, i) => (row?.name ? [weaponOption(s, row, i, ctx)] : []));
}

function weaponOption(s: Sheet, row: WeaponRow, i: number, ctx: SheetContext): Option {
  const numbers = ctx.computeAttack?.(s, row);
  const type = numbers?.dmgType || row.dmgType || null;
  const opt: Option = {
    id: row.unarmed ? "w:unarmed" : `w:${i}`,
    name: row.name,
    slot: "action",
    kind: "attack",
    range: weaponRange(row, numbers?.range || row.range),
    dmg: damageGroups([{ dice: numbers ? numbers.dmgExpr : row.dmg1, type }]),
    text: listOf(row.props).join(", "),
  };
  if (numbers) {
    opt.hit = numbers.atk;
    if (s.critMin && s.critMin < 20) opt.critMin = s.critMin;
    if (numbers.abil) opt.ability = numbers.abil;
  }
  const sneaky = !row.unarmed && (row.ranged || hasProperty(row, "finesse"));
  const dice = sneaky ? ctx.featureDice?.(s, "Sneak Attack") : null;
  if (dice) opt.riders = [{ label: "Sneak Attack", when: "sneak", dice, type: row.dmgType || null }];
  return opt;
}

/** Whether a weapon has a property, which the data may follow with a value: "Thrown (range 20/60)". */
const hasProperty = (row: WeaponRow, name: string) =>
  listOf(row.props).some(
    (property) =>
      asText(property)
        .trim()
        .split(/[\s|(]/, 1)[0]!
        .toLowerCase() === name,
  );

function weaponRange(row: WeaponRow, text: string): RangeSpec {
  const [, normal, long] = /^\s*(\d+)\s*\/\s*(\d+)/.exec(text ?? "") ?? [];
  return {
    ...(!row.ranged && { reach: hasProperty(row, "reach") ? 10 : 5 }),
    ...(normal && { normal: Number(normal), long: Number(long) }),
  };
}

// ---------------------------------------------------------------- stabilising

function stabiliseOptions(ch: CharacterRecord): Option[] {
  const check = (std: "stabilize" | "healers-kit", name: string, text: string): Option => ({
    id: `std:${std}`,
    name,
    slot: "action",
    kind: "check",
    range: { reach: 5 },
    dmg: [],
    text,
    std,
    targets: 1,
  });
  const byHand = "Wisdom (Medicine) check DC 10 - a dying creature within 5 ft becomes stable";
  return [
    check("stabilize", "Stabilize", byHand),
    ...(hasKit(ch) ? [check("healers-kit", "Healer's Kit", "stabilize a dying creature within 5 ft - no check")] : []),
  ];
}

function hasKit(ch: CharacterRecord): boolean {
  // Records from other programs may list plain names, or keep them under "items".
  const items = (ch as { items?: unknown } | null)?.items;
  const entries: unknown[] = [...(Array.isArray(items) ? items : []), ...listOf(ch?.inventory)];
  return entries.some((entry) => {
    const { name, qty } = (typeof entry === "string" ? { name: entry } : (entry ?? {})) as {
      name?: unknown;
      qty?: unknown;
    };
    return qty !== 0 && /^healer'?s kit\b/i.test(String(name ?? "").replace(/’/g, "'"));
  });
}

// ---------------------------------------------------------------- spells

/** The numbers of whoever gives a spell. */
interface Caster {
  atk?: number | null;
  dc?: number | null;
  abilMod?: number | null;
  feat?: string; // counts the free casts of a feat, species or book
}

/** The slots that a character can spend, the class tables' first. */
function slotPoolsOf(s: Sheet): SlotPool[] {
  const any = (slots: readonly number[] | undefined) => slots?.some((n) => n > 0);
  const pact = s.pactMagic;
  return [
    ...(any(s.spellSlots) ? [{ slots: [...s.spellSlots], store: "slots" as const }] : []),
    ...(pact && any(pact.slots) ? [{ slots: [...pact.slots], store: pact.store ?? "slots", pact: true as const }] : []),
  ];
}

function spellOptions(s: Sheet, ch: CharacterRecord, ctx: SheetContext): Option[] {
  const { casting } = s;
  const pools = slotPoolsOf(s);
  const listed = new Set<string>();
  const out: Option[] = [];

  const slotCost = (level: number): SlotCost => ({ slot: true, level, slots: [...listOf(s.spellSlots)], pools });
  const freeCost = (res: string, max: number): ResourceCost => ({ res, n: 1, max, name: "free cast (long rest)" });

  /** The spell's row and option; null when casting takes longer than a turn. */
  const option = (name: string, by: Caster, costOf: (spell: SpellRow | null) => OptionCost | null) => {
    const spell = ctx.spellLookup?.(name) ?? null;
    const slot = spell ? slotFromCastingTime(spell.casting_time) : "action";
    if (!slot) return null;
    const cost = costOf(spell);
    return { spell, opt: spellOption(name, spell, slot, by.atk, by.dc, cost && { cost }, null, s.level || 1) };
  };

  /** Lists a cast that takes no slot. */
  const free = (name: string, by: Caster, res: string, max: number) => {
    const made = option(name, by, () => freeCost(res, max));
    if (!made) return;
    healFrom(made.opt, made.spell, by.abilMod ?? 0);
    out.push({ ...made.opt, id: `${made.opt.id}:free`, name: `${name} (free cast)` });
  };

  const ofClass: Caster = { atk: casting?.atk ?? null, dc: casting?.dc ?? null, abilMod: casting?.abilMod ?? 0 };
  const { cantrips, known, prepared } = ch?.spells ?? {};
  for (const name of [cantrips, known, prepared, casting?.grantedNames].flatMap((names) => listOf(names))) {
    if (!name || listed.has(name.toLowerCase())) continue;
    listed.add(name.toLowerCase());
    const made = option(name, ofClass, (spell) => (spell?.level ? slotCost(spell.level) : null));
    if (!made) continue;
    const { opt, spell } = made;
    damageModFrom(opt, spell, ofClass.abilMod ?? 0);
    const heals = healFrom(opt, spell, ofClass.abilMod ?? 0, discipleOfLife(s));
    if (!heals && opt.scripted === "healing-word" && spell) {
      const dice = spell.edition === "one" ? "2d4" : "1d4";
      Object.assign(opt, { dmg: [{ dice: dice + signed(ofClass.abilMod ?? 0), type: "healing" }], targets: 1 });
    }
    out.push(opt);
  }

  for (const { spell, key, max } of listOf(s.classFreeCasts)) free(spell, ofClass, key, max);

  const extra = (name: string | null | undefined, by: Caster) => {
    if (!name) return;
    const level = ctx.spellLookup?.(name)?.level ?? 0;
    if (by.feat && level > 0) free(name, by, `feat:${by.feat}:${name}`, 1);
    if (listed.has(name.toLowerCase()) || (level > 0 && !pools.length)) return;
    const made = option(name, by, () => (level > 0 ? slotCost(level) : null));
    if (!made) return;
    listed.add(name.toLowerCase());
    healFrom(made.opt, made.spell, by.abilMod ?? 0);
    out.push(made.opt);
  };
  const { featCasting: feat } = s;
  for (const name of [...listOf(feat?.cantrips), ...listOf(feat?.spells)]) {
    extra(name, { ...feat, feat: feat?.feat || "feat" });
  }
  for (const card of listOf(s.grantCasting)) {
    for (const name of [...listOf(card.cantrips), ...listOf(card.spells).map((spell) => spell.name)]) {
      extra(name, { ...card, feat: card.key });
    }
  }
  for (const { name } of listOf(s.bonusSpells)) extra(name, ofClass);
  return out;
}

// ---------------------------------------------------------------- features

function featureOptions(
  s: Sheet,
  weapons: readonly Option[],
  ctx: SheetContext,
): { options: Option[]; grants: string[] } {
  const grants: string[] = [];
  const traits = new Set<string>();
  const options = listOf(s.features).flatMap((feature) => {
    if (!feature?.name) return [];
    const key = slug(feature.name);
    // A lineage prints some traits of its species again.
    if (feature.kind === "race" && traits.has(key)) return [];
    if (feature.kind === "race") traits.add(key);
    const script = featureKey(feature);
    if (script) grants.push(...(FEATURES[script].grants ?? []));
    return featureOption(s, feature, script, weapons, ctx);
  });
  return { options, grants };
}

/** The Hunter has a feature that is called Multiattack, too: it is not that of a stat block. */
const featureKey = ({ name }: SheetFeature): ScriptKey | "" => {
  const key = scriptKey(name);
  return key === "multiattack" ? "" : key;
};

/** What tells when a feature is used. Of a choice between fighting styles only the one taken counts. */
function toldBy(s: Sheet, { name, text }: SheetFeature): string {
  if (!/fighting style$/i.test(name.trim())) return text ?? "";
  const taken = listOf(s.fightingStyles).map((style) => `${style.name}.`.toLowerCase());
  return (text ?? "")
    .split(/\n+/)
    .filter((paragraph) => taken.some((style) => paragraph.trim().toLowerCase().startsWith(style)))
    .join("\n");
}

function featureOption(
  s: Sheet,
  feature: SheetFeature,
  key: ScriptKey | "",
  weapons: readonly Option[],
  ctx: SheetContext,
): Option[] {
  const script = key ? FEATURES[key] : null;
  const text = feature.text ?? "";
  const opt: Option = {
    id: `f:${slug(feature.name)}`,
    name: feature.name,
    slot: script?.slot ?? classifyFeature(toldBy(s, feature)),
    kind: script?.kind ?? "effect",
    range: { ...(script?.range ?? { self: true }) },
    dmg: [],
    text,
    src: feature.src || "",
  };
  let cost = resourceFor(s, script?.res ?? [], feature.name);
  const pool =
    opt.slot === "passive" ? undefined : listOf(s.resources).find((r) => r.pool && sameSlug(r.name, feature.name));
  if (pool) {
    const { key: res, max, name } = pool;
    cost = { res, n: 1, max, name };
    Object.assign(opt, {
      kind: "heal",
      range: { reach: 5 },
      targets: 1,
      poolRes: { res, max, name },
    } satisfies Partial<Option>);
  }
  if (slug(feature.name) !== "channel-divinity") {
    if (!cost && spendsChannelDivinity(feature)) cost = resourceFor(s, ["channel_divinity"], "");
    if (cost?.res === "channel_divinity" && opt.slot === "passive") opt.slot = "free";
  }
  if (cost) opt.cost = cost;
  if (key === "divine-spark") return divineSpark(s, opt);
  if (key) {
    opt.scripted = key;
    if (script?.targets) opt.targets = script.targets;
    if (script?.heals) opt.dmg = [{ dice: script.heals(holderOf(s, feature, ctx)), type: "healing" }];
    Object.assign(opt, PARTICULARS.get(key)?.(s, feature, weapons));
  }
  return [opt];
}

const sameSlug = (a: string, b: string) => slug(a) === slug(b);

/** A use of the first of these resources that the character has, else of the one named like the feature. */
function resourceFor(s: Sheet, keys: readonly string[], name: string): ResourceCost | null {
  const resources = listOf(s.resources);
  const byKey = keys.map((key) => resources.find((r) => r.key === key)).find(Boolean);
  const found: SheetResource | undefined = byKey ?? resources.find((r) => name !== "" && sameSlug(r.name, name));
  return found && !found.pool ? { res: found.key, n: 1, max: found.max, name: found.name } : null;
}

const EXPENDS = /\bexpends? (?:a|one) use of (?:your|this class['’]?s) channel divinity\b/i;

const spendsChannelDivinity = ({ name, text }: SheetFeature) =>
  /^channel divinity:/i.test(name) || EXPENDS.test(`${name} ${text ?? ""}`.replace(/\s+/g, " "));

/** Levels in a class; the character's own where it holds none. */
function classLevel(s: Sheet, name: string): number {
  return s.classEntries?.find((entry) => entry.name === name || entry.def?.name === name)?.level || s.level || 1;
}

function clericDc(s: Sheet): number {
  const own = s.casting?.perClass?.find((entry) => entry.name === "Cleric")?.dc;
  return own ?? s.casting?.dc ?? 8 + (s.prof ?? 2) + (s.mods?.wis ?? 0);
}

/** Who has a feature of a class or subclass, for the feature's own rules. */
function holderOf(s: Sheet, { name, src }: SheetFeature, ctx: SheetContext): FeatureHolder {
  const entry = s.classEntries?.find((one) => [one.name, one.def?.name, one.subclass].includes(src));
  const ed = entry?.def?.edition ?? s.editionRef ?? "classic";
  return { level: entry?.level || s.level || 1, ed, mods: s.mods ?? {}, die: ctx.featureDice?.(s, name) ?? "" };
}

/** What some scripted features get beside their row of the table. */
const PARTICULARS = new Map<ScriptKey, (s: Sheet, f: SheetFeature, weapons: readonly Option[]) => Partial<Option>>([
  [
    "flurry",
    (_s, _f, weapons) => {
      const fist = weapons.find((opt) => opt.id === "w:unarmed");
      if (!fist) return {};
      const { hit, dmg, range } = structuredClone(fist);
      return { dmg, range, ...(hit !== undefined && { hit }) };
    },
  ],
  ["turn-undead", turnUndead],
  [
    "preserve-life",
    (s) => ({ kind: "heal", range: { normal: 30, long: 30 }, targets: 8, pool: 5 * classLevel(s, "Cleric") }),
  ],
]);

function turnUndead(s: Sheet): Partial<Option> {
  const sears = listOf(s.features).some((f) => f.name?.trim().toLowerCase() === "sear undead");
  return {
    kind: "save",
    ability: "wis",
    dc: clericDc(s),
    halfOnSave: false,
    range: { self: true, area: { shape: "radius", ft: 30 } },
    onlyType: "undead",
    onFail: effectOf({ conds: ["frightened", "incapacitated"], rounds: 10 }),
    dmg: sears ? [{ dice: `${Math.max(1, s.mods?.wis ?? 0)}d8`, type: "radiant" }] : [],
  };
}

/** Divine Spark heals or harms, as its user picks: three options for the one feature. */
function divineSpark(s: Sheet, feature: Option): Option[] {
  const level = classLevel(s, "Cleric");
  const dice = `${1 + [7, 13, 18].filter((from) => level >= from).length}d8${signed(s.mods?.wis ?? 0)}`;
  const spark = (word: "heal" | "radiant" | "necrotic"): Option => ({
    ...feature,
    id: `f:divine-spark:${word}`,
    name: `Divine Spark (${word})`,
    slot: "action",
    kind: word === "heal" ? "heal" : "save",
    range: { normal: 30, long: 30 },
    dmg: [{ dice, type: word === "heal" ? "healing" : word }],
    targets: 1,
    scripted: "divine-spark",
    ...(feature.cost && { cost: { ...feature.cost } }),
    ...(word !== "heal" && { ability: "con", dc: clericDc(s), halfOnSave: true }),
  });
  return [spark("heal"), spark("radiant"), spark("necrotic")];
}
