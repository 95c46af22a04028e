// The Abilities step. Rolled scores are reported to the table, each as a roll of its own.
import { ABIL_NAMES, ABILS, editionLabel, fmtMod, mod } from "../../../catalogue/data";
import type { AbilityKey } from "../../../catalogue/rows";
import type { AbilityPick, CharacterRecord } from "../../../character/types";
import { button, card, el, h, hint, row } from "../../../core/elements";
import { type Choices, dropDown, textField } from "../../../core/fields";
import { STD_ARRAY } from "../../../rules/abilities";
import type { AbilityChoice, AbilityChoiceSpec, PickedIncrease, Sheet } from "../../../rules/types";
import { edit, editAfter } from "../app/edit";
import { modText } from "../app/frame";
import { confirmSheet, toast } from "../app/sheets";
import { isPicked, ownScore, pickedAbilities, pickOf, resilientMark } from "./increases";
import { placeIncrease } from "./picks";
import { announceRolls, rollSix, type ScoreRoll } from "./scores/rolling";
import {
  costOf,
  costOfAll,
  isBadScore,
  isPlaced,
  layOut,
  modeOf,
  noScores,
  orderFor,
  POINTS,
  placedScores,
  type ScoreMode,
  setScore,
  setScoreMode,
  suggestBonuses,
} from "./scoring";

/** What each ability is for, in the words of someone who explains the game. */
const MEANT_FOR: Readonly<Record<AbilityKey, string>> = {
  str: "Force: hitting hard, climbing, breaking things.",
  dex: "Speed and balance: shooting, dodging, sneaking.",
  con: "Health: more hit points, and holding on to a spell.",
  int: "Knowledge and logic. Wizards cast with it.",
  wis: "Senses and judgement. Clerics, druids and rangers cast with it.",
  cha: "Presence: persuading, deceiving. Bards, sorcerers, warlocks and paladins cast with it.",
};

/** The card that sets the six scores and places the increases. */
export function abilityCard(s: Sheet): HTMLElement {
  const { char: c } = s;
  const cells = h(
    "div",
    { class: "abilities" },
    ABILS.map((abil) => scoreCell(s, abil)),
  );
  return card(
    "Ability scores",
    methodRow(c),
    cells,
    ...waysToFill(s),
    ...printingNote(s),
    ...s.abilityChoices.flatMap((choice) => choice.specs.flatMap((spec, at) => increase(s, choice, spec, at))),
    hint(
      "Race, subrace and background bonuses (fixed ones automatically, chosen ones above), level-up ASIs and feat grants are added.",
    ),
    h("details", { class: "entry" }, [
      el("summary", null, "What the six abilities are for"),
      h(
        "dl",
        { class: "facts" },
        ABILS.flatMap((abil) => [
          el("dt", null, `${abil.toUpperCase()} ${ABIL_NAMES[abil]}`),
          el("dd", null, MEANT_FOR[abil]),
        ]),
      ),
    ]),
  );
}

// ---------------------------------------------------------------- the method

const METHODS: Choices<ScoreMode> = [
  ["array", "Standard array"],
  ["pointbuy", "Point buy"],
  ["roll", "Roll 4d6 (drop lowest)"],
  ["manual", "Manual"],
];

function methodRow(c: CharacterRecord): HTMLElement {
  const pick = (mode: ScoreMode) => {
    let why = "";
    edit((open) => {
      why = setScoreMode(open, mode);
    });
    if (why) toast(why);
  };
  const { words, isWrong } = methodNote(c);
  return h("div", { class: "method" }, [
    el("span", "hint", "Method"),
    dropDown("Method", METHODS, modeOf(c), pick),
    el("span", isWrong ? "num warn" : "num", words),
  ]);
}

/** How far the scores are set. */
function methodNote(c: CharacterRecord): { words: string; isWrong?: boolean } {
  const base = placedScores(c);
  const scores = ABILS.map((abil) => base[abil]);
  const placed = scores.filter((score) => score !== null);
  switch (modeOf(c)) {
    case "pointbuy": {
      if (scores.some((score) => costOf(score) === null)) return { words: "scores must be 8–15", isWrong: true };
      const spent = costOfAll(base);
      const left = POINTS - spent;
      return { words: `${spent} / ${POINTS} points${left > 0 ? ` · ${left} unspent` : ""}`, isWrong: left < 0 };
    }
    case "array": {
      const used = placed.filter((score) => STD_ARRAY.includes(score));
      if (new Set(used).size < used.length) return { words: "each array value once", isWrong: true };
      return { words: `${used.length} / 6 assigned` };
    }
    case "roll":
      return { words: hasRolled(c) ? `${placed.length} / 6 placed` : "not rolled yet" };
    default:
      return { words: "" };
  }
}

const hasRolled = ({ rolledScores }: Pick<CharacterRecord, "rolledScores">): boolean => rolledScores?.length === 6;

// ---------------------------------------------------------------- the six scores

function scoreCell(s: Sheet, abil: AbilityKey): HTMLElement {
  const name = abil.toUpperCase();
  const mode = modeOf(s.char);
  const isTyped = mode === "manual" || mode === "pointbuy";
  const warning = el("p", "hint warn");
  warning.setAttribute("role", "status");
  warning.hidden = true;
  const field = isTyped ? typedScore(s, abil, warning) : listedScore(s, abil, mode);
  const waits = pendingFor(s, abil);
  const total = ownScore(s, abil);
  const more = (s.raceBonus[abil] ?? 0) + (s.char.asi?.[abil] ?? 0);
  return h("div", null, [
    h("label", { class: "lab", title: ABIL_NAMES[abil] }, [name, field]),
    h("p", { class: "num" }, [el("b", null, total), ` (${modText(mod(total))})${more ? ` ${fmtMod(more)}` : ""}`]),
    waits &&
      h("p", { class: "hint", title: `applies once the ${waits.from} pick is complete` }, [
        `${fmtMod(waits.sum)} pending`,
      ]),
    isTyped && warning,
  ]);
}

/** One of the values that the standard array or the dice gave. */
function listedScore({ char: c }: Sheet, abil: AbilityKey, mode: ScoreMode): HTMLSelectElement {
  const base = placedScores(c);
  const given = mode === "roll" ? (c.rolledScores ?? []) : STD_ARRAY;
  const others = ABILS.filter((other) => other !== abil).map((other) => base[other]);
  const isFree = (value: number) =>
    given.filter((one) => one === value).length > others.filter((one) => one === value).length;
  const values = [...new Set(given)];
  const choices: Choices<number | null> = [
    [null, "·"],
    ...values.map((value) => [value, isFree(value) ? `${value}` : `${value} (taken)`] as const),
  ];
  const made = dropDown(abil.toUpperCase(), choices, base[abil], (value) => change(abil, value));
  for (const [i, value] of values.entries()) made.options[i + 1]!.disabled = !isFree(value) && base[abil] !== value;
  return made;
}

function typedScore({ char: c }: Sheet, abil: AbilityKey, warning: HTMLElement): HTMLInputElement {
  const isBought = modeOf(c) === "pointbuy";
  const [min, max] = isBought ? [8, 15] : [1, 20];
  const before = `${c.base[abil] ?? 10}`;
  const keep = (text: string, field: HTMLInputElement) => {
    const typed = Number.parseInt(text, 10);
    if (change(abil, Number.isNaN(typed) ? 10 : typed)) return;
    field.value = before;
    judge(field);
  };
  // A phone tells of a change only when the field is left.
  const judge = (field: HTMLInputElement) => {
    const isBad = isBadScore(field.value, min, max);
    field.ariaInvalid = `${isBad}`;
    warning.hidden = !isBad;
    const range = isBought ? "8–15 for point buy" : "1–20";
    warning.textContent = isBad ? `${abil.toUpperCase()} must be ${range} - this score will not be kept` : "";
  };
  const made = textField(abil.toUpperCase(), before, keep, { type: "number", inputmode: "numeric", min, max });
  made.addEventListener("input", () => judge(made));
  made.addEventListener("click", () => made.select());
  return made;
}

/** Sets a score of the open character, or says why not. */
function change(abil: AbilityKey, value: number | null): boolean {
  let why = "";
  const edited = edit((c) => {
    why = setScore(c, abil, value);
    return why ? false : undefined;
  });
  if (why) toast(why, "bad");
  return !!edited;
}

/** What an increase that is not complete yet would add to an ability. */
function pendingFor(s: Sheet, abil: AbilityKey): { sum: number; from: string } | null {
  const waiting = s.abilityChoices.flatMap(({ name, specs, picks }) =>
    specs.flatMap((spec, at) => {
      const pick = picks[at] ?? {};
      const by = isPicked(spec) || isPlaced(spec, pick) ? 0 : (pick[abil] ?? 0);
      return by ? [{ by, name }] : [];
    }),
  );
  if (!waiting.length) return null;
  return { sum: waiting.reduce((sum, { by }) => sum + by, 0), from: waiting.at(-1)?.name ?? "" };
}

// ---------------------------------------------------------------- filling them in

function waysToFill(s: Sheet): HTMLElement[] {
  const { char: c } = s;
  const suggest = button(`Suggest for ${s.cls?.name ?? "this class"}`, () => suggestScores(s));
  switch (modeOf(c)) {
    case "array":
      return [
        row(
          suggest,
          button("Clear", () =>
            edit((open) => {
              open.base = noScores();
            }),
          ),
        ),
      ];
    case "roll": {
      if (!hasRolled(c)) return [row(button("Roll 4d6 drop lowest", () => void rollToPlace(), "rolls"))];
      const sets = c.rolledSets ?? 0;
      const told = `Rolled: ${c.rolledScores?.join(", ")}${sets > 1 ? ` · rolled ${sets} times` : ""}`;
      return [row(button("Roll again", askToRollAgain, "rolls"), suggest), hint(told)];
    }
    case "manual":
      return [
        row(button("Roll 4d6 drop lowest", () => void rollInPlace(), "rolls")),
        hint("Rolls all six. Type over any of them."),
      ];
    default:
      return [];
  }
}

/** Lays out the values of the standard array, or the rolled ones, as the class needs them. */
function suggestScores(s: Sheet): void {
  const order = orderFor(s.char, s.cls);
  const isRolled = modeOf(s.char) === "roll";
  const done = edit((c) => {
    layOut(c, isRolled ? (c.rolledScores ?? []) : STD_ARRAY, order);
    suggestBonuses(c, s, order);
  }, s);
  if (done && !isRolled) toast(`standard array laid out for ${s.cls?.name ?? "this build"}, change any of it`);
}

function askToRollAgain(): void {
  confirmSheet(
    { title: "Roll six new scores?", text: "The ones placed now are cleared.", yes: "Roll" },
    () => void rollToPlace(),
  );
}

/** Rolls six values for the player to place. */
async function rollToPlace(): Promise<void> {
  let rolled: readonly ScoreRoll[] = [];
  const c = await editAfter(
    rollSix((i) => `Score ${i + 1}`),
    (open, sets) => {
      rolled = sets;
      open.rolledScores = sets.map(({ total }) => total).sort((a, b) => b - a);
      open.rolledSets = (open.rolledSets ?? 0) + 1;
      open.base = noScores();
    },
  );
  if (!c) return;
  announceRolls(c, rolled);
  toast(`rolled ${c.rolledScores?.join(", ")} - place them below`);
}

/** Rolls a score for each ability in turn. */
async function rollInPlace(): Promise<void> {
  let rolled: readonly ScoreRoll[] = [];
  const c = await editAfter(
    rollSix((i) => `${ABILS[i]?.toUpperCase()} score`),
    (open, sets) => {
      rolled = sets;
      open.rolledSets = (open.rolledSets ?? 0) + 1;
      layOut(
        open,
        sets.map(({ total }) => total),
        ABILS,
      );
    },
  );
  if (!c) return;
  announceRolls(c, rolled);
  const told = rolled.map(
    ({ total, faces }, i) => `${ABILS[i]?.toUpperCase()} ${total} [${faces.toSorted((a, b) => b - a).join(", ")}]`,
  );
  toast(`rolled ${told.join(" · ")}`);
}

// ---------------------------------------------------------------- increases that the player places

const SLOT_WORDS = { race: "species", cls: "class", background: "background" } as const;

function printingNote({ crossEdition, pickedEd, editionRef }: Sheet): HTMLElement[] {
  const [first] = crossEdition;
  if (!first) return [];
  const names = crossEdition.map((slot) => SLOT_WORDS[slot]).join(" and ");
  const [other, ours] = [editionLabel(pickedEd[first]), editionLabel(editionRef)];
  return [
    hint(
      `These bonuses come from two printings: your ${names} ${crossEdition.length > 1 ? "are" : "is"} from the ${other} printing, the rest of this character from the ${ours} printing. Both apply here, which may put the total outside either edition’s own rules.`,
    ),
  ];
}

/** One increase: a line that explains it where the data does not state it, and its controls. */
function increase(s: Sheet, choice: AbilityChoice, spec: AbilityChoiceSpec, at: number): HTMLElement[] {
  const place = (pick: AbilityPick) => void edit((c) => placeIncrease(c, choice, new Map([[at, pick]])), s);
  const stored = choice.picks[at] ?? {};
  const { name } = choice;
  if (isPicked(spec)) return [eachTheSame(s, name, spec, stored, place)];
  const origin = { bg2024: "background", float: "species" }[spec.kind];
  const made = spread(s, `${choice.source}:${at}`, `${name} (${origin})`, spec, stored, place);
  if (spec.kind !== "float") return [made];
  const told = spec.known
    ? `${name} (${spec.src || "its book"}) sets its ability increase at the table: +2 to one and +1 to another, or +1 to three different abilities.`
    : `${name} (${spec.src || "this printing"}): this printing’s ability increase could not be read from the data, so assign it by hand - +2/+1 or +1/+1/+1.`;
  return [hint(told), made];
}

type Place = (pick: AbilityPick) => void;

/** A drop-down of the abilities on offer, with its amount before it. */
function abilityPicker(
  s: Sheet,
  name: string,
  from: readonly AbilityKey[],
  by: number,
  chosen: AbilityKey | null,
  onPick: (abil: AbilityKey | null) => void,
): HTMLElement[] {
  const choices: Choices<AbilityKey | null> = [
    [null, `+${by} to…`],
    ...from.map((abil) => [abil, `${abil.toUpperCase()}${resilientMark(s, name, abil)}`] as const),
  ];
  const label = `${name}: +${by} to`;
  return [el("span", "num", `+${by}`), dropDown(label, choices, chosen, onPick, { class: !chosen && "unset" })];
}

function eachTheSame(s: Sheet, name: string, spec: PickedIncrease, stored: AbilityPick, place: Place): HTMLElement {
  const chosen = pickedAbilities(spec, stored);
  const fields = Array.from({ length: spec.count }, (_, i) =>
    abilityPicker(s, name, spec.from, spec.amount, chosen[i] ?? null, (abil) =>
      place(
        pickOf(
          spec,
          Array.from({ length: spec.count }, (_, k) => (k === i ? abil : (chosen[k] ?? null))),
        ),
      ),
    ),
  );
  return h("div", { class: "raise each apart" }, [el("span", "hint", `${name} bonus`), ...fields.flat()]);
}

type Shape = "21" | "111";

const SHAPES: Choices<Shape> = [
  ["21", "+2 / +1"],
  ["111", "+1 / +1 / +1"],
];

/** How an increase over all six abilities is being filled in: half-filled, the pick does not tell. By source and place. */
const shapes = new Map<string, Shape>();

/** An increase of +2 and +1, or of +1 three times. */
function spread(
  s: Sheet,
  key: string,
  name: string,
  spec: Exclude<AbilityChoiceSpec, PickedIncrease>,
  stored: AbilityPick,
  place: Place,
): HTMLElement {
  const { from } = spec;
  const isThree = from.length === 3; // +1 to each of them leaves nothing to choose
  const placed = (Object.keys(stored) as AbilityKey[]).filter((abil) => from.includes(abil)); // as they were chosen
  const withAmount = (by: number) => from.find((abil) => stored[abil] === by) ?? null;
  const [two, one] = [withAmount(2), withAmount(1)];
  const shape = placed.length === 3 ? "111" : two || from.length <= 3 ? "21" : (shapes.get(key) ?? "21");
  const pickShape = (next: Shape) => {
    shapes.set(key, next);
    place(next === "111" && isThree ? Object.fromEntries(from.map((abil) => [abil, 1])) : {});
  };
  const setTwo = (first: AbilityKey | null, second: AbilityKey | null) =>
    place({ ...(first && { [first]: 2 }), ...(second && second !== first && { [second]: 1 }) });

  const fields: HTMLElement[] = [];
  if (shape === "21")
    fields.push(
      ...abilityPicker(s, name, from, 2, two, (abil) => setTwo(abil, one)),
      ...abilityPicker(s, name, from, 1, one, (abil) => setTwo(two, abil)),
    );
  else if (!isThree)
    for (let i = 0; i < 3; i++) {
      const set = (abil: AbilityKey | null) => {
        const chosen = [0, 1, 2].map((k) => (k === i ? abil : (placed[k] ?? null)));
        place(Object.fromEntries(chosen.flatMap((one) => (one ? [[one, 1]] : []))));
      };
      fields.push(...abilityPicker(s, name, from, 1, placed[i] ?? null, set));
    }
  return h("div", { class: "raise apart" }, [
    el("span", "hint", `${name} bonus`),
    dropDown(`${name}: how to spread it`, from.length < 3 ? SHAPES.slice(0, 1) : SHAPES, shape, pickShape),
    ...fields,
  ]);
}
