// What a map's card shows of it.
import { h } from "../../../core/elements";
import * as blobs from "../blobs";
import { byId, GRID_INKS, SURFACES } from "../pigments";
import type { BlankMap, MapRecord } from "../types";

const [W, H, SQUARE] = [320, 200, 32]; // px of a plain ground

function plainGround({ surface }: BlankMap): HTMLCanvasElement {
  const canvas = h("canvas", { width: W, height: H, "aria-hidden": "true" });
  const ctx = canvas.getContext("2d");
  if (!ctx) return canvas;
  ctx.fillStyle = byId(SURFACES, surface).ground;
  ctx.fillRect(0, 0, W, H);
  ctx.beginPath();
  for (let x = 0.5; x < W; x += SQUARE) {
    ctx.moveTo(x, 0);
    ctx.lineTo(x, H);
  }
  for (let y = 0.5; y < H; y += SQUARE) {
    ctx.moveTo(0, y);
    ctx.lineTo(W, y);
  }
  ctx.strokeStyle = byId(GRID_INKS, surface === "slate" ? "white" : "black").value;
  ctx.globalAlpha = 0.45;
  ctx.stroke();
  return canvas;
}

/** Shows a stored file, whose address lives only until it is read. */
async function fillFrom(image: HTMLImageElement, key: string): Promise<void> {
  const file = await blobs.get(key);
  if (!file) return; // the card has a name too
  const address = URL.createObjectURL(file);
  const free = () => URL.revokeObjectURL(address);
  image.addEventListener("load", free, { once: true });
  image.addEventListener("error", free, { once: true });
  image.src = address;
}

/** A small picture of a map. */
export function thumbnail(rec: MapRecord): HTMLElement {
  if (rec.kind === "blank") return plainGround(rec);
  const image = h("img", { alt: "", loading: "lazy", decoding: "async" });
  image.addEventListener("error", () => image.removeAttribute("src")); // an empty box, not a broken picture
  if (rec.kind === "sample") image.src = rec.thumb;
  else void fillFrom(image, `thumb:${rec.id}`);
  return image;
}
