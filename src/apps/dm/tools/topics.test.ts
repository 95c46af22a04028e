import { expect, it } from "vitest";
import type { RuleRow } from "../../../catalogue/rows";
import { type Rule, search, versionsOf } from "./topics";

const rule = (name: string, edition: "one" | "classic", text: string): Rule => {
  const row = { name, edition, text } as RuleRow;
  return { row, group: "conditions", name, text, inName: name.toLowerCase(), inText: text.toLowerCase() };
};

const rules = [
  rule("Prone", "classic", "Crawl, or stand up."),
  rule("Grappled", "classic", "Speed 0."),
  rule("Prone", "one", "Crawl, or right yourself."),
  rule("Grappled", "one", "Speed 0, and disadvantage against others."),
  rule("Escape", "one", "Ends the grappled condition."),
];

const told = (found: readonly Rule[]) => found.map(({ name, row }) => `${name} ${row.edition}`);

it("gives each rule once, in the chosen printing or the one there is", () => {
  expect(told(versionsOf(rules, "one"))).toEqual(["Prone one", "Grappled one", "Escape one"]);
  expect(told(versionsOf(rules, "classic"))).toEqual(["Prone classic", "Grappled classic", "Escape one"]);
});

it("finds words in names before those in texts, also where only the other printing has them", () => {
  expect(told(search(rules, ["grappled"], "classic"))).toEqual(["Grappled classic", "Escape one"]);
  expect(told(search(rules, ["prone", "yourself"], "classic"))).toEqual(["Prone one"]);
  expect(search(rules, ["dragon"], "one")).toEqual([]);
});
