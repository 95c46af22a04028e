// Spells that come from something other than a class's own casting: feats, the species, the Warlock's book, and class
// features that keep a spell prepared.

import type { AbilityKey, GrantBlock, GrantEntry, RaceRow, SubraceRow } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import { classFeatureSpells } from "../spellcasting";
import { classLevel, own, raceTitle } from "../tables";
import type { FeatCasting, FeatSpellsChoice, GrantCasting, Sheet, SpellGrant } from "../types";
import { MENTAL } from "./featchoices";
import { countOf, learned, resolveSpellGrant } from "./grantcard";
import { onlyCantrips } from "./grantfilter";
import { ARCANUM, masteredGrantsOf, masteredSpells } from "./mastered";
import type { Build } from "./picks";
import { traitTexts } from "./racefeat";

/**
 * Spells that a trait says are always prepared count from level 1, whatever level their entry names: that is the level of the
 * table they stand in.
 */
function alwaysPreparedFromOne(blocks: readonly GrantBlock[], rows: readonly (RaceRow | SubraceRow | null)[]) {
  const text = rows
    .flatMap((row) => (row ? traitTexts(row) : []))
    .join("\n")
    .toLowerCase();
  if (!text.includes("always have the")) return blocks;
  const always = (spell: GrantEntry) =>
    !!spell.name && (spell.lv ?? 1) > 1 && text.includes(`always have the ${spell.name.toLowerCase()} spell prepared`);
  return blocks.map((block) =>
    block.spells?.some(always)
      ? { ...block, spells: block.spells.map((spell) => (always(spell) ? { ...spell, lv: 1 } : spell)) }
      : block,
  );
}

/** The casting ability of a bonus cantrip; null when its note offers several. */
function onlyAbilityIn(note: string): AbilityKey | null {
  const word = /(?:^|\. )(Intelligence|Wisdom|Charisma) is your spellcasting ability/.exec(note)?.[1];
  return MENTAL.find((key) => word?.toLowerCase().startsWith(key)) ?? null;
}

/** The species' spells, with the cantrips chosen on its own cantrip choice. */
function raceGrantOf(
  { ch }: Build,
  { race, subrace, level, pendingChoices }: Pick<Sheet, "race" | "subrace" | "level" | "pendingChoices">,
): SpellGrant | null {
  const blocks = subrace?.spell_grants?.length ? subrace.spell_grants : (race?.spell_grants ?? []);
  const bonus = pendingChoices.find(
    ({ kind, source }) => kind === "cantrip" && (source === "race" || source === "subrace"),
  );
  if (!blocks.length && !bonus) return null;

  const title = raceTitle(race, subrace) || "Species";
  // Without a block there is nothing to settle: the card only holds the bonus cantrip.
  const known = blocks.length ? alwaysPreparedFromOne(blocks, [race, subrace]) : [{}];
  const grant = resolveSpellGrant("race", title, known, ch.raceSpells, level);
  if (!bonus) return grant;

  // The cantrip is asked for in one place only, the species' own choice.
  for (const pick of grant.picks) if (onlyCantrips(pick.choose)) grant.missing -= countOf(pick) - pick.chosen.length;
  grant.picks = grant.picks.filter((pick) => !onlyCantrips(pick.choose));
  grant.missingWords = grant.missingWords.filter((words) => !words.includes("cantrip"));
  grant.bonusCantrips = [...bonus.chosen];
  grant.ability ??= onlyAbilityIn(bonus.poolNote);
  return grant;
}

// ---------------------------------------------------------------- the Warlock's book

const TOME_TITLE = "Book of Shadows";

// The 2024 invocation and the 2014 Pact Boon, each with the Warlock level from which it is held.
const INVOCATION = { id: "class:optfeat:warlock:ei", level: 1 };
const PACT_BOON = { id: "class:optfeat:warlock:pb", level: 3 };

/** The book of Pact of the Tome. Its picks outlive a change of class, but count only while a Warlock can hold it. */
function tomeGrantOf(
  ch: CharacterRecord,
  s: Pick<Sheet, "classEntries" | "level" | "pendingChoices">,
): SpellGrant | null {
  const warlock = classLevel(s, "Warlock");
  const has = ({ id, level }: typeof INVOCATION, option: string) => {
    const asked = s.pendingChoices.find((choice) => choice.id === id); // after a level down it has room for fewer
    const picks = warlock >= level && (asked?.chosen ?? own(ch.choices, id));
    return Array.isArray(picks) && picks.some((pick) => String(pick).trim().toLowerCase() === option);
  };
  const held = [INVOCATION, PACT_BOON].find((from) => has(from, "pact of the tome"));
  if (!held) return null;
  const cantrips = learned({ choose: "level=0", count: 3 });
  const rituals = learned({ choose: "level=1|components=ritual", how: "prepared", count: 2 });
  const secrets = has(INVOCATION, "book of ancient secrets") ? [{ ...rituals, use: "ritual" as const }] : []; // 2014
  const block: GrantBlock = { ability: "cha", spells: [cantrips, ...(held === INVOCATION ? [rituals] : secrets)] };
  return resolveSpellGrant("tome", TOME_TITLE, [block], ch.tomeSpells, s.level);
}

// ---------------------------------------------------------------- casting from the cards

type Numbers = Pick<Sheet, "mods" | "prof" | "itemBonus">;

const castWith = ({ mods, prof, itemBonus }: Numbers, abil: AbilityKey) => ({
  abil,
  abilMod: mods[abil],
  dc: 8 + prof + mods[abil] + itemBonus.spellDc,
  atk: prof + mods[abil] + itemBonus.spellAtk,
});

/** A grant as the Spells tab casts from it; null while it gives nothing. */
function castingOf(s: Numbers, grant: SpellGrant): GrantCasting | null {
  if (grant.needBlock) return null;
  const named = grant.fixed.map((spell) => ({ spell, name: spell.name ?? "", cantrip: !!spell.cantrip }));
  const picked = grant.picks.flatMap((spell) =>
    spell.chosen.map((name) => ({ spell, name, cantrip: onlyCantrips(spell.choose) })),
  );
  const all = [...named, ...picked];
  const cantrips = all.filter((one) => one.cantrip).map((one) => one.name);
  for (const name of grant.bonusCantrips ?? []) if (!cantrips.includes(name)) cantrips.push(name);
  const spells = all
    .filter((one) => !one.cantrip)
    .map(({ name, spell: { use, per, castAt, lv, how } }) => ({ name, use, per, castAt, lv, how }));
  if (!cantrips.length && !spells.length) return null;

  const options = grant.abilityOptions?.length ? grant.abilityOptions : MENTAL;
  const best = options.reduce((a, b) => (s.mods[b] > s.mods[a] ? b : a));
  return {
    key: grant.key,
    title: grant.block ? `${grant.title} (${grant.block})` : grant.title,
    abilUnset: !grant.ability,
    ...castWith(s, grant.ability ?? best),
    cantrips,
    spells,
  };
}

/** The spells of the first feat that draws on a class's list. */
function featCastingOf(s: Numbers, choice: FeatSpellsChoice | undefined): FeatCasting | null {
  if (!choice) return null;
  const { feat, list, ability, cantrips, spells } = choice;
  return { feat, list, ...castWith(s, ability), cantrips: [...cantrips], spells: [...spells] };
}

/** The key of the spells of another such feat. */
export const listGrantKey = ({ feat, list }: Pick<FeatSpellsChoice, "feat" | "list">): string =>
  `feat:${feat}; ${list}`;

/** The spells of another such feat; null while none is chosen. */
function nextFeatCasting(s: Numbers, choice: FeatSpellsChoice): GrantCasting | null {
  const { feat, list, ability, cantrips, spells } = choice;
  if (!cantrips.length && !spells.length) return null;
  return {
    key: listGrantKey(choice),
    title: `${feat} (${list})`,
    abilUnset: false,
    ...castWith(s, ability),
    cantrips: [...cantrips],
    spells: spells.map((name) => ({ name, use: "daily", per: 1 })),
  };
}

/** All spells from elsewhere. */
export function spellGrantsOf(
  build: Build,
  s: Numbers &
    Pick<Sheet, "race" | "subrace" | "level" | "classEntries" | "castingClasses" | "pendingChoices" | "featChoices">,
): Pick<Sheet, "featCasting" | "raceGrant" | "tomeGrant" | "masteredGrants" | "grantCasting"> {
  const raceGrant = raceGrantOf(build, s);
  const tomeGrant = tomeGrantOf(build.ch, s);
  const masteredGrants = masteredGrantsOf(build.ch, s);
  const arcanum = masteredGrants.find(({ title }) => title === ARCANUM); // the Wizard's join its own spells
  const ofFeats = s.featChoices.flatMap((choice) => (choice.kind === "grant" ? [choice.grant] : []));
  const [first, ...further] = s.featChoices.filter((choice) => choice.kind === "spells");
  const grants = [...ofFeats, raceGrant, tomeGrant, arcanum].filter((grant) => !!grant);
  return {
    featCasting: featCastingOf(s, first),
    raceGrant,
    tomeGrant,
    masteredGrants,
    grantCasting: [
      ...further.map((choice) => nextFeatCasting(s, choice)),
      ...grants.map((grant) => castingOf(s, grant)),
    ].filter((card) => card !== null),
  };
}

/**
 * The spells that class features keep prepared, with their free casts. They join those of the subclass, which is why the
 * casting changes here: features are known only after it.
 */
export function classSpellsOf(
  s: Pick<Sheet, "char" | "features" | "classEntries" | "casting" | "masteredGrants">,
): Pick<Sheet, "casting" | "classFreeCasts"> {
  const { casting } = s;
  if (!casting) return { casting, classFreeCasts: [] };
  const spells = [
    ...classFeatureSpells(s).map((one) => ({
      ...one,
      isKept: true,
      isFree: one.free > 0,
      max: one.free,
      back: "long" as const,
    })),
    ...masteredSpells(s).map((one) => ({ ...one, isFree: true })),
  ];
  if (!spells.length) return { casting, classFreeCasts: [] };
  const held = new Set(casting.grantedNames.map((name) => name.toLowerCase()));
  const more = spells.filter(({ spell, isKept }) => isKept && !held.has(spell.toLowerCase()));
  return {
    casting: {
      ...casting,
      granted: [
        ...casting.granted,
        ...more.map(({ spell, feature, cls, level }) => ({
          name: spell,
          atLevel: level,
          from: feature,
          kind: "granted" as const,
          counts: false,
          classGrant: true as const,
          cls,
        })),
      ],
      grantedNames: [...casting.grantedNames, ...more.map(({ spell }) => spell)],
    },
    classFreeCasts: spells
      .filter(({ isFree }) => isFree)
      .map(({ spell, feature, cls, max, back }) => ({
        spell,
        feature,
        cls,
        max,
        back,
        key: `class:${feature}:${spell}`,
      })),
  };
}
