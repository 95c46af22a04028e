import { join } from "node:path";
import { expect, test } from "vitest";
import { assemble } from "../../../tools/data/files";
import { begin, callOff, calls, finish } from "./fight/begin";
import { hear } from "./prompts";
import { libraryOf } from "./table.fixture";
import { another, creatureToken, heroToken, moveTo, putDown, takeAway } from "./tokens";
import { callInitiative, joinFight, startFight } from "./turns";
import type { Prompt } from "./types";

const { hero, beast, table } = libraryOf(assemble(join(import.meta.dirname, "../../../content")));

const report = (p: Prompt, total: number) => ({
  ...{ t: "roll:report" as const, who: "", expr: "1d20", total, rolls: [total], kind: "initiative", note: "" },
  ask: p.id,
});

test("initiative that players roll counts for one fight", () => {
  const t = table([hero("Ina", "Fighter", 5)], { wolf: ["Wolf", 5, 0] }, {});
  t.commit(callInitiative(t.scene, 0));
  const asked = t.prompts.splice(0);
  expect(calls(asked)).toHaveLength(1);
  const rolled = hear(asked[0]!, report(asked[0]!, 17), t.scene, 1).deed.prompts!;
  expect(calls(rolled)).toHaveLength(1);
  t.dice(10);
  const deed = begin(rolled, t.scene, t.die, 2);
  t.commit(deed);
  expect(t.scene.board.combat?.order.map(({ name, init }) => `${name} ${init}`)).toEqual(["Ina 17", "wolf 12"]);
  expect(calls(deed.prompts!)).toEqual([]);
  // A roll that comes during the fight is none for the next one.
  expect(calls(finish(rolled, t.scene, 3).prompts!)).toEqual([]);
});

test("a fight that is called off asks nobody any more, and none begins with only the fallen", () => {
  const t = table([hero("Ina", "Fighter", 5), hero("Tam", "Rogue", 5)], { wolf: ["Wolf", 5, 0] }, {});
  t.mini("wolf").hp = 0;
  t.commit(callInitiative(t.scene, 0));
  const [first, second] = t.prompts.splice(0);
  expect(begin([first!, second!], t.scene, t.die, 1)).toEqual({});
  const [rolled] = hear(first!, report(first!, 17), t.scene, 1).deed.prompts!;
  const { prompts, board } = callOff([rolled!, second!], t.scene, 2);
  expect([calls(prompts!), board]).toEqual([[], undefined]);
  expect(prompts!.map(({ over }) => over?.by)).toContainEqual({
    t: "roll:ask-cancel",
    id: second!.id,
    charId: "Tam",
  });
});

test("a token moves by its turn's feet, and by the DM's word wherever it should", () => {
  const t = table([hero("Ina", "Fighter", 5)], { ogre: ["Ogre", 5, 5] }, {});
  const ogre = t.mini("ogre");
  Object.assign(ogre, { cells: 2, gx: 6, gy: 6 });
  t.dice(19);
  t.commit(begin([], t.scene, t.die, 0));
  expect(t.scene.board.combat?.turn?.miniId).toBe("ogre");
  expect(moveTo("ogre", { gx: 26, gy: 6 }, t.scene)).toBe("that is too far (40 ft left)");
  t.commit(moveTo("ogre", { gx: 9.2, gy: 3.9 }, t.scene));
  expect([ogre.gx, ogre.gy, t.scene.board.combat?.turn?.move.used]).toEqual([9, 4, 15]);
  t.commit(moveTo("ogre", { gx: 26, gy: 6 }, t.scene, true));
  expect([ogre.gx, t.scene.board.combat?.turn?.move.used]).toEqual([26, 15]);
});

test("a hero that comes back to the board has its hit points at once", () => {
  const t = table([hero("Ina", "Fighter", 5)], {}, {});
  const { id, hp } = structuredClone(t.mini("pc:Ina"));
  t.commit(takeAway(t.mini(id), t.scene, t.die, 0));
  t.commit(putDown(heroToken({ id: "Ina", name: "Ina" }), { gx: 2, gy: 2 }, t.scene, t.die));
  expect(t.mini(id).hp).toBe(hp);
  expect(hp).toBeGreaterThan(0);
});

test("whoever comes during a fight is asked for initiative, and a summoned creature can be given a turn", () => {
  const t = table([hero("Ina", "Fighter", 5), hero("Tam", "Wizard", 5)], { owl: ["Owl", 5, 0] }, {});
  t.commit(startFight([{ miniId: "pc:Ina", init: 9 }], t.scene, 0));
  t.commit(takeAway(t.mini("pc:Tam"), t.scene, t.die, 0));
  t.commit(putDown(heroToken({ id: "Tam", name: "Tam" }), { gx: 2, gy: 2 }, t.scene, t.die));
  expect(t.prompts.map(({ msg }) => msg)).toMatchObject([{ charId: "Tam", kind: "initiative" }]);
  t.dice(10);
  Object.assign(t.mini("owl"), { hp: undefined, maxHp: undefined }); // as it comes from a phone
  t.commit(joinFight("owl", t.scene, t.die, 0));
  expect(t.scene.board.combat?.order.map(({ name }) => name)).toEqual(["owl", "Ina"]);
  expect(t.mini("owl").hp).toBe(1);
});

test("creatures get names of their own, and a place in a fight that runs", () => {
  const t = table([hero("Ina", "Fighter", 5)], { wolf: ["Wolf", 5, 0] }, {});
  const first = creatureToken(beast("Goblin Warrior").row, true, t.scene.board.minis);
  expect(first.mini).toMatchObject({ name: "Goblin Warrior", hp: 10, maxHp: 10, hidden: true, cells: 1 });
  t.dice(5);
  t.commit(begin([], t.scene, t.die, 0));
  t.dice(20);
  t.commit(putDown(first, { gx: 7.3, gy: 7.8 }, t.scene, t.die));
  const second = another(first, t.scene.board.minis);
  expect(second?.mini.name).toBe("Goblin Warrior 2");
  expect(t.mini(first.mini.id)).toMatchObject({ gx: 7.5, gy: 7.5 });
  expect(t.scene.board.combat?.order.map(({ name }) => name)).toEqual(["Goblin Warrior", "wolf"]);
  // Whoever comes after a creature that is taken away in its turn has a whole one.
  t.commit(takeAway(t.mini("wolf"), t.scene, t.die, 1));
  expect(t.scene.board.combat).toMatchObject({ round: 2, turnIdx: 0, turn: { miniId: first.mini.id, action: 1 } });
});
