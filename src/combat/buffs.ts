// Spells that lie on a token as a mark, such as Bless, and what a mark does.

import type { SpellRow } from "../catalogue/rows";
import type { Mini } from "../core/board/types";
import { keyOf, listOf } from "./options";
import { oneLine } from "./text";

export { acBonus, markDice } from "./buffs/marks";

/** How many creatures a spell takes. */
export interface TargetCount {
  targets: number; // at its own level
  perLevel: number; // more for each slot level
  from: number; // counted above this slot level; 0 when there are none
}

/** What a spell lays on its targets. */
export interface Buff extends TargetCount {
  mark: string; // on every target; "" for none
  failMark: string; // only on those that fail their save; "" for none
}

/** Marks that end with their setter's turn, as the changes of one token. */
export interface TurnMarkPatch {
  id: string; // of the token
  name: string; // "" when it has none
  marks: string[] | null; // what is left, null for none
  markBy: Record<string, string> | null; // likewise, who set them
  ended: string[]; // the marks that ended
}

/** Spells that lay a mark, by their key. */
const BUFFS = new Map<string, Partial<Pick<Buff, "mark" | "failMark">>>([
  ["bless", { mark: "Bless" }],
  ["shield-of-faith", { mark: "Shield of Faith" }],
  ["hex", { mark: "Hex" }],
  ["hunters-mark", { mark: "Hunter's Mark" }],
  ["haste", { mark: "Haste" }],
  ["divine-favor", { mark: "Divine Favor" }],
  ["bane", { failMark: "Bane" }],
  ["slow", { failMark: "Slow" }],
]);

/** Marks that last until the end of their setter's next turn. Others go with its concentration or by hand. */
const MARK_TURN = new Set(["shimmering shield", "steady aim"]);

/** Marks that last until their bearer's next turn. */
const MARK_ROUND = /^(?:shield|dodge|reckless|ready\b.*)$/i;

const NUMBERS = "one two three four five six seven eight nine ten twelve".split(" ");
const UP_TO = new RegExp(`\\bup to (${NUMBERS.join("|")}|\\d+) (?:[\\w-]+ )?(?:creatures|targets)\\b`, "i");
const PER_LEVEL =
  /\b(?:target|affect) (one|two|three|\d+) additional (?:\w+ )?(?:creature|humanoid|target)s? for each (?:spell )?slot level above (?:the )?(\d)/i;

const counted = (word: string) =>
  Number(word) || (word.toLowerCase() === "twelve" ? 12 : NUMBERS.indexOf(word.toLowerCase()) + 1);

/** The number of targets that a spell's text names, or null. */
export function parseTargets(desc: string | null | undefined): TargetCount | null {
  const text = oneLine(desc);
  const own = UP_TO.exec(text)?.[1];
  const [, more, from] = PER_LEVEL.exec(text) ?? [];
  if (!own && !more) return null;
  return { targets: own ? counted(own) : 1, perLevel: more ? counted(more) : 0, from: Number(from ?? 0) };
}

/** The marks and targets of a spell; null when it has neither. */
export function buffFor(name: string, spell?: Pick<SpellRow, "description"> | null): Buff | null {
  const known = BUFFS.get(keyOf(name));
  const count = parseTargets(spell?.description);
  if (!known && !count) return null;
  return { mark: "", failMark: "", targets: 1, perLevel: 0, from: 0, ...known, ...count };
}

/** Whether a mark lasts until the end of its setter's next turn. */
export function isTurnMark(mark: string): boolean {
  return MARK_TURN.has(mark.toLowerCase());
}

/** Whether a mark ends when its bearer's turn begins. */
export function endsAtStart(mark: string): boolean {
  return MARK_ROUND.test(mark);
}

/** What ends on the tokens when this creature's turn ends. */
export function turnMarksEnding(minis: readonly Mini[], enderId: string | null | undefined): TurnMarkPatch[] {
  if (!enderId) return [];
  return listOf(minis).flatMap((m) => {
    const setters = Object.entries(m?.markBy ?? {});
    const ended = setters.filter(([mark, by]) => by === enderId && isTurnMark(mark)).map(([mark]) => mark);
    if (!ended.length) return [];
    const over = new Set(ended.map((mark) => mark.toLowerCase()));
    const marks = (m.marks ?? []).filter((mark) => !over.has(mark.toLowerCase()));
    const left = setters.filter(([mark]) => !ended.includes(mark));
    return [
      {
        id: m.id,
        name: m.name || "",
        marks: marks.length ? marks : null,
        markBy: left.length ? Object.fromEntries(left) : null,
        ended,
      },
    ];
  });
}
