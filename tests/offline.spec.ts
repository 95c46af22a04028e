import { cp, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { createAdaptorServer } from "@hono/node-server";
import type { Page } from "@playwright/test";
import { serveFiles } from "../server/files";
import { clearSite } from "../tools/version";
import { dice, expect, test } from "./page";
import { SITE, startTable } from "./table";

/** Waits until the page's copy is whole and answers for it. */
const copied = (page: Page) => page.waitForFunction(() => navigator.serviceWorker.controller !== null);

/** The names of the copies, and what the newest holds of some files. */
const copies = (page: Page) => page.evaluate(() => caches.keys());

test("an evening alone goes on when the server is gone", async ({ open }) => {
  test.setTimeout(120_000);
  const table = await startTable();
  const page = await open(`${table.url}/`, {
    device: "phone",
    copy: true,
    expects: [/ERR_CONNECTION_REFUSED/, /^503 for GET .*solo/],
  });
  await copied(page);
  // What the Kit and the Pack look things up in comes in the quiet, unasked.
  const catalogues = () =>
    page.evaluate(async () => {
      const kept = await Promise.all(["items", "monsters"].map((name) => caches.match(`/data/${name}.json`)));
      return kept.every(Boolean);
    });
  await expect.poll(catalogues, { timeout: 60_000 }).toBe(true);
  await table.close();

  await page.getByRole("button", { name: "Play a ready-made hero" }).tap();
  await page.getByRole("button", { name: /^Torva/ }).tap();
  await page.getByRole("button", { name: "Greataxe: ATK +5" }).tap();
  await page.getByRole("tab", { name: "Traits" }).tap();
  await page.getByRole("button", { name: "Rage use 1 of 2, available" }).tap();
  await page.getByRole("tab", { name: "Skills" }).tap();
  await dice(page, [11, 20]);
  await page.getByRole("button", { name: "Roll Perception, +3, proficient" }).tap();
  await expect(page.locator("#rollCard .rc-total")).toHaveText("14");

  await page.getByRole("tab", { name: "Table" }).tap();
  await page.getByRole("button", { name: "Add monster" }).tap();
  await page.getByLabel("Search the bestiary").fill("goblin");
  await page.getByRole("button", { name: "Add Goblin, challenge rating 1/4" }).tap();
  await expect(page.locator("#toast")).toHaveText("added Goblin");
  await page.goto(`${table.url}/?key=x`); // an old link of the DM's
  await page.getByRole("tab", { name: "Traits" }).tap();
  await expect(page.getByRole("button", { name: "Rage use 1 of 2, spent" })).toBeVisible();
  await page.goto(`${table.url}/player.html`); // where the Codex leads
  await expect(page.locator("#charNameText")).toHaveText("Torva Redmane");
  await page.goto(`${table.url}/solo.html`); // never opened here: it says so, and leads back
  await page.getByRole("link", { name: "Back to Kestrelon Player" }).tap();
  await expect(page.locator("#charNameText")).toHaveText("Torva Redmane");
});

/** The folder of the built code, as the pages name it. */
const code = async () => /\/code\/\w+/.exec(await readFile(join(SITE, "index.html"), "utf8"))?.[0] ?? "";

/** A site that can change while it is served, and whose server can fail. */
async function serveCopy() {
  const folder = await mkdtemp(join(tmpdir(), "kestrelon-site-"));
  await cp(SITE, folder, { recursive: true });
  const files = serveFiles([{ at: "", folder }]);
  const failing = new Map<string, number>(); // path -> status
  let building = Promise.resolve(); // nothing is served meanwhile
  const server = createAdaptorServer({
    fetch: async ({ url, headers }) => {
      await building;
      const { pathname } = new URL(url);
      const status = failing.get(pathname);
      if (status) return new Response(null, { status });
      return (await files(pathname, headers)) ?? new Response(null, { status: 404 });
    },
  });
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const { port } = server.address() as { port: number };
  const first = await code();
  /** The same pages by another version's name, wherever the first one stands: as good as any change. */
  const rebuild = async (next: string) => {
    clearSite(folder);
    await cp(SITE, folder, { recursive: true, filter: (path) => !path.endsWith(first) });
    await cp(join(SITE, first), join(folder, "code", next), { recursive: true });
    for (const name of await readdir(folder, { recursive: true })) {
      if (!/\.(?:html|js)$/.test(name) || name.startsWith(first.slice(1))) continue;
      const text = await readFile(join(folder, name), "utf8");
      const other = text.replaceAll(basename(first), next).replace(/(version"?(?: =|:) )"\w+"/i, `$1"${next}"`);
      if (other !== text) await writeFile(join(folder, name), other);
    }
  };
  return {
    url: `http://127.0.0.1:${port}`,
    plainUrl: `http://table.test:${port}`,
    failing,
    /** Builds again, after a change. */
    build: (next: string) => {
      building = rebuild(next);
      return building;
    },
    /** Takes the first version's code away, as happens a week later. */
    forget: () => rm(join(folder, first), { recursive: true }),
    /** Puts another version of the app on the site. */
    async publish(version: string) {
      for (const name of ["index.html", "offline.js"]) {
        const text = await readFile(join(folder, name), "utf8");
        await writeFile(join(folder, name), text.replace(/(version"?(?: =|:) )"\w+"/i, `$1"${version}"`));
      }
    },
    async close() {
      server.close();
      await rm(folder, { recursive: true, force: true });
    },
  };
}

test("an update comes whole or not at all", async ({ open }) => {
  test.setTimeout(120_000);
  const site = await serveCopy();
  const main = `${await code()}/js/apps/player/main.js`;
  const sheet = `${await code()}/styles/player.css`;
  const page = await open(`${site.url}/`, { copy: true, expects: [/^404 for /] });
  await copied(page);
  const [first] = await copies(page);
  const statusOf = (path: string, method = "GET") =>
    page.evaluate(async ([path = "", method]) => (await fetch(path, { method })).status, [path, method]);
  /** Looks for a new version; whether it was put in place. */
  const update = () =>
    page.evaluate(async () => {
      const registration = await navigator.serviceWorker.ready;
      const { installing } = await registration.update().catch(() => registration);
      const worker = installing ?? registration.waiting;
      while (worker && !["activated", "redundant"].includes(worker.state))
        await new Promise((go) => setTimeout(go, 20));
      return worker?.state ?? "none";
    });

  expect(await statusOf("/data/monsters.json")).toBe(200); // large: kept from now on
  for (const status of [503, 429, 401]) {
    site.failing.set(main, status);
    await site.publish(`${status}0000000000000`);
    expect(await update()).toBe("redundant");
    expect(await copies(page)).toEqual([first]);
  }
  site.failing.set(main, 503);
  expect(await statusOf(`${main}?again=1`)).toBe(200); // from the copy
  site.failing.set(sheet, 404);
  expect(await statusOf(`${sheet}?again=1`)).toBe(404); // as the server says
  expect(await statusOf(sheet, "POST")).toBe(404);

  site.failing.clear();
  await site.publish("00000000000000ff");
  expect(await update()).toBe("activated");
  await expect(page.getByText("Kestrelon was updated.")).toBeVisible();
  expect(await copies(page)).toEqual(["kestrelon-shell-00000000000000ff"]);
  await site.close();
  expect(await statusOf("/data/monsters.json")).toBe(200); // carried over
});

test("an update asks the page from before it to reload, and not one that came with it", async ({ open }) => {
  test.setTimeout(120_000);
  const site = await serveCopy();
  const before = await open(`${site.url}/`, { copy: true });
  await copied(before);
  await site.publish("00000000000000ff");
  const after = await open(`${site.url}/`, { copy: true, context: before.context() });
  const bar = { hasText: "Kestrelon was updated." };
  await expect(before.locator(".update-bar", bar)).toBeVisible();
  await expect.poll(() => copies(after)).toEqual(["kestrelon-shell-00000000000000ff"]);
  await expect(after.locator(".update-bar")).toHaveCount(0);
  await site.close();
});

for (const isPlain of [true, false])
  test(`a page goes on with its own version, ${isPlain ? "over plain http" : "with the offline copy"}`, async ({
    open,
  }) => {
    test.setTimeout(120_000);
    const site = await serveCopy();
    const page = await open(`${isPlain ? site.plainUrl : site.url}/`, {
      ...{ device: "phone", copy: true, expects: [/^404 for /, /tab failed|not loaded|failed to load/] },
    });
    if (!isPlain) await copied(page);
    await page.getByRole("button", { name: "Play a ready-made hero" }).tap();
    await page.getByRole("button", { name: /^Torva/ }).tap();
    await expect(page.locator("#hdrHP")).toHaveText("14/14");
    await page.waitForLoadState("networkidle");

    await site.build("00000000ff");
    if (!isPlain) {
      await page.evaluate(async () => (await navigator.serviceWorker.ready).update());
      await expect.poll(() => copies(page), { timeout: 60_000 }).toEqual(["kestrelon-shell-00000000ff"]);
    }
    const bar = page.locator(".update-bar", { hasText: "Kestrelon was updated. Reload to use the new version." });
    await page.getByRole("tab", { name: "Skills" }).tap();
    await expect(page.getByRole("button", { name: "Roll Perception, +3, proficient" })).toBeVisible();
    await expect(bar).toHaveCount(isPlain ? 0 : 1);

    await site.forget();
    await page.getByRole("tab", { name: "Pack" }).tap();
    if (!isPlain) await expect(page.locator("#pane-inventory").getByText("Greataxe")).toBeVisible(); // its copy has it
    await bar.getByRole("button", { name: "Reload" }).tap();
    await page.waitForFunction(() => document.querySelector('script[src*="/code/00000000ff/"]'));
    await expect(page.getByRole("tab", { name: "Pack" })).toHaveAttribute("aria-selected", "true");
    await expect(page.locator("#hdrHP")).toHaveText("14/14");
    await page.close();
    await site.close();
  });
