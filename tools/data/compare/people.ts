// Species and backgrounds.
import type { Pair, Shipped } from "../compare";
import { nameKey, type Passage, type Reference, type Row, thingsIn } from "./reference";

/**
 * The name stands before the text because missingNames searches this string for names as well.
 */
const textsOf = (traits: readonly Row[] | undefined) => (traits ?? []).map((t) => `${t.name}. ${t.text}`).join("\n");
/**
 * We keep speed and darkvision in fields, not in the traits. Written out as text, they are found
 * when the figures of the printed passage are looked for.
 */
const figuresOf = (row: Row) => `${row.speed?.walk ?? ""} feet, darkvision ${row.darkvision ?? 0} feet`;

export function speciesPairs(book: Reference, shipped: Shipped): Pair[] {
  const races = shipped("races");
  const find = (name: string, edition: string) =>
    races.find((row) => row.edition === edition && nameKey(row.name) === nameKey(name));
  const traits = new Map(book.rows(2014, "traits").map((row) => [row.name, row]));
  // The reference lists a species' traits by name and keeps their texts apart. A name without a
  // text still stands in the result by itself.
  const described = (names: readonly string[]) =>
    names.flatMap((name) => [name, ...(traits.get(name)?.desc ?? [])]).join("\n");
  // Sorted into the form of our ability text, such as "+1 INT; +2 DEX", so that the order of the
  // bonuses does not matter.
  const bonuses = (row: Row) =>
    row.ability_bonuses
      .map((b: Row) => `+${b.bonus} ${b.ability_score}`)
      .sort()
      .join("; ");

  // Parts of our ability text with " of " in them, and languages that start with "any", are taken
  // out before comparing. Human bonuses are not compared. The traits fact expects "", so a name
  // that we lack shows up as a miss.
  const old = book.rows(2014, "races").map((row): Pair => {
    const mine = find(row.name, "classic");
    return {
      name: `${row.name} (2014)`,
      ours: mine ? textsOf(mine.traits) : null,
      theirs: described(row.traits ?? []),
      facts: mine && [
        ["speed", mine.speed?.walk, row.speed],
        ["size", mine.size, row.size],
        [
          "ability",
          mine.ability
            ?.split("; ")
            .filter((part: string) => !part.includes(" of "))
            .sort()
            .join("; ") ?? "",
          row.name === "Human" ? undefined : bonuses(row),
        ],
        [
          "languages",
          mine.languages
            ?.filter((l: string) => !l.startsWith("any"))
            .sort()
            .join(),
          row.languages
            .map((l: string) => l.toLowerCase())
            .sort()
            .join(),
        ],
        ["traits", missingNames(row.traits ?? [], mine.traits), ""],
      ],
    };
  });
  // Our subraces sit within their species under a shorter name: "High Elf" is found by its start,
  // "High". The ability text is compared unsorted, so several bonuses would have to stand in the
  // order that bonuses gives them.
  const kinds = book.rows(2014, "subraces").map((row): Pair => {
    const mine = find(row.race, "classic")?.subraces.find((kind: Row) => row.name.startsWith(kind.name));
    return {
      name: `${row.name} (2014)`,
      ours: mine ? textsOf(mine.traits) : null,
      theirs: described(row.racial_traits ?? []),
      facts: mine && [
        ["ability", mine.ability, bonuses(row)],
        ["traits", missingNames(row.racial_traits ?? [], mine.traits), ""],
      ],
    };
  });
  const recent = book
    .passages("character_origins")
    .filter((passage) => passage.under === "Species Descriptions")
    .map((passage): Pair => {
      const mine = find(passage.name, "one");
      const lineages: Row[] = mine?.subraces ?? [];
      // The printed passage covers the lineages too, so their traits and figures are added to
      // those of the species.
      const texts = mine && [mine, ...lineages].flatMap((row) => [textsOf(row.traits), figuresOf(row)]);
      // The size line is removed because its height in feet would count as a figure that our texts
      // lack. Trait names are taken from lines such as "Darkvision. You have", a capitalised name
      // with a full stop and a capital after it.
      return {
        name: `${passage.name} (2024)`,
        ours: texts?.join("\n") ?? null,
        theirs: passage.text.replace(/^Size: .*$/m, ""),
        facts: mine && [
          ["speed", mine.speed?.walk, /Speed: (\d+)/.exec(passage.text)?.[1]],
          [
            "traits",
            missingNames(
              [...passage.text.matchAll(/^([A-Z][\w' ]+)\. (?=[A-Z])/gm)].map((m) => m[1]!),
              mine.traits,
            ),
            "",
          ],
        ],
      };
    });
  return [...old, ...kinds, ...recent];
}

/** Names of the reference that stand neither as a trait of ours nor in one's text. */
function missingNames(names: readonly string[], traits: readonly Row[] | undefined): string {
  // The texts are searched along with the names, so a trait that we describe within another one is
  // not reported.
  const own = textsOf(traits).toLowerCase();
  return names.filter((name) => !own.includes(name.toLowerCase())).join(", ");
}

/**
 * The label becomes part of the pattern, which lets one call ask for "Tool Proficienc(?:y|ies)".
 * The value ends with its line, and a label not found gives undefined.
 */
const stated = (passage: Passage, label: string) => new RegExp(`${label}: (.+?)\\s*$`, "m").exec(passage.text)?.[1];

export function backgroundPairs(book: Reference, shipped: Shipped): Pair[] {
  const own = shipped("backgrounds");
  // The chapter holds species as well; a line of ability scores is what marks a background.
  const recent = book
    .passages("character_origins")
    .filter((passage) => /^Ability Scores: /m.test(passage.own))
    .map((passage): Pair => {
      const mine = own.find((row) => row.edition === "one" && row.name === passage.name);
      // "Strength, Dexterity" becomes "STR, DEX", to meet what follows the last " from " in our
      // ability text.
      const abilities = stated(passage, "Ability Scores")
        ?.split(", ")
        .map((name) => name.slice(0, 3).toUpperCase())
        .join(", ");
      // The printed text is left empty, so beyond a missing background just the facts are
      // reported. Our feat "Magic Initiate; Cleric" is rewritten as "Magic Initiate (Cleric)", and
      // a printed "(see ...)" is cut.
      return {
        name: `${passage.name} (2024)`,
        ours: mine ? mine.text : null,
        theirs: "",
        facts: mine && [
          ["abilities", mine.ability?.split(" from ").at(-1), abilities],
          ["feat", mine.feats?.join().replace(/; (\w+)/, " ($1)"), stated(passage, "Feat")?.replace(/ \(see .*/, "")],
          ["skills", thingsIn(mine.skills?.join(", ")), thingsIn(stated(passage, "Skill Proficiencies"))],
          ["tools", thingsIn(mine.tools?.join(", ")), thingsIn(stated(passage, "Tool Proficienc(?:y|ies)"))],
          ["equipment", thingsIn(kitText(mine.equipment)), thingsIn(stated(passage, "Equipment"))],
        ],
      };
    });
  // Takes the first classic background as the one to compare; a reference row with another name is
  // reported as missing.
  const acolyte = own.find((row) => row.edition === "classic");
  // Our skills get the prefix "skill: " that the reference's proficiencies carry. Neither list is
  // sorted, so their order has to agree.
  const old = book.rows(2014, "backgrounds").map(
    (row): Pair => ({
      name: `${row.name} (2014)`,
      ours: acolyte?.name === row.name ? acolyte.text : null,
      theirs: row.feature.desc.join("\n"),
      facts: [
        ["skills", acolyte?.skills.map((skill: string) => `skill: ${skill}`).join(), row.starting_proficiencies.join()],
      ],
    }),
  );
  return [...recent, ...old];
}

const CHOICES: Readonly<Record<string, string>> = {
  focusSpellcastingHoly: "Holy Symbol",
  instrumentMusical: "Musical Instrument",
  toolArtisan: "Artisan's Tools",
  setGaming: "Gaming Set",
};

/** Starting equipment in the words of the books, as near as its figures allow. */
export function kitText(kit: Row): string {
  // A focus goes by its label even when it also has an item. Otherwise the item, the special thing
  // or the choice is taken, in that order. A choice may be one key or a list, hence the flat;
  // several are joined by "or".
  const name = (e: Row) =>
    / focus/.test(e.label)
      ? e.label
      : (e.item ??
        e.special ??
        [e.choose]
          .flat()
          .map((c) => CHOICES[c] ?? c)
          .join(" or "));
  // Money is written as "15 GP", and a quantity is shown from two upwards: "4 Handaxe", but
  // "Greataxe".
  const entry = (e: Row) => (e.gp ? `${e.gp} GP` : `${e.qty > 1 ? `${e.qty} ` : ""}${name(e)}`);
  // Options a with Greataxe and 15 GP, and b with 75 GP, give "(a) Greataxe, 15 GP; or (b) 75 GP".
  // The letter "_" marks things without a choice and is not printed. No kit gives "".
  return (kit?.groups ?? [])
    .map((group: Row) =>
      Object.entries<Row[]>(group.options)
        .map(([letter, entries]) => `${letter === "_" ? "" : `(${letter}) `}${entries.map(entry).join(", ")}`)
        .join("; or "),
    )
    .join(", ");
}
