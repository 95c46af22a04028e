// The panel of the measuring aids.
import { button, el, h, row } from "../../../core/elements";
import { icon } from "../../../core/icons";
import { choice, withId } from "../choice";
import { savePrefsSoon } from "../prefs";
import { TEMPLATE_NAMES, type TemplateKind, templateLabel } from "../scale";
import type { ShowView } from "../showgeo";
import { clearAll, countText, draft, removeLast, resizeSel } from "../showmeasure";
import { prefs } from "../store";
import type { DiagonalRule } from "../types";

type Tool = "ruler" | TemplateKind;

const TOOLS: readonly (readonly [Tool, string])[] = [
  ["ruler", "Ruler"],
  ...(Object.entries(TEMPLATE_NAMES) as [TemplateKind, string][]),
];

/** What an area's main size is called. */
const SIZE: Readonly<Record<TemplateKind, string>> = {
  cone: "Size",
  sphere: "Radius",
  cube: "Size",
  line: "Length",
  cylinder: "Radius",
};

const STEP_FT = 5;
const MAX_FT = 300;

/** Feet, in steps of a square. */
function feetStepper(id: string, name: string, get: () => number, set: (ft: number) => void): HTMLElement {
  const shown = h("b", { id: `${id}Val`, "aria-live": "polite", text: `${get()} ft` });
  const step = (end: string, words: string, by: number, what: string) => {
    const change = () => {
      set(Math.min(MAX_FT, Math.max(STEP_FT, get() + by)));
      shown.textContent = `${get()} ft`;
    };
    const made = withId(id + end, button(words, change, "small"));
    made.ariaLabel = `${name} ${what}`;
    return made;
  };
  return h("div", { class: "line" }, [
    h("span", { id: `${id}Lab`, text: name }),
    h("span", { class: "stepper", role: "group", "aria-labelledby": `${id}Lab` }, [
      step("Minus", "-5 ft", -STEP_FT, "smaller"),
      shown,
      step("Plus", "+5 ft", STEP_FT, "larger"),
    ]),
  ]);
}

/** Everything in the panel. `rail` is what its buttons do beyond it. */
export function measurePanel(v: ShowView, rail: { pressRail: () => void; close: () => void }): HTMLElement[] {
  const { s } = v;
  const steppers = el("div");
  const help = h("p", { id: "mpMeasureHint", "aria-live": "polite" });

  const sayHelp = () => {
    const planned = draft(s);
    if (planned) {
      const what = templateLabel(planned);
      help.textContent = `Tap the map to place a ${what}. Drag it to move it; drag its round handle to turn it.`;
    } else {
      help.textContent = s.tool
        ? "Drag on the map with one finger to measure. Two fingers still move the map."
        : "Pick a tool.";
    }
  };
  const sized = () => {
    resizeSel(v);
    sayHelp();
  };
  const drawSteppers = () => {
    const { tool } = s;
    const made: HTMLElement[] = [];
    if (tool && tool !== "ruler") {
      const set = (ft: number) => {
        s.size[tool] = ft;
        sized();
      };
      made.push(feetStepper("mpSize", SIZE[tool], () => s.size[tool], set));
    }
    const also = (id: string, name: string, key: "lineWidth" | "cylHeight") => {
      const set = (ft: number) => {
        s[key] = ft;
        sized();
      };
      made.push(feetStepper(id, name, () => s[key], set));
    };
    if (tool === "line") also("mpWidth", "Width", "lineWidth");
    if (tool === "cylinder") also("mpHeight", "Height", "cylHeight");
    steppers.replaceChildren(...made);
    steppers.hidden = !made.length;
    byKey.hidden = !tool;
  };
  const pick = (tool: Tool) => {
    [s.tool, s.sel] = [tool, null];
    rail.pressRail();
    drawSteppers();
    sayHelp();
    v.layers.redraw("measure");
  };
  const byKey = button("Place it by keyboard", () => {
    rail.close();
    v.root.querySelector<HTMLElement>("#mpSurface")?.focus({ preventScroll: true });
  });
  byKey.classList.add("by-key");
  const stop = () => {
    [s.tool, s.sel] = [null, null];
    v.layers.redraw("measure");
    rail.close();
  };

  drawSteppers();
  sayHelp();
  const note =
    "Measuring aids at true scale, 5 ft a square. They are not tokens: they sit on the glass until you clear them.";
  return [
    el("p", "jw-meta", note),
    choice("Tool", TOOLS, s.tool, pick, icon),
    steppers,
    byKey,
    help,
    choice<DiagonalRule>(
      "Diagonals",
      [
        ["five", "5 ft each"],
        ["alternate", "Alternate 5 / 10 ft"],
      ],
      prefs().diagonal,
      (rule) => {
        prefs().diagonal = rule;
        savePrefsSoon();
        v.layers.redraw("measure");
      },
    ),
    row(
      withId(
        "mpUndoTemplate",
        button("Remove the last one", () => removeLast(v), "small"),
      ),
      withId(
        "mpClearAll",
        button("Clear all", () => clearAll(v), "small"),
      ),
      withId("mpStopMeasure", button("Stop measuring", stop, "small")),
    ),
    withId("mpTemplateCount", el("p", "jw-meta", countText(s))),
  ];
}
