// Starting equipment. Each line is one choice: "A: Greataxe | B: any martial melee weapon"; a line without letters goes to
// everyone. "4 Javelin" counts, "15 gp" is money, and words in quotation marks are no item of the catalogue.
import type { EquipmentKit, ItemRow, KitEntry, KitGroup } from "../../src/player/data/rows";
import { type Card, edition, fault, splitList, type Year } from "./cards";

const CHOICES: Readonly<Record<string, string | string[]>> = {
  "any simple weapon": "weaponSimple",
  "any martial weapon": "weaponMartial",
  "any simple melee weapon": "weaponSimpleMelee",
  "any martial melee weapon": "weaponMartialMelee",
  "any arcane focus": "focusSpellcastingArcane",
  "any holy symbol": "focusSpellcastingHoly",
  "any druidic focus": "focusSpellcastingDruidic",
  "any musical instrument": "instrumentMusical",
  "any artisan's tools": "toolArtisan",
  "any gaming set": "setGaming",
  "any artisan's tools or musical instrument": ["toolArtisan", "instrumentMusical"],
};

export function kitOf(
  part: Card | undefined,
  year: Year,
  gold: string | null,
  items: ReadonlyMap<string, ItemRow[]>,
  background = false,
): EquipmentKit {
  const groups: KitGroup[] = [];
  const words: string[] = [];
  for (const { text } of part?.body ?? []) {
    if (!text) continue;
    const options = text.split(/ \| /).map((option) => {
      const [, letter = "_", things = ""] = /^(?:([A-C]): )?(.+)$/.exec(option) ?? [];
      return { letter, things };
    });
    groups.push({ options: Object.fromEntries(options.map((o) => [o.letter, entries(part!, o.things, year, items)])) });
    const said = options.map((o) =>
      (o.letter === "_" ? o.things : `(${year === 2014 ? o.letter.toLowerCase() : o.letter}) ${o.things}`)
        .replace(/"/g, "")
        .replace(/ \[[^\]]*\]/g, ""),
    );
    words.push(
      year === 2024 && options.length > 1
        ? `Choose ${options.map((o) => o.letter).join(" or ")}: ${said.join("; or ")}`
        : said.join(" or "),
    );
  }
  return { groups, gold, text: background || !words.length ? null : words.join("\n") };
}

function entries(part: Card, things: string, year: Year, items: ReadonlyMap<string, ItemRow[]>): KitEntry[] {
  return splitList(things, /, (?=(?:[^"]*"[^"]*")*[^"]*$)/).map((thing) => {
    const money = /^([\d,]+) gp$/i.exec(thing);
    if (money) return { gp: Number(money[1]!.replace(/,/g, "")) };
    const [, count, rest = ""] = /^(?:(\d+) )?(.+)$/.exec(thing) ?? [];
    const qty = Number(count ?? 1);
    const special = /^"(.+)"$/.exec(rest);
    if (special) return { special: special[1]!, qty };
    if (Object.hasOwn(CHOICES, rest)) return { choose: CHOICES[rest]!, qty };
    const [, name = rest, label] = /^(.+?)(?: \[(.+)\])?$/.exec(rest) ?? [];
    const rows = items.get(name.toLowerCase());
    const row = rows?.find((r) => r.edition === edition(year)) ?? rows?.[0];
    if (!row) fault(part, `there is no item "${name}"`);
    return { item: row?.name ?? name, source: row?.source ?? "", qty, ...(label ? { label } : {}) };
  });
}
