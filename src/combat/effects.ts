// What a rules text says beyond a plain number: conditions and marks that a hit or a failed save brings, and damage that is
// an alternative or counts only sometimes. Texts are read as the books word them.

import type { SpellRow } from "../catalogue/rows";
import { CONDS, FX_STYLE_IDS } from "../core/board/limits";
import type { ConditionId, FxStyle, Mini } from "../core/board/types";
import type { DamageDice } from "../core/dice/upcast";
import { asText } from "../core/read";
import { type HitSave, hitSave } from "./effects/hitsave";
import { hasMark, markedBy } from "./held";
import { hasCond, type RollMode } from "./modes";
import { keyOf, listOf, type Option } from "./options";
import { oneLine } from "./text";

/** What a hit or a failed save does besides damage. */
export interface Effect {
  conds: ConditionId[]; // given to the target
  choose: boolean; // one of the two, as the user picks
  esc: number; // DC to escape a grapple, 0 for none
  rounds: number | null; // how long, 1 to 99; null until removed
  repeat: boolean; // the target saves again at the end of each of its turns
  thrice?: true; // three successes end it and three failures make it stay: the DM counts them
  mark: string; // laid on the target; "" for none
  endInvisible: boolean; // finds a creature that hides
  reveal: boolean; // shows a creature that the players could not see
  then?: { id: ConditionId; rounds: number | null }; // what a second failed save brings when this runs out
  later?: DamageDice[]; // damage that each later save brings when it fails, too
  save?: HitSave; // of a hit: the save that its text names, now or at the end of turns
  saved?: true; // of a hit: comes only when the target fails that save at once
  cells?: number; // squares a side of the largest target that gets the conditions; any when absent
}

/**
 * When a part of an attack's damage counts. `ask` leaves it to the DM, `tick` only to one who thinks of it, `sneak` is for the Sneak Attack rules, and `save` counts
 * when the target fails the save of `onHit`. A mark counts on the attacker, or on a target that the attacker laid it on.
 */
export type DamageWhen =
  | "hands"
  | "adv"
  | "target:hurt"
  | "target:bloodied"
  | `target:${ConditionId}`
  | `target:mark:${string}`
  | `self:mark:${string}`
  | "self:bloodied"
  | "self:healthy"
  | "sneak"
  | "save"
  | "tick"
  | "ask";

/** Damage that counts only under a condition, added to a hit. */
export interface DamageRider extends DamageDice {
  label: string; // the condition in the text's words, at most 60 characters
  when: DamageWhen; // the condition
  melee?: true; // not when thrown or shot
  half?: true; // with "save": a successful save takes half
}

/** Damage to deal instead of a group. */
export interface DamageAlternative extends DamageRider {
  swap: number; // index in the option's `dmg` of the group that it replaces
}

/** An attack's damage sorted. The groups are the very ones that went in. */
export interface SplitDamage<Group> {
  dmg: Group[]; // dealt by every hit
  alts: (DamageAlternative & { src: Group })[]; // `src` is the group that it came from
  riders: (DamageRider & { src: Group })[]; // likewise
}

/** One group that a hit rolls. */
export interface ActiveGroup extends DamageDice {
  key: string; // "b", "a" or "r" for damage, alternative or rider, and its index
  label: string; // its condition; "" for plain damage
}

/** What the DM's window knows when it judges a rider. */
export interface RiderContext {
  mode: RollMode; // of the attack roll
  actor: Mini | null; // the attacker's token
  target: Mini | null; // the target's
  targetPc: boolean; // the target is a character, whose hit points only its player has
  alt: DamageAlternative | null; // the one chosen, if any
}

/** An effect with only the given parts. */
export const effectOf = (parts: Partial<Effect>): Effect => ({
  conds: [],
  choose: false,
  esc: 0,
  rounds: null,
  repeat: false,
  mark: "",
  endInvisible: false,
  reveal: false,
  ...parts,
});

/** What the texts cannot show, by the key of the option's name. */
const EFFECTS = new Map<string, { onHit?: Partial<Effect>; onFail?: Partial<Effect>; look?: FxStyle }>([
  ["faerie-fire", { onFail: { mark: "Faerie Fire", endInvisible: true, reveal: true }, look: "fey" }],
]);

/** The look of an area by its damage. */
export const DAMAGE_LOOK: ReadonlyMap<string, FxStyle> = new Map<string, FxStyle>([
  ["fire", "fire"],
  ["cold", "ice"],
  ["lightning", "lightning"],
  ["thunder", "lightning"],
  ["poison", "poison"],
  ["acid", "poison"],
  ["necrotic", "shadow"],
  ["radiant", "radiant"],
]);

// ---------------------------------------------------------------- conditions

const conditionId = (word: string | undefined) => CONDS.find((id) => id === word?.toLowerCase());

const ANY = CONDS.join("|");
const GIVEN = new RegExp(
  `\\b(?:(?:has|have|gains?) the (\\w+)(?: (or|and) (\\w+))? conditions?|(?:is|be|becomes?|falls?) (?:either |knocked |magically )?(${ANY})(?: (or|and) (${ANY}))?)\\b`,
  "gi",
);
const SECOND_STAGE = new RegExp(
  `\\b(?:fails? (?:the|its|this) second sav(?:e|ing throw)|second failure)\\b[^.]*?\\b(?:(?:has|have|gains?) the (\\w+) condition|(?:is|becomes?|falls) (${ANY}))\\b`,
  "gi",
);
const REPEATS =
  /\brepeats? the sav(?:e|ing throw)\b|\bat the end of each of its turns\b|\bwhenever one of its turns ends\b|\bat the start of each of its turns, [^.]*\bmakes another \w+ saving throw\b/i;
const THRICE = /\bthird success\b|\bthree of these saves\b/i;

/** The first effect that a text gives outright, or null. `duration` is the spell's, where the text refers to it. */
export function parseEffect(text: string, duration?: string | null): Effect | null {
  const t = oneLine(text);
  for (const found of t.matchAll(GIVEN)) {
    const first = conditionId(found[1] ?? found[4]);
    if (!first || isNoEffect(t.slice(0, found.index))) continue;
    const second = conditionId(found[3] ?? found[6]);
    const conds = second && second !== first ? [first, second] : [first];
    const rounds = lastingOf(sentenceAt(t, found.index), duration);
    const effect = effectOf({
      conds: first === "grappled" ? [...new Set([...conds, ...whileHeld(t)])] : conds,
      choose: conds.length > 1 && (found[2] ?? found[5])?.toLowerCase() === "or",
      esc: Number(/\bescape DC (\d+)/i.exec(t)?.[1] ?? 0),
      rounds,
      repeat: REPEATS.test(t),
      ...(THRICE.test(t) && { thrice: true as const }),
      ...largestIn(t, found.index),
    });
    const then = secondStage(t, effect, duration);
    return then ? { ...effect, then } : effect;
  }
  return null;
}

const HELD = new RegExp(`\\b(?:is|has the) ((?:(?:${ANY})(?:, and |, | and )?)+)`, "gi");

const CELLS = new Map([
  ["medium", 1],
  ["large", 2],
  ["huge", 3],
]);

/** "If the target is a Large or smaller creature, it has the Prone condition": up to two squares. */
function largestIn(t: string, index: number): Pick<Effect, "cells"> {
  const start = t.lastIndexOf(". ", index) + 1;
  const cells = CELLS.get(/\b(medium|large|huge) or smaller\b/i.exec(sentenceAt(t, start))?.[1]?.toLowerCase() ?? "");
  return cells ? { cells } : {};
}

/** What a grappled creature suffers besides: "Until this grapple ends, it is restrained." */
function whileHeld(t: string): ConditionId[] {
  const sentences = t.split(/\.(?= |$)/).filter((sentence) => /\buntil (?:this|the) grapple ends\b/i.test(sentence));
  const found = sentences.flatMap((sentence) =>
    [...sentence.matchAll(HELD)].flatMap(([, list]) => list!.split(/, | and /)),
  );
  return found.flatMap((word) => conditionId(word.replace(/^and /, "").trim()) ?? []);
}

/** "…succeed on a DC 16 Wisdom saving throw against this magic or be charmed": no condition for the effect. */
const SAVE_AGAINST = /\bsaving throw against (?:this magic|disease)\b/gi;

/** Whether a condition is only asked for ("if the target is Prone") or ruled out ("can't be charmed") by the words before it. */
function isNoEffect(before: string): boolean {
  const start = Math.max(before.lastIndexOf("."), before.lastIndexOf(","), before.lastIndexOf(";")) + 1;
  const clause = before.slice(start).replace(SAVE_AGAINST, "");
  return /\b(?:if|while|when|against|unless)\b|\b(?:can['’]t|cannot|not) $/i.test(clause);
}

const sentenceAt = (t: string, index: number) => t.slice(index).split(/\.(?= |$)/, 1)[0]!;

const lastingOf = (sentence: string, duration: string | null | undefined) =>
  roundsOf(/\bfor the duration\b/i.test(sentence) ? duration : sentence);

/** What failing the save a second time brings: its rounds count from the first failure. */
function secondStage(t: string, first: Effect, duration: string | null | undefined): Effect["then"] {
  for (const found of t.matchAll(SECOND_STAGE)) {
    const id = conditionId(found[1] ?? found[2]);
    if (!id || first.conds.includes(id)) continue;
    const rounds = lastingOf(sentenceAt(t, found.index), duration);
    return { id, rounds: rounds === null ? null : Math.max(1, rounds - (first.rounds ?? 0)) };
  }
}

/** How many rounds a text names, at most 99; null when it names no time. */
export function roundsOf(text: string | null | undefined): number | null {
  const t = oneLine(text);
  if (/\buntil the (?:end|start) of (?:(?:its|your|the(?: [\w'’-]+){1,4}) next|that|this|its) turn\b/i.test(t))
    return 1;
  const rounds = /\b(\d+) rounds?\b/i.exec(t)?.[1];
  if (rounds) return Math.min(99, Number(rounds));
  const minutes = /\b(\d+) minutes?\b/i.exec(t)?.[1];
  return minutes ? Math.min(99, 10 * Number(minutes)) : null;
}

/** What an option does on a hit or a failed save; empty when nothing. `dc` is that of a spell's caster. */
export function effectsFor(opt: Option, spell?: SpellRow | null, dc?: number | null): Pick<Option, "onHit" | "onFail"> {
  const known = EFFECTS.get(keyOf(opt.name));
  if (known?.onHit || known?.onFail) {
    return {
      ...(known.onHit && { onHit: effectOf(known.onHit) }),
      ...(known.onFail && { onFail: effectOf(known.onFail) }),
    };
  }
  const text = asText(spell?.description || opt.text);
  const read = (part: string) => parseEffect(part, spell?.duration);
  if (opt.kind === "attack") {
    const hit = after(text, /Hit:\s*/i);
    const save = hitSave(hit, spell ? dc : null);
    const onHit = read(hit) ?? (save && !spell && effectOf({})); // what a spell does then stays with the DM
    if (!onHit) return {};
    const isOutright = read(hit.split(/\bsaving throw\b/i, 1)[0]!);
    return { onHit: { ...onHit, ...(save && { save }), ...(!isOutright && { saved: true }) } };
  }
  if (opt.kind === "save") {
    const onFail = read(after(text, /Failure:/i).split(/Success:/i, 1)[0]!);
    return onFail ? { onFail } : {};
  }
  return {};
}

/** The text behind the first match, or all of it. */
function after(text: string, mark: RegExp): string {
  const found = mark.exec(text);
  return found ? text.slice(found.index + found[0].length) : text;
}

/** The look of an option's area on the board. */
export function areaStyle(opt: Option): FxStyle {
  const type = opt.dmg?.[0]?.type?.toLowerCase() ?? "";
  return (
    EFFECTS.get(keyOf(opt.name))?.look ??
    DAMAGE_LOOK.get(type) ??
    FX_STYLE_IDS.find((id) => id === opt.areaStyle) ??
    (type ? "fog" : "fey")
  );
}

/** Whether a spell's text asks that its caster sees the target. */
export function sightNeeded(spell: SpellRow | null | undefined): boolean {
  return /\byou can see\b/i.test(oneLine(spell?.description));
}

// ---------------------------------------------------------------- damage

/** "13 (2d6 + 6) piercing damage": the dice are the first group. */
const DAMAGE_CLAUSE = /\b\d+ \((\d*d\d+(?: ?[-+−–] ?\d+)?)\) [a-z]+ damage\b/gi;
const CONDITION_WORDS = /^ *((?:if|when|while|against|with|in|at)\b.*?) *(?:[,.;—]|\bplus\b|\band\b|$)/i;

const compact = (dice: string) => dice.replace(/\s+/g, "").replace(/[−–]/g, "-").toLowerCase();

/** Sorts an attack's damage by its text. `diceOf` reads a group that keeps its dice elsewhere than in `dice`. */
export function splitDamage<Group extends { type?: string | null }>(
  text: string | null | undefined,
  groups: readonly Group[],
  diceOf: (group: Group) => string | null | undefined = (group) => (group as { dice?: string | null }).dice,
): SplitDamage<Group> {
  const dealt = listOf(groups).filter((group) => diceOf(group));
  const split: SplitDamage<Group> = { dmg: dealt, alts: [], riders: [] };
  if (dealt.length < 2) return split;
  const t = oneLine(text);
  const part = (src: Group) => ({ dice: diceOf(src) ?? "", type: src.type ?? null, src });
  const clauses = [...t.matchAll(DAMAGE_CLAUSE)].map((m) => ({
    dice: m[1]!,
    from: m.index,
    to: m.index + m[0].length,
  }));
  const [one, two] = dealt as [Group, Group];
  // Behind the groups, a text may go on to the damage of a save, which the hit does not deal.
  const linesUp =
    clauses.length >= dealt.length && dealt.every((g, i) => compact(part(g).dice) === compact(clauses[i]!.dice));
  if (!linesUp) {
    const twoHanded = dealt.length === 2 && /\btwo hands\b/i.test(t) && (one.type ?? null) === (two.type ?? null);
    if (!twoHanded) return split;
    return { dmg: [one], alts: [{ label: "with two hands", when: "hands", swap: 0, ...part(two) }], riders: [] };
  }
  split.dmg = [one];
  dealt.slice(1).forEach((group, i) => {
    const before = t.slice(clauses[i]!.to, clauses[i + 1]!.from);
    const label = CONDITION_WORDS.exec(t.slice(clauses[i + 1]!.to))?.[1]?.slice(0, 60) ?? "";
    if (/(?:^|[ ,—])or *$/i.test(before)) {
      const when = label ? whenOf(label) : "ask";
      split.alts.push({ label: label || "as the text says", when, swap: split.dmg.length - 1, ...part(group) });
    } else if (/\bplus *$/i.test(before) && /^(if|when|while|against)\b/i.test(label)) {
      split.riders.push({ label, when: whenOf(label), ...part(group) });
    } else {
      split.dmg.push(group);
    }
  });
  return split;
}

const WHEN: readonly (readonly [DamageWhen, RegExp])[] = [
  ["hands", /\b(?:two|both) hands\b/i],
  ["adv", /\badvantage\b.*\battack|\battack.*\badvantage\b/i],
  ["target:hurt", /\btarget (?:does not|doesn['’]?t) have all (?:of )?its hit points\b/i],
  ["target:hurt", /\btarget is missing any of its hit points\b/i],
  ["target:bloodied", /\btarget is bloodied\b/i],
];

const TARGET_IS = new RegExp(`\\btarget (?:is|has the) (${ANY})\\b`, "i");

/** The condition that a label's words mean. */
export function whenOf(label: string): DamageWhen {
  const known = WHEN.find(([, words]) => words.test(label));
  if (known) return known[0];
  const id = conditionId(TARGET_IS.exec(label)?.[1]);
  if (id) return `target:${id}`;
  if (/\bbloodied\b|\bhalf (?:of )?its hit points (?:\(\d+\) )?or fewer\b/i.test(label)) return "self:bloodied";
  return /\bmore than half of (?:its|his|her|their) total hit points\b/i.test(label) ? "self:healthy" : "ask";
}

/** How much of its hit points a token has, as a share; null when the board does not know. */
function health(m: Mini | null): number | null {
  return typeof m?.hp === "number" && typeof m.maxHp === "number" && m.maxHp > 0 ? m.hp / m.maxHp : null;
}

/** Whether a rider's condition holds; null when the DM decides. */
export function riderHolds(when: DamageWhen, ctx: RiderContext): boolean | null {
  const judge = (m: Mini | null, test: (share: number) => boolean) => {
    const share = health(m);
    return share === null ? null : test(share);
  };
  switch (when) {
    case "adv":
      return ctx.mode === "adv";
    case "hands":
      return ctx.alt?.when === "hands";
    case "target:hurt":
      return ctx.targetPc ? null : judge(ctx.target, (share) => share < 1);
    case "target:bloodied":
      return ctx.targetPc ? null : judge(ctx.target, (share) => share <= 0.5);
    case "self:bloodied":
      return judge(ctx.actor, (share) => share <= 0.5);
    case "self:healthy":
      return judge(ctx.actor, (share) => share > 0.5);
  }
  const [, whose, mark] = /^(target|self):mark:(.+)$/.exec(when) ?? [];
  if (mark) return whose === "self" ? hasMark(ctx.actor, mark) : markedBy(ctx.target, mark, ctx.actor);
  const id = conditionId(/^target:(\w+)$/.exec(when)?.[1]);
  return id && ctx.target ? hasCond(ctx.target, id) : null;
}

/** What a hit rolls: `alt` is the index of the chosen alternative, -1 for none, and `on` says which riders apply. */
export function activeGroups(opt: Option, alt: number, on: readonly boolean[]): ActiveGroup[] {
  const group = (key: string, { dice, type }: DamageDice, label = ""): ActiveGroup => ({ key, dice, type, label });
  const list = listOf(opt.dmg).map((g, i) => group(`b${i}`, g));
  const chosen = opt.alts?.[alt];
  if (chosen && list[chosen.swap]) list[chosen.swap] = group(`a${alt}`, chosen, chosen.label);
  const riders = (opt.riders ?? []).flatMap((r, i) => (on?.[i] ? [group(`r${i}`, r, r.label)] : []));
  return [...list, ...riders].filter((g) => g.dice);
}

/** An option's alternatives and riders in brackets, to follow its damage; "" when it has none. */
export function riderText(opt: Option): string {
  const words = ({ dice, type, label }: DamageRider) => [dice, type, label].filter(Boolean).join(" ");
  const parts = [
    ...(opt.alts ?? []).map((alt) => `or ${words(alt)}`),
    ...(opt.riders ?? []).map((rider) => `+${words(rider)}`),
  ];
  return parts.length ? ` (${parts.join("; ")})` : "";
}
