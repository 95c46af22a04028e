// From adventure to text. The reader gives back the same adventure, as long as its texts keep to the forms of the dialect.
import type { Adventure, AdventureChoice, AdventureScene } from "../format";
import { checkText, effectsText, monstersText, requiresText } from "../grammar";
import { monsterMarkdown } from "../monsterblock";

/** A text that must stay on one line, so that no label can pose as a heading. */
const flat = (text: string): string => text.replace(/[\r\n]+/g, " ");

/** Writes an adventure as text. A line break inside a one-line text becomes a blank, so that no label can pose as a heading. */
export function toMarkdown(adventure: Adventure): string {
  const { items, flags, monsters, scenes } = adventure;
  const lines = [`# ${flat(adventure.title)}`, metadataLine(adventure)];
  if (adventure.licence) lines.push(`licence: ${flat(adventure.licence)}`);
  lines.push("");
  if (adventure.blurb) lines.push(adventure.blurb, "");
  if (Object.keys(items).length) {
    lines.push("## @items");
    for (const [id, item] of Object.entries(items)) {
      const text = item.text && ` | ${flat(item.text)}`;
      lines.push(
        `- ${id}: ${flat(item.name)}${text}${item.use ? ` {use: heal ${item.use.heal.replace(/\s/g, "")}}` : ""}`,
      );
    }
    lines.push("");
  }
  if (Object.keys(flags).length) {
    lines.push("## @flags", ...Object.entries(flags).map(([id, text]) => `- ${id}: ${flat(text)}`), "");
  }
  for (const monster of Object.values(monsters)) lines.push(monsterMarkdown(monster), "");
  for (const [id, scene] of Object.entries(scenes)) lines.push(...sceneLines(id, scene));
  return `${lines
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trimEnd()}\n`;
}

function metadataLine(adventure: Adventure): string {
  const [low, high] = adventure.levels;
  const parts = [
    `id: ${adventure.id}`,
    `level: ${low === high ? low : `${low}-${high}`}`,
    `author: ${flat(adventure.author) || "Unknown"}`,
    adventure.version && `version: ${flat(adventure.version)}`,
    `start: ${adventure.start}`,
    adventure.hideDC && "hideDC: yes",
    adventure.rest !== "scene" && `rest: ${adventure.rest}`,
  ];
  return parts.filter(Boolean).join(" | ");
}

function sceneLines(id: string, scene: AdventureScene): string[] {
  const lines = [`## ${id}: ${flat(scene.title)}`];
  const attributes = [scene.end && `end: ${scene.end}`, scene.rest && `rest: ${scene.rest}`].filter(Boolean);
  if (attributes.length) lines.push(`{${attributes.join(", ")}}`);
  if (scene.enter.length) lines.push(`> effect: ${flat(effectsText(scene.enter))}`);
  lines.push("");
  if (scene.text) lines.push(scene.text, "");
  if (scene.choices.length) lines.push(...scene.choices.map(choiceMarkdown), "");
  return lines;
}

/** Writes one choice as its line. */
export function choiceMarkdown(choice: AdventureChoice): string {
  const { requires, why, hidden, check, fight, effects } = choice;
  const advantage = check?.advantage ? "yes" : check?.disadvantage ? "no" : null;
  const attributes = [
    requires && `requires: ${requiresText(requires)}`,
    why && `why: ${why}`,
    hidden && "hide: yes",
    check && `check: ${checkText(check)}`,
    check?.fail && `fail: #${check.fail}`,
    advantage && `adv: ${advantage}`,
    fight && `fight: ${monstersText(fight.monsters)}`,
    fight?.lose && `lose: #${fight.lose}`,
    fight?.flee && `flee: #${fight.flee}`,
    fight?.xp !== undefined && `xp: ${fight.xp}`,
    effects?.length && `effects: ${effectsText(effects)}`,
  ].filter(Boolean);
  const label = choice.label.replace(/[[\]]/g, "");
  const block = attributes.length ? ` {${attributes.join(", ")}}` : "";
  return flat(`- [${label}](#${fight?.win || choice.to})${block}`);
}
