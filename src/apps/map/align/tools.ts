// The controls of each way to align a grid.
import { button, h, iconButton } from "../../../core/elements";
import { type Choices, numberField } from "../../../core/fields";
import { stepper } from "../../shared/parts";
import { withId } from "../choice";
import { type AlignState, BOX_MIN, type Method } from "./state";

/** The ways with their names. */
export const METHODS: Choices<Method> = [
  ["points", "Two corners"],
  ["box", "3 x 3 box"],
  ["count", "Count squares"],
];

/** What to do next. */
export function instruction({ method, a, b }: AlignState): string {
  if (method === "box") {
    return "Drag the box over the map's squares, and drag its corner until each of the nine boxes covers one square.";
  }
  if (method === "count") {
    return "For a picture with no drawn grid: say how many squares it is across, and the grid is laid evenly over it.";
  }
  if (b) return "Count the squares between A and B and set it below. The cyan lines should sit on the map's own.";
  return a
    ? "Now tap another corner along the same row or column, a few squares away."
    : "Tap a corner where the map's grid lines cross. Pinch to zoom in first for accuracy.";
}

/** A number of the alignment in its field, and how to show it there again after fingers changed it. */
interface NumberTool {
  line: HTMLElement;
  show: () => void;
}

function numberTool(id: string, name: string, min: number, get: () => number, set: (n: number) => void): NumberTool {
  const shown = () => Math.round(get() * 10) / 10;
  const typed = () => {
    const n = field.valueAsNumber;
    if (n >= min) set(n);
  };
  const field = numberField(name, shown(), null, { id, min, step: "any", inputmode: "decimal", oninput: typed });
  const show = () => {
    field.value = `${shown()}`;
  };
  const step = (by: number) => () => {
    set(Math.max(min, get() + by));
    show();
  };
  const steps = stepper([`${name} less`, `${name} more`], field, step(-1), step(1));
  for (const [at, end] of ["Minus", "", "Plus"].entries()) steps.children[at]!.id = id + end;
  return { line: h("div", { class: "line" }, [h("span", null, [name]), steps]), show };
}

/** The controls of the way that counts; `changed` hears of every change. */
export function toolsOf(s: AlignState, changed: () => void): { nodes: HTMLElement[]; show: () => void } {
  const count = (id: string, name: string, key: "n" | "cols") =>
    numberTool(
      id,
      name,
      1,
      () => s[key],
      (n) => {
        s[key] = Math.max(1, Math.round(n));
        changed();
      },
    );
  if (s.method === "count") {
    const { line, show } = count("mpAlignCols", "Squares across", "cols");
    return { nodes: [line], show };
  }
  if (s.method === "points") {
    const { line, show } = count("mpAlignN", "Squares apart", "n");
    const restart = () => {
      [s.a, s.b] = [null, null];
      changed();
    };
    return { nodes: [line, h("div", null, [withId("mpAlignRestart", button("Start again", restart, "quiet"))])], show };
  }
  const resize = (side: number) => {
    s.box.side = side;
    changed();
  };
  const size = numberTool("mpAlignSide", "Box size (px)", BOX_MIN, () => s.box.side, resize);
  const nudge = (end: string, icon: string, dx: number, dy: number) => {
    const move = () => {
      s.box.x += dx;
      s.box.y += dy;
      changed();
    };
    return withId(`mpNudge${end}`, iconButton(icon, `Move the box one pixel ${end.toLowerCase()}`, move));
  };
  const nudges = [
    nudge("Left", "prev", -1, 0),
    nudge("Right", "next", 1, 0),
    nudge("Up", "up", 0, -1),
    nudge("Down", "down", 0, 1),
  ];
  return { nodes: [size.line, h("div", { class: "row" }, nudges)], show: size.show };
}
