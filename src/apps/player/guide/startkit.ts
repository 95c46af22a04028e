// What a class and a background start a character with, as printed and as chosen. Pure.
import { catalogue, correctKit, editionOf } from "../../../catalogue/data";
import type { Edition, EquipmentKit, ItemRow, KitEntry, KitGroup } from "../../../catalogue/rows";
import { nameKey } from "../../../rules/grants";
import { own } from "../../../rules/tables";
import type { Sheet } from "../../../rules/types";

/** Who offers equipment. */
export type GearSourceKey = "cls" | "bg";

export interface GearSource {
  key: GearSourceKey;
  label: string; // "Fighter", "Acolyte background"
  kit: EquipmentKit; // with known slips put right
}

/** What the player chose, by place in the printed equipment, counted from 0. Lasts while the page and the character are open. */
export interface StartPicks {
  "cls:gold"?: boolean; // the class's gold in place of its equipment
  [option: `${GearSourceKey}:${number}`]: string; // by group: the option's letter
  [item: `${GearSourceKey}:${number}:${string}`]: string; // by group, letter, entry and, from the second on, unit: an item's name
}

/** The class, then the background, as far as they offer anything. */
export function gearSources({ cls, bg }: Pick<Sheet, "cls" | "bg">): GearSource[] {
  const offers: [GearSourceKey, string, EquipmentKit | null | undefined][] = [
    ["cls", cls?.name ?? "", correctKit(cls, cls?.equipment)],
    ["bg", `${bg?.name} background`, bg?.equipment],
  ];
  return offers.flatMap(([key, label, kit]) => (kit?.groups?.length ? [{ key, label, kit }] : []));
}

/** Whether the player takes the class's gold in place of its equipment. */
export const takesGold = ({ key, kit }: GearSource, picks: StartPicks): boolean =>
  key === "cls" && !!kit.gold && picks["cls:gold"] === true;

/** The letter that holds for a group: the one chosen, else the first. */
export function optionOf(source: GearSource, group: KitGroup, groupIndex: number, picks: StartPicks): string {
  const chosen = picks[`${source.key}:${groupIndex}`];
  return chosen && own(group.options, chosen) ? chosen : (Object.keys(group.options)[0] ?? "");
}

/** One thing of the chosen equipment, with its place. */
export interface ChosenEntry {
  entry: KitEntry;
  units: `${GearSourceKey}:${number}:${string}`[]; // where the player's items for it are noted, one a unit
}

/** Everything that was chosen of a source's equipment, in its order. */
export function chosenEntries(source: GearSource, picks: StartPicks): ChosenEntry[] {
  return (source.kit.groups ?? []).flatMap((group, at) => entriesOf(source, group, at, picks));
}

/** What holds of one group. */
export function entriesOf(source: GearSource, group: KitGroup, at: number, picks: StartPicks): ChosenEntry[] {
  const letter = optionOf(source, group, at, picks);
  return (own(group.options, letter) ?? []).map((entry, i) => {
    const place = `${source.key}:${at}:${letter}:${i}` as const;
    const count = entry.choose ? Math.max(1, entry.qty || 1) : 0;
    return { entry, units: Array.from({ length: count }, (_, unit) => (unit ? (`${place}:${unit}` as const) : place)) };
  });
}

// ---------------------------------------------------------------- words

/** An amount of gold as kits print it: "10 GP". */
export const gpWords = (gp: number): string => `${Math.round(gp * 100) / 100} GP`;

/** A line of a kit in words, with its money. */
export function entryWords(entry: KitEntry): string {
  const { qty, gp, worth_gp } = entry;
  const what = entry.item
    ? entry.label || entry.item
    : codesOf(entry.choose).map(codeWords).join(" or ") || entry.special;
  if (!what) return gp ? `${gp} GP` : "";
  const worth = worth_gp ? ` (worth ${worth_gp} GP)` : "";
  return `${qty && qty > 1 ? `${qty} ` : ""}${what}${gp ? ` (${gp} GP)` : ""}${worth}`;
}

const codesOf = (choose: KitEntry["choose"]): string[] => (choose ? [choose].flat() : []);

// ---------------------------------------------------------------- "any martial weapon"

/** A category of things that a kit leaves to the player. */
interface Category {
  words: string;
  fits: (item: ItemRow) => boolean;
}

const typeHas = (word: string) => (item: ItemRow) => nameKey(item.type).includes(word);
const isFocus = (names: RegExp) => (item: ItemRow) => typeHas("spellcasting focus")(item) && names.test(item.name);

/** Firearms are in the catalogue, and in no starting kit. A crossbow has to be loaded, too, but only they are reloaded. */
const isFirearm = ({ properties, tags }: ItemRow): boolean =>
  !!tags?.includes("firearm") || !!properties?.some((one) => nameKey(`${one}`) === "reload");

const isWeapon =
  (kind: "simple" | "martial", melee = false) =>
  (item: ItemRow): boolean =>
    nameKey(item.weapon_category) === kind && !isFirearm(item) && (!melee || typeHas("melee")(item));

const CATEGORIES: ReadonlyMap<string, Category> = new Map([
  ["weaponSimple", { words: "a simple weapon", fits: isWeapon("simple") }],
  ["weaponMartial", { words: "a martial weapon", fits: isWeapon("martial") }],
  ["weaponSimpleMelee", { words: "a simple melee weapon", fits: isWeapon("simple", true) }],
  ["weaponMartialMelee", { words: "a martial melee weapon", fits: isWeapon("martial", true) }],
  ["instrumentMusical", { words: "a musical instrument", fits: typeHas("instrument") }],
  ["focusSpellcastingArcane", { words: "an arcane focus", fits: isFocus(/crystal|orb|rod|staff|wand/i) }],
  ["focusSpellcastingHoly", { words: "a holy symbol", fits: isFocus(/amulet|emblem|reliquary|holy symbol/i) }],
  [
    "focusSpellcastingDruidic",
    { words: "a druidic focus", fits: isFocus(/mistletoe|totem|wooden staff|yew wand|druidic/i) },
  ],
  ["toolArtisan", { words: "artisan's tools", fits: typeHas("artisan") }],
  ["setGaming", { words: "a gaming set", fits: typeHas("gaming set") }],
]);

const codeWords = (code: string): string => CATEGORIES.get(code)?.words ?? code;

/** Codes of each printing's core books, the SRD's among them. */
export const CORE_BOOK: Readonly<Record<Edition, readonly string[]>> = {
  classic: ["PHB", "SRD51"],
  one: ["XPHB", "SRD52"],
};

const isCore = ({ source }: ItemRow): boolean =>
  Object.values(CORE_BOOK).some((codes) => codes.includes((source ?? "").toUpperCase()));

/** The items that answer "any martial weapon" and the like, or any of several such codes: plain things, each once, by name. */
export function chooseOptions(items: readonly ItemRow[], codes: string | readonly string[], ed: Edition): ItemRow[] {
  const categories = [codes].flat().map((code) => CATEGORIES.get(code as string));
  const fitting = catalogue(items).filter(
    (item) => item.name && !item.magic && !item.generic_variant && categories.some((category) => category?.fits(item)),
  );
  const named = eachOnce(fitting, ({ name }) => nameKey(name), ed).filter(({ tags }) => !tags?.includes("group"));
  const core = named.filter(isCore);
  // One book prints "Playing Cards", the other a "Playing Card Set".
  const plain = core.length
    ? eachOnce(
        core,
        ({ name }) =>
          nameKey(name)
            .replace(/\s+set$/, "")
            .replace(/s$/, ""),
        ed,
      )
    : named;
  return plain.toSorted((a, b) => a.name.localeCompare(b.name));
}

/** One row for each key: the first, or one of the printing where the first is not. */
function eachOnce(rows: readonly ItemRow[], keyOf: (row: ItemRow) => string, ed: Edition): ItemRow[] {
  const kept = new Map<string, ItemRow>();
  for (const row of rows) {
    const before = kept.get(keyOf(row));
    if (!before || (editionOf(before) !== ed && editionOf(row) === ed)) kept.set(keyOf(row), row);
  }
  return [...kept.values()];
}

/** The items that answer one entry. */
export const optionsFor = (items: readonly ItemRow[], { choose }: KitEntry, ed: Edition): ItemRow[] =>
  chooseOptions(items, codesOf(choose), ed);

/** The first item that is a tool the character knows and that no other choice has; null for none. */
export function proficientOption(
  options: readonly ItemRow[],
  s: Pick<Sheet, "toolProf">,
  used: ReadonlySet<string>,
): ItemRow | null {
  const known = new Set(
    Object.keys(s.toolProf)
      .filter((name) => s.toolProf[name])
      .map(nameKey),
  );
  return options.find(({ name }) => known.has(nameKey(name)) && !used.has(name)) ?? null;
}

/** Chooses an item for everything that the player has not chosen yet: a tool that the character knows, else the first. */
export function settleItems(
  items: readonly ItemRow[],
  sources: readonly GearSource[],
  picks: StartPicks,
  s: Pick<Sheet, "toolProf"> & { char: { edition: Edition } },
): void {
  const used = new Set<string>();
  for (const { entry, units } of sources.flatMap((source) => chosenEntries(source, picks))) {
    const options = units.length ? optionsFor(items, entry, s.char.edition) : [];
    for (const unit of units) {
      const held = options.find(({ name }) => name === picks[unit]);
      const start = held ?? proficientOption(options, s, used) ?? options[0];
      if (!start) continue;
      picks[unit] = start.name;
      used.add(start.name);
    }
  }
}
