// What the book says of a fight, a row for each ruling that was once wrong at the table: whom something reaches, what helps, and
// what comes again.
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { assemble } from "../../../tools/data/files";
import type { CharacterRecord } from "../../character/types";
import { damageExpr } from "../../combat/rules";
import { scores } from "../../rules/sheet.fixture";
import { aimed } from "./board/aim";
import { at, casterOf, classic, notes, type Row, rolled, staff, taken } from "./book.fixture";
import { needs } from "./judge";
import { modeAgainst } from "./judge/outcome";
import { usable } from "./people";
import { act, creature, libraryOf, set, type Table, total } from "./table.fixture";
import { endConcentration, startFight } from "./turns";
import type { Hero } from "./types";

const { hero, fight } = libraryOf(assemble(join(import.meta.dirname, "../../../content")));
const caster = casterOf(hero);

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
