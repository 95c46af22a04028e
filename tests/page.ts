// How every flow opens a page: in a browser of its own kind, at a table of its own, with an eye on whatever goes wrong.
//
//   import { expect, test } from "./page";
//   test("a spell opens", async ({ open }) => {
//     const page = await open("/codex.html", { device: "phone" });
//     …
//   });
//
// `table` is the real server, with its keys: open(`/?key=${table.playerKey}`, { plain: true }) joins as a phone does.
// A console error or warning, an exception or a failed request fails the test, unless `expects` names it.
import { type BrowserContext, test as base, type Locator, type Page, expect as plainExpect } from "@playwright/test";
import { startTable, type Table } from "./table";

/** Patient enough for a machine that has much else to do. */
export const expect = plainExpect.configure({ timeout: 15_000 });

export interface OpenOptions {
  device?: "phone" | "desktop"; // a phone is 390 × 844, touched; else a desktop of 1280 × 800
  slow?: true; // four times slower, for flows that are about speed: the browser waits busily, which costs all others
  theme?: "dark" | "light"; // else dark
  plain?: boolean; // reach the page as phones reach a table: over plain http at an address that is no secure context
  copy?: true; // the page keeps its offline copy; elsewhere that would come between a flow and its requests
  context?: BrowserContext; // another window of a device that is already open, with its storage
  expects?: readonly RegExp[]; // trouble that belongs to the test
  before?: (page: Page) => Promise<unknown>; // prepares the page before it loads
}

/** Opens a page by its path from the site's root and waits for it to load. */
export type Open = (path: string, options?: OpenOptions) => Promise<Page>;

/** Host name that leads to this machine without being a secure context (see playwright.config.ts). */
const PLAIN_HOST = "table.test";

const DEVICES = {
  phone: { viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true },
  desktop: { viewport: { width: 1280, height: 800 } },
};

/** Runs in the page, before anything else there. */
function prepare(theme: "dark" | "light") {
  if (theme === "light") {
    if (!localStorage.getItem("jwp_prefs")) localStorage.setItem("jwp_prefs", JSON.stringify({ theme }));
    // Modules read the theme's colours as they load, which is after this moment.
    document.addEventListener("readystatechange", () => {
      if (document.readyState === "interactive") document.documentElement.dataset.theme = theme;
    });
  }
  const random = Math.random;
  const queue: number[] = [];
  Math.random = () => queue.shift() ?? random();
  Object.assign(globalThis, { nextRandom: queue });
  // Where a tap fell is known only here: the page may have been scrolled for it.
  const keep = ({ clientX: x, clientY: y }: MouseEvent) =>
    Object.assign(globalThis, { lastTap: { at: Date.now(), x, y } });
  addEventListener("click", keep, { capture: true, passive: true });
}

/** Runs in the page, like `prepare`. */
function keepNoCopy() {
  const { prototype } = globalThis.ServiceWorkerContainer ?? {}; // not there over plain http
  if (prototype) prototype.register = () => Promise.reject(new Error("not in this flow"));
}

/** Makes the next dice of a page fall as told, each given as its face and its sides. Call it right before the roll. */
export async function dice(page: Page, ...faces: readonly (readonly [face: number, sides: number])[]): Promise<void> {
  const values = faces.map(([face, sides]) => (face - 0.5) / sides);
  // A character that opens or is saved draws ids from the same source, and so does what a table needs.
  await page.waitForFunction(() => {
    const hitPoints = document.getElementById("hdrHP");
    const isOpen = !hitPoints || /\d/.test(hitPoints.textContent ?? "") || document.querySelector("#sheetHost.open");
    const badge = localStorage.getItem("jwp_mode") === "hosted" && document.getElementById("ccRecBadge");
    const isOnItsWay = badge && !badge.childElementCount;
    return isOpen && !isOnItsWay && !document.querySelector("#charName.dirty");
  });
  await page.evaluate((next) => {
    const { nextRandom } = globalThis as unknown as { nextRandom: number[] };
    nextRandom.splice(0, nextRandom.length, ...next);
  }, values);
}

/** Who taps a place again has looked first. Sooner than this, ms, it is a double tap, which does nothing to what is new. */
const LOOKED = 420;

let isPatient = false;

/** Has every flow tap as patiently as people do; `fingersOn` of touch.ts is as fast as it is told to be. */
function tapPatiently(page: Page): void {
  if (isPatient) return;
  isPatient = true;
  const all: Pick<Locator, "tap"> = Object.getPrototypeOf(page.locator("html"));
  const { tap } = all;
  all.tap = async function (this: Locator, options) {
    const wait = await this.evaluate(
      (element, LOOKED) => {
        if (element.closest(".call")) return LOOKED; // it may have come in another card's place
        const { lastTap: last } = globalThis as { lastTap?: { at: number; x: number; y: number } };
        const left = last ? LOOKED - (Date.now() - last.at) : 0;
        if (!last || left <= 0) return 0;
        element.scrollIntoView({ block: "nearest", behavior: "instant" });
        const { x, y, width, height } = element.getBoundingClientRect();
        return Math.hypot(x + width / 2 - last.x, y + height / 2 - last.y) < 60 ? left : 0;
      },
      LOOKED,
      options,
    );
    if (wait) await this.page().waitForTimeout(wait);
    await tap.call(this, options);
  };
}

export const test = base.extend<{ open: Open; table: Table }>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the fixtures that one needs from its pattern
  table: async ({}, use) => {
    const table = await startTable();
    await use(table);
    await table.close();
  },

  open: async ({ browser, table }, use) => {
    const trouble: string[] = [];
    const contexts = new Set<BrowserContext>();

    const watch = (page: Page, expected: readonly RegExp[]) => {
      const note = (what: string) => {
        if (!expected.some((pattern) => pattern.test(what))) trouble.push(`${page.url()}: ${what}`);
      };
      page.on("pageerror", (error) => note(`exception: ${error.stack || `${error.name} ${error.message}`}`));
      page.on("console", (message) => {
        // The browser's line for a failed request names no address: the request itself is noted below.
        if (message.text().startsWith("Failed to load resource")) return;
        if (message.type() === "error" || message.type() === "warning") note(`console: ${message.text()}`);
      });
      page.on("response", (response) => {
        if (response.status() >= 400) note(`${response.status()} for ${response.request().method()} ${response.url()}`);
      });
      page.on("requestfailed", (request) => {
        const why = request.failure()?.errorText ?? "failed";
        // The page ended the request itself, or was left while it was under way.
        if (why !== "net::ERR_ABORTED") note(`${why} for ${request.method()} ${request.url()}`);
      });
    };

    await use(async (path, options = {}) => {
      const { device = "desktop", theme = "dark", plain = false } = options;
      const origin = `http://${plain ? PLAIN_HOST : "localhost"}:${table.port}`;
      let context = options.context;
      if (!context) {
        context = await browser.newContext({ ...DEVICES[device], colorScheme: theme, baseURL: origin });
        await context.addInitScript(prepare, theme);
        if (!options.copy) await context.addInitScript(keepNoCopy);
        contexts.add(context);
      }
      const page = await context.newPage();
      watch(page, options.expects ?? []);
      tapPatiently(page);
      if (options.slow) {
        const devtools = await context.newCDPSession(page);
        await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });
      }
      await options.before?.(page);
      await page.goto(new URL(path, origin).href);
      return page;
    });

    for (const context of contexts) await context.close();
    expect(trouble, "trouble on the pages").toEqual([]);
  },
});
