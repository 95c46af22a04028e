// Grid alignment: a layer over the app in which the user lays a grid onto a picture's own squares.
import type { PixelPoint } from "../../core/board/types";
import { button, el, h } from "../../core/elements";
import { oneOf } from "../../core/fields";
import { clamp } from "../../core/geo";
import type { Outcome } from "../../core/outcome";
import { toast } from "../shared/shell";
import { drawAlign } from "./align/draw";
import { type AlignState, BOX_MIN, firstState, resultOf, resultText, takeCorner } from "./align/state";
import { instruction, METHODS, toolsOf } from "./align/tools";
import { withId } from "./choice";
import { cover } from "./cover";
import { type DragClaim, gestures } from "./gestures";
import type { DecodedPicture } from "./images";
import { loadPicture } from "./picture";
import { updateMap } from "./store";
import type { MapGrid, MapRecord } from "./types";

/** What the caller hears of the alignment's end. */
export interface AlignOptions {
  onDone?: (rec: MapRecord) => void; // a grid was set, even if it could not be written
  onCancel?: (rec: MapRecord) => void; // it was left without one
  isLate?: () => boolean; // asked once the picture is ready: true opens nothing
}

/** Closes the open layer; `say` tells the caller how it ended. */
type Close = (say?: (rec: MapRecord) => void) => void;

let open: { cancel: () => void; close: Close } | null = null;
let asked = 0; // of two requests the later wins

/** Opens grid alignment for a map with a picture, in place of one that is open, which then ends without a word. */
export async function openAlign(rec: MapRecord, opts: AlignOptions = {}): Promise<Outcome> {
  if (rec.kind === "blank") return { ok: false, error: "A blank grid is already aligned." };
  asked += 1;
  const mine = asked;
  const held = await loadPicture(rec);
  if (!held.ok) return held;
  if (mine !== asked || opts.isLate?.() || !held.pic) {
    held.done();
    return { ok: true };
  }
  open?.close();
  open = build(rec, held.pic, held.done, opts);
  return { ok: true };
}

/** Back: cancels the alignment; false when it is not open. */
export function back(): boolean {
  if (!open) return false;
  open.cancel();
  return true;
}

/** How many such steps there are now: 1 while it is open. */
export function steps(): number {
  return open ? 1 : 0;
}

// ---------------------------------------------------------------- the layer

const K_MIN = 0.02; // px a picture pixel
const K_MAX = 16;
const CORNER_PX = 28; // how near to the box's corner a finger must come

function zoomAt(s: AlignState, factor: number, x: number, y: number): void {
  const k = clamp(s.k * factor, K_MIN, K_MAX);
  s.tx = x - ((x - s.tx) * k) / s.k;
  s.ty = y - ((y - s.ty) * k) / s.k;
  s.k = k;
}

const toPicture = ({ k, tx, ty }: AlignState, x: number, y: number): PixelPoint => ({
  x: (x - tx) / k,
  y: (y - ty) / k,
});

/** Takes a finger that comes down on the box; `changed` hears of every change. */
function claimBox(s: AlignState, x: number, y: number, changed: () => void): DragClaim | null {
  const { box, k } = s;
  const from = toPicture(s, x, y);
  const before = { ...box };
  const isOnCorner = Math.hypot(from.x - box.x - box.side, from.y - box.y - box.side) * k <= CORNER_PX;
  const isInside =
    Math.max(Math.abs(from.x - box.x - box.side / 2), Math.abs(from.y - box.y - box.side / 2)) <= box.side / 2;
  if (!isOnCorner && !isInside) return null;
  return {
    move: (toX, toY) => {
      const at = toPicture(s, toX, toY);
      if (isOnCorner) box.side = Math.max(BOX_MIN, at.x - box.x);
      else Object.assign(box, { x: before.x + at.x - from.x, y: before.y + at.y - from.y });
      changed();
    },
    up: () => {},
    cancel: () => {
      if (!isOnCorner) Object.assign(box, before);
      changed();
    },
  };
}

function build(rec: MapRecord, pic: DecodedPicture, done: () => void, opts: AlignOptions) {
  const s = firstState(rec.grid, pic.w, pic.h);
  const canvas = h("canvas", { id: "mpAlignCv", "aria-hidden": "true" });
  const surface = h("div", {
    id: "mpAlignSurface",
    role: "img",
    "aria-label": "The map picture: tap grid corners here; pinch to zoom",
  });
  const stage = h("div", { class: "mp-stage" }, [canvas, surface]);
  const step = h("p", { id: "mpAlignStep", "aria-live": "polite" });
  const result = h("p", { id: "mpAlignResult", class: "mp-said", "aria-live": "polite" });
  const controls = el("div", "mp-controls");
  const ctx = canvas.getContext("2d", { alpha: false });
  let tools: ReturnType<typeof toolsOf>;
  let frame: number | null = null;
  let ratio = 1;

  const paint = () => {
    frame = null;
    if (ctx) drawAlign(ctx, s, pic, ratio);
  };
  const redraw = () => {
    frame ??= requestAnimationFrame(paint);
  };
  /** Says what a change comes to, and shows it. */
  const changed = () => {
    const [next, text] = [instruction(s), resultText(s)];
    if (step.textContent !== next) step.textContent = next;
    if (result.textContent !== text) result.textContent = text;
    save.disabled = !resultOf(s);
    redraw();
  };
  const byHand = () => {
    tools.show();
    changed();
  };

  const close: Close = (say) => {
    if (open?.close !== close) return;
    open = null;
    if (frame !== null) cancelAnimationFrame(frame);
    hands.destroy();
    size.disconnect();
    uncover();
    canvas.width = 0;
    done();
    say?.(rec);
  };
  const cancel = () => close(opts.onCancel);
  const saveGrid = () => {
    const found = resultOf(s);
    if (!found) return toast("Set the grid first.", { kind: "warn" });
    const round = (n: number) => Math.round(n * 1000) / 1000;
    const grid: MapGrid = {
      type: rec.grid.type === "none" ? "square" : rec.grid.type,
      cellPx: round(found.cellPx),
      offsetX: round(found.offsetX) % round(found.cellPx),
      offsetY: round(found.offsetY) % round(found.cellPx),
      feet: 5,
    };
    rec.grid = grid;
    void updateMap(rec.id, { grid }).then(({ error }) => {
      const news = `Aligned: ${rec.name} squares are ${grid.cellPx.toFixed(1)} px, shown one inch each.`;
      toast(error ?? news, { kind: error ? "warn" : "ok" });
    });
    close(opts.onDone); // without waiting: a browser gives its whole screen only at the tap itself
  };
  const save = withId("mpAlignSave", button("Save", saveGrid, "primary"));

  const drawTools = () => {
    tools = toolsOf(s, changed);
    controls.replaceChildren(...tools.nodes);
    changed();
  };
  const methods = oneOf("How to align", METHODS, s.method, (method) => {
    s.method = method;
    drawTools();
  });
  for (const [at, [method]] of METHODS.entries()) methods.children[at]!.id = `mpAlignM-${method}`;
  const layer = h(
    "section",
    {
      id: "mpAlign",
      class: "jw-layer mp-layer mp-align",
      role: "dialog",
      "aria-modal": "true",
      "aria-labelledby": "mpAlignTitle",
    },
    [
      h("header", null, [
        h("div", null, [h("h2", { id: "mpAlignTitle", text: "Align the grid" }), el("p", "jw-meta", rec.name)]),
        withId("mpAlignCancel", button("Cancel", cancel)),
        save,
      ]),
      stage,
      h("div", { class: "mp-tools" }, [methods, step, controls, result]),
    ],
  );
  const uncover = cover(layer);

  let isFitted = false;
  const takeSize = () => {
    const { width, height } = stage.getBoundingClientRect();
    if (!isFitted) {
      isFitted = true;
      s.k = 0.94 * Math.min(width / s.w, height / s.h);
      [s.tx, s.ty] = [(width - s.w * s.k) / 2, (height - s.h * s.k) / 2];
    }
    ratio = globalThis.devicePixelRatio || 1;
    canvas.width = Math.round(width * ratio);
    canvas.height = Math.round(height * ratio);
    paint(); // a canvas that is given its size is empty until the next frame
  };
  const size = new ResizeObserver(takeSize);
  const moved = () => {
    s.moving = true;
    redraw();
  };
  const hands = gestures(surface, {
    down: (x, y) => (s.method === "box" ? claimBox(s, x, y, byHand) : null),
    pan: (dx, dy) => {
      s.tx += dx;
      s.ty += dy;
      moved();
    },
    zoom: (factor, x, y) => {
      zoomAt(s, factor, x, y);
      moved();
    },
    tap: (x, y) => {
      if (s.method === "points" && takeCorner(s, toPicture(s, x, y))) byHand();
    },
    end: () => {
      s.moving = false;
      redraw();
    },
  });
  drawTools();
  takeSize();
  size.observe(stage);
  methods.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus({ preventScroll: true });
  return { cancel, close };
}
