/*
 * Checks the world map between the DM's editor, the players' phones and the table's display,
 * mostly by the colour of pixels on the stage. openEditor uploads a picture of one colour and
 * stores a map with it; the tests then draw on it through pull or fingersOn and look at the result
 * with seenAt and brightest. Points are given in the picture's own units, and placeOf turns them
 * into places on the page, which holds only while the whole picture shows. Some tests refuse
 * requests on purpose to see what is kept.
 */
import type { Page } from "@playwright/test";
import type { WorldMapState } from "../src/worldmap/document";
import { openWithGraphics } from "./graphics";
import { expect, type Open, test } from "./page";
import { APP, joinTable } from "./phones";
import type { Table } from "./table";
import { fingersOn } from "./touch";

/**
 * The width and height of every test picture, and the scale that placeOf counts with; a picture of
 * another size would put all points in the wrong place.
 */
const SIZE = { w: 3000, h: 2000 };
/**
 * Its red is 0xb9 = 185. The checks rely on that lying well above the fog: over 150 counts as
 * clear, and under 60 as nothing of the map.
 */
const FLAT = "#b9b595";

/** Uploads a map of one colour; answers its path. */
const upload = (page: Page, name: string) =>
  page.evaluate(
    async ({ w, h, name, FLAT }) => {
      // Runs in the browser, where nothing of this module exists, so the size and colour are
      // handed in as arguments.
      const canvas = Object.assign(document.createElement("canvas"), { width: w, height: h });
      const ctx = canvas.getContext("2d")!;
      ctx.fillStyle = FLAT;
      ctx.fillRect(0, 0, w, h);
      const body = await new Promise<Blob | null>((done) => canvas.toBlob(done));
      const address = `/api/upload?name=${name}.png&kind=map-image&pack=worldmap`;
      // The path the table gave the picture, which is what a map stores as its image.
      return (await (await fetch(address, { method: "POST", body })).json()).asset.path as string;
    },
    { ...SIZE, name, FLAT },
  );

/** The DM's editor with a map of its own. */
async function openEditor(open: Open, table: Table, more: Partial<WorldMapState> = {}, options = {}) {
  const page = await open(`/worldmap.html?key=${table.dmKey}`, options);
  const image = await upload(page, `map${Date.now()}`);
  // What a test passes in comes last and replaces the empty lists.
  const data = { v: 1, image, ...SIZE, reveals: [], pins: [], groups: [], ...more };
  // Sent with the cookies of the page's context, past the editor, which is already open and has to
  // take up the new map by itself.
  await page.request.post("/api/worldmap", { data });
  await expect(page.locator(".wm-status")).toContainText("3000×2000");
  await expect.poll(() => brightest(page)).toBeGreaterThan(60); // nothing can be drawn before the picture shows
  return page;
}

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
/**
 * The word boundary keeps a word that merely ends in "saved", such as "unsaved", from matching.
 */
const saved = (page: Page) => expect(page.locator(".wm-status")).toContainText(/\bsaved/);

/** Where a point of the picture lies on the page while all of it shows. */
async function placeOf(page: Page, x: number, y: number) {
  // The picture is fitted into the stage and centred. On a stage of 1200×1000 the scale is
  // min(0.4, 0.5) = 0.4, the picture is 800 high with 100 free above it, and its middle (1500,
  // 1000) lies at 600, 500 from the stage's corner. After a zoom or a pan the result is wrong.
  const box = (await page.locator(".wm-stage").boundingBox())!;
  const s = Math.min(box.width / SIZE.w, box.height / SIZE.h);
  return { x: box.x + (box.width - SIZE.w * s) / 2 + x * s, y: box.y + (box.height - SIZE.h * s) / 2 + y * s };
}

/** Pulls the mouse over the picture. */
async function pull(page: Page, ...points: [x: number, y: number][]) {
  // The button goes down at the first point and up after the last, so a single point makes a
  // click.
  for (const [i, point] of points.entries()) {
    const { x, y } = await placeOf(page, ...point);
    await page.mouse.move(x, y, { steps: 5 });
    if (!i) await page.mouse.down();
  }
  await page.mouse.up();
}

/** Whether the map itself shows at a point of the picture, or fog. */
async function seenAt(page: Page, ...points: [x: number, y: number][]): Promise<string> {
  const box = (await page.locator(".wm-stage").boundingBox())!;
  const spots = await Promise.all(points.map((point) => placeOf(page, ...point)));
  return page.evaluate(
    ({ spots, box }) => {
      const canvas = document.querySelector<HTMLCanvasElement>(".wm-stage canvas")!;
      // Pixels are read from a 2D copy, which works whatever kind of context the stage's canvas
      // was given.
      const copy = Object.assign(document.createElement("canvas"), { width: canvas.width, height: canvas.height });
      const ctx = copy.getContext("2d", { willReadFrequently: true })!;
      ctx.drawImage(canvas, 0, 0);
      // Canvas pixels for each pixel of the page: a canvas 2048 wide in a box of 1024 gives 2.
      // Without it, a dense screen would be read at the wrong spot.
      const ratio = canvas.width / box.width;
      const isClear = ({ x, y }: { x: number; y: number }) =>
        (ctx.getImageData((x - box.x) * ratio, (y - box.y) * ratio, 1, 1).data[0] ?? 0) > 150;
      // One word for each point in the order given, so a whole picture of the state compares as
      // one string.
      return spots.map((spot) => (isClear(spot) ? "clear" : "fog")).join(" ");
    },
    { spots, box },
  );
}

/** The red of the brightest spot on the stage, after the next frame. */
const brightest = (page: Page) =>
  page.evaluate(async () => {
    // Two frames, since the page's own drawing may be queued behind the first of these callbacks;
    // by the second it has had its turn.
    await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    const canvas = document.querySelector<HTMLCanvasElement>(".wm-stage canvas")!;
    const copy = Object.assign(document.createElement("canvas"), { width: canvas.width, height: canvas.height });
    const ctx = copy.getContext("2d", { willReadFrequently: true })!;
    ctx.drawImage(canvas, 0, 0);
    const { data } = ctx.getImageData(0, 0, copy.width, copy.height);
    // The data runs red, green, blue, alpha, so every fourth value from 0 on is a red one. The
    // opaque alpha of 255 would otherwise win each time.
    return data.reduce((most, value, i) => (i % 4 === 0 && value > most ? value : most), 0);
  });

test("players see what the DM reveals, and nothing of it before", async ({ open, table }) => {
  test.slow(); // three windows, one of them watched in every frame
  const dm = await openEditor(open, table);
  const phone = await joinTable(open, table, "Mira", {
    at: APP,
    // Whatever the phone ever showed of the map that it should not have.
    before: (page) =>
      page.addInitScript(() => {
        // Set up before the page's own scripts run, so the watch covers the first frame too. The
        // counter and the switch live on globalThis, where the test can read and set them later.
        const seen = Object.assign(globalThis, { mapSeen: 0, mayShow: false });
        const look = () => {
          const canvas = document.querySelector<HTMLCanvasElement>(".wm-stage canvas");
          if (canvas?.width && !seen.mayShow) {
            // Shrunk to 64×128 to keep the look at every frame cheap. A red above 90 cannot be
            // fog, which stays under 60, and each such pixel adds to the count.
            const copy = Object.assign(document.createElement("canvas"), { width: 64, height: 128 });
            const ctx = copy.getContext("2d", { willReadFrequently: true })!;
            ctx.drawImage(canvas, 0, 0, 64, 128);
            const { data } = ctx.getImageData(0, 0, 64, 128);
            for (let i = 0; i < data.length; i += 4) if ((data[i] ?? 0) > 90) seen.mapSeen++;
          }
          // Queues itself again for the next frame until the test allows the map to show.
          if (!seen.mayShow) requestAnimationFrame(look);
        };
        requestAnimationFrame(look);
      }),
  });
  await phone.getByRole("button", { name: "Close" }).first().tap();
  await phone.getByRole("tab", { name: "World" }).tap();
  const display = await open(`/worldmap.html?role=table&key=${table.dmKey}`);
  type Spot = [x: number, y: number];
  const [a, b, c]: [Spot, Spot, Spot] = [
    [600, 600],
    [1500, 600],
    [1500, 1000],
  ];
  // Both windows of the players' side must agree, and each is polled until the change has reached
  // it.
  const all = (what: string) =>
    Promise.all([phone, display].map((page) => expect.poll(() => seenAt(page, a, b, c)).toBe(what)));
  // Time for a wrong frame to turn up; the fog alone would be found at once and prove little.
  await phone.waitForTimeout(1000);
  await all("fog fog fog");
  expect(await phone.evaluate(() => (globalThis as unknown as { mapSeen: number }).mapSeen)).toBe(0);
  // Ends the watch before the first reveal, after which the map is supposed to show.
  await phone.evaluate(() => Object.assign(globalThis, { mayShow: true }));

  // The first rectangle uncovers all three spots.
  await press(dm, "Rect");
  await pull(dm, [200, 200], [2500, 1800]);
  // The button shows the mode in force, and pressing it changes to the other. The second rectangle
  // therefore hides b and c, while a at x = 600 lies outside it.
  await press(dm, "Reveal");
  await pull(dm, [1000, 300], [2000, 1700]);
  // Back to revealing; the brush stroke at y = 1000 uncovers c again but not b at y = 600.
  await press(dm, "Hide");
  await press(dm, "Brush");
  await pull(dm, [1450, 1000], [1550, 1000]);
  await all("clear fog clear");

  // A set of shapes that one press switches.
  const first = await placeOf(dm, ...a);
  await press(dm, "Groups");
  await press(dm, "Select");
  await dm.getByLabel("Name of the group").fill("The chart");
  // Spot a lies in the first rectangle alone, so one shape is selected. The name field must keep
  // the focus, or what is typed next would go elsewhere.
  await dm.mouse.click(first.x, first.y);
  await expect(dm.getByLabel("Name of the group")).toBeFocused();
  await press(dm, "Save 1 selected");
  // Switches the group off. Without the first rectangle a is fog, b stays fog, and c remains clear
  // through the brush stroke; Undo brings the group back.
  await press(dm, "Revealed");
  await all("fog fog clear");
  await press(dm, "Undo");
  await all("clear fog clear");
});

test("what is hidden again leaves no trace, however the map is moved", async ({ open, table }) => {
  // Two areas, the whole picture and a square in it, each revealed and then hidden: r0, h0, r1,
  // h1. The order matters, because a later shape covers an earlier one and the end must be fog
  // everywhere.
  const shapes = [
    { x: 0, y: 0, ...SIZE },
    { x: 500, y: 500, w: 700, h: 700 },
  ].flatMap((area, i) => [
    { id: `r${i}`, t: "rect" as const, ...area },
    { id: `h${i}`, t: "rect" as const, m: "hide" as const, ...area },
  ]);
  await openEditor(open, table, { reveals: shapes });
  const page = await open(`/worldmap.html?role=player&key=${table.playerKey}`);
  await page.locator(".wm-stage canvas").waitFor();
  await expect.poll(() => brightest(page)).toBeGreaterThan(24); // the fog is there
  for (let step = 0; step < 16; step++) {
    // Scattered but repeatable places within 1280×800; step 1 is at 397, 211 and turns the wheel
    // by -900. Odd steps turn the wheel and even ones drag.
    await page.mouse.move((step * 397) % 1280, (step * 211) % 800);
    if (step % 2) await page.mouse.wheel(0, step % 4 === 1 ? -900 : 500);
    else {
      await page.mouse.down();
      await page.mouse.move((step * 599) % 1280, (step * 331) % 800);
      await page.mouse.up();
    }
    // Looked at after every step, since a thin rim of the map might show at one zoom only. Fog
    // alone stays between 24 and 60.
    expect(await brightest(page), `step ${step}`).toBeLessThan(60);
  }
});

test("a device that loses its canvases shows nothing hidden, and then the map again", async ({
  open,
  table,
  playwright,
}) => {
  test.slow(); // software is slow at it
  const viewport = { width: 1800, height: 1200 }; // the picture itself shows, and none of its smaller copies
  const { context, fail, close } = await openWithGraphics(playwright, table, viewport);
  await openEditor(open, table);
  const page = await open(`/worldmap.html?role=player&key=${table.playerKey}`, { context });
  await expect.poll(() => brightest(page)).toBeGreaterThan(24); // the fog is there
  await fail();
  const seen: number[] = [];
  // The wheel goes one notch to and fro, so a frame is drawn while the view hardly changes. Each
  // look is remembered, including those made by the poll below.
  const look = async () => {
    await page.mouse.wheel(0, seen.length % 2 ? -1 : 1); // a frame
    seen.push(await brightest(page));
    return seen.at(-1);
  };
  for (let i = 0; i < 20; i++) await look();
  await expect.poll(look).toBeGreaterThan(24);
  // Darkness is allowed while the canvases are gone, but no look from the failure to the return of
  // the fog may have caught the map.
  expect(Math.max(...seen)).toBeLessThan(60);
  await close();
});

test("a pin is placed, named, moved and read", async ({ open, table }) => {
  const page = await openEditor(open, table, {
    reveals: [{ id: "r", t: "rect", x: 0, y: 0, ...SIZE }],
  });
  // Reads the table's copy and not the editor's, so each check also proves that the change was
  // saved.
  const stored = async () => {
    const { pins } = (await (await page.request.get("/api/worldmap")).json()) as WorldMapState;
    return pins.map(({ name, x, revealed }) => [name, x, revealed]);
  };
  await press(page, "Pin");
  await pull(page, [500, 500]);
  await pull(page, [1500, 1500]); // the first one got no name, and goes
  // Typed without a click: the new pin's name field has to have the focus already.
  await page.keyboard.type("Harrowgate");
  await page.getByPlaceholder("note for players").fill("The bell rings for floods.");
  await page.getByPlaceholder("DM note").fill("Cursed.");
  await page.getByRole("button", { name: "green" }).click();
  await page.getByLabel("visible to players").check();
  await press(page, "Save");
  await saved(page);
  // A precision of -1 allows a difference of less than 5, because the mouse cannot hit a picture
  // unit exactly. The list of one also shows that the nameless pin is gone.
  await expect.poll(stored).toEqual([["Harrowgate", expect.closeTo(1500, -1), true]]);
  await pull(page, [1500, 1500], [2000, 1500]);
  await expect.poll(stored).toEqual([["Harrowgate", expect.closeTo(2000, -1), true]]);
  await press(page, "Undo");
  await expect.poll(stored).toEqual([["Harrowgate", expect.closeTo(1500, -1), true]]);
  await press(page, "Pan");
  await pull(page, [1500, 1500]);
  // The texts of name, note and DM note stand in separate elements and run together here. The
  // player view further down must lack the last of them.
  await expect(page.locator(".wm-tip")).toHaveText("HarrowgateThe bell rings for floods.DM: Cursed.");
  await press(page, "Player view");
  await pull(page, [1500, 1500]);
  await expect(page.locator(".wm-tip")).toHaveText("HarrowgateThe bell rings for floods.");

  const phone = await joinTable(open, table, "Mira", { at: APP });
  await phone.getByRole("button", { name: "Close" }).first().tap();
  await phone.getByRole("tab", { name: "World" }).tap();
  // The tap has to wait until the map is drawn on the phone.
  await expect.poll(() => seenAt(phone, [100, 100])).toBe("clear");
  const fingers = await fingersOn(phone);
  await fingers.tap(await placeOf(phone, 1500, 1500));
  await expect(phone.locator(".wm-tip")).toHaveText("HarrowgateThe bell rings for floods.");
});

test("fingers draw, and two of them zoom without leaving a mark", async ({ open, table }) => {
  // A page is opened just to get at its browser, from which a context of a tablet's kind is made.
  // That one knows no base address unless it is given here.
  const context = await (await open("/connect.html"))
    .context()
    .browser()!
    .newContext({
      ...{ viewport: { width: 1024, height: 768 }, hasTouch: true, isMobile: true, deviceScaleFactor: 2 },
      baseURL: `http://localhost:${table.port}`,
    });
  const page = await openEditor(open, table, {}, { context });
  // Without a number in the status this gives NaN, which equals no count, so a poll simply goes
  // on.
  const shapes = async () => Number(/(\d+) shapes/.exec((await page.locator(".wm-status").textContent()) ?? "")?.[1]);
  const fingers = await fingersOn(page);
  const at = (x: number, y: number) => placeOf(page, x, y);
  await press(page, "Poly");
  for (const [x, y] of [
    [500, 500],
    [1500, 500],
  ] as const)
    await fingers.tap(await at(x, y));
  // The first of two fingers has set a corner, which goes again.
  const [one, two] = [await at(2500, 1700), await at(300, 1700)];
  // One finger sets down, a second joins, they move a little and leave one after the other. None
  // of this may stay behind as a corner.
  await fingers.touch(one);
  await fingers.touch(one, two);
  await fingers.touch({ x: one.x + 1, y: one.y }, two);
  await fingers.touch({ x: one.x + 1, y: one.y });
  await fingers.touch();
  const corner = await at(1000, 1500);
  // Both taps are sent without waiting in between, so they arrive as a double tap, which closes
  // the shape.
  await Promise.all([fingers.tap(corner), fingers.tap(corner)]);
  await expect.poll(shapes).toBe(1);
  await saved(page);
  const map = (await (await page.request.get("/api/worldmap")).json()) as WorldMapState;
  // Three corners: the two taps and the double tap, which counts once. A fourth would be left over
  // from the two fingers.
  expect(map.reveals).toMatchObject([{ t: "poly", pts: { length: 3 } }]);

  await press(page, "Brush");
  await fingers.touch(one);
  await fingers.touch({ x: one.x - 80, y: one.y });
  // The second finger arrives in the middle of a stroke, and the stroke is dropped, so the count
  // stays at 1. The pull with one finger afterwards does count.
  await fingers.touch({ x: one.x - 80, y: one.y }, two);
  await fingers.touch();
  expect(await shapes()).toBe(1);
  await fingers.pull([one, { x: one.x - 100, y: one.y }]);
  await expect.poll(shapes).toBe(2);
  await context.close();
});

test("another picture starts a new map, unless it cannot be shown", async ({ open, table }) => {
  const pins = [{ id: "p", x: 9, y: 9, name: "Harrowgate", note: "", pnote: "", color: "#e05548", revealed: true }];
  const page = await openEditor(open, table, { pins }, { expects: [/404/] });
  const other = await upload(page, "other");
  const stored = async () => (await (await page.request.get("/api/worldmap")).json()) as WorldMapState;
  const before = await stored();
  await press(page, "Map…");
  // A name with a folder in it is turned down before any question is asked, unlike the missing
  // file below, which is tried only after the second press.
  await page.getByLabel("File name").fill("maps/x.jpg");
  await press(page, "Load");
  await expect(page.locator(".wm-card .told")).toHaveText(
    "Just the filename — the file must sit directly in worldmap\\.",
  );
  await page.getByLabel("File name").fill("nowhere.jpg");
  await press(page, "Load");
  // The same button asks for a second press under a new label, since a new picture clears what was
  // drawn.
  await press(page, "Sure? (resets reveals)");
  await expect(page.locator(".wm-card .told")).toHaveText(
    'Could not load "worldmap/nowhere.jpg" — your current map was kept.',
  );
  await saved(page);
  expect(await stored()).toEqual(before);

  const choice = page.getByLabel("Pictures of this table").locator("option", { hasText: "other" });
  await page.getByLabel("Pictures of this table").selectOption((await choice.textContent()) ?? "");
  await press(page, "Use");
  await press(page, "Sure? (resets reveals)");
  // The new picture begins without the old pin, whose place would mean nothing on it.
  await expect.poll(stored).toMatchObject({ image: other, pins: [] });
  await expect(page.locator(".wm-card")).toBeHidden();
});

test("the last edits go out as the window closes, and wait for a table that is away", async ({ open, table }) => {
  const page = await openEditor(open, table, {}, { expects: [/503/, /save failed/] });
  const count = async () => {
    const map = (await (await page.request.get("/api/worldmap")).json()) as WorldMapState;
    return map.reveals.length;
  };
  await press(page, "Rect");
  // Refuses the saving of the map only; undefined lets every other request through to the table.
  table.intercept(({ method, path }) =>
    method === "POST" && path === "/api/worldmap" ? { refuse: { status: 503, body: { error: "busy" } } } : undefined,
  );
  await pull(page, [200, 200], [900, 900]);
  await expect(page.locator(".wm-status")).toHaveText(/SAVE FAILED — busy$/);
  table.intercept(null);
  // Nothing is drawn in between, so the save that goes through now is the editor's own new
  // attempt.
  await saved(page);
  expect(await count()).toBe(1);
  await pull(page, [1200, 200], [1900, 900]);
  // Leaves at once, without waiting for the save. The request may land after the next page has
  // loaded, hence the poll.
  await page.goto("/connect.html");
  await expect.poll(count).toBe(2);
});

test("a damaged map is restored from a backup", async ({ open, table }) => {
  const page = await openEditor(open, table, {}, { expects: [/409/, /404/] });
  const backups = [{ name: "backup-1.json", when: 0, reveals: 12, pins: 3 }];
  let isDamaged = true;
  table.intercept(({ method, path }) => {
    // Just the reading of the map is refused. The restore goes to the real table, which has no
    // backup of that made-up name, so the first attempt fails.
    if (!isDamaged || method !== "GET" || path !== "/api/worldmap") return;
    return { refuse: { status: 409, body: { backups } } };
  });
  await page.reload();
  await expect(page.locator(".wm-status")).toHaveText("the saved world map file is damaged");
  await expect(page.locator(".wm-card li")).toContainText("backup-1.json · 12 revealed · 3 pins");
  await press(page, "Restore");
  await expect(page.locator(".wm-card .told")).toContainText("Not restored: ");
  isDamaged = false;
  // The restore is now answered as done, while reading the map reaches the table again and finds
  // the stored one of 3000×2000.
  table.intercept(({ path }) => (path.endsWith("restore") ? { refuse: { status: 200, body: {} } } : undefined));
  await press(page, "Restore");
  await expect(page.locator(".wm-status")).toContainText("3000×2000");
  await expect(page.locator(".wm-card")).toBeHidden();
});

test("a phone asks again for a map that did not load", async ({ open, table }) => {
  await openEditor(open, table, { reveals: [{ id: "r", t: "rect", x: 0, y: 0, ...SIZE }] });
  const phone = await joinTable(open, table, "Mira", { at: APP, expects: [/worldmap[^/]*\.js/] });
  let isThere = false;
  // In place before the World tab is tapped, because the map's script is fetched only then. The
  // route stays, and the flag decides anew at each request.
  await phone.route(/worldmap[^/]*\.js/, (route) => (isThere ? route.continue() : route.abort()));
  await phone.getByRole("button", { name: "Close" }).first().tap();
  await phone.getByRole("tab", { name: "World" }).tap();
  await expect(phone.getByText("The world map is not available yet.")).toBeVisible();
  isThere = true;
  await phone.getByRole("button", { name: "Try again" }).tap();
  await phone.locator(".wm-stage").waitFor();
  // The script's arrival is not enough: the revealed map itself must show after the second try.
  await expect.poll(() => seenAt(phone, [100, 100])).toBe("clear");
});
