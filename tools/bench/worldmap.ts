// What it costs a phone to move the largest world map: 10,000 × 5,000 pixels, 2,000 shapes of its fog and 500 named pins.
import { build } from "vite";
import type { MapPin, RevealShape } from "../../src/worldmap/document";
import { RASTER_LATER, tellPanning } from "../panning";
import { onSite, PHONE, type Site } from "../site";

const SIZE = { w: 10_000, h: 5000 };

const reveals = Array.from({ length: 2000 }, (_, i): RevealShape => {
  const [x, y] = [(i % 50) * 200, Math.floor(i / 50) * 125];
  const pts = Array.from({ length: 100 }, (_, n): [number, number] => [x + 2 * n, y + (n % 10) * 8]);
  return { id: `r${i}`, t: "brush", r: 60, pts, ...(i % 100 === 99 && { m: "hide" }) };
});
const pins = Array.from({ length: 500 }, (_, i): MapPin => {
  const [x, y] = [(i % 25) * 400 + 100, Math.floor(i / 25) * 250 + 100];
  return { id: `p${i}`, x, y, name: `Harrowgate ${i}`, note: "", pnote: "", color: "#e05548", revealed: true };
});

/** Draws a picture of that size and gives it to the table; answers its path. Runs in the page. */
async function upload({ w, h }: typeof SIZE): Promise<string> {
  const canvas = Object.assign(document.createElement("canvas"), { width: w, height: h });
  const ctx = canvas.getContext("2d")!;
  for (let i = 0; i < 2000; i++) {
    ctx.fillStyle = `hsl(${i % 360} 40% 60%)`;
    ctx.fillRect((i % 50) * 200, Math.floor(i / 50) * 125, 190, 115);
  }
  const body = await new Promise<Blob | null>((done) => canvas.toBlob(done, "image/jpeg"));
  const answer = await fetch("/api/upload?name=big.jpg&kind=map-image", { method: "POST", body });
  return (await answer.json()).asset.path;
}

/** Whether the stage shows more than its own dark. Runs in the page. */
function isShown(): boolean {
  const canvas = document.querySelector<HTMLCanvasElement>(".wm-stage canvas");
  const ctx = document.createElement("canvas").getContext("2d")!;
  if (canvas?.width) ctx.drawImage(canvas, 0, 0, 60, 60);
  return ctx.getImageData(0, 0, 60, 60).data.some((value, i) => i % 4 === 0 && value > 80);
}

/** Pulls the map about and back to where it was, or zooms into it and out again, a step a frame. Runs in the page. */
async function move([how, frames]: readonly [how: "pan" | "zoom", frames: number]): Promise<void> {
  const stage = document.querySelector<HTMLElement>(".wm-stage")!;
  for (let step = 0; step <= frames; step++) {
    const [x, y] = [90 * Math.sin((Math.PI * step) / 6), 2 * Math.min(step, frames - step)];
    const at = { clientX: 200 + x, clientY: 400 + y, bubbles: true };
    const type = step === 0 ? "pointerdown" : step === frames ? "pointerup" : "pointermove";
    if (how === "pan") stage.dispatchEvent(new PointerEvent(type, { ...at, pointerId: 1 }));
    else stage.dispatchEvent(new WheelEvent("wheel", { ...at, deltaY: step < frames / 2 ? -120 : 120 }));
    await new Promise(requestAnimationFrame);
  }
}

async function measure({ browser, url, pages, table: { dmKey } }: Site): Promise<void> {
  await build({ logLevel: "error", mode: "flows", build: { outDir: pages, emptyOutDir: false } });
  const page = await browser.newPage(PHONE);
  await page.goto(`${url}/connect.html?key=${dmKey}`);
  const image = await page.evaluate(upload, SIZE);
  await page.request.post(`${url}/api/worldmap`, { data: { v: 1, image, ...SIZE, reveals, pins, groups: [] } });
  await page.goto(`${url}/worldmap.html?role=player`);
  await page.waitForFunction(isShown);
  await tellPanning(page, "world map, 50 megapixels", move);
}

await onSite(measure, [RASTER_LATER]);
