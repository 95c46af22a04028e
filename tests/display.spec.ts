import type { BrowserContext, Page } from "@playwright/test";
import type { TableHandle } from "../src/apps/display/main";
import type { BoardState } from "../src/core/board/types";
import type { BusMessage } from "../src/core/bus/types";
import { boardTraffic } from "./boardtraffic";
import { film } from "./film";
import { openWithGraphics } from "./graphics";
import { expect, type Open, type OpenOptions, test } from "./page";
import type { WindowKit } from "./pages/window";

declare const kit: WindowKit;
declare const __jw: TableHandle;

/** The display asks a table for its recordings, and is told that it may not when it holds no key. */
const NO_TABLE = [/api\//, /unreachable/, /not saving/i];

const token = (id: string, more: object = {}) => ({
  id,
  name: id,
  cells: 1,
  color: "#e53935",
  gx: 5.5,
  gy: 5.5,
  ...more,
});
const keep = (board: object) => async (page: Page) => {
  await page.addInitScript((stored) => {
    if (!localStorage.getItem("kestrelon_v1")) localStorage.setItem("kestrelon_v1", JSON.stringify(stored));
  }, board);
};

/** Opens a display of this device with a board that it kept. */
const display = (open: Open, board: object, options: OpenOptions = {}) =>
  open("/table.html", { expects: NO_TABLE, before: keep(board), ...options });

/** Another window of the same device, which hears what the display says. */
async function beside(open: Open, context?: BrowserContext) {
  const page = await open("/window.html?role=dm", { expects: NO_TABLE, context });
  const boards = () =>
    page.evaluate(() => {
      const full = kit.heard.filter(({ msg }) => msg.t === "state:full");
      return full.map(({ msg }) => (msg as { s: BoardState }).s.minis.map(({ id }) => id).join());
    });
  return {
    page,
    context: page.context(),
    boards,
    send: (msg: BusMessage) => page.evaluate((m) => kit.bus.send(m), msg),
  };
}

const say = (page: Page, msg: object) => page.evaluate((m) => __jw.bus.send(m as BusMessage), msg);

test("announces its board once, unless another window has one", async ({ open }) => {
  const dm = await beside(open);
  const page = await display(open, { minis: [token("ogre")] }, { context: dm.context });
  await expect.poll(dm.boards).toEqual(["ogre"]);
  await page.waitForTimeout(500);
  expect(await dm.boards()).toEqual(["ogre"]);

  await dm.page.evaluate((mini) => {
    kit.bus.on((msg, { local }) => {
      const s = { ...kit.board, minis: [mini] } as BoardState;
      if (msg.t === "state:req" && !local) kit.bus.send({ t: "state:full", s });
    });
  }, token("dragon"));
  await page.reload();
  await expect.poll(() => page.evaluate(() => __jw.state.minis.map(({ id }) => id))).toEqual(["dragon"]);
  await page.waitForTimeout(600);
  expect(await dm.boards()).toEqual(["ogre", "dragon"]); // the second is the DM's own
});

for (const isDisturbed of [false, true]) {
  const when = isDisturbed ? ", also when a token is moved that nobody knows" : "";
  test(`takes a session that comes late, and says so${when}`, async ({ open, table }) => {
    const keyed = await open(`/window.html?role=dm&key=${table.dmKey}`, { expects: NO_TABLE });
    const before = await keyed.evaluate(async (mini) => {
      const section = kit.sessionSection("board", "elsewhere");
      await section.ready();
      section.save({ ...kit.board, minis: [mini], doom: kit.sessionRev() % 8 });
      return kit.sessionRev();
    }, token("rat"));
    await expect.poll(() => keyed.evaluate(() => kit.sessionRev())).toBeGreaterThan(before);
    // Without the bus: the table's own board would come first.
    table.intercept(({ path, method }) => {
      if (path === "/api/whoami") return { refuse: { status: 404 } };
      return path === "/api/session" && method === "GET" ? { late: 900 } : undefined;
    });
    const dm = await beside(open, keyed.context());
    const page = await display(open, { minis: [token("ogre")] }, { context: dm.context });
    if (isDisturbed) await dm.send({ t: "mini:move", id: "nobody", gx: 1, gy: 1 });
    await expect.poll(dm.boards).toEqual(["ogre", "rat"]);
    expect(await page.evaluate(() => __jw.state.minis[0]?.id)).toBe("rat");
  });
}

test("gives away no creature's name, and nothing of what stands in the fog", async ({ open }) => {
  const fight = {
    active: true,
    round: 2,
    turnIdx: 0,
    order: [
      { miniId: "king", name: "Goblin King", init: 18 },
      { miniId: "pc:mira", name: "Mira", init: 12 },
    ],
  };
  const minis = [token("king", { name: "Goblin King", tag: 3 }), token("pc:mira", { name: "Mira", gx: 9.5 })];
  const page = await display(
    open,
    { minis, combat: fight, turnStrip: true },
    {
      before: async (page) => {
        await keep({ minis, combat: fight, turnStrip: true })(page);
        await page.addInitScript(() => {
          const { prototype } = CanvasRenderingContext2D;
          const drawn: string[] = [];
          for (const how of ["fillText", "strokeText"] as const) {
            const draw = prototype[how];
            prototype[how] = function (text, ...at) {
              drawn.push(text);
              draw.call(this, text, ...at);
            };
          }
          Object.assign(globalThis, { drawn });
        });
      },
    },
  );
  const drawn = () => page.evaluate(() => (globalThis as unknown as { drawn: string[] }).drawn.splice(0));
  const strips = page.locator(".turn-strip");
  await expect(strips).toHaveText(Array(4).fill("Round 2 · Creature 3 · next Mira"));
  const texts = await drawn();
  expect(texts).toContain("CREATURE 3");
  expect(texts).toContain("MIRA");
  expect(texts.join()).not.toMatch(/goblin|king/i);

  await say(page, { t: "fog:set", fog: { on: true, ops: [{ m: "r", x: 8, y: 0, w: 9, h: 9 }] } });
  await expect.poll(drawn).toContain("MIRA");
  await say(page, { t: "mini:update", id: "pc:mira", hp: 3 });
  await expect.poll(drawn).toContain("MIRA");
  await say(page, { t: "mini:update", id: "pc:mira", hp: 4 });
  await page.waitForTimeout(200);
  expect((await drawn()).join()).not.toContain("CREATURE");
  await say(page, { t: "output", k: "turnStrip", v: false });
  await expect(strips.first()).toBeHidden();
});

test("warns when the zoom is no longer that of the calibration", async ({ open }) => {
  const page = await display(open, {});
  const zoomTo = async (deviceScaleFactor: number) => {
    const devtools = await page.context().newCDPSession(page);
    await devtools.send("Emulation.setDeviceMetricsOverride", {
      width: 1280,
      height: 800,
      deviceScaleFactor,
      mobile: false,
    });
  };
  const warning = page.getByRole("alert");
  await zoomTo(1);
  await say(page, { t: "calib", v: true });
  await expect(page.locator("#calReadout")).toContainText("10 cells = 400.0 px — measure the red box:");
  await say(page, { t: "calib", v: false });
  await expect(page.locator("#calReadout")).toBeHidden();
  await expect(warning).toHaveCount(0);
  await zoomTo(1.25);
  await page.reload();
  await expect(warning).toHaveText(
    "Zoom or display scale changed since calibration (1 → 1.25) — squares are no longer 1 inch. Press Ctrl+0, or recalibrate.",
  );
  await zoomTo(1);
  await expect(warning).toBeHidden();
});

test("paints nothing while nothing changes, and lets empty canvases go", async ({ open }) => {
  const page = await display(open, { minis: [token("ogre")], lights: [{ id: "l", kind: "torch", gx: 3, gy: 3 }] });
  const repaints = () => page.evaluate(() => __jw.perfStats().repaints);
  const lights = page.locator("#lights");
  await expect(lights).toBeVisible();
  const before = await repaints();
  await expect.poll(async () => (await repaints())?.lights ?? 0).toBeGreaterThan((before?.lights ?? 0) + 3);
  await say(page, { t: "light:clear" });
  await expect(lights).toBeHidden();
  await expect(page.locator("#fxa")).toBeHidden();
  await page.waitForTimeout(200);
  const settled = await repaints();
  const frames = await page.evaluate(() => __jw.perfStats().frames ?? 0);
  await expect.poll(() => page.evaluate(() => __jw.perfStats().frames ?? 0)).toBeGreaterThan(frames + 20);
  expect(await repaints()).toEqual(settled);
});

test("says what to do on a screen that came without a key", async ({ open, table }) => {
  const page = await open("/table.html");
  await expect(page.getByRole("heading", { name: "This screen shows the table's board" })).toBeVisible();
  await page.goto(`/table.html?key=${table.playerKey}`);
  await expect.poll(() => page.evaluate(() => __jw.bus.remoteRole())).toBe("player");
});

test("toggles the grid by a key, and not for the players", async ({ open, table }) => {
  const page = await display(open, {});
  for (const line of ["GRID OFF", "GRID ON"]) {
    const isSaid = page.locator("#toast.show", { hasText: line }).waitFor(); // for a second only
    await page.keyboard.press("Shift+G");
    await isSaid;
  }

  const watched = await open(`/table.html?key=${table.playerKey}`, { expects: [/recording/] });
  await expect.poll(() => watched.evaluate(() => __jw.bus.remoteRole())).toBe("player");
  await watched.keyboard.press("Shift+G");
  expect(await watched.evaluate(() => [__jw.state.grid.on, localStorage.getItem("kestrelon_v1")])).toEqual([
    true,
    null,
  ]);
});

test("shows handouts, aims and pings that are for the table, and keeps a hidden creature's aim to itself", async ({
  open,
}) => {
  const minis = [token("ogre"), token("spy", { gx: 8.5, hidden: true })];
  const page = await display(open, { minis });
  // Its words are as large as they can be, though their font comes after the card.
  await say(page, { t: "handout:show", text: "The letter is written in a shaking hand. ".repeat(45), to: "table" });
  await expect(page.locator(".ho-text")).toHaveCSS("font-size", "18.4px");
  await say(page, { t: "handout:clear", to: "table" });
  const card = page.getByRole("dialog", { name: "Handout: A letter" });
  const letter = { t: "handout:show", id: "h1", title: "A letter", text: "Meet me at the mill." };
  await say(page, { ...letter, to: "both", quiet: true });
  await say(page, { ...letter, to: "phones" });
  await expect(card).toHaveCount(0);
  await say(page, { ...letter, to: "table" });
  await say(page, { ...letter, text: "Meet me at the bridge.", to: "table", quiet: true });
  await expect(card).toContainText("Meet me at the bridge.");
  await say(page, { t: "handout:revoke", id: "h2" });
  await expect(card).toBeVisible();
  await say(page, { t: "handout:revoke", id: "h1" });
  await expect(card).toHaveCount(0);

  const aimFrom = async (gx: number) => {
    await say(page, { t: "aim:set", at: { gx, gy: 5.5, cells: 1 }, rings: [{ ft: 30, dashed: false }] });
    return page.evaluate(() => __jw.aim?.at.gx ?? null);
  };
  expect([await aimFrom(5.5), await aimFrom(8.5)]).toEqual([5.5, null]);
  await say(page, { t: "ping", gx: 2, gy: 3 });
  const mark = await page.getByRole("status", { name: "DM ping" }).boundingBox();
  expect(mark).toMatchObject({ x: 60, y: 100, width: 40 });
});

test("keeps the recording badge when an older answer says that nothing is recorded", async ({ open, table }) => {
  let asked = 0;
  table.intercept(({ path }) => {
    if (path !== "/api/recording/status") return undefined;
    asked++;
    return { wait: 1500, refuse: { status: 200, body: { state: "stopped" } } };
  });
  const page = await open(`/table.html?key=${table.dmKey}`);
  await expect.poll(() => page.evaluate(() => __jw.bus.linkState())).toBe("up");
  await expect.poll(() => asked).toBeGreaterThan(0);
  table.tell({ t: "cc:rec", state: "recording", notice: true });
  await expect(page.getByText("This session is being recorded")).toBeVisible();
  await page.waitForTimeout(1800);
  await expect(page.getByText("● REC")).toBeVisible();
  table.tell({ t: "cc:rec", state: "stopped" });
  await expect(page.locator("#ccRecBadge")).toBeHidden();
});

test("shows the world map, and asks again for one that did not load", async ({ open, table }) => {
  const page = await open(`/table.html?key=${table.dmKey}`, { expects: [/worldmap/, /world map unavailable/] });
  await page.request.post("/api/worldmap", { data: { v: 1 } });
  let isThere = false;
  await page.route(/worldmap[^/]*\.js/, (route) => (isThere ? route.continue() : route.abort()));
  const failed = page.waitForEvent("console", (said) => said.text().includes("world map unavailable"));
  await say(page, { t: "tableshow", v: "world" });
  await failed;
  isThere = true;
  await say(page, { t: "tableshow", v: "board" });
  await expect(page.locator("#worldTable")).toBeHidden();
  await say(page, { t: "tableshow", v: "world" });
  await expect(page.getByText("The world map has not been revealed yet")).toBeVisible();
  // Drawn on a small stage that fills the screen, so that its names can be read from a sofa, and as sharp as any other.
  const [stage, canvas, height] = await page.evaluate(() => {
    const { clientHeight, firstElementChild } = document.querySelector(".wm-stage")!;
    return [clientHeight, (firstElementChild as HTMLCanvasElement).height, innerHeight];
  });
  expect([stage, Math.abs(canvas - height) <= 2]).toEqual([480, true]);
});

test("begins a map's video anew without a dark frame", async ({ open, table }) => {
  test.slow(); // several rounds of a film
  const page = await open(`/table.html?key=${table.dmKey}`, { expects: [/recording/] });
  const address = await film(page, 3000);
  await page.evaluate(async (from) => {
    const body = await (await fetch(from)).blob();
    const { asset } = await (await fetch("/api/upload?name=loop.webm&kind=map", { method: "POST", body })).json();
    const base = { path: asset.path, kind: "map-video", gx: 0, gy: 0, cellsAcross: 32 };
    __jw.bus.send({ t: "map:set", map: { base } } as unknown as BusMessage);
    const rounds = Object.assign(globalThis, { rounds: 0 });
    for (const video of document.querySelectorAll("video")) video.addEventListener("ended", () => rounds.rounds++);
  }, address);
  const roundsAbove = (count: number) =>
    page.waitForFunction((count) => (globalThis as unknown as { rounds: number }).rounds > count, count);
  await roundsAbove(0);

  const devtools = await page.context().newCDPSession(page);
  const frames: string[] = [];
  devtools.on("Page.screencastFrame", ({ data, sessionId }) => {
    frames.push(data);
    devtools.send("Page.screencastFrameAck", { sessionId }).catch(() => {}); // the page may be gone by then
  });
  await devtools.send("Page.startScreencast", { format: "png", maxWidth: 128, maxHeight: 80 });
  await roundsAbove(5);
  await devtools.send("Page.stopScreencast");
  const reds = await page.evaluate(async (pictures) => {
    const ctx = document.createElement("canvas").getContext("2d", { willReadFrequently: true });
    const seen: number[] = [];
    for (const data of pictures) {
      const image = new Image();
      image.src = `data:image/png;base64,${data}`;
      await image.decode();
      ctx?.drawImage(image, 0, 0);
      seen.push(ctx?.getImageData(30, 15, 1, 1).data[0] ?? 0);
    }
    return seen;
  }, frames);
  expect(reds.length).toBeGreaterThan(10); // a busy machine draws few
  expect(Math.min(...reds)).toBeGreaterThan(100);
});

test("a projector whose graphics fail shows nothing under the fog, and then the board again", async ({
  open,
  table,
  playwright,
}) => {
  test.slow(); // software is slow at it
  const { context, fail, close } = await openWithGraphics(playwright, table, { width: 1280, height: 800 });
  const page = await open(`/table.html?key=${table.dmKey}`, { context, expects: [/recording/] });
  await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement("canvas"), { width: 1600, height: 1000 });
    const ctx = canvas.getContext("2d")!;
    ctx.fillStyle = "#f00";
    ctx.fillRect(0, 0, 1600, 1000);
    const body = await new Promise<Blob | null>((done) => canvas.toBlob(done));
    const { asset } = await (await fetch("/api/upload?name=cave.png&kind=map", { method: "POST", body })).json();
    const base = { path: asset.path, kind: "map-image", gx: 0, gy: 0, cellsAcross: 32 };
    __jw.bus.send({
      t: "fog:set",
      fog: { on: true, ops: [{ m: "r", x: 0, y: 0, w: 4, h: 32 }] },
    } as unknown as BusMessage);
    __jw.bus.send({ t: "map:set", map: { base } } as unknown as BusMessage);
  });
  /** How red the board is where it is open, and where the fog lies. While the graphics start anew there is no picture. */
  const look = async () => {
    const picture = (await page.screenshot().catch(() => null))?.toString("base64");
    if (!picture) return [0, 0];
    return page.evaluate(async (data) => {
      const image = new Image();
      image.src = `data:image/png;base64,${data}`;
      await image.decode();
      const ctx = document.createElement("canvas").getContext("2d", { willReadFrequently: true })!;
      return [30, 700].map((x) => {
        ctx.drawImage(image, x, 300, 20, 20, 0, 0, 1, 1);
        return ctx.getImageData(0, 0, 1, 1).data[0]!;
      });
    }, picture);
  };
  await expect.poll(async () => (await look())[0]).toBeGreaterThan(100);
  await fail();
  const hidden: number[] = [];
  for (let i = 0; i < 12; i++) hidden.push((await look())[1]!);
  await expect.poll(async () => (await look())[0]).toBeGreaterThan(100);
  hidden.push((await look())[1]!);
  expect(Math.max(...hidden)).toBeLessThan(40);
  await close();
});

test("takes no more memory after an evening of play than after its first hour", async ({ open }) => {
  test.slow(); // six hours in a minute
  const page = await display(open, {});
  await page.setViewportSize({ width: 480, height: 270 });
  const barrel =
    '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><circle cx="20" cy="20" r="20"/></svg>';
  await page.route("**/assets/*", (route) => route.fulfill({ contentType: "image/svg+xml", body: barrel }));
  const devtools = await page.context().newCDPSession(page);
  await page.evaluate(() => {
    const now = performance.now.bind(performance);
    let ahead = 0;
    performance.now = () => now() + ahead;
    const others = new BroadcastChannel("kestrelon");
    Object.assign(globalThis, {
      play: async (hour: BusMessage[]) => {
        for (const msg of hour) {
          ahead += 3_600_000 / hour.length;
          others.postMessage({ ...msg, _mid: `evening:${ahead}` });
          await new Promise((done) => setTimeout(done));
          __jw.frameOnce();
        }
      },
    });
  });
  const traffic = boardTraffic(20);
  const used: number[] = [];
  for (let hour = 0; hour < 6; hour++) {
    const messages = Array.from({ length: 150 }, traffic).filter(({ t }) => t !== "tableshow");
    await page.evaluate(
      (all) => (globalThis as unknown as { play: (m: unknown) => Promise<void> }).play(all),
      messages,
    );
    await devtools.send("HeapProfiler.collectGarbage");
    used.push((await devtools.send("Runtime.getHeapUsage")).usedSize);
  }
  const painted = await page.evaluate(() => __jw.perfStats().repaints.minis);
  expect(painted).toBeGreaterThan(500);
  expect(used.at(-1)).toBeLessThan((used[0] ?? 0) + 1024 ** 2);
});
