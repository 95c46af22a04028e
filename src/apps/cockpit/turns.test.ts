import { join } from "node:path";
import { expect, test } from "vitest";
import { assemble } from "../../../tools/data/files";
import { applyMessage } from "../../core/board/reduce";
import type { ConditionEntry, Mini } from "../../core/board/types";
import { begin } from "./fight/begin";
import { libraryOf, type Table } from "./table.fixture";
import { creatureSeats, endFight, nextTurn, previousTurn, rested, saveEnded, seat, startFight } from "./turns";

const { hero, table } = libraryOf(assemble(join(import.meta.dirname, "../../../content")));

/** Ina, an ogre and a drake, who act in this order. */
function fight(): Table {
  const t = table([hero("Ina", "Fighter", 5)], { ogre: ["Ogre", 5, 0], drake: ["Adult Red Dragon", 10, 0] }, {});
  const seats = ["pc:Ina", "ogre", "drake"].map((miniId, i) => ({ miniId, init: 20 - i }));
  t.commit(startFight(seats, t.scene, 0));
  return t;
}

const set = (t: Table, id: string, change: Partial<Mini>) =>
  applyMessage(t.scene.board, { t: "mini:update", id, ...change } as never);
const held = (id: ConditionEntry["id"], more: Partial<ConditionEntry> = {}): ConditionEntry => ({
  id,
  rounds: null,
  save: null,
  ...more,
});
const conds = (t: Table, id: string) => (t.mini(id).conds ?? []).map((one) => `${one.id} ${one.rounds}`);
const whose = (t: Table) => {
  const { combat } = t.scene.board;
  return `${combat?.round} ${combat?.order[combat.turnIdx]?.name}`;
};
const next = (t: Table, ...dice: number[]) => {
  t.dice(...dice);
  t.commit(nextTurn(t.scene, t.die, 0));
  return whose(t);
};

test("rounds run out once a turn, and a creature saves again at its end", () => {
  const t = fight();
  const save = { abil: "WIS" as const, dc: 13 };
  set(t, "ogre", {
    conds: [
      held("prone"),
      held("poisoned", { rounds: 2 }),
      held("frightened", { rounds: 1 }),
      held("paralyzed", { rounds: 10, save }),
      // biome-ignore lint/suspicious/noThenProperty: the name that stored boards have
      held("restrained", { rounds: 1, save: { abil: "CON", dc: 11 }, then: { id: "petrified", rounds: null } }),
    ],
  });
  expect(next(t)).toBe("1 ogre");
  // Wisdom -2: 14 is not enough. Constitution +3: neither is 7, and stone follows.
  expect(next(t, 14, 7)).toBe("1 drake");
  expect(conds(t, "ogre")).toEqual(["prone null", "poisoned 1", "paralyzed 9", "petrified null"]);
  // Back and forth again: the same turn ends only once.
  t.commit(previousTurn(t.scene));
  expect([whose(t), next(t)]).toEqual(["1 ogre", "1 drake"]);
  expect(conds(t, "ogre")).toEqual(["prone null", "poisoned 1", "paralyzed 9", "petrified null"]);
});

test("a nightmare hurts again with each save that fails", () => {
  const t = fight();
  const save = { abil: "WIS" as const, dc: 15 };
  set(t, "ogre", { conds: [held("frightened", { rounds: 10, save, note: "4d10 psychic for each save that fails" })] });
  next(t);
  next(t, 3, 5, 5, 5, 5);
  expect([t.mini("ogre").hp, conds(t, "ogre")]).toEqual([39, ["frightened 9"]]);
});

test("a player is asked for the save, and what comes next waits for it", () => {
  const t = fight();
  const sleep = held("incapacitated", {
    rounds: 1,
    save: { abil: "WIS", dc: 15 },
    // biome-ignore lint/suspicious/noThenProperty: the name that stored boards have
    then: { id: "unconscious", rounds: 9 },
  });
  set(t, "pc:Ina", { conds: [sleep, held("frightened", { rounds: 3, save: { abil: "WIS", dc: 12 } })] });
  next(t);
  expect(t.prompts.map(({ dc, ends, msg }) => [dc, ends, "ability" in msg && msg.ability])).toEqual([
    [15, "incapacitated", "wis"],
    [12, "frightened", "wis"],
  ]);
  expect(conds(t, "pc:Ina")).toEqual(["incapacitated 1", "frightened 2"]);
  t.commit(saveEnded("pc:Ina", "incapacitated", false, t.scene));
  t.commit(saveEnded("pc:Ina", "frightened", true, t.scene));
  expect(conds(t, "pc:Ina")).toEqual(["unconscious 9"]);
});

test("whoever begins its turn has everything back but what waits for its recharge", () => {
  const t = fight();
  set(t, "drake", { react: true, uses: { la: 0, lr: 1 }, spent: ["Fire Breath|5"], marks: ["Dodge", "Hex"] });
  next(t);
  expect(next(t, 4)).toBe("1 drake");
  expect(t.mini("drake")).toMatchObject({ uses: { lr: 1 }, spent: ["Fire Breath|5"], marks: ["Hex"] });
  expect([t.mini("drake").react, t.scene.board.combat?.turn]).toMatchObject([undefined, { action: 1, laMax: 3 }]);
  next(t);
  next(t);
  next(t, 5);
  expect(t.mini("drake").spent).toBeUndefined();
});

test.each([
  [false, true],
  [true, false],
])("a fight shows the table whose turn it is, unless the DM has switched that off: %s", (hidesTurn, isShown) => {
  const t = table([], { goblin: ["Goblin Warrior", 0, 0] }, {});
  t.dice(10);
  t.commit(begin([], t.scene, t.die, 0, hidesTurn));
  expect([t.scene.board.turnStrip, t.scene.board.combat?.order.length]).toEqual([isShown, 1]);
});

test("the order passes over whoever is out, and begins a round at its end", () => {
  const t = fight();
  set(t, "ogre", { defeated: true });
  expect([next(t), next(t), next(t)]).toEqual(["1 drake", "2 Ina", "2 drake"]);
  t.commit(previousTurn(t.scene));
  t.commit(previousTurn(t.scene));
  expect([whose(t), previousTurn({ ...t.scene }).board]).toMatchObject([
    "1 drake",
    [{ combat: { round: 1, turnIdx: 0 } }],
  ]);
});

test("one roll for all of a kind, and a late one finds its place", () => {
  const t = fight();
  applyMessage(t.scene.board, { t: "mini:add", mini: { ...t.mini("ogre"), id: "ogre2", name: "ogre2" } });
  t.dice(12, 5);
  const seats = creatureSeats(["ogre", "ogre2", "drake"], t.scene, t.die);
  expect(seats.map(({ init }) => init)).toEqual([11, 11, 5]);
  next(t);
  t.commit(seat([{ miniId: "ogre2", init: 25 }], t.scene));
  expect([whose(t), t.scene.board.combat?.order.map(({ name }) => name)]).toEqual([
    "1 ogre",
    ["ogre2", "Ina", "ogre", "drake"],
  ]);
  t.commit(seat([{ miniId: "ogre", init: 1 }], t.scene));
  expect([whose(t), t.scene.board.combat?.turnIdx]).toEqual(["1 ogre", 3]);
});

test("a fight ends with what only it knew, and a rest with what lasts for minutes", () => {
  const t = fight();
  set(t, "pc:Ina", {
    marks: ["Dodge", "Bless"],
    react: true,
    conds: [held("poisoned", { rounds: 10 }), held("prone"), held("petrified")],
  });
  const rev = t.scene.board.combat!.rev!;
  t.commit(endFight(t.scene));
  expect([t.scene.board.combat, t.scene.board.combatRev, t.mini("pc:Ina").marks]).toEqual([null, rev + 1, ["Bless"]]);
  t.commit(rested("Ina", "short", t.scene));
  expect(conds(t, "pc:Ina")).toEqual(["prone null", "petrified null"]);
  t.commit(rested("Ina", "long", t.scene));
  expect([conds(t, "pc:Ina"), t.mini("pc:Ina").marks]).toEqual([["petrified null"], undefined]);
});

test("whoever wakes in its own turn has the whole of it", () => {
  const t = fight();
  const life = (cur: number) => t.sheet("Ina", (ch) => void Object.assign(ch.hp, { cur }));
  const turn = () => {
    const { action, bonus, move } = t.scene.board.combat!.turn!;
    return [action, bonus, move.speed];
  };
  life(0);
  next(t);
  next(t);
  next(t);
  expect(turn().slice(0, 2)).toEqual([0, 0]);
  life(1);
  expect([turn(), conds(t, "pc:Ina")]).toEqual([[1, 1, 30], ["prone null"]]);
  // Falling and rising once more gives nothing back.
  t.scene.board.combat!.turn!.action = 0;
  life(0);
  life(5);
  expect(turn()).toEqual([0, 1, 30]);
});
