import { expect, test } from "vitest";
import type { MonsterRow } from "../../catalogue/rows";
import { conclude, type FightMonster, living, startFight } from "./combat";
import { applyEffects, enterScene, hurt, newRun, take } from "./engine";
import type { HeroStats, SpellShape } from "./hero";
import { heroStats, rigged } from "./hero.fixture";
import { act, heroOptions } from "./heroturn";
import { parseMarkdown } from "./markdown";
import { profile } from "./profile";

const block = (name: string, stats: string, ...lines: string[]) =>
  [`## @monster ${name}`, `stats: ${stats}`, "abilities: str 10", ...lines].join("\n");

const { adventure } = parseMarkdown(`# T
level: 1 | author: A | start: a
${block("Rat", "ac 10 | hp 4 | cr 1/8", "- attack: Bite | +4 | 1d4 piercing")}
${block("Wyrm", "ac 12 | hp 30 | cr 1", "resist: slashing | vulnerable: cold", "- multiattack: 2", "- attack: Claw | +5 | 1d6 slashing", "- save: Breath (Recharge 5-6) | dex DC 12 | 3d6 fire | half")}
## a: A
Text.
- [Rats](#won) {fight: Rat x2, flee: #fled, lose: #lost, effects: gold +5}
- [Wyrm](#won) {fight: Wyrm, xp: 0}
- [Nobody](#won) {fight: Rat + Yeti + Snark}
## won: Won
{end: victory}
Text.
## fled: Fled
{end: neutral}
Text.
## lost: Lost
{end: defeat}
Text.`) as { adventure: NonNullable<ReturnType<typeof parseMarkdown>["adventure"]> };

/** A fight that the hero begins: the choice at an index, with the dice that follow the initiative. */
function fighting(index: number, stats: Partial<HeroStats> = {}, dice = "d20 10") {
  const run = newRun(adventure, null, heroStats({ init: 20, ...stats }), { seed: 1, id: "r", now: "" });
  enterScene(run, adventure, "a");
  const taken = take(run, adventure, index);
  if (taken.kind !== "fight") throw new Error(taken.kind);
  const started = startFight(run, adventure, taken.choice, () => null);
  if (!started.ok) throw new Error(started.error);
  run.rng = rigged(dice);
  const does = (type: Parameters<typeof act>[2]["type"], more: object = {}) => {
    const { events, error } = act(run, adventure, { type, ...more });
    return error
      ? [error]
      : events.map((event) => (event.t === "say" ? event.text : `${event.what}: ${event.text ?? event.total}`));
  };
  return { run, fight: started.fight, does };
}
const spell = (more: Partial<SpellShape>) =>
  ({
    name: "Spark",
    level: 0,
    time: "action",
    upcast: null,
    cantripScale: false,
    dice: "1d10",
    type: "cold",
    rays: 1,
    area: false,
    ...more,
  }) as SpellShape;
const why = (run: Parameters<typeof heroOptions>[0], label: string) =>
  heroOptions(run, adventure).find((option) => option.label.startsWith(label))?.why;

test("a fight that cannot start leaves the run as it was", () => {
  const run = newRun(adventure, null, heroStats(), { seed: 1, story: true });
  enterScene(run, adventure, "a");
  const before = structuredClone(run);
  take(run, adventure, 2);
  expect(startFight(run, adventure, adventure.scenes.a!.choices[2]!, () => null)).toEqual({
    ok: false,
    error: "This fight needs Yeti, Snark, which is not in the SRD bestiary or the adventure.",
  });
  expect(run).toEqual(before);
});

test("initiative: ties go to the hero, then to the nimbler, then to the first named", () => {
  const run = newRun(adventure, null, heroStats({ init: 0 }), { seed: 1 });
  enterScene(run, adventure, "a");
  run.rng = rigged("d20 9, d20 9, d20 15, d20 2, d20 2");
  const started = startFight(run, adventure, adventure.scenes.a!.choices[0]!, () => null);
  expect(started).toMatchObject({
    fight: {
      order: [
        { who: 1, init: 15 },
        { who: "hero", init: 9 },
        { who: 0, init: 9 },
      ],
      xp: 50,
      turn: 1,
    },
  });
  expect(run.fight?.feed.map((entry) => (entry.t === "say" ? entry.text : entry.what))).toEqual([
    "Initiative",
    "Rat 2: Bite",
    "Rat 2 misses you.",
  ]);
});

test("blows are rolled, resisted and told; the last one wins", () => {
  const { run, fight, does } = fighting(0, {}, "d20 20, d8 1, d8 1, d20 1, d20 1");
  expect(does("attack", { index: 0, target: 1 })).toEqual([
    "Attack: Sword at Rat 2: 25",
    "Critical hit! Sword damage: Rat 2 takes 5 slashing damage. Rat 2 falls.",
    "Rat 1: Bite: 5",
    "Rat 1 misses you.",
  ]);
  expect([living(fight).length, fight.round]).toEqual([1, 2]);
  run.rng = rigged("d20 1, d20 20, d4 4, d4 3");
  expect(does("attack", { index: 0 })).toEqual([
    "Attack: Sword at Rat 1: 6",
    "A natural 1: a clean miss.",
    "Rat 1: Bite: 24",
    "A critical hit: Rat 1's Bite deals you 7 piercing damage.",
  ]);
  run.rng = rigged("d20 5, d8 1");
  expect(does("attack", { index: 0 }).at(-1)).toBe("You win the fight.");
  expect(conclude(run, adventure, applyEffects)).toMatchObject({
    to: "won",
    events: [{ text: "You earn 50 XP." }, { text: "You gain 5 gold." }],
  });
  expect([run.fight, run.hero.xp]).toEqual([null, 50]);
});

test("a power is used when it is ready, and recharges on its face", () => {
  const { run, fight, does } = fighting(1, { maxHp: 99 }, "d20 2, d6 3, d6 3, d6 3");
  expect(does("end")).toEqual([
    "Your Dexterity save against Wyrm's Breath: 4",
    "Wyrm's Breath deals you 9 fire damage.",
  ]);
  run.rng = rigged("d6 4, d20 1, d20 1");
  expect(does("end")).toEqual(["Wyrm: Claw: 6", "Wyrm misses you.", "Wyrm: Claw: 6", "Wyrm misses you."]);
  run.rng = rigged("d6 5, d20 19, d6 3, d6 3, d6 3");
  expect(does("end")).toEqual([
    "Wyrm's Breath recharges (5).",
    "Your Dexterity save against Wyrm's Breath: 21",
    "Wyrm's Breath (half) deals you 4 fire damage.",
  ]);
  expect([fight.xp, fight.monsters[0]?.spent]).toEqual([0, { 1: true }]);
});

test("the turn ends by itself when nothing worth doing is left", () => {
  const features = { rage: { max: 1, dmg: 2, per: "long" as const }, secondWind: { max: 1, per: "short" as const } };
  const { run, fight, does } = fighting(1, { features, maxHp: 40 }, "d20 10, d8 4");
  expect(does("attack", { index: 0 })).toEqual([
    "Attack: Sword at Wyrm: 15",
    "Sword damage: Wyrm takes 3 slashing damage (it resists).",
  ]);
  expect([fight.round, why(run, "Sword"), why(run, "Second Wind")]).toEqual([
    1,
    "You have used your action this turn.",
    "You are at full hit points.",
  ]);
  run.rng = rigged("d20 15, d6 4, d6 4, d6 4");
  expect(does("feature", { key: "rage" })[0]).toMatch(/^You rage/);
  expect([fight.round, fight.raging, why(run, "Rage")]).toEqual([2, 9, "You are already raging."]);
  run.rng = rigged("d20 10, d8 4, d6 1, d20 10, d6 5, d20 1");
  const events = does("attack", { index: 0 });
  expect(events[1]).toBe("Sword damage: Rage +2. Wyrm takes 4 slashing damage (it resists).");
});

test("Sneak Attack needs advantage, which a marking spell gives", () => {
  const dagger = { ...heroStats().attacks[0]!, name: "Dagger", finesse: true };
  const bolt = spell({ kind: "attack", marks: true, level: 1, upcast: "1d6", dice: "2d6" });
  const slots = [0, 0, 1, 0, 0, 0, 0, 0, 0, 0];
  const { run, fight, does } = fighting(
    1,
    { attacks: [dagger], spells: [bolt], spellAtk: 5, slots, features: { sneak: { dice: "1d6" } }, maxHp: 99 },
    "d20 10, d6 1, d6 1, d6 1, d20 1",
  );
  expect(does("cast", { index: 0 }).slice(0, 3)).toEqual([
    "You cast Spark with a level 2 slot.",
    "Spark at Wyrm: 15",
    "Spark damage: Wyrm takes 6 cold damage (it is vulnerable).",
  ]);
  expect([why(run, "Spark"), fight.monsters[0]?.marked]).toEqual(["No spell slots of level 1 or higher left.", true]);
  run.rng = rigged("d20 3, d20 12, d8 3, d6 6");
  expect(does("attack", { index: 0 })[1]).toBe(
    "Dagger damage: Sneak attack 6. Wyrm takes 6 slashing damage (it resists).",
  );
  expect(fight.monsters[0]?.marked).toBe(false);
});

test("spells reach every foe, pass on their rays, and grow with the hero", () => {
  const fire = spell({
    kind: "save",
    name: "Fire",
    save: "dex",
    half: true,
    area: true,
    cantripScale: true,
    dice: "1d4",
    type: "fire",
  });
  const darts = spell({ kind: "auto", name: "Darts", rays: 3, dice: "4" });
  const { run, does } = fighting(
    0,
    { spells: [fire, darts], spellDc: 12, level: 5 },
    "d20 15, d4 1, d4 1, d20 3, d4 4, d4 4",
  );
  expect(does("cast", { index: 0 }).slice(1, 5)).toEqual([
    "Rat 1 Dexterity save: 15",
    "Fire damage (half): Rat 1 takes 1 fire damage.",
    "Rat 2 Dexterity save: 3",
    "Fire damage: Rat 2 takes 8 fire damage. Rat 2 falls.",
  ]);
  const two = fighting(0, { spells: [darts] });
  expect(two.does("cast", { index: 0, target: 1 }).slice(1)).toEqual([
    "Darts damage: Rat 2 takes 4 cold damage. Rat 2 falls.",
    "Darts damage: Rat 1 takes 4 cold damage. Rat 1 falls.",
    "You win the fight.",
  ]);
  expect(run.fight?.over).toBeNull();
  // The caster of a Chromatic Orb chooses its type.
  const any = fighting(0, { spells: [spell({ kind: "auto", dice: "4", type: "" })] });
  expect(any.does("cast", { index: 0 })[1]).toBe("Spark damage: Rat 1 takes 4 damage. Rat 1 falls.");
});

test("running away, and refusals", () => {
  const { run, does } = fighting(0, { features: { cunningAction: true } }, "d20 1");
  expect([does("dodge")[0], does("flee")]).toEqual([
    "You take the Dodge action: guard up, footing set.",
    ["You disengage and run.", "You get away."],
  ]);
  expect(conclude(run, adventure, applyEffects)).toEqual({ to: "fled", events: [] });
  const held = fighting(0);
  held.run.hero.conds = ["stunned", "restrained"];
  expect(held.does("attack", { index: 0 })).toEqual(["You cannot act (stunned, restrained)."]);
  expect(held.does("cast", { index: 0 })).toEqual(["You cannot do that now."]);
  expect(fighting(1).does("flee")).toEqual(["You cannot do that now."]);
});

test("a dying hero rolls for life while the monsters wait", () => {
  const down = (index: number, dice: string) => {
    const one = fighting(index, {}, dice);
    hurt(one.run, 12);
    return one;
  };
  const back = down(0, "d20 20, d20 10, d8 4");
  expect(heroOptions(back.run, adventure).map((option) => option.label)).toEqual(["Roll a death saving throw"]);
  expect(back.does("death")).toEqual(["Death saving throw: A natural 20! You surge back up with 1 hit point."]);
  expect([back.fight.round, why(back.run, "Sword")]).toEqual([1, ""]);

  const lost = down(0, "d20 12, d20 3, d20 12, d20 12");
  const said = [1, 2, 3, 4].flatMap(() => lost.does("death"));
  expect(said).toEqual([
    "Death saving throw: A success (1 of 3).",
    "Death saving throw: A failure (1 of 3).",
    "Death saving throw: A success (2 of 3).",
    "Death saving throw: A success (3 of 3).",
    "You are stable, but the fight is lost.",
    "You lose the fight.",
  ]);
  expect(conclude(lost.run, adventure, applyEffects)).toMatchObject({
    to: "lost",
    events: [{ text: "You come to with 1 hit point." }],
  });

  // Without a scene for a defeat the story ends there.
  const over = down(1, "d20 12, d20 12, d20 12");
  for (let i = 0; i < 3; i++) over.does("death");
  expect([conclude(over.run, adventure, applyEffects), over.run.ended?.kind]).toEqual([
    { dead: true, events: [] },
    "fallen",
  ]);
});

test("a hundred monsters let the hero have a turn", () => {
  const many = structuredClone(adventure);
  many.scenes.a!.choices[0]!.fight!.monsters = Array(10).fill({ name: "Rat", count: 12 });
  const run = newRun(many, null, heroStats({ init: -20, maxHp: 9999 }), { seed: 1 });
  enterScene(run, many, "a");
  startFight(run, many, many.scenes.a!.choices[0]!, () => null);
  expect(heroOptions(run, many).length).toBeGreaterThan(1);
});

test("the bestiary's prose is read as a turn", () => {
  const attack = (name: string, dice: string, text = "Melee Weapon Attack") => ({
    name,
    kind: "attack" as const,
    hit: 5,
    dmg: [{ dice, type: "Slashing" }],
    text,
  });
  const row = (actions: string, more: Partial<MonsterRow> = {}): MonsterRow => ({
    ...{ name: "Beast", ac: 12, hp: 20, dex: 14, cr: 26, actions: `Multiattack. ${actions}` },
    attacks: [
      attack("Bite", "1d8"),
      attack("Claws (Beast or Hybrid Form Only)", "1d6"),
      attack("Bow", "2d10", "Ranged Weapon Attack"),
      attack("Legendary: Tail", "9d9"),
    ],
    ...more,
  });
  const planOf = (actions: string) => {
    const { plan, attacks } = profile(row(actions));
    return plan.map((index) => attacks[index]!.name).join();
  };
  expect(
    [
      "The beast makes two attacks: one with its bite and one with its claws.",
      "The beast makes one Bite attack and one Claws or Bow attack.",
      "The beast makes three claw attacks.",
      "The beast makes two attacks with its claws or three with its bow.",
      "The beast makes two melee attacks.",
      "The beast makes up to four Claws attacks: roll 1d4 for how many.",
      "The beast roars. It then makes three attacks with its claws.",
    ].map(planOf),
  ).toEqual(["Bite,Claws", "Bite,Claws", "Claws,Claws,Claws", "Claws,Claws", "Bite,Bite", "Claws,Claws", "Bite"]);

  const breath = {
    name: "Fire Breath (Recharge 5–6)",
    kind: "save" as const,
    dc: { abil: "DEX" as const, val: 13 },
    dmg: [{ dice: "2d6", type: "fire" }],
    text: "a Dexterity saving throw",
  };
  const wri =
    "Resistances: cold, bludgeoning, piercing, and slashing from nonmagical attacks; Immunities: poison; Condition Immunities: poisoned";
  expect(profile(row("", { wri, saves: "DEX +6, Constitution +4", attacks: [breath], actions: null }))).toMatchObject({
    ...{ resist: ["cold"], immune: ["poison"], nonmagic: "resist", xp: 0, init: 2, plan: [] },
    saves: { dex: 6, con: 4, str: 0 },
    attacks: [{ name: "Fire Breath", kind: "save", dc: 13, save: "dex", recharge: 5, half: false }],
  });
  expect(profile({ name: "Nobody" })).toMatchObject({ ac: 10, hp: 1, cr: 0, xp: 10 });
  const hit = "Hit: 7 (1d8 + 3) slashing damage, or 8 (1d10 + 3) slashing damage if used with two hands.";
  const dmg = ["1d8+3", "1d10+3"].map((dice) => ({ dice, type: "slashing" }));
  const [sword] = profile(row("", { attacks: [{ ...attack("Longsword", "", hit), dmg }] })).attacks;
  expect(sword?.dmg).toEqual(dmg.slice(0, 1));
  const plain: FightMonster["p"] = profile(adventure.monsters.Wyrm!);
  expect([plain.plan, plain.attacks[1]?.recharge]).toEqual([[0, 0], 5]);
});
