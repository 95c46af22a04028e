// Lights a field once: sun or moon from the upper left with soft shadows, dark corners, water, and flames.
import { mulberry } from "../../src/core/chance";
import { type Colour, clamp, eachPixel, everywhere, type Field, type Flame, grain, mix, noise, ramp } from "./field";

/** What the light of a map is like. */
export interface Light {
  sun?: Colour; // what falls from the upper left
  sky?: Colour; // what comes from everywhere, also into shadows
  reach?: number; // length of a shadow, as a part of the height that throws it
  water?: number; // height of its surface; without it the map is dry
  shore?: Colour; // colour of shallow water in the light
  deep?: Colour; // and of deep water
  clear?: number; // squares that one sees down into it
  wind?: number; // how rough it is, 0 to 1
  flow?: number; // where its waves point, radians clockwise from the right
  current?: (x: number, y: number) => number; // white water, 0 to 1
  rough?: number; // how pitted surfaces are: 1 is stone
}

/** A copy in which each value is the mean of the square around it, `r` to each side. */
function blur(from: Float32Array, width: number, height: number, r: number): Float32Array {
  const rows = new Float32Array(from.length);
  const out = new Float32Array(from.length);
  const part = 1 / (2 * r + 1);
  for (let y = 0; y < height; y++) {
    const o = y * width;
    let sum = 0;
    for (let x = -r; x <= r; x++) sum += from[o + clamp(x, 0, width - 1)]!;
    for (let x = 0; x < width; x++) {
      rows[o + x] = sum * part;
      sum += from[o + Math.min(width - 1, x + r + 1)]! - from[o + Math.max(0, x - r)]!;
    }
  }
  const sums = new Float64Array(width);
  for (let y = -r; y <= r; y++) {
    const o = clamp(y, 0, height - 1) * width;
    for (let x = 0; x < width; x++) sums[x]! += rows[o + x]!;
  }
  for (let y = 0; y < height; y++) {
    const [o, next, last] = [y * width, Math.min(height - 1, y + r + 1) * width, Math.max(0, y - r) * width];
    for (let x = 0; x < width; x++) {
      out[o + x] = sums[x]! * part;
      sums[x]! += rows[next + x]! - rows[last + x]!;
    }
  }
  return out;
}

/**
 * How much of the sun each pixel misses. The height of the shadow's edge is carried along from the upper left, and falls.
 * The further it has come from what throws it, the softer it is.
 */
function shadows({ width, height, px }: Field, top: Float32Array, reach: number): Float32Array {
  const slope = 0.72;
  const fall = Math.hypot(1, slope) / (px * reach);
  const edge = new Float32Array(top.length);
  const dark = new Float32Array(top.length);
  const way = new Float32Array(top.length); // squares from what throws the shadow
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const i = y * width + x;
      const from = x && y ? mix(edge[i - 1]!, edge[i - 1 - width]!, slope) - fall : top[i]!;
      edge[i] = Math.max(from, top[i]!);
      if (from > top[i]!) way[i] = mix(way[i - 1]!, way[i - 1 - width]!, slope) + 1.2 / px;
      dark[i] = clamp((edge[i]! - top[i]!) / 0.14);
    }
  }
  const soft = (from: Float32Array, r: number) =>
    blur(blur(from, width, height, Math.round(px * r)), width, height, Math.round(px * r * 1.3));
  const [near, far, away] = [soft(dark, 0.022), soft(dark, 0.1), soft(way, 0.1)];
  return near.map((v, i) => mix(v, far[i]!, ramp(0.15, 0.75, away[i]!)));
}

/** Points of a flame, in squares from its middle: a thing hides one after the other, so its shadow has a soft edge. */
const TONGUES = [0, 1, 2, 3, 4].map((k) => [0.17 * Math.cos(k * 1.257), 0.17 * Math.sin(k * 1.257)] as const);

/** Adds a flame's light to every pixel that it reaches; what stands higher than the way there throws a shadow. */
function shine(F: Field, top: Float32Array, onto: Float32Array, flame: Flame): void {
  const reach = flame.reach * F.px;
  const [cx, cy] = [(flame.x - F.left) * F.px, (flame.y - F.top) * F.px];
  const free = flame.free ?? 0;
  for (let y = Math.max(0, Math.floor(cy - reach)); y < Math.min(F.height, cy + reach); y++) {
    for (let x = Math.max(0, Math.floor(cx - reach)); x < Math.min(F.width, cx + reach); x++) {
      const away = Math.hypot(x - cx, y - cy) / reach;
      if (away >= 1) continue;
      const i = y * F.width + x;
      const steps = Math.ceil(away * flame.reach * 9);
      const last = steps * (1 - free / Math.max(free, away * flame.reach));
      let lit = 0;
      for (const [dx, dy] of TONGUES) {
        let hidden = 0;
        for (let s = 1; s < last && hidden < 1; s++) {
          const t = s / steps;
          const onX = Math.round(mix(x, cx + dx * F.px, t));
          const onY = Math.round(mix(y, cy + dy * F.px, t));
          const on = onX < 0 || onX >= F.width ? 0 : (top[onY * F.width + onX] ?? 0);
          hidden = Math.max(hidden, (on - mix(top[i]!, flame.z, t) - 0.02) * 3);
        }
        lit += 1 - 0.9 * clamp(hidden);
      }
      onto[i]! += ((1 - away) ** 2 * lit) / TONGUES.length;
    }
  }
}

/** The air around each flame shines: what tells a candle from a coin across the room. */
function halos(F: Field, out: Uint8ClampedArray): void {
  for (const { x, y, halo = 0, colour } of F.flames) {
    const most = Math.max(...colour);
    eachPixel(F, [x - halo * 2, y - halo * 2, x + halo * 2, y + halo * 2], (px, py, i) => {
      const away = Math.hypot(px - x, py - y) / halo;
      const t = 0.5 * Math.exp(-away * away * 2.2) * ramp(2, 1.2, away);
      for (let c = 0; c < 3; c++) out[i * 4 + c]! += (255 - out[i * 4 + c]!) * t * (colour[c]! / most) ** 1.3;
    });
  }
}

/** The finished picture, four bytes a pixel. */
export function light(F: Field, how: Light): Uint8ClampedArray<ArrayBuffer> {
  const { px, width, height, z, colours } = F;
  const {
    sun = [1.02, 0.93, 0.78],
    sky = [0.42, 0.49, 0.58],
    water = Number.NEGATIVE_INFINITY,
    clear = 0.55,
    wind = 0.5,
  } = how;
  const { shore = [0.13, 0.21, 0.19], deep = [0.03, 0.075, 0.085] } = how;
  const top = z.map((v) => Math.max(v, water));
  const dark = shadows(F, top, how.reach ?? 0.85);
  const near = blur(top, width, height, Math.round(px * 0.09));
  const half = Math.round(px * 0.35);
  const wide = blur(blur(top, width, height, half), width, height, half);
  const fires = F.flames
    .filter(({ reach }) => reach > 0)
    .map((flame) => {
      const onto = new Float32Array(top.length);
      shine(F, top, onto, flame);
      return { onto, colour: flame.colour };
    });
  const [along, across] = [Math.cos(how.flow ?? 0.2), Math.sin(how.flow ?? 0.2)];
  const wave = (x: number, y: number) => {
    const [u, v] = [x * along + y * across, y * along - x * across];
    return grain(u * 1.5 + 0.5 * noise(x, y), v * 3.1, 3);
  };
  const speck = mulberry(99);
  const out = new Uint8ClampedArray(top.length * 4);

  for (let py = 0; py < height; py++) {
    for (let qx = 0; qx < width; qx++) {
      const i = py * width + qx;
      const [x, y] = [qx / px + F.left, py / px + F.top];
      let dx = ((z[qx < width - 1 ? i + 1 : i]! - z[qx ? i - 1 : i]!) * px) / 2;
      let dy = ((z[py < height - 1 ? i + width : i]! - z[py ? i - width : i]!) * px) / 2;
      const steep = Math.hypot(dx, dy);
      if (steep > 2.2) [dx, dy] = [(dx * 2.2) / steep, (dy * 2.2) / steep];
      const facing = clamp((0.5 * dx + 0.36 * dy + 0.79) / Math.sqrt(1 + dx * dx + dy * dy) / 0.79, 0, 1.5);
      const open = clamp(1 - 1.53 * Math.max(0, near[i]! - top[i]!) - 0.42 * Math.max(0, wide[i]! - top[i]!), 0.25, 1);
      const lit = 1 - 0.86 * dark[i]!;
      const depth = water - z[i]!;
      // Stone drinks: it is dark under water and for a hand's breadth above.
      const damp = depth > -0.12 ? 1 - 0.4 * ramp(-0.08 - 0.03 * noise(x * 5, y * 5), 0, depth) : 1;
      const speckle = (speck() - 0.5) * 0.016;
      const isWet = depth > 0;
      let [ripple, glint, net, foam, murk] = [0, 0, 0, 0, 0];
      if (isWet) {
        const w = wave(x, y);
        ripple = (w - wave(x + 0.05, y + 0.035)) * 9 * wind;
        glint = ramp(0.5, 1.3, ripple) * 0.07 * lit + Math.exp(-(((depth - 0.016) / 0.014) ** 2)) * 0.05;
        net = Math.max(0, 1 - 7 * Math.abs(grain(x * 2.3 + 0.5 * noise(x * 3, y * 3), y * 2.3, 2))) * lit;
        net *= Math.exp(-depth * 4) * 0.35;
        foam = how.current ? how.current(x, y) * (0.35 + 0.65 * lit) : 0;
        murk = 1 - Math.exp(-depth / clear);
      }
      for (let c = 0; c < 3; c++) {
        let e = colours[c]![i]! * damp * (sun[c]! * lit * facing + sky[c]! * open) * (0.45 + 0.55 * open);
        if (isWet) {
          // Red goes first, then the rest; the water's own colour takes its place.
          e *= (1 + net) * Math.exp((-depth / clear) * [1.5, 0.85, 0.9][c]!);
          const body = mix(shore[c]!, deep[c]!, ramp(0.3 * clear, 1.9 * clear, depth)) * (0.62 + 0.5 * lit);
          e += murk * body * (1 + 0.16 * clamp(ripple, -1, 1)) + glint * [0.8, 0.95, 1][c]!;
          e = mix(e, [0.5, 0.56, 0.56][c]!, foam);
        }
        for (const { onto, colour } of fires)
          e += onto[i]! * colour[c]! * (colours[c]![i]! * damp + 0.012) * (0.6 + 0.4 * facing);
        out[i * 4 + c] = 255 * clamp(e + speckle) ** 0.84;
      }
      out[i * 4 + 3] = 255;
    }
  }
  halos(F, out);
  return out;
}

/** Pits and specks of one to five pixels over everything, without which stone looks poured. Wood takes a smaller `rough`. */
export function finish(F: Field, rough = 1): void {
  eachPixel(F, everywhere(F), (x, y, i) => {
    const pit = grain(x * 27, y * 27, 3);
    const t = 1 + 0.34 * pit + 0.12 * noise(x * 71, y * 71);
    F.z[i]! += 0.011 * rough * pit;
    for (const colour of F.colours) colour[i]! *= t;
  });
}
