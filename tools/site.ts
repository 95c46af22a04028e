// What the benches that need a browser share: the built pages on a server of their own, and a phone with a hero on it.
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "@playwright/test";
import { build } from "vite";
import { startServer, type TableServer } from "../server/server";
import type { CharacterRecord } from "../src/character/types";
import { findChromium } from "./install.mjs";

export const PHONE = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true };

export interface Site {
  browser: Browser;
  url: string; // of the served pages
  pages: string; // the folder with the built files
  table: TableServer; // which serves them
}

/** Builds and serves the pages for as long as the work takes. `args` are the browser's own. */
export async function onSite(work: (site: Site) => Promise<void>, args: string[] = []): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), "kestrelon-bench-"));
  const pages = join(folder, "site");
  await build({ logLevel: "error", build: { outDir: pages, emptyOutDir: true } });
  const table = await startServer({ port: 0, dataDir: join(folder, "table"), pages });
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined, args });
  try {
    await work({ browser, url: table.url, pages, table });
  } finally {
    await browser.close();
    await table.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Makes the page's processor so many times slower, and answers the page's developer tools. */
export async function slowDown(page: Page, rate: number) {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Emulation.setCPUThrottlingRate", { rate });
  return devtools;
}

/** Puts a character on the device as the one that opens. The page is any page of the site but the Player. */
export async function keepHero(page: Page, hero: CharacterRecord): Promise<void> {
  await page.evaluate((record) => {
    localStorage.setItem("jwp_mode", "local");
    localStorage.setItem("jwp_last_char", record.id);
    return new Promise<void>((done, failed) => {
      const opening = indexedDB.open("kestrelon-player", 2);
      opening.onupgradeneeded = () => {
        for (const shelf of ["characters", "packs"]) opening.result.createObjectStore(shelf, { keyPath: "id" });
      };
      opening.onerror = () => failed(opening.error);
      opening.onsuccess = () => {
        const writing = opening.result.transaction("characters", "readwrite");
        writing.objectStore("characters").put({ id: record.id, mtime: 0, data: record });
        writing.oncomplete = () => {
          opening.result.close();
          done();
        };
      };
    });
  }, hero);
}
