// An item as the Pack and the item search show it. Its texts may come from other players and from packs: they are never markup.

import { PACK_GONE_MARK, type PackMark, packMark, packStillInstalled } from "../../../catalogue/packs";
import type { ItemRow } from "../../../catalogue/rows";
import type { ItemSnapshot } from "../../../character/types";
import { el, hint } from "../../../core/elements";
import { RARITY_PIGMENTS, RARITY_UNKNOWN } from "../../../core/palette";
import { asText } from "../../../core/read";
import { normRarity } from "../../../gear/inventory";
import { fmtGp } from "../../../gear/purse";
import { needsAttunement } from "../../../rules/tables/items";
import { kv } from "../app/frame";
import { priceOf } from "./buy";

/** The colour of an item's rarity, "" for none. */
export function rarityColor(it: ItemSnapshot | ItemRow | null | undefined): string {
  const rarity = normRarity(it);
  if (!rarity) return "";
  return (Object.hasOwn(RARITY_PIGMENTS, rarity) && RARITY_PIGMENTS[rarity]) || RARITY_UNKNOWN;
}

/** A thing's name in the colour of its rarity. */
export function itemName(name: string, it: ItemSnapshot | ItemRow, tag: "span" | "b" = "span"): HTMLElement {
  const made = el(tag, "name", name);
  const colour = rarityColor(it);
  if (colour) made.style.setProperty("--rarity", colour);
  return made;
}

/** A word about a thing's state. Not a control. */
export function chip(word: string, title = "", cls = "badge"): HTMLElement {
  const made = el("span", cls, word);
  if (title) made.title = title;
  return made;
}

// ---------------------------------------------------------------- where it came from

/** What its pack's mark says of a thing in the Pack. What came from a table's pack stays when the player leaves. */
function originNote({ table, pack, note }: PackMark): string {
  return table ? `From this table’s content pack “${pack}”. It stays in your pack when you leave the table.` : note;
}

const isGone = ({ id }: PackMark): boolean => packStillInstalled(id) === false;

/** The chips of a thing from a content pack; none for others. */
export function originChips(it: ItemSnapshot): HTMLElement[] {
  const mark = packMark(it);
  if (!mark) return [];
  return [chip(mark.text, originNote(mark)), ...(isGone(mark) ? [chip(PACK_GONE_MARK)] : [])];
}

/** Says what it means that a thing is from a content pack; nothing for others. */
export function originHint(it: ItemSnapshot): HTMLElement[] {
  const mark = packMark(it);
  if (!mark) return [];
  if (!isGone(mark)) return [hint(originNote(mark))];
  return [
    hint(
      `From your content pack “${mark.pack}”, which is no longer on this device. It stays in your pack exactly as it is — everything below was stored with the item. Import that pack again and it is backed by the pack once more.`,
    ),
  ];
}

// ---------------------------------------------------------------- the record

const listOf = (value: unknown): string[] => (Array.isArray(value) ? value.map(asText).filter(Boolean) : []);

/** All that an entry's item tells; for an empty one, that `name` was typed by hand. */
export function itemDetail(it: ItemSnapshot, name: string): HTMLElement {
  const made = el("div", "stack");
  if (!it || !Object.keys(it).length) {
    made.append(hint(`No record for “${name}” — a hand-typed entry. Use the note field for what it does.`));
    return made;
  }
  const block = (title: string, ...lines: [label: string, value: string | readonly string[] | null | undefined][]) => {
    if (title) made.append(el("h4", null, title));
    for (const [label, value] of lines) kv(made, label, value);
  };
  const behind = (value: unknown, more: string) => (asText(value) ? `${asText(value)}${more}` : "");
  const mark = packMark(it);
  block(
    "",
    ["Type", behind(it.type, behind(it.type_code, "") && ` (${it.type_code})`)],
    ["Rarity", normRarity(it) || (it.magic === false ? "mundane" : "—")],
    ["Attunement", asText(it.attunement_note) || (needsAttunement(it) ? "required" : "none")],
    ["Value", fmtGp(priceOf(it))],
    ["Weight", typeof it.weight === "number" ? `${it.weight} lb` : "—"],
    ["Charges", typeof it.charges === "number" ? `${it.charges}` : ""],
    ["Source", behind(it.source, behind(it.edition, "") && ` · ${it.edition}`)],
    ["Content pack", mark && `${mark.pack}${isGone(mark) ? " (removed)" : ""}`],
    ["Base item", asText(it.base_item)],
    ["Variant of", asText(it.generic_variant)],
  );
  const properties = listOf(it.properties);
  if (it.dmg1 || it.dmg2 || it.range || it.weapon_category || properties.length) {
    const kind = it.dmg_type ? ` ${it.dmg_type}` : "";
    block(
      "Weapon",
      ["Damage", behind(it.dmg1, kind)],
      ["Versatile", behind(it.dmg2, kind)],
      ["Range", behind(it.range, " ft")],
      ["Category", asText(it.weapon_category)],
      ["Properties", properties],
    );
  }
  if (it.ac || it.strength || it.stealth_disadvantage) {
    block(
      "Armor",
      ["AC", asText(it.ac)],
      ["Strength", it.strength ? `Str ${it.strength}` : ""],
      ["Stealth", it.stealth_disadvantage ? "disadvantage" : "no penalty"],
    );
  }
  const contents = listOf(it.pack_contents);
  if (contents.length) {
    const list = el("ul", "listed");
    list.append(...contents.map((one) => el("li", null, one)));
    made.append(el("h4", null, "Contents"), list);
  }
  const paragraphs = asText(it.text)
    .split(/\n+/)
    .map((text) => text.trim())
    .filter(Boolean);
  if (paragraphs.length) {
    const reading = el("div", "reading");
    reading.append(...paragraphs.map((text) => el("p", null, text)));
    made.append(reading);
  }
  return made;
}
