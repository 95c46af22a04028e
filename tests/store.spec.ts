/*
 * Drives `kit.openStore` in a real page and checks what a store gives back across failures and
 * reloads. The callbacks given to `page.evaluate` run in the browser, so only what they return
 * reaches the assertions. Tests without a database share a flag in sessionStorage, which outlives
 * a reload and is read before the page's own scripts run.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "./page";
import type { Kit } from "./pages/frame";

declare const kit: Kit;

/**
 * The flag counts only at the next load: setting or removing it leaves the running page as it is,
 * so each change needs a reload.
 */
const refuseDatabase = (page: Page) =>
  page.addInitScript(() => {
    if (sessionStorage.getItem("refuse")) Object.defineProperty(globalThis, "indexedDB", { value: undefined });
  });

test("an app keeps its values, apart from the others and in the order of the calls", async ({ open }) => {
  const page = await open("/frame.html");
  const seen = await page.evaluate(async () => {
    const dm = kit.openStore("dm");
    const list = ["a"];
    // Nothing waits for this call, so `["a"]` at the end shows that the value was fixed when `set`
    // was called, before the push.
    void dm.set("list", list);
    list.push("changed later");
    void dm.set("gone", 1);
    void dm.del("gone");
    await kit.openStore("solo").set("list", ["solo"]);
    // A function can't be cloned into the database; `set` answers with an error instead of
    // throwing, and `list` keeps its old value.
    const function_ = await dm.set("list", () => {});
    return { list: await dm.get("list"), all: await dm.all(), never: await dm.read("never"), function_ };
  });
  expect(seen.list).toEqual(["a"]);
  expect(seen.all).toEqual({ list: ["a"] });
  expect(seen.never).toEqual({ ok: true, value: null });
  expect(seen.function_.error).toMatch(/^The app could not save that on this device \(.+\)\.$/);
});

test("what was saved without the database is there once it opens", async ({ open }) => {
  const page = await open("/frame.html", { before: refuseDatabase });
  await page.evaluate(async () => {
    await kit.openStore("map").set("both", "database");
    localStorage.removeItem("kestrelon_kept_map"); // as if the database had never been open
    sessionStorage.setItem("refuse", "1");
  });
  await page.reload();
  await page.evaluate(async () => {
    const store = kit.openStore("map");
    await store.set("both", "fallback");
    await store.set("late", [1, 2]);
    sessionStorage.removeItem("refuse");
  });
  await page.reload();
  const again = () => page.evaluate(async () => kit.openStore("map").all());
  // For `both` the database wins over the later fallback value, while `late`, which only the
  // fallback had, is carried over.
  expect(await again()).toEqual({ both: "database", late: [1, 2] });
  // What is deleted stays so, although the small storage still had a value of its own.
  await page.evaluate(async () => kit.openStore("map").del("both"));
  await page.reload();
  expect(await again()).toEqual({ late: [1, 2] });
});

test("nothing is written over what could not be read", async ({ open }) => {
  const page = await open("/frame.html", { before: refuseDatabase });
  await page.evaluate(async () => {
    await kit.openStore("dm").set("list", ["a", "b"]);
    sessionStorage.setItem("refuse", "1");
  });
  await page.reload();
  const blind = await page.evaluate(async () => {
    const store = kit.openStore("dm");
    const read = await store.read("list");
    sessionStorage.removeItem("refuse");
    return { get: await store.get("list"), read, set: await store.set("list", []) };
  });
  expect(blind).toMatchObject({ get: null, read: { ok: false }, set: { ok: false } });
  await page.reload();
  expect(await page.evaluate(() => kit.openStore("dm").get("list"))).toEqual(["a", "b"]);
});

test("a connection that the system closed is opened again", async ({ open }) => {
  const page = await open("/frame.html");
  const kept = await page.evaluate(async () => {
    const transaction = IDBDatabase.prototype.transaction;
    const store = kit.openStore("dm");
    await store.set("n", 1);
    // The original goes back first, so only one transaction meets a closed connection and the next
    // attempt can succeed.
    IDBDatabase.prototype.transaction = function (...args) {
      IDBDatabase.prototype.transaction = transaction;
      this.close();
      return transaction.apply(this, args);
    };
    const set = await store.set("n", 2);
    return [set, await store.get("n")];
  });
  expect(kept).toEqual([{ ok: true }, 2]);
});
