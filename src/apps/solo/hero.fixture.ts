import { die } from "./dice";
import type { HeroStats } from "./hero";

/** The numbers of a middling fighter, changed as a test needs them. */
export function heroStats(changes: Partial<HeroStats> = {}): HeroStats {
  const abilities = (str: number, dex: number, con: number, int: number, wis: number, cha: number) => ({
    ...{ str, dex, con, int, wis, cha },
  });
  return {
    name: "Ash",
    level: 1,
    classes: ["Fighter"],
    summary: "Human · Fighter · level 1",
    maxHp: 12,
    hpCur: null,
    ac: 16,
    prof: 2,
    init: 2,
    speed: 30,
    scores: abilities(16, 14, 14, 10, 12, 8),
    mods: abilities(3, 2, 2, 0, 1, -1),
    saves: abilities(5, 2, 4, 0, 1, -1),
    saveProf: { str: true, con: true },
    skills: { athletics: 5, perception: 3 },
    skillProf: { athletics: true, perception: true },
    expert: {},
    joat: false,
    passive: { perception: 13 },
    hitDie: "d10",
    attacks: [
      {
        ...{ name: "Sword", atk: 5, dmg: "1d8+3", crit: "2d8+3", type: "slashing" },
        ...{ ranged: false, finesse: false, abil: "str", magic: false, range: "" },
      },
    ],
    spells: [],
    spellsOther: [],
    spellDc: null,
    spellAtk: null,
    spellMod: 0,
    slots: Array(10).fill(0),
    pact: false,
    features: {},
    resistances: [],
    critMin: 20,
    potions: { "Potion of Healing": { qty: 1, heal: "2d4+2" } },
    gold: 5,
    inventory: [],
    ...changes,
  };
}

/** A stream's state from which the next dice, written "d20 13, d8 5", show these faces. */
export function rigged(dice: string): number {
  const wanted = [...dice.matchAll(/d(\d+) (\d+)/g)].map(([, sides, face]) => [Number(sides), Number(face)] as const);
  for (let state = 1; ; state++) {
    const stream = { rng: state };
    if (wanted.every(([sides, face]) => die(stream, sides) === face)) return state;
  }
}
