import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { Page } from "@playwright/test";
import type { AxeResults } from "axe-core";
import { PROBE } from "../src/apps/solo/adventure.fixture";
import type {} from "../src/apps/solo/main"; // what it puts on the page
import { expect, type OpenOptions, test } from "./page";
import { openCharacter } from "./phones";
import { fingersOn } from "./touch";

const AXE = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

// The machine is slow on purpose, and a hero's numbers need all the rules.
test.describe.configure({ timeout: 120_000 });

const toast = (page: Page) => page.locator("#jwToast");
const dialog = (page: Page) => page.getByRole("dialog").last();
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name }).last();
const press = (page: Page, name: string | RegExp) => button(page, name).click();
const tab = (page: Page, name: string) =>
  page.getByRole("navigation", { name: "Sections" }).getByRole("button", { name }).click();
const scene = (page: Page) => page.getByRole("article").getByRole("heading", { level: 2 }).first();
const news = (page: Page) => page.locator(".so-last");
const seed = (page: Page, n: number) => page.evaluate((n) => globalThis.__solo?.seed(n), n);

async function openSolo(open: (path: string, options?: OpenOptions) => Promise<Page>, options?: OpenOptions) {
  const page = await open("/solo.html", options);
  await page.waitForFunction(() => globalThis.__solo?.S.ready);
  return page;
}

async function importText(page: Page, text: string) {
  await press(page, "Import");
  await dialog(page).getByRole("textbox").fill(text);
  await dialog(page).getByRole("button", { name: "Import" }).click();
}

test("four taps lead to the first choice, and the story tells what was noticed", async ({ open }) => {
  const page = await openSolo(open, { device: "phone" });
  for (const name of ["Play The Salt Stair", "A ready-made hero", "Torva Redmane", "Begin"])
    await button(page, name).tap();
  await expect(scene(page)).toHaveText("Ten gold for a quiet night");
  await expect(scene(page)).toBeFocused();

  // The second tap of a double tap lands on the next page, where nobody has read anything yet.
  const quay = button(page, /^Walk along the quay/);
  await quay.scrollIntoViewIfNeeded();
  const { x, y, width, height } = (await quay.boundingBox())!;
  const fingers = await fingersOn(page);
  const at = { x: x + width / 2, y: y + height / 2 };
  await fingers.lookAndTap(at);
  await page.waitForTimeout(150);
  await fingers.tap(at);
  await expect(scene(page)).toHaveText("Who is awake");
  expect(await page.locator("#pane-play").evaluate((pane) => pane.scrollTop)).toBe(0);
  await button(page, /^Knock at the customs house/).tap();
  await expect(scene(page)).toHaveText("Sergeant Dorr");

  await seed(page, 1);
  await button(page, /^Ask how Tull drowned/).tap();
  await button(page, "Continue").tap();
  await expect(scene(page)).toHaveText("The rope does not end here");
  await expect(news(page)).toContainText("That is how many men he has.");
  await tab(page, "Journal");
  await expect(page.getByRole("list", { name: "Journal entries" })).toContainText("That is how many men he has");

  // In the den, without salt.
  await page.evaluate(() => {
    const { S, redraw } = globalThis.__solo!;
    S.run!.scene = "den";
    redraw();
  });
  await tab(page, "Play");
  const salt = page.getByRole("group", { name: "What do you do?" }).getByRole("button").first();
  await expect(salt).toBeDisabled();
  await expect(salt).toContainText("You have nothing here that it wants more than you");
});

test("a check is rolled once, a fight won and a death cheated, and the gold comes home once", async ({ open }) => {
  const page = await openSolo(open);
  await importText(page, PROBE);
  await expect(toast(page)).toHaveText("Imported Probe.");
  await expect(page.getByRole("button", { name: "Play Probe" })).toBeInViewport();
  for (const name of ["Choose a hero", "A quick hero", "Make the hero"]) await press(page, name);
  await expect(toast(page)).toHaveText("Human Fighter is ready to play.");
  await expect(button(page, "Change hero")).toBeFocused();
  await press(page, "Play Probe");
  await press(page, "Begin");
  await expect(scene(page)).toHaveText("Start");

  await seed(page, 1);
  await press(page, /^Look/);
  const card = page.locator(".so-check");
  for (const text of ["1d20 13 + 3 = 16", "Modifier: Wisdom +1, proficiency +2", "Success"])
    await expect(card).toContainText(text);
  const rolled = await card.textContent();
  await page.reload();
  await press(page, "Continue Probe");
  await expect(card).toHaveText(rolled ?? "");
  await press(page, "Continue");

  await seed(page, 1);
  await press(page, /^Hit/);
  await expect(page.getByText("Order:")).toHaveText("Order: you 15 · Dummy 1");
  await press(page, /^Longsword/);
  await expect(page.getByRole("region", { name: "What happened" })).toContainText(
    "Dummy takes 11 slashing damage. Dummy falls.",
  );
  await press(page, "Continue");
  await expect(news(page).getByText("You")).toHaveText(["You earn 50 XP.", "You gain 25 gold."]);

  await page.evaluate(() => {
    globalThis.__solo!.S.run!.hero.hp = 3;
  });
  await press(page, "Rest");
  await expect(dialog(page)).toContainText("You have 1 of 1 and 3 of 12 hit points.");
  await press(page, "Spend a Hit Die");
  await expect(dialog(page)).toContainText(/You have 0 of 1 and (?!3 )\d+ of 12 hit points\./);
  await press(page, "Finish the short rest");

  await press(page, "Fall");
  await seed(page, 42);
  for (const face of [13, 9, 18, 14]) {
    await press(page, "Roll a death saving throw");
    await expect(news(page)).toContainText(`Death saving throw: ${face}.`);
  }
  const end = page.getByRole("region", { name: "A victory" });
  await expect(end).toContainText("You finish with 1 of 12 hit points and 50 XP; +25 gold.");

  await press(page, /^Send Human Fighter back/);
  await expect(dialog(page)).toContainText("That makes 50 XP in all: level 2 takes 300.");
  await press(page, "Only keep it in Solo");
  await expect(toast(page)).toHaveText("Human Fighter is updated in Solo.");
  await press(page, /^Send Human Fighter back/);
  await press(page, "Send to Kestrelon Player");
  await press(page, "Open Human Fighter");
  await expect.poll(async () => (await openCharacter(page))?.coins?.gp).toBe(35);

  // What becomes of the hero there is brought along before the next adventure.
  await press(page, "Level up →");
  await press(page, /^Confirm/);
  await expect.poll(async () => (await openCharacter(page))?.level).toBe(2);
  await expect(page.locator("#charName")).not.toHaveClass(/dirty/);
  await page.goto("/solo.html");
  await press(page, "Play Nine Lamps");
  await press(page, "Update from Kestrelon Player");
  await press(page, "Replace");
  await expect(dialog(page)).toContainText("playing as Human Fighter (Human · Fighter 2 · quick hero)");
  await expect(button(page, "Begin")).toBeVisible();
  await expect(button(page, "Update from Kestrelon Player")).toHaveCount(0);
});

test("an evening by keyboard: saved, taken back, written down, and brought back from a backup", async ({ open }) => {
  const page = await openSolo(open);
  await importText(page, PROBE.replace("{fight: Dummy, ", "{fight: Nobody, ").replace("DC 12, fail: #a", "DC 12"));
  await expect(dialog(page).getByRole("alert")).toHaveText(
    /^That adventure has 2 problems\.\nline 10, scene a: .+\nline 11, scene a: .+$/,
  );
  await page.keyboard.press("Escape");

  for (const name of ["Play Nine Lamps", "A ready-made hero", "Torva Redmane"]) await press(page, name);
  await expect(button(page, "Begin")).toBeFocused();
  await page.getByRole("switch", { name: /^Story mode/ }).check();
  await press(page, "Begin");
  await expect(scene(page)).toBeFocused();
  const first = await scene(page).textContent();
  for (const key of ["Tab", "Tab", "Tab", "Enter"]) await page.keyboard.press(key); // the third choice
  await expect(scene(page)).not.toHaveText(first ?? "");
  await expect(scene(page)).toBeFocused();

  await press(page, /^Save$/);
  await press(page, "Save in slot 2");
  await expect(toast(page)).toHaveText("Saved in slot 2.");
  const second = await scene(page).textContent();
  await press(page, "Take back last choice");
  await expect(scene(page)).toHaveText(first ?? "");
  await press(page, "Add a note");
  await dialog(page).getByRole("textbox").fill("A wrong turn.");
  await press(page, "Add to the journal");
  await press(page, /^Save$/);
  await press(page, "Load slot 2");
  await press(page, /^Load$/);
  await expect(scene(page)).toHaveText(second ?? "");

  // A question half typed is still there when something else is added beside it.
  await tab(page, "Oracle");
  await press(page, "New journal");
  await press(page, "Start");
  const question = page.getByRole("textbox", { name: "A yes-or-no question" });
  await question.fill("Is it far?");
  await page.getByRole("textbox", { name: "Write in the journal" }).fill("Rain.");
  await press(page, "Add to the journal");
  await expect(page.getByRole("list", { name: "Journal" })).toHaveText("Rain.");
  await expect(question).toHaveValue("Is it far?");

  const download = page.waitForEvent("download");
  await press(page, "Menu");
  await press(page, "Back up everything");
  const backup = await (await download).path();
  await tab(page, "Library");
  await press(page, "Change hero");
  await press(page, "Remove Torva Redmane");
  await press(page, /^Remove$/);
  await expect(dialog(page)).toContainText("No heroes yet.");
  await page.keyboard.press("Escape");
  const chooser = page.waitForEvent("filechooser");
  await press(page, "Menu");
  await press(page, "Restore from a backup");
  await (await chooser).setFiles(backup);
  await expect(dialog(page)).toContainText("It holds 5 records");
  await press(page, /^Restore$/);
  await expect(toast(page)).toHaveText("Restored.");
  await press(page, "Continue Nine Lamps");
  await expect(scene(page)).toHaveText(second ?? "");
});

for (const [device, theme] of [
  ["phone", "dark"],
  ["desktop", "light"],
] as const) {
  test(`no screen shuts anyone out, on a ${device}`, async ({ open }) => {
    const page = await openSolo(open, { device, theme });
    const devtools = await page.context().newCDPSession(page);
    await devtools.send("Emulation.setCPUThrottlingRate", { rate: 1 }); // the examination itself need not be slow
    await page.evaluate(AXE);
    const check = async (screen: string) => {
      const found = await page.evaluate(async () => {
        const { axe } = globalThis as unknown as { axe: { run: (options: object) => Promise<AxeResults> } };
        // The hero's strip and the foes are named by what they are, and say their figures beside it.
        const { violations } = await axe.run({ rules: { "label-content-name-mismatch": { enabled: false } } });
        const grave = violations.filter(({ impact }) => impact === "serious" || impact === "critical");
        return grave.map(({ id, nodes }) => `${id}: ${nodes[0]?.html.slice(0, 160)} ${nodes[0]?.failureSummary}`);
      });
      expect(found, screen).toEqual([]);
    };
    /** Examines a sheet and closes it. */
    const sheet = async (opener: string | RegExp, title: string) => {
      await press(page, opener);
      await expect(page.getByRole("dialog", { name: title })).toBeVisible();
      await check(title);
      await page.keyboard.press("Escape");
    };

    await check("library without a hero");
    await press(page, "Play The Salt Stair");
    await check("no heroes");
    await press(page, "A ready-made hero");
    await press(page, "Torva Redmane");
    await press(page, "Begin");
    await expect(scene(page)).toBeVisible();
    await check("scene");
    await sheet("Add a note", "Add a note");
    await sheet(/^Save$/, "Save slots");
    if (device === "phone") await sheet("Open Torva Redmane's sheet", "Torva Redmane");
    await page.evaluate(() => {
      const { S, redraw } = globalThis.__solo!;
      S.run!.scene = "den";
      redraw();
    });
    await press(page, /^Drive it off/);
    await expect(page.getByRole("heading", { name: /^Fight/ })).toBeVisible();
    await check("fight");
    await tab(page, "Journal");
    await check("journal");
    await tab(page, "Library");
    await sheet("Change hero", "Heroes");
    await sheet("Details for The Salt Stair", "The Salt Stair");
    await sheet("Menu", "Menu");
    await tab(page, "Oracle");
    await press(page, "New journal");
    await press(page, "Start");
    await press(page, "Someone");
    await check("oracle");
  });
}
