// Class tables, features, and the options that classes choose from.
import type { Year } from "../cards";
import type { Pair, Shipped } from "../compare";
import { kitText } from "./people";
import { nameKey, type Passage, type Reference, type Row, tableRows, thingsIn } from "./reference";

/**
 * The two editions take different paths: 2024 classes are read out of the printed chapter text,
 * 2014 classes out of structured rows, one for each level.
 */
export function classPairs(book: Reference, shipped: Shipped): Pair[] {
  const classes = shipped("classes");
  const passages = book.passages("classes");
  const recent = classes.filter((row) => row.edition === "one").flatMap((row) => recentPairs(row, passages));
  const levels = book.rows(2014, "levels");
  const old = classes
    .filter((row) => row.edition === "classic")
    .flatMap((row) => oldPairs(row, levels, book.rows(2014, "classes")));
  return [...recent, ...old];
}

/**
 * Brings a table cell and our own value to the same bare figure: "—" becomes "0", "+2" becomes
 * "2", "D8" and "1d8" become "8", "+10 ft." becomes "10". A count of dice above one stays, so
 * "2d6" is unchanged. A missing cell gives "", which differs from "0" and is therefore reported.
 */
const number = (value: string | undefined) =>
  (value ?? "")
    .replace(/[—–-]/, "0")
    .replace(/^\+?D?/i, "")
    .replace(/ feet| ft\./, "")
    .replace(/^1?d(?=\d)/i, "");
/**
 * The curly apostrophe is straightened too, as names are matched by substring and one differing
 * character would make a feature look absent.
 */
const words = (value: string) => value.toLowerCase().replace(/’/g, "'");

function recentPairs(row: Row, passages: readonly Passage[]): Pair[] {
  const from = passages.findIndex((p) => p.depth === 2 && p.name === row.name);
  // A chapter ends at the next heading of depth 2 that is a single capitalised word, the form of a
  // class name. Headings of the same depth with several words stay inside the chapter. For the
  // last class nothing is found, and the -1 must become undefined below, or slice would drop the
  // final passage.
  const to = passages.findIndex((p, i) => i > from && p.depth === 2 && /^[A-Z][a-z]+$/.test(p.name));
  const chapter = passages.slice(from, to < 0 ? undefined : to);
  const text = chapter.map((p) => p.own).join("\n");
  // Reads the second cell of a row such as "| Hit Point Die | D8 per Bard level |". The lazy group
  // stops at the next bar. A label that is not printed gives undefined, which missesOf passes
  // over.
  const stated = (label: string) => new RegExp(`\\| *${label} *\\| *(.+?) *\\|`).exec(text)?.[1];
  const table = tableRows(text).filter((cells) => cells.has("Class Features"));
  // The die is cut to three characters and trimmed, so "D10 per" gives "D10" and "D8 per" gives
  // "D8"; missesOf ignores the case. "None" is removed from the armor cell so that it meets the
  // empty text that our empty list joins to.
  const facts: Pair["facts"] = [
    ["levels", 20, table.length],
    ["hit die", row.hit_die, stated("Hit Point Die")?.slice(0, 3).trim()],
    ["skills", thingsIn(row.proficiencies.skills.join("; ")), thingsIn(stated("Skill Proficiencies"))],
    ["weapons", thingsIn(row.proficiencies.weapons.join("; ")), thingsIn(stated("Weapon Proficiencies"))],
    ["armor", thingsIn(row.proficiencies.armor.join(", ")), thingsIn(stated("Armor Training")?.replace("None", ""))],
    ["tools", thingsIn(row.proficiencies.tools.join("; ")), thingsIn(stated("Tool Proficiencies"))],
    ["equipment", thingsIn(kitText(row.equipment)), thingsIn(stated("Starting Equipment"))],
  ];
  // The position in the table stands for the level: index 0 is level 1, in the printed rows as in
  // our columns and slots.
  table.forEach((cells, i) => {
    for (const column of row.table.columns) {
      const printed = cells.get(column.label);
      if (printed === undefined) facts.push([`column ${column.label}`, "there", "not there"]);
      else facts.push([`${column.label} at ${i + 1}`, number(column.values[i]), number(printed)]);
    }
    // The slot columns are headed "1", "2" and so on, hence level + 1. A printed dash counts as 0,
    // so our zeros agree with it.
    row.table.spell_slots?.[i]?.forEach((slots: number, level: number) => {
      facts.push([`level ${level + 1} slots at ${i + 1}`, slots, number(cells.get(String(level + 1)))]);
    });
    // Our feature names of this level in one string, in which the printed names are looked up as
    // substrings.
    const own = words(
      row.features
        .filter((f: Row) => f.level === i + 1)
        .map((f: Row) => f.name)
        .join(", "),
    );
    // "Bard Subclass" is looked up as "subclass", and a note in brackets is cut, so "Action Surge
    // (one use)" is found as "action surge". A lone dash means a level without features.
    const absent = (cells.get("Class Features") ?? "").split(", ").filter(
      (name) =>
        name !== "—" &&
        !own.includes(
          words(name)
            .replace(/^\w+ subclass$/, "subclass")
            .replace(/ \(.*/, ""),
        ),
    );
    // Both sides read "there" when nothing is absent; otherwise our side carries the absent names,
    // and the printed miss tells which they are.
    facts.push([`features at ${i + 1}`, absent.join(", ") || "there", "there"]);
  });
  const features = [...row.features, ...row.subclasses.flatMap((s: Row) => s.features)];
  // Splits "Level 3: Primal Knowledge" into 3 and "Primal Knowledge". Other headings give null and
  // drop out of the list below.
  const at = (name: string) => {
    const [, level, title = ""] = /^Level (\d+): (.+)$/.exec(name) ?? [];
    return level ? { level: Number(level), title } : null;
  };
  const headings = chapter.flatMap((p) => {
    const heading = at(p.name);
    return heading ? [{ ...heading, text: p.own }] : [];
  });
  // Needed before the pairs are made: a feature of ours that has a heading of its own must not
  // also be counted as a part of another heading's text.
  const titles = new Set(headings.map((h) => nameKey(h.title)));
  // The first pair carries just the facts. Its text is "" and not null, because null would be
  // reported as missing and the facts would be skipped.
  return [
    { name: `${row.name} (2024)`, ours: "", theirs: "", facts },
    ...headings.map(({ level, title, text }): Pair => {
      const mine = features.filter((f: Row) => f.level === level && nameKey(f.name) === nameKey(title));
      // Powers that stand below a heading there are features of their own here.
      const parts = features.filter(
        (f: Row) =>
          f.level === level && !titles.has(nameKey(f.name)) && text.toLowerCase().includes(f.name.toLowerCase()),
      );
      // A subclass heading counts as found even without a feature of ours at that level. Its text
      // is still compared, so figures in it that we lack are reported as lost.
      const found = mine.length > 0 || /subclass$/i.test(title);
      return {
        name: `${row.name} ${level}, ${title} (2024)`,
        ours: found ? [...mine, ...parts].map((f) => f.text).join("\n") : null,
        theirs: text,
      };
    }),
  ];
}

/**
 * Expects a reference row with the same class name, as its fields are read without a check. Saves
 * are sorted on both sides, so their order does not matter.
 */
function oldPairs(row: Row, levels: readonly Row[], classes: readonly Row[]): Pair[] {
  const facts: Pair["facts"] = [];
  const printed = classes.find((c) => c.name === row.name);
  facts.push(["hit die", row.hit_die, `d${printed.hit_die}`]);
  facts.push(["saves", [...row.saves].sort().join(), [...printed.saving_throws].sort().join()]);
  facts.push(["skills", thingsIn(row.proficiencies.skills.join("; ")), thingsIn(printed.proficiency_choices[0].desc)]);
  // Rows of subclasses repeat the class name and would be compared with the wrong columns, so they
  // are left out.
  for (const level of levels.filter((l) => l.class === row.name && !l.subclass)) {
    const at = level.level - 1;
    // Looks a column up by its printed label and takes the value at this level; undefined when the
    // class has no such column.
    const column = (...labels: string[]) => row.table.columns.find((c: Row) => labels.includes(c.label))?.values[at];
    const specific = { ...level.class_specific, ...level.spellcasting };
    // Where the reference is silent no fact is made. Where we have no value ours counts as 0, so a
    // lacking column agrees with a 0 there and differs from a higher number. Only our side goes
    // through number: "1d4" becomes "4", to meet a bare dice_value.
    const same = (label: string, own: unknown, theirs: unknown) => {
      if (theirs !== undefined) facts.push([`${label} at ${level.level}`, number(String(own ?? 0)), String(theirs)]);
    };
    same("cantrips", column("Cantrips Known"), specific.cantrips_known);
    same("spells known", column("Spells Known"), specific.spells_known);
    // Our "Unlimited" becomes 9999, the figure that rage_count must hold to agree with it.
    same("rages", column("Rages")?.replace("Unlimited", "9999"), specific.rage_count);
    same("rage damage", column("Rage Damage"), specific.rage_damage_bonus);
    same("ki", column("Ki Points"), specific.ki_points);
    same("movement", column("Unarmored Movement"), specific.unarmored_movement);
    same("martial arts", column("Martial Arts"), specific.martial_arts?.dice_value);
    // The dice are counted here, not measured: "3d6" must become "3". Left to number alone, "1d6"
    // would turn into "6", the size of the die.
    same("sneak attack", column("Sneak Attack")?.replace("d6", ""), specific.sneak_attack?.dice_count);
    same("sorcery points", column("Sorcery Points"), specific.sorcery_points);
    same("invocations", column("Invocations Known"), specific.invocations_known);
    // The reference names slots from 1 while our row counts from 0, so spell_slots_level_3 meets
    // index 2. Classes without a slot table of ours are skipped.
    for (let slot = 1; slot <= 9; slot++) {
      const count = level.spellcasting?.[`spell_slots_level_${slot}`];
      if (row.table.spell_slots) same(`level ${slot} slots`, row.table.spell_slots[at]?.[slot - 1], count);
    }
    const own = words(
      row.features
        .filter((f: Row) => f.level === level.level)
        .map((f: Row) => f.name)
        .join(", "),
    );
    // What follows a bracket or a colon is a choice or a note within the feature: "Fighting Style:
    // Archery" is looked up as "fighting style".
    const absent = (level.features ?? []).filter(
      (name: string) => !own.includes(words(name).replace(/ \(.*|: .*/, "")),
    );
    facts.push([`features at ${level.level}`, absent.join(", ") || "there", "there"]);
  }
  return [{ name: `${row.name} (2014)`, ours: "", theirs: "", facts }];
}

/**
 * The 2014 reference keeps these choices among the class features, and the start of the name is
 * what tells them apart. The pact boons have no prefix with a colon.
 */
const OPTIONS = /^(?:Eldritch Invocation|Metamagic|Fighting Style): |^Pact of the /;

export function optionPairs(book: Reference, shipped: Shipped): Pair[] {
  const own = shipped("optionalfeatures", "features");
  const pair = (year: Year, name: string, theirs: string, needs?: string): Pair => {
    // An edition other than "one" counts as 2014 here. The names are compared by key, not letter
    // by letter.
    const mine = own.find((row) => (row.edition === "one") === (year === 2024) && nameKey(row.name) === nameKey(name));
    // The prerequisite is joined to our text so that a figure standing just there is not reported
    // as lost. For 2014 no needs are passed, and the undefined keeps the prerequisite out of the
    // comparison.
    return {
      name: `${name} (${year})`,
      ours: mine ? `${mine.text}\n${mine.prerequisite ?? ""}` : null,
      theirs,
      facts: mine && [
        ["prerequisite", thingsIn(mine.prerequisite ?? ""), needs === undefined ? undefined : thingsIn(needs)],
      ],
    };
  };
  // The group is cut from the 2014 names: "Metamagic: Careful Spell" becomes "Careful Spell",
  // while "Pact of the Blade" has no colon and stays whole. A 2024 option without a printed
  // prerequisite passes "", not undefined, so it is still compared with ours.
  return [
    ...book
      .rows(2014, "features")
      .filter((row) => OPTIONS.test(row.name))
      .map((row) => pair(2014, row.name.replace(/^[^:]*: /, ""), row.desc.join("\n"))),
    ...book
      .passages("classes")
      .filter((p) => /^(?:Eldritch Invocation|Metamagic) Options$/.test(p.under))
      .map((p) => pair(2024, p.name, p.text, needed(/^Prerequisites?: (.+?)\s*$/m.exec(p.text)?.[1] ?? ""))),
  ];
}

/** "Level 9+ Warlock, Pact of the Tome Invocation" as our catalogue says it. */
const needed = (printed: string) =>
  printed
    .replace(/Level (\d+\+) (\w+)/, "$2 level $1")
    .replace(/ Invocation\b/, "")
    .replace(
      /a Warlock Cantrip That Deals Damage( via an Attack Roll)?/,
      (_, roll) => `a damaging ${roll ? "attack-roll " : ""}cantrip`,
    );
