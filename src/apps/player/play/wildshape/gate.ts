// Which beasts a druid may become. Pure.
import { editionOf, isPackEntry, speedFlags } from "../../../../catalogue/data";
import type { Edition, MonsterRow } from "../../../../catalogue/rows";
import { classEntryOf } from "../../../../rules/classes";
import type { Sheet } from "../../../../rules/types";

/** Which forms are allowed. */
export interface WildShapeGate {
  crMax: number; // highest challenge rating
  noFly: boolean; // none that flies
  noSwim: boolean; // none that swims
  moon: boolean; // Circle of the Moon
}

/** The limits at the druid's own level, circle and printing. */
export function wildShapeGate(s: Sheet): WildShapeGate {
  const druid = classEntryOf(s, "Druid");
  const level = druid?.level ?? s.level;
  const circle = druid ? druid.subclass : (s.subclass?.name ?? "");
  const isClassic = formPrinting(s) === "classic";
  const moon = /moon/i.test(circle);
  const noSwim = isClassic && level < 4;
  if (moon) {
    const crMax = level < 6 ? 1 : Math.max(1, Math.floor(level / 3));
    return { crMax, noFly: level < 8, noSwim, moon };
  }
  return { crMax: level < 4 ? 0.25 : level < 8 ? 0.5 : 1, noFly: level < 8, noSwim, moon };
}

/** The printing that the druid goes by. */
export const formPrinting = (s: Sheet): Edition => editionOf(classEntryOf(s, "Druid")?.def ?? s.cls);

/** Beasts that the printings name differently. */
const RENAMED: readonly Readonly<Record<Edition, string>>[] = [
  { classic: "Giant Poisonous Snake", one: "Giant Venomous Snake" },
  { classic: "Giant Sea Horse", one: "Giant Seahorse" },
  { classic: "Poisonous Snake", one: "Venomous Snake" },
  { classic: "Quipper", one: "Piranha" },
  { classic: "Sea Horse", one: "Seahorse" },
  { classic: "Swarm of Poisonous Snakes", one: "Swarm of Venomous Snakes" },
  { classic: "Swarm of Quippers", one: "Swarm of Piranhas" },
];

const { compare } = new Intl.Collator();

/** The beasts within the limits, the strongest first. One that both printings have is listed once, under the druid's name for it. */
export function legalForms(
  all: readonly MonsterRow[],
  { crMax, noFly, noSwim }: WildShapeGate,
  printing: Edition,
): MonsterRow[] {
  const others = new Set(RENAMED.map((names) => names[printing === "one" ? "classic" : "one"]));
  const isLegal = (row: MonsterRow) => {
    const { base_type, type, cr, speed } = row;
    if (!/beast/i.test(base_type || type || "") || typeof cr !== "number" || cr > crMax + 0.001) return false;
    if (others.has(row.name) && !isPackEntry(row)) return false;
    const { fly, swim } = speedFlags(speed);
    return !(noFly && fly) && !(noSwim && swim);
  };
  return all.filter(isLegal).sort((a, b) => Number(b.cr) - Number(a.cr) || compare(a.name, b.name));
}
