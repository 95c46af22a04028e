// The oracle's rolls, which stand in for a game master. Each takes the stream to draw from, changes nothing else, and draws
// in a fixed order. The tables come from "assets/oracle.json" and hold no empty list.
import { clamp } from "../../core/geo";
import { own } from "../../rules/tables/namemap";
import { type DiceStream, die, pick } from "./dice";

export type OddsId = "certain" | "very-likely" | "likely" | "even" | "unlikely" | "very-unlikely" | "impossible";

/** Where an encounter happens. */
export type SettingId =
  | "road"
  | "forest"
  | "hills"
  | "swamp"
  | "coast"
  | "underground"
  | "ruins"
  | "town"
  | "mountains"
  | "desert"
  | "arctic";

export interface OracleTables {
  version: number; // of the file
  note: string; // who made the tables; not shown
  odds: { id: OddsId; label: string; yes: number }[]; // `yes`: chance in percent
  eventFocus: { id: string; label: string; hint: string }[]; // what a random event is about, and how to play it
  sceneAltered: string[]; // twists on an expected scene, a sentence each
  actions: string[]; // verbs
  subjects: string[]; // nouns with their article
  descriptors: string[]; // adjectives and adverbs
  nouns: string[];
  npc: { roles: string[]; traits: string[]; wants: string[]; names: string[] };
  locations: { kinds: string[]; features: string[]; moods: string[] };
  encounters: Record<SettingId, string[]>; // exact names from the bestiary
}

export interface RandomEvent {
  focus: string; // what it is about
  hint: string; // how to play it
  words: string; // an action and a subject
}

export type OracleAnswer = "Yes, and" | "Yes" | "Yes, but" | "No, but" | "No" | "No, and";

/** A likely fight for one hero. */
export interface Encounter {
  monsters: { name: string; count: number; cr: number }[]; // one kind
  xp: number; // for all of them
  setting: string; // as asked
}

/** The settings with their labels, in the order offered. */
export const SETTINGS: readonly { id: SettingId; label: string }[] = [
  { id: "road", label: "Road" },
  { id: "forest", label: "Forest" },
  { id: "hills", label: "Hills" },
  { id: "swamp", label: "Swamp" },
  { id: "coast", label: "Coast" },
  { id: "underground", label: "Underground" },
  { id: "ruins", label: "Ruins" },
  { id: "town", label: "Town" },
  { id: "mountains", label: "Mountains" },
  { id: "desert", label: "Desert" },
  { id: "arctic", label: "Arctic" },
];

/** Experience that a middling fight may be worth, by hero level; the first stands for no level. */
export const BUDGET: readonly number[] = [
  0, 50, 100, 150, 250, 500, 600, 750, 900, 1100, 1200, 1600, 2000, 2200, 2500, 2800, 3200, 3900, 4200, 4900, 5700,
];

/** Experience by challenge rating. Nothing above 10 meets a hero who is alone. */
const XP: ReadonlyMap<number, number> = new Map([
  [0, 10],
  [0.125, 25],
  [0.25, 50],
  [0.5, 100],
  [1, 200],
  [2, 450],
  [3, 700],
  [4, 1100],
  [5, 1800],
  [6, 2300],
  [7, 2900],
  [8, 3900],
  [9, 5000],
  [10, 5900],
]);
const MAX_COUNT = 4;

/** Answers a yes-or-no question. Unknown odds count as even. */
export function ask(
  owner: DiceStream,
  tables: OracleTables,
  oddsId: string,
): {
  roll: number; // 1 to 100
  odds: string; // their label
  answer: OracleAnswer;
  yes: boolean;
  event?: RandomEvent; // on a double
} {
  const { label, yes: chance } = tables.odds.find((row) => row.id === oddsId) ?? tables.odds[3]!;
  const roll = die(owner, 100);
  const yes = roll <= chance;
  const answer = yes ? yesOf(roll, chance) : noOf(roll, chance);
  const isDouble = roll < 100 && roll % 11 === 0;
  return { roll, odds: label, answer, yes, ...(isDouble && { event: event(owner, tables) }) };
}

/** A fifth of either side is more than was asked for; the five numbers next to the other side are less. */
function yesOf(roll: number, chance: number): OracleAnswer {
  if (roll <= Math.max(1, Math.floor(chance / 5))) return "Yes, and";
  return roll > chance - 5 ? "Yes, but" : "Yes";
}

function noOf(roll: number, chance: number): OracleAnswer {
  if (roll > 100 - Math.max(1, Math.floor((100 - chance) / 5))) return "No, and";
  return roll <= chance + 5 ? "No, but" : "No";
}

/** Something happens. */
export function event(owner: DiceStream, tables: OracleTables): RandomEvent {
  const { label, hint } = pick(owner, tables.eventFocus);
  return { focus: label, hint, words: meaning(owner, tables).words };
}

/** Whether the next scene goes as expected. */
export function setup(
  owner: DiceStream,
  tables: OracleTables,
): {
  roll: number; // 1 to 10
  kind: "expected" | "altered" | "interrupted";
  text: string; // a sentence
  event?: RandomEvent; // what interrupts it
} {
  const roll = die(owner, 10);
  if (roll <= 6) return { roll, kind: "expected", text: "The scene happens as you expected." };
  if (roll <= 8) return { roll, kind: "altered", text: pick(owner, tables.sceneAltered) };
  const happens = event(owner, tables);
  const text = `Something else happens first: ${happens.focus.toLowerCase()}.`;
  return { roll, kind: "interrupted", text, event: happens };
}

/** Two words to read a meaning into. */
export function meaning(
  owner: DiceStream,
  tables: OracleTables,
  which: "action" | "description" = "action",
): {
  which: "action" | "description";
  words: string;
} {
  const isDescription = which === "description";
  const first = pick(owner, isDescription ? tables.descriptors : tables.actions);
  const second = pick(owner, isDescription ? tables.nouns : tables.subjects);
  return { which: isDescription ? "description" : "action", words: `${first} ${second}` };
}

/** Somebody. */
export function npc(
  owner: DiceStream,
  { npc: people }: OracleTables,
): {
  name: string;
  role: string;
  trait: string;
  want: string;
} {
  return {
    name: pick(owner, people.names),
    role: pick(owner, people.roles),
    trait: pick(owner, people.traits),
    want: pick(owner, people.wants),
  };
}

/** Somewhere. */
export function location(
  owner: DiceStream,
  { locations }: OracleTables,
): { mood: string; kind: string; feature: string } {
  return {
    mood: pick(owner, locations.moods),
    kind: pick(owner, locations.kinds),
    feature: pick(owner, locations.features),
  };
}

/** Foes for one hero. `crOf` gives a challenge rating, or null. A sentence, and no draw, when nothing suits. */
export function encounter(
  owner: DiceStream,
  tables: OracleTables,
  setting: string,
  level: number,
  crOf: (name: string) => number | null,
): Encounter | { error: string } {
  const budget = BUDGET[clamp(Math.floor(level) || 1, 1, 20)]!;
  const fitting = (own(tables.encounters as Record<string, string[]>, setting) ?? [])
    .flatMap((name) => {
      const cr = crOf(name);
      const xp = cr === null ? undefined : XP.get(cr);
      return cr !== null && xp && xp <= budget ? [{ name, cr, xp }] : [];
    })
    .sort((a, b) => a.xp - b.xp);
  if (!fitting.length) {
    return { error: `Nothing in that setting suits a level ${level} hero. Try another setting.` };
  }
  // The weaker half would be no fight.
  const { name, cr, xp } = pick(owner, fitting.slice(Math.floor(fitting.length / 2)));
  const count = clamp(Math.floor(budget / xp), 1, MAX_COUNT);
  return { monsters: [{ name, count, cr }], xp: xp * count, setting };
}
