// A fight as a stored run holds it.
import { ABILS } from "../../../catalogue/data";
import { flag, isRecord, number, oneOf, present, record, text, whole } from "../../../core/read";
import { LIMITS, readEffects } from "../adventurejson/choice";
import type { FeedEntry, FightEnd, FightMonster, SoloFight } from "../combat";
import { isDice, isKey, MAX } from "../format";
import type { MonsterAttack, MonsterProfile } from "../profile";
import { entries, LARGE, type Loose, listOf, numbersOf, readRoll, textsOf } from "../run/values";

const ENDS: readonly FightEnd[] = ["win", "lose", "flee", "dead"];
const MAX_MONSTERS = 144;

const amount = (value: unknown): number => whole(value, -LARGE, LARGE, 0);
const maybe = (value: unknown): number | null => whole(value, -LARGE, LARGE, null);
const sceneOr = (value: unknown): string | null => (isKey(value) ? value : null);

/** Rebuilds it; null when it could not go on: without monsters, or when somebody's turn would never come. */
export function readFight(value: unknown): SoloFight | null {
  const from = record(value);
  const monsters = listOf(from.monsters, MAX_MONSTERS).map((monster) => readFoe(record(monster)));
  const order = listOf(from.order, MAX_MONSTERS + 1).map((entry) => {
    const { who, init } = record(entry);
    return { who: who === "hero" ? ("hero" as const) : whole(who, 0, LARGE, -1), init: amount(init) };
  });
  const turns = new Set(order.map(({ who }) => who));
  const isWhole = turns.has("hero") && turns.size === order.length && order.length === monsters.length + 1;
  const isKnown = order.every(({ who }) => who === "hero" || monsters[who]);
  const turn = whole(from.turn, 0, order.length - 1, null);
  if (!monsters.length || !isWhole || !isKnown || turn === null || !isKey(from.win)) return null;
  const flags = record(from.turnFlags);
  return {
    label: text(from.label, MAX.label),
    win: from.win,
    lose: sceneOr(from.lose),
    flee: sceneOr(from.flee),
    xp: amount(from.xp),
    effects: readEffects(from.effects, LIMITS.own, () => {}),
    monsters,
    order,
    turn,
    round: whole(from.round, 1, LARGE, 1),
    turnFlags: { action: flags.action === true, bonus: flags.bonus === true, sneak: flags.sneak === true },
    dodging: from.dodging === true,
    raging: whole(from.raging, 0, 10, 0),
    over: oneOf(ENDS, from.over) ?? null,
    feed: listOf(from.feed, 300).map((entry) => readFeed(record(entry))),
  };
}

function readFoe(from: Loose): FightMonster {
  const p = readProfile(record(from.p));
  const hp = whole(from.hp, 0, LARGE, p.hp);
  const indexes = (value: unknown) => entries(value).filter(([index]) => /^\d{1,3}$/.test(index));
  return present<FightMonster>({
    label: text(from.label, MAX.name + 4),
    p,
    hp,
    maxHp: whole(from.maxHp, 1, LARGE, p.hp),
    dead: from.dead === true || hp === 0,
    used: Object.fromEntries(indexes(from.used).map(([index, n]) => [index, amount(n)])),
    spent: Object.fromEntries(indexes(from.spent).flatMap(([index, is]) => (is === true ? [[index, true]] : []))),
    marked: from.marked === true,
    saveDone: flag(from.saveDone),
  });
}

function readProfile(from: Loose): MonsterProfile {
  const saves = record(from.saves);
  const attacks = listOf(from.attacks, 100).map((attack) => readAttack(record(attack)));
  return {
    name: text(from.name, MAX.name),
    ac: amount(from.ac),
    hp: whole(from.hp, 1, LARGE, 1),
    dex: amount(from.dex),
    init: amount(from.init),
    saves: Object.fromEntries(ABILS.map((key) => [key, amount(saves[key])])) as MonsterProfile["saves"],
    resist: textsOf(from.resist, 40),
    immune: textsOf(from.immune, 40),
    vuln: textsOf(from.vuln, 40),
    nonmagic: oneOf(["resist", "immune", "vuln"] as const, from.nonmagic) ?? null,
    attacks,
    plan: numbersOf(from.plan, 20).filter((index) => attacks[index]?.kind === "attack"),
    cr: number(from.cr, 0, 30, 0),
    xp: amount(from.xp),
  };
}

function readAttack(from: Loose): MonsterAttack {
  const save = oneOf(ABILS, from.save) ?? null;
  const dc = maybe(from.dc);
  const isSave = from.kind === "save" && save !== null && dc !== null;
  return {
    name: text(from.name, MAX.name),
    kind: isSave ? "save" : "attack",
    hit: isSave ? null : amount(from.hit),
    dc: isSave ? dc : null,
    save: isSave ? save : null,
    dmg: listOf(from.dmg, 20).flatMap((part) => {
      const { dice, type } = record(part);
      return isDice(dice) ? [{ dice, type: text(type, 40) }] : [];
    }),
    half: from.half === true,
    ranged: from.ranged === true,
    recharge: maybe(from.recharge),
    perDay: maybe(from.perDay),
  };
}

/** A line of the report. */
function readFeed(from: Loose): FeedEntry {
  const who = text(from.who, MAX.name + 4);
  const words = text(from.text, 2000);
  if (from.t !== "roll") {
    const roll = isRecord(from.roll) ? { mod: 0, ...readRoll(from.roll) } : undefined;
    return present<FeedEntry>({ t: "say", who, text: words, roll, hurt: whole(from.hurt, 0, LARGE, undefined) });
  }
  const { dc: _, ...roll } = readRoll(from);
  const vs = text(from.vs, 40) || undefined;
  return present<FeedEntry>({ t: "roll", who, what: text(from.what, 300), ...roll, vs, text: words || undefined });
}
