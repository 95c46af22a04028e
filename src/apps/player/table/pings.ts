// The DM's pings on the phone's board. They stay on their squares while the player looks around.
import type { GridPoint } from "../../../core/board/types";
import { gridToPx } from "../../../core/geo";
import { movePing, showPing } from "../../../core/ping";
import { tab } from "./state";
import { geo } from "./view";

const pings = new Map<HTMLElement, GridPoint>();

/** Shows where the DM points; nothing while another tab is open. */
export function addPing({ gx, gy }: GridPoint): void {
  const mark = tab.canvas?.offsetWidth && Number.isFinite(gx + gy) ? showPing(0, 0) : null;
  if (!mark) return;
  pings.set(mark, { gx, gy });
  followPings();
}

/** Puts every mark on its square, and out of sight where the board does not reach. */
export function followPings(): void {
  if (!pings.size || !tab.canvas) return;
  const { left, top } = tab.canvas.getBoundingClientRect();
  for (const [mark, { gx, gy }] of pings) {
    if (!mark.isConnected) {
      pings.delete(mark); // its time is over
      continue;
    }
    const { x, y } = gridToPx(geo(), gx, gy);
    movePing(mark, left + x, top + y);
    mark.hidden = x < 0 || y < 0 || x > tab.cssW || y > tab.cssH;
  }
}

/** Takes all marks off: the board is left for another tab. */
export function dropPings(): void {
  for (const mark of pings.keys()) mark.remove();
  pings.clear();
}
