// The lists of spells that a character fills, class by class, and what each may hold. The build and the Spells tab share them.
import { bareSpellName, SPELL_ORD } from "../../../catalogue/data";
import { bucketOf, syncFlatFromBuckets } from "../../../character/spellstore";
import type { CharacterRecord, SpellListName } from "../../../character/types";
import { savantWords } from "../../../rules/spellcasting";
import type { CastingClass, GrantedSpell, Savant, Sheet, SheetCasting } from "../../../rules/types";
import { char } from "../app/app";
import { toast } from "../app/sheets";
import { syncSpellOwners } from "../play/spellsummary";
import { chooseWhenLoaded, reported, type SpellPoolOptions, spellPool } from "./spellchooser";
import { heldSpellLabels } from "./spellchooser/held";
import { listsFor } from "./spellchooser/pool";

/** A list that the player fills. */
export interface SpellList {
  title: string;
  list: SpellListName;
  owner: CastingClass | null; // whose it is in a mix; null for the only casting class
  need: number;
  note: string;
  savant?: Savant; // the book's only
  more?: string; // what names beyond `need` are, where those are welcome
  pool: () => SpellPoolOptions; // asked for when the chooser opens, since a book may have grown
}

/** Those that stand above what the species and the pact bring, and those below. */
export interface SpellLists {
  cantrips: SpellList[];
  spells: SpellList[];
}

/** The lists of every casting class, in class order. */
export function listsOf(s: Sheet, casting: SheetCasting): SpellLists {
  if (!casting.multiclass) return onlyClassLists(casting, s.castingClasses[0]);
  const each = s.castingClasses.map((owner, i) => classLists(casting, owner, i === 0));
  return { cantrips: each.flatMap(({ cantrips }) => cantrips), spells: each.flatMap(({ spells }) => spells) };
}

const levelWord = (level: number) => `${SPELL_ORD[level] ?? `${level}th`} level`;

function onlyClassLists(casting: SheetCasting, owner: CastingClass | undefined): SpellLists {
  const { className, classNames, expandedNames, grantedNames, prepares, book, max, listKey } = casting;
  const clsName = classNames.length ? classNames : className;
  const maxLevel = casting.pickMaxLevel ?? casting.maxLevel;
  const lists = owner ? listsFor(owner.def, owner.secrets, clsName) : clsName;
  const levelled: SpellPoolOptions = { clsName: lists, level: "leveled", maxLevel };
  const cantrips: SpellList = {
    title: "Cantrips",
    list: "cantrips",
    owner: null,
    need: casting.cantripsMax,
    note: "Cantrips cost no slot and scale automatically at levels 5, 11 and 17.",
    pool: () => ({ clsName, level: 0, extraNames: expandedNames }),
  };
  const spellbook: SpellList = {
    title: "Spellbook",
    list: "book",
    owner: null,
    need: casting.bookMax,
    note: `Six at level 1, two more every level after. You prepare from this book.${owner ? savantWords(owner.savant) : ""}`,
    savant: owner?.savant,
    pool: () => levelled,
  };
  const count = `Prepared count is ${casting.prepFormula || "set by the class table"} = ${max}.`;
  const spells: SpellList = {
    title: prepares ? "Prepared spells" : "Spells known",
    list: listKey,
    owner: null,
    need: max,
    note: prepares
      ? `${count}${book ? " Chosen from your spellbook." : ""}`
      : `Up to ${levelWord(maxLevel || 1)}, no spell above your highest slot.`,
    pool: () =>
      prepares && book
        ? { ...levelled, fromNames: char?.spells.book ?? [] }
        : { ...levelled, extraNames: expandedNames, exclude: grantedNames },
  };
  return { cantrips: casting.hasCantrips ? [cantrips] : [], spells: book ? [spellbook, spells] : [spells] };
}

/** The lists of one class of a mix, each under its name. What names no class belongs to the first one. */
function classLists({ expanded, granted }: SheetCasting, owner: CastingClass, isFirst: boolean): SpellLists {
  const { name, listName, level, key, maxLevel, prepares, book, max, listKey, def, secrets } = owner;
  const ofClass = (spells: readonly GrantedSpell[]) =>
    spells.filter(({ cls }) => (cls ? cls === name : isFirst)).map((spell) => spell.name);
  const extraNames = ofClass(expanded);
  const levelled: SpellPoolOptions = { clsName: listsFor(def, secrets, listName), level: "leveled", maxLevel };
  const cantrips: SpellList = {
    title: `${name} ${level} · Cantrips`,
    list: "cantrips",
    owner,
    need: owner.cantripsMax,
    note: `From the ${listName} list. Cantrips cost no slot and scale at levels 5, 11 and 17.`,
    pool: () => ({ clsName: listName, level: 0, extraNames }),
  };
  const spellbook: SpellList = {
    title: `${name} ${level} · Spellbook`,
    list: "book",
    owner,
    need: owner.bookMax,
    note: `Six at ${name} level 1, two more every level after. You prepare from this book.${savantWords(owner.savant)}`,
    savant: owner.savant,
    pool: () => levelled,
  };
  const upTo = maxLevel ? levelWord(maxLevel) : "no level yet";
  const inBook = owner.spells.book.length;
  const fromBook = inBook
    ? ` Chosen from the ${name}’s spellbook (${inBook} spells).`
    : ` The ${name}’s spellbook is empty — copy spells into it first; you prepare from the book.`;
  const count = `${prepares ? "Prepared" : "Known"} as a ${name} ${level}: ${max}, up to ${upTo} - the highest slot the ${name} itself has.`;
  const spells: SpellList = {
    title: `${name} ${level} · ${prepares ? "Prepared spells" : "Spells known"}`,
    list: listKey,
    owner,
    need: max,
    note: `${count}${prepares && book ? fromBook : ""}`,
    pool: () =>
      prepares && book
        ? { ...levelled, fromNames: (char && bucketOf(char.spells, key)?.book) ?? [] }
        : { ...levelled, extraNames, exclude: ofClass(granted) },
  };
  return { cantrips: owner.hasCantrips ? [cantrips] : [], spells: book ? [spellbook, spells] : [spells] };
}

/** The names themselves, to be changed in place. In a mix they are in the class's own bucket. */
export function namesOf(c: CharacterRecord, list: SpellListName, owner: CastingClass | null): string[] {
  const lists = owner ? bucketOf(c.spells, owner.key) : c.spells;
  if (!lists) return [];
  if (!Array.isArray(lists[list])) lists[list] = [];
  return lists[list];
}

/** The spellbook that a list is prepared from, while that is empty; null for any other list. */
export function emptyBookOf(s: Sheet, { list, owner }: Pick<SpellList, "list" | "owner">): SpellList | null {
  if (list !== "prepared" || !s.casting || !char) return null;
  const book = listsOf(s, s.casting).spells.find((one) => one.list === "book" && one.owner === owner);
  return book && !namesOf(char, "book", owner).length ? book : null;
}

/** Opens the chooser for a list. `after` runs when the player is done with it. */
export function fillList(s: Sheet, entry: SpellList, after?: () => void): void {
  const book = emptyBookOf(s, entry);
  if (book) {
    toast("Your spellbook comes first: you prepare from what is in it.");
    fillList(s, book, after);
    return;
  }
  const { title, list, owner, need, note, savant, more, pool } = entry;
  const ed = s.char.edition ?? "classic";
  const held = heldSpellLabels(s, false);
  // One list keeps a name for one class only: the later of two would lose its pick.
  for (const other of owner ? s.castingClasses : [])
    if (other.key !== owner?.key) for (const name of other.spells[list]) held.set(bareSpellName(name), other.name);
  const settle = () => {
    if (owner && char) syncFlatFromBuckets(char.spells, list, s.spellClassKeys);
  };
  const report = reported(settle);
  void chooseWhenLoaded((all) => {
    if (owner) syncSpellOwners(s); // the lists of one class are empty on an older record
    return {
      title,
      need,
      note,
      savant,
      more,
      ed,
      target: () => (char ? namesOf(char, list, owner) : []),
      held,
      poolFor: (edMode) => spellPool(all, { ed, edMode, ...pool() }),
      ...report,
      onDone() {
        after?.();
        report.onDone?.();
      },
    };
  });
}
