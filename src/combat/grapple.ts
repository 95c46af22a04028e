// Grapples, for the DM's window: who holds whom, how hard it is to escape, and when a hold has ended.

import type { MonsterRow } from "../catalogue/rows";
import type { ConditionEntry, ConditionId, Mini } from "../core/board/types";
import type { Sheet } from "../rules/types";
import { conditionsOf, INCAP } from "./held";
import { listOf, modOf } from "./options";
import { distFt } from "./range";

/** A grapple that has ended. The caller takes the condition off. */
export interface Release {
  id: string; // the token that was held
  by: string; // who held it
  why: string; // in words for the DM
}

/** Proficiency bonus at a challenge rating. */
export function pbForCr(cr: number | null | undefined): number {
  const rating = Number(cr) || 0;
  return 2 + [5, 9, 13, 17, 21, 25, 29].filter((from) => rating >= from).length;
}

const held = (dc: number) => Math.min(30, Math.max(1, dc));
const whole = (n: unknown) => Math.trunc(Number(n)) || 0;

/** DC to escape a grappler, 1 to 30. */
export function escapeDC(strMod: number, pb: number): number {
  return held(8 + whole(strMod) + whole(pb));
}

/** DC to escape a monster, or else a character; 0 when neither tells. */
export function escapeDCFor(
  monster: Pick<MonsterRow, "str" | "cr"> | null | undefined,
  s?: Pick<Sheet, "mods" | "prof"> | null,
): number {
  if (typeof monster?.str === "number") return escapeDC(modOf(monster.str), pbForCr(monster.cr));
  return s?.mods && typeof s.prof === "number" ? escapeDC(s.mods.str, s.prof) : 0;
}

/** The escape DC that an action's text prints, or 0. */
export function escFromText(text: string | null | undefined): number {
  const dc = /\bescape DC (\d{1,2})\b/i.exec(text ?? "")?.[1];
  return dc ? held(Number(dc)) : 0;
}

/** A copy of a condition; a Grappled one takes the grappler's token id and the escape DC where it has none. */
export function withGrappler(
  entry: ConditionEntry | ConditionId,
  by?: string | null,
  esc?: number | null,
): ConditionEntry {
  const copy = (typeof entry === "string" ? { id: entry } : { ...entry }) as ConditionEntry;
  if (copy.id !== "grappled") return copy;
  if (!copy.by && by) copy.by = by.slice(0, 80);
  if (!copy.esc && esc) copy.esc = esc;
  return copy;
}

/** The token id of whoever holds this creature, or "". */
export function grappledBy(m: Pick<Mini, "conds"> | null | undefined): string {
  const by = conditionsOf(m).find((entry) => entry.id === "grappled")?.by;
  return typeof by === "string" ? by : "";
}

/** Every grapple that has ended. `reachOf` gives a grappler's reach in feet, 5 when left out. */
export function releases(minis: readonly Mini[], reachOf?: (m: Mini) => number): Release[] {
  return listOf(minis).flatMap((m) => {
    const by = grappledBy(m);
    const why =
      by &&
      whyReleased(
        m,
        minis.find((other) => other?.id === by),
        reachOf,
      );
    return why ? [{ id: m.id, by, why }] : [];
  });
}

function whyReleased(m: Mini, grappler: Mini | undefined, reachOf?: (m: Mini) => number): string {
  if (!grappler) return "its grappler is gone";
  const { name, hp, defeated } = grappler;
  if (defeated || (typeof hp === "number" && hp <= 0)) return `${name} is down`;
  if (conditionsOf(grappler).some(({ id }) => INCAP.includes(id))) return `${name} is incapacitated`;
  const reach = Math.max(5, reachOf?.(grappler) || 5);
  const ft = distFt(grappler, m);
  return ft > reach ? `${name} is ${ft} ft away (reach ${reach} ft)` : "";
}

/** A monster's better check to escape. */
export function escapeBonus(monster: Pick<MonsterRow, "str" | "dex" | "skills"> | null | undefined): {
  skill: "athletics" | "acrobatics";
  bonus: number;
} {
  const skills = monster?.skills ?? "";
  const trained = (pattern: RegExp) => pattern.exec(skills)?.[1]?.replace("−", "-");
  const athletics = Number(trained(/\bathletics *([-+−]\d+)/i) ?? modOf(monster?.str));
  const acrobatics = Number(trained(/\bacrobatics *([-+−]\d+)/i) ?? modOf(monster?.dex));
  return acrobatics > athletics ? { skill: "acrobatics", bonus: acrobatics } : { skill: "athletics", bonus: athletics };
}

/** Feet of movement that a monster spends for each foot it drags someone. */
export function dragMult(monster: Pick<MonsterRow, "traits" | "traits_list"> | null | undefined): 1 | 2 {
  const listed = listOf(monster?.traits_list).some((trait) => /^abduct\b/i.test(trait?.name ?? ""));
  return listed || /\bAbduct\./.test(monster?.traits ?? "") ? 1 : 2;
}
