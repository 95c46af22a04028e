/*
 * Plays whole evenings of the DM app's fight screen in a real browser: damage, turns, undo, two
 * windows at once, a dragon's limited actions, a backup, and keyboard focus. The tests begin with
 * openWith, which writes a campaign and its party into the "dm" store from one page and then opens
 * the app in the same browser context, because storage belongs to the context. Passing that
 * context on to another page is also how a test reopens the app or adds a second window. The
 * helpers find controls by their accessible names, so rewording a label in the app breaks the
 * tests that press it.
 */
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { BrowserContext, Locator, Page } from "@playwright/test";
import { expect, type Open, type OpenOptions, test } from "./page";
import type { Kit } from "./pages/frame";

/**
 * Declared for the type checker only. The name is used inside a function given to evaluate, which
 * runs in the browser, where /frame.html has to provide it as a global.
 */
declare const kit: Kit;

// An evening's worth of taps, on a phone that is slow on purpose.
test.describe.configure({ timeout: 90_000 });

/**
 * Kept as source text because it has to run inside the page under test, not in Node.
 */
const AXE = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

/**
 * Current, maximum and temporary hit points all differ, so a mix-up of any two shows in the row
 * text. Here 20 of 30 with 5 temporary reads "20 / 30 +5".
 */
const MIRA = { id: "h1", name: "Mira", ac: 16, hp: { max: 30, cur: 20, temp: 5 }, init: 3, level: 5 };

/** Opens the DM app on a device that has a campaign with this party. */
async function openWith(open: Open, party: object[], options: OpenOptions = {}): Promise<Page> {
  const device = await open("/frame.html", options);
  // The party goes in as an argument because the callback is serialised into the page and can't
  // close over variables from here.
  await device.evaluate(async (party) => {
    const store = kit.openStore("dm");
    await store.set("campaigns", [{ id: "c1", name: "Ashfen", created: "" }]);
    await store.set("party:c1", party);
  }, party);
  // The context comes after the spread, so the app opens on the seeded device even if the options
  // name another.
  return open("/dm.html", { ...options, context: device.context() });
}

const again = (open: Open, context: BrowserContext, options: OpenOptions = {}) =>
  open("/dm.html", { ...options, context });

/**
 * When a dialog repeats the name of a button on the page below, last() takes the one later in the
 * document. Pass exact as false for a label that carries more than the given words; it has no
 * effect on a regular expression.
 */
const press = (page: Page, name: string | RegExp, exact = true): Promise<void> =>
  page.getByRole("button", { name, exact }).last().click();
const tab = (page: Page, name: string) =>
  page.getByRole("navigation", { name: "Sections" }).getByRole("button", { name });
const notes = (page: Page) => page.locator(".dm-notes");
const now = (page: Page) => page.locator(".dm-now");
const row = (page: Page, name: string): Locator => page.getByRole("listitem").filter({ hasText: name });

async function addMonster(page: Page, name: string): Promise<void> {
  await press(page, "Add monsters");
  await page.getByLabel("Search the SRD bestiary").fill(name);
  await press(page, `Add: ${name}`);
  await press(page, "Close");
}

/** One tap from any row to the keys. */
async function damage(page: Page, name: string, digits: string): Promise<void> {
  // The label goes on after the name, so it is matched loosely. The digits are then pressed one at
  // a time: "12" is a press on 1 and a press on 2.
  await press(page, `Hit points of ${name}`, false);
  for (const digit of digits) await press(page, digit);
  await press(page, "Apply damage");
}

async function startFight(page: Page): Promise<void> {
  await press(page, "Start the fight");
  // This press waits for the app to ask for confirmation, so the helper only fits a fight that the
  // app questions before it starts.
  await press(page, "Start anyway");
}

/** Safari keeps nothing of what a page writes to its database as it is left. */
function dropLastWrites() {
  // Serialised into the page as an init script, so everything it needs has to stand inside the
  // function.
  const drop = () => {
    throw new DOMException("as Safari has it", "AbortError");
  };
  // Replacing the method on the prototype also reaches connections that are already open. From
  // pagehide on, each new transaction throws, so a save begun that late is lost.
  addEventListener("pagehide", () => Object.assign(IDBDatabase.prototype, { transaction: drop }), { capture: true });
}

test("a fight goes on where it stood after the page has died, with every step to be taken back", async ({ open }) => {
  const phone: OpenOptions = { device: "phone", before: (page) => page.addInitScript(dropLastWrites) };
  const page = await openWith(open, [MIRA], phone);
  await tab(page, "Fight").click();
  await press(page, "Add the party");
  await addMonster(page, "Wolf");
  await press(page, "Initiative for Wolf", false);
  await press(page, /^Roll it: d20/);
  await startFight(page);
  await damage(page, "Mira", "12");
  // The 5 temporary points go first and the other 7 come off 20, which leaves 13.
  await expect(notes(page)).toHaveText("Mira takes 12 damage (5 from temporary HP): 13 / 30.");
  // Exactly the limit: 13 of the 43 bring Mira to zero, and the remaining 30 equal her maximum.
  await damage(page, "Mira", "43");
  await expect(notes(page)).toContainText("Mira dies outright");
  // There is no pause after the blow, and database writes begun on the way out fail, so the death
  // has to be recovered from something else. The Undo that follows needs the step history to
  // survive as well.
  await page.reload();
  await expect(row(page, "Mira")).toContainText("Dead");
  await press(page, "Undo");
  await expect(row(page, "Mira")).toContainText("13 / 30");

  await press(page, "Actions for Wolf");
  await press(page, "Conditions");
  await press(page, "Prone");
  await press(page, "Add Prone");
  // With two creatures a round is two turns. Starting from the wolf in round 1, four steps reach
  // the wolf in round 3 and the fifth reaches Mira.
  for (let turn = 0; turn < 5; turn++) await press(page, "Next turn");
  await expect(now(page)).toHaveText("Round 3Mira's turn");
  await page.waitForTimeout(400); // the battery lasts that long
  await page.close();

  // A new page in the same context shares its databases and localStorage but has an empty
  // sessionStorage, so the fight can't depend on the old tab.
  const later = await again(open, page.context(), phone);
  await expect(now(later)).toHaveText("Round 3Mira's turn");
  await expect(row(later, "Mira")).toContainText("13 / 30");
  await expect(row(later, "Wolf")).toContainText("Prone");
  await press(later, "Undo");
  await expect(now(later)).toHaveText("Round 3Wolf's turn");
});

test("two windows run one fight, also when one closes in the middle of a change", async ({ open }) => {
  // Only this window loses its late writes; the other one is opened without the script.
  const desk = await openWith(open, [MIRA], { before: (page) => page.addInitScript(dropLastWrites) });
  const other = await again(open, desk.context());
  for (const page of [desk, other]) await tab(page, "Fight").click();
  await press(desk, "Add the party");
  await expect(row(other, "Mira")).toContainText("20 / 30 +5");
  await addMonster(other, "Wolf");
  await expect(row(desk, "Wolf")).toBeVisible();
  // The wolf's menu stays open in this window while the other changes Mira. The later press on
  // Damage works only if that update leaves the menu in place.
  await press(other, "Actions for Wolf");
  await damage(desk, "Mira", "7");
  await expect(row(other, "Mira")).toContainText("18 / 30");
  await press(other, "Damage");
  await press(other, "4");
  await press(other, "Apply damage");
  await damage(desk, "Mira", "8");
  // Closes straight after the blow, with the page's unload handlers allowed to run. Mira's 18 less
  // 8 must still reach the other window, next to the wolf's 11 less 4.
  await desk.close({ runBeforeUnload: true });
  await expect(row(other, "Mira")).toContainText("10 / 30");
  await expect(row(other, "Wolf")).toContainText("7 / 11");
  // The reload shows that both changes were stored and not just held in the window's memory.
  await other.reload();
  await tab(other, "Fight").click();
  await expect(row(other, "Mira")).toContainText("10 / 30");
  await expect(row(other, "Wolf")).toContainText("7 / 11");
});

test("a dragon spends what it has beside the list, and gets it back on its turn", async ({ open }) => {
  const page = await openWith(open, [MIRA]);
  await tab(page, "Fight").click();
  await press(page, "Add the party");
  await addMonster(page, "Adult Black Dragon");
  await press(page, "Initiative for Adult Black Dragon", false);
  // Typed keys must reach the number pad while one of its buttons has the focus: 3, 0 and Enter
  // set an initiative of 30.
  for (const key of ["3", "0", "Enter"]) await page.getByRole("button", { name: "1", exact: true }).press(key);
  await startFight(page);

  const beside = page.getByRole("complementary", { name: "Selected creature" });
  await expect(beside.getByRole("heading", { level: 2 })).toHaveText("Adult Black Dragon");
  await expect(beside.getByRole("heading", { name: "Actions", exact: true })).toBeInViewport();
  await press(page, "Use Acid Breath");
  await press(page, "Next turn");
  await page.getByRole("button", { name: /^Adult Black Dragon,/ }).click();
  // Two of three legendary actions are spent and one is left, so the same button must now be
  // disabled.
  await press(page, "Take it (2)");
  await expect(notes(page)).toHaveText("Adult Black Dragon: 1 of 3 legendary actions left.");
  await expect(page.getByRole("button", { name: "Take it (2)" })).toBeDisabled();

  await press(page, "Next turn");
  // The recharge is a real die roll, so the pattern accepts either outcome.
  await expect(notes(page)).toContainText(/Adult Black Dragon: Acid Breath (does not )?recharges? \(rolled \d/);
  await expect(beside.getByRole("img", { name: "3 of 3 left" }).first()).toBeVisible();
  // An element handle stays tied to this one DOM node, whereas a locator would find a redrawn row
  // again and hide the difference.
  const untouched = await row(page, "Mira").elementHandle();
  await damage(page, "Adult Black Dragon", "9");
  expect(await untouched?.evaluate((line) => line.isConnected)).toBe(true); // a tap draws what it changes

  await page.evaluate(AXE);
  const faults = await page.evaluate(async () => {
    const { axe } = globalThis as unknown as { axe: typeof import("axe-core") };
    // A row is called by its creature's name; what stands under that is its description.
    const { violations } = await axe.run({ rules: { "label-content-name-mismatch": { enabled: false } } });
    // Rule id and first offending element, so that a failed comparison with the empty list says
    // what to look at.
    return violations.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`);
  });
  expect(faults).toEqual([]);
});

test("a backup brings back a campaign that was deleted", async ({ open }) => {
  const page = await openWith(open, [MIRA], { device: "phone" });
  const menu = async (entry: string | RegExp) => {
    await press(page, "Menu");
    await press(page, entry);
  };
  await menu("Backup and restore");
  // The wait is set up before the press; the other way round, a quick download could be missed.
  const [file] = await Promise.all([page.waitForEvent("download"), press(page, "Save a backup file")]);
  await press(page, /^Campaign: Ashfen/, false);
  await press(page, "Delete this campaign");
  await press(page, "Delete it");
  await expect(page.locator("#dmCampaign")).toHaveText("My campaign");

  await menu(/^Import/);
  // The backup goes into the wrong door first: Import has to recognise it and refuse it with an
  // explanation.
  const [mistaken] = await Promise.all([page.waitForEvent("filechooser"), press(page, "Choose a file")]);
  await mistaken.setFiles(await file.path());
  await expect(page.getByRole("alert")).toContainText("backup of every campaign");
  await press(page, "Close");

  await menu("Backup and restore");
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), press(page, "Restore from a backup file")]);
  await chooser.setFiles(await file.path());
  await expect(page.getByRole("dialog")).toContainText("holds 1 campaign: Ashfen. Restoring it replaces");
  await press(page, "Replace and restore");
  await expect(page.locator("#dmCampaign")).toHaveText("Ashfen");
  await tab(page, "Fight").click();
  await press(page, "Add the party");
  await expect(row(page, "Mira")).toContainText("20 / 30 +5");
});

test("at twice the size the keyboard is never where nobody sees it", async ({ open }) => {
  const page = await openWith(open, [MIRA]);
  // As much room as a 1280 by 800 window has at 200% zoom.
  await page.setViewportSize({ width: 640, height: 400 });
  await tab(page, "Fight").click();
  await press(page, "Add the party");
  for (const name of ["Wolf", "Goblin", "Ogre"]) await addMonster(page, name);
  /** What has the focus, when something else lies over it or it is off the screen. */
  const unseen = () =>
    page.evaluate(() => {
      const held = document.activeElement!;
      const { top, bottom, left, width } = held.getBoundingClientRect();
      // elementFromPoint gives the topmost element at a point, or null outside the viewport, and
      // contains(null) is false. Covered and off-screen therefore both count as unseen.
      const isSeen = (y: number) => held.contains(document.elementFromPoint(left + width / 2, y));
      // Tested 3 pixels inside the top and the bottom edge, so a control that is half under a
      // fixed bar is reported too.
      return isSeen(top + 3) && isSeen(bottom - 3) ? "" : `${held.ariaLabel ?? held.textContent}`;
    });
  const walk = async (key: string, steps: number) => {
    const hidden: string[] = [];
    for (let step = 0; step < steps; step++) {
      await page.keyboard.press(key);
      hidden.push(await unseen());
    }
    // The whole walk is finished before the check, so a failure lists each hidden stop and not
    // just the first.
    expect(hidden.filter(Boolean)).toEqual([]);
  };
  await page.getByRole("button", { name: "Add the party" }).focus();
  await walk("Tab", 20);
  await walk("Shift+Tab", 20);

  await press(page, "Initiative for Ogre", false);
  for (const key of ["3", "0", "Enter"]) await page.keyboard.press(key);
  await startFight(page);
  await page.getByRole("button", { name: /^Ogre, their turn/ }).press("Enter");
  await expect(
    page
      .getByRole("dialog")
      .getByRole("button", { name: /^Roll .*Greatclub/ })
      .first(),
  ).toBeFocused();
  expect(await unseen()).toBe("");
  for (const key of ["Enter", "Escape", "Escape"]) await page.keyboard.press(key); // a roll, then out of the sheet
  await expect(page.locator("#dmRoll")).toBeEmpty();
  await expect(now(page)).toHaveText("Round 1Ogre's turn");
});
