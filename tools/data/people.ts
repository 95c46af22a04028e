// content/species, content/backgrounds.md, content/feats.md and content/options: who a character is and what it may pick.

import type {
  AbilityKey,
  BackgroundRow,
  FeatRow,
  GrantBlock,
  GrantEntry,
  OptionalFeatureRow,
  OptionPrerequisite,
  RaceRow,
  SpeciesGrants,
  SubraceRow,
} from "../../src/catalogue/rows";
import { ABILS } from "../../src/core/board/limits";
import {
  type Card,
  fault,
  field,
  hasField,
  list,
  need,
  numberField,
  oneOf,
  origin,
  rowHead,
  splitList,
  textMissing,
  textOf,
  type Words,
  type Year,
  yearsOf,
} from "./cards";
import { type Library, OPTION_TYPES } from "./classes";
import { kitOf } from "./kits";

const orNull = <T>(values: T[]): T[] | null => (values.length ? values : null);

/** A text that must be there; "TODO" stands for what is still to write. */
function written(card: Card, year: Year, words?: Words): string {
  const text = textOf(card, year, words);
  if (!text || text.includes("TODO")) textMissing(card);
  return text.replace(/\s*TODO\s*/g, "\n\n").trim();
}

// ---------------------------------------------------------------- species

export function speciesRows(cards: readonly Card[], spells: ReadonlyMap<string, string>): RaceRow[] {
  const kinds = cards.filter((c) => hasField(c, "kind of"));
  return cards
    .filter((c) => !hasField(c, "kind of"))
    .map((card) => {
      const year = yearsOf(card)[0]!;
      const own = kinds.filter((k) => field(k, "kind of", year) === card.name && yearsOf(k).includes(year));
      return {
        ...rowHead(card, year),
        size: need(card, "size", year),
        ...grantsOf(card, year, spells, null),
        subraces: own.map(
          (kind): SubraceRow => ({
            name: kind.name,
            ...origin(year),
            ua: false,
            ...grantsOf(kind, year, spells, card),
          }),
        ),
      };
    });
}

function grantsOf(card: Card, year: Year, spells: ReadonlyMap<string, string>, species: Card | null): SpeciesGrants {
  const speed = numberField(card, "speed", year);
  if (!species && speed === null) fault(card, 'has no "speed"');
  return {
    speed: speed === null ? null : { walk: speed },
    ability: field(card, "ability", year),
    darkvision: numberField(card, "darkvision", year),
    traits: card.parts.map((part) => ({ name: part.name, text: written(part, year) })),
    languages: orNull(list(card, "languages", year)),
    skills: orNull(splitList(field(card, "skills", year), /;\s*/)),
    tools: orNull(splitList(field(card, "tools", year), /;\s*/)),
    spell_grants: orNull(grantBlocks(card, year, spells)),
  };
}

/** "spells: CHA: Thaumaturgy; Hellish Rebuke from 3 once a day at level 2", and "or" between blocks to choose from */
function grantBlocks(card: Card, year: Year, spells: ReadonlyMap<string, string>): GrantBlock[] {
  const value = field(card, "spells", year);
  if (!value) return [];
  return value.split(" / ").map((block) => {
    const [, name = null, abilities = "", given = ""] = /^(?:([\w ]+) = )?([A-Z, ]+|same|-): (.+)$/.exec(block) ?? [];
    if (!given) fault(card, `spells "${block}" does not read like "CHA: Thaumaturgy; Darkness from 5 once a day"`);
    const keys = splitList(abilities).map((a) => a.toLowerCase() as AbilityKey);
    const ability =
      abilities === "same" ? ("inherit" as const) : abilities === "-" ? null : keys.length === 1 ? keys[0]! : keys;
    return { name, ability, spells: given.split(/; /).map((one) => grantEntry(card, one, year, spells)) };
  });
}

function grantEntry(card: Card, text: string, year: Year, spells: ReadonlyMap<string, string>): GrantEntry {
  const entry =
    /^(.+?)(?: from (\d+))?(?: (once a day|as often as your proficiency bonus|at will))?(?: at level (\d))?$/.exec(
      text,
    );
  const [, what = "", from, often, castAt] = entry ?? [];
  const pick = /^(\d+) of \[(.+)\]$/.exec(what); // "2 of [level=0|class=Cleric]"
  const cantrip = /^cantrip (.+)$/.exec(what);
  const name = cantrip?.[1] ?? what;
  if (!pick && !spells.has(name.toLowerCase())) fault(card, `there is no spell "${name}"`);
  return {
    lv: Number(from ?? 1),
    how: often === "at will" || !often ? "known" : year === 2024 ? "prepared" : "innate",
    use: often === "at will" ? "will" : often ? "daily" : null,
    per: often === "once a day" ? 1 : often?.startsWith("as") ? "pb" : null,
    each: Boolean(often) && often !== "at will",
    name: pick ? null : (spells.get(name.toLowerCase()) ?? name),
    cantrip: Boolean(cantrip),
    castAt: castAt ? Number(castAt) : null,
    choose: pick?.[2] ?? null,
    from: null,
    count: Number(pick?.[1] ?? 1),
  };
}

// ---------------------------------------------------------------- backgrounds and feats

export function backgroundRows(cards: readonly Card[], library: Library, feats: ReadonlySet<string>): BackgroundRow[] {
  return cards.map((card) => {
    const year = yearsOf(card)[0]!;
    const given = list(card, "feat", year);
    for (const feat of given) if (!feats.has(feat.replace(/;.*$/, ""))) fault(card, `there is no feat "${feat}"`);
    const scores = list(card, "ability", year);
    for (const a of scores) oneOf(card, "the ability", a, ABILS);
    const three = scores.join(", ");
    return {
      ...rowHead(card, year),
      skills: list(card, "skills", year),
      tools: orNull(splitList(field(card, "tools", year), /;\s*/)),
      languages: orNull(list(card, "languages", year)),
      feats: orNull(given),
      ability: scores.length ? `+2/+1 from ${three}; +1/+1/+1 from ${three}` : null,
      text: written(card, year),
      equipment: kitOf(
        card.parts.find((p) => p.name === "Equipment"),
        year,
        null,
        library.items,
        true,
      ),
    };
  });
}

export function featRows(cards: readonly Card[], spells: ReadonlyMap<string, string>): FeatRow[] {
  return cards.flatMap((card) =>
    yearsOf(card).map((year) => {
      const category = field(card, "category", year);
      if (category) oneOf(card, "the category", category, ["O", "G", "EB", "FS", "FS:P", "FS:R"]);
      return {
        ...rowHead(card, year),
        category,
        prerequisite: field(card, "needs", year),
        ability: field(card, "ability", year),
        tools: orNull(splitList(field(card, "tools", year), /;\s*/)),
        spell_grants: orNull(grantBlocks(card, year, spells)),
        text: written(card, year),
      };
    }),
  );
}

// ---------------------------------------------------------------- class options

export function optionRows(cards: readonly Card[], spells: ReadonlyMap<string, string>): OptionalFeatureRow[] {
  return cards.flatMap((card) =>
    yearsOf(card).map((year) => {
      const types = list(card, "type", year).map((t) => oneOf(card, "the type", t, Object.keys(OPTION_TYPES)));
      const needs = field(card, "needs", year);
      const cost = /^(\d+|varies) (.+)$/.exec(field(card, "costs", year) ?? "");
      const row: OptionalFeatureRow = {
        ...rowHead(card, year),
        type: types[0] ?? null,
        types,
        type_label: OPTION_TYPES[types[0] ?? ""] ?? null,
        type_labels: types.map((t) => OPTION_TYPES[t] ?? t),
        prerequisite: needs,
        prereq: needs ? prerequisite(card, needs, year, spells) : null,
        text: written(card, year),
      };
      if (field(card, "gives spells", year) === "yes") row.grants_spells = true;
      if (cost) row.consumes = { name: cost[2]!, amount: Number(cost[1]) || null };
      return row;
    }),
  );
}

/** A 2024 pact is an invocation itself, so it counts as a feature to have. */
function prerequisite(card: Card, needs: string, year: Year, spells: ReadonlyMap<string, string>): OptionPrerequisite {
  const found: OptionPrerequisite = {};
  for (const part of needs.split("; ")) {
    const level = /^(\w+) level (\d+)\+$/.exec(part);
    const pact = /^Pact of the (Blade|Chain|Tome)$/.exec(part);
    const spell = /^(.+) (?:cantrip|spell)$/.exec(part);
    if (level) {
      found.cls = level[1]!;
      found.level = Number(level[2]);
    } else if (pact && year === 2014) found.pact = pact[1] as "Blade" | "Chain" | "Tome";
    else if (spell && spells.has(spell[1]!.toLowerCase()))
      found.spell = [...(found.spell ?? []), spell[1]!.toLowerCase()];
    else if (!spell) found.feature = [...(found.feature ?? []), part];
    else if (!/^an? /.test(part)) fault(card, `there is no spell "${spell[1]}"`);
  }
  return found;
}
