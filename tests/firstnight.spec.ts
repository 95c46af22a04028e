// A DM's first evening at a table that nobody has set up: a map, two phones, a fight, a rest, and the next map.
import type { Page } from "@playwright/test";
import { openCockpit } from "./cockpit";
import { dice, expect, test } from "./page";

/** A picture of so many squares, each of 50 pixels, whose name tells them. */
async function picture(page: Page, name: string, across: number, down: number) {
  // The canvas exists only in the browser, so the two sizes are passed in as an argument; the
  // function cannot see the variables of the test.
  const url = await page.evaluate(
    ([w, h]) => Object.assign(document.createElement("canvas"), { width: 50 * w, height: 50 * h }).toDataURL(),
    [across, down] as const,
  );
  // A data URL has its type before the comma and the base64 content after it; only the latter is
  // the picture.
  const buffer = Buffer.from(url.split(",")[1]!, "base64");
  return { name: `${name} ${across}x${down}.png`, mimeType: "image/png", buffer };
}

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name }).last();

test("a new table: a map, two phones, three rounds with cover and a grapple, a rest, and on to the next map", async ({
  open,
  table,
}) => {
  test.setTimeout(300_000);
  const dm = await openCockpit(open, table);
  const { page, pane } = dm;
  const room = (name: string) => page.getByRole("navigation", { name: "Rooms" }).getByRole("button", { name }).click();

  // Two phones join by what the window shows.
  await room("Players");
  await expect(page.getByRole("img", { name: "QR code" })).toBeVisible();
  const address = await page.locator(".ck-address").first().innerText();
  const join = async (player: string, hero: string) => {
    // An init script runs before the page's own scripts, so the player's name is already stored
    // when the app first looks for it.
    const before = (phone: Page) =>
      phone.addInitScript((name) => localStorage.setItem("jwp_player_name", name), player);
    const phone = await open(address, { device: "phone", before });
    await button(phone, "Play a ready-made hero").tap();
    await button(phone, new RegExp(hero)).tap();
    await phone.locator("#hdrHP").getByText(/\d/).waitFor();
    return phone;
  };
  // The keys matter: the loop over the turns looks a phone up by the name that the fight shows,
  // and a name without a phone is played by the DM.
  const phones = { Torva: await join("Ben", "Torva"), Pellam: await join("Cyn", "Pellam") };

  // A map that comes with the suite, or one of the DM's own.
  const upload = async (file: Awaited<ReturnType<typeof picture>>) => {
    const choosing = page.waitForEvent("filechooser");
    await dm.press("Upload a file");
    await (await choosing).setFiles(file);
  };
  await room("Fight");
  await dm.press(/^Map$/);
  await dm.press("Choose a picture");
  const samples = pane.locator(".ck-picture").getByRole("button");
  // count() does not wait, so one of the two outcomes has to be on the screen first. Otherwise a
  // list still loading would look like a table without maps.
  await samples.or(pane.getByText("The table has no maps yet")).first().waitFor();
  if (await samples.count()) await samples.first().click();
  else await upload(await picture(page, "Mill", 30, 18));
  // Reads the table's own state, not the window, so the map has truly arrived before any token is
  // placed. The uploaded Mill, 30 squares across, passes too.
  await expect.poll(() => table.board.map?.base?.cellsAcross).toBeGreaterThan(20);

  await dm.press(/^Tokens$/);
  await dm.press("Heroes here");
  await dm.tap(18.5, 12.5);
  await expect.poll(() => table.board.minis.length).toBe(2);
  await dm.place("Goblin Warrior", [[19, 11]]);

  await dm.press("Start the fight");
  for (const phone of Object.values(phones)) {
    await button(phone, /^Roll$/).waitFor();
    await dice(phone, [10, 20]);
    await button(phone, /^Roll$/).tap();
    // The card may have gone with the fight's first turn.
    const done = button(phone, "Done");
    // The card can vanish between the look and the tap, so the whole block is tried again until no
    // card is left. The short timeouts keep one lost tap from using up all the time.
    await expect(async () => {
      if (await done.isVisible()) await done.tap({ timeout: 2000 });
      await expect(phone.locator(".call:visible")).toHaveCount(0, { timeout: 2000 });
    }).toPass();
  }

  // The goblin strikes at Torva, who turns out to have no cover, and holds her.
  const strike = async () => {
    // Fixes the DM's d20 by replacing the random source in this page. Only a request for a single
    // 32-bit number gets the fixed value; all others go to the real function, called with crypto
    // as its receiver because the browser demands that.
    await page.evaluate(() => {
      const real = Crypto.prototype.getRandomValues;
      crypto.getRandomValues = (into) => {
        if (!(into instanceof Uint32Array) || into.length !== 1) return real.call(crypto, into) as typeof into;
        into[0] = 11; // a 12 on a d20
        return into;
      };
    });
    await pane
      .getByRole("button", { name: /^Scimitar|^Shortbow/ })
      .first()
      .click();
    const pick = pane.getByRole("button", { name: "Pick Torva Redmane" });
    if (await pick.count()) await pick.click();
    await dm.press("Cover +5");
    await pane.getByRole("button", { name: /^Roll d20/ }).click();
    // The 12 rolled becomes 16 in total. Missing with +5 cover and hitting without it needs an AC
    // from 12 to 16, so a change to Torva's armour can break this step.
    await expect(pane).toContainText(/16 against AC \d+ with cover misses Torva Redmane/);
    // Nothing is rolled again: the same 16 is judged anew without the cover, and only then is
    // there damage for the phone to take.
    await dm.press("No cover");
    await expect(pane).toContainText(/16 against AC \d+ hits Torva Redmane/);
    await button(phones.Torva, /^Take \d+ damage/).tap();

    await page.locator(".ck-one", { hasText: "Torva" }).click();
    await pane.getByLabel("Add a condition").selectOption({ label: "Grappled" });
    await pane.getByLabel("Who holds Torva Redmane").selectOption({ label: "Goblin Warrior" });
    await expect.poll(() => table.board.minis.find(({ name }) => name === "Torva Redmane")?.conds?.[0]?.esc).toBe(9);
  };

  // It lets go and runs: Torva may strike after it, which comes before the page that the DM has open, with its seconds.
  const flee = async () => {
    await page.locator(".ck-one", { hasText: "Torva" }).click();
    await dm.press("End grappled");
    await page.locator(".ck-one", { hasText: "Goblin" }).click();
    await pane.getByRole("button", { name: "Move", exact: true }).click();
    // Taken from the table at this moment, so the goblin runs four squares across and four up from
    // wherever it stands.
    const { gx, gy } = table.board.minis.find(({ monster }) => monster)!;
    await dm.tap(gx + 4, gy - 4);
    // Without the countdown in the text this gives NaN, which is not greater than 0, so the poll
    // below goes on until it appears.
    const seconds = async () => Number(/may react, (\d+) s left/.exec(await pane.innerText())?.[1]);
    await expect.poll(seconds).toBeGreaterThan(0);
    const text = await pane.innerText();
    // indexOf gives -1 for a missing text, which would come before anything; that is why the poll
    // must first have seen the countdown.
    expect(text.indexOf("may react")).toBeLessThan(text.indexOf(" HP"));
    const before = await seconds();
    // The seconds are whole numbers, so more than 1 means a drop of at least two, say from 8 to 6.
    // That shows a clock that runs, not a fixed text.
    await expect.poll(async () => before - (await seconds())).toBeGreaterThan(1);
    const goOn = pane.getByRole("button", { name: /^Go on/ });
    await expect(async () => {
      if (await goOn.count()) await goOn.first().click({ timeout: 1000 }); // its seconds may be over by now
      await expect(goOn).toHaveCount(0, { timeout: 500 });
    }).toPass();
  };
  const now = page.locator(".ck-one.now b");
  let goblinTurns = 0;
  // Three fighters for three rounds make nine turns. The goblin strikes on its first, flees on its
  // second and just ends its third.
  for (let turn = 0; turn < 9; turn++) {
    const name = await now.innerText();
    const phone = phones[name as keyof typeof phones];
    if (phone) {
      // Leaves the DM's window on the goblin, so the check at the end of the loop proves that the
      // window moves to whoever is next.
      await page.locator(".ck-one", { hasText: "Goblin" }).click(); // the DM looks something up
      await button(phone, "End my turn").tap();
      const again = button(phone, "tap again");
      await expect(async () => {
        // Checked before each new try: once the turn has passed on, a retry must not tap again.
        if ((await now.innerText()) !== name) return;
        if (await again.isVisible()) await again.tap({ timeout: 2000 });
        else await button(phone, "End my turn").tap({ timeout: 2000 });
        await expect(now).not.toHaveText(name, { timeout: 2000 });
      }).toPass();
    } else {
      if (++goblinTurns === 1) await strike();
      if (goblinTurns === 2) await flee();
      await dm.press(/^End turn/);
    }
    await expect(now).not.toHaveText(name);
    await expect(pane.locator(".ck-who h2").first()).toContainText(await now.innerText());
  }
  // After nine turns the goblin has had three and the fight stands at the start of round 4.
  expect([goblinTurns, table.board.combat?.round]).toEqual([3, 4]);
  await dm.press("End the fight");

  await room("Players");
  await dm.press("Short rest");
  for (const phone of Object.values(phones)) {
    await button(phone, "Take the short rest").tap();
    await expect(button(phone, /^Spend a Hit Die/)).toBeInViewport();
  }
  await expect(pane).not.toContainText("has not taken the short rest yet");

  // The next map is smaller, and everybody stands on it.
  await dm.press(/^Map$/);
  await upload(await picture(page, "Hut", 10, 6));
  // Waits for the new map first, because the positions read next mean nothing on the old one.
  await expect.poll(() => table.board.map?.base?.cellsAcross).toBe(10);
  const isOn = ({ gx, gy }: { gx: number; gy: number }) => gx > 0 && gx < 10 && gy > 0 && gy < 6;
  // Comparing with two trues checks the number of tokens as well as their places. A hero left
  // about 18 squares across, where the tap put them, would give false on a map of 10.
  await expect.poll(() => table.board.minis.map(isOn)).toEqual([true, true]); // the goblin stays on the last one
});
