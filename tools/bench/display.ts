// What the table display costs while nothing on its board moves, and during a fight in a forest at night.

import type { TableHandle } from "../../src/apps/display/main";
import { defaultState } from "../../src/core/board/empty";
import type { BoardState, Mini } from "../../src/core/board/types";
import { onSite } from "../site";

declare const __jw: TableHandle;

const SECONDS = 5;

const minis = Array.from({ length: 200 }, (_, i): Mini => {
  return {
    id: `m${i}`,
    name: `Wolf ${i}`,
    cells: 1,
    color: "#e53935",
    gx: (i % 20) + 0.5,
    gy: Math.floor(i / 20) + 0.5,
  };
});
const quiet: BoardState = { ...defaultState(), minis };
const busy: BoardState = {
  ...quiet,
  scene: "fight",
  ambiance: { dapple: true, motes: true, breath: true },
  lights: [{ id: "fire", kind: "torch", gx: 9, gy: 5 }],
  combat: { active: true, round: 1, turnIdx: 0, order: [{ miniId: "m0", name: "Wolf", init: 9 }] },
};

await onSite(async ({ browser, url }) => {
  for (const [name, board] of Object.entries({ quiet, busy })) {
    const context = await browser.newContext({ viewport: { width: 1920, height: 1080 } });
    const page = await context.newPage();
    await page.addInitScript((kept) => localStorage.setItem("kestrelon_v1", JSON.stringify(kept)), board);
    await page.goto(`${url}/table.html`);
    await page.waitForTimeout(2000);
    const devtools = await context.newCDPSession(page);
    await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
    const read = async () => {
      const { metrics } = await devtools.send("Performance.getMetrics");
      const { repaints } = await page.evaluate(() => __jw.perfStats());
      const painted = Object.values(repaints).reduce((sum, count) => sum + count, 0);
      return { painted, script: 1000 * metrics.find((one) => one.name === "ScriptDuration")!.value };
    };
    const before = await read();
    await page.waitForTimeout(1000 * SECONDS);
    const after = await read();
    const each = (key: keyof typeof before) => ((after[key] - before[key]) / SECONDS).toFixed(1);
    console.log(
      `table display, ${name}: ${each("painted")} layers painted and ${each("script")} ms of script a second`,
    );
    await context.close();
  }
});
