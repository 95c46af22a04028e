// Spells from a feat, a species or the Pact of the Tome: what is given, and what the player picks. Drawing stores nothing; a
// store is made by the first tap.
import { ABIL_NAMES } from "../../../catalogue/data";
import type { AbilityKey } from "../../../catalogue/rows";
import type { CharacterRecord, FeatListPicks, GrantPicks } from "../../../character/types";
import { isRecord } from "../../../character/values";
import { el, h, hint } from "../../../core/elements";
import { type Choices, dropDown } from "../../../core/fields";
import { kindWord } from "../../../rules/grants";
import { MENTAL } from "../../../rules/sheet/featchoices";
import { grantFilterWords, onlyCantrips, spellMatchesGrant } from "../../../rules/sheet/grantfilter";
import { listGrantKey } from "../../../rules/sheet/spellgrants";
import { type CantripGrant, raceCantripGrant } from "../../../rules/skillgrants";
import { own } from "../../../rules/tables";
import type {
  FeatChoice,
  FeatGrantChoice,
  FeatSpellsChoice,
  Sheet,
  SheetCasting,
  SpellGrant,
  SpellGrantPick,
} from "../../../rules/types";
import { char } from "../app/app";
import { edit } from "../app/edit";
import { chips, spellBlock } from "./spellblock";
import { chooseWhenLoaded, reported, spellPool } from "./spellchooser";
import { heldSpellLabels } from "./spellchooser/held";
import { grantUseWords } from "./words";

const stack = (...content: (HTMLElement | string | false | null | undefined)[]) =>
  h("div", { class: "stack" }, content);

/** A drop-down under its word; `name` says to a screen reader whose it is. */
export function choiceField<Value>(
  word: string,
  name: string,
  choices: Choices<Value>,
  chosen: Value,
  onPick: (value: Value) => void,
  isUnset = false,
): HTMLElement {
  const field = dropDown(name, choices, chosen, onPick, { class: isUnset && "unset" });
  return h("label", { class: "field" }, [el("span", null, word), field]);
}

// ---------------------------------------------------------------- a grant

export interface GrantPickerOptions {
  blockWord?: string; // label of the choice among several options; "Option" when absent
  s?: Sheet; // marks the spells that the character has already
  after?: () => void; // runs after each change; nothing is then reported or saved here
}

/** The controls of one grant. `getStore` finds the picks, or makes them, at every tap. */
export function grantPickerBox(g: SpellGrant, getStore: () => GrantPicks, opts: GrantPickerOptions = {}): HTMLElement {
  const { blockWord = "Option", s, after } = opts;
  const change = (alter: (store: GrantPicks) => void) => {
    if (!after) return void edit(() => alter(getStore()), s);
    alter(getStore());
    after();
  };

  const made = stack();
  if (g.blockNames) {
    const pick = (block: string) =>
      change((store) => {
        if (store.block !== block) store.picks = {};
        store.block = block;
      });
    const choices: Choices<string> = [["", "choose one"], ...g.blockNames.map((name) => [name, name] as const)];
    made.append(choiceField(blockWord, `${g.title} option`, choices, g.block, pick, g.needBlock));
  }
  if (g.needBlock) return made;

  if (g.abilityOptions) {
    const choices = g.abilityOptions.map((abil) => [abil, ABIL_NAMES[abil]] as const);
    const pick = (ability: (typeof choices)[number][0] | null) =>
      change((store) => {
        if (ability) store.ability = ability;
        else delete store.ability;
      });
    const name = `${g.title} spellcasting ability`;
    made.append(
      choiceField("Spellcasting ability", name, [[null, "choose…"], ...choices], g.ability, pick, g.abilityUnset),
      ...abilityAdvice(s, g.abilityOptions, g.ability),
    );
  } else if (g.abilityInherit) {
    const raised = g.ability ? `: ${ABIL_NAMES[g.ability]}.` : " - choose its +1 above.";
    made.append(hint(`Cast with the ability this feat raises${raised}`));
  } else if (g.ability) made.append(hint(`Cast with ${ABIL_NAMES[g.ability]}.`));

  if (g.fixed.length) {
    const given = g.fixed.map((spell) => [spell.name, bracketed(grantUseWords(spell))].filter(Boolean).join(" "));
    made.append(el("h4", null, "Granted"), chips(given));
  }
  if (g.bonusCantrips?.length) made.append(hint(`Bonus cantrip: ${g.bonusCantrips.join(", ")}.`));
  made.append(...g.picks.map((pick) => pickBlock(g, pick, getStore, opts)));
  return made;
}

/** Which ability serves best for spells that the class does not give. */
function abilityAdvice(
  s: Sheet | undefined,
  choices: readonly AbilityKey[],
  chosen: AbilityKey | null | undefined,
): HTMLElement[] {
  const { className, abil } = s?.casting ?? {};
  if (abil && choices.includes(abil)) {
    const words = `Your ${className} spells use ${ABIL_NAMES[abil]}: choose it here too, and these are as strong.`;
    return abil === chosen ? [] : [hint(words)];
  }
  return chosen ? [] : [hint("These spells are as strong as this ability: take the one that is to be your highest.")];
}

const bracketed = (words: string) => words && `(${words})`;

/** "A Cleric cantrip", "3 cantrips". */
function needWords(need: number, words: string): string {
  return need > 1 ? `${need} ${words}s` : `${/^[aeiou]/i.test(words) ? "An" : "A"} ${words}`;
}

/** The block for one entry of a grant that the player fills. */
function pickBlock(
  g: SpellGrant,
  pick: SpellGrantPick,
  getStore: () => GrantPicks,
  { s, after }: GrantPickerOptions,
): HTMLElement {
  const need = Math.max(1, Math.trunc(Number(pick.count)) || 1);
  const words = pick.choose ? grantFilterWords(pick.choose) : "spell";
  /** The stored list, made from what counts. */
  const target = (): string[] => {
    const store = getStore();
    if (!isRecord(store.picks)) store.picks = {};
    const stored = own(store.picks, `${pick.idx}`);
    if (Array.isArray(stored)) return stored;
    const made = [...pick.chosen];
    store.picks[pick.idx] = made;
    return made;
  };
  const isHeldAlready = !!pick.choose && !!pick.from; // singled out from a list of the character's own
  const choose = () =>
    chooseWhenLoaded((all) => {
      const ed = char?.edition ?? "classic";
      const listed = pick.from?.length ? new Set(pick.from) : null;
      const meant = all.filter((spell) => spellMatchesGrant(spell, pick.choose)).map(({ name }) => name);
      const fits = pick.choose ? meant.filter((name) => !listed || listed.has(name)) : (pick.from ?? []);
      return {
        title: `${g.title}: ${words}`,
        ed,
        need,
        target,
        held: s && heldSpellLabels(s, !isHeldAlready, g.key),
        note: `Any ${words}${pick.use ? ` - ${grantUseWords(pick)}` : isHeldAlready ? " in your spellbook" : ""}.`,
        poolFor: (edMode) =>
          spellPool(all, {
            ed,
            edMode,
            fromNames: fits,
            level: onlyCantrips(pick.choose) ? 0 : "leveled",
            maxLevel: 9,
          }),
        ...(after ? { onDone: after } : reported()),
      };
    });
  const given = s && heldSpellLabels(s, false, g.key);
  return spellBlock({ title: needWords(need, words), names: pick.chosen, need, given, choose });
}

/** A stored record of picks, made when it is none. */
function storeIn<Key extends "raceSpells" | "tomeSpells">(key: Key): GrantPicks {
  const c = char as CharacterRecord;
  if (!isRecord(c[key])) c[key] = {};
  return c[key] as GrantPicks;
}

/** What is stored for a feat, made when there is nothing. */
function featStore(feat: string): FeatListPicks & GrantPicks {
  const c = char as CharacterRecord;
  c.featSpells ??= {};
  if (!isRecord(own(c.featSpells, feat))) c.featSpells[feat] = {};
  return c.featSpells[feat] as FeatListPicks & GrantPicks;
}

/** The same for a feat that draws on a list. Picks that belong to the same feat for another list make room. */
function listStore(s: Sheet, fc: FeatSpellsChoice): FeatListPicks {
  const { feat, at, listFixed, list } = fc;
  const stored = featStore(at);
  if (listFixed) stored.list ??= list;
  const isOthers = (one: FeatChoice) =>
    one !== fc && one.kind === "spells" && one.at === at && one.list === stored.list && one.listFixed;
  if (listFixed || !char?.featSpells || !s.featChoices.some(isOthers)) return stored;
  char.featSpells[`${feat}; ${stored.list}`] = stored;
  delete char.featSpells[at];
  return featStore(at);
}

/** The controls of a feat's grant. */
export function featGrantPicker(s: Sheet, fc: FeatGrantChoice): HTMLElement {
  return grantPickerBox(fc.grant, () => featStore(fc.feat), { s, blockWord: "Spell list" });
}

/** The controls of the species' grant; ask for them only where the sheet has one. */
export function raceGrantPicker(s: Sheet): HTMLElement {
  if (!s.raceGrant) return stack();
  return grantPickerBox(s.raceGrant, () => storeIn("raceSpells"), { s, blockWord: "Legacy" });
}

/** The card for the Pact of the Tome's book; null without one. */
export function tomeCard(s: Sheet, opts?: GrantPickerOptions): HTMLElement | null {
  const grant = s.tomeGrant;
  if (!grant) return null;
  const what =
    grant.picks.length > 1
      ? `Three cantrips and two level-1 Ritual spells, from any class’s spell list. ${grant.picks[1]?.use === "ritual" ? "The rituals can only be cast as such." : "They are always prepared while you carry the book, and work as Warlock spells."}`
      : "Three cantrips from any class’s spell list. They do not count against your cantrips known and work as Warlock cantrips.";
  return stack(
    el("h4", null, `Pact of the Tome · ${grant.title}`),
    hint(`${what} They are not counted in the Warlock lists below.`),
    grantPickerBox(grant, () => storeIn("tomeSpells"), { s, ...opts }),
  );
}

/** The cards of class features that single out spells: a Warlock's arcanum, what a Wizard masters. */
export function masteredCards(s: Sheet): HTMLElement[] {
  return s.masteredGrants.map((grant) =>
    stack(
      el("h4", null, grant.title),
      grant.note && hint(grant.note),
      grantPickerBox(grant, () => featStore(grant.title), { s }),
    ),
  );
}

// ---------------------------------------------------------------- a feat that teaches from a class's list

/** The controls of a feat that teaches from a class's list, or a college's. */
export function featSpellPicker(s: Sheet, fc: FeatSpellsChoice): HTMLElement {
  const { feat, ed, list, listWord, ability } = fc;
  const made = stack();
  if (!fc.listFixed) {
    const word = listWord ? listWord.charAt(0).toUpperCase() + listWord.slice(1) : "Spell list";
    const pick = (chosen: string) =>
      edit(() => {
        const store = listStore(s, fc);
        if (store.list !== chosen) Object.assign(store, { cantrips: [], spells: [] });
        store.list = chosen;
      }, s);
    const choices: Choices<string> = [
      ["", listWord ? `choose a ${listWord}` : "choose a class list"],
      ...fc.lists.map((name) => [name, name] as const),
    ];
    made.append(choiceField(word, `${feat} ${word.toLowerCase()}`, choices, list, pick, !list));
  }
  if (ed === "one" || fc.abilityChoice) {
    const choices = MENTAL.map((abil) => [abil, ABIL_NAMES[abil]] as const);
    const pick = (chosen: typeof ability) =>
      edit(() => {
        listStore(s, fc).ability = chosen;
      }, s);
    made.append(choiceField("Spellcasting ability", `${feat} spellcasting ability`, choices, ability, pick));
  }
  if (fc.abilityDefaulted) {
    const set = `Not chosen yet - set to ${ABIL_NAMES[ability]}, the ${list || "list"}’s own.`;
    made.append(hint(`${set} Change it if you like.`));
    made.append(...abilityAdvice(s, MENTAL, ability));
  } else if (list && !listWord && ed !== "one") {
    made.append(hint(`Casts with ${ability.toUpperCase()}, the ${list}’s ability.`));
  }
  if (fc.listFixed && listWord) made.append(hint(`College: ${list}, from your background.`));
  if (list) made.append(listBlock(s, fc, "cantrips"), listBlock(s, fc, "spells"));
  return made;
}

function listBlock(s: Sheet, fc: FeatSpellsChoice, kind: "cantrips" | "spells"): HTMLElement {
  const { feat, ed, list, listWord, cantripNames = [], spellLists = [] } = fc;
  const isCantrips = kind === "cantrips";
  const key = s.featCasting?.feat === feat && s.featCasting.list === list ? `feat:${feat}` : listGrantKey(fc);
  const [title, need] = isCantrips ? ["Cantrips", 2] : ["1st-level spell", 1];
  const target = (): string[] => {
    const store = listStore(s, fc);
    if (store.list && store.list !== list) Object.assign(store, { cantrips: [], spells: [] });
    store.list = list;
    const stored = store[kind];
    if (Array.isArray(stored)) return stored;
    const made = [...fc[kind]];
    store[kind] = made;
    return made;
  };
  const ofCollege = isCantrips
    ? `${list} cantrips: ${cantripNames.join(", ")}.`
    : `Any 1st-level ${spellLists.join(" or ")} spell.`;
  const choose = () =>
    chooseWhenLoaded((all) => ({
      title: `${feat}: ${title}`,
      need,
      target,
      held: heldSpellLabels(s, true, key),
      note: listWord ? ofCollege : `From the ${list} spell list.`,
      pool: spellPool(all, {
        ed,
        clsName: listWord ? spellLists : list,
        fromNames: listWord && isCantrips ? cantripNames : null,
        level: isCantrips ? 0 : "leveled",
        maxLevel: 1,
      }),
      ...reported(),
    }));
  const given = heldSpellLabels(s, false, key);
  return spellBlock({ title, names: fc[kind], need, given, choose });
}

// ---------------------------------------------------------------- a species' cantrip from a class list

/** The species' cantrip, when it is chosen on this step from a whole list; else null. */
export function bonusCantripFor(s: Sheet, step: CantripGrant["step"]): CantripGrant | null {
  const grant = raceCantripGrant(s.race, s.subrace, s.cls, s.classEntries[0]?.level);
  return grant?.step === step && !grant.pool ? grant : null;
}

/**
 * The block that chooses the species' cantrip, which never counts against the class's. `C`: the class's spellcasting, or
 * null without one.
 */
export function bonusCantripCard(s: Sheet, g: CantripGrant, C: SheetCasting | null): HTMLElement {
  const { id, n, list, note, sourceName } = g;
  const chosen = s.pendingChoices.find((choice) => choice.id === id)?.chosen ?? [];
  const title = `${sourceName} bonus ${kindWord("cantrip", n)}`;
  const target = (): string[] => {
    const c = char as CharacterRecord;
    c.choices ??= {};
    const stored = own(c.choices, id);
    if (Array.isArray(stored)) return stored;
    const made = [...chosen];
    c.choices[id] = made;
    return made;
  };
  const choose = () =>
    chooseWhenLoaded((all) => ({
      title,
      need: n,
      target,
      held: heldSpellLabels(s, true, sourceName),
      note,
      pool: spellPool(all, { ed: char?.edition ?? "classic", clsName: list, level: 0 }),
      ...reported(),
    }));
  const free = C?.cantripsMax
    ? `It is free, and does not count against your ${C.cantripsMax} class ${kindWord("cantrip", C.cantripsMax)}.`
    : "It is free, and your class does not have to cast for it to work.";
  const given = heldSpellLabels(s, false, sourceName);
  return spellBlock({ title, names: chosen, need: n, note: `${note} ${free}`.trim(), given, choose });
}
