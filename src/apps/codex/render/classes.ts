// Classes and what they give, and species.

import { el, h } from "../../../core/elements";
import { record as fieldsOf } from "../../../core/read";
import { capital } from "../../../core/words";
import { fact, facts, feature, NONE, section, subLine } from "../../../reading/blocks";
import { listOf, namedOf, numberOf, textOf, textsOf } from "../../../reading/fields";
import { entryBlock, type RenderContext, refLink, richText, scrolling } from "../../../reading/prose";
import type { CorpusRecord, EntryView } from "../corpus";
import { abilityWords, countedWords, skillWords } from "../shorthand";
import { ABILITY } from "../vocabulary";

const LEVELS = Array.from({ length: 20 }, (_, at) => at + 1);
const SLOT_LEVELS = ["1st", "2nd", "3rd", "4th", "5th", "6th", "7th", "8th", "9th"];

function abilityName(code: unknown): string {
  const upper = textOf(code).toUpperCase();
  return Object.hasOwn(ABILITY, upper) ? ABILITY[upper as keyof typeof ABILITY] : textOf(code);
}

/** Abilities to be good in: all of a group, of whichever group. */
const primaryAbilities = (groups: unknown) =>
  listOf(groups)
    .map((group) => listOf(group).map(abilityName).join(" and "))
    .filter(Boolean)
    .join(" or ");

/** The scores that a second class asks for, such as "Strength 13, Charisma 13" or "Strength 13 or Dexterity 13". */
function minimumScores(minimum: unknown): string {
  const scores = Object.entries(fieldsOf(minimum))
    .filter(([code]) => Object.hasOwn(ABILITY, code.toUpperCase()))
    .map(([code, score]) => `${abilityName(code)} ${textOf(score)}`);
  const either = listOf(fieldsOf(minimum).or).map(minimumScores).filter(Boolean);
  return [...scores, either.join(" or ")].filter(Boolean).join(", ");
}

/** The class table: what every level gives. */
function levelTable(host: HTMLElement, record: CorpusRecord, name: string): void {
  const { columns, spell_slots } = fieldsOf(record.table);
  const own = listOf(columns)
    .map(fieldsOf)
    .filter(({ label }) => textOf(label));
  const slots = listOf(spell_slots).map(listOf);
  const highest = Math.max(0, ...slots.map((row) => row.findLastIndex((count) => (numberOf(count) ?? 0) > 0) + 1));
  const features = namedOf(record.features);
  const head = ["Level", "PB", "Features", ...own.map(({ label }) => textOf(label)), ...SLOT_LEVELS.slice(0, highest)];

  const rows = LEVELS.map((level) => {
    const gained = features.filter((one) => one.level === level).map((one) => one.name);
    const cells = [
      `+${2 + Math.floor((level - 1) / 4)}`,
      gained.join(", ") || NONE,
      ...own.map(({ values }) => textOf(listOf(values)[level - 1]) || NONE),
      ...SLOT_LEVELS.slice(0, highest).map((_, at) => textOf(slots[level - 1]?.[at] || NONE)),
    ];
    return h("tr", null, [h("th", { scope: "row", text: level }), ...cells.map((cell) => el("td", null, cell))]);
  });
  const table = h("table", { class: "levels" }, [
    h("thead", null, [
      h(
        "tr",
        null,
        head.map((label) => h("th", { scope: "col", text: label })),
      ),
    ]),
    h("tbody", null, rows),
  ]);
  host.append(scrolling(table, `${name} level table`));
}

/** Typesets a class. */
export function classPage(host: HTMLElement, record: CorpusRecord, ctx: RenderContext, view: EntryView): void {
  const { armor, weapons, tools, skills } = fieldsOf(record.proficiencies);
  facts(
    host,
    fact("Hit die", textOf(record.hit_die)),
    fact("Primary ability", primaryAbilities(record.primary_ability)),
    fact("Saving throws", listOf(record.saves).map(abilityName).join(", ")),
    fact("Armor", capital(textsOf(armor).join(", ")) || "None"),
    fact("Weapons", capital(textsOf(weapons).join(", ")) || "None"),
    fact("Tools", capital(textsOf(tools).join(", "))),
    fact("Skills", capital(skillWords(textsOf(skills).join("; ")))),
    fact("Spellcasting", abilityName(fieldsOf(record.spellcasting).ability)),
  );
  levelTable(section(host, "Level by level", "headed across"), record, view.name);

  const gained = namedOf(record.features).sort((a, b) => (numberOf(a.level) ?? 0) - (numberOf(b.level) ?? 0));
  const byLevel = section(host, "Features by level", "headed across");
  for (const one of gained) feature(byLevel, one, ctx);

  const { subclasses } = fieldsOf(view.extra);
  if (listOf(subclasses).length) {
    const links = namedOf(subclasses).map(({ id, name }) =>
      h("li", null, [refLink(name, numberOf(id) ?? -1, ctx, "subclass")]),
    );
    section(host, "Subclasses").append(h("ul", null, links));
  }
  const equipment = textOf(fieldsOf(record.equipment).text);
  if (equipment) richText(section(host, "Starting equipment"), countedWords(equipment), { ...ctx, only: "item" });
  const needs = minimumScores(record.multiclassing);
  if (needs) facts(section(host, "Multiclassing"), fact("Needs", needs));
}

/** The line that says whose subclass or feature this is. */
function classLine(host: HTMLElement, before: string, record: CorpusRecord, view: EntryView, ctx: RenderContext) {
  const name = textOf(record.__class);
  const id = numberOf(fieldsOf(view.extra).classId) ?? -1;
  subLine(host, before, id >= 0 ? refLink(name, id, ctx, "class") : name);
}

/** Typesets a subclass. */
export function subclassPage(host: HTMLElement, record: CorpusRecord, ctx: RenderContext, view: EntryView): void {
  classLine(host, "Subclass of the ", record, view, ctx);
  for (const one of namedOf(record.features)) feature(host, one, ctx);
}

/** Typesets a class feature. */
export function featurePage(host: HTMLElement, record: CorpusRecord, ctx: RenderContext, view: EntryView): void {
  const subclass = textOf(record.__subclass);
  classLine(host, subclass ? `${subclass} feature of the ` : "Feature of the ", record, view, ctx);
  const levels = textsOf(record.__levels);
  if (levels.length) host.append(el("p", "sub", `Level ${levels.join(", ")}`));
  richText(host, textOf(record.text), ctx);
}

/** Feet by way of moving, the way on foot without its name. */
function speedText(speed: unknown): string {
  if (typeof speed === "string") return speed;
  return Object.entries(fieldsOf(speed))
    .filter(([, feet]) => numberOf(feet))
    .map(([mode, feet]) => `${mode === "walk" ? "" : `${mode} `}${feet} ft`)
    .join(", ");
}

/** Typesets a species. */
export function speciesPage(host: HTMLElement, record: CorpusRecord, ctx: RenderContext, view: EntryView): void {
  const sight = numberOf(record.darkvision);
  facts(
    host,
    fact("Size", textOf(record.size)),
    fact("Speed", speedText(record.speed)),
    fact("Darkvision", sight ? `${sight} ft` : "", ctx),
    fact("Ability scores", typeof record.ability === "string" ? abilityWords(record.ability) : ""),
    fact("Languages", textsOf(record.languages).map(capital).join(", ")),
  );
  const traits = section(host, "Traits");
  for (const { name, text } of namedOf(record.traits)) {
    traits.append(el("h4", null, name));
    richText(traits, textOf(text), ctx);
  }
  for (const subrace of namedOf(record.subraces)) {
    if (!namedOf(subrace.traits).length && !textOf(subrace.text)) continue; // a table above says all about it
    const made = section(host, /\s/.test(subrace.name) ? subrace.name : `${subrace.name} ${view.name}`); // "High" is an elf
    for (const { name, text } of namedOf(subrace.traits)) entryBlock(made, name, textOf(text), ctx);
    richText(made, textOf(subrace.text), ctx);
  }
}
