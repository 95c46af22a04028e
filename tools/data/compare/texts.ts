// Spells and creatures of the 2024 printing, by its text: the reference's own rows sometimes differ from it.
import type { Pair, Shipped } from "../compare";
import { nameKey, type Passage, type Reference, type Row } from "./reference";

/** What stands behind a label, up to the next one. */
const line = (passage: Passage, label: string) =>
  new RegExp(`\\b${label}:? +(.+?)\\s*(?=$|(?:Range|Components|Duration):)`, "m")
    .exec(passage.text)?.[1]
    ?.replace(/’/g, "'");

/** "Action or Ritual" and "1 action (or as a ritual)" alike. */
const bare = (value: string | null | undefined, pattern: RegExp) =>
  value?.toLowerCase().replace(/,/g, "").match(pattern)?.[0];
/**
 * These three patterns go through bare, which lowercases the value, removes commas and keeps the
 * first match only. "Action or Ritual" and "1 action" both become "action", since a number counts
 * only before minute or hour.
 */
const CASTING = /bonus action|reaction|action|\d+ (?:minute|hour)/;
/**
 * Units stand in the singular so that "1 minute" and "10 minutes" both match; "Concentration, up
 * to 1 minute" comes down to "1 minute", and concentration is compared as a fact of its own.
 */
const LASTS = /\d+ (?:round|minute|hour|day)|dispelled|instantaneous|special/;
/**
 * The leftmost match wins, so "Self (30-foot cone)" gives "self" and the size of the area is not
 * compared here.
 */
const RANGE = /\d+ (?:feet|foot|mile)|touch|self|sight|special|unlimited/;

/**
 * Walks the printed spells and looks up ours, so a spell that only we have makes no pair. A
 * printed spell without a row gets null for ours and no facts.
 */
export function spellPairs(book: Reference, shipped: Shipped): Pair[] {
  const own = new Map(
    shipped("spells")
      .filter((row) => row.edition === "one")
      .map((row) => [nameKey(row.name), row]),
  );
  // A spell is a heading directly below one that ends in " Spells". Headings further down inside a
  // spell fail this test, but their text is still in the passage.
  return book
    .passages("b_spellsaz")
    .filter((passage) => / Spells$/.test(passage.under))
    .map((passage): Pair => {
      const mine = own.get(nameKey(passage.name));
      // "Level 3 Evocation (Sorcerer, Wizard)" gives "3", "Evocation" and the class list.
      // "Evocation Cantrip (Wizard)" has no level group, and the level fact then falls back to 0.
      const [, level, school = "", classes = ""] =
        /(?:Level (\d) )?(\w+)(?: Cantrip)? \(([^)]*)\)/.exec(passage.text) ?? [];
      // The brackets in the components line: "V, S, M (a feather)" gives "a feather". Without
      // brackets this is undefined, and our side of the materials fact is then undefined too.
      const materials = /\(([^)]*)\)/.exec(line(passage, "Components") ?? "")?.[1];
      // Each fact is a label, our value and the printed one. The classes are copied before sorting
      // because sort works in place and would reorder the shipped row.
      return {
        name: `${passage.name} (2024)`,
        ours: mine ? [mine.description, mine.range, mine.duration, mine.casting_time, mine.materials].join("\n") : null,
        theirs: passage.text,
        facts: mine && [
          ["level", mine.level, level ?? 0],
          ["school", mine.school, school],
          ["classes", [...mine.classes].sort().join(", "), classes.split(/, */).sort().join(", ")],
          ["casting time", bare(mine.casting_time, CASTING), bare(line(passage, "Casting Time"), CASTING)],
          ["ritual", mine.ritual === true, /ritual/i.test(line(passage, "Casting Time") ?? "")],
          ["range", bare(mine.range ?? "Self", RANGE), bare(line(passage, "Range"), RANGE)],
          ["components", mine.components, line(passage, "Components")?.replace(/ *\(.*/, "")],
          ["materials", materials && `${mine.materials ?? mine.components_note ?? mine.material}`, materials],
          ["duration", bare(mine.duration, LASTS), bare(line(passage, "Duration"), LASTS)],
          ["concentration", mine.concentration === true, /concentration/i.test(line(passage, "Duration") ?? "")],
        ],
      };
    });
}

const ABILITIES = ["str", "dex", "con", "int", "wis", "cha"] as const;
/**
 * The text prints a typographic minus, which Number can't parse and which never equals the hyphen
 * in our rows.
 */
const dashes = (value: string | undefined) => value?.replace(/−/g, "-");

export function creaturePairs(book: Reference, shipped: Shipped): Pair[] {
  // Holds one row a name whatever its edition; both halves below look at that row's edition to
  // decide which printing it is compared with.
  const rows = new Map(shipped("monsters").map((row) => [nameKey(row.name), row]));
  // A top heading holds the text of everything below it, stat blocks included, so the depth is
  // tested along with "Hit Points:".
  const recent = ["monsters_az", "animals"]
    .flatMap((file) => book.passages(file))
    .filter((passage) => passage.depth === 2 && passage.text.includes("Hit Points:"))
    .map((passage): Pair => {
      const mine = rows.get(nameKey(passage.name));
      // For a classic row ours stays filled while theirs is empty and the facts are an empty list,
      // so 2014 figures are never set against the 2024 text. A name without any row still gives
      // null.
      const other = mine?.edition === "classic"; // one row a name: the other printing is compared below
      return {
        name: `${passage.name} (2024)`,
        ours: mine ? allOf(mine) : null,
        theirs: other ? "" : passage.text,
        facts: mine && !other ? creatureFacts(mine, passage) : [],
      };
    });
  // Leaves out names such as "Vampire, Bat Form" and those whose row is of the 2024 printing. A
  // name with no row passes the filter and gives a pair with null for ours.
  const old = book
    .rows(2014, "monsters")
    .filter((row) => !/, .* Form$/.test(row.name) && rows.get(nameKey(row.name))?.edition !== "one")
    .map((row): Pair => {
      const mine = rows.get(nameKey(row.name));
      return {
        name: `${row.name} (2014)`,
        ours: mine ? allOf(mine) : null,
        theirs: [row.special_abilities, row.actions, row.reactions, row.legendary_actions]
          .flatMap((list) => list ?? [])
          .map((part) => part.desc)
          .join("\n"),
        facts: mine && oldCreatureFacts(mine, row),
      };
    });
  return [...recent, ...old];
}

/**
 * Joins every field that can hold rules text; join turns null and undefined into empty lines, so a
 * row may lack some of them.
 */
const allOf = (mine: Row) =>
  [mine.traits, mine.actions, mine.hp_text, mine.wri, mine.speed, mine.senses, JSON.stringify(mine.spell_blocks ?? "")]
    .join("\n")
    .replace(/\bft\./g, "ft");

/** What a creature resists or is immune to, as words in one order. */
const defences = (text: string) =>
  [...new Set(text.toLowerCase().match(/[a-z]+/g) ?? [])]
    .filter(
      (word) =>
        !["and", "from", "that", "with", "weapons", "attacks", "aren", "t", "conditions", "condition"].includes(word),
    )
    .sort()
    .join(" ");
/**
 * Takes one labelled part out of wri: from "Resistances: cold; Immunities: fire" the label
 * "Immunities" gives "fire". The label must start the part, which keeps "Condition Immunities"
 * from being read as "Immunities".
 */
const own = (mine: Row, label: string) =>
  (mine.wri ?? "")
    .split("; ")
    .flatMap((part: string) => (part.startsWith(`${label}: `) ? [part.slice(label.length + 2)] : []))
    .join(" ");

function creatureFacts(mine: Row, passage: Passage): Pair["facts"] {
  // Reads a list line such as "- Armor Class: 15" and gives undefined where the passage has none.
  const stated = (label: string) => dashes(new RegExp(`^- ${label}:? (.+?)\\s*$`, "m").exec(passage.text)?.[1]);
  // The cells after the ability are its score, its modifier and its save; an ability that isn't
  // found gives an empty list, so its score is undefined.
  const scores = ABILITIES.map((ability) => ({
    ability,
    cells: new RegExp(`${ability} \\| (\\d+) \\| (\\S+) \\| (\\S+)`, "i").exec(passage.text) ?? [],
  }));
  // A save is listed only where it differs from the plain modifier: "Dex | 14 | +2 | +5" gives
  // "dex +5", while "+2 | +2" gives nothing.
  const saves = scores.filter(({ cells }) => cells[2] !== cells[3]);
  // The printed immunities mix damage types and conditions in one line, so our two labels are
  // joined before defences puts the words in order. Initiative "+3 (13)" is cut at the space and
  // read as 3.
  return [
    ["armour class", mine.ac, stated("Armor Class")],
    ["hit points", mine.hp_text, stated("Hit Points")],
    ["speed", mine.speed, stated("Speed")?.includes("?") ? undefined : stated("Speed")],
    ["initiative", mine.init_bonus, Number(stated("Initiative")?.split(" ")[0])],
    ...scores.map(({ ability, cells }): [string, unknown, unknown] => [ability, mine[ability], cells[1]]),
    ["saves", mine.saves ?? "", saves.map(({ ability, cells }) => `${ability} ${dashes(cells[3])}`).join(", ")],
    ["skills", mine.skills ?? "", stated("Skills") ?? ""],
    ["vulnerabilities", defences(own(mine, "Vulnerabilities")), defences(stated("Vulnerabilities") ?? "")],
    ["resistances", defences(own(mine, "Resistances")), defences(stated("Resistances") ?? "")],
    [
      "immunities",
      defences(`${own(mine, "Immunities")} ${own(mine, "Condition Immunities")}`),
      defences(stated("Immunities") ?? ""),
    ],
    ["senses", mine.senses, stated("Senses")?.replace(";", ",")],
    ["languages", mine.languages, stated("Languages") ?? ""],
    ["challenge", mine.cr, challenge(stated("CR")?.split(" ")[0])],
  ];
}

/**
 * "1/4" becomes 0.25 and "5" is divided by the default 1. A missing value counts as an empty
 * string and gives 0.
 */
const challenge = (printed = "") => {
  const [over, under = "1"] = printed.split("/");
  return Number(over) / Number(under);
};

function oldCreatureFacts(mine: Row, row: Row): Pair["facts"] {
  // Turns "Skill: Stealth" with the value 6 into "Stealth +6"; a negative value brings its own
  // sign.
  const trained = (kind: string) =>
    (row.proficiencies ?? [])
      .filter((p: Row) => p.proficiency.startsWith(kind))
      .map((p: Row) => `${p.proficiency.slice(kind.length)} ${p.value < 0 ? "" : "+"}${p.value}`);
  // Lowercases and sorts, so that two lists with the same entries are equal whatever their order
  // and case.
  const listed = (values: readonly string[]) =>
    values
      .map((value) => value.toLowerCase())
      .sort()
      .join(", ");
  const split = (text: string | null | undefined) => listed((text ?? "").split(", ").filter(Boolean));
  // Walking speed goes without its name, as in our rows: walk "30 ft." and fly "60 ft." become "30
  // ft." and "fly 60 ft.". Speeds of 0 and the hover entry are dropped, and the speed fact strips
  // brackets and a leading "0 ft." from ours to match.
  const speeds = Object.entries(row.speed).flatMap(([way, feet]) =>
    way === "hover" || feet === "0 ft." ? [] : [`${way === "walk" ? "" : `${way} `}${feet}`],
  );
  const senses = Object.entries(row.senses).map(
    ([sense, far]) => `${sense.replace("passive_perception", "passive perception").replace("_", " ")} ${far}`,
  );
  // Our hit points lose their spaces, so "33 (6d8 + 6)" can equal the reference's total and roll
  // put together as "33(6d8+6)". Only the first armour class of the reference is used.
  return [
    [
      "hit points",
      mine.hp_text.replace(/ /g, ""),
      row.hit_points_roll?.includes("d") ? `${row.hit_points}(${row.hit_points_roll})` : undefined,
    ],
    ["armour class", mine.ac, row.armor_class[0].value],
    ...(["strength", "dexterity", "constitution", "intelligence", "wisdom", "charisma"] as const).map(
      (name): [string, unknown, unknown] => [name, mine[name.slice(0, 3)], row[name]],
    ),
    ["size", mine.size, row.size],
    ["alignment", mine.alignment, row.alignment],
    ["speed", split(mine.speed.replace(/ \([^)]*\)|^0 ft\.(?:, )?/g, "")), listed(speeds)],
    ["saves", split(mine.saves), listed(trained("Saving Throw: "))],
    ["skills", split(mine.skills), listed(trained("Skill: "))],
    [
      "vulnerabilities",
      defences(own(mine, "Vulnerabilities")),
      defences((row.damage_vulnerabilities ?? []).map(nameOf).join(" ")),
    ],
    ["resistances", defences(own(mine, "Resistances")), defences((row.damage_resistances ?? []).map(nameOf).join(" "))],
    ["immunities", defences(own(mine, "Immunities")), defences((row.damage_immunities ?? []).map(nameOf).join(" "))],
    [
      "condition immunities",
      defences(own(mine, "Condition Immunities")),
      // Three rows of the reference say "Blinded" twice where the book says "blinded, deafened".
      defences((row.condition_immunities ?? []).map(nameOf).join(" ").replace("Blinded Blinded", "Blinded Deafened")),
    ],
    ["senses", split(mine.senses), listed(senses)],
    ["languages", mine.languages, row.languages],
    ["challenge", mine.cr, row.challenge_rating],
  ];
}

const nameOf = (value: string | Row): string => (typeof value === "string" ? value : value.name);
