import { join } from "node:path";
import { expect, test } from "vitest";
import { assemble } from "../../../tools/data/files";
import { applyMessage } from "../../core/board/reduce";
import type { ConditionEntry } from "../../core/board/types";
import type { MessageOf } from "../../core/bus/types";
import { scores } from "../../rules/sheet.fixture";
import { aimed } from "./board/aim";
import { advance, beginCreature, byHand, dismiss, needs, walk } from "./judge";
import { lay } from "./judge/lay";
import { modeAgainst } from "./judge/outcome";
import { act, ask, creature, libraryOf, set, type Table, total, weapon } from "./table.fixture";
import { endConcentration, endFight, startFight } from "./turns";
import type { Act } from "./types";

const { hero, fight: fightOf } = libraryOf(assemble(join(import.meta.dirname, "../../../content")));

const spells = (...prepared: string[]) => ({ cantrips: [], prepared, known: [] }) as never;
const mace = weapon("Mace", "1d6", "bludgeoning", { cat: "simple" });
const wizard = () =>
  hero("Tam", "Wizard", 7, {
    base: scores(8, 14, 14, 18, 10, 10),
    spells: spells("Fireball", "Magic Missile", "Blindness/Deafness", "Hold Person"),
  });
const rogue = () => hero("Mira", "Rogue", 7, { base: scores(10, 18, 14, 10, 10, 10), weapons: [mace] });

/** A fight in which it is this one's turn. */
const fight = (who: string, heroes = [wizard()], creatures: Parameters<typeof fightOf>[2] = {}, at = {}): Table =>
  fightOf(who, heroes, creatures, at);

const damage = (n: number) => ({ roll: { atk: [], dmg: [total(n)], src: "phys" as const } });
const waits = (t: Table, one: Act) => needs(one, t.scene).map(({ at, what, from }) => `${at} ${what} ${from}`);
const lastNote = (t: Table) => t.prompts.map(({ msg }) => msg).findLast((msg) => msg.t === "hit:note");

test.each([
  ["fails", 14, 6 + 4 + 21],
  ["saves", 15, 6 + 4 + 10],
])("poison behind a hit: whoever %s the save", (_, rolled, n) => {
  const t = fight("worm", [wizard()], { worm: ["Wyvern", 1, 0] });
  t.dice(15);
  const sting = creature(t, "worm", "m:stinger", "pc:Tam");
  expect(waits(t, sting)).toEqual(["0 save player"]);
  expect(t.prompts.at(-1)).toMatchObject({
    dc: 15,
    msg: { t: "roll:ask", charId: "Tam", kind: "save", ability: "con" },
  });
  t.dice(3, 3, ...Array(7).fill(3));
  t.tell(sting.id, 0, { save: total(rolled) });
  expect(lastNote(t)).toMatchObject({ kind: "hit", n });
  expect(t.acts.size).toBe(0);
});

test("Uncanny Dodge halves the hit that it answers, and Evasion a fire", () => {
  const t = fight("ogre", [rogue()], { ogre: ["Ogre", 1, 0], drake: ["Young Red Dragon", 3, 0] });
  t.dice(18);
  const blow = creature(t, "ogre", "m:greatclub", "pc:Mira");
  expect(t.prompts.at(-1)?.msg).toMatchObject({ t: "react:ask", options: ["f:uncanny-dodge"] });
  t.dice(4, 5);
  t.tell(blow.id, 0, { reacted: "f:uncanny-dodge" });
  expect(lastNote(t)).toMatchObject({ n: 6 }); // of 4 + 5 + 4

  t.commit(startFight([{ miniId: "drake", init: 1 }], t.scene, 0));
  const breath = t.option("drake", "m:fire-breath");
  const begun = beginCreature(
    { id: "dm:2", by: "drake", opt: breath, targets: ["pc:Mira"], area: { gx: 3, gy: 0.5, rot: 180 } },
    t.scene,
    0,
  );
  t.dice(...Array(16).fill(2));
  const fire = t.play(begun.ok ? begun.act : expect.fail(begun.reason));
  expect(t.mini("drake").spent).toEqual(["Fire Breath|5"]);
  t.tell(fire.id, 0, { d20: total(3) });
  expect(lastNote(t)).toMatchObject({ kind: "save", saved: false, half: true, n: 16 });
});

test.each([
  ["a hidden token", { hidden: true as const }],
  ["somebody who hides", { conds: [{ id: "invisible" as const, rounds: null, save: null, note: "Hidden" }] }],
])("%s strikes: what answers an attacker in sight is not offered", (_, unseen) => {
  const t = fight("ogre", [rogue()], { ogre: ["Ogre", 1, 0] });
  set(t, "ogre", unseen);
  t.dice(18, 18, 4, 5);
  creature(t, "ogre", "m:greatclub", "pc:Mira");
  expect(t.prompts.map(({ msg }) => msg.t)).toEqual(["hit:note"]);
});

test("a legendary resistance turns a failed save, while there are any", () => {
  const t = fight("pc:Tam", [wizard()], { drake: ["Adult Red Dragon", 10, 0] });
  t.dice(1);
  const held = act(t, "Tam", "s:fireball", { area: { gx: 10.5, gy: 0.5, rot: 0 }, upcast: 3, ...damage(30) });
  expect(waits(t, held)).toEqual(["0 resisted dm"]);
  expect(t.answers).toEqual([]); // nothing is paid while the DM may still refuse
  t.tell(held.id, 0, { resisted: true });
  expect([t.mini("drake").uses, t.mini("drake").hp]).toEqual([{ lr: 2 }, 256]); // fire does not hurt it anyway
  expect(t.answers.at(-1)?.results).toEqual([{ target: "drake", hit: false, crit: false }]);
});

test("the DM judges whoever has no stat block, and picks the condition that a spell leaves open", () => {
  const t = fight("pc:Tam", [wizard()], { ogre: ["Ogre", 2, 0] });
  applyMessage(t.scene.board, {
    t: "mini:add",
    mini: { id: "x", name: "Crate", cells: 1, color: "#888888", gx: 1.5, gy: 0.5 },
  });
  const begun = beginCreature(
    { id: "dm:1", by: "pc:Tam", opt: t.option("Tam", "w:unarmed"), targets: ["x"], area: null },
    t.scene,
    0,
  );
  t.dice(12);
  const kick = t.play(begun.ok ? begun.act : expect.fail(begun.reason));
  expect(waits(t, kick)).toEqual(["0 hit dm"]);
  t.commit(startFight([{ miniId: "pc:Tam", init: 1 }], t.scene, 0));
  t.dice(2);
  const blind = act(t, "Tam", "s:blindness-deafness", { targets: ["ogre"], upcast: 2 });
  expect(needs(blind, t.scene)).toMatchObject([{ what: "cond", from: "dm", options: ["blinded", "deafened"] }]);
  t.tell(blind.id, 0, { cond: "deafened" });
  expect(t.mini("ogre").conds).toEqual([{ id: "deafened", rounds: 10, save: { abil: "CON", dc: 15 }, magic: true }]);
});

test("a hurt creature saves for its concentration, and what it held up ends with it", () => {
  const t = fight("pc:Tam", [wizard()], { priest: ["Priest", 5, 0], ogre: ["Ogre", 6, 0] });
  set(t, "priest", { conc: true, concOn: "Hold Person" });
  const kept = { rounds: null, save: null, cby: "priest|hold-person" };
  set(t, "ogre", {
    conds: [{ id: "paralyzed", ...kept } as ConditionEntry, { id: "prone", rounds: null, save: null }],
  });
  act(t, "Tam", "s:magic-missile", {
    targets: ["priest", "priest", "ogre"],
    upcast: 1,
    roll: { atk: [], dmg: [total(4, 3), total(5, 4), total(2, 1)], src: "digital" },
  });
  expect([t.mini("priest").hp, t.mini("ogre").hp]).toEqual([18, 57]);
  const saves = [...t.acts.values()];
  expect(saves.map(({ opt }) => [opt.dc, opt.ability])).toEqual([
    [10, "con"],
    [10, "con"],
  ]);
  t.dice(1);
  t.play(saves[0]!);
  expect([t.mini("priest").conc, t.mini("ogre").conds?.map(({ id }) => id)]).toEqual([undefined, ["prone"]]);
});

test("what a player could not know is rolled on top: Hex, and a type that the target resists", () => {
  const nim = hero("Nim", "Warlock", 3, {
    base: scores(10, 10, 10, 10, 10, 16),
    spells: spells("Hex", "Eldritch Blast"),
  });
  const t = fight("pc:Nim", [nim, wizard()], { ogre: ["Ogre", 2, 0] });
  act(t, "Nim", "s:hex", { targets: ["ogre"], upcast: 2 });
  t.dice(5);
  const blast = { atk: [total(15, 10)], dmg: [total(6, 6)], src: "digital" as const };
  act(t, "Nim", "s:eldritch-blast", { targets: ["ogre"], roll: blast });
  expect([t.mini("ogre").marks, t.mini("ogre").hp]).toEqual([["Hex"], 48]); // 59, less 6 and 5

  const orb = hero("Tam", "Wizard", 5, { base: scores(8, 14, 14, 18, 10, 10), spells: spells("Chromatic Orb") });
  const cave = fight("pc:Tam", [orb], { drake: ["Young Red Dragon", 4, 0] });
  const thrown = { atk: [total(22, 15)], dmg: [total(12, 4, 4, 4)], src: "digital" as const };
  const waiting = act(cave, "Tam", "s:chromatic-orb", { targets: ["drake"], upcast: 1, roll: thrown });
  expect(needs(waiting, cave.scene)).toMatchObject([{ what: "type", from: "dm" }]);
  cave.tell(waiting.id, 0, { type: "fire" });
  expect(cave.mini("drake").hp).toBe(178);
});

test("whoever escapes a grapple is free of all that it did, and walks again", () => {
  const t = fight("snake", [rogue()], { snake: ["Constrictor Snake", 1, 0] });
  t.dice(15, 4);
  const hug = creature(t, "snake", "m:constrict", "pc:Mira");
  t.tell(hug.id, 0, { reacted: null });
  expect(t.mini("pc:Mira").conds).toMatchObject([
    { id: "grappled", by: "snake", esc: 14 },
    { id: "restrained", by: "snake" },
  ]);
  t.commit(startFight([{ miniId: "pc:Mira", init: 1 }], t.scene, 0));
  expect(t.scene.board.combat?.turn?.move.speed).toBe(0);
  const free = act(t, "Mira", "std:escape-grapple");
  expect(t.prompts.at(-1)).toMatchObject({ dc: 14, msg: { kind: "check", ability: "acrobatics" } });
  t.tell(free.id, 0, { d20: total(14) });
  expect([t.mini("pc:Mira").conds, t.scene.board.combat?.turn?.move.speed]).toEqual([undefined, 30]);
  expect(t.answers.at(-1)).toMatchObject({ state: "applied", note: "you are free" });
});

test("whoever the DM says is grappled is held by somebody: that sets the DC, drags along, and lets go when it falls", () => {
  const t = fight("ogre", [rogue()], { ogre: ["Ogre", 1, 0] });
  t.commit(lay("pc:Mira", "grappled", "ogre", t.scene));
  expect(t.mini("pc:Mira").conds).toMatchObject([{ id: "grappled", by: "ogre", esc: 14 }]); // 8 + 4 + 2
  t.commit(walk({ id: "dm:1", charId: null, by: "ogre", x: 3, y: 0, difficult: false }, t.scene, 0));
  expect([t.mini("ogre").gx, t.mini("pc:Mira").gx]).toEqual([3.5, 2.5]);
  t.commit(byHand({ ids: ["ogre"], kind: "hit", n: 99 }, t.scene, 0));
  expect(t.mini("pc:Mira").conds).toBeUndefined();
});

test("a readied action waits for its trigger, and takes the reaction", () => {
  const t = fight("pc:Mira", [rogue()], { ogre: ["Ogre", 1, 0] });
  act(t, "Mira", "std:ready", { readyOpt: "w:0", note: "when it comes" });
  expect(t.mini("pc:Mira").marks).toEqual(["Ready: Mace"]);
  expect(t.said).toEqual(["Mira readies Mace: when it comes."]);
  t.commit(startFight([{ miniId: "ogre", init: 1 }], t.scene, 0));
  const hit = { atk: [total(15, 12)], dmg: [total(3, 3)], src: "digital" as const };
  act(t, "Mira", "w:0", { targets: ["ogre"], ready: true, roll: hit });
  expect([t.mini("ogre").hp, t.mini("pc:Mira").marks, t.mini("pc:Mira").react]).toEqual([56, undefined, true]);
  expect(ask(t, "Mira", "w:0", { targets: ["ogre"], ready: true })).toEqual({
    ok: false,
    reason: "it is not readied any more",
  });
});

test("hit points from a pool are paid as they are given", () => {
  const t = fight("pc:Ina", [hero("Ina", "Paladin", 3), wizard()]);
  const heal = act(t, "Ina", "f:lay-on-hands", { targets: ["pc:Tam"], ...damage(7) });
  expect([heal.cost.n, lastNote(t)]).toMatchObject([7, { kind: "heal", n: 7, from: "Ina" }]);
  const greedy = fight("pc:Ina", [hero("Ina", "Paladin", 3), wizard()]);
  expect(ask(greedy, "Ina", "f:lay-on-hands", { targets: ["pc:Tam"], ...damage(16) })).toEqual({
    ok: false,
    reason: "only 15 hit points are left in the pool",
  });
});

test("what the DM spends for a character is counted, since only its phone writes its sheet", () => {
  const t = fight("pc:Tam", [wizard()], { ogre: ["Ogre", 9, 0] });
  const opt = t.option("Tam", "s:fireball");
  const begun = beginCreature(
    { id: "dm:1", by: "pc:Tam", opt, targets: [], area: { gx: 9.5, gy: 0.5, rot: 0 } },
    t.scene,
    0,
  );
  t.dice(2, ...Array(8).fill(3));
  t.play(begun.ok ? begun.act : expect.fail(begun.reason));
  expect([t.mini("ogre").hp, t.scene.board.combat?.pcUse]).toEqual([35, { Tam: { "slot:3": 1 } }]);
});

test("what a phone may not do is refused in words that tell it nothing new", () => {
  const t = fight("pc:Mira", [rogue()], { ogre: ["Ogre", 3, 0], ghost: ["Ghost", 1, 0], near: ["Ogre", 0, 1] });
  set(t, "ghost", { hidden: true });
  const refusal = (targets: string[]) => ask(t, "Mira", "w:0", { targets });
  expect([refusal(["ogre"]), refusal(["ghost"]), refusal([]), refusal(["near", "near"])]).toEqual(
    [
      "Creature is out of range (15 ft)",
      "that target is not there any more",
      "no target was picked",
      "Mace takes 1 at most",
    ].map((reason) => ({ ok: false, reason })),
  );
});

test.each([
  ["Ogre", 9],
  ["Ogre Zombie", 9 + 5],
])("a smite on %s deals %i, and nobody is asked what the stat block tells", (kind, n) => {
  const odo = hero("Odo", "Paladin", 5, { spells: spells("Divine Smite") });
  const t = fight("pc:Odo", [odo], { foe: [kind, 1, 0] });
  const { hp = 0 } = t.mini("foe");
  t.dice(5);
  act(t, "Odo", "s:divine-smite", { targets: ["foe"], upcast: 1, ...damage(9) });
  expect([t.acts.size, hp - t.mini("foe").hp!]).toEqual([0, n]);
});

test("a player learns who struck and with what, unless it is hidden", () => {
  const t = fight("ogre", [wizard()], { ogre: ["Ogre", 1, 0] });
  for (const hidden of [false, true]) {
    if (hidden) set(t, "ogre", { hidden });
    t.commit(startFight([{ miniId: "ogre", init: 1 }], t.scene, 0));
    t.dice(15, ...(hidden ? [15] : []), 1, 1); // an unseen attacker has advantage
    creature(t, "ogre", "m:greatclub", "pc:Tam");
    const { from, src } = lastNote(t) as MessageOf<"hit:note">;
    expect([from, src]).toEqual(hidden ? [undefined, undefined] : ["Creature", "Greatclub"]);
  }
});

test("a swarm strikes whoever it stands beside, as it cannot stand in a taken space on the board", () => {
  const t = fight("rats", [rogue()], { rats: ["Swarm of Rats", 1, 1] });
  const { opt, picks } = aimed(t.mini("rats"), t.option("rats", "m:bites"), t.scene);
  expect(picks).toEqual(["pc:Mira"]);
  expect(beginCreature({ id: "dm:1", by: "rats", opt, targets: picks, area: null }, t.scene, 0).ok).toBe(true);
});

test("wolves attack with advantage beside another, and sharks whoever is hurt", () => {
  const beasts = { wolf: ["Wolf", 1, 0], other: ["Wolf", 5, 5], shark: ["Hunter Shark", 0, 1] } as const;
  const t = fight("wolf", [rogue()], structuredClone(beasts) as never);
  const why = (by: string) => modeAgainst(t.mini(by), t.mini("pc:Mira"), t.option(by, "m:bite"), t.scene).adv;
  expect([why("other"), why("shark")]).toEqual([["Pack Tactics"], []]);
  set(t, "shark", { defeated: true });
  expect(why("wolf")).toEqual([]);
  t.sheet("Mira", (ch) => {
    ch.hp.cur = 3;
  });
  expect(why("shark")).toEqual(["Blood Frenzy"]);
});

test("an area that lasts stays on the board until its caster's concentration ends", () => {
  const tam = hero("Tam", "Wizard", 5, {
    base: scores(8, 14, 14, 18, 10, 10),
    spells: spells("Web", "Fog Cloud", "Fireball"),
  });
  const lie = (spell: string, upcast: number) => {
    const t = fight("pc:Tam", [tam]);
    act(t, "Tam", spell, { area: { gx: 6, gy: 6, rot: 0 }, upcast, ...damage(20) });
    return t;
  };
  expect([lie("s:web", 2), lie("s:fog-cloud", 1), lie("s:fireball", 3)].map((t) => t.scene.board.fx.length)).toEqual([
    1, 1, 0,
  ]);
  const t = lie("s:web", 2);
  t.commit(endConcentration("pc:Tam", t.scene));
  expect(t.scene.board.fx).toEqual([]);
});

test("of two acts that wait for the same action one is paid, and odd fields of a phone do no harm", () => {
  const t = fight("pc:Tam", [wizard()], { drake: ["Adult Red Dragon", 10, 0] });
  const ball = { area: { gx: 10.5, gy: 0.5, rot: 0 }, upcast: 3, ...damage(30) };
  t.dice(1, 1);
  const [first, second] = [act(t, "Tam", "s:fireball", ball), { ...act(t, "Tam", "s:fireball", ball), id: "act:2" }];
  t.acts.set("act:1", first).set("act:2", second);
  t.tell("act:1", 0, { resisted: false });
  t.tell("act:2", 0, { resisted: false });
  expect(t.answers).toMatchObject([{ state: "applied" }, { id: "act:2", state: "refused", reason: "no action left" }]);
  const odd = { targets: 5, area: "here", roll: { atk: [null], dmg: "x" }, upcast: "3" } as never;
  expect(ask(fight("pc:Tam"), "Tam", "s:magic-missile", odd)).toMatchObject({ ok: false });
});

test("an act that is turned down was paid for or not, and says so", () => {
  const t = fight("pc:Tam", [wizard(), rogue()], {}, { Mira: [6, 0] });
  const begun = ask(t, "Tam", "s:fireball", { area: { gx: 6.5, gy: 0.5, rot: 0 }, upcast: 3, ...damage(30) });
  const fresh = begun.ok ? begun.act : expect.fail(begun.reason);
  expect(dismiss(fresh, "no").answers).toMatchObject([{ state: "refused", reason: "no" }]);
  const waiting = t.play(fresh);
  expect([waiting.state, t.answers]).toMatchObject([
    "accepted",
    [{ state: "resolved", results: [{ target: "pc:Mira" }] }],
  ]);
  expect(advance(waiting, t.scene, 0)).toEqual({ acts: [waiting] }); // twice does nothing more
  expect(dismiss(waiting, "no").answers).toMatchObject([{ state: "applied", applied: false }]);
});

test("an area without concentration ends with the fight, and a Sleep leaves none", () => {
  const ben = hero("Ben", "Wizard", 5, { edition: "classic", spells: spells("Sleep", "Grease") });
  const t = fight("pc:Ben", [ben]);
  const lie = (spell: string) => act(t, "Ben", spell, { area: { gx: 9, gy: 9, rot: 0 }, upcast: 1, ...damage(20) });
  lie("s:grease");
  t.commit(startFight([{ miniId: "pc:Ben", init: 1 }], t.scene, 0));
  lie("s:sleep");
  expect(t.scene.board.fx).toHaveLength(1);
  t.commit(endFight(t.scene));
  expect(t.scene.board.fx).toEqual([]);
});

test("a player reads with what an attack missed, how much it healed, and whom a spell overcame", () => {
  const ben = hero("Ben", "Cleric", 5, { spells: spells("Healing Word"), weapons: [mace] });
  const ana = hero("Ana", "Wizard", 5, { edition: "classic", spells: spells("Sleep") });
  const said = (who: string, opt: string, more: Parameters<typeof act>[3]) => {
    const t = fight(`pc:${who}`, [ben, ana], { ogre: ["Ogre", 1, 0], rat: ["Rat", 2, 0] }, { Ana: [0, 1] });
    set(t, "rat", { nameShown: true });
    act(t, who, opt, more);
    return t.answers.at(-1)?.note;
  };
  const missed = { atk: [total(8, 6)], dmg: [total(4, 4)], src: "phys" as const };
  expect(said("Ben", "w:0", { targets: ["ogre"], roll: missed })).toBe("Creature: Miss with 8");
  const healing = { targets: ["pc:Ana"], upcast: 1, ...damage(7) };
  expect(said("Ben", "s:healing-word", healing)).toBe("Ana regains 7 hit points");
  const sleep = { area: { gx: 5.5, gy: 0.5, rot: 0 }, upcast: 1, ...damage(9) };
  expect(said("Ana", "s:sleep", sleep)).toBe("rat: unconscious; Creature: not affected");
});
