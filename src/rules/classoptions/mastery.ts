// 2024: the kinds of weapon whose mastery property a class may use.

import { editionOf } from "../../catalogue/data";
import { entryLevel, type GrantReader, nameKey } from "../grants";
import { tableNum } from "../tables";

type Mastery = "Cleave" | "Graze" | "Nick" | "Push" | "Sap" | "Slow" | "Topple" | "Vex";

/** Weapon, its mastery, and what sets it apart for the classes that master only some. */
const WEAPONS: readonly (readonly [name: string, mastery: Mastery, words: string])[] = [
  ["Club", "Slow", "simple melee"],
  ["Dagger", "Nick", "simple melee finesse light"],
  ["Greatclub", "Push", "simple melee"],
  ["Handaxe", "Vex", "simple melee light"],
  ["Javelin", "Slow", "simple melee"],
  ["Light Hammer", "Nick", "simple melee light"],
  ["Mace", "Sap", "simple melee"],
  ["Quarterstaff", "Topple", "simple melee"],
  ["Sickle", "Nick", "simple melee light"],
  ["Spear", "Sap", "simple melee"],
  ["Dart", "Vex", "simple ranged finesse"],
  ["Light Crossbow", "Slow", "simple ranged"],
  ["Shortbow", "Vex", "simple ranged"],
  ["Sling", "Slow", "simple ranged"],
  ["Battleaxe", "Topple", "martial melee"],
  ["Flail", "Sap", "martial melee"],
  ["Glaive", "Graze", "martial melee"],
  ["Greataxe", "Cleave", "martial melee"],
  ["Greatsword", "Graze", "martial melee"],
  ["Halberd", "Cleave", "martial melee"],
  ["Lance", "Topple", "martial melee"],
  ["Longsword", "Sap", "martial melee"],
  ["Maul", "Topple", "martial melee"],
  ["Morningstar", "Sap", "martial melee"],
  ["Pike", "Push", "martial melee"],
  ["Rapier", "Vex", "martial melee finesse"],
  ["Scimitar", "Nick", "martial melee finesse light"],
  ["Shortsword", "Vex", "martial melee finesse light"],
  ["Trident", "Topple", "martial melee"],
  ["Warhammer", "Push", "martial melee"],
  ["War Pick", "Sap", "martial melee"],
  ["Whip", "Slow", "martial melee finesse"],
  ["Blowgun", "Vex", "martial ranged"],
  ["Hand Crossbow", "Vex", "martial ranged light"],
  ["Heavy Crossbow", "Push", "martial ranged"],
  ["Longbow", "Slow", "martial ranged"],
  ["Musket", "Slow", "martial ranged"],
  ["Pistol", "Vex", "martial ranged"],
];

/** The weapons that a class may master where that is not all of them. */
const MASTERS: ReadonlyMap<string, RegExp> = new Map([
  ["barbarian", /melee/],
  ["rogue", /simple|finesse|light/],
]);

/** Where the mastered weapons are stored. */
export function masteryChoiceId(className: string): string {
  return `class:mastery:${nameKey(className)}`;
}

/** A weapon with its mastery: "Longsword (Sap)"; the name alone when it has none. */
export function masteryLabel(weaponName: string): string {
  const mastery = WEAPONS.find(([name]) => name === weaponName)?.[1];
  return mastery ? `${weaponName} (${mastery})` : weaponName;
}

/** The weapons that a sentence names, as proficiencies list them: "longswords". */
export function weaponsIn(text: string): string[] {
  const named = WEAPONS.filter(([name]) => new RegExp(`\\b${name}s?\\b`, "i").test(text));
  return named.map(([name]) => `${name.toLowerCase()}s`);
}

/** 2024: the kinds of weapon whose mastery a class may use. */
export const weaponMasteryChoice: GrantReader = (ctx) =>
  ctx.s.classEntries.flatMap(({ def }, i) => {
    if (!def || editionOf(def) !== "one") return [];
    const level = entryLevel(ctx, i);
    const has = def.features?.some((f) => nameKey(f.name) === "weapon mastery" && !!f.level && f.level <= level);
    if (!has) return [];
    const count = tableNum(def, "Weapon Mastery", level) ?? 2;
    const mastered = MASTERS.get(nameKey(def.name)) ?? /./;
    return [
      {
        id: masteryChoiceId(def.name),
        source: "class",
        sourceName: def.name,
        kind: "weaponMastery",
        count,
        pool: WEAPONS.filter(([, , words]) => mastered.test(words)).map(([name]) => name),
        label: `${def.name}: Weapon Mastery - choose ${count} kinds of weapon`,
        poolNote:
          "You can use the mastery property (in brackets) of these kinds of weapons. You may change one after a long rest.",
        step: "class",
        className: def.name,
      },
    ];
  });
