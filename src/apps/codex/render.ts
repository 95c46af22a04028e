// A record as a page to read. Whatever stands in it is set as text, so a stranger's record can add nothing else.

import { prerequisiteWords } from "../../catalogue/data/abilities";
import { el, h } from "../../core/elements";
import { record as fieldsOf } from "../../core/read";
import { capital } from "../../core/words";
import { fact, facts, NONE, namesFact, subLine } from "../../reading/blocks";
import { numberOf, textOf, textsOf } from "../../reading/fields";
import type { KindId } from "../../reading/links";
import { type RenderContext, refLink, richText } from "../../reading/prose";
import { statBlock } from "../../reading/statblock";
import { backgroundFacts, featWords } from "./backgrounds";
import type { CorpusRecord, EntryView } from "./corpus";
import { classPage, featurePage, speciesPage, subclassPage } from "./render/classes";
import { tablePage } from "./render/rolltable";
import { abilityWords, countedWords } from "./shorthand";
import { FEAT_CATEGORY, gp, itemLine, sourceLabel, sourceYear, spellLevelLine } from "./vocabulary";

/** What a caller gives; the rest comes from the view unless given too. */
export type RenderOptions = Pick<RenderContext, "linker" | "open" | "roll" | "idOf"> & Partial<RenderContext>;

/** Typesets a kind of record at the end of the host. */
type Layout = (host: HTMLElement, record: CorpusRecord, ctx: RenderContext, view: EntryView) => void;

/** How long a spell lasts, with its need for concentration said once. */
function spellDuration(spell: CorpusRecord): string {
  const duration = textOf(spell.duration);
  const isUnsaid = spell.concentration && !/concentration/i.test(duration);
  return (isUnsaid ? "Concentration, " : "") + (duration || NONE);
}

const spellCard: Layout = (host, spell, ctx) => {
  const flags = [spell.ritual && "Ritual", spell.concentration && "Concentration"].filter(Boolean);
  subLine(host, [spellLevelLine(spell), ...flags].join(" · "));
  const materials = textOf(spell.materials);
  const things: RenderContext = { ...ctx, only: "item" };
  facts(
    host,
    fact("Casting time", capital(textOf(spell.casting_time)) || NONE, ctx),
    fact("Range", textOf(spell.range) || NONE, ctx),
    fact("Components", (textOf(spell.components) || NONE) + (materials && ` (${materials})`), things),
    fact("Duration", spellDuration(spell), ctx),
  );
  richText(host, textOf(spell.description), ctx);
  facts(host, namesFact("Classes", textsOf(spell.classes), "class", ctx));
};

/** The plain item that a variant is made from, as a link where the corpus has it. */
function baseItem(name: string, ctx: RenderContext): HTMLElement[] {
  const id = name ? ctx.idOf("item", name) : -1;
  return id < 0
    ? fact("Based on", name)
    : [el("dt", null, "Based on"), h("dd", null, [refLink(name, id, ctx, "item")])];
}

const itemCard: Layout = (host, item, ctx) => {
  subLine(host, itemLine(item));
  const [damage, type, twoHanded] = [textOf(item.dmg1), textOf(item.dmg_type), textOf(item.dmg2)];
  const hits = [damage, type, twoHanded && `(${twoHanded} two-handed)`].filter(Boolean).join(" ");
  const range = textOf(item.range);
  const ac = textOf(item.ac);
  const weight = numberOf(item.weight);
  const contents = textsOf(item.pack_contents).join(", ");
  facts(
    host,
    fact("Damage", damage && hits, ctx),
    fact("Range", range && `${range} ft`),
    fact("Properties", textsOf(item.properties).join(", "), { ...ctx, only: "rule" }),
    fact("Armor Class", ac && ac + (/shield/i.test(textOf(item.type)) ? " (added)" : "")),
    fact("Strength", textOf(item.strength)),
    fact("Stealth", item.stealth_disadvantage ? "Disadvantage" : "", ctx),
    fact("Charges", textOf(item.charges), ctx),
    fact("Cost", gp(item.value_gp)),
    fact("Weight", weight ? `${weight} lb` : ""),
    baseItem(textOf(item.base_item), ctx),
    fact("Contents", countedWords(contents), { ...ctx, only: "item" }),
  );
  const words = textOf(item.text);
  if (contents && words === `Holds ${contents}.`) return;
  if (words.trim()) richText(host, words, ctx);
  else host.append(el("p", "sub", "The SRD gives this item a cost and weight but no further rules."));
};

const feat: Layout = (host, record, ctx) => {
  subLine(host, FEAT_CATEGORY.get(textOf(record.category)) ?? "Feat");
  facts(
    host,
    fact("Prerequisite", capital(prerequisiteWords(textOf(record.prerequisite))), ctx),
    fact("Ability score", abilityWords(textOf(record.ability)), ctx),
  );
  richText(host, textOf(record.text), ctx);
};

const option: Layout = (host, record, ctx) => {
  subLine(host, textOf(record.type_label) || "Class option");
  facts(host, fact("Prerequisite", capital(prerequisiteWords(textOf(record.prerequisite))), ctx));
  richText(host, textOf(record.text), ctx);
};

const background: Layout = (host, record, ctx) => {
  subLine(host, "Background");
  const feats = textsOf(record.feats).map(featWords);
  const rows = backgroundFacts(record).map(([label, value]) =>
    label === "Feat" ? namesFact(label, feats, "feat", ctx) : fact(label, value, { ...ctx, only: "item" }),
  );
  facts(host, ...rows);
  richText(host, textOf(record.text), ctx);
};

const action: Layout = (host, record, ctx) => {
  subLine(host, ["Action", textOf(record.time)].filter(Boolean).join(" · "));
  richText(host, textOf(record.text), ctx);
};

const prose =
  (sub: string): Layout =>
  (host, record, ctx) => {
    subLine(host, sub);
    richText(host, textOf(record.text), ctx);
  };

const LAYOUTS: ReadonlyMap<string, Layout> = new Map<KindId, Layout>([
  ["spell", spellCard],
  ["monster", statBlock],
  ["item", itemCard],
  ["class", classPage],
  ["subclass", subclassPage],
  ["feature", featurePage],
  ["species", speciesPage],
  ["table", tablePage],
  ["feat", feat],
  ["option", option],
  ["action", action],
  ["background", background],
  ["condition", prose("Condition")],
  ["disease", prose("Disease")],
]);

/** Typesets a record at the end of `host`, without its name. Never fails on a damaged one. */
export function renderRecord(host: HTMLElement, view: EntryView, ctx: RenderOptions): HTMLElement {
  const record = fieldsOf(view.record) as CorpusRecord;
  const isOwned = view.kind === "subclass" || view.kind === "feature";
  const context: RenderContext = {
    seen: new Set(),
    self: view.id,
    label: view.name,
    ...ctx,
    group: isOwned ? textOf(record.__class) : (ctx.group ?? ""),
  };
  const page = h("article", { class: "record", dataset: { kind: view.kind } });
  (LAYOUTS.get(view.kind) ?? prose("Rules glossary"))(page, record, context, view);

  const year = sourceYear(record.source);
  const source = [sourceLabel(record.source), year && `the ${year} rules`, "CC-BY-4.0"].filter(Boolean);
  page.append(el("p", "source", source.join(" · ")));
  host.append(page);
  return page;
}
