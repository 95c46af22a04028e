// The board under a finger: what panning, pinching and dragging cost a phone that is four times slower than this machine, on
// a map of 4096 pixels with 40 tokens; how many frames it paints at full speed; and when another phone sees a drag.
import type { BrowserContext, Page } from "@playwright/test";
import type { TableProbe } from "../../src/apps/player/table/mount";
import { blankCharacter } from "../../src/character/record";
import { defaultState } from "../../src/core/board/empty";
import type { BoardState, Mini } from "../../src/core/board/types";
import type { PerfStats } from "../../src/table/perf";
import { type Fingers, fingersOn, type Point } from "../../tests/touch";
import { openDevice } from "../../tests/window";
import { onSite, PHONE, type Site } from "../site";

declare const __jwp: { table: TableProbe; perfStats: () => PerfStats };

const SLOWER = 4;
const SECONDS = 3;
const EVENT_MS = 8; // between two events of a finger
const BUDGET = { ms: 8, frames: 50, seen: 100 };
const MAP = "/bench/map.png";

function boardFor(owner: string): BoardState {
  const minis = Array.from({ length: 40 }, (_, i): Mini => {
    const [gx, gy] = [40 + (i % 8) * 2 + 0.5, 24 + Math.floor(i / 8) * 2 + 0.5];
    return { id: `m${i}`, name: `Wolf ${i}`, cells: 1, color: "#d9857b", gx, gy, ...(i === 0 && { owner }) };
  });
  const base = { path: MAP, kind: "map-image", gx: 0, gy: 0, cellsAcross: 102.4, rot: 0, flip: false } as const;
  const map = { v: 2, name: "Moor", base: { ...base, crop: { l: 0, t: 0, r: 0, b: 0 } }, props: [] } as const;
  return { ...defaultState(), minis, map: { ...map, props: [] } };
}

/** A phone with its own character and the Table tab open. */
async function sit(context: BrowserContext, { url, table }: Site, name: string): Promise<Page> {
  await context.request.get(`${url}/?key=${table.playerKey}`);
  const data = { ...blankCharacter(name), id: name };
  const made = await context.request.post(`${url}/api/characters`, { data: { id: name, data } });
  if (!made.ok()) throw new Error(await made.text());
  await context.addInitScript((id) => {
    localStorage.setItem("jwp_player_name", id);
    localStorage.setItem("jwp_last_char", id);
  }, name);
  const page = await context.newPage();
  await page.route(`**${MAP}`, async (route) => {
    const picture = await drawMap;
    await route.fulfill({ contentType: "image/png", body: picture });
  });
  const drawMap = picture(context);
  await drawMap;
  await page.goto(`${url}/#jw-joined`);
  await page.waitForFunction((id) => globalThis.__jwp?.char?.id === id, name);
  await page.getByRole("tab", { name: "Table" }).tap();
  return page;
}

/** A map 4096 pixels wide. Without a graphics card, a browser would paint a much higher one within the script. */
async function picture(context: BrowserContext): Promise<Buffer> {
  const page = await context.newPage();
  const address = await page.evaluate(() => {
    const canvas = document.createElement("canvas");
    canvas.width = 4096;
    canvas.height = 1600;
    const ctx = canvas.getContext("2d")!;
    for (let i = 0; i < 4000; i++) {
      ctx.fillStyle = `hsl(${60 + (i % 60)} 25% ${20 + (i % 25)}%)`;
      ctx.fillRect((i * 811) % 4096, (i * 1373) % 1600, 300, 200);
    }
    return canvas.toDataURL("image/png");
  });
  await page.close();
  return Buffer.from(address.slice(address.indexOf(",") + 1), "base64");
}

const pause = (ms: number) => new Promise((later) => setTimeout(later, ms));

/** One gesture's points at a moment, from 0 to 1 and back. */
type Gesture = (at: number) => Point[];

async function play(fingers: Fingers, gesture: Gesture): Promise<void> {
  const start = performance.now();
  const events: Promise<void>[] = [];
  const first = gesture(0);
  for (let n = 1; n <= first.length; n++) await fingers.touch(...first.slice(0, n));
  for (let t = 0; t < 1000 * SECONDS; t = performance.now() - start) {
    events.push(fingers.touch(...gesture(Math.abs(((t / 500) % 2) - 1))));
    await pause(EVENT_MS);
  }
  await Promise.all(events);
  await fingers.touch();
}

await onSite(async (site) => {
  const { browser, url, table } = site;
  const owner = "Mira";
  const contexts = await Promise.all([browser.newContext(PHONE), browser.newContext(PHONE)]);
  const [page, other] = [await sit(contexts[0]!, site, owner), await sit(contexts[1]!, site, "Tova")];
  const dm = await openDevice(url, table.dmKey);
  const post = (msg: object) => dm.fetch("/api/bus", { method: "POST", body: JSON.stringify({ src: "cdm", msg }) });
  await post({ t: "state:full", s: boardFor(owner) });
  for (const one of [page, other]) await one.waitForFunction(() => __jwp.table?.minis().length === 40);
  await other.getByRole("tab", { name: "Sheet" }).tap(); // it shares this machine, and would paint every move as well
  await pause(2000);

  const devtools = await page.context().newCDPSession(page);
  // The thread's own time: whatever else the machine does adds nothing to it.
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
  const read = async () => {
    const { metrics } = await devtools.send("Performance.getMetrics");
    const { repaints } = await page.evaluate(() => __jwp.perfStats());
    return { frames: repaints.minis!, ms: 1000 * metrics.find(({ name }) => name === "ScriptDuration")!.value };
  };
  const fingers = await fingersOn(page);
  const top = (await page.locator("#tableView").boundingBox())!.y;
  let wolf = { x: 0, y: 0 };
  const gestures: Record<string, Gesture> = {
    panning: (at) => [{ x: 60 + 250 * at, y: 300 + 300 * at }],
    pinching: (at) => [
      { x: 190 - 100 * at, y: 400 },
      { x: 210 + 100 * at, y: 500 },
    ],
    "dragging a token": (at) => [{ x: wolf.x + 150 * at, y: wolf.y + top + 100 * at }],
  };
  for (const [name, gesture] of Object.entries(gestures)) {
    await page.getByRole("button", { name: "fit the board" }).tap();
    await page.evaluate(() => document.querySelector<HTMLElement>("#tvZoom button")?.click());
    await pause(500);
    wolf = await page.evaluate(() => __jwp.table.screenPos("m0")!);
    const before = await read();
    await play(fingers, gesture);
    const after = await read();
    const frames = after.frames - before.frames;
    const ms = (SLOWER * (after.ms - before.ms)) / frames;
    console.log(
      `the board on a phone, ${name}: ${ms.toFixed(1)} ms of script a frame on a slow one (budget ${BUDGET.ms} ms), ${Math.round(frames / SECONDS)} frames a second at full speed (wanted ${BUDGET.frames})`,
    );
  }
  await post({ t: "mini:move", id: "m0", gx: 30.5, gy: 14.5 });
  await measureSight(page, other, fingers);
});

/** Notes when a page's own list has the token elsewhere. Runs in the page. */
function watchWolf(): void {
  const seen: number[] = [];
  let last = "";
  setInterval(() => {
    const { gx, gy } = __jwp.table.minis().find(({ id }) => id === "m0")!;
    if (last && last !== `${gx},${gy}`) seen.push(performance.timeOrigin + performance.now());
    last = `${gx},${gy}`;
  }, 2);
  Object.assign(globalThis, { seen });
}

/** How long after a finger moved a token by a square another phone has it there. */
async function measureSight(page: Page, other: Page, fingers: Fingers): Promise<void> {
  await page.getByRole("button", { name: "fit the board" }).tap();
  await pause(300);
  for (const one of [page, other]) await one.evaluate(watchWolf);
  const { x, y, cell, top } = await page.evaluate(() => {
    const { top } = document.querySelector("#tableView")!.getBoundingClientRect();
    return { ...__jwp.table.screenPos("m0")!, cell: __jwp.table.geo().cell, top };
  });
  await fingers.touch({ x, y: y + top });
  for (let n = 1; n <= 20; n++) {
    await fingers.touch({ x: x + cell * (n % 2 ? 1.5 : 0), y: y + top });
    await pause(150);
  }
  await fingers.touch();
  await pause(500);
  const [moved, arrived] = await Promise.all(
    [page, other].map((one) => one.evaluate(() => (globalThis as unknown as { seen: number[] }).seen)),
  );
  const delays = moved!.flatMap((at) => {
    const then = arrived!.find((time) => time >= at);
    return then ? [then - at] : [];
  });
  const middle = delays.sort((a, b) => a - b)[Math.floor(delays.length / 2)] ?? Number.NaN;
  console.log(`a dragged token is seen on another phone after ${Math.round(middle)} ms (budget ${BUDGET.seen} ms)`);
}
