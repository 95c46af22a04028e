// Painting the table view: the map, its grid and the measuring aids, each on a layer of its own.
import { current } from "./calib";
import { readout } from "./scale";
import { drawGrid } from "./showdraw/grid";
import { groundPainter } from "./showdraw/ground";
import { clampPan, home, isTrue, recalibrate, type ShowState, type ShowView, setupGeometry, snap } from "./showgeo";
import { drawMeasure } from "./showmeasure";
import { prefs } from "./store";

/** From bottom to top. */
export type ShowLayer = "map" | "grid" | "measure";

/** The layers of one view. */
export interface ShowLayers {
  redraw: (...layers: ShowLayer[]) => void; // in the next frame; all when none is named
  resize: () => void; // takes the view's new size; the first time also sets the map up
  applyImage: () => void; // the picture's brightness, contrast and gamma
  stop: () => void; // nothing is painted any more
}

const LAYERS = { map: "mpMapCv", grid: "mpGridCv", measure: "mpMeasureCv" } as const;
const ALL = Object.keys(LAYERS) as ShowLayer[];

/** Whether fingers have made the whole page larger, and every inch with it. */
const isPinched = () => Math.abs((globalThis.visualViewport?.scale ?? 1) - 1) > 0.005;

/** What the scale is, shortly, and what is wrong with it. */
function scaleText(s: ShowState): [text: string, fault: string] {
  const text = `1 sq = ${s.z.toFixed(2)} in`;
  if (!s.calib.calibrated) return [text, " · estimate"];
  if (!isTrue(s) || isPinched()) return [text, " · not 1:1"];
  return [text, s.aligned ? "" : " · not aligned"];
}

/** Makes the layers for a view whose elements stand. */
export function showLayers({ s, root }: Pick<ShowView, "s" | "root">): ShowLayers {
  const find = <Kind extends Element>(id: string) => root.querySelector<Kind>(`#${id}`)!;
  const canvases = ALL.map((layer) => find<HTMLCanvasElement>(LAYERS[layer]));
  // The lowest covers what is beneath: the browser need not look there.
  const [map, grid, measure] = canvases.map((canvas, at) => canvas.getContext("2d", { alpha: at > 0 }));
  const shown = find<HTMLElement>("mpReadout");
  const drawGround = groundPainter(s);
  const due = new Set<ShowLayer>();
  let ratio = 1;
  let frame: number | null = null;

  const sayScale = () => {
    const [text, fault] = scaleText(s);
    if (shown.textContent === text + fault) return;
    shown.textContent = text + fault;
    shown.title = readout(s.z, s.calib.calibrated);
    shown.classList.toggle("warn", fault !== "");
  };

  const paint = () => {
    frame = null;
    if (map && due.has("map")) drawGround(map, ratio);
    for (const [ctx, layer] of [
      [grid, "grid"],
      [measure, "measure"],
    ] as const) {
      if (!ctx || !due.has(layer)) continue;
      ctx.setTransform(1, 0, 0, 1, 0, 0);
      ctx.clearRect(0, 0, ctx.canvas.width, ctx.canvas.height);
      if (layer === "grid") drawGrid(s, ctx, ratio);
      else {
        ctx.setTransform(ratio, 0, 0, ratio, 0, 0);
        drawMeasure(s, ctx);
      }
    }
    due.clear();
    sayScale();
  };

  const redraw = (...layers: ShowLayer[]) => {
    for (const layer of layers.length ? layers : ALL) due.add(layer);
    frame ??= requestAnimationFrame(paint);
  };

  const takeSize = () => {
    const { width, height } = root.getBoundingClientRect();
    const before = { W: s.W, H: s.H };
    [s.W, s.H] = [Math.max(1, width), Math.max(1, height)];
    ratio = globalThis.devicePixelRatio || 1;
    for (const canvas of canvases) {
      const [w, h] = [Math.round(s.W * ratio), Math.round(s.H * ratio)];
      // A canvas that is given its size is cleared and made anew, even when it had it.
      if (canvas.width !== w) canvas.width = w;
      if (canvas.height !== h) canvas.height = h;
      // Not stretched to the view by a part of a pixel, which would blur every line.
      canvas.style.width = `${w / ratio}px`;
      canvas.style.height = `${h / ratio}px`;
    }
    return before;
  };

  return {
    redraw,

    resize: () => {
      const before = takeSize();
      if (!before.W) {
        s.calib = current();
        setupGeometry(s);
        home(s);
      } else {
        s.tx += (s.W - before.W) / 2;
        s.ty += (s.H - before.H) / 2;
        recalibrate(s, current());
        clampPan(s);
        snap(s);
      }
      redraw();
    },

    applyImage: () => {
      const { brightness, contrast, gamma } = prefs().image;
      for (const one of root.querySelectorAll("#mpGamma > feComponentTransfer > *")) {
        one.setAttribute("exponent", `${1 / gamma}`);
      }
      const bend = Math.abs(gamma - 1) > 0.001 ? " url(#mpGamma)" : "";
      canvases[0]!.style.filter = `brightness(${brightness.toFixed(2)}) contrast(${contrast.toFixed(2)})${bend}`;
    },

    stop: () => {
      if (frame !== null) cancelAnimationFrame(frame);
      frame = -1; // whoever still asks gets none
      for (const canvas of canvases) canvas.width = 0; // some phones free a large one late
    },
  };
}
