// What the DM's window asks of players and tells them, as it first goes out: rolls, hits and heals, reactions, rests. What
// becomes of it is told by prompts.
import { canReact } from "../../combat/move";
import type { Option } from "../../combat/options";
import { distFt } from "../../combat/range";
import { canUse } from "../../combat/turn";
import type { Mini } from "../../core/board/types";
import type { MessageOf, RestKind } from "../../core/bus/types";
import { newId } from "../../core/chance";
import { creatureAt, freshTurn } from "./people";
import type { Act, Prompt, PromptMessage, Scene } from "./types";

/** The fields of a prompt's message that its maker chooses. */
export type PromptWords<T extends PromptMessage["t"]> = Omit<MessageOf<T>, "t" | "id" | "_mid">;

/** How long a player may think about a reaction, in ms. */
export const REACT_MS = 20_000;

const OPTIONS_MAX = 8;

/** Asks for a roll. Its DC stays here. */
export function askRoll(
  words: PromptWords<"roll:ask">,
  more: Pick<Prompt, "dc" | "act" | "ends">,
  now: number,
): Prompt {
  const id = `roll:${newId()}`;
  return { id, at: now, msg: { t: "roll:ask", id, ...words }, ...more, waits: [words.charId] };
}

/**
 * Tells of a hit, a heal or anything else that changes a character's hit points. Creatures go by their public names. What
 * leaves the player nothing to take or to read, such as a miss, waits for no answer: it goes out once.
 */
export function tell(words: PromptWords<"hit:note">, now: number): Prompt {
  const id = `hit:${newId()}`;
  const { kind, n, cond, saved, charId } = words;
  const counts = kind === "stable" || (kind !== "miss" && (n > 0 || (Boolean(cond) && saved !== true)));
  return { id, at: now, msg: { t: "hit:note", id, ...words }, waits: counts ? [charId] : [] };
}

/** Calls a rest. */
export function callRest(kind: RestKind, charIds: readonly string[], now: number): Prompt {
  const id = `rest:${newId()}`;
  return { id, at: now, msg: { t: "rest:call", id, kind, charIds: [...charIds] }, waits: [...charIds] };
}

/** When a reaction answers a hit: "when you are hit by an attack", "when an attacker that you can see hits you". */
const ON_HIT =
  /\b(?:you are hit|hits? you|damages? you|you take damage|deals? damage to you|attack roll against you)\b/i;

/** The reactions that a trigger allows, each as it would be used. */
const FITTING: Readonly<Record<"hit" | "leave", (opt: Option) => Option | null>> = {
  hit: (opt) => (opt.slot === "reaction" && !opt.std && ON_HIT.test(opt.text.replace(/\s+/g, " ")) ? opt : null),
  leave: (opt) =>
    opt.id.startsWith("w:") && opt.kind === "attack" && opt.range?.reach ? { ...opt, slot: "reaction" } : null,
};

/** What hits somebody, and whose attack it is. */
export type Blow = Pick<Act, "by" | "opt" | "unseen">;

/** What only answers somebody in sight: "an attacker that you can see". */
const IN_SIGHT = /\byou can see\b/i;

const BODILY = new Set(["bludgeoning", "piercing", "slashing"]);

/** Whether a reaction is one against such a hit. */
function answers({ against, text }: Option, { by, opt, unseen }: Blow, mini: Mini, scene: Scene): boolean {
  if (unseen && IN_SIGHT.test(text.replace(/\s+/g, " "))) return false;
  if (against === "blows") return opt.dmg.some(({ type }) => BODILY.has(type?.toLowerCase() ?? ""));
  if (against !== "missiles") return true;
  const ft = distFt(
    mini,
    scene.board.minis.find(({ id }) => id === by),
  );
  return !opt.id.startsWith("s:") && Boolean(opt.range?.normal) && ft > (opt.range?.reach ?? 0);
}

/** The reactions that a character can take now; none without its sheet. */
export function reactionsTo(trigger: "hit" | "leave", charId: string, scene: Scene, blow?: Blow): Option[] {
  const mini = scene.board.minis.find((one) => one.id === `pc:${charId}`);
  const hero = scene.heroes.get(charId);
  if (!mini || !hero || !canReact(mini)) return [];
  const [turn, creature] = [freshTurn(mini, scene), creatureAt(mini, scene)];
  return hero.options
    .flatMap((opt) => FITTING[trigger](opt) ?? [])
    .filter((opt) => canUse(turn, opt, creature).ok && (!blow || answers(opt, blow, mini, scene)))
    .slice(0, OPTIONS_MAX);
}

/** Offers the reactions that a character can take now; null when there are none. */
export function askReaction(
  o: { charId: string; trigger: "hit" | "leave"; from: string; act?: Prompt["act"]; blow?: Blow },
  scene: Scene,
  now: number,
): Prompt | null {
  const { charId, trigger, from, act, blow } = o;
  const options = reactionsTo(trigger, charId, scene, blow).map((opt) => opt.id);
  if (!options.length) return null;
  const id = `react:${newId()}`;
  const expires = now + REACT_MS;
  // Whoever is hidden stays so.
  const seen = scene.board.minis.some((mini) => mini.id === from && !mini.hidden) ? from : "";
  const msg = { t: "react:ask" as const, id, charId, trigger, from: seen, options, expires, waitMs: REACT_MS };
  return { id, at: now, msg, ...(act && { act }), waits: [charId] };
}
