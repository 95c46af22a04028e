// What it costs a phone to paint each layer of the fullest board, all of it in view: 200 tokens, 100 areas, 100 lights and
// 6,000 marked squares.
import { build } from "vite";
import type { LayersKit } from "../../tests/pages/layers";
import { onSite, PHONE } from "../site";

const FRAMES = 30;
const SLOWER = 4; // than this machine
const BUDGET_MS = 8; // for the tokens, and for a frame of a moving map

type Probe = typeof globalThis & { kit: LayersKit };

await onSite(async ({ browser, url, pages }) => {
  await build({ logLevel: "error", mode: "flows", build: { outDir: pages, emptyOutDir: false } });
  const page = await browser.newPage(PHONE);
  await page.goto(`${url}/layers.html?still`);
  await page.waitForFunction(() => (globalThis as Partial<Probe>).kit);
  const devtools = await page.context().newCDPSession(page);
  // The thread's own time: whatever else the machine does adds nothing to it.
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
  const worked = async () => {
    const { metrics } = await devtools.send("Performance.getMetrics");
    return 1000 * metrics.find(({ name }) => name === "ScriptDuration")!.value;
  };
  const paint = async (name: string, zooms: boolean) => {
    const before = await worked();
    await page.evaluate(([name, frames, zooms]) => (globalThis as Probe).kit.paintLayer(name, frames, zooms), [
      name,
      FRAMES,
      zooms,
    ] as const);
    return ((await worked()) - before) / FRAMES;
  };
  for (const name of await page.evaluate(() => (globalThis as Probe).kit.layers)) {
    await paint(name, true); // once to warm up
    const [still, zooming] = [await paint(name, false), await paint(name, true)].map((ms) => (SLOWER * ms).toFixed(1));
    console.log(`board, ${name}: ${still} ms a repaint, ${zooming} ms while zooming (budget ${BUDGET_MS} ms)`);
  }
});
