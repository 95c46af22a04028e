// The middle of the level-up window: options of class features, the ability increase or feat, and every other choice that
// the level brings.

import { ABIL_NAMES, ABILS, findEntry } from "../../../catalogue/data";
import type { AbilityKey, ProvenanceStamp } from "../../../catalogue/rows";
import { button, card, el, h, hint, row } from "../../../core/elements";
import { type Choices, dropDown } from "../../../core/fields";
import { choiceRows } from "../../../rules/choicecards";
import type { ClassOptionSet } from "../../../rules/classoptions";
import { toast } from "../app/sheets";
import { featPicker } from "../guide/featpicker";
import { increaseFields } from "../guide/feats";
import { grantPickerBox } from "../guide/grantspells";
import { ownScore } from "../guide/increases";
import { expertisePicks, type LevelPreview, type OwedExpertise } from "./levelchoices/owed";
import type { LevelWindow } from "./levelup";
import { type AdvancingClass, setMode, takeFeat } from "./levelup/plan";

/** A button of several, of which one or more can be on. */
function chip(words: string, isOn: boolean, onTap: () => void): HTMLElement {
  const made = button(words, onTap, isOn ? "small active" : "small");
  made.ariaPressed = `${isOn}`;
  return made;
}

const chips = (made: readonly HTMLElement[]) => h("div", { class: "chips" }, made);

// ---------------------------------------------------------------- options of class features

/** A card for each of the class's fixed options that are due. */
export function optionCards(w: LevelWindow, c: AdvancingClass, owed: readonly ClassOptionSet[]): HTMLElement[] {
  const { plan } = w;
  return owed.map(({ id, feature, count, level, options, details }) => {
    const since = level < c.next ? `Owed since ${c.name} level ${level} and not chosen yet.` : "This level grants it.";
    const tap = (option: string) => {
      plan.options[id] = plan.options[id] === option ? null : option;
      w.repaint();
    };
    const told = options.filter((option) => details[option]);
    const made = card(
      `${feature}: choose ${count === 1 ? "one" : count}`,
      hint(`${since} Only the option you choose is yours.`),
      chips(options.map((option) => chip(option, plan.options[id] === option, () => tap(option)))),
      ...told.map((option) => h("p", { class: "hint" }, [el("b", null, `${option}.`), ` ${details[option]}`])),
    );
    w.settles(`option:${id}`, made);
    return made;
  });
}

// ---------------------------------------------------------------- the increase or the feat

/** The increase or the feat, for a level that offers them. */
export function increaseBlock(w: LevelWindow, c: AdvancingClass): HTMLElement {
  const { plan } = w;
  const feat = ["feat", c.isBoon ? "Take an Epic Boon feat" : "Take a feat"] as const;
  const increase = ["asi", "+2 to one, or +1 to two"] as const; // at a boon's level only by way of the feats
  const modes: Choices<"asi" | "feat"> = c.isBoon && plan.mode === "feat" ? [feat] : [increase, feat];
  const change = (mode: "asi" | "feat") => {
    setMode(plan, mode);
    w.repaint();
  };
  return card(
    c.isBoon ? "Epic Boon (a feat)" : "Ability Score Improvement or feat",
    dropDown("what this level gives", modes, plan.mode, change, { class: "find" }),
    plan.mode === "asi" ? pointsRow(w) : featRow(w),
  );
}

function pointsRow(w: LevelWindow): HTMLElement {
  const { plan, s } = w;
  const choices: Choices<AbilityKey | null> = [
    [null, "·"],
    ...ABILS.map((ability) => [ability, `${ABIL_NAMES[ability]} ${ownScore(s, ability)}`] as const),
  ];
  const point = (name: string, which: "a" | "b") =>
    dropDown(name, choices, plan[which], (ability) => {
      plan[which] = ability;
      w.repaint();
    });
  const points = [point("first point", "a"), point("second point", "b")] as const;
  w.settles("increase", ...points);
  const plus = () => el("span", "num", "+1");
  return h("div", { class: "raise ones" }, [
    plus(),
    points[0],
    plus(),
    points[1],
    el("span", "hint", "(same twice = +2)"),
  ]);
}

function featRow(w: LevelWindow): HTMLElement {
  const { refs, s, total, plan } = w;
  // The feat is judged at the level that the character is about to have.
  const take = (name: string, stamp: ProvenanceStamp) =>
    takeFeat(plan, findEntry(refs.feats, name, stamp) ?? { name }, stamp);
  const open = () => featPicker(refs, { ...s, level: total }, take);
  const choose = button("Choose feat…", open);
  w.settles("feat", choose);
  return row(choose, el("span", plan.feat ? null : "hint", plan.feat ?? "none chosen yet"));
}

// ---------------------------------------------------------------- everything else that the level owes

/** The cards for what the level owes; null when nothing is owed. */
export function choicesBlock(w: LevelWindow, c: AdvancingClass, owed: LevelPreview): HTMLElement | null {
  const cards = [...choiceCards(w, owed), ...expertiseCard(w, c, owed.exp), ...featCards(w, owed)];
  return cards.length
    ? h("section", { class: "stack" }, [el("h3", null, "Choices this level brings"), ...cards])
    : null;
}

/** The build's own cards, which then store their picks in the plan. */
function choiceCards(w: LevelWindow, { copy, sheet, choices }: LevelPreview): HTMLElement[] {
  const store = (id: string, picks: string[]) => {
    w.plan.choices[id] = picks;
    w.repaint();
  };
  return choices.flatMap((choice) => {
    const cards = choiceRows(copy, { ...sheet, pendingChoices: [choice] }, choice.step, store, toast);
    w.settles(`choice:${choice.id}`, ...cards);
    return cards;
  });
}

function expertiseCard(w: LevelWindow, c: AdvancingClass, owed: OwedExpertise | null): HTMLElement[] {
  if (!owed) return [];
  const { need, pool, from } = owed;
  const picked = expertisePicks(owed, w.plan);
  const tap = (id: string) => {
    const isOn = picked.includes(id);
    if (!isOn && picked.length >= need) return toast(`that is ${need}, untap one first`);
    w.plan.expertise = isOn ? picked.filter((one) => one !== id) : [...picked, id];
    w.repaint();
  };
  const skills = need === 1 ? "skill" : "skills";
  const made = card(
    `Expertise: choose ${need}`,
    hint(`${from || c.name} doubles your proficiency bonus on ${need} more ${skills} you are proficient in.`),
    el("div", "lvhead", `Choose ${need} · ${picked.length} / ${need}`),
    chips(pool.map(({ id, name }) => chip(name, picked.includes(id), () => tap(id)))),
  );
  w.settles("expertise", made);
  return [made];
}

function featCards(w: LevelWindow, owed: LevelPreview): HTMLElement[] {
  const { plan, s } = w;
  const { featAbility, featGrants, featOther } = owed;
  const feat = plan.feat ?? "";
  const cards: HTMLElement[] = [];
  if (featAbility) {
    const place = (at: number, pick: (typeof plan.featAbility)[number]) => {
      while (plan.featAbility.length < at) plan.featAbility.push({});
      plan.featAbility[at] = pick;
      w.repaint();
    };
    const made = card(`${feat}: ability increase`, ...increaseFields(s, feat, featAbility, place, ""));
    w.settles("featAbility", made);
    cards.push(made);
  }
  for (const { grant } of featGrants) {
    const box = grantPickerBox(grant, () => plan.featSpells, { blockWord: "Spell list", s, after: w.repaint });
    const made = card(`${feat}: spells`, box);
    w.settles("featSpells", made);
    cards.push(made);
  }
  const later = (what: string) =>
    el("p", "told", `${feat} asks for ${what}: the guided build opens on its Feats step once this level is confirmed.`);
  return [...cards, ...featOther.map(({ kind }) => later(kind === "skills" ? "three skills" : "its spells"))];
}
