// The sheet on which a browse tab's filters are chosen.

import { crText } from "../../../catalogue/data/words";
import { button, el, h } from "../../../core/elements";
import { type Choices, dropDown, oneOf } from "../../../core/fields";
import { counted } from "../../../core/words";
import { openSheet, type SheetHandle } from "../../shared/shell";
import type { BrowseFilters, FacetValues, YesNo } from "../corpus";
import { type BoundKey, type BrowseKind, type Choice, FIELDS, type Field, NOUN } from "../filters";
import { statusLine } from "../rows";
import { CR_STEPS } from "../vocabulary";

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
