// A hero card from a Player's character. It loads the rules engine, so whoever needs it imports it on demand.
import { ABILS, fmtMod, loadFailed, mod, profBonus } from "../../catalogue/data";
import type { AbilityKey, AbilityMap } from "../../catalogue/rows";
import { classList, levelNum } from "../../character/charmodel";
import { parseCharacterFile } from "../../character/file";
import { migrate } from "../../character/record";
import type { CharacterRecord } from "../../character/types";
import type { Outcome } from "../../core/outcome";
import { isNumber, number, record, text, trimmed } from "../../core/read";
import { loadSheet } from "../../rules/sheet";
import type { Sheet } from "../../rules/types";
import { blankCard, cleanCard } from "./records";
import type { HeroCard, HeroClass } from "./types";

/** What a card takes from the rules. */
type Figures = Pick<
  HeroCard,
  "ac" | "hp" | "speed" | "init" | "passives" | "spell" | "saves" | "languages" | "darkvision"
>;

/**
 * A card with the numbers of the character's own sheet, and sentences that say where they came from. Without the rules data it
 * holds what the ability scores alone give, and says so. Never rejects and never changes the character.
 */
export async function cardFromCharacter(character: unknown): Promise<Outcome<{ card: HeroCard; took: string[] }>> {
  try {
    // Through its text: the record is checked like any file, and what follows works on a copy.
    const read = parseCharacterFile(JSON.stringify(character) ?? "");
    if (!read.ok || !read.data) return { ok: false, error: read.error || "That is not a Kestrelon character." };
    const ch = migrate(read.data);
    const sheet = await sheetOf(ch);
    const classes = classesOf(ch);
    const level = sheet?.level ?? classes.reduce((sum, one) => sum + one.level, 0);
    const figures = sheet ? fromSheet(sheet) : fromScores(ch);
    const made = cleanCard({
      ...blankCard(),
      ...figures,
      srcId: text(ch.id, 80),
      name: trimmed(ch.name, 80) || "Unnamed hero",
      player: ch.player,
      ancestry: [ch.subrace, ch.race].filter(Boolean).join(" "),
      classes,
      level,
      from: "player",
    });
    if (!made) return { ok: false, error: "That is not a Kestrelon character." };
    return { ok: true, card: made, took: sheet ? tellSheet(made, isNumber(ch.hp.cur)) : tellScores(made.level) };
  } catch (failure) {
    console.error("[dm] no card could be made", failure);
    return { ok: false, error: "That is not a Kestrelon character." };
  }
}

/** The character's sheet; null when the rules that it needs are not there. */
async function sheetOf(ch: CharacterRecord): Promise<Sheet | null> {
  try {
    const sheet = await loadSheet(ch);
    // Without these two the sheet would be a guess that looks like a result.
    return loadFailed("classes.json") || loadFailed("races.json") ? null : sheet;
  } catch (failure) {
    console.error("[dm] the character's sheet could not be worked out", failure);
    return null;
  }
}

function classesOf(ch: CharacterRecord): HeroClass[] {
  const named = classList(ch)
    .filter(({ cls }) => cls.trim())
    .map(({ cls, level }) => ({ name: cls, level: levelNum(level) }));
  if (named.length > 1) return named;
  // A single class holds every level, whatever its own entry says.
  return [{ name: named[0]?.name ?? ch.cls, level: levelNum(ch.level ?? named[0]?.level) }];
}

// ---------------------------------------------------------------- with the rules

function fromSheet(s: Sheet): Figures {
  const { ac, hpMax, hpCur, hpTemp, speed, init, passive, saves, darkvision, casting } = s;
  return {
    ac,
    hp: { max: hpMax, cur: hpCur, temp: hpTemp },
    speed,
    init,
    passives: { perception: passive.perception, insight: passive.insight, investigation: passive.investigation },
    saves,
    darkvision,
    languages: Object.keys(s.langProf)
      .filter((language) => s.langProf[language])
      .sort()
      .join(", "),
    spell: isNumber(casting?.dc) ? { dc: casting.dc, atk: number(casting.atk, -10, 30, 0) } : null,
  };
}

function tellSheet({ ac, hp, passives, level, spell, darkvision }: HeroCard, isSaved: boolean): string[] {
  const temporary = hp.temp > 0 ? ` (+${hp.temp} temporary)` : "";
  return [
    `Armour Class ${ac}, from the armour on the sheet and Dexterity.`,
    `Hit points ${hp.cur} of ${hp.max}${temporary}, ${isSaved ? "the current number saved on the sheet" : "full"}.`,
    `Passive Perception ${passives.perception}, Insight ${passives.insight}, Investigation ${passives.investigation}.`,
    `Saving throws and initiative from the ability scores and proficiency bonus for level ${level}.`,
    ...(spell ? [`Spell save DC ${spell.dc}, spell attack ${fmtMod(spell.atk)}.`] : []),
    ...(darkvision > 0 ? [`Darkvision ${darkvision} ft.`] : []),
  ];
}

// ---------------------------------------------------------------- without them

function fromScores(ch: CharacterRecord): Figures {
  const modifier = (key: AbilityKey) => mod(number(ch.base[key], 0, 30, 10) + number(record(ch.asi)[key], -30, 30, 0));
  const saves = Object.fromEntries(ABILS.map((key) => [key, modifier(key)])) as AbilityMap<number>;
  // Characters of other makers may bring the maximum along.
  const stored = number(record(ch.hp).max, 0, 999, 0);
  const max = Math.max(1, stored || 8 + saves.con);
  return {
    ac: 10 + saves.dex,
    hp: { max, cur: max, temp: 0 },
    speed: 30,
    init: saves.dex,
    passives: { perception: 10 + saves.wis, insight: 10 + saves.wis, investigation: 10 + saves.int },
    saves,
    darkvision: 0,
    languages: "",
    spell: null,
  };
}

const tellScores = (level: number): string[] => [
  `The rules data did not load, so only the ability scores were read (proficiency ${fmtMod(profBonus(level))}). Check Armour Class, hit points and saves by hand.`,
];
