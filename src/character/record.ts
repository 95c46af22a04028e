// A character record on its own: made, brought up to date, and read. Knows neither the app nor the rules data.

import type { AbilityMap } from "../catalogue/rows";
import { asText } from "../core/read";
import { editionFromPicks, normalizeCharacterClasses } from "./charmodel";
import { repairGear } from "./gear";
import { slug } from "./ids";
import { normalizeSpellStore, SPELL_LISTS } from "./spellstore";
import type { CharacterRecord, Story } from "./types";
import { isRecord, wholeNumber } from "./values";

const NOBODY = "unnamed";

/** An id that a character has only until it is named: "unnamed", "unnamed_2" … */
export const PROVISIONAL_RE = /^unnamed(?:_\d+)?$/;

const sixOf = (value: number): AbilityMap<number> => ({
  str: value,
  dex: value,
  con: value,
  int: value,
  wis: value,
  cha: value,
});

const noSlots = (): number[] => Array(9).fill(0);

/** A new character with every member at its start value. Without a name it is unnamed, with the passing id "unnamed". */
export function blankCharacter(name?: string): CharacterRecord {
  return normalizeCharacterClasses<CharacterRecord>({
    v: 1,
    id: name ? slug(name) : NOBODY,
    name: name || "",
    player: "",
    edition: "one",
    variantEncumbrance: false,
    race: "",
    subrace: "",
    cls: "",
    subclass: "",
    background: "",
    level: 1,
    classes: [{ cls: "", subclass: "", level: 1, source: null }],
    scoreMode: "array",
    base: sixOf(10),
    asi: sixOf(0),
    feats: [],
    charOptions: [],
    skills: [],
    expertise: [],
    armor: "none",
    shield: false,
    acBonus: 0,
    weapons: [],
    hp: { cur: null, temp: 0, rolls: [], bonusPerLevel: 0 },
    spells: { cantrips: [], known: [], prepared: [], book: [], swaps: 0 },
    pickEd: {},
    choices: {},
    spellOptions: {},
    inventory: [],
    coins: { cp: 0, sp: 0, ep: 0, gp: 0, pp: 0 },
    slots: noSlots(),
    res: {},
    notes: "",
    story: { personality: "", ideals: "", bonds: "", flaws: "", backstory: "" },
    inspiration: false,
  });
}

// ---------------------------------------------------------------- bringing up to date

type Loose = Record<string, unknown>;

/**
 * Brings a stored record to the shape that all readers rely on, in place, and answers it. Run it on every record before
 * it opens. It fills what is missing and repairs what has the wrong shape; what it does not know stays.
 */
export function migrate(stored: { id: string }): CharacterRecord {
  const c = stored as unknown as Loose;
  normalizeCharacterClasses(c); // before anything reads the class or the level, and before the seed brings a list of its own
  repairEdition(c); // the seed's edition is younger than the records that have none
  const seed = blankCharacter(asText(c.name) || asText(c.id)) as unknown as Loose;
  for (const member of Object.keys(seed)) if (c[member] === undefined) c[member] = seed[member];
  for (const member of CONTAINERS) if (!sameContainer(c[member], seed[member])) c[member] = seed[member];
  for (const member of TEXTS) if (typeof c[member] !== "string") c[member] = seed[member];
  for (const member of NAME_LISTS) c[member] = (c[member] as unknown[]).filter(isText);
  for (const member of OPTIONAL_LISTS) if (!Array.isArray(c[member])) delete c[member];
  for (const member of OPTIONAL_MAPS) if (!isRecord(c[member])) delete c[member];

  if ((c.slots as unknown[]).length !== 9) c.slots = noSlots();
  repairSpells(c.spells as Loose);
  repairHitPoints(c.hp as Loose);
  const choices = c.choices as Loose;
  for (const [id, picks] of Object.entries(choices)) if (Array.isArray(picks)) choices[id] = picks.filter(isText);
  c.charOptions = (c.charOptions as unknown[]).filter(isCharOption).map(repairCharOption);
  c.weapons = (c.weapons as unknown[]).filter(isRecord).map(repairWeapon);
  return normalizeStory(repairGear(c as unknown as CharacterRecord));
}

/** Members that hold a list or a map. Anything else there would stop every screen that reads them, or be lost on saving. */
const CONTAINERS = [
  "base",
  "asi",
  "feats",
  "charOptions",
  "skills",
  "expertise",
  "weapons",
  "hp",
  "spells",
  "pickEd",
  "choices",
  "spellOptions",
  "inventory",
  "coins",
  "slots",
  "res",
] as const;

/** Members that hold a text, and lists of names. */
const TEXTS = ["name", "player", "race", "subrace", "background", "scoreMode", "armor"] as const;
const NAME_LISTS = ["feats", "skills", "expertise"] as const;

const OPTIONAL_LISTS = ["rolledScores", "multiclassWaived", "pactSlots", "conds", "_writes", "_grants"] as const;
const OPTIONAL_MAPS = [
  "abilityPicks",
  "levelLog",
  "featSkills",
  "featSpells",
  "raceSpells",
  "tomeSpells",
  "startGear",
  "build",
] as const;

const sameContainer = (value: unknown, model: unknown): boolean =>
  Array.isArray(model) ? Array.isArray(value) : isRecord(value);

const isText = (value: unknown): value is string => typeof value === "string";

const isCount = (value: unknown): value is number => typeof value === "number" && value >= 0;

/** The picks say which printing a character follows; without picks, a record that does not say is from before 2024. */
function repairEdition(c: Loose): void {
  const picked = editionFromPicks(c.pickEd);
  const isValid = c.edition === "one" || c.edition === "classic";
  c.edition = picked ?? (isValid ? c.edition : "classic");
}

function repairSpells(spells: Loose): void {
  if (typeof spells.swaps !== "number") spells.swaps = 0;
  normalizeSpellStore(spells);
  for (const list of SPELL_LISTS) spells[list] = (spells[list] as unknown[]).filter(isText);
}

function repairHitPoints(hp: Loose): void {
  if (typeof hp.cur === "number" && hp.cur < 0) hp.cur = 0; // down is 0, never less
  if (!Array.isArray(hp.rolls)) hp.rolls = [];
  if (hp.hdSpentBy === undefined && wholeNumber(hp.hdSpent, 0) === 0) return;
  const spent = isRecord(hp.hdSpentBy) ? Object.entries(hp.hdSpentBy) : [];
  hp.hdSpentBy = Object.fromEntries(
    spent.flatMap(([die, count]) =>
      /^\d{1,3}$/.test(die) && isCount(count) && Number.isFinite(count) && count >= 1 ? [[die, Math.floor(count)]] : [],
    ),
  );
}

const isCharOption = (value: unknown): value is Loose =>
  isRecord(value) && typeof value.name === "string" && value.name.trim() !== "";

function repairCharOption(option: Loose): Loose {
  for (const member of ["source", "type"])
    if (option[member] != null && typeof option[member] !== "string") delete option[member];
  return option;
}

/** What is no text gives way to what an empty row has: a single bad member would stop the whole Attacks card. */
function repairWeapon(row: Loose): Loose {
  for (const member of ["name", "dmg1", "dmgType", "range", "src"])
    if (row[member] != null && !isText(row[member])) row[member] = "";
  for (const member of ["abil", "prof"]) if (row[member] != null && !isText(row[member])) row[member] = "auto";
  if (row.dmg2 != null && !isText(row.dmg2)) row.dmg2 = null;
  const { props } = row; // other programs may keep them as a text
  if (props !== undefined)
    row.props = (typeof props === "string" ? props.split(/, */) : Array.isArray(props) ? props : []).filter(isText);
  return row;
}

// ---------------------------------------------------------------- notes and story

/** Characters of the notes. */
export const NOTES_MAX = 10_000;
/** Characters of each field of the story. */
export const STORY_MAX = 1_500;

/** Brings notes, story and inspiration to their shape, in place, with texts cut to their limits. */
export function normalizeStory(c: CharacterRecord): CharacterRecord {
  if (!isRecord(c)) return c;
  const stored: Loose = isRecord(c.story) ? c.story : {};
  const field = (name: keyof Story): string => {
    const text = stored[name];
    return typeof text === "string" ? text.slice(0, STORY_MAX) : "";
  };
  c.notes = asText(c.notes).slice(0, NOTES_MAX);
  c.story = {
    personality: field("personality"),
    ideals: field("ideals"),
    bonds: field("bonds"),
    flaws: field("flaws"),
    backstory: field("backstory"),
  };
  c.inspiration = (c.inspiration as unknown) === true;
  return c;
}

// ---------------------------------------------------------------- reading

/** Whether the character is dead: three failed death saves at 0 hit points, or exhaustion 6. */
export function isDead(c: CharacterRecord | null): boolean {
  if (!c) return false;
  const { cur, deathSaves } = c.hp ?? {};
  const isDown = typeof cur === "number" && cur <= 0;
  return (isDown && wholeNumber(deathSaves?.f, 0) >= 3) || wholeNumber(c.exhaustion, 0) >= 6;
}

/** An id as words, for a character known by nothing else. */
export function displayName(id: string | null | undefined): string {
  return asText(id).replaceAll("_", " ");
}
