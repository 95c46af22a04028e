// The top of the level-up window: which class advances, what entering a new one means, and the subclass that is due.

import { pickerNote, provenance } from "../../../catalogue/data";
import type { ClassRow } from "../../../catalogue/rows";
import { classLevelOf } from "../../../character/charmodel";
import { button, card, el, hint, row } from "../../../core/elements";
import { check } from "../../../core/fields";
import { counted } from "../../../core/words";
import { nameKey } from "../../../rules/grants";
import {
  type MulticlassGrant,
  multiclassCitation,
  multiclassPrereqFor,
  multiclassRowFor,
  prereqFromClassRow,
  prereqText,
} from "../../../rules/multiclass";
import type { Sheet } from "../../../rules/types";
import { chooserRow } from "../app/frame";
import { classDetail } from "../guide/details";
import { openSubclassPicker } from "../guide/origin";
import { browsePicker } from "../guide/picker";
import { pcClassRows } from "../guide/picks";
import type { LevelWindow } from "./levelup";
import type { AdvancingClass } from "./levelup/plan";

/** The classes held, and the way to a new one. An ability minimum that is not met is told and refuses nothing. */
export function classPickRow(w: LevelWindow, c: AdvancingClass): HTMLElement {
  const held = w.s.classEntries.filter(({ name }) => name.trim());
  const choice = (label: string, figures: string, isOn: boolean, onTap?: () => void) => {
    const made = button(label, onTap);
    made.append(" ", el("span", "num", figures));
    made.classList.toggle("active", isOn);
    made.ariaPressed = `${isOn}`;
    return made;
  };
  const made = card(
    "This level advances",
    row(
      ...held.map(({ name, level }) =>
        choice(name, `${level} → ${level + 1}`, nameKey(name) === nameKey(c.name), () => w.setClass(name, null)),
      ),
      ...(c.isNew ? [choice(c.name, "· new class → 1", true)] : []),
      button("Another class…", () => openClasses(w, c)),
    ),
  );
  if (!c.def) return made;
  const where = hint(`${c.def.name} level ${c.next} · hit die ${c.def.hit_die || "d?"} · total level ${w.total}`);
  where.classList.add("tight");
  made.append(where, ...(c.isNew ? newClassLines(w, c.def) : []));
  // One that was picked for this level can still be changed.
  if (c.def && w.plan.newSub && c.subName === w.plan.newSub)
    made.append(chooserRow(c.slotName, c.subName, () => chooseSubclass(w, c)));
  return made;
}

// ---------------------------------------------------------------- entering a new class

function newClassLines(w: LevelWindow, def: ClassRow): HTMLElement[] {
  const { plan, s } = w;
  const minimum = multiclassPrereqFor(def);
  const book = multiclassCitation(def, !!prereqFromClassRow(def));
  const text = prereqText(minimum);
  const asks = !minimum
    ? "no published multiclass minimum"
    : book === "PHB p.163"
      ? `the PHB minimum is ${text}`
      : `the minimum is ${text} (${book})`;
  const short = shortWords(s, def);
  const allow = (isAllowed: boolean) => {
    plan.mcAllowed = isAllowed;
    w.repaint();
  };
  return [
    hint(`A NEW class for this character · ${asks}`),
    ...(short
      ? [
          el("p", "missing", `${short}.${plan.mcAllowed ? "" : " Review will report it until your DM allows it."}`),
          check("My DM allows it", plan.mcAllowed, allow),
        ]
      : []),
    hint(grantWords(def)),
  ];
}

const grantsOf = ({ armor, weapons, tools }: MulticlassGrant) => [...armor, ...weapons, ...tools].join(", ");

function grantWords(def: ClassRow): string {
  const grant = multiclassRowFor(def);
  if (!grant)
    return `This app has no multiclass proficiency row for ${def.name}, so it keeps its own armour and weapons and grants no tools.`;
  const book = multiclassCitation(def, grant.imported);
  return `Entering it grants only its multiclass proficiencies (${book}): ${grantsOf(grant) || "none at all"} — no saving throw.`;
}

type Scores = Pick<Sheet, "char" | "ownScores">;

/** The minimum that entering a class would break; null for none. A class that is held is not entered. */
function brokenMinimum({ char, ownScores }: Scores, def: ClassRow) {
  const minimum = classLevelOf(char, def.name) ? null : multiclassPrereqFor(def);
  if (!minimum || !ownScores) return null;
  const { abils, min, mode } = minimum;
  const short = abils.filter((ability) => !(ownScores[ability] >= min));
  return (mode === "any" ? short.length === abils.length : short.length > 0) ? minimum : null;
}

/** "needs WIS 13", or null. */
function shortBadge(s: Scores, def: ClassRow): string | null {
  const minimum = brokenMinimum(s, def);
  return minimum && `needs ${prereqText(minimum)}`;
}

/** "You have WIS 12 - Cleric needs WIS 13", or nothing. */
function shortWords(s: Scores, def: ClassRow): string {
  const minimum = brokenMinimum(s, def);
  if (!minimum) return "";
  const have = minimum.abils.map((ability) => `${ability.toUpperCase()} ${s.ownScores[ability] ?? "?"}`);
  return `You have ${have.join(", ")} - ${def.name} needs ${prereqText(minimum)}`;
}

// ---------------------------------------------------------------- the catalogue

function openClasses(w: LevelWindow, c: AdvancingClass): void {
  const { refs, s, ed } = w;
  const tail =
    "A class you do not have yet becomes a second class: its hit die, its features and its own subclass level all count from ITS level 1, not from your total level.";
  browsePicker({
    title: "Take a level in",
    note: pickerNote(refs.classes, ed, tail),
    items: pcClassRows(refs.classes, ({ name }) => classLevelOf(s.char, name) > 0),
    charEd: ed,
    isChosen: (def) => (c.def ? def === c.def : def.name === c.name),
    disabled: (def) => shortBadge(s, def),
    allowDisabled: true,
    meta: (def) => classMeta(s, def),
    detail: classDetail,
    onPick: (def) => w.setClass(def.name, provenance(def)),
  });
}

function classMeta(s: Scores, def: ClassRow): string {
  const basics = [def.hit_die, def.saves?.length && `saves ${def.saves.join("/")}`];
  const dotted = (parts: readonly unknown[]) => parts.filter(Boolean).join(" · ");
  if (shortBadge(s, def)) return dotted(basics);
  const held = classLevelOf(s.char, def.name);
  const minimum = multiclassPrereqFor(def);
  const grant = multiclassRowFor(def);
  const gives = grant ? `entering grants ${grantsOf(grant) || "no proficiency"}` : "no multiclass row for this class";
  return dotted([
    ...basics,
    held ? `you have ${counted(held, "level")}` : "a new class",
    minimum ? `multiclass: ${prereqText(minimum)}` : "no published multiclass minimum",
    !held && gives,
  ]);
}

// ---------------------------------------------------------------- the subclass

/** The subclass to choose; null when none is due. */
export function subclassBlock(w: LevelWindow, c: AdvancingClass): HTMLElement | null {
  if (!c.subDue) return null;
  const why =
    c.next === c.subLevel
      ? `This level grants your ${c.slotName}. Choose it now — its features and any granted spells appear as soon as you do.`
      : `${c.name} picks its ${c.slotName} at its level ${c.subLevel} and you have not chosen one yet.`;
  const choose = button(`Choose your ${c.slotName} →`, () => chooseSubclass(w, c), "block");
  w.settles("subclass", choose);
  return card(null, el("p", "missing", why), choose);
}

/** Keeps the pick in the plan, for a class that is held as for one being entered. */
function chooseSubclass({ s, plan }: LevelWindow, { def, slotName, subLevel, idx }: AdvancingClass): void {
  if (!def) return;
  openSubclassPicker(s, def.subclasses ?? [], false, {
    name: def.name,
    slotName,
    subLevel,
    multi: idx !== 0,
    def,
    get: () => plan.newSub ?? "",
    pe: () => plan.newSubSource,
    set(name, picked) {
      plan.newSub = name;
      plan.newSubSource = provenance(picked);
    },
  });
}
