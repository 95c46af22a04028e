/*
 * Tries out on frame.html how sheets stack, where the focus goes, and what Back, Escape and an
 * on-screen keyboard do to them. Sheets are found by their exact title, so one can be told from
 * another lying over it. Back is called through a function of the page, whose answer is true when
 * the page had something to close or leave and false when nothing was left.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "./page";

const sheet = (page: Page, title: string) => page.getByRole("dialog", { name: title, exact: true });
/**
 * If the page has no such function this gives undefined, which fails both the checks for true and
 * the one for false.
 */
const back = (page: Page) => page.evaluate(() => globalThis.__jwBack?.());

test("Back closes sheets, then leads to the first tab, then leaves", async ({ open }) => {
  const page = await open("/frame.html", { device: "phone" });
  await expect(page.locator("#jwBoot")).toHaveCount(0);
  await page.getByRole("button", { name: "Fight" }).tap();
  await expect(page.getByRole("heading", { level: 1 })).toHaveText("The fight");

  await page.getByRole("button", { name: "Open a sheet" }).tap();
  const another = sheet(page, "Outer").getByRole("button", { name: "Open another" });
  await expect(another).toBeFocused();
  await another.tap();
  await expect(page.getByRole("textbox", { name: "Name" })).toBeFocused();

  expect(await back(page)).toBe(true);
  // Closing a sheet must give the focus back to the button that opened it, or someone using the
  // keyboard would lose their place.
  await expect(another).toBeFocused();
  expect(await back(page)).toBe(true);
  await expect(page.getByRole("button", { name: "Open a sheet" })).toBeFocused();
  // No sheet is open any more, so this Back moves from the Fight tab to the first one, and only
  // the next finds nothing to do.
  expect(await back(page)).toBe(true);
  await expect(page.getByRole("heading", { level: 1 })).toHaveText("Party");
  expect(await back(page)).toBe(false);
});

test("the keyboard stays in the top sheet, and Escape closes one thing at a time", async ({ open }) => {
  const page = await open("/frame.html");
  await page.getByRole("button", { name: "Fight" }).click();
  await page.getByRole("button", { name: "Open a sheet" }).click();
  await page.getByRole("button", { name: "Roll 8d6" }).click();
  await expect(page.locator("#pdRoot")).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(page.locator("#pdRoot")).toHaveCount(0);
  // One Escape closed the dice alone; the sheet beneath must survive it.
  await expect(sheet(page, "Outer")).toBeVisible();

  for (let press = 0; press < 6; press += 1) {
    await page.keyboard.press("Tab");
    // Past the last control the focus is with the browser itself, which here leaves it on the body.
    const isBehind = await page.evaluate(() => document.activeElement?.matches("body *:not(.jw-sheet *)"));
    // The selector leaves out the body itself, so focus there counts as fine, as does any control
    // in a sheet. Checked after every Tab, since the focus could slip out and come back.
    expect(isBehind).toBe(false);
  }
});

test("a question is answered yes only by its yes button", async ({ open }) => {
  const page = await open("/frame.html");
  const ask = page.getByRole("button", { name: "Delete", exact: true });
  const question = sheet(page, "Delete it?");
  // Kept as functions, because each may run only once the question has been opened again.
  for (const refuse of [
    () => question.getByRole("button", { name: "Cancel" }).click(),
    () => question.getByRole("button", { name: "Close" }).click(),
    () => page.keyboard.press("Escape"),
    () => page.mouse.click(5, 700),
  ]) {
    await ask.click();
    // With the focus on Cancel, a hasty Enter refuses rather than deletes.
    await expect(question.getByRole("button", { name: "Cancel" })).toBeFocused();
    await refuse();
    await expect(page.getByRole("status")).toHaveText("Kept.");
  }
  await ask.click();
  await question.getByRole("button", { name: "Delete" }).click();
  await expect(page.getByRole("status")).toHaveText("Deleted.");
});

test("a sheet stays above the on-screen keyboard", async ({ open }) => {
  const page = await open("/frame.html", { device: "phone" });
  await page.getByRole("button", { name: "About" }).tap();
  const about = sheet(page, "About Kestrelon DM");
  await expect(about.getByRole("link", { name: "Open Kestrelon Codex" })).toBeVisible();
  // No real keyboard appears in the test, so the two values are set by hand: 544 px remain above a
  // keyboard of 300.
  await page.evaluate(() => {
    document.documentElement.style.setProperty("--kb", "300px");
    document.documentElement.style.setProperty("--vvh", "544px");
  });
  const { y = 0, height = 0 } = (await about.boundingBox()) ?? {};
  // The sheet's lower edge has to meet the keyboard's upper one. A sheet without a box counts as 0
  // and fails.
  expect(Math.round(y + height)).toBe(544);
  // Moving up must not push the sheet's top against or past the top of the screen.
  expect(y).toBeGreaterThan(50);
});

test("About names the version, the rules' source and the other apps", async ({ open }) => {
  const page = await open("/frame.html", { theme: "light" });
  await expect(page.locator("html")).toHaveCSS("color-scheme", "light");
  await page.getByRole("button", { name: "About" }).click();
  const about = sheet(page, "About Kestrelon DM");
  await expect(about).toContainText("Version 0.1.0");
  await expect(about).toContainText("SRD 5.2.1");
  await expect(about.getByRole("link", { name: "Open Kestrelon Codex" })).toHaveAttribute("href", "codex.html");
});
