// What feature texts mean for one character: the dice and figures of its level, and the effects of Channel Divinity. Pure.
// Packs supply texts too, so the patterns stay linear.
import { editionOf, findDice } from "../../../catalogue/data";
import { featureRule } from "../../../combat/features";
import { counted } from "../../../core/words";
import { colDice } from "../../../rules/attack";
import { featureOwner } from "../../../rules/classes";
import { perRow, tableNum } from "../../../rules/tables";
import type { Sheet, SheetFeature } from "../../../rules/types";
import { scanDice } from "./featuredice/scan";
import { dcBadges, type Reader } from "./featuredice/sums";

export { channelDivinityOf } from "./featuredice/channel";

/** What a feature lets the character roll now. */
export interface FeatureRolls {
  rolls: { expr: string; label: string }[]; // different dice, such as "1d10+5"; the label is the feature's name or more
  badges: string[]; // figures worked out: "DC 13 (CON save)"
}

/** Channel Divinity with its effects, taken out of the features around it. */
export interface ChannelDivinity {
  base: SheetFeature[]; // the feature itself, once for each class or level that prints it
  options: SheetFeature[]; // its effects
  all: SheetFeature[]; // both
  show: boolean; // they have a card of their own
}

// ---------------------------------------------------------------- remembered

/** Readings for the figures of one character at one moment, by class row, feature name and text. */
let known = new WeakMap<object, Map<string, FeatureRolls>>();
let knownFor = "";

const NO_CLASS = {};

/** Everything of a sheet that a reading depends on, but for the class row. */
const figuresOf = perRow((s: Sheet): string =>
  JSON.stringify([s.level, s.prof, s.mods, slotsOf(s), s.classEntries.map(({ name, level }) => [name, level])]),
);

/** Reads a feature at the level of the class that gives it. Both lists are empty when there is nothing to roll. */
export function featureRolls(f: SheetFeature | null, s: Sheet | null): FeatureRolls {
  if (!f || !s) return { rolls: [], badges: [] };
  // A picked option is captioned with its class and the feature that offers it: "Warlock (Eldritch Invocations)".
  const owner = featureOwner(s, f.picked ? { ...f, src: f.src.replace(/\s*\([^()]*\)$/, "") } : f);
  const reader: Reader = { s, level: owner?.level ?? (s.level || 1), cls: owner?.def ?? s.cls };
  const figures = figuresOf(s);
  if (figures !== knownFor) {
    known = new WeakMap();
    knownFor = figures;
  }
  const cls: object = reader.cls ?? NO_CLASS;
  const ofClass = known.get(cls) ?? new Map<string, FeatureRolls>();
  known.set(cls, ofClass);
  const text = typeof f.text === "string" ? f.text : "";
  const key = `${reader.level}\n${f.name}\n${text}`;
  const read = ofClass.get(key) ?? readFeature(f.name, text, reader);
  ofClass.set(key, read);
  return read;
}

// ---------------------------------------------------------------- what one feature offers

/** The rolls of one reading. Those that only stand in the text may go when the row grows too long. */
type Spare = "row" | "prose" | null;

const MOST_ROLLS = 6;

/** Dice that are paid and never rolled. */
const PRICE = /\bcost: ?\d{1,2}d\d{1,3}\b/gi;

function rollsOf(name: string) {
  const rolls = new Map<string, { label: string; spare: Spare }>();
  const badges = new Set<string>();
  return {
    rolls,
    badges,
    put(expr: string, spare: Spare = null, label = name) {
      if (!rolls.has(expr)) rolls.set(expr, { label, spare });
    },
    /** Takes out the rolls that may go first, when there are too many. */
    trim(spare: Spare, badge: string) {
      const going = [...rolls].filter(([, roll]) => roll.spare === spare);
      if (rolls.size <= MOST_ROLLS || !going.length) return;
      for (const [expr] of going) rolls.delete(expr);
      badges.add(badge);
    },
    done: (): FeatureRolls => ({
      rolls: [...rolls].map(([expr, { label }]) => ({ expr, label })),
      badges: [...badges],
    }),
  };
}

function readFeature(name: string, text: string, reader: Reader): FeatureRolls {
  const title = name.trim().toLowerCase();
  const fromTable = tableDice(name, title, reader);
  if (fromTable) return fromTable;

  const lines = text.replace(PRICE, "").split("\n");
  const table = lines.filter((line) => line.includes("|"));
  const prose = lines.filter((line) => !line.includes("|")).join("\n");
  const smite = title === "divine smite" ? /\b(\d{1,2})d8 for a 1st-level spell slot/i.exec(prose) : null;
  if (smite) return smiteDice(name, Number(smite[1]), reader.s);

  const { rolls, badges, put, trim, done } = rollsOf(name);
  for (const badge of poolBadges(title, prose, reader.level)) badges.add(badge);
  const rows: string[] = [];
  for (const line of table) {
    const die = /^\s*1?d(\d{1,4})\s*\|/.exec(line);
    if (die) put(`1d${die[1]}`, null, `${name} (table)`);
    else rows.push(line);
  }
  const cells = rows.join("\n");
  for (const badge of dcBadges(`${prose}\n${cells}`, reader.s)) badges.add(badge);

  const spoken = new Set<string>();
  scanDice(prose, reader, spoken, (expr) => put(expr));
  scanDice(cells, reader, spoken, (expr) => put(expr, "row"));
  if (title === "bardic inspiration" && !rolls.size && /bardic inspiration die/i.test(prose))
    put(`1d${inspirationFaces(reader.level)}`);
  for (const [run, spare] of [
    [prose, "prose"],
    [cells, "row"],
  ] as const) {
    for (const expr of findDice(run)) if (!spoken.has(expr)) put(expr, spare);
  }
  trim("row", "see the table in the text");
  trim("prose", table.length ? "see the table in the text" : "more dice in the text");
  return done();
}

// ---------------------------------------------------------------- features with a rule of their own

/** A feature whose dice the rules know, be it from its class's table. */
function tableDice(name: string, title: string, { s, cls, level }: Reader): FeatureRolls | null {
  if (title === "rage") {
    const damage = tableNum(cls, "Rage Damage", level);
    return damage === null ? null : { rolls: [], badges: [`+${damage} damage while raging`] };
  }
  const rule = featureRule(name);
  const die = rule?.columns && colDice(cls, rule.columns, level);
  const expr = rule?.heals?.({ level, ed: editionOf(cls), mods: s.mods, die: die ?? "" }) ?? die;
  if (expr && !/d/.test(expr)) return { rolls: [], badges: [`heal ${expr} hit points`] };
  if (!expr) return null;
  return { rolls: [{ expr, label: title === "flurry of blows" ? `${name} (each strike)` : name }], badges: [] };
}

const ORDINALS = ["1st", "2nd", "3rd", "4th", "5th", "6th", "7th", "8th", "9th"];

/** Slots by spell level, pact slots among them. */
const slotsOf = ({ spellSlots, pactMagic }: Sheet): boolean[] =>
  ORDINALS.map((_, i) => Boolean(spellSlots[i] || pactMagic?.slots[i]));

/** The 2014 Divine Smite: another die for each level of the slot, up to 5d8. */
function smiteDice(name: string, least: number, s: Sheet): FeatureRolls {
  const rolls: FeatureRolls["rolls"] = [];
  for (const [i, isHeld] of slotsOf(s).entries()) {
    if (!isHeld) continue;
    const expr = `${Math.min(5, least + i)}d8`;
    const last = rolls.at(-1);
    if (last?.expr === expr) last.label = last.label.replace("slot)", "slot or higher)");
    else rolls.push({ expr, label: `${name} (${ORDINALS[i]}-level slot)` });
  }
  return { rolls, badges: [...(rolls.length ? [] : ["needs a spell slot"]), "+1d8 against undead or fiends"] };
}

function poolBadges(title: string, prose: string, level: number): string[] {
  const badges: string[] = [];
  if (title === "lay on hands") badges.push(`pool: ${5 * level} hit points (5 × level)`);
  if (title.includes("preserve life")) badges.push(`restore up to ${5 * level} hit points (5 × level)`);
  if (title === "healing hands" && /hit points equal to your level/i.test(prose))
    badges.push(`heal ${counted(level, "hit point")} (your level)`);
  return badges;
}

const inspirationFaces = (level: number) => (level < 5 ? 6 : level < 10 ? 8 : level < 15 ? 10 : 12);
