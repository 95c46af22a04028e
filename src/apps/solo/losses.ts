// What an exported file would not bring back. It is written and read again, and the two adventures are compared.
import { own } from "../../rules/tables/namemap";
import { readAdventureJson, toJson } from "./adventurejson";
import type { Adventure, AdventureChoice, AdventureScene } from "./format";
import { effectsText } from "./grammar";
import { choiceMarkdown, parseMarkdown, toMarkdown } from "./markdown";
import { monsterMarkdown } from "./monsterblock";

/** What a reader of the exported file would miss, a sentence each; empty when all of it arrives. Ask before "Saved". */
export function exportLosses(adventure: Adventure, form: "markdown" | "json"): string[] {
  const { adventure: back } =
    form === "markdown"
      ? parseMarkdown(toMarkdown(adventure))
      : readAdventureJson(JSON.parse(JSON.stringify(toJson(adventure))));
  if (!back) return ["Nobody could open the file."];
  return [
    ...changedFields(adventure, back),
    ...changedEntries("item", adventure.items, back.items, (item) => [item.name, item.text, item.use?.heal]),
    ...changedEntries("flag", adventure.flags, back.flags, (flag) => flag),
    ...changedEntries("monster", adventure.monsters, back.monsters, monsterMarkdown),
    ...Object.entries(adventure.scenes).flatMap(([id, scene]) => changedScene(scene, own(back.scenes, id))),
  ];
}

/** Whether two values say the same; how their blanks and lines are set does not count. */
function same(one: unknown, other: unknown): boolean {
  const words = (value: unknown) =>
    JSON.stringify(value, (_key, part) => (typeof part === "string" ? part.replace(/\s+/g, " ").trim() : part));
  return words(one) === words(other);
}

function changedFields(adventure: Adventure, back: Adventure): string[] {
  const fields = [
    ["title", "title"],
    ["author", "author"],
    ["version", "version"],
    ["levels", "levels"],
    ["blurb", "introduction"],
    ["licence", "licence"],
    ["start", "first scene"],
  ] as const;
  return fields
    .filter(([key]) => adventure[key] && !same(adventure[key], back[key]))
    .map(([, noun]) => `The ${noun} would be lost or changed.`);
}

function changedEntries<T>(
  noun: string,
  entries: Readonly<Record<string, T>>,
  back: Readonly<Record<string, T>>,
  contents: (entry: T) => unknown,
): string[] {
  return Object.entries(entries)
    .filter(([id, entry]) => {
      const found = own(back, id);
      return found === undefined || !same(contents(entry), contents(found));
    })
    .map(([id]) => `The ${noun} "${id}" would be lost or changed.`);
}

function changedScene(scene: AdventureScene, back: AdventureScene | undefined): string[] {
  const where = `the scene "${scene.title}"`;
  if (!back) return [`The scene "${scene.title}" would be lost.`];
  const words = (choice: AdventureChoice) => [choice.label, choiceMarkdown(choice)]; // a line has no brackets in its label
  const lost = scene.choices.filter((choice) => !back.choices.some((other) => same(words(choice), words(other))));
  return [
    ...(same(scene.title, back.title) ? [] : [`The title of ${where} would be changed.`]),
    ...(same(scene.text, back.text) ? [] : [`The text of ${where} would be changed.`]),
    ...(same(effectsText(scene.enter), effectsText(back.enter)) ? [] : [`An effect of ${where} would be lost.`]),
    ...lost.map((choice) => `The choice "${choice.label}" in ${where} would be lost or changed.`),
  ];
}
