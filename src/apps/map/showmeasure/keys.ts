// Measuring by keyboard. While the map has the focus and a tool is chosen, arrow keys carry an area or an end of the ruler
// from square to square, and Enter puts it down.
import type { GridPoint } from "../../../core/board/types";
import { gridToPx, pxToGrid } from "../../../core/geo";
import { toast } from "../../shared/shell";
import type { DragClaim } from "../gestures";
import { geoOf, type ShowView } from "../showgeo";
import { add, draft, rule, STEP } from "../showmeasure";

const ARROWS = new Map<string, readonly [dx: number, dy: number]>([
  ["ArrowLeft", [-1, 0]],
  ["ArrowRight", [1, 0]],
  ["ArrowUp", [0, -1]],
  ["ArrowDown", [0, 1]],
]);

/** The ruler on its way, moved as a finger would. */
interface Ruling {
  hand: DragClaim;
  isBegun: boolean; // its first end is down
}

/** Lets a view's surface take the keys. */
export function measureKeys(v: ShowView, surface: HTMLElement): void {
  const { s, layers } = v;
  let at: GridPoint = { gx: 0, gy: 0 };
  let angle = 0;
  let ruling: Ruling | null = null;

  const carry = () => {
    const planned = draft(s);
    s.aim = planned && { ...planned, ...at, angle, id: "" };
    if (s.tool !== "ruler") return layers.redraw("measure");
    const px = gridToPx(geoOf(s), at.gx, at.gy);
    if (ruling?.isBegun) return ruling.hand.move(px.x, px.y);
    ruling?.hand.cancel();
    ruling = { hand: rule(v, at), isBegun: false };
  };
  const drop = () => {
    if (!s.aim && !ruling) return;
    ruling?.hand.cancel();
    [s.aim, ruling] = [null, null];
    layers.redraw("measure");
  };
  const step = (dx: number, dy: number) => {
    at = { gx: at.gx + dx, gy: at.gy + dy };
    const { x, y } = gridToPx(geoOf(s), at.gx, at.gy);
    if (x < 0 || y < 0 || x > s.W || y > s.H) {
      // The map follows what would leave the screen.
      const { cell } = geoOf(s);
      [s.tx, s.ty] = [s.tx - dx * cell, s.ty - dy * cell];
      layers.redraw();
    }
    carry();
  };
  const putDown = () => {
    if (ruling?.isBegun) {
      const { x, y } = gridToPx(geoOf(s), at.gx, at.gy);
      ruling.hand.up(x, y, false);
      ruling = null;
    } else if (ruling) ruling.isBegun = true;
    else if (s.aim) {
      const { aim } = s;
      s.aim = null; // the next arrow key takes up another one
      add(v, aim);
    } else carry();
  };

  surface.addEventListener("focus", () => {
    if (!s.tool || s.locked || !surface.matches(":focus-visible")) return;
    const middle = pxToGrid(geoOf(s), s.W / 2, s.H / 2);
    const isRuler = s.tool === "ruler";
    const onto = isRuler ? (n: number) => Math.floor(n) + 0.5 : Math.round;
    [at, angle] = [{ gx: onto(middle.gx), gy: onto(middle.gy) }, 0];
    carry();
    toast(
      isRuler
        ? "Arrow keys and Enter set where the ruler begins, and again where it ends."
        : "Arrow keys move it, R turns it, Enter places it.",
      { ms: 9000 },
    );
  });
  surface.addEventListener("blur", drop);
  surface.addEventListener("pointerdown", drop, { capture: true });
  surface.addEventListener("keydown", (event) => {
    const { key, shiftKey, altKey, ctrlKey, metaKey } = event;
    if (!s.tool || s.locked || altKey || ctrlKey || metaKey) return;
    const arrow = ARROWS.get(key);
    if (arrow) step(...arrow);
    else if (key === "Enter" || key === " ") putDown();
    else if (key.toLowerCase() === "r" && s.tool !== "ruler") {
      angle += shiftKey ? -STEP : STEP;
      carry();
    } else if (key === "Escape") {
      event.stopPropagation(); // back to the controls, not out of the view
      v.showRail();
      v.root.querySelector<HTMLElement>("#mpMeasureBtn")?.focus({ preventScroll: true });
    } else return;
    event.preventDefault();
  });
}
