// Draws the PNG icons of assets/icons/ from the marks in assets/marks/. Run it after changing a mark: npx tsx tools/icons.ts
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { chromium } from "@playwright/test";
import { findChromium } from "./install.mjs";

const ASSETS = join(import.meta.dirname, "../assets");
const SQUARE = "0 0 28 28";
/** Room around the mark, so that a launcher may cut the icon to a circle. */
const MASKABLE = "-5 -5 38 38";

const icons = [
  ["player", "icon-192.png", 192, SQUARE],
  ["player", "icon-512.png", 512, SQUARE],
  ["player", "icon-maskable-512.png", 512, MASKABLE],
  ["player", "apple-touch-icon.png", 180, SQUARE],
  ...["dm", "solo", "map", "codex"].flatMap((app) => [
    [app, `apps/${app}/icon-192.png`, 192, SQUARE] as const,
    [app, `apps/${app}/apple-touch-icon.png`, 180, SQUARE] as const,
  ]),
] as const;

const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
const page = await browser.newPage();
for (const [mark, file, size, viewBox] of icons) {
  const svg = readFileSync(join(ASSETS, "marks", `${mark}.svg`), "utf8").replace(SQUARE, viewBox);
  await page.setViewportSize({ width: size, height: size });
  await page.setContent(
    `<style>body { margin: 0; background: #131617 } svg { display: block; width: 100vw }</style>${svg}`,
  );
  const to = join(ASSETS, "icons", file);
  mkdirSync(dirname(to), { recursive: true });
  writeFileSync(to, await page.screenshot());
}
await browser.close();
