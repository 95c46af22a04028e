// What an act does to each of its targets, once all is known of them.
import { isTurnMark } from "../../../combat/buffs";
import { blowEnds, laidNow } from "../../../combat/buffs/marks";
import { conditionsOf } from "../../../combat/held";
import type { Option } from "../../../combat/options";
import { distFt } from "../../../combat/range";
import { type DamageOutcome, damage } from "../../../combat/resolve";
import { critDiceAt } from "../../../combat/rules";
import { turnKey } from "../../../combat/sneak";
import { hitNoted } from "../../../combat/turn";
import type { Mini } from "../../../core/board/types";
import type { DamageDice } from "../../../core/dice/upcast";
import type { Draft } from "../draft";
import { addMark, dropConcentration, dropMarks, layEffect, letGo, setConditions } from "../lasting";
import { beastAt, charIdOf, heroAt, turnOf } from "../people";
import type { Act, ActTarget, Scene } from "../types";
import { checkOf } from "./checks";
import { amountsOf, bring, endIfHelpless, fall, halved, KEEPS_CONCENTRATION, together } from "./dealt";
import { defencesAgainst } from "./defences";
import { HOLDS_OUT } from "./holdsout";
import { groupsOn, resistancesLeft } from "./needs";
import { armourAgainst, effectOn, evades, failedBy, type Hit, hitOn, miniOf, ridersOn, saveCover } from "./outcome";

/** How it went for one target: an attack's hit, a failed save, a check that was won. */
export function verdict(act: Act, target: ActTarget, scene: Scene): Hit {
  if (target.done) return { hit: target.hit ?? null, crit: target.crit === true };
  if (act.opt.kind === "attack") return hitOn(act, target, scene);
  if (act.opt.kind === "save") return { hit: failedBy(act, target, scene), crit: false };
  const check = checkOf(act, scene);
  const won = target.hit ?? (check?.dc && target.d20 ? target.d20.total >= check.dc : null);
  return { hit: won, crit: false };
}

/** How a check came out, in words for its player: won, lost. */
export const CHECKED: Readonly<Record<string, readonly [string, string]>> = {
  "escape-grapple": ["you are free", "you are still held"],
  hide: ["you are hidden", "you are still seen"],
  stabilize: ["stable now", "it did not help"],
};

/** What a target suffers, by the kind of option. The verdict is kept with it: the board goes on. */
export function suffer(act: Act, target: ActTarget, draft: Draft, now: number): void {
  const { hit, crit } = verdict(act, target, draft.scene);
  if (target.resisted) {
    const mini = draft.mini(target.id)!;
    draft.set(target.id, { uses: { ...mini.uses, lr: resistancesLeft(mini, draft.scene) - 1 } });
  }
  EFFECT[act.opt.kind]?.({ act, target, draft, now, hit: hit === true, crit });
  if (hit !== null) target.hit = hit;
  if (crit) target.crit = true;
  target.done = true;
}

interface Blow {
  act: Act;
  target: ActTarget;
  draft: Draft;
  now: number;
  hit: boolean;
  crit: boolean;
}

const nameOf = (draft: Draft, id: string) => draft.mini(id)?.name ?? "somebody";
const source = ({ name }: Option) => ({ src: name.slice(0, 60) });

const typesOf = (byType: Record<string, number>): string[] =>
  Object.entries(byType).flatMap(([type, n]) => (n > 0 && type !== "untyped" ? [type] : []));

/** The one type of the damage, when it has one. */
function typeOf(byType: Record<string, number>): { type?: string } {
  const [type, another] = typesOf(byType);
  return type && !another ? { type } : {};
}

function attacked({ act, target, draft, now, hit, crit }: Blow): void {
  const { opt, by } = act;
  const { id } = target;
  noteCrit(act, target, draft, crit);
  useBlowMarks(act, target, draft);
  const words = `${nameOf(draft, by)}, ${opt.name}:${rollWords(act, target, draft.scene)}`;
  if (!hit && opt.graze) {
    grazed(act, target, draft, now, words);
    return;
  }
  if (!hit) {
    draft.say(`${words} misses ${nameOf(draft, id)}.`);
    if (charIdOf(draft.mini(id))) bring(draft, id, { kind: "miss", n: 0, from: by, ...source(opt) }, now);
    return;
  }
  const dealt = damageOn(act, target, draft.scene);
  if (target.dmg?.rider && dealt.sneak) draft.set(by, { sneakAt: dealt.sneak });
  const conds = suffersFrom(act, target, draft);
  const how = [crit ? "critically hits" : "hits", nameOf(draft, id)].join(" ");
  noteHit(act, id, draft);
  const pushed = opt.push && (draft.mini(id)?.cells ?? 1) <= 2 ? [`can be pushed ${opt.push} ft away`] : [];
  const less = target.less ? [`${target.less.total} taken off by a reaction`] : [];
  draft.say(`${words} ${[how, ...less, ...dealt.lines, ...conds, ...pushed].join(", ")}.`);
  const note = { kind: "hit" as const, n: dealt.total, from: by, ...source(opt), ...typeOf(dealt.byType) };
  bring(draft, id, { ...note, ...(crit && { crit }), ...condsIn(conds) }, now, typesOf(dealt.byType));
  endIfHelpless(draft, id);
}

/** A miss that hurts all the same. */
function grazed({ opt, by }: Act, target: ActTarget, draft: Draft, now: number, words: string): void {
  const { id } = target;
  const parts = [{ dice: `${opt.graze}`, type: opt.dmg[0]?.type ?? null }];
  const dealt = damage(parts, [], false, defencesAgainst(draft.mini(id)!, opt, target, draft.scene));
  draft.say(`${words} misses ${nameOf(draft, id)}, but grazes it, ${dealt.lines.join(", ")}.`);
  bring(draft, id, { kind: "hit", n: dealt.total, from: by, ...source(opt), ...typeOf(dealt.byType) }, now);
}

/** What an earlier blow left for this attack roll, on whoever strikes or on its target, is used up. */
function useBlowMarks({ by, opt }: Act, { id }: ActTarget, draft: Draft): void {
  if (opt.autoHit) return;
  dropMarks(draft, by, (mark) => mark === "Sap");
  const { markBy } = draft.mini(id) ?? {};
  dropMarks(draft, id, (mark) => mark === "Vex" && markBy?.Vex === by);
}

/** A hit that allows a further blow, or whose mark outlasts this turn, is noted in the turn. */
function noteHit({ opt, by }: Act, id: string, draft: Draft): void {
  const mini = draft.mini(by);
  const turn = mini && turnOf(mini, draft.scene);
  const mark = opt.onHit?.mark ?? "";
  const notes = [...(opt.cleaves ? [hitNoted(opt.id)] : []), ...(blowEnds(mark) === "end" ? [laidNow(mark, id)] : [])];
  if (!turn || !notes.length) return;
  const added = [...new Set([...(turn.flags.added ?? []), ...notes])];
  draft.fight({ turn: { ...turn, flags: { ...turn.flags, added } } });
}

/** What was rolled to hit, and against what. */
function rollWords(act: Act, target: ActTarget, scene: Scene): string {
  const ac = armourAgainst(act, target, scene);
  const cover = target.cover ? " with cover" : "";
  return target.d20 ? ` ${target.d20.total}${ac === null ? "" : ` against AC ${ac}${cover}`}` : "";
}

/** What is added to a critical hit doubles its dice, too. */
function noteCrit({ opt, by }: Act, { id }: ActTarget, draft: Draft, crit: boolean): void {
  const mini = draft.mini(by);
  const turn = mini && turnOf(mini, draft.scene);
  if (!turn || opt.adds || (!crit && !turn.flags.crit)) return;
  const { crit: _, ...flags } = turn.flags;
  draft.fight({ turn: { ...turn, flags: { ...flags, ...(crit && { crit: id }) } } });
}

/** Lays the effect of a hit or a failed save on its target; the conditions that it got. */
function suffersFrom(act: Act, target: ActTarget, draft: Draft): string[] {
  const effect = effectOn(act, target, draft.scene);
  return effect ? layEffect(draft, target.id, effect, { by: act.by, opt: act.opt, cond: target.cond }) : [];
}

const condsIn = (conds: readonly string[]) => (conds.length ? { cond: conds.join(", ").slice(0, 60) } : {});

/** What a hit deals, after the target's defences. `sneak` is the turn of a Sneak Attack among it. */
function damageOn(act: Act, target: ActTarget, scene: Scene): DamageOutcome & { sneak: string } {
  const mini = miniOf(scene, target.id)!;
  const { riders = [] } = act.opt;
  const { own, extra } = groupsOn(act, target, scene);
  const parts: (DamageDice & { key: string })[] = [
    ...(target.dmg ? amountsOf(own, target.dmg, critDiceAt(act.opt, distFt(miniOf(scene, act.by), mini))) : []),
    ...(target.extra ? amountsOf(extra, target.extra) : []),
  ];
  const sneak = riders.findIndex(({ when }) => when === "sneak");
  const sneaks = sneak >= 0 && ridersOn(act, target, scene)[sneak] === true;
  const apart = act.charId ? target.dmg?.rider : undefined;
  if (sneaks && apart) parts.push({ dice: `${apart.total}`, type: riders[sneak]!.type, key: `r${sneak}` });
  const isHalved = ({ key }: { key: string }) =>
    key.startsWith("r") && riders[Number(key.slice(1))]?.when === "save" && failedBy(act, target, scene) === false;
  const defences = defencesAgainst(mini, act.opt, target, scene);
  for (const part of parts) part.type = typeFor(part.type, act, target);
  lessen(parts, target.less?.total ?? 0);
  const dodged = HALVES.has(target.reacted ?? "");
  const dealt = (list: typeof parts, half: boolean) => damage(half ? halved(list) : list, [], false, defences);
  const all = together(
    dealt(
      parts.filter((part) => !isHalved(part)),
      dodged,
    ),
    dealt(parts.filter(isHalved), true),
  );
  return { ...all, sneak: sneaks ? turnKey(scene.board.combat) : "" };
}

/** The type of a group, where the option leaves a choice. */
const typeFor = (type: string | null | undefined, { opt }: Act, target: ActTarget): string | null =>
  (type === opt.types?.[0] && target.type) || type || null;

/** Reactions that halve a hit. */
const HALVES = new Set(["f:uncanny-dodge", "f:superior-hunters-defense"]);

/** Takes so much off damage, from its first part on. */
function lessen(parts: DamageDice[], n: number): void {
  let left = n;
  for (const part of parts) {
    const cut = Math.min(left, Number(part.dice));
    part.dice = `${Number(part.dice) - cut}`;
    left -= cut;
  }
}

function saved({ act, target, draft, now, hit: failed }: Blow): void {
  const { opt, by } = act;
  const { id } = target;
  const mini = draft.mini(id)!;
  if (opt.id === KEEPS_CONCENTRATION) {
    draft.say(
      failed ? `${mini.name} loses ${mini.concOn || "its concentration"}.` : `${mini.name} keeps concentrating.`,
    );
    if (failed) dropConcentration(draft, id);
    return;
  }
  if (opt.id === HOLDS_OUT) {
    const rolled = `${opt.name}, ${target.d20?.total ?? "no roll"} against ${opt.dc}`;
    draft.say(`${mini.name} ${failed ? "falls" : "stays on its feet with 1 hit point"}: ${rolled}.`);
    if (failed) fall(draft, id);
    return;
  }
  const half = evades(mini, opt, draft.scene) ? failed : !failed && opt.halfOnSave === true;
  const whole = failed && !half;
  const amounts = act.dmg && (whole || half) ? amountsOf(opt.dmg, act.dmg) : [];
  const typed = amounts.map((part) => ({ ...part, type: typeFor(part.type, act, target) }));
  const dealt = damage(half ? halved(typed) : typed, [], false, defencesAgainst(mini, opt, target, draft.scene));
  const conds = suffersFrom(act, target, draft);
  const behind = saveCover(act, target) ? " with cover" : "";
  const how = `${failed ? "fails" : "saves"} against ${opt.name}${behind}${half && amounts.length ? ", takes half" : ""}`;
  draft.say(`${mini.name} ${[how, ...dealt.lines, ...conds].join(", ")}.`);
  const told = { saved: !failed, ...(half && { half }), ...(opt.ability && { ability: opt.ability }) };
  const note = { kind: "save" as const, n: dealt.total, from: by, ...source(opt), ...typeOf(dealt.byType) };
  bring(draft, id, { ...note, ...told, ...condsIn(conds) }, now, typesOf(dealt.byType));
  endIfHelpless(draft, id);
}

function healed({ act, target, draft, now }: Blow): void {
  const mini = draft.mini(target.id);
  const n = act.opt.healsAll ? (mini?.maxHp ?? 999) : ((target.dmg ?? act.dmg)?.total ?? 0);
  draft.say(`${nameOf(draft, target.id)} regains ${act.opt.healsAll ? "all" : n} hit points.`);
  bring(draft, target.id, { kind: "heal", n, from: act.by, ...source(act.opt) }, now);
}

function affected({ act, target, draft, now }: Blow): void {
  const { opt, by, dmg } = act;
  if (opt.overcomes) overcome(act, target, draft);
  if (opt.mark) {
    const { mark, passesOn } = opt;
    const isOld = (one: string) => one === mark;
    // The old one lies on whoever is down.
    if (passesOn)
      for (const { id, markBy } of draft.scene.board.minis) if (markBy?.[mark] === by) dropMarks(draft, id, isOld);
    addMark(draft, target.id, mark, opt.concentration || passesOn || isTurnMark(mark) ? by : undefined);
    if (target.id !== by) draft.say(`${nameOf(draft, target.id)} has ${opt.mark}.`);
  }
  if (opt.tempHp && dmg) bring(draft, target.id, { kind: "temp", n: dmg.total, from: by, ...source(opt) }, now);
}

/** Those with the fewest hit points are overcome first, until the sum is used up. All are judged with the first of them. */
function overcome(act: Act, target: ActTarget, draft: Draft): void {
  const { opt, by, dmg, targets } = act;
  if (targets.every(({ hit }) => hit === undefined)) {
    let left = dmg?.total ?? 0;
    const able = targets.flatMap((one) => {
      const mini = one.out ? null : draft.mini(one.id);
      return mini && canBeOvercome(mini, opt, draft.scene) ? [{ one, hp: mini.hp ?? Number.POSITIVE_INFINITY }] : [];
    });
    for (const one of targets) one.hit = false;
    for (const { one, hp } of able.sort((a, b) => a.hp - b.hp)) {
      if (hp > left) break;
      left -= hp;
      one.hit = true;
    }
  }
  const conds = target.hit && opt.onFail ? layEffect(draft, target.id, opt.onFail, { by, opt }) : [];
  draft.say(`${nameOf(draft, target.id)} ${conds.length ? `is ${conds.join(", ")}` : "withstands it"}.`);
  endIfHelpless(draft, target.id);
}

/** Whoever cannot suffer it, or does already, uses up nothing of the sum. */
function canBeOvercome(mini: Mini, { overcomes, onFail }: Option, scene: Scene): boolean {
  const held = conditionsOf(mini).map(({ id }) => id);
  if (held.includes("unconscious") || onFail?.conds.some((id) => held.includes(id))) return false;
  const beast = beastAt(mini, scene);
  if (onFail?.conds.some((id) => beast?.immune.includes(id))) return false;
  if (!overcomes?.charms) return true;
  const isAwake = heroAt(mini, scene)?.sheet.features.some(({ text }) =>
    /\bmagic can['’]t put you to sleep\b/i.test(text ?? ""),
  );
  return !isAwake && !beast?.immune.includes("charmed") && !(beast?.row.type ?? "").toLowerCase().includes("undead");
}

function checked({ act, target, draft, now, hit }: Blow): void {
  const { opt, by } = act;
  const asked = checkOf(act, draft.scene);
  if (asked) draft.say(`${nameOf(draft, by)}, ${opt.name}: ${hit ? "succeeds" : "fails"}.`);
  if (asked && !hit) return;
  if (opt.std === "escape-grapple") letGo(draft, by);
  if (opt.std === "hide") {
    const hidden = { id: "invisible" as const, rounds: null, save: null, note: "Hidden" };
    setConditions(draft, by, [...conditionsOf(draft.mini(by)), hidden]);
  }
  if (opt.std === "stabilize" || opt.std === "healers-kit") {
    if (charIdOf(draft.mini(target.id)))
      bring(draft, target.id, { kind: "stable", n: 0, from: by, ...source(opt) }, now);
    else draft.set(target.id, { ko: true });
  }
  if (opt.mark) addMark(draft, target.id, opt.mark);
  if (opt.std === "ready" && opt.mark) {
    const what = opt.mark.replace("Ready: ", "");
    draft.say(`${nameOf(draft, by)} readies ${what}${act.trigger ? `: ${act.trigger}` : ""}.`);
  }
}

const EFFECT: Readonly<Record<Option["kind"], ((blow: Blow) => void) | null>> = {
  attack: attacked,
  save: saved,
  heal: healed,
  effect: affected,
  check: checked,
  standard: checked,
  move: null,
};
