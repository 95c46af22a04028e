// How smoothly fourteen dice fly: the first throw of a freshly opened Player and the one after it, on this machine and on a
// phone four times slower. Whatever else the machine does only costs frames, so the best of a few rounds counts.
import type { BrowserContextOptions, Page } from "@playwright/test";
import { onSite, PHONE, slowDown } from "../site";

const ROUNDS = 4;
const DEVICES: readonly { name: string; slower: number; budget: number; screen: BrowserContextOptions }[] = [
  { name: "this machine", slower: 1, budget: 60, screen: { viewport: { width: 1280, height: 800 } } },
  {
    name: "a slow phone",
    slower: 4,
    budget: 30,
    screen: { ...PHONE, deviceScaleFactor: 3 },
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

await onSite(async ({ browser, url }) => {
  for (const { name, slower, budget, screen } of DEVICES) {
    const best = [0, 0];
    for (let round = 0; round < ROUNDS; round++) {
      const context = await browser.newContext(screen);
      await context.addInitScript(watchThrows);
      const page = await context.newPage();
      await slowDown(page, slower);
      await page.goto(url);
      for (const [i, rate] of (await throwTwice(page)).entries()) best[i] = Math.max(best[i]!, rate);
      await context.close();
    }
    const [first, next] = best.map(Math.round);
    console.log(`14 dice on ${name}: ${first} frames a second, ${next} in the next throw (budget ${budget})`);
  }
});
