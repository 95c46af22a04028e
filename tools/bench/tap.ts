// How long one tap keeps a phone busy that is four times slower than this machine, for the ready-made Barbarian: the script, the
// style and the layout that it costs, from the finger's touch until the page is at rest, and beside it all work, with the paint.
import type { CDPSession, Page } from "@playwright/test";
import { PREGENS } from "../../src/character/pregens";
import { keepHero, onSite, PHONE, slowDown } from "../site";

const TAPS = 9;
const BUDGET_MS = 16;

interface Tapped {
  what: string;
  tab: string; // where it is
  find: (page: Page) => ReturnType<Page["locator"]>;
  after?: (page: Page) => Promise<unknown>; // brings the page back for the next tap
  rest?: number; // ms until what the last tap showed is gone
}

const tabOf = (page: Page, name: string) => page.getByRole("tab", { name, exact: true });

const TAPPED: readonly Tapped[] = [
  {
    what: "a saving throw",
    tab: "Sheet",
    find: (page) => page.getByRole("button", { name: /^Roll Dexterity save/ }),
    rest: 6500,
  },
  {
    what: "the hit points",
    tab: "Sheet",
    find: (page) => page.locator("#hdrHP"),
    after: (page) => page.getByRole("button", { name: "Close" }).first().tap(),
  },
  { what: "Rage", tab: "Traits", find: (page) => page.locator('#pane-abilities [aria-label^="Rage use"]').first() },
  {
    what: "another tab",
    tab: "Sheet",
    find: (page) => tabOf(page, "Skills"),
    after: (page) => tabOf(page, "Sheet").tap(),
  },
];

/** Milliseconds that the page's main thread has worked so far: for script, style and layout, and in all. */
async function worked(devtools: CDPSession): Promise<{ own: number; all: number }> {
  const { metrics } = await devtools.send("Performance.getMetrics");
  const ms = (wanted: string) => 1000 * metrics.find(({ name }) => name === wanted)!.value;
  return {
    own: ms("ScriptDuration") + ms("RecalcStyleDuration") + ms("LayoutDuration"),
    all: ms("TaskDuration") - ms("DevToolsCommandDuration"), // without the time for answering us
  };
}

const middle = (times: readonly number[]) => times.toSorted((a, b) => a - b)[times.length >> 1]!.toFixed(1);

await onSite(async ({ browser, url }) => {
  const page = await browser.newPage(PHONE);
  await page.goto(`${url}/connect.html`);
  await keepHero(page, PREGENS[0]!.sheet);
  await page.goto(url);
  const devtools = await slowDown(page, 4);
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" }); // whatever else this machine is at
  for (const { what, tab, find, after, rest = 2000 } of TAPPED) {
    await tabOf(page, tab).tap();
    await page.waitForTimeout(2000); // until it stands as it stays
    await find(page).scrollIntoViewIfNeeded();
    const { x, y, width, height } = (await find(page).boundingBox())!;
    const times: Awaited<ReturnType<typeof worked>>[] = [];
    for (let tap = 0; tap < TAPS; tap++) {
      await page.waitForTimeout(rest); // the last tap is saved, too
      const before = await worked(devtools);
      await page.touchscreen.tap(x + width / 2, y + height / 2);
      await page.waitForTimeout(300);
      const now = await worked(devtools);
      times.push({ own: now.own - before.own, all: now.all - before.all });
      await after?.(page);
    }
    const [own, all] = [middle(times.map((one) => one.own)), middle(times.map((one) => one.all))];
    console.log(
      `a tap on ${what}, on a slow phone: ${own} ms of script, style and layout (budget ${BUDGET_MS} ms), ${all} in all`,
    );
  }
});
