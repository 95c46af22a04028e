// The bar under the board: which tool the next tap uses, and what that tool can be set to.
import type { Fx } from "../../../core/board/types";
import { button, el, h } from "../../../core/elements";
import { type Choices, dropDown, oneOf } from "../../../core/fields";
import { FX_SIZES, FX_STYLES } from "../../../table/effects";
import { LIGHT_TYPES } from "../../../table/lights";
import { type Brush, clearGround, coverAll } from "../ground";
import { setDmPrefs } from "../prefs";
import type { BoardTool } from "../types";
import { take } from "./hand";
import type { Stage } from "./stage";

const TOOLS: Choices<BoardTool> = [
  ["tokens", "Tokens"],
  ["fog", "Fog"],
  ["ground", "Ground"],
  ["areas", "Areas"],
  ["lights", "Lights"],
  ["map", "Map"],
];

const SHAPES: Choices<Fx["shape"]> = [
  ["circle", "Circle"],
  ["cone", "Cone"],
  ["line", "Line"],
  ["cube", "Cube"],
];

const squares = (brush: Brush, sizes: readonly Brush["squares"][], onPick: () => void) =>
  oneOf(
    "Squares a side",
    sizes.map((n) => [n, `${n}`] as const),
    brush.squares,
    (n) => {
      brush.squares = n;
      onPick();
    },
  );

/** A button at the end of the bar. */
const last = (label: string, onTap: () => void, cls = "") => button(label, onTap, `small end ${cls}`.trim());

/** What the tool in use can be set to; null for one that has nothing to set. */
function settings(stage: Stage): HTMLElement | null {
  const { w, fog, ground, area } = stage;
  const { desk, paint } = w;
  const bar = (name: string, ...content: HTMLElement[]) =>
    h("div", { class: "ck-tools ck-more", role: "group", "aria-label": name }, content);
  const brush = <Paints extends Brush["paints"]>(own: Brush, words: Choices<Paints>) =>
    oneOf("Paint", words, own.paints as Paints, (paints) => {
      own.paints = paints;
      paint();
    });
  if (w.tool === "fog")
    return bar(
      "Fog",
      brush(fog, [
        ["uncover", "Uncover"],
        ["cover", "Cover"],
      ]),
      el("span", null, "Squares"),
      squares(fog, [1, 3, 5], paint),
      last("Uncover all", () => coverAll(w, false)),
      button("Cover all", () => coverAll(w, true), "small"),
    );
  if (w.tool === "ground")
    return bar(
      "Ground",
      brush(ground, [
        ["difficult", "Difficult"],
        ["solid", "Solid"],
        ["clear", "Clear"],
      ]),
      el("span", null, "Squares"),
      squares(ground, [1, 3], paint),
      last("Clear it all", () => clearGround(w), "danger"),
    );
  if (w.tool === "areas") {
    const set = (change: Partial<Stage["area"]>) => {
      Object.assign(area, change);
      const sizes = FX_SIZES[area.shape];
      if (!sizes.includes(area.sizeFt)) area.sizeFt = sizes[1] ?? sizes[0]!;
      setDmPrefs({ area });
      w.selected = null;
      paint();
    };
    const sizes = FX_SIZES[area.shape].map((ft) => [ft, `${ft} ft`] as const);
    return bar(
      "Areas",
      oneOf("Shape", SHAPES, area.shape, (shape) => set({ shape })),
      dropDown("Size", sizes, area.sizeFt, (sizeFt) => set({ sizeFt }), { class: "num" }),
      dropDown(
        "What it looks like",
        FX_STYLES.map(({ id, label }) => [id, label] as const),
        area.style,
        (style) => set({ style }),
      ),
      oneOf(
        "How long",
        [
          ["zone", "Stays"],
          ["burst", "Bursts"],
        ] as const,
        area.mode,
        (mode) => set({ mode }),
      ),
      last(
        "Clear all",
        () => w.say(desk.commit({ text: "All areas are cleared.", board: [{ t: "fx:clear" }] })),
        "danger",
      ),
    );
  }
  if (w.tool !== "lights") return null;
  return bar(
    "Lights",
    oneOf(
      "What burns",
      LIGHT_TYPES.map(({ id, label }) => [id, label.replace(/ .*/, "")] as const),
      stage.light,
      (kind) => {
        stage.light = kind;
        setDmPrefs({ light: kind });
        w.selected = null;
        paint();
      },
    ),
    el("span", null, "Tap the board to set one down"),
    last(
      "Clear all",
      () => w.say(desk.commit({ text: "All lights are put out.", board: [{ t: "light:clear" }] })),
      "danger",
    ),
  );
}

/** Everything under the board. */
export function toolbar(stage: Stage): HTMLElement[] {
  const { w } = stage;
  const choose = (tool: BoardTool) => {
    w.tool = tool;
    w.selected = null;
    if (tool === "map") w.panel = "fight";
    take(w, null);
  };
  const isPointing = w.tool === "point";
  const point = button("Point", () => choose(isPointing ? "tokens" : "point"), "end");
  point.ariaPressed = `${isPointing}`;
  point.title = "Tap the board: the table and the phones see where";
  const more = settings(stage);
  return [
    ...(more ? [more] : []),
    h("div", { class: "ck-tools", role: "toolbar", "aria-label": "Board" }, [
      oneOf("Tool", TOOLS, w.tool, choose),
      point,
      button("Undo", () => w.say(w.desk.undo())),
    ]),
  ];
}
