// A creature's stat block to read, with its names and dice live.

import { crText } from "../catalogue/data/words";
import { el, h } from "../core/elements";
import { record as fieldsOf } from "../core/read";
import { capital } from "../core/words";
import { fact, facts, NONE, section, subLine } from "./blocks";
import { scoreTiles, signed } from "./creature";
import { type Fields, listOf, namedOf, numberOf, textOf, textsOf } from "./fields";
import { entryBlock, inline, nameList, type RenderContext, richText } from "./prose";

/** "size type, alignment", as much of it as there is. */
function creatureLine(monster: Fields): string {
  const what = [textOf(monster.size), textOf(monster.type)].filter(Boolean).join(" ");
  return [what, textOf(monster.alignment)].filter(Boolean).join(", ");
}

function challenge(monster: Fields): string {
  const cr = numberOf(monster.cr);
  const initiative = numberOf(monster.init_bonus);
  if (cr === null) return NONE;
  return crText(cr) + (initiative === null ? "" : ` · initiative ${signed(initiative)}`);
}

const blockName = (block: Fields) => textOf(block.name) || "Spellcasting";

/** A creature's spells, as a paragraph with a list. */
function spellBlock(host: HTMLElement, block: Fields, ctx: RenderContext): void {
  entryBlock(host, blockName(block), textOf(block.header), ctx);
  const lines = listOf(block.lines).map((line) => {
    const { label, spells, text: words } = fieldsOf(line);
    const item = h("li", null, [textOf(label) && el("b", null, `${textOf(label)}:`), " "]);
    nameList(item, textsOf(spells), "spell", ctx);
    const rest = typeof line === "string" ? line : textOf(words);
    if (rest) inline(item, rest, ctx);
    return item;
  });
  if (lines.length) host.append(h("ul", { class: "spells" }, lines));
  richText(host, textOf(block.footer), ctx);
}

const GROUPS = [
  { title: "Actions", prefix: null },
  { title: "Bonus Actions", prefix: /^bonus action\s*:\s*(?=\S)/i },
  { title: "Reactions", prefix: /^reaction\s*:\s*(?=\S)/i },
  { title: "Legendary Actions", prefix: /^legendary\s*:\s*(?=\S)/i },
] as const;

function actions(host: HTMLElement, monster: Fields, spells: readonly Fields[], ctx: RenderContext): void {
  const attacks = namedOf(monster.attacks);
  if (!listOf(monster.attacks).length && textOf(monster.actions)) {
    const made = section(host, "Actions");
    richText(made, textOf(monster.actions), ctx);
    for (const block of spells) spellBlock(made, block, ctx);
    return;
  }
  const groupOf = ({ name }: { name: string }) => GROUPS.find(({ prefix }) => prefix?.test(name)) ?? GROUPS[0];
  for (const group of GROUPS) {
    const entries = attacks.filter((attack) => groupOf(attack) === group);
    const blocks = group === GROUPS[0] ? spells : [];
    if (!entries.length && !blocks.length) continue;
    const made = section(host, group.title);
    if (group.title === "Legendary Actions") {
      const uses = numberOf(fieldsOf(monster.legendary_uses).n) || 3;
      const note = `The creature can take ${uses} legendary actions, choosing from the options below. Only one option can be used at a time, at the end of another creature’s turn. Spent actions are regained at the start of each of its turns.`;
      made.append(el("p", "sub", note));
    }
    for (const { name, text: words } of entries) {
      entryBlock(made, group.prefix ? name.replace(group.prefix, "") : name, textOf(words), ctx);
    }
    for (const block of blocks) spellBlock(made, block, ctx);
  }
}

/** What a creature calls its own, such as a Horn or a Web, is not the item or spell of that name: nothing links there. */
function keepOwnNames(monster: Fields, { idOf, seen }: RenderContext): void {
  for (const { name } of [...namedOf(monster.traits_list), ...namedOf(monster.attacks)]) {
    const bare = name.replace(/^[^:]*:\s*/, "").replace(/ ?\([^()]*\)$/, "");
    for (const kind of ["item", "spell", "feature"] as const) seen.add(idOf(kind, bare));
  }
}

/** Typesets a creature. */
export function statBlock(host: HTMLElement, monster: Fields, ctx: RenderContext): void {
  keepOwnNames(monster, ctx);
  subLine(host, creatureLine(monster));
  facts(
    host,
    fact("Armor Class", textOf(monster.ac_text) || textOf(monster.ac) || NONE),
    fact("Hit Points", textOf(monster.hp_text) || textOf(monster.hp) || NONE, ctx),
    fact("Speed", textOf(monster.speed) || NONE),
  );
  host.append(scoreTiles(monster, "score"));
  facts(
    host,
    fact("Saving Throws", textOf(monster.saves), ctx),
    fact("Skills", textOf(monster.skills), ctx),
    fact("Resistances and immunities", textOf(monster.wri).replace(/^Immunities:\s+/, "Immune to "), ctx),
    fact("Senses", capital(textOf(monster.senses)), ctx),
    fact("Languages", capital(textOf(monster.languages)) || NONE),
    fact("Challenge", challenge(monster)),
  );

  const traits = namedOf(monster.traits_list);
  const blocks = listOf(monster.spell_blocks).map(fieldsOf);
  const isAction = ({ shows }: Fields) => shows === "action";
  const asTraits = blocks.filter((block) => !isAction(block));
  if (traits.length || asTraits.length || textOf(monster.traits)) {
    const made = section(host, "Traits");
    for (const { name, text: words } of traits) entryBlock(made, name, textOf(words), ctx);
    // Beside its spells, "Spellcasting. 9th-level spellcaster." says nothing new.
    const told = asTraits.map((block) => `${blockName(block)}.`);
    const lines = traits.length ? [] : textOf(monster.traits).split("\n");
    richText(made, lines.filter((line) => !told.some((name) => line.startsWith(name))).join("\n"), ctx);
    for (const block of asTraits) spellBlock(made, block, ctx);
  }
  actions(host, monster, blocks.filter(isAction), ctx);
}
