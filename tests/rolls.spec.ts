/*
 * Drives the page at /rolls.html in a browser with dice whose faces the test sets, and checks the
 * drawer, the result card, the hit point sheet, conditions and settings. A test opens the page
 * through withPrefs, which stores device preferences before the page's scripts run. It then names
 * the coming faces with dice, as pairs of face and sides, and must do so before the press that
 * throws them. Controls are found by their accessible names, so those names are under test too.
 * Where a state cannot be reached by pressing, the test changes it through the kit that the page
 * puts on its global object.
 */
import type { Page } from "@playwright/test";
import type { MessageOf } from "../src/core/bus/types";
import type { DevicePrefs } from "../src/feel/prefs";
import { dice, expect, type OpenOptions, test } from "./page";
import type { RollsKit } from "./pages/rolls";

/**
 * Callbacks given to page.evaluate run in the browser and cannot use values of this module. A type
 * is gone by then, so they may still cast with it.
 */
type WithKit = typeof globalThis & { kit: RollsKit };

const PAGE = "/rolls.html";
/**
 * With the animation off a result can be read right after the press. The card test turns diceAnim
 * on again, because there the wait itself is checked.
 */
const QUIET: Partial<DevicePrefs> = { diceAnim: false, diceSound: false };

/** A device with these preferences. */
const withPrefs = (prefs: Partial<DevicePrefs>, more: OpenOptions = {}): OpenOptions => ({
  ...more,
  // Stands after the spread, so it replaces a before in more. That one is called by hand at the
  // end, once the preferences are registered.
  before: async (page: Page) => {
    await page.addInitScript((stored) => {
      // An init script runs again on every load. Without this check a reload would put the first
      // preferences back, and the settings test could not see that its changes were kept.
      if (!localStorage.getItem("jwp_prefs")) localStorage.setItem("jwp_prefs", JSON.stringify(stored));
    }, prefs);
    await more.before?.(page);
  },
});

const card = (page: Page) => page.locator("#rollCard");
/**
 * For a string, exact asks for the whole name, so "d4" does not also find "1d4-5". Playwright
 * ignores it for a regular expression, which has to bring its own anchors.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).click();
const openDrawer = (page: Page) => press(page, "Dice roller");

test("the drawer adds up typed rolls and remembers every roll", async ({ open }) => {
  const page = await open(PAGE, withPrefs(QUIET, { device: "phone" }));
  await dice(page, [20, 20]);
  await press(page, "Longsword"); // before the drawer was ever open
  await openDrawer(page);
  const drawer = page.getByRole("dialog", { name: "Dice", exact: true });
  // Picks the statistics out of the drawer's hints by their form: a number, then "roll", which
  // fits one roll as well as several.
  const stats = drawer.locator(".hint").filter({ hasText: /^\d+ roll/ });
  const typed = drawer.getByRole("textbox", { name: "dice to roll, like 2d6+1d4+3 or 4d6kh3" });
  const result = drawer.locator("#diceResult");

  await expect(stats).toHaveText("1 roll · d20 average 20.0 · natural 20 ×1 · natural 1 ×0");
  // Empties the history, so that the five rolls below are all that the later statistics count.
  await press(page, "Clear history");
  await expect(drawer.getByText("no rolls yet")).toBeVisible();

  // Each row gives the typed text, the faces, the total and the line shown. In the first the 2 is
  // dropped and 6 + 5 + 3 makes 14. In the second the constant is typed first but shown last, and
  // 4 + 3 makes 7.
  for (const [expr, faces, total, line] of [
    [
      "4d6kh3",
      [
        [2, 6],
        [6, 6],
        [3, 6],
        [5, 6],
      ],
      "14",
      "4d6kh3 [2, 6, 3, 5] keeps 6, 5, 3",
    ],
    ["3+1d6", [[4, 6]], "7", "1d6 [4]  + 3"],
  ] as const) {
    await typed.fill(expr);
    await dice(page, ...faces);
    await typed.press("Enter");
    await expect(result.locator(".dr-total")).toHaveText(total);
    // Compares the raw text, because toHaveText folds white space and would miss the two spaces
    // before "+ 3".
    expect(await result.locator(".dr-line").textContent()).toBe(line);
  }
  for (const face of [20, 1, 14]) {
    await dice(page, [face, 20]);
    await press(page, "d20");
  }
  // Two typed rolls and three d20 make five. The average takes in the d20 alone: (20 + 1 + 14) / 3
  // is 11.67, shown as 11.7.
  const told = "5 rolls · d20 average 11.7 · natural 20 ×1 · natural 1 ×1";
  await expect(stats).toHaveText(told);
  await expect(card(page)).toBeHidden(); // the drawer says it itself
  await page.reload();
  await openDrawer(page);
  await expect(stats).toHaveText(told);

  // More dice than the drawer throws at once: the 25 ends up as 20d20 in the result. As that is
  // not a single d20, the chosen Advantage is left out and the result says so.
  await page.getByRole("spinbutton", { name: "number of dice" }).fill("25");
  await drawer.getByRole("button", { name: "Advantage", exact: true }).click();
  await press(page, "d20");
  await expect(result).toContainText("  Advantage applies to a single d20 - rolled normally");
  await expect(result).toContainText("20d20  [");
  // A d1 lies below the smallest die allowed, d2, so the text is refused and the field marked as
  // invalid.
  await typed.fill("1d1");
  await typed.press("Enter");
  await expect(typed).toHaveAttribute("aria-invalid", "true");
  await expect(drawer.getByText("Not a roll - try 2d6+1d4+3 or 4d6kh3 (60 dice at most, d2 to d100).")).toBeVisible();
});

test("rolls are saved under a name, for one character", async ({ open }) => {
  const page = await open(PAGE, withPrefs(QUIET));
  await openDrawer(page);
  const typed = page.getByRole("textbox", { name: /^dice to roll/ });
  const saved = page.getByRole("group", { name: "Saved rolls" });
  // Saves three rolls, but two remain. The empty name falls back to the roll's own text, and
  // "Smite" takes the place of "smite", since upper and lower case do not tell names apart.
  for (const [expr, name] of [
    ["2d8", "smite"],
    ["1d20 + 5", ""],
    ["3d8", "Smite"],
  ] as const) {
    await typed.fill(expr);
    await press(page, "Save this roll");
    // The keyboard types into whatever has the focus, so the test first waits until the name field
    // has it.
    await expect(page.getByRole("textbox", { name: "Name for this roll" })).toBeFocused();
    await page.keyboard.type(name);
    await page.keyboard.press("Enter");
    await expect(page.getByRole("dialog", { name: "Save this roll" })).toHaveCount(0);
  }
  await expect(saved.locator(".rolls")).toHaveText(["1d20 + 5", "Smite"]);
  await dice(page, [1, 8], [2, 8], [3, 8]);
  // The button's name carries 3d8, which shows that the later roll was kept and not the 2d8 saved
  // first.
  await press(page, "Roll Smite, 3d8");
  // Text of neighbouring elements runs together here: the total 6, the name Smite, then the dice.
  // In the log line below, "3d86" is likewise 3d8 followed by the total 6.
  await expect(page.locator("#diceResult")).toHaveText(/^6Smite3d8 \[1, 2, 3\]/);
  await expect(page.locator(".dice-log li").first()).toHaveText("Mira Tealeaf Smite 3d86");
  await press(page, "Forget Smite");
  await expect(saved.locator(".rolls")).toHaveText(["1d20 + 5"]);

  // Another character opens while the player types the dice of this one's roll.
  await press(page, "I rolled real dice - type what they show");
  await expect(page.getByRole("dialog", { name: "3d8 - re-entered" })).toBeVisible();
  // Puts another record with another id in place while the box for Mira's roll is still open.
  await page.evaluate(() => {
    const { hero, setCharacter } = (globalThis as WithKit).kit;
    setCharacter({ ...hero, id: "Rook", name: "Rook" });
  });
  // One entry for each of the three d8. They would add up to 12, but the total stays 6 and Rook's
  // history stays empty: what is typed for Mira's roll must not land with the character now open.
  for (const _ of [1, 2, 3]) {
    await page.keyboard.type("4");
    await page.keyboard.press("Enter");
  }
  await expect(page.getByRole("dialog", { name: "3d8 - re-entered" })).toHaveCount(0);
  await expect(page.locator("#diceResult .dr-total")).toHaveText("6");
  await expect(page.getByText("no rolls yet")).toBeVisible();
  await expect(saved).toHaveText("Type a roll and press Save to keep it here.");
});

test("the drawer keeps the keys to itself and gives them back", async ({ open }) => {
  const page = await open(PAGE, withPrefs(QUIET));
  const fab = page.getByRole("button", { name: "Dice roller" });
  await fab.focus();
  await page.keyboard.press("Enter");
  await expect(page.getByRole("button", { name: "d4", exact: true })).toBeFocused();
  await expect(fab).toHaveAttribute("aria-expanded", "true");
  // The d4 is the first stop in the drawer and Clear history the last. Going back from the first
  // must wrap to the last, and Tab must wrap forward again, so the focus never slips to the page
  // behind.
  await page.keyboard.press("Shift+Tab");
  await expect(page.getByRole("button", { name: "Clear history" })).toBeFocused();
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  const again = page.getByRole("button", { name: "I rolled real dice - type what they show" });
  // Presses on the button itself, which also leaves the focus there. That is where it must return
  // when the box closes.
  await again.press("Enter");
  const box = page.getByRole("dialog", { name: "1d4 - re-entered" });
  await expect(box).toBeVisible();
  await expect(box.getByRole("button", { name: "Roll for me" })).toHaveCount(0);
  // One Escape closes one layer: the box goes, while the drawer stays open beneath it.
  await page.keyboard.press("Escape"); // the box's
  await expect(box).toHaveCount(0);
  await expect(again).toBeFocused();
  await page.keyboard.press("Enter");
  // Changes the id on the same record, whereas the test above put in a different one. The typed 3
  // must therefore count, so comparing ids alone would not be enough to tell whose roll it is.
  await page.evaluate(() => {
    const mira = (globalThis as WithKit).kit.open();
    if (mira) mira.id = "Mira_2"; // as a first save does: the roll is still hers
  });
  await page.keyboard.type("3");
  await page.keyboard.press("Enter");
  await expect(page.locator("#diceResult .dr-total")).toHaveText("3");
  // The button that had the focus is gone after the new entry, so the focus has to move to a
  // control that still exists, the d4.
  await expect(again).toHaveCount(0);
  await expect(page.getByRole("button", { name: "d4", exact: true })).toBeFocused();
  await page.keyboard.press("Escape");
  await expect(fab).toBeFocused();
  await expect(page.getByRole("dialog", { name: "Dice" })).toHaveCount(0);
  await page.keyboard.press("Enter");
  // Answers whether there was something to close. The calls run one after the other: the first
  // closes the open drawer and gives true, the second finds nothing left and gives false.
  const back = () => page.evaluate(() => globalThis.__jwBack?.());
  expect([await back(), await back()]).toEqual([true, false]);
});

test("the table hears of every roll, and the card offers what the rules allow", async ({ open, table }) => {
  const heard: MessageOf<"roll:report">[] = [];
  const page = await open(`/?key=${table.playerKey}`, withPrefs(QUIET, { device: "phone", plain: true }));
  // localStorage belongs to an origin, so a page of that origin must be open before these entries
  // can be written. The next page then reads them as it starts.
  await page.evaluate(() => {
    localStorage.setItem("jwp_mode", "hosted");
    localStorage.setItem("jwp_player_name", "Ben");
    localStorage.removeItem("jwp_last_char");
  });
  // The wait is set up before the navigation, or a quick request could slip past it. It is awaited
  // before any dice are named, so that ids drawn on the way do not use up faces meant for rolls.
  const joined = page.waitForRequest(/\/api\/events/); // the way to the table draws ids, from the dice of a flow too
  await page.goto(new URL(PAGE, page.url()).href);
  await joined;
  await expect(page.getByRole("button", { name: "Mira Tealeaf" })).toBeVisible();
  // Notes the roll reports among the messages sent to the table. Other paths are not parsed, as
  // their bodies need not be JSON of this form.
  table.intercept(({ path, body }) => {
    const msg = path === "/api/bus" ? JSON.parse(body).msg : null;
    if (msg?.t === "roll:report") heard.push(msg);
  });
  const lucky = page.getByRole("button", { name: "Lucky: roll the 1 again" });
  const detail = card(page).locator(".rc-detail");

  // The second 1 is for the reroll. A card that went by the face alone would offer Lucky once
  // more; this one must not.
  await dice(page, [1, 20], [1, 20]);
  await page.getByRole("button", { name: "Longsword" }).tap();
  await expect(card(page)).toHaveClass("fumble");
  await lucky.tap();
  await expect(card(page)).toContainText("Lucky reroll");
  await expect(lucky).toHaveCount(0); // the new roll is used, whatever it is

  // With Disadvantage the other die still counts, and so does Reliable Talent.
  await dice(page, [1, 20], [3, 20], [17, 20]);
  await page.getByRole("button", { name: "Stealth" }).tap();
  // Disadvantage takes the 1, Reliable Talent counts it as 10, and 10 + 7 is 17. The detail still
  // shows the die as it fell.
  await expect(detail).toHaveText("d20 (1, 3 → 1) +7 = 17 · Disadvantage");
  await lucky.tap();
  // Lucky replaces the 1 by 17 and leaves the 3 alone. The 3 is now the lower die and again counts
  // as 10, so the total does not change.
  await expect(detail).toHaveText("d20 (17, 3 → 3) +7 = 17 · Disadvantage");

  await page.getByRole("button", { name: /^I rolled real dice/ }).tap();
  await expect(page.getByRole("dialog", { name: /re-entered/ })).toBeVisible();
  await page.keyboard.type("4");
  await page.keyboard.press("Enter");
  await page.keyboard.type("12");
  await page.keyboard.press("Enter");
  await expect(detail).toHaveText("d20 (4, 12 → 4) +7 = 17 · Disadvantage");
  // Once real dice have been typed in, the card offers neither a reroll nor another entry.
  await expect(card(page).getByRole("button")).toHaveCount(0);

  await page.getByRole("button", { name: "1d4-5" }).tap();
  // No faces are named, because none matter: even a 4 gives -1, and damage does not go below 0.
  await expect(detail).toHaveText(/-5 = 0 \(minimum 0\)$/);

  const by = { who: "Mira Tealeaf", owner: "Mira" };
  const again = "Longsword attack - Lucky reroll · Lucky: the 1 rolled again";
  // A reroll and a re-entry each send a report of their own beside the first one: two for the
  // attack, three for Stealth, one for the damage. Reports arrive in their own time, hence the
  // poll.
  await expect.poll(() => heard.length).toBe(6);
  expect(heard).toMatchObject([
    { ...by, kind: "attack", expr: "1d20+6", total: 7, rolls: [1], note: "Longsword attack" },
    { ...by, kind: "attack", total: 7, rolls: [1], note: again },
    { ...by, kind: "check", total: 17, rolls: [1, 3], note: "Stealth · dis" },
    { ...by, kind: "check", total: 17, rolls: [17, 3] },
    { ...by, kind: "check", total: 17, rolls: [4, 12], src: "phys" },
    { ...by, kind: "damage", total: 0, note: "(minimum 0)" },
  ]);
});

test("the card waits for the dice, stays six seconds and gives way to a press", async ({ open }) => {
  // The clock must be installed before the page's scripts run, or they would hold on to the real
  // timers. The before hook is the place for it.
  const page = await open(PAGE, withPrefs({ ...QUIET, diceAnim: true }, { before: (page) => page.clock.install() }));
  await expect(page.getByRole("button", { name: "Mira Tealeaf" })).toBeVisible();
  // The clock can be paused only at a time still to come. From here on it moves by runFor alone,
  // so the spans below are exact.
  await page.clock.pauseAt(Date.now() + 60_000);
  const toast = page.locator("#toast");

  await dice(page, [12, 20]);
  await press(page, "Longsword");
  await expect(card(page)).toHaveCSS("opacity", "0");
  // Playwright takes an element with opacity 0 as visible, so this tells a transparent card from
  // one that is not shown at all.
  await expect(card(page)).toBeVisible(); // for a screen reader
  await page.clock.runFor(1600);
  await expect(card(page)).toHaveCSS("opacity", "1");
  // The card is still there 7400 ms after the press and gone at 7700. With six seconds on show,
  // they must begin when the dice have landed, between 1400 and 1600 ms after the press.
  await page.clock.runFor(5800);
  await expect(card(page)).toBeVisible();
  await page.clock.runFor(300);
  await expect(card(page)).toBeHidden();

  await dice(page, [20, 20]); // the longest throw outlasts a short toast
  await press(page, "Longsword");
  await page.clock.runFor(2000);
  await expect(toast).toBeHidden(); // its words stand on the card
  // A press beside the card sends it away early. The toast held back until now must then appear,
  // or its message would be lost.
  await page.mouse.click(600, 500);
  await expect(card(page)).toBeHidden();
  await expect(toast).toBeVisible();
});

test("hit points change by the rules and follow the character", async ({ open }) => {
  const page = await open(PAGE, withPrefs(QUIET, { device: "phone" }));
  const sheet = page.getByRole("dialog", { name: "Hit points" });
  const figure = sheet.locator(".hp-now b");
  const tap = (name: string | RegExp) => sheet.getByRole("button", { name, exact: true }).tap();
  const temp = sheet.getByRole("spinbutton", { name: "temporary hit points" });
  const amount = sheet.getByRole("spinbutton", { name: "amount of damage or healing" });

  await page.getByRole("button", { name: /^Hit points: .*open to change/ }).tap();
  await expect(figure).toHaveText("44 / 44");
  await temp.fill("5");
  await amount.fill("8.5");
  await tap("− damage");
  // The 8.5 counts as 8. Temporary hit points take 5 of it, and the remaining 3 bring 44 down to
  // 41.
  await expect(figure).toHaveText("41 / 44");
  await expect(temp).toHaveValue("0");
  await expect(page.locator("#hdrHP")).toHaveText("41/44");

  // Down, and hit again critically: that is two failed death saves, and it counts once.
  for (let i = 0; i < 5; i++) await tap("−10");
  // Four taps bring 41 down to 1 and the fifth to 0. Going down does not yet count as a failed
  // save.
  await expect(sheet.getByText("successes 0 / 3 · failures 0 / 3")).toBeVisible();
  await sheet.getByText("critical hit", { exact: true }).tap();
  await tap("−5");
  await expect(sheet.getByText("successes 0 / 3 · failures 2 / 3")).toBeVisible();
  // The tick for a critical hit is cleared by the damage it applied to, so the next hit is an
  // ordinary one.
  await expect(sheet.getByRole("checkbox")).not.toBeChecked();
  await dice(page, [20, 20]);
  await tap("Roll death save");
  // A natural 20 on a death save brings the character back with 1 hit point.
  await expect(figure).toHaveText("1 / 44");
  await expect(sheet.getByText("Death saves")).toBeHidden();
  await expect(page.getByText("Back on your feet")).toBeVisible();

  // Dead of exhaustion: no healing until it is taken back.
  for (let i = 0; i < 6; i++) await tap("one level more exhaustion");
  await page.getByRole("button", { name: "Mark as dead" }).tap();
  await tap("Full HP");
  await expect(page.getByText("dead - exhaustion level 6; lower it first if that was a mistake")).toBeVisible();
  await tap("one level less exhaustion");
  await tap("+10");
  // The refused Full HP changed nothing, so healing starts from 1 and ends at 11.
  await expect(figure).toHaveText("11 / 44");

  // A level gained in another window.
  await page.evaluate(() => {
    const { open, setCharacter } = (globalThis as WithKit).kit;
    // Works on a copy, so that the change reaches the page through setCharacter and not through
    // the record it already holds.
    const c = structuredClone(open()!);
    c.classes[0]!.level = c.level = 6;
    setCharacter(c);
  });
  // The new level raises the maximum from 44 to 52 and leaves the current 11 as they are.
  await expect(figure).toHaveText("11 / 52");
  await tap("Full HP");
  await expect(figure).toHaveText("52 / 52");

  // Damage while concentrating leaves a save to roll.
  await page.evaluate(() => {
    const { open, setCharacter } = (globalThis as WithKit).kit;
    setCharacter({ ...structuredClone(open()!), concentration: "Entangle" });
  });
  await tap("−10");
  // Half of the 10 damage is 5, so the lowest difficulty of 10 applies.
  await expect(sheet.getByText("Roll 10 or higher, or Entangle ends.")).toBeVisible();
  await dice(page, [1, 20]);
  await tap("Roll CON save");
  await expect(page.locator("#rollCard")).toContainText("concentration on Entangle ends");
  await expect(sheet.getByRole("button", { name: "Roll CON save" })).toBeHidden();
  // Looks into the record as well: the spell must have ended there, not just in the words on the
  // card.
  expect(await page.evaluate(() => (globalThis as WithKit).kit.open()?.concentration)).toBeUndefined();
});

test("conditions bear on rolls, and are the DM's where there is a token", async ({ open }) => {
  const page = await open(PAGE, withPrefs(QUIET));
  const plate = page.getByRole("button", { name: /^Hit points: .*open to change/ });
  await plate.press("Enter");
  const poisoned = page.getByRole("dialog").getByRole("button", { name: "Poisoned" });
  await poisoned.press("Space");
  await expect(poisoned).toBeFocused();
  await expect(poisoned).toHaveAttribute("aria-pressed", "true");
  await expect(page.locator("#toast")).toContainText("Poisoned: ");
  await page.keyboard.press("Escape");
  await expect(plate).toBeFocused();
  await expect(page.locator("#hdrConds")).toHaveText("Poisoned");

  await page.evaluate(() => {
    const { board } = (globalThis as WithKit).kit;
    // The id is "pc:" followed by the character's id, which makes this token Mira's. From then on
    // the sheet gives a notice in place of its own condition buttons.
    board.minis.push({ id: "pc:Mira", name: "Mira", gx: 0, gy: 0, cells: 1, color: "#888888" });
  });
  await plate.press("Enter");
  await expect(page.getByText("The DM keeps your conditions on your token")).toBeVisible();
  await expect(poisoned).toBeHidden();
});

test("settings take effect at once and stay on the device", async ({ open }) => {
  const page = await open(PAGE, withPrefs(QUIET));
  await press(page, "Settings");
  const root = page.locator("html");
  await page.getByRole("button", { name: "Light" }).click();
  await expect(root).toHaveAttribute("data-theme", "light");
  await page.getByRole("button", { name: "Device" }).click();
  // The pattern fits any value that is not empty. Following the device means that no theme is
  // forced on the root element.
  await expect(root).not.toHaveAttribute("data-theme", /./);
  await page.getByRole("button", { name: "Larger" }).press("Enter");
  await expect(root).toHaveAttribute("data-text", "larger");
  await dice(page, [4, 20], [6, 6], [8, 8]);
  await press(page, "Try a throw");
  // With the animation off there is no throw to watch, so the toast has to name the three results.
  await expect(page.locator("#toast")).toHaveText("Rolled 4, 6 and 8 - the throw is off");
  await page.getByRole("switch", { name: /^Physical dice/ }).click();
  await page.getByRole("slider", { name: "Sound volume" }).press("ArrowRight");
  await expect(page.getByRole("group", { name: "More Kestrelon apps" })).toContainText("Codex");

  // The init script runs again here but finds stored preferences and leaves them, so what follows
  // was kept by the page itself.
  await page.reload();
  await expect(root).toHaveAttribute("data-text", "larger");
  await press(page, "Settings");
  await expect(page.getByRole("button", { name: "Device" })).toHaveAttribute("aria-pressed", "true");
  await expect(page.getByRole("slider", { name: "Sound volume" })).toHaveValue("75");
  await expect(page.getByRole("switch", { name: /^Physical dice/ })).toBeChecked();
  await page.keyboard.press("Escape");
  await press(page, "Dice roller");
  // The switch in the settings and this box in the drawer show the same preference.
  await expect(page.getByRole("checkbox", { name: "Physical dice" })).toBeChecked();
});
