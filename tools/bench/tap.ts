// How long one tap on each of the sheet's tabs keeps a phone busy that is four times slower than this machine: the script,
// the layout and the paint, for the ready-made Barbarian.
import type { CDPSession } from "@playwright/test";
import { PREGENS } from "../../src/character/pregens";
import { keepHero, onSite, PHONE, slowDown } from "../site";

const TAPS = 30;
const BUDGET_MS = 16;
const BUTTONS: readonly (readonly [tab: string, button: string])[] = [
  ["Sheet", "#pane-character .stack button"],
  ["Traits", '#pane-abilities [aria-label^="Rage use"]'],
  ["Skills", "#pane-skills .modes button:not([aria-pressed=true])"],
];

/** Milliseconds that the page's main thread has worked so far, without the time for answering us. */
async function worked(devtools: CDPSession): Promise<number> {
  const { metrics } = await devtools.send("Performance.getMetrics");
  const seconds = (wanted: string) => metrics.find(({ name }) => name === wanted)!.value;
  return 1000 * (seconds("TaskDuration") - seconds("DevToolsCommandDuration"));
}

await onSite(async ({ browser, url }) => {
  const page = await browser.newPage(PHONE);
  await page.goto(`${url}/connect.html`);
  await keepHero(page, PREGENS[0]!.sheet);
  await page.goto(url);
  const devtools = await slowDown(page, 4);
  await devtools.send("Performance.enable");
  for (const [tab, button] of BUTTONS) {
    await page.getByRole("tab", { name: tab }).tap();
    await page.locator(button).first().waitFor();
    const times: number[] = [];
    for (let tap = 0; tap < TAPS; tap++) {
      await page.waitForTimeout(1200); // the last tap is saved
      const before = await worked(devtools);
      await page.evaluate(
        (found) => void setTimeout(() => document.querySelector<HTMLElement>(found)?.click()),
        button,
      );
      await page.waitForTimeout(300);
      times.push((await worked(devtools)) - before);
    }
    const middle = times.sort((a, b) => a - b)[TAPS / 2]!;
    console.log(`a tap on the ${tab} tab of a slow phone: ${middle.toFixed(1)} ms of work (budget ${BUDGET_MS} ms)`);
  }
});
