import { expect, test } from "vitest";
import { average, d20, parseExpr, rand, roll, seedFrom } from "./dice";
import {
  applyEffects,
  checkMath,
  choicesFor,
  enterScene,
  goldNow,
  heal,
  hurt,
  newRun,
  rollCheck,
  take,
  usables,
  useItem,
} from "./engine";
import type { AdventureEffect } from "./format";
import type { HeroStats } from "./hero";
import { heroStats, rigged } from "./hero.fixture";
import { parseMarkdown } from "./markdown";
import { canRest, canRewind, deathSave, longRest, rewind, shortRest, spendHitDie, wake } from "./rests";

const { adventure } = parseMarkdown(`# T
level: 1 | author: A | start: a
## @items
- salve: Salve {use: heal 1d4}
- constructor: Odd thing
## @flags
- seen: Something was seen
## a: A
{rest: short}
Text.
- [On](#b) {effects: item +salve; flag +seen; gold -8}
- [Climb](#b) {check: Athletics DC 12, fail: #a, effects: xp +10}
- [Pay](#b) {requires: gold 50, why: Too dear}
- [Secret](#b) {requires: flag seen, hide: yes}
- [Lost](#nowhere)
## b: B
{rest: long}
Text.
- [Back](#a)
- [Fall](#end)
## end: End
{end: victory}
> effect: hp -12 (cold)
Text.`) as { adventure: NonNullable<ReturnType<typeof parseMarkdown>["adventure"]> };

function started(opts: { story?: boolean; god?: boolean; rng?: number } = {}, stats: Partial<HeroStats> = {}) {
  const run = newRun(adventure, { id: "ash" }, heroStats(stats), { seed: 1, id: "r", now: "2027-01-01", ...opts });
  if (opts.rng) run.rng = opts.rng;
  enterScene(run, adventure, "a");
  return run;
}
const told = (run: ReturnType<typeof started>, effects: AdventureEffect[]) =>
  applyEffects(run, adventure, effects).map((event) => event.text);

test("the stream is the same on every device, and dice are read as written", () => {
  expect([seedFrom(0), seedFrom("x"), seedFrom(2 ** 32), seedFrom(-1)]).toEqual([
    0x9e3779b9,
    0x9e3779b9,
    0x9e3779b9,
    2 ** 32 - 1,
  ]);
  const stream = { rng: seedFrom(1) };
  expect([rand(stream), rand(stream), stream.rng].map((n) => Number(n.toFixed(6)))).toEqual([
    0.627074, 0.002736, 3663131627,
  ]);
  expect(["2d6 + 1d4 - 1", "500d6", "2d6x", "d", ""].map(parseExpr)).toEqual([
    [{ n: 2, sides: 6, sign: 1 }, { n: 1, sides: 4, sign: 1 }, { k: -1 }],
    [{ n: 100, sides: 6, sign: 1 }],
    null,
    null,
    null,
  ]);
  expect(roll({ rng: rigged("d8 5, d8 7") }, "1d8 + 3", { crit: true })).toEqual({
    expr: "2d8+3",
    rolls: [5, 7],
    mod: 3,
    total: 15,
  });
  expect(roll(stream, "much")).toEqual({ expr: "much", rolls: [], mod: 0, total: 0, bad: true });
  expect([average("2d6+3"), average("1d4"), average("-1d6"), average("?")]).toEqual([10, 2.5, -3.5, 0]);
  expect(d20({ rng: rigged("d20 4, d20 9") }, -2, "dis")).toEqual({
    expr: "1d20-2",
    rolls: [4, 9],
    keep: 4,
    mode: "dis",
    mod: -2,
    total: 2,
  });
});

test("choices are offered, refused with reasons, and lead on", () => {
  const run = started();
  expect(choicesFor(run, adventure).map(({ index, ok, reason }) => [index, ok, reason])).toEqual([
    [0, true, ""],
    [1, true, ""],
    [2, false, "Too dear"],
    [4, true, ""],
  ]);
  const before = structuredClone(run);
  expect([take(run, adventure, 2), take(run, adventure, 3), take(run, adventure, 9)]).toEqual([
    { kind: "blocked", reason: "Too dear" },
    { kind: "blocked", reason: "Needs: Something was seen" },
    { kind: "blocked", reason: "That choice is not here." },
  ]);
  expect(enterScene(run, adventure, "nowhere")).toEqual({
    ok: false,
    error: 'The scene "nowhere" is missing from this adventure.',
  });
  expect(run).toEqual(before);

  const taken = take(run, adventure, 0);
  expect(taken).toMatchObject({
    kind: "move",
    to: "b",
    events: [{ text: "You gain: Salve." }, { text: "You spend 5 gold." }],
  });
  expect([run.scene, run.flags, run.log.map((line) => line.t)]).toEqual([
    "a",
    { seen: true },
    ["scene", "choice", "effect", "effect"],
  ]);
  expect(choicesFor(started({ god: true }), adventure)).toHaveLength(5);
});

test("a check goes one way or the other, and only a success has its effects", () => {
  const won = started({ rng: rigged("d20 7") });
  expect(take(won, adventure, 1)).toMatchObject({
    kind: "check",
    to: "b",
    roll: { total: 12, ok: true },
    events: [{ text: "You earn 10 XP." }],
  });
  const lost = started({ rng: rigged("d20 6") });
  expect(take(lost, adventure, 1)).toMatchObject({ to: "a", roll: { total: 11, ok: false }, events: [] });
  const forced = started({ rng: rigged("d20 1") });
  expect(take(forced, adventure, 1, { force: "pass" })).toMatchObject({ to: "b", roll: { ok: true, forced: "pass" } });
});

test("a check's number tells its parts", () => {
  const run = started(
    {},
    {
      ...{ joat: true, expert: { stealth: true }, skillProf: { stealth: true, nature: true } },
      skills: { stealth: 6, arcana: 1, nature: 5 },
    },
  );
  const math = (check: Parameters<typeof checkMath>[1]) => checkMath(run, check);
  expect(math({ dc: 1, skill: "Stealth" })).toMatchObject({ mod: 6, parts: ["Dexterity +2", "expertise +4"] });
  expect(math({ dc: 1, skill: "Stealth", ability: "str" })).toMatchObject({
    mod: 7,
    parts: ["Strength +3", "expertise +4"],
  });
  expect(math({ dc: 1, skill: "Arcana", advantage: true })).toMatchObject({
    mod: 1,
    mode: "adv",
    parts: ["Intelligence +0", "jack of all trades +1"],
  });
  expect(math({ dc: 1, skill: "Nature" }).parts).toEqual(["Intelligence +0", "proficiency +2", "bonus +3"]);
  told(run, [{ cond: "+poisoned" }, { cond: "+paralyzed" }]);
  expect(math({ dc: 1, ability: "str", advantage: true })).toMatchObject({
    mode: null,
    why: ["poisoned", "advantage from the scene"],
  });
  const stream = run.rng;
  expect(rollCheck(run, { dc: 1, save: "dex" })).toMatchObject({ ok: false, autoFail: true, why: ["you cannot move"] });
  expect(run.rng).not.toBe(stream);
});

test("effects are told when they change something", () => {
  const run = started();
  expect(
    told(run, [
      { item: "-salve" },
      { item: "+constructor" },
      { cond: "-prone" },
      { cond: "+prone" },
      { hp: 3 },
      { flag: "+seen" },
    ]),
  ).toEqual(["You gain: Odd thing.", "You are prone."]);
  expect(told(run, [{ gold: -8 }, { gold: -1 }])).toEqual(["You spend 5 gold."]);
  told(run, [{ gold: 2 }]);
  expect(goldNow(run)).toBe(2);
  run.rng = rigged("d6 4");
  const [event] = applyEffects(run, adventure, [{ hp: "-1d6+2", why: "cold" }]);
  expect(event).toMatchObject({ text: "You take 6 damage (cold).", roll: { expr: "1d6+2", total: 6 } });
  expect(run.log.at(-2)).toMatchObject({ t: "roll", what: "Hit points: cold", total: 6 });
});

test("between life and death", () => {
  const run = started();
  expect(hurt(run, 23)).toEqual({ taken: 23, down: true, dead: false });
  expect([run.hero.dying, run.hero.conds]).toEqual([{ succ: 0, fail: 0 }, ["unconscious"]]);
  expect(take(run, adventure, 0)).toEqual({ kind: "blocked", reason: "You are down." });
  hurt(run, 1, { crit: true });
  expect([run.hero.dying?.fail, heal(run, 3), run.hero.dying, run.hero.conds]).toEqual([2, 3, null, []]);
  expect(hurt(run, 15)).toEqual({ taken: 15, down: true, dead: true, massive: true });
  expect([heal(run, 5), useItem(run, adventure, "own:Potion of Healing")]).toEqual([
    0,
    { ok: false, reason: "You are dead." },
  ]);
  expect(told(run, [{ hp: -1 }])).toEqual([]);
  expect(run.ended).toMatchObject({ kind: "fallen", title: "Your story ends here" });
});

test("an ending reached while dying comes once the hero is up", () => {
  const fallen = () => {
    const run = started();
    expect(enterScene(run, adventure, "end")).toMatchObject({
      events: [{ text: "You take 12 damage (cold). You fall." }],
    });
    expect(run.ended).toBeNull();
    return run;
  };
  const back = fallen();
  back.rng = rigged("d20 20");
  expect(deathSave(back, adventure)?.text).toBe("A natural 20: you come back with 1 hit point.");
  expect(back.ended).toMatchObject({ kind: "victory", scene: "end" });

  const stable = fallen();
  stable.rng = rigged("d20 10, d20 11, d20 12");
  expect([1, 2, 3].map(() => deathSave(stable, adventure)?.state)).toEqual(["dying", "dying", "stable"]);
  expect([stable.ended, deathSave(stable, adventure)]).toEqual([null, null]);
  wake(stable, adventure);
  expect([stable.hero.hp, stable.ended?.kind]).toEqual([1, "victory"]);

  const dead = fallen();
  dead.rng = rigged("d20 5, d20 1");
  expect([1, 2].map(() => deathSave(dead, adventure)?.text)).toEqual([
    "A failure.",
    "A natural 1: two failures. You die.",
  ]);
});

test("rests restore what they should, where they may", () => {
  const run = started(
    {},
    { level: 5, features: { secondWind: { max: 1, per: "short" }, rage: { max: 2, dmg: 2, per: "long" } } },
  );
  run.hero.uses = { rage: 1, secondWind: 1 };
  expect([canRest(run, adventure, "short"), canRest(run, adventure, "long")]).toEqual([true, false]);
  expect(spendHitDie(run)).toEqual({ ok: false, reason: "You are already at full hit points." });
  hurt(run, 11);
  run.rng = rigged("d10 3");
  expect(spendHitDie(run)).toMatchObject({ healed: 5 });
  expect(run.log.at(-1)).toMatchObject({ expr: "1d10+2", total: 5 });
  shortRest(run);
  expect(run.hero.uses).toEqual({ rage: 1, secondWind: 0 });
  run.hero.hdLeft = 0;
  expect(spendHitDie(run)).toEqual({ ok: false, reason: "No Hit Dice left. A long rest restores them." });
  told(run, [{ cond: "+poisoned" }, { cond: "+grappled" }]);
  enterScene(run, adventure, "b");
  longRest(run);
  expect(run.hero).toMatchObject({ hp: 12, hdLeft: 2, uses: {}, conds: ["grappled"] });
});

test("what heals is used up", () => {
  const run = started();
  told(run, [{ item: "+salve" }, { item: "+constructor" }]);
  expect(usables(run, adventure).map(({ key, qty }) => [key, qty])).toEqual([
    ["adv:salve", 1],
    ["own:Potion of Healing", 1],
  ]);
  hurt(run, 10);
  run.rng = rigged("d4 3");
  expect(useItem(run, adventure, "adv:salve")).toMatchObject({ ok: true, healed: 3 });
  expect(useItem(run, adventure, "adv:salve")).toEqual({ ok: false, reason: "You do not have that." });
});

test("story mode takes back choices, but no dice and no journal", () => {
  const run = started({ story: true });
  for (let i = 0; i < 31; i++) take(run, adventure, 1);
  expect(run.history).toHaveLength(30);
  const [xp, rng, lines] = [run.hero.xp, run.rng, run.log.length];
  let back = run;
  for (let i = 0; i < 30; i++) back = rewind(back)!;
  expect([back.rng, back.rewinds, back.log.length, canRewind(back), rewind(back)]).toEqual([
    rng,
    30,
    lines + 30,
    false,
    null,
  ]);
  expect([run.hero.xp, back.hero.xp <= 10]).toEqual([xp, true]);
});
