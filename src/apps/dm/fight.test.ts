import { beforeEach, expect, test, vi } from "vitest";
import type { MonsterRow } from "../../catalogue/rows";
import { mulberry } from "../../core/chance";
import { device } from "./device.fixture";
import * as fight from "./fight";
import { cleanCard } from "./records";
import type { FightRecord, HeroCard } from "./types";

let random = mulberry(1);
const upTo = (n: number) => Math.floor(random() * n); // 0 to n - 1

vi.mock("../../core/chance", async (original) => ({
  ...(await original<typeof import("../../core/chance")>()),
  die: (sides: number) => 1 + upTo(sides),
}));

const hero = (name: string, hp: HeroCard["hp"], init = 0) => cleanCard({ id: `h${name}`, name, hp, init }) as HeroCard;

const DRAGON: MonsterRow = {
  ...{ name: "Dragon", hp: 90, ac: 18, dex: 12, cr: 8, legendary_uses: { n: 3 } },
  traits_list: [{ name: "Legendary Resistance (3/Day)", text: "" }],
  attacks: [{ name: "Fire Breath (Recharge 5–6)" }],
};
const WOLF: MonsterRow = { name: "Wolf", hp: 11, ac: 13, dex: 15, cr: 0.25 };

// ---------------------------------------------------------------- what the DM reads

let f: FightRecord;
const idOf = (name: string) => f.combatants.find((c) => c.name === name)?.id ?? "";

beforeEach(() => {
  f = fight.newFight();
  fight.addHeroes(f, [hero("Mira", { max: 30, cur: 20, temp: 5 }, 3), hero("Tam", { max: 12, cur: 12, temp: 0 })]);
});

test("a hero takes damage, falls, is hit again and dies, each as the rules have it", () => {
  const mira = [idOf("Mira")];
  fight.setConc(f, mira[0]!, true);
  expect(fight.damage(f, mira, 12)).toEqual([
    "Mira takes 12 damage (5 from temporary HP): 13 / 30.",
    "Mira is concentrating: Constitution save, DC 10.",
  ]);
  expect(fight.damage(f, mira, 43)).toEqual([
    "Mira takes 43 damage: 0 / 30.",
    "Mira dies outright: the damage left over is at least their hit point maximum.",
  ]);
  expect(fight.heal(f, mira, 5)).toEqual(["Mira is dead; healing does not bring them back."]);
  fight.undo(f);
  expect(fight.undo(f)).toBe("damage Mira");
  expect(fight.damage(f, mira, 27, { half: true })).toEqual([
    "Mira takes 13 damage: 0 / 30.",
    "Mira drops to 0 hit points and falls unconscious.",
    "Mira's concentration ends.",
  ]);
  expect(fight.deathSave(f, mira[0]!, 4)).toEqual(["Mira fails a death save (4)."]);
  expect(fight.damage(f, mira, 3, { crit: true })).toEqual([
    "Mira takes 3 damage: 0 / 30.",
    "Mira takes damage while down: two death save failures.",
    "Mira dies.",
  ]);
  fight.undo(f);
  expect(fight.deathSave(f, mira[0]!, 20)[0]).toMatch(/back up with 1 hit point/);
  expect(fight.byId(f, mira[0]!)).toMatchObject({ hp: { cur: 1 }, saves: { s: 0, f: 0 }, conds: [] });
});

test("monsters of a kind are numbered, and no number comes twice while a higher one is there", () => {
  expect(fight.addMonster(f, WOLF, 1)).toEqual(["Wolf"]);
  expect(fight.addMonster(f, WOLF, 1)).toEqual(["Wolf 2"]);
  fight.remove(f, idOf("Wolf 1"));
  expect(fight.addMonster(f, WOLF, 1)).toEqual(["Wolf 3"]);
  expect(fight.addMonster(f, DRAGON, 45)).toHaveLength(30);
});

test("what is timed, legendary or recharging follows the creature's own turns", () => {
  fight.addMonster(f, DRAGON, 1);
  const dragon = idOf("Dragon");
  fight.setInit(f, dragon, 30);
  fight.start(f);
  expect(fight.setCondition(f, dragon, "Prone", 2, "start")).toBe("Dragon is Prone for 2 rounds.");
  fight.useLegend(f, dragon, "action", 2);
  expect(fight.useLegend(f, dragon, "resist", 1)).toBe("Dragon: 2 of 3 legendary resistances left today.");
  fight.spendRecharge(f, dragon, "Fire Breath", false);
  const round = () => f.combatants.flatMap(() => fight.next(f));
  expect(round().slice(0, 2)).toEqual(["Round 2 begins.", expect.stringMatching(/^Dragon: Fire Breath .*recharge/)]);
  expect(fight.byId(f, dragon)).toMatchObject({ legend: { used: 0, usedR: 1 }, conds: [{ rounds: 1 }] });
  expect(round()).toContain("Prone ends on Dragon.");
  fight.damage(f, [dragon], 90);
  expect(fight.summary(f)).toMatchObject({ rounds: 3, xp: 3900, perHero: 1950, heroes: ["Mira", "Tam"] });
});

test("a damaged record is made safe, its undo steps too", () => {
  const bad = {
    id: "k1",
    hp: { max: 0, cur: -3 },
    conds: [{}, { name: "Prone", rounds: "2" }],
    legend: 3,
    recharge: [1],
  };
  const step = { label: "damage", snap: { turn: -4, combatants: [bad, null, { name: "no id" }] } };
  const stored = { turn: 9, running: true, combatants: [bad, bad], undo: [step, { snap: 1 }, null], log: [{ r: 1 }] };
  const repaired = fight.repair(stored) as FightRecord;
  expect(repaired).toMatchObject({ turn: 0, log: [], undo: [{ snap: { turn: 0, combatants: [{ id: "k1" }] } }] });
  expect(repaired.combatants).toMatchObject([{ hp: { max: 1, cur: 0 }, conds: [{ name: "Prone", rounds: 0 }] }]);
  expect(fight.undo(repaired)).toBe("damage");
  expect(fight.next(repaired)).toEqual([]);
  expect(fight.repair({ combatants: 3 })).toBeNull();
});

// ---------------------------------------------------------------- thousands of fights

/** A fight as somebody with pencil and paper would keep it. */
interface Paper {
  round: number;
  turn: string | null; // whose
  rows: { id: string; hp: number; max: number; temp: number; isOut: boolean; isHero: boolean; fails: number }[];
}

const BLANK: Paper = { round: 0, turn: null, rows: [] };

let papers: Paper[] = [BLANK]; // of the open campaign's fight: what Undo goes back to, then how it stands

vi.mock("../shared/store", () => import("./device.fixture"));

test("the tracker and a plain sheet of paper agree, whatever is tapped and whenever the page dies", async () => {
  const leaving: (() => void)[] = [];
  vi.stubGlobal("addEventListener", (name: string, fn: () => void) => name === "pagehide" && leaving.push(fn));
  vi.useFakeTimers();
  const store = await import("./store");
  const { S } = store;
  store.onError(() => {});
  const filed = new Map<string, Paper[]>(); // with each fight that the device has
  let isFull = false;
  device.refuses = () => isFull;
  device.stored = (key) => filed.set(key, papers);
  await store.init();
  await store.addCampaign("Ashfen");
  const party = [hero("Mira", { max: 30, cur: 20, temp: 5 }, 3), hero("Tam", { max: 12, cur: 12, temp: 0 })];

  const paperOf = (c: FightRecord["combatants"][number]): Paper["rows"][number] => ({
    ...{
      id: c.id,
      hp: c.hp.cur,
      max: c.hp.max,
      temp: c.temp,
      isOut: c.dead,
      isHero: c.kind === "hero",
      fails: c.saves.f,
    },
  });
  const now = (f: FightRecord): Paper => ({
    round: f.round,
    turn: fight.current(f)?.id ?? null,
    rows: f.combatants.map(paperOf),
  });

  /** The next turn that somebody can take, counting on from the row that had the last. */
  const turned = (paper: Paper, by: 1 | -1): Paper => {
    const { rows } = paper;
    let at = rows.findIndex(({ id }) => id === paper.turn);
    let { round } = paper;
    for (let tries = 0; tries < rows.length; tries++) {
      at += by;
      if (at === rows.length) [at, round] = [0, round + 1];
      if (at < 0) [at, round] = [rows.length - 1, Math.max(1, round - 1)];
      if (!rows[at]?.isOut) break;
    }
    return { ...paper, round, turn: rows[at]?.id ?? null };
  };

  const hurt = (row: Paper["rows"][number], n: number): Paper["rows"][number] => {
    const rest = Math.max(0, n - row.temp);
    const hp = Math.max(0, row.hp - rest);
    const after = { ...row, temp: Math.max(0, row.temp - n), hp };
    if (row.isOut || hp) return after;
    if (!row.isHero) return { ...after, isOut: true };
    if (!n) return after;
    if (rest - row.hp >= row.max) return { ...after, isOut: true };
    const fails = row.hp ? 0 : row.fails + 1;
    return { ...after, fails, isOut: fails === 3 };
  };

  const healed = (row: Paper["rows"][number], n: number): Paper["rows"][number] =>
    row.isHero && row.isOut
      ? row
      : {
          ...row,
          hp: Math.min(row.max, row.hp + n),
          ...(row.hp ? {} : { fails: 0, isOut: false }),
        };

  /** One tap: it changes the fight, and answers what the paper says then. Null when it was refused. */
  const tap = (f: FightRecord, paper: Paper): Paper | null => {
    const row = paper.rows[upTo(paper.rows.length)];
    const n = upTo(25);
    const edit = (change: (one: Paper["rows"][number], n: number) => Paper["rows"][number]) => ({
      ...paper,
      rows: paper.rows.map((one) => (one === row ? change(one, n) : one)),
    });
    const kind = upTo(14);
    if (!row || kind === 0) {
      const before = f.combatants.length;
      if (upTo(2) ? !fight.addHeroes(f, party) : !fight.addMonster(f, upTo(2) ? WOLF : DRAGON, 1 + upTo(2)))
        return null;
      const rows = [...paper.rows, ...f.combatants.slice(before).map(paperOf)];
      return { ...paper, rows, turn: paper.turn ?? (paper.round ? rows[0]!.id : null) };
    }
    if (kind < 4) {
      fight.damage(f, [row.id], n);
      return edit(hurt);
    }
    if (kind === 4) return fight.heal(f, [row.id], n).length ? edit(healed) : null;
    if (kind === 5) {
      fight.setCondition(f, row.id, "Prone", upTo(3), upTo(2) ? "start" : "end");
      return paper;
    }
    if (kind === 6) {
      const at = paper.rows.indexOf(row);
      const rows = paper.rows.filter((one) => one !== row);
      fight.remove(f, row.id);
      const heir = rows[Math.min(at, rows.length - 1)]?.id ?? null;
      return { ...paper, rows, turn: paper.turn === row.id ? heir : paper.turn };
    }
    if (kind === 7 && !paper.round) {
      fight.start(f);
      const rows = f.combatants.map(({ id }) => paper.rows.find((one) => one.id === id)!);
      return { round: 1, rows, turn: (rows.find(({ isOut }) => !isOut) ?? rows[0])!.id };
    }
    if (kind === 8) {
      fight.setInit(f, row.id, n);
      const rows = f.combatants.map(({ id }) => paper.rows.find((one) => one.id === id)!);
      return { ...paper, rows };
    }
    if (kind === 9) return fight.prev(f) ? turned(paper, -1) : null;
    const isOver = fight.current(f) === null;
    fight.next(f);
    return isOver ? null : turned(paper, 1);
  };

  const seed = Number(process.env.SEED ?? 7);
  random = mulberry(seed);
  let undone = 0;
  let reloads = 0;
  for (let played = 0; played < 2000; played++) {
    S.fight = null;
    papers = [BLANK];
    store.save("fight");
    for (let taps = 0; taps < 20; taps++) {
      const why = `seed ${seed}, fight ${played}, tap ${taps}`;
      const what = upTo(40);
      if (what === 0) isFull = !isFull;
      else if (what === 1) await vi.advanceTimersByTimeAsync(upTo(400));
      else if (what === 2) {
        reloads++;
        for (const leave of leaving) leave();
        await store.init();
        papers = filed.get(`fight:${S.active}`) ?? [BLANK];
      } else if (what === 3) {
        const other = S.campaigns.find(({ id }) => id !== S.active)!;
        await store.switchCampaign(other.id); // a device that refuses the last edits keeps it from leaving them
        if (S.active === other.id) papers = filed.get(`fight:${other.id}`) ?? [BLANK];
      } else {
        S.fight ??= fight.newFight();
        if (what < 9) {
          if (fight.undo(S.fight) !== null) {
            undone++;
            papers = papers.slice(0, -1);
          }
        } else {
          const next = tap(S.fight, papers.at(-1)!);
          if (next) papers = [...papers, next].slice(-26);
        }
        store.save("fight");
      }
      const [is, should] = [S.fight ? now(S.fight) : BLANK, papers.at(-1)];
      if (JSON.stringify(is) !== JSON.stringify(should)) expect(is, why).toEqual(should);
      if (S.fight && S.fight.undo.length !== papers.length - 1) expect.fail(`${why}: steps to undo`);
    }
    if (S.fight) expect(fight.repair(JSON.parse(JSON.stringify(S.fight)))).toEqual(S.fight);
  }
  expect(Math.min(undone, reloads)).toBeGreaterThan(300);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
