// The Feats step: where each feat comes from, and all that it asks the player for.
import { ABIL_NAMES, findEntry, loadItems, SKILLS } from "../../../catalogue/data";
import type { FeatRow, RaceRow, SubraceRow } from "../../../catalogue/rows";
import type { AbilityPick, CharacterRecord } from "../../../character/types";
import { button, card, el, h, hint } from "../../../core/elements";
import { type Choices, dropDown } from "../../../core/fields";
import { rulesText } from "../../../reading/typeset";
import { skillName, titleWords } from "../../../rules/grants";
import { GIVES_FEAT, RACE_FEAT_ID, raceGrantFeat, unaccountedFeats } from "../../../rules/sheet/racefeat";
import { featArticle, pseudoFeat } from "../../../rules/skillgrants";
import { own } from "../../../rules/tables";
import { allToolNames, setFeatPool } from "../../../rules/toolgrants";
import type {
  AbilityChoice,
  ChoiceRecord,
  FeatListEntry,
  FeatSkillsChoice,
  PickedIncrease,
  RulesRefs,
  Sheet,
} from "../../../rules/types";
import { rulesChanged } from "../app/derived";
import { edit } from "../app/edit";
import { toast } from "../app/sheets";
import { choiceStep } from "./choicestep";
import { type FeatFilter, featPicker } from "./featpicker";
import { featGrantPicker, featSpellPicker } from "./grantspells";
import {
  featAbilityChoices,
  isPicked,
  ownScore,
  pickedAbilities,
  pickOf,
  resilientMark,
  resilientWarn,
} from "./increases";
import { addFeat, placeIncrease } from "./picks";
import { chooseOptions } from "./startkit";

/** Fills the page. */
export function paintFeatStep(pane: HTMLElement, refs: RulesRefs, s: Sheet): void {
  warmFeatPools(s);
  pane.append(hint("The feats you start with, and the choices they ask for."));
  const grant = featGrant(s.race) ?? featGrant(s.subrace);
  if (grant) pane.append(featGrantRow(refs, s, grant));
  for (const choice of s.pendingChoices)
    if (choice.step === "feats" && choice.kind === "feat") pane.append(pseudoFeatRow(refs, s, choice));
  for (const feat of s.featList) if (!pseudoFeat(feat.name)) pane.append(featCard(refs, s, feat));
  choiceStep(pane, s, "feats");
  if (!grant && !s.featList.length) pane.append(hint("No feats at this level."));
}

// ---------------------------------------------------------------- a feat that is held

function featCard(refs: RulesRefs, s: Sheet, feat: FeatListEntry): HTMLElement {
  const { name, list, from, ed } = feat;
  const isChosen = from === "chosen";
  const made = card(
    list ? `${name} (${list})` : name,
    hint(isChosen ? originWords(s, name) : `From your ${s.bg?.name ?? ""} background.`),
  );
  if (isChosen && isUnearned(s, name))
    made.append(el("p", "hint warn", "Nothing you chose grants this feat. Remove it, unless your DM granted it."));
  const controls = choiceControls(s, feat);
  const text = findEntry(refs.feats, name, ed, s.char.edition)?.text;
  if (text && controls.length)
    made.append(h("details", { class: "entry" }, [el("summary", null, "What it does"), rulesText(text)]));
  else if (text) made.append(rulesText(text));
  made.append(...controls);
  if (isChosen) made.append(button(`Remove ${name}`, () => edit((c) => removeFeat(c, name), s)));
  return made;
}

/** Whether a stored feat is the one of that name; it may have its list behind it: "Magic Initiate; Cleric". */
const isFeat = (held: string, name: string) => held.split(";", 1)[0]?.trim() === name;

/** Takes a chosen feat away; a grant that it answered is open again. What was picked for it is there if it comes back. */
function removeFeat(c: CharacterRecord, name: string): void {
  c.feats = c.feats.filter((held) => !isFeat(held, name));
  for (const [id, picks] of Object.entries(c.choices ?? {}))
    if (id.startsWith("feat:pseudo:") && picks.includes(name)) delete c.choices[id];
}

/** Whether a feat of a new character is left over from another species. */
function isUnearned({ char, level, raceFeatDue }: Sheet, name: string): boolean {
  return level === 1 && !raceFeatDue && [raceGrantFeat(char), ...unaccountedFeats(char)].includes(name);
}

/** Where a chosen feat comes from. */
function originWords(s: Sheet, name: string): string {
  const log = Object.entries(s.char.levelLog ?? {}).sort(([a], [b]) => Number(a) - Number(b));
  const taken = log.find(([, entry]) => entry?.feat === name);
  if (taken) return `Taken at level ${taken[0]}.`;
  if (s.raceFeatDue && raceGrantFeat(s.char) === name)
    return `Your ${s.subrace?.name || s.race?.name || "species"} grant.`;
  return "Your choice.";
}

/** All that a feat asks for. */
function choiceControls(s: Sheet, { name, from }: FeatListEntry): HTMLElement[] {
  const asked = s.featChoices.filter((choice) => choice.feat === name && choice.from === from);
  return [
    ...abilityControls(s, name),
    ...asked.map((choice) => {
      if (choice.kind === "skills") return skillPicker(s, choice);
      return choice.kind === "spells" ? featSpellPicker(s, choice) : featGrantPicker(s, choice);
    }),
  ];
}

/** The increase of a feat, placed on the page. */
function abilityControls(s: Sheet, name: string): HTMLElement[] {
  const choice = featAbilityChoices(s).find(({ source }) => source === `feat:${name}`);
  if (!choice) return [];
  return increaseFields(s, name, choice, (at, pick) => {
    edit((c) => placeIncrease(c, choice, new Map([[at, pick]])), s);
  });
}

/**
 * The fields of a feat's increase as it is placed now. `place` gets each new pick with its place among the increases; `whose`
 * stands before "+1 to".
 */
export function increaseFields(
  s: Sheet,
  name: string,
  { specs, picks }: AbilityChoice,
  place: (at: number, pick: AbilityPick) => void,
  whose = `${name}: `,
): HTMLElement[] {
  return [...specs.entries()].flatMap(([at, spec]) => {
    if (!isPicked(spec) || !spec.from.length || !spec.count) return [];
    const chosen = pickedAbilities(spec, picks[at]);
    const warning = resilientWarn(s, name, chosen);
    return [
      increaseRow(s, name, `${whose}+${spec.amount} to`, spec, chosen, (picked) => place(at, pickOf(spec, picked))),
      ...(warning ? [el("p", "hint warn", warning)] : []),
    ];
  });
}

function increaseRow(
  s: Sheet,
  name: string,
  label: string,
  spec: PickedIncrease,
  chosen: ReturnType<typeof pickedAbilities>,
  place: (picked: Parameters<typeof pickOf>[1]) => void,
): HTMLElement {
  const choices: Choices<(typeof spec.from)[number] | null> = [
    [null, "choose…"],
    ...spec.from.map((abil) => {
      const words = `${ABIL_NAMES[abil]} ${ownScore(s, abil)}${resilientMark(s, name, abil)}`;
      return [abil, words] as const;
    }),
  ];
  const fields = Array.from({ length: spec.count }, (_, i) =>
    dropDown(
      `${name} ability increase`,
      choices,
      chosen[i] ?? null,
      (abil) => place(Array.from({ length: spec.count }, (_, k) => (k === i ? abil : (chosen[k] ?? null)))),
      { class: !chosen[i] && "unset" },
    ),
  );
  return h("div", { class: "row" }, [el("span", "hint", label), ...fields]);
}

/** Three skills or tools, as the feat Skilled gives them. */
function skillPicker(s: Sheet, { feat, need, have }: FeatSkillsChoice): HTMLElement {
  const chipOf = (value: string, words: string, isKnown: boolean) => {
    const isOn = have.includes(value);
    const tap = () => {
      if (!isOn && have.length >= need) return toast(`Skilled gives ${need}, untap one first`);
      const picks = isOn ? have.filter((one) => one !== value) : [...have, value];
      edit((c) => {
        c.featSkills = { ...c.featSkills, [feat]: picks };
      }, s);
    };
    const chip = button(words, tap, "small");
    chip.ariaPressed = `${isOn}`;
    if (!isOn && isKnown) {
      chip.disabled = true;
      chip.title = "already proficient";
    }
    return chip;
  };
  const skills = SKILLS.map(({ id }) => chipOf(id, skillName(id), own(s.skillProf, id) === true));
  const tools = allToolNames().map((name) => chipOf(name, name, own(s.toolProf, name) === true));
  return h("div", { class: "stack" }, [
    el("h4", null, `Choose three skills or tools · ${have.length} / ${need}`),
    h("div", { class: "chips" }, skills),
    hint("Tools"),
    h("div", { class: "chips" }, tools),
  ]);
}

// ---------------------------------------------------------------- the feat that a species grants

/** The trait by which a species or subrace grants a feat. */
export interface FeatGrant {
  from: string; // who grants it
  trait: string; // the trait's name
  text: string;
  cat: FeatFilter | null; // null for any feat
}

const CATEGORY = /\b(origin|general|epic boon|dark gift|fighting style)\s+feat\b/i;

/** The trait by which a species or subrace grants a feat, or null. */
export function featGrant(entry: RaceRow | SubraceRow | null | undefined): FeatGrant | null {
  for (const trait of entry?.traits ?? []) {
    const text = (typeof trait === "string" ? trait : trait?.text) ?? "";
    if (!GIVES_FEAT.test(text)) continue;
    const word = CATEGORY.exec(text.replaceAll("*", ""))?.[1];
    return {
      from: entry?.name || "this choice",
      trait: (typeof trait !== "string" && trait.name) || "a trait",
      text,
      cat: word ? categoryOf(word) : null,
    };
  }
  return null;
}

function categoryOf(word: string): FeatFilter | null {
  const category = pseudoFeat(`${word} feat of your choice`)?.category;
  return category ? { category, word: titleWords(word) } : null;
}

/** "an Origin feat", "a feat". */
const featWords = (word: string | undefined) => (word ? `${featArticle(word)} ${word} feat` : "a feat");

/** The card that offers a species' feat. Another answer takes the old feat away, with its picks. */
export function featGrantRow(refs: RulesRefs, s: Sheet, grant: FeatGrant): HTMLElement {
  const { from, trait, text, cat } = grant;
  const held = raceGrantFeat(s.char);
  const choose = () =>
    featPicker(
      refs,
      s,
      (name, stamp) =>
        void edit((c) => {
          const old = raceGrantFeat(c);
          if (old && old !== name) dropFeat(c, old, s);
          addFeat(c, name, stamp);
          c.choices = { ...c.choices, [RACE_FEAT_ID]: [name] };
        }, s),
      cat,
    );
  return card(
    `${from} grants ${featWords(cat?.word)}`,
    hint(`${trait}: ${text}`),
    ...(held ? [el("p", null, `${trait}: ${held}`)] : []),
    button(held ? "Change feat" : "Choose your feat", choose, held ? null : "unset"),
  );
}

/** Takes a feat away with everything that was picked for it. */
function dropFeat(c: CharacterRecord, name: string, { featChoices }: Sheet): void {
  c.feats = c.feats.filter((held) => held !== name);
  delete c.abilityPicks?.[`feat:${name}`];
  const isShared = featChoices.some((one) => one.kind === "spells" && one.at === name && one.from === "background");
  if (!isShared) delete c.featSpells?.[name];
  delete c.featSkills?.[name];
}

// ---------------------------------------------------------------- "… feat of your choice"

/** The card that answers a grant of a feat by its category. */
function pseudoFeatRow(refs: RulesRefs, s: Sheet, c: ChoiceRecord): HTMLElement {
  const { word = "", category = "" } = pseudoFeat(c.source.replace(/^feat:/, "")) ?? {};
  const title = titleWords(word);
  const answer = (name: string, take: (c: CharacterRecord) => void = () => {}) =>
    void edit((char) => {
      take(char);
      char.choices = { ...char.choices, [c.id]: [name] };
    }, s);

  const rowOf = (name: string): FeatRow | null =>
    findEntry(refs.feats, name, own(s.char.pickEd?.feats, name), s.char.edition);
  const fitting = c.chosen.length || !category ? [] : s.char.feats.filter((name) => rowOf(name)?.category === category);
  const choose = () =>
    featPicker(
      refs,
      s,
      (name, stamp) => answer(name, (char) => addFeat(char, name, stamp)),
      category ? { category, word: title } : null,
    );
  const which = title ? `${title} feat` : "feat";
  const words = c.chosen.length ? `Choose a different ${which}` : `Choose ${featWords(title)}`;
  return card(
    c.label,
    ...(c.poolNote ? [hint(c.poolNote)] : []),
    ...(c.chosen.length ? [el("p", null, `Chosen: ${c.chosen.join(", ")}`)] : []),
    ...(fitting.length
      ? [
          hint("You already have: tap one to count it as this grant."),
          h(
            "div",
            { class: "chips" },
            fitting.map((name) => button(name, () => answer(name), "small")),
          ),
        ]
      : []),
    button(words, choose, c.chosen.length ? null : "unset"),
  );
}

// ---------------------------------------------------------------- tools and instruments

let isWarm = false;

/**
 * Hands the tools and instruments of the item list to the rules, once a page and only for a character that picks some. The
 * lists that are built in serve until then, and when the items cannot be read.
 */
function warmFeatPools(s: Sheet): void {
  const isOwed = s.pendingChoices.some(
    ({ step, kind }) => step === "feats" && (kind === "tool" || kind === "instrument"),
  );
  if (isWarm || !isOwed) return;
  isWarm = true;
  void loadItems().then((items) => {
    const namesOf = (code: string) => chooseOptions(items, code, s.char.edition).map(({ name }) => name);
    setFeatPool("tool", namesOf("toolArtisan"));
    setFeatPool("instrument", namesOf("instrumentMusical"));
    rulesChanged();
  });
}
