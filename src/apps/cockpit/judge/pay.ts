// What an act costs its user, and what it lays on the board by being done at all.

import { spellOfMark } from "../../../combat/buffs/marks";
import { areaStyle } from "../../../combat/effects";
import { isHideCond } from "../../../combat/modes";
import { areaOf } from "../../../combat/rules";
import { spend, type UseCost } from "../../../combat/turn";
import type { Mini } from "../../../core/board/types";
import type { Draft } from "../draft";
import { AREA, addMark, concentrationKey, dropMarks, endConditions, endKeptUp } from "../lasting";
import { charIdOf, creatureAt, editionOf, freshTurn, turnOf } from "../people";
import type { Act } from "../types";
import { outlineOf } from "./whom";

/** Takes off the board what the act costs. */
export function pay(act: Act, draft: Draft): void {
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
  if (opt.begins) {
    dropMarks(draft, mini.id, (mark) => spellOfMark(mark) === spellOfMark(opt.begins!));
    addMark(draft, mini.id, opt.begins, opt.concentration && mini.id);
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
]);

/** Counts what the DM spends for a character, whose sheet only its phone writes. */
function payFor(mini: Mini, cost: UseCost, draft: Draft): void {
  const charId = charIdOf(mini);
  const pcUse = draft.scene.board.combat?.pcUse ?? {};
  const own = { ...pcUse[charId ?? ""] };
  const spent: [key: string | undefined, n: number][] = [
    [cost.slot && `${cost.store === "pactSlots" ? "pact" : "slot"}:${cost.slot}`, 1],
    [cost.res, cost.n ?? 1],
  ].filter((one): one is [string, number] => Boolean(one[0]));
  if (!charId || !spent.length) return;
  for (const [key, n] of spent) own[key!] = (own[key!] ?? 0) + n;
  draft.fight({ pcUse: { ...pcUse, [charId]: own } });
}

/** What tells of whoever walks into an area or through it, so that it lies there for a while. */
const LASTS =
  /\b(?:enters?|comes? into|moves? into) (?:it|the|its)\b|\bends? its turn (?:in|there)|\b(?:difficult terrain|(?:heavily|lightly) obscured)\b/i;

/** Shows the act's area: as a flash, or as a zone until its caster's concentration ends or the DM takes it away. */
function layArea({ id, by, opt, area }: Act, draft: Draft): void {
  if (!areaOf(opt) || !area) return;
  const spell = opt.id.startsWith("s:") ? draft.scene.spell(opt.name, editionOf(draft.mini(by), draft.scene)) : null;
  const isBrief = /^instant/i.test(spell?.duration ?? "");
  const isOver = isBrief || opt.overcomes !== undefined; // whom it takes is marked
  const stays = !isOver && (opt.kind === "effect" || LASTS.test((spell?.description ?? "").replace(/\s+/g, " ")));
  const key = opt.concentration ? `${concentrationKey(by, opt.name)}|` : AREA;
  const style = areaStyle(opt);
  const fx = {
    id: `${key}${id.slice(-12)}`,
    ...outlineOf(opt, area, draft.mini(by)),
    style,
    mode: stays ? ("zone" as const) : ("burst" as const),
    scorch: !stays && style === "fire",
  };
  draft.send({ t: "fx:add", fx });
}
