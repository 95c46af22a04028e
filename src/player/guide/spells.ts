// The Spells step: each casting class fills its own lists.
import { editionLabel, loadSpells, SPELL_ORD } from "../../catalogue/data";
import { bucketOf, syncFlatFromBuckets } from "../../character/spellstore";
import type { CharacterRecord, SpellListName } from "../../character/types";
import { card, el, h, hint } from "../../core/elements";
import { dropDown } from "../../core/fields";
import { andList } from "../../rules/grants";
import { prepChangeWords } from "../../rules/spellcasting";
import { grantSourceNames } from "../../rules/tables";
import type { CastingClass, GrantOption, Sheet, SheetCasting } from "../../rules/types";
import { char } from "../app/app";
import { edit, noteOpen } from "../app/edit";
import { saveNow } from "../app/save";
import { multiclassCastingLines } from "../play/castinglines";
import { choiceStep } from "../play/frame";
import { syncSpellOwners } from "../play/spellsummary";
import { bonusCantripCard, bonusCantripFor, heldSpellLabels, tomeCard } from "./grantspells";
import { spellBlock } from "./spellblock";
import { chooseSpells, expandedBySource, type SpellPoolOptions, spellPool } from "./spellchooser";

/** Fills the page. */
export function paintSpellStep(pane: HTMLElement, s: Sheet): void {
  const { casting } = s;
  if (!casting) return void pane.append(hint("This class does not cast spells. Nothing to do here."));
  void loadSpells(); // so that a chooser opens at once
  pane.append(introduction(s, casting));
  if (casting.multiclass) {
    const names = s.castingClasses.map(({ name }) => name).join(" / ");
    pane.append(card(`${names} · what each class gives you`, ...multiclassCastingLines(s).map(hint)));
  }
  pane.append(...casting.grantOptions.map((option) => tableChoice(s, option)));

  for (const list of listsOf(s, casting, "cantrips")) pane.append(listBlock(s, list));
  const bonus = bonusCantripFor(s, "spells");
  if (bonus) pane.append(bonusCantripCard(s, bonus, casting));
  choiceStep(pane, s, "spells");
  const tome = tomeCard(s);
  if (tome) pane.append(tome);
  for (const list of listsOf(s, casting, "spells")) pane.append(listBlock(s, list));

  if (casting.granted.length) pane.append(grantedCard(s, casting));
  for (const { from, names } of expandedBySource(casting.expanded))
    pane.append(hint(`${from} adds these to the list you may choose from: ${names.join(", ")}`));
}

// ---------------------------------------------------------------- what kind of caster this is

function introduction({ char }: Sheet, casting: SheetCasting): HTMLElement {
  const { className, progression, prepares, abil, multiclass, slotMaxLevel, maxLevel, book } = casting;
  const ed = char.edition ?? "classic";
  const highest = (multiclass ? slotMaxLevel : maxLevel) || "·";
  const changes = prepChangeWords(className, ed);
  const lines = [
    `${className} is a ${progression} ${prepares ? "PREPARED" : "KNOWN"} caster using ${abil.toUpperCase()}. Highest slot level right now: ${highest}.`,
    `Spell lists open on the ${editionLabel(ed)} printing, matching this character.`,
    "The picker’s 2014/2024/All toggle reaches the other printing.",
    book && "Spells go into your spellbook first, and you prepare from the book each day.",
    prepares
      ? `${changes}${changes.startsWith("Re-prepare") ? " Nothing here is permanent." : ""}`
      : "Spells known are semi-permanent: you may swap one each time you gain a level.",
  ];
  const told = lines.filter((line) => typeof line === "string");
  return h(
    "p",
    { class: "hint" },
    told.flatMap((line, i) => (i ? [el("br"), line] : [line])),
  );
}

/** A subclass feature that prints several spell tables, of which one is taken. */
function tableChoice(s: Sheet, { key, feature, kind, labels, chosen, preview }: GrantOption): HTMLElement {
  const title = `${feature} · choose one list`;
  const pick = (label: string | null) =>
    edit((c) => {
      const { [key]: _, ...others } = c.spellOptions ?? {};
      c.spellOptions = label === null ? others : { ...others, [key]: label };
    }, s);
  const choices = [[null, "choose"], ...labels.map((label) => [label, label] as const)] as const;
  const brings = kind === "granted" ? "Always prepared, free: " : "Added to your list: ";
  const words =
    chosen === null
      ? `Nothing from this feature applies until you choose. Options: ${labels.join(", ")}`
      : `${brings}${preview[chosen]?.join(" · ") ?? ""}`;
  return card(title, dropDown(title, choices, chosen, pick, { class: chosen === null && "unset" }), hint(words));
}

function grantedCard({ char }: Sheet, { granted, prepares }: SheetCasting): HTMLElement {
  const lines = granted.map(({ name, atLevel }) =>
    h("div", { class: "line" }, [el("b", null, name), el("span", "hint", `from level ${atLevel} · always prepared`)]),
  );
  const limit = prepares ? "prepared limit" : "spells known";
  return card(
    `Granted by ${andList(grantSourceNames(granted, char.subclass))}, free`,
    ...lines,
    hint(`These are added automatically and do NOT count against your ${limit}.`),
  );
}

// ---------------------------------------------------------------- the lists

/** A list that the player fills. */
interface SpellList {
  title: string;
  list: SpellListName;
  owner: CastingClass | null; // whose it is in a mix; null for the only casting class
  need: number;
  note: string;
  pool: () => SpellPoolOptions; // asked for when the chooser opens, since a book may have grown
}

/** The lists above or below what the species and the pact bring. */
function listsOf(s: Sheet, casting: SheetCasting, part: "cantrips" | "spells"): SpellList[] {
  if (casting.multiclass) return s.castingClasses.flatMap((b, i) => classLists(casting, b, i === 0)[part]);
  return onlyClassLists(casting)[part];
}

const ordinal = (level: number) => SPELL_ORD[level] ?? `${level}th`;

function onlyClassLists(casting: SheetCasting): Record<"cantrips" | "spells", SpellList[]> {
  const { className, classNames, expandedNames, grantedNames, prepares, book, max, listKey } = casting;
  const clsName = classNames.length ? classNames : className;
  const maxLevel = casting.pickMaxLevel ?? casting.maxLevel;
  const levelled: SpellPoolOptions = { clsName, level: "leveled", maxLevel };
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
    note: "Six at level 1, two more every level after. You prepare from this book.",
    pool: () => levelled,
  };
  const prepared = `Prepared count is ${casting.prepFormula || "set by the class table"} = ${max}.${book ? " Chosen from your spellbook." : ""}`;
  const spells: SpellList = {
    title: prepares ? "Prepared spells" : "Spells known",
    list: listKey,
    owner: null,
    need: max,
    note: prepares ? prepared : `Up to ${ordinal(maxLevel || 1)} level, no spell above your highest slot.`,
    pool: () =>
      prepares && book
        ? { level: "leveled", maxLevel, fromNames: char?.spells.book ?? [] }
        : { ...levelled, extraNames: expandedNames, exclude: grantedNames },
  };
  return { cantrips: casting.hasCantrips ? [cantrips] : [], spells: book ? [spellbook, spells] : [spells] };
}

/** The lists of one class of a mix. What the subclass brings belongs to the first one. */
function classLists(
  { expandedNames, grantedNames }: SheetCasting,
  owner: CastingClass,
  isFirst: boolean,
): Record<"cantrips" | "spells", SpellList[]> {
  const { name, listName, level, key, maxLevel, prepares, book, max, listKey } = owner;
  const titled = (label: string) => `${name} ${level} · ${label}`;
  const levelled: SpellPoolOptions = { clsName: listName, level: "leveled", maxLevel };
  const extraNames = isFirst ? expandedNames : [];
  const ownBook = () => (char && bucketOf(char.spells, key)?.book) || [];
  const cantrips: SpellList = {
    title: titled("Cantrips"),
    list: "cantrips",
    owner,
    need: owner.cantripsMax,
    note: `From the ${listName} list. Cantrips cost no slot and scale at levels 5, 11 and 17.`,
    pool: () => ({ clsName: listName, level: 0, extraNames }),
  };
  const spellbook: SpellList = {
    title: titled("Spellbook"),
    list: "book",
    owner,
    need: owner.bookMax,
    note: `Six at ${name} level 1, two more every level after. You prepare from this book.`,
    pool: () => levelled,
  };
  const upTo = maxLevel ? `${ordinal(maxLevel)} level` : "no level yet";
  const inBook = owner.spells.book.length;
  const fromBook = inBook
    ? ` Chosen from the ${name}’s spellbook (${inBook} spells).`
    : ` The ${name}’s spellbook is empty — copy spells into it first; you prepare from the book.`;
  const how = prepares ? "Prepared" : "Known";
  const spells: SpellList = {
    title: titled(prepares ? "Prepared spells" : "Spells known"),
    list: listKey,
    owner,
    need: max,
    note: `${how} as a ${name} ${level}: ${max}, up to ${upTo} - the highest slot the ${name} itself has.${prepares && book ? fromBook : ""}`,
    pool: () =>
      prepares && book
        ? { level: "leveled", maxLevel, fromNames: ownBook() }
        : { ...levelled, extraNames, exclude: isFirst ? grantedNames : [] },
  };
  return { cantrips: owner.hasCantrips ? [cantrips] : [], spells: book ? [spellbook, spells] : [spells] };
}

function listBlock(s: Sheet, entry: SpellList): HTMLElement {
  const { title, list, owner, need, note } = entry;
  const names = owner ? owner.spells[list] : (s.char.spells?.[list] ?? []);
  return spellBlock({ title, names, need, note, choose: () => void fill(s, entry) });
}

/** The names themselves, to be changed in place. In a mix they are in the class's own bucket. */
function namesOf(c: CharacterRecord, { list, owner }: SpellList): string[] {
  const lists = owner ? bucketOf(c.spells, owner.key) : c.spells;
  if (!lists) return [];
  if (!Array.isArray(lists[list])) lists[list] = [];
  return lists[list];
}

/** Opens the chooser on a list, unless another character is open by the time the spells are there. */
async function fill(s: Sheet, entry: SpellList): Promise<void> {
  const isSame = noteOpen();
  const all = await loadSpells();
  if (!isSame()) return;
  const { title, list, owner, need, note, pool } = entry;
  if (owner) syncSpellOwners(s); // the lists of one class are empty on an older record
  const ed = s.char.edition ?? "classic";
  chooseSpells({
    title,
    need,
    note,
    ed,
    target: () => (char ? namesOf(char, entry) : []),
    held: heldSpellLabels(s, false),
    poolFor: (edMode) => spellPool(all, { ed, edMode, ...pool() }),
    onChange: () =>
      void edit((c) => {
        if (owner) syncFlatFromBuckets(c.spells, list, s.spellClassKeys);
      }, s),
    onDone: () => void saveNow(),
  });
}
