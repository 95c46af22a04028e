/*
 * Builds, weighs, saves and runs encounters in the Build section, then tries the generators, rules
 * search and dice under Tools. Unlike a helper that clicks, press only returns a locator, so each
 * test chooses between tap on a phone, click on a desktop, or an expectation. An encounter sent by
 * someone else is placed in the app's localStorage inbox before the page's own scripts run.
 * Generated names, prices and rolls differ between runs, so those checks use patterns or read the
 * value from the page first.
 */
import type { Page } from "@playwright/test";
import { expect, type OpenOptions, test } from "./page";

const tab = (page: Page, name: string) =>
  page.getByRole("navigation", { name: "Sections" }).getByRole("button", { name });
/**
 * The last match is taken because a dialog's confirming button can share its name with the one
 * that opened it, as with Rename.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).last();
const meter = (page: Page) => page.locator(".dm-meter");
const toast = (page: Page) => page.locator("#jwToast");
const dialog = (page: Page) => page.getByRole("dialog").last();

/** The app is opened with an encounter in its hands. */
const openedWith = (payload: object): OpenOptions => ({
  before: (page) =>
    page.addInitScript((payload) => {
      // Init scripts run on every load, reloads included. The flag in sessionStorage lasts as long
      // as the tab, so the encounter is delivered once.
      if (sessionStorage.getItem("sent")) return;
      sessionStorage.setItem("sent", "1");
      const text = JSON.stringify({ kestrelon: "link", v: 1, kind: "encounter", title: "", payload });
      const item = { name: "a.kestrelon.json", mime: "application/json", text, at: Date.now() };
      // The inbox is a list of items, and each item's text is itself JSON, so the link is encoded
      // twice.
      localStorage.setItem("vnapp.suite.inbox.dm", JSON.stringify([item]));
    }, payload),
});

test("an encounter is built on a phone, weighed, saved, renamed and run", async ({ open }) => {
  const page = await open("/dm.html", { device: "phone" });
  await tab(page, "Build").tap();
  await press(page, "Add monsters").tap();
  await dialog(page).getByRole("searchbox").fill("skeleton");
  const add = press(page, "Add to the encounter: Skeleton");
  // The dialog has to stay open between taps, as the same button is used four times.
  for (let i = 0; i < 4; i++) await add.tap();
  await expect(toast(page)).toHaveText("Skeleton added to the encounter.");
  await press(page, "Close").tap();
  // Four skeletons at 50 XP make 200, doubled for a group of four: 400 lies between easy at 300
  // and medium at 600.
  await expect(meter(page).locator("header")).toHaveText("Easy400 adjusted XP");
  const ruler = meter(page).getByRole("img", {
    name: "Difficulty: Easy. Easy from 300, medium from 600, hard from 900",
  });
  // The whole number stands for the band and the fraction for the way through it: 1 + (400 - 300)
  // / (600 - 300).
  await expect(ruler).toHaveAttribute("style", "--at: 1.333"); // a third of the way from easy to medium
  await expect(meter(page)).toContainText("Budget: easy 300 · medium 600 · hard 900 · deadly 1,600");
  // The multiplier only weighs the difficulty; what the party earns stays at the plain 200.
  await expect(meter(page)).toContainText(
    "200 XP x 2 for 4 monsters against 4 heroes (assumed). The party earns 200 XP.",
  );

  await press(page, "Save the encounter").tap();
  // No name was typed, so the app makes one from the contents and the difficulty.
  await expect(toast(page)).toHaveText('Saved "4 Skeleton (easy)".');
  await press(page, "4 Skeleton (easy), Easy. Options.").tap();
  await press(page, "Rename").tap();
  await dialog(page).getByRole("textbox", { name: "Name" }).fill("The ossuary wakes");
  await press(page, "Rename").tap();
  // The open draft has the new name too, and keeps it.
  await expect(page.getByRole("heading", { name: "Editing: The ossuary wakes" })).toBeVisible();
  // Five skeletons weigh 250 x 2 = 500, still below 600, so the saved line must go on saying Easy.
  await press(page, "One more Skeleton").tap();
  await press(page, "Save changes").tap();
  await expect(toast(page)).toHaveText('Saved "The ossuary wakes".');
  // This locator has to match a single button, so the check also fails if saving made a second
  // entry instead of changing the first.
  await expect(page.getByRole("button", { name: /Options\.$/ })).toHaveText("The ossuary wakesEasy · 5 Skeleton");

  await press(page, "Run The ossuary wakes in Fight").tap();
  await expect(tab(page, "Fight")).toHaveAttribute("aria-current", "page");
  await expect(page.getByText("Skeleton 5", { exact: true })).toBeVisible();
});

test("a small party feels one monster more, and a suggestion lands on what was asked", async ({ open }) => {
  const page = await open("/dm.html");
  await tab(page, "Build").click();
  await page.getByRole("combobox", { name: "How many heroes" }).selectOption("2 heroes");
  await page.getByRole("combobox", { name: "Their level" }).selectOption("level 1");
  await page.getByRole("searchbox").fill("brown bear");
  await press(page, "Add to the encounter: Brown Bear").click();
  // One bear is worth 200 XP, but a party of fewer than three counts the next multiplier up: 200 x
  // 1.5 = 300. Deadly for two heroes of level 1 begins at 200.
  await expect(meter(page).locator("header")).toHaveText("Deadly300 adjusted XP");

  await press(page, "Suggest an encounter").click();
  await press(page, "Hard").click();
  await dialog(page).getByRole("combobox", { name: "Creature type" }).selectOption("Undead");
  await press(page, "Suggest").click();
  // The creatures are picked by chance, so only the leading count and the requested difficulty are
  // checked; the meter then has to agree.
  await expect(toast(page)).toHaveText(/^Suggested: \d.* - hard\.$/);
  await expect(meter(page).locator("header b")).toHaveText("Hard");
  await press(page, "Start over").click();
  await expect(page.getByText("No monsters yet.")).toBeVisible();
});

test("an encounter from another DM is looked at before it is kept", async ({ open }) => {
  // Bog Thing has no count and isn't in the bestiary. It must be named in the dialog without
  // stopping the encounter from being saved.
  const monsters = [{ name: "Goblin", count: 3 }, { name: "Bog Thing" }];
  const page = await open("/dm.html", openedWith({ id: "e1", name: "Reeds", monsters, exit: "The horn sounds." }));
  await expect(dialog(page)).toContainText('Add "Reeds"?');
  await expect(dialog(page)).toContainText("Not in the SRD bestiary on this device: Bog Thing.");
  await press(page, "Save to my encounters").click();
  await expect(press(page, "Run Reeds in Fight")).toBeVisible();
  await expect(tab(page, "Build")).toHaveAttribute("aria-current", "page");
});

test("a name, a price, a rule and a roll are at hand, and a person goes into the notebook", async ({ open }) => {
  const page = await open("/dm.html", { device: "phone" });
  await tab(page, "Tools").tap();
  const made = page.locator(".dm-made");
  await press(page, "Roll").tap();
  await expect(made.locator("p")).toHaveText([/^Look: ./, /^Manner: ./, /^Voice: ./, /^Wants: ./]);
  // The name is random, so it is read here and looked for again after the reload at the end.
  const name = await made.getByRole("heading").innerText();
  await press(page, "Save to the notebook").tap();
  await expect(toast(page)).toHaveText(`Saved "${name}" to the notebook.`);

  await press(page, "Tavern & shop").tap();
  await expect(made).toBeHidden();
  await page.getByRole("combobox", { name: "Settlement" }).selectOption("Large City (10,001+ souls)");
  await press(page, "Roll").tap();
  await expect(made.getByRole("heading")).toHaveText("General Store - Large City");
  await expect(made.getByRole("listitem")).toHaveCount(40);
  // Accepts any price from 900 to 1,999 gp, as the amount isn't fixed.
  await expect(made.getByRole("listitem").filter({ hasText: "Spyglass" })).toHaveText(
    /^Spyglassx1 {2}(9\d\d|1,\d{3}) gp$/,
  );

  await press(page, "Rules").tap();
  await press(page, "2014 rules (SRD 5.1)").tap();
  await page.getByRole("searchbox", { name: "Search the rules" }).fill("grappled");
  const first = page.locator(".dm-rules details").first();
  await expect(first.locator("summary").first()).toHaveText("Grappled SRD 5.1");
  await expect(first).toContainText("speed");

  await press(page, "Dice").tap();
  const field = page.getByRole("textbox", { name: /^Any roll/ });
  // Words instead of dice notation must bring the alert. The anchored pattern for the recent rolls
  // below also shows that this attempt left no entry.
  await field.fill("four dice");
  await press(page, "Roll").tap();
  await expect(page.getByRole("alert")).toHaveText("That is not a roll this app can read. Try 2d6+3, or 1d20+5.");
  await press(page, "Advantage").tap();
  await field.fill("d20+2");
  await field.press("Enter");
  // The bonus and the total run together in the text: 12 and 5 with advantage read "[12, 5] +
  // 214", which is + 2 and then 14.
  await expect(page.getByRole("list", { name: "Recent rolls" })).toHaveText(
    /^d20\+2 with advantage · \[\d+, \d+\] \+ 2\d+$/,
  );

  // The printing is remembered, and the person is in the notebook.
  await page.reload();
  await tab(page, "Tools").tap();
  await press(page, "Rules").tap();
  await expect(press(page, "2014 rules (SRD 5.1)")).toHaveAttribute("aria-pressed", "true");
  await tab(page, "Prep").tap();
  await press(page, "Notebook").tap();
  await expect(page.getByText(name)).toBeVisible();
});
