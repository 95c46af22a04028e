// A few faces, painted by rule.
import { TAU } from "../../src/core/geo";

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
