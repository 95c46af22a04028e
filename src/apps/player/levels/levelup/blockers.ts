// What Confirm waits for, in the order in which it is told. Pure.

import { ABIL_NAMES, ABILS, bareSpellName } from "../../../../catalogue/data";
import { counted } from "../../../../core/words";
import { kindWord } from "../../../../rules/grants";
import { ownScore } from "../../guide/increases";
import { heldSpellLabels } from "../../guide/spellchooser/held";
import { poolOf } from "../../guide/spellchooser/pool";
import { expertisePicks, missingPicks, owedOptions, pointsOn, previewOwed } from "../levelchoices/owed";
import { type LevelPick, type LevelSpells, levelPool } from "../levelspells/due";
import type { AdvancingClass, LevelTaken } from "./plan";

/** What Confirm may wait for, by the controls that settle it. Options and choices go by their choice id. */
export type LevelNeed =
  | "class"
  | "subclass"
  | `option:${string}`
  | "increase"
  | "feat"
  | "cantrip"
  | "spell"
  | "book"
  | `choice:${string}`
  | "expertise"
  | "featAbility"
  | "featSpells";

/** Something that is missing, in words, and where it is settled. */
export type Blocker = readonly [need: LevelNeed, text: string];

/** Everything that still stops the level. */
export function blockersOf(w: LevelTaken, c: AdvancingClass, due: LevelSpells | null): Blocker[] {
  const { s, plan } = w;
  if (!c.def) return [["class", "Pick the class this level advances"]];
  const found: Blocker[] = [];
  if (c.subDue) found.push(["subclass", `Choose your ${c.slotName}`]);
  for (const { id, feature } of owedOptions(s.char, c))
    if (!plan.options[id]) found.push([`option:${id}`, `Choose your ${feature}`]);
  if (c.isAsi) found.push(...ofIncrease(w));
  if (due) found.push(...ofSpells(w, c, due));

  const owed = previewOwed(w, c);
  if (!owed) return found;
  for (const { id, missing, kind, sourceName } of owed.choices)
    if (missing > 0) found.push([`choice:${id}`, `Choose ${missing} ${kindWord(kind, missing)} (${sourceName})`]);
  const skills = owed.exp ? owed.exp.need - expertisePicks(owed.exp, plan).length : 0;
  if (skills > 0) found.push(["expertise", `Choose ${counted(skills, "more expertise skill")}`]);
  if (owed.featAbility && missingPicks(owed.featAbility, plan))
    found.push(["featAbility", `Choose ${plan.feat}'s ability increase`]);
  for (const { grant } of owed.featGrants)
    if (grant.missing > 0) found.push(["featSpells", `Choose ${plan.feat}: ${grant.missingWords[0]}`]);
  return found;
}

function ofIncrease({ s, plan }: LevelTaken): Blocker[] {
  const { mode, feat, a, b } = plan;
  if (mode === "feat") return feat ? [] : [["feat", "Choose a feat, or switch back to the ability increase"]];
  if (!a && !b) return [["increase", "Pick the ability scores to raise"]];
  if (!a || !b) return [["increase", "Pick both points - the same ability twice gives +2"]];
  const past = ABILS.find((ability) => {
    const points = pointsOn(plan, ability);
    return points > 0 && ownScore(s, ability) + points > 20;
  });
  return past ? [["increase", `${ABIL_NAMES[past]} would go past 20 - raise another`]] : [];
}

function ofSpells(w: LevelTaken, c: AdvancingClass, due: LevelSpells): Blocker[] {
  const { newCantrips, newSpells, newBook } = w.plan;
  const { prepares, book: hasBook } = due.after;
  const book = stillOpen(w, c, due, "book", due.book, newBook);
  const cantrips = stillOpen(w, c, due, "cantrip", due.cantrips, newCantrips);
  // What is copied into the book first can be prepared then.
  const spells =
    prepares && hasBook && book > 0
      ? due.spells - newSpells.length
      : stillOpen(w, c, due, "spell", due.spells, newSpells);
  const found: Blocker[] = [];
  if (cantrips > 0) found.push(["cantrip", `Choose ${counted(cantrips, "more cantrip")}`]);
  if (spells > 0) found.push(["spell", `Choose ${counted(spells, prepares ? "more prepared spell" : "more spell")}`]);
  if (book > 0) found.push(["book", `Copy ${counted(book, "more spell")} into your spellbook`]);
  return found;
}

/** How many picks are missing. Where the catalogue has no more to offer, nobody has to wait for them. */
function stillOpen(
  w: LevelTaken,
  c: AdvancingClass,
  due: LevelSpells,
  pick: LevelPick,
  need: number,
  picked: readonly string[],
): number {
  const short = need - picked.length;
  const all = short > 0 ? w.spellList() : null;
  if (!all?.length) return short;
  const held = heldSpellLabels(w.s, false); // the chooser refuses what a feat or the species gives
  const open = poolOf(all, { ed: w.ed, ...levelPool(w, c, due, pick) }).filter(
    ({ name }) => !picked.includes(name) && !held.has(bareSpellName(name)),
  );
  return Math.min(short, open.length);
}
