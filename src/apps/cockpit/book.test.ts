// What the book says of a fight, a row for each ruling that was once wrong at the table.
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { assemble } from "../../../tools/data/files";
import type { CharacterRecord } from "../../character/types";
import { scores } from "../../rules/sheet.fixture";
import { aimed } from "./board/aim";
import { needs } from "./judge";
import { act, libraryOf, set, type Table, total } from "./table.fixture";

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
