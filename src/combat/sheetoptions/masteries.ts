// 2024: what the mastery properties of weapons do to an attack. Nick is part of the second light weapon's attack.

import { effectOf } from "../effects";
import type { Option } from "../options";

/** Who strikes with a mastered weapon. */
export interface Wielder {
  mod: number; // of the ability that the attack uses
  prof: number; // proficiency bonus
}

/** What each property adds to an attack with the weapon. */
const MASTERIES = new Map<string, (who: Wielder) => Partial<Option>>([
  ["Cleave", () => ({ cleaves: true })],
  ["Graze", ({ mod }) => (mod > 0 ? { graze: mod } : {})],
  ["Push", () => ({ push: 10 })],
  ["Sap", () => ({ onHit: effectOf({ mark: "Sap" }) })],
  ["Slow", () => ({ onHit: effectOf({ mark: "Slowed" }) })],
  [
    "Topple",
    ({ mod, prof }) => ({
      onHit: effectOf({ conds: ["prone"], save: { ability: "con", dc: 8 + mod + prof }, saved: true }),
    }),
  ],
  ["Vex", () => ({ onHit: effectOf({ mark: "Vex" }) })],
]);

/** What a character's masteries make of its attack with a weapon; `masters` tells which of them count for it. */
export const masteryParts = (masters: (mastery: string) => boolean, who: Wielder): Partial<Option> =>
  Object.assign({}, ...[...MASTERIES].flatMap(([name, parts]) => (masters(name) ? [parts(who)] : [])));

/**
 * The further blow of a weapon that cleaves, once a turn after a hit: at somebody beside whoever was hit. Its damage leaves out
 * the ability modifier, unless that is negative.
 */
export const cleavingBlow = (opt: Option, dmg: Option["dmg"]): Option => {
  const { cleaves: _, ...blow } = opt;
  return {
    ...blow,
    id: `${opt.id}:cleave`,
    name: `${opt.name} (cleave)`,
    slot: "free",
    once: true,
    afterHit: opt.id,
    dmg,
  };
};
