// Conditions, the glossary and feats.
import type { Pair, Shipped } from "../compare";
import { nameKey, type Reference, type Row } from "./reference";

/**
 * A printed entry without a counterpart here gives a pair whose ours is null, not an empty string.
 */
export function rulePairs(book: Reference, shipped: Shipped): Pair[] {
  const lists = ["conditions", "diseases", "actions", "variant_rules"].flatMap((list) => shipped("rules", list));
  // Since nameKey drops brackets and case, a heading like "Dash [Action]" finds a row named
  // "Dash". Rows of one edition that share a key are all kept and joined by pair.
  const mine = (name: string, edition: string) =>
    lists
      .filter((row) => row.edition === edition && nameKey(row.name) === nameKey(name))
      .map((row: Row) => `${row.name}. ${row.text}`);
  const pair = (name: string, edition: string, theirs: string): Pair => {
    const texts = mine(name, edition);
    return {
      name: `${name} (${edition === "one" ? 2024 : 2014})`,
      ours: texts.length ? texts.join("\n") : null,
      theirs,
    };
  };
  // Only headings directly below "Rules Definitions" become pairs; deeper ones are already part of
  // their parent's text.
  return [
    ...book.rows(2014, "conditions").map((row) => pair(row.name, "classic", row.desc.join("\n"))),
    ...book
      .passages("rules_glossary")
      .filter((passage) => passage.under === "Rules Definitions")
      .map((passage) => pair(passage.name, "one", passage.text)),
  ];
}
