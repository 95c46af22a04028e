import { beforeEach, expect, test, vi } from "vitest";
import { mini } from "../../../combat/combat.fixture";
import type { Option } from "../../../combat/options";
import type { Mini } from "../../../core/board/types";
import { type ParsedRoll, parseDice, rollWith } from "../../../core/dice/rolls";
import type { PairOptions } from "../../../core/physdice";
import { rollFor } from "./actroll";

const app = vi.hoisted(() => ({
  char: { id: "Ana", edition: "one" },
  board: { minis: [] as Mini[], combat: { active: true, round: 2, turnIdx: 1, order: [] } },
}));
vi.mock("../app/app", () => app);
vi.mock("../app/sheets", () => ({}));

/** Dice fall as told; without a face the player closes the box. */
const dice = vi.hoisted(() => ({ faces: [] as number[], asked: [] as string[] }));
vi.mock("../../../core/dice/rolls", async (actual) => ({
  ...(await actual<object>()),
  rollAsk: async (expr: string, opts: PairOptions, { label }: { label: string }) => {
    dice.asked.push(`${expr} ${label}`);
    const parsed = parseDice(expr) as ParsedRoll;
    const isPair = opts.adv || opts.dis;
    const faces = parsed.terms.map(({ n }) => dice.faces.splice(0, isPair ? 2 : n));
    return faces.flat().length ? rollWith(expr, parsed, faces, opts) : null;
  },
}));

const sword: Option = {
  ...{ id: "w:0", name: "Rapier", slot: "action", kind: "attack", range: { reach: 5 }, text: "", hit: 5 },
  dmg: [{ dice: "1d8+3", type: "piercing" }],
};
const sneaky = { ...sword, riders: [{ dice: "2d6", type: "piercing", label: "", when: "sneak" }] } as Option;
const missiles = {
  ...sword,
  hit: undefined,
  autoHit: true,
  targets: 3,
  dmg: [{ dice: "1d4+1", type: "force" }],
} as Option;
const pick = (id: string) => ({ id, band: "in" as const });
const [own, near] = [
  { id: "pc:Ana", gx: 0.5, gy: 0.5 },
  { id: "orc", gx: 1.5, gy: 0.5 },
];

beforeEach(() => {
  app.board.minis = [mini(own), mini(near)];
  dice.asked = [];
});

const hit = (total: number, ...faces: number[]) => ({ total, faces });
test.each<[string, Option, string[], number[], object]>([
  ["a hit", sword, ["orc"], [10, 4], { atk: [hit(15, 10)], dmg: [hit(7, 4)] }],
  ["a natural 20 doubles the dice", sword, ["orc"], [20, 4, 5], { atk: [hit(25, 20)], dmg: [hit(12, 4, 5)] }],
  [
    "Sneak Attack goes with the first that is no natural 1",
    sneaky,
    ["orc", "orc", "orc"],
    [1, 10, 4, 6, 6, 11, 5],
    { atk: [hit(6, 1), hit(15, 10), hit(16, 11)], dmg: [hit(0), { ...hit(7, 4), rider: hit(12, 6, 6) }, hit(8, 5)] },
  ],
  ["darts are dealt in turn", missiles, ["orc", "elf"], [1, 2, 3], { atk: [], dmg: [hit(5, 1, 2), hit(4, 3)] }],
  [
    "flat damage needs no dice",
    { ...sword, dmg: [{ dice: "1-3", type: null }] },
    ["orc"],
    [9],
    { atk: [hit(14, 9)], dmg: [hit(0)] },
  ],
  ["a save's damage is one roll", { ...sword, kind: "save" }, ["orc", "elf"], [8], { atk: [], dmg: [hit(11, 8)] }],
])("%s", async (_, opt, targets, faces, roll) => {
  dice.faces = [...faces];
  expect(await rollFor(opt, targets.map(pick))).toEqual({ did: "rolled", roll: { ...roll, src: "digital" } });
  expect(dice.faces).toEqual([]);
});

test("the target's state and the character's marks count, and a closed box sends nothing", async () => {
  app.board.minis = [
    mini({ ...own, marks: ["Bless"], sneakAt: "2:1" }),
    mini({ ...near, conds: [{ id: "paralyzed", rounds: null, save: null }] }),
  ];
  dice.faces = [3, 9, 12, 4, 5];
  const rolled = await rollFor(sneaky, [pick("orc")]); // Sneak Attack was made this turn
  expect(rolled).toMatchObject({ roll: { atk: [hit(20, 9, 12)], dmg: [hit(12, 4, 5)] } });
  expect(dice.asked[1]).toBe("1d20+5 Rapier - attack (advantage: target paralyzed)");
  expect(await rollFor(sword, [pick("orc")])).toEqual({ did: "cancelled" });
  expect(await rollFor({ ...sword, kind: "effect" }, [])).toEqual({ did: "nothing" });
});
