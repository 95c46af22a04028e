// Ability scores and saving throws, and the feats whose increases they hold.
import { ABILS, editionOf, findEntry, mod, parseAbilityString } from "../../catalogue/data";
import type { AbilityKey, AbilityMap, FeatRow } from "../../catalogue/rows";
import { abilityChoiceSpecs, applyAbilityPicks, floatingAbilitySpec } from "../abilities";
import { classGrowth, classLevel, own } from "../tables";
import { itemBonuses, itemRaises, itemScoreSets } from "../tables/items";
import type { AbilityChoice, AbilityChoiceSpec, FeatListEntry, Sheet } from "../types";
import type { Build } from "./picks";

/** One value for each ability. */
export function eachAbility<T>(value: (ability: AbilityKey) => T): AbilityMap<T> {
  return Object.fromEntries(ABILS.map((ability) => [ability, value(ability)])) as AbilityMap<T>;
}

type Increases = AbilityMap<number>;

const NO_INCREASE = (): Increases => ({ str: 0, dex: 0, con: 0, int: 0, wis: 0, cha: 0 });

function addTo(total: Increases, more: Partial<Increases>): void {
  for (const ability of ABILS) total[ability] += more[ability] ?? 0;
}

/** What the player placed of one source's increases; null when the source leaves none to place. */
function placed(
  { ch }: Build,
  source: AbilityChoice["source"],
  name: string,
  specs: AbilityChoiceSpec[],
): { choice: AbilityChoice; bonus: Partial<Increases> } | null {
  if (!specs.length) return null;
  const stored = own(ch.abilityPicks, source);
  const picks = Array.isArray(stored) ? stored : [];
  const { bonus, missing } = applyAbilityPicks(specs, picks);
  return { choice: { source, name, specs, picks, missing }, bonus };
}

/** Increases of the species, the subrace and the background. */
function originIncreases(
  build: Build,
  { race, subrace, bg }: Pick<Sheet, "race" | "subrace" | "bg">,
): { bonus: Increases; choices: AbilityChoice[] } {
  const bonus = NO_INCREASE();
  const choices: AbilityChoice[] = [];
  for (const row of [race, subrace]) addTo(bonus, parseAbilityString(row?.ability));
  const floating = floatingAbilitySpec(race, subrace);
  for (const [source, row] of [
    ["race", race],
    ["subrace", subrace],
    ["background", bg],
  ] as const) {
    const specs = abilityChoiceSpecs(row, source);
    const taken = placed(
      build,
      source,
      row?.name ?? "",
      source === "race" && !specs.length && floating ? [floating] : specs,
    );
    if (!taken) continue;
    addTo(bonus, taken.bonus);
    choices.push(taken.choice);
  }
  return { bonus, choices };
}

// ---------------------------------------------------------------- feats

/** A feat on the character with its catalogue row, which many steps read. */
export interface HeldFeat {
  entry: FeatListEntry;
  row: FeatRow | null;
}

/** Whether a feat may be taken again for another list of spells. */
export const isForEachList = (row: Pick<FeatRow, "text"> | null): boolean =>
  /\b(repeatable|more than once)\b/i.test(row?.text ?? "");

/** Every feat held, each once: those chosen, then those that the background gives. */
export function heldFeats({ ch, refs, ed }: Build, bg: Sheet["bg"]): HeldFeat[] {
  const held = new Map<string, HeldFeat>();
  const add = (text: string, stamp: FeatListEntry["ed"], from: FeatListEntry["from"]) => {
    const [name = "", ...rest] = String(text ?? "").split(";");
    const entry = { name: name.trim(), list: rest.join(";").trim(), from, ...(stamp && { ed: stamp }) };
    const row = findEntry(refs.feats, entry.name, stamp, ed);
    const plain = entry.name.toLowerCase();
    const key = held.has(plain) && entry.list && isForEachList(row) ? `${plain};${entry.list.toLowerCase()}` : plain;
    if (plain && !held.has(key)) held.set(key, { entry, row });
  };
  for (const text of ch.feats ?? []) add(text, own(ch.pickEd?.feats, text), "chosen");
  for (const text of bg?.feats ?? []) add(text, editionOf(bg), "background");
  return [...held.values()];
}

/** Whether a feat of that name is held, in any case. */
export function holdsFeat(s: Pick<Sheet, "featNames">, name: string): boolean {
  return s.featNames.some((held) => held.toLowerCase() === name);
}

interface FeatIncreases {
  usual: Increases; // never above 20
  boons: Increases; // up to the maximum that the boon itself names
  boonMax: number;
  resilient: Set<AbilityKey>; // saves that Resilient makes proficient
  choices: AbilityChoice[];
}

function featIncreases(build: Build, feats: readonly HeldFeat[]): FeatIncreases {
  const usual = NO_INCREASE();
  const boons = NO_INCREASE();
  const resilient = new Set<AbilityKey>();
  const choices: AbilityChoice[] = [];
  let boonMax = 0;
  for (const { row } of feats) {
    const text = row?.ability;
    if (!row || !text) continue;
    const ownMax = Number(/\+\s*(\d+)\s*MAX/i.exec(text)?.[1] ?? 0);
    boonMax = Math.max(boonMax, ownMax);
    const total = ownMax ? boons : usual;
    addTo(total, parseAbilityString(text));
    if (text.includes("HID")) continue; // the level-up window asks for these
    const taken = placed(build, `feat:${row.name}`, row.name, abilityChoiceSpecs(row, "feat"));
    if (!taken) continue;
    addTo(total, taken.bonus);
    choices.push(taken.choice);
    if (row.name.toLowerCase() === "resilient")
      for (const ability of ABILS) if (taken.bonus[ability]) resilient.add(ability);
  }
  return { usual, boons, boonMax, resilient, choices };
}

// ---------------------------------------------------------------- scores

/** A stored score or increase as a number; text counts as its digits. */
const stored = (value: unknown, otherwise: number): number => {
  const number = typeof value === "number" || typeof value === "string" ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? number : otherwise;
};

type Scores = Pick<
  Sheet,
  "abilityChoices" | "raceBonus" | "scores" | "mods" | "scoreFrom" | "ownScores" | "itemBonus"
> & { resilient: ReadonlySet<AbilityKey> };

/** The scores, as items in use set them. `resilient` is for the saving throws only. */
export function scoresOf(
  build: Build,
  s: Pick<Sheet, "race" | "subrace" | "bg" | "classEntries">,
  feats: readonly HeldFeat[],
): Scores {
  const { ch } = build;
  const grown = classGrowth(s).flatMap(({ scores }) => scores ?? []);
  const origin = originIncreases(build, s);
  const feat = featIncreases(build, feats);
  const raceBonus = { ...origin.bonus };
  const ownScores = eachAbility((ability) => {
    const start = stored(ch.base?.[ability], 10) + origin.bonus[ability];
    const improved = stored(ch.asi?.[ability], 0);
    let score = start + Math.min(improved, Math.max(0, 20 - start));
    for (const [more, max] of [
      [feat.usual[ability], 20],
      [feat.boons[ability], feat.boonMax],
      ...grown.filter(({ of }) => of.includes(ability)).map(({ by, max }) => [by, max] as const),
    ] as const) {
      const applied = Math.max(0, Math.min(more, max - score));
      score += applied;
      raceBonus[ability] += applied;
    }
    return Math.min(30, Math.max(1, score));
  });

  const sets = itemScoreSets(ch);
  const raises = itemRaises(ch);
  const scoreFrom: Sheet["scoreFrom"] = {};
  const scores = eachAbility((ability) => {
    const base = ownScores[ability];
    let score = base;
    for (const item of [sets[ability], ...raises.filter(({ abil }) => abil === ability)]) {
      const raised = !item ? 0 : "by" in item ? Math.min(item.max, score + item.by) : item.score;
      if (!item || raised <= score) continue;
      score = raised;
      scoreFrom[ability] = { base, score, from: item.from };
    }
    return score;
  });
  return {
    abilityChoices: [...origin.choices, ...feat.choices],
    raceBonus,
    scores,
    mods: eachAbility((ability) => mod(scores[ability])),
    scoreFrom,
    ownScores,
    itemBonus: itemBonuses(ch),
    resilient: feat.resilient,
  };
}

// ---------------------------------------------------------------- saving throws

/** Saving throws. The first class makes two proficient, and some classes more at later levels. */
export function savesOf(
  { ch }: Build,
  s: Pick<Sheet, "saveClass" | "classEntries" | "mods" | "prof" | "itemBonus">,
  resilient: ReadonlySet<AbilityKey>,
): Pick<Sheet, "saveProf" | "saves" | "saveAura" | "saveAuraMax"> {
  const given = new Set((s.saveClass?.saves ?? []).map((save) => save.toLowerCase()));
  const later = new Set(classGrowth(s).flatMap(({ saves }) => saves ?? []));
  const saveProf = eachAbility((ability) => given.has(ability) || resilient.has(ability) || later.has(ability));
  const saveAuraMax = classLevel(s, "Paladin") >= 6 ? Math.max(1, s.mods.cha) : 0; // Aura of Protection
  const isDown = typeof ch.hp?.cur === "number" && ch.hp.cur <= 0;
  const saveAura = isDown || ch.auraOff ? 0 : saveAuraMax;
  const saves = eachAbility(
    (ability) => s.mods[ability] + (saveProf[ability] ? s.prof : 0) + s.itemBonus.saves + saveAura,
  );
  return { saveProf, saves, saveAura, saveAuraMax };
}
