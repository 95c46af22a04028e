// A whole evening at the table, and the next day: four phones, one of them slow and on a bad network, a display and the DM.
import type { Page } from "@playwright/test";
import type { CharacterRecord } from "../src/character/types";
import { walkBuild } from "./builder";
import { fixDice, openCockpit } from "./cockpit";
import { dice, expect, test } from "./page";
import { APP, button, endTurn, joinTable, openCharacter, use } from "./phones";

const GOBLIN = "Goblin Warrior";

/** Every ninth request of the phone gets lost, and all others take their time. */
async function worsenNetwork(phone: Page): Promise<void> {
  let requests = 0;
  await phone.route("**/api/**", async (route) => {
    const n = ++requests;
    if (n % 9 === 5) return route.abort("connectionreset");
    await new Promise((later) => setTimeout(later, 50 + ((n * 373) % 400)));
    await route.continue().catch(() => {}); // the page has gone
  });
}

/** What a player would miss. */
const worth = (ch: CharacterRecord | null) =>
  ch && [
    ch.name,
    ch.level,
    ch.hp.cur,
    ch.hp.rolls,
    ch.slots,
    ch.coins,
    ch.inventory.map(({ name, qty }) => [name, qty]),
  ];

test("an evening at the table, and the next day", async ({ open, table }) => {
  test.setTimeout(600_000);
  const dm = await openCockpit(open, table);
  const { page, pane } = dm;
  const room = (name: string) => page.getByRole("navigation", { name: "Rooms" }).getByRole("button", { name }).click();
  const display = await open(`/table.html?key=${table.dmKey}`);
  const expects = [/ERR_CONNECTION_RESET/, /Failed to fetch/, /could not read/];
  const [ana, ben, cyn, dov] = (await Promise.all(
    ["Ana", "Ben", "Cyn", "Dov"].map((name) => joinTable(open, table, name, { at: APP, expects })),
  )) as [Page, Page, Page, Page];
  const phones = [ana, ben, cyn, dov];

  // One builds a character, the others take ready-made ones.
  const choose = async (phone: Page, hero: string) => {
    await button(phone, "Play a ready-made hero").tap();
    await button(phone, new RegExp(hero)).tap();
    await phone.locator("#hdrHP").getByText(/\d/).waitFor();
  };
  const build = async () => {
    await button(ana, "Create a character").tap();
    await button(ana, "choose a class…").waitFor();
    expect(await walkBuild(ana, 7)).toBe("");
    await button(ana, "Finish").tap();
  };
  await Promise.all([build(), choose(ben, "Torva"), choose(cyn, "Pellam"), choose(dov, "Marget")]);
  await worsenNetwork(dov);
  const built = (await openCharacter(ana))!.name;

  // A letter for everybody, which a display that is opened again still shows.
  await room("Story");
  await page.getByLabel("Title").fill("A letter");
  await page.getByLabel("Text", { exact: true }).fill("Come to the old mill.");
  await dm.press("Show it");
  for (const phone of phones) {
    await expect(phone.getByRole("dialog")).toContainText("Come to the old mill.");
    await button(phone, "Close").tap();
  }
  await display.reload();
  await expect(display.locator(".ho-table")).toContainText("A letter");
  await dm.press("Take it off");
  await expect(display.locator(".ho-table")).toHaveCount(0);

  // The fight: heroes first, in an order that their dice give.
  await room("Fight");
  const places = {
    [built]: [9, 9],
    "Torva Redmane": [15, 12],
    "Pellam Duskwright": [9, 14],
    "Marget Stonecairn": [11, 15],
  };
  for (const [name, at] of Object.entries(places)) await dm.placeHero(name, at as [number, number]);
  await dm.place(GOBLIN, [
    [16, 11],
    [16, 13],
  ]);
  await fixDice(page, 1);
  await dm.press("Start the fight");
  for (const [phone, face] of [
    [dov, 20],
    [ben, 17],
    [cyn, 14],
    [ana, 8],
  ] as const) {
    await button(phone, /^Roll$/).waitFor();
    await dice(phone, [face, 20]);
    await button(phone, /^Roll$/).tap();
    await button(phone, "Done").tap();
  }
  const now = page.locator(".ck-one.now b");
  const token = (name: string) => table.board.minis.find((mini) => mini.name === name)!;
  const told = (phone: Page) => phone.locator("#pane-combat").getByRole("status").first();
  /** The damage that a phone tells of, once the DM's window has judged it. */
  const dealt = async (phone: Page, type: string) => {
    await expect(told(phone)).toContainText(new RegExp(`${type} - (the DM applied it|damage sent to the DM)`));
    return Number(/— (\d+)/.exec(await told(phone).innerText())?.[1]);
  };

  await expect(now).toHaveText("Marget");
  await dov.locator("#turnBar", { hasText: "YOUR TURN" }).waitFor();
  await use(dov, /^Sacred Flame/, token(GOBLIN));
  const burnt = await dealt(dov, "radiant");
  expect(token(GOBLIN).hp).toBe(10 - burnt);
  await endTurn(dov);

  await expect(now).toHaveText("Torva");
  await button(ben, /^Rage/).tap();
  await expect(told(ben)).toContainText("Rage");
  await use(ben, /^Greataxe/, token(GOBLIN));
  await expect(pane).toContainText(`slashing ${await dealt(ben, "slashing")}.`); // with what the rage adds
  expect(token(GOBLIN).hp).toBe(0);
  await endTurn(ben);
  await expect(now).toHaveText("Pellam");
  await endTurn(cyn);
  await expect(now).toHaveText(built.split(" ")[0]!);
  await endTurn(ana);

  // The last goblin brings the wizard down, and the cleric gets him up again.
  await expect(now).toHaveText(`${GOBLIN} 2`);
  await fixDice(page, 18);
  await pane.getByRole("button", { name: /^Shortbow/ }).click();
  await pane.getByRole("button", { name: "Pick Pellam" }).click();
  await pane.getByRole("button", { name: /^Roll d20/ }).click();
  await button(cyn, "No reaction").tap();
  await button(cyn, "Take 8 damage").tap();
  await expect(page.locator(".ck-one", { hasText: "Pellam" })).toContainText("dying");
  await dm.press(/^End turn/);
  await dov.locator("#turnBar", { hasText: "YOUR TURN" }).waitFor();
  await use(dov, /^Healing Word \(free/, token("Pellam Duskwright"));
  await expect(told(dov)).toContainText("Healing Word");
  await expect(told(dov).getByRole("listitem").first()).toBeInViewport(); // the option stands far below it
  const heal = button(cyn, /^Take \d+ healing/);
  const healed = Math.min(8, Number(/\d+/.exec(await heal.innerText())));
  await heal.tap();
  await expect(cyn.locator("#hdrHP")).toHaveText(new RegExp(`^${healed}\\D`));
  await expect(page.locator(".ck-one", { hasText: "Pellam" })).toContainText(`${healed} / 8`);
  await dm.press("End the fight");

  // A short rest, a level, treasure and a word to the DM.
  await room("Players");
  await dm.press("Short rest");
  await expect(pane.getByText("has not taken the short rest yet").first()).toBeInViewport(); // above the bestiary
  for (const phone of phones) await button(phone, "Take the short rest").tap();
  await expect(pane).not.toContainText("has not taken the short rest yet");
  await ben.locator("#charName").tap();
  await ben
    .locator("#sheetHost")
    .getByRole("button", { name: /^Level up/ })
    .tap();
  await button(ben, "Confirm level 2").tap();
  await expect(ben.locator("#hdrHP")).toContainText("23");
  await room("Players");
  await pane.locator(".line", { hasText: "Torva" }).getByRole("button").click();
  await page.getByLabel("Item").fill("Potion of Healing");
  await dm.press("Give it");
  await ben.getByRole("button", { name: "The DM gave you Potion of Healing" }).waitFor();
  await page.getByLabel("gp", { exact: true }).fill("25");
  await dm.press("Give coins");
  await expect.poll(async () => (await openCharacter(ben))?.coins.gp).toBe(35);
  await cyn.locator("#charName").tap();
  await button(cyn, /^Notes/).tap();
  await cyn.getByLabel(/^Message the DM/).fill("I keep the letter.");
  await button(cyn, "Send to the DM").tap();
  await dm.press("Back");
  await expect(pane).toContainText("I keep the letter.");

  // Everything closes, and opens again the next day.
  for (const phone of phones) await expect(phone.locator("#charName.dirty")).toHaveCount(0);
  const before = await Promise.all(phones.map(async (phone) => worth(await openCharacter(phone))));
  const tokens = structuredClone(table.board.minis);
  for (const one of [page, display, ...phones]) await one.close();
  await table.restart();
  expect(table.board.minis).toEqual(tokens);
  const again = await Promise.all(
    phones.map((phone) => open(APP, { device: "phone", context: phone.context(), expects })),
  );
  const office = await openCockpit(open, table, { context: page.context() });
  for (const [i, phone] of again.entries()) {
    await phone.locator("#hdrHP").getByText(/\d/).waitFor();
    const ch = await openCharacter(phone);
    expect(worth(ch)).toEqual(before[i]);
    const stored = await table.characters.read(ch!.id, null);
    expect(stored.ok && worth(JSON.parse(stored.body))).toEqual(before[i]);
  }
  const torva = await openCharacter(again[1]!);
  expect([
    torva?.level,
    torva?.inventory.filter(({ name }) => name === "Potion of Healing").map(({ qty }) => qty),
  ]).toEqual([2, [1]]);
  await office.page.getByRole("button", { name: "Players", exact: true }).click();
  await expect(office.pane.getByText("I keep the letter.")).toHaveCount(1);
  for (const phone of again) await expect(phone.locator(".call, #sheetHost.open")).toHaveCount(0); // nothing is asked again
});
