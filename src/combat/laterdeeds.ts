// Spells that act again while they last, without another slot: on each turn, on the next target, or only once they have been
// prepared. The later deed is an option of its own, which counts while the spell lies as a mark on its caster, with the level of
// the slot that was paid: "Spiritual Weapon (3)".

import type { Edition, SpellRow } from "../catalogue/rows";
import type { Mini, Turn } from "../core/board/types";
import { buffFor } from "./buffs";
import { markOf } from "./buffs/marks";
import { hasMark } from "./held";
import { isParty } from "./move";
import { keyOf, type Option, type OptionSlot, plainName } from "./options";
import { upcastOption } from "./upcast";

/** What a spell does later. */
interface LaterDeed {
  word: string; // what tells it from the spell itself
  slot: OptionSlot; // what it takes
  prepares?: true; // casting it does nothing but this
  now?: true; // it may follow in the turn of the spell itself
  ed?: Edition; // only in that printing
  more?: Partial<Option>; // what is different
}

const strikes: LaterDeed = { word: "strike again", slot: "bonus" };

/** By the spell's key. */
const LATER = new Map<string, LaterDeed>([
  ["spiritual-weapon", strikes],
  ["arcane-sword", strikes],
  ["arcane-hand", strikes],
  ["conjure-fey", { ...strikes, ed: "one" }],
  ["heat-metal", { word: "burn again", slot: "bonus" }],
  ["call-lightning", { word: "another bolt", slot: "action" }],
  ["sunbeam", { word: "another beam", slot: "action" }],
  ["vampiric-touch", { word: "touch again", slot: "action" }],
  ["eyebite", { word: "look again", slot: "action" }],
  // It rolls into somebody, and so strikes one creature.
  [
    "flaming-sphere",
    {
      word: "roll it",
      slot: "bonus",
      now: true,
      more: { area: undefined, targets: 1, range: { normal: 90, long: 90 } },
    },
  ],
  ["flame-blade", { word: "attack", slot: "action", prepares: true, now: true }],
  ["produce-flame", { word: "throw", slot: "action", prepares: true, now: true, ed: "one" }],
]);

/** Curses that pass on to the next creature once the first is down, by the spell's key. */
const PASSES_ON = new Set(["hex", "hunters-mark"]);

/** A spell's option as it is cast, and what it does later: for each level of a slot that may have been paid. */
export function withLaterDeeds(opt: Option, spell: SpellRow | null, levels: readonly number[]): Option[] {
  const key = keyOf(spell?.name);
  if (PASSES_ON.has(key)) return [opt, nextTarget(opt)];
  if (key === "shillelagh") return [{ ...opt, begins: opt.name, range: { self: true } }];
  if (key === "dragons-breath") return [breathLent(opt)];
  const later = LATER.get(key);
  if (!spell || !later || (later.ed && later.ed !== (spell.edition ?? "classic"))) return [opt];
  const own = spell.level ?? 0;
  const { cost: _, concentration, ...again } = opt;
  const deeds = [...new Set([own, ...levels.filter((level) => own > 0 && level > own)])].map((level): Option => {
    const raised = level > own ? upcastOption(again, level, spell) : structuredClone(again);
    return {
      ...raised,
      id: `${opt.id}:${level || "later"}`,
      name: `${plainName(opt.name)} (${later.word})`,
      slot: later.slot,
      after: markOf(spell.name, level),
      ...(!later.now && { onLaterTurns: true as const }),
      ...(concentration && { upkeep: plainName(opt.name) }),
      ...later.more,
    };
  });
  const begins = markOf(spell.name, own);
  return [later.prepares ? { ...prepared(opt), begins } : { ...opt, begins }, ...deeds];
}

// ---------------------------------------------------------------- what a spell lets somebody else do

const BREATH = /^Dragon Breath (\d+d6) DC (\d+)$/;

/** Whoever is touched has the breath: its mark says how strong it is. */
function breathLent({ dmg, dc, ...opt }: Option): Option {
  const mark = `Dragon Breath ${dmg[0]?.dice} DC ${dc}`;
  return { ...prepared(opt), mark, targets: 1, range: { reach: 5 } };
}

/**
 * What a creature can do now, by its own options and the marks on its token: these strengthen some, and lend it what is on no
 * sheet or stat block.
 */
export function optionsWith(
  own: readonly Option[],
  mini: Pick<Mini, "marks"> | null | undefined,
  turn?: Turn | null,
): Option[] {
  const isInnate = hasMark(mini, "Innate Sorcery");
  const points = turn?.flags.twinned ? own.find(({ twinFor }) => twinFor)?.twinFor : undefined;
  const now = own.map((opt) => {
    const raised = isInnate && opt.innate && opt.dc ? { ...opt, dc: opt.dc + 1 } : opt;
    return points && canBeTwinned(opt) ? { ...raised, targets: 2, also: { ...points, n: levelOf(opt) || 1 } } : raised;
  });
  return [...now, ...lentBy(mini?.marks ?? [])];
}

const levelOf = ({ cost }: Option) => (cost && "slot" in cost ? cost.level : 0);

/** Whether a spell takes one creature, and not its caster alone. */
const canBeTwinned = ({ id, cost, area, range, targets, after, kind }: Option): boolean =>
  id.startsWith("s:") &&
  (!cost || "slot" in cost) &&
  !(area || range?.self || after) &&
  (targets === 1 || (targets === undefined && kind !== "effect"));

function lentBy(marks: readonly string[]): Option[] {
  return marks.flatMap((mark): Option[] => {
    const [, dice, dc] = BREATH.exec(mark) ?? [];
    if (!dice) return [];
    const area = { shape: "cone" as const, ft: 15 };
    const types = ["acid", "cold", "fire", "lightning", "poison"];
    const save = { ability: "dex" as const, dc: Number(dc), halfOnSave: true };
    const breath = { range: { self: true as const, area }, area, dmg: [{ dice, type: types[0]! }], types, ...save };
    return [
      { id: "s:dragons-breath:lent", name: "Dragon Breath", slot: "action", kind: "save", text: mark, ...breath },
    ];
  });
}

/** What is left of a spell that does nothing yet. */
function prepared({ hit, dc, ability, halfOnSave, targets, area, types, ...opt }: Omit<Option, "dmg">): Option {
  return { ...opt, kind: "effect", dmg: [], range: { self: true } };
}

/** The curse laid on somebody else. */
function nextTarget({ cost: _, concentration: __, ...opt }: Option): Option {
  return {
    ...opt,
    id: `${opt.id}:next`,
    name: `${plainName(opt.name)} (next target)`,
    slot: "bonus",
    passesOn: plainName(opt.name),
  };
}

/**
 * The marks of a creature's concentration that lie on somebody who still fights. Players do not learn who laid a mark: there
 * another one's counts as its own, unless somebody else of the party concentrates, too.
 */
export function cursingOf(concOn: string | undefined, by: string | null | undefined, minis: readonly Mini[]): string[] {
  const mark = concOn ? buffFor(concOn)?.mark : "";
  if (!mark) return [];
  const isOthers = minis.some((mini) => mini.id !== by && mini.conc && isParty(mini));
  const isOwn = ({ markBy }: Mini) => {
    const setter = Object.entries(markBy ?? {}).find(([one]) => one.toLowerCase() === mark.toLowerCase())?.[1];
    return setter ? setter === by : !isOthers;
  };
  return minis.some((mini) => !mini.defeated && hasMark(mini, mark) && isOwn(mini)) ? [mark] : [];
}
