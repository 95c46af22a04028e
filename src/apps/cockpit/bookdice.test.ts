// What the book says of a fight: dice, advantage, speed and saves.
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { assemble } from "../../../tools/data/files";
import { feetLeft, hitExpr, sharedExpr } from "../../combat/rules";
import { canUse } from "../../combat/turn";
import { scores } from "../../rules/sheet.fixture";
import { at, axe, casterOf, classic, type Row, rolled } from "./book.fixture";
import { beginCreature, needs, walk } from "./judge";
import { evades, modeAgainst } from "./judge/outcome";
import { usable, wearinessOf } from "./people";
import { act, ask, creature, libraryOf, set, type Table, total } from "./table.fixture";
import { nextTurn, startFight } from "./turns";

const { hero, fight } = libraryOf(assemble(join(import.meta.dirname, "../../../content")));
const caster = casterOf(hero);

describe("dice", () => {
  const asleep = (spell: string, sum: number, more: object) => {
    const t = fight(
      "pc:Ana",
      [caster("Ana", "Wizard", 5, [spell], classic), hero("Ben", "Fighter", 1, { race: "Elf" })],
      { ogre: ["Ogre", 3, 0], rat: ["Rat", 2, 0], kobold: ["Kobold Warrior", 2, 1], zombie: ["Zombie", 3, 1] },
      { Ben: [3, 2] },
    );
    act(t, "Ana", `s:${spell.toLowerCase().replace(/ /g, "-")}`, { upcast: 1, ...more, ...rolled(sum) });
    return t.scene.board.minis.flatMap(({ id, conds }) => (conds ? `${id} ${conds.map((one) => one.id)}` : []));
  };
  const sheetDice = (spell: string, upcast: number, more: object = {}, cls = "Wizard", level = 17) => {
    const ana = caster("Ana", cls, level, [spell], more);
    const t = fight("pc:Ana", [ana], {}, {});
    const begun = ask(t, "Ana", `s:${spell.toLowerCase().replace(/ /g, "-")}`, {
      upcast,
      targets: ["pc:Ana"],
      ...at(1, 1),
    });
    return begun.ok ? sharedExpr(begun.act.opt) : begun.reason;
  };
  test.each<Row>([
    ["Sleep of 2014 rolls its hit points", () => sheetDice("Sleep", 3, classic), "9d8"],
    ["Color Spray of 2014 likewise", () => sheetDice("Color Spray", 2, classic), "8d10"],
    ["False Life", () => [sheetDice("False Life", 1, classic), sheetDice("False Life", 3)], ["1d4+4", "2d4+14"]],
    [
      "Sleep takes the fewest hit points first, and no undead",
      () => asleep("Sleep", 9, at(3, 1)),
      ["rat unconscious", "kobold unconscious"],
    ],
    ["Color Spray blinds undead, too", () => asleep("Color Spray", 30, { area: { gx: 0, gy: 0, rot: 20 } }).length, 3],
    [
      "one blow is halved once: Flame Strike for 15 and 13",
      () => {
        const t = fight("pc:Ana", [caster("Ana", "Cleric", 9, ["Flame Strike"])], { ogre: ["Ogre", 6, 0] }, {});
        t.dice(20);
        const faces = [3, 3, 3, 3, 3, 3, 3, 3, 2, 2];
        act(t, "Ana", "s:flame-strike", { ...at(6, 0), upcast: 5, ...rolled(28, ...faces) });
        return t.mini("ogre").hp;
      },
      59 - 14,
    ],
    [
      "a Berserker frenzies and strikes brutally in one turn, each once",
      () => {
        const kir = hero("Kir", "Barbarian: Path of the Berserker", 9, { weapons: [axe] });
        const t = fight("pc:Kir", [kir], { ogre: ["Ogre", 1, 0] }, {});
        const add = (optId: string) => ask(t, "Kir", optId, { targets: ["ogre"], ...rolled(5) });
        act(t, "Kir", "f:frenzy", { targets: ["ogre"], ...rolled(5) });
        return [add("f:brutal-strike").ok, add("f:frenzy").ok];
      },
      [true, false],
    ],
    [
      "Stunning Strike of 2024 is once a turn",
      () => {
        const t = fight("pc:Mo", [hero("Mo", "Monk", 9)], { ogre: ["Ogre", 1, 0] }, {});
        t.dice(20);
        act(t, "Mo", "f:stunning-strike", { targets: ["ogre"] });
        return usable(t.mini("pc:Mo"), t.option("Mo", "f:stunning-strike"), t.scene).reason;
      },
      "already used this turn",
    ],
    [
      "a smite on a critical hit doubles its dice",
      () => {
        const t = fight(
          "pc:Odo",
          [caster("Odo", "Paladin", 5, ["Divine Smite"], { weapons: [axe] })],
          { ogre: ["Ogre", 1, 0] },
          {},
        );
        const smite = () => {
          const begun = beginCreature(
            { id: "dm:2", by: "pc:Odo", opt: t.option("Odo", "s:divine-smite"), targets: ["ogre"], area: null },
            t.scene,
            0,
          );
          return begun.ok && needs(begun.act, t.scene)[0]?.expr;
        };
        t.dice(15, 1, 20, 1, 1);
        creature(t, "pc:Odo", "w:0", "ogre");
        const plain = smite();
        creature(t, "pc:Odo", "w:0", "ogre");
        return [plain, smite()];
      },
      ["2d8", "4d8"],
    ],
    [
      "Brutal Critical and Savage Attacks of 2014 roll more weapon dice",
      () => {
        const kir = hero("Kir", "Barbarian", 13, { ...classic, race: "Half-Orc", weapons: [axe] });
        const t = fight("pc:Kir", [kir], { ogre: ["Ogre", 1, 0] }, {});
        const opt = t.option("Kir", "w:0");
        return [hitExpr(opt, opt.dmg, true, 5), hitExpr(opt, opt.dmg, true, 20)];
      },
      ["2d6+1+3d6", "2d6+1"],
    ],
    [
      "Supreme Healing counts the highest of each die",
      () => sheetDice("Mass Cure Wounds", 6, {}, "Cleric: Life Domain"),
      `${6 * 8 + 3 + 8}`,
    ],
  ])("%s", (_, played, expected) => {
    expect(played()).toEqual(expected);
  });
});

describe("advantage, speed and saves", () => {
  const why = (t: Table, by: string, target: string, optId: string) =>
    modeAgainst(t.mini(by), t.mini(target), t.option(by.replace("pc:", ""), optId), t.scene);

  test.each<Row>([
    [
      "Magic Resistance helps against a spell each time",
      () => {
        const t = fight("pc:Ana", [caster("Ana", "Wizard", 9, ["Hold Monster"])], { imp: ["Imp", 2, 0] }, {});
        t.dice(1, 1);
        act(t, "Ana", "s:hold-monster", { targets: ["imp"], upcast: 5 });
        t.commit(
          startFight(
            [
              { miniId: "imp", init: 2 },
              { miniId: "pc:Ana", init: 1 },
            ],
            t.scene,
            0,
          ),
        );
        t.dice(1, 20);
        t.commit(nextTurn(t.scene, t.die, 0));
        return t.mini("imp").conds;
      },
      undefined,
    ],
    [
      "nobody evades while incapacitated",
      () => {
        const t = fight("drake", [hero("Mira", "Rogue", 9)], { drake: ["Young Red Dragon", 2, 0] }, {});
        const evading = () => evades(t.mini("pc:Mira"), t.option("drake", "m:fire-breath"), t.scene);
        const before = evading();
        set(t, "pc:Mira", { conds: [{ id: "stunned", rounds: null, save: null }] });
        return [before, evading()];
      },
      [true, false],
    ],
    [
      "Steady Aim roots whoever takes it",
      () => {
        const t = fight("pc:Mira", [hero("Mira", "Rogue", 9)], {}, {});
        const moved = structuredClone(t.scene.board.combat!.turn!);
        moved.move.used = 5;
        const { reason } = canUse(moved, t.option("Mira", "f:steady-aim"), t.mini("pc:Mira"));
        act(t, "Mira", "f:steady-aim");
        act(t, "Mira", "std:dash");
        return [reason, feetLeft(t.scene.board.combat?.turn), t.mini("pc:Mira").marks];
      },
      ["only before you move", 0, ["Steady Aim"]],
    ],
    ...(["classic", "one"] as const).map(
      (edition): Row => [
        `a raging throw, ${edition}`,
        () => {
          const kir = hero("Kir", "Barbarian", 5, { edition, base: scores(16, 10, 10, 10, 10, 10), weapons: [axe] });
          const t = fight("pc:Kir", [kir], { ogre: ["Ogre", 3, 0] }, {});
          set(t, "pc:Kir", { marks: ["Rage", "Reckless"] });
          const { adv } = why(t, "pc:Kir", "ogre", "w:0");
          act(t, "Kir", "w:0", { targets: ["ogre"], roll: { atk: [total(19, 12)], dmg: [total(5, 2)], src: "phys" } });
          return [adv, t.mini("ogre").hp];
        },
        edition === "classic" ? [[], 54] : [["reckless attack"], 52],
      ],
    ),
    [
      "exhaustion of 2014 brings disadvantage, and takes nothing off",
      () => {
        const t = fight("wolf", [hero("Mira", "Rogue", 9)], { wolf: ["Wolf", 1, 0] }, {});
        set(t, "wolf", { exh: 3 });
        return [why(t, "wolf", "pc:Mira", "m:bite").dis, wearinessOf(t.mini("wolf"), t.scene)];
      },
      [["attacker exhausted"], 0],
    ],
    ...(
      [
        ["Ogre", 10],
        ["Storm Giant", 5],
      ] as const
    ).map(
      ([kind, ft]): Row => [
        `what it costs a ${kind} to drag somebody`,
        () => {
          const t = fight("foe", [hero("Mira", "Rogue", 9)], { foe: [kind, 1, 0] }, {});
          set(t, "pc:Mira", { conds: [{ id: "grappled", by: "foe", rounds: null, save: null }] });
          t.commit(walk({ id: "1", charId: null, by: "foe", x: 2, y: 0, difficult: false }, t.scene, 0));
          return t.scene.board.combat?.turn?.move.used;
        },
        ft,
      ],
    ),
    [
      "Spirit Guardians go with their caster, a fog stays",
      () => {
        const t = fight("pc:Pia", [caster("Pia", "Cleric", 9, ["Spirit Guardians"])], { ogre: ["Ogre", 9, 0] }, {});
        act(t, "Pia", "s:spirit-guardians", { upcast: 3 });
        const [aura] = t.scene.board.fx;
        t.scene.board.fx.push({ ...aura!, id: "pc:Pia|fog-cloud|1" });
        const x = t.mini("pc:Pia").gx + 3;
        t.commit(walk({ id: "1", charId: null, by: "pc:Pia", x, y: 0, difficult: false }, t.scene, 0));
        return t.scene.board.fx.map(({ gx }) => gx - t.mini("pc:Pia").gx);
      },
      [0, -3],
    ],
    [
      "a Ranger of level 20 marks with a d10, and hunts with advantage",
      () => {
        const ash = caster("Ash", "Ranger", 20, ["Hunter's Mark"], { weapons: [axe] });
        const t = fight("pc:Ash", [ash], { ogre: ["Ogre", 1, 0] }, {});
        act(t, "Ash", "s:hunters-mark", { targets: ["ogre"], upcast: 1 });
        return [t.option("Ash", "w:0").riders?.[0]?.dice, why(t, "pc:Ash", "ogre", "w:0").adv];
      },
      ["1d10", ["Hunter's Mark"]],
    ],
  ])("%s", (_, played, expected) => {
    expect(played()).toEqual(expected);
  });
});
