// Whether the ability scores follow the way they were set, and whether every increase is placed.
import { ABILS } from "../../../catalogue/data";
import { counted } from "../../../core/words";
import { PB_COST, STD_ARRAY, untouched } from "../../abilities";
import { own } from "../../tables";
import { eachAbility } from "../scores";
import type { Check } from "./check";

/** The base scores, by the way they were set. Those set by hand are always right. */
export const scores: Check = (ch, _, add) => {
  const byAbility = eachAbility((ability) => ch.base?.[ability] ?? null);
  const base = ABILS.map((ability) => byAbility[ability]);
  const say = (msg: string, fix: string) => add("abilities", msg, fix);
  const mode = ch.scoreMode || "array";
  if (mode === "array") standardArray(untouched(byAbility) ? [] : base.filter((score) => score !== null), say);
  else if (mode === "pointbuy") pointBuy(base, say);
  else if (mode === "roll") rolled(base, Array.isArray(ch.rolledScores) ? ch.rolledScores : [], say);
};

type Say = (msg: string, fix: string) => void;

function standardArray(assigned: readonly number[], say: Say): void {
  if (assigned.length < 6)
    say(
      `${6 - assigned.length} ability score(s) still unassigned.`,
      "Assign every value of the standard array 15/14/13/12/10/8.",
    );
  if (new Set(assigned).size < assigned.length) say("The standard array uses each value once.", "Clear the duplicate.");
  if (assigned.some((score) => !STD_ARRAY.includes(score)))
    say("A score is not a standard array value.", "Use 15/14/13/12/10/8, or switch to Manual.");
}

function pointBuy(base: readonly (number | null)[], say: Say): void {
  const costs = base.map((score) => own(PB_COST as Record<string, number>, String(score)));
  const spent = costs.reduce<number>((sum, cost) => sum + (cost ?? 0), 0);
  const left = 27 - spent;
  if (costs.includes(undefined)) say("Point buy runs 8–15.", "Bring every score inside 8–15.");
  else if (left < 0) say(`Point buy is over budget (${spent} of 27).`, "Lower a score.");
  else if (left > 0)
    say(`${counted(left, "point-buy point")} unspent.`, "Spend them, or switch to Manual if your DM set the scores.");
}

function rolled(base: readonly (number | null)[], values: readonly number[], say: Say): void {
  if (values.length !== 6) {
    say("The six scores are not rolled yet.", "Tap Roll 4d6 drop lowest.");
    return;
  }
  const free = [...values];
  let unplaced = 0;
  let wrong = false;
  for (const score of base) {
    const at = score === null ? -1 : free.indexOf(score);
    if (score === null) unplaced++;
    else if (at < 0) wrong = true;
    else free.splice(at, 1);
  }
  if (unplaced) say(`${unplaced} rolled score(s) still to place.`, "Give each ability one of the rolled values.");
  if (wrong) say("A score is not one of the values rolled, or a value is used twice.", "Place each rolled value once.");
}

/** Increases of origins and feats that the player has not placed. */
export const increases: Check = (_, s, add) => {
  for (const { name, missing } of s.abilityChoices ?? [])
    if (missing > 0)
      add("abilities", `${name}: ${missing} ability bonus pick(s) not assigned.`, "Assign them under Ability scores.");
};
