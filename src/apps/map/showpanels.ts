// The table view's side panels for the grid, the light and measuring.
import { button, el, h, row } from "../../core/elements";
import { shownSlider, toggle } from "../../core/fields";
import { icon } from "../../core/icons";
import type { Outcome } from "../../core/outcome";
import { screenMode } from "../../link/native";
import { toast } from "../shared/shell";
import { choice, ink, shapeIcon, withId } from "./choice";
import { GRID_INKS, TINTS } from "./pigments";
import { savePrefsSoon } from "./prefs";
import { landscapeOn } from "./screen";
import { type PanelName, type ShowView, snap } from "./showgeo";
import { measurePanel } from "./showpanels/measure";
import { DEFAULT_PREFS, GRID_TYPES, prefs, updateMap } from "./store";
import type { MapFields } from "./types";

/** Each panel with its title, its button on the rail and what is in it. */
const PANELS: Readonly<Record<PanelName, { title: string; opener: string; draw: (v: ShowView) => HTMLElement[] }>> = {
  grid: { title: "Grid", opener: "mpGridBtn", draw: gridPanel },
  light: { title: "Light", opener: "mpLightBtn", draw: lightPanel },
  measure: {
    title: "Measure",
    opener: "mpMeasureBtn",
    draw: (v) => measurePanel(v, { pressRail: () => pressRail(v), close: () => closePanel(v) }),
  },
};

const find = (v: ShowView, id: string) => v.root.querySelector<HTMLElement>(`#${id}`);

/** Opens a panel in place of the open one. */
export function openPanel(v: ShowView, name: PanelName): void {
  const { title, draw } = PANELS[name];
  const host = find(v, "mpPanel");
  if (!host) return;
  v.s.panel = name;
  const body = h("div", null, draw(v));
  const done = button("Done", () => closePanel(v));
  host.ariaLabel = title;
  host.replaceChildren(h("header", null, [el("h2", null, title), done]), body);
  host.hidden = false;
  pressRail(v);
  body.querySelector<HTMLElement>("button, input")?.focus({ preventScroll: true });
}

/** Closes the open panel; a chosen measuring tool stays chosen. */
export function closePanel(v: ShowView): void {
  const { panel } = v.s;
  const host = find(v, "mpPanel");
  if (!panel || !host) return;
  v.s.panel = null;
  host.hidden = true;
  host.replaceChildren();
  pressRail(v);
  v.showRail();
  find(v, PANELS[panel].opener)?.focus({ preventScroll: true });
}

/** Opens a panel, or closes it when it is the open one. */
export function togglePanel(v: ShowView, name: PanelName): void {
  if (v.s.panel === name) closePanel(v);
  else openPanel(v, name);
}

/** Shows on the rail which panel is open and whether a measuring tool is chosen. */
export function pressRail(v: ShowView): void {
  const { panel, tool } = v.s;
  for (const [name, { opener }] of Object.entries(PANELS)) {
    const isPressed = panel === name || (name === "measure" && tool !== null);
    find(v, opener)?.setAttribute("aria-pressed", `${isPressed}`);
  }
  const surface = find(v, "mpSurface");
  if (!surface) return;
  // With a tool the map takes keys, which a screen reader passes on only to an application.
  surface.role = tool ? "application" : "img";
  if (tool) surface.tabIndex = 0;
  else surface.removeAttribute("tabindex");
}

/** Says so when something was not written; it still holds on this page. */
async function told(written: Promise<Outcome>): Promise<void> {
  const { error } = await written;
  if (error) toast(error, { kind: "warn" });
}

/** Changes the map that shows. */
function change(v: ShowView, patch: Partial<Pick<MapFields, "grid" | "tint">>): void {
  Object.assign(v.s.rec, patch); // also one that has left the library meanwhile
  void told(updateMap(v.s.rec.id, patch));
}

const percent = (n: number) => `${Math.round(n * 100)}%`;

/** A switch whose box has an id. */
function switchOf(id: string, words: string, isOn: boolean, onChange: (isOn: boolean) => void): HTMLLabelElement {
  const made = toggle(words, isOn, onChange);
  if (made.control) made.control.id = id;
  return made;
}

// ---------------------------------------------------------------- grid

function gridPanel(v: ShowView): HTMLElement[] {
  const { s, layers } = v;
  const { grid } = prefs();
  const set = (patch: Partial<typeof grid>) => {
    Object.assign(grid, patch);
    savePrefsSoon();
    layers.redraw("grid");
  };
  const shape = s.rec.grid.type;
  return [
    switchOf("mpGridOn", "Show the grid", grid.on, (on) => set({ on })),
    choice(
      "Shape",
      GRID_TYPES,
      shape === "none" ? null : shape,
      (type) => {
        change(v, { grid: { ...s.rec.grid, type } });
        snap(s);
        layers.redraw();
      },
      shapeIcon,
    ),
    choice(
      "Line colour",
      GRID_INKS.map(({ id, name }) => [id, name] as const),
      grid.ink,
      (id) => set({ ink: id }),
      (id) => ink(GRID_INKS.find((one) => one.id === id)?.value ?? ""),
    ),
    shownSlider("Opacity", grid.opacity, percent, (opacity) => set({ opacity }), {
      id: "mpGridOpacity",
      ...{ min: 0.1, max: 1, step: 0.05 },
    }),
    shownSlider(
      "Line thickness",
      grid.thickness,
      (n) => `${n.toFixed(1)} px`,
      (thickness) => set({ thickness }),
      {
        id: "mpGridThick",
        ...{ min: 0.5, max: 4, step: 0.5 },
      },
    ),
    switchOf("mpSnap", "Snap the map onto the grid at true scale", prefs().snap, (on) => {
      prefs().snap = on;
      savePrefsSoon();
      if (!on) return;
      snap(s);
      layers.redraw();
    }),
    ...(s.pic ? ownGrid(v) : []),
  ];
}

/** What is known of the squares on the picture itself, and the way to their alignment. */
function ownGrid(v: ShowView): HTMLElement[] {
  const { s, opts } = v;
  const align = () => {
    v.exit();
    opts.onAlign?.(s.rec);
  };
  const note = s.aligned
    ? `This map's own squares are ${Math.round(s.cell * 10) / 10} px in its picture; at true scale each is one inch.`
    : "This map's own grid is not aligned yet, so its drawn squares may not match the grid. Align it once and it is saved with the map.";
  const label = s.aligned ? "Align the map's grid again" : "Align the map's grid";
  return [el("p", "jw-meta", note), withId("mpAlignFromShow", button(label, align, s.aligned ? null : "primary"))];
}

// ---------------------------------------------------------------- light

function lightPanel(v: ShowView): HTMLElement[] {
  const { s, layers } = v;
  const { image } = prefs();
  const set = (patch: Partial<typeof image>) => {
    Object.assign(image, patch);
    layers.applyImage();
    savePrefsSoon();
  };
  const lightning = withId("mpLightning", button("Lightning", v.lightning));
  lightning.prepend(icon("bolt"));
  const reset = () => {
    const place = () => find(v, "mpPanel")?.lastElementChild;
    const scrolled = place()?.scrollTop;
    set(DEFAULT_PREFS.image);
    openPanel(v, "light");
    place()?.scrollTo(0, scrolled ?? 0);
    find(v, "mpResetImage")?.focus({ preventScroll: true });
  };
  return [
    choice(
      "Scene",
      TINTS.map(({ id, name }) => [id, name] as const),
      s.tint,
      (tint) => {
        s.tint = tint;
        change(v, { tint });
        layers.redraw("map");
        const name = TINTS.find(({ id }) => id === tint)?.name;
        v.say(tint === "daylight" ? `${name}: the map as drawn.` : `${name} wash on.`);
      },
    ),
    lightning,
    shownSlider("Brightness", image.brightness, percent, (brightness) => set({ brightness }), {
      id: "mpBright",
      ...{ min: 0.6, max: 1.8, step: 0.05 },
    }),
    shownSlider("Contrast", image.contrast, percent, (contrast) => set({ contrast }), {
      id: "mpContrast",
      ...{ min: 0.6, max: 1.8, step: 0.05 },
    }),
    shownSlider(
      "Gamma (lifts the midtones)",
      image.gamma,
      (n) => n.toFixed(2),
      (gamma) => set({ gamma }),
      {
        id: "mpGammaIn",
        ...{ min: 0.5, max: 2, step: 0.05 },
      },
    ),
    row(withId("mpResetImage", button("Reset picture", reset, "quiet"))),
    switchOf("mpBoost", "Screen brightness to full while showing", prefs().boost, (on) => {
      prefs().boost = on;
      savePrefsSoon();
      void screenMode({ brightness: on ? 1 : -1 });
    }),
    switchOf("mpLandscape", "Keep the screen in landscape", landscapeOn(), (on) => {
      prefs().landscape = on;
      savePrefsSoon();
      void screenMode({ orientation: on ? "landscape" : "auto" });
    }),
  ];
}
