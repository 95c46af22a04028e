// One die on a drawing surface: flat faces shaded by one light, hairline edges, and a number on each face in view.
import { clamp } from "../../core/geo";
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
  crowd: boolean; // one of many: in flight its numbers are a little less sharp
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
/** The room of a figure. */
const WIDTH = 20;
/** Pixels of a picture to one of its type. */
const SHARP = 2;
/** How large a number of one, two and three figures is, and how far below the centre it stands, in shares of `inr`. */
const FITS = [
  { share: 1.6, drop: 0 },
  { share: 1.3, drop: 0.12 },
  { share: 1, drop: 0.12 },
];
/** A face that looks less toward the viewer than this has no number. */
const SLANT = 0.35;

/** Red, green and blue of a hex colour, 0 to 255. Anything else reads as grey. */
export function channelsOf(color: string): number[] {
  const [, short, long] = /^#(?:([\da-f]{3})[\da-f]?|([\da-f]{6})(?:[\da-f]{2})?)$/i.exec(color.trim()) ?? [];
  const hex = long ?? short?.replace(/./g, "$&$&") ?? "a0a0a0";
  return [0, 2, 4].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
}

/** The body colours of a die for `DieColours`. Build them once a throw. */
export function shadeRamp(color: string): string[] {
  const channels = channelsOf(color);
  return Array.from({ length: SHADES + 1 }, (_, i) => {
    const light = 0.42 + (0.58 * i) / SHADES;
    return `rgb(${channels.map((channel) => Math.round(channel * light)).join(",")})`;
  });
}

/** Draws a die at an orientation. */
export function drawDie(ctx: CanvasRenderingContext2D, die: DrawnDie, q: Quat, colours: DieColours): void {
  const { d, solid, x, y, r } = die;
  const view = viewOf(q);
  const corners = solid.verts.map((v): Spot => [x + r * dot(v, view.right), y + r * dot(v, view.down)]);
  const facing = solid.faces.map(({ n }) => dot(n, view.near));
  const isSeen = (face: number) => facing[face]! > 0.02;
  const opacity = d.dropped && die.settled ? 0.35 : 1;

  ctx.globalAlpha = opacity;
  solid.faces.forEach(({ idx, n }, at) => {
    if (!isSeen(at)) return;
    ctx.beginPath();
    for (const i of idx) ctx.lineTo(corners[i]![0], corners[i]![1]);
    ctx.fillStyle = colours.ramp[Math.round(clamp(dot(n, view.light), 0, 1) * SHADES)] ?? "";
    ctx.fill();
  });

  // All edges in one stroke, which is what a phone can draw sixty times a second.
  ctx.strokeStyle = colours.edge;
  ctx.lineWidth = 1;
  ctx.beginPath();
  for (const { ends, faces } of solid.edges) {
    if (!isSeen(faces[0]) || !isSeen(faces[1])) continue;
    ctx.moveTo(corners[ends[0]]![0], corners[ends[0]]![1]);
    ctx.lineTo(corners[ends[1]]![0], corners[ends[1]]![1]);
  }
  ctx.stroke();

  solid.faces.forEach((face, at) => {
    // Numbers on the slopes step back, so that the one on top is read first.
    const share = (facing[at]! - SLANT) / (1 - SLANT);
    const ink = share <= 0 ? 0 : face === die.face ? Math.min(1, 2 * share) : share ** 1.5;
    if (ink < 0.1) return;
    ctx.globalAlpha = opacity * ink;
    drawNumber(ctx, die, face, view, colours);
  });
}

type Spot = readonly [x: number, y: number];

/** Where the page's directions point for a die that is turned, so that a product with one tells where its points are seen. */
interface View {
  right: Vec3;
  down: Vec3;
  near: Vec3; // toward the viewer
  light: Vec3;
}

function viewOf(q: Quat): View {
  const back: Quat = [q[0], -q[1], -q[2], -q[3]];
  return {
    right: qRot(back, [1, 0, 0]),
    down: qRot(back, [0, 1, 0]),
    near: qRot(back, [0, 0, 1]),
    light: qRot(back, LIGHT),
  };
}

/** Lays the text of a face on it, in its own slant. */
function drawNumber(
  ctx: CanvasRenderingContext2D,
  { d, face: landing, settled, crowd, x, y, r }: DrawnDie,
  face: SolidFace,
  { right, down }: View,
  colours: DieColours,
) {
  const text = face === landing ? d.label : labelFor(d, face);
  const { share, drop } = FITS[clamp(text.length, 1, 3) - 1]!;
  const { n, up, c, inr } = face;
  const along = cross(n, up);
  const k = (share * inr * r) / TYPE;
  const low = drop * inr;
  ctx.save();
  ctx.transform(
    dot(along, right) * k,
    dot(along, down) * k,
    -dot(up, right) * k,
    -dot(up, down) * k,
    x + (dot(c, right) - dot(up, right) * low) * r,
    y + (dot(c, down) - dot(up, down) * low) * r,
  );
  if (settled || !crowd) write(ctx, text, colours);
  else ctx.drawImage(pictureOf(text, colours), (-WIDTH / 2) * text.length, -TYPE / 2, WIDTH * text.length, TYPE);
  ctx.restore();
}

/** Writes a number around a surface's origin. */
function write(ctx: CanvasRenderingContext2D, text: string, colours: DieColours): void {
  ctx.fillStyle = colours.num;
  ctx.font = `600 ${TYPE}px ${colours.face}`;
  ctx.textAlign = "center";
  ctx.textBaseline = "alphabetic";
  ctx.fillText(text, 0, TYPE * 0.35);
  if (text === "6" || text === "9") ctx.fillRect(TYPE * -0.24, TYPE * 0.42, TYPE * 0.48, TYPE * 0.06);
}

/** Numbers that were written once, by their text and look. A phone lays a picture on a slant in half the time of letters. */
const pictures = new Map<string, HTMLCanvasElement>();

function pictureOf(text: string, colours: DieColours): HTMLCanvasElement {
  const key = `${text} ${colours.num} ${colours.face}`;
  const known = pictures.get(key);
  if (known) return known;
  const made = document.createElement("canvas");
  made.width = SHARP * WIDTH * text.length;
  made.height = SHARP * TYPE;
  const ctx = made.getContext("2d");
  ctx?.setTransform(SHARP, 0, 0, SHARP, made.width / 2, made.height / 2);
  if (ctx) write(ctx, text, colours);
  pictures.set(key, made);
  return made;
}
