// Advantage and disadvantage, from what the board knows of the creatures, with the reasons in words.

import type { Edition, MonsterRow } from "../catalogue/rows";
import { CONDS } from "../core/board/limits";
import type { ConditionEntry, ConditionId, Mini } from "../core/board/types";
import { asText } from "../core/read";
import { conditionsOf, hasMark, INCAP, markedBy } from "./held";
import type { AdvantageClause, Option } from "./options";
import type { RangeBand } from "./range";

/** How a d20 is rolled; "" for a single die. */
export type RollMode = "adv" | "dis" | "";

/** The mode of a roll and why. One reason each way makes a plain roll, however many there are. */
export interface ModeResult {
  mode: RollMode; // what applies in the end
  adv: string[]; // reasons for advantage, each once
  dis: string[]; // reasons for disadvantage, each once
}

/** The mode of a saving throw and why. */
export interface SaveModeResult extends ModeResult {
  autoFail: ConditionId | ""; // the condition that makes the save fail; it leaves the mode alone
}

/** An attack about to be rolled. Whatever is left out gives no reason either way. */
export interface AttackSituation {
  attacker?: Mini | null; // the attacker's token
  target?: Mini | null; // the target's
  opt?: Partial<Pick<Option, "advIf" | "range" | "ability" | "melee" | "innate" | "advOn">> | null; // the attack
  band?: RangeBand; // where the target stands to its range
  ft?: number | null; // distance in feet; null when not known
  attackerSees?: boolean; // the attacker sees the invisible
  targetSees?: boolean; // the target does
  traits?: readonly string[]; // the attacker's traits that give it advantage here
  enemyNear?: boolean; // an enemy that can act stands within 5 feet of the attacker: ask `enemyNear` of sneak
  edition?: Edition | null; // the attacker's own printing; 2024 when absent
}

const AGAINST_TARGET = ["blinded", "paralyzed", "petrified", "restrained", "stunned", "unconscious"] as const;
const AGAINST_ATTACKER = ["blinded", "frightened", "poisoned", "prone", "restrained"] as const;
const FAILS_BODILY_SAVES = ["paralyzed", "petrified", "stunned", "unconscious"] as const;

/** The mode that reasons come to. */
function settle(adv: string[], dis: string[]): ModeResult {
  const mode = adv.length && !dis.length ? "adv" : dis.length && !adv.length ? "dis" : "";
  return { mode, adv: [...new Set(adv)], dis: [...new Set(dis)] };
}

/** The reasons whose condition holds, in the order given. */
const holding = (reasons: readonly (readonly [unknown, string])[]) =>
  reasons.filter(([holds]) => holds).map(([, why]) => why);

/** The mode of an attack roll. */
export function attackMode(x: AttackSituation): ModeResult {
  const { attacker, target } = x;
  const ft = x.ft ?? null;
  const lit = hasMark(target, "Faerie Fire");
  const unseen = (m: typeof target, seen: boolean | undefined) =>
    !hasMark(m, "Faerie Fire") && (m?.hidden === true || (hasCond(m, "invisible") && !seen));
  const prone = hasCond(target, "prone") && ft !== null;
  const holder =
    x.edition === "classic" ? undefined : conditionsOf(attacker).find((entry) => entry.id === "grappled")?.by;
  return settle(
    holding([
      [unseen(attacker, x.targetSees), "unseen attacker"],
      ...AGAINST_TARGET.map((id) => [hasCond(target, id), `target ${id}`] as const),
      [prone && ft! <= 5, "target prone within 5 ft"],
      [lit && !hasCond(attacker, "blinded"), "Faerie Fire"],
      [clauseHolds(x.opt?.advIf, attacker, target), `target ${x.opt?.advIf?.cond}`],
      [
        hasMark(attacker, "Reckless") && x.opt?.ability === "str" && !(x.edition === "classic" && isRanged(x)),
        "reckless attack",
      ],
      [hasMark(target, "Reckless"), "target reckless"],
      [hasMark(attacker, "Steady Aim"), "steady aim"],
      [hasMark(target, "Vex") && markedBy(target, "Vex", attacker), "Vex"],
      [x.opt?.advOn && markedBy(target, x.opt.advOn, attacker), x.opt?.advOn ?? ""],
      [hasMark(attacker, "Innate Sorcery") && x.opt?.innate, "Innate Sorcery"],
      ...(x.traits ?? []).map((trait) => [true, trait] as const),
    ]),
    holding([
      [x.band === "long", "long range"],
      ...AGAINST_ATTACKER.map((id) => [hasCond(attacker, id), `attacker ${id}`] as const),
      [holder && holder !== target?.id, "attacker grappled"],
      [isTired(attacker, x.edition, 3), "attacker exhausted"],
      [x.enemyNear && isRanged(x), "enemy within 5 ft"],
      [unseen(target, x.attackerSees), "target unseen"],
      [prone && ft! > 5, "target prone beyond 5 ft"],
      [dodges(target), "target Dodging"],
      [hasMark(attacker, "Sap"), "Sap"],
    ]),
  );
}

/** The 2014 rules: exhaustion brings disadvantage from some level on. In 2024 it lowers the roll instead. */
const isTired = (m: Mini | null | undefined, edition: Edition | null | undefined, from: number) =>
  edition === "classic" && (m?.exh ?? 0) >= from;

/** Whether the target is shot at and not struck. */
function isRanged({ opt, ft }: AttackSituation): boolean {
  const { reach, normal } = opt?.range ?? {};
  return Boolean(normal) && !opt?.melee && !(reach && (ft ?? 0) <= reach);
}

/** Whether the attack's own clause holds. A condition whose cause nobody noted counts for any attacker. */
function clauseHolds(
  clause: AdvantageClause | null | undefined,
  attacker: Mini | null | undefined,
  target: Mini | null | undefined,
) {
  return (
    clause &&
    conditionsOf(target).some((c) => c.id === clause.cond && (!clause.byActor || !c.by || c.by === attacker?.id))
  );
}

const dodges = (m: Mini | null | undefined) => hasMark(m, "Dodge") && !INCAP.some((id) => hasCond(m, id));

/** The mode of a saving throw. Of the ability's name the first three letters count, in any case. */
export function saveMode(x: { saver?: Mini | null; ability: string; edition?: Edition | null }): SaveModeResult {
  const ability = asText(x.ability).slice(0, 3).toLowerCase();
  const dex = ability === "dex";
  const bodily = dex || ability === "str";
  return {
    ...settle(
      holding([
        [dex && dodges(x.saver), "Dodging"],
        [ability === "str" && hasMark(x.saver, "Rage"), "raging"],
      ]),
      holding([
        [dex && hasCond(x.saver, "restrained"), "restrained"],
        [isTired(x.saver, x.edition, 3), "exhausted"],
      ]),
    ),
    autoFail: (bodily && FAILS_BODILY_SAVES.find((id) => hasCond(x.saver, id))) || "",
  };
}

/** The mode of an ability check or of initiative. */
export function checkMode(x: { actor?: Mini | null; edition?: Edition | null }): ModeResult {
  return settle(
    [],
    holding([
      ...(["poisoned", "frightened"] as const).map((id) => [hasCond(x.actor, id), id] as const),
      [isTired(x.actor, x.edition, 1), "exhausted"],
    ]),
  );
}

/** The reasons as lines for the user, with a last one when they cancel each other. */
export function modeWhy(res: ModeResult): string[] {
  return [
    ...res.adv.map((why) => `advantage: ${why}`),
    ...res.dis.map((why) => `disadvantage: ${why}`),
    ...(res.adv.length && res.dis.length ? ["they cancel"] : []),
  ];
}

/** The condition that makes any hit at that distance critical, or "". */
export function autoCrit(
  target: Mini | null | undefined,
  ft: number | null | undefined,
): "unconscious" | "paralyzed" | "" {
  if (typeof ft !== "number" || !(ft <= 5)) return "";
  return (["unconscious", "paralyzed"] as const).find((id) => hasCond(target, id)) ?? "";
}

/** The advantage that an attack's text gives itself, or null. */
export function parseAdvIf(text: string | null | undefined): AdvantageClause | null {
  const found = /\([^()]*\bwith advantage if the target is (\w+)( by [^)]+)?\)/i.exec(
    asText(text).replace(/\s+/g, " "),
  );
  const cond = CONDS.find((id) => id === found?.[1]?.toLowerCase());
  return cond ? { cond, byActor: found?.[2] !== undefined } : null;
}

/** Whether a token has a condition. */
export function hasCond(m: Pick<Mini, "conds"> | null | undefined, id: ConditionId): boolean {
  return conditionsOf(m).some((entry) => entry.id === id);
}

/** Whether a condition is the invisibility of the Hide action. */
export function isHideCond(entry: ConditionEntry | null | undefined): boolean {
  return entry?.id === "invisible" && /^Hidden\b/.test(entry.note ?? "");
}

/** Whether a creature cannot be seen for hiding, or because the DM hides its token. */
export function unseenActor(m: Mini | null | undefined): boolean {
  return m?.hidden === true || conditionsOf(m).some(isHideCond);
}

/** Whether a stat block's senses find the invisible. */
export function seesInvisible(monster: Pick<MonsterRow, "senses"> | null | undefined): boolean {
  return /\b(truesight|blindsight)\b/i.test(monster?.senses ?? "");
}
