import type { Page } from "@playwright/test";
import { ABILS } from "../src/catalogue/data";
import { expect, type Open, type OpenOptions, test } from "./page";
import { APP, openCharacter } from "./phones";

const tap = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).tap();
const toast = (page: Page) => page.locator("#toast");
const build = (page: Page) => page.getByRole("dialog", { name: "Guided build" });
const title = (page: Page) => build(page).locator(".titled .hint");
const step = (page: Page, label: string) => build(page).locator(".steps").getByText(label, { exact: true }).tap();

/** A phone on which somebody begins their first character. */
async function firstCharacter(open: Open, device: OpenOptions["device"] = "phone"): Promise<Page> {
  const page = await open(APP, { device });
  await page.getByText("free, offline, no account").waitFor();
  await page.getByRole("button", { name: "Create a character" }).filter({ visible: true }).click();
  await build(page).waitFor();
  return page;
}

async function chooseClass(page: Page, name: string, printing = "2024"): Promise<void> {
  await build(page)
    .getByRole("button", { name: /^Class: / })
    .tap();
  await page.getByRole("button", { name: new RegExp(`^${printing}`) }).tap();
  await tap(page, `Choose ${name}`);
}

test("the 2014 printing has an order of its own, and the step passed over comes first", async ({ open }) => {
  const page = await firstCharacter(open);
  await expect(title(page)).toHaveText("Step 1 of 8 · Class");
  await chooseClass(page, "Fighter", "2014");
  await expect(toast(page)).toHaveText(
    "The 2014 printing builds Race first, so the steps are reordered: Race is now step 1.",
  );
  await expect(title(page)).toHaveText("Step 2 of 8 · Class");
  await tap(page, "Race (still to do) ›");
  await expect(title(page)).toHaveText("Step 1 of 8 · Race");

  // Left half-way, it is taken up again where something is missing, after a reload too.
  await tap(page, "Close");
  await page.reload();
  await page.locator("#charName").tap();
  await tap(page, "Modify character");
  await expect(title(page)).toHaveText("Step 1 of 8 · Race");
  expect((await openCharacter(page))?.cls).toBe("Fighter");
});

test("scores follow the rules of their method", async ({ open }) => {
  const page = await firstCharacter(open, "desktop");
  await build(page).locator(".steps").getByText("Abilities").click();
  const score = (name: string) => build(page).getByLabel(name, { exact: true });
  const note = build(page).locator(".method .num");
  await expect(note).toHaveText("0 / 6 assigned");
  await score("STR").selectOption("10");
  await expect(note).toHaveText("1 / 6 assigned");
  await expect(score("STR")).toHaveValue("10");

  const method = score("Method");
  await method.selectOption("Manual");
  await score("STR").click();
  for (const _ of ABILS) {
    await page.keyboard.type("15"); // each field is entered with its score selected
    await page.keyboard.press("Tab");
  }
  await method.selectOption("Point buy");
  await expect(toast(page)).toHaveText("those scores cost 54 of 27 points - point buy starts again from 8s");
  await score("STR").fill("16");
  await expect(build(page)).toContainText("STR must be 8–15 for point buy - this score will not be kept");
  await score("STR").fill("15");
  await score("STR").blur();
  await expect(note).toHaveText("9 / 27 points · 18 unspent");
});

test("another class ends what was chosen for the old one, once the player agrees", async ({ open }) => {
  const page = await firstCharacter(open);
  await chooseClass(page, "Bard");
  await step(page, "Skills");
  for (const skill of ["Arcana", "Stealth", "Athletics"]) await build(page).getByText(skill, { exact: true }).tap();
  await expect(build(page)).toContainText("3 of 3 class picks used");
  await build(page).getByText("History", { exact: true }).tap();
  await expect(toast(page)).toHaveText("only 3 class skill picks, untap one first");
  await step(page, "Spells");
  await build(page).getByRole("button", { name: "Choose…" }).last().tap();
  for (const spell of await page.getByRole("button", { name: /^(Add|Choose) / }).all()) {
    if ((await openCharacter(page))?.spells.prepared.length === 4) break;
    await spell.tap();
  }
  await tap(page, /^Done/);
  const chosen = async () => {
    const { cls, spells, skills } = (await openCharacter(page)) ?? {};
    return { cls, skills, spells: spells?.prepared };
  };
  const before = await chosen();
  expect(before.spells).toHaveLength(4);

  await step(page, "Class");
  await chooseClass(page, "Wizard");
  const question = page.getByRole("dialog", { name: "Change class to Wizard?" });
  await expect(question).toContainText(
    "It clears 4 spells and 2 class skills chosen for the old class (Arcana is kept).",
  );
  await question.getByRole("button", { name: "Cancel" }).tap();
  expect(await chosen()).toEqual(before);
});

test("a name typed last is kept by the tap that goes on", async ({ open }) => {
  const page = await firstCharacter(open);
  for (const next of ["Background", "Race", "Abilities", "Skills", "Gear", "Name"]) await tap(page, `${next} ›`);
  await page.getByRole("textbox", { name: "Name" }).fill("Ilse Marlowe");
  await tap(page, "Review ›");
  await expect(title(page)).toHaveText("Step 8 of 8 · Review");
  await expect(build(page).locator("dd").first()).toHaveText("Ilse Marlowe");
});
