// Draws the sample maps of assets/maps/, their thumbnails and their index.
//   npx tsx tools/maps.ts                            all of them: minutes, since every pixel is worked out
//   npx tsx tools/maps.ts cave tavern                only these, beside the others
//   npx tsx tools/maps.ts --px 60 --out FOLDER       small and quick, to look at
//   npx tsx tools/maps.ts cave --part 4,4,12,10      squares of one map in full size, to FOLDER or the temporary one
import { mkdirSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { type Browser, chromium } from "@playwright/test";
import type { SampleEntry, SampleIndex } from "../src/core/samplemaps";
import { findChromium } from "./install.mjs";
import type { Box } from "./maps/field";
import { drawPlan, type Picture, type Plan } from "./maps/plan";
import { plans } from "./maps/plans";

/** Width of a thumbnail: what a card of the library shows on a sharp screen. */
const THUMB = 480;
const QUALITY = 0.72;

/** The picture as WebP, as wide as it is or smaller. Only a browser writes that without a library. */
async function webp(browser: Browser, picture: Picture, width: number): Promise<Buffer> {
  const page = await browser.newPage();
  await page.route("http://maps/**", (route) =>
    route.request().url().endsWith("/pixels")
      ? route.fulfill({ body: Buffer.from(picture.pixels.buffer) })
      : route.fulfill({ contentType: "text/html", body: "" }),
  );
  await page.goto("http://maps/");
  const base64 = await page.evaluate(
    async ({ from, width, quality }) => {
      const pixels = new Uint8ClampedArray(await (await fetch("/pixels")).arrayBuffer());
      const bitmap = await createImageBitmap(new ImageData(pixels, from.width, from.height));
      const canvas = new OffscreenCanvas(width, Math.round((width * from.height) / from.width));
      const context = canvas.getContext("2d")!;
      context.imageSmoothingQuality = "high";
      context.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
      const bytes = new Uint8Array(await (await canvas.convertToBlob({ type: "image/webp", quality })).arrayBuffer());
      let text = "";
      for (const byte of bytes) text += String.fromCharCode(byte);
      return btoa(text);
    },
    { from: { width: picture.width, height: picture.height }, width, quality: QUALITY },
  );
  await page.close();
  return Buffer.from(base64, "base64");
}

const entry = ({ id, name, cols, rows, notes }: Plan, px: number): SampleEntry => ({
  ...{ id, name, file: `${id}.webp`, thumb: `${id}.thumb.webp`, w: cols * px, h: rows * px },
  ...{ cols, rows, cellPx: px, offsetX: 0, offsetY: 0, notes },
});

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { px: { type: "string" }, out: { type: "string" }, part: { type: "string" } },
});
const px = Number(values.px ?? 140);
const part = values.part?.split(",").map(Number) as unknown as Box | undefined;
const out = values.out ?? (part ? tmpdir() : join(import.meta.dirname, "../assets/maps"));
const unknown = positionals.filter((id) => !plans.some((plan) => plan.id === id));
if (unknown.length) {
  console.error(`No such map: ${unknown.join(", ")}. There are ${plans.map(({ id }) => id).join(", ")}.`);
  process.exit(1);
}
mkdirSync(out, { recursive: true });

for (const plan of plans) {
  if (positionals.length && !positionals.includes(plan.id)) continue;
  const picture = drawPlan(plan, px, part);
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
  const whole = await webp(browser, picture, picture.width);
  writeFileSync(join(out, `${plan.id}${part ? ".part" : ""}.webp`), whole);
  if (!part) writeFileSync(join(out, `${plan.id}.thumb.webp`), await webp(browser, picture, THUMB));
  await browser.close();
  console.log(`${plan.name}: ${picture.width} x ${picture.height}, ${(whole.length / 1e6).toFixed(2)} MB`);
}
if (!part) {
  const index: SampleIndex = { maps: plans.map((plan) => entry(plan, px)) };
  writeFileSync(join(out, "index.json"), `${JSON.stringify(index, null, 2)}\n`);
}
