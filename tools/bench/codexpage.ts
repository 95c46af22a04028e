// How long the Codex takes from opening its page to the first answered search, with everything cached, on a phone four times
// slower than this machine. The browser slows only the page, so the corpus worker gets a brake of its own.
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import type {} from "../../src/apps/codex/main";
import { onSite, PHONE, slowDown } from "../site";

const ROUNDS = 7;
const BUDGET_MS = 1500;
const SLOWER = 4;

/** Goes ahead of the worker's script: whatever it does takes as much longer as it would on the phone. */
const BRAKE = `{
  const wait = (ms) => { const end = performance.now() + ms * ${SLOWER - 1}; while (performance.now() < end); };
  const post = self.postMessage.bind(self);
  self.postMessage = (message) => { if (message.op !== "ready") wait(message.ms ?? 0); post(message); };
  wait(performance.now());
}
`;

/** Types a spell as soon as there is a field, and notes when it is found, ms since the navigation began. Runs in the page. */
function searchAtOnce(): void {
  let hasTyped = false;
  const watch = new MutationObserver(() => {
    const field = document.querySelector<HTMLInputElement>(".cx-search input");
    if (field && !hasTyped) {
      hasTyped = true;
      field.value = "fireball";
      field.dispatchEvent(new Event("input"));
    }
    if (document.querySelector(".cx-results .cx-row b")?.textContent !== "Fireball") return;
    watch.disconnect();
    Object.assign(globalThis, { foundAt: performance.now() });
  });
  watch.observe(document, { childList: true, subtree: true, characterData: true });
}

/** One load: when the search was answered, and when everything was there. */
async function load(page: Page): Promise<{ found: number; whole: number }> {
  await page.reload();
  const found = await page.waitForFunction(() => (globalThis as { foundAt?: number }).foundAt);
  const whole = await page.waitForFunction(() => {
    const { boot, ready } = globalThis.__cx!.timings;
    return ready && boot + ready;
  });
  return { found: Number(await found.jsonValue()), whole: Number(await whole.jsonValue()) };
}

const middle = (times: readonly number[]) =>
  Math.round([...times].sort((a, b) => a - b)[Math.floor(times.length / 2)]!);

await onSite(async ({ browser, url, pages }) => {
  const [version = ""] = readdirSync(join(pages, "code"));
  const worker = join(pages, "code", version, "js/indexer.worker.js");
  writeFileSync(worker, BRAKE + readFileSync(worker, "utf8"));
  const page = await browser.newPage(PHONE);
  await page.addInitScript(searchAtOnce);
  await page.goto(`${url}/codex.html`);
  await slowDown(page, SLOWER);
  const loads: Awaited<ReturnType<typeof load>>[] = [];
  for (let round = 0; round < ROUNDS; round++) loads.push(await load(page));
  const found = middle(loads.map((one) => one.found));
  const whole = middle(loads.map((one) => one.whole));
  console.log(
    `Codex page, cached, on a slow phone: first search answered after ${found} ms (budget ${BUDGET_MS}), everything loaded after ${whole} ms`,
  );
});
