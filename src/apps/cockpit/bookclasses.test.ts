// What the book says of a fight: classes with rules of their own, and what the DM need not be asked.
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { assemble } from "../../../tools/data/files";
import { damageExpr } from "../../combat/rules";
import { scores } from "../../rules/sheet.fixture";
import { at, casterOf, notes, type Row, rolled } from "./book.fixture";
import { beginCreature, needs, thrown } from "./judge";
import { offer } from "./judge/begin";
import { usable } from "./people";
import { act, creature, libraryOf, set, total, weapon } from "./table.fixture";
import type { Hero } from "./types";

const { hero, fight } = libraryOf(assemble(join(import.meta.dirname, "../../../content")));
const caster = casterOf(hero);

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
    [
      "and knocks down whoever is not gargantuan",
      () => {
        return [3 as const, 4 as const].map((cells) => {
          const t = fight("pc:Ana", [warlock("one")], { foe: ["Ogre", 1, 0] }, {});
          set(t, "foe", { cells });
          t.dice(1, 1, 1, 1, 1, 1);
          creature(t, "pc:Ana", "f:eldritch-smite", "foe");
          return t
            .mini("foe")
            .conds?.map(({ id }) => id)
            .join();
        });
      },
      ["prone", undefined],
    ],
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
