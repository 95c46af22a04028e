import type { Page, Route } from "@playwright/test";
import { expect, test } from "./page";
import type { Library } from "./pages/corpus";

declare const library: Library;

const PAGE = "/corpus.html";
const WORKER = "**/indexer.worker.js";
const ENGINE = "**/engine.js";
const lacks = (route: Route) => route.fulfill({ status: 404 });

/** Starts the corpus, asks at once and again when the spells are there. */
const ask = (page: Page) =>
  page.evaluate(async () => {
    const corpus = library.start();
    const early = corpus.find("spell", "Fireball");
    await corpus.settled("spell");
    const found = await corpus.search("fireboll");
    const asked = await Promise.all([corpus.find("spell", "FIREBALL!"), corpus.find("spell", "Zzz"), corpus.get(-1)]);
    return {
      ...{ mode: corpus.mode, early: await early, asked },
      spells: found?.groups[0]?.rows.map((row) => row.name),
    };
  });

const SPELLS = ["Fireball", "Delayed Blast Fireball"];

test("a worker loads the corpus and answers meanwhile", async ({ open }) => {
  const page = await open(PAGE, { device: "phone" });
  const { early, asked, ...rest } = await ask(page);
  expect(rest).toEqual({ mode: "worker", spells: SPELLS });
  expect(typeof early).toBe("number");
  expect(asked).toEqual([expect.any(Number), -1, null]);
  expect(asked[0]).toBeGreaterThanOrEqual(0);
});

test("the page does the work where there are no workers", async ({ open }) => {
  const page = await open(PAGE, { before: (p) => p.addInitScript("delete globalThis.Worker") });
  expect(await ask(page)).toMatchObject({ mode: "page", spells: SPELLS });
});

test("the page takes over from a worker that cannot start", async ({ open }) => {
  const page = await open(PAGE, { before: (p) => p.route(WORKER, lacks), expects: [/indexer\.worker/] });
  expect(await ask(page)).toMatchObject({ mode: "page", early: null, spells: SPELLS });
});

test("a file that is missing can be tried again", async ({ open }) => {
  const page = await open(PAGE, {
    before: (p) => p.route("**/data/items.json", lacks, { times: 1 }),
    expects: [/items\.json/],
  });
  const seen = await page.evaluate(async () => {
    const corpus = library.start();
    await corpus.settled("item");
    const missing = [await corpus.find("item", "Rope"), corpus.failed.length];
    await corpus.settled("monster");
    while (!corpus.ready) await new Promise((go) => setTimeout(go, 10));
    const failed = [...corpus.failed];
    corpus.retry();
    await corpus.settled("item");
    while (library.told.at(-1)?.op !== "ready") await new Promise((go) => setTimeout(go, 10));
    const errors = library.told.flatMap((m) => (m.op === "progress" && !m.ok ? m.error : []));
    return { missing, failed, errors, left: corpus.failed, found: await corpus.find("item", "Rope") };
  });
  expect(seen).toMatchObject({ missing: [-1, 0], failed: ["items"], errors: ["HTTP 404"], left: [] });
  expect(seen.found).toBeGreaterThanOrEqual(0);
});

test("every question is answered even where the engine cannot load", async ({ open }) => {
  const page = await open(PAGE, {
    before: async (p) => {
      await p.route(WORKER, lacks);
      await p.route(ENGINE, lacks);
    },
    expects: [/indexer\.worker|engine/],
  });
  const seen = await page.evaluate(async () => {
    const corpus = library.start();
    const answers = [corpus.search("wish"), corpus.facets("spell")];
    await corpus.settled("monster");
    answers.push(corpus.search("wish"));
    return { answers: await Promise.all(answers), failed: corpus.failed.length, told: library.told.length };
  });
  expect(seen).toEqual({ answers: [null, null, null], failed: 11, told: 12 });
});
