// A level that is being taken: what was picked for it, and the class that advances. Pure.

import { findEntry } from "../../../../catalogue/data";
import type {
  AbilityKey,
  ClassRow,
  Edition,
  FeatRow,
  ProvenanceStamp,
  SpellRow,
  SubclassRow,
} from "../../../../catalogue/rows";
import type { AbilityPick, GrantPicks } from "../../../../character/types";
import { findSubclass } from "../../../../rules/classes";
import { nameKey } from "../../../../rules/grants";
import { asiLevels, dieFaces, subclassLevel } from "../../../../rules/tables";
import type { RulesRefs, Sheet } from "../../../../rules/types";
import { slotNameOf } from "../../guide/words";

/** What was picked for the level. Choosing another class starts all but the class afresh; closing the window drops it. */
export interface LevelPlan {
  hp: number; // the hit die's result, without the Constitution modifier
  hpMode: "avg" | "roll"; // once rolled, it stays
  cls: string; // the class that advances
  clsSource: ProvenanceStamp | null; // its row, for a class being entered
  newSub: string | null; // subclass chosen at this level, of a class held or entered
  newSubSource: ProvenanceStamp | null; // its row
  mode: "asi" | "feat"; // raise abilities, or take a feat
  a: AbilityKey | null; // the first point of the increase
  b: AbilityKey | null; // the second; the same ability twice for +2
  feat: string | null;
  featSource: ProvenanceStamp | null; // its row
  newCantrips: string[]; // spell names, like the next two
  newSpells: string[]; // learned or newly prepared
  newBook: string[]; // copied into the spellbook
  forget: string | null; // known spell given up …
  swapIn: string | null; // … for this one
  options: Record<string, string | null>; // class feature options: choice id to option
  swapOverlap: boolean; // own spells that are now always prepared make room for others
  overlapNow: string[]; // those spells, as they were last counted
  choices: Record<string, string[]>; // the other choices of the level: choice id to picks
  expertise: string[]; // skill ids
  featAbility: AbilityPick[]; // the feat's own increases, in their order
  featSpells: GrantPicks; // spells picked for the feat
  mcAllowed: boolean; // the DM allows a class whose ability minimum is not met
}

/** Who takes the level, and what was picked for it so far. */
export interface LevelTaken {
  refs: RulesRefs;
  s: Sheet; // before the level
  total: number; // total level to reach, 2 to 20
  ed: Edition; // the character's printing
  plan: LevelPlan;
  spellList: () => readonly SpellRow[] | null; // null until it has loaded
}

/** The class that advances, worked out afresh for each paint. Features, hit die, subclass and spells go by its own level. */
export interface AdvancingClass {
  name: string;
  def: ClassRow | null; // null when this device does not have it
  idx: number; // place in the character's class list, -1 for a class being entered
  isNew: boolean;
  held: number; // levels held in it
  next: number; // its level to reach
  subName: string; // subclass held, or picked for this level; "" for none
  sub: SubclassRow | null;
  subLevel: number; // its level at which a subclass is chosen
  slotName: string; // its word for one: "Martial Archetype"
  die: number; // faces of the hit die
  avg: number; // the average of that die, rounded up
  isAsi: boolean; // the level offers an increase or a feat
  isBoon: boolean; // the feat is an Epic Boon, and there is no increase
  subDue: boolean; // a subclass is owed
}

/** The class that the plan names, at the level that it is to reach. */
export function advancingClass({ refs, s, ed, plan }: Omit<LevelTaken, "total" | "spellList">): AdvancingClass {
  const name = plan.cls.trim();
  const idx = s.classEntries.findIndex((entry) => nameKey(entry.name) === nameKey(name));
  const entry = s.classEntries[idx];
  const def = entry ? entry.def : findEntry(refs.classes, name, plan.clsSource ?? ed, ed);
  const held = entry?.level ?? 0;
  const next = held + 1;
  const heldSource = idx === 0 ? s.char.pickEd?.subclass : entry?.subSource;
  const subName = entry?.subclass || plan.newSub || "";
  const subLevel = subclassLevel(def);
  const die = dieFaces(def?.hit_die);
  return {
    name,
    def,
    idx,
    isNew: !entry,
    held,
    next,
    subName,
    sub: findSubclass(def, subName, entry?.subclass ? heldSource : plan.newSubSource, s.oneSources),
    subLevel,
    slotName: slotNameOf(def, subLevel),
    die,
    avg: Math.floor(die / 2) + 1,
    isAsi: asiLevels(def).includes(next),
    isBoon: !!def?.features?.some((feature) => feature.level === next && /epic boon/i.test(feature.name)),
    subDue: !!def?.subclasses?.length && next >= subLevel && !subName,
  };
}

/** A plan for the next level of a class, with nothing picked. */
export function planFor(
  from: Omit<LevelTaken, "total" | "plan" | "spellList">,
  cls: string,
  clsSource: ProvenanceStamp | null,
): LevelPlan {
  const plan: LevelPlan = {
    hp: 0,
    hpMode: "avg",
    cls: cls.trim(),
    clsSource,
    newSub: null,
    newSubSource: null,
    mode: "asi",
    a: null,
    b: null,
    feat: null,
    featSource: null,
    newCantrips: [],
    newSpells: [],
    newBook: [],
    forget: null,
    swapIn: null,
    options: {},
    swapOverlap: true,
    overlapNow: [],
    choices: {},
    expertise: [],
    featAbility: [],
    featSpells: {},
    mcAllowed: false,
  };
  const { avg, isBoon } = advancingClass({ ...from, plan });
  return { ...plan, hp: avg, mode: isBoon ? "feat" : "asi" };
}

/**
 * Takes a feat in place of the increase. What was picked for another feat goes. The 2024 rules print the increase itself among
 * the feats: whoever takes that one raises abilities.
 */
export function takeFeat(plan: LevelPlan, row: Pick<FeatRow, "name" | "ability">, source: ProvenanceStamp): void {
  if (row.ability?.includes("HID")) {
    setMode(plan, "asi");
    return;
  }
  const feat = row.name;
  if (feat !== plan.feat) {
    plan.featAbility = [];
    plan.featSpells = {};
  }
  plan.feat = feat;
  plan.featSource = source;
}

/** Changes between the increase and a feat. What was picked the other way goes. */
export function setMode(plan: LevelPlan, mode: LevelPlan["mode"]): void {
  plan.mode = mode;
  if (mode === "feat") Object.assign(plan, { a: null, b: null });
  else Object.assign(plan, { feat: null, featSource: null, featAbility: [], featSpells: {} });
}
