// Short readings of what rows print.
import type { ClassRow, EquipmentKit, KitEntry } from "../rows";

const MOST_DICE = 12;

/** Up to twelve different dice expressions in a text, for tap-to-roll chips. */
export function findDice(text: unknown): string[] {
  const found = new Set<string>();
  if (typeof text !== "string") return [];
  for (const [dice] of text.matchAll(/\b\d{1,2}d\d{1,3}\b(?:\s*[+-]\s*\d{1,3}\b)?/g)) {
    found.add(dice.replace(/\s/g, ""));
    if (found.size === MOST_DICE) break;
  }
  return [...found];
}

const FRACTIONS = new Map([
  [0.125, "1/8"],
  [0.25, "1/4"],
  [0.5, "1/2"],
]);

/** A challenge rating as printed: "1/4"; a dash for none. */
export function crText(cr: number | null | undefined): string {
  return cr == null ? "—" : (FRACTIONS.get(cr) ?? `${cr}`);
}

/** Whether a monster's speed line says that it flies or swims. */
export function speedFlags(speed: string | null | undefined): { fly: boolean; swim: boolean } {
  return { fly: /\bfly\b/i.test(speed ?? ""), swim: /\bswim\b/i.test(speed ?? "") };
}

const BOOK_NAMES = new Map([
  ["AAG", "Astral Adventurer's Guide"],
  ["ABH", "Astarion's Book of Hungers"],
  ["AI", "Acquisitions Incorporated"],
  ["AWM", "Adventure with Muk"],
  ["BGDIA", "Baldur's Gate: Descent Into Avernus"],
  ["BGG", "Bigby Presents: Glory of the Giants"],
  ["BMT", "The Book of Many Things"],
  ["DMG", "Dungeon Master's Guide (2014)"],
  ["DSotDQ", "Dragonlance: Shadow of the Dragon Queen"],
  ["EEPC", "Elemental Evil Player's Companion"],
  ["EFA", "Eberron: Forge of the Artificer"],
  ["EGW", "Explorer's Guide to Wildemount"],
  ["ERLW", "Eberron: Rising from the Last War"],
  ["FRHoF", "Forgotten Realms: Heroes of Faerûn"],
  ["FTD", "Fizban's Treasury of Dragons"],
  ["GGR", "Guildmasters' Guide to Ravnica"],
  ["GoS", "Ghosts of Saltmarsh"],
  ["LFL", "Lorwyn: First Light"],
  ["LR", "Locathah Rising"],
  ["MOT", "Mythic Odysseys of Theros"],
  ["MPMM", "Mordenkainen Presents: Monsters of the Multiverse"],
  ["MTF", "Mordenkainen's Tome of Foes"],
  ["OGA", "One Grung Above"],
  ["PHB", "Player's Handbook (2014)"],
  ["PSA", "Plane Shift: Amonkhet"],
  ["PSD", "Plane Shift: Dominaria"],
  ["PSI", "Plane Shift: Innistrad"],
  ["PSK", "Plane Shift: Kaladesh"],
  ["PSX", "Plane Shift: Ixalan"],
  ["PSZ", "Plane Shift: Zendikar"],
  ["RHW", "Ravenloft: The Horrors Within"],
  ["SCAG", "Sword Coast Adventurer's Guide"],
  ["SCC", "Strixhaven: A Curriculum of Chaos"],
  ["SatO", "Sigil and the Outlands"],
  ["TCE", "Tasha's Cauldron of Everything"],
  ["TTP", "The Tortle Package"],
  ["ToA", "Tomb of Annihilation"],
  ["VGM", "Volo's Guide to Monsters"],
  ["VRGR", "Van Richten's Guide to Ravenloft"],
  ["WBtW", "The Wild Beyond the Witchlight"],
  ["XGE", "Xanathar's Guide to Everything"],
  ["XPHB", "Player's Handbook (2024)"],
  ["XDMG", "Dungeon Master's Guide (2024)"],
  ["XMM", "Monster Manual (2025)"],
]);

/** A source code's book title, or the code itself. */
export function bookName(code: string | null | undefined): string {
  const source = code ?? "";
  return BOOK_NAMES.get(source) ?? (/^X?UA/.test(source) ? `Unearthed Arcana (${source})` : source);
}

// ---------------------------------------------------------------- kits

/** Gold that imported kits state wrongly, by class, source, group and option; only the known slip is put right. */
const KIT_GOLD = new Map([["Cleric|XPHB|0|A", { from: 70, to: 7 }]]);

/** A class's starting kit with known slips in its gold put right: a copy where that changed anything, else the kit itself. */
export function correctKit<Kit extends EquipmentKit | null | undefined>(
  row: ClassRow | null | undefined,
  kit: Kit,
): Kit {
  if (!row || !Array.isArray(kit?.groups)) return kit;
  let changed = false;
  const groups = kit.groups.map((group, at) => {
    const options = Object.entries(group?.options ?? {}).map(([letter, entries]): [string, KitEntry[]] => {
      const fix = KIT_GOLD.get(`${row.name}|${`${row.source ?? ""}`.toUpperCase()}|${at}|${letter}`);
      if (!fix || !Array.isArray(entries) || !entries.some((entry) => isGold(entry, fix.from)))
        return [letter, entries];
      changed = true;
      return [letter, entries.map((entry) => (isGold(entry, fix.from) ? { gp: fix.to } : { ...entry }))];
    });
    return { ...group, options: Object.fromEntries(options) };
  });
  return changed ? { ...kit, groups } : kit;
}

const isGold = (entry: KitEntry | null, gp: number): boolean => entry?.gp === gp && Object.keys(entry).length === 1;
