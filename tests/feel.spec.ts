import type { Page } from "@playwright/test";
import type { HapticName, SoundName } from "../src/feel/feel";
import type { DevicePrefs } from "../src/feel/prefs";
import type { ThrownRoll } from "../src/feel/tray";
import { expect, type OpenOptions, test } from "./page";
import type { FeelKit } from "./pages/feel";

type Probe = typeof globalThis & { kit: FeelKit; ended: string[]; endedAt: number; buzzes: number[][] };

/** The page with these preferences, a clock that the flow turns, and a note of every vibration. */
const withPrefs = (prefs: Partial<DevicePrefs>): OpenOptions => ({
  before: async (page: Page) => {
    await page.addInitScript((stored) => {
      if (!localStorage.getItem("jwp_prefs")) localStorage.setItem("jwp_prefs", JSON.stringify(stored));
      const buzzes: number[][] = [];
      Object.assign(globalThis, { buzzes, ended: [] });
      navigator.vibrate = (pattern) => buzzes.push([...(typeof pattern === "number" ? [pattern] : pattern)]) > 0;
    }, prefs);
    await page.clock.install({ time: 0 });
  },
});
const QUIET = { diceAnim: true, diceSound: false };

/** Throws a roll, and notes when and how its promise resolves. */
const play = (page: Page, name: string, res: ThrownRoll, kind = "save") =>
  page.evaluate(
    ([name, res, kind]) => {
      const { kit, ended } = globalThis as Probe;
      void kit.play(res, kind).then((thrown) => {
        ended.push(`${name}: ${thrown}`);
        Object.assign(globalThis, { endedAt: performance.now() });
      });
    },
    [name, res, kind] as const,
  );
const isOn = (page: Page) => page.evaluate(() => document.body.classList.contains("tray-on"));
const ended = (page: Page) => page.evaluate(() => (globalThis as Probe).ended);
const buzzes = (page: Page) => page.evaluate(() => (globalThis as Probe).buzzes.splice(0).map((b) => b.join("-")));

/** How long the throw goes on from now, ms. */
async function timeLeft(page: Page): Promise<number> {
  const now = await page.evaluate(() => performance.now());
  await page.clock.runFor(3000);
  return page.evaluate((now) => (globalThis as Probe).endedAt - now, now);
}

/** Expects a time, to a frame or two. */
const expectTime = (got: number, ms: number) => expect(Math.abs(got - ms), `${got} ms for ${ms}`).toBeLessThan(40);

test("a throw takes its time, longer for a natural 20, and a tap cuts it short", async ({ open }) => {
  const page = await open("/feel.html", withPrefs(QUIET));
  await page.clock.pauseAt(10_000);
  const card = page.locator("#rollCard");

  await play(page, "plain", { expr: "1d20+2", rolls: [10], total: 12 });
  expect(await isOn(page)).toBe(true);
  await expect(card).toHaveCSS("opacity", "0");
  await expect(card).toBeVisible(); // for a screen reader
  expectTime(await timeLeft(page), 1500);
  await expect(card).toHaveCSS("opacity", "1");
  await expect(page.locator("#diceTray")).toBeHidden();

  await play(page, "natural", { expr: "1d20+2", rolls: [20], total: 22 });
  expectTime(await timeLeft(page), 1920);

  await play(page, "tapped", { expr: "8d6", rolls: [1, 2, 3, 4, 5, 6, 1, 2], total: 24 }, "damage");
  await page.clock.runFor(300);
  await page.mouse.click(200, 200);
  expectTime(await timeLeft(page), 340);
  expect(await ended(page)).toEqual(["plain: true", "natural: true", "tapped: true"]);
});

test("a device that falters still shows the dice fly", async ({ open }) => {
  const page = await open("/feel.html", withPrefs({ ...QUIET, haptics: false }));
  await page.evaluate(() => (globalThis as Probe).kit.loadTray());
  await page.clock.pauseAt(10_000);
  await play(page, "late", { expr: "1d6", rolls: [3] });
  await page.clock.runFor(20);
  await page.clock.fastForward(400); // one frame for all that time
  expectTime(await timeLeft(page), 1450);
  await play(page, "asleep", { expr: "1d6", rolls: [3] });
  await page.clock.runFor(20);
  await page.clock.fastForward(60_000);
  expectTime(await timeLeft(page), 600);
});

test("a new throw takes the old one's place, and whatever follows the dice waits for the last", async ({ open }) => {
  const page = await open("/feel.html", withPrefs({ ...QUIET, haptics: false }));
  await page.evaluate(() => (globalThis as Probe).kit.loadTray());
  await page.clock.pauseAt(10_000);
  await play(page, "first", { expr: "1d20", rolls: [4], total: 4 });
  await page.evaluate(() => void (globalThis as Probe).kit.moment("Stable", "Three successes", "good"));
  await page.clock.runFor(1000);
  await play(page, "typed", { expr: "1d20", rolls: [4], phys: true });
  await play(page, "misfit", { expr: "2d6", rolls: [1, 2, 3] });
  await play(page, "second", { expr: "14d20", rolls: Array(14).fill(7), total: null });
  expect(await ended(page)).toEqual(["typed: false", "misfit: false", "first: true"]);
  await page.clock.runFor(1400);
  await expect(page.locator("#jwMoment")).toHaveCount(0);
  await page.clock.runFor(200);
  await expect(page.getByText("Three successes")).toBeVisible();
  await page.evaluate(() => void (globalThis as Probe).kit.moment("Dead"));
  await expect(page.locator("#jwMoment")).toHaveText("Dead");
  await page.clock.runFor(1850);
  await expect(page.locator("#jwMoment")).toBeVisible();
  await page.clock.runFor(100);
  await expect(page.locator("#jwMoment")).toBeHidden();
});

test("a throw that cannot be drawn gives the page back", async ({ open }) => {
  const page = await open("/feel.html", { ...withPrefs(QUIET), expects: [/the dice could not be drawn/] });
  await page.evaluate(() => {
    CanvasRenderingContext2D.prototype.fill = () => {
      throw new Error("out of memory");
    };
  });
  await play(page, "broken", { expr: "1d6", rolls: [3] });
  await expect.poll(() => ended(page)).toEqual(["broken: true"]);
  expect(await isOn(page)).toBe(false);
});

test("dice that are long in coming give the page back", async ({ open }) => {
  const { before } = withPrefs(QUIET);
  const hold = async (page: Page) => {
    await page.route(/\/scene\.js/, () => {}); // never answered
    await before?.(page);
  };
  const page = await open("/feel.html", { before: hold });
  await play(page, "waiting", { expr: "1d6", rolls: [3] });
  expect(await isOn(page)).toBe(true);
  await expect.poll(() => ended(page)).toEqual(["waiting: true"]);
  expect(await isOn(page)).toBe(false);
});

test("a tick never cuts a longer buzz, and a longer one always starts", async ({ open }) => {
  const page = await open("/feel.html", withPrefs({ diceSound: false }));
  const buzz = (...names: HapticName[]) =>
    page.evaluate((names) => {
      for (const name of names) (globalThis as Probe).kit.haptic(name);
    }, names);
  await page.clock.pauseAt(10_000);
  await buzz("tap", "tap", "crit", "bounce");
  await page.clock.runFor(100);
  await buzz("select", "damage");
  await page.clock.runFor(130);
  await buzz("settle");
  expect(await buzzes(page)).toEqual(["8", "8", "30-40-30-40-90", "40-30-60", "18"]);
  await page.evaluate(() => (globalThis as Probe).kit.setPref("haptics", false));
  await buzz("crit");
  expect(await buzzes(page)).toEqual([]);
});

test("every sound is heard as loud as the device wants, and none when it is off", async ({ open }) => {
  const page = await open("/feel.html", withPrefs({ diceSound: false }));
  await page.mouse.click(5, 700); // wakes the audio where there is any
  const names: SoundName[] = ["tap", "roll", "bounce", "settle", "crit", "fumble", "damage", "heal", "heartbeat"];
  names.push("success", "fail", "turn", "levelup", "page");
  const peaks = await page.evaluate(async (names) => {
    const { kit } = globalThis as Probe;
    const rate = 22_050;
    const made: OfflineAudioContext[] = [];
    // The sounds go to a buffer, a second for each.
    globalThis.AudioContext = class extends OfflineAudioContext {
      constructor() {
        super(1, rate * (names.length + 2), rate);
        made.push(this);
      }
    } as unknown as typeof AudioContext;
    kit.unlockAudio();
    kit.sound("crit");
    const whileOff = made.length;
    kit.setPref("diceSound", true);
    for (const [i, name] of names.entries()) kit.sound(name, { delay: i });
    kit.setPref("volume", 0);
    kit.sound("crit", { delay: names.length });
    kit.setPref("volume", 0.7);
    kit.sound("crit", { delay: names.length + 1, gain: 2 });
    const heard = (await made[0]?.startRendering())?.getChannelData(0) ?? new Float32Array();
    const peak = (_: unknown, i: number) => Math.max(...heard.subarray(i * rate, (i + 1) * rate).map(Math.abs));
    return { whileOff, contexts: made.length, at: Array.from({ length: names.length + 2 }, peak) };
  }, names);
  expect([peaks.whileOff, peaks.contexts]).toEqual([0, 1]);
  const [mute = 1, loud = 0] = peaks.at.splice(names.length);
  for (const [i, peak] of peaks.at.entries()) expect(peak, names[i]).toBeGreaterThan(0.01);
  for (const [i, peak] of peaks.at.entries()) expect(peak, names[i]).toBeLessThan(0.9);
  expect(mute).toBeLessThan(0.002);
  expect(loud).toBeGreaterThan(peaks.at[names.indexOf("crit")] ?? 1);
});

test("hit points count to their new figure, unless a newer one is written", async ({ open }) => {
  const page = await open("/feel.html", {
    before: async (page) => {
      await page.addInitScript(() => Object.defineProperty(Navigator.prototype, "webdriver", { get: () => false }));
      await page.clock.install({ time: 0 });
    },
  });
  await page.clock.pauseAt(10_000);
  const figure = page.locator("#hdrHP");
  await page.getByRole("button", { name: "Hit" }).click();
  await expect(figure).toHaveText("8/35"); // for a screen reader, before it counts
  await expect(page.locator("#hdrHPWrap")).toHaveClass(/hp-dmg/);
  await page.clock.runFor(100);
  await expect(figure).toHaveText(/^1\d\/35$/);
  await page.evaluate(() => {
    const figure = document.getElementById("hdrHP");
    (globalThis as Probe).kit.stopCount(figure);
    if (figure) figure.textContent = "8+5/35";
  });
  await page.clock.runFor(1000);
  await expect(figure).toHaveText("8+5/35");
  await expect(page.locator("#hdrHPWrap")).not.toHaveClass(/hp-dmg/);
  await page.getByRole("button", { name: "Heal" }).click();
  await page.clock.runFor(600);
  await expect(figure).toHaveText("17/35");
});

test("the page takes the device's look, and what storage holds wrongly is left out", async ({ open }) => {
  const before = (page: Page) =>
    page.addInitScript(() => {
      const odd = { theme: "Light", textSize: "larger", volume: 2, haptics: "false", diceColor: "slate", extra: 1 };
      if (!localStorage.getItem("jwp_prefs")) localStorage.setItem("jwp_prefs", JSON.stringify(odd));
    });
  const page = await open("/feel.html", { before });
  const root = page.locator("html");
  const bars = page.locator('meta[name="theme-color"]');
  await expect(root).toHaveAttribute("data-theme", "dark");
  await expect(root).toHaveAttribute("data-text", "larger");
  const changed = await page.evaluate(() => {
    const { kit } = globalThis as Probe;
    const heard: string[] = [];
    const stop = kit.onPrefs(({ theme }) => heard.push(theme));
    const was = kit.getPrefs();
    const took = [
      kit.setPref("volume", 1.01),
      kit.setPref("haptics", "false" as never),
      kit.setPref("toString" as never, true as never),
      kit.setPref("theme", "system"),
      kit.setPref("textSize", "normal"),
    ];
    stop();
    kit.setPref("volume", 0);
    return { was, took, heard, stored: localStorage.getItem("jwp_prefs") };
  });
  expect(changed.was).toEqual({
    theme: "dark",
    textSize: "larger",
    diceAnim: false, // a browser that is driven by a flow
    diceSound: true,
    haptics: true,
    volume: 0.7,
    diceColor: "slate",
  });
  expect(changed.took).toEqual([false, false, false, true, true]);
  expect(changed.heard).toEqual(["system", "system"]);
  expect(JSON.parse(changed.stored ?? "")).toMatchObject({ theme: "system", volume: 0, diceColor: "slate" });
  await expect(root).not.toHaveAttribute("data-theme");
  await expect(root).not.toHaveAttribute("data-text");
  await expect(bars).toHaveAttribute("content", "#131617");
  await page.emulateMedia({ colorScheme: "light" });
  await expect(bars).toHaveAttribute("content", /^#ECEEEA$/i);
  expect(await page.evaluate(() => (globalThis as Probe).kit.palette().ground)).toMatch(/^#ECEEEA$/i);
});
