/*
 * Writes, checks and plays adventures in the solo app through its own controls, as an author would
 * on a desktop or a phone. Every test begins with `openStudio`, and the small helpers find things
 * by role and visible name, so a changed label breaks them. The steps build on each other: scenes
 * deleted or renamed early in a test decide the problem counts and option labels expected later.
 * The last test looks past the screen at script time and at the app's state in `__solo`.
 */
import type { Page } from "@playwright/test";
import type {} from "../src/apps/solo/main"; // what it puts on the page
import { expect, type OpenOptions, test } from "./page";

// The machine is slow on purpose, and a hero's numbers need all the rules.
test.describe.configure({ timeout: 90_000 });

const dialog = (page: Page) => page.getByRole("dialog").last();
/**
 * Several buttons can have the same name, for instance in a dialog and on the page beneath it; the
 * last in document order is taken.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).last();
const press = (page: Page, name: string | RegExp) => button(page, name).click();
const view = (page: Page, name: string) => page.getByRole("tab", { name }).click();
const tab = (page: Page, name: string) =>
  page.getByRole("navigation", { name: "Sections" }).getByRole("button", { name }).click();
/**
 * The name matches as a part of the whole label, so a title is enough although a row also shows
 * the scene's id.
 */
const row = (page: Page, title: string) =>
  page.getByRole("list", { name: "Scenes" }).getByRole("button", { name: title });
const text = (page: Page) => page.getByRole("textbox", { name: "What the hero reads" });

async function openStudio(open: (path: string, options?: OpenOptions) => Promise<Page>, options?: OpenOptions) {
  const page = await open("/solo.html", options);
  // The page has loaded before the app is ready to be used, so each test waits for the app's own
  // flag.
  await page.waitForFunction(() => globalThis.__solo?.S.ready);
  return page;
}

test("Check leads to what a rewrite broke, and a renamed scene keeps its ways", async ({ open }) => {
  const page = await openStudio(open);
  await press(page, "Details for The Salt Stair");
  await press(page, "Make a copy to edit in the Studio");
  await tab(page, "Studio");
  await press(page, "Edit The Salt Stair (my copy)");
  await row(page, "Nobody's watch").click();
  await press(page, "Delete scene");
  await expect(dialog(page)).toContainText("lead here; Check will list them.");
  await press(page, "Delete");
  await row(page, "The long way through").click();
  await press(page, "Edit choice: Get him on his feet");
  // This takes away a choice, not a scene. What remains broken are ways to the scene deleted
  // before, counted as 2 problems below.
  await press(page, "Delete");

  // A playtest goes on with the adventure as it was.
  await row(page, "What was here before the salt").click();
  await press(page, "Playtest from here");
  // The order matters: each press opens the step that holds the next button.
  for (const name of ["Choose a hero first", "A ready-made hero", "Torva Redmane"]) await press(page, name);
  await expect(dialog(page)).toContainText("2 problems in Check: some choices may not work yet.");
  await press(page, "Start the playtest");
  await expect(page.getByText("Scene: den")).toBeVisible();
  await tab(page, "Studio");
  const id = page.getByRole("textbox", { name: /^Id/ });
  await id.fill("Lair");
  await id.press("Enter");
  // The capital letter in `Lair` is refused with a message, and the same field then takes `lair`.
  await expect(page.getByRole("alert").filter({ hasText: "An id is lowercase letters" })).toBeVisible();
  await id.fill("lair");
  await id.press("Enter");
  await expect(row(page, "What was here before the salt")).toContainText("lair");
  await tab(page, "Play");
  await press(page, /^Back out on your elbows/);
  // The playtest began when the scene was still called `den`. Its way back to `landing` must work
  // after the rename, since it plays the adventure as it stood at the start.
  await expect(page.getByText("Scene: landing")).toBeVisible();
  await press(page, "Stop playtest");

  await view(page, "Check");
  await expect(page.getByText("2 problems to fix before it can be played or shared.")).toBeVisible();
  await press(page, "Go to Three ways, and all of them used");
  await expect(dialog(page).getByLabel("What the hero does")).toHaveValue(/^Look behind the blanket/);
  // The choice keeps the id of the deleted scene and shows it as missing, so the author can see
  // what it used to lead to.
  await expect(dialog(page).getByLabel("Goes to")).toContainText('No scene "cold-pipe"');
  // The option already carries the new id, so the rename has reached the list of targets.
  // Repairing this one choice brings the count from 2 to 1.
  await dialog(page).getByLabel("Goes to").selectOption("What was here before the salt (lair)");
  await press(page, "Done");
  await view(page, "Check");
  await expect(page.getByText("1 problem to fix before it can be played or shared.")).toBeVisible();

  // What the text view holds is not lost on the way to another one, and its change reaches them all.
  await view(page, "Markdown");
  await press(page, "Help");
  const grammar = await dialog(page).getByRole("link", { name: "The whole grammar" }).getAttribute("href");
  // The link may be relative, so it is resolved against the page's address before its target is
  // fetched.
  expect((await page.request.get(new URL(grammar!, page.url()).href)).ok()).toBe(true);
  await page.keyboard.press("Escape");
  const whole = page.getByRole("textbox", { name: "The adventure in Solo Markdown" });
  await whole.fill((await whole.inputValue()).replace("# The Salt Stair (my copy)", "# The Sugar Stair"));
  // Leaves the view without Apply: the typed text has to be there on return, while the heading
  // changes only once it is applied.
  await view(page, "Details");
  await view(page, "Markdown");
  await expect(whole).toHaveValue(/^# The Sugar Stair/);
  await press(page, "Apply");
  await expect(page.getByRole("heading", { name: "The Sugar Stair" })).toBeVisible();
  await press(page, "All my adventures");
  await page.reload();
  await tab(page, "Studio");
  await expect(button(page, "Edit The Sugar Stair")).toBeVisible();
});

test("a first adventure is written and played on a phone", async ({ open }) => {
  const page = await openStudio(open, { device: "phone" });
  await tab(page, "Studio");
  await press(page, "New adventure");
  await dialog(page).getByLabel("Title").fill("The Toll");
  await page.keyboard.press("Enter");
  await text(page).fill("A troll holds out its hat.");

  await press(page, "Add a choice");
  await dialog(page).getByLabel("What the hero does").fill("Jump over the water");
  await press(page, "Roll a check");
  await dialog(page).getByLabel("Goes to").selectOption("The end (the-end)");
  await dialog(page).getByLabel("Skill", { exact: true }).selectOption("Athletics (Strength)");
  // This makes the scene for a failed roll along with the choice. It is listed under the choice's
  // text, Jump over the water, until it is renamed Wet below.
  await dialog(page).getByLabel("On a failure").selectOption("A new scene…");
  await dialog(page).getByLabel("Effects when it succeeds").fill("xp 10 please");
  // Done must refuse this and keep the dialog open with the reason, so that the line can be
  // corrected in place.
  await press(page, "Done");
  await expect(dialog(page)).toContainText("xp takes a whole number");
  await dialog(page).getByLabel("Effects when it succeeds").fill("xp +10");
  await press(page, "Done");

  await press(page, "Add a choice");
  await dialog(page).getByLabel("What the hero does").fill("Fight for the bridge");
  await press(page, "Start a fight");
  // The misspelt name is looked up when Done is pressed, and is found neither in the bestiary nor
  // in the adventure.
  await dialog(page).getByLabel("Monster 1", { exact: true }).fill("Trol");
  await press(page, "Done");
  await expect(dialog(page)).toContainText('No monster called "Trol" in the SRD bestiary or this adventure.');
  await dialog(page).getByLabel("Monster 1", { exact: true }).fill("Troll");
  await dialog(page).getByLabel("If the hero loses").selectOption("A new scene…");
  await press(page, "Done");

  await press(page, "All scenes");
  await row(page, "Fight for the bridge").click();
  await text(page).fill("The troll keeps your hat.");
  // No way leads on from this scene, so it has to be an ending.
  await page.getByLabel("Ending").selectOption("Ending: defeat");
  await press(page, "All scenes");
  await row(page, "Jump over the water").click();
  await page.getByLabel("Title").fill("Wet");
  await text(page).fill("You are wet.");
  await press(page, "Add a choice");
  await dialog(page).getByLabel("What the hero does").fill("Climb out");
  await dialog(page).getByLabel("Goes to").selectOption("The end (the-end)");
  await press(page, "Done");
  await press(page, "All scenes");
  await row(page, "The end").click();
  await text(page).fill("The road goes on.");
  await view(page, "Check");
  // The filter finds the status among others, and the full match then proves that nothing, such as
  // a count of warnings, stands beside the words.
  await expect(page.getByRole("status").filter({ hasText: "Ready to play." })).toHaveText("Ready to play.");

  await tab(page, "Library");
  for (const name of ["Play The Toll", "A quick hero", "Make the hero", "Begin"]) await press(page, name);
  await expect(page.getByRole("article")).toContainText("A troll holds out its hat.");
  await press(page, /^Jump over the water/);
  await press(page, "Continue");
  // The roll is left to chance, so both outcomes are right: success leads to The end, failure to
  // the scene now called Wet.
  await expect(page.getByRole("article")).toContainText(/You are wet\.|The road goes on\./);
});

test("with 600 scenes a letter costs nothing, and the map tells a press from a pull", async ({ open }) => {
  const page = await openStudio(open, { device: "phone" });
  await tab(page, "Studio");
  const scenes = Array.from({ length: 600 }, (_, n) => {
    // Gives each scene one way far off and one to its neighbour: from `s2` they lead to `s15` and
    // `s3`. The last scene, `s599`, is an ending, so no way points to a scene that isn't there.
    const ways = `- [On](#s${(n * 7 + 1) % 600})\n- [Off](#s${n + 1})`;
    return `## s${n}: Scene ${n}\n${n < 599 ? `Words.\n${ways}` : "{end: victory}\nWords."}`;
  });
  await press(page, "Paste or open Solo Markdown");
  await dialog(page)
    .getByLabel("Adventure text")
    .fill(`# Long\nlevel: 1 | author: A | start: s0\n${scenes.join("\n")}`);
  await press(page, "Add to my adventures");
  await press(page, "Edit Long");
  // Scene 20 and Scene 200 match this name too; the first in the list is Scene 2 itself, whose
  // text is read as `s2` below.
  await row(page, "Scene 2").first().tap();
  await text(page).tap();

  const devtools = await page.context().newCDPSession(page);
  // Thread ticks count the time the thread really worked, so waiting for a busy machine does not
  // add to the result.
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
  const worked = async () => {
    const { metrics } = await devtools.send("Performance.getMetrics");
    // The metric is a running total in seconds. It is turned into milliseconds, and the test
    // compares two readings.
    return 1000 * metrics.find(({ name }) => name === "ScriptDuration")!.value;
  };
  const idle = await worked();
  await page.keyboard.type("twenty letters later");
  // Twenty letters at a frame of 16 ms each make 320 ms; a quarter of that leaves 80 ms, or 4 ms a
  // letter.
  expect((await worked()) - idle).toBeLessThan((20 * 16) / 4); // a phone is four times slower
  // The text may reach the adventure after the typing has ended, so this is polled and stays
  // outside the measured time.
  await expect
    .poll(() => page.evaluate(() => globalThis.__solo?.S.user[0]?.adventure.scenes.s2?.text))
    .toContain("twenty letters later");

  await view(page, "Map");
  const start = button(page, "Scene 0, the start");
  const left = async () => Math.round((await start.boundingBox())!.x);
  const { x, y } = (await start.boundingBox())!;
  // Presses at a fixed point of the screen, moves left in one step and lets go. `x` and `y` are
  // from before the first pull, yet the point still lies on the scene once that has shifted it by
  // 7.
  const pull = async (by: number) => {
    await page.mouse.move(x + 90, y + 20);
    await page.mouse.down();
    await page.mouse.move(x + 90 - by, y + 20);
    await page.mouse.up();
  };
  const before = await left();
  await pull(7);
  // The map follows by the full 7 pixels, with nothing taken off for the distance that tells a
  // pull from a press.
  expect(await left()).toBe(before - 7);
  // One pixel less still counts as a press, so the scene opens and its id shows.
  await pull(6);
  await expect(page.getByRole("textbox", { name: /^Id/ })).toHaveValue("s0");
});
