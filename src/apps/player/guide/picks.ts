// What a pick writes into a character's record, and what goes with the pick that it replaces. Pure, and the same for a pick
// by hand and at random; the caller reports the edit. The character's printing follows its species, class and background.

import { parseSkillChoice, provenance } from "../../../catalogue/data";
import type {
  BackgroundRow,
  CatalogueRow,
  ClassRow,
  ProvenanceStamp,
  RaceRow,
  SkillId,
  SubraceRow,
} from "../../../catalogue/rows";
import { classList, editionFromPicks, normalizeCharacterClasses } from "../../../character/charmodel";
import { classKeyOf, resolvePerClass, SPELL_LISTS } from "../../../character/spellstore";
import type { AbilityPick, CharacterRecord, PickStamps, SpellBucket, SpellListName } from "../../../character/types";
import { nameKey } from "../../../rules/grants";
import { own } from "../../../rules/tables";
import type { AbilityChoice, Sheet } from "../../../rules/types";

/** The picks that keep a stamp; feats have stamps by name. */
export type PickSlot = Exclude<keyof PickStamps, "feats">;

/** Notes which printing and book a pick was taken from; without it the rules may read a namesake. */
export function stamp(c: CharacterRecord, slot: PickSlot, row: CatalogueRow): void {
  c.pickEd ??= {};
  c.pickEd[slot] = provenance(row);
}

/** The character's printing is that of its class, else 2024 when its species or background is. */
function followEdition(c: CharacterRecord): void {
  c.edition = editionFromPicks(c.pickEd) ?? "one";
}

// ---------------------------------------------------------------- origins

type Origin = "race" | "subrace" | "background";

/** Drops what was placed and chosen for an origin that goes. */
function dropOrigin(c: CharacterRecord, slot: Origin): void {
  delete c.abilityPicks?.[slot];
  for (const id of Object.keys(c.choices ?? {})) if (id.startsWith(`${slot}:`)) delete c.choices[id];
  if (slot !== "background") delete c.raceSpells; // the next species would take them for its own
}

function dropSubrace(c: CharacterRecord): void {
  c.subrace = "";
  delete c.pickEd?.subrace;
  dropOrigin(c, "subrace");
}

/** Takes a species. The subrace, the increases, choices and spells of the old one go, also when it is the same again. */
export function takeRace(c: CharacterRecord, row: RaceRow): void {
  c.race = row.name;
  stamp(c, "race", row);
  dropSubrace(c);
  dropOrigin(c, "race");
  followEdition(c);
}

/** Takes a subrace, or none. The increases, choices and spells of the old one go. */
export function takeSubrace(c: CharacterRecord, row: SubraceRow | null): void {
  dropSubrace(c);
  if (!row) return;
  c.subrace = row.name;
  stamp(c, "subrace", row);
}

/** Takes a background; the increases and choices of the old one go. */
export function takeBackground(c: CharacterRecord, row: BackgroundRow): void {
  c.background = row.name;
  stamp(c, "background", row);
  dropOrigin(c, "background");
  followEdition(c);
}

// ---------------------------------------------------------------- the first class

/**
 * Takes the first class; the subclass goes. Another class than before also ends what was chosen for the old one, but for
 * the skills in `keep`: its own spells (`classKeys` are the casting classes), skills, expertise and hit-die rolls.
 */
export function takeClass(
  c: CharacterRecord,
  row: ClassRow,
  classKeys: readonly string[],
  keep: readonly SkillId[] = [],
): void {
  if (c.cls !== row.name) endClass(c, classKeys, keep);
  else keepSpells(c, row);
  c.cls = row.name;
  c.subclass = "";
  stamp(c, "cls", row);
  delete c.pickEd.subclass;
  normalizeCharacterClasses(c); // the class list has the stamp too
  followEdition(c);
}

/** A class that knows its spells in one printing prepares them in the other. What was chosen goes along. */
function keepSpells(c: CharacterRecord, { spellcasting }: ClassRow): void {
  if (!spellcasting?.model || classList(c).length > 1) return;
  const isKnown = spellcasting.model.includes("known");
  const [now, before] = isKnown ? (["known", "prepared"] as const) : (["prepared", "known"] as const);
  if (c.spells[now].length) return;
  c.spells[now] = c.spells[before];
  c.spells[before] = [];
}

function endClass(c: CharacterRecord, classKeys: readonly string[], keep: readonly SkillId[]): void {
  const isMix = classList(c).length > 1;
  const old = nameKey(c.cls);
  /** What the log says of a level that another class took. */
  const othersAt = (level: number) => {
    const taken = isMix ? c.levelLog?.[level] : null;
    return taken?.cls && nameKey(taken.cls) !== old ? taken : null;
  };

  if (isMix) {
    const going = firstClassSpells(c, classKeys);
    for (const list of SPELL_LISTS) c.spells[list] = c.spells[list].filter((name) => !going[list].includes(name));
    delete c.spells.byClass?.[classKeyOf(c.cls)];
  } else {
    c.spells = { cantrips: [], known: [], prepared: [], book: [], swaps: 0 };
    c.spellOptions = {}; // in a mix they may be another class's
  }
  c.skills = [...keep];
  c.expertise = Object.keys(c.levelLog ?? {}).flatMap((level) => othersAt(Number(level))?.expertise ?? []);
  if (!c.hp) return;
  const rolls = (c.hp.rolls ?? []).map((roll, i) => (othersAt(i + 2) ? roll : null));
  c.hp.rolls = rolls.slice(0, rolls.findLastIndex((roll) => roll !== null) + 1);
}

/** The names on each list that are the first class's and no other's. */
function firstClassSpells(c: CharacterRecord, classKeys: readonly string[]): SpellBucket {
  const { spells } = c;
  const key = classKeyOf(c.cls);
  const others = classKeys.filter((other) => other !== key).flatMap((other) => own(spells.byClass, other) ?? []);
  const namesOf = (list: SpellListName): string[] => {
    if (classList(c).length < 2) return spells[list];
    const owned = resolvePerClass(spells, list, classKeys, classKeys[0] ?? "").get(key) ?? [];
    return owned.filter((name) => !others.some((bucket) => bucket[list].includes(name)));
  };
  return {
    cantrips: namesOf("cantrips"),
    known: namesOf("known"),
    prepared: namesOf("prepared"),
    book: namesOf("book"),
  };
}

// ---------------------------------------------------------------- expertise

/**
 * Sets or clears expertise. From then on each pick counts as the player's own, unless one waits that is not applied. A new
 * pick takes the place of those whose proficiency has gone: they would double too if it came back.
 */
export function flipExpertise(c: CharacterRecord, s: Pick<Sheet, "skillProf" | "expertiseGrant">, id: string): void {
  c.expertise = c.expertise.includes(id)
    ? c.expertise.filter((one) => one !== id)
    : [...c.expertise.filter((one) => own(s.skillProf, one)), id];
  if (!s.expertiseGrant.dropped.length) c.expertiseOwnLevel = true;
}

// ---------------------------------------------------------------- feats

/** Adds a feat with its stamp, once. */
export function addFeat(c: CharacterRecord, name: string, stamp: ProvenanceStamp): void {
  if (!Array.isArray(c.feats)) c.feats = [];
  if (!c.feats.includes(name)) c.feats.push(name);
  c.pickEd ??= {};
  c.pickEd.feats = { ...c.pickEd.feats, [name]: stamp };
}

// ---------------------------------------------------------------- ability increases

/** Stores the picks of one source, a spec at a time; the others stay. */
export function placeIncrease(
  c: CharacterRecord,
  { source }: Pick<AbilityChoice, "source">,
  picks: ReadonlyMap<number, AbilityPick>,
): void {
  const stored = [...(own(c.abilityPicks, source) ?? [])];
  for (const [at, pick] of picks) {
    while (stored.length < at) stored.push({});
    stored[at] = pick;
  }
  c.abilityPicks = { ...c.abilityPicks, [source]: stored };
}

// ---------------------------------------------------------------- before a new class is taken

/** The class skills that the character may keep in a new class: those it offers, as many as it lets the player pick. */
export function classChangeKeeps(c: CharacterRecord, row: ClassRow): SkillId[] {
  const { n, from } = parseSkillChoice(row.proficiencies?.skills);
  const held = (c.skills ?? []).map((id) => from.find((offered) => offered === id));
  return held.filter((id) => id !== undefined).slice(0, n);
}

/** How many spells a change of the first class takes: different names over all lists, or only that class's where others cast too. */
export function spellCount(c: CharacterRecord, classKeys: readonly string[]): number {
  return new Set(Object.values(firstClassSpells(c, classKeys)).flat()).size;
}

/** The classes that a player may take: no sidekicks, unless `keep` says so of one already held. */
export function pcClassRows(list: readonly ClassRow[], keep?: (row: ClassRow) => boolean): ClassRow[] {
  return list.filter((row) => !`${row.name}`.endsWith(" Sidekick") || keep?.(row));
}
