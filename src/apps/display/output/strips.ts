import { publicTurnStrip } from "../../../core/board/publicnames";
import type { Mini } from "../../../core/board/types";
import { gridToPx, makeGeo } from "../../../core/geo";
import type { Display } from "../display";

const STRIP_EDGES = ["top", "bottom", "left", "right"] as const;

/** What a token's name takes beside it, in squares. */
const NAME = 0.5;

let strips: HTMLElement[] | null = null;
let checked = { changes: -1, cssW: 0, cssH: 0 }; // the change of the board and the page that were looked at last
let shown = "";

function makeStrips(): HTMLElement[] {
  return STRIP_EDGES.map((edge) => {
    const strip = document.createElement("div");
    strip.className = `turn-strip turn-strip-${edge}`;
    strip.hidden = true;
    // Read out once, not four times.
    if (edge === "top") Object.assign(strip, { id: "turnStrip", role: "status" });
    else strip.ariaHidden = "true";
    document.body.append(strip);
    return strip;
  });
}

/**
 * Says along all four edges whose turn it is, as the players may know it. Cheap when nothing changed, as the next one. `seen` are
 * the tokens that the players see: no strip lies over one of them.
 */
export function syncTurnStrip(d: Display, seen: () => readonly Mini[]): void {
  const { state, changes, cssW, cssH } = d;
  if (changes === checked.changes && cssW === checked.cssW && cssH === checked.cssH) return;
  checked = { changes, cssW, cssH };
  strips ??= makeStrips();
  const text = state.turnStrip ? publicTurnStrip(state.combat, state.minis) : "";
  if (text !== shown)
    for (const strip of strips) {
      strip.textContent = text;
      strip.hidden = text === "";
    }
  shown = text;
  if (text) makeWay(strips, d, seen());
}

/** Moves each strip along its edge to where it hides nobody. */
function makeWay(strips: readonly HTMLElement[], { state, cssW, cssH }: Display, minis: readonly Mini[]): void {
  const geo = makeGeo(state.grid);
  const bodies = minis.map(({ gx, gy, cells }) => ({ ...gridToPx(geo, gx, gy), r: (cells / 2 + NAME) * geo.cell }));
  const sizes = strips.map(({ offsetWidth: w, offsetHeight: h }) => ({ w, h }));
  for (const [i, edge] of STRIP_EDGES.entries()) {
    const { w, h } = sizes[i]!;
    const isAcross = edge === "top" || edge === "bottom";
    const isBeneath = ({ x, y, r }: (typeof bodies)[number]) =>
      ({ top: y - r < h, bottom: y + r > cssH - h, left: x - r < w, right: x + r > cssW - w })[edge];
    const taken = bodies
      .filter(isBeneath)
      .map(({ x, y, r }) => [(isAcross ? x : y) - r, (isAcross ? x : y) + r] as const);
    const middle = isAcross ? freeSpot(cssW, w, h, taken) : freeSpot(cssH, h, w, taken);
    strips[i]!.style[isAcross ? "left" : "top"] = `${Math.round(middle)}px`;
  }
}

/**
 * The middle of a strip on an edge, as near to the edge's own middle as what is taken there allows; that itself where no room is
 * left. The corners belong to the strips of the other edges.
 */
export function freeSpot(
  edge: number,
  strip: number,
  corner: number,
  taken: readonly (readonly [from: number, to: number])[],
): number {
  const half = strip / 2;
  const isFree = (at: number) =>
    at - half >= corner &&
    at + half <= edge - corner &&
    taken.every(([from, to]) => at + half <= from || at - half >= to);
  const spots = [edge / 2, ...taken.flatMap(([from, to]) => [from - half, to + half])].filter(isFree);
  return spots.sort((a, b) => Math.abs(a - edge / 2) - Math.abs(b - edge / 2))[0] ?? edge / 2;
}
