// The evening of somebody with an iPhone, beside the DM's window in Chromium, and the next day.
import { walkBuild } from "./builder";
import { fixDice, openCockpit } from "./cockpit";
import { expect, test as plainTest } from "./page";
import { openCharacter, squareOn } from "./phones";
import { hasWebkit, openWebkitPhone, type WebkitPhone } from "./webkit";

const HOW = "WebKit is not tried here. On Debian it is installed with: apt-get install webkit2gtk-driver xvfb";

const test = plainTest.extend<{ phone: WebkitPhone }>({
  phone: async ({ table }, use) => {
    const phone = await openWebkitPhone(table.url);
    await use(phone);
    // This runs after the test body. Closing returns the errors and warnings that the phone's
    // pages reported, and a single one fails the test.
    expect(await phone.close(), "trouble on the phone").toEqual([]);
  },
});

test.beforeAll(() => {
  if (!hasWebkit) console.log(HOW);
  test.skip(!hasWebkit, HOW);
});

test("an evening at the table with WebKit, and the next day", async ({ open, table, phone }) => {
  test.setTimeout(240_000);
  const dm = await openCockpit(open, table);
  const { page, pane } = dm;
  const room = (name: string) => page.getByRole("navigation", { name: "Rooms" }).getByRole("button", { name }).click();
  // The phone is driven through WebDriver and has no Playwright locators, so its visible text is
  // polled instead.
  const shows = (what: string | RegExp) => expect.poll(phone.text, { timeout: 30_000 }).toMatch(what);
  // Read from the server's own board at every call, so a poll sees moves as they arrive and never
  // a stale copy.
  const me = () => table.board.minis.find(({ name }) => name === "Torva Redmane")!;
  const goblin = () => table.board.minis.find(({ monster }) => monster)!;
  const pointFor = async (gx: number, gy: number) => {
    const { x, y } = await squareOn(phone, { gx, gy });
    return { x: Math.round(x), y: Math.round(y) };
  };
  /** The next dice of the phone fall on 15 of 20, or as high. */
  const throwWell = () =>
    phone.evaluate(() => {
      const { random } = Math;
      // On a d20, 0.72 × 20 = 14.4 gives a 15; on a d12, 8.64 gives a 9. After six numbers the
      // browser's own random takes over again.
      const faces = Array(6).fill(0.72);
      Math.random = () => faces.shift() ?? random();
    });

  // At home a hero is built, and at the table a ready-made one is taken.
  await phone.open("/");
  await phone.press("Create a character");
  await shows("No class chosen");
  expect(await walkBuild(phone, 7)).toBe("");
  await phone.press("Finish");
  await shows("SAVING THROWS");

  await room("Players");
  const { pathname, search } = new URL(await page.locator(".ck-address").first().innerText());
  // Path and query are enough: the phone opens them relative to the server's address, where its
  // home window already is.
  await phone.open(pathname + search);
  await phone.type("your name", "Ida");
  await phone.press("Join the table");
  await phone.press("Play a ready-made hero");
  await phone.press(/^Torva/);
  await shows("SAVING THROWS");

  await room("Story");
  await page.getByLabel("Title").fill("A letter");
  await page.getByLabel("Text", { exact: true }).fill("Come to the old mill.");
  await dm.press("Show it");
  await shows("Come to the old mill.");
  await phone.press("Close");

  // She steps up to the goblin, and they trade blows.
  await room("Fight");
  await dm.placeHero("Torva Redmane", [9, 12]);
  await dm.place("Goblin Warrior", [[10, 9]]);
  await phone.press("Table");
  await expect(async () => {
    await phone.press("fit the board");
    // Squares are named by their corner and figures stand at the centre, hence the halves. Points
    // are worked out anew for each attempt, because fitting the board can move it; the stop at 11
    // makes it a drag through three points.
    await phone.drag(await pointFor(9.5, 12.5), await pointFor(9.5, 11), await pointFor(9.5, 9.5));
    await expect.poll(me, { timeout: 3000 }).toMatchObject({ gx: 9.5, gy: 9.5 });
  }).toPass();
  // The DM's dice fall low and the phone's next ones high, so that the hero's turn comes first.
  await fixDice(page, 1);
  await dm.press("Start the fight");
  await shows("Roll initiative");
  await throwWell();
  await phone.press("Roll");
  await shows("YOUR TURN");
  await phone.press(/^Greataxe/);
  await shows("Tap a target");
  await throwWell();
  // A drag with one point is a tap. The goblin is reached by its place on the board, not by the
  // name of a control.
  await phone.drag(await pointFor(goblin().gx, goblin().gy));
  await shows(/slashing - (the DM applied it|damage sent to the DM)/);
  await expect.poll(() => goblin().hp).toBe(0);
  await dm.press("End the fight");

  await room("Players");
  await dm.press("A roll");
  await dm.press(/^Ask 1/);
  await phone.press("Roll");
  await phone.press("Done");
  await room("Players");
  await dm.press("Short rest");
  await phone.press("Take the short rest");
  await phone.press("Torva Redmane");
  await phone.press(/^Level up/);
  await phone.press("Confirm level 2");
  await room("Players");
  await pane.locator(".line", { hasText: "Torva" }).getByRole("button").click();
  await page.getByLabel("Item").fill("Potion of Healing");
  await dm.press("Give it");
  await shows("The DM gave you Potion of Healing");

  // The next day everything is as it was.
  const worth = async () => {
    // Gives nothing while no character is found, so the poll below simply tries again.
    const ch = await openCharacter(phone);
    return ch && [ch.name, ch.level, ch.inventory.find(({ name }) => name === "Potion of Healing")?.qty];
  };
  await expect.poll(worth).toEqual(["Torva Redmane", 2, 1]);
  // The sheet is left before the server stops; a connection lost under an open sheet could
  // otherwise be noted as trouble and fail the test at its end.
  await phone.open("/NOTICE");
  await table.restart();
  await phone.open("/");
  await shows("SAVING THROWS");
  // Asked once, without polling: when the sheet shows, name, level and potion must already be
  // back.
  expect(await worth()).toEqual(["Torva Redmane", 2, 1]);
});
