// What feats ask for: skills, spells of a class's list, or the entries of a grant.

import { ABILS } from "../../catalogue/data";
import type { AbilityKey, Edition } from "../../catalogue/rows";
import type { CharacterRecord, FeatListPicks } from "../../character/types";
import { leadingInt } from "../grants";
import { nameMap, own } from "../tables";
import type { FeatChoice, FeatSpellsChoice, NameMap } from "../types";
import { grantBlocksOf, names, record, resolveSpellGrant } from "./grantcard";
import type { Build } from "./picks";
import type { HeldFeat } from "./scores";

/** The abilities that such spells may be cast with. */
export const MENTAL: readonly AbilityKey[] = ["int", "wis", "cha"];

const MAGIC_INITIATE_LISTS: Readonly<Record<Edition, readonly string[]>> = {
  classic: ["Bard", "Cleric", "Druid", "Sorcerer", "Warlock", "Wizard"],
  one: ["Cleric", "Druid", "Wizard"],
};

const LIST_ABILITY: NameMap<AbilityKey> = nameMap([
  ["Bard", "cha"],
  ["Cleric", "wis"],
  ["Druid", "wis"],
  ["Sorcerer", "cha"],
  ["Warlock", "cha"],
  ["Wizard", "int"],
]);

const STRIXHAVEN_COLLEGES: NameMap<{ cantrips: string[]; lists: string[] }> = nameMap([
  ["Lorehold", { cantrips: ["Light", "Sacred Flame", "Thaumaturgy"], lists: ["Cleric", "Wizard"] }],
  ["Prismari", { cantrips: ["Fire Bolt", "Prestidigitation", "Ray of Frost"], lists: ["Bard", "Sorcerer"] }],
  ["Quandrix", { cantrips: ["Druidcraft", "Guidance", "Mage Hand"], lists: ["Druid", "Wizard"] }],
  ["Silverquill", { cantrips: ["Sacred Flame", "Thaumaturgy", "Vicious Mockery"], lists: ["Bard", "Cleric"] }],
  ["Witherbloom", { cantrips: ["Chill Touch", "Druidcraft", "Spare the Dying"], lists: ["Druid", "Wizard"] }],
]);

/** The college that a student's background names; "" for none. */
function collegeOf(backgroundName: string): string {
  const college = /^(\S+) Student$/.exec(backgroundName.trim())?.[1] ?? "";
  return own(STRIXHAVEN_COLLEGES, college) ? college : "";
}

const storedAbility = (store: FeatListPicks): AbilityKey | undefined => MENTAL.find((key) => key === store.ability);

/** Picks made on another list do not count. */
const listPicks = (store: FeatListPicks, list: string) => {
  const counts = !store.list || store.list === list;
  return {
    cantrips: counts ? names(store.cantrips).slice(0, 2) : [],
    spells: counts ? names(store.spells).slice(0, 1) : [],
  };
};

/**
 * Magic Initiate may be held once for each list. The picks of one that names its list lie under that too, unless they were made
 * while it was the only one.
 */
function magicInitiate(
  { ch, ed: charEd }: Build,
  { entry: feat }: HeldFeat,
  feats: readonly HeldFeat[],
): FeatSpellsChoice {
  const { name } = feat;
  const again = feats.filter(({ entry }) => entry !== feat && entry.name.toLowerCase() === name.toLowerCase());
  const others = again.flatMap(({ entry }) => entry.list || []);
  const plain: FeatListPicks = record(own(ch.featSpells, name));
  const ownKey = (list: string) => `${name}; ${list}`;
  const isOwn = (list: string) => !own(ch.featSpells, ownKey(list)) && plain.list === list; // the plain picks are this one's
  const isAlone = !again.length && !own(ch.featSpells, ownKey(feat.list));
  const at = !feat.list || isAlone || isOwn(feat.list) ? name : ownKey(feat.list);
  const store: FeatListPicks = !feat.list && others.some(isOwn) ? {} : record(own(ch.featSpells, at));
  const stamp = typeof feat.ed === "object" ? feat.ed?.ed : feat.ed === "one" && feat.ed;
  const ed = stamp || charEd;
  const lists = MAGIC_INITIATE_LISTS[ed === "one" ? "one" : "classic"].filter((list) => !others.includes(list));
  const list = feat.list || lists.find((name) => name === store.list) || "";
  const ofList = own(LIST_ABILITY, list) ?? "int";
  const chosen = ed === "one" ? storedAbility(store) : ofList;
  return {
    kind: "spells",
    feat: name,
    at,
    from: feat.from,
    ed,
    listFixed: !!feat.list,
    lists,
    list,
    ability: chosen ?? ofList,
    ...(!chosen && { abilityDefaulted: true }),
    ...listPicks(store, list),
  };
}

function strixhavenInitiate({ ch }: Build, { entry: feat }: HeldFeat, store: FeatListPicks): FeatSpellsChoice {
  const fixed = feat.from === "background" ? collegeOf(ch.background ?? "") : "";
  const list = fixed || (own(STRIXHAVEN_COLLEGES, store.list ?? "") ? store.list! : "");
  const college = own(STRIXHAVEN_COLLEGES, list);
  return {
    kind: "spells",
    feat: feat.name,
    at: feat.name,
    from: feat.from,
    ed: "classic",
    listWord: "college",
    listFixed: !!fixed,
    lists: Object.keys(STRIXHAVEN_COLLEGES),
    list,
    abilityChoice: true,
    ability: storedAbility(store) ?? "int",
    cantripNames: college?.cantrips ?? [],
    spellLists: college?.lists ?? [],
    ...listPicks(store, list),
  };
}

/** The ability that the feat's own increase raised. */
function abilityRaisedBy(ch: CharacterRecord, featName: string): AbilityKey | null {
  for (const pick of own(ch.abilityPicks, `feat:${featName}`) ?? [])
    for (const [ability, amount] of Object.entries(pick ?? {}))
      if (amount > 0) return ABILS.find((key) => key === ability) ?? null;
  return null;
}

/** What each feat asks for; most ask for nothing. */
export function featChoicesFor(build: Build, feats: readonly HeldFeat[]): FeatChoice[] {
  const { ch } = build;
  return feats.flatMap((held): FeatChoice[] => {
    const { entry: feat, row } = held;
    const { name, from } = feat;
    const key = name.toLowerCase();
    if (key === "skilled")
      return [{ kind: "skills", feat: name, from, need: 3, have: names(own(ch.featSkills, name)).slice(0, 3) }];
    const store = record(own(ch.featSpells, name));
    if (key === "magic initiate") return [magicInitiate(build, held, feats)];
    if (key === "strixhaven initiate") return [strixhavenInitiate(build, held, store)];
    const blocks = grantBlocksOf(row ?? { name });
    if (!blocks) return [];
    const inherited = abilityRaisedBy(ch, row?.name ?? name);
    const level = Math.max(1, leadingInt(ch.level));
    const grant = resolveSpellGrant(`feat:${name}`, name, blocks, store, level, inherited);
    return [{ kind: "grant", feat: name, from, grant }];
  });
}
