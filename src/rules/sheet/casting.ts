// Spellcasting: each class that casts with its own numbers, the slots they share, and the sums of the mix.

import { editionOf } from "../../catalogue/data";
import type { AbilityKey, AbilityMap, ClassRow, FeatureRow, PerLevel, SubclassRow } from "../../catalogue/rows";
import { classKeyOf, resolvePerClass, SPELL_LISTS } from "../../character/spellstore";
import type { CharacterRecord, SpellListName } from "../../character/types";
import { findSubclass } from "../classes";
import { optionCantrips } from "../effects";
import { leadingInt } from "../grants";
import {
  casterLevelContribution,
  casterLevelParts,
  combinedCasterLevel,
  grantedSpells,
  grantOptions,
  preparedFromFormula,
  savantSpells,
  sharedSlots,
  spellSecrets,
  splitCasters,
  thirdCasterDef,
  withBackgroundList,
} from "../spellcasting";
import { canSwapOnLevel, maxSpellLevel, perRow, spellbookSize, tableNum, usesSpellbook } from "../tables";
import type { CastingClass, GrantedSpell, PactMagic, Sheet, SheetCasting, SheetClassEntry } from "../types";
import type { Build } from "./picks";

type Before = Pick<
  Sheet,
  "subclass" | "oneSources" | "bg" | "classEntries" | "mods" | "prof" | "itemBonus" | "featureOptions"
>;

const NO_SLOTS = (): number[] => [0, 0, 0, 0, 0, 0, 0, 0, 0];

const atLevel = (values: PerLevel | null | undefined, level: number): number => leadingInt(values?.[level - 1]);

// ---------------------------------------------------------------- rituals

const RITUAL_CLASS = /^\s*(?:bard|cleric|druid|wizard|artificer)\s*$/i;
const RITUAL_BOOK = /pact of the tome|book of ancient secrets/i;

/** Whether a text stands anywhere in a value, be it as a name. */
function mentions(value: unknown, text: RegExp): boolean {
  if (typeof value === "string") return text.test(value);
  if (!value || typeof value !== "object") return false;
  return Object.entries(value).some(([name, part]) => text.test(name) || mentions(part, text));
}

/** Whether a class casts rituals; the 2014 Warlock does with its book, wherever the character has noted that. */
function ritualCaster(def: ClassRow, ch: CharacterRecord): boolean {
  if (editionOf(def) === "one" || RITUAL_CLASS.test(def.name)) return true;
  if ((ch.feats ?? []).some((feat) => /ritual caster/i.test(feat))) return true;
  if (!/^\s*warlock\s*$/i.test(def.name)) return false;
  const { notes: _notes, story: _story, portrait: _portrait, ...rest } = ch; // what a player wrote decides nothing
  return mentions(rest, RITUAL_BOOK);
}

// ---------------------------------------------------------------- one class

/** A pact caster's slots are told by two columns of its table. */
function ownSlotsOf(def: ClassRow, level: number, pactCount: number | null, pactLevel: number | null): number[] {
  if (def.spellcasting?.progression === "pact" && pactCount !== null && pactLevel !== null)
    return NO_SLOTS().map((_, i) => (i === pactLevel - 1 ? pactCount : 0));
  return (def.table?.spell_slots?.[level - 1] as number[] | undefined) ?? NO_SLOTS();
}

/** "You learn one additional druid cantrip of your choice", as the Circle of the Land does. */
const addsCantrip = perRow(({ text }: FeatureRow) =>
  /\blearn one (?:more|additional) \w+ cantrip of your choice\b/i.test(text ?? ""),
);

/** Cantrips that a subclass adds to its class's own. */
const subclassCantrips = (subclass: SubclassRow | null, level: number): number =>
  (subclass?.features ?? []).filter((feature) => (feature.level ?? 0) <= level && addsCantrip(feature)).length;

/** What a class's spellcasting allows at one of its levels, reached or not; the scores and the character aside. */
export type ClassCastingNumbers = Pick<
  CastingClass,
  | "def"
  | "model"
  | "ownSlots"
  | "maxLevel"
  | "cantripsMax"
  | "knownMax"
  | "preparedMax"
  | "prepares"
  | "listKey"
  | "max"
  | "secrets"
  | "hasCantrips"
  | "swap"
  | "book"
  | "bookMax"
  | "savant"
  | "pactCount"
  | "pactLevel"
>;

/** A class's spellcasting at a level; null for a class that casts neither by itself nor through the subclass. */
export function castingOne(
  cls: ClassRow | null,
  subclass: SubclassRow | null,
  level: number,
  mods: Partial<AbilityMap<number>>,
  featureOptions?: Sheet["featureOptions"],
): ClassCastingNumbers | null {
  const def = thirdCasterDef(cls, subclass);
  const sc = def?.spellcasting;
  if (!def || !sc?.ability) return null;

  const model = sc.model ?? null;
  const prepares = model !== "known" && model !== "pact-known";
  const pactCount = tableNum(def, "Spell Slots", level);
  const pactLevel = tableNum(def, "Slot Level", level);
  const ownSlots = ownSlotsOf(def, level, pactCount, pactLevel);
  const maxLevel = maxSpellLevel(ownSlots);
  const prepared = () =>
    atLevel(sc.prepared_progression, level) ||
    preparedFromFormula(sc.prepared_formula, level, mods, def.name === "Artificer") ||
    0;
  const secrets = spellSecrets(def, subclass, level);
  const ofClass = prepares ? prepared() : atLevel(sc.spells_known, level);
  const max = maxLevel ? ofClass + secrets.more : 0; // without a slot there is no spell
  const book = usesSpellbook(def);
  const savant = savantSpells(subclass, level, (at) => maxSpellLevel(ownSlotsOf(def, at, null, null)));
  const options = optionCantrips({ featureOptions }, def.name);
  return {
    def,
    model,
    ownSlots,
    maxLevel,
    cantripsMax: atLevel(sc.cantrips_known, level) + options + subclassCantrips(subclass, level),
    knownMax: prepares ? null : max,
    preparedMax: prepares ? max : null,
    prepares,
    listKey: prepares ? "prepared" : "known",
    max,
    secrets,
    hasCantrips: !!sc.cantrips_known?.length,
    swap: canSwapOnLevel(sc),
    book,
    bookMax: book ? spellbookSize(level) + savant.more : 0,
    savant,
    pactCount,
    pactLevel,
  };
}

/** A class entry's casting with the character's own numbers; null for a class that does not cast. */
function castingClassOf(
  { ch }: Build,
  s: Before,
  entry: SheetClassEntry,
): Omit<CastingClass, "picked" | "spells"> | null {
  const numbers = castingOne(entry.def, subclassOf(s, entry), entry.level, s.mods, s.featureOptions);
  const sc = numbers?.def.spellcasting;
  if (!numbers || !sc?.ability) return null;

  const { level } = entry;
  const { def } = numbers;
  const abil = sc.ability.toLowerCase() as AbilityKey;
  const abilMod = s.mods[abil] ?? 0;
  return {
    ...numbers,
    name: def.name,
    level,
    listName: sc.list || def.name,
    schools: sc.schools ?? null,
    key: classKeyOf(def.name),
    abil,
    abilMod,
    dc: 8 + s.prof + abilMod + s.itemBonus.spellDc,
    atk: s.prof + abilMod + s.itemBonus.spellAtk,
    progression: sc.progression ?? "",
    pact: sc.progression === "pact",
    ritualCaster: ritualCaster(def, ch),
    prepFormula: sc.prepared_formula ?? null,
    adds: casterLevelContribution(def, level),
  };
}

/** The subclass of any class held. */
const subclassOf = (s: Pick<Sheet, "subclass" | "oneSources">, entry: SheetClassEntry): SubclassRow | null =>
  entry.first ? s.subclass : findSubclass(entry.def, entry.subclass, entry.subSource, s.oneSources);

// ---------------------------------------------------------------- the mix

/** Every class that casts, with how many of the stored spells are its own. */
function castingClassesOf(
  build: Build,
  s: Before,
): Pick<Sheet, "castingClasses" | "spellClassKeys" | "spellPrimaryKey"> {
  const casters = s.classEntries.map((entry) => castingClassOf(build, s, entry));
  // A class whose row is not loaded may cast: its spells stay its own until it is back.
  const spellClassKeys = s.classEntries
    .map(({ def, name }, i) => casters[i]?.key ?? (def ? "" : classKeyOf(name)))
    .filter(Boolean);
  const casting = casters.filter((caster) => caster !== null);
  const spellPrimaryKey = casting[0]?.key ?? "";
  const owners = SPELL_LISTS.map(
    (list) => [list, resolvePerClass(build.ch.spells ?? {}, list, spellClassKeys, spellPrimaryKey)] as const,
  );
  const forEachList = <Value>(value: (names: string[]) => Value, key: string) =>
    Object.fromEntries(owners.map(([list, names]) => [list, value(names.get(key) ?? [])])) as Record<
      SpellListName,
      Value
    >;
  return {
    castingClasses: casting.map((caster) => ({
      ...caster,
      picked: forEachList((names) => names.length, caster.key),
      spells: forEachList((names) => names, caster.key),
    })),
    spellClassKeys,
    spellPrimaryKey,
  };
}

/** The pact slots; a pool of their own only beside other slots that can be spent. */
function pactMagicOf(pact: CastingClass | undefined, shared: readonly number[] | null): PactMagic | null {
  if (!pact) return null;
  const { name, level, ownSlots: slots, pactLevel: slotLevel, pactCount: count, abil, abilMod, dc, atk } = pact;
  const separate = !!shared && maxSpellLevel(shared) > 0;
  const store = separate ? "pactSlots" : "slots";
  return { name, level, slots, slotLevel, count, abil, abilMod, dc, atk, store, separate };
}

const sum = (numbers: readonly number[]): number => numbers.reduce((total, n) => total + n, 0);

/** The sum of those that have a number; null when none has. */
const sumOrNone = (numbers: readonly (number | null)[]): number | null =>
  numbers.every((n) => n === null) ? null : sum(numbers.map((n) => n ?? 0));

/** The spells without those that an earlier class brings already; one kept prepared comes before one that may be picked. */
function onceEach(spells: readonly GrantedSpell[]): GrantedSpell[] {
  const held = new Map<string, GrantedSpell>();
  for (const kind of ["granted", "expanded"] as const)
    for (const spell of spells) {
      const key = spell.name.toLowerCase();
      if (spell.kind === kind && !held.has(key)) held.set(key, spell);
    }
  return [...held.values()];
}

function castingOf(
  { ch }: Build,
  s: Before,
  mix: Pick<Sheet, "castingClasses" | "spellClassKeys" | "spellPrimaryKey" | "casterLevel" | "spellSlots">,
): SheetCasting | null {
  const all = mix.castingClasses;
  const [primary] = all;
  if (!primary) return null;
  const subclasses = s.classEntries.map((entry) => ({ ...entry, row: subclassOf(s, entry) }));
  const spells = onceEach(
    subclasses.flatMap(({ name, row, level }) =>
      grantedSpells(row, level, ch.spellOptions).map((spell) => ({ ...spell, cls: name, subclass: row?.name })),
    ),
  );
  const granted = spells.filter((spell) => spell.kind === "granted");
  const expanded = withBackgroundList(
    spells.filter((spell) => spell.kind === "expanded"),
    s.bg,
  );
  const slots = primary.pact ? primary.ownSlots : mix.spellSlots;
  return {
    abil: primary.abil,
    abilMod: primary.abilMod,
    dc: primary.dc,
    atk: primary.atk,
    model: primary.model,
    progression: primary.progression,
    pact: primary.pact,
    prepares: primary.prepares,
    listKey: primary.listKey,
    maxLevel: primary.maxLevel,
    swap: primary.swap,
    prepFormula: primary.prepFormula,
    schools: primary.schools,
    className: primary.name,
    slots,
    cantripsMax: sum(all.map((c) => c.cantripsMax)),
    max: sum(all.map((c) => c.max)),
    bookMax: sum(all.map((c) => c.bookMax)),
    knownMax: sumOrNone(all.map((c) => c.knownMax)),
    preparedMax: sumOrNone(all.map((c) => c.preparedMax)),
    hasCantrips: all.some((c) => c.hasCantrips),
    book: all.some((c) => c.book),
    ritualCaster: all.some((c) => c.ritualCaster),
    multiclass: all.length > 1,
    classNames: all.map((c) => c.listName),
    slotMaxLevel: maxSpellLevel(slots),
    pickMaxLevel: Math.max(...all.map((c) => c.maxLevel)),
    casterLevel: mix.casterLevel,
    perClass: all,
    primaryKey: mix.spellPrimaryKey,
    classKeys: [...mix.spellClassKeys],
    attributed: ch.spells?.attributed === "migrated" ? "migrated" : "exact",
    granted,
    grantedNames: granted.map((spell) => spell.name),
    expanded,
    expandedNames: expanded.map((spell) => spell.name),
    grantOptions: subclasses.flatMap(({ row, level }) => grantOptions(row, level, ch.spellOptions)),
  };
}

const FIRST_SPELLS: ReadonlyMap<string, number> = new Map([
  ["half", 2],
  ["third", 3],
]);

/** The class level at which a class that has nothing to cast with yet begins to; null once it casts. */
function laterOf(casting: SheetCasting | null): Sheet["castingLater"] {
  if (!casting || casting.multiclass) return null;
  const { slotMaxLevel, cantripsMax, max, bookMax, granted, className } = casting;
  if (slotMaxLevel || cantripsMax || max || bookMax || granted.length) return null;
  return { className, level: FIRST_SPELLS.get(casting.progression.toLowerCase()) ?? 0 };
}

/** Spellcasting of the whole character. */
export function spellcastingOf(
  build: Build,
  s: Before,
): Pick<
  Sheet,
  | "castingClasses"
  | "spellClassKeys"
  | "spellPrimaryKey"
  | "casterLevel"
  | "casterParts"
  | "spellSlots"
  | "pactMagic"
  | "casting"
  | "castingLater"
> {
  const classes = castingClassesOf(build, s);
  const { table, pact } = splitCasters(classes.castingClasses);
  const casterLevel = combinedCasterLevel(table);
  const spellSlots = sharedSlots(table);
  const casting = castingOf(build, s, { ...classes, casterLevel, spellSlots });
  const castingLater = laterOf(casting);
  return {
    ...classes,
    casterLevel,
    casterParts: casterLevelParts(classes.castingClasses),
    spellSlots,
    pactMagic: pactMagicOf(pact[0], table.length ? spellSlots : null),
    casting: castingLater ? null : casting,
    castingLater,
  };
}
