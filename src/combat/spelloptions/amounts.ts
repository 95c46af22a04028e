// Hit points that a spell gives or counts otherwise than by its damage and healing dice: a plain number, a sum to share out,
// temporary ones, or as many as it overcomes.

import type { SpellRow } from "../../catalogue/rows";
import { upcastOther } from "../../core/dice/upcast";
import { effectOf, parseEffect, roundsOf } from "../effects";
import { flatValue, type Option } from "../options";
import { oneLine } from "../text";

const REGAINS = /\bregains (\d+) hit points\b|\beach gains (\d+) hit points right away\b/i;
const REGAINS_ALL = /\bregains all its hit points\b/i;
const SHARED = /\brestore up to (\d+) hit points, divided as you like\b/i;
const TEMPORARY = /^you gain (\d+d\d+(?: ?\+ ?\d+)?) temporary hit points\b/i;
const OVERCOMES = /^roll (\d+d\d+): that is how many hit points['’] worth of creatures\b/i;
const MORE = /\b(?:increases by|gains?) (\d+)\b(?! ?d)[^.]* for each (?:spell )?slot level above\b/i;

/** As many as one request takes. */
export const CREATURES_MAX = 24;

/** Reads them from the spell's text, in place. */
export function addAmounts(opt: Option, spell: SpellRow): void {
  if (opt.kind !== "effect") return;
  const text = oneLine(spell.description);
  const [, heal, gain] = REGAINS.exec(text) ?? [];
  const pool = SHARED.exec(text)?.[1];
  const temporary = TEMPORARY.exec(text)?.[1];
  const sum = OVERCOMES.exec(text)?.[1];
  if (heal || gain) {
    Object.assign(opt, { kind: "heal", dmg: [{ dice: heal ?? gain!, type: "healing" }] } satisfies Partial<Option>);
    opt.targets ??= 1;
  } else if (REGAINS_ALL.test(text)) Object.assign(opt, { kind: "heal", healsAll: true, targets: 1 });
  else if (pool) Object.assign(opt, { kind: "heal", pool: Number(pool), targets: CREATURES_MAX });
  else if (temporary) opt.tempHp = temporary.replace(/ /g, "");
  else if (sum) {
    opt.overcomes = { dice: sum, ...(/\bcan['’]t be charmed\b/i.test(text) && { charms: true }) };
    opt.onFail = effectOf({ ...parseEffect(text), rounds: roundsOf(spell.duration) });
  }
}

/** The temporary hit points that a spell gives whoever casts it, with a slot of that level; "" for none. */
export function temporaryHp(spell: SpellRow, level: number): string {
  const dice = TEMPORARY.exec(oneLine(spell.description))?.[1]?.replace(/ /g, "") ?? "";
  return dice && plus(dice, moreAt(spell, level));
}

const moreAt = (spell: SpellRow | null | undefined, level: number): number =>
  Number(MORE.exec(oneLine(spell?.description))?.[1] ?? 0) * Math.max(0, level - (spell?.level ?? level));

/** What a higher slot makes of them. */
export function raisedAmounts(opt: Option, level: number, spell: SpellRow | null | undefined): Partial<Option> {
  const { tempHp, overcomes, dmg, kind } = opt;
  if (overcomes)
    return { overcomes: { ...overcomes, dice: upcastOther(spell, level, overcomes.dice) ?? overcomes.dice } };
  const more = moreAt(spell, level);
  if (more <= 0) return {};
  if (tempHp) return { tempHp: plus(tempHp, more) };
  if (kind !== "heal" || dmg.length !== 1 || flatValue(dmg[0]!.dice) === null) return {};
  return { dmg: [{ ...dmg[0]!, dice: plus(dmg[0]!.dice, more) }] };
}

/** Dice with so many more in their flat part. */
export function plus(dice: string, n: number): string {
  const flat = flatValue(dice);
  if (flat !== null) return `${flat + n}`;
  const [, before, own] = /^(.*d\d+)([-+]\d+)$/i.exec(dice) ?? [];
  const sum = Number(own ?? 0) + n;
  return `${before ?? dice}${sum < 0 ? sum : sum ? `+${sum}` : ""}`;
}
