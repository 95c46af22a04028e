// `npm run data -- --compare`: the rules data beside the SRD's reference. It prints things missing, figures that differ,
// figures that a text lost, and runs of copied words. Read every line: each may be a wrong ruling at someone's table.
import { classPairs, optionPairs } from "./compare/classes";
import { gearPairs, magicPairs } from "./compare/items";
import { backgroundPairs, speciesPairs } from "./compare/people";
import { openReference, type Reference } from "./compare/reference";
import { rulePairs } from "./compare/rules";
import { isSettled } from "./compare/settled";
import { creaturePairs, spellPairs } from "./compare/texts";
import { copiedFrom, figures, runsIn } from "./compare/wording";

/** One thing of the reference beside ours. */
export interface Pair {
  name: string;
  ours: string | null; // our text; null when the thing is missing
  theirs: string;
  facts?: [what: string, ours: unknown, theirs: unknown][]; // a reference that says nothing gives undefined
}

/** The rows of a list of the rules data. */
// biome-ignore lint/suspicious/noExplicitAny: rows of every kind, read field by field
export type Shipped = (file: string, key?: string) => any[];

type Comparison = (book: Reference, shipped: Shipped) => Pair[];

const KINDS: Readonly<Record<string, Comparison>> = {
  spells: spellPairs,
  creatures: creaturePairs,
  gear: gearPairs,
  magic: magicPairs,
  species: speciesPairs,
  backgrounds: backgroundPairs,
  classes: classPairs,
  options: optionPairs,
  rules: rulePairs,
};

/** Prints the comparison, of one kind or of all, and returns how many lines there are to look at; null without reference. */
export function compare(files: ReadonlyMap<string, string>, folder: string, only = ""): number | null {
  const book = openReference(folder);
  if (!book) return null;
  const shipped: Shipped = (file, key = file) => JSON.parse(files.get(`${file}.json`) ?? "{}")[key] ?? [];
  let lines = 0;
  const print = (kind: string, all: number, misses: readonly string[]) => {
    console.log(`\n${kind}: ${all} compared, ${misses.length} to look at`);
    for (const miss of misses) console.log(`  ${miss}`);
    lines += misses.length;
  };
  for (const [kind, comparison] of Object.entries(KINDS)) {
    if (only && only !== kind) continue;
    const pairs = comparison(book, shipped);
    print(
      kind,
      pairs.length,
      pairs.flatMap(missesOf).filter((line) => !isSettled(line)),
    );
  }
  if (!only || only === "copied") print("copied", files.size, copied(book, files));
  return lines;
}

const said = (value: unknown) => String(value ?? "none").toLowerCase();

function missesOf({ name, ours, theirs, facts = [] }: Pair): string[] {
  if (ours === null) return [`missing  ${name}`];
  const wrong = facts
    .filter(([, own, other]) => other !== undefined && said(own) !== said(other))
    .map(([what, own, other]) => `wrong    ${name}: ${what} ${own}, reference ${other}`);
  const have = figures(ours);
  const lost = [...figures(theirs)].filter((figure) => !have.has(figure));
  return [...wrong, ...(lost.length ? [`lost     ${name}: ${lost.join(", ")}`] : [])];
}

/** Fields that list things. */
const FACTS = new Set(["materials", "equipment"]);

/** Copied words in any text of the rules data. */
function copied(book: Reference, files: ReadonlyMap<string, string>): string[] {
  const runs = runsIn(book.texts());
  const found = new Map<string, string>();
  const look = (value: unknown, name: string) => {
    if (typeof value === "string") {
      for (const run of copiedFrom(runs, value)) if (!found.has(run)) found.set(run, name);
    } else if (value && typeof value === "object") {
      const own = "name" in value && typeof value.name === "string" ? value.name : "";
      for (const [key, part] of Object.entries(value))
        if (!FACTS.has(key)) look(part, own && own !== name ? `${name}, ${own}` : name);
    }
  };
  for (const [file, content] of files) look(JSON.parse(content), file.replace(".json", ""));
  return [...found].map(([run, name]) => `copied   ${name}: "${run}"`);
}
