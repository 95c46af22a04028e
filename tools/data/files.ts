// Puts the rows together into the files under data/, each with its envelope, and checks what refers to another row.
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { CatalogueRow, DataEnvelope, ItemRow, OptionalFeatureRow } from "../../src/catalogue/rows";
import { type Card, checkFields, parseCards } from "./cards";
import { classRows, type Library, OPTION_TYPES } from "./classes";
import { checkContents, gearRows, magicRows } from "./items";
import { checkMonsters, monsterRows } from "./monsters";
import { backgroundRows, featRows, optionRows, speciesRows } from "./people";
import { ruleRows, tableRows } from "./rules";
import { spellRows, spellSort } from "./spells";
import { compareNames } from "./words";

/**
 * Goes into each file that passes through write; the homebrew monsters and the tool tables are set
 * directly and carry no envelope.
 */
const LICENSE =
  "Rules facts from the System Reference Document 5.1 and the System Reference Document 5.2.1, licensed CC-BY-4.0; see the NOTICE file.";

interface Source {
  name: string; // without its ending
  cards: Card[];
}

/** All files of a folder below content/, by name. */
function folder(content: string, name: string): Source[] {
  // A missing folder counts as empty. The names are sorted so that the order of the cards doesn't
  // depend on how the file system lists them.
  const path = join(content, name);
  if (!existsSync(path)) return [];
  return readdirSync(path)
    .filter((file) => file.endsWith(".md") && file !== "README.md")
    .sort()
    .map((file) => ({
      name: file.slice(0, -3),
      cards: parseCards(join("content", name, file), readFileSync(join(path, file), "utf8")),
    }));
}

/** File name below data/ to its text. */
export function assemble(content: string): Map<string, string> {
  // Taken once, so all envelopes of a run carry the same time. The milliseconds go and the zone is
  // written out: "12:00:00.123Z" becomes "12:00:00+00:00".
  const now = new Date().toISOString().replace(/\.\d+Z$/, "+00:00");
  const files = new Map<string, string>();
  const write = (name: string, head: DataEnvelope, lists: Record<string, unknown[]>) => {
    // The head is spread last and so can replace a default, as charoptions.json does with its
    // note.
    const about = {
      generated: now,
      srd_only: true,
      license: LICENSE,
      note: "Built from the files in content/.",
      ...head,
    };
    // The JSON is put together by hand to get one row a line, which keeps differences between two
    // builds readable. List names are quoted without escaping and must therefore be plain words.
    const fields = Object.entries(about).map(([key, value]) => `${JSON.stringify(key)}:${JSON.stringify(value)}`);
    for (const [key, rows] of Object.entries(lists))
      fields.push(`"${key}":[\n${rows.map((row) => JSON.stringify(row)).join(",\n")}\n]`);
    files.set(name, `{${fields.join(",\n")}}\n`);
  };

  const spellFiles = folder(content, "spells");
  // The name of a spell file has to be a number, since it is handed to spellRows as one: "3.md"
  // gives 3.
  const spells = spellFiles.flatMap((f) => spellRows(f.cards, Number(f.name))).sort(spellSort);
  write(
    "spells.json",
    {
      count: spells.length,
      editions: {
        classic: spells.filter((s) => s.edition === "classic").length,
        one: spells.filter((s) => s.edition === "one").length,
      },
      preferred_edition: "classic",
      preferred_count: spells.filter((s) => s.preferred).length,
    },
    { spells },
  );

  const monsterFiles = folder(content, "monsters");
  // Cards in shared.md are handed to monsterRows for lookup by lowercase name and are left out of
  // the creatures, so they never become rows themselves.
  const shared = new Map(
    monsterFiles
      .filter((f) => f.name === "shared")
      .flatMap((f) => f.cards.map((c) => [c.name.toLowerCase(), c] as const)),
  );
  const creatures = monsterFiles.filter((f) => f.name !== "shared").flatMap((f) => f.cards);
  checkMonsters(creatures);
  // Maps the lowercase name of a spell to its written form. Monsters, species, feats and optional
  // features all look spells up here, so the spells must be built first.
  const spellNames = new Map(spells.map((s) => [s.name.toLowerCase(), s.name]));
  const monsters = monsterRows(creatures, { shared, spells: spellNames }).sort((a, b) => compareNames(a.name, b.name));
  write("monsters.json", { count: monsters.length }, { monsters });

  const gearFiles = folder(content, "items");
  // The cards of properties.md explain the gear and are passed along by name; they are kept out of
  // gearCards and so out of the items.
  const properties = new Map(
    gearFiles.filter((f) => f.name === "properties").flatMap((f) => f.cards.map((c) => [c.name, c] as const)),
  );
  const gearCards = gearFiles.filter((f) => f.name !== "properties").flatMap((f) => f.cards);
  const gear = gearRows(gearCards, properties);
  checkContents(gearCards, gear);
  const magicFiles = folder(content, "magic");
  // The 2014 row comes last, as with spells: a map by name keeps the last row it meets.
  const items = [
    ...gear,
    ...magicRows(
      magicFiles.flatMap((f) => f.cards),
      gear,
    ),
  ].sort((a, b) => compareNames(a.name, b.name) || compareNames(b.edition ?? "", a.edition ?? ""));
  write("items.json", { count: items.length }, { items });

  // One name can stand for several rows, such as the two printings, so each key holds a list. Only
  // gear goes in; magic items can't be found through the library.
  const byName = new Map<string, ItemRow[]>();
  for (const item of gear) byName.set(item.name.toLowerCase(), [...(byName.get(item.name.toLowerCase()) ?? []), item]);
  const classFiles = folder(content, "classes");
  const optionFiles = folder(content, "options");
  // Keys differ: shared cards are looked up by lowercase name, fighting styles by the name as
  // written.
  const library: Library = {
    items: byName,
    shared: named(classFiles, "shared", (name) => name.toLowerCase()),
    styles: named(optionFiles, "fighting-styles"),
  };
  const classes = classFiles.filter((f) => f.name !== "shared").flatMap((f) => classRows(f.cards, library));
  write("classes.json", { count: classes.length }, { classes: classes.sort(byNameThenPrinting) });

  const speciesFiles = folder(content, "species");
  const races = speciesFiles.flatMap((f) => speciesRows(f.cards, spellNames)).sort(byNameThenPrinting);
  write("races.json", { count: races.length }, { races });

  // "." stands for content/ itself, where feats and backgrounds lie as single files rather than in
  // folders.
  const originFiles = folder(content, ".");
  const feats = featRows(cardsOf(originFiles, "feats"), spellNames).sort(
    (a, b) =>
      compareNames(a.name.toLowerCase(), b.name.toLowerCase()) || compareNames(a.edition ?? "", b.edition ?? ""),
  );
  write("feats.json", { count: feats.length }, { feats });
  // Needs the finished feats, whose names are passed in, so this can't move above them.
  const backgrounds = backgroundRows(cardsOf(originFiles, "backgrounds"), library, new Set(feats.map((f) => f.name)));
  write("backgrounds.json", { count: backgrounds.length }, { backgrounds: backgrounds.sort(byNameThenPrinting) });

  // Takes all option files, fighting-styles included: those cards serve the classes through the
  // library and also become rows of their own.
  const features = optionRows(
    optionFiles.flatMap((f) => f.cards),
    spellNames,
  ).sort((a, b) => compareNames(a.type ?? "", b.type ?? "") || byNameThenPrinting(a, b));
  write("optionalfeatures.json", { count: features.length, types: typesOf(features) }, { features });

  const ruleFiles = folder(content, "rules");
  // The keys become the lists of rules.json and the names in its counts, so an empty list such as
  // reference still appears, with a count of 0.
  const rules = {
    conditions: [
      ...ruleRows(cardsOf(ruleFiles, "conditions"), "condition"),
      ...ruleRows(cardsOf(ruleFiles, "statuses"), "status"),
    ],
    diseases: ruleRows(cardsOf(ruleFiles, "diseases"), "disease"),
    actions: ruleRows(cardsOf(ruleFiles, "actions"), null),
    reference: [],
    variant_rules: ruleRows(cardsOf(ruleFiles, "glossary"), null),
  };
  write("rules.json", { counts: countsOf(rules) }, rules);
  const tables = tableRows(cardsOf(ruleFiles, "tables")).sort((a, b) => compareNames(a.name, b.name));
  write("tables.json", { count: tables.length }, { tables });

  const none = "The SRD has no character options: this file is empty, not missing.";
  // The files from here to homebrew_monsters.json have no source in content/ and are written with
  // empty lists, so that whoever loads them finds the usual shape.
  write("charoptions.json", { count: 0, types: [], note: none }, { options: [] });
  const glossary = { senses: [], skills: [], monster_features: [], homecrafts: [] };
  write("glossary.json", { counts: countsOf(glossary), preferred_edition: "classic" }, glossary);
  write("names.json", { counts: { names: 0 }, preferred_edition: "classic" }, { names: [] });
  files.set("homebrew_monsters.json", '{"count":0,"monsters":[]}\n');

  // The DM's tool tables are written as they are read.
  const tools = join(content, "dmtools");
  // Parsing and writing again drops the layout and makes a malformed table stop the build. A
  // missing folder adds nothing.
  for (const file of existsSync(tools) ? readdirSync(tools).filter((name) => name.endsWith(".json")) : [])
    files.set(`dmtools/${file}`, JSON.stringify(JSON.parse(readFileSync(join(tools, file), "utf8"))));

  // Each folder read above has to be listed here, or the fields of its cards go unchecked. The
  // check comes last, after the cards have been through the row builders.
  const everything = [
    spellFiles,
    monsterFiles,
    gearFiles,
    magicFiles,
    classFiles,
    speciesFiles,
    originFiles,
    optionFiles,
    ruleFiles,
  ].flat();
  for (const file of everything) checkFields(file.cards);
  return files;
}

/**
 * A file that doesn't exist gives no cards, so its list comes out empty instead of failing.
 */
const cardsOf = (files: readonly Source[], name: string): Card[] => files.find((f) => f.name === name)?.cards ?? [];

/**
 * When two cards give the same key, the later one replaces the earlier.
 */
const named = (files: readonly Source[], file: string, key = (name: string) => name): Map<string, Card> =>
  new Map(cardsOf(files, file).map((card) => [key(card.name), card]));

const countsOf = (lists: Record<string, unknown[]>): Record<string, number> =>
  Object.fromEntries(Object.entries(lists).map(([key, rows]) => [key, rows.length]));

/**
 * Puts the printings of a name in the opposite order to the items above, which swap the two
 * editions; a row without an edition is compared as an empty string.
 */
const byNameThenPrinting = (a: CatalogueRow, b: CatalogueRow): number =>
  compareNames(a.name, b.name) || compareNames(a.edition ?? "", b.edition ?? "");

/** The type codes present, most rows first. */
function typesOf(features: readonly OptionalFeatureRow[]) {
  // A feature with two types counts under both, so these counts can add up to more than the number
  // of features. A code without a label in OPTION_TYPES shows as itself, and equal counts are
  // ordered by code.
  const counts = new Map<string, number>();
  for (const code of features.flatMap((f) => f.types ?? [])) counts.set(code, (counts.get(code) ?? 0) + 1);
  return [...counts]
    .map(([code, count]) => ({ code, label: OPTION_TYPES[code] ?? code, count }))
    .sort((a, b) => b.count - a.count || compareNames(a.code, b.code));
}
