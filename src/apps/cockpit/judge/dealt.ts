// What damage, healing and temporary hit points do. A creature's stand on the board; a character has them from its player, who
// takes a note.

import { INCAP } from "../../../combat/held";
import type { Option } from "../../../combat/options";
import { concDC, type DamageOutcome, damage, diceCount } from "../../../combat/resolve";
import { publicName } from "../../../core/board/publicnames";
import type { Mini } from "../../../core/board/types";
import type { DiceTotal, HitNoteKind } from "../../../core/bus/types";
import { newId } from "../../../core/chance";
import type { DamageDice } from "../../../core/dice/upcast";
import { type PromptWords, tell } from "../ask";
import type { Draft } from "../draft";
import { dropConcentration } from "../lasting";
import { charIdOf } from "../people";
import type { Act } from "../types";
import { type Harm, holdsOut } from "./holdsout";

/**
 * What each group of a roll came to. Where the dice do not add up to the total, that counts, for the first group. `more` dice
 * follow the first group's in a critical hit.
 */
export function amountsOf<Group extends DamageDice>(groups: readonly Group[], roll: DiceTotal, more = 0): Group[] {
  const needed = diceCount(groups);
  const all = needed.reduce((sum, n) => sum + n, 0);
  const isCrit = all > 0 && roll.faces.length === 2 * all + more;
  const isWhole = isCrit || roll.faces.length === all;
  let used = 0;
  const sums = groups.map((group, i) => {
    if (!isWhole) return 0;
    const n = (isCrit ? 2 : 1) * needed[i]!;
    const besides = isCrit && i === 0 ? more : 0;
    const faces = roll.faces.slice(used, used + n + besides);
    used += n + besides;
    return damage([group], [faces.slice(0, n)]).total + faces.slice(n).reduce((sum, face) => sum + face, 0);
  });
  const adds = sums.reduce((sum, n) => sum + n, 0) === roll.total;
  const amount = (i: number) => (adds ? sums[i] : i === 0 ? Math.max(0, roll.total) : 0);
  const amounts = groups.map((group, i) => ({ ...group, dice: `${amount(i)}` }));
  return adds ? amounts : amounts.slice(0, 1);
}

/** Half of all parts together, rounded down once, and shared among them. */
export function halved<Part extends DamageDice>(parts: readonly Part[]): Part[] {
  let [whole, given] = [0, 0];
  return parts.map((part) => {
    whole += Number(part.dice);
    const own = Math.floor(whole / 2) - given;
    given += own;
    return { ...part, dice: `${own}` };
  });
}

/** What two parts of one hit come to. */
export function together(a: DamageOutcome, b: DamageOutcome): DamageOutcome {
  const types = new Set([...Object.keys(a.byType), ...Object.keys(b.byType)]);
  return {
    total: a.total + b.total,
    byType: Object.fromEntries([...types].map((type) => [type, (a.byType[type] ?? 0) + (b.byType[type] ?? 0)])),
    lines: [...a.lines, ...b.lines],
    dice: [...a.dice, ...b.dice],
  };
}

/** Takes hit points from a creature, temporary ones first. At 0 it is out of the fight, unless a trait of its own helps. */
export function hurt(draft: Draft, id: string, n: number, now: number, harm: Harm = {}): void {
  const mini = draft.mini(id);
  if (!mini || n <= 0) return;
  const temp = mini.temp ?? 0;
  if (temp) draft.set(id, { temp: Math.max(0, temp - n) });
  if (mini.hp === undefined) return;
  const left = Math.max(0, mini.hp - Math.max(0, n - temp));
  const hp = left === 0 && mini.hp > 0 && holdsOut(draft, draft.mini(id)!, n, harm, now) ? 1 : left;
  draft.set(id, { hp });
  if (hp === 0) fall(draft, id);
  else if (mini.conc) draft.keep(concentrationAct(mini, n, now));
}

/** Puts a creature out of the fight. */
export function fall(draft: Draft, id: string): void {
  draft.set(id, { hp: 0, defeated: true });
  dropConcentration(draft, id);
}

/** The id of the save that keeps concentration. */
export const KEEPS_CONCENTRATION = "std:concentration";

/** The save by which a hurt creature keeps its concentration: an act of its own, which waits for its dice. */
function concentrationAct(mini: Mini, n: number, now: number): Act {
  const opt: Option = {
    id: KEEPS_CONCENTRATION,
    name: `keep ${mini.concOn || "concentration"}`,
    slot: "free",
    kind: "save",
    range: null,
    dmg: [],
    text: "",
    ability: "con",
    dc: concDC(n),
  };
  const own = { by: mini.id, charId: null, opt, cost: {}, area: null };
  return { id: `conc:${newId()}`, at: now, ...own, state: "begun", targets: [{ id: mini.id }] };
}

/** Gives a creature hit points back, up to its maximum. Whoever was down stands again. */
export function heal(draft: Draft, id: string, n: number): void {
  const mini = draft.mini(id);
  if (mini?.hp === undefined || n <= 0) return;
  const hp = Math.min(mini.maxHp ?? 999, mini.hp + n);
  draft.set(id, { hp, ...(mini.hp === 0 && { defeated: false, ko: false }) });
}

/** Gives temporary hit points. They do not add up. */
export function shield(draft: Draft, id: string, n: number): void {
  const temp = Math.max(draft.mini(id)?.temp ?? 0, n);
  if (temp) draft.set(id, { temp });
}

/** Concentration ends with the power to act. */
export function endIfHelpless(draft: Draft, id: string): void {
  const mini = draft.mini(id);
  if (mini?.conc && mini.conds?.some((entry) => INCAP.includes(entry.id))) dropConcentration(draft, id);
}

const ON_BOARD: Readonly<Partial<Record<HitNoteKind, typeof hurt>>> = { hit: hurt, save: hurt, heal, temp: shield };

/**
 * What comes to a token, wherever its hit points are. `from` is the token id of who did it. Of a hidden creature no player
 * learns who it is, nor with what it struck.
 */
export function bring(
  draft: Draft,
  id: string,
  words: Omit<PromptWords<"hit:note">, "charId" | "from"> & { from?: string },
  now: number,
  types: readonly string[] = words.type ? [words.type] : [], // of the damage, where it has several
): void {
  const charId = charIdOf(draft.mini(id));
  if (charId === null) {
    ON_BOARD[words.kind]?.(draft, id, words.n, now, { crit: words.crit, types });
    return;
  }
  const { from, src, ...rest } = words;
  const by = draft.mini(from);
  const known = by?.hidden ? {} : { ...(src && { src }), ...(by && by.id !== id && { from: publicName(by) }) };
  draft.ask(tell({ ...rest, ...known, charId, n: Math.min(999, Math.max(0, words.n)) }, now));
}
