// What the book says of a fight, a row for each ruling that was once wrong at the table.
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { assemble } from "../../../tools/data/files";
import type { CharacterRecord } from "../../character/types";
import { damageExpr, feetLeft, hitExpr, sharedExpr } from "../../combat/rules";
import { canUse } from "../../combat/turn";
import { scores } from "../../rules/sheet.fixture";
import { aimed } from "./board/aim";
import { beginCreature, needs, thrown, walk } from "./judge";
import { offer } from "./judge/begin";
import { evades, modeAgainst } from "./judge/outcome";
import { usable, wearinessOf } from "./people";
import { act, ask, creature, libraryOf, set, type Table, total, weapon } from "./table.fixture";
import { endConcentration, nextTurn, startFight } from "./turns";
import type { Hero } from "./types";

const { hero, fight } = libraryOf(assemble(join(import.meta.dirname, "../../../content")));

/** A caster with these spells. */
const caster = (
  id: string,
  cls: string,
  level: number,
  spells: readonly string[],
  more: Partial<CharacterRecord> = {},
) =>
  hero(id, cls, level, {
    base: scores(10, 14, 14, 16, 16, 16),
    spells: { cantrips: [], prepared: spells, known: [] } as never,
    ...more,
  });

const staff = weapon("Quarterstaff", "1d6", "bludgeoning", { cat: "simple", props: ["Versatile"], dmg2: "1d8" });

const classic = { edition: "classic" } as const;

const axe = weapon("Handaxe", "1d6", "slashing", { cat: "simple", props: ["Light", "Thrown"], range: "20/60" });

const rolled = (n: number, ...faces: number[]) => ({
  roll: { atk: [], dmg: [total(n, ...faces)], src: "phys" as const },
});
const at = (gx: number, gy: number) => ({ area: { gx, gy, rot: 0 } });

/** Whom an act in hand takes. */
const taken = (t: Table) =>
  [...t.acts.values()].flatMap(({ targets }) => targets.flatMap(({ id, out }) => (out ? [] : id))).sort();

type Row = [ruling: string, played: () => unknown, expected: unknown];

describe("whom it reaches", () => {
  const party = () => [
    caster("Ana", "Cleric", 9, ["Mass Cure Wounds", "Spirit Guardians"]),
    caster("Ben", "Wizard", 9, ["Slow", "Sleep"]),
  ];
  const foes = { ogre: ["Ogre", 4, 0], zombie: ["Ogre Zombie", 0, 2] } as const;
  const places = { Ana: [1, 0], Ben: [2, 0] } as const;
  const begun = (who: string, optId: string, more: object, creatures: object = foes) => {
    const t = fight(`pc:${who}`, party(), creatures as never, places as never);
    t.dice(...Array(20).fill(1));
    act(t, who, optId, more);
    return t;
  };
  const asked = (t: Table) => [...t.acts.values()].flatMap((one) => needs(one, t.scene).map(({ what }) => what));

  test.each<Row>([
    [
      "Turn Undead leaves the party alone",
      () => {
        const t = begun("Ana", "f:turn-undead", rolled(9));
        return [t.mini("zombie").conds?.map(({ id }) => id), t.prompts.length, t.mini("ogre").conds];
      },
      [["frightened", "incapacitated"], 0, undefined],
    ],
    [
      "Mass Cure Wounds heals friends",
      () => taken(begun("Ana", "s:mass-cure-wounds", { ...at(2, 0), ...rolled(20) })),
      ["pc:Ana", "pc:Ben"],
    ],
    ["Spirit Guardians spare friends", () => taken(begun("Ana", "s:spirit-guardians", rolled(13))), ["ogre", "zombie"]],
    ["Slow takes foes", () => taken(begun("Ben", "s:slow", at(2, 0))), ["ogre", "zombie"]],
    ["Sleep takes foes", () => taken(begun("Ben", "s:sleep", at(3.5, 0.5))), ["ogre"]],
    [
      "Slow takes six, those in the middle first",
      () => {
        const rats = Object.fromEntries([9, 8, 7, 6, 5, 4, 3].map((x) => [`rat${x}`, ["Rat", x, 0]]));
        return taken(begun("Ben", "s:slow", at(6, 0.5), rats));
      },
      ["rat3", "rat4", "rat5", "rat6", "rat7", "rat8"],
    ],
    [
      "the DM sees who is in, and changes it with a tap",
      () => {
        const t = begun("Ana", "s:spirit-guardians", rolled(13));
        const before = asked(t);
        t.tell("act:1", -1, { whom: ["zombie", "pc:Ben"] });
        return [before, t.mini("ogre").hp, t.mini("zombie").hp, t.prompts.map(({ msg }) => msg.t)];
      },
      [["whom"], 59, 85 - 13, ["roll:ask"]],
    ],
    [
      "nobody is asked when there is nobody to leave out",
      () => {
        const t = fight("pc:Ana", party().slice(0, 1), foes as never, {});
        t.dice(20, 20);
        act(t, "Ana", "s:spirit-guardians", rolled(13));
        return [t.acts.size, t.mini("zombie").hp];
      },
      [0, 85 - 6],
    ],
    [
      "a Kraken's ink reaches 60 ft from its body",
      () => {
        const t = fight("kraken", party(), { kraken: ["Kraken", 0, 0] }, { Ana: [13, 0], Ben: [14, 0] });
        set(t, "kraken", { cells: 4, gx: 0, gy: 0.5 });
        const { picks } = aimed(t.mini("kraken"), t.option("kraken", "m:ink-cloud"), t.scene);
        return picks;
      },
      ["pc:Ana"],
    ],
    [
      "Fire Storm strikes whomever its caster picks",
      () => {
        const odo = caster("Odo", "Sorcerer", 13, ["Fire Storm"]);
        const t = fight("pc:Odo", [odo], { ogre: ["Ogre", 4, 0], far: ["Ogre", 24, 0] }, {});
        t.dice(1, 1);
        act(t, "Odo", "s:fire-storm", { targets: ["ogre", "far"], upcast: 7, ...rolled(40) });
        return [t.mini("ogre").hp, t.mini("far").hp];
      },
      [19, 19],
    ],
  ])("%s", (_, played, expected) => {
    expect(played()).toEqual(expected);
  });
});

/** What players were told of their hit points. */
const notes = (t: Table) =>
  t.prompts.flatMap(({ msg }) => (msg.t === "hit:note" ? [`${msg.charId} ${msg.kind} ${msg.n}`] : []));

describe("help that does nothing", () => {
  const ben = () => hero("Ben", "Fighter", 5);
  const cast = (cls: string, spell: string, upcast: number, targets: string[], more: Partial<CharacterRecord> = {}) => {
    const t = fight("pc:Ana", [caster("Ana", cls, 17, [spell], more), ben()], {}, { Ben: [1, 0] });
    const optId = `s:${spell.toLowerCase().replace(/ /g, "-")}`;
    // As the phone sends it: a plain number needs no dice.
    const { dmg } = act(t, "Ana", optId, { targets, upcast });
    return { t, total: dmg?.total };
  };
  const healed = (...given: Parameters<typeof cast>) => notes(cast(...given).t);
  const staffOf = (cls: string, spell: string) =>
    fight("pc:Ana", [caster("Ana", cls, 9, [spell], { weapons: [staff] })], {}, {});
  /** The reactions that a hit offers for 2d6+4, and what is left of it once the first is taken. */
  const struck = (whom: Hero, kind: string, optId: string, less: number, x = 1) => {
    const t = fight("foe", [whom], { foe: [kind, x, 0] }, {});
    t.dice(19, less, 4, 4);
    const blow = creature(t, "foe", optId, `pc:${whom.ch.id}`);
    const asked = t.prompts.map(({ msg }) => msg).find((msg) => msg.t === "react:ask");
    if (!asked) return [undefined, notes(t).at(-1)];
    t.tell(blow.id, 0, { reacted: asked.options[0]! });
    return [asked.options, notes(t).at(-1)];
  };

  test.each<Row>([
    ["Heal", () => healed("Druid", "Heal", 6, ["pc:Ben"]), ["Ben heal 70"]],
    ["Heal from a higher slot", () => healed("Druid", "Heal", 8, ["pc:Ben"], classic), ["Ben heal 90"]],
    ["Heal by a Life cleric", () => healed("Cleric: Life Domain", "Heal", 7, ["pc:Ben"]), ["Ben heal 89"]],
    ["Power Word Heal", () => healed("Bard", "Power Word Heal", 9, ["pc:Ben"]), ["Ben heal 34"]],
    ["Aid", () => healed("Cleric", "Aid", 3, ["pc:Ben", "pc:Ana"]), ["Ben heal 10", "Ana heal 10"]],
    ["Aid tells whom it reached", () => cast("Cleric", "Aid", 2, ["pc:Ben"]).t.said, ["Ben regains 5 hit points."]],
    [
      "Bardic Inspiration is seen on whoever has it",
      () => {
        const t = fight("pc:Ana", [hero("Ana", "Bard", 9), ben()], {}, { Ben: [1, 0] });
        act(t, "Ana", "f:bardic-inspiration", { targets: ["pc:Ben"] });
        return [t.mini("pc:Ben").marks, t.said];
      },
      [["Bardic Inspiration d8"], ["Ben has Bardic Inspiration d8."]],
    ],
    [
      "Deflect Attacks",
      () => struck(hero("Mo", "Monk", 9, { base: scores(10, 18, 10, 10, 10, 10) }), "Ogre", "m:greatclub", 3),
      [["f:deflect-attacks"], "Mo hit 0"],
    ],
    ["Deflect Attacks needs a blow", () => struck(hero("Mo", "Monk", 9), "Will-o'-Wisp", "m:shock", 3)[0], undefined],
    [
      "Deflect Missiles is for arrows",
      () => struck(hero("Mo", "Monk", 5, classic), "Ogre", "m:greatclub", 3)[0],
      undefined,
    ],
    [
      "Deflect Missiles",
      () => struck(hero("Mo", "Monk", 5, classic), "Ogre", "m:javelin", 3, 4),
      [["f:deflect-missiles"], "Mo hit 4"],
    ],
    [
      "Stone's Endurance",
      () =>
        struck(
          hero("Mo", "Fighter", 5, { race: "Goliath", subrace: "Stone Giant Ancestry" }),
          "Ogre",
          "m:greatclub",
          3,
        ),
      [["f:giant-ancestry-stones-endurance"], "Mo hit 9"],
    ],
    [
      "True Strike of 2024 is a blow with the weapon",
      () => {
        const { hit, dmg, types } = staffOf("Wizard", "True Strike").option("Ana", "s:true-strike:w:0");
        return [hit, damageExpr(dmg), types];
      },
      [7, "1d6+3+1d6", ["bludgeoning", "radiant"]],
    ],
    [
      "Shillelagh strengthens the staff",
      () => {
        const t = staffOf("Druid", "Shillelagh");
        const blow = () => usable(t.mini("pc:Ana"), t.option("Ana", "w:0:shillelagh"), t.scene).ok;
        const before = blow();
        act(t, "Ana", "s:shillelagh");
        const { hit, dmg } = t.option("Ana", "w:0:shillelagh");
        return [before, blow(), hit, damageExpr(dmg)];
      },
      [false, true, 7, "1d10+3"],
    ],
    [
      "Innate Sorcery",
      () => {
        const t = fight(
          "pc:Ana",
          [caster("Ana", "Sorcerer", 9, ["Fire Bolt", "Fireball"])],
          { ogre: ["Ogre", 4, 0] },
          {},
        );
        act(t, "Ana", "f:innate-sorcery");
        const { mode } = modeAgainst(t.mini("pc:Ana"), t.mini("ogre"), t.option("Ana", "s:fire-bolt"), t.scene);
        return [mode, t.option("Ana", "s:fireball").dc];
      },
      ["adv", 16],
    ],
    [
      "Mass Heal is shared out",
      () => {
        const { t } = cast("Cleric", "Mass Heal", 9, ["pc:Ben", "pc:Ana"]);
        t.tell("act:1", 0, { dmg: total(30) });
        const [left] = needs(t.acts.get("act:1")!, t.scene);
        t.tell("act:1", 1, { dmg: total(50) });
        return [left?.why, notes(t)];
      },
      ["670 hit points left: how many for Ana?", ["Ben heal 30", "Ana heal 50"]],
    ],
  ])("%s", (_, played, expected) => {
    expect(played()).toEqual(expected);
  });
});

describe("what comes again", () => {
  const druid = (more = {}) => {
    const spells = [
      "Call Lightning",
      "Heat Metal",
      "Flaming Sphere",
      "Flame Blade",
      "Produce Flame",
      "Spiritual Weapon",
    ];
    return caster("Ana", "Druid", 9, [...spells, "Sunbeam", "Vampiric Touch", "Hex", "Hunter's Mark"], more);
  };
  /** What is offered of a spell in the turn after it was cast with a slot of this level, and what it costs then. */
  const later = (key: string, upcast: number, more: object = {}, edition = {}) => {
    const t = fight("pc:Ana", [druid(edition)], { ogre: ["Ogre", 1, 0], other: ["Ogre", 1, 1] }, {});
    t.dice(...Array(9).fill(1));
    act(t, "Ana", `s:${key}`, { upcast, targets: ["ogre"], ...more, ...rolled(1) });
    t.sheet("Ana", (ch) => {
      ch.concentration = t.option("Ana", `s:${key}`).concentration ? t.option("Ana", `s:${key}`).name : "";
    });
    t.commit(startFight([{ miniId: "pc:Ana", init: 1 }], t.scene, 0));
    return { t, offered: offered(t, key) };
  };
  const offered = (t: Table, key: string) => {
    const mini = t.mini("pc:Ana");
    return t.scene.heroes.get("Ana")!.options.flatMap((opt) => {
      const { ok, cost } = usable(mini, opt, t.scene);
      const isIts = opt.id.startsWith(`s:${key}:`);
      return isIts && ok ? [[opt.kind, Object.keys(cost).join(), damageExpr(opt.dmg)].filter(Boolean).join(" ")] : [];
    });
  };

  test.each<Row>([
    ["Spiritual Weapon", () => later("spiritual-weapon", 4).offered, ["attack bonus 3d8+3"]],
    ["Spiritual Weapon of 2014", () => later("spiritual-weapon", 4, {}, classic).offered, ["attack bonus 2d8+3"]],
    ["Call Lightning", () => later("call-lightning", 4, at(1, 0)).offered, ["save action 4d10"]],
    ["Heat Metal", () => later("heat-metal", 2).offered, ["attack bonus 2d8"]],
    ["Flaming Sphere", () => later("flaming-sphere", 3, at(1, 0)).offered, ["save bonus 3d6"]],
    ["Vampiric Touch", () => later("vampiric-touch", 5).offered, ["attack action 5d6"]],
    ["Flame Blade only prepares", () => later("flame-blade", 3).offered, ["attack action 4d6+3"]],
    ["Produce Flame likewise", () => later("produce-flame", 0).offered, ["attack action 2d8"]],
    ["nothing before it was cast", () => offered(fight("pc:Ana", [druid()], {}, {}), "spiritual-weapon"), []],
    ["Hex stays on whom it is", () => later("hex", 1).offered, []],
    [
      "Hex passes on once the first is down",
      () => {
        const { t } = later("hex", 1);
        set(t, "ogre", { hp: 0, defeated: true });
        const now = offered(t, "hex");
        act(t, "Ana", "s:hex:next", { targets: ["other"] });
        return [now, t.mini("ogre").marks, t.mini("other").marks, offered(t, "hex")];
      },
      [["effect bonus 1d6"], undefined, ["Hex"], []],
    ],
    [
      "a spell that has ended does nothing more",
      () => {
        const { t } = later("call-lightning", 3, at(1, 0));
        t.commit(endConcentration("pc:Ana", t.scene));
        return offered(t, "call-lightning");
      },
      [],
    ],
    [
      "Dragon's Breath is for whoever was touched",
      () => {
        const ana = caster("Ana", "Sorcerer", 9, ["Dragon's Breath"]);
        const t = fight("pc:Ana", [ana, hero("Ben", "Fighter", 5)], { ogre: ["Ogre", 2, 0] }, { Ben: [1, 0] });
        act(t, "Ana", "s:dragons-breath", { targets: ["pc:Ben"], upcast: 3 });
        t.commit(startFight([{ miniId: "pc:Ben", init: 1 }], t.scene, 0));
        t.dice(1);
        act(t, "Ben", "s:dragons-breath:lent", { area: { gx: 2, gy: 0.5, rot: 0 }, ...rolled(20) });
        return [t.mini("pc:Ben").marks, t.option("Ben", "s:dragons-breath:lent").dc, t.mini("ogre").hp];
      },
      [["Dragon Breath 4d6 DC 15"], 15, 39],
    ],
    [
      "a cultist's Spiritual Weapon",
      () => {
        const t = fight("foe", [druid()], { foe: ["Cultist Fanatic", 1, 0] }, {});
        t.dice(2);
        creature(t, "foe", "m:spiritual-weapon", "pc:Ana");
        t.commit(startFight([{ miniId: "foe", init: 1 }], t.scene, 0));
        return usable(t.mini("foe"), t.option("foe", "m:spiritual-weapon:2"), t.scene).cost;
      },
      { bonus: 1 },
    ],
  ])("%s", (_, played, expected) => {
    expect(played()).toEqual(expected);
  });
});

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

describe("classes", () => {
  const picks = (cls: string, type: string, ...names: string[]) => ({
    choices: { [`class:optfeat:${cls}:${type}`]: names },
  });
  const sorcerer = (edition: "one" | "classic") =>
    caster("Ana", "Sorcerer", 9, ["Fireball", "Haste", "Fire Bolt"], {
      edition,
      ...picks("sorcerer", "mm", "Quickened Spell", "Twinned Spell"),
    });
  const warlock = (edition: "one" | "classic", level = 9) =>
    caster("Ana", "Warlock", level, ["Eldritch Blast"], {
      edition,
      base: scores(10, 10, 10, 10, 10, 18),
      weapons: [weapon("Longsword", "1d8", "slashing", { cat: "martial" })],
      ...picks(
        "warlock",
        "ei",
        "Pact of the Blade",
        "Eldritch Smite",
        "Lifedrinker",
        "Eldritch Spear",
        "Armor of Shadows",
      ),
      ...(edition === "classic" && {
        choices: {
          "class:optfeat:warlock:pb": ["Pact of the Blade"],
          "class:optfeat:warlock:ei": ["Lifedrinker", "Eldritch Spear", "Mask of Many Faces"],
        },
      }),
    });
  const shown = ({ ch, options }: Hero, id: string) => {
    const opt = options.find((one) => one.id === id);
    return (
      opt && [ch.id, opt.hit ?? "", damageExpr(opt.dmg), opt.range?.normal ?? "", Boolean(opt.cost)].slice(1).join(" ")
    );
  };

  test.each<Row>([
    [
      "Quickened Spell takes the bonus action alone",
      () => {
        const t = fight("pc:Ana", [sorcerer("one")], { ogre: ["Ogre", 6, 0] }, {});
        act(t, "Ana", "f:quickened-spell");
        t.dice(20, 20);
        act(t, "Ana", "s:fireball", { ...at(6, 0), upcast: 3, ...rolled(20) });
        const { action, bonus } = t.scene.board.combat!.turn!;
        act(t, "Ana", "s:fireball", { ...at(6, 0), upcast: 3, ...rolled(20) });
        return [action, bonus, t.scene.board.combat?.turn?.action];
      },
      [1, 0, 0],
    ],
    [
      "Twinned Spell of 2014 brings a second target, for the spell's level in points",
      () => {
        const t = fight("pc:Ana", [sorcerer("classic"), hero("Ben", "Fighter", 5)], {}, { Ben: [1, 0] });
        const own = t.option("Ana", "s:haste").targets;
        act(t, "Ana", "f:twinned-spell");
        const { cost } = act(t, "Ana", "s:haste", { targets: ["pc:Ana", "pc:Ben"], upcast: 3 });
        return [
          own,
          cost,
          t.mini("pc:Ben").marks,
          t.option("Ana", "s:haste").targets,
          t.option("Ana", "s:fireball").also,
        ];
      },
      [1, { action: 1, slot: 3, store: "slots", res: "sorcery_points", n: 3 }, ["Haste"], 1, undefined],
    ],
    [
      "a cantrip is twinned for one point",
      () => {
        const t = fight("pc:Ana", [sorcerer("classic")], {}, {});
        act(t, "Ana", "f:twinned-spell");
        return usable(t.mini("pc:Ana"), t.option("Ana", "s:fire-bolt"), t.scene).cost;
      },
      { action: 1, res: "sorcery_points", n: 1 },
    ],
    ["a pact weapon goes by Charisma", () => shown(warlock("one"), "w:0"), "8 1d8+4  false"],
    ["in 2014 it is only proficient, and drinks life", () => shown(warlock("classic", 12), "w:0"), "4 1d8+4  false"],
    ["Eldritch Smite rolls, for a pact slot", () => shown(warlock("one"), "f:eldritch-smite"), " 6d8  true"],
    ["Lifedrinker rolls", () => shown(warlock("one"), "f:lifedrinker"), " 1d6  false"],
    ["Eldritch Spear reaches further", () => shown(warlock("one"), "s:eldritch-blast"), "8 1d10 390 false"],
    ["Eldritch Spear of 2014", () => shown(warlock("classic"), "s:eldritch-blast"), "8 1d10 300 false"],
    ["what an invocation gives at will takes no slot", () => shown(warlock("one"), "s:mage-armor:free"), "   false"],
    ["what one of 2014 gives", () => shown(warlock("classic"), "s:disguise-self:free"), "   false"],
  ])("%s", (_, played, expected) => {
    expect(played()).toEqual(expected);
  });
});

describe("the DM's trouble", () => {
  const club = (name: string, more = {}) => weapon(name, "1d6", "bludgeoning", { cat: "simple", ...more });
  /** What a blow for ten does to a creature, and what the DM is asked of it. */
  const hit = (kind: string, ...weapons: ReturnType<typeof weapon>[]) => {
    const t = fight("pc:Kir", [hero("Kir", "Fighter", 5, { weapons })], { foe: [kind, 1, 0] }, {});
    const { hp = 0 } = t.mini("foe");
    act(t, "Kir", "w:0", { targets: ["foe"], roll: { atk: [total(30, 19)], dmg: [total(10)], src: "phys" } });
    return [hp - t.mini("foe").hp!, [...t.acts.values()].flatMap((one) => needs(one, t.scene).map(({ what }) => what))];
  };
  const striking = (kind: string, optId: string, ticks: number[]) => {
    const t = fight("foe", [hero("Kir", "Fighter", 5)], { foe: [kind, 1, 0] }, {});
    const wish = { id: "dm:1", by: "foe", opt: t.option("foe", optId), targets: ["pc:Kir"], area: null, ticks };
    const begun = beginCreature(wish, t.scene, 0);
    t.dice(19, ...Array(9).fill(1));
    if (begun.ok) t.play(begun.act);
    return notes(t);
  };

  test.each<Row>([
    ["a club hurts a ghost half", () => hit("Ghost", club("Club")), [5, []]],
    ["a magic one hurts it whole", () => hit("Ghost", club("Club", { magic: true })), [10, []]],
    ["silver hurts a wight whole", () => hit("Wight", club("Silvered Mace")), [10, []]],
    ["nothing else does", () => hit("Wight", club("Mace")), [5, []]],
    [
      "only where nobody knows is the DM asked",
      () => hit("Rakshasa", weapon("Rapier", "1d8", "piercing", { cat: "martial", magic: true })),
      [0, ["special"]],
    ],
    ["a Spy's Sneak Attack is a tick", () => striking("Spy", "m:shortsword", [0]), ["Kir hit 5"]],
    ["without which nobody is asked", () => striking("Spy", "m:shortsword", []), ["Kir hit 3"]],
    ["a charge belongs to its own attack", () => striking("Boar", "m:tusk", [0]), ["Kir hit 3"]],
    [
      "a Troll strikes with its claws at whoever leaves",
      () => {
        const t = fight("pc:Kir", [hero("Kir", "Fighter", 5)], { troll: ["Troll", 1, 0] }, {});
        return offer(t.mini("troll"), t.mini("pc:Kir"), t.scene, 0)?.opt.name;
      },
      "Claw",
    ],
    [
      "a Fireball looks at each of forty creatures a few times, and not at all of them for each die",
      () => {
        const rats = Object.fromEntries(Array.from({ length: 40 }, (_, i) => [`rat${i}`, ["Rat", 5 + (i % 7), i / 7]]));
        const t = fight("pc:Ana", [caster("Ana", "Wizard", 5, ["Fireball"])], rats as never, {});
        const find = t.scene.beasts.get.bind(t.scene.beasts);
        let looks = 0;
        Object.assign(t.scene.beasts, {
          get: (name: string) => {
            looks++;
            return find(name);
          },
        });
        const opt = t.option("Ana", "s:fireball");
        const begun = beginCreature(
          { id: "dm:1", by: "pc:Ana", opt, targets: [], area: { gx: 8, gy: 3, rot: 0 } },
          t.scene,
          0,
        );
        if (begun.ok) thrown(begun.act, t.scene, () => total(10, 10));
        return [begun.ok && begun.act.targets.length, looks < 40 * 20];
      },
      [40, true],
    ],
  ])("%s", (_, played, expected) => {
    expect(played()).toEqual(expected);
  });
});
