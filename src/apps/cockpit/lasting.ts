// What lies on a token for a while, and what ends it: conditions, grapples, marks, and all that a concentration keeps up.

import { buffFor, isTurnMark } from "../../combat/buffs";
import { blowEnds, spellOfMark } from "../../combat/buffs/marks";
import type { Effect } from "../../combat/effects";
import { releases, withGrappler } from "../../combat/grapple";
import { conditionsOf } from "../../combat/held";
import { isHideCond } from "../../combat/modes";
import { type Option, slug } from "../../combat/options";
import { withSpeed } from "../../combat/turn";
import type { AbilityCode, ConditionEntry, ConditionId, Mini } from "../../core/board/types";
import type { Draft } from "./draft";
import { beastAt, creatureAt, heroAt, reachAt, turnOf } from "./people";

const MARKS_MAX = 8;
const MARK_LENGTH = 24;

/** What keeps a condition or an area up: a creature's concentration on a spell. */
export const concentrationKey = (miniId: string, spell: string) => `${miniId}|${slug(spell)}`;

/** How the ids of areas begin that no concentration keeps up. */
export const AREA = "area|";

/** Gives a creature these conditions in place of all that it had. Its speed of the running turn follows. */
export function setConditions(draft: Draft, id: string, conds: ConditionEntry[]): void {
  draft.set(id, { conds });
  const mini = draft.mini(id);
  const turn = mini && turnOf(mini, draft.scene);
  if (!turn) return;
  const source = heroAt(mini, draft.scene)?.sheet ?? beastAt(mini, draft.scene)?.row;
  const now = withSpeed(turn, creatureAt(mini, draft.scene), source);
  if (now.move.speed !== turn.move.speed) draft.fight({ turn: now });
}

/** Takes the conditions off for which `test` holds; whether there were any. */
export function endConditions(draft: Draft, id: string, test: (entry: ConditionEntry) => boolean): boolean {
  const held = conditionsOf(draft.mini(id));
  const left = held.filter((entry) => !test(entry));
  if (left.length < held.length) setConditions(draft, id, left);
  return left.length < held.length;
}

/** Where an effect comes from. */
export interface Cause {
  by: string; // token id of who did it
  opt: Option; // with what
  cond?: ConditionId; // the one chosen, where the effect leaves a choice
}

/** Lays an effect on a creature. What it is immune to stays away. Answers the conditions that it got. */
export function layEffect(draft: Draft, id: string, effect: Effect, { by, opt, cond }: Cause): ConditionId[] {
  const mini = draft.mini(id);
  if (!mini) return [];
  const immune = beastAt(mini, draft.scene)?.immune ?? [];
  const meant = effect.choose ? [cond ?? effect.conds[0]] : effect.conds;
  const isTooLarge = mini.cells > (effect.cells ?? mini.cells);
  const given = isTooLarge ? [] : effect.conds.filter((one) => meant.includes(one) && !immune.includes(one));
  if (effect.reveal && mini.hidden) draft.set(id, { hidden: false, reveal: mini });
  const kept = conditionsOf(mini).filter(
    (entry) => !given.includes(entry.id) && !(effect.endInvisible && isHideCond(entry)),
  );
  const entries = given.map((one) => entryOf(one, effect, by, opt));
  if (entries.length || kept.length < conditionsOf(mini).length) setConditions(draft, id, [...kept, ...entries]);
  if (effect.mark) addMark(draft, id, effect.mark, by);
  return given;
}

/** Ends the note of a condition whose later saves hurt whoever fails them. */
export const LATER = "for each save that fails";

function entryOf(id: ConditionId, effect: Effect, by: string, opt: Option): ConditionEntry {
  const ability = effect.save?.ability ?? opt.ability;
  const dc = effect.save?.dc ?? opt.dc;
  const repeats = effect.repeat && !effect.thrice && ability && dc;
  const later = effect.later?.map(({ dice, type }) => `${dice} ${type}`).join(", ");
  const note = later ? `${later} ${LATER}` : effect.thrice ? "saves each turn: three of a kind decide" : "";
  const entry: ConditionEntry = {
    id,
    rounds: effect.rounds,
    save: repeats ? { abil: ability.toUpperCase() as AbilityCode, dc } : null,
    ...(note && { note }),
    ...(repeats && opt.id.startsWith("s:") && { magic: true as const }),
  };
  // biome-ignore lint/suspicious/noThenProperty: the name that stored boards have; no promise holds a condition
  if (effect.then) entry.then = effect.then;
  const kept = opt.concentration ? opt.name : opt.upkeep;
  if (kept) entry.cby = concentrationKey(by, kept);
  // What a grapple does besides goes with it.
  if (id !== "grappled" && effect.conds.includes("grappled")) entry.by = by;
  return withGrappler(entry, by, effect.esc || null);
}

/** Ends a grapple, with what it did besides. */
export function letGo(draft: Draft, id: string): void {
  const by = conditionsOf(draft.mini(id)).find((entry) => entry.id === "grappled")?.by;
  endConditions(draft, id, (entry) => entry.id === "grappled" || (Boolean(by) && entry.by === by));
}

/** Ends every grapple whose grappler is gone, down or too far away. */
export function endGrapples(draft: Draft): void {
  const { scene } = draft;
  for (const { id, why } of releases(scene.board.minis, (mini) => reachAt(mini, scene))) {
    draft.say(`${draft.mini(id)?.name} is free: ${why}.`);
    letGo(draft, id);
  }
}

/** Lays a mark on a token. With `by` it ends with that creature's concentration or turn. */
export function addMark(draft: Draft, id: string, text: string, by?: string): void {
  const mini = draft.mini(id);
  const mark = text.slice(0, MARK_LENGTH).trim();
  if (!mini || !mark) return;
  const others = (mini.marks ?? []).filter((one) => one.toLowerCase() !== mark.toLowerCase());
  const marks = [...others.slice(1 - MARKS_MAX), mark];
  const setters = Object.entries(mini.markBy ?? {}).filter(([one]) => others.includes(one));
  draft.set(id, { marks, markBy: Object.fromEntries(by ? [...setters, [mark, by]] : setters) });
}

/** Takes the marks off for which `test` holds. */
export function dropMarks(draft: Draft, id: string, test: (mark: string) => boolean): void {
  const { marks = [], markBy = {} } = draft.mini(id) ?? ({} as Partial<Mini>);
  const left = marks.filter((mark) => !test(mark));
  if (left.length === marks.length) return;
  const setters = Object.entries(markBy).filter(([mark]) => left.includes(mark));
  draft.set(id, { marks: left, markBy: setters.length ? Object.fromEntries(setters) : null });
}

/**
 * Ends what a creature's concentration keeps up, conditions, marks and areas: of one spell, or all of it. Its token is left as
 * it is, since a phone may have begun to concentrate on something else.
 */
export function endKeptUp(draft: Draft, id: string, spell?: string): void {
  const key = spell ? concentrationKey(id, spell) : `${id}|`;
  const buff = spell ? buffFor(spell) : null;
  const isIts = (kept: string | undefined) => (spell ? kept === key : kept?.startsWith(key) === true);
  for (const other of draft.scene.board.minis) {
    endConditions(draft, other.id, (entry) => isIts(entry.cby));
    dropMarks(draft, other.id, (mark) => {
      const own = other.markBy?.[mark] === id && !isTurnMark(mark) && !blowEnds(mark);
      return own && (!spell || spellOfMark(mark) === spell || mark === buff?.mark || mark === buff?.failMark);
    });
  }
  for (const area of draft.scene.board.fx) {
    if (area.id.startsWith(spell ? `${key}|` : key)) draft.send({ t: "fx:del", id: area.id });
  }
}

/** Ends a creature's concentration, with all that it kept up. */
export function dropConcentration(draft: Draft, id: string): void {
  const mini = draft.mini(id);
  if (!mini) return;
  endKeptUp(draft, id);
  if (mini.conc || mini.concOn) draft.set(id, { conc: false, concOn: "" });
}
