// Who the character is: the rows for species, class and background, each opening the picker.

import {
  bookName,
  editionLabel,
  editionOf,
  loadPackageInfo,
  pickerNote,
  showUA,
  uaCount,
} from "../../../catalogue/data";
import type { CatalogueRow, ClassRow, FeatRow, SkillId, SubclassRow } from "../../../catalogue/rows";
import { totalLevel } from "../../../character/charmodel";
import type { StoredStamp } from "../../../character/types";
import { button, card, el, hint } from "../../../core/elements";
import { counted } from "../../../core/words";
import { findSubclass } from "../../../rules/classes";
import { skillName, titleWords } from "../../../rules/grants";
import { multiclassPrereqRows } from "../../../rules/multiclass";
import { featArticle } from "../../../rules/skillgrants";
import { grantSources, subraceWord } from "../../../rules/spellcasting";
import { isStyleFeat, styleFeatClass, styleKey } from "../../../rules/styles";
import { own, styleSourceLabel, subclassEdition, subclassLevel, subraceRequired } from "../../../rules/tables";
import type { RulesRefs, Sheet } from "../../../rules/types";
import { char } from "../app/app";
import { edit } from "../app/edit";
import { chooserRow } from "../app/frame";
import { confirmSheet } from "../app/sheets";
import { backgroundDetail, classDetail, raceDetail, subclassDetail, subraceDetail } from "./details";
import { dropStartGear } from "./gear";
import { browsePicker } from "./picker";
import {
  classChangeKeeps,
  pcClassRows,
  spellCount,
  stamp,
  takeBackground,
  takeClass,
  takeRace,
  takeSubrace,
} from "./picks";
import { featLabel, slotNameOf, speedText, toolGrantWords } from "./words";

void loadPackageInfo(); // what `pickerNote` tells of

const dotted = (...parts: (string | number | false | null | undefined)[]) => parts.filter(Boolean).join(" · ");

/** What a row shows of its pick: the name as stored, then which printing and book it was found in. */
function pickWords(name: string, row: CatalogueRow | null): string {
  return name && row ? `${name}  ·  ${editionLabel(editionOf(row))} ${row.source ?? ""}`.trimEnd() : name;
}

// ---------------------------------------------------------------- species

/** The row for the species. */
export function raceRow(refs: RulesRefs, s: Sheet): HTMLElement {
  const open = () =>
    browsePicker({
      title: "Race / species",
      note: pickerNote(refs.races, s.char.edition, "Tap a name to read its traits before choosing."),
      items: refs.races,
      charEd: s.char.edition,
      isChosen: (row) => row === s.race,
      meta: (row) =>
        dotted(
          row.ability || "no ability bonus",
          row.size,
          speedText(row.speed),
          row.darkvision && `darkvision ${row.darkvision} ft`,
          row.subraces?.length && counted(row.subraces.length, "subrace"),
        ),
      detail: raceDetail,
      onPick: (row) => void edit((c) => takeRace(c, row), s),
    });
  const { race } = s.char;
  return chooserRow("Race", pickWords(race, s.race) || "choose a race / species…", open, null, !race);
}

/** The row for the subrace, where the species has any; an optional one can be taken off again. */
export function subraceRow(_refs: RulesRefs, s: Sheet): HTMLElement {
  const { race } = s;
  const all = race?.subraces ?? [];
  const { one, many, title } = subraceWord(race);
  const hidden = showUA() ? 0 : uaCount(all);
  const listed = all.length - hidden;
  const tail = hidden ? ` (${hidden} unreleased, hidden)` : "";
  const isRequired = subraceRequired(race);
  const name = race?.name ?? "";
  const adds =
    one === "subrace"
      ? `Each adds its own ability bonus and traits on top of ${name}.`
      : `Each adds its own traits on top of ${name}; the ability bonuses come from your background.`;

  const open = () =>
    browsePicker({
      title: `${name} ${many}`,
      note: isRequired
        ? `${listed} ${listed === 1 ? one : many}${tail}. ${adds}`
        : `Optional: a plain ${name} needs none${tail}. Each variant adds its own traits on top.`,
      items: all,
      editionFilter: false,
      value: s.char.subrace,
      meta: (row) => dotted(row.ability, row.darkvision && `darkvision ${row.darkvision}`),
      detail: subraceDetail,
      onPick: (row) => void edit((c) => takeSubrace(c, row), s),
    });

  const { subrace } = s.char;
  const unset = isRequired ? `choose one of ${listed}…` : `none (optional) · ${counted(listed, "variant")}…`;
  const none = button("None", () => edit((c) => takeSubrace(c, null), s));
  none.title = `a plain ${name}, without a variant`;
  return chooserRow(title, subrace || unset, open, !isRequired && subrace ? none : null, isRequired && !subrace);
}

// ---------------------------------------------------------------- classes

/** The row for the first class. Another one is taken only after the player agreed to what it ends. */
export function classRow(refs: RulesRefs, s: Sheet): HTMLElement {
  const others = s.classEntries.slice(1).map(({ name }) => name);
  const open = () =>
    browsePicker({
      title: "Class",
      note: pickerNote(refs.classes, s.char.edition),
      items: pcClassRows(refs.classes, (row) => row.name === s.char.cls),
      charEd: s.char.edition,
      isChosen: (row) => row === s.cls,
      meta: classMeta,
      detail: classDetail,
      disabled: ({ name }) => (others.includes(name) ? "already one of your classes" : null),
      onPick: (row) => pickClass(s, row),
    });
  const { cls } = s.char;
  return chooserRow("Class", pickWords(cls, s.cls) || "choose a class…", open, null, !cls);
}

function classMeta(row: ClassRow): string {
  const { ability, progression } = row.spellcasting ?? {};
  const isDue = Math.max(1, totalLevel(char)) >= subclassLevel(row);
  return dotted(
    row.hit_die,
    row.saves?.length && `saves ${row.saves.join("/")}`,
    ability ? `${ability.toUpperCase()} ${progression} caster` : "no spellcasting",
    isDue && row.subclasses?.length && counted(row.subclasses.length, "subclass", "subclasses"),
  );
}

async function pickClass(s: Sheet, row: ClassRow): Promise<void> {
  const isAnother = s.char.cls !== row.name;
  const keep = isAnother ? classChangeKeeps(s.char, row) : [];
  if (isAnother && !(await agreesToLose(s, row, keep))) return;
  edit((c) => {
    takeClass(c, row, s.spellClassKeys, keep);
    if (isAnother && !c.build?.done) dropStartGear(c);
  }, s);
}

/** Asks before another class ends what was chosen for the old one; nothing to lose is no question. */
function agreesToLose({ char: c, spellClassKeys }: Sheet, row: ClassRow, keep: readonly SkillId[]): Promise<boolean> {
  const spells = spellCount(c, spellClassKeys);
  const skills = c.skills.length - keep.length;
  if (!spells && !skills) return Promise.resolve(true);
  const going = [spells && counted(spells, "spell"), skills && counted(skills, "class skill")].filter(Boolean);
  const kept = keep.length ? ` (${keep.map(skillName).join(", ")} ${keep.length === 1 ? "is" : "are"} kept)` : "";
  const question = {
    title: `Change class to ${row.name}?`,
    text: `It clears ${going.join(" and ")} chosen for the old class${kept}.`,
    yes: "Change class",
  };
  return new Promise((answer) => {
    confirmSheet(
      question,
      () => answer(true),
      () => answer(false),
    );
  });
}

/** How each class of a mix stands against its ability minimums; null for a character of one class. It refuses nothing. */
export function multiclassNote(s: Sheet): HTMLElement | null {
  if (s.classEntries.length < 2) return null;
  const minimums = multiclassPrereqRows(s.char, s.ownScores ?? s.scores, s.classEntries);
  const lines = s.classEntries.map(({ name, level }, i) => {
    const minimum = minimums.find(({ index }) => index === i);
    const state = minimum
      ? `needs ${minimum.text} · has ${minimum.haveText} · ${minimum.met ? "met" : "NOT MET"}`
      : "no published multiclass minimum";
    const isShort = minimum?.met === false;
    return el("p", isShort ? "hint warn" : "hint", `${name || "no class chosen"} ${level || 1} · ${state}`);
  });
  const made = card("Multiclassing", ...lines);
  if (minimums.some(({ met }) => !met))
    made.append(
      hint(
        "Multiclassing needs 13 in the ability each of your classes names — the ones you already had as well as the newest (PHB p.163; the 2024 printing says the same through each class's primary ability). Raise the score, or drop the level, before this character is finished.",
      ),
    );
  return made;
}

// ---------------------------------------------------------------- subclasses

/** Whose subclass a picker sets, and where the pick goes. */
export interface SubclassTarget {
  name: string; // the class
  slotName: string; // its own word for a subclass: "Divine Domain"
  subLevel: number; // class level at which it is chosen
  multi: boolean; // not the first class, or one being entered
  def: ClassRow;
  get: () => string; // the present subclass, "" for none
  pe: () => StoredStamp | null; // its stamp
  set: (name: string, row: SubclassRow) => void; // stores the pick, and reports the edit where it is one
}

/** The first class of the open character, which stores its pick at once. */
function firstClass(s: Sheet, def: ClassRow): SubclassTarget {
  return {
    name: def.name,
    slotName: slotNameOf(def, s.subclassLevel),
    subLevel: s.subclassLevel,
    multi: false,
    def,
    get: () => s.char.subclass,
    pe: () => s.char.pickEd?.subclass ?? null,
    set: (name, row) =>
      edit((c) => {
        c.subclass = name;
        stamp(c, "subclass", row);
      }, s),
  };
}

/** The row for the first class's subclass; null for a class without any. Ask for it once the class's own level has reached it. */
export function subclassRow(s: Sheet): HTMLElement | null {
  const { cls } = s;
  const subclasses = cls?.subclasses ?? [];
  if (!cls || !subclasses.length) return null;
  const label = slotNameOf(cls, s.subclassLevel);
  const { subclass } = s.char;
  const unset = `choose ${featArticle(label)} ${label.toLowerCase()}…`;
  return chooserRow(label, subclass || unset, () => openSubclassPicker(s, subclasses, false), null, !subclass);
}

const { compare } = new Intl.Collator();

/** Picks among a class's subclasses, for the first class unless a target is given. `preview`: the level is still to come. */
export function openSubclassPicker(
  s: Sheet,
  subs: readonly SubclassRow[],
  preview: boolean,
  target?: SubclassTarget,
): void {
  const to = target ?? (s.cls && firstClass(s, s.cls));
  if (!to) return;
  const { name, slotName, subLevel, multi, def } = to;
  const ed = editionOf(def);
  const isElsewhere = (row: SubclassRow) =>
    /^PS[A-Z]/.test(row.source ?? "") ||
    subclassEdition(row, def, s.oneSources) !== ed ||
    (ed === "one" && row.reprinted === true);
  const own = multi ? ` in ${name} (its own level, not your total)` : "";
  const early = preview
    ? ` You are level ${s.level}. Browse freely, choosing early is allowed and the features simply wait.`
    : "";
  browsePicker({
    title: `${name} · ${slotName}`,
    note: `Chosen at level ${subLevel}${own}.${early} This printing's subclasses come first; the other printings are under Other books.`,
    items: [...subs].sort((a, b) => compare(a.name, b.name)),
    editionFilter: false,
    groupOf: (row) => (isElsewhere(row) ? "Other books" : ""),
    isChosen: (row) => row === findSubclass(def, to.get(), to.pe(), s.oneSources),
    meta: subclassMeta,
    detail: subclassDetail,
    onPick: (row) => to.set(row.name, row),
  });
}

function subclassMeta(row: SubclassRow): string {
  const levels = (row.features ?? []).map(({ level }) => level ?? 0).filter(Boolean);
  const sources = grantSources(row, 20);
  return dotted(
    bookName(row.source),
    row.features?.length && counted(row.features.length, "feature"),
    levels.length && `levels ${Math.min(...levels)}–${Math.max(...levels)}`,
    sources.some(({ kind }) => kind === "granted") && "grants spells",
    sources.some(({ groups }) => groups.length > 1) && "has a spell-list choice",
  );
}

// ---------------------------------------------------------------- backgrounds

/** The row for the background. */
export function backgroundRow(refs: RulesRefs, s: Sheet): HTMLElement {
  const open = () =>
    browsePicker({
      title: "Background",
      note: pickerNote(refs.backgrounds, s.char.edition),
      items: refs.backgrounds,
      charEd: s.char.edition,
      isChosen: (row) => row === s.bg,
      meta: ({ skills, tools, feats }) =>
        dotted(
          skills?.join(", ") || "no skills",
          tools?.length && `tools: ${tools.map(toolGrantWords).join(", ")}`,
          feats?.length && `feat: ${feats.map(featLabel).join(", ")}`,
        ),
      detail: backgroundDetail,
      onPick: (row) => void edit((c) => takeBackground(c, row), s),
    });
  const { background } = s.char;
  return chooserRow("Background", pickWords(background, s.bg) || "choose a background…", open, null, !background);
}

// ---------------------------------------------------------------- fighting styles among the feats

/** Why a Fighting Style feat gives nothing new: its style is held already. "" for any other feat. */
export function heldStyleReason(feat: FeatRow, s: Pick<Sheet, "fightingStyles">): string {
  const held = isStyleFeat(feat) && s.fightingStyles.find(({ key }) => key === styleKey(feat.name));
  return held ? `already held as your ${styleSourceLabel(held)}` : "";
}

/** Why a Fighting Style feat cannot be taken: the class feature it asks for is missing. "" for any other feat. */
export function styleFeatureReason(feat: FeatRow, { styleFeature }: Pick<Sheet, "styleFeature">): string {
  if (!isStyleFeat(feat) || !styleFeature) return "";
  const cls = styleFeatClass(feat);
  if (!cls) return styleFeature.any ? "" : "needs the Fighting Style feature";
  return own(styleFeature.classes, cls) ? "" : `needs the ${titleWords(cls)}’s Fighting Style feature`;
}
