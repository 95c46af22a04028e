// The six dice as solids, built from their corners and numbered as real dice are.
import { cross, dot, mean, minus, scaled, size, unit, type Vec3 } from "./turn";

/** Dice that have a solid of their own. */
export type SolidSides = 4 | 6 | 8 | 10 | 12 | 20;

export interface SolidFace {
  idx: readonly number[]; // its vertices, in order around it
  n: Vec3; // outward unit normal
  c: Vec3; // centre
  up: Vec3; // where the top of its number points, a unit vector
  inr: number; // from the centre to the nearest edge's middle: room for the number
  num: number; // 1 to the number of faces
}

/** A die as a solid, built once a page at its first use. */
export interface DieSolid {
  verts: readonly Vec3[];
  faces: readonly SolidFace[];
  edges: readonly Edge[];
  sides: SolidSides;
}

/** Where two faces meet; all by index. */
interface Edge {
  ends: readonly [number, number]; // vertices
  faces: readonly [number, number];
}

// ---------------------------------------------------------------- corners; their order decides the numbers

const GOLDEN = (1 + Math.sqrt(5)) / 2;
const signs = [-1, 1] as const;

const cube = (): Vec3[] => Array.from({ length: 8 }, (_, i) => [i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4 ? 1 : -1]);

/** Corners that come in threes, one for each pair of signs. */
const triples = (of: (a: number, b: number) => Vec3[]): Vec3[] => signs.flatMap((a) => signs.flatMap((b) => of(a, b)));

function tenSided(): Vec3[] {
  const belt = 0.105; // how far the ring's corners stand above and below its middle
  const turn = Math.cos(Math.PI / 5);
  const pole = (belt * (1 + turn)) / (1 - turn); // where every kite is flat
  const ring = Array.from({ length: 10 }, (_, i): Vec3 => {
    const angle = (i * Math.PI) / 5;
    return [Math.cos(angle), Math.sin(angle), i % 2 ? -belt : belt];
  });
  return [[0, 0, pole], [0, 0, -pole], ...ring];
}

const CORNERS: ReadonlyMap<number, () => Vec3[]> = new Map<SolidSides, () => Vec3[]>([
  [
    4,
    () => [
      [1, 1, 1],
      [1, -1, -1],
      [-1, 1, -1],
      [-1, -1, 1],
    ],
  ],
  [6, cube],
  [
    8,
    () => [
      [1, 0, 0],
      [-1, 0, 0],
      [0, 1, 0],
      [0, -1, 0],
      [0, 0, 1],
      [0, 0, -1],
    ],
  ],
  [10, tenSided],
  [
    12,
    () => [
      ...cube(),
      ...triples((a, b) => [
        [0, a / GOLDEN, b * GOLDEN],
        [a / GOLDEN, b * GOLDEN, 0],
        [a * GOLDEN, 0, b / GOLDEN],
      ]),
    ],
  ],
  [
    20,
    () =>
      triples((a, b) => [
        [0, a, b * GOLDEN],
        [a, b * GOLDEN, 0],
        [b * GOLDEN, 0, a],
      ]),
  ],
]);

// ---------------------------------------------------------------- faces

interface Plane {
  n: Vec3; // outward unit normal
  d: number; // from the centre of the solid
}

/** The plane of a solid's face through three of its corners; null when they do not lie on one face. */
function faceThrough(a: Vec3, b: Vec3, c: Vec3, verts: readonly Vec3[]): Plane | null {
  const across = cross(minus(b, a), minus(c, a));
  if (size(across) < 1e-9) return null; // the three stand in a line
  const n = unit(across);
  const d = dot(n, a);
  let outside = 0;
  for (const v of verts) {
    const off = dot(n, v) - d;
    if (Math.abs(off) < 1e-6) continue;
    if (outside && Math.sign(off) !== outside) return null; // the plane cuts the solid
    outside = Math.sign(off);
  }
  return outside > 0 ? { n: scaled(n, -1), d: -d } : { n, d };
}

/** The planes of a solid's faces, each once. */
function hull(verts: readonly Vec3[]): Plane[] {
  const planes: Plane[] = [];
  for (let i = 0; i < verts.length; i += 1) {
    for (let j = i + 1; j < verts.length; j += 1) {
      for (let k = j + 1; k < verts.length; k += 1) {
        const plane = faceThrough(verts[i]!, verts[j]!, verts[k]!, verts);
        if (plane && !planes.some(({ n }) => dot(n, plane.n) > 0.9999)) planes.push(plane);
      }
    }
  }
  return planes;
}

function faceOf({ n, d }: Plane, verts: readonly Vec3[]): Omit<SolidFace, "num"> {
  const own = verts.flatMap((v, i) => (Math.abs(dot(n, v) - d) < 1e-6 ? [i] : []));
  const c = mean(own.map((i) => verts[i]!));
  const from = (i: number) => minus(verts[i]!, c);
  const first = unit(from(own[0]!));
  const aside = cross(n, first);
  const angle = (i: number) => Math.atan2(dot(from(i), aside), dot(from(i), first));
  const idx = own.sort((a, b) => angle(a) - angle(b));

  const sides = idx.map((i, at) => mean([from(i), from(idx[(at + 1) % idx.length]!)]));
  const farthest = Math.max(...idx.map((i) => size(from(i))));
  const tips = idx.filter((i) => size(from(i)) > farthest - 1e-6);
  // A number stands on an edge with a corner above it, but on a square it stands square.
  const up = unit(tips.length === 4 ? sides[0]! : from(tips[0]!));
  return { idx, n, c, up, inr: Math.min(...sides.map(size)) };
}

/** Numbers so that opposite faces add up to one more than there are faces. */
function numbered(faces: readonly Omit<SolidFace, "num">[]): SolidFace[] {
  const numbers = new Map<number, number>();
  let next = 1;
  for (const [at, face] of faces.entries()) {
    if (numbers.has(at)) continue;
    numbers.set(at, next);
    const opposite = faces.findIndex((other, i) => !numbers.has(i) && dot(other.n, face.n) < -0.999);
    if (opposite >= 0) numbers.set(opposite, faces.length + 1 - next);
    next += 1;
  }
  return faces.map((face, at) => ({ ...face, num: numbers.get(at)! }));
}

function edgesOf(faces: readonly SolidFace[]): Edge[] {
  return faces.flatMap((face, i) =>
    faces.slice(i + 1).flatMap((other, at): Edge[] => {
      const [a, b] = face.idx.filter((corner) => other.idx.includes(corner));
      return a === undefined || b === undefined ? [] : [{ ends: [a, b], faces: [i, i + 1 + at] }];
    }),
  );
}

const SOLIDS = new Map<number, DieSolid>();

/** The solid of a die; null for one that has none. */
export function solid(sides: number): DieSolid | null {
  const known = SOLIDS.get(sides);
  if (known) return known;
  const corners = CORNERS.get(sides)?.();
  if (!corners) return null;
  const far = Math.max(...corners.map(size));
  const verts = corners.map((v) => scaled(v, 1 / far));
  const faces = numbered(hull(verts).map((plane) => faceOf(plane, verts)));
  const built = { verts, faces, edges: edgesOf(faces), sides: sides as SolidSides };
  SOLIDS.set(sides, built);
  return built;
}
