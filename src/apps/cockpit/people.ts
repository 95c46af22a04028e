// Who stands behind a token, and the numbers that a fight asks of it: a character's from its sheet, a creature's from its stat
// block. Whoever has neither is judged by the DM.
import type { AbilityKey, Edition } from "../../catalogue/rows";
import { acBonus } from "../../combat/buffs";
import { saveBonus, strikeReach } from "../../combat/creature";
import { hasMark } from "../../combat/held";
import { cursingOf, optionsWith } from "../../combat/laterdeeds";
import { hasCond } from "../../combat/modes";
import type { Option } from "../../combat/options";
import { type Defences, withRage } from "../../combat/resolve";
import { creatureFor } from "../../combat/rules";
import { type CreatureState, canUse, newTurn, type UseCheck } from "../../combat/turn";
import type { Mini, Turn } from "../../core/board/types";
import type { Beast, Hero, Scene } from "./types";

/** The id of the character whose own token this is; null for any other. */
export function charIdOf(mini: Pick<Mini, "id"> | null | undefined): string | null {
  return mini?.id.startsWith("pc:") ? mini.id.slice(3) : null;
}

/** The character behind a token; null for a creature, and while its sheet could not be read. */
export function heroAt(mini: Mini | null | undefined, scene: Scene): Hero | null {
  return scene.heroes.get(charIdOf(mini) ?? "") ?? null;
}

/** The stat block behind a token, or null. */
export function beastAt(mini: Mini | null | undefined, scene: Scene): Beast | null {
  return (!charIdOf(mini) && scene.beasts.get(mini?.monster ?? "")) || null;
}

/** The printing by which a creature casts. */
export function editionOf(mini: Mini | null | undefined, scene: Scene): Edition | "" {
  return (heroAt(mini, scene)?.ch ?? beastAt(mini, scene)?.row)?.edition ?? "";
}

/** Armour class with what lies on the token; null when nobody knows it. */
export function armourOf(mini: Mini, scene: Scene): number | null {
  const own = heroAt(mini, scene)?.sheet.ac ?? beastAt(mini, scene)?.row.ac;
  return typeof own === "number" ? own + acBonus(mini) : null;
}

/** What a creature adds to a saving throw; null when nobody knows it. */
export function saveOf(mini: Mini, ability: AbilityKey, scene: Scene): number | null {
  const hero = heroAt(mini, scene);
  if (hero) return hero.sheet.saves[ability] ?? 0;
  const beast = beastAt(mini, scene);
  return beast ? saveBonus(beast.row, ability) : null;
}

/** What a creature resists now. */
export function defencesAt(mini: Mini, scene: Scene): Defences {
  const hero = heroAt(mini, scene);
  const resist = Object.fromEntries((hero?.sheet.resistances ?? []).map(({ type }) => [type, ""]));
  const own = beastAt(mini, scene)?.defences ?? { resist };
  const now = hasMark(mini, "Rage") ? withRage(own) : own;
  return hasCond(mini, "petrified") ? { ...now, resist: { ...now.resist, all: "" } } : now;
}

/** Levels of exhaustion that take 2 each from a d20. The 2014 rules know disadvantage instead. */
export function wearinessOf(mini: Mini, scene: Scene): number {
  if (editionOf(mini, scene) === "classic") return 0;
  return Number(heroAt(mini, scene)?.ch.exhaustion ?? mini.exh) || 0;
}

const SIZES = ["tiny", "small", "medium", "large", "huge", "gargantuan"];

/** How large a creature is: 0 for tiny, 5 for gargantuan. Without a sheet or stat block its base tells. */
export function sizeAt(mini: Mini, scene: Scene): number {
  const own = heroAt(mini, scene)?.sheet.size ?? beastAt(mini, scene)?.row.size ?? "";
  const known = SIZES.findIndex((size) => own.toLowerCase().startsWith(size));
  return known >= 0 ? known : mini.cells + 1;
}

/** Feet within which a creature strikes whoever walks away. */
export function reachAt(mini: Mini, scene: Scene): number {
  const hero = heroAt(mini, scene);
  return hero ? strikeReach(hero.options) : (beastAt(mini, scene)?.reach ?? 5);
}

/** A creature as the turn rules read it, with what the DM has spent for a character. */
export function creatureAt(mini: Mini, scene: Scene): CreatureState {
  const hero = heroAt(mini, scene);
  const { minis, combat } = scene.board;
  if (hero) return creatureFor(mini, hero.ch, combat?.pcUse, minis);
  return { ...mini, cursing: cursingOf(mini.concOn, mini.id, minis) };
}

/** What a creature can do: by its sheet or stat block, and by what somebody's spell lends it. */
export function optionsAt(mini: Mini | null | undefined, scene: Scene): Option[] {
  const own = heroAt(mini, scene)?.options ?? beastAt(mini, scene)?.options ?? [];
  return optionsWith(own, mini, mini && turnOf(mini, scene));
}

/** A creature's full turn, by its sheet or stat block. */
export function freshTurn(mini: Mini, scene: Scene): Turn {
  return newTurn(creatureAt(mini, scene), heroAt(mini, scene)?.sheet ?? beastAt(mini, scene)?.row);
}

/** The running turn when it is this creature's. */
export function turnOf(mini: Mini, scene: Scene): Turn | null {
  const { combat } = scene.board;
  const turn = combat?.active && combat.order[combat.turnIdx]?.miniId === mini.id ? combat.turn : null;
  return turn?.miniId === mini.id ? turn : null;
}

/** Whether a creature can use an option now: on its turn by what is left of it, outside it what needs no turn. */
export function usable(mini: Mini, opt: Option, scene: Scene): UseCheck {
  const fresh = freshTurn(mini, scene);
  const isFree = opt.slot === "reaction" || opt.slot === "legendary" || !scene.board.combat?.active;
  const turn = turnOf(mini, scene) ?? (isFree ? fresh : { ...fresh, action: 0, bonus: 0, attacks: 0 });
  return canUse(turn, opt, creatureAt(mini, scene));
}
