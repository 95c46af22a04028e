// How long a player waits for the open character: the first load of the served page, with nothing cached, on a phone four
// times slower than this machine, until the header shows the hit points.
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { gzipSync } from "node:zlib";
import { chromium, type Page } from "@playwright/test";
import { build } from "vite";
import { startServer } from "../../server/server";
import { PREGENS } from "../../src/player/character/pregens";
import type { CharacterRecord } from "../../src/player/character/types";
import { findChromium } from "../install.mjs";

const DATA = fileURLToPath(new URL("../../data/classes.json", import.meta.url));
const ROUNDS = 7;
const BUDGET = { ms: 1000, kb: 120 };
const PHONE = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true };

/** Puts a character on the device as the one that opens. Runs in the page. */
function keep(hero: CharacterRecord): Promise<void> {
  localStorage.setItem("jwp_mode", "local");
  localStorage.setItem("jwp_last_char", hero.id);
  return new Promise((done, failed) => {
    const opening = indexedDB.open("kestrelon-player", 2);
    opening.onupgradeneeded = () => {
      for (const shelf of ["characters", "packs"]) opening.result.createObjectStore(shelf, { keyPath: "id" });
    };
    opening.onerror = () => failed(opening.error);
    opening.onsuccess = () => {
      const writing = opening.result.transaction("characters", "readwrite");
      writing.objectStore("characters").put({ id: hero.id, mtime: 0, data: hero });
      writing.oncomplete = () => {
        opening.result.close();
        done();
      };
    };
  });
}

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

async function measure(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), "kestrelon-bench-"));
  const pages = join(folder, "site");
  await build({ logLevel: "error", build: { outDir: pages, emptyOutDir: true } });
  const table = await startServer({ port: 0, dataDir: join(folder, "table"), pages });
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
  try {
    const page = await browser.newPage(PHONE);
    await page.goto(`${table.url}/connect.html`);
    await page.evaluate(keep, PREGENS[0]!.sheet);
    await page.addInitScript(watchHeader);
    const devtools = await page.context().newCDPSession(page);
    await devtools.send("Network.setCacheDisabled", { cacheDisabled: true });
    await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });
    await page.goto(table.url);
    const loads: Awaited<ReturnType<typeof load>>[] = [];
    for (let n = 0; n < ROUNDS; n++) loads.push(await load(page));
    const { ms, scripts } = loads.sort((a, b) => a.ms - b.ms)[0]!; // whatever else the machine does only adds to it
    const kb = scripts.reduce((sum, path) => sum + gzipSync(readFileSync(join(pages, path))).length, 0) / 1024;
    return `the open character on a slow phone: ${Math.round(ms)} ms (budget ${BUDGET.ms} ms), ${Math.round(kb)} KB of script before it (budget ${BUDGET.kb} KB)`;
  } finally {
    await browser.close();
    await table.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

console.log(existsSync(DATA) ? await measure() : "player: not measured, the rules data is missing (`npm run data`)");
