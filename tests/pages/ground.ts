// A clearing at dusk and a few faces, painted by rule: something to lay the layers of a board on.
import type { Geo } from "../../src/core/board/types";
import { mulberry, TAU } from "../../src/core/geo";

const SIDE = 1200; // pixels of the painting, which covers 30 squares

let painting: HTMLCanvasElement | undefined;

function paintOnce(): HTMLCanvasElement {
  const surface = document.createElement("canvas");
  surface.width = surface.height = SIDE;
  const c = surface.getContext("2d")!;
  const random = mulberry(5);
  c.fillStyle = "#3f4a38";
  c.fillRect(0, 0, SIDE, SIDE);
  const blob = (colour: string, most: number, count: number) => {
    c.fillStyle = colour;
    for (let n = 0; n < count; n++) {
      c.beginPath();
      c.ellipse(
        random() * SIDE,
        random() * SIDE,
        most * (0.3 + random()),
        most * (0.3 + random()),
        random() * 3,
        0,
        TAU,
      );
      c.fill();
    }
  };
  blob("#47533d99", 70, 60);
  blob("#36402f99", 70, 60);
  blob("#4b564099", 40, 90);
  c.fillStyle = "#6a675c";
  c.fillRect(400, 200, 500, 320);
  for (let n = 0; n < 400; n++) {
    c.fillStyle = random() < 0.5 ? "#5f5d5433" : "#78756833";
    c.fillRect(400 + 40 * Math.floor(random() * 12), 200 + 40 * Math.floor(random() * 8), 40, 40);
  }
  blob("#20301fcc", 60, 14);
  blob("#8b877866", 7, 120);
  return surface;
}

/** Fills a surface of w by h with the clearing, to the board's scale. */
export function paintGround(ctx: CanvasRenderingContext2D, w: number, h: number, geo: Geo): void {
  painting ??= paintOnce();
  const side = 30 * geo.cell;
  for (let x = geo.ox; x < w; x += side)
    for (let y = geo.oy; y < h; y += side) ctx.drawImage(painting, x, y, side, side);
}

const FACES = ["#a05a3a", "#c8452f", "#d8b35a", "#3a2c25"]; // hair

/** A small picture of somebody, as a data address. */
export function portrait(face: number): string {
  const surface = document.createElement("canvas");
  surface.width = surface.height = 72;
  const c = surface.getContext("2d")!;
  const round = (colour: string, x: number, y: number, rx: number, ry: number) => {
    c.fillStyle = colour;
    c.beginPath();
    c.ellipse(x, y, rx, ry, 0, 0, TAU);
    c.fill();
  };
  c.fillStyle = "#26302f";
  c.fillRect(0, 0, 72, 72);
  round("#4c6a5a", 36, 76, 30, 24);
  round(FACES[face % FACES.length]!, 36, 29, 19, 21);
  round("#d8a684", 36, 34, 13, 16);
  return surface.toDataURL("image/jpeg", 0.8);
}
