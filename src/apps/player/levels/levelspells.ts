// The spells of the level-up window: what changes, and what is to be picked.

import { SPELL_ORD } from "../../../catalogue/data";
import { button, card, el, h, hint } from "../../../core/elements";
import { type Choices, dropDown, oneOf } from "../../../core/fields";
import { andList } from "../../../rules/grants";
import { savantWords, secretsWords } from "../../../rules/spellcasting";
import { grantSourceNames } from "../../../rules/tables";
import type { GrantedSpell, Savant } from "../../../rules/types";
import { toast } from "../app/sheets";
import { chooseSpells, type SpellChooserOptions, spellPool } from "../guide/spellchooser";
import { heldSpellLabels } from "../guide/spellchooser/held";
import { type LevelPick, type LevelSpells, levelPool, ownSpells, slotsOfMix } from "./levelspells/due";
import type { LevelWindow } from "./levelup";
import type { AdvancingClass } from "./levelup/plan";

/** The block for a class that casts at its new level. It keeps nothing: picks go straight into the plan. */
export function spellStep(w: LevelWindow, c: AdvancingClass, due: LevelSpells): HTMLElement {
  const lines = changes(w, c, due);
  return card(
    "Spellcasting",
    lines.length ? h("ul", { class: "ledger hint" }, lines) : hint("no change"),
    ...overlapOffer(w, c, due),
    ...pickers(w, c, due),
    ...swapOffer(w, c, due),
  );
}

const ordinal = (level: number) => SPELL_ORD[level] ?? `${level}th`;

// ---------------------------------------------------------------- what changes

/** The total levels at which cantrips grow, and those before them. */
const CANTRIPS_GROW: readonly number[] = [4, 5, 10, 11, 16, 17];

function changes({ s, total }: LevelWindow, c: AdvancingClass, due: LevelSpells): HTMLElement[] {
  const { before, after } = due;
  const pool = slotsOfMix(s, c, after);
  const line = (words: string, figures = "") =>
    h("li", null, figures ? [`${words} `, el("span", "num", figures)] : [words]);
  const change = (words: string, then = 0, now = 0, more = "") =>
    then === now && !more ? [] : [line(words, `${then} → ${now}${more}`)];

  const isHigher = after.maxLevel > (before?.maxLevel ?? 0);
  const slots = Array.from({ length: 9 }, (_, i) =>
    change(`${ordinal(i + 1)}-level slots`, (pool ? s.spellSlots : before?.slots)?.[i], (pool ?? after.slots)[i]),
  );
  const isSame = after.prepares && (before?.max ?? 0) === after.max;
  const granted = after.granted.filter(({ atLevel }) => atLevel > c.held);
  return [
    ...(isHigher
      ? [line(`NEW: you can now cast ${ordinal(after.maxLevel)}-level ${pool ? `${c.name} ` : ""}spells`)]
      : []),
    ...slots.flat(),
    ...(after.pact && before && isHigher
      ? [line(`no slot is lost: all pact slots rise to ${ordinal(after.maxLevel)} level together`)]
      : []),
    ...change("cantrips known", before?.cantripsMax, after.cantripsMax),
    ...change(after.prepares ? "prepared" : "spells known", before?.max, after.max),
    ...(after.secrets.more > (before?.secrets.more ?? 0) ? [line(secretsWords(after.secrets))] : []),
    ...(isSame ? [line(`prepared count unchanged at ${after.max}`)] : []),
    ...(after.book ? change("spellbook", before?.bookMax, after.bookMax, ` (copy ${due.book} in)`) : []),
    ...(granted.length
      ? [line(`granted by ${sources(granted, c)}: ${namesOf(granted).join(", ")} (free, not counted)`)]
      : []),
    ...(CANTRIPS_GROW.includes(total)
      ? [line("cantrip damage scales at levels 5, 11 and 17, check your cantrip text")]
      : []),
  ];
}

const namesOf = (spells: readonly GrantedSpell[]) => spells.map(({ name }) => name);

/** Who keeps these spells prepared. */
const sources = (granted: readonly GrantedSpell[], c: AdvancingClass) =>
  andList(grantSourceNames(granted, c.subName || c.name));

// ---------------------------------------------------------------- own spells that are now always prepared

function overlapOffer(w: LevelWindow, c: AdvancingClass, { after }: LevelSpells): HTMLElement[] {
  const { plan } = w;
  const names = plan.overlapNow;
  if (!names.length) return [];
  const isOne = names.length === 1;
  const granted = after.granted.filter(({ name }) => names.includes(name));
  const list = after.prepares ? "prepared" : "known";
  const what = isOne ? "is now always prepared" : "are now always prepared";
  const so = isOne ? "so it no longer needs" : "so they no longer need";
  const swap = isOne
    ? "Pick 1 more spell below in its place; it stays prepared for free."
    : `Pick ${names.length} more spells below in their place; they stay prepared for free.`;
  const keep = isOne
    ? "It keeps its place on your list until you swap it on the Spells tab."
    : "They keep their places on your list until you swap them on the Spells tab.";
  const choices: Choices<boolean> = [
    [true, "Swap these now"],
    [false, "Keep them for now"],
  ];
  const choose = (isSwapped: boolean) => {
    plan.swapOverlap = isSwapped;
    w.repaint();
  };
  return [
    el("p", null, `${andList(names)} ${what} by ${sources(granted, c)}, ${so} a place on your ${list} list.`),
    oneOf("Spells that are always prepared now", choices, plan.swapOverlap, choose),
    hint(plan.swapOverlap ? swap : keep),
  ];
}

// ---------------------------------------------------------------- what is picked

function pickers(w: LevelWindow, c: AdvancingClass, due: LevelSpells): HTMLElement[] {
  const { plan } = w;
  const { after, cantrips, book, spells } = due;
  const highest = `${ordinal(after.maxLevel)} level`;
  const isCopying = after.prepares && after.book && plan.newBook.length < book;
  const inBook = isCopying ? " Only what is in your spellbook: copy the new spells first to prepare one of them." : "";
  const savant: Savant = { ...after.savant, more: after.savant.more - (due.before?.savant.more ?? 0) };
  return [
    ...picker(w, c, due, {
      pick: "cantrip",
      label: cantrips > 1 ? "New cantrips" : "New cantrip",
      need: cantrips,
      names: plan.newCantrips,
      note: `Cantrips from the ${after.listName} list. They cost no slot and scale with your level.`,
    }),
    ...picker(w, c, due, {
      pick: "book",
      label: "Copy into spellbook",
      need: book,
      names: plan.newBook,
      note: `Copied into your spellbook. Up to ${highest}, your highest slot at ${c.name} level ${c.next}.${savantWords(savant)}`,
      savant,
    }),
    ...picker(w, c, due, {
      pick: "spell",
      label: after.prepares ? "Prepare more spells" : "New spells known",
      need: spells,
      names: plan.newSpells,
      note: `Up to ${highest}, no spell above your highest slot.${inBook}`,
    }),
  ];
}

interface Picker {
  pick: Exclude<LevelPick, "swap">;
  label: string;
  need: number;
  names: string[]; // the plan's list
  note: string;
  savant?: Savant;
}

function picker(w: LevelWindow, c: AdvancingClass, due: LevelSpells, one: Picker): HTMLElement[] {
  const { pick, label, need, names, note, savant } = one;
  if (need <= 0) return [];
  const open = button(label, () =>
    choose(
      w,
      c,
      due,
      pick,
      { title: label, need, target: () => names, note, savant },
      "spell list still loading, try again in a moment",
    ),
  );
  open.append(" ", el("span", "num", `· ${names.length}/${need}`));
  open.classList.toggle("held", names.length >= need);
  open.dataset.kind = pick;
  w.settles(pick, open);
  return [h("div", { class: "learn" }, [open, names.length > 0 && el("span", "hint", names.join(", "))])];
}

function choose(
  w: LevelWindow,
  c: AdvancingClass,
  due: LevelSpells,
  pick: LevelPick,
  options: SpellChooserOptions,
  loading: string,
): void {
  const all = w.spellList();
  if (!all) return void toast(loading);
  const pool = spellPool(all, { ed: w.ed, ...levelPool(w, c, due, pick) });
  chooseSpells({ ...options, pool, ed: w.ed, held: heldSpellLabels(w.s, false) });
}

// ---------------------------------------------------------------- one known spell for another

function swapOffer(w: LevelWindow, c: AdvancingClass, due: LevelSpells): HTMLElement[] {
  const known = due.after.swap ? ownSpells(w, c, "known") : [];
  if (!known.length) return [];
  const { plan } = w;
  const choices: Choices<string | null> = [
    [null, "keep everything I know"],
    ...known.map((name) => [name, `forget ${name}`] as const),
  ];
  const giveUp = (name: string | null) => {
    plan.forget = name;
    if (!name) plan.swapIn = null;
    w.repaint();
  };
  const replace = () => {
    const { forget } = plan;
    if (!forget) return toast("choose which spell to forget first");
    const picked = plan.swapIn ? [plan.swapIn] : [];
    const store = () => {
      plan.swapIn = picked[0] ?? null;
    };
    const note = `Forgetting ${forget}. Pick the one spell that replaces it.`;
    const options = { title: `Replace ${forget}`, need: 1, exact: true, target: () => picked, note, onChange: store };
    choose(w, c, due, "swap", options, "spell list still loading");
  };
  const words = plan.swapIn
    ? `learn ${plan.swapIn}`
    : plan.forget
      ? "Choose the replacement…"
      : "pick a spell to forget first";
  return [
    el("h4", null, "Swap a spell (optional)"),
    hint(
      `${c.name} may replace ONE spell you know with another from the ${due.after.listName} list each time you gain a level.`,
    ),
    dropDown("Spell to forget", choices, plan.forget, giveUp, { class: "find" }),
    button(words, replace),
  ];
}
