// A roll that the DM asks for: what it is called, and how the character's sheet says that it is rolled.
import { ABILS, SKILLS } from "../../../../catalogue/data";
import type { AbilityKey } from "../../../../catalogue/rows";
import type { CharacterRecord, WeaponRow } from "../../../../character/types";
import { unarmedWeapon } from "../../../../combat/attack";
import type { RollMode } from "../../../../combat/modes";
import { signed } from "../../../../combat/options";
import { isRequestId, ROLL_ASK_KINDS } from "../../../../core/bus/messages";
import type { RollAskKind } from "../../../../core/bus/types";
import { parseDice } from "../../../../core/dice/rolls";
import type { PairOptions } from "../../../../core/physdice";
import { computeAttack } from "../../../../rules/attack";
import type { Sheet } from "../../../../rules/types";

/** A request as the phone keeps it. Texts are "" where the message has none. */
export interface RollAsk {
  id: string; // of the request
  charId: string; // who rolls
  kind: RollAskKind; // what
  label: string; // in the DM's words; the kind when there are none
  expr: string; // dice that the DM's window worked out
  ability: string; // "str" to "cha", or a skill's id
  optId: string; // the attack's option
  dmgNote: string; // shown with the result, never applied
  src: string; // the option's name
  adv: RollMode; // as the DM wants it rolled
  crit: boolean; // critical damage
}

const text = (value: unknown, most: number) => (typeof value === "string" ? value.trim().slice(0, most) : "");

/** A clean request; null without an id, a character or a known kind. */
export function cleanAsk(msg: unknown): RollAsk | null {
  const r = (typeof msg === "object" && msg !== null ? msg : {}) as Record<string, unknown>;
  const kind = ROLL_ASK_KINDS.find((known) => known === r.kind);
  if (!kind || !isRequestId(r.id) || typeof r.charId !== "string" || !r.charId) return null;
  return {
    id: r.id,
    charId: r.charId,
    kind,
    label: text(r.label, 120) || kind,
    expr: text(r.expr, 64),
    ability: text(r.ability, 24).toLowerCase(),
    optId: text(r.optId, 64),
    dmgNote: text(r.dmgNote, 200),
    src: text(r.src, 60),
    adv: r.adv === "adv" || r.adv === "dis" ? r.adv : "",
    crit: r.crit === true,
  };
}

const abilityOf = (ability: string): AbilityKey | undefined => ABILS.find((known) => known === ability);

/** What the card is called. */
export function askTitle({ kind, ability, label }: RollAsk): string {
  const short = abilityOf(ability)?.toUpperCase();
  switch (kind) {
    case "save":
      return short ? `${short} saving throw` : "Saving throw";
    case "concentration":
      return "CON saving throw - concentration";
    case "death":
      return "Death saving throw";
    case "initiative":
      return "Roll initiative";
    case "check":
      return `${short ?? SKILLS.find(({ id }) => id === ability)?.name ?? "Ability"} check`;
    default:
      return label;
  }
}

/** The attack row that an option id names, the unarmed strike included; null for any other option. */
export function weaponOf(optId: string, ch: CharacterRecord): WeaponRow | null {
  const rows = ch.weapons ?? [];
  if (optId === "w:unarmed") return rows.find(({ unarmed }) => unarmed) ?? unarmedWeapon();
  const at = /^w:(\d{1,3})$/.exec(optId)?.[1];
  return at === undefined ? null : (rows[Number(at)] ?? null);
}

/** What to roll, from the character's sheet; null when that has nothing for it. */
export function askExpr(ask: RollAsk, s: Sheet, ch: CharacterRecord): { expr: string; opts: PairOptions } | null {
  const { kind, ability, optId, adv } = ask;
  const opts = { adv: adv === "adv", dis: adv === "dis" };
  const d20 = (bonus: unknown) =>
    typeof bonus === "number" && Number.isFinite(bonus) ? { expr: `1d20${signed(Math.round(bonus))}`, opts } : null;
  const known = abilityOf(ability);
  switch (kind) {
    case "save":
      return known ? d20(s.saves[known]) : null;
    case "concentration":
      return d20(s.saves.con);
    case "check":
      return d20(
        Object.hasOwn(s.skillMod, ability) ? s.skillMod[ability as keyof typeof s.skillMod] : known && s.mods[known],
      );
    case "initiative":
      return d20(Number.isFinite(s.init) ? s.init : 0);
    case "death":
      return d20(0);
  }
  const isAttack = kind === "attack";
  const weapon = weaponOf(optId, ch);
  const numbers = weapon && computeAttack(s, weapon);
  if (numbers && isAttack) return d20(numbers.atk);
  const damage = numbers && (ask.crit ? numbers.critExpr : numbers.dmgExpr);
  if (damage && parseDice(damage)) return { expr: damage, opts: {} };
  const spell = isAttack && optId.startsWith("s:") ? d20(s.casting?.atk) : null;
  if (spell) return spell;
  return parseDice(ask.expr) ? { expr: ask.expr, opts: isAttack ? opts : {} } : null;
}

/** How long the result stays, in ms. */
export function resultMs(kind: RollAskKind): number {
  return kind === "initiative" ? 4000 : kind === "death" ? 3000 : 8000;
}
