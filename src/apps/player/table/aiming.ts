// How the Fight tab takes the board over to aim on it. Works before the Table tab was ever opened, and in any order.
import type { AimControl, AimTap } from "../fight/aim";
import { breakOffDrag } from "./drag";
import { tab } from "./state";

/** Gives the board to a control, or takes it back with null. Ends a drag. */
export function setAimControl(ctrl: AimControl | null): void {
  tab.aimCtrl = typeof ctrl?.aim === "function" ? ctrl : null;
  breakOffDrag();
  tab.dirty = true;
  tab.paint.aimLayout();
  tab.paint.selfControl();
  tab.paint.placeBar();
}

/** The control's drawing or words changed. */
export function aimChanged(): void {
  tab.dirty = true;
  tab.paint.placeBar();
}

/** Brings a board position to the middle, and nearer when a square would be too small to tap. Ignores what is no number. */
export function centreOn(gx: number, gy: number): void {
  if (!Number.isFinite(gx) || !Number.isFinite(gy)) return;
  tab.wantCentre = { gx, gy };
  tab.dirty = true;
}

/** Hands a tap to the control; nothing without one. */
export function aimTap(g: AimTap): void {
  tab.aimCtrl?.tap(g);
  tab.dirty = true;
}
