// One level, written into a character's record and taken back again. Pure; the caller reports the edit.

import { addClassLevel, classList, unwindClassLevel } from "../../../../character/charmodel";
import { attributeTo, classKeyOf } from "../../../../character/spellstore";
import type { CharacterRecord, LevelLogEntry, SpellListName } from "../../../../character/types";
import { nameKey } from "../../../../rules/grants";
import { own, subclassLevel } from "../../../../rules/tables";
import type { Sheet, SheetClassEntry } from "../../../../rules/types";
import { addFeat } from "../../guide/picks";
import type { ClassCasting } from "../levelread";
import type { LevelPlan } from "../levelup/plan";

// ---------------------------------------------------------------- up

/**
 * Writes a plan, with what it gave. `next` is the total level reached, `after` the class's spellcasting at its new level;
 * without it no spell is written.
 */
export function writeLevel(c: CharacterRecord, next: number, plan: LevelPlan, after: ClassCasting | null): void {
  const cls = plan.cls.trim() || classList(c)[0]?.cls.trim() || "";
  const entry: LevelLogEntry = { cls };
  c.hp.rolls ??= [];
  while (c.hp.rolls.length < next - 2) c.hp.rolls.push(null); // a hole would not survive being stored
  c.hp.rolls[next - 2] = plan.hp;

  if (plan.mcAllowed && !c.multiclassWaived?.includes(cls)) c.multiclassWaived = [...(c.multiclassWaived ?? []), cls];
  writeChoices(c, plan, entry);
  writeGain(c, plan, entry);
  writeClass(c, plan);
  if (after) writeSpells(c, plan, after, entry);
  c.levelLog = { ...c.levelLog, [next]: entry };
}

function writeChoices(c: CharacterRecord, plan: LevelPlan, entry: LevelLogEntry): void {
  c.choices = { ...c.choices };
  for (const [id, option] of Object.entries(plan.options)) if (option) c.choices[id] = [option];
  for (const [id, picks] of Object.entries(plan.choices)) c.choices[id] = [...picks];
  const expertise = plan.expertise.filter((skill) => !c.expertise?.includes(skill));
  if (!expertise.length) return;
  c.expertise = [...(c.expertise ?? []), ...expertise];
  entry.expertise = expertise;
}

/** The feat, or the increase. */
function writeGain(c: CharacterRecord, plan: LevelPlan, entry: LevelLogEntry): void {
  const { feat, featSource, featAbility, featSpells } = plan;
  if (!feat) {
    entry.asi = [plan.a, plan.b].filter((ability) => ability !== null);
    for (const ability of entry.asi) c.asi = { ...c.asi, [ability]: (c.asi?.[ability] ?? 0) + 1 };
    return;
  }
  entry.feat = feat;
  entry.featAdded = !c.feats?.includes(feat);
  if (featSource) addFeat(c, feat, featSource);
  else if (entry.featAdded) c.feats = [...(c.feats ?? []), feat];
  if (featAbility.some((pick) => Object.keys(pick ?? {}).length))
    c.abilityPicks = { ...c.abilityPicks, [`feat:${feat}`]: structuredClone(featAbility) };
  if (Object.keys(featSpells).length) c.featSpells = { ...c.featSpells, [feat]: structuredClone(featSpells) };
}

function writeClass(c: CharacterRecord, { cls, clsSource, newSub, newSubSource }: LevelPlan): void {
  const held = addClassLevel(c, cls, clsSource);
  if (!newSub || held.subclass) return;
  held.subclass = newSub;
  if (!newSubSource) return;
  if (held === c.classes[0]) c.pickEd = { ...c.pickEd, subclass: newSubSource };
  else held.subSource = newSubSource;
}

function writeSpells(c: CharacterRecord, plan: LevelPlan, after: ClassCasting, entry: LevelLogEntry): void {
  const { listKey } = after;
  const key = classKeyOf(entry.cls);
  c.spells = { ...{ cantrips: [], known: [], prepared: [], book: [], swaps: 0 }, ...c.spells };
  const { spells } = c;
  const learn = (list: SpellListName, names: readonly string[]): string[] => {
    const added = names.filter((name) => !spells[list].includes(name));
    spells[list].push(...added);
    attributeTo(spells, list, key, added);
    return added;
  };

  if (plan.swapOverlap) {
    const names = plan.overlapNow.filter((name) => spells[listKey].includes(name));
    for (const name of names) drop(spells[listKey], name);
    if (names.length) entry.freed = { key: listKey, names };
  }
  const cantrips = learn("cantrips", plan.newCantrips);
  const book = learn("book", plan.newBook);
  const names = learn(listKey, plan.newSpells);
  if (cantrips.length) entry.cantrips = cantrips;
  if (book.length) entry.book = book;
  if (names.length) entry.spells = { key: listKey, names };

  const { forget, swapIn } = plan;
  if (!forget || !swapIn) return;
  drop(spells.known, forget);
  learn("known", [swapIn]);
  spells.swaps = (spells.swaps || 0) + 1;
  entry.swap = { forget, swapIn };
}

// ---------------------------------------------------------------- down

type Before = Pick<Sheet, "level" | "classEntries">;

/** What the last level gave; undefined for one taken before that was noted. */
export function lastLevel(c: CharacterRecord, s: Before): LevelLogEntry | undefined {
  return own(c.levelLog, `${s.level}`);
}

/** The class that took the last level; `endsSubclass`: it is then below the level at which it chose its subclass. */
export function lastClass(
  c: CharacterRecord,
  s: Before,
): { entry: SheetClassEntry | undefined; at: number; endsSubclass: boolean; subLevel: number } {
  const wanted = nameKey(lastLevel(c, s)?.cls);
  const found = s.classEntries.findIndex(({ name }) => wanted && nameKey(name) === wanted);
  const at = Math.max(0, found);
  const entry = s.classEntries[at];
  const subLevel = subclassLevel(entry?.def);
  return { entry, at, subLevel, endsSubclass: !!entry?.subclass && entry.level - 1 < subLevel };
}

/** Takes the last level back, with what was noted of it. Rolled hit points, choices and waivers stay. */
export function takeLevelBack(c: CharacterRecord, s: Before): void {
  const log = lastLevel(c, s);
  const { at, endsSubclass } = lastClass(c, s);
  if (log) takeBack(c, log);
  if (log) delete c.levelLog?.[s.level];
  const entry = classList(c)[at];
  if (endsSubclass && entry) {
    entry.subclass = "";
    if (at) delete entry.subSource;
    else delete c.pickEd?.subclass;
  }
  unwindClassLevel(c, log?.cls ?? "");
}

function takeBack(c: CharacterRecord, log: LevelLogEntry): void {
  const { spells } = c;
  for (const ability of log.asi ?? []) if (c.asi[ability] > 0) c.asi[ability]--;
  if (log.feat && log.featAdded) {
    drop(c.feats, log.feat);
    delete c.abilityPicks?.[`feat:${log.feat}`];
    if (!c.feats.includes(log.feat)) delete c.pickEd?.feats?.[log.feat];
  }
  for (const skill of log.expertise ?? []) drop(c.expertise, skill);

  /** Back on its list, as a spell of the class that had it. */
  const putBack = (list: SpellListName, names: readonly string[]) => {
    spells[list].push(...names.filter((name) => !spells[list].includes(name)));
    if (c.classes.length > 1) attributeTo(spells, list, classKeyOf(log.cls), names);
  };
  for (const name of log.cantrips ?? []) drop(spells.cantrips, name);
  for (const name of log.book ?? []) {
    drop(spells.book, name);
    if (!spells.book.includes(name) && isOwn(c, "prepared", name, log.cls)) drop(spells.prepared, name);
  }
  for (const name of log.spells?.names ?? []) drop(spells[log.spells!.key], name);
  if (log.freed) putBack(log.freed.key, log.freed.names);
  if (log.swap) {
    drop(spells.known, log.swap.swapIn);
    putBack("known", [log.swap.forget]);
    if (spells.swaps > 0) spells.swaps--;
  }
}

/** Whether a spell on a list is that class's; in a mix another one may have it. */
function isOwn({ classes, spells }: CharacterRecord, list: SpellListName, name: string, cls: string): boolean {
  return classes.length < 2 || !!own(spells.byClass, classKeyOf(cls))?.[list].includes(name);
}

/** Takes the first such name off a list. */
function drop(list: string[] | undefined, name: string): void {
  const at = list?.indexOf(name) ?? -1;
  if (at >= 0) list?.splice(at, 1);
}
