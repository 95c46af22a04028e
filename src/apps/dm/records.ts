// Clean records from anything: the device's store, a backup or a link. Every field is held within the limits that `types` names,
// fields that it does not name are dropped, and a record without what makes it one is null. Pure. A fight has its own `repair`.
import { ABILS } from "../../catalogue/data/abilities";
import type { AbilityMap } from "../../catalogue/rows";
import { randomDigits } from "../../core/chance";
import { asText, cleanList, isRecord, record, text, trimmed, whole } from "../../core/read";
import { readEncounter } from "../shared/encounter";
import type {
  Campaign,
  CastCard,
  HeroCard,
  HeroClass,
  NotebookEntry,
  NoteType,
  PrepSections,
  PrepSession,
  SavedEncounter,
} from "./types";

type Fields = Readonly<Record<string, unknown>>;

/** A new record's id. The letter says what it is: a backup takes only ids of letters, digits and underscores. */
export const freshId = (kind: string): string => kind + randomDigits(12);

const idOf = ({ id }: Fields, kind: string) => text(id, 40) || freshId(kind);

/** Today on this device, as "2024-05-01". */
export function today(): string {
  const now = new Date();
  const two = (n: number) => `${n}`.padStart(2, "0");
  return `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())}`;
}

/** A campaign; null when its id could not be part of a key. */
export function cleanCampaign(from: unknown): Campaign | null {
  const { id, name, created } = record(from);
  if (typeof id !== "string" || !/^\w{1,40}$/.test(id)) return null;
  return { id, name: text(name, 80) || "Campaign", created: text(created, 40) };
}

// ---------------------------------------------------------------- heroes

/** The value of each ability. */
const perAbility = (value: (ability: keyof AbilityMap<number>) => number) =>
  Object.fromEntries(ABILS.map((ability) => [ability, value(ability)])) as AbilityMap<number>;

/** A new card with a fresh id and no name yet. */
export function blankCard(): HeroCard {
  return {
    id: freshId("h"),
    srcId: "",
    name: "",
    player: "",
    ancestry: "",
    classes: [{ name: "", level: 1 }],
    level: 1,
    ac: 10,
    hp: { max: 10, cur: 10, temp: 0 },
    speed: 30,
    init: 0,
    passives: { perception: 10, insight: 10, investigation: 10 },
    spell: null,
    saves: perAbility(() => 0),
    languages: "",
    darkvision: 0,
    notes: "",
    from: "manual",
    updated: new Date().toISOString(),
  };
}

/** A hero card; null without a name. */
export function cleanCard(from: unknown): HeroCard | null {
  const r = record(from);
  const name = trimmed(r.name, 80);
  if (!name) return null;
  const hp = record(r.hp);
  const passives = record(r.passives);
  const saves = record(r.saves);
  const classes = cleanList(r.classes, 6, cleanClass);
  if (!classes.length) classes.push({ name: "", level: whole(r.level, 1, 20, 1) });
  const levels = classes.reduce((sum, { level }) => sum + level, 0);
  const max = whole(hp.max, 1, 999, 10);
  return {
    id: idOf(r, "h"),
    srcId: text(r.srcId, 80),
    name,
    player: text(r.player, 60),
    ancestry: text(r.ancestry, 60),
    classes,
    level: whole(r.level, 1, 20, Math.min(levels, 20)),
    ac: whole(r.ac, 0, 40, 10),
    hp: { max, cur: whole(hp.cur, 0, max, max), temp: whole(hp.temp, 0, 999, 0) },
    speed: whole(r.speed, 0, 300, 30),
    init: whole(r.init, -10, 30, 0),
    passives: {
      perception: whole(passives.perception, 0, 50, 10),
      insight: whole(passives.insight, 0, 50, 10),
      investigation: whole(passives.investigation, 0, 50, 10),
    },
    spell: isRecord(r.spell) ? { dc: whole(r.spell.dc, 0, 40, 10), atk: whole(r.spell.atk, -10, 30, 0) } : null,
    saves: perAbility((ability) => whole(saves[ability], -10, 30, 0)),
    languages: text(r.languages, 300),
    darkvision: whole(r.darkvision, 0, 300, 0),
    notes: text(r.notes, 500),
    from: r.from === "player" ? "player" : "manual",
    updated: text(r.updated, 40) || new Date().toISOString(),
  };
}

const cleanClass = (from: unknown): HeroClass | null =>
  isRecord(from) ? { name: text(from.name, 40), level: whole(from.level, 1, 20, 1) } : null;

// ---------------------------------------------------------------- encounters

/** An encounter; null without a monster. */
export function cleanEncounter(from: unknown): SavedEncounter | null {
  const r = record(from);
  const core = readEncounter(from);
  if (!core) return null;
  return {
    id: idOf(r, "e"),
    ...core,
    notes: text(r.notes, 4000),
    exit: text(r.exit, 1000),
  };
}

// ---------------------------------------------------------------- session prep

const LONG = 8000;

/** All nine sections of a session, empty. */
export function blankSections(): PrepSections {
  return cleanSections({});
}

/** A prepared session; null for anything but a record. */
export function cleanSession(from: unknown): PrepSession | null {
  if (!isRecord(from)) return null;
  const date = text(from.date, 10);
  return {
    id: idOf(from, "s"),
    title: text(from.title, 120) || "Imported session",
    date: /^\d{4}-\d\d-\d\d$/.test(date) ? date : today(),
    sections: cleanSections(record(from.sections)),
  };
}

function cleanSections(r: Fields): PrepSections {
  const after = record(r.after);
  return {
    open: text(r.open, LONG),
    cast: records(r.cast, 40, cleanCast),
    places: records(r.places, 40, (place) => ({
      name: text(place.name, 120),
      tags: text(place.tags, 800),
      can: text(place.can, 800),
    })),
    hooks: records(r.hooks, 20, (hook) => ({
      text: text(hook.text, 800),
      anchors: text(hook.anchors, 800),
      pressure: text(hook.pressure, 800),
    })),
    toolbox: cleanList(r.toolbox, 20, (id) => text(id, 40)),
    cheat: text(r.cheat, LONG),
    cold: cleanList(r.cold, 8, (image) => asText(image).slice(0, 2000)),
    pre: records(r.pre, 30, (decision) => ({ text: text(decision.text, 400), done: Boolean(decision.done) })),
    after: {
      diverged: text(after.diverged, LONG),
      canon: text(after.canon, LONG),
      threads: text(after.threads, LONG),
      next: text(after.next, LONG),
    },
  };
}

/** The records of a list; whatever else it holds is dropped. */
const records = <Entry>(list: unknown, max: number, read: (r: Fields) => Entry) =>
  cleanList(list, max, (entry) => (isRecord(entry) ? read(entry) : null));

function cleanCast(r: Fields): CastCard {
  const lines = Array.isArray(r.lines) ? r.lines : [];
  return {
    name: text(r.name, 120),
    mannerism: text(r.mannerism, 400),
    tic: text(r.tic, 400),
    wants: text(r.wants, 400),
    wont: text(r.wont, 400),
    lines: [text(lines[0], 400), text(lines[1], 400), text(lines[2], 400)],
    beat: text(r.beat, 800),
  };
}

// ---------------------------------------------------------------- the notebook

const NOTE_TYPES: readonly NoteType[] = ["npc", "place", "faction", "thread", "item", "rule"];

/** An entry of the notebook; null without a name. */
export function cleanNote(from: unknown): NotebookEntry | null {
  const r = record(from);
  const name = trimmed(r.name, 120);
  if (!name) return null;
  return {
    id: idOf(r, "n"),
    type: NOTE_TYPES.find((type) => type === r.type) ?? "thread",
    name,
    body: text(r.body, 20_000),
    tags: text(r.tags, 200),
  };
}
