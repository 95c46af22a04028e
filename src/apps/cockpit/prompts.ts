// What becomes of what the DM's window asked of players and told them, which begins in ask. A prompt is repeated under its id
// until it is answered, and a phone that has dealt with it answers again.
import type { AbilityKey } from "../../catalogue/rows";
import { downOf } from "../../combat/down";
import { signed } from "../../combat/options";
import { concDC } from "../../combat/resolve";
import { staleDeathAsks } from "../../combat/sneak";
import type { Mini } from "../../core/board/types";
import type { DiceTotal, MessageOf } from "../../core/bus/types";
import { askRoll, REACT_MS } from "./ask";
import { joined } from "./draft";
import { beginReaction } from "./judge";
import { passes } from "./judge/outcome";
import { heroAt } from "./people";
import { endConcentration, type Seat, saveEnded, seat } from "./turns";
import type { Deed, Known, Prompt, PromptEnd, PromptMessage, Scene } from "./types";

/** An answer from a phone. */
export type PromptReply = MessageOf<"roll:report" | "hit:ack" | "react:ans" | "rest:taken">;

/** How often a prompt goes out by itself: in its first half-minute, and from then on, in ms. */
const REPEAT_MS = 5000;
const OFTEN_FOR_MS = 30_000;
const SELDOM_MS = 30_000;

/** How long after a reaction's time an answer may still be on its way, in ms. */
const LATE_MS = 2000;

/** The prompt that an answer belongs to. A rest is found by character and kind, since its answer has an id of its own. */
export function promptOf(list: readonly Prompt[], msg: PromptReply): Prompt | null {
  const isFor = ({ id, msg: asked, waits }: Prompt) => {
    if (msg.t === "rest:taken") return asked.t === "rest:call" && asked.kind === msg.kind && waits.includes(msg.charId);
    if (msg.t !== "roll:report") return id === msg.id && "charId" in asked && asked.charId === msg.charId;
    if (asked.t !== "roll:ask") return false;
    // Initiative that a player rolled without waiting for the card counts too.
    const isFirst = !msg.ask && asked.kind === "initiative" && msg.kind === "initiative" && waits.length > 0;
    return (id === msg.ask || isFirst) && (!msg.owner || asked.charId === msg.owner);
  };
  return list.find(isFor) ?? null;
}

/** What an answer comes to. */
export interface Heard {
  deed: Deed; // the prompt as it stands now, and what follows: a verdict, a condition's end, a reaction's act, concentration
  known?: Known; // for the act that waits
}

const over = (p: Prompt, now: number, by: PromptEnd | null, more: Partial<Prompt> = {}): Prompt => ({
  ...p,
  ...more,
  waits: [],
  over: { at: now, by },
});

/** Takes an answer. A second one to a prompt that is over changes nothing, but for an amount after "Not now". */
export function hear(p: Prompt, msg: PromptReply, scene: Scene, now: number): Heard {
  const asked = p.msg;
  // A hit may have been taken just as the DM took it back.
  if (p.over?.by?.t === "hit:note" && asked.t === "hit:note" && msg.t === "hit:ack" && msg.took > 0 && !p.took) {
    const taken = { ...p, took: msg.took, lost: lossOf(asked.charId, msg.took, scene) };
    return { deed: { prompts: hurts(asked) ? [taken, makeGood(taken, asked, now)] : [taken] } };
  }
  if (p.over) return { deed: {} };
  if (asked.t === "roll:ask" && msg.t === "roll:report") {
    return rolled(p, asked, { total: msg.total, faces: msg.rolls }, null, scene, now);
  }
  if (asked.t === "hit:note" && msg.t === "hit:ack") return { deed: took(p, asked, msg.took, scene, now) };
  if (asked.t === "react:ask" && msg.t === "react:ans") return reacted(p, asked, msg, scene, now);
  if (asked.t !== "rest:call" || msg.t !== "rest:taken") return { deed: {} };
  return { deed: passOver(p, msg.charId, now) };
}

/** Whether an effect passes its target by when the save against it is withdrawn: a caster may spare friends. */
export const canLeaveOut = ({ msg, act }: Prompt): boolean =>
  msg.t === "roll:ask" && msg.kind === "save" && act?.what === "d20";

/** Waits no longer for one of those who were called to rest. */
export function passOver(p: Prompt, charId: string, now: number): Deed {
  const waits = p.waits.filter((id) => id !== charId);
  return { prompts: [waits.length ? { ...p, waits } : over(p, now, null)] };
}

/**
 * Ends a prompt from here: withdrawn, rolled or typed by the DM with this total, or waited for too long. The player is told
 * why; null for what nobody wants any more, which goes without a word.
 */
export function end(
  p: Prompt,
  why: NonNullable<MessageOf<"roll:ask-cancel">["why"]> | null,
  scene: Scene,
  now: number,
  total?: number,
): Heard {
  if (p.over) return { deed: {} };
  const asked = p.msg;
  if (asked.t === "roll:ask") {
    const by: PromptEnd = { t: "roll:ask-cancel", id: p.id, charId: asked.charId, ...(why && { why }) };
    if (total !== undefined) return rolled(p, asked, { total, faces: [] }, by, scene, now);
    return { deed: { prompts: [over(p, now, by)] }, ...(canLeaveOut(p) && { known: { out: true } }) };
  }
  if (asked.t === "hit:note" && hurts(asked)) return { deed: { prompts: [recalled(p, asked, now)] } };
  if (asked.t !== "react:ask") return { deed: { prompts: [over(p, now, null)] } };
  return { deed: unused(p, asked, now), ...(p.act && { known: { reacted: null } }) };
}

// ---------------------------------------------------------------- rolls

const tokenOf = (charId: string, { board }: Scene): Mini | undefined =>
  board.minis.find((mini) => mini.id === `pc:${charId}`);

/** What a roll decides. `by` ends the prompt when its player did not roll. */
function rolled(
  p: Prompt,
  { charId, kind }: MessageOf<"roll:ask">,
  roll: DiceTotal,
  by: PromptEnd | null,
  scene: Scene,
  now: number,
): Heard {
  const mini = tokenOf(charId, scene);
  const isJudged = (kind === "save" || kind === "concentration") && p.dc !== undefined && mini !== undefined;
  const ok = isJudged && passes(roll.total, p.dc, mini, scene);
  const verdict: PromptEnd | null = isJudged ? { t: "roll:ask-verdict", id: p.id, charId, ok } : null;
  const follows: Deed[] = [{ prompts: [over(p, now, by ?? verdict, { total: roll.total })] }];
  if (mini && p.ends) follows.push(saveEnded(mini.id, p.ends, ok, scene));
  if (mini && kind === "concentration" && isJudged && !ok) follows.push(endConcentration(mini.id, scene));
  if (kind === "initiative" && scene.board.combat) {
    follows.push(seat([{ miniId: mini?.id ?? null, charId, init: roll.total }], scene));
  }
  return { deed: joined(...follows), ...(p.act && { known: { [p.act.what]: roll } }) };
}

/** What to roll in a player's place; null when only the player can. Death saves count on the sheet, initiative is theirs. */
export function rollFor({ msg }: Prompt, scene: Scene): string | null {
  if (msg.t !== "roll:ask") return null;
  const sheet = heroAt(tokenOf(msg.charId, scene), scene)?.sheet;
  if (!sheet) return null;
  const { kind, ability = "" } = msg;
  if (kind === "concentration") return `1d20${signed(sheet.saves.con ?? 0)}`;
  if (kind === "save" && ability in sheet.saves) return `1d20${signed(sheet.saves[ability as AbilityKey] ?? 0)}`;
  if (kind !== "check") return null;
  const bonus = sheet.skillMod[ability as keyof typeof sheet.skillMod] ?? sheet.mods[ability as AbilityKey];
  return bonus === undefined ? null : `1d20${signed(bonus)}`;
}

/** The initiative that players have rolled for a fight that is about to begin: each what was asked last. */
export function rolledSeats(list: readonly Prompt[]): Seat[] {
  const newest = new Map(
    list.flatMap(({ msg, total }) =>
      msg.t === "roll:ask" && msg.kind === "initiative" ? [[msg.charId, total] as const] : [],
    ),
  );
  return [...newest].flatMap(([charId, init]) =>
    init === undefined ? [] : [{ miniId: `pc:${charId}`, charId, init }],
  );
}

// ---------------------------------------------------------------- hits and reactions

const hurts = ({ kind }: MessageOf<"hit:note">) => kind === "hit" || kind === "save";

/** A note that nobody has to take any more. What the phone knows of it goes too. */
function recalled(p: Prompt, { t, id, charId, src, from }: MessageOf<"hit:note">, now: number): Prompt {
  const source = { ...(src && { src }), ...(from && { from }) };
  return over(p, now, { t, id, charId, kind: "miss", n: 0, undoes: id, ...source });
}

/** What a hit costs its character, whose token still shows the sheet before it. Temporary hit points go first. */
function lossOf(charId: string, amount: number, scene: Scene): NonNullable<Prompt["lost"]> {
  const { hp = amount, temp = 0 } = tokenOf(charId, scene) ?? {};
  return { hp: Math.min(hp, Math.max(0, amount - temp)), temp: Math.min(amount, temp) };
}

/**
 * What gives back a hit that was taken. A phone that remembers it gives all of it back by itself, any other one has a heal to
 * take.
 */
function makeGood({ lost, took = 0 }: Prompt, { t, id, charId, src }: MessageOf<"hit:note">, now: number): Prompt {
  const { hp, temp } = lost ?? { hp: took, temp: 0 };
  const given = !hp && temp ? { kind: "temp" as const, n: temp } : { kind: "heal" as const, n: hp };
  const back = { t, id: id.replace("hit:", "back:"), charId, ...given, undoes: id };
  return { id: back.id, at: now, msg: { ...back, src: `taken back: ${src ?? "a hit"}`.slice(0, 60) }, waits: [charId] };
}

/** Takes back what a player was told, `p` as far as it is known. What was taken already is made good, or stays by its words. */
export function untell(msg: MessageOf<"hit:note">, p: Prompt | undefined, name: string, now: number): Deed {
  if (!p) return { prompts: [recalled({ id: msg.id, at: now, msg, waits: [] }, msg, now)] };
  if (!p.over) return { prompts: [recalled(p, msg, now)] };
  if (!p.took || p.over.by) return {};
  if (!hurts(msg)) return { text: `${name} keeps the ${p.took}${msg.kind === "temp" ? " temporary" : ""} hit points.` };
  const back = makeGood(p, msg, now);
  return { text: `${name} gets ${backWords(back)}.`, prompts: [back] };
}

/** What a character gets for a hit that was undone. */
export function backWords({ msg }: Prompt): string {
  if (msg.t !== "hit:note" || !msg.n) return "the death save back";
  return `${msg.n} ${msg.kind === "temp" ? "temporary " : ""}hit point${msg.n === 1 ? "" : "s"} back`;
}

/** "Not now" puts a hit off. Damage that was taken endangers concentration. */
function took(p: Prompt, { kind, n, charId }: MessageOf<"hit:note">, amount: number, scene: Scene, now: number): Deed {
  if (amount <= 0 && n > 0) return p.took === 0 ? {} : { prompts: [{ ...p, waits: [], took: 0 }] };
  const isHurt = amount > 0 && (kind === "hit" || kind === "save");
  const lost = isHurt && { lost: lossOf(charId, amount, scene) };
  const prompts = [over(p, now, null, { took: amount, ...lost })];
  if (isHurt && tokenOf(charId, scene)?.conc) {
    const words = { charId, kind: "concentration" as const, label: "Concentration", ability: "con" };
    prompts.push({ ...askRoll(words, { dc: concDC(amount) }, now), after: p.id });
  }
  return { prompts };
}

function reacted(
  p: Prompt,
  asked: MessageOf<"react:ask">,
  answer: MessageOf<"react:ans">,
  scene: Scene,
  now: number,
): Heard {
  const begun = answer.optId === null ? null : beginReaction(asked, answer, scene, now);
  const known = (optId: string | null) => (p.act ? { known: { reacted: optId } } : {});
  if (!begun) return { deed: unused(p, asked, now), ...known(null) };
  if (!begun.ok) return { deed: unused(p, asked, now, begun.reason), ...known(null) };
  // The act answers under the prompt's id.
  return { deed: { prompts: [over(p, now, null)], acts: [begun.act] }, ...known(answer.optId) };
}

/** A reaction that did not come, or that the rules refuse. */
function unused(p: Prompt, { id, charId }: MessageOf<"react:ask">, now: number, reason?: string): Deed {
  const state = reason ? { state: "refused" as const, reason } : { state: "cancelled" as const };
  const answer: MessageOf<"act:res"> = { t: "act:res", id, charId, kind: "reaction", results: [], ...state };
  return { prompts: [over(p, now, null)], answers: [answer] };
}

// ---------------------------------------------------------------- time

/**
 * A copy of what to send of a prompt now: its message, or its end; null when nothing is due. `sentAt` is 0 after a reload.
 * What waits goes out every 5 s for half a minute, then every 30 s, and whenever a phone says `hello`: a phone whose answer got
 * lost may still hear all that is said, and so never greets again.
 */
export function due(p: Prompt, sentAt: number, now: number, hello: boolean): PromptMessage | PromptEnd | null {
  if (p.over) return p.over.by && (hello || !sentAt) ? structuredClone(p.over.by) : null;
  const isDue = hello || !sentAt || now - sentAt >= (now - p.at <= OFTEN_FOR_MS ? REPEAT_MS : SELDOM_MS);
  if (!isDue || p.took !== undefined) return null;
  const msg = structuredClone(p.msg);
  if (msg.t === "rest:call") msg.charIds = [...p.waits]; // whoever has rested is left in peace
  if (msg.t !== "react:ask") return msg;
  const waitMs = p.at + REACT_MS - now;
  return waitMs > 0 ? { ...msg, waitMs } : null;
}

/**
 * The prompts that are no longer wanted: by a sheet, by a newer one, since their time is up, or with a fight that has just
 * ended. The dead neither rest nor heal.
 */
export function stale(list: readonly Prompt[], scene: Scene, now: number, hasEnded = false): Prompt[] {
  const open = list.filter((p) => !p.over && p.waits.length > 0);
  if (!open.length) return [];
  const rolls = open.flatMap(({ id, msg }) =>
    msg.t === "roll:ask" ? [{ id, charId: msg.charId, spec: { kind: msg.kind } }] : [],
  );
  const held = new Map(
    [...scene.heroes].map(([charId, { ch, sheet }]) => {
      const { s = 0, f = 0 } = ch.hp?.deathSaves ?? {};
      return [charId, { hp: sheet.hpCur, dead: downOf(ch)?.dead === true, ds: { s, f } }] as const;
    }),
  );
  const unneeded = new Set(staleDeathAsks(rolls, held).map(({ id }) => id));
  const isDead = (charId: string) => held.get(charId)?.dead === true;
  const isAgain = (msg: PromptMessage, later: readonly Prompt[]) =>
    later.some(
      (p) => msg.t === "roll:ask" && p.msg.t === msg.t && p.msg.kind === msg.kind && p.msg.charId === msg.charId,
    );
  /** Whoever has not rested by the next call rests with that. */
  const isCalled = (charId: string, later: readonly Prompt[]) =>
    later.some(({ msg }) => msg.t === "rest:call" && msg.charIds.includes(charId));
  return open.filter(({ id, at, msg, waits }, i) => {
    if (msg.t === "react:ask") return now > at + REACT_MS + LATE_MS;
    if (msg.t === "rest:call") return waits.every((charId) => isDead(charId) || isCalled(charId, open.slice(i + 1)));
    if (msg.t === "hit:note") return msg.kind === "heal" && !msg.undoes && isDead(msg.charId);
    if (msg.kind === "concentration") return tokenOf(msg.charId, scene)?.conc !== true;
    if (msg.kind !== "death" && msg.kind !== "initiative") return false;
    return unneeded.has(id) || (msg.kind === "death" && hasEnded) || isAgain(msg, open.slice(i + 1));
  });
}
