// The board in the DM's window: what the table shows, with hidden creatures, and the tools that place, move and aim.
import type { Geo, GridPoint } from "../../core/board/types";
import { createCamera } from "../../core/camera";
import { h } from "../../core/elements";
import { gridToPx, pxToGrid } from "../../core/geo";
import { showPing } from "../../core/ping";
import { painted } from "../../core/repaint";
import { createBoardPainter } from "../../table/painter";
import { shareAim } from "./board/aim";
import { startDrawing } from "./board/draw";
import { readInput } from "./board/input";
import { saying } from "./board/says";
import { fitOf, gridOf, miniUnder, type Stage } from "./board/stage";
import { toolbar } from "./board/tools";
import { dmPrefs } from "./prefs";
import type { Cockpit } from "./types";

export { take } from "./board/hand";

/** The drawn board. */
export interface BoardView {
  paint: () => void; // draws what changed
  geo: () => Geo; // as it is drawn
  at: (x: number, y: number) => { point: GridPoint; id: string | null }; // what lies under a point of the canvas
}

/** Mounts the board and its tools. */
export function mountBoard(host: HTMLElement, w: Cockpit): BoardView {
  const canvas = h("canvas", {
    tabindex: "0",
    role: "application",
    "aria-label": "The board. Arrow keys go from square to square, Enter taps, plus and minus zoom.",
  });
  const ctx = canvas.getContext("2d", { alpha: false });
  if (!ctx) throw new Error("this device cannot draw the board");
  let ask = () => {};
  const input = { canPan: (_: PointerEvent) => false };
  const { area, light } = dmPrefs();
  const stage: Stage = {
    w,
    canvas,
    painter: createBoardPainter(ctx, () => ask()),
    camera: null as never, // needs the rest of the stage
    cssW: 0,
    cssH: 0,
    dpr: 1,
    extent: null,
    carried: null,
    pointer: null,
    cursor: null,
    fog: { paints: "uncover", squares: 3 },
    ground: { paints: "difficult", squares: 1 },
    area,
    light,
  };
  ask = startDrawing(stage, ctx);
  Object.assign(input, readInput(stage, ask));
  stage.camera = createCamera({
    canvas,
    getSize: () => ({ w: stage.cssW, h: stage.cssH }),
    getGrid: () => gridOf(stage),
    getFit: () => fitOf(stage),
    canPanFrom: (press) => input.canPan(press),
    onChange: ask,
  });

  const frame = h("div", { class: "ck-board" }, [canvas]);
  const over = h("div", { class: "ck-over" });
  const tools = h("div", { class: "ck-under" });
  host.append(frame, over, tools);

  const resize = () => {
    const { clientWidth: width, clientHeight: height } = frame;
    const dpr = Math.min(2, devicePixelRatio || 1);
    if (!width || !height) return;
    const by = stage.cssW ? width / stage.cssW : 1;
    Object.assign(stage, { cssW: width, cssH: height, dpr });
    canvas.width = Math.round(width * dpr);
    canvas.height = Math.round(height * dpr);
    stage.camera.rescale(by);
    ask();
  };
  new ResizeObserver(resize).observe(frame);
  addEventListener("jw:mini-image", ask);
  canvas.addEventListener("contextrestored", ask); // it comes back empty from a sleep
  w.bus.on((msg, meta) => {
    if (!meta.catchup) stage.painter.flash(msg, w.desk.board);
    if (msg.t === "ping" && !meta.catchup) {
      const { left, top } = canvas.getBoundingClientRect();
      const { x, y } = gridToPx(stage.camera.geo(), msg.gx, msg.gy);
      showPing(left + x, top + y);
    }
    if (msg.t === "hello" && msg.role === "table" && !msg.beat) shareAim(w, true);
    ask();
  });

  const repaints = [
    painted(over, () => {
      const line = saying(w);
      return line ? [line] : [];
    }),
    painted(tools, () => toolbar(stage)),
  ];
  return {
    paint: () => {
      for (const repaint of repaints) repaint();
      shareAim(w);
      ask();
    },
    geo: () => stage.camera.geo(),
    at: (x, y) => {
      const geo = stage.camera.geo();
      return { point: pxToGrid(geo, x, y), id: miniUnder(w.desk.board.minis, geo, x, y)?.id ?? null };
    },
  };
}
