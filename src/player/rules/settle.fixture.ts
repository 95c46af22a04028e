// For tests: a player who answers at random whatever the build still asks, until it asks nothing.
import { attributeTo } from "../character/spellstore";
import type { CharacterRecord, GrantPicks, SpellListName } from "../character/types";
import { editionOf, SKILLS } from "../data/data";
import type { AbilityKey, FeatRow, SpellRow } from "../data/rows";
import { duplicatePicks, heldElsewhere } from "./choices";
import { EXPERTISE_ID } from "./expertise";
import { buildSheet, RACE_FEAT_ID, raceGrantFeat, spellMatchesGrant } from "./sheet";
import { subclassLevel } from "./tables";
import type { AbilityChoiceSpec, ChoiceRecord, RulesRefs, Sheet, SpellGrant } from "./types";

export interface Player {
  refs: RulesRefs;
  spells: readonly SpellRow[];
  random: () => number;
}

/** Up to `n` different values, at random. */
export function some<T>(random: () => number, values: readonly T[], n: number): T[] {
  const left = [...values];
  return Array.from({ length: Math.min(n, left.length) }, () => left.splice(Math.floor(random() * left.length), 1)[0]!);
}

/** Answers until nothing is owed, or the answers stop helping. The last sheet tells which. */
export function settle(ch: CharacterRecord, player: Player): Sheet {
  let s = buildSheet(ch, player.refs);
  for (let round = 0; round < 12 && (s.issues.length || s.warnings.length); round++) {
    for (const answer of [origins, feats, increases, skills, choices, grants, spells]) {
      answer(ch, s, player);
      s = buildSheet(ch, player.refs);
    }
  }
  return s;
}

type Answer = (ch: CharacterRecord, s: Sheet, player: Player) => void;

const origins: Answer = (ch, s, { random }) => {
  if (!ch.subrace) ch.subrace = some(random, s.race?.subraces ?? [], 1)[0]?.name ?? "";
  for (const [i, { def, level }] of s.classEntries.entries()) {
    const entry = ch.classes[i]!;
    const [subclass] = some(random, def?.subclasses ?? [], 1);
    if (!entry.subclass && subclass && level >= subclassLevel(def)) entry.subclass = subclass.name;
  }
  for (const { key, labels, chosen } of s.casting?.grantOptions ?? [])
    if (!chosen) ch.spellOptions[key] = some(random, labels, 1)[0]!;
};

function takeFeat(ch: CharacterRecord, s: Sheet, { refs, random }: Player): string[] {
  const open = (feat: FeatRow) =>
    editionOf(feat) === ch.edition && (!feat.category || feat.category === "O") && !s.featNames.includes(feat.name);
  const [feat] = some(random, refs.feats.filter(open), 1);
  if (feat) ch.feats.push(feat.name);
  return feat ? [feat.name] : [];
}

const feats: Answer = (ch, s, player) => {
  if (s.raceFeatDue && !raceGrantFeat(ch)) ch.choices[RACE_FEAT_ID] = takeFeat(ch, s, player);
};

const increases: Answer = (ch, s, { random }) => {
  const place = (spec: AbilityChoiceSpec) => {
    const amounts = spec.kind === "pick" ? Array<number>(spec.count).fill(spec.amount) : [2, 1];
    const abilities = some<AbilityKey>(random, spec.from, amounts.length);
    return Object.fromEntries(abilities.map((ability, i) => [ability, amounts[i]]));
  };
  ch.abilityPicks ??= {};
  for (const { source, specs, missing } of s.abilityChoices) if (missing) ch.abilityPicks[source] = specs.map(place);
};

const skills: Answer = (ch, s, { random }) => {
  const { n, from } = s.skillChoice;
  const open = from.filter((id) => !(id in s.skillGrantFrom));
  if (s.issues.some((issue) => /class (?:skill|pick)/i.test(issue.msg))) ch.skills = some(random, open, n);
};

function pickFrom(c: ChoiceRecord, ch: CharacterRecord, s: Sheet, player: Player): string[] {
  const { random } = player;
  if (c.kind === "feat") return takeFeat(ch, s, player);
  const cantrips = player.spells.filter((spell) => spell.level === 0).map((spell) => spell.name);
  const free = (c.pool ?? cantrips).filter((value) => !c.chosen.includes(value) && !heldElsewhere(s, c, value));
  return [...c.chosen, ...some(random, free, c.missing)];
}

const choices: Answer = (ch, s, player) => {
  // One at a time: what one takes, the next may no longer offer.
  const due = s.pendingChoices.filter((c) => c.missing > 0);
  for (const c of due) {
    const now = buildSheet(ch, player.refs);
    if (c.id !== EXPERTISE_ID) ch.choices[c.id] = pickFrom(c, ch, now, player);
    else {
      const open = (c.pool ?? []).filter((id) => now.skillProf[id] && !ch.expertise.includes(id));
      ch.expertise.push(...some(player.random, open, c.missing));
    }
  }
  for (const { choice, value } of duplicatePicks(s))
    ch.choices[choice.id] = ch.choices[choice.id]!.filter((pick) => pick !== value);
};

function pickSpells(grant: SpellGrant, { spells, random }: Player): GrantPicks {
  const block = grant.block || some(random, grant.blockNames ?? [], 1)[0] || "";
  const [ability] = some(random, grant.abilityOptions ?? [], 1);
  const pool = (pick: SpellGrant["picks"][number]) =>
    pick.from?.length
      ? pick.from
      : spells.filter((spell) => spellMatchesGrant(spell, pick.choose)).map(({ name }) => name);
  const picks = grant.picks.map((pick) => [pick.idx, some(random, pool(pick), pick.count || 1)]);
  return { block, ...(ability && { ability }), picks: Object.fromEntries(picks) };
}

const grants: Answer = (ch, s, player) => {
  const { spells, random } = player;
  const named = (list: string, level: number, n: number) =>
    some(
      random,
      spells.filter((spell) => spell.level === level && spell.classes?.includes(list)),
      n,
    ).map(({ name }) => name);
  ch.featSkills ??= {};
  ch.featSpells ??= {};
  for (const choice of s.featChoices) {
    const { feat } = choice;
    if (choice.kind === "grant") {
      if (choice.grant.missing) ch.featSpells[feat] = pickSpells(choice.grant, player);
    } else if (choice.kind === "skills") {
      const open = SKILLS.filter(({ id }) => !s.skillProf[id]).map(({ id }) => id);
      if (choice.have.length < choice.need) ch.featSkills[feat] = some(random, open, 3);
    } else if (!choice.spells.length) {
      const list = choice.list || some(random, choice.lists, 1)[0]!;
      ch.featSpells[feat] = { list, ability: "wis", cantrips: named(list, 0, 2), spells: named(list, 1, 1) };
    }
  }
  if (s.raceGrant?.missing) ch.raceSpells = pickSpells(s.raceGrant, player);
  if (s.tomeGrant?.missing) ch.tomeSpells = pickSpells(s.tomeGrant, player);
};

const spells: Answer = (ch, s, { spells: all, random }) => {
  const always = new Set(s.casting?.grantedNames.map((name) => name.toLowerCase()));
  const needed = (name: string) => !always.has(name.toLowerCase());
  for (const caster of s.casting ? s.castingClasses : []) {
    ch.spells[caster.listKey] = ch.spells[caster.listKey].filter(needed);
    const learn = (list: SpellListName, limit: number, offered: readonly string[]) => {
      const names = some(
        random,
        offered.filter((name) => !ch.spells[list].includes(name) && needed(name)),
        limit - caster.picked[list],
      );
      ch.spells[list].push(...names);
      attributeTo(ch.spells, list, caster.key, names);
    };
    const onList = (fits: (level: number) => boolean) =>
      all.filter((spell) => spell.classes?.includes(caster.listName) && fits(spell.level ?? 0)).map(({ name }) => name);
    const levelled = onList((level) => level > 0 && level <= caster.maxLevel);
    learn(
      "cantrips",
      caster.cantripsMax,
      onList((level) => level === 0),
    );
    if (caster.book) learn("book", caster.bookMax, levelled);
    const book = new Set(ch.spells.byClass?.[caster.key]?.book);
    learn(caster.listKey, caster.max, caster.book ? levelled.filter((name) => book.has(name)) : levelled);
  }
};
