// How it went for one target, as far as dice and DM have told: hits, saves, and which of an attack's damage counts.
import type { AbilityKey } from "../../../catalogue/rows";
import { type DamageRider, type Effect, type RiderContext, riderHolds } from "../../../combat/effects";
import { hasMark, INCAP } from "../../../combat/held";
import { attackMode, autoCrit, hasCond, type ModeResult, saveMode, seesInvisible } from "../../../combat/modes";
import type { Option } from "../../../combat/options";
import { band, distFt } from "../../../combat/range";
import { attack } from "../../../combat/resolve";
import { addsToCrit } from "../../../combat/rules";
import { allyNear, enemyNear, sneakOk } from "../../../combat/sneak";
import type { Mini } from "../../../core/board/types";
import type { DiceTotal } from "../../../core/bus/types";
import { armourOf, beastAt, charIdOf, editionOf, heroAt, saveOf, turnOf, wearinessOf } from "../people";
import type { Act, ActTarget, Scene } from "../types";

/** A token of the scene. */
export const miniOf = (scene: Scene, id: string): Mini | null =>
  scene.board.minis.find((mini) => mini.id === id) ?? null;

const hasTrait = (mini: Mini, name: string, scene: Scene) =>
  (beastAt(mini, scene)?.row.traits_list ?? []).some((trait) => trait.name?.trim() === name);

const isHurt = (mini: Mini, scene: Scene) => {
  const sheet = heroAt(mini, scene)?.sheet;
  return sheet ? sheet.hpCur < sheet.hpMax : (mini.hp ?? 0) < (mini.maxHp ?? 0);
};

/** Traits by which creatures attack with advantage, and when. */
const HUNTERS: readonly (readonly [string, (by: Mini, target: Mini, opt: Option, scene: Scene) => boolean])[] = [
  ["Pack Tactics", (by, target, _, { board }) => allyNear(by, target, board.minis)],
  [
    "Blood Frenzy",
    // A swarm, whose reach is 0, stands beside its prey.
    (by, target, { range }, scene) => distFt(by, target) <= Math.max(5, range?.reach ?? 0) && isHurt(target, scene),
  ],
];

/** The mode of an attack on a target, from what the board shows now. */
export function modeAgainst(by: Mini, target: Mini, opt: Option, scene: Scene): ModeResult {
  const ft = distFt(by, target);
  return attackMode({
    attacker: by,
    target,
    opt,
    ft,
    band: band(opt, ft),
    attackerSees: seesInvisible(beastAt(by, scene)?.row),
    targetSees: seesInvisible(beastAt(target, scene)?.row),
    traits: HUNTERS.filter(([trait, holds]) => hasTrait(by, trait, scene) && holds(by, target, opt, scene)).map(
      ([trait]) => trait,
    ),
    enemyNear: enemyNear(by, scene.board.minis),
    edition: editionOf(by, scene) || null,
  });
}

/** How an attack went. `hit` is null while nobody can say. */
export interface Hit {
  hit: boolean | null;
  crit: boolean;
}

const NOBODY_KNOWS: Hit = { hit: null, crit: false };

/** What this creature answered the act with, whichever of its hits it was asked about; undefined while it was not. */
export const reactionTo = (act: Act, { id }: ActTarget): string | null | undefined =>
  act.targets.find((one) => one.id === id && one.reacted !== undefined)?.reacted;

/** Whether a Shield is up, or about to lie on the token. */
const isShielded = (act: Act, target: ActTarget, mini: Mini | null) =>
  reactionTo(act, target) === "s:shield" || hasMark(mini, "Shield");

/** Whether an attack hits this target. */
export function hitOn(act: Act, target: ActTarget, scene: Scene): Hit {
  const [by, mini] = [miniOf(scene, act.by), miniOf(scene, target.id)];
  if (act.opt.autoHit) {
    const turn = by && turnOf(by, scene);
    const crit = addsToCrit(act.opt, turn, target.id);
    return { hit: act.opt.id !== "s:magic-missile" || !isShielded(act, target, mini), crit };
  }
  const rolled = by && mini && target.d20 ? roll(act, target, target.d20, by, mini, scene) : NOBODY_KNOWS;
  const hit = target.hit ?? rolled.hit;
  return { hit, crit: hit === true && (target.crit ?? rolled.crit) };
}

/** The armour class that an attack has to reach, cover included; null when nobody knows it. */
export function armourAgainst(act: Act, target: ActTarget, scene: Scene): number | null {
  const mini = miniOf(scene, target.id);
  const ac = mini && armourOf(mini, scene);
  if (ac === null) return null;
  // The mark may not lie on the token yet.
  const shield = isShielded(act, target, mini) && !hasMark(mini, "Shield") ? 5 : 0;
  return ac + shield + (target.cover ?? 0);
}

function roll(act: Act, target: ActTarget, d20: DiceTotal, by: Mini, mini: Mini, scene: Scene): Hit {
  const armour = armourAgainst(act, target, scene);
  const face = keptFace(act, target, d20);
  if (face === null) return { hit: armour === null ? null : d20.total >= armour, crit: false }; // only the total was typed
  const { hit, crit } = attack(act.opt, { ac: armour }, face, "", wearinessOf(by, scene), d20.total);
  return { hit, crit: crit || (hit === true && autoCrit(mini, distFt(by, mini)) !== "") };
}

/** The d20 that counts; null when nobody told the dice. Dice of Bless and Bane follow behind. */
export function keptFace({ charId, opt }: Act, { mode }: ActTarget, { faces, total }: DiceTotal): number | null {
  const dice = faces.slice(0, mode || charId ? 2 : 1);
  if (!dice.length) return null;
  if (mode === "adv") return Math.max(...dice);
  if (mode === "dis") return Math.min(...dice);
  // A player may have rolled with advantage of their own: the total tells which die it was.
  const off = (face: number) => Math.abs(total - (opt.hit ?? 0) - face);
  return dice.reduce((best, face) => (off(face) < off(best) ? face : best));
}

/** Whether cover helps with an option's save: with one of Dexterity, but for a spell that says otherwise. */
export const isCoveredSave = ({ kind, ability, id }: Option): boolean =>
  kind === "save" && ability === "dex" && id !== "s:sacred-flame";

/** What cover adds to this target's save. */
export const saveCover = ({ opt }: Act, { cover = 0 }: ActTarget): number => (isCoveredSave(opt) ? cover : 0);

/** Whether a saving throw is failed: by the DM's word, by its total, or without a roll. Null while nobody knows. */
function isFailed(
  word: boolean | undefined,
  rolled: DiceTotal | undefined,
  save: { ability?: AbilityKey; dc?: number },
  mini: Mini | null,
  scene: Scene,
): boolean | null {
  if (word !== undefined || !mini) return word ?? null;
  if (save.ability && mini.conds && saveMode({ saver: mini, ability: save.ability }).autoFail) return true;
  return rolled ? !passes(rolled.total, save.dc, mini, scene) : null;
}

/** Whether a saving throw's total is enough. Exhaustion counts here, since no sheet has it in its bonus. */
export const passes = (total: number, dc = 0, mini: Mini, scene: Scene): boolean =>
  total - 2 * wearinessOf(mini, scene) >= dc;

/** Whether this target fails the option's own save, or the save that a hit asks for. */
export function failedBy(act: Act, target: ActTarget, scene: Scene): boolean | null {
  const mini = miniOf(scene, target.id);
  const failed =
    act.opt.kind === "attack"
      ? isFailed(target.failed, target.save, act.opt.onHit?.save ?? {}, mini, scene)
      : isFailed(target.hit, target.d20, { ...act.opt, dc: (act.opt.dc ?? 0) - saveCover(act, target) }, mini, scene);
  return failed && target.resisted === true ? false : failed;
}

/** Whether a hit asks its target for a save at once. */
export function asksSave({ onHit, riders = [] }: Option): boolean {
  return Boolean(onHit?.save) && (onHit?.saved === true || riders.some(({ when }) => when === "save"));
}

/** What a hit or a failed save does to this target; null for nothing. */
export function effectOn(act: Act, target: ActTarget, scene: Scene): Effect | null {
  if (act.opt.kind === "save") return failedBy(act, target, scene) ? (act.opt.onFail ?? null) : null;
  if (act.opt.kind !== "attack" || !hitOn(act, target, scene).hit) return null;
  const { onHit = null } = act.opt;
  return onHit?.saved && failedBy(act, target, scene) !== true ? null : onHit;
}

const KIND =
  "aberration|beast|celestial|construct|dragon|elemental|fey|fiend|giant|humanoid|monstrosity|ooze|plant|undead";
const AGAINST_KIND = new RegExp(`^if the target is an? (${KIND})(?: or an? (${KIND}))?$`, "i");

/** Whether the target is of the kind that a rider's words name. Null without a stat block, and for any other words. */
function isOfKind({ label }: DamageRider, target: Mini | null, scene: Scene): boolean | null {
  const [, ...kinds] = AGAINST_KIND.exec(label) ?? [];
  const row = beastAt(target, scene)?.row;
  const own = (row?.base_type ?? row?.type ?? "").toLowerCase();
  return own && kinds.length ? kinds.some((kind) => kind && own.includes(kind.toLowerCase())) : null;
}

/** Which riders of an attack count. Null for one that the DM has to judge. */
export function ridersOn(act: Act, target: ActTarget, scene: Scene): (boolean | null)[] {
  const [actor, mini] = [miniOf(scene, act.by), miniOf(scene, target.id)];
  const { alts = [], riders = [] } = act.opt;
  const ctx: RiderContext = {
    mode: target.mode ?? "",
    actor,
    target: mini,
    targetPc: charIdOf(mini) !== null,
    alt: alts[target.alt ?? -1] ?? null,
  };
  const isThrown = actor && mini ? distFt(actor, mini) > (act.opt.range?.reach ?? 0) : false;
  const holds = (rider: DamageRider) => {
    if (rider.melee && isThrown) return false;
    if (rider.when === "save") return failedBy(act, target, scene) !== false || rider.half === true;
    if (rider.when === "tick") return false;
    if (rider.when === "ask") return isOfKind(rider, mini, scene);
    return rider.when === "sneak" ? sneaks(act, target, scene) : riderHolds(rider.when, ctx);
  };
  return riders.map((rider, i) => target.riders?.[i] ?? holds(rider));
}

/** Whether the hit is the turn's Sneak Attack. A player may have kept it for later. */
function sneaks(act: Act, target: ActTarget, scene: Scene): boolean {
  if (act.charId && !target.dmg?.rider) return false;
  const first = act.targets.find((one) => (act.charId ? one.dmg?.rider : hitOn(act, one, scene).hit));
  return sneakOk({
    mode: target.mode ?? "",
    attacker: miniOf(scene, act.by),
    target: miniOf(scene, target.id),
    minis: scene.board.minis,
    combat: scene.board.combat,
    used: first !== target,
  }).ok;
}

/** Whether a creature takes less from saves of its kind: nothing for a success, half for a failure. */
export function evades(mini: Mini, { ability, halfOnSave }: Option, scene: Scene): boolean {
  if (ability !== "dex" || !halfOnSave) return false;
  if (editionOf(mini, scene) === "one" && INCAP.some((id) => hasCond(mini, id))) return false;
  const own = heroAt(mini, scene)?.sheet.features ?? beastAt(mini, scene)?.row.traits_list ?? [];
  return own.some((feature) => feature.name?.trim().toLowerCase() === "evasion");
}

/** What a creature rolls for a save, against a spell or not, and how; null when only its player or the DM can tell. */
export function saveRoll(mini: Mini, ability: AbilityKey, isSpell: boolean, scene: Scene) {
  const bonus = saveOf(mini, ability, scene);
  const resists = isSpell && (beastAt(mini, scene)?.row.traits_list ?? []).some(isMagicResistance);
  const { adv, dis } = saveMode({ saver: mini, ability, edition: editionOf(mini, scene) || null });
  const reasons = { adv: [...adv, ...(resists ? ["Magic Resistance"] : [])], dis };
  const mode = reasons.adv.length && !dis.length ? "adv" : dis.length && !reasons.adv.length ? "dis" : "";
  return { bonus, mode: mode as "adv" | "dis" | "", reasons };
}

const isMagicResistance = (trait: { name?: string | null }) => /^magic resistance\b/i.test(trait.name ?? "");
