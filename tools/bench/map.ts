// What it costs a tablet to move a battle map of 4200 × 2800 pixels under its grid.
import type { Page } from "@playwright/test";
import { RASTER_LATER, tellPanning } from "../panning";
import { onSite, type Site } from "../site";

const TABLET = { viewport: { width: 1180, height: 820 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true };
const SIZE = { w: 4200, h: 2800 };

/** Draws a picture of that size, as a data address. Runs in the page. */
function draw({ w, h }: typeof SIZE): string {
  const canvas = Object.assign(document.createElement("canvas"), { width: w, height: h });
  const ctx = canvas.getContext("2d")!;
  for (let i = 0; i < 600; i++) {
    ctx.fillStyle = `hsl(${(37 * i) % 360} 40% 60%)`;
    ctx.fillRect((i % 30) * 140, Math.floor(i / 30) * 140, 138, 138);
  }
  return canvas.toDataURL("image/jpeg");
}

/** Pulls the map about and back to where it was, or zooms into it and out again, a step a frame. Runs in the page. */
async function move([how, frames]: readonly [how: "pan" | "zoom", frames: number]): Promise<void> {
  const surface = document.querySelector<HTMLElement>("#mpSurface")!;
  for (let step = 0; step <= frames; step++) {
    const [x, y] = [90 * Math.sin((Math.PI * step) / 6), 2 * Math.min(step, frames - step)];
    const at = { clientX: 500 + x, clientY: 400 + y, bubbles: true, cancelable: true };
    const type = step === 0 ? "pointerdown" : step === frames ? "pointerup" : "pointermove";
    if (how === "pan") surface.dispatchEvent(new PointerEvent(type, { ...at, pointerId: 1 }));
    else surface.dispatchEvent(new WheelEvent("wheel", { ...at, deltaY: step < frames / 2 ? -60 : 60 }));
    await new Promise(requestAnimationFrame);
  }
}

/** Brings the picture in and lays it on the table. */
async function show(page: Page): Promise<void> {
  const buffer = Buffer.from((await page.evaluate(draw, SIZE)).split(",")[1]!, "base64");
  const choosing = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: "Import a picture" }).click();
  await (await choosing).setFiles({ name: "big.jpg", mimeType: "image/jpeg", buffer });
  await page.getByRole("button", { name: "Count squares" }).click();
  await page.getByRole("spinbutton", { name: "Squares across" }).fill("30");
  await page.getByRole("button", { name: "Save" }).click();
  await page.locator("#mpSurface").waitFor();
}

async function measure({ browser, url }: Site): Promise<void> {
  const page = await browser.newPage(TABLET);
  await page.goto(`${url}/map.html`);
  await show(page);
  await tellPanning(page, "battle map, 12 megapixels", move);
}

await onSite(measure, [RASTER_LATER]);
