// The Spells step: each casting class fills its own lists.
import { bareSpellName, editionLabel, loadSpells } from "../../../catalogue/data";
import { button, card, el, h, hint, row } from "../../../core/elements";
import { dropDown } from "../../../core/fields";
import { andList } from "../../../rules/grants";
import { prepChangeWords } from "../../../rules/spellcasting";
import { grantSourceNames } from "../../../rules/tables";
import type { GrantOption, Sheet, SheetCasting } from "../../../rules/types";
import { edit, editAfter } from "../app/edit";
import { toast } from "../app/sheets";
import { multiclassCastingLines } from "../play/castinglines";
import { choiceStep } from "./choicestep";
import { bonusCantripCard, bonusCantripFor, masteredCards, tomeCard } from "./grantspells";
import { adviseSpells, isAdvised } from "./spelladvice";
import { spellBlock } from "./spellblock";
import { expandedBySource } from "./spellchooser";
import { heldSpellLabels } from "./spellchooser/held";
import { emptyBookOf, fillList, listsOf, type SpellList } from "./spelllists";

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

  const { cantrips, spells } = listsOf(s, casting);
  pane.append(...suggestion(s, [...cantrips, ...spells]));
  pane.append(...cantrips.map((list) => listBlock(s, list)));
  const bonus = bonusCantripFor(s, "spells");
  if (bonus) pane.append(bonusCantripCard(s, bonus, casting));
  choiceStep(pane, s, "spells");
  const tome = tomeCard(s);
  if (tome) pane.append(tome);
  pane.append(...masteredCards(s));
  pane.append(...spells.map((list) => listBlock(s, list)));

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

/** For whoever does not know the spells yet: a first choice, while one is still to be made. */
function suggestion(s: Sheet, lists: readonly SpellList[]): HTMLElement[] {
  const [owner, other] = s.castingClasses;
  const isOpen = !!s.tomeGrant?.missing || lists.some(({ list, need }) => s.char.spells[list].length < need);
  if (!owner || other || !isOpen || !isAdvised(owner.name)) return [];
  const suggest = async () => {
    const done = await editAfter(loadSpells(), (c, all) => (adviseSpells(c, s, owner, lists, all) ? undefined : false));
    toast(done ? `spells chosen for ${owner.name}, change any of them` : "nothing more to suggest");
  };
  return [row(button(`Suggest for ${owner.name}`, () => void suggest()))];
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

function listBlock(s: Sheet, entry: SpellList): HTMLElement {
  const { title, list, owner, need } = entry;
  const note = emptyBookOf(s, entry) ? "Your spellbook comes first: you prepare from what is in it." : entry.note;
  const names = owner ? owner.spells[list] : (s.char.spells?.[list] ?? []);
  const given = list === "book" ? null : givenAnyway(s, owner);
  const ifOver = list === "book" ? "Remove some, unless you copied extra in play." : undefined;
  return spellBlock({ title, names, need, note, ifOver, given, choose: () => fillList(s, entry) });
}

/** What a species, a feat or the class's own features give beside its picks, by bare name, with its source. */
function givenAnyway(s: Sheet, owner: SpellList["owner"]): Map<string, string> {
  const given = heldSpellLabels(s, false);
  const [first] = s.castingClasses; // it has what names no class
  for (const { name, from, cls = first?.name } of s.casting?.granted ?? [])
    if (!owner || cls === owner.name) given.set(bareSpellName(name), from);
  return given;
}
