// What a creature is under: small discs along the lower edge of its ring, each with two letters.
import { CONDS } from "../../core/board/limits";
import { markTag } from "../../core/board/minis";
import type { ConditionId, Geo, Mini } from "../../core/board/types";
import { alpha, BOARD_THEME, CONDITION_PIGMENTS } from "../../core/palette";
import { condId } from "../../core/read";
import { circle, HIGHLIGHT, lineScale, strokePath } from "../ink";
import { LABEL_FACE, TEXT_MIN_PX } from "../labels";
import type { LabelBox } from "../labelslots";
import { around } from "../labelslots/boxes";

const PIPS_MAX = 5; // one more counts the rest
const PIP_MIN_R = 12; // so that two letters of the smallest text fit
const BADGE_MIN_R = 9.5; // and two digits

const { recess, warn, inkBody } = BOARD_THEME;
const DISC = alpha(recess, 0.92);
const BADGE_DISC = alpha(recess, 0.95);

const TAGS: Readonly<Record<ConditionId, string>> = {
  blinded: "BL",
  charmed: "CH",
  deafened: "DF",
  frightened: "FR",
  grappled: "GR",
  incapacitated: "IN",
  invisible: "IV",
  paralyzed: "PA",
  petrified: "PT",
  poisoned: "PO",
  prone: "PR",
  restrained: "RS",
  stunned: "ST",
  unconscious: "UN",
};

/** How each condition shows on the ring. */
export const COND_META = Object.fromEntries(
  CONDS.map((id) => [id, { tag: TAGS[id], color: CONDITION_PIGMENTS[id] }]),
) as Readonly<
  Record<
    ConditionId,
    {
      tag: string; // two letters
      color: string; // hex
    }
  >
>;

interface Pip {
  tag: string;
  color: string;
  rounds?: number; // shown on a badge of its own
}

/** What the ring tells of a creature, the most important first. */
function pipsOf(mini: Mini): Pip[] {
  const pips: Pip[] = (mini.conds ?? []).map((entry) => {
    const id = condId(entry) ?? "";
    const known = Object.hasOwn(COND_META, id) ? COND_META[id as ConditionId] : { tag: "??", color: HIGHLIGHT };
    return typeof entry.rounds === "number" ? { ...known, rounds: entry.rounds } : known;
  });
  if (mini.exh) pips.push({ tag: `E${mini.exh}`, color: warn });
  for (const mark of mini.marks ?? []) pips.push({ tag: markTag(mark), color: HIGHLIGHT });
  if (pips.length <= PIPS_MAX) return pips;
  return [...pips.slice(0, PIPS_MAX), { tag: `+${pips.length - PIPS_MAX}`, color: inkBody }];
}

interface Spot {
  pip: Pip;
  x: number; // centre of the disc
  y: number;
  r: number; // its radius
  badge: { x: number; y: number; r: number } | null; // the rounds left
}

/** Where the pips of a ring with radius `r` around (x, y) go: from the right to the left of its lowest point. */
function spotsOf(mini: Mini, geo: Geo, x: number, y: number, r: number): Spot[] {
  const pips = pipsOf(mini);
  const size = Math.max(PIP_MIN_R, Math.min(0.22 * geo.cell, 14 * lineScale(geo)));
  const step = Math.min(0.75, (2.2 * size) / Math.max(1, r));
  return pips.map((pip, i) => {
    const angle = Math.PI / 2 + (i - (pips.length - 1) / 2) * step;
    const spot = { x: x + r * Math.cos(angle), y: y + r * Math.sin(angle), r: size };
    const badge = { x: spot.x + 0.82 * size, y: spot.y - 0.82 * size, r: Math.max(BADGE_MIN_R, 0.62 * size) };
    return { pip, ...spot, badge: pip.rounds === undefined ? null : badge };
  });
}

/** What the pips of a token cover, for names to keep off. */
export function pipBoxes(mini: Mini, geo: Geo, x: number, y: number, r: number): LabelBox[] {
  return spotsOf(mini, geo, x, y, r).flatMap((spot) =>
    [spot, spot.badge].filter((disc) => disc !== null).map((disc) => around(disc.x, disc.y, disc.r)),
  );
}

/** Draws a token's pips, and within its ring the line that says that it concentrates. */
export function drawMarks(
  c: CanvasRenderingContext2D,
  mini: Mini,
  geo: Geo,
  x: number,
  y: number,
  r: number,
  A: number,
): void {
  const k = lineScale(geo);
  if (mini.conc) {
    circle(c, x, y, Math.max(3, r - 5 * k));
    strokePath(c, warn, 1.6 * k, 0.95 * A);
  }
  c.textAlign = "center";
  c.textBaseline = "middle";
  for (const { pip, badge, ...disc } of spotsOf(mini, geo, x, y, r)) {
    drawDisc(c, disc, DISC, pip.color, 1.4 * k, 0.92 * A);
    drawWord(c, pip.tag, disc.x, disc.y + 0.06 * disc.r, 1.05 * disc.r, pip.color, 0.92 * A);
    if (!badge) continue;
    drawDisc(c, badge, BADGE_DISC, pip.color, k, 0.92 * A);
    drawWord(c, String(pip.rounds), badge.x, badge.y + 0.08 * badge.r, 1.3 * badge.r, HIGHLIGHT, 0.92 * A);
  }
}

function drawDisc(
  c: CanvasRenderingContext2D,
  disc: { x: number; y: number; r: number },
  fill: string,
  edge: string,
  width: number,
  A: number,
): void {
  circle(c, disc.x, disc.y, disc.r);
  c.globalAlpha = A;
  c.fillStyle = fill;
  c.fill();
  strokePath(c, edge, width, A);
}

function drawWord(
  c: CanvasRenderingContext2D,
  word: string,
  x: number,
  y: number,
  size: number,
  color: string,
  A: number,
): void {
  c.globalAlpha = A;
  // In steps of half a pixel: to change the font costs more than to write the word.
  c.font = `700 ${Math.max(TEXT_MIN_PX, Math.round(2 * size) / 2)}px ${LABEL_FACE}`;
  c.fillStyle = color;
  c.fillText(word, x, y);
  c.globalAlpha = 1;
}
