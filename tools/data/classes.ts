// content/classes/CLASS.md: the class in both printings, its subclasses, and a "##" for each feature.

import type {
  AbilityKey,
  ClassRow,
  ClassSpellcasting,
  FeatureRow,
  ItemRow,
  MulticlassMinimum,
  OptionalProgression,
  SubclassRow,
  TableColumn,
} from "../../src/catalogue/rows";
import { ABILS } from "../../src/core/board/limits";
import type { AbilityCode } from "../../src/core/board/types";
import {
  type Card,
  edition,
  fault,
  field,
  flag,
  list,
  need,
  numberField,
  oneOf,
  origin,
  rowHead,
  splitList,
  textMissing,
  textOf,
  type Year,
  yearsOf,
} from "./cards";
import { kitOf } from "./kits";

/**
 * The keys are the codes that the "from" line of an "Options:" part may list; progressions reports
 * others.
 */
export const OPTION_TYPES: Readonly<Record<string, string>> = {
  EI: "Eldritch Invocation",
  MM: "Metamagic",
  PB: "Pact Boon",
  "FS:F": "Fighting Style; Fighter",
  "FS:B": "Fighting Style; Bard",
  "FS:P": "Fighting Style; Paladin",
  "FS:R": "Fighting Style; Ranger",
};

export interface Library {
  items: ReadonlyMap<string, ItemRow[]>; // by lower-case name
  shared: ReadonlyMap<string, Card>; // features that several classes have, by lower-case name
  /**
   * Looked up with the name exactly as a text writes it, capitals included.
   */
  styles: ReadonlyMap<string, Card>; // the 2014 fighting styles, by name
}

export function classRows(cards: readonly Card[], library: Library): ClassRow[] {
  return cards
    .filter((card) => !isSubclass(card))
    .map((card) => {
      // A class card gives one row, for the first year of its "srd" line, so each printing of a
      // class needs a card of its own.
      const year = yearsOf(card)[0]!;
      // A subclass joins the class whose name it gives, if it covers that class's printing.
      // Without an "srd" line it covers both.
      const own = cards.filter(
        (c) => isSubclass(c) && field(c, "subclass of", year) === card.name && yearsOf(c).includes(year),
      );
      return classRow(card, year, own, library);
    });
}

/**
 * The field must be written without a year: "subclass of 2024" would leave the card among the
 * classes.
 */
const isSubclass = (card: Card): boolean => card.fields.some((f) => f.name === "subclass of");

function classRow(card: Card, year: Year, subclassCards: readonly Card[], library: Library): ClassRow {
  const part = (name: string) => card.parts.find((p) => p.name === name);
  const columns = tableOf(part("Table"));
  const slots = field(card, "slots", year);
  // Built before the features, since featuresOf takes from these rows the levels at which a
  // subclass gives something.
  const subclasses = subclassCards.map((c) => subclassRow(c, year, library));
  return {
    ...rowHead(card, year),
    hit_die: oneOf(card, "the hit die", need(card, "hit die", year), ["d6", "d8", "d10", "d12"]),
    saves: list(card, "saves", year).map((s) => oneOf(card, "the save", s as AbilityCode, ABILS)),
    proficiencies: {
      armor: list(card, "armor", year),
      weapons: splitList(field(card, "weapons", year), /;\s*|,\s*/),
      tools: splitList(field(card, "tools", year), /;\s*/),
      skills: splitList(field(card, "skills", year), /;\s*/),
    },
    multiclassing: year === 2014 ? minimumOf(card, year) : null,
    primary_ability: year === 2024 ? primaryOf(card, year) : null,
    multiclass_profs: laterProficiencies(card, year),
    spellcasting: castingOf(card, year, columns),
    table: { columns, spell_slots: slots ? slotTable(card, slots) : null },
    features: featuresOf(card, year, library, subclasses),
    optional_progression: progressions(card, year),
    subclasses,
    equipment: kitOf(part("Equipment"), year, field(card, "gold", year), library.items),
  };
}

// ---------------------------------------------------------------- figures

/** "DEX 13, WIS 13" needs both; "STR 13 or DEX 13" either. */
function minimumOf(card: Card, year: Year): MulticlassMinimum {
  // "DEX 13, WIS 13" gives { dex: 13, wis: 13 }, and "STR 13 or DEX 13" gives { or: [{ str: 13 },
  // { dex: 13 }] }.
  const read = (text: string) =>
    Object.fromEntries(
      splitList(text).map((one) => {
        const [ability = "", score] = one.split(" ");
        return [oneOf(card, "the ability", ability as AbilityCode, ABILS).toLowerCase(), Number(score)];
      }),
    );
  const either = need(card, "minimum", year).split(" or ");
  return either.length > 1 ? { or: either.map(read) } : read(either[0]!);
}

/**
 * Uses the same "minimum" line without its scores. The outer list holds the alternatives, each
 * inner list what belongs together: "STR 13 or DEX 13" gives [["str"], ["dex"]].
 */
function primaryOf(card: Card, year: Year): AbilityKey[][] {
  return need(card, "minimum", year)
    .split(" or ")
    .map((group) => splitList(group).map((one) => one.split(" ")[0]!.toLowerCase() as AbilityKey));
}

/** What the class gives when it is not the character's first. */
function laterProficiencies(card: Card, year: Year) {
  // "1 from any" gives a count of 1 and an empty `from`, so an empty list stands for a free
  // choice. Without a line of this form, `skills` is null.
  const skills = /^(\d) from (.+)$/.exec(field(card, "later skills", year) ?? "");
  return {
    armor: list(card, "later armor", year),
    weapons: list(card, "later weapons", year),
    tools: list(card, "later tools", year),
    skills: skills ? { count: Number(skills[1]), from: skills[2] === "any" ? [] : splitList(skills[2]!) } : null,
    instruments: numberField(card, "later instruments", year) ?? 0,
  };
}

/** "2, 3 from 3, 4 from 6": twenty values, each from a class level on; nothing before the first is 0. */
export function perLevel(card: Card, text: string): string[] {
  // A step without "from" starts at level 1, so only the first may leave it out.
  const steps = splitList(text).map((step) => {
    const [, value = "", from] = /^(.+?)(?: from (\d+))?$/.exec(step) ?? [];
    return { value, from: Number(from ?? 1) };
  });
  // Each step must start above the one before it; the first is compared with 0.
  if (steps.some((s, i) => s.from > 20 || s.from <= (steps[i - 1]?.from ?? 0)))
    fault(card, `the levels of "${text}" do not rise from 1 to 20`);
  // Takes the last step that has begun, which relies on the rising order checked above. In the
  // example, levels 1 and 2 get "2", levels 3 to 5 "3", and the rest "4".
  return Array.from({ length: 20 }, (_, i) => steps.findLast((s) => s.from <= i + 1)?.value ?? "0");
}

function tableOf(part: Card | undefined): TableColumn[] {
  // The columns are read from the body. A label must begin with a capital, because parseCards
  // would take "rages: 2" right below the heading for a field. Marks such as "[2024]" make no
  // difference here: the lines of both printings are used.
  return (part?.body ?? []).flatMap(({ text }) => {
    const [, label, steps] = /^([^:]+): (.+)$/.exec(text) ?? [];
    if (text && !label) fault(part!, `"${text}" does not read like "Rages: 2, 3 from 3"`);
    return label ? [{ label, values: perLevel(part!, steps!) }] : [];
  });
}

/**
 * One row for each class level; the place of a digit is the spell level, and the digit its slots.
 * Level 6 has "433": four slots of level 1 and three each of levels 2 and 3.
 */
const FULL = [
  "2",
  "3",
  "42",
  "43",
  "432",
  "433",
  "4331",
  "4332",
  "43331",
  "43332",
  "433321",
  "433321",
  "4333211",
  "4333211",
  "43332111",
  "43332111",
  "433321111",
  "433331111",
  "433332111",
  "433332211",
];
/**
 * Read like FULL. This table gives slots from class level 1; slotTable empties that first row for
 * "half from 2".
 */
const HALF = [
  "2",
  "2",
  "3",
  "3",
  "42",
  "42",
  "43",
  "43",
  "432",
  "432",
  "433",
  "433",
  "4331",
  "4331",
  "4332",
  "4332",
  "43331",
  "43331",
  "43332",
  "43332",
];

/** Slots of spell levels 1 upward for class levels 1 to 20. */
function slotTable(card: Card, kind: string): number[][] {
  oneOf(card, "the slots", kind, ["full", "half", "half from 2"]);
  const rows = kind === "full" ? FULL : kind === "half" ? HALF : ["", ...HALF.slice(1)];
  // Places past the end of a row become 0, so that all rows of a class are equally long: "42" in a
  // half table gives [4, 2, 0, 0, 0].
  return rows.map((row) => Array.from({ length: kind === "full" ? 9 : 5 }, (_, i) => Number(row[i] ?? 0)));
}

/** "INT, full, prepared" with "prepares: level + int mod" in 2014; the counts stand in the table. */
function castingOf(card: Card, year: Year, columns: readonly TableColumn[]): ClassSpellcasting | null {
  const [ability, progression, model] = list(card, "casts", year);
  if (!ability) return null;
  // Finds a column by its exact label, so renaming one in the class's table turns its counts here
  // into null.
  const counts = (...labels: string[]) => columns.find((c) => labels.includes(c.label))?.values.map(Number) ?? null;
  return {
    ability: oneOf(card, "the ability", ability as AbilityCode, ABILS).toLowerCase() as AbilityKey,
    progression: oneOf(card, "the progression", progression ?? "", ["full", "half", "pact"]),
    model: oneOf(card, "the model", model ?? "", ["known", "prepared", "pact-known", "pact-prepared"]),
    cantrips_known: counts("Cantrips Known", "Cantrips"),
    spells_known: counts("Spells Known"),
    prepared_formula: field(card, "prepares", year),
    prepared_progression: counts("Prepared Spells"),
  };
}

// ---------------------------------------------------------------- features

const NO_FEATURE = /^(Table|Equipment|Options: .*)$/;

function featuresOf(card: Card, year: Year, library: Library, subclasses: readonly SubclassRow[]): FeatureRow[] {
  // The part with "subclass: yes" is where the class chooses its subclass.
  const slot = card.parts.find((p) => flag(p, "subclass", year));
  // Sorted as numbers, since the default order compares text and would put 10 before 3.
  const ofSubclass = [...new Set(subclasses.flatMap((s) => (s.features ?? []).map((f) => f.level ?? 0)))].sort(
    (a, b) => a - b,
  );
  // Long enough to count as a feature of its own: a shorter text only marks the place where the subclass's features arrive.
  const choice = `You choose your ${slot?.name}. It gives you features at levels ${levelWords(ofSubclass.join(", "))}.`;
  // The part that chooses the subclass gets the sentence above as its text, and its own text isn't
  // read.
  const rows = card.parts
    .filter((p) => !NO_FEATURE.test(p.name))
    .flatMap((part) => featureRows(part, year, library, part === slot ? choice : ""));
  if (!slot) fault(card, 'no feature has "subclass: yes"');
  // This part must name one level only: numberField drops commas, so "3, 7" would be reported as
  // no number.
  const first = slot ? numberField(slot, "level", year) : null;
  // Adds a row for each later level at which a subclass gives something. With the choice at 3 and
  // subclass features at 3, 7 and 15, rows are added at 7 and 15. Without a `slot`, `first` is
  // null and nothing is added, which is what allows `slot!` below.
  for (const level of ofSubclass) {
    if (first === null || level <= first) continue;
    if (rows.some((r) => r.subclass_feature && r.level === level)) continue;
    rows.push({
      ...blank(year),
      name: field(slot!, "later called", year) ?? `${slot!.name} feature`,
      level,
      subclass_feature: true,
      text: `You gain a feature from your ${slot!.name}.`,
    });
  }
  // The sort keeps the order of equal levels, so features stay as the card lists them, with the
  // added rows after them.
  return rows.sort((a, b) => (a.level ?? 0) - (b.level ?? 0));
}

const blank = (year: Year) => ({ ...origin(year), optional: false, subclass_feature: false });

/** "4, 8, 12" as "4, 8 and 12" */
const levelWords = (levels: string) => levels.replace(/, (\d+)$/, " and $1");

/** One row for each level of "level: 4, 8, 12". `choice`: the text of the feature that chooses the subclass, else "". */
function featureRows(part: Card, year: Year, library: Library, choice = ""): FeatureRow[] {
  const levels = list(part, "level", year).map(Number);
  // Written as a negation so that NaN, from a level that is no number, is caught as well. Without
  // any level the part gives no rows.
  if (!levels.length || levels.some((l) => !(l >= 1 && l <= 20))) fault(part, "needs a level from 1 to 20");
  const optional = flag(part, "optional", year);
  const text = choice || featureText(part, year, library);
  // The values that follow `blank` replace its defaults, so they must stay below it.
  return levels.map((level) => ({
    name: part.name,
    level,
    ...blank(year),
    optional,
    subclass_feature: !!choice,
    text,
  }));
}

function featureText(part: Card, year: Year, library: Library): string {
  // "{style NAME}" puts in a fighting style's name and text. For other names null lets textOf look
  // among the part's own fields.
  const own = textOf(part, year, (name) => {
    const style = library.styles.get(name.replace(/^style /, ""));
    return style ? `${style.name}. ${textOf(style, year)}` : null;
  });
  const common = library.shared.get(part.name.toLowerCase());
  const at = field(part, "level", year);
  const levels = at && levelWords(at);
  // The part's own text wins over the shared one. Only the shared text can use "{levels}", which
  // for "level: 4, 8, 12" becomes "4, 8 and 12".
  const text = own || (common ? textOf(common, year, (name) => (name === "levels" ? levels : null)) : "");
  // A gap in a shared text is reported on the shared card, and so once for all the classes that
  // use it.
  if (!text || text.includes("TODO")) textMissing(own || !common ? part : common);
  return text.replace(/\s*TODO\s*/g, "\n\n").trim();
}

function subclassRow(card: Card, year: Year, library: Library): SubclassRow {
  // No `choice` is passed, so these features keep texts of their own.
  const features = card.parts
    .filter((p) => !NO_FEATURE.test(p.name))
    .flatMap((part) => featureRows(part, year, library));
  const intro = textOf(card, year);
  if (!intro) textMissing(card);
  // The introduction becomes a feature of its own, at the level of the subclass's earliest
  // feature.
  const first = Math.min(...features.map((f) => f.level ?? 20));
  return {
    name: card.name,
    short_name: need(card, "short name", year),
    ...origin(year),
    ua: false,
    edition: edition(year),
    reprinted: year === 2014,
    features: [
      { name: card.name, level: first, ...origin(year), text: intro },
      ...features.map(({ optional: _, subclass_feature: __, ...f }) => f),
    ],
    optional_progression: progressions(card, year),
  };
}

/** "## Options: Metamagic" with "from: MM" and "counts: 2 from 3, 3 from 10" */
function progressions(card: Card, year: Year): OptionalProgression[] {
  return card.parts
    .filter((p) => p.name.startsWith("Options: "))
    .map((part) => {
      // A list may name several codes, but the first alone sets `type` and its label.
      const types = list(part, "from", year).map((t) => oneOf(part, "the type", t, Object.keys(OPTION_TYPES)));
      const counts = perLevel(part, need(part, "counts", year)).map(Number);
      // Keeps the levels at which the total rises. "2 from 3, 3 from 10" gives a gain of 2 at
      // level 3 and of 1 at level 10, so `first_level` is 3 and `max` is 3. Without any counts,
      // all totals are 0, `gains` is empty and `first_level` null.
      const gains = counts.flatMap((total, i) =>
        total > (counts[i - 1] ?? 0) ? [{ level: i + 1, total, add: total - (counts[i - 1] ?? 0) }] : [],
      );
      // A text below the heading is what allows swapping, from the level after the first gain: 4
      // in the example above. Without a text, `swap` is null.
      const note = textOf(part, year);
      return {
        name: part.name.slice("Options: ".length),
        type: types[0] ?? null,
        types,
        type_label: OPTION_TYPES[types[0] ?? ""] ?? null,
        mode: "cumulative",
        level_counts: counts,
        gains,
        first_level: gains[0]?.level ?? null,
        max: Math.max(...counts),
        required: null,
        swap: note
          ? {
              feature: part.name.slice("Options: ".length),
              level: (gains[0]?.level ?? 0) + 1,
              asi_only: false,
              gain_only: false,
              note,
            }
          : null,
      };
    });
}
