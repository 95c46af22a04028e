// Whether an act may go on: what a phone asks for is checked by the rules by which the phone offered it, and what the DM has a
// creature do goes the same way.
import { hasCond } from "../../../combat/modes";
import { type Option, slug } from "../../../combat/options";
import { type AreaPose, anchoredPose, band, boardShape, clampToRange, distFt, selfOrigin } from "../../../combat/range";
import { areaOf, averageOf, needsTarget } from "../../../combat/rules";
import type { CreatureState, UseCost } from "../../../combat/turn";
import { upcastOption, upcastRefusal } from "../../../combat/upcast";
import { publicName } from "../../../core/board/publicnames";
import { lineBlocked } from "../../../core/board/terrain";
import type { Mini } from "../../../core/board/types";
import type { ActRoll, MessageOf } from "../../../core/bus/types";
import { newId } from "../../../core/chance";
import { asText } from "../../../core/read";
import { charIdOf, creatureAt, optionsAt, turnOf, usable } from "../people";
import type { Act, ActTarget, Covers, Hero, Scene, Stance } from "../types";
import { stanced } from "./anew";
import { checkOf } from "./checks";
import { miniOf, modeAgainst } from "./outcome";
import { readArea, readRoll, readTargets } from "./read";
import { caughtIn, confirmed } from "./whom";

/** An act that may go on, or why not, in words for whoever asked. */
export type Begun = { ok: true; act: Act } | { ok: false; reason: string };

const no = (reason: string): Begun => ({ ok: false, reason });

/** Something that a creature wants to do. */
interface Wish {
  id: string;
  now: number;
  charId: string | null;
  by: Mini;
  opt: Option;
  cost: UseCost;
  targets: readonly string[];
  area: AreaPose | null;
  roll?: ActRoll;
  scene: Scene;
}

/**
 * A phone's request as an act. Refused when the option is not on the sheet or cannot be used now, or a target is hidden, out
 * of range or behind a wall. "move" has `walk`, "undo-move" the ledger's `lastMove`.
 */
export function beginRequest(msg: MessageOf<"act:req">, scene: Scene, now: number): Begun {
  const { id, charId } = msg;
  const [targets, area, roll] = [readTargets(msg.targets), readArea(msg.area), readRoll(msg.roll)];
  const by = miniOf(scene, `pc:${charId}`);
  const hero = scene.heroes.get(charId);
  if (!by) return no("your token is not on the board");
  if (!hero) return no("the DM's screen could not read your sheet");
  const found = optionFor(msg, by, hero, scene);
  if (typeof found === "string") return no(found);
  if (found.slot !== "reaction" && !turnOf(by, scene)) return no("not your turn");
  const creature = creatureAt(by, scene);
  const check = usable(by, found, scene);
  if (!check.ok) return no(check.reason);
  const cost = costAt(check.cost, found, msg.upcast, creature);
  if (!cost) return no("no spell slot left");
  const drawn = found.poolRes ? (roll.dmg[0]?.total ?? 0) : 0;
  const left = found.poolRes ? found.poolRes.max - (creature.res?.[found.poolRes.res] ?? 0) : 0;
  if (drawn > left) return no(`only ${left} hit points are left in the pool`);
  const begun = begin({ id, now, charId, by, opt: found, cost, targets, area, roll, scene });
  if (begun.ok && msg.ready === true) begun.act.ready = true;
  if (begun.ok && found.std === "ready") begun.act.trigger = asText(msg.note).trim().slice(0, 80);
  return begun;
}

/** The option that a phone means, at the slot's level, or why there is none. */
function optionFor(msg: MessageOf<"act:req">, by: Mini, hero: Hero, scene: Scene): Option | string {
  const own = optionsAt(by, scene).find((opt) => opt.id === msg.optId);
  if (!own) return "that is not on your sheet";
  if (own.std === "ready") {
    const readied = hero.options.find((opt) => opt.id === msg.readyOpt);
    return readied ? { ...own, mark: `Ready: ${readied.name}` } : "that is not on your sheet";
  }
  if (msg.ready && !by.marks?.some((mark) => isReadied(mark, own))) return "it is not readied any more";
  const opt: Option = msg.ready ? { ...own, slot: "reaction", readied: true } : own;
  if (!msg.upcast || !opt.cost || !("slot" in opt.cost)) return opt;
  const refusal = upcastRefusal(opt, msg.upcast);
  return refusal || upcastOption(opt, msg.upcast, scene.spell(opt.name, hero.ch.edition));
}

/** Whether a mark, which may be cut short, names this option as the readied one. */
function isReadied(mark: string, opt: Option): boolean {
  const name = /^ready\b:? *(.*)$/i.exec(mark)?.[1]?.toLowerCase();
  return Boolean(name) && opt.name.toLowerCase().startsWith(name!);
}

/** The cost at the level chosen: a higher slot of the same kind of pool, or null without one. */
function costAt(cost: UseCost, opt: Option, level: number | undefined, creature: CreatureState): UseCost | null {
  if (!level || cost.slot === undefined || !opt.cost || !("slot" in opt.cost)) return cost;
  const pool = opt.cost.pools.find(
    ({ slots, store }) => (slots[level - 1] ?? 0) > (creature[store ?? "slots"]?.[level - 1] ?? 0),
  );
  return pool ? { ...cost, slot: level, store: pool.store } : null;
}

/** A reaction that a player chose, likewise. It has the prompt's id, under which the phone hears whether it counts. */
export function beginReaction(
  ask: MessageOf<"react:ask">,
  answer: MessageOf<"react:ans">,
  scene: Scene,
  now: number,
): Begun {
  const { id, charId, from, trigger } = ask;
  const by = miniOf(scene, `pc:${charId}`);
  const own = scene.heroes.get(charId)?.options.find((opt) => opt.id === answer.optId);
  if (!by || !own || !ask.options.includes(own.id)) return no("that was not offered");
  const opt: Option = trigger === "leave" ? { ...own, slot: "reaction" } : own;
  const check = usable(by, opt, scene);
  if (!check.ok) return no(check.reason);
  const targets = needsTarget(opt) ? [from] : [];
  const act = actOf({
    id,
    now,
    charId,
    by,
    opt,
    cost: check.cost,
    targets,
    area: null,
    roll: readRoll(answer.roll),
    scene,
  });
  return { ok: true, act };
}

/**
 * What the DM has a creature do. `targets` are token ids, with an area those that it covers, and `ticks` the indexes of riders
 * that the DM says count. `how` is the DM's word on advantage and cover.
 */
export function beginCreature(
  o: {
    id: string;
    by: string;
    opt: Option;
    targets: readonly string[];
    area: AreaPose | null;
    ticks?: readonly number[];
    how?: Stance;
    covers?: Covers;
  },
  scene: Scene,
  now: number,
): Begun {
  const by = miniOf(scene, o.by);
  if (!by) return no("it is not on the board any more");
  const check = usable(by, o.opt, scene);
  if (!check.ok) return no(check.reason);
  const begun = begin({ ...o, now, charId: null, by, cost: check.cost, scene });
  if (!begun.ok) return begun;
  const { ticks = [], how = {}, covers = {} } = o;
  const riders = ticks.length > 0 && (o.opt.riders ?? []).map((_, i) => ticks.includes(i) || null);
  const targets = begun.act.targets.map((target) => ({
    ...stanced(target, { ...how, cover: covers[target.id] ?? how.cover }),
    ...(riders && { riders }),
  }));
  return { ok: true, act: { ...begun.act, targets } };
}

/** Checks whom it reaches. */
function begin(wish: Wish): Begun {
  const { opt, by, scene } = wish;
  if (areaOf(opt) && (wish.area || opt.range?.self)) {
    const area = poseOf(wish);
    if (typeof area === "string") return no(area);
    if (wish.charId === null && wish.targets.length) return { ok: true, act: actOf({ ...wish, area }) };
    const { inside, taken } = caughtIn(opt, area, by, scene);
    const act = actOf({ ...wish, area, targets: inside.map(({ id }) => id) });
    if (taken.length === inside.length) return { ok: true, act };
    const chosen = confirmed(
      act,
      taken.map(({ id }) => id),
    );
    return { ok: true, act: wish.charId === null ? chosen : { ...chosen, unsure: true } };
  }
  // The Attack action itself strikes nobody: the attacks that it gives do.
  if (!needsTarget(opt) || opt.std === "attack")
    return { ok: true, act: actOf({ ...wish, targets: wish.targets.slice(0, 1) }) };
  if (!wish.targets.length) return no("no target was picked");
  const most = opt.targets ?? (wish.charId === null ? Number.POSITIVE_INFINITY : 1);
  if (wish.targets.length > most) return no(`${opt.name} takes ${most} at most`);
  const refusal = wish.targets.map((id) => refusalOf(id, wish)).find(Boolean);
  return refusal ? no(refusal) : { ok: true, act: actOf(wish) };
}

/** Where an area lies, or why it cannot lie there. One that begins at its user is put there, whatever was sent. */
function poseOf({ opt, by, area }: Wish): AreaPose | string {
  const spec = areaOf(opt)!;
  const shape = boardShape(spec.shape);
  if (opt.range?.self) {
    // Its direction is what counts. A cube tells that by where it lies.
    if (shape === "cube" && area) return anchoredPose(by, shape, spec.ft, area.gx, area.gy, area.rot);
    return selfOrigin(by, shape, spec.ft, area?.rot ?? 0);
  }
  const { gx, gy, rot } = area!;
  const far = opt.range?.normal ?? opt.range?.reach ?? 0;
  const { clamped } = clampToRange(by, gx, gy, far + 0.01);
  return clamped ? `that is out of range (${far} ft)` : { gx, gy, rot };
}

/** Why a creature cannot be a target, in words that tell a player no more than the board does; "" when it can. */
function refusalOf(id: string, { by, opt, charId, scene }: Wish): string {
  const mini = miniOf(scene, id);
  if (!mini || (charId !== null && mini.hidden)) return "that target is not there any more";
  const name = charId === null ? mini.name : publicName(mini);
  if (lineBlocked(scene.board.map?.terrain, by, mini)) return `${name} is behind something solid`;
  const ft = distFt(by, mini);
  // What fights in somebody's space, as a swarm does, stands beside it on the board.
  if (charId === null && ft <= 5) return "";
  return band(opt, ft) === "out" ? `${name} is out of range (${ft} ft)` : "";
}

/** Kinds of option that do something to whoever uses them when nobody else is picked. */
const onSelf = (act: Act, scene: Scene) =>
  act.opt.kind === "heal" || act.opt.mark || act.opt.tempHp || checkOf(act, scene) !== null;

/** How often a creature can do something is no part of its name at the table. */
const LIMITS = / *\((?:recharges?|\d+\/day)\b[^)]*\)/gi;

function actOf({ id, now, charId, by, cost, targets, area, roll, scene, ...wish }: Wish): Act {
  const opt = { ...wish.opt, name: wish.opt.name.replace(LIMITS, "") };
  const dmg = roll?.dmg ?? [];
  const each = opt.kind === "attack";
  const act: Act = { id, at: now, charId, by: by.id, opt, cost, state: "begun", targets: [], area };
  // Whoever strikes from hiding is seen only afterwards.
  if (by.hidden || hasCond(by, "invisible")) act.unseen = true;
  // Hit points drawn from a pool are paid as they are given.
  if (opt.poolRes && dmg[0]) act.cost = { ...cost, n: dmg[0].total };
  const picked = targets.length || !onSelf(act, scene) ? targets : [by.id];
  act.targets = picked.map((target, i): ActTarget => {
    const mini = miniOf(scene, target);
    const mode = each && mini ? modeAgainst(by, mini, opt, scene).mode : "";
    const [atk, own] = [roll?.atk[i], each ? dmg[i] : undefined];
    return { id: target, ...(mode && { mode }), ...(atk && { d20: atk }), ...(own && { dmg: own }) };
  });
  if (!each && dmg[0]) act.dmg = { total: dmg[0].total, faces: dmg[0].faces };
  return act;
}

/** What an opportunity offers: the creature's hardest strike as its reaction, once the DM takes it up. */
export function offer(by: Mini, target: Mini, scene: Scene, now: number): Act | null {
  const strikes = optionsAt(by, scene).filter(
    (opt) => opt.kind === "attack" && opt.slot === "action" && opt.range?.reach && typeof opt.hit === "number",
  );
  // Whoever leaves is struck at the edge of the longest reach.
  const worth = (opt: Option) => (opt.range?.reach ?? 0) * 1000 + averageOf(opt.dmg);
  const best = strikes.reduce<Option | null>((top, opt) => (!top || worth(opt) > worth(top) ? opt : top), null);
  if (!best || charIdOf(by)) return null;
  const opt: Option = { ...best, slot: "reaction" };
  const id = `opp:${slug(best.name).slice(0, 8)}:${newId()}`;
  const wish = { id, now, charId: null, by, opt, cost: { reaction: 1 as const }, targets: [target.id], area: null };
  return { ...actOf({ ...wish, scene }), state: "offered" };
}
