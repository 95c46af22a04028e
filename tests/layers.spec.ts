/*
 * Checks what is drawn over and around the board: token pictures, handouts, pings, the board's
 * colours and the readout of frame times. Each test opens the same page through `openLayers` with
 * a query that sets it up, then either calls the page's global `kit` from inside the browser or
 * clicks the page's own buttons. Results come back as plain values, because elements cannot leave
 * `page.evaluate`.
 */
import type { Page } from "@playwright/test";
import { expect, type Open, type OpenOptions, test } from "./page";
import type { LayersKit } from "./pages/layers";

/**
 * Used only for casts in callbacks that run in the browser, where `kit` is a global. Those
 * callbacks see no variable of the test except what is passed as an argument.
 */
type Probe = typeof globalThis & { kit: LayersKit };

/** The page once it is all there. */
async function openLayers(open: Open, query: string, options?: OpenOptions): Promise<Page> {
  const page = await open(`/layers.html?${query}`, options);
  // `kit` must not be called before the page sets this attribute, so every test goes through here.
  await page.locator("body[data-ready]").waitFor();
  return page;
}

test("a portrait becomes a token's small picture, or the token goes without", async ({ open }) => {
  const page = await openLayers(open, "still");
  const thumb = (src: string | null) =>
    page.evaluate(async (src) => {
      const { kit } = globalThis as Probe;
      const start = performance.now();
      // `tokenThumb` reports through a callback, with null when there is no picture. Should it
      // never call back, the test would hang here until its time limit.
      const img = await new Promise<string | null>((done) => kit.tokenThumb(src, done));
      if (!img) return { img, waited: performance.now() - start };
      const picture = Object.assign(new Image(), { src: img });
      // Without this wait the canvas could be drawn from an image that is not decoded yet and stay
      // empty.
      await picture.decode();
      const c = document.createElement("canvas").getContext("2d")!;
      c.drawImage(picture, 0, 0);
      // One row of pixels at half the height, four bytes to a pixel. `red` looks at the red byte
      // near the left and the right edge.
      const row = c.getImageData(0, 36, 72, 1).data;
      const red = (x: number) => row[4 * x]! > 200;
      return {
        type: img.slice(0, 23),
        length: img.length,
        size: [picture.width, picture.height],
        red: [red(2), red(69)],
      };
    }, src);
  // Twice as wide as high, and red in its middle half only.
  const wide = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement("canvas"), { width: 256, height: 128 });
    const c = canvas.getContext("2d")!;
    c.fillStyle = "#f00";
    c.fillRect(64, 0, 128, 128);
    return canvas.toDataURL("image/png");
  });
  const made = await thumb(wide);
  // The red square fills the middle 128 of 256 pixels. Cut to the centre, it covers all 72 pixels,
  // so both edges are red; squeezed instead, red would reach only from 18 to 54 and both probes
  // would fail.
  expect(made).toMatchObject({ type: "data:image/jpeg;base64,", size: [72, 72], red: [true, true] });
  expect(made.length).toBeLessThan(16_000);
  // No source, one that is not a data URL, and data that is no real picture: each must be answered
  // within 1.4 seconds, so that a token does not wait on a bad portrait.
  for (const src of [null, "https://a.example/p.png", "data:image/png;base64,AAAA"])
    expect((await thumb(src)).waited).toBeLessThan(1400);
});

/** How the page's only handout is set. */
const card = (page: Page) =>
  page.getByRole("dialog").evaluate((shown) => ({
    label: shown.getAttribute("aria-label"),
    id: shown.getAttribute("data-ho-id"),
    fit: shown.getAttribute("data-ho-fit"),
    parts: [...shown.querySelectorAll("*")].map((part) => part.className),
    size: shown.querySelector<HTMLElement>(".ho-text")?.style.fontSize,
  }));

test("a handout says what it is, and shrinks until the table can read all of it", async ({ open }) => {
  const page = await openLayers(open, "still");
  const give = (words: string, place: "ho-table" | "ho-phone") =>
    page.evaluate(([words, place]) => void (globalThis as Probe).kit.give(words, place), [words, place] as const);
  // The words hold markup on purpose. Read as HTML, the `<b>` would show up as one more entry in
  // `parts`, and the tags would be gone from the text.
  await give("<b>One</b>\nTwo", "ho-phone");
  expect(await card(page)).toMatchObject({
    label: "Handout: The customs lantern",
    id: "h1",
    fit: null,
    parts: ["ho-box", "ho-title", "ho-img", "ho-text"],
  });
  await expect(page.locator(".ho-text")).toHaveText("<b>One</b>\nTwo");

  await give("One\nTwo", "ho-table");
  const parts = ["ho-box ho-row", "ho-img", "ho-words", "ho-title", "ho-text"];
  expect(await card(page)).toMatchObject({ fit: "ok", parts, size: "max(3.2vh, 0.875rem)" });
  // 1,800 characters, far more than fits at the 3.2vh of the short text.
  await give("A long letter. ".repeat(120), "ho-table");
  const long = await card(page);
  expect(long.fit).toBe("ok");
  // Takes the number in front of `vh` out of the `max(…)` expression. If there were none, the
  // result would be NaN and the comparison would fail, so a changed format does not slip through.
  expect(Number(/[\d.]+(?=vh)/.exec(long.size!)?.[0])).toBeLessThan(3);
});

test("a ping marks its spot for eight seconds, each for itself", async ({ open }) => {
  // The clock has to be replaced before the page's scripts run, or their timers would follow real
  // time.
  const page = await openLayers(open, "still", { before: (page) => page.clock.install({ time: 0 }) });
  const ping = (x: number, y: number) =>
    page.evaluate(
      ([x, y]) => {
        const box = (globalThis as Probe).kit.showPing(x, y)?.getBoundingClientRect();
        return box ? [box.x + box.width / 2, box.y + box.height / 2, box.width] : null;
      },
      [x, y] as const,
    );
  // The mark's centre is rounded to whole pixels: 100.4 becomes 100 and 200.6 becomes 201.
  expect(await ping(100.4, 200.6)).toEqual([100, 201, 40]);
  expect(await ping(Number.NaN, 0)).toBeNull();
  await page.clock.runFor(1000);
  await ping(300, 300);
  const marks = page.getByRole("status", { name: "DM ping" });
  await expect(marks).toHaveCount(2);
  // The first ping is now 8,050 ms old and gone, the second only 7,050 ms. Another second brings
  // that one to 8,050 ms as well.
  await page.clock.runFor(7050);
  await expect(marks).toHaveCount(1);
  await page.clock.runFor(1000);
  await expect(marks).toHaveCount(0);
});

test("a board keeps its own colours on a phone with the light theme", async ({ open }) => {
  const page = await openLayers(open, "still", { theme: "light" });
  const ink = () =>
    page.evaluate(() => [
      (globalThis as Probe).kit.BOARD_THEME.ink.toUpperCase(),
      document.documentElement.dataset.theme,
    ]);
  // Both values are needed: the page itself really is light, and the board's ink is still its own.
  expect(await ink()).toEqual(["#E8EAE6", "light"]);
});

test("every scene is drawn, and a page that asks for it shows what its frames cost", async ({ open }) => {
  const page = await openLayers(open, "perf=1");
  const readout = page.locator("#jwPerfHud");
  await expect(readout).toContainText(/dm [\d.]+fps {2}p50 [\d.]+ms {2}p95 [\d.]+ms {2}frames [1-9]\d+\nmap:0/);
  for (const scene of ["crowd", "areas", "fight", "ground", "calibration", "tokens"])
    await page.getByRole("button", { name: scene, exact: true }).click();
  await page.mouse.move(600, 300);
  await page.keyboard.down("Control");
  // The wheel turns while Control is held and the pointer is over the page, the usual gesture for
  // zooming. The readout must still be there afterwards.
  await page.mouse.wheel(0, -300);
  await page.keyboard.up("Control");
  await expect(readout).toContainText("fps");
});
