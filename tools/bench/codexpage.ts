// How long the Codex takes from opening its page to the first answered search, with everything cached, on a phone four times
// slower than this machine. The browser slows only the page, so the corpus worker gets a brake of its own.
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium, type Page } from "@playwright/test";
import { build } from "vite";
import { startServer } from "../../server/server";
import type {} from "../../src/apps/codex/main";
import { findChromium } from "../install.mjs";

const ROUNDS = 7;
const BUDGET_MS = 1500;
const SLOWER = 4;
const PHONE = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true };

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

async function measure(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), "kestrelon-bench-"));
  const pages = join(folder, "site");
  await build({ logLevel: "error", build: { outDir: pages, emptyOutDir: true } });
  const worker = join(pages, "js/indexer.worker.js");
  writeFileSync(worker, BRAKE + readFileSync(worker, "utf8"));
  const server = await startServer({ port: 0, dataDir: join(folder, "table"), pages });
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
  try {
    const page = await browser.newPage(PHONE);
    await page.addInitScript(searchAtOnce);
    await page.goto(`${server.url}/codex.html`);
    const devtools = await page.context().newCDPSession(page);
    await devtools.send("Emulation.setCPUThrottlingRate", { rate: SLOWER });
    const loads: Awaited<ReturnType<typeof load>>[] = [];
    for (let round = 0; round < ROUNDS; round++) loads.push(await load(page));
    const found = middle(loads.map((one) => one.found));
    const whole = middle(loads.map((one) => one.whole));
    return `Codex page, cached, on a slow phone: first search answered after ${found} ms (budget ${BUDGET_MS}), everything loaded after ${whole} ms`;
  } finally {
    await browser.close();
    await server.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

console.log(await measure());
