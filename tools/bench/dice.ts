// How smoothly fourteen dice fly: the first throw of a freshly opened Player and the one after it, on this machine and on a
// phone four times slower. Whatever else the machine does only costs frames, so the best of a few rounds counts.
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type BrowserContextOptions, chromium, type Page } from "@playwright/test";
import { build } from "vite";
import { startServer } from "../../server/server";
import { findChromium } from "../install.mjs";

const ROUNDS = 4;
const DEVICES: readonly { name: string; slower: number; budget: number; screen: BrowserContextOptions }[] = [
  { name: "this machine", slower: 1, budget: 60, screen: { viewport: { width: 1280, height: 800 } } },
  {
    name: "a slow phone",
    slower: 4,
    budget: 30,
    screen: { viewport: { width: 390, height: 844 }, deviceScaleFactor: 3, hasTouch: true, isMobile: true },
  },
];

/** Counts the frames of every throw, from the press to the end. Runs in the page, before anything else. */
function watchThrows(): void {
  localStorage.setItem("jwp_prefs", '{"diceAnim":true}');
  const rates: number[] = [];
  Object.assign(globalThis, { rates });
  document.addEventListener("submit", async () => {
    const start = performance.now();
    let frames = 0;
    do {
      await new Promise(requestAnimationFrame);
      frames += 1;
    } while (document.body.classList.contains("tray-on"));
    rates.push((1000 * frames) / (performance.now() - start));
  });
}

/** Two throws from the dice drawer: their frames a second. */
async function throwTwice(page: Page): Promise<number[]> {
  await page.locator("#diceFab").dispatchEvent("click");
  const typed = page.getByRole("textbox", { name: /^dice to roll/, includeHidden: true });
  await typed.fill("14d20", { force: true });
  for (const thrown of [1, 2]) {
    await page.waitForTimeout(1000); // a player looks at the page first
    await typed.press("Enter");
    await page.waitForFunction((n) => (globalThis as unknown as { rates: number[] }).rates.length === n, thrown);
  }
  return page.evaluate(() => (globalThis as unknown as { rates: number[] }).rates);
}

const folder = mkdtempSync(join(tmpdir(), "kestrelon-bench-"));
const pages = join(folder, "site");
await build({ logLevel: "error", build: { outDir: pages, emptyOutDir: true } });
const table = await startServer({ port: 0, dataDir: join(folder, "table"), pages });
const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
try {
  for (const { name, slower, budget, screen } of DEVICES) {
    const best = [0, 0];
    for (let round = 0; round < ROUNDS; round++) {
      const context = await browser.newContext(screen);
      await context.addInitScript(watchThrows);
      const page = await context.newPage();
      const devtools = await context.newCDPSession(page);
      await devtools.send("Emulation.setCPUThrottlingRate", { rate: slower });
      await page.goto(table.url);
      for (const [i, rate] of (await throwTwice(page)).entries()) best[i] = Math.max(best[i]!, rate);
      await context.close();
    }
    const [first, next] = best.map(Math.round);
    console.log(`14 dice on ${name}: ${first} frames a second, ${next} in the next throw (budget ${budget})`);
  }
} finally {
  await browser.close();
  await table.close();
  rmSync(folder, { recursive: true, force: true });
}
