// One entry of the compendium in a sheet: its text with dice to tap, and a switch between its printings.
import { bookName, editionLabel, editionOf, prerequisiteWords, spellRangeText } from "../../../catalogue/data";
import { packMark } from "../../../catalogue/packs";
import type { CatalogueRow, FeatRow, ItemRow, SpellRow } from "../../../catalogue/rows";
import { el, row } from "../../../core/elements";
import { oneOf } from "../../../core/fields";
import { asText } from "../../../core/read";
import { plainContext, richText } from "../../../reading/prose";
import { kv } from "../app/frame";
import { sheet } from "../app/sheets";
import { statblockBody } from "../play/statblock";
import { diceChip, rollAndReport } from "../rolls/report";
import { type CompendiumSlot, classWords, dotted, featWords, rarityWords, spellLevelWords } from "./lookup";

/** What an entry is written into: its record, and what its dice are for. */
interface Page {
  record: HTMLElement;
  name: string;
}

/** Opens an entry over whatever is open. */
export function openEntry(slot: CompendiumSlot): void {
  let at = 0; // the printing on show, also after a sheet above this one closed
  sheet(slot.name, (body) => {
    const show = (next: number) => {
      at = next;
      const record = el("article", "record");
      write(slot, at, { record, name: slot.name });
      body.replaceChildren(...(slot.rows.length > 1 ? [printings(slot, at, show)] : []), record);
    };
    show(at);
  });
}

function printings(slot: CompendiumSlot, at: number, show: (at: number) => void): HTMLElement {
  const rows = slot.rows as readonly CatalogueRow[];
  const words = (one: CatalogueRow) =>
    [editionLabel(editionOf(one)), one.source, one.ua === true && "playtest"].filter(Boolean).join(" ");
  const made = oneOf(
    "Printing",
    rows.map((one, i) => [i, words(one)] as const),
    at,
    show,
  );
  for (const [i, one] of rows.entries()) (made.children[i] as HTMLElement).title = bookName(one.source);
  return made;
}

function write(slot: CompendiumSlot, at: number, page: Page): void {
  switch (slot.cat) {
    case "monsters":
      statblockBody(slot.rows[at]!, page.record);
      break;
    case "spells":
      spellLines(slot.rows[at]!, page);
      break;
    case "items":
      itemLines(slot.rows[at]!, page);
      break;
    case "feats":
      featLines(slot.rows[at]!, page);
      break;
    case "conditions":
      paragraphs(slot.rows[at]!.text, page);
  }
}

function spellLines(spell: SpellRow, page: Page): void {
  const { record } = page;
  record.append(
    el("p", "sub", dotted(spellLevelWords(spell), spell.ritual && "Ritual", spell.concentration && "Concentration")),
  );
  kv(record, "Casting time", spell.casting_time);
  kv(record, "Range", spellRangeText(spell) || "—");
  kv(record, "Components", `${spell.components || "—"}${spell.materials ? ` (${spell.materials})` : ""}`);
  kv(record, "Duration", spell.duration || "—");
  kv(record, "Classes", classWords(spell));
  paragraphs(spell.description, page);
  source(spell, page);
}

function itemLines(item: ItemRow, page: Page): void {
  const { record } = page;
  const note = item.attunement_note ? ` ${item.attunement_note}` : "";
  const attuned = item.attunement && `requires attunement${note}`;
  record.append(el("p", "sub", dotted(item.type, rarityWords(item), attuned) || "item"));
  const { dmg1, dmg2, charges, weight, value_gp: value } = item;
  if (dmg1 || dmg2) {
    kv(record, "Damage", [dmg1, dmg2 && `(${dmg2} versatile)`, item.dmg_type].filter(Boolean).join(" "));
    chips(
      [dmg1, dmg2].flatMap((dice) => (/\dd\d/.test(dice ?? "") ? asText(dice).replace(/\s/g, "") : [])),
      page,
    );
  }
  kv(record, "Range", item.range && `${item.range} ft`);
  kv(
    record,
    "Properties",
    (Array.isArray(item.properties) ? item.properties : []).filter((one) => typeof one === "string"),
  );
  kv(record, "AC", item.ac);
  kv(record, "Strength", item.strength && `Str ${item.strength}`);
  kv(record, "Stealth", item.stealth_disadvantage ? "disadvantage" : null);
  kv(record, "Charges", typeof charges === "number" ? charges : null);
  kv(record, "Weight", typeof weight === "number" ? `${weight} lb` : null);
  kv(record, "Value", typeof value === "number" && value > 0 ? `${value} gp` : null);
  kv(record, "Contents", Array.isArray(item.pack_contents) ? item.pack_contents : null);
  paragraphs(item.text, page);
  source(item, page);
}

function featLines(feat: FeatRow, page: Page): void {
  const { record } = page;
  if (feat.category) record.append(el("p", "sub", `${featWords({ ...feat, prerequisite: null })} feat`));
  kv(record, "Prerequisite", prerequisiteWords(feat.prerequisite ?? ""));
  kv(record, "Ability", feat.ability);
  paragraphs(feat.text, page);
  source(feat, page);
}

/** A text with its dice to tap where they stand. */
function paragraphs(text: unknown, { record, name }: Page): void {
  const roll = (expr: string) => {
    void rollAndReport(expr, "roll", name);
    return null;
  };
  richText(record, asText(text), plainContext(name, roll));
}

function chips(dice: readonly string[], { record, name }: Page): void {
  if (!dice.length) return;
  record.append(
    row(
      ...[...new Set(dice)].map((expr) => {
        const chip = diceChip(expr, "roll", name);
        chip.ariaLabel = `Roll ${expr} for ${name}`;
        return chip;
      }),
    ),
  );
}

function source(one: CatalogueRow, { record }: Page): void {
  const line = dotted(
    one.source && bookName(one.source),
    one.edition && editionLabel(one.edition),
    one.ua === true && "playtest",
  );
  if (line) record.append(el("p", "source", line));
  const mark = packMark(one);
  if (mark) record.append(el("p", "source", `${mark.text} - ${mark.note}`));
}
