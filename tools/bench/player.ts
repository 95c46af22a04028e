// How long a player waits for the open character: the first load of the served page, with nothing cached, on a phone four
// times slower than this machine, until the header shows the hit points.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import type { Page } from "@playwright/test";
import { PREGENS } from "../../src/character/pregens";
import { keepHero, onSite, PHONE, type Site, slowDown } from "../site";

const ROUNDS = 7;
const BUDGET = { ms: 1000, kb: 120 };

/** Notes when the header first shows hit points, ms since the navigation began. Runs in the page, before anything else. */
function watchHeader(): void {
  const watch = new MutationObserver(() => {
    if (!/\d/.test(document.getElementById("hdrHP")?.textContent ?? "")) return;
    Object.assign(globalThis, { shownAt: performance.now() });
    watch.disconnect();
  });
  watch.observe(document, { childList: true, subtree: true, characterData: true });
}

/** One load with an empty cache: when the header showed, and the scripts that had arrived by then. */
async function load(page: Page): Promise<{ ms: number; scripts: string[] }> {
  await page.reload();
  const shown = await page.waitForFunction(() => (globalThis as { shownAt?: number }).shownAt);
  const ms = (await shown.jsonValue()) as number;
  const scripts = await page.evaluate(
    (until) =>
      (performance.getEntriesByType("resource") as PerformanceResourceTiming[])
        .filter(({ name, responseEnd }) => name.endsWith(".js") && responseEnd <= until)
        .map(({ name }) => new URL(name).pathname),
    ms,
  );
  return { ms, scripts };
}

async function measure({ browser, url, pages }: Site): Promise<void> {
  const page = await browser.newPage(PHONE);
  await page.goto(`${url}/connect.html`);
  await keepHero(page, PREGENS[0]!.sheet);
  await page.addInitScript(watchHeader);
  const devtools = await slowDown(page, 4);
  await devtools.send("Network.setCacheDisabled", { cacheDisabled: true });
  await page.goto(url);
  const loads: Awaited<ReturnType<typeof load>>[] = [];
  for (let n = 0; n < ROUNDS; n++) loads.push(await load(page));
  const { ms, scripts } = loads.sort((a, b) => a.ms - b.ms)[0]!; // whatever else the machine does only adds to it
  const kb = scripts.reduce((sum, path) => sum + gzipSync(readFileSync(join(pages, path))).length, 0) / 1024;
  console.log(
    `the open character on a slow phone: ${Math.round(ms)} ms (budget ${BUDGET.ms} ms), ${Math.round(kb)} KB of script before it (budget ${BUDGET.kb} KB)`,
  );
}

await onSite(measure);
