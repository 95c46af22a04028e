// An act goes on: it is paid for once, players are asked, and whoever is judged suffers what it brings.
import { areaStyle } from "../../combat/effects";
import { isHideCond } from "../../combat/modes";
import type { Option } from "../../combat/options";
import { boardShape } from "../../combat/range";
import { type DamageOutcome, damage } from "../../combat/resolve";
import { areaOf } from "../../combat/rules";
import { turnKey } from "../../combat/sneak";
import { conditionsOf, spend, type UseCost } from "../../combat/turn";
import type { Mini } from "../../core/board/types";
import type { ActResult, DiceTotal, MessageOf } from "../../core/bus/types";
import { askReaction, askRoll } from "../ask";
import { type Draft, draftOf } from "../draft";
import {
  addMark,
  concentrationKey,
  dropConcentration,
  dropMarks,
  endConditions,
  endGrapples,
  endKeptUp,
  layEffect,
  letGo,
  setConditions,
} from "../lasting";
import { charIdOf, creatureAt, defencesAt, freshTurn, turnOf } from "../people";
import type { Act, ActTarget, Deed, Need, Scene } from "../types";
import { checkOf } from "./checks";
import { amountsOf, bring, endIfHelpless, KEEPS_CONCENTRATION, together } from "./dealt";
import { groupsOn, needOf, needs, resistancesLeft } from "./needs";
import { effectOn, evades, failedBy, hitOn, miniOf, ridersOn } from "./outcome";

/**
 * Goes on as far as is known, and answers the act in `acts`. Once dice and DM have told all that they can before a player is
 * asked, the act is accepted: turn, uses and recharges are paid on the board, a phone's own slots by the phone. Then players
 * are asked, and each target that is known suffers what it suffers, without waiting for the others. Twice does nothing more.
 */
export function advance(act: Act, scene: Scene, now: number): Deed {
  const draft = draftOf(scene);
  proceed(structuredClone(act), draft, now);
  return draft.deed();
}

/** Goes on with an act, in place, as part of a decision. */
export function proceed(act: Act, draft: Draft, now: number): void {
  draft.keep(act);
  if (act.state === "offered" || act.state === "final") return;
  const waits = needs(act, draft.scene);
  const begins = act.state === "begun";
  if (begins) {
    if (waits.some((need) => need.from !== "player")) return;
    pay(act, draft);
    act.state = "accepted";
  }
  const shared = waits.some((need) => need.at === -1);
  for (const [at, target] of act.targets.entries()) {
    if (target.done || target.out) continue;
    if (!draft.mini(target.id)) target.out = true; // its token is gone
    const need = target.out ? null : needOf(act, at, draft.scene);
    if (need?.from === "player" && !target.asked) target.asked = askPlayer(act, at, need, draft, now);
    if (!need && !shared && !target.out) suffer(act, target, draft, now);
  }
  if (act.targets.every((target) => target.done || target.out)) {
    act.state = "final";
    endGrapples(draft);
    if (act.charId) draft.answer(answerOf(act, "applied", draft.scene));
  } else if (begins && act.charId) draft.answer(answerOf(act, "resolved", draft.scene));
}

/** What a phone is told of each target by now. */
export function results(act: Act, scene: Scene): ActResult[] {
  return act.targets
    .filter((target) => !target.out)
    .map((target) => {
      const { hit, crit } = verdict(act, target, scene);
      return { target: target.id, ...(hit !== null && { hit }), crit };
    });
}

function verdict(act: Act, target: ActTarget, scene: Scene): { hit: boolean | null; crit: boolean } {
  if (target.done) return { hit: target.hit ?? null, crit: target.crit === true };
  if (act.opt.kind === "attack") return hitOn(act, target, scene);
  if (act.opt.kind === "save") return { hit: failedBy(act, target, scene), crit: false };
  const check = checkOf(act, scene);
  const won = target.hit ?? (check?.dc && target.d20 ? target.d20.total >= check.dc : null);
  return { hit: won, crit: false };
}

function answerOf(act: Act, state: "resolved" | "applied", scene: Scene): MessageOf<"act:res"> {
  const { id, opt } = act;
  const [first] = act.targets;
  const note = first?.done && checkOf(act, scene) ? CHECKED[opt.std ?? ""]?.[first.hit ? 0 : 1] : undefined;
  const said = note ? { note } : {};
  return { t: "act:res", id, charId: act.charId ?? "", state, kind: opt.kind, results: results(act, scene), ...said };
}

/** How a check came out, in words for its player: won, lost. */
const CHECKED: Readonly<Record<string, readonly [string, string]>> = {
  "escape-grapple": ["you are free", "you are still held"],
  hide: ["you are hidden", "you are still seen"],
  stabilize: ["stable now", "it did not help"],
};

/** Turns an act down. Once it is accepted, the phone has paid and hears that it was not applied. */
export function dismiss(act: Act, reason: string): Deed {
  const final: Act = { ...act, state: "final" };
  if (act.state === "final" || !act.charId) return { acts: [final] };
  const answer: MessageOf<"act:res"> = {
    ...{ t: "act:res", id: act.id, charId: act.charId, kind: act.opt.kind, results: [], reason },
    ...(act.state === "accepted" ? { state: "applied", applied: false } : { state: "refused" }),
  };
  return { acts: [final], answers: [answer] };
}

// ---------------------------------------------------------------- players

function askPlayer(act: Act, at: number, need: Need, draft: Draft, now: number): string | undefined {
  const target = act.targets[at]!;
  const waiting = { id: act.id, at };
  if (need.what === "reacted") {
    const charId = charIdOf(draft.mini(target.id)) ?? "";
    const prompt = askReaction({ charId, trigger: "hit", from: act.by, act: waiting }, draft.scene, now);
    draft.ask(prompt);
    return prompt?.id;
  }
  const check = checkOf(act, draft.scene);
  const { onHit } = act.opt;
  const save = act.opt.kind === "attack" ? onHit?.save : { ability: act.opt.ability, dc: act.opt.dc };
  const charId = charIdOf(draft.mini(check ? act.by : target.id)) ?? "";
  const prompt = askRoll(
    {
      charId,
      kind: check ? "check" : "save",
      label: act.opt.name,
      ability: check?.skill ?? save?.ability,
      src: act.opt.name.slice(0, 60),
      ...(need.mode && { adv: need.mode }),
    },
    { dc: check?.dc || save?.dc, act: waiting },
    now,
  );
  draft.ask(prompt);
  return prompt.id;
}

// ---------------------------------------------------------------- what it costs

/** Takes off the board what the act costs. */
function pay(act: Act, draft: Draft): void {
  const mini = draft.mini(act.by);
  if (!mini) return;
  const { opt, cost } = act;
  const turn = turnOf(mini, draft.scene);
  if (turn) draft.fight({ turn: spend(turn, opt, creatureAt(mini, draft.scene)) });
  const uses = { ...mini.uses };
  if (cost.la) uses.la = Math.max(0, (uses.la ?? freshTurn(mini, draft.scene).laMax) - cost.la);
  if (cost.day) uses.day = { ...uses.day, [cost.day]: (uses.day?.[cost.day] ?? 0) + 1 };
  draft.set(mini.id, {
    ...(cost.reaction && { react: true }),
    ...((cost.la || cost.day) && { uses }),
    ...(opt.rechargeKey && { spent: [...(mini.spent ?? []), opt.rechargeKey] }),
  });
  if (!act.charId) payFor(mini, cost, draft);
  if (act.ready) dropMarks(draft, mini.id, (mark) => /^ready\b/i.test(mark));
  if (opt.kind === "attack" || opt.id.startsWith("s:")) endConditions(draft, mini.id, isHideCond);
  if (opt.concentration) {
    endKeptUp(draft, mini.id);
    // On what a character concentrates its phone tells.
    if (!act.charId) draft.set(mini.id, { conc: true, concOn: opt.name.slice(0, 40) });
  }
  const mark = OWN_MARKS.get(opt.std ?? opt.scripted ?? "");
  if (mark) addMark(draft, mini.id, mark);
  if (opt.std === "stand") endConditions(draft, mini.id, (entry) => entry.id === "prone");
  if (act.area) layArea(act, draft);
}

/** What actions and features lay on whoever uses them. */
const OWN_MARKS = new Map([
  ["dodge", "Dodge"],
  ["patient-defense", "Dodge"],
  ["shield", "Shield"],
  ["rage", "Rage"],
]);

/** Counts what the DM spends for a character, whose sheet only its phone writes. */
function payFor(mini: Mini, cost: UseCost, draft: Draft): void {
  const charId = charIdOf(mini);
  const key = cost.slot ? `${cost.store === "pactSlots" ? "pact" : "slot"}:${cost.slot}` : cost.res;
  if (!charId || !key) return;
  const pcUse = draft.scene.board.combat?.pcUse ?? {};
  const own = pcUse[charId] ?? {};
  const n = (own[key] ?? 0) + (cost.slot ? 1 : (cost.n ?? 1));
  draft.fight({ pcUse: { ...pcUse, [charId]: { ...own, [key]: n } } });
}

/** Shows the act's area. What rolls nothing, such as fog, stays there. */
function layArea({ id, by, opt, area }: Act, draft: Draft): void {
  const spec = areaOf(opt);
  if (!spec || !area) return;
  const fx = {
    id: `${concentrationKey(by, opt.name)}|${id.slice(-12)}`,
    shape: boardShape(spec.shape),
    sizeFt: spec.ft,
    style: areaStyle(opt),
    mode: opt.kind === "effect" ? ("zone" as const) : ("burst" as const),
    scorch: opt.kind !== "effect" && areaStyle(opt) === "fire",
    gx: area.gx,
    gy: area.gy,
    rot: area.rot,
  };
  draft.send({ t: "fx:add", fx });
}

// ---------------------------------------------------------------- what it does

/** What a target suffers, by the kind of option. The verdict is kept with it: the board goes on. */
function suffer(act: Act, target: ActTarget, draft: Draft, now: number): void {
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

/** The one type of the damage, when it has one. */
function typeOf(byType: Record<string, number>): { type?: string } {
  const types = Object.entries(byType).flatMap(([type, n]) => (n > 0 && type !== "untyped" ? [type] : []));
  return types.length === 1 ? { type: types[0]! } : {};
}

function attacked({ act, target, draft, now, hit, crit }: Blow): void {
  const { opt, by } = act;
  const { id } = target;
  const words = `${nameOf(draft, by)}, ${opt.name}:`;
  if (!hit) {
    draft.say(`${words} misses ${nameOf(draft, id)}.`);
    if (charIdOf(draft.mini(id))) bring(draft, id, { kind: "miss", n: 0, from: by, ...source(opt) }, now);
    return;
  }
  const dealt = damageOn(act, target, draft.scene);
  if (target.dmg?.rider && dealt.sneak) draft.set(by, { sneakAt: dealt.sneak });
  draft.say(
    `${words} ${crit ? "critically " : ""}hits ${nameOf(draft, id)}, ${dealt.lines.join(", ") || "no damage"}.`,
  );
  const effect = effectOn(act, target, draft.scene);
  const conds = effect ? layEffect(draft, id, effect, { by, opt, cond: target.cond }) : [];
  const note = { kind: "hit" as const, n: dealt.total, from: by, ...source(opt), ...typeOf(dealt.byType) };
  bring(draft, id, { ...note, ...(crit && { crit }), ...condsIn(conds) }, now);
  endIfHelpless(draft, id);
}

const condsIn = (conds: readonly string[]) => (conds.length ? { cond: conds.join(", ").slice(0, 60) } : {});

/** What a hit deals, after the target's defences. `sneak` is the turn of a Sneak Attack among it. */
function damageOn(act: Act, target: ActTarget, scene: Scene): DamageOutcome & { sneak: string } {
  const mini = miniOf(scene, target.id)!;
  const { riders = [] } = act.opt;
  const { own, extra } = groupsOn(act, target, scene);
  const parts = [
    ...amountsOf(own, target.dmg ?? NOTHING).map((part, i) => ({ ...part, key: own[i]!.key })),
    ...amountsOf(extra, target.extra ?? NOTHING).map((part, i) => ({ ...part, key: extra[i]!.key })),
  ];
  const sneak = riders.findIndex(({ when }) => when === "sneak");
  const sneaks = sneak >= 0 && ridersOn(act, target, scene)[sneak] === true;
  const apart = act.charId ? target.dmg?.rider : undefined;
  if (sneaks && apart) parts.push({ dice: `${apart.total}`, type: riders[sneak]!.type, key: `r${sneak}` });
  const isHalved = ({ key }: { key: string }) =>
    key.startsWith("r") && riders[Number(key.slice(1))]?.when === "save" && failedBy(act, target, scene) === false;
  const defences = defencesAt(mini, scene);
  const dodged = HALVES.has(target.reacted ?? "");
  const dealt = (list: typeof parts, half: boolean) => damage(list, [], false, defences, half);
  const all = together(
    dealt(
      parts.filter((part) => !isHalved(part)),
      dodged,
    ),
    dealt(parts.filter(isHalved), true),
  );
  return { ...all, sneak: sneaks ? turnKey(scene.board.combat) : "" };
}

const NOTHING: DiceTotal = { total: 0, faces: [] };

/** Reactions that halve a hit. */
const HALVES = new Set(["f:uncanny-dodge"]);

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
  const half = evades(mini, opt, draft.scene) ? failed : !failed && opt.halfOnSave === true;
  const whole = failed && !half;
  const amounts = whole || half ? amountsOf(opt.dmg, act.dmg ?? NOTHING) : [];
  const dealt = damage(amounts, [], false, defencesAt(mini, draft.scene), half);
  const effect = effectOn(act, target, draft.scene);
  const conds = effect ? layEffect(draft, id, effect, { by, opt, cond: target.cond }) : [];
  draft.say(
    `${mini.name} ${failed ? "fails" : "saves"} against ${opt.name}${dealt.total ? `: ${dealt.lines.join(", ")}` : ""}.`,
  );
  const told = { saved: !failed, ...(half && { half }), ...(opt.ability && { ability: opt.ability }) };
  const note = { kind: "save" as const, n: dealt.total, from: by, ...source(opt), ...typeOf(dealt.byType) };
  bring(draft, id, { ...note, ...told, ...condsIn(conds) }, now);
  endIfHelpless(draft, id);
}

function healed({ act, target, draft, now }: Blow): void {
  const n = (target.dmg ?? act.dmg)?.total ?? 0;
  draft.say(`${nameOf(draft, target.id)} regains ${n} hit points.`);
  bring(draft, target.id, { kind: "heal", n, from: act.by, ...source(act.opt) }, now);
}

function affected({ act, target, draft, now }: Blow): void {
  const { opt, by, dmg } = act;
  if (opt.mark) addMark(draft, target.id, opt.mark, by);
  if (opt.tempHp && dmg) bring(draft, target.id, { kind: "temp", n: dmg.total, from: by, ...source(opt) }, now);
}

function checked({ act, target, draft, now, hit }: Blow): void {
  const { opt, by } = act;
  const asked = checkOf(act, draft.scene);
  if (asked) draft.say(`${nameOf(draft, by)}, ${opt.name}: ${CHECKED[opt.std ?? ""]?.[hit ? 0 : 1] ?? ""}.`);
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
