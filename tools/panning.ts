// What the benches of large maps share: the script that a frame costs while somebody moves one.
import type { Page } from "@playwright/test";

/** Phones rasterise beside the page. Here the browser does it on the page's thread, and with large pictures amid the script. */
export const RASTER_LATER = "--enable-features=Canvas2DAutoFlushParams:max_pinned_image_kb/2000000";

const FRAMES = 60;
const ROUNDS = 5;
const SLOWER = 4; // than this machine
const BUDGET_MS = 8; // of script a frame

/** Pulls a map about and back to where it was, or zooms into it and out again, a step a frame. Runs in the page. */
export type Move = (what: readonly [how: "pan" | "zoom", frames: number]) => Promise<void>;

/** Tells what moving the map on a page costs. */
export async function tellPanning(page: Page, map: string, move: Move): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  // The thread's own time: whatever else the machine does adds nothing to it.
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
  const worked = async () => {
    const { metrics } = await devtools.send("Performance.getMetrics");
    return 1000 * metrics.find(({ name }) => name === "ScriptDuration")!.value;
  };
  /** The first second, before the browser has compiled what it runs, and a later one. */
  const each = async (how: "pan" | "zoom") => {
    const rounds: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      const before = await worked();
      await page.evaluate(move, [how, FRAMES] as const);
      rounds.push((SLOWER * ((await worked()) - before)) / FRAMES);
    }
    return `${rounds.at(-1)?.toFixed(1)} ms (${rounds[0]?.toFixed(1)} ms in the first second)`;
  };
  const [panning, zooming] = [await each("pan"), await each("zoom")];
  console.log(`${map}, script a frame: ${panning} while panning, ${zooming} while zooming (budget ${BUDGET_MS} ms)`);
}
