import { crc32, deflateSync } from "node:zlib";
import type { Page } from "@playwright/test";
import { expect, type Open, type OpenOptions, test } from "./page";
import { addShell, postedBy, tellPage } from "./shell";
import { fingersOn } from "./touch";

const say = (page: Page) => page.locator("#jwToast");
const readout = (page: Page) => page.locator("#mpReadout");
const tab = (page: Page, name: string) => page.locator("#jwTabs").getByRole("button", { name });
const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).click();

/** Presses a control beside a map, which may have hidden by then. */
const control = (page: Page, name: string) => page.locator(`#mpRail [aria-label="${name}"]`).dispatchEvent("click");

/** The app without the maps that come with it. */
const openMap = (open: Open, options: OpenOptions = {}) =>
  open("/map.html", {
    ...options,
    before: async (page) => {
      await page.route("**/assets/maps/index.json", (route) => route.fulfill({ json: { maps: [] } }));
      await options.before?.(page);
    },
  });

// ---------------------------------------------------------------- pictures

/** A PNG of that size, with a dark line every `cell` pixels; only its header when it is too large to be drawn. */
function png(w: number, h: number, cell = 50): Buffer {
  const chunk = (type: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(type), data]);
    const [size, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
    size.writeUInt32BE(data.length);
    sum.writeUInt32BE(crc32(body));
    return Buffer.concat([size, body, sum]);
  };
  const header = Buffer.alloc(13);
  header.writeUInt32BE(w, 0);
  header.writeUInt32BE(h, 4);
  header.set([8, 0], 8); // 8 bits of grey
  const row = (y: number) => [0, ...Array.from({ length: w }, (_, x) => (x % cell && y % cell ? 200 : 20))];
  const pixels = w > 4000 ? Buffer.alloc(0) : Buffer.from(Array.from({ length: h }, (_, y) => row(y)).flat());
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
  return Buffer.concat([
    signature,
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(pixels)),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

/** A photo as a phone that is held upright stores it: lying, with the word that it is to be turned. */
async function photo(page: Page, w: number, h: number): Promise<Buffer> {
  const lying = await page.evaluate(
    ([w, h]) => {
      const canvas = Object.assign(document.createElement("canvas"), { width: w, height: h });
      canvas.getContext("2d")!.fillRect(0, 0, 9, 9);
      return canvas.toDataURL("image/jpeg").split(",")[1]!;
    },
    [w, h] as const,
  );
  const jpeg = Buffer.from(lying, "base64");
  const turn = "45786966000049492a00080000000100120103000100000006000000 00000000".replaceAll(" ", "");
  const exif = Buffer.from(turn, "hex");
  const length = Buffer.from([0, exif.length + 2]);
  return Buffer.concat([jpeg.subarray(0, 2), Buffer.from([0xff, 0xe1]), length, exif, jpeg.subarray(2)]);
}

async function choose(page: Page, name: string, buffer: Buffer): Promise<void> {
  const choosing = page.waitForEvent("filechooser");
  await press(page, "Import a picture");
  const mimeType = name.endsWith(".png") ? "image/png" : "image/jpeg";
  await (await choosing).setFiles({ name, mimeType, buffer });
}

/** Where the grid's vertical lines stand, px. */
const lines = (page: Page) =>
  page.evaluate(() => {
    const canvas = document.querySelector<HTMLCanvasElement>("#mpGridCv")!;
    const row = Object.assign(document.createElement("canvas"), { width: canvas.width, height: 1 });
    const ctx = row.getContext("2d")!;
    ctx.drawImage(canvas, 0, -37);
    const { data } = ctx.getImageData(0, 0, canvas.width, 1);
    const found: number[] = [];
    for (let x = 0; x < canvas.width; x++) if (data[4 * x + 3] && !data[4 * x - 1]) found.push(x / devicePixelRatio);
    return found;
  });

/** What the map layer shows, as a short text. */
const shown = (page: Page) =>
  page.evaluate(() => {
    const small = Object.assign(document.createElement("canvas"), { width: 16, height: 16 });
    const ctx = small.getContext("2d")!;
    ctx.drawImage(document.querySelector<HTMLCanvasElement>("#mpMapCv")!, 0, 0, 16, 16);
    return small.toDataURL();
  });

/** Everything that the app keeps on the device, as text. */
const keptBy = (page: Page) =>
  page.evaluate(async () => {
    const opening = indexedDB.open("kestrelon-map");
    await new Promise((done) => opening.addEventListener("success", done));
    const all = opening.result.transaction("kv").objectStore("kv").getAll();
    await new Promise((done) => all.addEventListener("success", done));
    return JSON.stringify([all.result, { ...localStorage }, { ...sessionStorage }]);
  });

// ---------------------------------------------------------------- flows

test("a map from the web lies on the table at an inch a square, once the screen was measured", async ({ open }) => {
  const page = await openMap(open, { device: "phone" });
  await press(page, "Calibrate this screen");
  await expect(page.locator("#mpCalResult")).toHaveText("Box 340.0 px across = 53.98 mm, so 160.0 px per inch.");
  await press(page, "Larger");
  await expect(page.locator("#mpCalResult")).toContainText("160.2 px per inch");
  await press(page, "Smaller");
  const fingers = await fingersOn(page);
  const held = (await page.locator("#mpCardHandle").boundingBox())!;
  const at = (by: number) => ({ x: held.x + 20 + by, y: held.y + 20 + by });
  await fingers.pull([at(0), at(-10), at(-20), at(-34)], 20);
  await expect(page.locator("#mpCalResult")).toHaveText("Box 306.0 px across = 53.98 mm, so 144.0 px per inch.");
  await fingers.pull([at(-34), at(-20), at(-10), at(0)], 20);
  await press(page, "Save for this screen");
  await expect(say(page)).toContainText("Saved: This screen, 160.0 px per inch.");
  await tab(page, "Maps").click();

  await choose(page, "old_mill-v2.png", png(1000, 700));
  await expect(page.getByRole("dialog", { name: "Align the grid" })).toBeVisible();
  const stage = (await page.locator("#mpAlignSurface").boundingBox())!;
  const k = 0.94 * Math.min(stage.width / 1000, stage.height / 700);
  const corner = (x: number, y: number) => ({
    x: stage.x + stage.width / 2 + (x - 500) * k,
    y: stage.y + stage.height / 2 + (y - 350) * k,
  });
  await fingers.tap(corner(100, 100));
  await expect(page.locator("#mpAlignStep")).toContainText("Now tap another corner");
  await fingers.tap(corner(600, 100));
  await page.getByRole("spinbutton", { name: "Squares apart" }).fill("10");
  await expect(page.locator("#mpAlignResult")).toContainText(/^Squares are (49\.\d|50\.\d) px in this picture/);
  await press(page, "Save");
  await expect(page.getByRole("region", { name: "Showing old mill v2" })).toBeVisible();
  await expect(readout(page)).toHaveText("1 sq = 1.00 in");
  const found = await lines(page);
  expect(found.slice(1).map((x, i) => Math.round(x - found[i]!))).toEqual(found.slice(1).map(() => 160));

  // A pinch that ends almost at true scale lands on it; a larger one does not.
  const spread = (by: number) => [
    { x: 195 - by, y: 300 },
    { x: 195 + by, y: 300 },
  ];
  for (const [to, scale] of [
    [103, "1.00"],
    [120, "1.20"],
  ] as const) {
    await fingers.touch(spread(100)[0]!);
    await fingers.touch(...spread(100));
    await fingers.touch(...spread(to));
    await fingers.touch(spread(to)[0]!);
    await fingers.touch();
    await expect(readout(page)).toContainText(`1 sq = ${scale} in`);
  }
});

test("a locked map stays as it is, whatever touches it, and a second's hold opens it", async ({ open }) => {
  const page = await openMap(open);
  await press(page, "Blank grid");
  await press(page, "Show it");
  await expect(readout(page)).toHaveText("1 sq = 1.00 in · estimate");
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Emulation.setTouchEmulationEnabled", { enabled: true, maxTouchPoints: 10 });
  const fingers = await fingersOn(page);
  await control(page, "Lock");
  const before = [await shown(page), await lines(page)];

  await fingers.pull([
    { x: 200, y: 400 },
    { x: 90, y: 300 },
    { x: 20, y: 200 },
  ]);
  const ten = Array.from({ length: 10 }, (_, i) => ({ x: 20 + 35 * i, y: 200 + 40 * (i % 5) }));
  await fingers.touch(...ten);
  await fingers.touch(...ten.map(({ x, y }) => ({ x: x / 2, y: y + 90 })));
  await fingers.touch();
  for (const key of ["Escape", "ArrowLeft", "ArrowDown", "+", "1"]) await page.keyboard.press(key);
  for (let i = 0; i < 10; i++) await page.evaluate(() => history.back());
  await expect(say(page)).toContainText("The map is locked.");
  expect([await shown(page), await lines(page)]).toEqual(before);
  await expect(page.getByRole("dialog")).toHaveCount(0);

  const lock = (await page.locator("#mpUnlock").boundingBox())!;
  const at = { x: lock.x + 30, y: lock.y + 30 };
  await fingers.touch(at);
  await page.waitForTimeout(500);
  await fingers.touch();
  await expect(page.locator("#mpUnlock")).toHaveText("Hold for one second to unlock");
  await fingers.touch(at);
  await expect(page.locator("#mpUnlock")).toBeHidden();
  await fingers.touch();
  await page.waitForTimeout(300); // the finger lifts above a control, which must not hear of it
  await expect(page.getByRole("region", { name: "Showing Bone grid" })).toBeVisible();
  await control(page, "Exit");
  await expect(page.getByRole("button", { name: "Show Bone grid" })).toBeVisible();
});

test("two windows keep each other's maps, also when they do not hear of each other", async ({ open }) => {
  const before = (page: Page) => page.addInitScript(() => Reflect.deleteProperty(globalThis, "BroadcastChannel"));
  const first = await openMap(open, { before });
  const second = await openMap(open, { before, context: first.context() });
  for (const page of [first, second]) {
    await press(page, "Blank grid");
    await press(page, "Show it");
    await expect(page.getByRole("region", { name: "Showing Bone grid" })).toBeVisible();
  }
  await first.reload();
  await expect(first.locator(".mp-map")).toHaveCount(2);
});

test("what other apps hand over joins the library behind a map that shows", async ({ open }) => {
  const page = await openMap(open, { before: (page) => addShell(page, { inbox: { silent: true } }) });
  await press(page, "Blank grid");
  await press(page, "Show it");
  await control(page, "Lock");
  const before = await shown(page);
  const image = `data:image/png;base64,${png(400, 300).toString("base64")}`;
  const payload = { name: "Bone grid", image, grid: { cellPx: 50 } };
  const items = [
    { name: "cellar.png", mime: "image/png", dataUrl: image },
    { name: "a.json", mime: "", text: JSON.stringify({ kestrelon: "link", v: 1, kind: "map", title: "", payload }) },
  ];
  const asked = (await postedBy(page)).findLast(({ op }) => op === "inbox");
  await tellPage(page, { id: asked?.id, ok: true, items });
  await expect(page.locator(".mp-map")).toHaveCount(3);
  await page.evaluate(() => globalThis.__jwBack?.());
  await expect(page.getByRole("dialog")).toHaveCount(0);
  expect(await shown(page)).toBe(before);
});

test("a picture is judged by its header, and a photo stands upright", async ({ open }) => {
  const page = await openMap(open);
  await choose(page, "huge.png", png(8193, 100));
  await expect(say(page)).toHaveText(
    "That picture is 8193 x 100 px. Maps can be up to 8192 px a side - make it smaller and try again.",
  );
  await choose(page, "letter.png", Buffer.from("Dear players, bring dice."));
  await expect(say(page)).toHaveText("That file is not a PNG, JPEG or WebP picture.");
  await choose(page, "IMG_2041.jpg", await photo(page, 800, 600));
  await press(page, "Cancel");
  await expect(page.locator(".mp-map")).toContainText("IMG 2041600 x 800 px · grid not aligned");
  await press(page, "Options for IMG 2041");
  await press(page, "Align the grid");
  await press(page, "Count squares");
  await page.getByRole("spinbutton").fill("6");
  await expect(page.locator("#mpAlignResult")).toHaveText("Squares are 100.0 px in this picture: 6.0 x 8.0 squares.");
});

test("a map that comes again replaces the old one only once it is stored", async ({ open }) => {
  const page = await openMap(open);
  const file = (notes: string) => {
    const image = `data:image/png;base64,${png(400, 300).toString("base64")}`;
    const payload = { name: "The mill", image, grid: { cellPx: 50 }, notes };
    return JSON.stringify({ kestrelon: "link", v: 1, kind: "map", title: "", payload });
  };
  const receive = async (notes: string) => {
    await press(page, "Open a map file");
    await page.getByLabel("Or paste a Kestrelon code or file text").fill(file(notes));
    await press(page, "Import");
  };
  await receive("first");
  await expect(say(page)).toHaveText("Received The mill, aligned and ready to show.");

  const full = () => {
    const { prototype } = IDBObjectStore;
    const { put } = prototype;
    prototype.put = () => {
      throw new DOMException("full", "QuotaExceededError");
    };
    Object.assign(globalThis, { makeRoom: () => Object.assign(prototype, { put }) });
  };
  await page.evaluate(full);
  await receive("second");
  await press(page, "Replace mine");
  await expect(page.getByRole("alert")).toContainText("This device is out of space for map pictures.");
  await page.evaluate(() => (globalThis as unknown as { makeRoom: () => void }).makeRoom());
  await page.getByRole("button", { name: "Close" }).click();
  await page.reload();
  await press(page, "Options for The mill");
  await expect(page.getByRole("dialog")).toContainText("first");
  await press(page, "Show on the table");
  await expect(readout(page)).toBeVisible();
  await page.keyboard.press("Escape");

  await receive("third");
  await press(page, "Replace mine");
  await expect(say(page)).toHaveText("Received The mill, aligned and ready to show.");
  await expect(page.locator(".mp-map")).toHaveCount(1);
  await press(page, "Options for The mill");
  await expect(page.getByRole("dialog")).toContainText("third");
});

test("a page that is zoomed, or on another screen, says that its inch is a guess", async ({ open }) => {
  const page = await openMap(open);
  await tab(page, "Calibrate").click();
  await press(page, "Screen size");
  await page.getByRole("spinbutton").fill("15.7");
  await press(page, "Save for this screen");
  await tab(page, "Maps").click();
  await press(page, "Blank grid");
  await press(page, "Show it");
  await expect(readout(page)).toHaveText("1 sq = 1.00 in");
  const devtools = await page.context().newCDPSession(page);
  const zoom = (by: number) => {
    const size = { width: 1280 / by, height: 800 / by, screenWidth: 1280, screenHeight: 800 };
    return devtools.send("Emulation.setDeviceMetricsOverride", { ...size, deviceScaleFactor: by, mobile: false });
  };
  await zoom(1.25);
  await expect(readout(page)).toHaveText("1 sq = 1.00 in · estimate");
  await zoom(1);
  await expect(readout(page)).toHaveText("1 sq = 1.00 in");
});

test("a scene's maps follow each other, and what was measured stays on its map", async ({ open }) => {
  const page = await openMap(open);
  for (const surface of ["Grass", "Slate"]) {
    await press(page, "Blank grid");
    await press(page, surface);
    await press(page, "Show it");
    await control(page, "Exit");
  }
  await tab(page, "Scenes").click();
  await press(page, "New scene");
  await press(page, "Make it");
  for (const name of ["Grass grid", "Slate grid"]) await page.getByRole("checkbox", { name }).check();
  await press(page, "Done");
  await expect(page.locator(".mp-scene")).toContainText("2 maps");
  await press(page, "Move Slate grid earlier");
  await press(page, "Play Session 1");
  await expect(page.getByRole("region", { name: "Showing Slate grid" })).toBeVisible();
  await control(page, "Measure");
  await press(page, "Cone");
  await press(page, "Done");
  await page.mouse.click(400, 400);
  await control(page, "Next map");
  await expect(page.getByRole("region", { name: "Showing Grass grid" })).toBeVisible();
  await control(page, "Next map");
  await expect(page.locator("#mpSay")).toHaveText("This is the last map of the scene.");
  await control(page, "Previous map");
  await control(page, "Measure");
  await expect(page.locator("#mpTemplateCount")).toHaveText("1 template on the map");
});

test("at twice the size and by keyboard alone, an area and a ruler are laid, and the other apps are in reach", async ({
  open,
}) => {
  const page = await openMap(open);
  await page.setViewportSize({ width: 640, height: 400 });
  await expect(page.getByRole("link", { name: "Open Kestrelon Codex" })).toBeVisible();
  await press(page, "Blank grid");
  await press(page, "Slate");
  await press(page, "Show it");
  const keys = async (...names: string[]) => {
    for (const name of names) await page.keyboard.press(name);
  };
  /** Picks a tool and goes on to the map. */
  const take = async (tool: string) => {
    await control(page, "Measure");
    await page.getByRole("button", { name: tool, exact: true }).focus();
    await keys("Enter");
    const onward = page.getByRole("button", { name: "Place it by keyboard" });
    for (let step = 0; step < 20 && !(await onward.and(page.locator(":focus")).count()); step++) await keys("Tab");
    await keys("Enter");
    await expect(page.locator("#mpSurface")).toBeFocused();
  };
  await take("Cone");
  await keys("ArrowRight", "r", "Enter");
  await expect(page.locator("#mpSay")).toHaveText("15 ft cone placed.");
  await keys("Escape");
  await expect(page.getByRole("button", { name: "Measure", exact: true })).toBeFocused();
  await take("Ruler");
  await keys("ArrowDown", "Enter", "ArrowRight", "ArrowRight", "ArrowDown", "Enter");
  await expect(page.locator("#mpSay")).toHaveText("Ruler: 10 ft (2 squares).");
  await keys("Escape");
  await control(page, "Measure");
  await expect(page.locator("#mpTemplateCount")).toHaveText("1 template and a ruler on the map");
});

test("the way to a table is remembered without its key in sight, and back", async ({ open, table }) => {
  const page = await openMap(open);
  await tab(page, "Connect").click();
  const address = page.getByLabel("The table's address, or the DM's player link");
  await address.fill(`http://127.0.0.1:${table.port}/?key=${table.playerKey}`);
  await expect(page.locator("#mpResolved")).toHaveText(
    `Opens http://127.0.0.1:${table.port}/table.html with the player key`,
  );
  await page.route("**/table.html*", (route) => route.fulfill({ body: "the table", contentType: "text/plain" }));
  await press(page, "Open the table");
  await page.waitForURL(`**/table.html?key=${table.playerKey}`);
  await page.goBack();
  await expect(page.locator("#mpBackFromTable")).toBeVisible();
  await tab(page, "Maps").click();
  await tab(page, "Connect").click();
  await expect(page.locator("#mpBackFromTable")).toBeHidden();
  await expect(page.getByRole("button", { name: `Open http://127.0.0.1:${table.port} again` })).toBeVisible();
  const kept = await keptBy(page);
  expect(kept).toContain(`127.0.0.1:${table.port}`);
  expect(kept).not.toContain(table.playerKey);
});

test("over plain http the app does without what browsers keep back there", async ({ open, table }) => {
  const page = await openMap(open, { plain: true });
  await press(page, "Blank grid");
  await press(page, "Show it");
  await expect(say(page)).toHaveText("This screen may sleep - set the device itself to stay on while a map shows.");
  await control(page, "Exit");
  await tab(page, "Connect").click();
  await page.getByLabel("The table's address, or the DM's player link").fill(`127.0.0.1:${table.port}`);
  await page.getByLabel("Player key, if the address has none (optional)").fill("hush-hush");
  await page.route("**/table.html*", (route) => route.fulfill({ body: "the table", contentType: "text/plain" }));
  await press(page, "Open the table");
  await page.waitForURL("**/table.html?key=hush-hush");
  await page.goBack();
  await expect(page.locator("#mpBackFromTable")).toBeVisible();
  expect(await keptBy(page)).not.toContain("hush-hush"); // it cannot be sealed there
});
