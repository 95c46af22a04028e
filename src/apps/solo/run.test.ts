import { expect, test } from "vitest";
import { mulberry } from "../../core/chance";
import { EVERYTHING } from "./adventure.fixture";
import { conclude, startFight } from "./combat";
import { applyEffects, checkLabel, choicesFor, enterScene, newRun, take } from "./engine";
import { heroStats } from "./hero.fixture";
import { act, heroOptions } from "./heroturn";
import { parseMarkdown } from "./markdown";
import { deathSave, shortRest } from "./rests";
import { type RunRecord, readRun } from "./run";

const adventure = parseMarkdown(EVERYTHING).adventure!;
adventure.scenes.yard!.end = null;
adventure.scenes.yard!.choices = [{ label: "Back", to: "gate", effects: [{ item: "+brass-key" }] }];
const wolf = { ...adventure.monsters["Reed Eater"]!, name: "Wolf" };
const travelled = (value: unknown) => JSON.parse(JSON.stringify(value));

/** A hero of many parts, so that a stored run has every field. */
const stats = () =>
  heroStats({
    maxHp: 40,
    features: {
      rage: { max: 2, dmg: 2, per: "long" },
      secondWind: { max: 1, per: "short" },
      layOnHands: { pool: 5, per: "long" },
      sneak: { dice: "1d6" },
      cunningAction: true,
    },
    spells: [
      {
        name: "Cure",
        level: 1,
        time: "bonus",
        upcast: "1d8",
        cantripScale: false,
        kind: "heal",
        dice: "1d8",
        addMod: true,
        mod: 1,
        free: { max: 1, per: "short" },
      },
      {
        ...{ name: "Wave", level: 1, time: "action", upcast: null, cantripScale: false, kind: "save", dice: "2d8" },
        ...{ type: "thunder", rays: 1, more: 1, area: true, save: "con", half: true, dc: 11 },
      },
    ],
    slots: [0, 3, 0, 0, 0, 0, 0, 0, 0, 0],
    spellDc: 12,
  });

test("a run is stored whole, whatever the hero is in the middle of", () => {
  for (let seed = 1; seed <= 5; seed++) {
    const chance = mulberry(seed);
    const any = <T>(list: readonly T[]) => list[Math.floor(chance() * list.length)]!;
    const run = newRun(adventure, { id: "ash" }, stats(), { seed, story: true, id: "r" });
    const stays = () => expect(readRun(travelled(run)), `seed ${seed}, step ${run.steps}`).toEqual(travelled(run));
    enterScene(run, adventure, adventure.start);
    for (let step = 0; step < 60 && !run.ended; step++) {
      stays();
      if (run.fight?.over) {
        const ended = conclude(run, adventure, applyEffects);
        if (ended && !ended.dead) enterScene(run, adventure, ended.to);
      } else if (run.fight) act(run, adventure, any(heroOptions(run, adventure).filter((option) => option.ok)));
      else if (run.hero.dying) deathSave(run, adventure);
      else {
        const taken = take(run, adventure, any(choicesFor(run, adventure).filter((choice) => choice.ok)).index);
        if (taken.kind === "fight") expect(startFight(run, adventure, taken.choice, () => wolf as never).ok).toBe(true);
        if (taken.kind === "check") {
          const { to, events, roll, check } = taken;
          run.pending = { to, events, roll, name: checkLabel(check) };
          stays();
          delete run.pending;
        }
        if (taken.kind === "check" || taken.kind === "move") enterScene(run, adventure, taken.to);
        if (step % 7 === 0) shortRest(run);
      }
    }
    stays();
  }
});

test("a run that could not go on is none, and nonsense in one does no harm", () => {
  const run = newRun(adventure, null, stats(), { seed: 1 });
  enterScene(run, adventure, "gate");
  startFight(run, adventure, adventure.scenes.gate!.choices[2]!, () => wolf as never);
  const damaged = (change: (run: RunRecord) => unknown) => {
    const copy = travelled(run);
    change(copy);
    return readRun(copy);
  };
  expect([
    readRun(null),
    damaged((r) => Reflect.deleteProperty(r, "stats")),
    damaged((r) => Reflect.deleteProperty(r, "hero")),
    damaged((r) => r.fight!.order.shift()), // somebody's turn would never come
  ]).toEqual([null, null, null, null]);
  const odd = damaged((r) =>
    Object.assign(r, {
      log: [{ t: "say" }, 5, { t: "toString" }],
      ended: undefined,
      steps: "x",
      hero: { hp: 1e99, items: { a: -1 } },
    }),
  );
  expect(odd).toMatchObject({ log: [], steps: 0, hero: { hp: 40, dead: false, slotsUsed: Array(10).fill(0) } });
  expect(Object.keys(odd!.hero.items)).toEqual([]);
});
