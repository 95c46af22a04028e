// The filter sheets of the three browse tabs.

import { crText } from "../../catalogue/data/words";
import type { AbilityCode } from "../../core/board/types";
import { button, el, h } from "../../core/elements";
import { type Choices, dropDown, oneOf } from "../../core/fields";
import { capital, counted } from "../../core/words";
import type { KindId } from "../../reading/links";
import { openSheet, type SheetHandle } from "../shared/shell";
import type { BrowseFilters, FacetValues, SpellComponent, YesNo } from "./corpus";
import { statusLine } from "./rows";
import {
  ABILITY,
  ALIGN,
  CAST_TIME,
  CR_STEPS,
  DAMAGE,
  ITEM_CATS,
  type Labelled,
  RANGE,
  RARITY,
  RARITY_LABEL,
  SCHOOLS,
  SIZES,
} from "./vocabulary";

/** A kind with a tab of its own. */
export type BrowseKind = Extract<KindId, "spell" | "monster" | "item">;

/** What one entry of a kind is called, and several. */
export const NOUN: Readonly<Record<BrowseKind, readonly [one: string, many: string]>> = {
  spell: ["spell", "spells"],
  monster: ["monster", "monsters"],
  item: ["item", "items"],
};

// ---------------------------------------------------------------- what can be asked

/** Keys that hold several values, one of two words, or a bound. */
type KeyOf<Value> = {
  [Key in keyof BrowseFilters]-?: BrowseFilters[Key] extends Value | undefined ? Key : never;
}[keyof BrowseFilters];
type ListKey = KeyOf<readonly (string | number)[]>;
type YesNoKey = KeyOf<YesNo>;
type BoundKey = KeyOf<number>;

/** A value to choose, with its word on the sheet and, where that differs, among the filters in use. */
interface Choice {
  value: string | number;
  label: string;
  word?: string;
}

type Field =
  | { does: "choose"; key: ListKey; legend: string; choices: (facets: FacetValues | null) => readonly Choice[] }
  | { does: "ask"; key: YesNoKey; legend: string; yes: string; no: string; word?: string }
  | { does: "rate"; min: BoundKey; max: BoundKey; legend: string }
  | { does: "bound"; min: BoundKey; max: BoundKey; legend: string; unit: string }
  | { does: "widen"; key: "variants"; legend: string; label: string; word: string };

const plain = (values: readonly string[] = []): Choice[] => values.map((value) => ({ value, label: value }));
const labelled = (values: readonly Labelled<string>[]): Choice[] =>
  values.map(({ id, label }) => ({ value: id, label }));

/** Those of the choices that the data holds; all of them where that is not known. */
const held = (choices: readonly Choice[], values: readonly string[] | undefined, facets: FacetValues | null) =>
  facets ? choices.filter(({ value }) => values?.includes(String(value))) : choices;

const LEVELS: readonly Choice[] = Array.from({ length: 10 }, (_, level) => ({
  value: level,
  label: level ? String(level) : "Cantrip",
  word: level ? `Level ${level}` : "Cantrips",
}));
const COMPONENTS: readonly (Choice & { value: SpellComponent })[] = [
  { value: "V", label: "Verbal" },
  { value: "S", label: "Somatic" },
  { value: "M", label: "Material" },
  { value: "noM", label: "No material" },
];
const DAMAGES: readonly Choice[] = DAMAGE.map((type) => ({
  value: type,
  label: capital(type),
  word: `${capital(type)} damage`,
}));
const SAVES: readonly Choice[] = (Object.entries(ABILITY) as [AbilityCode, string][]).map(([value, label]) => ({
  value,
  label,
  word: `${label} save`,
}));
const RARITIES: readonly Choice[] = RARITY.map((value) => ({ value, label: RARITY_LABEL[value] }));

/** The fields of each sheet from above down, which is also the order of the words for them. */
const FIELDS: Readonly<Record<BrowseKind, readonly Field[]>> = {
  spell: [
    { does: "choose", key: "level", legend: "Level", choices: () => LEVELS },
    { does: "choose", key: "cls", legend: "Class", choices: (facets) => plain(facets?.cls) },
    { does: "choose", key: "school", legend: "School", choices: (facets) => plain(facets ? facets.school : SCHOOLS) },
    { does: "choose", key: "cast", legend: "Casting time", choices: () => labelled(CAST_TIME) },
    { does: "choose", key: "range", legend: "Range", choices: () => labelled(RANGE) },
    { does: "ask", key: "conc", legend: "Concentration", yes: "Concentration", no: "No concentration" },
    { does: "ask", key: "ritual", legend: "Ritual", yes: "Ritual", no: "Not a ritual" },
    { does: "choose", key: "comp", legend: "Components", choices: () => COMPONENTS },
    { does: "choose", key: "dmg", legend: "Damage type", choices: () => DAMAGES },
    { does: "choose", key: "save", legend: "Saving throw", choices: () => SAVES },
  ],
  monster: [
    { does: "rate", min: "crMin", max: "crMax", legend: "Challenge rating" },
    { does: "choose", key: "type", legend: "Type", choices: (facets) => plain(facets?.type) },
    { does: "choose", key: "size", legend: "Size", choices: () => plain(SIZES) },
    {
      does: "choose",
      key: "align",
      legend: "Alignment",
      choices: (facets) => held(plain(ALIGN), facets?.align, facets),
    },
    { does: "ask", key: "legendary", legend: "Legendary", yes: "Legendary", no: "Not legendary" },
  ],
  item: [
    { does: "choose", key: "cat", legend: "Type", choices: (facets) => held(labelled(ITEM_CATS), facets?.cat, facets) },
    { does: "choose", key: "rarity", legend: "Rarity", choices: (facets) => held(RARITIES, facets?.rarity, facets) },
    {
      does: "ask",
      key: "attune",
      legend: "Attunement",
      yes: "Needs attunement",
      no: "No attunement",
      word: "Attunement",
    },
    { does: "bound", min: "costMin", max: "costMax", legend: "Cost", unit: "gp" },
    { does: "bound", min: "weightMin", max: "weightMax", legend: "Weight", unit: "lb" },
    {
      does: "widen",
      key: "variants",
      legend: "Weapon and armor variants",
      label: "Every variant (+1 Longsword, Vorpal Scimitar…)",
      word: "Every variant",
    },
  ],
};

// ---------------------------------------------------------------- the words

function wordsOf(field: Field, filters: BrowseFilters): string[] {
  switch (field.does) {
    case "choose": {
      const values: readonly (string | number)[] = filters[field.key] ?? [];
      const choices = field.choices(null);
      const inOrder = field.key === "level" ? [...values].sort((a, b) => Number(a) - Number(b)) : values;
      return inOrder.map((value) => {
        const choice = choices.find((one) => one.value === value);
        return choice?.word ?? choice?.label ?? String(value);
      });
    }
    case "ask": {
      const value = filters[field.key];
      return value === "yes" ? [field.word ?? field.yes] : value === "no" ? [field.no] : [];
    }
    case "rate": {
      const [min, max] = [filters[field.min], filters[field.max]];
      return min === undefined && max === undefined ? [] : [`CR ${crText(min ?? 0)} to ${crText(max ?? 30)}`];
    }
    case "bound": {
      const [min, max] = [filters[field.min], filters[field.max]];
      return min === undefined && max === undefined ? [] : [`${min ?? 0} to ${max ?? "any"} ${field.unit}`];
    }
    case "widen":
      return filters[field.key] ? [field.word] : [];
  }
}

/** The filters in use, a word or two each. */
export function describe(kind: BrowseKind, filters: BrowseFilters | null | undefined): string[] {
  return FIELDS[kind].flatMap((field) => wordsOf(field, filters ?? {}));
}

// ---------------------------------------------------------------- the sheet

/** A chip that can be switched on; `press` answers whether it now is. */
function chip(label: string, isOn: boolean, press: () => boolean): HTMLButtonElement {
  const made = button(label, () => made.setAttribute("aria-pressed", String(press())), "small");
  made.setAttribute("aria-pressed", String(isOn));
  return made;
}

function chooser(values: (string | number)[], choices: readonly Choice[], changed: () => void): HTMLElement {
  const chips = choices.map(({ value, label }) =>
    chip(label, values.includes(value), () => {
      const at = values.indexOf(value);
      if (at < 0) values.push(value);
      else values.splice(at, 1);
      changed();
      return at < 0;
    }),
  );
  return h("div", { class: "cx-choice" }, chips);
}

/** Two fields beside each other, each under its word. */
const pair = (fields: readonly (readonly [label: string, field: HTMLElement])[]) =>
  h(
    "div",
    { class: "jw-grid2" },
    fields.map(([label, field]) => h("label", { class: "jw-label" }, [label, field])),
  );

function ratings(filters: BrowseFilters, min: BoundKey, max: BoundKey, changed: () => void): HTMLElement {
  const steps: Choices<number | undefined> = [[undefined, "any"], ...CR_STEPS.map((cr) => [cr, crText(cr)] as const)];
  const select = (name: string, key: BoundKey) => {
    const pick = (cr: number | undefined) => {
      if (cr === undefined) delete filters[key];
      else filters[key] = cr;
      changed();
    };
    return dropDown(name, steps, filters[key], pick, { class: "jw-input" });
  };
  return pair([
    ["From", select("From", min)],
    ["To", select("To", max)],
  ]);
}

function bounds(filters: BrowseFilters, min: BoundKey, max: BoundKey, unit: string, changed: () => void): HTMLElement {
  const box = (key: BoundKey) => {
    const made = h("input", { class: "jw-input", type: "number", min: 0, step: "any", inputmode: "decimal" });
    made.value = String(filters[key] ?? "");
    made.addEventListener("input", () => {
      const bound = made.valueAsNumber;
      if (bound >= 0) filters[key] = bound;
      else delete filters[key];
      changed();
    });
    return made;
  };
  return pair([
    [`From (${unit})`, box(min)],
    [`To (${unit})`, box(max)],
  ]);
}

function control(field: Field, filters: BrowseFilters, facets: FacetValues | null, changed: () => void): HTMLElement {
  switch (field.does) {
    case "choose": {
      const values = (filters[field.key] ?? []) as (string | number)[];
      Object.assign(filters, { [field.key]: values });
      return chooser(values, field.choices(facets), changed);
    }
    case "ask": {
      const choices: Choices<YesNo | undefined> = [
        [undefined, "Any"],
        ["yes", field.yes],
        ["no", field.no],
      ];
      return oneOf(null, choices, filters[field.key], (value) => {
        if (value) filters[field.key] = value;
        else delete filters[field.key];
        changed();
      });
    }
    case "rate":
      return ratings(filters, field.min, field.max, changed);
    case "bound":
      return bounds(filters, field.min, field.max, field.unit, changed);
    case "widen": {
      const press = () => {
        filters[field.key] = !filters[field.key];
        changed();
        return filters[field.key] === true;
      };
      return h("div", { class: "cx-choice" }, [chip(field.label, filters[field.key] === true, press)]);
    }
  }
}

/**
 * Opens the sheet on a copy of the filters. `count` says how many entries a set would leave, or null; only the answer to its
 * last call shows. `apply` gets the new filters, and nothing when the sheet is closed any other way.
 */
export function openFilters(
  kind: BrowseKind,
  current: BrowseFilters,
  facets: FacetValues | null,
  count: (filters: BrowseFilters) => number | null | Promise<number | null>,
  apply: (filters: BrowseFilters) => void,
): SheetHandle {
  const [one, many] = NOUN[kind];
  const filters = structuredClone(current);
  const build = (body: HTMLElement, close: () => void) => {
    const status = statusLine();
    const finish = (chosen: BrowseFilters) => {
      apply(chosen);
      close();
    };
    const show = button(`Show ${many}`, () => finish(filters), "primary");

    let latest = 0;
    const recount = async () => {
      latest += 1;
      const asked = latest;
      const left = await count(filters);
      if (asked !== latest || typeof left !== "number") return;
      const matches = counted(left, one, many);
      status.textContent = left ? `${matches} match.` : "Nothing matches all of these - take one away.";
      show.textContent = left ? `Show ${matches}` : "Show nothing";
    };

    for (const field of FIELDS[kind]) {
      const legend = el("legend", "jw-h3", field.legend);
      body.append(h("fieldset", null, [legend, control(field, filters, facets, () => void recount())]));
    }
    if (kind === "monster") {
      const note = "The SRD gives no habitat for its monsters, so there is no environment filter.";
      body.append(el("p", "jw-small", note));
    }
    body.classList.add("jw-stack", "cx-filters");
    const acts = h("div", { class: "jw-row jw-row-end" }, [button("Clear all", () => finish({})), show]);
    body.append(h("div", { class: "jw-foot" }, [status, acts]));
    void recount();
  };
  return openSheet(`Filter ${many}`, build, { wide: true });
}
