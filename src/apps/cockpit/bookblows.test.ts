// What the book says of a fight: what a weapon's mastery does, and who stays on its feet.
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { assemble } from "../../../tools/data/files";
import { scores } from "../../rules/sheet.fixture";
import type { Row } from "./book.fixture";
import { byHand } from "./judge";
import { modeAgainst } from "./judge/outcome";
import { usable } from "./people";
import { act, creature, libraryOf, set, type Table, total, weapon } from "./table.fixture";
import { nextTurn } from "./turns";

const { hero, fight } = libraryOf(assemble(join(import.meta.dirname, "../../../content")));

describe("masteries", () => {
  const armed = (name: string, dmg1: string, type: string, ...props: string[]) => {
    const ben = hero("Ben", "Fighter", 5, {
      base: scores(16, 10, 14, 10, 10, 10),
      choices: { "class:mastery:fighter": [name] },
      weapons: [weapon(name, dmg1, type, { cat: "martial", props })],
    });
    return fight("pc:Ben", [ben], { ogre: ["Ogre", 1, 0], other: ["Ogre", 0, 1] }, {});
  };
  const strike = (t: Table, n: number, dmg: number, optId = "w:0", whom = "ogre") => {
    const roll = { atk: [total(n, Math.min(20, Math.max(1, n - 6)))], dmg: [total(dmg)], src: "phys" as const };
    act(t, "Ben", optId, { targets: [whom], roll });
  };
  const mode = (t: Table, by: string, whom: string, optId: string) =>
    modeAgainst(t.mini(by), t.mini(whom), t.option(by.replace("pc:", ""), optId), t.scene).mode;
  const next = (t: Table) => t.commit(nextTurn(t.scene, t.die, 0));

  test.each<Row>([
    [
      "Graze: a miss deals the ability modifier",
      () => {
        const t = armed("Greatsword", "2d6", "slashing", "Heavy", "Two-Handed");
        strike(t, 8, 0);
        return [t.mini("ogre").hp, t.said.at(-1)];
      },
      [56, "Ben, Greatsword: 8 against AC 11 misses ogre, but grazes it, slashing 3."],
    ],
    [
      "Topple: whoever is hit saves or falls",
      () => {
        const t = armed("Battleaxe", "1d8", "slashing");
        t.dice(1);
        strike(t, 18, 5);
        return t.mini("ogre").conds?.map(({ id }) => id);
      },
      ["prone"],
    ],
    [
      "Vex: the next attack on the same creature has advantage, until the end of the next turn",
      () => {
        const t = armed("Rapier", "1d8", "piercing", "Finesse");
        const modes = () => [mode(t, "pc:Ben", "ogre", "w:0"), mode(t, "pc:Ben", "other", "w:0")].join();
        strike(t, 18, 5);
        const before = modes();
        strike(t, 8, 0);
        const used = modes();
        next(t);
        next(t);
        next(t);
        strike(t, 18, 5);
        for (let turn = 0; turn < 3; turn++) next(t);
        const later = modes();
        next(t);
        return [before, used, later, modes()];
      },
      ["adv,", ",", "adv,", ","],
    ],
    [
      "Sap: its next attack has disadvantage, the one after that has not",
      () => {
        const t = armed("Longsword", "1d8", "slashing", "Versatile");
        strike(t, 18, 5);
        next(t);
        const before = mode(t, "ogre", "pc:Ben", "m:greatclub");
        t.dice(2, 3);
        creature(t, "ogre", "m:greatclub", "pc:Ben");
        return [before, mode(t, "ogre", "pc:Ben", "m:greatclub")];
      },
      ["dis", ""],
    ],
    [
      "Slow: 10 feet less until the striker's next turn",
      () => {
        const t = armed("Whip", "1d4", "slashing", "Finesse", "Reach");
        strike(t, 18, 2);
        next(t);
        const slowed = t.scene.board.combat?.turn?.move.speed;
        next(t);
        next(t);
        return [slowed, t.mini("ogre").marks ?? []];
      },
      [30, []],
    ],
    [
      "Cleave: one more blow after a hit, without the ability modifier",
      () => {
        const t = armed("Greataxe", "1d12", "slashing", "Heavy", "Two-Handed");
        const more = () => usable(t.mini("pc:Ben"), t.option("Ben", "w:0:cleave"), t.scene).reason;
        const before = more();
        strike(t, 18, 5);
        const after = more();
        strike(t, 18, 7, "w:0:cleave", "other");
        return [before, after, t.option("Ben", "w:0:cleave").dmg[0]?.dice, t.mini("other").hp, more()];
      },
      ["hit somebody with it first", "", "1d12", 52, "already used this turn"],
    ],
  ])("%s", (_, played, expected) => {
    expect(played()).toEqual(expected);
  });
});

describe("who stays on its feet", () => {
  const struck = (kind: string, hp: number, n: number, type: string, ...dice: number[]) => {
    const t = fight("pc:Ben", [hero("Ben", "Fighter", 5)], { foe: [kind, 1, 0] }, {});
    set(t, "foe", { hp });
    t.dice(...dice);
    t.commit(byHand({ ids: ["foe"], kind: "hit", n, type }, t.scene, 0));
    for (const one of [...t.acts.values()]) t.play(one);
    return [t.mini("foe").hp, t.mini("foe").defeated === true];
  };

  test.each<Row>([
    [
      "Undead Fortitude: a zombie that saves keeps 1 hit point",
      () => struck("Zombie", 5, 7, "slashing", 9),
      [1, false],
    ],
    ["a zombie that fails falls", () => struck("Zombie", 5, 7, "slashing", 8), [0, true]],
    ["against radiant damage it has no save", () => struck("Zombie", 5, 7, "radiant"), [0, true]],
    ["Relentless: a boar shrugs a small wound off", () => struck("Boar", 5, 7, "slashing"), [1, false]],
    ["but not a large one", () => struck("Boar", 5, 8, "slashing"), [0, true]],
  ])("%s", (_, played, expected) => {
    expect(played()).toEqual(expected);
  });
});

test.each([
  ["one", [1, 0]],
  ["classic", [0, 1]],
] as const)("a potion takes its part of the turn (%s)", (edition, left) => {
  const t = fight("pc:Ben", [hero("Ben", "Fighter", 5, { edition })], {}, {});
  act(t, "Ben", "std:potion");
  const { action, bonus } = t.scene.board.combat!.turn!;
  expect([action, bonus]).toEqual(left);
});
