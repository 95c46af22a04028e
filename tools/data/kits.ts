// Starting equipment. Each line is one choice: "A: Greataxe | B: any martial melee weapon"; a line without letters goes to
// everyone. "4 Javelin" counts, "15 gp" is money, words in quotation marks are no item of the catalogue, and an option may
// end in "(if proficient)".
import type { EquipmentKit, ItemRow, KitEntry, KitGroup } from "../../src/catalogue/rows";
import { type Card, edition, fault, splitList, type Year } from "./cards";
import { capital, listed, NUMBER_WORDS } from "./words";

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
      const [, letter = "_", things = "", limit = ""] = /^(?:([A-C]): )?(.+?)( \(if proficient\))?$/.exec(option) ?? [];
      return { letter, things, limit };
    });
    groups.push({ options: Object.fromEntries(options.map((o) => [o.letter, entries(part!, o.things, year, items)])) });
    words.push(lineOf(options, year));
  }
  return { groups, gold, text: background || !words.length ? null : words.join("\n") };
}

/** "(a) a Mace or (b) a Warhammer" in 2014, "Choose A or B: (A) Mace, Shield, and 7 GP; or (B) 110 GP" in 2024. */
function lineOf(options: readonly { letter: string; things: string; limit: string }[], year: Year): string {
  const said = options.map(({ letter, things, limit }) => {
    const words = listed(thingsOf(things).map((thing) => wordsFor(thing, year))) + limit;
    return letter === "_" ? capital(words) : `(${year === 2014 ? letter.toLowerCase() : letter}) ${words}`;
  });
  if (year === 2014 || said.length < 2) return listed(said, "or");
  return `Choose ${listed(
    options.map((o) => o.letter),
    "or",
  )}: ${said.slice(0, -1).join("; ")}; or ${said.at(-1)}`;
}

/** One thing in words: "two Daggers" in 2014, "2 Daggers" in 2024. Items keep their capitals, by which texts link to them. */
function wordsFor(thing: string, year: Year): string {
  if (/ gp$/.test(thing)) return thing.replace("gp", "GP");
  const { count, special, name, label } = read(thing);
  const [, bundle, size] = /^(.+) \((\d+)\)$/.exec(name) ?? []; // "Arrows (20)" is one thing to buy
  const plain = bundle ?? label ?? special ?? name;
  const qty = Number(size ?? count);
  if (qty > 1) {
    const many = `${plain.replace(/^any /, "")}${bundle ? "" : "s"}`;
    return `${(year === 2014 && NUMBER_WORDS[qty]) || qty} ${many}`;
  }
  if (year === 2024) return label?.replace(/\b(?!of\b)[a-z]/g, (letter) => letter.toUpperCase()) ?? plain;
  const one = /^any |(?:armor|mail|tools)$/i.test(plain) ? "" : /^[aeiou]/i.test(plain) ? "an " : "a ";
  return one + plain;
}

const thingsOf = (things: string) => splitList(things, /, (?=(?:[^"]*"[^"]*")*[^"]*$)/);

/** The parts of a thing as written: 4 Javelin, "sticks of incense", Book [prayer book]. */
function read(thing: string) {
  const [, count = 1, special, name = "", label] = /^(?:(\d+) )?(?:"(.+)"|(.+?)(?: \[(.+)\])?)$/.exec(thing) ?? [];
  return { count: Number(count), special, name, label };
}

function entries(part: Card, things: string, year: Year, items: ReadonlyMap<string, ItemRow[]>): KitEntry[] {
  return thingsOf(things).map((thing) => {
    const money = /^([\d,]+) gp$/i.exec(thing);
    if (money) return { gp: Number(money[1]!.replace(/,/g, "")) };
    const { count: qty, special, name, label } = read(thing);
    if (special) return { special, qty };
    if (Object.hasOwn(CHOICES, name)) return { choose: CHOICES[name]!, qty };
    const rows = items.get(name.toLowerCase());
    const row = rows?.find((r) => r.edition === edition(year)) ?? rows?.[0];
    if (!row) fault(part, `there is no item "${name}"`);
    return { item: row?.name ?? name, source: row?.source ?? "", qty, ...(label ? { label } : {}) };
  });
}
