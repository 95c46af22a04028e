import type { Page } from "@playwright/test";
import type { BusMessage } from "../src/core/bus/types";
import { expect, type Open, type OpenOptions, test } from "./page";
import type { WindowKit } from "./pages/window";

declare const kit: WindowKit;

const token = (id: string, gx = 1) => ({ id, name: id, cells: 1 as const, color: "#fff", gx, gy: 1 });
const send = (page: Page, msg: BusMessage) => page.evaluate((sent) => kit.bus.send(sent), msg);
const tokens = (page: Page) => page.evaluate(() => kit.board.minis.map(({ id, gx }) => [id, gx]));
const times = (page: Page, t: string) =>
  page.evaluate((type) => kit.heard.filter(({ msg }) => msg.t === type).length, t);

/** Opens windows that the table lets in. */
const joined = (open: Open, key: string) => (role: string, options?: OpenOptions) =>
  open(`/window.html?role=${role}&key=${key}`, options);
const isUp = (page: Page) => page.waitForFunction(() => kit.bus.linkState() === "up");

test("windows of one device and of others hear each message once, and agree after a cut", async ({ open, table }) => {
  test.slow(); // three pages and a broken connection
  const dmWindow = joined(open, table.dmKey);
  let cut = () => {};
  const isCut = new Promise<void>((done) => {
    cut = done;
  });
  const dm = await dmWindow("dm");
  const display = await dmWindow("table", { context: dm.context() });
  await Promise.all([dm, display].map(isUp));
  await send(display, { t: "state:full", s: await display.evaluate(() => kit.board) });

  // The phone's stream breaks when the test says so, and cannot come back at once.
  let streams = 0;
  table.intercept(async ({ path }) => {
    if (path !== "/api/events") return undefined;
    streams++;
    if (streams === 1) return { lose: "answer", late: 3000 };
    if (streams === 2) await isCut;
    return undefined;
  });
  const phone = await joined(open, table.playerKey)("player", { plain: true, expects: [/events/] });
  await isUp(phone);
  await send(dm, { t: "mini:add", mini: token("ogre") });
  for (const page of [dm, display, phone]) await expect.poll(() => tokens(page)).toEqual([["ogre", 1]]);
  await phone.waitForFunction(() => kit.bus.linkState() === "lost");
  await send(dm, { t: "mini:move", id: "ogre", gx: 7, gy: 1 });
  await expect.poll(() => tokens(display)).toEqual([["ogre", 7]]);
  expect(await tokens(phone)).toEqual([["ogre", 1]]);
  cut();
  await expect.poll(() => tokens(phone)).toEqual([["ogre", 7]]);
  await expect.poll(() => phone.evaluate(() => kit.returns.length)).toBe(1);
  for (const page of [dm, display, phone]) expect(await times(page, "mini:add")).toBe(1);
  expect(await times(display, "mini:move")).toBe(1);
});

test("a phone behind a proxy that holds streams back polls after 8 s", async ({ open, table }) => {
  test.slow();
  table.intercept(({ path }) => (path === "/api/events" ? { silence: true } : undefined));
  const phone = await joined(open, table.playerKey)("player", { plain: true, expects: [/falls back to polling/] });
  const start = Date.now();
  await phone.waitForFunction(() => kit.bus.transport() === "polling", null, { timeout: 20_000 });
  expect(Date.now() - start).toBeGreaterThan(6000);
  await expect
    .poll(() => {
      table.tell({ t: "cc:rec", state: "recording" });
      return times(phone, "cc:rec");
    })
    .toBeGreaterThan(0);
});

test("a message that the table does not take is reported in words", async ({ open, table }) => {
  const phone = await joined(open, table.playerKey)("player", { expects: [/api\/bus/, /server refused/] });
  await isUp(phone);
  const roll = (note: string): BusMessage => ({
    t: "roll:report",
    who: "",
    expr: "",
    total: 1,
    rolls: [],
    kind: "",
    note,
  });
  await send(phone, { t: "ping", gx: 1, gy: 1 });
  await expect.poll(() => phone.evaluate(() => kit.failed)).toEqual(["ping: only the DM can do that"]);
  table.intercept(({ path }) => (path === "/api/bus" ? { refuse: { status: 500 } } : undefined));
  await send(phone, roll("a"));
  await expect
    .poll(() => phone.evaluate(() => kit.failed.at(-1)))
    .toBe("roll:report: the table did not accept it (500)");
});

test("the session document survives a lost save, and a bar says that it is not saved", async ({ open, table }) => {
  const device = joined(open, table.dmKey);
  const first = await device("dm", { expects: [/session/] });
  const save = (page: Page, value: string) =>
    page.evaluate(async (text) => {
      const section = kit.sessionSection("board", "flow_board");
      await section.ready();
      section.save(text);
    }, value);
  await save(first, "one");
  await expect.poll(() => first.evaluate(() => kit.sessionRev())).toBe(2);
  table.intercept(({ path, method }) =>
    path === "/api/session" && method === "POST" ? { lose: "request" } : undefined,
  );
  await save(first, "two");
  await expect(first.getByRole("alert")).toHaveText(
    "NOT SAVING to the server — the server cannot be reached. The table and the players are not getting anything either. Changes are kept in this browser only; retrying.",
  );
  await first.close();
  table.intercept(null);
  const second = await device("dm", { context: first.context() });
  const value = await second.evaluate(async () => {
    const section = kit.sessionSection("board", "flow_board");
    await section.ready();
    return section.value();
  });
  expect(value).toBe("two");
  await expect.poll(() => second.evaluate(() => kit.sessionRev())).toBe(3);
});

test("the DM uploads a picture and takes it away again; a player may not", async ({ open, table }) => {
  const page = await joined(open, table.dmKey)("dm");
  const phone = await joined(open, table.playerKey)("player", { expects: [/api\/upload/] });
  await isUp(phone);
  const picture = await page.screenshot();
  const upload = async (from: Page) => {
    await from.locator("#file").setInputFiles({ name: "The Cave.PNG", mimeType: "image/png", buffer: picture });
    return from.evaluate(async () => {
      const file = (document.getElementById("file") as HTMLInputElement).files?.[0] as File;
      const steps: number[] = [];
      const options = { pack: "worldmap", kind: "map" as const, onProgress: (part: number) => steps.push(part) };
      return kit.uploadFile(file, options).then(
        (asset) => ({ asset, end: steps.at(-1) }),
        (error) => String(error),
      );
    });
  };
  expect(await upload(phone)).toBe("Error: uploads need the DM key (only the DM can do that)");
  const path = "assets/worldmap/The Cave.png";
  expect(await upload(page)).toMatchObject({ end: 1, asset: { path, kind: "map-image", w: 1280, h: 800 } });
  await expect.poll(() => times(phone, "assets:updated")).toBe(1);
  const status = (from: Page) => from.evaluate(async (url) => (await fetch(url)).status, path);
  expect(await status(phone)).toBe(200);
  await page.evaluate((url) => kit.deleteAsset(url), path);
  expect((await page.request.get(`/${path}`)).status()).toBe(404);
});

test("a DM who opens the players' link leads in one window and plays in another", async ({ open, table }) => {
  const player = await open(`/index.html?key=${table.dmKey}`);
  await player.goto(`/?key=${table.playerKey}`);
  const dm = await open("/index.html", { context: player.context() });
  const role = (page: Page) => page.evaluate(async () => (await (await fetch("/api/whoami")).json()).role);
  expect([await role(player), await role(dm)]).toEqual(["player", "dm"]);
  await table.characters.save("kim", { name: "Kim" }, "another phone", false);
  expect(await dm.evaluate(async () => (await fetch("/api/characters?id=kim")).status)).toBe(200);
});
