// Squares of an inch: the figures to measure by, and a warning when the page's zoom has changed since.
import type { Display } from "../display";

const CAL_DPR_KEY = "kestrelon_table_calib_dpr";

/** Zooms closer than this are the same. */
const SAME = 0.01;

const WARNING =
  "position:fixed;top:12px;left:50%;transform:translateX(-50%);z-index:60;padding:8px 16px;border:2px solid #ffd54a;background:#000;color:#ffd54a;font:600 16px/1.4 var(--qd-operate)";

/** Writes the calibration's figures while it is on. */
export function updateCalReadout({ calib, state: { grid } }: Display): void {
  const readout = document.getElementById("calReadout");
  if (!calib || !readout) return;
  const strong = (text: string) => {
    const b = document.createElement("b");
    b.textContent = text;
    return b;
  };
  readout.replaceChildren(
    "CALIBRATION (drive from DM window)\n10 cells = ",
    strong(`${(10 * grid.cell).toFixed(1)} px`),
    " — measure the red box:\n10 cells should span ",
    strong("10 inches"),
    ` on the table.\ncell ${grid.cell.toFixed(1)} px · offset X ${grid.ox.toFixed(0)} Y ${grid.oy.toFixed(0)}`,
  );
}

const currentDpr = () => globalThis.devicePixelRatio || 1;

/** The zoom of the last calibration; 0 before the first. */
function calibratedDpr(): number {
  try {
    return Math.max(0, Number(localStorage.getItem(CAL_DPR_KEY))) || 0;
  } catch {
    return 0; // storage is off: there is nothing to compare with
  }
}

/** Whether the page says that its squares are no longer an inch. */
export const isZoomOff = (): boolean => document.getElementById("dprWarn")?.hidden === false;

/** Warns when the page is zoomed other than at the last calibration, so that squares are no longer an inch. */
export function checkCalibDpr(): void {
  const then = calibratedDpr();
  const now = currentDpr();
  const isOff = then !== 0 && Math.abs(then - now) > SAME;
  let banner = document.getElementById("dprWarn");
  if (!banner) {
    if (!isOff) return;
    banner = document.createElement("div");
    banner.id = "dprWarn";
    banner.role = "alert";
    banner.style.cssText = WARNING;
    document.body.append(banner);
  }
  banner.hidden = !isOff;
  if (isOff)
    banner.textContent = `Zoom or display scale changed since calibration (${then} → ${now}) — squares are no longer 1 inch. Press Ctrl+0, or recalibrate.`;
}

/** Keeps the present zoom as the calibrated one. */
export function rememberCalibDpr(): void {
  try {
    localStorage.setItem(CAL_DPR_KEY, String(currentDpr()));
  } catch {
    // Without storage the check has nothing to compare with, and says nothing.
  }
  checkCalibDpr();
}
