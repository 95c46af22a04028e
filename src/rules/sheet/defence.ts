// Hit points and hit dice, armour class, initiative, movement and size.

import { armorMeta, computeAC, editionOf, unarmoredDefenseUsed } from "../../catalogue/data";
import type { RaceRow, SubclassRow, SubraceRow } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import { levelDice } from "../classes";
import { leadingInt } from "../grants";
import { classGrowth, classLevel, own, styleSourceLabel, tableNum, wearingArmor } from "../tables";
import { effectsInUse, isShield, itemEffect, itemInUse } from "../tables/items";
import type { Sheet } from "../types";
import type { Build } from "./picks";
import { holdsFeat } from "./scores";

// ---------------------------------------------------------------- hit dice

/** How many dice of each size, the largest first. */
function hitDicePool(faces: readonly number[]): Sheet["hitDicePool"] {
  const counts = new Map<number, number>();
  for (const die of faces) counts.set(die, (counts.get(die) ?? 0) + 1);
  return [...counts].map(([die, count]) => ({ die, count })).sort((a, b) => b.die - a.die);
}

/** Dice spent and left by size. A total that the record does not split is taken from the largest dice. */
export function hitDiceSpent(
  ch: CharacterRecord,
  pool: Sheet["hitDicePool"],
  total: number,
): Pick<Sheet, "hdSpentBy" | "hdLeftBy" | "hdSpent" | "hdLeft"> {
  const split = Array.isArray(ch.hp?.hdSpentBy) ? null : ch.hp?.hdSpentBy;
  const spentOf = ({ die, count }: { die: number; count: number }) =>
    Math.min(count, Math.max(0, leadingInt(own(split, String(die)))));
  const spent = pool.map(spentOf);
  let unsplit = Math.min(total, Math.max(0, leadingInt(ch.hp?.hdSpent))) - spent.reduce((a, b) => a + b, 0);
  const hdSpentBy: Record<string, number> = {};
  const hdLeftBy: Record<string, number> = {};
  let hdSpent = 0;
  for (const [i, { die, count }] of pool.entries()) {
    const more = Math.min(count - spent[i]!, Math.max(0, unsplit));
    unsplit -= more;
    hdSpentBy[die] = spent[i]! + more;
    hdLeftBy[die] = count - hdSpentBy[die];
    hdSpent += hdSpentBy[die];
  }
  return { hdSpentBy, hdLeftBy, hdSpent, hdLeft: Math.max(0, total - hdSpent) };
}

// ---------------------------------------------------------------- hit points

const isToughness = (trait: string | { name: string }) =>
  /^\s*dwarven toughness\s*$/i.test(typeof trait === "string" ? trait : (trait?.name ?? ""));

const hasToughness = (row: RaceRow | SubraceRow | null): boolean => !!row?.traits?.some(isToughness);

/** Hit points that every level brings besides its die: those typed by hand, and those of a feat or the species. */
export function hitPointsALevel(
  ch: Pick<CharacterRecord, "hp">,
  s: Pick<Sheet, "race" | "subrace" | "featNames">,
): { typed: number; given: number } {
  return {
    typed: leadingInt(ch.hp?.bonusPerLevel),
    given: (holdsFeat(s, "tough") ? 2 : 0) + (hasToughness(s.race) || hasToughness(s.subrace) ? 1 : 0),
  };
}

/** Hit dice and hit points. `draconic` is the subclass that gives Draconic Resilience, or null. */
export function hitPointsOf(
  { ch, warn }: Build,
  s: Pick<Sheet, "level" | "classEntries" | "race" | "subrace" | "featNames" | "mods">,
  draconic: SubclassRow | null,
): Pick<
  Sheet,
  "hitDicePool" | "hitDie" | "hdSpentBy" | "hdLeftBy" | "hdSpent" | "hdLeft" | "hpMax" | "hpCur" | "hpTemp"
> {
  const faces = levelDice(ch, s.classEntries, s.level);
  const pool = hitDicePool(faces);

  const { typed, given } = hitPointsALevel(ch, s);
  if (given > 0 && typed > 0)
    warn(
      "hpPerLevel",
      `Tough and Dwarven Toughness now add their own hit points - check the HP per level bonus (${typed}) is not that same bonus typed in by hand`,
    );

  let hpMax = draconic ? classLevel(s, "Sorcerer") : 0;
  for (const [i, die] of faces.entries()) {
    const roll = i ? ch.hp?.rolls?.[i - 1] : die; // the first level gives the whole die
    const rolled =
      typeof roll === "number" && Number.isFinite(roll)
        ? Math.min(die, Math.max(1, Math.round(roll)))
        : Math.floor(die / 2) + 1;
    hpMax += Math.max(1, rolled + s.mods.con) + typed + given; // a level always brings something
  }
  hpMax = Math.max(1, hpMax);
  const cur = ch.hp?.cur;
  return {
    hitDicePool: pool,
    hitDie: faces[0] ?? 8,
    ...hitDiceSpent(ch, pool, s.level),
    hpMax,
    hpCur: typeof cur === "number" && Number.isFinite(cur) ? Math.min(hpMax, Math.max(0, cur)) : hpMax,
    hpTemp: Math.max(0, leadingInt(ch.hp?.temp)),
  };
}

// ---------------------------------------------------------------- armour class

/** What the shield does, once `base` is known. An untrained 2024 character gets nothing from it. */
function shieldEffect(
  { ch, ed }: Build,
  s: Pick<Sheet, "armorProf" | "classEntries" | "featNames">,
  base: number,
): Sheet["shieldFx"] {
  const trained = s.armorProf.some((prof) => /^\s*shields?\s*$/i.test(prof));
  const from = trained ? [s.classEntries.length > 1 ? "your classes" : "your class"] : [];
  for (const name of s.featNames) {
    const key = name.toLowerCase();
    if (key === "moderately armored" || (key === "lightly armored" && ed === "one")) from.push(name);
  }
  const on = !!ch.shield;
  const shields = on ? (ch.inventory ?? []).filter((e) => itemInUse(e) && isShield(e)) : [];
  const magic = shields.reduce((total, e) => total + itemEffect(e).ac, 0);
  const prof = from.length > 0;
  return { on, prof, from, magic, base, lost: on && !prof && ed === "one" ? 2 + magic : 0, edition: ed };
}

/** The Defense style. */
function defenseStyle(ch: CharacterRecord, s: Pick<Sheet, "fightingStyles">): Sheet["acStyle"] {
  const style = s.fightingStyles.find((one) => one.effect === "ac");
  if (!style) return null;
  const applied = wearingArmor(ch);
  return {
    name: style.name,
    from: style.from,
    label: styleSourceLabel(style),
    bonus: applied ? 1 : 0,
    applied,
    armor: applied ? armorMeta(ch.armor).name : "",
  };
}

/** Armour class, with all that goes into it. */
export function armorClassOf(
  build: Build,
  s: Pick<Sheet, "cls" | "classEntries" | "mods" | "itemBonus" | "armorProf" | "featNames" | "fightingStyles">,
  draconic: SubclassRow | null,
): Pick<Sheet, "ac" | "acDraconic" | "acUnarmored" | "shieldFx" | "acStyle"> {
  const { ch, warn } = build;
  const armor = ch.armor || "none";
  const bare = armor === "none" || armor.startsWith("ud");
  const shield = !!ch.shield;
  const classes = s.cls ? s.classEntries.flatMap(({ def }) => (def ? [def.name] : [])) : ""; // "": nobody's defence
  const otherAC = leadingInt(ch.acBonus);
  const alsoTyped = (what: string) =>
    warn("otherAC", `${what} - check "other AC" (${otherAC}) is not that same bonus typed in by hand`);

  const plain = computeAC(armor, shield, s.mods, classes);
  let ac = plain + otherAC;

  const scales = editionOf(draconic) === "one" ? 10 + s.mods.cha : 13;
  const acDraconic = scales + s.mods.dex + (shield ? 2 : 0);
  const isDraconic = !!draconic && bare && acDraconic > plain;
  if (isDraconic) ac += acDraconic - plain;

  const robe = Math.max(0, ...effectsInUse(ch).map(({ baseAC }) => baseAC ?? 0));
  const robed = robe + s.mods.dex + (shield ? 2 : 0);
  const isRobed = robe > 0 && bare && robed > Math.max(plain, isDraconic ? acDraconic : 0);
  if (isRobed) ac = robed + otherAC;

  const { ac: itemAC, acNoArmor } = s.itemBonus;
  ac += itemAC + (bare && !shield ? acNoArmor : 0);
  const shieldFx = shieldEffect(
    build,
    s,
    computeAC(armor, true, s.mods, classes) - computeAC(armor, false, s.mods, classes),
  );
  ac -= shieldFx.lost;
  if ((itemAC || acNoArmor) && otherAC > 0) alsoTyped("Magic items now add their own AC");

  const acStyle = defenseStyle(ch, s);
  if (acStyle?.applied) {
    ac += acStyle.bonus;
    if (otherAC > 0) alsoTyped(`${acStyle.name} now adds its own +1 AC`);
  }
  return {
    ac,
    ...(isDraconic && !isRobed && { acDraconic }),
    acUnarmored: isRobed ? null : unarmoredDefenseUsed(armor, shield, s.mods, classes),
    shieldFx,
    acStyle,
  };
}

// ---------------------------------------------------------------- initiative, movement, size

/** Initiative, before Remarkable Athlete. */
export function initiativeOf(
  { ed }: Build,
  s: Pick<Sheet, "mods" | "prof" | "joatChecks" | "itemBonus" | "featNames">,
): number {
  const alert = holdsFeat(s, "alert") ? (ed === "one" ? s.prof : 5) : 0;
  return s.mods.dex + (s.joatChecks ? Math.floor(s.prof / 2) : 0) + s.itemBonus.checks + alert;
}

/** Walking speed before the load, sight and size. */
export function movementOf(
  { ch }: Build,
  { race, subrace, classEntries }: Pick<Sheet, "race" | "subrace" | "classEntries">,
): Pick<Sheet, "speed" | "darkvision" | "sizeOptions" | "size"> {
  const armor = ch.armor || "none";
  let speed = subrace?.speed?.walk || race?.speed?.walk || 30;
  if ((armor === "none" || armor.startsWith("ud-")) && !ch.shield)
    speed += Math.max(0, ...classEntries.map(({ def, level }) => tableNum(def, "Unarmored Movement", level) ?? 0));
  speed = Math.max(speed, ...effectsInUse(ch).map(({ leastSpeed }) => leastSpeed ?? 0));
  const { base, dex } = armorMeta(armor);
  const heavy = !!base && !dex;
  if (classLevel({ classEntries }, "Barbarian") >= 5 && !heavy) speed += 10; // Fast Movement
  if (!heavy) for (const { speed: more } of classGrowth({ classEntries })) speed += more ?? 0;

  // A Custom Lineage takes darkvision or a skill: there the variant alone tells.
  const variantOnly = !!subrace && race?.name.toLowerCase() === "custom lineage";
  const darkvision = subrace?.darkvision || (!variantOnly && race?.darkvision) || 0;

  const sizes = race?.size || "Medium";
  const sizeOptions = sizes
    .split(/,|\bor\b/i)
    .map((size) => size.trim())
    .filter(Boolean);
  const size =
    sizeOptions.length > 1
      ? (sizeOptions.find((option) => option === ch.size) ??
        sizeOptions.find((option) => option === "Medium") ??
        sizeOptions[0]!)
      : sizes;
  return { speed, darkvision, sizeOptions, size };
}
