import { gzipSync } from "node:zlib";
import { expect, test } from "./page";

/** `kb` of script, compressed, once everything has come that a page loads by itself: on a busy machine also what waits 4 s. */
const pages = [
  { path: "/", title: "Kestrelon · Player", kb: 160 },
  { path: "/player.html", title: "Kestrelon · Player", kb: 160 },
  { path: "/dm.html", title: "Kestrelon DM", kb: 118 },
  { path: "/map.html", title: "Kestrelon Map", kb: 64 },
  { path: "/solo.html", title: "Kestrelon Solo", kb: 64 },
  { path: "/codex.html", title: "Kestrelon Codex", kb: 70 },
  { path: "/connect.html", title: "Kestrelon — Join a table" },
];

for (const { path, title, kb = 60 } of pages) {
  test(`${path} opens dark and loads little script`, async ({ open }) => {
    const bodies: Promise<Buffer>[] = [];
    const page = await open(path, {
      device: "phone",
      before: async (page) => {
        page.on("response", (response) => {
          if (response.request().resourceType() !== "script") return;
          const body = response.body();
          body.catch(() => {}); // one that comes after the count ends with the page
          bodies.push(body);
        });
      },
    });
    await expect(page).toHaveTitle(title);
    await expect(page.locator("html")).toHaveCSS("color-scheme", "dark");
    await page.waitForLoadState("networkidle");
    const sent = (await Promise.all(bodies)).reduce((sum, body) => sum + gzipSync(body).length, 0);
    expect(sent).toBeLessThan(kb * 1024);
  });
}

test("an app says what comes before it has its looks and its code", async ({ open }) => {
  const page = await open("/connect.html");
  await page.route(/\.(?:css|js)$/, () => {}); // a slow line: for now they do not come
  await page.goto("/codex.html", { waitUntil: "commit" });
  const painted = () => page.evaluate(() => performance.getEntriesByName("first-contentful-paint").length);
  await expect.poll(painted).toBe(1);
  await expect(page.getByRole("status")).toContainText("opening the codex…");
});

test("only the packaged pages are spaces of the suite", async ({ open }) => {
  const flags = async (path: string) => {
    const page = await open(path);
    return page.evaluate(() => [globalThis.JW_SUITE, globalThis.JW_SPACE, globalThis.JW_JOIN_HREF]);
  };
  expect(await flags("/")).toEqual([undefined, undefined, undefined]);
  expect(await flags("/player.html")).toEqual([true, "player", "connect.html"]);
  expect(await flags("/codex.html")).toEqual([true, "codex", undefined]);
});

test("a hero played on the suite's page is there on the served one", async ({ open }) => {
  const page = await open("/player.html");
  await page.getByRole("button", { name: "Play a ready-made hero" }).click();
  await page.getByRole("button", { name: /^Torva/ }).click();
  await page.locator("#hdrHP").getByText("14/14").waitFor();
  const served = await open("/", { context: page.context() });
  await expect(served.locator("#charNameText")).toHaveText("Torva Redmane");
  await expect(served.locator("#nameGate")).toHaveCount(0);
});

test("the first load after a switch knows its direction, the next does not", async ({ open }) => {
  const page = await open("/dm.html");
  await page.evaluate(() => sessionStorage.setItem("jw.suite.dir", "back"));
  await page.reload();
  await expect(page.locator("html")).toHaveClass(/jw-nav jw-dir-back/);
  // What the browser keeps of a page that is left, it shows again on a step back.
  await page.evaluate(() => dispatchEvent(new Event("pagehide")));
  await expect(page.locator("html")).not.toHaveClass(/jw-nav|jw-dir/);
  await page.reload();
  await expect(page.locator("html")).not.toHaveClass(/jw-nav|jw-dir/);
});

test("the install files and the licences' notice are there", async ({ open, request }) => {
  const page = await open("/");
  expect(await (await request.get(new URL("/NOTICE", page.url()).href)).text()).toContain("SRD 5.2.1");
  const manifest = await (await request.get(new URL("/manifest.webmanifest", page.url()).href)).json();
  for (const icon of manifest.icons) {
    const size = await page.evaluate(async (src) => {
      const image = new Image();
      image.src = src;
      await image.decode();
      return `${image.naturalWidth}x${image.naturalHeight}`;
    }, icon.src);
    expect(size).toBe(icon.sizes);
  }
});

test("over plain http a page without a network is not left for one that cannot open", async ({ open, table }) => {
  const page = await open(`http://table.test:${new URL(table.url).port}/player.html`, {
    expects: [/ERR_INTERNET_DISCONNECTED/],
  });
  await page.getByRole("button", { name: "Close" }).click();
  await page.context().setOffline(true);
  const said = page.waitForEvent("dialog");
  const press = page.getByRole("link", { name: "Open Kestrelon Solo" }).click();
  expect((await said).message()).toContain("cannot open without a connection");
  await (await said).accept();
  await press;
  expect(page.url()).toContain("/player.html");
});
