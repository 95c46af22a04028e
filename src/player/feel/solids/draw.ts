// One die on a drawing surface: flat faces shaded by one light, hairline edges, and a number on each face in view.
import { clamp } from "../../../core/geo";
import { labelFor, type TrayDie } from "./label";
import type { DieSolid, SolidFace } from "./shapes";
import { cross, dot, type Quat, qRot, unit, type Vec3 } from "./turn";

/** A die where and as it is to be drawn. */
export interface DrawnDie {
  d: TrayDie;
  solid: DieSolid;
  face: SolidFace; // landing face
  x: number; // centre, pixels
  y: number;
  r: number; // radius, pixels
  settled: boolean; // at rest: a dropped die fades
}

/** How a die is painted. */
export interface DieColours {
  ramp: readonly string[]; // 33 colours of the body, darkest first
  edge: string;
  num: string; // numbers
  face: string; // font of the numbers
}

/** From above the player's left shoulder. */
const LIGHT = unit([-0.45, -0.65, 0.62]);
const SHADES = 32;
/** Numbers are set in one size and scaled to their face: a new size of type costs a frame. */
const TYPE = 32;
/** How large a number of one, two and three figures is, and how far below the centre it stands, in shares of `inr`. */
const FITS = [
  { share: 1.6, drop: 0 },
  { share: 1.3, drop: 0.12 },
  { share: 1, drop: 0.12 },
];
/** A face that looks less toward the viewer than this has no number. */
const SLANT = 0.35;

/** The body colours of a die for `DieColours`. Build them once a throw. A colour that is not hex reads as grey. */
export function shadeRamp(color: string): string[] {
  const [, short, long] = /^#(?:([\da-f]{3})[\da-f]?|([\da-f]{6})(?:[\da-f]{2})?)$/i.exec(color.trim()) ?? [];
  const hex = long ?? short?.replace(/./g, "$&$&") ?? "a0a0a0";
  const channels = [0, 2, 4].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  return Array.from({ length: SHADES + 1 }, (_, i) => {
    const light = 0.42 + (0.58 * i) / SHADES;
    return `rgb(${channels.map((channel) => Math.round(channel * light)).join(",")})`;
  });
}

/** Draws a die at an orientation. */
export function drawDie(ctx: CanvasRenderingContext2D, die: DrawnDie, q: Quat, colours: DieColours): void {
  const { d, solid, x, y, r } = die;
  const corners = solid.verts.map((v) => qRot(q, v));
  const normals = solid.faces.map((face) => qRot(q, face.n));
  const isSeen = (face: number) => normals[face]![2] > 0.02;
  const lineTo = (i: number) => ctx.lineTo(x + corners[i]![0] * r, y + corners[i]![1] * r);
  const opacity = d.dropped && die.settled ? 0.35 : 1;

  ctx.globalAlpha = opacity;
  for (const [at, face] of solid.faces.entries()) {
    if (!isSeen(at)) continue;
    ctx.beginPath();
    for (const i of face.idx) lineTo(i);
    ctx.fillStyle = colours.ramp[Math.round(clamp(dot(normals[at]!, LIGHT), 0, 1) * SHADES)] ?? "";
    ctx.fill();
  }

  // All edges in one stroke, which is what a phone can draw sixty times a second.
  ctx.strokeStyle = colours.edge;
  ctx.lineWidth = 1;
  ctx.beginPath();
  for (const { ends, faces } of solid.edges) {
    if (!faces.every(isSeen)) continue;
    ctx.moveTo(x + corners[ends[0]]![0] * r, y + corners[ends[0]]![1] * r);
    lineTo(ends[1]);
  }
  ctx.stroke();

  for (const [at, face] of solid.faces.entries()) {
    const n = normals[at]!;
    // Numbers on the slopes step back, so that the one on top is read first.
    const facing = (n[2] - SLANT) / (1 - SLANT);
    const ink = facing <= 0 ? 0 : face === die.face ? Math.min(1, 2 * facing) : facing ** 1.5;
    if (ink < 0.1) continue;
    ctx.globalAlpha = opacity * ink;
    drawNumber(ctx, die, face, n, q, colours);
  }
}

/** Lays the text of a face on it, in its own slant. */
function drawNumber(
  ctx: CanvasRenderingContext2D,
  { d, face: landing, x, y, r }: DrawnDie,
  face: SolidFace,
  n: Vec3,
  q: Quat,
  colours: DieColours,
) {
  const text = face === landing ? d.label : labelFor(d, face);
  const { share, drop } = FITS[clamp(text.length, 1, 3) - 1]!;
  const up = qRot(q, face.up);
  const right = cross(n, up);
  const c = qRot(q, face.c);
  const k = (share * face.inr * r) / TYPE;
  const low = drop * face.inr;
  ctx.save();
  ctx.transform(
    right[0] * k,
    right[1] * k,
    -up[0] * k,
    -up[1] * k,
    x + (c[0] - up[0] * low) * r,
    y + (c[1] - up[1] * low) * r,
  );
  ctx.fillStyle = colours.num;
  ctx.font = `600 ${TYPE}px ${colours.face}`;
  ctx.textAlign = "center";
  ctx.textBaseline = "alphabetic";
  ctx.fillText(text, 0, TYPE * 0.35);
  if (text === "6" || text === "9") ctx.fillRect(TYPE * -0.24, TYPE * 0.42, TYPE * 0.48, TYPE * 0.06);
  ctx.restore();
}
