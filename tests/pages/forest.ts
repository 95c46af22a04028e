// A battle map to draw boards on: a clearing with a path, a stream, a campfire and trees around, 32 by 18 squares.
import { mulberry } from "../../src/core/chance";
import { TAU } from "../../src/core/geo";

export const FOREST = { across: 32, down: 18 };

/** The map as a picture, so many pixels to a square. */
export async function forestPicture(cell = 60): Promise<Blob> {
  const canvas = document.createElement("canvas");
  canvas.width = FOREST.across * cell;
  canvas.height = FOREST.down * cell;
  const ctx = canvas.getContext("2d");
  if (!ctx) throw new Error("no canvas");
  ctx.scale(cell, cell);
  const random = mulberry(7);
  const between = (a: number, b: number) => a + random() * (b - a);

  const disc = (x: number, y: number, r: number, colour: string) => {
    ctx.fillStyle = colour;
    ctx.beginPath();
    for (let i = 0; i <= 12; i++) {
      const reach = r * between(0.82, 1.12);
      ctx.lineTo(x + Math.cos((i / 12) * TAU) * reach, y + Math.sin((i / 12) * TAU) * reach);
    }
    ctx.fill();
  };
  const line = (points: readonly (readonly [number, number])[], width: number, colour: string) => {
    ctx.strokeStyle = colour;
    ctx.lineWidth = width;
    ctx.lineCap = "round";
    ctx.lineJoin = "round";
    ctx.beginPath();
    points.forEach(([x, y], i) => {
      const [px, py] = points[i - 1] ?? [x, y];
      ctx.quadraticCurveTo(px, py, (px + x) / 2, (py + y) / 2);
    });
    ctx.stroke();
  };

  ctx.fillStyle = "#5b6b43";
  ctx.fillRect(0, 0, FOREST.across, FOREST.down);
  for (let i = 0; i < 500; i++) {
    disc(between(0, 32), between(0, 18), between(0.3, 1.3), `hsla(${between(70, 105)} 24% ${between(28, 42)}% / 0.35)`);
  }
  const stream = [
    [25, -2],
    [23.5, 3],
    [25.5, 7],
    [23, 11],
    [25, 15],
    [24, 21],
  ] as const;
  line(stream, 2.5, "#6d6a4e");
  line(stream, 2, "#3d6470");
  line(stream, 1.1, "#4f7f8b");
  const path = [
    [-2, 12],
    [5, 11],
    [11, 9],
    [18, 10],
    [24, 8],
    [34, 9],
  ] as const;
  line(path, 1.7, "#7d6f50");
  line(path, 1.2, "#93835f");
  disc(13, 8.5, 3.2, "#86794f99");
  for (let i = 0; i < 9; i++) disc(13 + Math.cos(i * 0.7) * 0.55, 8.5 + Math.sin(i * 0.7) * 0.55, 0.16, "#8b8b86");
  disc(13, 8.5, 0.4, "#2a211b");
  for (const [x, y] of [
    [10.5, 6.5],
    [15.8, 6.3],
  ] as const) {
    ctx.fillStyle = "#b9a57d";
    ctx.fillRect(x - 0.9, y - 0.7, 1.8, 1.4);
    ctx.fillStyle = "#94815c";
    ctx.fillRect(x - 0.9, y, 1.8, 0.7);
  }
  for (let i = 0; i < 3000; i++) {
    ctx.fillStyle = `hsla(${between(60, 110)} 30% ${between(20, 55)}% / 0.35)`;
    ctx.fillRect(between(0, 32), between(0, 18), 0.04, 0.18);
  }
  const trees = Array.from({ length: 120 }, () => [between(-1, 33), between(-1, 19)] as const)
    .filter(
      ([x, y]) => Math.hypot((x - 14) / 12, (y - 9) / 6) > 1 && Math.abs(x - 24.3) > 1.7 && Math.abs(y - 10) > 1.6,
    )
    .sort((a, b) => a[1] - b[1]);
  for (const [x, y] of trees) {
    const r = between(0.8, 1.6);
    disc(x + 0.25, y + 0.35, r, "#0b140d66");
    for (let layer = 0; layer < 4; layer++) {
      const hue = between(95, 135);
      disc(x - layer * 0.08, y - layer * 0.1, r * (1 - layer * 0.22), `hsl(${hue} 32% ${18 + layer * 6}%)`);
    }
  }
  return new Promise((done) => canvas.toBlob((blob) => blob && done(blob), "image/png"));
}
